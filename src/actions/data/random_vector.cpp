/*
 * Rolls a random direction or place and stores it in a Vector variable. draw() checks the
 * variable, settles the middle and chooses between two and three dimensions. It then calls
 * random_in_2d or random_in_3d, which build the answer from the small rolling functions. Those two
 * are also registered as helpers under names of their own. The rolls come from the engine's shared
 * generator, so how many there are and in what order is part of the result.
 */
#include "base/dice.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWRandomVectorAction : public TWMachineAction {
	TW_KIND(TWRandomVectorAction, TWMachineAction,
			"Put a random direction, or a random place in a box or a circle, into a Vector variable: a way to walk, a push, a spot for something to appear.")

	TW_ENUM(Shape, DIRECTION, IN_BOX, IN_CIRCLE)

	Shape shape = DIRECTION;
	double length = 1;
	Variant center = Vector3();
	NodePath center_node;
	Variant size = Vector3(10, 0, 10);
	double radius = 5;
	bool on_ground = true;
	StringName store_in;

	String summary_default() const override {
		static constexpr const char *lines[] = { "{answer} = a random direction{long}",
			"{answer} = a random place in a box {size} across, around {middle}",
			"{answer} = a random place within {radius} of {middle}" };
		// A length of 1 is left out of the line, as a bare direction has that length anyway.
		const String how_long = Math::is_equal_approx(length, 1.0) ? String() : vformat(", %s long", number(length));
		return line_for(shape, lines,
				{ { "answer", store_in }, { "long", how_long }, { "size", said(size) }, { "radius", number(radius) },
						{ "middle", name_in_line(center_node, said(center)) } },
				DIRECTION);
	}

	// Neither of these two looks at Center or Center Node. The caller settles the middle first and
	// passes it in, and a direction ignores it.
	TW_BOUND(Vector2, random_in_2d, const Variant &middle) const;
	TW_BOUND(Vector3, random_in_3d, const Variant &middle) const;

	TW_PLAIN_WARNING(_warn_no_store,
			"Random Vector on {machine}: no variable is picked to put it in, so it was lost. Pick a Vector variable beside Store In.")
	TW_PLAIN_WARNING_OF(_warn_not_a_vector, const Variant &now,
			"Random Vector on {machine}: {variable} holds {held}, not a Vector, so it was left as it was. Pick a Vector2 or Vector3 variable beside Store In.",
			{ "variable", store_in }, { "held", kind_in_words(now) })
	TW_PLAIN_WARNING(_warn_no_center,
			"Random Vector on {machine}: Center Node points at nothing, so {variable} was left as it was. Pick the node to put it around, or empty Center Node to use Center.",
			{ "variable", store_in })
	TW_PLAIN_WARNING_OF(_warn_center_no_place, Node *around,
			"Random Vector on {machine}: {variable} was left as it was. {why}.", { "variable", store_in },
			{ "why", no_place_words(around, "Center Node") })
};

// A seed stands for a run, so the order of the draws must stay: each has a statement of its own.

static Vector2 any_way_round() {
	const double angle = UtilityFunctions::randf() * Math::TAU;
	return Vector2(std::cos(angle), std::sin(angle));
}

static Vector3 any_way(bool on_ground) {
	// On a ball, equal slices of height have equal area, so an even roll of the height gives an
	// even spread of directions. Flat on the ground nothing is rolled here, so switching On Ground
	// changes how many draws are used.
	const double height = on_ground ? 0 : UtilityFunctions::randf_range(-1, 1);
	// The ring at that height has to shrink to keep the whole length at 1. At height 0.6 it is
	// sqrt(1 - 0.36) = 0.8 across from the middle.
	const Vector2 across = any_way_round() * real_t(std::sqrt(1 - height * height));
	// Y is up in 3D, so the second part of the flat direction goes into Z.
	return Vector3(across.x, height, across.y);
}

// Works for Vector2 and Vector3 alike, with one roll for each axis, X first.
template <typename V>
static V anywhere_in_box(const V &size) {
	V place;
	for (int axis = 0; axis < V::AXIS_COUNT; axis++) {
		// The place is measured from the middle, so a side of 10 gives -5 to 5. A negative side
		// counts as its positive size, and 0 keeps that axis on the middle.
		const double half = std::abs(size[axis]) / 2;
		place[axis] = roll_between(-half, half);
	}
	return place;
}

