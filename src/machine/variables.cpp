#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/stack.hpp"
#include "base/values.hpp"
#include "debugger.hpp"
#include "interpreter.hpp"

#include <godot_cpp/classes/scene_tree.hpp>

#include <cmath>
#include <utility>

using namespace godot;
using namespace godot::running;

// A write, in order: the value is made what the variable takes, stored, told to the actions that watch the variable,
// and what it limits in turn is limited again. Then it is told to the other machines that follow a global variable.

// Two variables may be each other's limits, and an action may write what it watches.
static const uint32_t most_limits_in_a_row = 8;
static const uint32_t most_tellings_in_a_row = 50;

static bool can_be_limited(const Variant &p_value) {
	return is_int_or_float(p_value);
}

static Variant::Type type_of(const VariableTable::Rules &p_rules, const Variant *p_held) {
	return p_rules.type == Variant::NIL && p_held ? p_held->get_type() : Variant::Type(p_rules.type);
}

// Reading.

const Variant *TWMachineBase::find_value(const StringName &variable_name) const {
	if (!interpreter->has_value_table) {
		const Dictionary &values = interpreter->early_values();
		return values.has(variable_name) ? &values[variable_name] : nullptr;
	}
	VariableTable::Variable *variable = interpreter->values.find(variable_name);
	return variable ? &interpreter->value_in(variable_name, *variable) : nullptr;
}

// Of a global variable each machine has what its own limits and type make of the common value.
const Variant &Interpreter::value_in(const StringName &p_name, VariableTable::Variable &r_variable) {
	if (values.has_own_value(r_variable)) {
		return r_variable.value;
	}
	const GlobalValue &global = *values.global_of(r_variable);
	const VariableTable::Rules rules = rules_of(p_name, &r_variable);
	if (!rules.is_limited && (rules.type == Variant::NIL || rules.type == global.value.get_type())) {
		return global.value;
	}
	// First, as two variables may be each other's limits.
	values.keep_own_value(r_variable);
	r_variable.value = machine->_within_limits(p_name, global.value);
	return r_variable.value;
}

Variant TWMachineBase::get_value(const StringName &variable_name, const Variant &fallback) const {
	const Variant *value = find_value(variable_name);
	return value ? *value : fallback;
}

bool TWMachineBase::has_value(const StringName &variable_name) const {
	return find_value(variable_name);
}

bool TWMachineBase::has_variables() const {
	return interpreter->has_value_table || is_about_to_start();
}

// Before the machine begins.
Dictionary &Interpreter::early_values() {
	machine->give_first_values();
	return values_before_begin;
}

// Rules.

VariableTable::Rules Interpreter::rules_of(const StringName &p_name) {
	if (!has_value_table) {
		machine->give_first_values();
	}
	return rules_of(p_name, values.find(p_name));
}

VariableTable::Rules Interpreter::rules_of(const StringName &p_name, VariableTable::Variable *p_variable) const {
	if (p_variable && p_variable->rules) {
		return *p_variable->rules;
	}
	const auto is_in = [&](const Dictionary &table) { return !table.is_empty() && table.has(p_name); };
	const DesignFacts *limits = machine->limits_from.get();
	const DesignFacts *shares = machine->shares_from.get();
	const VariableTable::Rules rules = { limits && is_in(limits->limits), limits && is_in(limits->limited_by),
		shares && is_in(shares->shares), uint8_t(limits ? limits->type_of(p_name) : Variant::NIL) };
	if (p_variable) {
		p_variable->rules = rules;
	}
	return rules;
}

void TWMachineBase::rules_have_changed() {
	interpreter->stop_sharing();
	interpreter->values.each([](const StringName &, VariableTable::Variable &variable) { variable.rules.reset(); });
	interpreter->share_values();
}

// Limits.

Variant TWMachineBase::_limit_value(const Variant &bound) const {
	const Variant *limit = bound.get_type() == Variant::NIL || can_be_limited(bound) ? &bound : find_value(bound);
	return limit && can_be_limited(*limit) ? Variant(double(*limit)) : Variant();
}

