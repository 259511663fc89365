/*
 * Moves a node up, down and sideways in step with a CharacterBody3D's speed, and dips it after a
 * hard fall. In each update, bob finds the node and the body, adds the offsets from walk and land,
 * and shows the sum through a claim on the node's position. Progress is kept by node in gaits, not
 * in the action's Memory, so another state that bobs the same node can pick up the stride. Both
 * walk and land change the gait, so each must run once per update.
 */
#include "base/beside.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/time.hpp>

using namespace godot;

enum { NO_NODE, NO_BODY };

// Whoever runs takes longer steps as well as quicker ones.
static double stride_for(double stride, double full_speed, double speed) {
	// Speed shares its effect evenly between longer and quicker steps. With a stride of 1.6 and a
	// full speed of 5, a speed of 1.25 gives 1.6 * sqrt(0.25) = 0.8 metres, or about 1.6 steps a
	// second against 3.1 at full speed. The result is never below zero or zero itself while speed
	// is 0, so walk can divide by it.
	return MAX(stride, 0.01) * (full_speed > 0 && speed > 0 ? Math::sqrt(speed / full_speed) : 1.0);
}

class TWHeadBobAction : public TWMachineAction {
	TW_KIND(TWHeadBobAction, TWMachineAction,
			"Bob the view as a first-person character walks, and dip it when they land, so moving feels like walking, not gliding. The faster the character goes, the harder the view bobs. Standing still or in the air it settles. Put a plain Node3D between the body and its camera (Body > Head > Camera3D) and bob that, so looking up and down on the camera is never disturbed. 3D only. It carries on for as long as the state is active, does not hold the state up, and puts the node back where it was when the state is left.")

	NodePath node_path;
	NodePath body_path;
	double height = 0.05;
	double sway = 0.025;
	double stride = 1.6;
	double full_speed = 5.0;
	double landing_dip = 0.1;
	StringName landed_event;
	StringName step_event;

	struct Memory {
		// Of what it bobs. A variable may name another node by now.
		Claim offset;
	};

	String summary_default() const override {
		return vformat("Bob %s as it walks%s", name_in_line(node_path), landing_dip > 0 ? ", dipping on landing" : "");
	}

	TW_BOUND(double, stride_at, double speed) const { return stride_for(stride, full_speed, speed); }

	TW_WARNING(_warn_head_bob, TWMachineBase *m, int32_t index, int32_t which, Node *bobbing) {
		if (which == NO_NODE) {
			report_warning(
					"Head Bob on {machine}: {node} is not a 3D node, so nothing bobs. Pick the node between the body and the camera under Node.",
					m, index, { { "node", name_in_line(node_path) } });
		} else if (which == NO_BODY && (bobbing || !body_path.is_empty())) {
			// The condition above lets an empty body_path through only with a bobbing node, so its
			// name can be read here.
			const String reason = body_path.is_empty()
					? vformat("%s is not under a CharacterBody3D", bobbing->get_name())
					: vformat("%s is not a CharacterBody3D", name_in_line(body_path));
			report_warning(
					"Head Bob on {machine}: {reason}, so there is no walking to bob with. Pick the character under Body.",
					m, index, { { "reason", reason } });
		}
	}
};

static const NativeHelperEntry stride_entry("head_bob_stride_at",
		[](const Array &arguments) { return arguments.size() < 3 ? Variant(0.0) : helper_of<&stride_for>(arguments); });

namespace {

// Of a node that bobs, so that walking and running, each a state with its own bob, stay in step.
struct Gait {
	Claim offset;
	int64_t seen_msec = 0;
	// Follows the effort smoothly, between 0 and 1.5, and scales both the sway and the height.
	double amount = 0;
	// In radians, wrapped at a full turn, which is two steps: one to each side.
	double phase = 0;
	bool was_in_air = false;
	// The fastest downward speed since the body left the floor. It goes back to 0 on the floor.
	double falling = 0;
	double dip_depth = 0;
	double dip_time = 0;
};

Beside<Gait> gaits;

// What walking or landing does to the view in one frame.
struct Motion {
	Vector3 offset;
	// A foot or the whole body came down.
	bool came_down = false;
};

} // namespace

// One that nobody has asked for in a while starts from rest.
static Gait &gait_of(Node3D *bobbing) {
	constexpr int64_t fresh_for_msec = 250;

	const int64_t now = Time::get_singleton()->get_ticks_msec();
	Gait &gait = gaits.of(bobbing);
	if (now - gait.seen_msec > fresh_for_msec) {
		// Clears the phase, the fall and the dip but keeps the claim, which may still be in force
		// on the node. A state that takes over within 250 ms skips this and carries on mid-step.
		gait = { gait.offset };
	}
	gait.seen_msec = now;
	return gait;
}

// The phase grows by half a turn with each step, and the foot comes down half way through it.
static Motion walk(const TWHeadBobAction &settings, Gait &gait, double speed, double delta) {
	const double effort = CLAMP(speed / MAX(settings.full_speed, 0.01), 0.0, 1.5);
	const double reached = gait.phase + delta * speed * Math::PI / settings.stride_at(speed);
	// Goes up by one at a quarter turn and at three quarters, where the height curve is lowest and
	// the sway is widest. It is compared before the phase is wrapped, since wrapping would make
	// the count fall back.
	const auto footfalls = [](double at) { return Math::floor(at / Math::PI + 0.5); };
	const bool steps = footfalls(reached) > footfalls(gait.phase);
	// Closes about 63% of the gap in a tenth of a second, whatever the frame rate. In the air the
	// speed passed in is 0, so the bob fades out instead of stopping dead.
	gait.amount = Math::lerp(gait.amount, effort, 1 - Math::exp(-10 * delta));
	gait.phase = Math::fmod(reached, double(Math::TAU));
	// The height part runs from 0 down to -1 and back once a step, so the view only dips below its
	// resting place. Footfalls count above an amount of 0.2, which keeps a body that barely moves
	// from sending step events.
	return { Vector3(Math::sin(gait.phase) * settings.sway * gait.amount,
					 (Math::cos(2 * gait.phase) - 1) / 2 * settings.height * gait.amount, 0),
		gait.amount > 0.2 && steps };
}

