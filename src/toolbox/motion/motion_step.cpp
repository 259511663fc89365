// What every action that moves a character body ends its frame with.

#include "avoidance.hpp"
#include "base/script_table.hpp"
#include "body.hpp"
#include "facing.hpp"
#include "known_body.hpp"
#include "ledge.hpp"
#include "walking.hpp"

#include "base/carried.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/physics_frame.hpp"
#include "machine/machine_base.hpp"
#include "toolbox/nodes/saved_notes.hpp"
#include "toolbox/nodes/switched_off.hpp"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <cmath>

using namespace godot;

Beside<KnownBody> KnownBody::all;

namespace {

// What the movement script knows of bodies, by their ids.
class Notes {
public:
	Notes(const char *p_name, int64_t p_frames_kept) : table(addon::move, p_name), frames_kept(p_frames_kept) {}

	Dictionary &all() { return table.get(); }

	// A table that has grown large loses what is stale: nothing is ever taken out otherwise.
	void take(const Variant &body_id, const Variant &value, int64_t frame) {
		Dictionary &notes = table.get();
		notes[body_id] = value;
		// Of thousands that come in the same frame, one looks at the rest.
		if (std::exchange(looked_in, frame) == frame || notes.size() <= many) {
			return;
		}
		for (const Variant &id : notes.keys()) {
			const Variant noted = notes[id];
			if (noted.get_type() == Variant::INT ? int64_t(noted) < frame - frames_kept : !ObjectDB::get_instance(id)) {
				notes.erase(id);
			}
		}
		many = MAX(notes.size(), 4096);
	}

private:
	ScriptTable table;
	const int64_t frames_kept;
	int64_t many = 4096;
	int64_t looked_in = -1;
};

// The frame of the last step, the direction of 2D bodies, the last frame on a floor. A direction is kept as long as its
// body.
Notes stepped("_driven", 2);
Notes heading("_heading", 0);
Notes grounded("_grounded", 300);

// The first to move a body in a physics frame does it for all others, and nobody does while one has it to itself.
bool may_move(const Node &body, const KnownBody &known, int64_t frame) {
	return known.step.frame != frame && !known.hold.lasts(body) && !is_carried(&body) && !is_out_of_play(&body);
}

// Each time, as the script may have turned it, or forgotten it.
void turn_along(const Variant &body_id, const Vector2 &velocity, int64_t frame) {
	if (velocity.length_squared() > 1) {
		heading.take(body_id, velocity.normalized(), frame);
	}
}

// As its last move has left it.
template <class Body>
void note_step(Body &body, KnownBody &known, int64_t frame) {
	const Variant id = body.get_instance_id();
	stepped.take(id, frame, frame);
	const VectorOf<Body> velocity = body.get_velocity();
	if constexpr (is_flat<Body>) {
		turn_along(id, velocity, frame);
	}
	// Whoever jumps off a floor mustn't be said to stand there, or could jump again in the air.
	constexpr real_t jumps = 0.001;
	if (body.is_on_floor() && velocity.dot(body.get_up_direction()) <= jumps) {
		grounded.take(id, frame, frame);
	} else if (body.is_on_wall()) {
		known.met_wall_in = frame;
		known.wall = body.get_wall_normal();
	}
}

// Whoever walks a body that was thrown has no say until it lands.
template <class Body>
void fly_on(Body &body, KnownBody &known, bool falls, double delta) {
	if (!known.is_thrown) {
		return;
	}
	KnownBody::Throw &thrown = known.thrown;
	thrown.seconds_left -= delta;
	const bool has_landed = std::exchange(thrown.has_left, true) && body.is_on_floor();
	known.is_thrown = falls ? !has_landed : thrown.seconds_left >= 0;
	if (known.is_thrown) {
		set_walked_velocity(body, walked(as_vector_of(body, thrown.velocity), falls), falls);
	}
}

// The velocity that a slide begins with.
template <class Body>
void make_velocity_ready(Body &body, bool falls, double gravity, double delta, double fastest_fall) {
	const VectorOf<Body> now = body.get_velocity();
	VectorOf<Body> velocity = now;
	if (falls) {
		const VectorOf<Body> up = body.get_up_direction();
		if (!body.is_on_floor()) {
			velocity -= up * real_t(gravity_for(&body, gravity)) * real_t(delta);
		}
		const double too_fast = fastest_fall + velocity.dot(up);
		if (fastest_fall > 0 && too_fast < 0) {
			velocity -= up * real_t(too_fast);
		}
	}
	// From a variable that holds a broken number. The body would be nowhere, for good.
	velocity = finite_or_zero(velocity);
	if (velocity != now) {
		body.set_velocity(velocity);
	}
}

// What the surfaces that the body has just met leave of a velocity.
template <class Body>
VectorOf<Body> held_back(Body &body, VectorOf<Body> velocity) {
	for (int32_t i = 0; i < body.get_slide_collision_count(); i++) {
		VectorOf<Body> normal = body.get_slide_collision(i)->get_normal();
		// Walking up a slope costs no speed.
		if (is_floor_to(body, normal)) {
			normal = body.get_up_direction();
		}
		velocity -= normal * MIN(velocity.dot(normal), 0);
	}
	return velocity;
}

// The push is there for this move only. Afterwards the body has its own velocity again, whether the push was spent on
// the way or on a wall.
template <class Body>
void slide_pushed(Body &body, bool falls) {
	const Variant settled = addon::move.call(TW_NAME("settle_push"), &body, falls);
	const bool fits = settled.get_type() == Variant::Type(GetTypeInfo<VectorOf<Body>>::VARIANT_TYPE);
	const VectorOf<Body> push = fits ? VectorOf<Body>(settled) : VectorOf<Body>();
	const VectorOf<Body> own = body.get_velocity();
	body.set_velocity(own + push);
	const bool met_something = body.move_and_slide();
	const bool is_held = met_something && body.get_motion_mode() == Body::MOTION_MODE_GROUNDED;
	body.set_velocity(is_held ? held_back(body, own) : body.get_velocity() - push);
}

// Rising past the corner of a ceiling that it would only just clip.
template <class Body>
void slip_round_corner(Body &body, double delta) {
	// Less than a pixel is nothing.
	constexpr double least = is_flat<Body> ? 1.0 : CMP_EPSILON;
	if (body.has_meta(TW_NAME("tarnwick_corners")) && double(body.get_meta(TW_NAME("tarnwick_corners"))) >= least &&
			rising_speed(body) > 0 && !body.is_on_floor()) {
		addon::move.call(is_flat<Body> ? TW_NAME("slip_round_corner") : TW_NAME("slip_round_corner_3d"), &body, delta);
	}
}

template <class Body>
void slide(Body &body, bool falls, double delta) {
	if (body.has_meta(TW_NAME("tarnwick_steps_up"))) {
		body.set_meta(TW_NAME("tarnwick_asked_speed"), body.get_velocity());
	}
	if (body.has_meta(TW_NAME("tarnwick_push"))) {
		slide_pushed(body, falls);
		return;
	}
	slip_round_corner(body, delta);
	if (body.move_and_slide() && body.get_motion_mode() == Body::MOTION_MODE_FLOATING) {
		// The engine lets such a body go on pressing against what stopped it.
		body.set_velocity(held_back(body, body.get_velocity()));
	}
}

// The engine slides a body for one of its own frames, whatever time has passed. One that is walked at intervals is due
// several.
int32_t slides_in(const Node &body, double delta) {
	constexpr double most = 600;
	if (!(delta > 0)) {
		return 1;
	}
	const double frame = is_physics_frame() ? body.get_physics_process_delta_time() : body.get_process_delta_time();
	return frame > 0 && delta > frame ? int32_t(MIN(std::round(delta / frame), most)) : 1;
}

bool avoids_others(Node *agent) {
	bool answer = false;
	with_2d_or_3d<NavigationAgent2D, NavigationAgent3D>(
			agent, [&](auto &own) { answer = own.get_avoidance_enabled(); });
	return answer;
}

template <class Body>
void step(const TWMachineBase &machine, Body &body, KnownBody &known, int64_t frame, bool falls, double gravity,
		double delta, double fastest_fall) {
	if (!known.step.lasts(body)) {
		// For whoever walks on it was seen to.
		TWMachineBase::core_smooth_moved_in_physics(&body);
	}
	known.step = { frame, machine.frames_to_next_update() };
	note_step(body, known, frame);
	if (body.has_meta(TW_NAME("tarnwick_cut_short"))) {
		addon::move.call(TW_NAME("cut_jump_short"), &body);
	}
	if (is_flat<Body> && falls) {
		falls = body.get_motion_mode() != Body::MOTION_MODE_FLOATING;
	}
	fly_on(body, known, falls, delta);
	if (is_flat<Body> && falls) {
		mark_side_on(&body);
	}
	Node *agent = nav_agent_of(&body);
	const int32_t slides = slides_in(body, delta);
	if (avoids_others(agent)) {
		// The body moves when the agent answers.
		make_velocity_ready(body, falls, gravity, delta, fastest_fall);
		ask_the_agent(agent, &body, slides);
		return;
	}
	const VectorOf<Body> wanted = slides > 1 ? body.get_velocity() : VectorOf<Body>();
	for (int32_t i = 0; i < slides; i++) {
		if (i > 0) {
			// As if it were walked anew in each of those frames: a wall takes its speed only while it stands there.
			set_walked_velocity(body, walked(wanted, falls), falls);
		}
		make_velocity_ready(body, falls, gravity, delta / slides, fastest_fall);
		slide(body, falls, delta / slides);
	}
}

} // namespace

