/*
 * Builds a floor of room scenes on a grid and can put the player in it. After checking the
 * settings, build removes the last floor, lets Layout fetch the cells and joins from the add-on's
 * script, and has add_rooms make and place a room for each cell. The script is then told to
 * remember the result, and open_floor moves the player, sends the event and finishes, at once or
 * at the end of the frame if some room joins late. Rooms can run their own logic as they are
 * added, so the parent and the machine are checked again for each one.
 */
#include "seeds.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/physics/changes.hpp"

#include <godot_cpp/classes/packed_scene.hpp>

using namespace godot;

// These index the warnings in _warn_dungeon, so both must keep the same order.
enum { NO_START_ROOM, NO_FIGHT_ROOM, NO_PARENT, NO_PLAYER };

class TWBuildDungeonAction : public TWMachineAction {
	TW_KIND(TWBuildDungeonAction, TWMachineAction,
			"Build a floor of rooms with a new layout every run, made from rooms you draw by hand. Every room scene is the same size, with its walls drawn and a door place in the middle of each side. A door place is a node called DoorNorth, DoorSouth, DoorEast or DoorWest. Rooms are set side by side on a grid from the start room, so every room can be reached, and the boss room is put as far from the start as the floor allows. Before each room starts, its machine is handed room_kind (start, fight, treasure, shop, boss or secret) and room_cell, and each door's machine is handed connected (true when a room is on the other side) and secret (true when that room is the secret room), so the room and its doors can open, close and lock themselves. The same seed builds the same floor. To show the floor as a map, add a Minimap node under a CanvasLayer and set its Player. It draws the rooms as they are found, with nothing else to set up.")

	Ref<PackedScene> start_room;
	TypedArray<PackedScene> fight_rooms;
	int64_t fight_room_count = 6;
	Ref<PackedScene> boss_room;
	Ref<PackedScene> treasure_room;
	Ref<PackedScene> shop_room;
	Ref<PackedScene> secret_room;
	Vector2 room_size = Vector2(480, 288);
	NodePath parent_path;
	int64_t floor_seed = 0;
	StringName store_seed_in;
	NodePath player_path;
	StringName built_event;

	String summary_default() const override {
		PackedStringArray extras;
		for (const auto &[room, words] : { std::pair(&boss_room, "a boss"), std::pair(&treasure_room, "treasure"),
					 std::pair(&shop_room, "a shop"), std::pair(&secret_room, "a secret room") }) {
			if (room->is_valid()) {
				extras.push_back(words);
			}
		}
		String floor = vformat("a floor of %d fight rooms", fight_room_count);
		if (!extras.is_empty()) {
			floor += " with " + String(", ").join(extras);
		}
		const String seed = floor_seed != 0 ? vformat(" from seed %d", floor_seed) : String();
		const int64_t names = player_path.get_name_count();
		return names == 0 ? vformat("Build %s%s", floor, seed)
						  : vformat("Build %s%s, %s starting in it", floor, seed, player_path.get_name(names - 1));
	}
	bool finishes_as_it_starts_default() const override { return true; }

	TW_WARNING(_warn_dungeon, TWMachineBase *m, int32_t index, int32_t which, const Variant &about) {
		static constexpr Warning warnings[] = {
			"Build Dungeon on {machine} has no Start Room, so no floor is built. Pick the room the player starts in.",
			"Build Dungeon on {machine}: {rooms}, so no floor is built. Add the rooms to fight in under Fight Rooms.",
			"Build Dungeon on {machine}: {parent}, so there is nowhere to put the rooms and no floor is built.",
			"Build Dungeon on {machine}: {player}, so the player is not moved to the start room.",
		};
		// Tells a player of the wrong kind from one that was not found; the other warnings do not
		// use it.
		const Node *player = as_node(about);
		report_warning(warnings, which, m, index,
				{ { "rooms", fight_rooms.is_empty() ? "Fight Rooms is empty" : "one of the Fight Rooms is empty" },
						{ "parent",
								parent_path.is_empty() ? "the game has no current scene" : "Parent points at nothing" },
						{ "player",
								player ? vformat("%s is not a 2D node, and the floor is laid out in 2D",
												 player->get_name())
									   : String("Player points at nothing") } });
	}
};

