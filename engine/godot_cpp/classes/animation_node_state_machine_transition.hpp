/*
 * Says when and how a state machine goes from one state to another: by mode, named condition or
 * formula, with a fade time and a priority. The playback is a friend because it needs settings
 * that have no public getter.
 */
#pragma once

#include <godot_cpp/classes/expression.hpp>
#include <godot_cpp/classes/resource.hpp>

namespace godot {

class AnimationNodeStateMachineTransition : public Resource {
	GDCLASS(AnimationNodeStateMachineTransition, Resource)

	friend class AnimationNodeStateMachinePlayback;

public:
	enum SwitchMode : int {
		SWITCH_MODE_IMMEDIATE = 0,
		SWITCH_MODE_SYNC = 1,
		SWITCH_MODE_AT_END = 2,
	};

	enum AdvanceMode : int {
		ADVANCE_MODE_DISABLED = 0,
		ADVANCE_MODE_ENABLED = 1,
		ADVANCE_MODE_AUTO = 2,
	};

private:
	SwitchMode switch_mode = SWITCH_MODE_IMMEDIATE;
	AdvanceMode advance_mode = ADVANCE_MODE_ENABLED;
	StringName advance_condition;
	String advance_expression;
	// The parsed form of advance_expression, so the two have to change together.
	Ref<Expression> parsed_expression;
	float xfade_time = 0.0;
	int32_t priority = 1;
	bool reset = true;

protected:
	static void _bind_methods();

public:
	StringName get_advance_condition() const { return advance_condition; }
	void set_advance_expression(const String &p_expression);
	String get_advance_expression() const { return advance_expression; }

	// Whether what it waits for is so. The formula may use what the node has.
	bool is_expression_true(Node *p_base) const;
};

} // namespace godot

// Lets bound methods and properties carry the enum as a Variant. It has to stand outside the
// namespace.
VARIANT_ENUM_CAST(AnimationNodeStateMachineTransition::SwitchMode);
VARIANT_ENUM_CAST(AnimationNodeStateMachineTransition::AdvanceMode);
