/*
 * Runs an action's operations by letting its script answer first, and falls back on the functions
 * in the kind's record. The questions take the same path, and their defaults weigh the run mode
 * against how the record says the kind ends. Variables reach the settings through reading, which
 * also holds the last machine read. The rest serves the editor and saved files: extra properties
 * carry what a plain save would lose, signals settle the run mode once a script arrives, and one
 * set of rules shapes the inspector.
 */
#include "action.hpp"

#include "base/property_records.hpp"
#include "editor/caption.hpp"
#include "hooks.hpp"
#include "kind/kind.hpp"
#include "twins.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;

TWMachineAction::TWMachineAction() {
	// The editor runs only @tool scripts. Of any other it would show and save a run mode that nobody chose.
	if (Engine::get_singleton()->is_editor_hint()) {
		connect("script_changed", callable_mp(this, &TWMachineAction::take_run_mode_of_script));
	}
}

void TWMachineAction::set_run_mode(int32_t p_mode) {
	const InspectorRows rows(this);
	run_mode = p_mode;
}

void TWMachineAction::enter(TWMachine *p_machine, int32_t p_index) {
	// True only when a script's hook was called, and then the kind's own work is left out: a
	// script that wants both calls enter_default itself. update and exit keep the same rule.
	if (!GDVIRTUAL_CALL(_enter, p_machine, p_index)) {
		enter_default(p_machine, p_index);
	}
}

void TWMachineAction::update(TWMachine *p_machine, int32_t p_index, double p_delta) {
	if (!GDVIRTUAL_CALL(_update, p_machine, p_index, p_delta)) {
		update_default(p_machine, p_index, p_delta);
	}
}

void TWMachineAction::exit(TWMachine *p_machine, int32_t p_index) {
	if (!GDVIRTUAL_CALL(_exit, p_machine, p_index)) {
		exit_default(p_machine, p_index);
	}
}

bool TWMachineAction::has_enter() const {
	return GDVIRTUAL_IS_OVERRIDDEN(_enter) || has_enter_default();
}

bool TWMachineAction::has_update() const {
	return GDVIRTUAL_IS_OVERRIDDEN(_update) || has_update_default();
}

bool TWMachineAction::has_exit() const {
	return GDVIRTUAL_IS_OVERRIDDEN(_exit) || has_exit_default();
}

String TWMachineAction::live_words(TWMachine *p_machine) const {
	TW_ASK_SCRIPT(String, live_words, p_machine);
}

void TWMachineAction::suit_2d() {
	if (!GDVIRTUAL_CALL(_suit_2d)) {
		suit_2d_default();
	}
}

void TWMachineAction::read_variables(TWMachine *p_machine) {
	// A script that has its say in the reading may free the machine.
	const uint64_t reader = p_machine ? p_machine->id() : 0;
	if (!GDVIRTUAL_CALL(_read_variables, p_machine)) {
		read_variables_default(p_machine);
	}
	// Set last, and after a script's own reading too, so that the settings are known to hold this
	// machine's values. With no machine it is 0.
	reading.reader = reader;
}

void TWMachineAction::read_variables_again(TWMachine *p_machine) {
	if (!reading.read_again(this, p_machine)) {
		read_variables(p_machine);
	}
}

String TWMachineAction::shown_summary() const {
	return shown_line(const_cast<TWMachineAction *>(this));
}

TypedArray<StringName> TWMachineAction::variables_used() const {
	if (!used_is_known) {
		// The flag, not the list's length, tells that the work is done, since an action may use no
		// variables at all. Raised first, it also keeps a call that comes back here during the
		// search from starting it again.
		used_is_known = true;
		used = variables_used_by(this, reading.named());
	}
	// A copy, since arrays in Godot are shared: a caller that appended to this one would change
	// later answers.
	return used.duplicate();
}

// What the kind does. The machine calls it directly; this is the way for scripts that extend the kind.

void TWMachineAction::enter_default(TWMachine *p_machine, int32_t p_index) {
	if (p_machine && kind_record() && kind_record()->enter) {
		kind_record()->enter(p_machine, this, p_index);
	}
}

void TWMachineAction::update_default(TWMachine *p_machine, int32_t p_index, double p_delta) {
	if (p_machine && kind_record() && kind_record()->update) {
		kind_record()->update(p_machine, this, p_index, p_delta);
	}
}

void TWMachineAction::exit_default(TWMachine *p_machine, int32_t p_index) {
	if (p_machine && kind_record() && kind_record()->exit) {
		kind_record()->exit(p_machine, this, p_index);
	}
}