namespace {

// Which cells there are, and what lies behind their doors. That is all the add-on's script's to decide.
class Layout {
public:
	// Asks only for the special rooms that have a scene, so the layout holds no boss, treasure or
	// shop cell that could not be filled.
	Layout(const TWBuildDungeonAction &p_settings, int64_t p_seed) {
		PackedStringArray kinds;
		for (const auto &[room, kind] : { std::pair(&p_settings.boss_room, "boss"),
					 std::pair(&p_settings.treasure_room, "treasure"), std::pair(&p_settings.shop_room, "shop") }) {
			if (room->is_valid()) {
				kinds.push_back(kind);
			}
		}
		whole = unmoved(addon::dungeon.call(TW_NAME("lay_out"), p_seed,
				MIN(p_settings.fight_room_count, most_fight_rooms), kinds, p_settings.secret_room.is_valid()));
		// The pairs of joined cells become sets of keys, so that tell_room can look up each door
		// directly.
		joins = unmoved(keys_of(whole.get("joins", Array())));
		secret_joins = unmoved(keys_of(whole.get("secret", Array())));
	}

	Dictionary whole;

	// Before the room joins the scene, so that its machines start with it.
	void tell_room(Node *p_room, const Vector2i &p_cell, const String &p_kind) const {
		hand(p_room, TW_NAME("room_kind"), p_kind);
		hand(p_room, TW_NAME("room_cell"), Vector2(p_cell));
		for (const String side : sides.keys()) {
			// A room may lack any of its doors; a side without a matching node is skipped.
			if (Node *door = p_room->get_node_or_null("Door" + side.capitalize())) {
				// The side's step leads to the neighbouring cell, and the key of both cells finds
				// their join.
				const Variant join = key_of(p_cell, p_cell + Vector2i(sides[side]));
				// A secret join counts as connected too, so a door to the secret room is handed
				// true for both values.
				hand(door, TW_NAME("connected"), joins.has(join) || secret_joins.has(join));
				hand(door, TW_NAME("secret"), secret_joins.has(join));
			}
		}
	}

private:
	// A count from a variable that has run away would freeze the game.
	static constexpr int64_t most_fight_rooms = 5000;

	const Dictionary sides = addon::dungeon.constant(TW_NAME("SIDES"));
	Dictionary joins;
	Dictionary secret_joins;

	// The script's own key function is used, so keys made here match for the same pair of cells.
	static Variant key_of(const Variant &p_cell, const Variant &p_neighbour) {
		return addon::dungeon.call(TW_NAME("_key"), p_cell, p_neighbour);
	}
	static Dictionary keys_of(const Array &p_pairs) {
		Dictionary keys;
		for (const Array pair : p_pairs) {
			if (pair.size() >= 2) {
				keys[key_of(pair[0], pair[1])] = true;
			}
		}
		return keys;
	}
	// A node without a machine has nobody to tell and is passed over.
	static void hand(Node *p_node, const StringName &p_name, const Variant &p_value) {
		if (TWMachine *machine = TWMachine::machine_of(p_node)) {
			machine->get_handed_values()[p_name] = p_value;
		}
	}
};

} // namespace

// An empty list fails as well, and _warn_dungeon tells the two cases apart.
static bool are_all_picked(const Array &rooms) {
	for (const Variant &room : rooms) {
		if (holds_nothing(room)) {
			return false;
		}
	}
	return !rooms.is_empty();
}

// Its rooms last until the end of the frame, but the new ones need their names now.
static void remove_last_floor(const Object *script) {
	for (const Array record : Dictionary(script->get(TW_NAME("cells"))).values()) {
		const int64_t id = record.size() >= 2 ? whole_part(record[1]) : 0;
		Node *room = node_by_id(uint64_t(id));
		// One that was never ready is still waiting to be added.
		if (room && (room->is_inside_tree() || !room->is_node_ready())) {
			room->queue_free();
			room->set_name(vformat("Leaving %d", id));
		}
	}
}

