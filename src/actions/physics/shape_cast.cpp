/*
 * Asks the physics world what a circle or a box touches, either where it rests or along a straight
 * sweep. cast hands the start node to find_touch, which tests the starting place first and sweeps
 * only when nothing is there. What is found gathers in a Touch, and an empty node list in it means
 * a miss. cast then writes the result to the chosen variables, and CastOutcome passes on the hit
 * or the miss.
 */
#include "casts.hpp"
#include "toolbox/motion/facing.hpp"

using namespace godot;

class TWShapeCastAction : public PhysicsAction {
	TW_KIND(TWShapeCastAction, TWMachineAction,
			"Ask the physics world what is inside a circle or a box, with no Area needed. It finds every enemy caught by a sword swing, everything within a blast, or whether a spot is clear to spawn in. Or sweep the shape along a line and see what it runs into first, the way a Raycast does but with thickness. That gives a bullet as wide as it looks, whether a character fits through a gap, or a wide look for the ground. Stores what it found and can send an event either way. Works in 2D and in 3D, using whichever world the node it starts from lives in. In 3D the circle is a sphere. Nothing is added to the scene. The shape is only asked about, the moment this runs.")

	TW_ENUM(Shape, CIRCLE, BOX)

	NodePath from_path;
	Shape shape = CIRCLE;
	double radius = 0.5;
	Variant size = Vector3(1, 1, 1);
	double distance = 0;
	Variant direction = Vector3(0, -1, 0);
	bool local_space = true;
	int64_t layers = 1;
	bool include_areas = false;
	StringName store_in;
	StringName store_node_in;
	StringName store_point_in;
	StringName store_distance_in;
	StringName store_normal_in;
	StringName hit_event;
	StringName miss_event;

	String summary_default() const override {
		const String what = shape == CIRCLE ? vformat("a circle of radius %s", number(radius))
											: vformat("a box of size %s", said(size));
		return distance > 0 ? vformat("Sweep %s %s along %s", what, number(distance), said(direction))
							: vformat("Look inside %s", what);
	}

	TW_PLAIN_WARNING_OF(_warn_shape_cast, Node *from,
			from ? "Shape Cast on {machine}: {node} is not a 2D or 3D node, so it has no place in a physics world to look from. Pick a 2D or 3D node under From."
				 : "Shape Cast on {machine}: there is no node here to cast from. Pick a 2D or 3D node under From.",
			{ "node", from })
};

namespace {

// Starts out as a miss, so find_touch can return early at any point and cast still gets a valid
// answer.
struct Touch {
	// Empty for a miss.
	Array nodes;
	// The one of them that counts as the hit.
	Variant node;
	// For a sweep, how far the shape went before the touch, or 0 if it started in something.
	// Without a sweep, how far the nearest node found is from the start node.
	double distance = 0;
	// As the engine tells where a shape rests. It may have nothing to say of a shape that only just touches.
	Dictionary contact;
};

// Kept from one look to the next, as making them takes longer than looking.
template <typename N>
struct Probe {
	// Shared by successive looks, so whatever one look leaves in it is still there at the next.
	Ref<typename Casting<N>::ShapeQuery> query;
	// Null when the measure gave no usable shape. The query may still hold an earlier shape then,
	// so this has to be checked before asking anything.
	Ref<Resource> shape;
	// A radius or a size.
	Variant measure;

	Probe() { query.instantiate(); }
};

} // namespace

// Null for measures that no shape can have.
template <typename N>
static Ref<Resource> shape_for(const TWShapeCastAction &action, const N &from) {
	if (action.shape == TWShapeCastAction::CIRCLE) {
		// A radius of zero or below becomes 0.001, so a circle always has a shape, unlike a box.
		return ball_of_radius<N>(real_t(MAX(action.radius, 0.001)));
	}
	// A negative edge counts by its length, so (-2, 1, 1) gives the same box as (2, 1, 1). An
	// infinite or NaN edge leaves the box null.
	const VectorOf<N> size = as_vector_of(from, action.size).abs();
	Ref<typename Casting<N>::Box> box;
	if (size.is_finite()) {
		box.instantiate();
		box->set_size(size);
		make_known(box);
	}
	return box;
}

template <typename N>
static VectorOf<N> motion_for(const TWShapeCastAction &action, const N &from) {
	// Written as a negation so that a NaN distance also means no sweep, as zero and negative ones
	// do.
	if (!(action.distance > 0)) {
		return VectorOf<N>();
	}
	const VectorOf<N> told = as_vector_of(from, action.direction);
	// The direction gives only the way and the distance gives the length: (0, -5, 0) with a
	// distance of 3 makes a motion of (0, -3, 0).
	return unit_along(action.local_space ? turned_with(from, told) : told) * real_t(action.distance);
}

