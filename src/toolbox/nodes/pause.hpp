#pragma once

#include "base/lasting.hpp"
#include "base/nodes.hpp"
#include "toolbox/nodes/claims.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <map>

namespace godot {

class TWMachineBase;

// The game's pause, and what it has changed, to be put back by whoever lets the game run again.
class Pause : LastingBase {
public:
	static Pause &get();

	static constexpr int64_t no_mouse_mode = -1;
	int64_t mouse_mode_before = no_mouse_mode;

	// `keepers` go on and can resume the game. The pause ends with the scene when none of them outlasts that.
	void begin(SceneTree *p_tree, const std::vector<HeldNode> &p_keepers, bool p_frees_mouse);
	void resume(SceneTree *p_tree, bool p_with_mouse = true);
	// A script may have let the game run again by itself, and has its own mind about the mouse then. For whoever is to
	// change its mode.
	void notice_end(SceneTree *p_tree);
	// False too while the game only waits for a player who has switched to something else.
	bool is_on(const SceneTree *p_tree) const { return p_tree->is_paused() && !is_for_absence; }

	// Whether the machine has paused the game, and nobody has let it run again since.
	bool is_by(TWMachineBase *p_machine) const;

	// A menu may show or hide layers for the pause. Whoever is to do that notes it first, also in the frame before
	// which the game is paused.
	void note_layer(const CanvasLayer *p_layer);
	// Whether it was shown before the pause. Null if nobody has noted it since.
	Variant was_shown(const CanvasLayer *p_layer) const;

	// Until the player is back, unless somebody else has paused the game by then. Who resumes it meanwhile leaves it to
	// him to come back.
	void begin_absence(SceneTree *p_tree);
	void end_absence(SceneTree *p_tree);

	// The process modes that nodes had, by their ids. The add-on's scripts hold the same Dictionary.
	Dictionary &kept_running() { return modes.get(); }
	void keep_running(Node *p_node);
	void put_nodes_back();

private:
	struct KeptRunning {
		Claim claim;
		int64_t mode_before;
	};

	Lasting<Dictionary> modes;
	std::vector<KeptRunning> claims;
	std::vector<HeldNode> keepers;
	struct LayerNote {
		int64_t frame = -1;
		bool is_shown = false;
	};
	std::map<uint64_t, LayerNote> layers;
	int64_t began_in = 0;
	Claim pointer;
	bool is_player_away = false;
	bool is_for_absence = false;

	void free_mouse();
	void take_mouse_back(SceneTree *p_tree, bool p_as_before);
	static void end_with_scene();
	void release() override;
};

// A machine that works in a pause is heard and seen in it: with what it plays then, and with what it waits for.
// Whatever else is played stands still.
void let_play_in_pause(const TWMachineBase *machine, Node *player);
// The same for a box in which the player answers. Another action of the state may pause the game for it right after.
void let_answer_in_pause(const TWMachineBase *machine, Node *box);

} // namespace godot
