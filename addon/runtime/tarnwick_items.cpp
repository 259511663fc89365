/*
 * Picks items at random by the weight of their rarity, and makes or undoes what they change in the
 * stats of a machine. Changes go through the stats script under a source, which is a word for how
 * the item came ("given ", "worn " or "used ") and its key, so that the same words find them
 * again. The static methods share one Run, which pick(), give() and take_away() keep up to date
 * until new_run() empties it. Wearing and using leave it alone.
 */
#include "tarnwick_stats.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/utility_functions.hpp>
#include <script/cpp_script.hpp>

#include <set>

using namespace godot;

namespace {

using Item = Ref<Resource>;

// The keys of the items that have turned up in it.
struct Run {
	// Never loses a key within a run, while given loses it when the item is taken away.
	std::set<String> seen;
	std::set<String> given;
};

// The item must not be null.
String key_of(const Item &p_item) {
	return p_item->call("key");
}

// Each item weighs what its rarity does. One that weighs nothing never comes up.
Item pick(Run &r_run, const Array &p_items, const PackedFloat32Array &p_weights, bool p_not_seen, bool p_counts) {
	// Each item with the sum of the weights up to and including its own. Weights of 6, 3 and 1
	// give 6, 9 and 10, so a roll of 7 goes to the second.
	std::vector<std::pair<Item, double>> sums;
	double sum = 0;
	for (const Variant &entry : p_items) {
		const Item item = entry;
		// An empty entry gets -1, which weighs nothing, like a rarity beyond the end of the
		// weights.
		const int64_t rarity = item.is_valid() ? int64_t(item->get("rarity")) : -1;
		const double weight = rarity >= 0 && rarity < p_weights.size() ? p_weights[rarity] : 0;
		if (weight > 0 && !(p_not_seen && r_run.seen.count(key_of(item)))) {
			sums.emplace_back(item, sum += weight);
		}
	}
	// randf() can return 1, so the roll can equal the whole sum. The comparison with <= below
	// still gives that to the last item.
	const double roll = sums.empty() ? 0 : UtilityFunctions::randf() * sum;
	for (const auto &[item, up_to] : sums) {
		if (roll <= up_to) {
			if (p_counts) {
				r_run.seen.insert(key_of(item));
			}
			return item;
		}
	}
	// Nothing had any weight, or all of it was seen already.
	return Item();
}

// Whoever watches a stat may free the machine.
template <typename F>
void each_change(Object *p_machine, const Array &p_changes, F p_visit) {
	// A Variant knows the object's id and can tell that it was freed, which the bare pointer
	// can't. It is asked again before each change.
	const Variant machine = p_machine;
	// A copy, as a visit may set off code that alters the item's own list.
	for (const Variant &entry : p_changes.duplicate()) {
		const Ref<Resource> change = entry;
		if (change.is_valid() && machine.get_validated_object()) {
			p_visit(change);
		}
	}
}

Ref<Script> stats() {
	return Scripts::load("res://addons/tarnwick/runtime/tarnwick_stats.gd");
}

// Given and worn items stack; one that is used for a time does not.
void make(Object *p_machine, const Ref<Resource> &p_change, const String &p_source, bool p_stack) {
	stats()->call(p_change->get("multiplies") ? "multiply" : "add", p_machine, p_change->get("stat"), p_source,
			p_change->get("amount"), p_stack);
}

// An item that was given and is worn too does its changes twice, under two sources.
void make_changes(Object *p_machine, const Item &p_item, const char *p_how) {
	each_change(p_machine, p_item->get("changes"),
			[&](const Ref<Resource> &change) { make(p_machine, change, p_how + key_of(p_item), true); });
}

// The item's key and the stats it names must be the same as when the changes were made, or the
// source is not found.
void undo_changes(Object *p_machine, const Item &p_item, const char *p_how) {
	each_change(p_machine, p_item->get("changes"), [&](const Ref<Resource> &change) {
		stats()->call("take_away", p_machine, change->get("stat"), p_how + key_of(p_item));
	});
}

// A second potion starts the time of the first anew.
void use_up(Object *p_machine, const Item &p_item) {
	// Above 0 the change runs out by itself; otherwise it is for good.
	const double seconds = p_item->get("lasts_seconds");
	const String source = "used " + key_of(p_item);
	each_change(p_machine, p_item->get("when_used"), [&](const Ref<Resource> &change) {
		const StringName stat = change->get("stat");
		if (seconds > 0) {
			ClassDBSingleton::get_singleton()->class_call_static(
					"TWModifyStatAction", "run_out_later", p_machine, stat, source, seconds);
			make(p_machine, change, source, false);
		} else {
			// Written straight into the value, with no source to take it away by. From 20, an
			// amount of 5 makes 25, or 100 if it multiplies.
			const double now = p_machine->call("get_value", stat, 0.0);
			const double amount = change->get("amount");
			set_number(p_machine, stat, change->get("multiplies") ? now * amount : now + amount);
		}
	});
}

} // namespace

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_items.gd", "", [](ScriptBuilder &script) {
	const auto run = std::make_shared<Run>();

	script.static_method(
			D_METHOD("pick", "items", "weights", "not_seen", "counts"),
			[run](const Array &items, const PackedFloat32Array &weights, bool not_seen, bool counts) {
				return pick(*run, items, weights, not_seen, counts);
			},
			true);
	script.static_method(
			D_METHOD("was_given", "item"), [run](const Item &item) { return run->given.count(key_of(item)) > 0; });
	// Empties the shared Run in place, so all methods see it. Changes already made to machines
	// stay.
	script.static_method(D_METHOD("new_run"), [run]() { *run = Run(); });
	script.static_method(D_METHOD("give", "machine", "item"), [run](Object *machine, const Item &item) {
		run->seen.insert(key_of(item));
		run->given.insert(key_of(item));
		make_changes(machine, item, "given ");
	});
	// The item stays seen, so a pick of unseen items still leaves it out.
	script.static_method(D_METHOD("take_away", "machine", "item"), [run](Object *machine, const Item &item) {
		run->given.erase(key_of(item));
		undo_changes(machine, item, "given ");
	});
	script.static_method(D_METHOD("apply_changes", "machine", "item"),
			[](Object *machine, const Item &item) { make_changes(machine, item, "worn "); });
	script.static_method(D_METHOD("undo_changes", "machine", "item"),
			[](Object *machine, const Item &item) { undo_changes(machine, item, "worn "); });
	script.static_method(
			D_METHOD("use_up", "machine", "item"), [](Object *machine, const Item &item) { use_up(machine, item); });

	script.static_method(D_METHOD("no_item_words", "item_variable"), [](const StringName &item_variable) {
		return item_variable.is_empty() ? String("no item is picked under Item")
										: vformat("there is no item in the variable %s", item_variable);
	});
	// Tells apart a node that is missing and one that is there without a machine.
	script.static_method(D_METHOD("no_machine_words", "machine", "path"), [](Node *machine, const NodePath &path) {
		const Node *node = machine->get_node_or_null(path);
		return node ? vformat("%s has no Machine on it", node->get_name())
					: String("the node named in On was not found");
	});
});
