/*
 * Works out one Vector operation and stores the answer in a variable. The step reads one or two
 * inputs, each from a node's place, a variable or a typed value, makes both 2D if either is a
 * Vector2 and 3D otherwise, and hands them to one templated function that does the arithmetic. The
 * small predicates of the action decide which inputs are read and also which settings are shown,
 * so a setting that is hidden isn't read either. An operation that is added has to be entered in
 * the predicates, the bound lists, the summary lines and the arithmetic.
 */
#include "numbers.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWVectorAction : public TWMachineAction {
	TW_KIND(TWVectorAction, TWMachineAction,
			"Work out a place, a direction or a number from one or two Vectors, typed in, held in variables or taken from where nodes stand. It adds and scales, measures distances and angles, steps one place towards another, bounces and turns. It works in 2D when either is a Vector2.")

	TW_ENUM(Operation, ADD, SUBTRACT, SCALE, NORMALIZED, LENGTH, DISTANCE_TO, ANGLE_TO, DIRECTION_TO, MULTIPLY, DIVIDE,
			MIN, MAX, DOT, CROSS, LERP, MOVE_TOWARD, LIMIT_LENGTH, PROJECT, REFLECT, NEGATE, ROTATED, SIGNED_ANGLE_TO)

	Operation operation = ADD;
	Variant first = Vector3();
	StringName first_variable;
	Variant second = Vector3();
	StringName second_variable;
	// A node path that isn't empty wins over the variable and the typed value, both in the step
	// and in the summary.
	NodePath first_node;
	NodePath second_node;
	double amount = 1;
	StringName amount_variable;
	StringName store_in;
	bool per_second = false;

	String summary_default() const override;

	// The three bound lists hold the same operations as the predicates below: this one is the
	// opposite of takes_two, the next matches uses_amount, and the last matches can_go_by_time
	// without its check for repeating. Change both forms together.
	TW_BOUND(static TypedArray<int>, one_value) {
		return Array::make(SCALE, NORMALIZED, LENGTH, NEGATE, LIMIT_LENGTH, ROTATED);
	}
	TW_BOUND(static TypedArray<int>, with_amount) {
		return Array::make(SCALE, LERP, MOVE_TOWARD, LIMIT_LENGTH, ROTATED);
	}
	TW_BOUND(static TypedArray<int>, per_second_operations) { return Array::make(LERP, MOVE_TOWARD, ROTATED); }

	// It names the operations that need one Vector, so a new operation counts as taking two until
	// it is added here.
	bool takes_two() const { return !is_any_of(operation, SCALE, NORMALIZED, LENGTH, NEGATE, LIMIT_LENGTH, ROTATED); }
	bool uses_amount() const { return is_any_of(operation, SCALE, LERP, MOVE_TOWARD, LIMIT_LENGTH, ROTATED); }
	bool can_go_by_time() const { return is_any_of(operation, LERP, MOVE_TOWARD, ROTATED) && repeats(); }
	// A per_second left on from another operation counts for nothing. With ADD this is false, and
	// the step uses 1 as its time.
	bool goes_by_time() const { return per_second && can_go_by_time(); }

	TW_PLAIN_WARNING(_warn_no_store,
			"Vector on {machine}: there is nowhere to put the answer, so it was lost. Pick a variable under Store In.")
	TW_PLAIN_WARNING_OF(_warn_no_node, const String &setting,
			"Vector on {machine}: {setting} points at nothing, so {variable} was left as it was. Pick the node, or empty {setting} to use the value typed in.",
			{ "setting", setting }, { "variable", store_in })
	TW_WARNING(_warn_no_place, TWMachineBase *m, int32_t index, Node *node, const String &setting) {
		report_warning("Vector on {machine}: {variable} was left as it was. {why}.", m, index,
				{ { "variable", store_in }, { "why", no_place_words(node, setting) } });
	}
};

