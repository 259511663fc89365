/*
 * Sets whether a button is disabled and can store the result in a variable. grey_out does the
 * whole job each time the action runs: it finds the node, writes the state and reads it back for
 * the variable. The overrides in the class decide whether a repeating action runs by ticks or by
 * watching a variable.
 */
#include "controls.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/base_button.hpp>

using namespace godot;

// The values index the warnings below, so a new one needs its message at the same position.
enum { NO_NODE, NO_BUTTON, UNFIT_VARIABLE };

class TWSetDisabledAction : public TWMachineAction {
	TW_KIND(TWSetDisabledAction, TWMachineAction,
			"Grey a button out, or make it usable again, such as Continue while there is no saved game.")

	NodePath node_path;
	bool button_disabled = true;
	StringName store_in;

	String summary_default() const override {
		return vformat("%s %s", button_disabled ? "Disable" : "Enable", name_in_line(node_path));
	}
	// A typed value has no variable whose change could prompt another run, so it needs the tick.
	// One read from a variable is watched instead, through the method below.
	bool needs_every_tick_default() const override { return is_typed_in("button_disabled"); }
	PackedStringArray variables_to_watch_default() const override {
		return repeats() ? those_set({ get_from_variables().get(TW_NAME("button_disabled"), StringName()) })
						 : PackedStringArray();
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("store_in")); }

	TW_WARNING(_warn_disabled, TWMachineBase *m, int32_t index, int32_t which, Node *node, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Set Disabled on {machine}: there is no node at {path}. Pick a Button, a CheckBox or another button under Node.",
			"Set Disabled on {machine}: {node} is not a button, so it cannot be greyed out. Pick a Button, a CheckBox or another button under Node.",
			"Set Disabled on {machine}: {variable} holds {held}, and whether a button is greyed out is a bool, so {variable} is left as it was. Store it in a bool variable.",
		};
		report_warning(warnings, which, m, index,
				{ { "path", name_in_line(node_path) }, { "node", node }, { "variable", store_in },
						{ "held", kind_in_words(now) } });
	}
};

static void grey_out(Work<TWSetDisabledAction> &work) {
	Node *node = work.node(work->node_path);
	write_on_next_too(work, node, grey_out);
	BaseButton *button = Object::cast_to<BaseButton>(node);
	if (!button) {
		// The warning depends on whether a node was found at all. Nothing is stored in either
		// case, so the variable keeps its old value.
		return TW_WARN(work, _warn_disabled, node ? NO_BUTTON : NO_NODE, node);
	}
	button->set_disabled(work->button_disabled);
	// Stores what the button reports, not the setting. If the variable can't take it, the button
	// stays changed and a warning follows.
	if (!work.store_fitted(work->store_in, button->is_disabled())) {
		TW_WARN(work, _warn_disabled, UNFIT_VARIABLE, node, work.variable(work->store_in));
	}
}

TW_DESCRIBE(TWSetDisabledAction) {
	kind.does<grey_out>();

	TW_SETTING(node_path, "The button. Leave empty for Self, the node this Machine works on.")
			.hint(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "BaseButton");
	TW_SETTING(button_disabled,
			"On greys it out, off makes it usable. Read from a variable on Every Frame, the button follows the variable.");
	TW_SETTING(store_in, "The bool variable that is told whether the button is greyed out now. Empty stores nothing.");
}
