/*
 * Takes an item out of an Inventory and puts it into the one on a newly made pickup. put_down
 * settles how many and instantiates the scene, and fill_pickup adds the pickup to the world and
 * moves the items over. The pickup joins the scene before anything is taken, and that may run
 * scripts, so the bag and the room are checked after it. All of the items move or none do: a
 * pickup that wasn't filled is freed again.
 */
#include "item_settings.hpp"

#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/packed_scene.hpp>

using namespace godot;

enum { NO_INVENTORY, NO_ITEM, NO_SCENE, PICKUP_HOLDS_NOTHING, NOWHERE_TO_LAND };

class TWDropItemAction : public ItemAction {
	TW_KIND(TWDropItemAction, TWMachineAction,
			"Put something down where it can be picked up again. The item leaves an Inventory for the one in your own pickup scene, so picking it up is a Move Item, and a dropped stack of twenty stays a stack of twenty.")

	NodePath bag_path;
	int64_t how_many = 1;
	StringName how_many_variable;
	Ref<PackedScene> pickup_scene;
	NodePath at_path;
	Variant offset = Vector3();
	StringName store_pickup_in;
	StringName dropped_event;
	StringName cannot_event;

	String summary_default() const override {
		return vformat("Drop %s %s", how_many_or_every(*this), item_in_line(*this));
	}

	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which, const Item &dropping) {
		static constexpr Warning warnings[] = {
			"Drop Item on {machine}: there is no Inventory to take anything out of. Add an Inventory node under {node}, or point Bag at one.",
			"Drop Item on {machine}: {no_item}, so there is nothing to put down.",
			"Drop Item on {machine}: no Pickup Scene is set, so there is nowhere for {item} to go. Make a small scene with an Inventory on it and whatever picture and area a pickup needs.",
			"Drop Item on {machine}: {scene} has no Inventory on it, so there is nowhere in it for the item to go. Add an Inventory node to that scene.",
			"Drop Item on {machine}: the node named in At, {at}, was not found, so {item} is dropped where the scene starts rather than where it should land.",
		};
		// The texts for these two name the item and the next one names the scene, so each needs a
		// valid one here. NO_INVENTORY and NO_ITEM come without an item.
		if (which == NO_SCENE || which == NOWHERE_TO_LAND) {
			ERR_FAIL_COND(dropping.is_null());
		} else if (which == PICKUP_HOLDS_NOTHING) {
			ERR_FAIL_COND(pickup_scene.is_null());
		}
		report_warning(warnings, which, m, index,
				{ { "node", name_in_line(bag_path) }, { "no_item", no_item_words(item_variable) },
						{ "item", text_of(dropping) }, { "at", name_in_line(at_path) },
						{ "scene", pickup_scene.is_valid() ? pickup_scene->get_path().get_file() : String() } });
	}
};

// Nil for nowhere.
static Variant landing_place(Work<TWDropItemAction> &work, const Item &item) {
	// The node at At decides between 2D and 3D, and the offset is converted to match. Without that
	// node the answer is nil, and the pickup is still dropped, just not moved.
	const Node *at = work.node(work->at_path);
	if (!at) {
		TW_WARN(work, _warn, NOWHERE_TO_LAND, item);
		return Variant();
	}
	return is_2d(at) ? Variant(Vector2(position_of(at)) + as_vector2(work->offset))
					 : Variant(Vector3(position_of(at)) + as_vector3(work->offset));
}

static void put_into_scene(Work<TWDropItemAction> &work, Node *pickup, const Variant &place) {
	const Node *at = work.node(work->at_path);
	// A node outside the tree is in no scene that the pickup could join, so the machine is used in
	// its place. If no scene is found either, the pickup becomes a child of the machine.
	const Node *beside = at && at->is_inside_tree() ? at : work.machine;
	Node *scene = work.tree() ? scene_beside(beside) : nullptr;
	add_child_safely(work.machine, scene ? scene : work.machine, pickup, [place](Node *added) {
		// A nil place keeps the position the pickup's own scene gives it.
		if (place.get_type() != Variant::NIL) {
			set_position_of(added, place);
		}
	});
}