void godot::note_heading(const Node &body, const Vector3 &velocity) {
	if (as_class<CharacterBody2D>(&body)) {
		turn_along(body.get_instance_id(), Vector2(velocity.x, velocity.y), physics_frame());
	}
}

bool godot::is_walked(const Node &body) {
	const KnownBody *known = KnownBody::find(body);
	const int64_t last_step = stepped.all().get(int64_t(body.get_instance_id()), KnownBody::LONG_AGO);
	const bool is_ours = known && known->step.frame == last_step;
	return (is_ours ? known->step : KnownBody::Turn{ last_step, 1 }).lasts(body, 1);
}

int64_t godot::last_frame_on_floor(const Node &body) {
	return grounded.all().get(int64_t(body.get_instance_id()), KnownBody::LONG_AGO);
}

void godot::forget_floor(const Node &body) {
	grounded.all().erase(int64_t(body.get_instance_id()));
}

bool TWMachineBase::move_character(Node *body, bool falls, double gravity, double delta, double fastest_fall) {
	bool moved = false;
	with_character(body, [&](auto &character) {
		const int64_t frame = physics_frame();
		KnownBody &known = KnownBody::of(character);
		moved = may_move(character, known, frame);
		if (moved) {
			step(*this, character, known, frame, falls, gravity, delta, fastest_fall);
		} else {
			note_driven(*this, character);
		}
	});
	return moved;
}

