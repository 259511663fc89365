/*
 * Turns elapsed time into waits, calls and property changes, one kind of tweener for each. Tween
 * sets a tweener going with start() and then calls step() with the time to spend. step() returns
 * true while there is more to do, and writes back through r_delta the time it didn't need. The
 * kinds share advance() for the clock and finish() for the end. Once done is set, step() returns
 * false and leaves r_delta alone, so a finished tweener doesn't hold back its group.
 */
#include <godot_cpp/classes/tweener.hpp>

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

// done is set before the signal, so a handler already finds the tweener finished.
void Tweener::finish() {
	done = true;
	emit_signal(SNAME("finished"));
}

// Returns the time since the delay ran out, negative while still waiting, and leaves in r_delta
// what lies past the end. With 0.9 elapsed, a delta of 0.3, a delay of 0.2 and a duration of 0.8,
// it returns 1.0 and leaves 0.2. An unfinished tweener leaves 0.
double Tweener::advance(double &r_delta, double p_delay, double p_duration) {
	elapsed += r_delta;
	const double time = elapsed - p_delay;
	r_delta = MAX(time - p_duration, 0.0);
	return time;
}

// Interval.

bool IntervalTweener::step(double &r_delta) {
	if (done) {
		return false;
	}
	if (advance(r_delta, 0, duration) < duration) {
		return true;
	}
	finish();
	return false;
}

// Callback.

bool CallbackTweener::step(double &r_delta) {
	if (done) {
		return false;
	}
	// A callback that can't be called, for instance because its object is gone, ends the tweener
	// without using any time.
	if (!callback.is_valid()) {
		finish();
		return false;
	}
	// The duration is 0, so everything past the delay is handed back.
	if (advance(r_delta, delay, 0) < 0) {
		return true;
	}
	callback.call();
	finish();
	return false;
}

Ref<CallbackTweener> CallbackTweener::set_delay(double p_delay) {
	delay = p_delay;
	return this;
}

// Method.

bool MethodTweener::step(double &r_delta) {
	if (done) {
		return false;
	}
	if (!callback.is_valid()) {
		finish();
		return false;
	}
	const double time = advance(r_delta, delay, duration);
	if (time < 0) {
		return true;
	}
	// The weight is worked out from the total time, not added up per frame, so uneven deltas don't
	// build up errors.
	if (time < duration) {
		callback.call(Tween::mix(initial_value, final_value, Tween::weight_at(time, duration, transition, ease)));
		return true;
	}
	// The last call passes the final value itself, so the end is exact however far the delta
	// overshoots.
	callback.call(final_value);
	finish();
	return false;
}

Ref<MethodTweener> MethodTweener::set_trans(Tween::TransitionType p_trans) {
	transition = p_trans;
	return this;
}

Ref<MethodTweener> MethodTweener::set_ease(Tween::EaseType p_ease) {
	ease = p_ease;
	return this;
}

Ref<MethodTweener> MethodTweener::set_delay(double p_delay) {
	delay = p_delay;
	return this;
}

// Property.

void PropertyTweener::start() {
	Tweener::start();
	const Object *object = ObjectDB::get_instance(target);
	if (!object) {
		WARN_PRINT("Target object freed before starting, aborting Tweener.");
		return;
	}
	// The start is fixed now if from() or from_current() gave it or if there is no delay.
	// Otherwise it is read once the delay is over, so changes made during the wait are taken in.
	start_known = !reads_start || Math::is_zero_approx(delay);
	if (start_known) {
		read_start(object);
	}
}

void PropertyTweener::read_start(const Object *p_target) {
	start_known = true;
	if (reads_start) {
		initial_value = p_target->get_indexed(property);
	}
	// A relative goal of 5 with the property at 10 ends at 15. If the start is read anew, the next
	// loop goes from 15 to 20; with a given start it repeats the same stretch.
	final_value = relative ? Tween::add(initial_value, goal) : goal;
}

