#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/core/class_db.hpp>

namespace godot {

class Tweener : public RefCounted {
	GDCLASS(Tweener, RefCounted)

	friend class Tween;

protected:
	double elapsed = 0.0;
	bool done = false;
	Tween::TransitionType transition = Tween::TRANS_LINEAR;
	Tween::EaseType ease = Tween::EASE_IN_OUT;

	static void _bind_methods();
	void finish();
	// Tells how long it has run, below 0 for as long as its delay lasts. Only what is over stays in `r_delta`.
	double advance(double &r_delta, double p_delay, double p_duration);

	// Every round of a loop starts its tweeners anew.
	virtual void start() {
		elapsed = 0.0;
		done = false;
	}
	// Takes what it needs of the time and leaves the rest to the next step. False when it's over.
	virtual bool step(double &r_delta) { return false; }
};

} // namespace godot
