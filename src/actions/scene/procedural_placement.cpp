/*
 * Spreads copies of a scene over the area of a collision shape, scattered or in a grid, evenly or
 * in clumps. place_copies loads the scene, finds the area and has are_places_in check the amounts.
 * Then Sowing works out all the places in the world before anything is added, and put_down makes
 * the copies and stands them there one by one. A single seed drives the places, the clumps and the
 * turning, so the order in which random numbers are drawn is part of the result. Each copy is
 * marked with its scene's path, which is how clear_copies finds it on a later run.
 */
#include "seeds.hpp"

#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"
#include "toolbox/gameplay/marked_ground.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/marks.hpp"
#include "toolbox/nodes/parent_frame.hpp"

#include <godot_cpp/classes/fast_noise_lite.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

// These index the warnings in _warn_placement, so the two must keep the same order, with
// OTHER_WORLD last.
enum { NO_SCENE, NO_AREA, NO_COUNT, NO_CELL_SIZE, TOO_MANY_CELLS, TOO_MANY, NO_PARENT, OTHER_WORLD };

// The limit for Scatter's count and for the cells of a grid. It also fills in {most} in the
// warnings.
static constexpr int64_t most_copies = 5000;

class TWProceduralPlacementAction : public ActionWithoutUpdates {
	TW_KIND(TWProceduralPlacementAction, TWMachineAction,
			"Put many copies of a scene over an area at once, such as trees in a forest, rocks on a hillside, grass tufts, crates in a warehouse or enemies across an arena. The area is a collision shape drawn over the ground, the same as Instantiate's Somewhere Inside uses. In 3D it can be a box, sphere, cylinder or capsule, and they stand at the height of the shape's middle. In 2D it can be a rectangle, circle or capsule. Scatter puts Count of them anywhere in the area. Grid puts one in each cell of a grid across it, neat rows for a crop field or an orchard, nudged off the lines by Jitter for something wilder. By Chance picks places evenly at random. By Noise gathers them in clumps with gaps between, the way woods and clearings look, following Godot's FastNoiseLite. The same seed places everything in the same places every time, so a world made this way comes out the same when the game is loaded. Seed 0 follows the game's own random choices, which Random Seed sets.")

	TW_ENUM(Layout, SCATTER, GRID)
	TW_ENUM(By, CHANCE, NOISE)

	String scene_path;
	NodePath area_path;
	NodePath parent_path;
	Layout layout = SCATTER;
	int64_t count = 20;
	double cell_size = 2.0;
	double jitter = 0.0;
	By by = CHANCE;
	// Read only for a grid By Chance. Scatter makes no use of it, and By Noise the threshold
	// decides instead.
	double chance = 1.0;
	double frequency = 0.1;
	double threshold = 0.0;
	bool random_rotation = false;
	int64_t placement_seed = 0;
	StringName store_seed_in;
	bool clear_first = false;

