/*
 * Lays loot around a body in three steps: by chance one item from a list with its numbers varied,
 * then what it carries, then gold. Ground notes the body's position and surroundings before
 * anything falls, and its lay makes each pickup through the add-on's scripts. The steps share one
 * list of what fell, and gold comes last because it looks at that list. The events are sent from
 * the list at the end, once the bag has given up what was laid.
 */
#include "random_items.hpp"

#include "base/dice.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/script.hpp>

#include <algorithm>

using namespace godot;

class TWDropLootAction : public RandomItemAction {
	TW_KIND(TWDropLootAction, TWMachineAction,
			"Make loot fall on the floor, as a beaten enemy, a broken pot or an opened chest does: now and then an item from a list, a handful of gold, and everything it carries. The player picks it up by walking over it.")

	double item_chance = 50;
	bool drops_what_it_carries = true;
	double varies_by = 20;
	int64_t gold_least = 0;
	int64_t gold_most = 0;
	StringName gold_goes_into = "gold";
	Ref<AudioStream> item_sound;
	Ref<AudioStream> gold_sound;
	StringName dropped_event;

	String summary_default() const override {
		PackedStringArray parts;
		if (!items.is_empty()) {
			parts.push_back(vformat("%d%% an item from %d", whole_part(item_chance), items.size()));
		}
		if (gold_most > 0) {
			parts.push_back(vformat("%d to %d gold", gold_least, gold_most));
		}
		if (drops_what_it_carries) {
			parts.push_back("what it carries");
		}
		return vformat("Drop %s", parts.is_empty() ? String("nothing yet") : String(" and ").join(parts));
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("dropped_event")); }

	TW_BOUND(static Ref<Script>, ground_loot) { return Object::cast_to<Script>(addon::ground_loot.loaded()); }
	// A varied item has no file. It is saved as the path in this metadata and its numbers, and made again from those.
	TW_BOUND(static StringName, varied_from) { return TW_NAME("tarnwick_varied_from"); }
	// The amounts keep the order of the changes, and a change that is gone still takes a place as
	// 0.0, because with_numbers matches them by position.
	static Dictionary numbers_of(const Item &p_item) {
		ERR_FAIL_COND_V(p_item.is_null(), Dictionary());
		Array amounts;
		for (const Variant &each : Array(p_item->get(TW_NAME("changes")))) {
			const Object *change = object_in(each);
			amounts.push_back(change ? change->get(TW_NAME("amount")) : Variant(0.0));
		}
		Dictionary numbers;
		numbers["damage"] = p_item->get(TW_NAME("damage"));
		numbers["changes"] = amounts;
		return numbers;
	}
	static Item with_numbers(const Item &p_item, const Dictionary &numbers);

	TW_PLAIN_WARNING_OF(_warn, Node *body,
			"Drop Loot on {machine} drops loot onto the floor where {body} is, and {it} has no place in the world, as it is not a 2D or a 3D node.",
			{ "body", body ? Variant(body) : Variant("nothing") }, { "it", body ? Variant(body) : Variant("it") })
};

// Works on a deep copy, so the item passed in keeps its numbers. Without a damage entry the copy's
// own damage stays.
Item TWDropLootAction::with_numbers(const Item &p_item, const Dictionary &numbers) {
	ERR_FAIL_COND_V(p_item.is_null(), Ref<Resource>());
	const Item copy = p_item->duplicate(true);
	ERR_FAIL_COND_V(copy.is_null(), Ref<Resource>());
	copy->set_meta(varied_from(), p_item->get_path());
	copy->set(TW_NAME("damage"), double(numbers.get("damage", copy->get(TW_NAME("damage")))));

	const Array amounts = numbers.get("changes", Array());
	Array changes = copy->get(TW_NAME("changes"));
	// Stops at the shorter list: two amounts for an item with three changes leave the third as it
	// is.
	for (int64_t i = 0; i < MIN(amounts.size(), changes.size()); i++) {
		// Even a deep copy shares a change that has a file of its own.
		const Ref<Resource> shared = resource_in(changes[i]);
		const Ref<Resource> own = shared.is_valid() ? shared->duplicate() : shared;
		if (own.is_valid()) {
			own->set(TW_NAME("amount"), double(amounts[i]));
			changes[i] = own;
		}
	}
	return copy;
}

