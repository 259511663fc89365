/*
 * Plays a list of steps in order, where a step is a group of tweeners that run side by side. The
 * tween_property(), tween_interval(), tween_callback() and tween_method() calls fill the list
 * through append(), which is open only while the tween is valid and not started. Time comes in
 * through step(), which hands it to the current group and carries what is left over into the next
 * group or loop. Four flags steer this: valid allows use, started means the first group has been
 * set going, running lets time pass, and dead marks a finished or killed tween.
 */
#include <godot_cpp/classes/tween.hpp>

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

Tween::Tween() = default;

// Sets valid, which may_append() and play() demand before they do anything.
Tween::Tween(SceneTree *p_tree) : valid(true) {}

Tween::~Tween() = default;

// Its steps.

bool Tween::may_append() const {
	// Both refusals print an error and give false, on which the tween_* methods return a null
	// reference. Chaining a setter onto such a result has no object to act on.
	ERR_FAIL_COND_V_MSG(!valid, false, "Tween invalid. Either finished or created outside scene tree.");
	ERR_FAIL_COND_V_MSG(started, false, "Can't append to a Tween that has started. Use stop() first.");
	return true;
}

// Opens a new group unless the tweener is to join the last one. The first tweener opens a group
// even in parallel mode, because steps.back() needs a group to exist. With default_parallel off,
// adding A, calling parallel(), then adding B and C gives the groups {A, B} and {C}.
void Tween::append(const Ref<Tweener> &p_tweener) {
	if (!parallel_enabled || steps.empty()) {
		steps.emplace_back();
	}
	// parallel() and chain() hold for one tweener only, so the choice falls back to the default
	// here.
	parallel_enabled = default_parallel;
	// Copied now, so a later set_trans() or set_ease() on the tween leaves this tweener as it is.
	// The tweener's own setters can still override them.
	p_tweener->transition = default_transition;
	p_tweener->ease = default_ease;
	steps.back().push_back(p_tweener);
}

// A whole number does for a fraction and the other way round; anything else has to be of the same type.
static bool suits(const Variant &p_from, Variant &r_to) {
	if (p_from.get_type() == r_to.get_type()) {
		return true;
	}
	ERR_FAIL_COND_V_MSG(!p_from.is_num() || !r_to.is_num(), false,
			vformat("Type mismatch between initial and final value: %s and %s",
					Variant::get_type_name(p_from.get_type()), Variant::get_type_name(r_to.get_type())));
	// The starting value decides the type. A goal of 3 for a float becomes 3.0, and a goal of 5.7
	// for an integer is cut to 5.
	r_to = p_from.get_type() == Variant::FLOAT ? Variant(double(r_to)) : Variant(int64_t(r_to));
	return true;
}

Ref<PropertyTweener> Tween::tween_property(
		Object *p_object, const NodePath &p_property, const Variant &p_final_val, double p_duration) {
	ERR_FAIL_NULL_V(p_object, Ref<PropertyTweener>());
	// Turns "position:x" into ":position:x", the pure property form that get_indexed() and
	// set_indexed() work with.
	const NodePath property = p_property.get_as_property_path();
	Variant goal = p_final_val;
	// may_append() comes first, so a refused tween doesn't read the property. suits() may change
	// goal to the property's type.
	if (!may_append() || !suits(p_object->get_indexed(property), goal)) {
		return Ref<PropertyTweener>();
	}
	Ref<PropertyTweener> tweener;
	tweener.instantiate();
	// The target is held by ID and looked up at each use, so an object freed meanwhile shows up as
	// null instead of a dangling pointer.
	tweener->target = ObjectID(p_object->get_instance_id());
	tweener->property = property;
	// goal stays as given, while final_value is worked out again from it by
	// PropertyTweener::read_start(), which matters for relative tweens that loop.
	tweener->goal = goal;
	tweener->final_value = goal;
	tweener->duration = p_duration;
	// A counted object lives at least as long as the tween that changes it.
	if (Object::cast_to<RefCounted>(p_object)) {
		tweener->kept_target = p_object;
	}
	append(tweener);
	return tweener;
}

// In a group of its own this is a pause between steps. Next to others it makes the group last at
// least p_time.
Ref<IntervalTweener> Tween::tween_interval(double p_time) {
	if (!may_append()) {
		return Ref<IntervalTweener>();
	}
	Ref<IntervalTweener> tweener;
	tweener.instantiate();
	tweener->duration = p_time;
	append(tweener);
	return tweener;
}