template <typename N>
static void take_nearest(const N &from, Touch &r_touch) {
	const VectorOf<N> here = from.get_global_position();
	// Starting at infinity lets the first node at a finite distance win. The strict comparison
	// below then keeps the earlier of two equally near ones.
	r_touch.distance = Math::INF;
	for (int64_t i = 0; i < r_touch.nodes.size(); i++) {
		const double distance = here.distance_to(as_vector_of(from, r_touch.nodes[i]));
		if (distance < r_touch.distance) {
			r_touch.distance = distance;
			r_touch.node = r_touch.nodes[i];
		}
	}
}

template <typename Space, typename Query, typename V>
static void sweep(Space &space, const Ref<Query> &query, const V &motion, Touch &r_touch) {
	query->set_motion(motion);
	// The shares of the motion just before and just after the first touch.
	const PackedFloat32Array shares = space.cast_motion(query);
	// A second share of 1 means that the whole way was clear. r_touch is left as it was, which is
	// a miss.
	if (shares.size() < 2 || shares[1] >= 1) {
		return;
	}
	// Moved to the second share, where the shape already touches, because at the first it would
	// still be clear and the questions below could find nothing. With a motion 10 long and shares
	// of 0.38 and 0.4, they are asked 4 along, while the distance reported is 3.8.
	query->set_transform(query->get_transform().translated(motion * shares[1]));
	query->set_motion(V());
	r_touch.contact = unmoved(space.get_rest_info(query));
	r_touch.nodes = nodes_overlapped(space, query);
	r_touch.distance = shares[0] * motion.length();
	// The collider of the resting contact is what stopped the sweep. If the contact names no
	// living node, the first on the overlap list stands in, and if that list is empty too, the
	// sweep ends as a miss.
	if (Node *struck = Object::cast_to<Node>(
				ObjectDB::get_instance(uint64_t(r_touch.contact.get(TW_NAME("collider_id"), 0))))) {
		r_touch.node = struck;
		// So slight a touch can escape the other question.
		if (!r_touch.nodes.has(r_touch.node)) {
			r_touch.nodes.push_back(r_touch.node);
		}
	} else if (!r_touch.nodes.is_empty()) {
		r_touch.node = r_touch.nodes[0];
	}
}

template <typename N>
static Probe<N> &probe_for(const Work<TWShapeCastAction> &work, const N &from) {
	Probe<N> &probe = work.remembered<Probe<N>>();
	const Variant measure =
			work->shape == TWShapeCastAction::CIRCLE ? Variant(work->radius) : Variant(as_vector_of(from, work->size));
	// A new probe has an empty measure, so the first look always builds a shape. Switching between
	// circle and box counts as a change as well, since a number never equals a vector.
	if (probe.measure != measure) {
		probe.measure = measure;
		probe.shape = shape_for(*work, from);
		if (probe.shape.is_valid()) {
			probe.query->set_shape(probe.shape);
		}
	}
	return probe;
}

template <typename N>
static void find_touch(const Work<TWShapeCastAction> &work, N &from, Touch &r_touch) {
	const TWShapeCastAction &action = *work;
	auto *space = Casting<N>::space_of(from);
	if (!space) {
		return;
	}
	const Probe<N> &probe = probe_for(work, from);
	const VectorOf<N> motion = motion_for(action, from);
	// Nothing is asked with a missing shape or an endless motion, and the look ends as a miss.
	if (probe.shape.is_null() || !motion.is_finite()) {
		return;
	}
	const auto &query = probe.query;
	// A sweep that met nothing leaves its motion in the shared query, and one that met something
	// leaves its pose at the stopping place. Both are reset here, or this look would begin from
	// the last one's end.
	query->set_motion(VectorOf<N>());
	query->set_transform(Casting<N>::pose_of(from, action.local_space));
	query->set_collision_mask(uint32_t(action.layers));
	query->set_collide_with_areas(action.include_areas);
	// Applies to the sweep too, as it uses this same query.
	query->set_exclude(bodies_around(from));

	// A sweep would pass through what the shape starts in. Mostly that is nothing, which the engine tells sooner than a
	// list.
	const bool moves = !motion.is_zero_approx();
	if (!moves || !space->intersect_shape(query, 1).is_empty()) {
		r_touch.nodes = nodes_overlapped(*space, query);
	}
	if (!r_touch.nodes.is_empty()) {
		take_nearest(from, r_touch);
		// Touching something at the start means that the sweep went nowhere, so 0 replaces the gap
		// that take_nearest measured.
		r_touch.distance = moves ? 0 : r_touch.distance;
		r_touch.contact = unmoved(space->get_rest_info(query));
	} else if (moves) {
		sweep(*space, query, motion, r_touch);
	}
}