Array TWMachineBase::limits_of(const StringName &variable_name) const {
	if (!interpreter->rules_of(variable_name).is_limited) {
		return Array::make(Variant(), Variant());
	}
	const Array bounds = limits_from->limits[variable_name];
	return Array::make(_limit_value(bounds[0]), _limit_value(bounds[1]));
}

Variant TWMachineBase::_within_limits(const StringName &variable_name, const Variant &given) const {
	const VariableTable::Rules rules = interpreter->rules_of(variable_name);
	const Variant value = as_variable_takes(type_of(rules, find_value(variable_name)), given);
	if (!rules.is_limited || !can_be_limited(value)) {
		return value;
	}
	const Array bounds = limits_from->limits[variable_name];
	const Variant lower = _limit_value(bounds[0]);
	const Variant upper = _limit_value(bounds[1]);
	const bool is_whole = value.get_type() == Variant::INT;
	double number = value;
	// A whole number stays one, on the right side of its limit. Where the limits cross, the upper one counts.
	if (lower.get_type() != Variant::NIL && number < double(lower)) {
		number = is_whole ? std::ceil(double(lower)) : double(lower);
	}
	if (upper.get_type() != Variant::NIL && number > double(upper)) {
		number = is_whole ? std::floor(double(upper)) : double(upper);
	}
	if (is_whole) {
		return number == double(value) ? value : Variant(to_whole(number));
	}
	return Math::is_equal_approx(number, double(value)) ? value : Variant(number);
}

// What the machine makes of a global value stays its own once it was read.
static void take_up(const TWMachineBase &p_machine, const StringName &p_name) {
	p_machine.find_value(p_name);
}

// Before the variable is written: a global value that lies within the old limit and not within the new one changes for
// all machines.
void Interpreter::take_up_dependents(const StringName &p_name) {
	if (rules_of(p_name).limits_others) {
		for (const Variant &dependent : Array(machine->limits_from->limited_by[p_name])) {
			take_up(*machine, dependent);
		}
	}
}

void Interpreter::limit_dependents(const StringName &p_name, bool p_has_changed) {
	if (!machine || !rules_of(p_name).limits_others || limit_depth == most_limits_in_a_row) {
		return;
	}
	limit_depth++;
	const Array dependents = machine->limits_from->limited_by[p_name];
	for (int64_t i = 0; i < dependents.size() && machine; i++) {
		const StringName dependent = dependents[i];
		if (!machine->has_value(dependent)) {
			continue;
		}
		if (p_has_changed && rules_of(dependent).is_shared) {
			GlobalValue::of(dependent).is_news_to_some = true;
		}
		const Variant limited = machine->_within_limits(dependent, machine->get_value(dependent));
		if (!holds(dependent, limited)) {
			write_and_share(dependent, limited);
		} else if (p_has_changed && machine->_core_watches(dependent)) {
			// Whoever shows a variable may show how far it goes.
			tell_of_write(dependent);
		}
	}
	limit_depth--;
}

// Writing.

// The caller's name may be a setting, which changes when those who are told run the same action.
static StringName own_name(const StringName &p_name) {
	return p_name;
}

void TWMachineBase::replace_value(const StringName &variable_name, const Variant &value) {
	if (interpreter->lent) {
		interpreter->lent->erase(variable_name);
	}
	set_value(variable_name, value);
}

void TWMachineBase::set_value(const StringName &variable_name, const Variant &value) {
	AtWork work(*interpreter);
	if (work->write_in_place(variable_name, value) || work->settled.has(variable_name)) {
		return;
	}
	work->write_and_share(own_name(variable_name), _within_limits(variable_name, value));
}

void TWMachineBase::_write(const StringName &variable_name, const Variant &value, bool limited) {
	AtWork(*interpreter)->write(variable_name, limited ? value : _within_limits(variable_name, value));
}

void TWMachineBase::_share(const StringName &variable_name, const Variant &value) {
	GlobalValue::of(variable_name).write(variable_name, value);
}

// Null for a variable that is new, is settled or whose change concerns other variables or machines.
VariableTable::Variable *Interpreter::find_own(const StringName &p_name) {
	VariableTable::Variable *variable = values.find(p_name);
	const bool is_free = watching_runs == 0 || !settled.has(p_name);
	return variable && is_free && !rules_of(p_name, variable).any() ? variable : nullptr;
}

