#pragma once

#include "kind/settings_from_variables.hpp"
#include "stored.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>

namespace godot {

class TWMachine;
class TWMachineBase;
struct KindRecord;

// The body of a question that a script may answer instead of the kind: the answer of the script's method when it has
// one that can be called, else that of `..._default`.
#define TW_ASK_SCRIPT(m_type, m_name, ...)                                                                             \
	m_type answer{};                                                                                                   \
	return GDVIRTUAL_CALL(_##m_name, ##__VA_ARGS__, answer) ? answer : m_name##_default(__VA_ARGS__)

// A whole one that takes no arguments.
#define TW_QUESTION(m_type, m_name)                                                                                    \
	m_type m_name() const {                                                                                            \
		TW_ASK_SCRIPT(m_type, m_name);                                                                                 \
	}                                                                                                                  \
	GDVIRTUAL0RC(m_type, _##m_name)

// One thing that a state does. Every kind of action derives from this class, as do the scripts of game makers.
//
// The machine and the editor ask through the public operations. Each gives the action's script its say, by the
// method of the same name with an underscore before it, and otherwise answers with the kind's own `..._default`.
//
// One action serves every machine that runs its design: what a run needs to remember lives in the machine.
class TWMachineAction : public Resource {
	GDCLASS(TWMachineAction, Resource)

public:
	enum RunMode : int64_t { ONCE, EVERY_FRAME };

	// Seconds gathered before the next update. 0 updates every frame.
	TW_STORED(double, update_interval, 0.0)
	TW_STORED(bool, wait_for_previous, false)
	TW_STORED(bool, disabled, false)
	TW_STORED(String, display_name)
	// A RunMode. Scripts and files may give any number.
	void set_run_mode(int32_t p_mode);
	int32_t get_run_mode() const { return run_mode; }
	void set_from_variables(const VariablesBySetting &p_named) { reading.share_named() = p_named; }
	VariablesBySetting get_from_variables() const { return reading.share_named(); }

public:
	void enter(TWMachine *p_machine, int32_t p_index);
	void update(TWMachine *p_machine, int32_t p_index, double p_delta);
	void exit(TWMachine *p_machine, int32_t p_index);
	bool has_enter() const;
	bool has_update() const;
	bool has_exit() const;

	// Asked when the machine compiles a state. Kinds without updates answer for them as well: a script that extends one
	// may have its own.
	// Its updates come in physics frames.
	TW_QUESTION(bool, wants_physics)
	// It is updated though it has finished.
	TW_QUESTION(bool, works_after_finishing)
	// False for one that is updated only when a variable changes that it watches.
	TW_QUESTION(bool, needs_every_tick)
	TW_QUESTION(PackedStringArray, variables_to_watch)

	// The run mode means something to this kind.
	TW_QUESTION(bool, uses_run_mode)
	// It goes on after it was entered.
	TW_QUESTION(bool, repeats)

	// Asked by the editor.
	// The caption.
	TW_QUESTION(String, summary)
	// No state waits for it.
	TW_QUESTION(bool, finishes_as_it_starts)
	// For one that may never finish: how to leave its state all the same.
	TW_QUESTION(String, holds_its_state)
	TW_QUESTION(PackedStringArray, variables_read)
	TW_QUESTION(PackedStringArray, variables_written)
	TW_QUESTION(PackedStringArray, events_sent)
	// Settings that may be left empty, though they hold a name.
	TW_QUESTION(TypedArray<StringName>, optional_names)
	void suit_2d();
	String live_words(TWMachine *p_machine) const;
	String shown_summary() const;

	// Copies the machine's variables into the settings that are read from them.
	void read_variables(TWMachine *p_machine);
	// For an update, which other machines may just have had of the same action.
	void read_variables_again(TWMachine *p_machine);
	// The settings hold another machine's values, or none.
	bool must_read_for(uint64_t p_machine_id) const { return reading.must_read_for(p_machine_id); }
	bool reads_variables() const { return reading.is_needed(); }
	// The value typed in beside the setting counts, not a variable's.
	bool is_typed_in(const StringName &p_setting) const { return !reading.named().has(p_setting); }
	// What was typed in beside the settings that a variable has replaced since. Shared, not copied.
	Dictionary get_typed_in() const { return reading.typed_in; }
	// Made once: what changes later in the settings doesn't change it.
	TypedArray<StringName> variables_used() const;

	virtual void enter_default(TWMachine *p_machine, int32_t p_index);
	virtual void update_default(TWMachine *p_machine, int32_t p_index, double p_delta);
	virtual void exit_default(TWMachine *p_machine, int32_t p_index);
	virtual String summary_default() const;
	virtual bool wants_physics_default() const { return false; }
	virtual bool uses_run_mode_default() const;
	virtual bool finishes_as_it_starts_default() const;
	virtual bool works_after_finishing_default() const;
	virtual bool needs_every_tick_default() const { return true; }
	virtual String holds_its_state_default() const { return String(); }
	virtual bool repeats_default() const;
	// Its other settings may leave it something to do only once, whatever the run mode.
	virtual bool may_repeat() const { return true; }
	virtual PackedStringArray variables_to_watch_default() const { return PackedStringArray(); }
	virtual PackedStringArray variables_read_default() const;
	virtual PackedStringArray variables_written_default() const;
	virtual PackedStringArray events_sent_default() const;
	virtual TypedArray<StringName> optional_names_default() const { return TypedArray<StringName>(); }
	virtual void suit_2d_default();
	virtual void read_variables_default(TWMachine *p_machine);
	virtual String live_words_default(TWMachine *p_machine) const;
	virtual bool has_enter_default() const;
	virtual bool has_update_default() const;
	virtual bool has_exit_default() const;

	// For what it does to the game, which nothing in the scene tells of: a saved scene has it done anew.
	virtual bool begins_anew(TWMachineBase *p_machine) const { return false; }

	// What the kind's file declares. Null for a plain action, which only a script gives something to do.
	virtual const KindRecord *kind_record() const { return nullptr; }
	// What the inspector makes of a property of any action. The kind's own rules come after.
	void apply_inspector_rules(PropertyInfo &r_property) const;
	void validate_setting(const Dictionary &p_property) const;

	// The node is the machine.
	GDVIRTUAL2(_enter, Node *, int32_t)
	GDVIRTUAL3(_update, Node *, int32_t, double)
	GDVIRTUAL2(_exit, Node *, int32_t)
	GDVIRTUAL0(_suit_2d)
	GDVIRTUAL1(_read_variables, Node *)
	GDVIRTUAL1RC(String, _live_words, Node *)

	TWMachineAction();

protected:
	static void _bind_methods();
	void _get_property_list(List<PropertyInfo> *p_list) const;
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;

private:
	int32_t run_mode = ONCE;
	SettingsFromVariables reading;
	mutable TypedArray<StringName> used;
	mutable bool used_is_known = false;
	// A loaded run mode that waits for the script, whose own start value would replace it.
	int32_t parked_run_mode = -1;

	void take_run_mode_of_script();
	void restore_run_mode();
};

} // namespace godot

VARIANT_ENUM_CAST(TWMachineAction::RunMode);
