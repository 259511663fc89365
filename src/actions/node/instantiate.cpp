/*
 * Makes a copy of a scene and adds it to the running game, at once or after a warning marker has
 * stood in its place for a while. attempt does the checks, picks the parent and the place, and
 * gathers what must outlast the action in a Spawn. Then warn_then_spawn either shows a marker,
 * whose timer finishes the work later, or reports that there is none and appear_at runs right
 * away. Entering the state, the repeat timer and a call from a script all lead to attempt. Making
 * and adding a node can run its scripts, so parent and machine are held by handles and asked for
 * again after such steps.
 */
#include "every_seconds.hpp"
#include "spawn_chain.hpp"
#include "spawn_places.hpp"

#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"
#include "toolbox/gameplay/marked_ground.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/in_seconds.hpp"
#include "toolbox/nodes/marks.hpp"

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

// Places in the table of warnings in _warn_spawn, in the same order.
enum { NOT_LOADED, NO_SCENE, NO_PARENT, NO_PLACE, NO_SHAPE, WITHOUT_END, PLACE_IS_GONE };
// What scripts ask by native_action().
enum { SPAWN_NOW = 3 };

class TWInstantiateAction : public TWMachineAction {
	TW_KIND(TWInstantiateAction, TWMachineAction,
			"Add a scene to the running game, such as an effect, a pickup, a bullet or an enemy.")

	TW_ENUM(At, SELF, A_NODE, A_PLACE, WHERE_THE_SCENE_SAYS, ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE)

	Ref<PackedScene> scene;
	String scene_path;
	NodePath parent_path;
	At at = SELF;
	NodePath at_node_path;
	NodePath away_from_path;
	double at_least = 0;
	// A Variant, as is offset, so that it can hold a 2D or a 3D vector.
	Variant place = Vector3();
	Variant offset = Vector3();
	Vector3 stand_on;
	StringName store_in;
	double every_seconds = 0;
	Ref<PackedScene> warning_scene;
	double warning_seconds = 0.8;

	String summary_default() const override {
		const String path = scene.is_valid() ? scene->get_path() : path_of_picked(scene_path);
		const String line =
				vformat("Spawn %s", scene.is_null() && path.is_empty() ? not_picked() : path.get_file().get_basename());
		return every_seconds > 0 ? vformat("%s every %s s", line, number(every_seconds)) : line;
	}
	// Also true when the interval isn't a typed-in number, since it may turn out above zero once
	// it is read. again_when_due then does nothing for as long as it is zero.
	bool needs_every_tick_default() const override { return may_come_again(*this); }

	// Ends up in asked_by_script with the same number, and from there in attempt. It doesn't touch
	// the progress, so a spawn asked for by a script leaves the timing of the repeats as it was.
	TW_BOUND(void, _spawn, TWMachineBase *m, int32_t index) {
		TWMachineBase::native_action("spawn", SPAWN_NOW, this, m, index);
	}
	TW_BOUND(static Node *, _shape_of, Node *holder) { return shape_of(holder); }
	TW_BOUND(static void, add_later, Node *parent, Node *child) {
		if (parent && child) {
			join_later(nullptr, parent, child, "Instantiate: add later", add_named_child);
		}
	}

	TW_WARNING(_warn_spawn, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Instantiate on {machine} could not load {file}, so nothing appears. Pick the scene again in its Scene list.",
			"Instantiate on {machine} has no scene picked, so nothing appears. Pick one under Scene.",
			"Instantiate on {machine}: Parent points at nothing, so the new one goes into the scene being played instead. Pick the node it goes under.",
			"Instantiate on {machine} is set to {at}, but {no_place}, so it appears where its own scene puts it instead. Pick the node under At Node.",
			"Instantiate on {machine} is set to Somewhere Inside, but {path} has no box, sphere, cylinder, capsule, rectangle or circle collision shape to pick a place in, so nothing appears.",
			"Instantiate on {machine} stopped, because what it adds is adding more as it starts, without end. Put Instantiate in a state that is not the first one the new scene runs.",
			"Instantiate on {machine} is set to A Place, but the variable that Place is read from holds no place now, and no node that is in the scene, so it appears where its own scene puts it instead.",
		};
		// There may be no machine or no path, and then the words below say that At Node points at
		// nothing. With a node found, the trouble is that it has no nodes under it.
		const Node *holder = m && !at_node_path.is_empty() ? node_at(m, at_node_path) : nullptr;
		// Two names are enough for the At setting here, because just A Node and One Of The Nodes
		// Under lead to the warning that uses it. A Place and Somewhere Inside have warnings of
		// their own.
		report_warning(warnings, which, m, index,
				{ { "file", path_of_picked(scene_path) }, { "at", at == A_NODE ? "A Node" : "One Of The Nodes Under" },
						{ "no_place",
								holder ? vformat("%s has no nodes under it to pick from", holder->get_name())
									   : String("At Node points at nothing") },
						{ "path", name_in_line(at_node_path, "no node") } });
	}
};