void Interpreter::note_written(const StringName &p_name, bool p_is_news) {
	note_values_changed();
	if (const CompiledActions::Watched *watched = p_is_news ? find_watched(p_name) : nullptr) {
		// The caller's name may be a setting, which changes when those who are told run the same action.
		tell_of_write(watched->variable.get());
	}
}

bool TWMachineBase::add_to(const StringName &variable_name, double added) {
	AtWork work(*interpreter);
	VariableTable::Variable *variable = work->find_own(variable_name);
	// One that is declared as whole takes a whole sum as that.
	if (!variable || variable->value.get_type() != Variant::FLOAT || variable->rules->type == Variant::INT) {
		return false;
	}
	double &number = fraction_in(variable->value);
	const double before = std::exchange(number, number + added);
	work->note_written(variable_name, number != before);
	return true;
}

// False, with nothing done, for a variable that is new or whose change concerns other variables or machines.
bool Interpreter::write_in_place(const StringName &p_name, const Variant &p_value) {
	VariableTable::Variable *variable = find_own(p_name);
	if (!variable) {
		return false;
	}
	const Variant::Type type = type_of(*variable->rules, &variable->value);
	std::optional<Variant> fitted;
	if (p_value.get_type() != type) {
		fitted = as_variable_takes(type, p_value);
	}
	const Variant &value = fitted ? *fitted : p_value;
	const bool is_news = watching_runs > 0 && !is_just(variable->value, value);
	variable->write(value);
	note_written(p_name, is_news);
	return true;
}

// The value is within its limits.
void Interpreter::write(const StringName &p_name, const Variant &p_value, Watchers p_watchers) {
	const bool is_watched = p_watchers == TELL_WATCHERS && machine->_core_watches(p_name);
	const bool has_changed = (is_watched || rules_of(p_name).limits_others) && !holds(p_name, p_value);
	take_up_dependents(p_name);
	if (has_value_table) {
		values.write(p_name, p_value);
	} else {
		early_values()[p_name] = p_value;
		if (machine->is_about_to_start()) {
			written_before_begin[p_name] = p_value;
		}
	}
	note_values_changed();
	if (is_watched && has_changed) {
		tell_of_write(p_name);
	}
	limit_dependents(p_name, has_changed);
}

void Interpreter::tell_of_write(const StringName &p_name) {
	if (is_on_hold()) {
		hold_write(p_name);
	} else {
		tell_watchers(p_name);
	}
}

void Interpreter::write_and_share(const StringName &p_name, const Variant &p_value, Watchers p_watchers) {
	if (!rules_of(p_name).is_shared) {
		write(p_name, p_value, p_watchers);
		return;
	}
	if (!has_value_table) {
		early_values()[p_name] = p_value;
	}
	note_values_changed();
	GlobalValue::of(p_name).write(p_name, p_value, this, p_watchers);
}

bool Interpreter::holds(const StringName &p_name, const Variant &p_value) const {
	const Variant *value = machine->find_value(p_name);
	return value && is_just(*value, p_value);
}

bool TWMachineBase::_core_store_value(const StringName &variable_name, const Variant &value) {
	AtWork work(*interpreter);
	const bool changed = !work->holds(variable_name, value);
	work->write_and_share(variable_name, value, SKIP_WATCHERS);
	return changed;
}

void TWMachineBase::_core_reset_values(const Dictionary &values) {
	interpreter->stop_sharing();
	interpreter->has_value_table = false;
	interpreter->values.clear();
	interpreter->values_before_begin = values;
}

void TWMachineBase::_core_note_given() {
	interpreter->given_before_begin = std::make_unique<Dictionary>(interpreter->values_before_begin.duplicate(true));
}

void TWMachineBase::_core_note_changed_lists() {
	const std::unique_ptr<Dictionary> given = std::move(interpreter->given_before_begin);
	if (!given) {
		return;
	}
	const Array names = given->keys();
	for (const Variant &name : names) {
		const Variant now = interpreter->values_before_begin.get(name, Variant());
		if (now.get_type() >= Variant::DICTIONARY && now != (*given)[name]) {
			interpreter->written_before_begin[StringName(name)] = now;
		}
	}
}