// Takes no time of its own: without a delay, the whole delta it is given is left for the next
// group.
Ref<CallbackTweener> Tween::tween_callback(const Callable &p_callback) {
	if (!may_append()) {
		return Ref<CallbackTweener>();
	}
	Ref<CallbackTweener> tweener;
	tweener.instantiate();
	tweener->callback = p_callback;
	append(tweener);
	return tweener;
}

// As in tween_property(), the starting value sets the type: from 0 to 2.9 ends at 2.
Ref<MethodTweener> Tween::tween_method(
		const Callable &p_method, const Variant &p_from, const Variant &p_to, double p_duration) {
	Variant to = p_to;
	if (!may_append() || !suits(p_from, to)) {
		return Ref<MethodTweener>();
	}
	Ref<MethodTweener> tweener;
	tweener.instantiate();
	tweener->callback = p_method;
	tweener->initial_value = p_from;
	tweener->final_value = to;
	tweener->duration = p_duration;
	append(tweener);
	return tweener;
}

// Affects the next tweener only. chain() is its opposite, for use when set_parallel() has made
// joining the default.
Ref<Tween> Tween::parallel() {
	parallel_enabled = true;
	return this;
}

Ref<Tween> Tween::chain() {
	parallel_enabled = false;
	return this;
}

// Sets both flags, so the new default already counts for the next tweener.
Ref<Tween> Tween::set_parallel(bool p_parallel) {
	default_parallel = p_parallel;
	parallel_enabled = p_parallel;
	return this;
}

// Running.

bool Tween::may_run(bool p_paused) const {
	// A bound tween in the default-to-node mode follows its node, whatever p_paused says. If the
	// node is gone, the tree's pause decides, and step() then ends the tween.
	if (is_bound && pause_mode == TWEEN_PAUSE_BOUND) {
		if (const Node *node = get_bound_node()) {
			return node->is_inside_tree() && node->can_process();
		}
	}
	return !p_paused || pause_mode == TWEEN_PAUSE_PROCESS;
}

void Tween::start_tweeners() {
	for (const Ref<Tweener> &tweener : steps[current_step]) {
		tweener->start();
	}
}

// Returns false when the tween is over or can't go on. The call that completes the last loop still
// returns true; the next one finds dead set and returns false.
bool Tween::step(double p_delta) {
	if (dead) {
		return false;
	}
	// A freed node ends the tween, while a node that is merely outside the tree makes it wait with
	// its progress kept.
	if (is_bound) {
		const Node *node = get_bound_node();
		if (!node) {
			return false;
		}
		if (!node->is_inside_tree()) {
			return true;
		}
	}
	if (!running) {
		return true;
	}
	if (!started) {
		ERR_FAIL_COND_V_MSG(steps.empty(), false, to_string() + ": started with no Tweeners.");
		// Starting is put off until the first step that runs, so properties are read then and not
		// when the tween is built.
		current_step = 0;
		loops_done = 0;
		total_time = 0;
		start_tweeners();
		started = true;
	}

	// A callback may let go of the last reference to this tween.
	const Ref<Tween> alive = this;
	in_step = true;
	// Kept beside left so that the check for endless loops can tell whether any time has been
	// used.
	const double whole_delta = p_delta * speed_scale;
	double left = whole_delta;
	// Counts the whole scaled delta, even if the tween finishes partway through it.
	total_time += left;
	bool looped_in_no_time = false;
	bool goes_on = true;
	// One pass serves one group. With 0.5 to spend, an interval of 0.2 leaves 0.3, which the next
	// group gets in the next pass. A delta of 0 runs no tweener.
	while (running && left > 0) {
		double least_left = left;
		bool active = false;
		// A copy, because a callback may change steps, for instance through clear(). It also keeps
		// these tweeners alive until the pass ends.
		const std::vector<Ref<Tweener>> tweeners = steps[current_step];
		for (const Ref<Tweener> &tweener : tweeners) {
			if (dead) {
				break;
			}
			// Tweeners in a group share the same stretch of time, so each starts from the full
			// amount.
			double own_left = left;
			// step() stands to the left of || so that it runs even when an earlier tweener is
			// active.
			active = tweener->step(own_left) || active;
			// The slowest tweener decides when the group ends. With 0.5 to spend, durations of 0.2
			// and 0.3 leave 0.3 and 0.2, so 0.2 goes on to the next group.
			least_left = MIN(least_left, own_left);
		}
		left = least_left;
		if (active || dead) {
			continue;
		}
		emit_signal(SNAME("step_finished"), current_step);
		// A handler may have called kill() or stop(). After stop(), the next run has to begin at
		// the first group, so current_step must not move on.
		if (dead || !started) {
			break;
		}
		current_step++;
		if (current_step == int32_t(steps.size())) {
			loops_done++;
			// With loops at 2, the first round emits loop_finished and the second emits finished.
			// With 0 or less the count, which is at least 1 here, doesn't match and the tween
			// repeats.
			if (loops_done == loops) {
				// Both are set before the signal, so a handler can call stop() and play() to run
				// the tween again.
				running = false;
				dead = true;
				emit_signal(SNAME("finished"));
				break;
			}
			emit_signal(SNAME("loop_finished"), loops_done);
			if (dead || !started) {
				break;
			}
			current_step = 0;
			// Nothing has been used up since this call began. One such round may just be the tail
			// of a loop begun in an earlier call, so it passes; a second one means the loop takes
			// no time and would spin here for ever.
			if (loops <= 0 && Math::is_equal_approx(left, whole_delta)) {
				if (looped_in_no_time) {
					goes_on = false;
					ERR_PRINT("Infinite loop detected. Check set_loops() description for more info.");
					break;
				}
				looped_in_no_time = true;
			}
		}
		// Runs even when no time is left, so the next group is ready for the next call.
		start_tweeners();
	}
	in_step = false;
	return goes_on;
}

