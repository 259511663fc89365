#include "controls.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/range.hpp>

using namespace godot;

class TWSetValueAction : public TWMachineAction {
	TW_KIND(TWSetValueAction, TWMachineAction,
			"Set the value of a ProgressBar, a slider, a SpinBox or another Range, such as a health bar that follows the health variable. It keeps it there while the state runs, unless Run Mode says Once.")

	NodePath node_path;
	double value = 1;
	StringName value_variable;
	bool as_fraction = false;
	double smoothing = 0;

	struct Memory {
		std::optional<double> glided_to;
	};

	TWSetValueAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return vformat("Set %s to %s", name_in_line(node_path), amount_in_line(value, value_variable));
	}
	// Asked once for all machines, before any has read its variables.
	bool needs_every_tick_default() const override {
		return smoothing > 0 || !is_typed_in("smoothing") || value_variable.is_empty();
	}
	PackedStringArray variables_to_watch_default() const override {
		return repeats() && !needs_every_tick_default() ? those_set({ value_variable }) : PackedStringArray();
	}

	TW_PLAIN_WARNING_OF(_warn_set_value, Node *node,
			node ? "Set Value on {machine}: {node} has no value to set. It wants a ProgressBar, a Slider, a SpinBox or another Range."
				 : "Set Value on {machine}: there is no node at {path} to set. Pick a ProgressBar, a Slider or a SpinBox under Node.",
			{ "path", name_in_line(node_path) }, { "node", node })
};

// A bar that shows a variable goes as far as the variable does. Whoever listens to the bar may end it or the state.
static bool follow_limits(Work<TWSetValueAction> &work, Range *range, const Array &limits) {
	const uint64_t id = range->get_instance_id();
	if (limits[0].get_type() != Variant::NIL && !Math::is_equal_approx(range->get_min(), double(limits[0]))) {
		range->set_min(limits[0]);
	}
	if (ObjectDB::get_instance(id) && limits[1].get_type() != Variant::NIL &&
			!Math::is_equal_approx(range->get_max(), double(limits[1]))) {
		range->set_max(limits[1]);
	}
	return ObjectDB::get_instance(id) && work.still_here();
}

static void set_value(Work<TWSetValueAction> &work, double delta) {
	Node *node = work.node(work->node_path);
	write_on_next_too(work, node, [](Work<TWSetValueAction> &late) { set_value(late, 0); });
	Range *range = as_class<Range>(node);
	if (!range) {
		return TW_WARN(work, _warn_set_value, node);
	}
	double goal = work.number(work->value, work->value_variable);
	// The range would keep it, and so would a glide that starts from there.
	if (Math::is_nan(goal)) {
		return;
	}
	if (work->as_fraction) {
		goal = Math::lerp(range->get_min(), range->get_max(), CLAMP(goal, 0.0, 1.0));
	} else if (!is_empty(work->value_variable) &&
			!follow_limits(work, range, work.machine->limits_of(work->value_variable))) {
		return;
	}
	// A glide that is under way stands while time does.
	if (work->smoothing > 0 && (delta > 0 || work.own().glided_to)) {
		// Not from where the range is: it may have rounded the last small step away.
		std::optional<double> &at = work.own().glided_to;
		at = goal = Math::move_toward(at ? *at : range->get_value(), goal, work->smoothing * delta);
	}
	range->set_value(goal);
}

// A glide begins with the first update.
static void start(Work<TWSetValueAction> &work) {
	if (!work.every_frame()) {
		set_value(work, 0);
		work.finish();
	} else if (work->smoothing <= 0) {
		set_value(work, 0);
	}
}

TW_DESCRIBE(TWSetValueAction) {
	kind.does<set_value>();
	kind.enter<start>();

	TW_SETTING(node_path, "The bar, slider or box to set. Leave empty for Self, the node this Machine works on.")
			.hint(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "Range");
	TW_SETTING(value, "The value to set.");
	TW_SETTING(value_variable,
			"Read the value from this variable instead. The bar then goes as far as the variable's Min and Max.");
	TW_SETTING(as_fraction,
			"Take the value as a share of the bar, from 0 for empty to 1 for full, whatever the bar's own limits are.");
	TW_SETTING(smoothing, "On Every Frame, glide to the value by this much a second. 0 jumps there.")
			.range("0,30,0.01,or_greater,hide_slider");
}