void TWMachineBase::_core_write_again() {
	for (const KeyValue<StringName, Variant> &written : NameMap<Variant>(interpreter->written_before_begin)) {
		// Others may have written a shared one since.
		if (!interpreter->rules_of(written.key).is_shared) {
			_write(written.key, written.value);
		}
	}
}

void Interpreter::fill_values(const Dictionary &p_values) {
	written_before_begin.clear();
	stop_sharing();
	values.fill(p_values);
	has_value_table = true;
	share_values();
}

bool TWMachineBase::_core_has_value_table() const {
	return interpreter->has_value_table;
}

Dictionary TWMachineBase::_core_values_snapshot() const {
	TypedDictionary<StringName, Variant> snapshot;
	interpreter->values.each([&](const StringName &name, VariableTable::Variable &variable) {
		snapshot[name] = interpreter->value_in(name, variable);
	});
	snapshot.make_read_only();
	return snapshot;
}

// Global variables.

void Interpreter::share_values() {
	if (!has_value_table || !machine->shares_from) {
		return;
	}
	for (const StringName &name : machine->shares_from->global_variables) {
		if (VariableTable::Variable *variable = values.find(name)) {
			values.share(*variable, GlobalValue::of(name));
			if (rules_of(name, variable).limits_others) {
				follow(name);
			}
		}
	}
	each_run(root, [&](Run &run) { follow_watched(run); });
}

void Interpreter::stop_sharing() {
	values.each([&](const StringName &name, VariableTable::Variable &variable) {
		if (GlobalValue *global = values.global_of(variable)) {
			global->followers.erase(machine->id());
			const Variant last = value_in(name, variable);
			variable.value = last;
		}
	});
	values.stop_sharing();
}

void Interpreter::follow(const StringName &p_name) {
	const VariableTable::Variable *variable = values.find(p_name);
	if (GlobalValue *global = variable ? values.global_of(*variable) : nullptr) {
		global->followers[machine->id()].interpreter = this;
	}
}

void Interpreter::follow_watched(const Run &p_run) {
	for (const CompiledActions::Watched &watched : p_run.actions->watched) {
		follow(watched.variable.get());
		follow_node_in(watched.variable.get());
	}
}

