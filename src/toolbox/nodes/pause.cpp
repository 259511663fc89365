#include "pause.hpp"

#include "base/late_call.hpp"
#include "machine/game_clock.hpp"
#include "machine/machine_base.hpp"
#include "toolbox/input/pointer.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>

using namespace godot;

static Pause the_pause;

Pause &Pause::get() {
	return the_pause;
}

void Pause::release() {
	claims.clear();
	keepers.clear();
	layers.clear();
	pointer = Claim();
	mouse_mode_before = no_mouse_mode;
	is_player_away = is_for_absence = false;
}

static const StringName &mode_property() {
	return TW_NAME("process_mode");
}

void Pause::keep_running(Node *p_node) {
	const int64_t id = p_node->get_instance_id();
	const int64_t mode = whole_part(value_underneath(p_node, mode_property()));
	if (mode != Node::PROCESS_MODE_ALWAYS && !kept_running().has(id)) {
		kept_running()[id] = mode;
		claims.push_back({ Claim(p_node, mode_property(), int64_t(Node::PROCESS_MODE_ALWAYS), Claim::RESTLESS), mode });
	}
}

void Pause::put_nodes_back() {
	// Emptied first: a node that is told may pause the game anew.
	Dictionary modes_asked_for = kept_running().duplicate();
	kept_running().clear();
	for (KeptRunning &kept : std::exchange(claims, {})) {
		Object *node = kept.claim.object();
		const int64_t id = node ? node->get_instance_id() : 0;
		// A script that has taken an entry out wants the node to go on.
		const Variant asked_for = modes_asked_for.get(id, int64_t(Node::PROCESS_MODE_ALWAYS));
		modes_asked_for.erase(id);
		if (node && whole_part(asked_for) != kept.mode_before) {
			change_for_good(node, mode_property(), asked_for);
		}
		kept.claim.end();
	}
	// What scripts have entered.
	for (const Variant &id : modes_asked_for.keys()) {
		if (Node *node = node_by_id(uint64_t(whole_part(id)))) {
			change_for_good(node, mode_property(), modes_asked_for[id]);
		}
	}
}

void Pause::begin(SceneTree *p_tree, const std::vector<HeldNode> &p_keepers, bool p_frees_mouse) {
	const Callable when_scene_leaves = callable_mp_static(&Pause::end_with_scene);
	for (const HeldNode &keeper : p_keepers) {
		Node *scene = keeper.get();
		while (scene && scene->get_parent() && scene->get_parent() != p_tree->get_root()) {
			scene = scene->get_parent();
		}
		if (!scene) {
			continue;
		}
		if (!scene->is_connected(TW_NAME("tree_exited"), when_scene_leaves)) {
			scene->connect(TW_NAME("tree_exited"), when_scene_leaves);
		}
		keepers.push_back(keeper);
		keep_running(keeper.get());
	}
	notice_end(p_tree);
	if (p_frees_mouse && !is_on(p_tree)) {
		free_mouse();
	}
	if (!is_on(p_tree)) {
		began_in = Moment::now().frame;
	}
	is_for_absence = false;
	p_tree->set_pause(true);
}

bool Pause::is_by(TWMachineBase *p_machine) const {
	const Node *machine = whole_around(p_machine);
	const auto is_machine = [&](const HeldNode &keeper) { return keeper.get() == machine; };
	return machine->is_inside_tree() && is_on(machine->get_tree()) &&
			std::any_of(keepers.begin(), keepers.end(), is_machine);
}

void Pause::note_layer(const CanvasLayer *p_layer) {
	const int64_t now = Moment::now().frame;
	LayerNote &note = layers[p_layer->get_instance_id()];
	if (note.frame < (p_layer->is_inside_tree() && is_on(p_layer->get_tree()) ? began_in : now)) {
		note = { now, p_layer->is_visible() };
	}
}

Variant Pause::was_shown(const CanvasLayer *p_layer) const {
	const auto found = layers.find(p_layer->get_instance_id());
	// A script may have paused the game by itself.
	const bool counts = found != layers.end() && found->second.frame >= began_in && !keepers.empty() &&
			p_layer->is_inside_tree() && is_on(p_layer->get_tree());
	return counts ? Variant(found->second.is_shown) : Variant();
}

void Pause::notice_end(SceneTree *p_tree) {
	if (!is_on(p_tree)) {
		take_mouse_back(p_tree, false);
	}
}

// The Esc that opens the menu may just have given back the mouse that turns the view.
void Pause::free_mouse() {
	Input *input = Input::get_singleton();
	mouse_mode_before = is_mouse_freed() ? int64_t(Input::MOUSE_MODE_CAPTURED)
										 : whole_part(value_underneath(input, TW_NAME("mouse_mode")));
	pointer = Claim(input, TW_NAME("mouse_mode"), int64_t(Input::MOUSE_MODE_VISIBLE));
}

// A dialogue that still goes on goes on showing the pointer.
void Pause::take_mouse_back(SceneTree *p_tree, bool p_as_before) {
	Input *input = Input::get_singleton();
	const int64_t mode = std::exchange(mouse_mode_before, no_mouse_mode);
	if (p_as_before && mode >= 0) {
		if (mode == Input::MOUSE_MODE_CAPTURED) {
			forget_mouse_was_freed(p_tree);
		}
		change_underneath(input, TW_NAME("mouse_mode"), mode);
	} else if (!p_as_before && pointer.is_in_force()) {
		change_for_good(input, TW_NAME("mouse_mode"), int64_t(input->get_mouse_mode()));
	}
	pointer.end();
}

// Comes between the last word of the old scene and the first of the new one, which would start frozen for good.
void Pause::end_with_scene() {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	const std::vector<HeldNode> &keepers = get().keepers;
	const auto has_gone = [](const HeldNode &keeper) { return !keeper.get() || !keeper.get()->is_inside_tree(); };
	const bool have_gone = !keepers.empty() && std::all_of(keepers.begin(), keepers.end(), has_gone);
	if (have_gone && tree && tree->get_root()->is_inside_tree()) {
		// A script may have let the game run again, and have its own mind about the mouse.
		get().resume(tree, tree->is_paused());
	}
}

void Pause::resume(SceneTree *p_tree, bool p_with_mouse) {
	is_for_absence = is_player_away;
	keepers.clear();
	// First, as whoever hears that the game goes on may have his own mind about the mouse.
	take_mouse_back(p_tree, p_with_mouse);
	p_tree->set_pause(is_for_absence);
	put_nodes_back();
}

void Pause::begin_absence(SceneTree *p_tree) {
	is_player_away = true;
	if (!p_tree->is_paused()) {
		is_for_absence = true;
		p_tree->set_pause(true);
	}
}

void Pause::end_absence(SceneTree *p_tree) {
	is_player_away = false;
	if (std::exchange(is_for_absence, false)) {
		p_tree->set_pause(false);
	}
}

void godot::let_play_in_pause(const TWMachineBase *machine, Node *player) {
	const SceneTree *tree = machine->tree_around(machine);
	if (player && tree && tree->is_paused() && goes_on(machine)) {
		Pause::get().keep_running(player);
	}
}

void godot::let_answer_in_pause(const TWMachineBase *machine, Node *box) {
	let_play_in_pause(machine, box);
	late_call(machine, "Pause Game: the box",
			[held = HeldNode(box)](
					const TWMachineBase *later, const LateArguments &) { let_play_in_pause(later, held.get()); })
			.call_deferred();
}