using Instantiate = TWInstantiateAction;

// The engine forgets a scene that nobody holds, so the machine keeps those it has loaded.
static Ref<PackedScene> scene_at(const String &path, Node *machine) {
	const StringName &key = TW_NAME("_tarnwick_kept_scenes");
	Dictionary kept = machine->get_meta(key, Dictionary());
	Ref<PackedScene> scene = kept.get(path, Variant());
	if (scene.is_null() && !path.is_empty() && ResourceLoader::get_singleton()->exists(path)) {
		scene = ResourceLoader::get_singleton()->load(path);
		// A node's metadata is saved along with its scene, so in the editor nothing is kept on the
		// machine.
		if (scene.is_valid() && !Engine::get_singleton()->is_editor_hint()) {
			kept[path] = scene;
			// The first time, the dictionary is just the default that get_meta was given and isn't
			// on the machine yet, so it has to be set.
			machine->set_meta(key, kept);
		}
	}
	return scene;
}

// What one attempt has settled on. After a warning it is carried out without the action, whose settings may be another
// machine's by then, and even without the machine.
struct Spawn {
	Ref<PackedScene> scene;
	// The direction from Stand On, which turns the new node in appear_at.
	Vector3 up;
	StringName store_in;
	// The machine and the parent may be freed while a marker is showing, so both are asked for
	// through get() whenever they are needed.
	MachineHandle machine;
	HeldNode parent;

	// Null when the scene is gone since it was saved or holds nothing, or its scripts have done away with the parent.
	Node *make(const Ref<PackedScene> &from, const Variant &place, const Variant &offset) const {
		Node *node = from.is_valid() ? from->instantiate() : nullptr;
		// Checked after instantiate, not before, because the scripts of the new scene run while it
		// is made. A node that has no parent to go under is freed here, or it would leak.
		if (node && !parent.get()) {
			node->queue_free();
			return nullptr;
		}
		put_at(node, parent.get(), place, offset);
		return node;
	}

	// The order matters: the node is placed, turned and marked with its maker before it is added,
	// so its own scripts find all of that settled when it enters the tree. The variable is filled
	// last.
	void appear_at(const Variant &place, const Variant &offset) const {
		Node *node = make(scene, place, offset);
		if (!node) {
			return;
		}
		stand_on(node, parent.get(), up);
		// Without a machine, as when it was freed during the warning, the node still appears but
		// carries no mark of who made it.
		if (Node *maker = machine.get() ? worked_on_by(machine.get()) : nullptr) {
			name_on(node, TW_NAME("tarnwick_made_by"), maker);
		}
		// Adding the node can run its scripts, which may free it at once. The handle is asked
		// again for the value to store, as the bare pointer could be stale by then.
		const HeldNode made(node);
		add_spawned(machine.get(), parent.get(), node);
		if (machine.get() && !is_empty(store_in)) {
			machine.get()->set_value(store_in, made.get());
		}
	}
};

// Of what is to come in a marker's place.
static const InSeconds comes("comes here", [](Node *marker, const Variant &what) {
	const Array of = what;
	// queue_free waits for the end of the frame, so the marker can still serve as the place a few
	// lines down.
	marker->queue_free();
	if (marker->is_inside_tree() && of.size() == 5) {
		const MachineHandle machine(Object::cast_to<TWMachineBase>(object_in(of[3])));
		// The five entries are in the order warn_then_spawn packed them. The marker already stands
		// at the place with the offset added, so the offset is left empty here. Passing it again
		// would shift the scene twice: 2 metres in front would become 4.
		Spawn{ of[0], of[1], of[2], machine, HeldNode(as_node(of[4])) }.appear_at(marker, Variant());
	}
});

