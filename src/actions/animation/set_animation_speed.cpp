/*
 * Sets the speed scale of an AnimationPlayer or an animated sprite. A node picked by path is used
 * exactly as picked, while an empty path searches from Self downwards. The node is then tried as a
 * player and after that as a sprite, and a warning follows when it is neither. Memory keeps the
 * node found and the last player seen, so running again doesn't repeat the check for an
 * AnimationTree.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/animation_players.hpp"
#include "toolbox/nodes/animation_trees.hpp"
#include "toolbox/nodes/find_node.hpp"

using namespace godot;

// The values index the table in _warn_speed, so both must keep the same order.
enum { WRONG_NODE, NO_NODE, PLAYED_BY_TREE };

class TWSetAnimationSpeedAction : public TWMachineAction {
	TW_KIND(TWSetAnimationSpeedAction, TWMachineAction,
			"Change how fast an animation plays while it plays. A fan can wind up as its power comes on, a walk can speed up into a hurry, a coin can spin faster as a timer runs out, or everything can go into slow motion while a power-up lasts. Play Animation sets the speed a clip starts at, and this changes it after that. It sets the Speed Scale of an AnimationPlayer, an AnimatedSprite2D or an AnimatedSprite3D. That is the speed everything it plays is multiplied by, from now on, this clip and every one after it, until it is set again. 1 is as made.")

	NodePath node_path;
	double speed_scale = 1;

	struct Memory {
		HeldNode found;
		// Id of the player that was last checked for an AnimationTree.
		std::optional<uint64_t> player;
	};

	String summary_default() const override {
		return vformat("Animation speed %sx%s", number(speed_scale), on_in_line(node_path));
	}

	TW_WARNING(_warn_speed, TWMachineBase *m, int32_t index, int32_t which, Node *node, Node *tree) {
		static constexpr Warning warnings[] = {
			"Set Animation Speed on {machine}: {node} is a {class}, which has no animation speed to set. Pick an AnimationPlayer, an AnimatedSprite2D or an AnimatedSprite3D under Node.",
			"Set Animation Speed on {machine}: there is no AnimationPlayer or animated sprite here to speed up or slow down. Pick one under Node.",
			"Set Animation Speed on {machine}: {node} is played by the AnimationTree {tree}, which keeps its own speed, so this changes nothing you can see. Use a TimeScale node in the AnimationTree, set with Set Tree Parameter.",
		};
		report_warning(warnings, which, m, index,
				{ { "node", node }, { "class", node ? node->get_class() : String() }, { "tree", tree } });
	}
};

// A sprite at the top wins over a player below it. Otherwise a player comes before a 2D sprite,
// and that before a 3D one, however deep each of them lies.
static Node *search(Node *from) {
	Node *found = is_animated_sprite(from) ? from : first_of_class(from, "AnimationPlayer");
	found = found ? found : first_of_class(from, "AnimatedSprite2D");
	return found ? found : first_of_class(from, "AnimatedSprite3D");
}

static void set_speed(Work<TWSetAnimationSpeedAction> &work) {
	Node *node = work.node(work->node_path);
	// Nothing is searched under a node that was picked, so picking a plain parent of a player ends
	// in the WRONG_NODE warning.
	if (node && work->node_path.is_empty()) {
		node = find_once(node, work.own().found, search);
	}
	const float speed = float(work->speed_scale);
	if (AnimationPlayer *player = Object::cast_to<AnimationPlayer>(node)) {
		player->set_speed_scale(speed);
		// The speed is set on each run, but the tree is looked up just when the player changes,
		// which spares that work when this runs every frame.
		const bool is_new = is_news(work.own().player, player->get_instance_id());
		if (AnimationTree *tree = is_new ? tree_playing(player) : nullptr) {
			TW_WARN(work, _warn_speed, PLAYED_BY_TREE, player, tree);
		}
	} else if (!with_animated_sprite(node, [speed](auto &sprite) { sprite.set_speed_scale(speed); })) {
		// Reached when neither kind of node took the speed. A null node means that there was none
		// to try.
		TW_WARN(work, _warn_speed, node ? WRONG_NODE : NO_NODE, node, nullptr);
	}
}

TW_DESCRIBE(TWSetAnimationSpeedAction) {
	kind.does<set_speed>();

	TW_SETTING(node_path,
			"The AnimationPlayer, AnimatedSprite2D or AnimatedSprite3D. Leave empty for Self when it is one, or the first one under Self, whatever it is called.");
	TW_SETTING(speed_scale,
			"How fast it plays. 1 is as made, 2 twice as fast, 0.5 half as fast, and 0 holds it still. A negative number plays it backwards.");
}