// A copy whose numbers are better or worse by up to a share of themselves.
static Item varied(const Item &item, double share) {
	// A share of 0.2 draws a factor from 0.8 to 1.2, so a damage of 10 ends between 8 and 12.
	const auto vary = [share](double number) { return number * UtilityFunctions::randf_range(1 - share, 1 + share); };
	Dictionary numbers = TWDropLootAction::numbers_of(item);
	const double damage = numbers["damage"];
	// Damage of 0 or less isn't varied. Above that it stays at least 1: a damage of 1 times 0.4
	// would round to 0, and becomes 1 instead.
	if (damage > 0) {
		numbers["damage"] = std::max(1.0, Math::round(vary(damage)));
	}
	// The same Array that numbers holds, as Godot shares arrays by reference, so what the loop
	// writes reaches with_numbers without being put back.
	Array amounts = numbers["changes"];
	for (int64_t i = 0; i < amounts.size(); i++) {
		const double amount = amounts[i];
		// A small one, as a factor is, would be rounded out of all proportion.
		const double kept = Math::abs(amount) < 2 ? vary(amount) : Math::round(vary(amount));
		// Amounts from 2 up never fall below 1: 2 times 0.2 is 0.4, rounds to 0 and becomes 1. A
		// negative one keeps its sign, so -10 times 1.2 is -12, and 1.5 times 1.1 stays at 1.65,
		// unrounded.
		amounts[i] = amount >= 2 ? std::max(1.0, kept) : kept;
	}
	const Item copy = TWDropLootAction::with_numbers(item, numbers);
	// If the copy fails, the item drops as it was made.
	return copy.is_valid() ? copy : item;
}

namespace {

// The ground around a body, as it was before anything fell: a pickup that joins the scene may end the body.
class Ground {
public:
	Ground(Node *body, const StringName &p_gold_variable) : centre(position_of(body)), gold_variable(p_gold_variable) {
		// A body outside the tree has no player or scene to look for. Its parent then serves as
		// home, and the body alone decides whether the loot lies in a line.
		SceneTree *tree = body->is_inside_tree() ? body->get_tree() : nullptr;
		const Node *player = tree ? tree->get_first_node_in_group(TW_NAME("player")) : nullptr;
		home = tree ? scene_beside(body) : body->get_parent();
		is_a_line = is_side_on(body) || (player && is_side_on(player));
	}

	// An item or, without one, gold. Null when no pickup was made.
	Object *lay(const Item &item, int64_t gold, Ref<AudioStream> sound) const {
		const bool in_3d = centre.get_type() == Variant::VECTOR3;
		const Variant spread = draw_spread(in_3d);
		// home is looked up at each call, as a pickup laid earlier may have caused it to be freed.
		const Variant laid = (in_3d ? addon::ground_loot_3d : addon::ground_loot)
									 .call(TW_NAME("lay"), object_in(home), centre, item, gold, spread);
		Object *pickup = object_in(laid);
		if (pickup) {
			pickup->set(TW_NAME("gold_variable"), gold_variable);
			pickup->set(TW_NAME("picked_up_sound"), sound);
		}
		// Looked up once more, since setting the properties may run script code that frees the
		// pickup.
		return object_in(laid);
	}

private:
	Variant home;
	Variant centre;
	StringName gold_variable;
	bool is_a_line;

	// A ring on the floor, which in 2D is seen at a slant or from the side.
	Variant draw_spread(bool in_3d) const {
		constexpr real_t pixels_in_a_metre = 32;
		// The distance is 24 to 56 pixels, which makes 0.75 to 1.75 metres in 3D. Seen from above
		// in 2D the height is halved, so 40 straight down lands 20 below the centre. Seen from the
		// side it is 0, and the loot spreads left and right only.
		const real_t angle = UtilityFunctions::randf() * Math::TAU;
		const Vector2 out = Vector2::from_angle(angle) * real_t(UtilityFunctions::randf_range(24, 56));
		return in_3d ? Variant(Vector3(out.x, 0, out.y) / pixels_in_a_metre)
					 : Variant(Vector2(out.x, is_a_line ? 0 : out.y / 2));
	}
};

} // namespace

// These three add what they have laid to a list.

static void drop_by_chance(Work<TWDropLootAction> &work, const Ground &ground, Array &r_dropped) {
	// The setting is in percent and the roll wants a share: 50 becomes 0.5.
	if (work->items.is_empty() || !roll_chance(work->item_chance / 100)) {
		return;
	}
	constexpr bool leaves_out_seen = false;
	const Item picked = pick_from(work, work->items, leaves_out_seen);
	if (picked.is_valid() &&
			ground.lay(work->varies_by > 0 ? varied(picked, work->varies_by / 100) : picked, 0, work->item_sound)) {
		// The list gets the item as it was picked, and the pickup has the varied copy. The event
		// therefore carries the original.
		r_dropped.push_back(picked);
	}
}