static Ref<PackedScene> scene_for(
		const TWBuildDungeonAction &settings, const String &kind, RandomNumberGenerator &chance) {
	if (kind == "fight" && !settings.fight_rooms.is_empty()) {
		// randi_range includes both ends, hence the -1: three rooms are picked by 0, 1 or 2.
		return settings.fight_rooms[chance.randi_range(0, int32_t(settings.fight_rooms.size()) - 1)];
	}
	// An unfamiliar kind gives no scene, and add_rooms then leaves that cell empty.
	return kind == "start"		 ? settings.start_room
			: kind == "boss"	 ? settings.boss_room
			: kind == "treasure" ? settings.treasure_room
			: kind == "shop"	 ? settings.shop_room
			: kind == "secret"	 ? settings.secret_room
								 : Ref<PackedScene>();
}

using Rooms = TypedDictionary<Vector2i, Node>;

// False when some only join at the end of the frame.
static bool add_rooms(
		Work<TWBuildDungeonAction> &work, uint64_t parent_id, const Layout &layout, int64_t seed, Rooms &rooms) {
	// Another row of numbers than the one that made the layout.
	const Ref<RandomNumberGenerator> chance = generator_from(uint64_t(seed) + 7919);
	const Dictionary kinds = layout.whole.get("cells", Dictionary());
	bool are_in = true;
	for (const Vector2i cell : kinds.keys()) {
		const String kind = kinds[cell];
		const Ref<PackedScene> scene = scene_for(*work, kind, *chance.ptr());
		Node *room = scene.is_valid() && scene->can_instantiate() ? scene->instantiate() : nullptr;
		// A scene that cannot be made costs the floor one room and does not stop the others.
		if (!room) {
			continue;
		}
		room->set_name(vformat("Room %d,%d", cell.x, cell.y));
		if (Node2D *flat = Object::cast_to<Node2D>(room)) {
			// With rooms of 480 by 288, cell (2, -1) lands at (960, -288).
			flat->set_position(Vector2(cell) * work->room_size);
		}
		layout.tell_room(room, cell, kind);
		// The rooms before it have started, and may have ended anything.
		Node *parent = node_by_id(parent_id);
		if (!parent || !work.machine_exists()) {
			// The room has not joined the tree yet, so it is deleted directly. The rooms added
			// before it stay in the dictionary.
			memdelete(room);
			break;
		}
		rooms[cell] = room;
		add_child_safely(work.machine, parent, room, [](Node *) {});
		// Looked up afresh, since the room may be gone again after starting. One that is gone
		// counts as in; one that exists without a parent is still waiting to join.
		const Node *added = as_node(rooms[cell]);
		are_in = are_in && (!added || added->get_parent());
	}
	return are_in;
}

static void bring_player(Work<TWBuildDungeonAction> &work, const Node2D *start) {
	Node *node = work.node(work->player_path);
	Node2D *player = Object::cast_to<Node2D>(node);
	if (!player) {
		return TW_WARN(work, _warn_dungeon, NO_PLAYER, node);
	}
	if (start && start->is_inside_tree()) {
		const Node2D *spot = Object::cast_to<Node2D>(start->get_node_or_null("PlayerStart"));
		about_to_leave(player);
		// Without a PlayerStart the middle is measured from the room's origin, so that must be its
		// top left corner: a room of 480 by 288 puts the player at (240, 144) inside it.
		player->set_global_position(
				spot ? spot->get_global_position() : start->get_global_position() + work->room_size / 2);
		// Or its next step would take it there through whatever lies between.
		catch_up_with_changes();
	}
}

// The start room comes as a Variant and is resolved only here, because this may run at the end of
// the frame, after the room has gone. The player is moved before the event is sent, so whoever
// hears it finds the player in place.
static void open_floor(Work<TWBuildDungeonAction> &work, const Variant &start_room) {
	if (!work->player_path.is_empty()) {
		bring_player(work, Object::cast_to<Node2D>(object_in(start_room)));
	}
	// The floor stands, whether or not the state that asked for it is still there to hear.
	work.announce(work->built_event);
	work.finish();
}

