#pragma once

#include "bag.hpp"

#include "kind/kind.hpp"

namespace godot {

// What most kinds here work with. Some have `how_many` or `how_many_variable` too, and `on_path` for whom it changes.
class ItemAction : public TWMachineAction {
public:
	Item item;
	StringName item_variable;
};

template <typename T>
void declare_item(Kind<T> &kind, const char *help) {
	kind.template setting<&T::item>("item", help).resource("TWItem");
	kind.template setting<&T::item_variable>(
			"item_variable", "A Resource variable holding the item instead, such as the one Pick Item chose.");
}

struct NoItem {
	std::optional<StringName> variable;
};

// Null when they name none. A variable that holds something else is told once.
template <typename T>
Item item_of(const Work<T> &work) {
	const StringName &variable = work->item_variable;
	if (is_empty(variable)) {
		return work->item;
	}
	const Variant held = work.variable(variable);
	Object *object = object_in(held);
	if (is_item(object)) {
		return Object::cast_to<Resource>(object);
	}
	const bool is_worth_a_word = !holds_nothing(held) && is_news(work.template remembered<NoItem>().variable, variable);
	return is_worth_a_word ? item_in(work.machine, variable) : Item();
}

template <typename T>
int64_t how_many_of(const Work<T> &work) {
	return whole_part(work.number(double(work->how_many), work->how_many_variable));
}

// Empty for what can't be worn.
inline StringName slot_of(const Item &item) {
	const Variant slot = item->get(TW_NAME("equips_to"));
	return is_text(slot) ? StringName(slot) : StringName();
}

// The machine of the node at `on_path`, and the action's own when that is empty. A change to its variables may free it.
template <typename T>
MachineHandle changed_machine(const Work<T> &work) {
	if (!work.machine_exists()) {
		return MachineHandle();
	}
	Node *node = work->on_path.is_empty() ? work.machine : work.node(work->on_path);
	TWMachineBase *machine = Object::cast_to<TWMachineBase>(node);
	return MachineHandle(machine ? machine : TWMachine::machine_of(node));
}

// Has one of the add-on's rules change the machine by an item, if the machine is still there. One that hasn't started
// yet is changed when it does: starting gives its variables their first values.
inline void change_by_item(const StringName &rule, const MachineHandle &machine, const Item &item) {
	const auto change = [rule, item](TWMachineBase *changed, const LateArguments &) {
		addon::items.call(rule, changed, item);
	};
	TWMachineBase *changed = machine.get();
	if (changed && changed->has_variables()) {
		change(changed, LateArguments(nullptr, 0));
	} else if (changed) {
		changed->connect(TW_NAME("state_changed"), late_call(changed, "Items: change it once started", change),
				Object::CONNECT_ONE_SHOT);
	}
}

// For captions and warnings.

template <typename T>
String item_in_line(const T &action, const String &if_none = "nothing") {
	if (!action.item_variable.is_empty()) {
		return action.item_variable;
	}
	return action.item.is_valid() ? text_of(action.item) : if_none;
}

template <typename T>
String how_many_in_line(const T &action) {
	return name_or(action.how_many_variable, String::num_int64(action.how_many));
}

// Where less than 1 stands for all there are.
template <typename T>
String how_many_or_every(const T &action) {
	return action.how_many < 1 && action.how_many_variable.is_empty() ? String("every") : how_many_in_line(action);
}

// What follows a number that was read from the variable.
inline String from_variable_words(const StringName &variable) {
	return variable.is_empty() ? String() : vformat(" (from %s)", variable);
}

// Why there is no machine at the path.
inline String no_machine_words(TWMachineBase *machine, const NodePath &path) {
	return addon::items.call("no_machine_words", machine, path);
}

inline const char *missing_inventory_words(bool is_the_worn_one) {
	return is_the_worn_one ? "the worn Inventory" : "the carried Inventory";
}

} // namespace godot