// False when there is no marker to show.
static bool warn_then_spawn(Work<Instantiate> &work, const Spawn &spawn, const Variant &place, const Variant &offset) {
	const Ref<PackedScene> warning = work->warning_scene;
	const double seconds = work->warning_seconds;
	// Zero seconds, no warning scene, or one that yields no node all give null, and attempt then
	// spawns at once. The marker gets the same place and offset as the real scene would.
	Node *marker = warning.is_valid() && seconds > 0 ? spawn.make(warning, place, offset) : nullptr;
	if (!marker) {
		return false;
	}
	// Making the marker ran its scripts, which may have taken the machine out of the tree. True
	// then tells attempt that the matter is settled, so the real scene isn't spawned either.
	if (!work.tree()) {
		marker->queue_free();
		return true;
	}
	// The array must match what comes unpacks, in number and order. The timer is set up before the
	// marker is added to the scene.
	comes.begin(marker, seconds, runs_through_pause(work.machine),
			Array::make(spawn.scene, spawn.up, spawn.store_in, work.machine, spawn.parent.get()));
	add_spawned(work.machine, spawn.parent.get(), marker);
	return true;
}

// Here an empty path isn't Self.
static Node *picked(const Work<Instantiate> &work, const NodePath &path) {
	return path.is_empty() ? nullptr : work.node(path);
}

// Gives back a node, a vector or nothing. Nothing means the scene appears where it puts itself,
// and attempt decides from the At setting whether that deserves a warning.
static Variant pick_place(const Work<Instantiate> &work) {
	// A function, so Away From is looked up only for the two choices that use it.
	const auto away = [&] { return KeepAway{ picked(work, work->away_from_path), work->at_least }; };
	switch (work->at) {
		case Instantiate::SELF:
			return work.target();
		case Instantiate::A_NODE:
			return picked(work, work->at_node_path);
		case Instantiate::A_PLACE:
			// The place may be read from a variable, which can hold something that isn't a place.
			// That counts as nothing.
			return says_where(work->place) ? work->place : Variant();
		case Instantiate::ONE_OF_THE_NODES_UNDER:
			return place_under(picked(work, work->at_node_path), away());
		case Instantiate::SOMEWHERE_INSIDE:
			return place_inside(picked(work, work->at_node_path), away());
		// Where The Scene Says ends up here.
		default:
			return Variant();
	}
}

// Problems fall into two kinds. No scene, no tree, a runaway chain or no shape to pick a place in
// end the attempt. A missing parent or place gives a warning, and the spawn goes on with a
// fallback.
static void attempt(Work<Instantiate> &work) {
	const Ref<PackedScene> scene = work->scene.is_valid() ? work->scene : scene_at(work->scene_path, work.machine);
	if (scene.is_null()) {
		// A path that was typed but gave no scene is a loading problem. An empty one means that
		// nothing was picked.
		return TW_WARN(work, _warn_spawn, work->scene_path.is_empty() ? NO_SCENE : NOT_LOADED);
	}
	const SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	// Asked before anything is made, since a scene that spawns itself as it starts would otherwise
	// go on without end. The runaway case warns; any other refusal ends the attempt silently.
	if (const ChainState chain = ask_spawn_chain(); chain != ChainState::MAY_GROW) {
		if (chain == ChainState::RUNS_AWAY) {
			TW_WARN(work, _warn_spawn, WITHOUT_END);
		}
		return;
	}
	const Node *parent = picked(work, work->parent_path);
	// An empty path is a choice and gives no warning. Either way the current scene, or the root,
	// becomes the parent below.
	if (!parent && !work->parent_path.is_empty()) {
		TW_WARN(work, _warn_spawn, NO_PARENT);
	}
	const Spawn spawn = { scene, work->stand_on, work->store_in, MachineHandle(work.machine),
		HeldNode(parent ? parent : scene_or_root(tree)) };
	const Variant place = pick_place(work);
	// Copied, because making the node runs scripts, and the settings may have changed by the time
	// the offset is used.
	const Variant offset = work->offset;
	// Has to come before the next check, which would only warn and let the scene appear at its own
	// position, outside the area that was asked for.
	if (holds_nothing(place) && work->at == Instantiate::SOMEWHERE_INSIDE) {
		return TW_WARN(work, _warn_spawn, NO_SHAPE);
	}
	// Self and Where The Scene Says may come without a place, so they stay quiet.
	if (holds_nothing(place) && !is_any_of(work->at, Instantiate::SELF, Instantiate::WHERE_THE_SCENE_SAYS)) {
		TW_WARN(work, _warn_spawn, work->at == Instantiate::A_PLACE ? PLACE_IS_GONE : NO_PLACE);
	}
	if (!warn_then_spawn(work, spawn, place, offset)) {
		spawn.appear_at(place, offset);
	}
}

