// Events that no action sends: what the engine signals about the machine's target and the game's window.

#include "base/addon_scripts.hpp"
#include "base/cache.hpp"
#include "base/heard_from_above.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "machine.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

namespace {

// How a signal becomes an event: ALONE sends no data, WITH_DATA sends the signal's first argument,
// and the other two first check whether the signal means the wanted event.
enum class Sends { ALONE, WITH_DATA, ON_VISIBILITY, ON_MOUSE_BUTTON };

struct SystemEvent {
	// Places left over are null, which is_about skips.
	const char *events[5];
	// Null where the event has the signal's name.
	const char *signal;
	// Whether this node sends it; null for the game's window. Also makes the node ready to.
	bool (*can_send)(Node *target);
	Sends sends;
};

// False for a null target too, since casting null gives null.
template <typename... T>
bool is_one_of(Node *p_target) {
	return (Object::cast_to<T>(p_target) || ...);
}

// Asking changes the node: a Control that ignored the mouse now receives it and still passes it
// on, and a collision object becomes pickable. Nodes of other kinds stay as they are.
bool make_pickable(Node *p_node) {
	if (Control *control = Object::cast_to<Control>(p_node)) {
		if (control->get_mouse_filter() == Control::MOUSE_FILTER_IGNORE) {
			control->set_mouse_filter(Control::MOUSE_FILTER_PASS);
		}
		return true;
	}
	if (CollisionObject2D *body = Object::cast_to<CollisionObject2D>(p_node)) {
		body->set_pickable(true);
		return true;
	}
	if (CollisionObject3D *body = Object::cast_to<CollisionObject3D>(p_node)) {
		body->set_ray_pickable(true);
		return true;
	}
	return false;
}

// Tests for a Control first, so that a body isn't altered here but goes on to the line for
// input_event.
bool make_control_pickable(Node *p_target) {
	return is_one_of<Control>(p_target) && make_pickable(p_target);
}

// A rigid body signals contacts only while it monitors them and has room to report some. The room
// is raised to at least 4 but not lowered: 0 becomes 4, 10 stays 10.
template <typename Body>
bool reports_contacts(Node *p_target) {
	Body *body = Object::cast_to<Body>(p_target);
	if (body) {
		body->set_contact_monitor(true);
		body->set_max_contacts_reported(MAX(body->get_max_contacts_reported(), 4));
	}
	return body;
}

// Stops at the first check that fits. Only a rigid body has its settings changed; an area is just
// recognized.
bool meets_bodies(Node *p_target) {
	return reports_contacts<RigidBody2D>(p_target) || reports_contacts<RigidBody3D>(p_target) ||
			is_one_of<Area2D, Area3D>(p_target);
}

// The first line that fits both the event and the target counts.
const SystemEvent system_events[] = {
	{ { "application_focus_in" }, "focus_entered", nullptr, Sends::ALONE },
	{ { "application_focus_out" }, "focus_exited", nullptr, Sends::ALONE },
	{ { "close_requested" }, nullptr, nullptr, Sends::ALONE },
	{ { "shown", "hidden" }, "visibility_changed", is_one_of<CanvasItem, Node3D>, Sends::ON_VISIBILITY },
	{ { "child_order_changed" }, nullptr, is_one_of<Node>, Sends::ALONE },
	{ { "mouse_entered", "mouse_exited" }, nullptr, make_pickable, Sends::ALONE },
	{ { "pressed" }, nullptr, is_one_of<BaseButton>, Sends::ALONE },
	{ { "pressed", "right_pressed", "middle_pressed", "button_down", "button_up" }, "gui_input", make_control_pickable,
			Sends::ON_MOUSE_BUTTON },
	{ { "pressed", "right_pressed", "middle_pressed", "button_down", "button_up" }, "input_event", make_pickable,
			Sends::ON_MOUSE_BUTTON },
	{ { "body_entered", "body_exited" }, nullptr, meets_bodies, Sends::WITH_DATA },
	{ { "area_entered", "area_exited" }, nullptr, is_one_of<Area2D, Area3D>, Sends::WITH_DATA },
	{ { "focus_entered", "focus_exited" }, nullptr, is_one_of<Control>, Sends::ALONE },
	{ { "text_submitted" }, nullptr, is_one_of<LineEdit>, Sends::WITH_DATA },
};

bool is_about(const SystemEvent &p_line, const String &p_event) {
	for (const char *event : p_line.events) {
		if (event && p_event == event) {
			return true;
		}
	}
	return false;
}

// The add-on's script knows. It is asked once a name: a big design listens for hundreds.
bool is_system_event(const StringName &p_event) {
	static Cache<StringName, bool> answers;
	return answers.get(p_event, [](const StringName &event) {
		return addon::system_events.call(TW_NAME("is_system_event"), event).booleanize();
	});
}

// Names other than the two tested mean the left button, button_down and button_up among them.
MouseButton button_of(const StringName &p_event) {
	if (p_event == TW_NAME("right_pressed")) {
		return MOUSE_BUTTON_RIGHT;
	}
	return p_event == TW_NAME("middle_pressed") ? MOUSE_BUTTON_MIDDLE : MOUSE_BUTTON_LEFT;
}

template <typename F>
Callable handler(TWMachine *p_machine, F p_function) {
	return late_call(p_machine, "TWMachine system event", p_function);
}

// The lambdas hold their own copy of the event's name, because they run after the reference passed
// in may be gone. They get the machine as an argument instead of capturing it.
Callable handler_for(TWMachine *p_machine, const StringName &p_event, Sends p_sends) {
	switch (p_sends) {
		case Sends::WITH_DATA:
			return handler(p_machine, [=](TWMachine *machine, const LateArguments &arguments) {
				machine->_core_system_event(p_event, arguments[0]);
			});
		case Sends::ON_VISIBILITY:
			return handler(p_machine,
					[=](TWMachine *machine, const LateArguments &) { machine->_on_visibility_changed(p_event); });
		case Sends::ON_MOUSE_BUTTON:
			// gui_input brings the event as its only argument, at 0; input_event brings it second,
			// at 1.
			return handler(p_machine, [=](TWMachine *machine, const LateArguments &arguments) {
				// A body tells first through which window or camera the event came.
				machine->_on_mouse_button(arguments[arguments.size() > 1 ? 1 : 0], p_event);
			});
		default:
			return handler(p_machine, [=](TWMachine *machine, const LateArguments &) {
				machine->_core_system_event(p_event, Variant());
			});
	}
}

} // namespace

