#pragma once

#include <physics/kernel/convex.hpp>
#include <physics/overlap_list.hpp>

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/rid.hpp>

#include <vector>

namespace godot::physics {

class Collider;
class LayerTree;
class Space;

struct Overlap {
	Collider *other;
	std::vector<ShapePair> shapes;
};

// How an area changes the gravity or the damping of what is inside.
enum class Override {
	NONE,
	COMBINE,
	COMBINE_REPLACE,
	REPLACE,
	REPLACE_COMBINE,
};

struct AreaForce {
	Override mode = Override::NONE;
	btVector3 value = btVector3(0, 0, 0);
};

struct Contact {
	// Into the body.
	btVector3 normal;
	btVector3 point;
	btVector3 own_velocity;
	btVector3 other_velocity;
	RID other;
	ShapePair shapes;
};

// Of two friction values the smaller counts, of two bounces the sum. A rough or absorbent one comes in negative and so
// has its way.
struct Surface {
	double friction = 1;
	double bounce = 0;
};

// One wheel of a vehicle, in the vehicle's own space.
struct Wheel {
	btVector3 place;
	double radius;
	double rest_length;
	double stiffness;
	double friction_slip;
	double engine_force;
	double brake;
	double steering;
};

// A body or an area as the kernel has it, in metres.
class Collider {
	friend class LayerTree;
	friend class Simulation;
	friend class Space;

public:
	enum Mode {
		STATIC,
		KINEMATIC,
		RIGID,
		RIGID_LINEAR,
		AREA,
	};

	// A shape as the node has it. The node may be scaled, skewed or mirrored.
	struct Use {
		Ref<Resource> resource;
		ShapeResource *shape;
		btTransform place;
		bool disabled = false;
		bool one_way = false;
		// It was switched on again or moved away: no question finds it before the next step.
		bool awaits_step = false;
	};

	struct Piece {
		std::unique_ptr<Convex> convex;
		btTransform local;
		int32_t shape = 0;
		bool one_way = false;
		// Where the shape's own y axis points on the collider.
		btVector3 down;
		Placed placed;
	};

	struct Dynamics {
		double mass = 1;
		// Zero asks for what the shapes have.
		btVector3 inertia = btVector3(0, 0, 0);
		double gravity_scale = 1;
		double linear_damp = 0;
		double angular_damp = 0;
		bool replaces_linear_damp = false;
		bool replaces_angular_damp = false;
		bool can_sleep = true;
		int32_t most_contacts = 0;
		bool asleep = false;
		// They act in the next step, and only then.
		btVector3 force = btVector3(0, 0, 0);
		btVector3 torque = btVector3(0, 0, 0);
		std::vector<Wheel> wheels;

		// Impulses count with the mass and the resistance to turning that the last step knew.
		bool has_stepped = false;
		double known_mass = 1;
		btVector3 resistance = btVector3(0, 0, 0);
		// As of the last step.
		btVector3 total_gravity = btVector3(0, 0, 0);
		std::vector<Contact> contacts;
	};

	struct Senses {
		bool monitoring = false;
		bool monitorable = true;
		int32_t priority = 0;
		AreaForce gravity;
		AreaForce linear_damp;
		AreaForce angular_damp;

		// As of the last step.
		std::vector<Overlap> overlaps;
		bool overlaps_changed = false;

		bool is_pulling() const {
			return gravity.mode != Override::NONE || linear_damp.mode != Override::NONE ||
					angular_damp.mode != Override::NONE;
		}
	};

private:
	Object *const node;
	const RID rid;
	const bool flat;
	Mode mode;
	uint32_t layer = 1;
	uint32_t mask = 1;

	std::vector<Use> uses;
	std::vector<Piece> pieces;
	// How far the pieces reach from the origin.
	double reach = 0;
	bool pieces_stale = false;
	bool placed_stale = false;

	btTransform place = btTransform::getIdentity();
	// The node's axes as they last came, their rotation, and what they have beside it.
	btMatrix3x3 axes = btMatrix3x3::getIdentity();
	btMatrix3x3 rotation = btMatrix3x3::getIdentity();
	btMatrix3x3 stretch = btMatrix3x3::getIdentity();
	// Who is moved by hand is seen where he was until the next step, which then knows how fast he went.
	btTransform next_place = btTransform::getIdentity();
	bool first_place = true;

	btVector3 linear_velocity = btVector3(0, 0, 0);
	btVector3 angular_velocity = btVector3(0, 0, 0);
	btVector3 constant_linear_velocity = btVector3(0, 0, 0);
	btVector3 constant_angular_velocity = btVector3(0, 0, 0);