static Motion land(const TWHeadBobAction &settings, Gait &gait, bool on_floor, double falling_now, double delta) {
	constexpr double gentle_fall = 2.5;
	constexpr double hardest_fall = 12;
	constexpr double deepest_after = 0.085;

	// Reads the fall and the air flag of the previous update, so it has to come before both are
	// overwritten below.
	const bool lands_hard = on_floor && gait.was_in_air && gait.falling > gentle_fall;
	if (lands_hard) {
		// Falling at 6 metres a second with a dip of 0.1 gives 6 / 12 * 0.1 = 0.05 metres. From 12
		// upwards the dip is the full 0.1.
		gait.dip_depth = MIN(gait.falling / hardest_fall, 1.0) * settings.landing_dip;
	}
	gait.dip_time = lands_hard ? 0.0 : gait.dip_time + delta;
	gait.falling = on_floor ? 0.0 : MAX(gait.falling, falling_now);
	gait.was_in_air = !on_floor;

	const double progress = gait.dip_time / deepest_after;
	if (progress >= 12) {
		gait.dip_depth = 0;
	}
	// The curve starts at 0, is deepest when progress is 1, 0.085 seconds after landing, and then
	// dies away. By a progress of 12, about a second, so little is left that dropping it doesn't
	// show. The landing is reported even when Landing Dip is 0.
	return { Vector3(0, -gait.dip_depth * progress * Math::exp(1 - progress), 0), lands_hard };
}

static const CharacterBody3D *walker_of(const Work<TWHeadBobAction> &work, const Node *bobbing) {
	return work->body_path.is_empty() ? first_above<CharacterBody3D>(bobbing->get_parent())
									  : work.node<CharacterBody3D>(work->body_path);
}

static void bob(Work<TWHeadBobAction> &work, double delta) {
	Node3D *bobbing = work.node<Node3D>(work->node_path);
	Claim &offset = work.own().offset;
	// The path may lead to another node than in the last update, and the old one must not be left
	// with an offset.
	if (offset.object() != bobbing) {
		offset.end();
	}
	if (!bobbing) {
		return TW_WARN(work, _warn_head_bob, NO_NODE, nullptr);
	}
	Gait &gait = gait_of(bobbing);
	const CharacterBody3D *body = walker_of(work, bobbing);
	if (!body) {
		return TW_WARN(work, _warn_head_bob, NO_BODY, bobbing);
	}
	if (!(delta > 0)) {
		return;
	}
	const bool on_floor = body->is_on_floor();
	const Vector3 velocity = body->get_velocity();
	// Only speed along the ground counts, so rising or falling doesn't drive the steps.
	const Motion step = walk(*work, gait, on_floor ? Vector2(velocity.x, velocity.z).length() : 0, delta);
	const Motion landing = land(*work, gait, on_floor, -velocity.y, delta);
	// A claim still in force is used again, and a new one is made after a state that bobbed this
	// node has ended it.
	if (!gait.offset.is_in_force()) {
		gait.offset = Claim(bobbing, TW_NAME("position"), Variant(), Claim::BOB);
	}
	offset = gait.offset;
	offset.show(step.offset + landing.offset);

	// Last, since an event that leaves the state takes the offset off, and it has to stay off.
	if (step.came_down) {
		work.send(work->step_event);
	}
	if (landing.came_down) {
		work.send(work->landed_event);
	}
}

static void stop(Work<TWHeadBobAction> &work) {
	// The gait is left in gaits, so the next state to bob this node can go on from the same phase.
	work.own().offset.end();
}

TW_DESCRIBE(TWHeadBobAction) {
	kind.goes_on<bob>();
	kind.exit<stop>();

	TW_SETTING(node_path,
			"The node that bobs, placed between the body and the camera. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(body_path,
			"The character whose walking drives the bob, a CharacterBody3D. Leave empty for the character the bobbing node is under.");
	TW_SETTING(height, "How far the view dips with each step, in metres.").amount();
	TW_SETTING(sway, "How far the view rocks from side to side over two steps, in metres.")
			.range("0,1,0.001,or_greater,hide_slider");
	TW_SETTING(stride,
			"How far one step carries the character at Full Speed, in metres. Longer strides bob more slowly. Going faster lengthens the stride and going slower shortens it, as a running person takes longer steps as well as quicker ones.")
			.range("0.01,10,0.01,or_greater,hide_slider");
	TW_SETTING(full_speed,
			"The speed that gives a full bob, in metres a second. Slower bobs less and faster bobs more, up to half as much again.")
			.amount();
	TW_SETTING(landing_dip,
			"How far the view dips on a hard landing, in metres. Gentle drops dip less. 0 leaves landings alone.")
			.amount();
	TW_SETTING(landed_event, "Send this event when the character lands from a fall, for a thud or dust.");
	TW_SETTING(step_event,
			"Send this event as each foot comes down, for a footstep sound. Faster walking sends it more often.");
}