static void drop_carried(Work<TWDropLootAction> &work, const Ground &ground, Array &r_dropped) {
	const Bag bag(work.target(), Inventory::CARRIED);
	// A list of its own, as laying a pickup may run scripts that change the bag during the loop.
	const LocalVector<Bag::Stack> carried = bag.contents();
	LocalVector<Bag::Stack> laid;
	for (const Bag::Stack &stack : carried) {
		if (Object *pickup = ground.lay(stack.item, 0, work->item_sound)) {
			// lay takes no number, so it is set afterwards, and the words are shown after that so
			// that they can include it.
			pickup->set(TW_NAME("how_many"), stack.how_many);
			pickup->call(TW_NAME("_show_words"));
			laid.push_back(stack);
			r_dropped.push_back(stack.item);
		}
	}
	// Only what was laid leaves the bag. If three stacks were carried and one couldn't be laid,
	// the other two are taken one by one and the third stays.
	if (laid.size() == carried.size()) {
		return bag.take_everything();
	}
	for (const Bag::Stack &stack : laid) {
		bag.take(stack.item, stack.how_many);
	}
}

// Gold is only worth a word when nothing else fell.
static void drop_gold(Work<TWDropLootAction> &work, const Ground &ground, Array &r_dropped) {
	// The engine draws in 32 bits.
	const int64_t least = CLAMP(work->gold_least, int64_t(-INT32_MAX), int64_t(INT32_MAX));
	const int64_t most = MIN(work->gold_most, int64_t(INT32_MAX));
	// A most of 0 or less means no gold. A least above the most is put the right way round: 30 and
	// 10 roll from 10 to 30. A least below 0 can bring the roll to 0 or less, and nothing is laid
	// then.
	const int64_t gold = most > 0 ? roll_whole(MIN(least, most), MAX(least, most)) : 0;
	// The list is looked at last, so gold falls beside items too and just goes without an event.
	if (gold > 0 && ground.lay(Item(), gold, work->gold_sound) && r_dropped.is_empty()) {
		r_dropped.push_back(gold);
	}
}

static void drop_loot(Work<TWDropLootAction> &work) {
	Node *body = work.target();
	// Ground reads a position from the body, so one without a place ends here, before anything is
	// laid or taken.
	if (!Object::cast_to<Node2D>(body) && !Object::cast_to<Node3D>(body)) {
		return TW_WARN(work, _warn, body);
	}
	const Ground ground(body, work->gold_goes_into);
	Array dropped;
	drop_by_chance(work, ground, dropped);
	if (work->drops_what_it_carries) {
		drop_carried(work, ground, dropped);
	}
	drop_gold(work, ground, dropped);

	// Only now: a state that one of these leads to must not find in the bag what lies on the ground.
	const StringName event = work->dropped_event;
	// One event for each entry: an item from the list and two carried stacks make three, and 15
	// gold alone makes one that carries 15.
	for (int64_t i = 0; i < dropped.size(); i++) {
		work.announce(event, dropped[i]);
	}
}

TW_DESCRIBE(TWDropLootAction) {
	kind.does_once<drop_loot>();

	const char *percent = "0.0,100.0,1.0,suffix:%";
	const char *gold = "0,1000,1,or_greater,hide_slider";
	declare_items(kind, "The items it can drop. Rarer ones drop less often.");
	TW_SETTING(item_chance, "The chance that an item from the list drops at all.").range(percent);
	declare_rarities(kind);
	TW_SETTING(drops_what_it_carries, "Everything in its own Inventory drops too, every time.");
	TW_SETTING(varies_by,
			"How much better or worse the damage and the changes of an item from the list may turn out. 0 drops the item as it was made.")
			.range(percent);
	TW_SETTING(gold_least, "The least gold it drops.").range(gold);
	TW_SETTING(gold_most, "The most gold it drops. 0 drops no gold.").range(gold);
	TW_SETTING(gold_goes_into, "The float or int variable that the gold is added to, on whoever picks it up.");
	TW_SETTING(item_sound, "Played when a dropped item is picked up.");
	TW_SETTING(gold_sound, "Played when its gold is picked up.");
	TW_SETTING(dropped_event,
			"Sent for each item that dropped, carrying the item, or with the amount when only gold did. Empty sends nothing.");

	// Bound so that scripts can read a varied item's numbers and build the item again from them.
	TW_METHOD(numbers_of, "item");
	TW_METHOD(with_numbers, "item", "numbers");
}