// Drops the old connections first, so calling it again doesn't make a signal heard twice. Outside
// the tree it ends there, with nothing connected.
void TWMachine::_connect_system_events() {
	_disconnect_system_events();
	if (!is_inside_tree()) {
		return;
	}
	for (uint32_t i = 0; i < events.size(); i++) {
		const StringName event = events.event(i);
		// The order counts: the second call already connects, and must be reached only for a
		// system event. What gets past this line is a system event that could not be connected.
		if (!is_system_event(event) || _listen_to_system_event(event)) {
			continue;
		}
		const Node *target = get_target();
		UtilityFunctions::push_warning(vformat(
				"Machine on %s waits for %s, but %s is %s, which never sends it. That takes %s.", get_name(), event,
				target ? String(target->get_name()) : "its node", target ? "a " + target->get_class() : "missing",
				addon::system_events.call(TW_NAME("sent_by"), event)));
	}
}

// Sources are kept by id because a node may be freed before the machine lets go of it. A freed one
// gives null and is passed over.
void TWMachine::_disconnect_system_events() {
	for (const SystemConnection &connection : system_connections) {
		Object *source = ObjectDB::get_instance(connection.source_id);
		if (source && source->is_connected(connection.signal, connection.handler)) {
			source->disconnect(connection.signal, connection.handler);
		}
	}
	system_connections.reset();
}

// Connections have to be made through here, since _disconnect_system_events undoes only what this
// list holds.
bool TWMachine::_hear(Object *p_source, const StringName &p_signal, const Callable &p_handler) {
	if (!p_source || !p_source->has_signal(p_signal)) {
		return false;
	}
	p_source->connect(p_signal, p_handler);
	system_connections.push_back({ p_source->get_instance_id(), p_signal, p_handler });
	return true;
}