	String summary_default() const override {
		const String scene = name_or(path_of_picked(scene_path).get_file().get_basename());
		const String clumps = by == NOISE ? " in clumps" : "";
		if (layout != GRID) {
			return vformat("Scatter %d %s over %s%s", count, scene, name_in_line(area_path), clumps);
		}
		// A chance of 0.25 adds ", 25% chance each", and a chance of 1 adds nothing. This and the
		// clumps never show together, since one needs CHANCE and the other NOISE.
		const String odds =
				by == CHANCE && chance < 1 ? vformat(", %d%% chance each", to_whole(chance * 100)) : String();
		return vformat(
				"Fill %s with %s, %s apart%s%s", name_in_line(area_path), scene, number(cell_size), clumps, odds);
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("store_seed_in")); }

	TW_WARNING(_warn_placement, TWMachineBase *m, int32_t index, int32_t which, const Variant &about,
			const Variant &extra, int64_t most) {
		static constexpr Warning warnings[] = {
			"Procedural Placement on {machine}: {trouble}, so nothing is placed. Pick the scene under Scene Path.",
			"Procedural Placement on {machine}: {node} has no box, sphere, cylinder, capsule, rectangle or circle collision shape marking out the area, so nothing is placed. Pick one under Area, or add a CollisionShape under it.",
			"Procedural Placement on {machine}: Count is {count}, so nothing is placed. Set how many to put down.",
			"Procedural Placement on {machine}: Cell Size is {size}, and a grid needs cells of some size, so nothing is placed.",
			"Procedural Placement on {machine}: a grid of {size} cells across {node} has {cells} cells, and {most} is the most at once, so nothing is placed. Make the cells bigger or the area smaller.",
			"Procedural Placement on {machine}: Count is {count}, and {most} is the most at once, so {most} are placed.",
			"Procedural Placement on {machine}: Parent points at nothing, so they are added under the current scene instead. Pick the node to add them under.",
			"Procedural Placement on {machine}: {file} is {its_world} scene and the area is in {world}, so it cannot be put in place. Use a {world} scene, or an area of its kind.",
		};
		const Node *node = as_node(about);
		// This text names the shape that was measured, so without a node it is not given.
		if (which == TOO_MANY_CELLS && !node) {
			return;
		}
		// A copy that is neither a Node3D nor a Node2D, such as a Control, gets the last wording.
		const char *its_world = Object::cast_to<Node3D>(node) ? "a 3D"
				: Object::cast_to<Node2D>(node)				  ? "a 2D"
															  : "neither a 2D nor a 3D";
		// `extra` has two uses: for TOO_MANY_CELLS it is the number of cells, and for OTHER_WORLD
		// it is the place, whose type tells whether the area is in 3D or 2D.
		report_warning(warnings, which >= 0 && which < OTHER_WORLD ? which : OTHER_WORLD, m, index,
				{ { "trouble",
						  scene_path.is_empty() ? String("no scene is picked")
												: vformat("%s could not be loaded", path_of_picked(scene_path)) },
						{ "node", node ? String(node->get_name()) : name_in_line(area_path) }, { "count", count },
						{ "size", number(cell_size) }, { "cells", extra }, { "most", most },
						{ "file", path_of_picked(scene_path).get_file() }, { "its_world", its_world },
						{ "world", extra.get_type() == Variant::VECTOR3 ? "3D" : "2D" } });
	}
};

namespace {

// Picks the places, as Vector2 or Vector3 in the world.
class Sowing {
public:
	// The settings, the area and the generator are kept as references, so all three must outlive
	// this object.
	Sowing(const TWProceduralPlacementAction &p_settings, const MarkedGround &p_area, int64_t p_seed,
			RandomNumberGenerator &r_chance) :
			settings(p_settings), area(p_area), chance(r_chance) {
		// The noise is made only here, and the other methods take noise being there to mean By
		// Noise.
		if (settings.by == TWProceduralPlacementAction::NOISE) {
			noise.instantiate();
			// The noise takes 32 bits, so only the low half of the seed counts for it: 4294967301,
			// which is 2^32 + 5, makes the same clumps as 5.
			noise->set_seed(int32_t(uint32_t(p_seed)));
			noise->set_frequency(float(settings.frequency));
		}
	}

	Array in_rows() {
		const MarkedGround::Cells columns = area.cells_along(Vector2::AXIS_X, settings.cell_size);
		const MarkedGround::Cells rows = area.cells_along(Vector2::AXIS_Y, settings.cell_size);
		// Anything over 1 counts as 1, which keeps a nudge within half a cell of the middle.
		const double jitter = MIN(settings.jitter, 1.0);
		// are_places_in has already made sure that rows times columns is at most 5000, so these
		// loops stay short.
		for (int64_t row = 0; row < rows.count; row++) {
			for (int64_t column = 0; column < columns.count; column++) {
				Vector2 point(columns.middle_of(column), rows.middle_of(row));
				if (settings.jitter > 0) {
					// With cells 2 wide and a jitter of 0.5, the nudge is at most 0.5 * 2 * 0.5 =
					// 0.5 to either side. At a jitter of 1 it is at most 1, which reaches the
					// cell's edges.
					point.x += chance.randf_range(-0.5, 0.5) * columns.size * jitter;
					point.y += chance.randf_range(-0.5, 0.5) * rows.size * jitter;
				}
				// Tested after the nudge, which may have carried the point out of the area.
				// Because of the short circuit, a random number is drawn only for points inside
				// and only without noise, so moving this test would change what a given seed
				// produces.
				if (area.has(point) && (noise.is_valid() || chance.randf() < settings.chance)) {
					offer(point);
				}
			}
		}
		return places;
	}