// A node that is freed leaves its variable without a word. It leaves the tree before that, so the news waits for the
// next frame. One that stands outside is looked after every frame.
void Interpreter::follow_node_in(const StringName &p_name) {
	const Variant *held = machine->find_value(p_name);
	Node *node = held && held->get_type() == Variant::OBJECT ? as_node(*held) : nullptr;
	if (!node || awaited_nodes.has({ p_name, node->get_instance_id() })) {
		return;
	}
	const bool is_inside = node->is_inside_tree();
	Object *teller = is_inside ? static_cast<Object *>(node) : machine->tree_around(machine);
	if (!teller) {
		return;
	}
	const AwaitedNode awaited = { p_name, node->get_instance_id() };
	awaited_nodes.push_back(awaited);
	teller->connect(is_inside ? TW_NAME("tree_exited") : TW_NAME("process_frame"),
			late_call(machine, "TWMachine: look after a node",
					[awaited](TWMachineBase *later, const LateArguments &) {
						AtWork(*later->interpreter)->look_after(awaited);
					}),
			Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
}

// Only who watches this variable is told, as others may show what the player has changed since.
void Interpreter::look_after(const AwaitedNode &p_awaited) {
	awaited_nodes.erase(p_awaited);
	const StringName &name = p_awaited.variable;
	const Variant *held = machine->_core_watches(name) ? machine->find_value(name) : nullptr;
	if (held && held->get_type() == Variant::OBJECT && holds_nothing(*held)) {
		tell_of_write(name);
	} else if (held) {
		follow_node_in(name);
	}
}

bool Interpreter::follows(const StringName &p_name) {
	return machine->_core_watches(p_name) || rules_of(p_name).limits_others;
}

void Interpreter::hear_of(const StringName &p_name, Watchers p_watchers) {
	if (p_watchers == TELL_WATCHERS && machine->_core_watches(p_name)) {
		tell_of_write(p_name);
	}
	limit_dependents(p_name, true);
}

// The editor's report.

// One report at the end of the frame, whatever was written in it. The machine's own tick can't be relied on for that:
// it may get no more frames, or only the other kind.
void Interpreter::note_values_changed() {
	if (DebuggerLink::is_active() && !values_changed) {
		values_changed = true;
		machine->call_deferred(TW_NAME("_send_changed_values"));
	}
}

void TWMachineBase::_core_mark_values_changed() {
	interpreter->note_values_changed();
}

void TWMachineBase::_send_changed_values() {
	if (std::exchange(interpreter->values_changed, false)) {
		_report_values();
	}
}

// Watchers: actions that want to be updated when a variable changes, instead of every frame.

void Interpreter::tell_watchers(const StringName &p_name, int64_t p_newest) {
	if (watching_runs == 0 || stack_used() > stack_for_events) {
		return;
	}
	// Whoever is told may write the variable in turn, and all are told of that first. Those who can't agree would go on
	// for ever, or until the stack is full. So in the end it stays as it is, and all hear of that.
	if ((tell_depth >= most_tellings_in_a_row || stack_used() > stack_for_changes) && !settled.has(p_name)) {
		settled.push_back(p_name);
		if (rules_of(p_name).is_shared) {
			GlobalValue::of(p_name).settle();
		}
	}
	tell_depth++;
	follow_node_in(p_name);
	RunWalk runs;
	each_watching([&](Run &run) { runs.push_back(&run); });
	for (uint32_t i = 0; i < runs.size(); i++) {
		Run &run = runs[i];
		const CompiledActions::Watched *watched = run.actions->find_watched(p_name);
		if (!watched || run.serial > p_newest) {
			continue;
		}
		CurrentRun now(*this, &run);
		for (const uint32_t index : watched->by) {
			const CompiledAction &action = run.actions->slots[index];
			ActionSlot &slot = run.slots[index];
			const bool was_finished = slot.finished;
			if (!run.live || !slot.entered || (was_finished && !action.works_after_finishing) || action.is_disabled()) {
				continue;
			}
			update_slot(run, index, 0.0);
			if (slot.finished && !was_finished) {
				after_finish(run, index, frame_now());
			}
		}
	}
	if (--tell_depth == 0) {
		settled.clear();
	}
}

void Interpreter::tell_every_watcher() {
	LocalVector<StringName> names;
	each_run(root, [&](Run &run) {
		for (const CompiledActions::Watched &watched : run.actions->watched) {
			if (!names.has(watched.variable.get())) {
				names.push_back(watched.variable.get());
			}
		}
	});
	for (const StringName &name : names) {
		if (running && !is_on_hold()) {
			tell_watchers(name);
		}
	}
}

void Interpreter::hold_write(const StringName &p_name) {
	if (!held_writes.has(p_name)) {
		held_writes.push_back(p_name);
	}
}

void Interpreter::tell_held_writes() {
	const LocalVector<StringName> names(held_writes);
	held_writes.clear();
	for (const StringName &name : names) {
		if (running && !is_on_hold()) {
			tell_watchers(name);
		}
	}
}

const CompiledActions::Watched *Interpreter::find_watched(const StringName &p_name) const {
	const CompiledActions::Watched *found = nullptr;
	each_watching([&](Run &run) { found = found ? found : run.actions->find_watched(p_name); });
	return found;
}

bool TWMachineBase::_core_is_watching() const {
	return interpreter->watching_runs > 0;
}

bool TWMachineBase::_core_watches(const StringName &variable) const {
	return interpreter->find_watched(variable);
}

bool TWMachineBase::_core_holding_writes() const {
	return interpreter->is_on_hold();
}

void TWMachineBase::_core_hold_write(const StringName &variable) {
	interpreter->hold_write(variable);
}

void TWMachineBase::_tell_watchers(const StringName &variable) {
	AtWork(*interpreter)->tell_watchers(variable);
}

void TWMachineBase::_tell_every_watcher() {
	AtWork(*interpreter)->tell_every_watcher();
}

void TWMachineBase::_tell_pending_watchers() {
	AtWork(*interpreter)->tell_held_writes();
}