static void cast(Work<TWShapeCastAction> &work) {
	Node *node = work.node(work->from_path);
	Touch touch;
	if (!with_2d_or_3d<Node2D, Node3D>(node, [&](auto &from) { find_touch(work, from, touch); })) {
		return TW_WARN(work, _warn_shape_cast, node);
	}
	const CastOutcome outcome(work, !touch.nodes.is_empty());
	// Stored on a miss as well, so the variable gets an empty list and not the finds of an earlier
	// look.
	work.store(work->store_in, touch.nodes);
	if (outcome.hit) {
		work.store(work->store_node_in, touch.node);
		// A hit can come without a contact. The point and normal are then not stored, though the
		// node and distance still are.
		if (!touch.contact.is_empty()) {
			work.store(work->store_point_in, touch.contact.get(TW_NAME("point"), Variant()));
			work.store(work->store_normal_in, touch.contact.get(TW_NAME("normal"), Variant()));
		}
		work.store(work->store_distance_in, touch.distance);
	} else if (work.type_of(work->store_node_in) != Variant::NIL) {
		// Of the four single results only the node is cleared on a miss. The point, normal and
		// distance are not written, so they mean something only after a hit.
		work.store(work->store_node_in, Variant());
	}
	outcome.tell(work);
}

// A distance that is not typed in can't be judged by the number held here, so the direction stays
// on show even when that number is 0.
static bool may_sweep(const TWShapeCastAction &action) {
	return action.distance > 0 || !action.is_typed_in("distance");
}

// A resting circle is the same however it is turned, so that is the one case where Local Space
// changes nothing and is hidden.
static bool has_a_way(const TWShapeCastAction &action) {
	return may_sweep(action) || action.shape != TWShapeCastAction::CIRCLE;
}

TW_DESCRIBE(TWShapeCastAction) {
	kind.does<cast>();
	kind.enter<begin_casting<TWShapeCastAction, cast>>();

	TW_SETTING(from_path,
			"Where the shape is, or where the sweep starts. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(shape, "The shape to look with, a circle (a ball in 3D) or a box.");
	TW_SETTING(radius, "How big the circle is, from its middle to its edge, in metres in 3D or pixels in 2D.")
			.metres()
			.range("0.01,100,0.01,or_greater,hide_slider")
			.shown_for<&self_type::shape, CIRCLE>();
	TW_SETTING(size,
			"How big the box is, edge to edge. Give two numbers in a 2D game and three in a 3D one, in metres in 3D or pixels in 2D.")
			.vector(Vector2(32, 32))
			.shown_for<&self_type::shape, BOX>();
	TW_SETTING(distance,
			"How far to sweep the shape, in metres in 3D or pixels in 2D. 0 does not sweep it, so it looks only where it is.")
			.metres();
	TW_SETTING(direction,
			"Which way to sweep it, in the world's directions unless Local Space is on. A 2D sweep uses X and Y, where Y counts downward on screen.")
			.vector(Vector2(0, 1))
			.shown_when(may_sweep);
	TW_SETTING(local_space,
			"Treat the direction as the node's own, so forward means its forward, and turn the box with it.")
			.shown_when(has_a_way);
	TW_SETTING(layers,
			"What it can find, by layer. World is walls, ground and anything you add yourself. The ready-made player, enemies and pickups each have a layer of their own.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
	TW_SETTING(include_areas, "Find areas, such as pickups and triggers, as well as bodies.");
	TW_SETTING(store_in,
			"The variable the list of everything found goes into. That is everything inside the shape, or everything it is touching where a sweep stopped. For Each can do something to each one.");
	TW_SETTING(store_node_in,
			"The variable the one thing found goes into, which is what a sweep ran into, or the nearest of everything inside. Emptied when nothing is found.");
	TW_SETTING(store_point_in, "The variable the point where the shape touches it goes into.");
	TW_SETTING(store_distance_in,
			"The variable how far the shape went before it touched something goes into. Without a sweep, how far away the nearest thing inside is.");
	TW_SETTING(store_normal_in,
			"The variable the way the surface touched faces goes into, such as straight out of a wall or up from a floor.");
	TW_SETTING(hit_event,
			"Sent when something is found. That happens on the first look, and then only when the shape goes from finding nothing to finding something, not every frame it keeps finding it.");
	TW_SETTING(miss_event,
			"Sent when nothing is found. That happens on the first look, and then only when the shape goes from finding something to finding nothing.");
}