	Array anywhere() {
		constexpr int64_t tries_for_a_clump = 30;
		const int64_t wanted = MIN(settings.count, most_copies);
		// By Noise many points fall into the gaps, so each copy wanted gets 30 tries: a count of
		// 20 allows 600, and the loop ends early once 20 are found. Where clumps are scarce it
		// runs out with fewer.
		const int64_t tries = noise.is_valid() ? wanted * tries_for_a_clump : wanted;
		for (int64_t i = 0; i < tries && places.size() < wanted; i++) {
			offer(area.any_point(chance));
		}
		return places;
	}

private:
	const TWProceduralPlacementAction &settings;
	const MarkedGround &area;
	RandomNumberGenerator &chance;
	// Null by chance.
	Ref<FastNoiseLite> noise;
	Array places;

	// Clumps lie in the world, so they go on from one area into the next.
	void offer(const Vector2 &p_point) {
		const Variant place = area.in_the_world(p_point);
		const Vector3 at = as_vector3(place);
		// The noise is flat, so it is read across the ground: by x and y in 2D, but by x and z in
		// 3D, where y is the height.
		const real_t along = place.get_type() == Variant::VECTOR2 ? at.y : at.z;
		// Only points where the noise lies above the threshold are kept, so raising it shrinks the
		// clumps. A place that is not finite is dropped with or without noise.
		if (at.is_finite() && (noise.is_null() || noise->get_noise_2d(at.x, along) > settings.threshold)) {
			places.push_back(place);
		}
	}
};

} // namespace

static void say(Work<TWProceduralPlacementAction> &work, int32_t cause, Node *about = nullptr,
		const Variant &extra = Variant()) {
	TW_WARN(work, _warn_placement, cause, about, extra, most_copies);
}

// Says why when there aren't.
static bool are_places_in(Work<TWProceduralPlacementAction> &work, const MarkedGround &area) {
	if (work->layout != TWProceduralPlacementAction::GRID) {
		const int64_t count = work->count;
		if (count <= 0 || count > most_copies) {
			// Too many is only a warning for Scatter, as anywhere() cuts the count down: 8000
			// still places 5000. A count of 0 or less stops the action.
			say(work, count <= 0 ? NO_COUNT : TOO_MANY);
		}
		return count > 0;
	}
	const double size = work->cell_size;
	// Written this way round so that NaN is turned down too, which a test for size <= 0 would let
	// through.
	if (!(size > 0)) {
		say(work, NO_CELL_SIZE);
		return false;
	}
	// Multiplied as doubles, because tiny cells could give a number that no int holds.
	const double cells = area.cells_along(Vector2::AXIS_X, size).count * area.cells_along(Vector2::AXIS_Y, size).count;
	if (cells > most_copies) {
		say(work, TOO_MANY_CELLS, area.shape_node, to_whole(cells));
	}
	// Exactly 5000 cells still pass. A bigger grid is refused and not cut short, since in_rows
	// goes row by row and would fill only one end of the area.
	return cells <= most_copies;
}

static Node *find_parent(Work<TWProceduralPlacementAction> &work, const SceneTree *tree) {
	if (!work->parent_path.is_empty()) {
		if (Node *parent = work.node(work->parent_path)) {
			return parent;
		}
		say(work, NO_PARENT);
	}
	// Reached both when no parent is set and when the one set can't be found, the latter after a
	// warning.
	return scene_or_root(tree);
}