static void build(Work<TWBuildDungeonAction> &work) {
	const SceneTree *tree = work.tree();
	if (!tree) {
		return work.finish();
	}
	// All the settings are checked before the last floor is touched, so a failed build leaves that
	// floor standing.
	if (work->start_room.is_null()) {
		return TW_GIVE_UP(work, _warn_dungeon, NO_START_ROOM);
	}
	if (!are_all_picked(work->fight_rooms)) {
		return TW_GIVE_UP(work, _warn_dungeon, NO_FIGHT_ROOM);
	}
	const Node *parent = work->parent_path.is_empty() ? tree->get_current_scene() : work.node(work->parent_path);
	if (!parent) {
		return TW_GIVE_UP(work, _warn_dungeon, NO_PARENT);
	}
	const Object *script = addon::dungeon.loaded();
	if (!script) {
		return work.finish();
	}

	// Kept as an id, because a room that starts may free the parent while later rooms are still to
	// be added.
	const uint64_t parent_id = parent->get_instance_id();
	// Must come before add_rooms: the new rooms take names such as "Room 0,0", which the old ones
	// hold until they are renamed.
	remove_last_floor(script);
	// Settled once, so the layout, the choice of rooms, the script's record and the stored
	// variable share one seed.
	const int64_t seed = seed_or_new(work->floor_seed);
	const Layout layout(*work, seed);
	Rooms rooms;
	const bool are_in = add_rooms(work, parent_id, layout, seed, rooms);
	// Comes before open_floor, so the script knows the floor by the time the built event is heard.
	addon::dungeon.call(TW_NAME("remember"), layout.whole, rooms, work->room_size, seed);
	work.store(work->store_seed_in, seed);

	// The start room is the one at cell (0, 0), and this is nil if it could not be made.
	const Variant start_room = rooms.get(Vector2i(), Variant());
	if (are_in) {
		open_floor(work, start_room);
	} else if (work.machine_exists()) {
		// Captures the start room alone and takes the work it is handed when it runs, not the one
		// from this call.
		const auto open = [start_room](Work<TWBuildDungeonAction> &work, const LateArguments &) {
			open_floor(work, start_room);
		};
		work.machine->hold_back_until_frame_ends(work.later("Build Dungeon: the rooms are in", open));
	}
}

TW_DESCRIBE(TWBuildDungeonAction) {
	// Entering does not finish the action by itself, so build, or the step it puts off, has to
	// call finish.
	kind.enter<build>();

	TW_SETTING(start_room, "The room the player starts in.");
	TW_SETTING(fight_rooms, "Rooms to fight in, picked at random for each fight room on the floor.");
	// A larger number can be typed in, but Layout asks for 5000 at most.
	TW_SETTING(fight_room_count, "How many fight rooms the floor has.").range("1,100,1,or_greater,hide_slider");
	TW_SETTING(boss_room, "The boss room, as far from the start as the floor allows. Empty leaves it out.");
	TW_SETTING(treasure_room, "A treasure room, a dead end off the floor. Empty leaves it out.");
	TW_SETTING(shop_room, "A shop, a dead end off the floor. Empty leaves it out.");
	TW_SETTING(secret_room, "A secret room, tucked between rooms and joined to each of them. Empty leaves it out.");
	TW_SETTING(room_size, "How big every room is in pixels, and so the size of one place on the grid.");
	TW_SETTING(parent_path, "Where the rooms go. Empty puts them under the current scene.");
	TW_SETTING(floor_seed,
			"The seed to build from. The same number builds the same floor. Zero picks a new floor every time.");
	TW_SETTING(store_seed_in, "Store the seed used in this variable, to show it or play the same floor again.");
	TW_SETTING(player_path,
			"Move this node, the player, to the start room, at its PlayerStart node if it has one or else at its middle.");
	TW_SETTING(built_event, "Sent when the floor is built.");
}