bool TWMachineAction::has_enter_default() const {
	return kind_record() && kind_record()->enter;
}

bool TWMachineAction::has_update_default() const {
	return kind_record() && kind_record()->update;
}

bool TWMachineAction::has_exit_default() const {
	return kind_record() && kind_record()->exit;
}

String TWMachineAction::summary_default() const {
	return const_cast<TWMachineAction *>(this)->to_string();
}

bool TWMachineAction::uses_run_mode_default() const {
	return !kind_record() || kind_record()->ends == KindRecord::BY_RUN_MODE;
}

bool TWMachineAction::finishes_as_it_starts_default() const {
	const KindRecord *kind = kind_record();
	// With BY_RUN_MODE the answer turns on repeats(), not on the mode alone: Every Frame in a kind
	// whose may_repeat() is false still finishes at once. An action without a record answers
	// false.
	return kind && (kind->ends == KindRecord::AS_IT_STARTS || (kind->ends == KindRecord::BY_RUN_MODE && !repeats()));
}

bool TWMachineAction::works_after_finishing_default() const {
	return !uses_run_mode() || repeats();
}

bool TWMachineAction::repeats_default() const {
	return run_mode == EVERY_FRAME && uses_run_mode() && may_repeat();
}

PackedStringArray TWMachineAction::variables_read_default() const {
	return variables_read_by(this);
}

PackedStringArray TWMachineAction::variables_written_default() const {
	return variables_written_by(this);
}

PackedStringArray TWMachineAction::events_sent_default() const {
	return events_sent_by(this);
}

void TWMachineAction::suit_2d_default() {
	suit_settings_2d(this);
}

void TWMachineAction::read_variables_default(TWMachine *p_machine) {
	reading.read(this, kind_record(), p_machine);
}

String TWMachineAction::live_words_default(TWMachine *p_machine) const {
	constexpr int64_t most = 3;
	PackedStringArray words;
	const TypedArray<StringName> names = variables_used();
	// The limit counts words, not names: of five variables whose second has no value, the first,
	// third and fourth are shown. A null machine skips the loop and gives an empty text.
	for (int64_t i = 0; p_machine && i < names.size() && words.size() < most; i++) {
		if (p_machine->has_value(names[i])) {
			words.push_back(vformat("%s = %s", names[i], said(p_machine->get_value(names[i]))));
		}
	}
	return String(", ").join(words);
}

// A saved file leaves out what equals the value that a setting starts with, and a whole 1 equals the 1.0 of Set
// Variable. So the action says that it was whole. Null for a kind that has no such setting.
static const SettingRecord *fraction_of_any_type(const KindRecord *p_kind) {
	for (size_t i = 0; p_kind && i < p_kind->settings.size(); i++) {
		if (p_kind->settings[i].takes_any_type && p_kind->settings[i].property.type == Variant::FLOAT) {
			return &p_kind->settings[i];
		}
	}
	return nullptr;
}

static bool is_whole_start_value(const TWMachineAction *p_action, const StringName &p_setting) {
	const Variant value = p_action->get(p_setting);
	// With a start value of 1.0 only a whole 1 passes. 1.0 fails by its type, and 2 differs from
	// the start value, so it is saved anyway.
	return value.get_type() == Variant::INT &&
			same_value(value,
					ClassDBSingleton::get_singleton()->class_get_property_default_value(
							p_action->get_class(), p_setting));
}

// A script sets its own start value of the run mode as it is attached, which is after the saved one was loaded. For
// scripts that start with Every Frame the mode is therefore saved a second time, and put back once the script is there.

void TWMachineAction::_get_property_list(List<PropertyInfo> *p_list) const {
	const Variant kind = kind_of(this);
	list_twins(kind, p_list);
	if (kind.get_type() == Variant::OBJECT && starting_run_mode(kind) != ONCE) {
		p_list->push_back(PropertyInfo(Variant::INT, "run_mode_saved", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_STORAGE));
	}
	const SettingRecord *fraction = fraction_of_any_type(kind_record());
	if (fraction && is_whole_start_value(this, fraction->property.name)) {
		p_list->push_back(PropertyInfo(Variant::BOOL, "whole_number", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_STORAGE));
	}
}

bool TWMachineAction::_get(const StringName &p_name, Variant &r_value) const {
	if (p_name == TW_NAME("run_mode_saved")) {
		r_value = run_mode;
		return true;
	}
	if (p_name == TW_NAME("whole_number")) {
		r_value = true;
		return fraction_of_any_type(kind_record());
	}
	return get_twin(this, reading.named(), p_name, r_value);
}

