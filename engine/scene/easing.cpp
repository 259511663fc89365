// The curves of tweens, after Robert Penner.

#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

static const float PI_F = float(Math_PI);
// How far TRANS_BACK swings out: easing in at half time gives 0.25 * (2.70158 * 0.5 - 1.70158),
// about -0.088, so a weight can fall below 0.
static const float BACK = 1.70158f;

// Four pieces of one parabola, each shifted to its own middle and lifted so that they join at 1.
// At 0.5 the second applies: 0.5 - 0.5455 is -0.0455, and 7.5625 times its square plus 0.75 makes
// 0.7656.
static float bounce_out(float t) {
	if (t < 1 / 2.75f) {
		return 7.5625f * t * t;
	}
	if (t < 2 / 2.75f) {
		t -= 1.5f / 2.75f;
		return 7.5625f * t * t + 0.75f;
	}
	if (t < 2.5f / 2.75f) {
		t -= 2.25f / 2.75f;
		return 7.5625f * t * t + 0.9375f;
	}
	t -= 2.625f / 2.75f;
	return 7.5625f * t * t + 0.984375f;
}

static float spring_out(float t) {
	const float s = 1 - t;
	const float swing = std::sin(t * PI_F * (0.2f + 2.5f * t * t * t));
	return (swing * std::pow(s, 2.2f) + t) * (1 + 1.2f * s);
}

// A sine that dies away: the factor falls from 1 to a 1024th. The shift by a quarter period makes
// it start at -1, which ease_out() lifts to 0.
static float elastic(float t, float p_period) {
	return std::pow(2.0f, -10 * t) * std::sin((t - p_period / 4) * (2 * PI_F) / p_period);
}

static float ease_out(Tween::TransitionType p_trans, float t);

static float ease_in(Tween::TransitionType p_trans, float t) {
	switch (p_trans) {
		case Tween::TRANS_LINEAR:
			return t;
		case Tween::TRANS_SINE:
			return 1 - std::cos(t * PI_F / 2);
		case Tween::TRANS_QUAD:
			return t * t;
		case Tween::TRANS_CUBIC:
			return t * t * t;
		case Tween::TRANS_QUART:
			return std::pow(t, 4.0f);
		case Tween::TRANS_QUINT:
			return std::pow(t, 5.0f);
		case Tween::TRANS_EXPO:
			return t == 0 ? 0 : std::pow(2.0f, 10 * (t - 1)) - 0.001f;
		case Tween::TRANS_CIRC:
			return 1 - std::sqrt(1 - t * t);
		case Tween::TRANS_BACK:
			return t * t * ((BACK + 1) * t - BACK);
		case Tween::TRANS_ELASTIC:
		case Tween::TRANS_BOUNCE:
		case Tween::TRANS_SPRING:
			break;
	}
	// These curves are written in ease_out() and mirrored here: bounce at 0.5 gives 1 - 0.7656, or
	// 0.2344. Each curve has to be written out in one of the two, or they would call each other
	// without end.
	return t == 0 || t == 1 ? t : 1 - ease_out(p_trans, 1 - t);
}

static float ease_out(Tween::TransitionType p_trans, float t) {
	switch (p_trans) {
		case Tween::TRANS_SINE:
			return std::sin(t * PI_F / 2);
		case Tween::TRANS_EXPO:
			return t == 1 ? 1 : 1.001f * (1 - std::pow(2.0f, -10 * t));
		case Tween::TRANS_ELASTIC:
			return t == 0 || t == 1 ? t : 1 + elastic(t, 0.3f);
		case Tween::TRANS_BOUNCE:
			return bounce_out(t);
		case Tween::TRANS_SPRING:
			return spring_out(t);
		default:
			return 1 - ease_in(p_trans, 1 - t);
	}
}

static float ease_in_out(Tween::TransitionType p_trans, float t) {
	if (t == 0 || t == 1) {
		return t;
	}
	// These three swing wider or meet elsewhere in the middle than their halves would.
	const float u = 2 * t;
	switch (p_trans) {
		case Tween::TRANS_EXPO:
			return u < 1 ? 0.5f * std::pow(2.0f, 10 * (u - 1)) - 0.0005f
						 : 0.5f * 1.0005f * (2 - std::pow(2.0f, -10 * (u - 1)));
		case Tween::TRANS_ELASTIC:
			return u < 1 ? -0.5f * std::pow(2.0f, 10 * (u - 1)) * std::sin((u - 1 - 0.1125f) * (2 * PI_F) / 0.45f)
						 : 0.5f * elastic(u - 1, 0.45f) + 1;
		case Tween::TRANS_BACK: {
			const float s = BACK * 1.525f;
			const float v = u - 2;
			return u < 1 ? 0.5f * u * u * ((s + 1) * u - s) : 0.5f * (v * v * ((s + 1) * v + s) + 2);
		}
		default:
			// Two halves at double speed: quad at 0.25 eases in at 0.5 to 0.25, halved to 0.125;
			// at 0.75 it eases out at 0.5 to 0.75, and (0.75 + 1) / 2 is 0.875.
			return u < 1 ? ease_in(p_trans, u) / 2 : (ease_out(p_trans, u - 1) + 1) / 2;
	}
}

