#include <godot_cpp/classes/random_number_generator.hpp>
#include <script/cpp_script.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

namespace {

const char *const PATH = "res://addons/tarnwick/runtime/tarnwick_dungeon.gd";
const Vector2i STEPS[] = { Vector2i(0, -1), Vector2i(0, 1), Vector2i(1, 0), Vector2i(-1, 0) };

// A floor grows from the start room, each room behind one door of an earlier one.
class Floor {
public:
	explicit Floor(int64_t p_seed) {
		chance.instantiate();
		chance->set_seed(uint64_t(p_seed));
		cells[Vector2i()] = "start";
		lead_on(Vector2i(), 0);
	}

	void add(const String &p_kind) {
		const Door door = take_door(p_kind == "boss" ? farthest_door() : any_door());
		cells[door.to] = p_kind;
		joins.push_back(Array::make(door.from, door.to));
		if (p_kind == "fight") {
			lead_on(door.to, door.depth);
		}
	}

	// Where the most rooms stand around it.
	void add_secret() {
		Array best;
		for (const Door &door : doors) {
			Array ways;
			for (const Vector2i &step : STEPS) {
				if (!cells.has(door.to) && cells.has(door.to + step)) {
					ways.push_back(Array::make(door.to + step, door.to));
				}
			}
			best = ways.size() > best.size() ? ways : best;
		}
		if (!best.is_empty()) {
			cells[Array(best[0])[1]] = "secret";
			secret = best;
		}
	}

	Dictionary layout() const { return Dictionary({ { "cells", cells }, { "joins", joins }, { "secret", secret } }); }

private:
	struct Door {
		Vector2i from;
		Vector2i to;
		int64_t depth;
	};

	Ref<RandomNumberGenerator> chance;
	// Those that could still be made.
	std::vector<Door> doors;
	Dictionary cells;
	Array joins;
	Array secret;

	void lead_on(const Vector2i &p_cell, int64_t p_depth) {
		for (const Vector2i &step : STEPS) {
			if (!cells.has(p_cell + step)) {
				doors.push_back({ p_cell, p_cell + step, p_depth + 1 });
			}
		}
	}
	Door any_door() const { return doors[chance->randi_range(0, int32_t(doors.size()) - 1)]; }
	Door farthest_door() const {
		return *std::max_element(
				doors.begin(), doors.end(), [](const Door &a, const Door &b) { return a.depth < b.depth; });
	}
	Door take_door(const Door &p_door) {
		doors.erase(std::remove_if(doors.begin(), doors.end(), [&](const Door &door) { return door.to == p_door.to; }),
				doors.end());
		return p_door;
	}
};

} // namespace

static const ScriptFile file(PATH, "", [](ScriptBuilder &script) {
	script.constant("SIDES",
			Dictionary({ { "north", STEPS[0] }, { "south", STEPS[1] }, { "east", STEPS[2] }, { "west", STEPS[3] } }));
	// The floor that was built last: for each cell its kind and the id of its room.
	script.static_variable("cells", Dictionary());

	script.static_method(D_METHOD("_key", "a", "b"), [](const Vector2i &a, const Vector2i &b) { return a + b; });

	script.static_method(D_METHOD("lay_out", "seed", "fight_rooms", "kinds", "with_secret"),
			[](int64_t seed, int64_t fight_rooms, const PackedStringArray &kinds, bool with_secret) {
				// No door is missing: beyond each of its four sides the floor has one, for up to four dead ends.
				Floor floor(seed);
				for (int64_t i = 0; i < fight_rooms; i++) {
					floor.add("fight");
				}
				for (const String &kind : kinds) {
					floor.add(kind);
				}
				if (with_secret) {
					floor.add_secret();
				}
				return floor.layout();
			});

	script.static_method(D_METHOD("remember", "layout", "rooms", "room_size", "seed"),
			[](const Dictionary &layout, const Dictionary &rooms, const Vector2 &, int64_t) {
				const Dictionary kinds = layout.get("cells", Dictionary());
				Dictionary cells;
				for (const Variant &cell : rooms.keys()) {
					if (const Object *room = rooms[cell].get_validated_object()) {
						cells[cell] = Array::make(kinds[cell], room->get_instance_id());
					}
				}
				Scripts::load(PATH)->set("cells", cells);
			});
});
