/*
 * Makes the physics classes known to the engine and puts physics into the frame loop.
 * start_physics creates the two servers and adds two callbacks: one steps all spaces, the other
 * tells the nodes what the steps have brought about. The telling is kept out of the step, because
 * the scripts that hear of it may free nodes or whole worlds. Nothing is stepped or told while the
 * tree is paused.
 */
#include "register_types.hpp"

#include <physics/collision_object.hpp>
#include <physics/kernel/space.hpp>
#include <physics/news.hpp>
#include <scene/frame_loop.hpp>

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape2d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/convex_polygon_shape2d.hpp>
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/damped_spring_joint2d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/groove_joint2d.hpp>
#include <godot_cpp/classes/hinge_joint3d.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/pin_joint2d.hpp>
#include <godot_cpp/classes/pin_joint3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/segment_shape2d.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/vehicle_body3d.hpp>
#include <godot_cpp/classes/vehicle_wheel3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

namespace godot {

// A base class has to be registered before the classes built on it, so the order within each group
// matters: CollisionObject2D, then PhysicsBody2D, then StaticBody2D.
void register_physics_types() {
	GDREGISTER_CLASS(PhysicsMaterial);

	// Abstract here means that scripts can name the class and use it as a type, but can't create
	// one.
	GDREGISTER_ABSTRACT_CLASS(Shape2D);
	GDREGISTER_CLASS(RectangleShape2D);
	GDREGISTER_CLASS(CircleShape2D);
	GDREGISTER_CLASS(CapsuleShape2D);
	GDREGISTER_CLASS(SegmentShape2D);
	GDREGISTER_CLASS(ConvexPolygonShape2D);
	GDREGISTER_ABSTRACT_CLASS(Shape3D);
	GDREGISTER_CLASS(BoxShape3D);
	GDREGISTER_CLASS(SphereShape3D);
	GDREGISTER_CLASS(CapsuleShape3D);
	GDREGISTER_CLASS(CylinderShape3D);
	GDREGISTER_CLASS(ConvexPolygonShape3D);

	GDREGISTER_CLASS(PhysicsRayQueryParameters2D);
	GDREGISTER_CLASS(PhysicsPointQueryParameters2D);
	GDREGISTER_CLASS(PhysicsShapeQueryParameters2D);
	GDREGISTER_CLASS(PhysicsRayQueryParameters3D);
	GDREGISTER_CLASS(PhysicsPointQueryParameters3D);
	GDREGISTER_CLASS(PhysicsShapeQueryParameters3D);
	// These are handed out by the physics itself and can't be made by scripts, unlike the
	// parameters above.
	GDREGISTER_ABSTRACT_CLASS(PhysicsDirectSpaceState2D);
	GDREGISTER_ABSTRACT_CLASS(PhysicsDirectSpaceState3D);
	GDREGISTER_ABSTRACT_CLASS(PhysicsDirectBodyState2D);
	GDREGISTER_ABSTRACT_CLASS(PhysicsDirectBodyState3D);
	GDREGISTER_CLASS(World2D);
	GDREGISTER_CLASS(World3D);

	GDREGISTER_ABSTRACT_CLASS(CollisionObject2D);
	GDREGISTER_CLASS(KinematicCollision2D);
	GDREGISTER_ABSTRACT_CLASS(PhysicsBody2D);
	GDREGISTER_CLASS(StaticBody2D);
	GDREGISTER_CLASS(AnimatableBody2D);
	GDREGISTER_CLASS(CharacterBody2D);
	GDREGISTER_CLASS(RigidBody2D);
	GDREGISTER_CLASS(Area2D);
	GDREGISTER_CLASS(CollisionShape2D);
	GDREGISTER_CLASS(CollisionPolygon2D);

	GDREGISTER_ABSTRACT_CLASS(CollisionObject3D);
	GDREGISTER_CLASS(KinematicCollision3D);
	GDREGISTER_ABSTRACT_CLASS(PhysicsBody3D);
	GDREGISTER_CLASS(StaticBody3D);
	GDREGISTER_CLASS(AnimatableBody3D);
	GDREGISTER_CLASS(CharacterBody3D);
	GDREGISTER_CLASS(RigidBody3D);
	GDREGISTER_CLASS(VehicleBody3D);
	GDREGISTER_CLASS(VehicleWheel3D);
	GDREGISTER_CLASS(Area3D);
	GDREGISTER_CLASS(CollisionShape3D);
	GDREGISTER_CLASS(CollisionPolygon3D);

	GDREGISTER_ABSTRACT_CLASS(Joint2D);
	GDREGISTER_CLASS(PinJoint2D);
	GDREGISTER_CLASS(DampedSpringJoint2D);
	GDREGISTER_CLASS(GrooveJoint2D);
	GDREGISTER_ABSTRACT_CLASS(Joint3D);
	GDREGISTER_CLASS(PinJoint3D);
	GDREGISTER_CLASS(HingeJoint3D);

	// Their only instances come from start_physics, which offers them as singletons.
	GDREGISTER_ABSTRACT_CLASS(PhysicsServer2D);
	GDREGISTER_ABSTRACT_CLASS(PhysicsServer3D);
}

// True only while the loop in tell_news runs, and shared by all spaces.
static bool telling_news = false;

bool physics::is_telling_news() {
	return telling_news;
}

static void tell_news() {
	// By their numbers: whoever hears of something may free a node or leave a world.
	std::vector<ObjectID> nodes;
	// All spaces are emptied of their news before the first node hears any. Whatever a listener
	// does to the spaces then can't disturb this loop.
	for (physics::Space *space : physics::Space::get_all()) {
		const std::vector<ObjectID> news = space->take_news();
		nodes.insert(nodes.end(), news.begin(), news.end());
	}
	telling_news = true;
	for (const ObjectID &id : nodes) {
		// Null when somebody who heard earlier has freed this node. Both casts then give null as
		// well, and the node is passed over.
		Object *node = ObjectDB::get_instance(id);
		// The 2D and the 3D nodes are tried in turn, and both get the same call.
		if (CollisionObject2D *flat = Object::cast_to<CollisionObject2D>(node)) {
			flat->after_step();
		} else if (CollisionObject3D *solid = Object::cast_to<CollisionObject3D>(node)) {
			solid->after_step();
		}
	}
	telling_news = false;
}

// A paused game has neither motion nor meetings, also for nodes that go on.
static bool is_paused() {
	// Without a scene tree nothing can be paused, so physics goes on.
	const SceneTree *tree = SceneTree::get_singleton();
	return tree && tree->is_paused();
}

template <class T>
static void make_server() {
	// The name is that of the class itself, and free_server has to use the same one.
	Engine::get_singleton()->register_singleton(T::get_class_static(), memnew(T));
}

template <class T>
static void free_server() {
	// Taken off the engine's list before it is deleted, so that nobody can look up a server that
	// is gone.
	Engine::get_singleton()->unregister_singleton(T::get_class_static());
	memdelete(T::get_singleton());
}

// To be called once, since every call adds both callbacks again.
void start_physics() {
	make_server<PhysicsServer2D>();
	make_server<PhysicsServer3D>();
	// News that is there when the game is paused isn't lost. It stays with the spaces, as nobody
	// takes it until the game goes on.
	FrameLoop::get_singleton()->before_physics.push_back([](double) {
		if (!is_paused()) {
			tell_news();
		}
	});
	// The pause is looked up anew in every step, so it takes effect without adding or removing
	// callbacks.
	FrameLoop::get_singleton()->physics_step.push_back([](double delta) {
		if (!is_paused()) {
			for (physics::Space *space : physics::Space::get_all()) {
				space->step(delta);
			}
		}
	});
}

// In the reverse order of their making.
void end_physics() {
	free_server<PhysicsServer3D>();
	free_server<PhysicsServer2D>();
}

} // namespace godot
