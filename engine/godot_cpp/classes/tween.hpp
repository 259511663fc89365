/*
 * Plays a list of steps one after another, each made of tweeners that run side by side. The tween_
 * methods add tweeners, and the scene tree, a friend, can drive the private step function frame by
 * frame, while custom_step lets a caller move it by hand. The setters return the tween, so that
 * calls can be chained. The static functions do the arithmetic of easing and blending and need no
 * tween at all.
 */
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <vector>

namespace godot {

// Only declared, because tweener.hpp includes this header for the enums.
class CallbackTweener;
class IntervalTweener;
class MethodTweener;
class Node;
class PropertyTweener;
class SceneTree;
class Tweener;

class Tween : public RefCounted {
	GDCLASS(Tween, RefCounted)

	friend class SceneTree;

public:
	enum TweenProcessMode : int {
		TWEEN_PROCESS_PHYSICS = 0,
		TWEEN_PROCESS_IDLE = 1,
	};

	// What a paused tree means for the tween: BOUND goes by the bound node, STOP halts and PROCESS
	// runs on.
	enum TweenPauseMode : int {
		TWEEN_PAUSE_BOUND = 0,
		TWEEN_PAUSE_STOP = 1,
		TWEEN_PAUSE_PROCESS = 2,
	};

	// Scripts can pass these as plain numbers, so the order must stay, odd as it looks with QUINT
	// before QUAD.
	enum TransitionType : int {
		TRANS_LINEAR = 0,
		TRANS_SINE = 1,
		TRANS_QUINT = 2,
		TRANS_QUART = 3,
		TRANS_QUAD = 4,
		TRANS_EXPO = 5,
		TRANS_ELASTIC = 6,
		TRANS_CUBIC = 7,
		TRANS_CIRC = 8,
		TRANS_BOUNCE = 9,
		TRANS_BACK = 10,
		TRANS_SPRING = 11,
	};

	// IN is slow at the start and OUT at the end. IN_OUT is slow at both ends, OUT_IN in the
	// middle.
	enum EaseType : int {
		EASE_IN = 0,
		EASE_OUT = 1,
		EASE_IN_OUT = 2,
		EASE_OUT_IN = 3,
	};

private:
	// Each step holds the tweeners that run together.
	std::vector<std::vector<Ref<Tweener>>> steps;
	// An id and not a pointer, because the node may be freed while the tween lives.
	ObjectID bound_node;
	// Tells a tween that was never bound from one whose node is gone, as the id alone finds no
	// node in either case.
	bool is_bound = false;
	TweenProcessMode process_mode = TWEEN_PROCESS_IDLE;
	TweenPauseMode pause_mode = TWEEN_PAUSE_BOUND;
	TransitionType default_transition = TRANS_LINEAR;
	EaseType default_ease = EASE_IN_OUT;
	// One round unless told otherwise. Calling set_loops without a number passes 0, which in Godot
	// means without end.
	int32_t loops = 1;
	int32_t loops_done = 0;
	// Before the first step, whose index is 0.
	int32_t current_step = -1;
	double speed_scale = 1.0;
	double total_time = 0.0;
	bool ignore_time_scale = false;
	bool started = false;
	bool running = true;
	bool in_step = false;
	bool dead = false;
	bool valid = false;
	// The lasting choice from set_parallel, while parallel() and chain() decide for the next
	// tweener alone. Adding A, then parallel B, then chained C gives the steps {A, B} and {C}.
	bool default_parallel = false;
	bool parallel_enabled = false;

	bool may_append() const;
	void append(const Ref<Tweener> &p_tweener);
	void start_tweeners();
	bool may_run(bool p_paused) const;
	// False when it's over.
	bool step(double p_delta);
	Node *get_bound_node() const;
	void clear();

protected:
	static void _bind_methods();
	String _to_string() const;

public:
	Ref<PropertyTweener> tween_property(
			Object *p_object, const NodePath &p_property, const Variant &p_final_val, double p_duration);
	Ref<IntervalTweener> tween_interval(double p_time);
	Ref<CallbackTweener> tween_callback(const Callable &p_callback);
	Ref<MethodTweener> tween_method(
			const Callable &p_method, const Variant &p_from, const Variant &p_to, double p_duration);

	// Also moves a paused tween on. True while there is more to come.
	bool custom_step(double p_delta);
	void stop();
	// Clears only the flag. The step and the elapsed time stay, so play can go on from there.
	void pause() { running = false; }
	void play();
	void kill();
	double get_total_elapsed_time() const { return total_time; }
	// True from the beginning, even before the first step, as the flag starts set.
	bool is_running() { return running; }
	// A finished one stays valid until the tree has let go of it in the next frame.
	bool is_valid() { return valid; }

	Ref<Tween> bind_node(Node *p_node);
	Ref<Tween> set_process_mode(TweenProcessMode p_mode);
	Ref<Tween> set_pause_mode(TweenPauseMode p_mode);
	Ref<Tween> set_ignore_time_scale(bool p_ignore = true);
	Ref<Tween> set_parallel(bool p_parallel = true);
	Ref<Tween> set_loops(int32_t p_loops = 0);
	int32_t get_loops_left() const;
	Ref<Tween> set_speed_scale(double p_speed);
	Ref<Tween> set_trans(TransitionType p_trans);
	Ref<Tween> set_ease(EaseType p_ease);
	Ref<Tween> parallel();
	Ref<Tween> chain();

	// Between two values, by a share that has been eased already.
	static Variant mix(const Variant &p_from, const Variant &p_to, float p_weight);
	// 0 to 1, and past them where the curve swings.
	static float weight_at(double p_time, double p_duration, TransitionType p_trans, EaseType p_ease);
	static Variant add(const Variant &p_value, const Variant &p_more);
	// Takes the change and not the end value: from 10 with a delta of 5, linear and half way, the
	// result is 12.5, and it ends at 15.
	static Variant interpolate_value(const Variant &p_initial_value, const Variant &p_delta_value,
			double p_elapsed_time, double p_duration, TransitionType p_trans_type, EaseType p_ease_type);

	Tween();
	// Made by a tree, which also runs it.
	explicit Tween(SceneTree *p_tree);
	~Tween() override;
};

} // namespace godot

VARIANT_ENUM_CAST(Tween::TweenProcessMode);
VARIANT_ENUM_CAST(Tween::TweenPauseMode);
VARIANT_ENUM_CAST(Tween::TransitionType);
VARIANT_ENUM_CAST(Tween::EaseType);