static void asked_by_script(Work<Instantiate> &work, int32_t what) {
	// Other numbers are ignored.
	if (what == SPAWN_NOW) {
		attempt(work);
	}
}

TW_DESCRIBE(TWInstantiateAction) {
	kind.script("spawn");
	// The first spawn comes on entering, except when the machine goes on from a save, where the
	// stored progress is left to tell when the next is due. With 0.5 seconds and a start at 0, the
	// next is due at 0.5. A frame at 0.52 spawns it and sets the next to 1.0, not 1.02, so small
	// delays don't add up.
	kind.does_once<first_time<Instantiate, attempt>>();
	kind.update<again_when_due<Instantiate, attempt>>();
	kind.other<asked_by_script>();

	TW_SETTING(scene,
			"The scene itself, set the way Godot's Inspector sets it. Leave it empty and pick the scene in Scene below, which keeps its path. A scene that makes copies of itself, as a splitter breaking into smaller ones does, cannot hold itself this way.");
	TW_SETTING(scene_path,
			"The scene to add, picked from your scenes by name. It is kept as the scene's path, so a scene may make copies of itself.")
			.hint(PROPERTY_HINT_FILE, "*.tscn");
	TW_SETTING(parent_path, "Where to add it under. Empty adds it under the current scene.");
	TW_SETTING(at, "Where the new scene appears. It keeps its own size wherever it is put.");
	TW_SETTING(at_node_path,
			"The node it appears at, for A Node. For One Of The Nodes Under, it is the node whose children are the places to pick from. For Somewhere Inside, it is a collision shape, or a node with one under it, marking out the area. That shape can be a box, sphere, cylinder or capsule in 3D, where it appears at the height of the shape's middle, or a rectangle, circle or capsule in 2D.")
			.shown_for<&self_type::at, A_NODE, ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE>();
	TW_SETTING(away_from_path,
			"For One Of The Nodes Under and Somewhere Inside, only pick places at least At Least away from this node, such as the player, so nothing appears on top of them. When every place is that close, the farthest is used.")
			.shown_for<&self_type::at, ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE>();
	TW_SETTING(at_least, "How far from Away From a place must be, in metres in 3D or pixels in 2D.")
			.amount()
			.shown_for<&self_type::at, ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE>();
	TW_SETTING(place, "The place it appears at, for A Place. It is two numbers in a 2D game and three in a 3D one.")
			.vector()
			.shown_for<&self_type::at, A_PLACE>();
	TW_SETTING(offset,
			"How far from there it appears, in the directions that node faces, so a bullet a little in front of a gun stays in front however the gun turns. A 2D scene uses X and Y.")
			.vector()
			.hidden_for<&self_type::at, WHERE_THE_SCENE_SAYS>();
	TW_SETTING(stand_on,
			"Stand it on a surface by turning it so its up points this way, for a mark on a wall or sparks off it. Raycast's Store Normal In gives the way a surface faces. Press Var to use it. Zero keeps the turn it had. 3D only.")
			.shown_when(may_be_for_3d);
	TW_SETTING(store_in, "Store the new node in this variable, so later actions can use it. Empty stores nothing.");
	TW_SETTING(every_seconds,
			"Keep spawning another one every this many seconds for as long as the state runs, as with a gun firing while the trigger is held or a spawner dropping enemies. Zero spawns just the one.")
			.seconds();
	TW_SETTING(warning_scene,
			"Show this scene where it will appear first, such as a flashing mark, so the player sees it coming. After Warning Seconds the warning goes and the scene appears in its place.");
	TW_SETTING(warning_seconds, "How long the warning shows before the scene appears.")
			.seconds()
			.shown_when([](const Instantiate &action) { return action.warning_scene.is_valid(); });
}
