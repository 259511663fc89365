#pragma once

#include "action.hpp"

#include <utility>

namespace godot {

// A yes-or-no question about the game, which an action asks for its slot in a running state. Every kind of condition
// derives from this class, as do the scripts of game makers. Hooks and defaults work as they do for actions.
class TWMachineCondition : public Resource {
	GDCLASS(TWMachineCondition, Resource)

public:
	TW_STORED(bool, invert, false)
	TW_STORED(bool, wait_for_actions, false)
	TW_STORED(String, display_name)
	void set_from_variables(const VariablesBySetting &p_named) { reading.share_named() = p_named; }
	VariablesBySetting get_from_variables() const { return reading.share_named(); }
	// Whether rest_signals() can name signals after which the answer may change. Each kind says so itself.
	TW_STORED(bool, can_rest, false)

public:
	// The plain answer. Whoever asks applies invert.
	bool check(TWMachine *p_machine, int32_t p_slot);
	// Of a script. Without one the kind's answer is the plain answer. Machines of one design ask the same condition one
	// after the other, so the first of a frame looks for all.
	bool has_own_check() const;
	// With the variables read first and invert applied.
	bool evaluate(TWMachine *p_machine, int32_t p_slot);
	// A list of [object, signal name], after any of which it is worth asking again.
	Array rest_signals(TWMachine *p_machine, int32_t p_slot);
	TW_QUESTION(bool, wants_physics)
	// The answer changes only when one of variables_read() does.
	TW_QUESTION(bool, depends_only_on_variables)

	// What a check answers while the world isn't ready to be asked. It is a no that nobody should act on: whoever has
	// asked takes the mark right afterwards, and asks again in the next frame.
	bool cannot_tell_yet() const {
		undecided = true;
		return false;
	}
	bool take_undecided() { return std::exchange(undecided, false); }

	TW_QUESTION(String, summary)
	String shown_summary() const;
	TW_QUESTION(PackedStringArray, variables_read)
	TW_QUESTION(PackedStringArray, variables_written)

	void read_variables(TWMachine *p_machine);
	bool must_read_for(uint64_t p_machine_id) const { return reading.must_read_for(p_machine_id); }
	bool reads_variables() const { return reading.is_needed(); }

	virtual bool check_default(TWMachine *p_machine, int32_t p_slot);
	virtual String summary_default() const;
	virtual bool wants_physics_default() const { return false; }
	virtual Array rest_signals_default(TWMachine *p_machine, int32_t p_slot) { return Array(); }
	virtual bool depends_only_on_variables_default() const { return false; }
	virtual PackedStringArray variables_read_default() const;
	virtual PackedStringArray variables_written_default() const;

	virtual const KindRecord *kind_record() const { return nullptr; }
	void apply_inspector_rules(PropertyInfo &r_property) const;
	void validate_setting(const Dictionary &p_property) const;

	// For scripts and captions of conditions. They tell nothing when a variable or the machine isn't there.
	static Variant value_of(TWMachineBase *p_machine, const Variant &p_literal, const StringName &p_variable);
	static Node *node_of(TWMachineBase *p_machine, const NodePath &p_path);
	// With at most two decimals.
	static String number(double p_value);

	GDVIRTUAL2R(bool, _check, Node *, int32_t)
	GDVIRTUAL2R(Array, _rest_signals, Node *, int32_t)

protected:
	static void _bind_methods();
	void _get_property_list(List<PropertyInfo> *p_list) const;
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;

private:
	SettingsFromVariables reading;
	mutable bool undecided = false;
	mutable running::OnceAFrame<bool> own_check;
};

} // namespace godot
