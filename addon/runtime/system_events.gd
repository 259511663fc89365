extends RefCounted
## The events that machines are sent by the engine, each with who sends it.

const SENDERS := {
	"the game's window": [&"application_focus_in", &"application_focus_out", &"close_requested"],
	"a node that can be shown and hidden, such as a sprite, a Control or a 3D node": [&"shown", &"hidden"],
	"any node": [&"child_order_changed"],
	"a Button or another Control, or a physics body or area that the mouse can reach":
	[&"mouse_entered", &"mouse_exited", &"pressed", &"right_pressed", &"middle_pressed", &"button_down", &"button_up"],
	"an area or a rigid body": [&"body_entered", &"body_exited"],
	"an area": [&"area_entered", &"area_exited"],
	"a Control": [&"focus_entered", &"focus_exited"],
	"a LineEdit": [&"text_submitted"],
}


static func is_system_event(event_name: StringName) -> bool:
	return sent_by(event_name) != ""


static func sent_by(event_name: StringName) -> String:
	for sender: String in SENDERS:
		if event_name in SENDERS[sender]:
			return sender
	return ""
