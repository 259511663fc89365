#include "hidden_control.hpp"

#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/values.hpp"

#include <initializer_list>

using namespace godot;

// What the control had before, kept on it under hidden names that the add-on's scripts know too. A copy has them as
// well, but they are about the first: only that one has a watcher of its own.

static bool is_kept_from_input(const Control *control) {
	const Callable watcher = control->get_meta(TW_NAME("tarnwick_input_watch"), Callable());
	return watcher.get_object() == control;
}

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

static const StringName &setter(int setting) {
	return setting == 0	   ? TW_NAME("set_mouse_filter")
			: setting == 1 ? TW_NAME("set_mouse_behavior_recursive")
						   : TW_NAME("set_focus_behavior_recursive");
}

// What is connected for good is copied, and saved with a scene. So a copy, which nobody watches, puts itself right as
// soon as it is ready. The first does so too when it gets ready only now, and is hidden again.
static void mend_copies(Control *control) {
	const Array inside = control->get_meta(TW_NAME("tarnwick_input_inside"));
	const Variant settings[] = { control->get_meta(TW_NAME("tarnwick_mouse_filter")), inside[0], inside[1] };
	for (int i = 0; i < 3; i++) {
		control->connect(TW_NAME("ready"), Callable(control, setter(i)).bind(settings[i]), Object::CONNECT_PERSIST);
	}
	if (!control->is_node_ready()) {
		const auto hide_again = [](Control *control, const LateArguments &) {
			if (is_kept_from_input(control)) {
				take_input_from(control);
			}
		};
		control->connect(
				TW_NAME("ready"), late_call(control, "Set Visible: ready", hide_again), Object::CONNECT_ONE_SHOT);
	}
}

void godot::take_input_from(Control *control) {
	if (!is_kept_from_input(control)) {
		control->set_meta(TW_NAME("tarnwick_mouse_filter"), control->get_mouse_filter());
		control->set_meta(TW_NAME("tarnwick_input_inside"),
				Array::make(control->get_mouse_behavior_recursive(), control->get_focus_behavior_recursive()));
		watch(control);
		mend_copies(control);
	}
	control->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	control->set_mouse_behavior_recursive(Control::MOUSE_BEHAVIOR_DISABLED);
	control->set_focus_behavior_recursive(Control::FOCUS_BEHAVIOR_DISABLED);
}

void godot::give_input_back(Control *control) {
	if (is_kept_from_input(control)) {
		const Array inside = control->get_meta(TW_NAME("tarnwick_input_inside"));
		control->disconnect(TW_NAME("visibility_changed"), control->get_meta(TW_NAME("tarnwick_input_watch")));
		control->set_mouse_filter(Control::MouseFilter(int64_t(control->get_meta(TW_NAME("tarnwick_mouse_filter")))));
		control->set_mouse_behavior_recursive(Control::MouseBehaviorRecursive(int64_t(inside[0])));
		control->set_focus_behavior_recursive(Control::FocusBehaviorRecursive(int64_t(inside[1])));
	}
	for (int i = 0; i < 3; i++) {
		const Callable mended(control, setter(i));
		if (control->is_connected(TW_NAME("ready"), mended)) {
			control->disconnect(TW_NAME("ready"), mended);
		}
	}
	for (const StringName &kept :
			{ TW_NAME("tarnwick_mouse_filter"), TW_NAME("tarnwick_input_inside"), TW_NAME("tarnwick_input_watch") }) {
		control->remove_meta(kept);
	}
}