String TWVectorAction::summary_default() const {
	// One line for each Operation, in the order of the enum, as the line is picked by the
	// operation's number. An operation put in the middle of the enum needs its line at the same
	// place here.
	static constexpr const char *lines[] = { "{answer} = {a} + {b}", "{answer} = {a} - {b}", "{answer} = {a} x {n}",
		"{answer} = the direction of {a}", "{answer} = how long {a} is", "{answer} = the distance from {a} to {b}",
		"{answer} = the angle between {a} and {b}", "{answer} = the direction from {a} to {b}",
		"{answer} = {a} x {b}, part by part", "{answer} = {a} / {b}, part by part",
		"{answer} = the smaller parts of {a} and {b}", "{answer} = the larger parts of {a} and {b}",
		"{answer} = how much {a} and {b} point the same way", "{answer} = {a} crossed with {b}",
		"{answer} = {n} of the way from {a} to {b}{pace}", "{answer} = {a} moved {n} toward {b}{pace}",
		"{answer} = {a}, no longer than {n}", "{answer} = the part of {a} along {b}", "{answer} = {a} bounced off {b}",
		"{answer} = {a} pointing the other way", "{answer} = {a} turned {n} degrees{pace}",
		"{answer} = the turn from {a} to {b}" };
	// Names the input in the same order as read_input picks it: node, then variable, then typed
	// value.
	const auto words = [](const NodePath &node, const StringName &variable, const Variant &typed) {
		return node.is_empty() ? name_or(variable, said(typed)) : name_in_line(node);
	};
	const String a = words(first_node, first_variable, first);
	const String b = words(second_node, second_variable, second);
	const String n = name_or(amount_variable, number(amount));
	// Rotated ends in "degrees", so it reads "90 degrees a second", where the others read "moved 3
	// toward the target per second".
	const char *pace = !goes_by_time() ? "" : operation == ROTATED ? " a second" : " per second";
	return line_for(operation, lines, { { "answer", store_in }, { "a", a }, { "b", b }, { "n", n }, { "pace", pace } },
			DIRECTION_TO);
}

// In 3D things turn across the ground.
static Vector2 turned(const Vector2 &a, real_t angle) {
	return a.rotated(angle);
}
static Vector3 turned(const Vector3 &a, real_t angle) {
	// The axis points up, so the height of the Vector stays as it is. (1, 2, 0) turned by 90
	// degrees becomes (0, 2, -1).
	return a.rotated(Vector3(0, 1, 0), angle);
}
static double turn_between(const Vector2 &a, const Vector2 &b) {
	return a.angle_to(b);
}
static double turn_between(const Vector3 &a, const Vector3 &b) {
	// The heights are dropped first, so only the headings count. From (0, 0, -1) to (-1, 5, 0) is
	// a quarter turn to the positive side, the same sense in which turned() goes, so its answer
	// can be used as the amount for Rotated.
	return Vector3(a.x, 0, a.z).signed_angle_to(Vector3(b.x, 0, b.z), Vector3(0, 1, 0));
}

template <typename V>
static V divided(V a, const V &b) {
	// `a` is a copy, so it can be changed in place. A part divided by nearly zero becomes 0 and
	// not infinity: (6, 4) / (2, 0) gives (3, 0).
	for (int axis = 0; axis < V::AXIS_COUNT; axis++) {
		a[axis] = Math::is_zero_approx(b[axis]) ? 0 : a[axis] / b[axis];
	}
	return a;
}

// `times` is 1, or the seconds that passed where the operation goes by time.
template <typename V>
static Variant answer_to(TWVectorAction::Operation operation, const V &a, const V &b, double amount, double times) {
	// The answer is a Variant because its kind depends on the operation: lengths, distances,
	// angles and dot products are numbers, most others are Vectors.
	switch (operation) {
		case TWVectorAction::ADD:
			return a + b;
		case TWVectorAction::SUBTRACT:
			return a - b;
		case TWVectorAction::SCALE:
			return a * real_t(amount);
		case TWVectorAction::NORMALIZED:
			return unit_along(a);
		case TWVectorAction::LENGTH:
			return a.length();
		case TWVectorAction::DISTANCE_TO:
			return a.distance_to(b);
		case TWVectorAction::ANGLE_TO:
			// The 2D angle_to has a sign and the 3D one has none. Without the abs, (1, 0) to (0,
			// -1) would give -90 in 2D, and it gives 90.
			return Math::rad_to_deg(std::abs(double(a.angle_to(b))));
		case TWVectorAction::DIRECTION_TO:
			return unit_along(b - a);
		case TWVectorAction::MULTIPLY:
			return a * b;
		case TWVectorAction::DIVIDE:
			return divided(a, b);
		case TWVectorAction::MIN:
			return a.min(b);
		case TWVectorAction::MAX:
			return a.max(b);
		case TWVectorAction::DOT:
			return a.dot(b);
		case TWVectorAction::CROSS:
			// In 2D this is a single number, in 3D a Vector3 at right angles to both.
			return a.cross(b);
		case TWVectorAction::LERP:
			return a.lerp(b, real_t(share_after(amount, times)));
		case TWVectorAction::MOVE_TOWARD:
			// A negative amount still moves closer, and move_toward stops at `b` without passing
			// it. With an amount of 3 per second and a frame of 0.02 seconds, one step covers
			// 0.06.
			return a.move_toward(b, real_t(std::abs(amount) * times));
		case TWVectorAction::LIMIT_LENGTH:
			// A negative limit counts as 0, which leaves a Vector with no length.
			return a.limit_length(real_t(MAX(amount, 0.0)));
		case TWVectorAction::PROJECT:
			// Projecting divides by the squared length of `b`, so a `b` of nearly zero is answered
			// with a zero Vector.
			return b.is_zero_approx() ? V() : a.project(b);
		case TWVectorAction::REFLECT: {
			// With nothing to bounce off, the normal is zero and `a` comes back unchanged.
			// Otherwise (3, -4) off (0, 2) has the normal (0, 1) and a dot of -4, so it becomes
			// (3, -4) + (0, 8) = (3, 4).
			const V normal = b.is_zero_approx() ? V() : unit_along(b);
			return a - normal * (2 * a.dot(normal));
		}
		case TWVectorAction::NEGATE:
			return -a;
		case TWVectorAction::ROTATED:
			// Going by time, the amount is degrees a second: 90 over half a second turns by 45.
			return turned(a, real_t(Math::deg_to_rad(amount * times)));
		case TWVectorAction::SIGNED_ANGLE_TO:
			return Math::rad_to_deg(turn_between(a, b));
		default:
			return a;
	}
}

