/*
 * Asks an inventory whether it is empty, full or carrying enough of one item. holds finds the
 * inventory first, because each test needs it, and then calls it by method name, since it is held
 * as a plain Node. The item is looked up only for the counting test. A missing inventory or item
 * is refused with a cause that picks the warning.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/items.hpp"

using namespace godot;

// These are places in the warnings array of _warn_bag_has, so a new cause needs its sentence at
// the same position.
enum { NO_INVENTORY, NO_ITEM };

class TWInventoryHasCondition : public TWMachineCondition {
	TW_KIND(TWInventoryHasCondition, TWMachineCondition,
			"What an inventory is carrying. Has it at least so many of something? Is it full? Is it empty? The question a door asks about a key, a shop asks about coins, and a \"your pack is full\" message asks before a pickup.")

	TW_ENUM(Test, HAS, IS_FULL, IS_EMPTY)

	NodePath bag_path;
	Test test = HAS;
	Ref<Resource> item;
	StringName item_variable;
	int64_t at_least = 1;

	// The summary and the check both go through here, so they agree on the number: 0 or -3 becomes
	// 1, and 5 stays 5.
	int64_t wanted_count() const { return MAX(at_least, int64_t(1)); }
	String summary_default() const override {
		const String bag = name_in_line(bag_path, "The inventory");
		if (test == IS_EMPTY || test == IS_FULL) {
			return vformat(test == IS_EMPTY ? "%s is empty" : "%s is full", bag);
		}
		// A variable's name is shown ahead of the fixed item, in the same order in which
		// item_asked_about chooses.
		String what = item_variable;
		if (what.is_empty()) {
			what = item.is_valid() ? text_of(item) : String("nothing");
		}
		return vformat("%s has %d %s", bag, wanted_count(), what);
	}

	TW_WARNING(_warn_bag_has, TWMachineBase *m, int32_t which) {
		static constexpr Warning warnings[] = {
			"Inventory Has on {machine}: there is no Inventory to ask about, so the answer is no. Add an Inventory node under {node}, or point Bag at one.",
			"Inventory Has on {machine}: {no_item}, so the answer is no.",
		};
		report_warning(warnings, which, m,
				{ { "node", name_in_line(bag_path) },
						{ "no_item", which == NO_ITEM ? no_item_words(item_variable) : String() } });
	}
};

static Object *item_asked_about(const Question<TWInventoryHasCondition> &question) {
	// Once a variable is named it alone decides. If it holds nothing, or something that is no
	// item, the result is null and the fixed item is not used in its place.
	if (is_empty(question->item_variable)) {
		return question->item.ptr();
	}
	Object *held = object_in(question.variable(question->item_variable));
	return is_item(held) ? held : nullptr;
}

static bool holds(Question<TWInventoryHasCondition> &question) {
	Node *bag = inventory_on(question.node(question->bag_path));
	if (!bag) {
		return TW_REFUSE(question, _warn_bag_has, NO_INVENTORY);
	}
	switch (question->test) {
		case TWInventoryHasCondition::IS_EMPTY:
			return int64_t(bag->call(TW_NAME("stacks"))) == 0;
		case TWInventoryHasCondition::IS_FULL:
			return bag->call(TW_NAME("is_full")).booleanize();
		default:
			break;
	}
	// Only the counting test gets this far, so asking for empty or full works with no item picked.
	Object *item = item_asked_about(question);
	return item ? bag->call(TW_NAME("has"), item, question->wanted_count()).booleanize()
				: TW_REFUSE(question, _warn_bag_has, NO_ITEM);
}

TW_DESCRIBE(TWInventoryHasCondition) {
	kind.script("bag_has");
	kind.check<holds>();

	TW_SETTING(bag_path, "The inventory to ask about. Leave empty for the Inventory on this machine's own node.");
	TW_SETTING(test, "What to ask.");
	TW_SETTING(item, "The item to look for.").resource("TWItem").shown_for<&self_type::test, HAS>();
	TW_SETTING(item_variable, "A Resource variable holding the item instead, such as the one Pick Item chose.")
			.shown_for<&self_type::test, HAS>();
	TW_SETTING(at_least, "How many of it there must be for the answer to be yes. Less than 1 asks for 1.")
			.range("1,100,1,or_greater,hide_slider")
			.shown_for<&self_type::test, HAS>();
}