// Moves a paused tween by hand: running is switched on for this one step and then put back.
// in_step keeps a callback from entering step() a second time.
bool Tween::custom_step(double p_delta) {
	ERR_FAIL_COND_V_MSG(in_step, true, "Can't call custom_step() during another Tween step.");
	const bool was_running = running;
	running = true;
	const bool goes_on = step(p_delta);
	// It may have finished meanwhile.
	running = running && was_running;
	return goes_on;
}

// Rewinds but keeps the steps and valid, so a finished tween can be played again from its first
// group. The loop count is reset by the next start.
void Tween::stop() {
	started = false;
	running = false;
	dead = false;
	total_time = 0;
}

// Only allows time to pass; the groups are started by the next step().
void Tween::play() {
	ERR_FAIL_COND_MSG(!valid, "Tween invalid. Either finished or created outside scene tree.");
	ERR_FAIL_COND_MSG(dead, "Can't play finished Tween, use stop() first to reset its state.");
	running = true;
}

// Unlike stop() this is final, since play() refuses once valid is false. The steps stay in place
// because the call may come from a callback inside step(), which checks dead to leave early.
void Tween::kill() {
	running = false;
	valid = false;
	dead = true;
}

// Dropping the tweeners also drops their references to counted targets.
void Tween::clear() {
	valid = false;
	steps.clear();
}

// How it runs.

Node *Tween::get_bound_node() const {
	// Null for an unbound tween as well as for a freed node, so is_bound is needed to tell the two
	// apart.
	return Object::cast_to<Node>(ObjectDB::get_instance(bound_node));
}

// Stores the ID only, so binding doesn't keep the node alive.
Ref<Tween> Tween::bind_node(Node *p_node) {
	ERR_FAIL_NULL_V(p_node, this);
	bound_node = ObjectID(p_node->get_instance_id());
	is_bound = true;
	return this;
}

Ref<Tween> Tween::set_process_mode(TweenProcessMode p_mode) {
	process_mode = p_mode;
	return this;
}

Ref<Tween> Tween::set_pause_mode(TweenPauseMode p_mode) {
	pause_mode = p_mode;
	return this;
}

Ref<Tween> Tween::set_ignore_time_scale(bool p_ignore) {
	ignore_time_scale = p_ignore;
	return this;
}

Ref<Tween> Tween::set_loops(int32_t p_loops) {
	loops = p_loops;
	return this;
}

// Endless tweens give -1. With 3 loops and 1 done, 2 are left.
int32_t Tween::get_loops_left() const {
	return loops <= 0 ? -1 : loops - loops_done;
}

// Multiplies each delta in step(): 2 plays twice as fast, and 0 holds the tween still.
Ref<Tween> Tween::set_speed_scale(double p_speed) {
	speed_scale = p_speed;
	return this;
}

Ref<Tween> Tween::set_trans(TransitionType p_trans) {
	default_transition = p_trans;
	return this;
}

Ref<Tween> Tween::set_ease(EaseType p_ease) {
	default_ease = p_ease;
	return this;
}

String Tween::_to_string() const {
	const Node *node = get_bound_node();
	if (!node) {
		return vformat("<Tween#%d>", get_instance_id());
	}
	// A path exists only inside the tree, so the bare name stands in for it elsewhere.
	return vformat("Tween (bound to %s)", node->is_inside_tree() ? String(node->get_path()) : String(node->get_name()));
}