// All of them or none. False for none.
static bool fill_pickup(
		Work<TWDropItemAction> &work, Node *pickup, const Bag &bag, const Item &item, int64_t how_many) {
	const Bag contents(pickup, Inventory::CARRIED);
	if (!contents) {
		TW_WARN(work, _warn, PICKUP_HOLDS_NOTHING, item);
		return false;
	}
	const Variant place = landing_place(work, item);
	// Looking for the place may have given a warning, and the next step needs the machine to add
	// the pickup.
	if (!work.machine_exists()) {
		return false;
	}
	put_into_scene(work, pickup, place);
	// Only now: its Inventory may set itself up as it joins the scene, and a machine on it may change either one.
	if (!bag.has(item, how_many) || contents.room_for(item) < how_many) {
		return false;
	}
	// Both amounts were checked just above, so the two calls match: with 20 asked for and room for
	// 15, the function has already returned and the bag still has its 20.
	bag.take(item, how_many);
	contents.add(item, how_many);
	return true;
}

// The pickup that holds them. Null when they all stay in the bag.
static Node *put_down(Work<TWDropItemAction> &work, const Bag &bag, const Item &item) {
	const Ref<PackedScene> scene = work->pickup_scene;
	if (scene.is_null()) {
		TW_WARN(work, _warn, NO_SCENE, item);
		return nullptr;
	}
	const int64_t asked = how_many_of(work);
	// Less than 1 asks for everything: 0 with 7 in the bag makes 7. With none in the bag it stays
	// 0, and the next check ends before a scene is made.
	const int64_t how_many = asked < 1 ? bag.count(item) : asked;
	if (how_many < 1 || !bag.has(item, how_many)) {
		return nullptr;
	}
	Node *made = scene->instantiate();
	// Held in a Variant as the pickup may be freed while it joins the scene. as_node looks at it
	// again afterwards, where the plain pointer could be stale.
	const Variant held = made;
	const bool is_filled = fill_pickup(work, made, bag, item, how_many);
	Node *pickup = as_node(held);
	if (pickup && !is_filled) {
		// Reached both when the pickup never joined the scene and when it joined but couldn't be
		// filled.
		pickup->queue_free();
	}
	return is_filled ? pickup : nullptr;
}

static void drop_item(Work<TWDropItemAction> &work) {
	const Bag bag(work.node(work->bag_path), Inventory::CARRIED);
	const Item item = item_of(work);
	if (!bag || item.is_null()) {
		// When both are missing, the warning is about the Inventory.
		return TW_WARN(work, _warn, bag ? NO_ITEM : NO_INVENTORY);
	}
	if (Node *pickup = put_down(work, bag, item)) {
		// Stored before the event goes out, so that whatever the event leads to finds this pickup
		// in the variable.
		work.store(work->store_pickup_in, pickup);
		work.announce(work->dropped_event, item);
	} else {
		// Also sent after put_down has warned about the scene, unlike a missing Inventory or item,
		// which ends in the warning alone.
		work.send(work->cannot_event);
	}
}

TW_DESCRIBE(TWDropItemAction) {
	kind.does_once<drop_item>();

	TW_SETTING(bag_path, "The Inventory to take it out of. Leave empty for the Inventory on this machine's own node.");
	declare_item(kind, "The item to put down.");
	TW_SETTING(how_many, "How many of it. 0 drops every one there is.").range("0,100,1,or_greater,hide_slider");
	TW_SETTING(how_many_variable, "Read how many from this variable instead.");
	TW_SETTING(pickup_scene, "The scene put into the world to hold the item: your pickup, with an Inventory on it.");
	TW_SETTING(at_path, "Where it lands. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(
			offset, "How far from there it lands, in world directions: a Vector2 in a 2D game, a Vector3 in a 3D one.")
			.declared(Variant::VECTOR3);
	TW_SETTING(store_pickup_in, "The variable that receives the dropped pickup. Empty stores nothing.");
	TW_SETTING(dropped_event, "Sent once it is down, carrying the item. Empty sends nothing.");
	TW_SETTING(cannot_event,
			"Sent instead when there are not that many, or the pickup can't hold them all. Nothing is dropped then. Empty sends nothing.");
}
