/*
 * Ties a machine's run to the life of its node: entering the tree joins the scene, becoming ready
 * finds the target and starts or resumes, and leaving lets go of the run unless the node is only
 * being moved. A start gathers first values, hands them with the state map to the base class,
 * connects the system events and then enters the first state. A start that can't happen yet is
 * kept as a flag, which later notifications take up. Starting, resuming and moving can free the
 * machine, so handles or instance ids are checked afterwards.
 */
#include "machine.hpp"

#include "base/addon_scripts.hpp"
#include "base/carried.hpp"
#include "base/heard_from_above.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/node_paths.hpp"
#include "base/values.hpp"
#include "debugger.hpp"
#include "design/walk.hpp"
#include "game_clock.hpp"
#include "global_value.hpp"
#include "timed_stats.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

// Each design is shown once what it will need, before its first machine starts.
static void warm_up_for(TWMachine *p_machine, const Ref<TWMachineTemplate> &p_design) {
	HashSet<uint64_t> &warmed = SceneRegistry::get().warmed_designs;
	if (p_design.is_valid() && !warmed.has(p_design->get_instance_id())) {
		// Noted before the call, so a machine of the same design that becomes ready during the
		// warm-up doesn't begin another.
		warmed.insert(p_design->get_instance_id());
		addon::warm_up.call(TW_NAME("warm_up"), p_machine, p_design);
	}
}

// Actions ask which device the player uses, so somebody has to watch from the start. The watcher joins the root a
// little later, and until it stands there every new machine asks again.
static void watch_devices(SceneTree *p_tree) {
	uint64_t &watched_tree = SceneRegistry::get().tree_with_devices;
	if (!p_tree || watched_tree == p_tree->get_instance_id() || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	// Called for its effect alone; the answer is dropped.
	addon::devices.call(TW_NAME("last_used"), p_tree);
	NodePath &path = SceneRegistry::get().devices_path;
	if (path.is_empty()) {
		path = NodePath(String(addon::devices.constant(TW_NAME("NAME"))));
	}
	if (!path.is_empty() && p_tree->get_root()->has_node(path)) {
		// Only a watcher that stands under the root ends the asking. The tree's id is kept rather
		// than a flag, so another tree is asked anew.
		watched_tree = p_tree->get_instance_id();
	}
}

TWMachine::TWMachine() {
	_core_reset_values(values);
}

// The engine calls a script's _ready(), _process() and the like in place of ours, but always notifies us.
void TWMachine::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE:
			enter_tree();
			break;
		case NOTIFICATION_READY:
			become_ready();
			break;
		case NOTIFICATION_EXIT_TREE:
			leave_tree();
			break;
		case NOTIFICATION_ENABLED:
			// Asked again here, since being enabled isn't enough: the scene may still be waiting,
			// and then _wait_with_scene() does the start.
			if (starts_when_enabled && is_inside_tree() && !_switched_off()) {
				const HeardFromAbove news(this);
				start();
			}
			break;
		case NOTIFICATION_TRANSLATION_CHANGED:
			// Actions that watch variables have filled them into a line that has changed.
			if (_core_is_watching()) {
				callable_mp(static_cast<TWMachineBase *>(this), &TWMachineBase::_tell_every_watcher).call_deferred();
			}
			break;
		case NOTIFICATION_UNPARENTED:
			// This is a bare pointer to the parent, so it must go before the parent can.
			// get_target() then falls back on the instance id.
			parent_target = nullptr;
			break;
		case NOTIFICATION_PREDELETE:
			// It may be on its way to a new place, or have joined without being in the tree.
			_leave_the_scene();
			break;
	}
}

// Others may start, and send it events, before the engine comes to it.
void TWMachine::enter_tree() {
	// The exchange uses the flag up. A moved machine never left the scene in leave_tree(), so
	// joining again would be one time too many.
	if (std::exchange(is_being_moved, false) || is_part_of_edited_scene()) {
		return;
	}
	if (_core_has_resume_states() && !is_running()) {
		// Before it shares again: what it still holds is nobody else's business.
		take_up_global_values();
	}
	KnownPaths::watch(get_tree());
	_join_the_scene();
}

