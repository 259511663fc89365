#pragma once

#include <godot_cpp/classes/tweener.hpp>

namespace godot {

class PropertyTweener : public Tweener {
	GDCLASS(PropertyTweener, Tweener)

	friend class Tween;

	ObjectID target;
	Ref<RefCounted> kept_target;
	NodePath property;
	Variant initial_value;
	// What was asked for; with `relative` it is added to the start of each round.
	Variant goal;
	Variant final_value;
	Callable custom_interpolator;
	double duration = 0.0;
	double delay = 0.0;
	// Else it was told.
	bool reads_start = true;
	bool relative = false;
	bool start_known = false;

	void read_start(const Object *p_target);

protected:
	static void _bind_methods();
	void start() override;
	bool step(double &r_delta) override;

public:
	Ref<PropertyTweener> from(const Variant &p_value);
	Ref<PropertyTweener> from_current();
	Ref<PropertyTweener> as_relative();
	Ref<PropertyTweener> set_trans(Tween::TransitionType p_trans);
	Ref<PropertyTweener> set_ease(Tween::EaseType p_ease);
	Ref<PropertyTweener> set_custom_interpolator(const Callable &p_interpolator_method);
	Ref<PropertyTweener> set_delay(double p_delay);
};

} // namespace godot
