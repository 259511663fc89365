/*
 * Answers whether an event name is one of a fixed list of events, and what kind of thing sends it.
 * The builder turns the catalogue into a hash map, and both static methods look names up in their
 * own copy of it.
 */
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

// Both pointers refer to string literals, which live as long as the program, so nothing has to be
// freed.
struct Entry {
	const char *event;
	const char *sent_by;
};

constexpr const char *window = "the game's window";
constexpr const char *visible = "a node that can be shown and hidden, such as a sprite, a Control or a 3D node";
constexpr const char *clickable = "a Button or another Control, or a physics body or area that the mouse can reach";
constexpr const char *body_meeting = "an area or a rigid body";

// What a transition may wait for without any action that sends it.
const Entry catalogue[] = {
	{ "application_focus_in", window },
	{ "application_focus_out", window },
	{ "close_requested", window },
	{ "shown", visible },
	{ "hidden", visible },
	{ "child_order_changed", "any node" },
	{ "mouse_entered", clickable },
	{ "mouse_exited", clickable },
	{ "pressed", clickable },
	{ "right_pressed", clickable },
	{ "middle_pressed", clickable },
	{ "button_down", clickable },
	{ "button_up", clickable },
	{ "body_entered", body_meeting },
	{ "body_exited", body_meeting },
	{ "area_entered", "an area" },
	{ "area_exited", "an area" },
	{ "focus_entered", "a Control" },
	{ "focus_exited", "a Control" },
	{ "text_submitted", "a LineEdit" },
};

} // namespace

static const ScriptFile file("res://addons/tarnwick/runtime/system_events.gd", "", [](ScriptBuilder &script) {
	HashMap<StringName, String> sent_by;
	for (const Entry &entry : catalogue) {
		// A name listed twice would keep only the text of its last entry.
		sent_by[entry.event] = entry.sent_by;
	}
	script.static_method(D_METHOD("is_system_event", "event_name"),
			[sent_by](const StringName &event) { return sent_by.has(event); });
	script.static_method(D_METHOD("sent_by", "event_name"), [sent_by](const StringName &event) {
		// getptr() looks without adding an entry and gives null for an unknown name, which is
		// answered with an empty string.
		const String *found = sent_by.getptr(event);
		return found ? *found : String();
	});
});