// The editor also adds scenes that aren't being edited, such as one that is dragged over its view.
bool TWMachine::wants_start() const {
	// Autostart counts only until was_ready is set, so a node that enters the tree a second time
	// doesn't start by itself. A postponed start counts at any time.
	return !_core_has_resume_states() && !is_running() && !Engine::get_singleton()->is_editor_hint() &&
			(starts_in_tree || starts_when_enabled || (autostart && !was_ready));
}

bool TWMachine::is_about_to_start() const {
	// Before the node is ready, a wish to start or states to resume are enough. Afterwards
	// become_ready() has dealt with both, and only a start that waits for the node to be enabled
	// is left.
	return !is_running() && is_inside_tree() && !is_part_of_edited_scene() &&
			(is_node_ready() ? starts_when_enabled : wants_start() || _core_has_resume_states());
}

// A callable is kept only if a start is really ahead. With a machine that runs already, or that
// nothing will start, it is called at once.
void TWMachine::once_started(const Callable &p_then) {
	if (is_about_to_start()) {
		told_early.push_back(p_then);
	} else {
		p_then.call();
	}
}

void TWMachine::become_ready() {
	if (is_part_of_edited_scene()) {
		return;
	}
	find_target();
	warm_up_for(this, design);
	// Zero, the engine's default, is taken as not set. With a process priority of 5, a physics
	// priority of 0 becomes 5, while one of 3 stays 3.
	if (get_physics_process_priority() == 0) {
		set_physics_process_priority(get_process_priority());
	}

	const bool resumes = _core_has_resume_states();
	// Must be asked before was_ready is set below, or autostart would no longer count.
	const bool starts = wants_start();
	starts_when_enabled = starts && _switched_off();
	was_ready = true;

	DebuggerLink::listen();
	DebuggerLink::machine_ready(this);
	_core_count_game_time();
	watch_devices(get_tree());

	const MachineHandle held(this);
	// While a state is still being left, the resume is only noted, and happens when that is over.
	if (resumes && _core_leaving()) {
		_core_set_resume_when_left(true);
	} else if (resumes) {
		_core_resume_now();
	} else if (is_running()) {
		// Somebody started it before it was ready. start() would stop it and begin anew, so only
		// its connections and its clock are brought up to date.
		_connect_system_events();
		process_mode_changed();
	} else if (starts && !starts_when_enabled) {
		start();
	}
	// After a start() that went through, the list is empty already. This call serves the other
	// ways, such as a resume or a machine that doesn't start at all.
	if (held.get() && !starts_when_enabled) {
		tell_what_waited();
	}
}

void TWMachine::tell_what_waited() {
	// The list is emptied before the first call, so nothing is called twice, and what a callable
	// adds goes into a fresh list.
	for (const Callable &then : std::exchange(told_early, Vector<Callable>())) {
		then.call();
	}
}

// Whether it runs on as the node is given another parent.
static bool goes_with(const Node *p_node, const TWMachine *p_machine) {
	// An idle machine, or one whose target is gone, has nothing to carry on with and gives false.
	// Otherwise the target must be the moved node or stand somewhere below it.
	Node *driven = p_machine->is_running() ? p_machine->get_target() : nullptr;
	return driven && is_or_holds(p_node, driven);
}

void TWMachine::leave_tree() {
	const Node *dropped = let_go_with(this);
	// Or-ed in, so that a flag that move_node() has set stays set. The flag lives until
	// enter_tree() or move_node() clears it.
	is_being_moved |= dropped && goes_with(dropped, this);
	if (!is_being_moved) {
		_leave_the_scene();
		_let_go();
	}
}

void TWMachine::_let_go() {
	// The engine sends the ready notification only once unless asked. become_ready() has to run
	// again when the node comes back, as it is what resumes the states let go here.
	request_ready();
	if (is_running()) {
		_core_let_go();
	}
}

void TWMachine::_resume() {
	_core_resume_now();
}

bool TWMachine::_switched_off() const {
	// A disabled node has no clock that runs with it.
	return !Engine::get_singleton()->is_editor_hint() &&
			(!running::GameClock::for_node(this, physics_tick) || _waiting_scene());
}

// The instance id of the scene that is waited for, shared by all machines. Zero means that nobody
// waits.
static uint64_t waiting_scene = 0;

Node *TWMachine::_waiting_scene() {
	return waiting_scene ? node_by_id(waiting_scene) : nullptr;
}