static void clear_copies(const Node *parent, const String &scene_path) {
	// Looks only at direct children, and leaves copies of other scenes alone.
	for (int32_t i = 0; i < parent->get_child_count(); i++) {
		Node *child = parent->get_child(i);
		if (String(child->get_meta(TW_NAME("tarnwick_placed_by"), String())) == scene_path) {
			// queue_free waits until the end of the frame, so the children keep their numbers
			// during this loop and none is skipped.
			child->queue_free();
		}
	}
}

// False for a copy that isn't of the place's world. `turning` is null when it keeps the way it faces.
static bool stand(Node *copy, Node *parent, const Variant &place, RandomNumberGenerator *turning) {
	if (Node3D *solid = place.get_type() == Variant::VECTOR3 ? Object::cast_to<Node3D>(copy) : nullptr) {
		// A position is measured from the parent, so the place in the world is first brought into
		// the parent's frame.
		solid->set_position(into<Node3D>(parent).xform(Vector3(place)));
		if (turning) {
			// This turns the copy further from the way the scene has it facing, about the parent's
			// up. A draw of 0.25 is a quarter turn.
			solid->rotate_y(turning->randf() * Math::TAU);
		}
		return true;
	}
	if (Node2D *flat = place.get_type() == Variant::VECTOR2 ? Object::cast_to<Node2D>(copy) : nullptr) {
		flat->set_position(into<Node2D>(parent).xform(Vector2(place)));
		if (turning) {
			// Unlike in 3D, this replaces whatever rotation the scene's root had.
			flat->set_rotation(turning->randf() * Math::TAU);
		}
		return true;
	}
	return false;
}

// The generator comes in as `turning` and moves on by one number for each copy stood. Null leaves
// the copies unturned.
static void put_down(Work<TWProceduralPlacementAction> &work, const Ref<PackedScene> &scene, uint64_t parent_id,
		const Array &places, RandomNumberGenerator *turning) {
	const String scene_path = path_of_picked(work->scene_path);
	for (int64_t i = 0; i < places.size(); i++) {
		// Making a copy can run its scripts, so the parent and the machine are looked at after
		// this and not before.
		Node *copy = scene->can_instantiate() ? scene->instantiate() : nullptr;
		// The copies before it have started, and may have ended anything.
		Node *parent = node_by_id(parent_id);
		const bool can_go_on = parent && parent->is_inside_tree() && work.machine_exists();
		if (!can_go_on || !stand(copy, parent, places[i], turning)) {
			// One copy of the wrong world ends the whole run. The rest come from the same scene
			// and would fail alike, so this gives one warning in place of thousands.
			if (can_go_on) {
				say(work, OTHER_WORLD, copy, places[i]);
			}
			if (copy) {
				// The copy was never added to the tree, so nothing else would free it.
				memdelete(copy);
			}
			return;
		}
		if (Node *maker = work.target()) {
			name_on(copy, TW_NAME("tarnwick_made_by"), maker);
		}
		// clear_copies compares this with the same scene's path on a later run. Both marks are set
		// before the copy is added, so they are there when its scripts start.
		copy->set_meta(TW_NAME("tarnwick_placed_by"), scene_path);
		// Last in the loop, because adding starts the copy, whose scripts may free it, the parent
		// or the machine.
		add_child_safely(work.machine, parent, copy, [](Node *) {});
	}
}

