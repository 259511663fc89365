/*
 * Moves a node along the line of a path by a distance that grows with time. start places it with a
 * step of zero seconds, then each update lets go() advance the distance kept in work.progress(),
 * finds that point on the curve and moves the node there from wherever it is. Reaching an end
 * sends the event, and Once then finishes, while the other two carry on.
 */
#include "path_line.hpp"
#include "placed_node.hpp"

#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/stride.hpp"
#include "toolbox/motion/walking.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/physics/changes.hpp"

using namespace godot;

enum { NO_NODE, NO_LINE, OTHER_WORLD };

class TWFollowPathAction : public TWMachineAction {
	TW_KIND(TWFollowPathAction, TWMachineAction,
			"Move a node along the line drawn in a Path2D or a Path3D, once, round and round, or back and forth. It suits a cart on rails, a moving platform or a camera ride. It starts at the beginning of the line each time.")

	TW_ENUM(Going, ONCE, LOOP, PING_PONG)

	NodePath node_path;
	NodePath path_path;
	double speed = 3;
	Going going = ONCE;
	bool turn_to_face = true;
	StringName arrived_event;
	StringName store_progress_in;

	// Cleared when the node or the line is missing and when Once arrives, so that no movement
	// stays noted for a node that has stopped.
	struct Memory {
		Stride stride;
	};

	String summary_default() const override {
		const char *verb = going == LOOP ? "Go round" : going == PING_PONG ? "Go back and forth along" : "Follow";
		return vformat("%s %s", verb, name_in_line(path_path, not_picked()));
	}
	bool works_after_finishing_default() const override { return goes_on(); }

	bool goes_on() const { return is_any_of(going, LOOP, PING_PONG); }

	TW_WARNING(_warn_follow, TWMachineBase *m, int32_t index, int32_t which, Node *node, Node *path) {
		static constexpr Warning warnings[] = {
			"Follow Path on {machine}: {no_node}, so nothing moves along the path. Pick what moves under Node, or leave it empty for Self.",
			"Follow Path on {machine}: {no_line}, so nothing moves along it.",
			"Follow Path on {machine}: {node} cannot follow {path}, because one is 2D and the other 3D, so it does not move.",
		};
		report_warning(warnings, which, m, index,
				{ { "no_node",
						  node_path.is_empty() ? String("there is no node here to move")
											   : vformat("there is no node at %s", path_in_words(node_path)) },
						{ "no_line", missing_path_words(path_path, path) }, { "node", node }, { "path", path } });
	}
};

// Whoever goes back and forth has gone more than the length of the line on his way back. True when that reaches an end.
// What is left of the distance is gone beyond it, but never past a second one.
static bool go(double &r_gone, double distance, double length, TWFollowPathAction::Going going) {
	// The next end ahead. On a line of 10, Ping Pong has its ends at 10 on the way out and at 20
	// on the way back.
	const double end = going == TWFollowPathAction::PING_PONG && r_gone >= length ? 2 * length : length;
	const double reached = r_gone + distance;
	// Checked as real_t, the type the place is worked out in. A step too large for it is dropped,
	// and the node stays where it is.
	r_gone = Math::is_finite(real_t(reached)) ? reached : r_gone;
	if (r_gone < end) {
		return false;
	}
	// On a line of 10, a step of 3 from 9 reaches 12. Ping Pong keeps 12, which is 8 on the way
	// back, Loop goes to 2 and Once stops at 10. Ping Pong from 19 reaches 22 and goes to 2. A
	// step of 50 from 9 is cut to 20, so it ends at the beginning and counts as one arrival.
	r_gone = going == TWFollowPathAction::PING_PONG ? std::fmod(MIN(r_gone, end + length), 2 * length)
			: going == TWFollowPathAction::LOOP		? std::fmod(r_gone, length)
													: length;
	return true;
}

// Less than this has no direction to speak of.
static constexpr real_t least_move_squared = 1e-6;