// Nothing, after a warning, for a node that has no place to give.
static std::optional<Variant> read_input(const Work<TWVectorAction> &work, const Variant &typed,
		const StringName &variable, const NodePath &path, const char *setting) {
	if (path.is_empty()) {
		return work.value(typed, variable);
	}
	Node *node = work.node(path);
	if (has_a_place(node)) {
		return position_of(node);
	}
	// A path that leads nowhere and a node without a place get different warnings. Either way the
	// caller stores nothing, so the variable keeps its old value.
	node ? TW_WARN(work, _warn_no_place, node, setting) : TW_WARN(work, _warn_no_node, setting);
	return std::nullopt;
}

static void step(Work<TWVectorAction> &work, double delta) {
	const double times = work->goes_by_time() ? delta : 1;
	// Only an operation that goes by time can stop here, on a frame in which no time passed. For
	// the others `times` is 1.
	if (times <= 0) {
		return;
	}
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_no_store);
	}
	const auto a = read_input(work, work->first, work->first_variable, work->first_node, "First Node");
	// An operation on one Vector gets `a` twice. The hidden second settings then can't cause a
	// warning, and a Vector2 left in them can't turn a 3D sum into a 2D one.
	const auto b = work->takes_two()
			? read_input(work, work->second, work->second_variable, work->second_node, "Second Node")
			: a;
	// Checked after both were read, so two bad nodes are both reported in one go.
	if (!a || !b) {
		return;
	}
	const double amount = work->uses_amount() ? work.number(work->amount, work->amount_variable) : 0;
	work.store(work->store_in,
			is_vector2(*a) || is_vector2(*b)
					? answer_to(work->operation, as_vector2(*a), as_vector2(*b), amount, times)
					: answer_to(work->operation, as_vector3(*a), as_vector3(*b), amount, times));
}

TW_DESCRIBE(TWVectorAction) {
	kind.does<step>();

	TW_SETTING(operation, "What to do with them. Angles are in degrees.");
	TW_SETTING(first, "The first Vector.").vector();
	TW_SETTING(first_variable, "Read the first Vector from this variable instead.");
	TW_SETTING(second, "The second Vector.").vector().shown_when(&self_type::takes_two);
	TW_SETTING(second_variable, "Read the second Vector from this variable instead.").shown_when(&self_type::takes_two);
	TW_SETTING(first_node, "Take where this node stands as the first Vector. It wins over First.");
	TW_SETTING(second_node, "Take where this node stands as the second Vector. It wins over Second.")
			.shown_when(&self_type::takes_two);
	TW_SETTING(amount,
			"How many times for Scale, how much of the way for Lerp, how far for Move Toward, how long for Limit Length and how many degrees for Rotated.")
			.shown_when(&self_type::uses_amount);
	TW_SETTING(amount_variable, "Read the amount from this variable instead.").shown_when(&self_type::uses_amount);
	TW_SETTING(store_in, "The variable the answer goes into.");
	TW_SETTING(per_second,
			"On Every Frame, do this much each second instead of each frame, so it goes equally fast on any computer. Lerp, Move Toward and Rotated only.")
			.shown_when(&self_type::can_go_by_time);
}
