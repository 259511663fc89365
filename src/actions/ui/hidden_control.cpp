#include "hidden_control.hpp"

#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/marks.hpp"

using namespace godot;

// What the control had before, kept on it under hidden names that the add-on's scripts know too.

static void watch(Control *control) {
	const Callable shown = late_call(control, "Set Visible: shown again", [](Control *control, const LateArguments &) {
		const bool fades_out = control->has_meta(TW_NAME("tarnwick_fade")) &&
				!as_truth(control->get_meta(TW_NAME("tarnwick_fading_in")));
		if (control->is_visible() && !fades_out) {
			give_input_back(control);
		}
	});
	control->set_meta(TW_NAME("tarnwick_input_watch"), shown);
	control->connect(TW_NAME("visibility_changed"), shown);
}

// A copy has what the hidden control remembers, but nobody watches it.
static void adopt(Node *joined) {
	Control *control = Object::cast_to<Control>(joined);
	const Callable watcher = joined->get_meta(TW_NAME("tarnwick_input_watch"), Callable());
	if (!control || watcher.get_object() == control) {
		return;
	}
	if (control->is_visible()) {
		give_input_back(control);
	} else {
		watch(control);
	}
}

void godot::take_input_from(Control *control) {
	if (!control->has_meta(TW_NAME("tarnwick_mouse_filter"))) {
		control->set_meta(TW_NAME("tarnwick_mouse_filter"), control->get_mouse_filter());
	}
	control->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	if (!control->has_meta(TW_NAME("tarnwick_input_inside"))) {
		control->set_meta(TW_NAME("tarnwick_input_inside"),
				Array::make(control->get_mouse_behavior_recursive(), control->get_focus_behavior_recursive()));
		watch(control);
		look_at_copies(TW_NAME("tarnwick_input_inside"), &adopt);
	}
	control->set_mouse_behavior_recursive(Control::MOUSE_BEHAVIOR_DISABLED);
	control->set_focus_behavior_recursive(Control::FOCUS_BEHAVIOR_DISABLED);
}

void godot::give_input_back(Control *control) {
	if (control->has_meta(TW_NAME("tarnwick_mouse_filter"))) {
		control->set_mouse_filter(Control::MouseFilter(int64_t(control->get_meta(TW_NAME("tarnwick_mouse_filter")))));
		control->remove_meta(TW_NAME("tarnwick_mouse_filter"));
	}
	if (control->has_meta(TW_NAME("tarnwick_input_inside"))) {
		const Array inside = control->get_meta(TW_NAME("tarnwick_input_inside"));
		control->set_mouse_behavior_recursive(Control::MouseBehaviorRecursive(int64_t(inside[0])));
		control->set_focus_behavior_recursive(Control::FocusBehaviorRecursive(int64_t(inside[1])));
		control->remove_meta(TW_NAME("tarnwick_input_inside"));
	}
	if (control->has_meta(TW_NAME("tarnwick_input_watch"))) {
		const Callable watcher = control->get_meta(TW_NAME("tarnwick_input_watch"));
		if (control->is_connected(TW_NAME("visibility_changed"), watcher)) {
			control->disconnect(TW_NAME("visibility_changed"), watcher);
		}
		control->remove_meta(TW_NAME("tarnwick_input_watch"));
	}
}
