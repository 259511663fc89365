#pragma once

#include "placed_node.hpp"

#include "base/places.hpp"
#include "kind/kind.hpp"
#include "machine/game_clock.hpp"
#include "toolbox/motion/stride.hpp"
#include "toolbox/nodes/property_tween.hpp"
#include "toolbox/physics/changes.hpp"

namespace godot {

// A node's way from one value of a property to another, for the kinds with the settings `node_path` and `duration`.
// A tween sees to it, so the machine has nothing to do meanwhile; only an action that gets updates goes in steps.
struct Glide {
	// For a value that has to be worked into the property first.
	using Put = void (*)(Node *, const Variant &);

	StringName property;
	// Without the node's nudges.
	Variant from;
	Variant goal;
	bool smooth = false;
	// A body then changes in physics frames.
	bool minds_physics = true;
	Put put = nullptr;
	Stride stride = {};

	// In a step of so many seconds, or in a jump.
	void apply(Node *p_node, const Variant &p_value, double p_seconds = 0) const {
		if (put) {
			put(p_node, p_value);
		} else if (p_node->is_inside_tree() || !is_same(property, TW_NAME("global_position"))) {
			stride.change(p_node, property, p_value, goal, p_seconds);
		} else if (p_value == goal) {
			// Outside the scene nothing has a place in the world. It is there as soon as it is back, unless somebody
			// has placed it anew.
			const auto arrive = [*this, left = p_node->get(TW_NAME("position"))](Node *back, const LateArguments &) {
				if (back->get(TW_NAME("position")) == left) {
					apply(back, goal);
				}
			};
			p_node->connect(
					TW_NAME("tree_entered"), late_call(p_node, "Glide: back", arrive), Object::CONNECT_ONE_SHOT);
		}
	}
	void add_to(const Ref<Tween> &p_tween, Node *p_node, double p_seconds) const {
		const auto step = [*this](Node *node, const LateArguments &value) { apply(node, value[0], frame_seconds()); };
		p_tween->tween_method(late_call(p_node, "Glide", step), from, goal, p_seconds);
	}
};

// One that goes in steps.
struct Steps {
	Glide glide;
	SteppedChange change = {};
};

// For a kind that glides to what its setting `to` says.
class GlidingAction : public ActionThatEnds {
public:
	NodePath node_path;
	bool relative = false;
	bool the_other_way = false;
	double duration = 1;
	bool smooth = true;

	bool finishes_as_it_starts_default() const override { return duration <= 0 && is_typed_in("duration"); }
	bool needs_every_tick_default() const override { return get_update_interval() > 0; }
};

// Called on entering, as the last thing.
template <typename T>
void begin_glide(const Work<T> &work, Node *node, const Glide &glide) {
	if (!is_finite_value(glide.from) || !is_finite_value(glide.goal)) {
		return work.finish();
	}
	constexpr int64_t linear = 0, sine = 1, in_and_out = 2;
	const Pace pace = { work->duration, true, glide.smooth ? sine : linear, in_and_out };
	const EndedChange earlier(node, glide.property);
	about_to_leave(node, pace.seconds);
	if (pace.seconds > 0 && work.gets_updates()) {
		Steps &steps = work.template remembered<Steps>() = { glide };
		steps.change.begin(node, glide.property);
		return;
	}
	Ref<Tween> tween;
	if (pace.seconds > 0) {
		tween = tween_for(work.machine, glide.minds_physics ? node : work.machine, pace);
	}
	if (tween.is_valid()) {
		glide.add_to(tween, node, pace.seconds);
		keep_change(node, glide.property, tween);
	} else {
		glide.apply(node, glide.goal);
	}
	finish_with_change(work, tween, pace);
}

// One of the steps.
template <typename T>
void glide_on(const Work<T> &work, double delta, bool smooth) {
	Node *node = work.node(work->node_path);
	auto &[glide, change] = work.template remembered<Steps>();
	if (is_empty(glide.property)) {
		// A tween sees to it, and a script calls this besides.
		return;
	}
	if (!has_a_place(node) || !change.goes_on()) {
		glide.stride = {};
		return work.finish();
	}
	keep_in_step(work, node);
	const double time = work.progress() += delta;
	if (!(work->duration > 0) || work.is_over(time, work->duration)) {
		glide.stride = {};
		glide.apply(node, glide.goal);
		return work.finish();
	}
	const double share = time / work->duration;
	const double eased = smooth ? share * share * (3 - 2 * share) : share;
	const Variant way = worked_out(glide.goal, Variant::OP_SUBTRACT, glide.from);
	glide.apply(node, worked_out(glide.from, Variant::OP_ADD, worked_out(way, Variant::OP_MULTIPLY, eased)), delta);
}
template <typename T>
void glide_on(Work<T> &work, double delta) {
	glide_on(work, delta, work->smooth);
}

} // namespace godot