static void face_along(Node2D &node, const Vector2 &moved) {
	// Shorter than 0.001 keeps the rotation it has. The angle of a zero vector is 0, which would
	// snap a resting node to the right.
	if (moved.length_squared() > least_move_squared) {
		node.set_global_rotation(moved.angle());
	}
}

static void face_along(Node3D &node, const Vector3 &moved) {
	// Only the level part counts, so a node going straight up or down keeps its heading.
	if (Vector2(moved.x, moved.z).length_squared() > least_move_squared) {
		turn_toward(&node, moved, 1);
	}
}

static void follow(Work<TWFollowPathAction> &work, double delta) {
	Node *node = work.node(work->node_path);
	keep_in_step(work, node);
	// An empty path must not reach work.node, where empty means Self.
	const PathLine line(work->path_path.is_empty() ? nullptr : work.node(work->path_path));
	if (!node || !line.is_drawn()) {
		work.own().stride = {};
		return TW_GIVE_UP(work, _warn_follow, node ? NO_LINE : NO_NODE, node, line.path);
	}
	double &gone = work.progress();
	const bool arrived = go(gone, delta * work->speed, line.length, work->going);
	// Ping Pong on its way back: 12 gone on a line of 10 is 8 from the beginning.
	const double along = gone > line.length ? 2 * line.length - gone : gone;

	const bool could = line.with_node(node, [&](auto &mover, auto &curve, const auto &line_now) {
		const Placing placing(node);
		const NudgesOff bare(node);
		auto to_world = line_now;
		if (is_or_holds(node, line.path)) {
			// As in a platform's own scene. It would run away with the node, so it counts as it lay when the state
			// began.
			Variant &lay = work.kept();
			// Written in the first step only. Later steps read the same placing, however far the
			// node has carried the path since.
			lay = holds_nothing(lay) ? Variant(line_now) : lay;
			to_world = lay;
		}
		// Measured from where the node is now, not from the last point, so one that was pushed
		// aside comes back to the line in the next step.
		const auto way = to_world.xform(curve.sample_baked(float(along), true)) - mover.get_global_position();
		const bool moved = step_by(node, in_3d(way));
		// A step that arrives is not noted. For Loop it holds the jump from the end back to the
		// beginning, which would pass for a huge speed.
		if (!arrived) {
			work.own().stride.note(node, moved ? in_3d(way) : Vector3(), delta);
		} else if (!work->goes_on()) {
			work.own().stride = {};
		}
		if (moved && work->turn_to_face) {
			face_along(mover, way);
		}
	});
	if (!could) {
		TW_WARN(work, _warn_follow, OTHER_WORLD, node, line.path);
	}
	// The order matters: store, send, finish, and the first call that returns false skips the
	// rest. On the way back the stored share falls from 1 to 0 again.
	if (work.store(work->store_progress_in, along / line.length) && arrived && work.send(work->arrived_event) &&
			!work->goes_on()) {
		work.finish();
	}
}

static void start(Work<TWFollowPathAction> &work) {
	about_to_travel(work.node(work->node_path));
	// Zero seconds puts the node at the beginning without counting as an arrival. The travel has
	// to be announced before this first move.
	follow(work, 0);
}

TW_DESCRIBE(TWFollowPathAction) {
	kind.enter<start>();
	kind.update<follow>();

	TW_SETTING(node_path, "Node to move. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(path_path, "The Path2D or Path3D whose line it follows.");
	TW_SETTING(speed, "How far along the line it goes in a second, in metres in 3D or pixels in 2D.").metres();
	TW_SETTING(going,
			"What it does at the end. Once stops and finishes, Loop starts again from the beginning, and Ping Pong turns back.");
	TW_SETTING(turn_to_face, "Turn it to face the way it moves.");
	TW_SETTING(arrived_event, "Event sent each time it reaches an end of the line. Empty sends nothing.");
	TW_SETTING(
			store_progress_in, "Store how far along it is in this variable, from 0 at the beginning to 1 at the end.");
}
