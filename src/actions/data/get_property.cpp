/*
 * Reads a property of a node by its name or path and puts the value into a variable. One function
 * does the work in order: find the node, read the value, then either store it or warn. On each
 * failure the variable is left untouched.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/properties.hpp"
#include "toolbox/variables/give_copy.hpp"

using namespace godot;

// The first two are indexes into the warnings table of _warn_get, so their order has to match it.
enum { NO_VARIABLE, NO_NODE, NO_PROPERTY };

class TWGetPropertyAction : public TWMachineAction {
	TW_KIND(TWGetPropertyAction, TWMachineAction,
			"Read any property of any node into one of the machine's variables, such as a position, whether something is visible, or a setting of another plugin's node.")

	NodePath node_path;
	StringName property;
	StringName store_in;

	String summary_default() const override { return vformat("%s = %s", store_in, property); }

	TW_WARNING(_warn_get, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Get Property on {machine} has no variable to put the value in. Pick one under Store In.",
			"Get Property on {machine}: {path} points at nothing, so {variable} is left as it was. Pick the node under Node.",
		};
		// NO_PROPERTY is 2 and the table has two entries, so this case is reported here and must
		// return before the table is used.
		if (which == NO_PROPERTY && node) {
			report_warning(
					"Get Property on {machine}: {node} has no property called {property}, so {variable} is left as it was. Pick one from the list beside the box.",
					m, vformat("get:%s:%s", int64_t(node->get_instance_id()), property),
					{ { "node", node }, { "property", property }, { "variable", store_in } });
			return;
		}
		report_warning(warnings, which, m, index, { { "path", name_in_line(node_path) }, { "variable", store_in } });
	}
};

static void get_property(Work<TWGetPropertyAction> &work) {
	Node *node = work.node(work->node_path);
	if (is_empty(work->store_in) || !node) {
		// When both the variable and the node are missing, the variable is the one reported.
		return TW_WARN(work, _warn_get, is_empty(work->store_in) ? NO_VARIABLE : NO_NODE, nullptr);
	}
	const std::shared_ptr<const PropertyName> property = property_named(work->property);
	const Variant value = property->value_of(node);
	// NIL alone proves nothing, because a property that exists may hold null. That null is stored
	// like any other value, and the warning is kept for a property the node doesn't have.
	if (value.get_type() == Variant::NIL && !has_property(node, property->whole)) {
		TW_WARN(work, _warn_get, NO_PROPERTY, node);
	} else {
		give_copy(work, work.machine, work->store_in, value);
	}
}

TW_DESCRIBE(TWGetPropertyAction) {
	kind.does<get_property>();

	TW_SETTING(node_path, "Node to read. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(property,
			"The property to read, picked from the list of what the node has. A colon reaches inside one, as in \"position:y\".");
	TW_SETTING(store_in, "The variable the value goes into.");
}