void godot::note_driven(const TWMachineBase &machine, const Node &body) {
	KnownBody::of(body).drive = { physics_frame(), machine.frames_to_next_update() };
}

void godot::move_undriven(const TWMachineBase &machine, Node &body, bool falls, double delta) {
	with_character(&body, [&](auto &character) {
		const int64_t frame = physics_frame();
		KnownBody &known = KnownBody::of(character);
		if (may_move(character, known, frame)) {
			if (!known.drive.lasts(body)) {
				set_walked_velocity(character, {}, falls);
			}
			step(machine, character, known, frame, falls, 0, delta, 0);
		}
	});
}

void godot::note_thrown(const Node &body, const Variant &velocity) {
	KnownBody &known = KnownBody::of(body);
	known.thrown = { velocity };
	known.is_thrown = is_vector(velocity);
}

// In a saved scene.
static const SavedNote flying(
		"was thrown",
		[](Node *body) {
			const KnownBody *known = KnownBody::find(*body);
			return known && known->is_thrown ? known->thrown.velocity : Variant();
		},
		[](Node *body, const Variant &velocity) { note_thrown(*body, velocity); });
static const SavedNote looking(
		"last way", [](Node *body) { return heading.all().get(int64_t(body->get_instance_id()), Variant()); },
		[](Node *body, const Variant &way) {
			if (is_vector(way)) {
				heading.all()[int64_t(body->get_instance_id())] = way;
			}
		});

