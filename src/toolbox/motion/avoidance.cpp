#include "avoidance.hpp"

#include "facing.hpp"

#include "base/beside.hpp"
#include "base/carried.hpp"
#include "base/late_call.hpp"
#include "base/nodes.hpp"
#include "base/physics_frame.hpp"
#include "machine/machine.hpp"

using namespace godot;

namespace {

struct Asked {
	HeldNode body;
	// Nil once the agent has answered.
	Variant velocity;
	int32_t slides = 1;
	int64_t frame = 0;
};

Beside<Asked> asked_of_agents;

// An agent that sees no way out answers with next to nothing, and the body would stand there for good.
Vector2 unless_stuck(const Vector2 &safe, const Vector2 &wanted) {
	constexpr real_t nothing = 0.01;
	return safe.length() < nothing && wanted.length() > nothing ? wanted : safe;
}

// Falling and jumping stay the body's own.
Variant velocity_after(const Variant &safe, const Variant &asked, bool is_seen_from_the_side) {
	if (safe.get_type() == Variant::VECTOR3) {
		const Vector3 solid = safe;
		const Vector3 wanted = asked.get_type() == Variant::VECTOR3 ? Vector3(asked) : Vector3();
		const Vector2 across = unless_stuck(Vector2(solid.x, solid.z), Vector2(wanted.x, wanted.z));
		return Vector3(across.x, wanted.y, across.y);
	}
	const Vector2 flat = safe;
	const Vector2 wanted = asked.get_type() == Variant::VECTOR2 ? Vector2(asked) : Vector2();
	return is_seen_from_the_side ? Vector2(unless_stuck(Vector2(flat.x, 0), Vector2(wanted.x, 0)).x, wanted.y)
								 : unless_stuck(flat, wanted);
}

void take_answer(const Variant &safe, Node *body, const Node *agent) {
	Asked *found = agent ? asked_of_agents.find(agent) : nullptr;
	const Asked asked = found ? *found : Asked();
	if (found) {
		// An agent goes on answering, also when nobody walks the body any more. In the frame in which it is asked it
		// may still answer to what was wanted before, and that would lead far astray.
		const bool may_be_late = asked.slides > 1 && asked.frame == physics_frame();
		if (asked.velocity.get_type() == Variant::NIL || may_be_late || is_carried(body)) {
			return;
		}
		found->velocity = Variant();
	}
	const Variant velocity = velocity_after(safe, asked.velocity, is_side_on(body));
	for (int32_t i = 0; i < asked.slides; i++) {
		body->set(TW_NAME("velocity"), velocity);
		body->call(TW_NAME("move_and_slide"));
	}
}

} // namespace

void godot::ask_the_agent(Node *agent, Node *body, int32_t slides) {
	if (!asked_of_agents.find(agent)) {
		agent->connect(TW_NAME("velocity_computed"),
				late_call(agent, "Safe velocity", [](Node *answering, const LateArguments &arguments) {
					if (Node *walker = asked_of_agents.of(answering).body.get()) {
						take_answer(arguments[0], walker, answering);
					}
				}));
	}
	const Variant velocity = body->get(TW_NAME("velocity"));
	asked_of_agents.of(agent) = { HeldNode(body), velocity, slides, physics_frame() };
	// Up and down is no agent's business for who is seen from the side: it would slow a fall down to its own highest
	// speed.
	agent->set(TW_NAME("velocity"), is_side_on(body) ? Variant(Vector2(Vector2(velocity).x, 0)) : velocity);
}

void TWMachine::_ask_the_agent(Node *p_agent, Node *p_body) {
	ERR_FAIL_NULL(p_agent);
	ERR_FAIL_NULL(p_body);
	ask_the_agent(p_agent, p_body, 1);
}

void TWMachine::_on_velocity_computed(const Variant &p_safe, Node *p_body, Node *p_agent) {
	if (p_body) {
		take_answer(p_safe, p_body, p_agent);
	}
}
