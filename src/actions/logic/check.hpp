#pragma once

#include "kind/kind.hpp"

namespace godot {

// Asks a condition while a state runs and acts on the answer.
class TWCheckAction : public TWMachineAction {
	TW_KIND(TWCheckAction, TWMachineAction,
			"Ask one of Tarnwick's questions here in the state instead of on a transition, and do something with the answer. It can keep it in a variable and send one event when it is true and another when it is false. Any condition fits, such as is a variable above a number, is something within reach, is the player touching me, is a property set. Put the question in Condition below and it is asked the same way a transition asks it.")

	Ref<TWMachineCondition> condition;
	StringName store_in;
	StringName true_event;
	StringName false_event;
	bool only_when_it_changes = true;

	// A state that begins anew is told only of an answer that has changed since.
	struct Memory : KeptOnRestart {
		std::optional<bool> last_answer;
		// Since it was told. A question that finds no way to rest isn't asked for one in all of them.
		uint32_t frames_awake = 0;
		Ref<TWMachineCondition> asked;
	};

	String summary_default() const override;
	bool wants_physics_default() const override { return condition.is_valid() && condition->wants_physics(); }
	bool needs_every_tick_default() const override;
	PackedStringArray variables_to_watch_default() const override;
	PackedStringArray variables_read_default() const override;
	PackedStringArray variables_written_default() const override;
	TypedArray<StringName> optional_names_default() const override;
	void suit_2d_default() override;

	// What the question reads as in captions.
	String question() const;
	// The question waits for the state's other actions, and they aren't done.
	bool must_wait(const TWMachineBase *machine, int32_t index) const {
		return condition.is_valid() && condition->get_wait_for_actions() && !machine->actions_done_except(index);
	}
	TW_WARNING(_warn_no_question, TWMachineBase *m, int32_t index);

private:
	// The answer can only change when a variable does.
	bool follows_variables() const;
};

} // namespace godot