bool godot::move_alone(TWMachineBase &machine, Node &body, bool falls, double delta) {
	const HeldNode held(&body);
	const KnownBody::Turn hold = { physics_frame(), machine.frames_to_next_update() };
	end_moving_alone(body);
	const bool moved = machine.move_character(&body, falls, 0, delta);
	if (held.get()) {
		KnownBody::of(body).hold = hold;
	}
	return moved;
}

void godot::end_moving_alone(const Node &body) {
	KnownBody::of(body).hold = {};
}

// For whoever moves a body by himself. Machines may still move it in the same frame.
void TWMachineBase::core_note_step(Node *body, int64_t frame) {
	if (!body ||
			with_character(body, [&](auto &character) { note_step(character, KnownBody::of(character), frame); })) {
		return;
	}
	const Variant id = body->get_instance_id();
	stepped.take(id, frame, frame);
	if (body->has_method(TW_NAME("is_on_floor")) && body->call(TW_NAME("is_on_floor")).booleanize()) {
		grounded.take(id, frame, frame);
	}
}

Variant godot::wall_of_late(const Node &body, double frames) {
	const KnownBody *known = KnownBody::find(body);
	return known && double(frames_lived_since(known->met_wall_in, &body)) <= frames ? known->wall : Variant();
}

void godot::forget_wall(const Node &body) {
	KnownBody::of(body).met_wall_in = KnownBody::LONG_AGO;
}

// Smooth motion. Only what moves in physics frames is drawn between them: everything else in the game goes on as it was
// made.

// The tree in which we switched interpolation on. A game maker who did it has arranged the nodes as well.
static uint64_t smoothed_tree = 0;

bool TWMachineBase::core_smoothing_switched_on() {
	return ObjectDB::get_instance(smoothed_tree);
}

static void draw_between_frames(Node *node) {
	if (node->get_physics_interpolation_mode() != Node::PHYSICS_INTERPOLATION_MODE_INHERIT) {
		return;
	}
	const auto follow_in_physics = [](Node *follower) {
		if (Camera2D *camera = Object::cast_to<Camera2D>(follower)) {
			camera->set_process_callback(Camera2D::CAMERA2D_PROCESS_PHYSICS);
		}
	};
	follow_in_physics(node);
	const TypedArray<Node> cameras = node->find_children("*", "Camera2D", true, false);
	for (int64_t i = 0; i < cameras.size(); i++) {
		follow_in_physics(Object::cast_to<Node>(cameras[i]));
	}
	node->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_ON);
	node->reset_physics_interpolation();
}

// Whatever moves them, these never move in other frames.
static bool is_moved_by_physics(Node *node) {
	bool answer = with_2d_or_3d<RigidBody2D, RigidBody3D>(node, [](auto &) {});
	with_2d_or_3d<AnimatableBody2D, AnimatableBody3D>(
			node, [&](auto &platform) { answer = platform.is_sync_to_physics_enabled(); });
	return answer;
}

static void arrange(Node *node) {
	// All that is in a view would be drawn between physics frames, if the view weren't told otherwise.
	if (Object::cast_to<Viewport>(node)) {
		node->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_OFF);
	} else if (is_moved_by_physics(node)) {
		draw_between_frames(node);
	}
}

static void switch_smoothing_on(SceneTree *tree) {
	smoothed_tree = tree->get_instance_id();
	arrange(tree->get_root());
	const TypedArray<Node> nodes = tree->get_root()->find_children("*", "", true, false);
	for (int64_t i = 0; i < nodes.size(); i++) {
		arrange(Object::cast_to<Node>(nodes[i]));
	}
	tree->connect(TW_NAME("node_added"), late_call(tree, "Smooth motion", [](SceneTree *, const LateArguments &added) {
		arrange(as_node(added[0]));
	}));
	tree->set_physics_interpolation_enabled(true);
}

void TWMachineBase::core_smooth_moved_in_physics(Node *node) {
	if (!node || node->get_physics_interpolation_mode() != PHYSICS_INTERPOLATION_MODE_INHERIT ||
			!node->is_inside_tree() || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	SceneTree *tree = node->get_tree();
	if (!tree->is_physics_interpolation_enabled()) {
		switch_smoothing_on(tree);
	}
	if (smoothed_tree == tree->get_instance_id()) {
		draw_between_frames(node);
	}
}