void TWMachine::_wait_with_scene(Node *p_scene) {
	// Written before the loop, because _switched_off() reads it: a machine would otherwise still
	// count as waiting. With a scene given, the loop has no entries, so only the call with null
	// starts anybody.
	waiting_scene = p_scene ? p_scene->get_instance_id() : 0;
	for (const Variant &entry : p_scene ? Array() : Array(machines_in_the_scene())) {
		TWMachine *machine = Object::cast_to<TWMachine>(object_in(entry));
		// Checked for each entry in turn, as the start of one machine may change or free the next.
		// A machine in a disabled branch keeps waiting for its own notification.
		if (machine && machine->starts_when_enabled && !machine->_switched_off()) {
			machine->start();
		}
	}
}

// Starts from the beginning, also when it runs already. It can return without having started:
// while a state is being left, when stopping led elsewhere, when the target can't be looked up
// yet, or when there is no first state.
void TWMachine::start() {
	if (_core_leaving()) {
		_core_want_start();
		return;
	}
	// Stopping can run scripts that free this machine or start it again. Either way this start is
	// over, and no member may be touched.
	if (is_running() && !stop_and_stay()) {
		return;
	}
	end_boosts(this);
	// Saved states would win over a fresh start: wants_start() and become_ready() both ask for
	// them first.
	_core_clear_resume_states();
	if (!get_target()) {
		// An absolute path such as /root/Level/Door can't be followed from outside the tree. The
		// wish is kept in starts_in_tree, and become_ready() starts the machine once it stands
		// there.
		if (!is_inside_tree() && target_path.is_absolute()) {
			starts_in_tree = true;
			return;
		}
		find_target();
	}
	// Both wishes are fulfilled by this start. They are cleared even if there turns out to be no
	// first state, so the machine doesn't go on waiting.
	starts_in_tree = false;
	starts_when_enabled = false;

	// Anew, though a script may have asked for them: it may also have changed what they are made from.
	take_first_values();
	// The values belong to this start alone; the next one has to take them again.
	has_first_values = false;
	if (initial_state.is_null()) {
		UtilityFunctions::push_warning(vformat("Machine on %s has no state to start in.", get_name()));
		return;
	}
	// A design brings its own limit for loops; without one it is 50.
	begin(limits_from->state_map(), physics_tick, debug_log,
			design.is_valid() ? design->get_loop_increment_limit() : int64_t(LOOP_INCREMENT_LIMIT), values);
	// From here on the interpreter's table counts, and get_values() answers with a snapshot of it.
	values.clear();
	_report_values();
	// Before the first state is entered, so that events set off by its actions are already heard.
	_connect_system_events();
	const MachineHandle held(this);
	// Moved out of the member, so what was brought along serves this start and no later one. The
	// timers can only be set going after begin().
	if (const std::unique_ptr<Dictionary> brought = std::move(carried)) {
		addon::carry_over.call(TW_NAME("start_timers"), this, *brought);
	}
	// The script may have had it go on where it was saved, and whatever that led to.
	if (held.get() && !_core_live_runs()) {
		go_to_state(initial_state);
	}
	if (held.get()) {
		tell_what_waited();
	}
}

// Fills in the variables ahead of the start, for those who want to read or change them before it.
// The setters for the design, the variables and the given values clear the flag, so a later call
// takes them anew.
void TWMachine::give_first_values() {
	if (!has_first_values && is_about_to_start()) {
		find_target();
		take_first_values();
		_core_note_given();
	}
}

// To machines that outlast a scene a value that is made anew is a new one.
static void tell_of_global(const StringName &p_name) {
	// This runs deferred, and by then the name may have been forgotten again.
	if (TWMachine::global_names().has(p_name)) {
		TWMachine::set_global_value(p_name, TWMachine::global_value(p_name));
	}
}