float Tween::weight_at(double p_time, double p_duration, TransitionType p_trans, EaseType p_ease) {
	// With no time to pass the end is reached at once, and the division by zero is avoided. The
	// time isn't held to the duration here; that is up to the caller.
	if (p_duration == 0) {
		return 1;
	}
	const float t = float(p_time) / float(p_duration);
	switch (p_ease) {
		case EASE_IN:
			return ease_in(p_trans, t);
		case EASE_OUT:
			return ease_out(p_trans, t);
		case EASE_IN_OUT:
			return ease_in_out(p_trans, t);
		case EASE_OUT_IN:
			return t < 0.5f ? ease_out(p_trans, 2 * t) / 2 : (ease_in(p_trans, 2 * t - 1) + 1) / 2;
	}
	return t;
}

Variant Tween::mix(const Variant &p_from, const Variant &p_to, float p_weight) {
	const float w = p_weight;
	// The type of p_from decides, and p_to is read as that type. The weight may leave the range 0
	// to 1, and the lerps then go past the ends.
	switch (p_from.get_type()) {
		case Variant::BOOL:
			return (w < 0.5f ? p_from : p_to).booleanize();
		case Variant::INT: {
			const double from = p_from;
			// Rounded, with halves away from zero: from 0 to 10 at 0.25 is 2.5 and gives 3.
			return int64_t(std::round(from + (double(p_to) - from) * w));
		}
		case Variant::FLOAT: {
			const double from = p_from;
			return from + (double(p_to) - from) * w;
		}
		case Variant::VECTOR2:
			return Vector2(p_from).lerp(p_to, w);
		case Variant::VECTOR2I:
			return Vector2i(Vector2(p_from).lerp(p_to, w).round());
		case Variant::VECTOR3:
			return Vector3(p_from).lerp(p_to, w);
		case Variant::VECTOR3I:
			return Vector3i(Vector3(p_from).lerp(p_to, w).round());
		case Variant::VECTOR4:
			return Vector4(p_from).lerp(p_to, w);
		case Variant::VECTOR4I:
			return Vector4i(Vector4(p_from).lerp(p_to, w).round());
		case Variant::RECT2: {
			const Rect2 from = p_from;
			const Rect2 to = p_to;
			return Rect2(from.position.lerp(to.position, w), from.size.lerp(to.size, w));
		}
		case Variant::RECT2I:
			return Rect2i(Rect2(mix(Rect2(p_from), Rect2(p_to), w)));
		case Variant::AABB: {
			const AABB from = p_from;
			const AABB to = p_to;
			return AABB(from.position.lerp(to.position, w), from.size.lerp(to.size, w));
		}
		case Variant::PLANE: {
			const Plane from = p_from;
			const Plane to = p_to;
			return Plane(from.normal.lerp(to.normal, w), Math::lerp(from.d, to.d, w));
		}
		case Variant::COLOR:
			return Color(p_from).lerp(p_to, w);
		case Variant::QUATERNION:
			return Quaternion(p_from).slerp(p_to, w);
		case Variant::BASIS:
			return Basis(p_from).lerp(p_to, w);
		case Variant::TRANSFORM2D:
			return Transform2D(p_from).interpolate_with(p_to, w);
		case Variant::TRANSFORM3D:
			return Transform3D(p_from).interpolate_with(p_to, w);
		default:
			// Types without an in-between keep the first value until the weight reaches 1.
			return w < 1 ? p_from : p_to;
	}
}

Variant Tween::add(const Variant &p_value, const Variant &p_more) {
	// One turn after another.
	const Variant::Type type = p_value.get_type();
	const bool turns = type == Variant::QUATERNION || type == Variant::TRANSFORM2D || type == Variant::TRANSFORM3D;
	Variant sum;
	bool valid = false;
	Variant::evaluate(turns ? Variant::OP_MULTIPLY : Variant::OP_ADD, p_value, p_more, sum, valid);
	// Where the operator doesn't take the pair, the value comes back as it was, and
	// interpolate_value() then mixes it with itself and stands still.
	return valid ? sum : p_value;
}

Variant Tween::interpolate_value(const Variant &p_initial_value, const Variant &p_delta_value, double p_elapsed_time,
		double p_duration, TransitionType p_trans_type, EaseType p_ease_type) {
	// Scripts can pass any number as an enum. The upper bounds lean on TRANS_SPRING and
	// EASE_OUT_IN being the last of theirs.
	ERR_FAIL_INDEX_V(p_trans_type, TRANS_SPRING + 1, Variant());
	ERR_FAIL_INDEX_V(p_ease_type, EASE_OUT_IN + 1, Variant());
	// The second value is a change, not a goal: 10.0 with 5.0, quad in at half time, weighs 0.25
	// and gives 11.25.
	return mix(p_initial_value, add(p_initial_value, p_delta_value),
			weight_at(p_elapsed_time, p_duration, p_trans_type, p_ease_type));
}

} // namespace godot