void Tween::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("tween_property", "object", "property", "final_val", "duration"), &Tween::tween_property);
	ClassDB::bind_method(D_METHOD("tween_interval", "time"), &Tween::tween_interval);
	ClassDB::bind_method(D_METHOD("tween_callback", "callback"), &Tween::tween_callback);
	ClassDB::bind_method(D_METHOD("tween_method", "method", "from", "to", "duration"), &Tween::tween_method);
	ClassDB::bind_method(D_METHOD("custom_step", "delta"), &Tween::custom_step);
	ClassDB::bind_method(D_METHOD("stop"), &Tween::stop);
	ClassDB::bind_method(D_METHOD("pause"), &Tween::pause);
	ClassDB::bind_method(D_METHOD("play"), &Tween::play);
	ClassDB::bind_method(D_METHOD("kill"), &Tween::kill);
	ClassDB::bind_method(D_METHOD("get_total_elapsed_time"), &Tween::get_total_elapsed_time);
	ClassDB::bind_method(D_METHOD("is_running"), &Tween::is_running);
	ClassDB::bind_method(D_METHOD("is_valid"), &Tween::is_valid);
	ClassDB::bind_method(D_METHOD("bind_node", "node"), &Tween::bind_node);
	ClassDB::bind_method(D_METHOD("set_process_mode", "mode"), &Tween::set_process_mode);
	ClassDB::bind_method(D_METHOD("set_pause_mode", "mode"), &Tween::set_pause_mode);
	ClassDB::bind_method(D_METHOD("set_ignore_time_scale", "ignore"), &Tween::set_ignore_time_scale, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("set_parallel", "parallel"), &Tween::set_parallel, DEFVAL(true));
	// Called without a number, set_loops() makes the tween endless.
	ClassDB::bind_method(D_METHOD("set_loops", "loops"), &Tween::set_loops, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_loops_left"), &Tween::get_loops_left);
	ClassDB::bind_method(D_METHOD("set_speed_scale", "speed"), &Tween::set_speed_scale);
	ClassDB::bind_method(D_METHOD("set_trans", "trans"), &Tween::set_trans);
	ClassDB::bind_method(D_METHOD("set_ease", "ease"), &Tween::set_ease);
	ClassDB::bind_method(D_METHOD("parallel"), &Tween::parallel);
	ClassDB::bind_method(D_METHOD("chain"), &Tween::chain);
	ClassDB::bind_static_method("Tween",
			D_METHOD("interpolate_value", "initial_value", "delta_value", "elapsed_time", "duration", "trans_type",
					"ease_type"),
			&Tween::interpolate_value);

	// idx counts from 0, while loop_count is the number of rounds done and so begins at 1.
	ADD_SIGNAL(MethodInfo("step_finished", PropertyInfo(Variant::INT, "idx")));
	ADD_SIGNAL(MethodInfo("loop_finished", PropertyInfo(Variant::INT, "loop_count")));
	ADD_SIGNAL(MethodInfo("finished"));

	BIND_ENUM_CONSTANT(TWEEN_PROCESS_PHYSICS);
	BIND_ENUM_CONSTANT(TWEEN_PROCESS_IDLE);
	BIND_ENUM_CONSTANT(TWEEN_PAUSE_BOUND);
	BIND_ENUM_CONSTANT(TWEEN_PAUSE_STOP);
	BIND_ENUM_CONSTANT(TWEEN_PAUSE_PROCESS);
	BIND_ENUM_CONSTANT(TRANS_LINEAR);
	BIND_ENUM_CONSTANT(TRANS_SINE);
	BIND_ENUM_CONSTANT(TRANS_QUINT);
	BIND_ENUM_CONSTANT(TRANS_QUART);
	BIND_ENUM_CONSTANT(TRANS_QUAD);
	BIND_ENUM_CONSTANT(TRANS_EXPO);
	BIND_ENUM_CONSTANT(TRANS_ELASTIC);
	BIND_ENUM_CONSTANT(TRANS_CUBIC);
	BIND_ENUM_CONSTANT(TRANS_CIRC);
	BIND_ENUM_CONSTANT(TRANS_BOUNCE);
	BIND_ENUM_CONSTANT(TRANS_BACK);
	BIND_ENUM_CONSTANT(TRANS_SPRING);
	BIND_ENUM_CONSTANT(EASE_IN);
	BIND_ENUM_CONSTANT(EASE_OUT);
	BIND_ENUM_CONSTANT(EASE_IN_OUT);
	BIND_ENUM_CONSTANT(EASE_OUT_IN);
}

} // namespace godot