	Space *space = nullptr;
	// Tells who joined the space first, so that answers come in the same order every time.
	uint64_t serial = 0;
	LayerTree *layer_tree = nullptr;
	btDbvtNode *leaf = nullptr;
	int32_t place_in_stale = -1;
	bool is_moving = false;
	bool is_changed = false;
	bool hears_of_moves = false;
	btVector3 bounds_from = btVector3(0, 0, 0);
	btVector3 bounds_to = btVector3(0, 0, 0);

	std::vector<RID> exceptions;
	// Areas that have it among their overlaps.
	std::vector<Collider *> noticed_by;
	std::unique_ptr<Senses> senses;
	std::unique_ptr<Dynamics> dynamics;
	Surface surface;
	// The simulation's own copy. It is centred where the mass is.
	std::unique_ptr<btRigidBody> copy;
	std::unique_ptr<btCompoundShape> copy_shape;
	btTransform centre = btTransform::getIdentity();
	Object *state = nullptr;

	// Brings the pieces to where the collider is now.
	void refresh();
	void build_pieces();
	void changed();
	bool is_out_of_its_place(size_t p_shape, const btVector3 &p_origin);
	bool is_found(const Piece &p_piece) const { return !uses[p_piece.shape].awaits_step; }

public:
	Collider(Object *p_node, bool p_area, bool p_flat);
	~Collider();
	Collider(const Collider &) = delete;

	// Null for one that has gone.
	static Collider *find(const RID &p_rid);

	Object *get_node() const { return node; }
	// What scripts see of it. The collider owns it.
	void set_state(Object *p_state) { state = p_state; }
	Object *get_state() const { return state; }
	ObjectID get_node_id() const;
	RID get_rid() const { return rid; }
	Space *get_space() const { return space; }
	bool is_flat() const { return flat; }
	bool is_area() const { return mode == AREA; }
	bool is_rigid() const { return mode == RIGID || mode == RIGID_LINEAR; }

	void set_mode(Mode p_mode);
	Mode get_mode() const { return mode; }
	void set_layer(uint32_t p_layer);
	uint32_t get_layer() const { return layer; }
	void set_mask(uint32_t p_mask);
	uint32_t get_mask() const { return mask; }

	void set_uses(std::vector<Use> &&p_uses);
	// One of the shapes has become another.
	void form_changed();
	const std::vector<Piece> &get_pieces();
	// The node may be scaled, skewed and mirrored, of which its shapes take their part; the place is what is left.
	btTransform take_axes(const btTransform &p_node);
	void set_place(const btTransform &p_node);
	const btTransform &get_place() const { return place; }
	// Its node is among the news of every step that carries out a move by hand.
	void hear_of_moves() { hears_of_moves = true; }

	void set_linear_velocity(const btVector3 &p_velocity);
	btVector3 get_linear_velocity() const { return linear_velocity + constant_linear_velocity; }
	void set_angular_velocity(const btVector3 &p_velocity);
	btVector3 get_angular_velocity() const { return angular_velocity + constant_angular_velocity; }
	btVector3 get_velocity_at(const btVector3 &p_point) const;
	// Bodies that touch it are carried along, though it stays.
	void set_constant_velocity(const btVector3 &p_linear, const btVector3 &p_angular);
	btVector3 get_constant_linear_velocity() const { return constant_linear_velocity; }
	btVector3 get_constant_angular_velocity() const { return constant_angular_velocity; }

	// The nodes of areas that overlap it and of bodies that report contact with it.
	std::vector<ObjectID> get_hosts() const;

	void add_exception(const RID &p_other);
	void remove_exception(const RID &p_other);
	const std::vector<RID> &get_exceptions() const { return exceptions; }
	bool ignores(const Collider &p_other) const;

	void set_surface(const Surface &p_surface) { surface = p_surface; }
	Senses &get_senses() { return *senses; }
	void senses_changed() { changed(); }

	// Of bodies that the simulation may move.
	Dynamics &get_dynamics();
	const Dynamics &get_dynamics() const { return *dynamics; }
	// After a change of mass, inertia or what keeps it from sleeping.
	void dynamics_changed();
	void apply_central_force(const btVector3 &p_force);
	void apply_central_impulse(const btVector3 &p_impulse);
	// Both arms start at the body's origin.
	void apply_force(const btVector3 &p_force, const btVector3 &p_arm);
	void apply_impulse(const btVector3 &p_impulse, const btVector3 &p_arm);
	void apply_torque(const btVector3 &p_torque);
	void apply_torque_impulse(const btVector3 &p_torque);
	void set_asleep(bool p_asleep);
};

} // namespace godot::physics