static void place_copies(Work<TWProceduralPlacementAction> &work) {
	ResourceLoader *loader = ResourceLoader::get_singleton();
	const String path = path_of_picked(work->scene_path);
	// A file that isn't there is never handed to the loader, and one that isn't a PackedScene
	// leaves `scene` null, so both end in the same warning.
	const Ref<PackedScene> scene = !path.is_empty() && loader->exists(path) ? loader->load(path) : Ref<Resource>();
	if (scene.is_null()) {
		return say(work, NO_SCENE);
	}
	Node *node = work.node(work->area_path);
	const std::optional<MarkedGround> area = MarkedGround::of(node);
	if (!area) {
		return say(work, NO_AREA, node);
	}
	if (!are_places_in(work, *area)) {
		return;
	}

	// The places come first: once the seed is stored, the settings may be others than were checked.
	const int64_t seed = seed_or_new(work->placement_seed);
	// The same seed goes to this generator and to the noise, so storing that one number is enough
	// to place everything again.
	const Ref<RandomNumberGenerator> chance = generator_from(uint64_t(seed));
	Sowing sowing(*work, *area, seed, *chance.ptr());
	const Array places = work->layout == TWProceduralPlacementAction::GRID ? sowing.in_rows() : sowing.anywhere();
	work.store(work->store_seed_in, seed);

	// Asked for only now, since storing the seed may have set off something that took the machine
	// out of the tree.
	if (const SceneTree *tree = work.tree()) {
		const Node *parent = find_parent(work, tree);
		// Old copies are marked for removal before new ones are added. The other way round, the
		// new ones would carry the same mark and go as well.
		if (work->clear_first) {
			clear_copies(parent, path);
		}
		// The turning draws from the generator only after all places are picked, so switching
		// random_rotation on or off doesn't move a single copy.
		put_down(work, scene, parent->get_instance_id(), places, work->random_rotation ? chance.ptr() : nullptr);
	}
}

TW_DESCRIBE(TWProceduralPlacementAction) {
	kind.does_once<place_copies>();

	TW_SETTING(
			scene_path, "The scene to put down, picked from your scenes by name, such as a tree, a rock or an enemy.")
			.hint(PROPERTY_HINT_FILE, "*.tscn");
	TW_SETTING(area_path, "The area to fill, as a collision shape or a node with one under it. Leave empty for Self.");
	TW_SETTING(parent_path, "Where to add them under. Empty adds them under the current scene.");
	TW_SETTING(
			layout, "Scatter puts Count of them anywhere in the area. Grid puts one in each cell of a grid across it.");
	TW_SETTING(count,
			"For Scatter, how many to put down. By Noise they all go in the clumps, and fewer are placed if the clumps have no more room.")
			.range("0,100,1,or_greater,hide_slider")
			.shown_for<&self_type::layout, SCATTER>();
	TW_SETTING(cell_size, "For Grid, how far apart the cells are, in metres in 3D or pixels in 2D.")
			.metres()
			.range("0.01,100,0.01,or_greater,hide_slider")
			.shown_for<&self_type::layout, GRID>();
	TW_SETTING(jitter,
			"For Grid, how far each one may be nudged from the middle of its cell, as a share of a cell. 0 keeps neat rows, and 1 lets it go anywhere in its cell.")
			.range("0,1,0.01,hide_slider")
			.shown_for<&self_type::layout, GRID>();
	TW_SETTING(by, "By Chance places them evenly at random, while By Noise gathers them in clumps with gaps between.");
	// Shown only where it has an effect: in_rows reads it when there is no noise, and anywhere()
	// never does.
	TW_SETTING(chance, "For a Grid By Chance, how likely each cell is to get one, from 0 for never to 1 for always.")
			.range("0,1,0.01,hide_slider")
			.shown_when([](const self_type &action) { return action.layout == GRID && action.by == CHANCE; });
	TW_SETTING(frequency,
			"For By Noise, how big the clumps are. A smaller number makes bigger woods and wider clearings. A bigger one makes many small clumps.")
			.range("0.001,1,0.001,or_greater,hide_slider")
			.in_2d(0.004)
			.shown_for<&self_type::by, NOISE>();
	TW_SETTING(threshold,
			"For By Noise, how much of the area the clumps cover, from -1 for nearly all of it to 1 for nearly none. 0 covers about half.")
			.range("-1,1,0.01,hide_slider")
			.shown_for<&self_type::by, NOISE>();
	TW_SETTING(random_rotation,
			"Turn each one a random way round, about its up in 3D or flat on the screen in 2D. Trees and rocks look less alike.");
	TW_SETTING(placement_seed,
			"The same number puts everything in the same places every time. 0 follows the game's own random choices.");
	TW_SETTING(store_seed_in,
			"The variable the seed used goes into, to place the same again after loading a saved game. Empty stores nothing.");
	TW_SETTING(clear_first,
			"First take away the copies of this scene that Procedural Placement put under the same parent before, so that running it again replaces them with new ones.");
}