bool PropertyTweener::step(double &r_delta) {
	if (done) {
		return false;
	}
	Object *object = ObjectDB::get_instance(target);
	// A target freed midway ends the tweener quietly and the group goes on without it.
	if (!object) {
		finish();
		return false;
	}
	const double time = advance(r_delta, delay, duration);
	if (time < 0) {
		return true;
	}
	// First step past the delay: the start has to be known before anything is mixed.
	if (!start_known) {
		read_start(object);
	}
	if (time < duration) {
		float weight = Tween::weight_at(time, duration, transition, ease);
		if (custom_interpolator.is_valid()) {
			// The interpolator gets the weight after easing, and its answer replaces that weight.
			const Variant answer = custom_interpolator.call(weight);
			ERR_FAIL_COND_V_MSG(!answer.is_num(), false,
					vformat("Wrong return type in PropertyTweener custom method. Expected float, got %s.",
							Variant::get_type_name(answer.get_type())));
			weight = answer;
		}
		object->set_indexed(property, Tween::mix(initial_value, final_value, weight));
		return true;
	}
	// Sets the goal directly, without the interpolator, so the property lands exactly on it.
	object->set_indexed(property, final_value);
	finish();
	return false;
}

Ref<PropertyTweener> PropertyTweener::from(const Variant &p_value) {
	initial_value = p_value;
	// A whole number is taken for a float property, so from(1) means 1.0. A float start for an
	// integer property is refused.
	if (goal.get_type() == Variant::FLOAT && p_value.get_type() == Variant::INT) {
		initial_value = double(p_value);
	}
	ERR_FAIL_COND_V_MSG(initial_value.get_type() != goal.get_type(), this,
			vformat("Type mismatch between initial and final value: %s and %s",
					Variant::get_type_name(p_value.get_type()), Variant::get_type_name(goal.get_type())));
	reads_start = false;
	return this;
}

// Reads the value at the time of this call, not when the tweener starts, and later loops begin
// from it too.
Ref<PropertyTweener> PropertyTweener::from_current() {
	const Object *object = ObjectDB::get_instance(target);
	ERR_FAIL_NULL_V(object, this);
	initial_value = object->get_indexed(property);
	reads_start = false;
	return this;
}

// Only sets a flag; the sum is made in read_start(), when the start is known.
Ref<PropertyTweener> PropertyTweener::as_relative() {
	relative = true;
	return this;
}

// Replaces the default that Tween::append() copied in.
Ref<PropertyTweener> PropertyTweener::set_trans(Tween::TransitionType p_trans) {
	transition = p_trans;
	return this;
}

Ref<PropertyTweener> PropertyTweener::set_ease(Tween::EaseType p_ease) {
	ease = p_ease;
	return this;
}

Ref<PropertyTweener> PropertyTweener::set_custom_interpolator(const Callable &p_interpolator_method) {
	custom_interpolator = p_interpolator_method;
	return this;
}

Ref<PropertyTweener> PropertyTweener::set_delay(double p_delay) {
	delay = p_delay;
	return this;
}

// What scripts see.

void Tweener::_bind_methods() {
	// Registered on the base class, so every kind of tweener has it.
	ADD_SIGNAL(MethodInfo("finished"));
}

void CallbackTweener::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_delay", "delay"), &CallbackTweener::set_delay);
}

void MethodTweener::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_trans", "trans"), &MethodTweener::set_trans);
	ClassDB::bind_method(D_METHOD("set_ease", "ease"), &MethodTweener::set_ease);
	ClassDB::bind_method(D_METHOD("set_delay", "delay"), &MethodTweener::set_delay);
}

void PropertyTweener::_bind_methods() {
	ClassDB::bind_method(D_METHOD("from", "value"), &PropertyTweener::from);
	ClassDB::bind_method(D_METHOD("from_current"), &PropertyTweener::from_current);
	ClassDB::bind_method(D_METHOD("as_relative"), &PropertyTweener::as_relative);
	ClassDB::bind_method(D_METHOD("set_trans", "trans"), &PropertyTweener::set_trans);
	ClassDB::bind_method(D_METHOD("set_ease", "ease"), &PropertyTweener::set_ease);
	ClassDB::bind_method(
			D_METHOD("set_custom_interpolator", "interpolator_method"), &PropertyTweener::set_custom_interpolator);
	ClassDB::bind_method(D_METHOD("set_delay", "delay"), &PropertyTweener::set_delay);
}

} // namespace godot