void TWMachine::take_first_values() {
	// Set first, so that a give_first_values() from anything called below returns at once.
	has_first_values = true;
	_core_note_changed_lists();
	_note_scene_start();
	initial_state = start_state();
	if (design.is_valid()) {
		// Lists of the design itself, not copies: own_lists() must run before they are handed to
		// anybody who could change them.
		states = design->peek_states();
		variables = design->peek_variables();
		has_borrowed_lists = true;
	}
	_register_globals();
	LocalVector<StringName> made_globals;
	fill_values(made_globals);

	// Asked first, so that the usual start without anything to carry over needn't make a claim.
	if (addon::carry_over.call(TW_NAME("is_waiting")).booleanize()) {
		const Dictionary claimed = addon::carry_over.call(TW_NAME("claim"), this);
		if (!claimed.is_empty()) {
			carried = std::make_unique<Dictionary>(claimed);
		}
	}
	// Tests the member, not the new claim: what give_first_values() has claimed is still here when
	// start() takes the values a second time, and is put in again.
	if (carried) {
		addon::carry_over.call(TW_NAME("take_in"), this, *carried);
		set_meta(addon::carry_over.constant(TW_NAME("ARRIVED_RECORD")), *carried);
	}
	_learn_limits();
	// Attributes that came along from another scene keep what they had there, so they aren't
	// started afresh.
	if (!carried) {
		start_attributes(made_globals);
	}
	// They may do anything, and this one isn't ready for that.
	for (const StringName &name : made_globals) {
		GlobalValue::of(name).begin(global_value(name));
		callable_mp_static(&tell_of_global).call_deferred(name);
	}
	_core_write_again();
}

// A live edit of one starting value sends them all. Those that have lost their resources stay what they are.
bool TWMachine::_set(const StringName &p_name, const Variant &p_value) {
	// False leaves an ordinary value to the usual setters. True, further down, says that it has
	// been dealt with, and so keeps a value without its resources from replacing a good one.
	if (!has_lost_its_resources(p_value)) {
		return false;
	}
	if (p_name == TW_NAME("starting_values")) {
		const Dictionary sent = p_value;
		Dictionary kept;
		for (const Variant &variable : sent.keys()) {
			// Chosen for each variable by itself. Sent speed 5 and a door that lost its resource,
			// while the node holds speed 3 and a whole door, it keeps speed 5 and the door it had.
			// A lost value with nothing to fall back on is left out.
			const Dictionary &source = has_lost_its_resources(sent[variable]) ? starting_values.get() : sent;
			if (source.has(variable)) {
				kept[variable] = source[variable];
			}
		}
		set_starting_values(kept);
	}
	return true;
}

// A stop also takes back a start that was still waiting, or the node would begin by itself when it
// is enabled.
void TWMachine::_core_on_stopped() {
	starts_in_tree = false;
	starts_when_enabled = false;
	_disconnect_system_events();
}

void TWMachine::_core_after_step(double p_step) {
	addon::movers.call(TW_NAME("step_machine"), this, p_step);
}

void TWMachine::_core_quest_heard(const StringName &p_event) {
	// Cleared before the call, so that an event sent from within it doesn't find the flag still
	// set.
	machine_events.quests_hear_next = false;
	addon::quests.call(TW_NAME("heard"), p_event, is_inside_tree() ? get_tree() : nullptr);
}

Array TWMachine::all_states() {
	TypedArray<TWMachineState> found;
	SeenStates seen;
	each<TWMachineState>(states, [&](TWMachineState *state) { collect_states(state, found, seen); });
	// The first state needn't stand in the list. Both walks share one record of what was seen, so
	// it doesn't appear twice if it does.
	collect_states(initial_state.ptr(), found, seen);
	return found;
}

Ref<TWMachineState> TWMachine::start_state() const {
	return design.is_valid() ? start_of(design->peek_states(), design->peek_initial_state())
							 : start_of(states, initial_state);
}

// Copies only when somebody asks, which spares machines that just run. The copy is shallow: the
// lists are the caller's to change, but the states and variables in them are still the design's.
void TWMachine::own_lists() {
	if (has_borrowed_lists) {
		states = states.duplicate();
		variables = variables.duplicate();
		has_borrowed_lists = false;
	}
}

TypedArray<TWMachineState> TWMachine::get_states() {
	own_lists();
	return states;
}

TypedArray<TWMachineVariable> TWMachine::get_variables() {
	own_lists();
	return variables;
}

// Kept here for the next start, and passed on for a run that is under way.
void TWMachine::set_physics_tick(bool p_on) {
	physics_tick = p_on;
	_core_setting(TW_NAME("physics_tick"), p_on);
}

void TWMachine::set_debug_log(bool p_on) {
	debug_log = p_on;
	_core_setting(TW_NAME("debug_log"), p_on);
}

void TWMachine::set_values(const Dictionary &p_table) {
	// The next start empties it, and it may be the read-only one that get_values() gave.
	values = unmoved(ValuesByName(p_table).duplicate());
	_core_setting(TW_NAME("values"), values);
}