bool TWMachineAction::_set(const StringName &p_name, const Variant &p_value) {
	// Many a setting is only called like a twin.
	if (is_twin_name(p_name) && !setting_behind(kind_of(this), p_name).is_empty()) {
		const InspectorRows rows(this);
		return set_twin(this, reading.share_named(), p_name, p_value);
	}
	const SettingRecord *fraction = p_name == TW_NAME("whole_number") ? fraction_of_any_type(kind_record()) : nullptr;
	// The flag's own value isn't read. The setting was left out of the file and still holds its
	// start value, say 1.0, which becomes the whole 1 here.
	if (fraction) {
		set(fraction->property.name, whole_part(get(fraction->property.name)));
		return true;
	}
	if (p_name != TW_NAME("run_mode_saved")) {
		return has_lost_its_resources(p_value);
	}
	// Any number above 0 becomes EVERY_FRAME and the others ONCE, so a parked mode is 0 or 1 and
	// can't be taken for the -1 that means nothing is parked.
	run_mode = int64_t(p_value) > 0 ? EVERY_FRAME : ONCE;
	// Only a plain action that has no script yet has to wait. For the others the mode just set
	// stands.
	if (holds_nothing(get_script()) && get_class() == "TWMachineAction") {
		parked_run_mode = run_mode;
		const Callable restore = callable_mp(this, &TWMachineAction::restore_run_mode);
		// Connecting the same callable twice is an error in Godot, and this property may be set
		// again before a script comes.
		if (!is_connected("script_changed", restore)) {
			connect("script_changed", restore, CONNECT_ONE_SHOT);
		}
	}
	return true;
}

void TWMachineAction::take_run_mode_of_script() {
	// In the editor this was connected in the constructor, before restore_run_mode, and signals
	// are delivered in that order: a saved mode is put back after this and wins. A script that
	// starts with ONCE leaves the mode as it is.
	if (const int32_t own = starting_run_mode(kind_of(this)); own != ONCE) {
		run_mode = own;
	}
}

void TWMachineAction::restore_run_mode() {
	if (parked_run_mode >= 0) {
		run_mode = parked_run_mode;
		parked_run_mode = -1;
	}
}

void TWMachineAction::apply_inspector_rules(PropertyInfo &r_property) const {
	// Asked for every property of every action of a scene that is saved.
	const Ref<Script> script = get_script();
	const KindRecord *kind = script.is_null() ? kind_record() : record_of_class(script->get_global_name());
	const SettingRecord *setting = kind ? kind->setting(r_property.name) : nullptr;
	// The first rule that fits wins. No setting is hidden for being 2D or 3D until it is known
	// which of them is shown.
	if (setting && shown_on_2d_known() && (shown_on_2d(this) ? setting->only_in_3d : setting->only_in_2d)) {
		hide_from_inspector(r_property);
	} else if (is_plumbing(r_property.name) || r_property.name == TW_NAME("from_variables")) {
		hide_from_inspector(r_property);
	} else if (r_property.name == TW_NAME("run_mode") && !uses_run_mode()) {
		// Storage alone takes the mode out of the inspector but still saves it.
		r_property.usage = PROPERTY_USAGE_STORAGE;
	} else if (is_any_type_setting(kind_record(), script, r_property.name)) {
		// Type nil together with this flag is how Godot marks a property that takes a value of any
		// type.
		r_property.type = Variant::NIL;
		r_property.usage |= PROPERTY_USAGE_NIL_IS_VARIANT;
	} else if (r_property.hint == PROPERTY_HINT_LAYERS_3D_PHYSICS && shown_on_2d(this)) {
		r_property.hint = PROPERTY_HINT_LAYERS_2D_PHYSICS;
	}
}

void TWMachineAction::validate_setting(const Dictionary &p_property) const {
	validate_dictionary(p_property, [this](PropertyInfo &property) { apply_inspector_rules(property); });
}

void TWMachineAction::_validate_property(PropertyInfo &p_property) const {
	apply_inspector_rules(p_property);
	if (const KindRecord *kind = kind_record()) {
		kind->hide_unused(this, p_property);
	}
}

String TWMachineAction::_to_string() const {
	if (!display_name.is_empty()) {
		return display_name;
	}
	const Ref<Script> script = get_script();
	// A script action_play_sound.gd gives "Play Sound". Without a script, "action" lacks the
	// prefix and gives "Action".
	const String name = script.is_valid() ? script->get_path().get_file().get_basename() : String("action");
	return name.trim_prefix("action_").capitalize();
}
