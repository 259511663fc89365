#pragma once

#include <godot_cpp/classes/tweener.hpp>
#include <godot_cpp/templates/vector.hpp>

namespace godot {

class PropertyTweener : public Tweener {
	GDCLASS(PropertyTweener, Tweener)

	friend class Tween;

	ObjectID target;
	NodePath property;
	Variant initial_value;
	Variant base_final_value;
	Variant final_value;
	Variant delta_value;
	Callable custom_interpolator;
	double duration = 0.0;
	double delay = 0.0;
	int32_t transition = -1;
	int32_t ease = -1;
	bool from_current = true;
	bool relative = false;

protected:
	static void _bind_methods();
	void start() override;
	bool step(double &r_delta) override;

public:
	Ref<PropertyTweener> from(const Variant &p_value);
	Ref<PropertyTweener> from_current_value();
	Ref<PropertyTweener> as_relative();
	Ref<PropertyTweener> set_trans(Tween::TransitionType p_trans);
	Ref<PropertyTweener> set_ease(Tween::EaseType p_ease);
	Ref<PropertyTweener> set_custom_interpolator(const Callable &p_interpolator_method);
	Ref<PropertyTweener> set_delay(double p_delay);
};

} // namespace godot