Dictionary TWMachine::get_values() const {
	return _core_has_value_table() ? _core_values_snapshot() : Dictionary(values);
}

void TWMachine::set_target(Node *p_target) {
	// The id can outlive the node: a lookup then gives null instead of a dangling pointer. Zero
	// stands for no target.
	target_id = p_target ? p_target->get_instance_id() : 0;
	// Outside the tree it may just have been told that it loses its parent.
	parent_target = is_inside_tree() && p_target == get_parent() ? p_target : nullptr;
}

Node *TWMachine::look_up_target() const {
	return Object::cast_to<Node>(ObjectDB::get_instance(target_id));
}

void TWMachine::find_target() {
	set_target(target_path.is_empty() ? get_parent() : godot::node_at(this, target_path));
}

// Most paths lead to the parent.
Node *TWMachine::node_at(const NodePath &p_path) const {
	// parent_target is set only while the parent is the target, so other machines take the longer
	// way through the known paths.
	const bool is_parent = parent_target && p_path == SceneRegistry::get().parent_path;
	return is_parent ? parent_target : known_paths.at(this, p_path);
}

TWMachine *TWMachine::machine_of(Node *p_node) {
	TWMachine *machine = Object::cast_to<TWMachine>(p_node);
	if (machine || !p_node) {
		return machine;
	}
	// The usual place is tried before the children are gone through, which saves the search in
	// most scenes. If that fails, the first child that is a machine wins.
	machine = Object::cast_to<TWMachine>(p_node->get_node_or_null(SceneRegistry::get().usual_machine_path));
	for (int32_t i = 0; !machine && i < p_node->get_child_count(); i++) {
		machine = Object::cast_to<TWMachine>(p_node->get_child(i));
	}
	return machine;
}

TWMachine *TWMachine::machine_of_or_above(Node *p_node) {
	for (Node *node = p_node; node; node = node->get_parent()) {
		// A window ends the search, but not if it is the very node that was asked about.
		if (node != p_node && Object::cast_to<Window>(node)) {
			break;
		}
		if (TWMachine *machine = machine_of(node)) {
			return machine;
		}
	}
	return nullptr;
}

Machines TWMachine::machines_of(Node *p_node) {
	Machines machines;
	if (TWMachine *itself = Object::cast_to<TWMachine>(p_node)) {
		// Given by itself even when it is a part; parts are left out only when the node above them
		// is asked.
		machines.push_back(MachineHandle(itself));
	} else if (p_node) {
		for (int32_t i = 0, count = p_node->get_child_count(); i < count; i++) {
			// A part hears what the whole does.
			TWMachine *machine = Object::cast_to<TWMachine>(p_node->get_child(i));
			if (machine && !machine->is_part()) {
				machines.push_back(MachineHandle(machine));
			}
		}
	}
	return machines;
}

Machines TWMachine::machines_of_or_above(Node *p_node) {
	TWMachine *first = machine_of_or_above(p_node);
	// If Door has the machines A and B, the search from Door finds A. A isn't above Door, so all
	// machines of Door are returned. Asked about A, or about a node inside A, it returns A alone.
	// With none found, the list is empty.
	return machines_of(first && !is_or_holds(first, p_node) ? first->get_parent() : first);
}

void TWMachine::move_node(Node *p_node, Node *p_parent, bool p_keep_global_transform) {
	ERR_FAIL_NULL(p_node);
	ERR_FAIL_NULL(p_parent);
	// The last argument also finds nodes without an owner, such as those made by code. The search
	// leaves out the node itself, so that is put in front.
	Array inside = p_node->find_children("*", "TWMachine", true, false);
	inside.push_front(p_node);

	// Ids instead of pointers, as reparenting notifies scripts that may free a machine.
	LocalVector<uint64_t> moved;
	for (int64_t i = 0; i < inside.size(); i++) {
		TWMachine *machine = Object::cast_to<TWMachine>(inside[i]);
		if (machine && goes_with(p_node, machine)) {
			// Has to be set before the node leaves the tree, for leave_tree() would otherwise let
			// go of the run.
			machine->is_being_moved = true;
			moved.push_back(machine->get_instance_id());
		}
	}
	p_node->reparent(p_parent, p_keep_global_transform);
	for (uint64_t id : moved) {
		if (TWMachine *machine = Object::cast_to<TWMachine>(ObjectDB::get_instance(id))) {
			// enter_tree() has cleared it already, unless the node didn't end up in a tree. A flag
			// left behind would make the next entry skip joining the scene.
			machine->is_being_moved = false;
			// Its new branch may be disabled, or run while the game is paused.
			machine->process_mode_changed();
		}
	}
}

