/*
 * Answers what other code asks about a body: which navigation agent it has, how hard it is pulled
 * down, whether it can fall, and how fast it goes. Gravity comes in layers: gravity_for() scales
 * what gravity_or_default() picks, which in turn falls back on default_gravity(). Speed does too,
 * as ground_speed_of() works from velocity_of(). The agent and the project's gravity are kept in
 * static storage between calls.
 */
#include "body.hpp"

#include "known_body.hpp"
#include "walking.hpp"

#include "base/name.hpp"
#include "base/physics_frame.hpp"
#include "base/until_changed.hpp"
#include "kind/wording.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

static bool is_agent(const Node *node) {
	return Object::cast_to<NavigationAgent2D>(node) || Object::cast_to<NavigationAgent3D>(node);
}

Node *godot::nav_agent_of(const Node *node) {
	// Godot sends this signal when children are added, removed or reordered, which is when another
	// agent may come first.
	static UntilChanged<HeldNode> agents("child_order_changed");
	const auto find = [&](HeldNode &agent) { agent = HeldNode(first_child(node, is_agent)); };
	return node ? agents.of(node, find).get() : nullptr;
}

double godot::default_gravity(bool in_2d) {
	// Many bodies fall in one frame, and the project's settings are looked up by text.
	static int64_t read_in = -1;
	static double in_pixels, in_metres;
	const int64_t now = physics_frame();
	// One stamp serves both values, so they are read together. A setting changed while the game
	// runs counts from the next physics frame.
	if (read_in != now) {
		read_in = now;
		const ProjectSettings *settings = ProjectSettings::get_singleton();
		in_pixels = settings->get_setting("physics/2d/default_gravity", 980.0);
		in_metres = settings->get_setting("physics/3d/default_gravity", 9.8);
	}
	return in_2d ? in_pixels : in_metres;
}

// 0 means "not told", so nobody gets weightlessness by passing it. A scale of 0 in gravity_for()
// does that. Null, like whatever isn't one of these two 2D bodies, gets metres.
double godot::gravity_or_default(const Object *body, double gravity) {
	if (!Math::is_zero_approx(gravity)) {
		return gravity;
	}
	return default_gravity(Object::cast_to<CharacterBody2D>(body) || Object::cast_to<RigidBody2D>(body));
}

double godot::gravity_for(const Object *body, double gravity) {
	const StringName &scale = TW_NAME("tarnwick_gravity_scale");
	const double pull = gravity_or_default(body, gravity);
	return body && body->has_meta(scale) ? pull * double(body->get_meta(scale)) : pull;
}

bool godot::can_fall(TWMachineBase *machine, Object *action, const Node *body) {
	const CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(body);
	// Null and 3D bodies leave here too, so `body` is never null further down.
	if (!flat || flat->get_motion_mode() != CharacterBody2D::MOTION_MODE_FLOATING) {
		return true;
	}
	// Asked every frame, so the words are only put together for the first.
	if (machine->should_warn(action, int32_t(body->get_instance_id()))) {
		const String title = title_of(action);
		warn_once_for(machine, vformat("falls_floating:%s:%s", title, body->get_instance_id()),
				vformat("%s on %s has Falls ticked, but %s has its Motion Mode set to Floating, which is for games seen from above, so it does not fall. Untick Falls on the action, or for a side-on game, set the body's Motion Mode to Grounded.",
						title, machine->get_name(), body->get_name()));
	}
	return false;
}

Variant godot::velocity_of(Node *node) {
	Variant velocity;
	const bool is_character = with_character(node, [&](auto &body) {
		const KnownBody *known = KnownBody::find(body);
		const auto stride = known ? known->stride.lock() : nullptr;
		// While a stride lasts it speaks for the body, in place of the velocity that the body
		// itself holds.
		velocity = stride && stride->lasts(body) ? in_world_of(body, stride->velocity) : body.get_velocity();
	});
	return node && !is_character ? node->get(TW_NAME("velocity")) : velocity;
}

std::optional<double> godot::ground_speed_of(Node *node) {
	const Variant velocity = velocity_of(node);
	if (velocity.get_type() == Variant::VECTOR2) {
		return Vector2(velocity).length();
	}
	if (velocity.get_type() == Variant::VECTOR3) {
		// (3, -20, 4) gives 5. In 2D both axes count, so a body falling at 300 pixels a second has
		// a ground speed of 300.
		const Vector3 solid = velocity;
		return Vector2(solid.x, solid.z).length();
	}
	return std::nullopt;
}

bool godot::counts_as_moving(const Node *node, double speed) {
	constexpr double pixels = 10;
	constexpr double metres = 0.2;
	return speed > (Object::cast_to<Node2D>(node) ? pixels : metres);
}
