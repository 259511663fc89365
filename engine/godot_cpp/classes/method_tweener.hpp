/*
 * Tweens by calling a method with values between initial_value and final_value over duration,
 * after delay. The setters return a reference, so calls can be chained.
 */
#pragma once

#include <godot_cpp/classes/tweener.hpp>

namespace godot {

class MethodTweener : public Tweener {
	GDCLASS(MethodTweener, Tweener)

	friend class Tween;

	Callable callback;
	Variant initial_value;
	Variant final_value;
	double duration = 0.0;
	double delay = 0.0;

protected:
	static void _bind_methods();
	bool step(double &r_delta) override;

public:
	Ref<MethodTweener> set_trans(Tween::TransitionType p_trans);
	Ref<MethodTweener> set_ease(Tween::EaseType p_ease);
	Ref<MethodTweener> set_delay(double p_delay);
};

} // namespace godot