// By the root, as there is more room further out.
static real_t any_distance(double radius, bool in_a_ball) {
	const double draw = UtilityFunctions::randf();
	// With radius 10, a draw of 0.25 gives a distance of 5 in a circle, as the inner half holds a
	// quarter of the area. In a ball the inner half holds an eighth of the room, so there a draw
	// of 0.125 gives 5.
	return std::abs(radius) * (in_a_ball ? std::cbrt(draw) : std::sqrt(draw));
}

Vector2 TWRandomVectorAction::random_in_2d(const Variant &middle) const {
	if (shape == IN_BOX) {
		return as_vector2(middle) + anywhere_in_box(as_vector2(size));
	}
	// The direction is drawn before the distance, in a statement of its own, to keep the order
	// fixed.
	const Vector2 way = any_way_round();
	return shape == IN_CIRCLE ? as_vector2(middle) + way * any_distance(radius, false) : way * real_t(length);
}

Vector3 TWRandomVectorAction::random_in_3d(const Variant &middle) const {
	if (shape == IN_BOX) {
		return as_vector3(middle) + anywhere_in_box(as_vector3(size));
	}
	const Vector3 way = any_way(on_ground);
	// Off the ground the direction covers a whole ball, so the distance has to use the cube root
	// to match.
	return shape == IN_CIRCLE ? as_vector3(middle) + way * any_distance(radius, !on_ground) : way * real_t(length);
}

static void draw(Work<TWRandomVectorAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_no_store);
	}
	// An empty variable is let through, and then gets its kind of vector further down.
	const Variant held = work.variable(work->store_in);
	if (!is_vector(held) && !holds_nothing(held)) {
		return TW_WARN(work, _warn_not_a_vector, held);
	}
	Variant middle = work->center;
	// A direction has no middle, so a bad Center Node must not stop it.
	if (work->shape != TWRandomVectorAction::DIRECTION && !work->center_node.is_empty()) {
		Node *around = work.node(work->center_node);
		if (!has_a_place(around)) {
			// Two different faults: the node was not found, or it was found but has no position.
			return around ? TW_WARN(work, _warn_center_no_place, around) : TW_WARN(work, _warn_no_center);
		}
		middle = position_of(around);
	}
	const Node *target = work.target();
	// A vector already in the variable keeps its kind. Only an empty one goes by the target, or by
	// the machine's parent when there is no target.
	const bool in_2d = is_vector(held) ? is_vector2(held) : is_2d(target ? target : work.machine->get_parent());
	work.store(work->store_in, in_2d ? Variant(work->random_in_2d(middle)) : Variant(work->random_in_3d(middle)));
}

static const NativeHelperEntry in_2d_entry("random_vector_in_2d", helper_of<&TWRandomVectorAction::random_in_2d>);
static const NativeHelperEntry in_3d_entry("random_vector_in_3d", helper_of<&TWRandomVectorAction::random_in_3d>);

TW_DESCRIBE(TWRandomVectorAction) {
	kind.does_once<draw>();

	constexpr auto by = &self_type::shape;
	TW_SETTING(shape, "A direction, or a place in a box or a circle around Center.");
	TW_SETTING(length, "How long the direction is: 1 for a bare direction, or a speed.")
			.amount()
			.shown_for<by, DIRECTION>();
	TW_SETTING(center, "The middle of the box or circle.").vector().shown_for<by, IN_BOX, IN_CIRCLE>();
	TW_SETTING(center_node, "Around this node instead. It wins over Center, and empty uses Center.")
			.shown_for<by, IN_BOX, IN_CIRCLE>();
	TW_SETTING(size, "How big the box is from side to side. 0 up and down keeps a 3D place on the ground.")
			.vector(Vector2(320, 320))
			.shown_for<by, IN_BOX>();
	TW_SETTING(radius, "How far from Center the place can be, at most.").metres().shown_for<by, IN_CIRCLE>();
	// Hidden for a box, which does not read it: the height in Size decides there.
	TW_SETTING(on_ground,
			"Keep the direction or the circle flat on the ground. Off, a direction can point up and down, and a place lies anywhere in a ball.")
			.shown_when([](const self_type &random) { return random.shape != IN_BOX && !shown_on_2d(&random); });
	TW_SETTING(store_in, "The Vector variable it goes into.");
}
