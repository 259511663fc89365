/*
 * Takes mouse and focus input from a control and later gives it back, by way of claims on three
 * properties and notes kept as metadata on the control. take_input_from notes the old values,
 * connects a watcher to visibility_changed and then makes its claims. Once the control is visible
 * and not fading out, the watcher calls give_input_back, which restores the values, disconnects
 * the watcher and removes the notes.
 */
#include "hidden_control.hpp"

#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/claims.hpp"

using namespace godot;

// What the control had before is kept on it, under names that the add-on's scripts know and use as well.
static const StringName &settings_name(int which) {
	return which == 0	 ? TW_NAME("mouse_filter")
			: which == 1 ? TW_NAME("mouse_behavior_recursive")
						 : TW_NAME("focus_behavior_recursive");
}

// An entry means that the claims were made here. Without one, give_input_back goes by the
// metadata.
static Beside<std::vector<Claim>> taken;

static void watch(Control *control) {
	const Callable shown = late_call(control, "Set Visible: shown again", [](Control *control, const LateArguments &) {
		const bool fades_out = control->has_meta(TW_NAME("tarnwick_fade")) &&
				!as_truth(control->get_meta(TW_NAME("tarnwick_fading_in"), false));
		if (control->is_visible() && !fades_out) {
			give_input_back(control);
		}
	});
	control->set_meta(TW_NAME("tarnwick_input_watch"), shown);
	control->connect(TW_NAME("visibility_changed"), shown);
}

void godot::take_input_from(Control *control) {
	// A script may have done it already.
	const bool is_ignored = control->get_mouse_filter() == Control::MOUSE_FILTER_IGNORE;
	// An ignored mouse alone proves nothing, as the control may have been set up that way. With
	// the note beside it, the input is already taken, and going on would note the taken values as
	// the old ones.
	if (taken.find(control) || (is_ignored && control->has_meta(TW_NAME("tarnwick_mouse_filter")))) {
		return;
	}
	control->set_meta(TW_NAME("tarnwick_mouse_filter"), control->get_mouse_filter());
	control->set_meta(TW_NAME("tarnwick_input_inside"),
			Array::make(control->get_mouse_behavior_recursive(), control->get_focus_behavior_recursive()));
	watch(control);
	std::vector<Claim> &claims = taken.of(control);
	// The third claim starts with the focus setting as it is, so all three are stored before the
	// focus goes. The change is then made through a temporary Claim, as a listener may empty this
	// vector through give_input_back.
	claims = { Claim(control, settings_name(0), Control::MOUSE_FILTER_IGNORE),
		Claim(control, settings_name(1), Control::MOUSE_BEHAVIOR_DISABLED),
		Claim(control, settings_name(2), control->get_focus_behavior_recursive()) };
	// Whoever hears that the focus goes may show the control again, or free it.
	Claim(claims[2]).show(Control::FOCUS_BEHAVIOR_DISABLED);
}

void godot::give_input_back(Control *control) {
	const Callable watcher = control->get_meta(TW_NAME("tarnwick_input_watch"), Callable());
	const Object *watched = watcher.get_object();
	if (std::vector<Claim> *own = taken.find(control)) {
		// Moved out and forgotten before they end, so a call that comes back in meanwhile finds no
		// entry.
		std::vector<Claim> last = std::move(*own);
		taken.forget(control);
		end_all(last);
	} else if (!watched || watched == control) {
		// A script has taken it. What a copy comes with is the first's.
		const Array inside = control->get_meta(TW_NAME("tarnwick_input_inside"), Array());
		control->set(
				settings_name(0), control->get_meta(TW_NAME("tarnwick_mouse_filter"), control->get_mouse_filter()));
		// Entry 0 goes to settings_name(1) and entry 1 to settings_name(2). Without the note the
		// array is empty and nothing is set.
		for (int i = 0; i < MIN(inside.size(), 2); i++) {
			control->set(settings_name(1 + i), inside[i]);
		}
	}
	if (watched == control && control->is_connected(TW_NAME("visibility_changed"), watcher)) {
		control->disconnect(TW_NAME("visibility_changed"), watcher);
	}
	control->remove_meta(TW_NAME("tarnwick_mouse_filter"));
	control->remove_meta(TW_NAME("tarnwick_input_inside"));
	control->remove_meta(TW_NAME("tarnwick_input_watch"));
}
