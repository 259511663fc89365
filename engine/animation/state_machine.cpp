/*
 * Runs a state machine in two halves. AnimationNodeStateMachine and its transitions describe the
 * drawing: states, their positions and the rules for moving between them. The playback, kept as a
 * parameter of the tree, holds what changes: the current state, the one fading out and the way
 * still to go. The machine hands advance and collect on to it. travel and start merely leave a
 * request, which the next advance takes up before it moves time and follows transitions; collect
 * then divides the weight between the two states.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>
#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/core/property_info.hpp>

#include <algorithm>
#include <cmath>

namespace godot {

// The drawing of it.

AnimationNodeStateMachine::AnimationNodeStateMachine() {
	// Playback enters "Start" when it first runs, so that state has to exist. Neither of the two
	// has a node.
	states["Start"] = State();
	states["End"] = State();
}

Ref<AnimationNode> AnimationNodeStateMachine::get_node(const StringName &p_name) const {
	const State *state = states.getptr(p_name);
	ERR_FAIL_NULL_V_MSG(state, Ref<AnimationNode>(), vformat("No such node: '%s'.", p_name));
	return state->node;
}

Vector2 AnimationNodeStateMachine::get_node_position(const StringName &p_name) const {
	const State *state = states.getptr(p_name);
	ERR_FAIL_NULL_V(state, Vector2());
	return state->position;
}

void AnimationNodeStateMachine::collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const {
	// Each call makes a new playback, so that what is collected for one tree isn't shared with
	// another.
	r_parameters.push_back({ p_path + "playback", memnew(AnimationNodeStateMachinePlayback) });
	for (const Transition &transition : transitions) {
		const StringName condition = transition.how->get_advance_condition();
		if (!condition.is_empty()) {
			r_parameters.push_back({ p_path + "conditions/" + condition, false });
		}
	}
	for (const KeyValue<StringName, State> &state : states) {
		if (state.value.node.is_valid()) {
			// Paths nest: a machine in the state "run" gets its playback under "run/playback".
			state.value.node->collect_parameters(p_path + state.key + "/", r_parameters);
		}
	}
}

// "states/idle/node", "states/idle/position", and three entries for each transition.

bool AnimationNodeStateMachine::_set(const StringName &p_name, const Variant &p_value) {
	const PackedStringArray parts = String(p_name).split("/");
	if (parts.size() != 3 || parts[0] != "states") {
		return false;
	}
	// Creates the state if it isn't there yet, so its node and position may arrive in either
	// order.
	State &state = states[parts[1]];
	if (parts[2] == "node") {
		state.node = p_value;
	} else if (parts[2] == "position") {
		state.position = p_value;
	}
	return true;
}

bool AnimationNodeStateMachine::_get(const StringName &p_name, Variant &r_value) const {
	const PackedStringArray parts = String(p_name).split("/");
	const State *state = parts.size() == 3 && parts[0] == "states" ? states.getptr(parts[1]) : nullptr;
	if (!state) {
		return false;
	}
	r_value = parts[2] == "node" ? Variant(state->node) : Variant(state->position);
	return true;
}

void AnimationNodeStateMachine::_get_property_list(List<PropertyInfo> *p_list) const {
	for (const KeyValue<StringName, State> &state : states) {
		// States without a node, like Start and End, save just their position.
		if (state.value.node.is_valid()) {
			p_list->push_back(PropertyInfo(Variant::OBJECT, vformat("states/%s/node", state.key),
					PROPERTY_HINT_RESOURCE_TYPE, "AnimationNode", PROPERTY_USAGE_NO_EDITOR));
		}
		p_list->push_back(PropertyInfo(Variant::VECTOR2, vformat("states/%s/position", state.key), PROPERTY_HINT_NONE,
				"", PROPERTY_USAGE_NO_EDITOR));
	}
}

void AnimationNodeStateMachine::set_transitions(const Array &p_transitions) {
	// The list is flat, with from, to and transition in turn, so two transitions make six entries.
	// Any other length leaves the present ones untouched.
	ERR_FAIL_COND(p_transitions.size() % 3 != 0);
	transitions.clear();
	for (int64_t i = 0; i < p_transitions.size(); i += 3) {
		const Ref<AnimationNodeStateMachineTransition> how = p_transitions[i + 2];
		// The transition object is used without a check elsewhere, so an entry without one isn't
		// let in.
		ERR_CONTINUE(how.is_null());
		transitions.push_back({ p_transitions[i], p_transitions[i + 1], how });
	}
}

Array AnimationNodeStateMachine::get_transitions_as_saved() const {
	Array told;
	for (const Transition &transition : transitions) {
		told.append_array(Array::make(transition.from, transition.to, transition.how));
	}
	return told;
}

void AnimationNodeStateMachine::_bind_methods() {
	Binder<AnimationNodeStateMachine> bind;
	bind.method(D_METHOD("has_node", "name"), &AnimationNodeStateMachine::has_node);
	bind.method(D_METHOD("get_node", "name"), &AnimationNodeStateMachine::get_node);
	bind.property("transitions", "_set_transitions", &AnimationNodeStateMachine::set_transitions, "_get_transitions",
			&AnimationNodeStateMachine::get_transitions_as_saved);
}

void AnimationNodeStateMachineTransition::set_advance_expression(const String &p_expression) {
	advance_expression = p_expression;
	parsed_expression.unref();
	// Parsed once here, as it may be asked at every step. Empty text leaves no parsed expression,
	// which counts as true.
	if (!p_expression.is_empty()) {
		parsed_expression.instantiate();
		parsed_expression->parse(p_expression);
	}
}

bool AnimationNodeStateMachineTransition::is_expression_true(Node *p_base) const {
	if (parsed_expression.is_null()) {
		return true;
	}
	// The expression can use the members of p_base. One that fails counts as false, without an
	// error message.
	const Variant answer = parsed_expression->execute(Array(), p_base, false);
	return !parsed_expression->has_execute_failed() && answer.booleanize();
}

void AnimationNodeStateMachineTransition::_bind_methods() {
	using T = AnimationNodeStateMachineTransition;
	Binder<T> bind;
	bind.field("xfade_time", &T::xfade_time, PROPERTY_HINT_RANGE, "0,240,0.01,suffix:s");
	bind.field("reset", "set_reset", "is_reset", &T::reset);
	bind.field("priority", &T::priority);
	// The hint gives names to values by position, so its order has to match the enum.
	bind.field("switch_mode", &T::switch_mode, PROPERTY_HINT_ENUM, "Immediate,Sync,At End");
	bind.field("advance_mode", &T::advance_mode, PROPERTY_HINT_ENUM, "Disabled,Enabled,Auto");
	bind.field("advance_condition", &T::advance_condition);
	bind.property("advance_expression", &T::set_advance_expression, &T::get_advance_expression);

	BIND_ENUM_CONSTANT(SWITCH_MODE_IMMEDIATE);
	BIND_ENUM_CONSTANT(SWITCH_MODE_SYNC);
	BIND_ENUM_CONSTANT(SWITCH_MODE_AT_END);
	BIND_ENUM_CONSTANT(ADVANCE_MODE_DISABLED);
	BIND_ENUM_CONSTANT(ADVANCE_MODE_ENABLED);
	BIND_ENUM_CONSTANT(ADVANCE_MODE_AUTO);
}

// A tree's way through it.

using Playback = AnimationNodeStateMachinePlayback;

// Nothing moves yet, and a second call before the next advance replaces the first. After start,
// both requests stand: start is carried out first, then travel. They share resets, so the later
// call decides it for both.
void Playback::travel(const StringName &p_to_node, bool p_reset_on_teleport) {
	travel_asked = p_to_node;
	resets = p_reset_on_teleport;
}

void Playback::start(const StringName &p_node, bool p_reset) {
	// Starting anew cancels a travel asked for earlier.
	travel_asked = StringName();
	start_asked = p_node;
	resets = p_reset;
}

static Playback &playback_of(const TreePart &p_part) {
	// The parameter may be empty or hold something else. Then a new playback is stored and read
	// back, so that the parameter owns what the reference points to.
	Playback *playback = Object::cast_to<Playback>(p_part.parameter("playback").get_validated_object());
	if (!playback) {
		p_part.parameter("playback") = memnew(Playback);
		return playback_of(p_part);
	}
	return *playback;
}

void AnimationNodeStateMachine::rewind(const TreePart &p_part) const {
	playback_of(p_part).rewind();
}

void AnimationNodeStateMachine::advance(const TreePart &p_part, double p_delta) const {
	playback_of(p_part).advance({ p_part, *this }, p_delta);
}

double AnimationNodeStateMachine::get_time_left(const TreePart &p_part) const {
	return Playback::Place{ p_part, *this }.state(playback_of(p_part).get_current_node()).get_time_left();
}

void AnimationNodeStateMachine::collect(
		const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const {
	playback_of(p_part).collect({ p_part, *this }, p_weight, r_moments);
}

// Each state keeps its place, for when it is entered without starting anew.
void Playback::enter(const Place &p_where, const StringName &p_state, bool p_reset) {
	current = p_state;
	const TreePart state = p_where.state(p_state);
	if (p_reset) {
		state.rewind();
	}
	// No time passes here, so a state spends none of the step in which it is entered.
	state.advance(0);
}

void Playback::advance(const Place &p_where, double p_delta) {
	take_requests(p_where);
	// A state is left one step after it has shown its end.
	double left = p_where.state(current).get_time_left();
	p_where.state(current).advance(p_delta);
	if (!fading.is_empty()) {
		p_where.state(fading).advance(p_delta);
		fade_place += p_delta;
		// Summed steps can fall a hair short of fade_time, which would cost one more step.
		if (fade_place >= fade_time - CMP_EPSILON) {
			fading = StringName();
		}
	}
	// On from Start, and through states that take no time; but never round in circles.
	for (size_t rounds = 0; rounds <= p_where.machine.get_transitions().size(); rounds++) {
		const Transition *next = find_next(p_where, left);
		if (!next) {
			break;
		}
		if (!way.empty()) {
			// The first entry is the state about to be entered; behind it comes the next goal.
			way.erase(way.begin());
		}
		// Start has nothing to show, so there is nothing to fade from.
		const bool fades = next->how->xfade_time > 0 && current != SNAME("Start");
		fading = fades ? current : StringName();
		fade_time = next->how->xfade_time;
		fade_place = 0;
		// Has to be read before enter, which changes current.
		const double place = p_where.part.tree.get_head(p_where.state(current).path).place;
		enter(p_where, next->to, next->how->reset);
		Playhead &head = p_where.part.tree.get_head(p_where.state(current).path);
		if (head.clip.is_valid() && next->how->switch_mode == Transition::How::SWITCH_MODE_SYNC) {
			// The new clip goes on at the old one's time: left at 0.4 seconds, it is entered at
			// 0.4, or at its end if it is shorter.
			head.jump(place);
		}
		// Taken afresh, so that the next round judges "at end" by the state just entered.
		left = p_where.state(current).get_time_left();
	}
}

void Playback::collect(const Place &p_where, float p_weight, std::vector<AnimationMoment> &r_moments) const {
	// After 0.1 of a 0.5 second fade the new state gets 0.2 of the weight and the old one 0.8.
	// fading is set only for a fade_time above 0, so the division holds.
	const float share = fading.is_empty() ? 1.0f : float(fade_place / fade_time);
	if (!fading.is_empty()) {
		p_where.state(fading).collect(p_weight * (1 - share), r_moments);
	}
	p_where.state(current).collect(p_weight * share, r_moments);
}

void Playback::take_requests(const Place &p_where) {
	// Taking a request also clears it, so it is carried out once.
	StringName start_at = std::exchange(start_asked, StringName());
	const StringName travel_to = std::exchange(travel_asked, StringName());
	if (!start_at.is_empty() && !p_where.machine.has_node(start_at)) {
		ERR_PRINT(vformat("No such node: '%s'", start_at));
		start_at = StringName();
	}
	// The first run begins at Start even if the asked state doesn't exist.
	if (!running || !start_at.is_empty()) {
		running = true;
		way.clear();
		fading = StringName();
		enter(p_where, start_at.is_empty() ? SNAME("Start") : start_at, resets);
	}
	if (travel_to.is_empty()) {
		return;
	}
	// The old way is given up even if the new goal turns out to be unknown or is where we are
	// already.
	way.clear();
	ERR_FAIL_COND_MSG(!p_where.machine.has_node(travel_to), vformat("No such node: '%s'", travel_to));
	if (travel_to == current) {
		return;
	}
	way = find_way(p_where.machine, travel_to);
	// No transitions lead there, so it jumps straight over without a fade.
	if (way.empty()) {
		fading = StringName();
		enter(p_where, travel_to, resets);
	}
}

// The shortest one on the drawing.
std::vector<StringName> Playback::find_way(const AnimationNodeStateMachine &p_machine, const StringName &p_to) const {
	struct Step {
		double length;
		StringName from;
		bool done;
	};
	HashMap<StringName, Step> steps;
	steps[current] = { 0, StringName(), false };
	while (true) {
		const StringName *nearest = nullptr;
		double least = INFINITY;
		for (const KeyValue<StringName, Step> &step : steps) {
			if (!step.value.done && step.value.length < least) {
				nearest = &step.key;
				least = step.value.length;
			}
		}
		if (!nearest) {
			return {};
		}
		if (*nearest == p_to) {
			break;
		}
		// A copy, because nearest points into steps, which is added to below.
		const StringName here = *nearest;
		steps[here].done = true;
		for (const Transition &transition : p_machine.get_transitions()) {
			if (transition.from != here || transition.how->advance_mode == Transition::How::ADVANCE_MODE_DISABLED) {
				continue;
			}
			const double length =
					least + p_machine.get_node_position(here).distance_to(p_machine.get_node_position(transition.to));
			const Step *known = steps.getptr(transition.to);
			// Lengths never shrink along a way, so a state that is done isn't opened again.
			if (!known || length < known->length) {
				steps[transition.to] = { length, here, false };
			}
		}
	}
	std::vector<StringName> found;
	// Follows the steps back from the goal and puts each in front. The current state is left out,
	// so the first entry is the next one to enter.
	for (StringName state = p_to; state != current; state = steps[state].from) {
		found.insert(found.begin(), state);
	}
	return found;
}

const Playback::Transition *Playback::find_next(const Place &p_where, double p_time_left) const {
	// Just one state can fade out at a time, so the next transition waits for it.
	if (!fading.is_empty()) {
		return nullptr;
	}
	const Transition *best = nullptr;
	for (const Transition &transition : p_where.machine.get_transitions()) {
		const AnimationNodeStateMachineTransition &how = *transition.how.ptr();
		// A looping clip has endless time left, so it holds back a transition that waits for the
		// end.
		if (transition.from != current || how.advance_mode == Transition::How::ADVANCE_MODE_DISABLED ||
				(how.switch_mode == Transition::How::SWITCH_MODE_AT_END && p_time_left > CMP_EPSILON)) {
			continue;
		}
		// On a way only the next goal counts; conditions, expressions and priorities aren't asked.
		if (!way.empty()) {
			if (transition.to == way.front()) {
				return &transition;
			}
			continue;
		}
		// Without a way, a transition must be automatic and both its condition and its expression
		// must hold. The condition is read under the path that collect_parameters gave it.
		const bool may = how.advance_mode == Transition::How::ADVANCE_MODE_AUTO &&
				(how.advance_condition.is_empty() ||
						bool(p_where.part.tree.get(p_where.part.path + "conditions/" + how.advance_condition))) &&
				how.is_expression_true(p_where.part.tree.get_expression_base());
		// The lowest priority wins, and among equals the one listed first: of 2, 1 and 1 it is the
		// second.
		if (may && (!best || how.priority < best->how->priority)) {
			best = &transition;
		}
	}
	return best;
}

void Playback::_bind_methods() {
	ClassDB::bind_method(D_METHOD("travel", "to_node", "reset_on_teleport"), &Playback::travel, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("start", "node", "reset"), &Playback::start, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("get_current_node"), &Playback::get_current_node);
}

} // namespace godot