// Takes the first line that fits and looks no further, even if connecting fails. So a BaseButton's
// pressed comes from its own signal, while its right_pressed falls through to gui_input.
bool TWMachine::_listen_to_system_event(const StringName &p_wanted) {
	Node *target = get_target();
	Node *window = is_inside_tree() ? get_tree()->get_root() : nullptr;
	const String wanted = p_wanted;
	for (const SystemEvent &line : system_events) {
		// The name is compared first because can_send may change the target, which should happen
		// only for an event that is waited for.
		if (!is_about(line, wanted) || (line.can_send && !line.can_send(target))) {
			continue;
		}
		Object *source = line.can_send ? target : window;
		if (line.sends == Sends::ON_MOUSE_BUTTON && !Object::cast_to<Control>(source)) {
			// A body isn't told of a release beside it. So a press ends as the pointer leaves; else the release of
			// one that began elsewhere would count as a click.
			_hear(source, TW_NAME("mouse_exited"),
					handler(this, [](TWMachine *machine, const LateArguments &) { machine->buttons_down = 0; }));
		}
		return _hear(source, line.signal ? StringName(line.signal) : p_wanted, handler_for(this, p_wanted, line.sends));
	}
	return false;
}

bool TWMachine::_pickable(Node *p_node) {
	return make_pickable(p_node);
}

// The signal tells of both directions, so the present visibility decides. A node shown under a
// hidden parent isn't visible in the tree, and a wait for shown stays unanswered.
void TWMachine::_on_visibility_changed(const StringName &p_wanted) {
	Node *target = get_target();
	const bool is_visible = target && target->call(TW_NAME("is_visible_in_tree")).booleanize();
	if (is_visible == (p_wanted == TW_NAME("shown"))) {
		const HeardFromAbove news(target);
		_core_system_event(p_wanted, Variant());
	}
}

// Each waited-for mouse event has its own handler, so one click may run this several times, and
// all of them share buttons_down. For the left button, a press sets bit 1 << 1 = 2; a release
// inside then finds the bit, clears it and sends pressed.
void TWMachine::_on_mouse_button(const Ref<InputEvent> &p_event, const StringName &p_wanted) {
	const InputEventMouseButton *event = Object::cast_to<InputEventMouseButton>(p_event.ptr());
	const MouseButton button = button_of(p_wanted);
	if (!event || event->get_button_index() != button) {
		return;
	}
	const uint32_t bit = 1u << button;
	const bool is_down_event = p_wanted == TW_NAME("button_down");
	if (event->is_pressed()) {
		buttons_down |= bit;
		if (is_down_event) {
			_core_system_event(p_wanted, Variant());
		}
		return;
	}
	// button_down was sent at the press. Its handler leaves the bit alone on release, for others
	// may still need it.
	if (is_down_event) {
		return;
	}
	const Control *control = Object::cast_to<Control>(get_target());
	// The position is relative to the control, and the right and lower edges lie outside: with a
	// width of 100, x = 99 is inside and x = 100 isn't. Other targets have no such test.
	const bool is_inside = !control || Rect2(Vector2(), control->get_size()).has_point(event->get_position());
	bool is_meant = is_inside;
	// button_up needs no earlier press here and keeps the bit, so a handler for pressed that runs
	// after it still finds it. The others clear the bit even on a release outside, or that press
	// would count toward a later release.
	if (p_wanted != TW_NAME("button_up")) {
		is_meant = is_inside && (buttons_down & bit);
		buttons_down &= ~bit;
	}
	if (is_meant) {
		_core_system_event(p_wanted, Variant());
	}
}

// Each entry holds source, signal and handler; the source is null if it has been freed since.
TypedArray<Array> TWMachine::get_system_connections() const {
	TypedArray<Array> connections;
	for (const SystemConnection &connection : system_connections) {
		connections.push_back(
				Array::make(ObjectDB::get_instance(connection.source_id), connection.signal, connection.handler));
	}
	return connections;
}