void TWMachine::broadcast_event(const StringName &p_group, const StringName &p_event, const Variant &p_data) {
	if (is_empty(p_event)) {
		return;
	}
	// All listeners are gathered before the first one hears anything, so an event that changes the
	// group doesn't change who gets it.
	Machines listeners;
	const Array nodes = is_inside_tree() ? Array(get_tree()->get_nodes_in_group(p_group)) : Array();
	for (int64_t i = 0; i < nodes.size(); i++) {
		Node *node = Object::cast_to<Node>(nodes[i]);
		for (const MachineHandle &machine : machines_of(node)) {
			// One that is in the group itself has its own turn. Who waits for his room to be switched on isn't there.
			const TWMachine *own = machine.get()->as_machine_node();
			// If Lamp and its machine are both in the group, the machine is passed over when Lamp
			// has its turn and taken at its own, so it hears the event once.
			if ((own == node || !own->is_in_group(p_group)) && !(own->is_about_to_start() && own->_switched_off())) {
				listeners.push_back(machine);
			}
		}
	}
	send_event_to(listeners, p_event, p_data);
}

void TWMachine::_bind_methods() {
	// Neither saved nor shown in the inspector, but scripts can still reach the property by name.
	constexpr uint32_t unseen = PROPERTY_USAGE_NONE;
	TW_BIND_STORED(template);
	TW_BIND_STORED(target_path);
	TW_BIND_STORED(autostart);
	TW_BIND_STORED_AS("on", physics_tick);
	TW_BIND_STORED_AS("on", debug_log);
	TW_BIND_STORED(states);
	TW_BIND_STORED_AS("state", initial_state);
	TW_BIND_STORED(variables);
	TW_BIND_STORED_AS("values", handed_values, PROPERTY_HINT_DICTIONARY_TYPE, "StringName;Variant", unseen);
	// Saved with the scene, yet not listed in the inspector by the engine itself.
	TW_BIND_STORED_AS(
			"values", starting_values, PROPERTY_HINT_DICTIONARY_TYPE, "StringName;Variant", PROPERTY_USAGE_STORAGE);
	TW_BIND_STORED(target, PROPERTY_HINT_NONE, "", unseen, "Node");
	TW_BIND_STORED_AS("table", values, PROPERTY_HINT_DICTIONARY_TYPE, "StringName;Variant", unseen);
	ClassDB::bind_method(D_METHOD("_get_system_connections"), &TWMachine::get_system_connections);
	ClassDB::bind_method(D_METHOD("_get_limits"), &TWMachine::get_limits);
	ClassDB::bind_method(D_METHOD("_get_limited_by"), &TWMachine::get_limited_by);
	ClassDB::bind_method(D_METHOD("_get_shares"), &TWMachine::get_shares);
	ClassDB::bind_method(D_METHOD("_is_about_to_start"), &TWMachine::is_about_to_start);
	TW_BIND(_switched_off);
	TW_BIND_STATIC(_waiting_scene);
	TW_BIND_STATIC(_wait_with_scene, "scene");
	ClassDB::bind_static_method("TWMachine", D_METHOD("move_node", "node", "parent", "keep_global_transform"),
			&TWMachine::move_node, DEFVAL(true));
	TW_BIND(_let_go);
	TW_BIND(_resume);
	TW_BIND(node_at, "path");
	TW_BIND(_join_the_scene);
	TW_BIND(_leave_the_scene);
	ClassDB::bind_method(D_METHOD("_register_globals", "design"), &TWMachine::_register_globals, DEFVAL(Array()));
	TW_BIND(_forget_globals);
	ClassDB::bind_static_method(
			"TWMachine", D_METHOD("is_global_event", "event_name"), &TWMachineBase::core_is_global_event);
	TW_BIND_STATIC(machines_in_the_scene);
	TW_BIND_STATIC(machines_running);
	TW_BIND_STATIC(machine_of, "node");
	TW_BIND_STATIC(machine_of_or_above, "node");
	ClassDB::bind_static_method("TWMachine", D_METHOD("_listen_for_the_editor"), &DebuggerLink::listen);
	ClassDB::bind_static_method(
			"TWMachine", D_METHOD("_on_editor_message", "message", "data"), &DebuggerLink::on_editor_message);
	ClassDB::bind_static_method("TWMachine", D_METHOD("_start_reporting"), &DebuggerLink::start_reporting);
	ClassDB::bind_static_method("TWMachine", D_METHOD("_report_watched"), &DebuggerLink::report_watched);
	TW_BIND(_report_actions);
	TW_BIND(_report_values);
	TW_BIND(start);
	TW_BIND(all_states);
	TW_BIND_STATIC(_fit_to, "now", "data");
	TW_BIND(_ask_the_agent, "agent", "body");
	TW_BIND(_on_velocity_computed, "safe", "body", "agent");
	TW_BIND(_connect_system_events);
	TW_BIND(_disconnect_system_events);
	TW_BIND(_hear, "source", "signal_name", "handler");
	TW_BIND(_listen_to_system_event, "wanted");
	TW_BIND(_pickable, "node");
	TW_BIND(_on_visibility_changed, "wanted");
	TW_BIND(_on_mouse_button, "event", "wanted");
	TW_BIND(_system_event, "event_name", "data");
	ClassDB::bind_method(
			D_METHOD("broadcast_event", "group", "event_name", "data"), &TWMachine::broadcast_event, DEFVAL(Variant()));
	TW_BIND(holds_whole, "variable_name");
	TW_BIND_STATIC(same_kind, "value", "was");
	TW_BIND_STATIC(_holds_node_in, "in_variables", "named");
	TW_BIND_STATIC(_is_global_in, "list", "variable_name");
	TW_BIND(is_global_value, "variable_name");
	ClassDB::bind_static_method("TWMachine", D_METHOD("global_value", "variable_name", "fallback"),
			&TWMachine::global_value, DEFVAL(Variant()));
	TW_BIND(_note_scene_start);
	ClassDB::bind_static_method("TWMachine", D_METHOD("put_globals_back", "keep"), &TWMachine::put_globals_back,
			DEFVAL(TypedArray<StringName>()));
	TW_BIND_STATIC(global_names);
	TW_BIND_STATIC(set_global_value, "variable_name", "value");
	TW_BIND_STATIC(_core_global_values);
	TW_BIND(_learn_limits);
	TW_BIND(_start_attributes);
	TW_BIND_STATIC(_bound_of, "typed");
	TW_BIND(_core_store_event_data, "stored", "data");
	TW_BIND(_core_after_step, "step");
	TW_BIND(_core_quest_heard, "event_name");
	TW_BIND(_core_on_stopped);

	BIND_CONSTANT(LOOP_INCREMENT_LIMIT);

	// The empty name in place of a setter makes this and the three below read-only.
	ADD_PROPERTY(PropertyInfo(Variant::ARRAY, "_system_connections", PROPERTY_HINT_ARRAY_TYPE, "Array", unseen), "",
			"_get_system_connections");
	ADD_PROPERTY(
			PropertyInfo(Variant::DICTIONARY, "_limits", PROPERTY_HINT_DICTIONARY_TYPE, "StringName;Array", unseen), "",
			"_get_limits");
	ADD_PROPERTY(
			PropertyInfo(Variant::DICTIONARY, "_limited_by", PROPERTY_HINT_DICTIONARY_TYPE, "StringName;Array", unseen),
			"", "_get_limited_by");
	ADD_PROPERTY(PropertyInfo(Variant::DICTIONARY, "_shares", PROPERTY_HINT_DICTIONARY_TYPE, "StringName;bool", unseen),
			"", "_get_shares");

	const auto state = [](const char *name) {
		return PropertyInfo(Variant::OBJECT, name, PROPERTY_HINT_RESOURCE_TYPE, "TWMachineState",
				PROPERTY_USAGE_DEFAULT, "TWMachineState");
	};
	ADD_SIGNAL(MethodInfo("state_changed", state("previous"), state("current")));
	// Without the last flag, the type NIL would say that the data is always null, not that it can
	// be of any type.
	ADD_SIGNAL(MethodInfo("event_sent", PropertyInfo(Variant::STRING_NAME, "event_name"),
			PropertyInfo(Variant::NIL, "data", PROPERTY_HINT_NONE, "",
					PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_NIL_IS_VARIANT)));
	ADD_SIGNAL(MethodInfo("state_finished", state("state")));
}
