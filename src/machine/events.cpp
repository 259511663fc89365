#include "base/lasting.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/stack.hpp"
#include "debugger.hpp"
#include "design/walk.hpp"
#include "interpreter.hpp"
#include "machine.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;
using namespace godot::running;

// An event's road: send_event() finds the machines it is for, each takes it, tells who listens, and offers it to its
// states, innermost first, until one of them has a transition for it.

namespace {

// Nobody in particular sends it.
struct Finished {
	Event event{ TW_NAME("FINISHED") };

	Finished() { event.sender = 0; }
};
Lasting<Finished> finished;

// While an event is sent that has waited for the end of a physics frame.
bool is_sending_late = false;

} // namespace

// A quest counts how often an event is sent, however many hear of it.
static void tell_quests(TWMachineBase *p_sender, const Event &p_event) {
	if (p_event.known->is_heard_by_quests || machine_events.quests_hear_next) {
		p_sender->_core_quest_heard(p_event.name());
	}
}

const Event &Interpreter::finished_event() {
	return finished.get().event;
}

void Interpreter::send_event(Event p_event, Sender p_sender) {
	if (is_empty(p_event.name())) {
		return;
	}
	Measure measure;
	tell_quests(machine, p_event);
	if (machine && p_event.known->is_global()) {
		const TWMachineBase *sent_by = machine;
		Event elsewhere = p_event;
		elsewhere.kept_in = LastingName();
		machine_events.broadcast<TWMachineBase>(p_event.name(), [&](TWMachineBase *heard_by) {
			AtWork(*heard_by->interpreter)->take_event(heard_by == sent_by ? p_event : elsewhere, true);
		});
	} else if (machine && p_sender == OTHERS) {
		hear(p_event);
	} else if (machine) {
		take_event(p_event, false);
	}
}

// Parts first, as this one may end them by it.
void Interpreter::hear(const Event &p_event) {
	each_part([&](TWMachineBase *part) { AtWork(*part->interpreter)->hear(p_event); });
	if (machine) {
		take_event(p_event, false);
	}
}

// After a physics frame: that doesn't end while such events lead to more of them, so those are counted.
void Interpreter::send_from_signal(const Event &p_event) {
	if (!Engine::get_singleton()->is_in_physics_frame()) {
		CurrentRun nobody(*this, nullptr);
		send_event(p_event);
		return;
	}
	if (is_sending_late && !guard.allows_echo()) {
		if (running) {
			stop_runaway_events(p_event.name());
		}
		return;
	}
	late_call(machine, "TWMachine: send event", [=](TWMachineBase *p_machine, const LateArguments &) {
		const bool was_sending_late = std::exchange(is_sending_late, true);
		AtWork(*p_machine->interpreter)->send_event(p_event);
		is_sending_late = was_sending_late;
	}).call_deferred();
}

void Interpreter::take_event(const Event &p_event, bool p_global) {
	// Who hears of an event may send the next, without any change of state that the loop guard could count.
	if (ran_away || stack_used() > stack_for_events) {
		stop_runaway_events(p_event.name());
		return;
	}
	// What everybody is told passes by whoever waits for his room to be switched on.
	if (!running && machine->is_about_to_start() && (!p_global || !machine->as_machine_node()->_switched_off())) {
		return machine->once_started(
				late_call(machine, "TWMachine: take event", [=](TWMachineBase *started, const LateArguments &) {
					AtWork(*started->interpreter)->take_event(p_event, p_global);
				}));
	}
	announce(p_event, p_global);
	if (!running || leaving > 0) {
		return;
	}
	if (is_on_hold() || (held_back > 0 && (!queue.is_empty() || comes_too_soon(p_event)))) {
		queue_event(p_event);
	} else {
		deliver(p_event);
	}
}

void Interpreter::announce(const Event &p_event, bool p_global) {
	if (machine->has_connections(TW_NAME("event_sent"))) {
		CurrentRun nobody(*this, nullptr);
		machine->emit_signal(TW_NAME("event_sent"), p_event.name(), p_event.data);
	}
	if (machine && DebuggerLink::is_active()) {
		DebuggerLink::tell_event(machine, p_event.name(), p_event.data, p_global);
	}
	if (machine && debug_log) {
		DebuggerLink::log_event(machine, p_event.name(), p_global);
	}
}

void Interpreter::stop_runaway_events(const StringName &p_last) {
	if (std::exchange(ran_away, true)) {
		return;
	}
	UtilityFunctions::push_error(vformat(
			"Machine on %s has stopped: one event has led straight to the next for so long that the game would crash. The last was %s. Look for something that sends an event whenever it hears of one, such as an Event On Signal that listens to event_sent.",
			machine->get_name(), p_last));
	stop();
}

// It would leave a state that is held back, and has yet to do what its list says.
bool Interpreter::comes_too_soon(const Event &p_event) const {
	bool too_soon = false;
	each_run(root, [&](Run &run) {
		for (const Run *around = run.is_held_back ? &run : nullptr; around && !too_soon; around = around->outer) {
			too_soon = way_out(*around, p_event).transition;
		}
	});
	return too_soon;
}

bool Interpreter::reacts_to(const Event &p_event) const {
	bool reacts = false;
	each_run(root, [&](Run &run) { reacts = reacts || way_out(run, p_event).transition; });
	each_part([&](const TWMachineBase *part) { reacts = reacts || part->interpreter->reacts_to(p_event); });
	return reacts;
}

void Interpreter::queue_event(const Event &p_event) {
	queue.push_back({ p_event, current ? current->serial : 0 });
}

void Interpreter::deliver_queue() {
	while (can_deliver_queue()) {
		const Queued next = queue.front()->get();
		queue.pop_front();
		CurrentRun sender(*this, find_run(next.sent_by_run));
		deliver(next.event);
	}
}

// What the states' own actions have sent comes before those listed after them. Events from elsewhere wait for these.
void Interpreter::deliver_sent_while_held_back() {
	for (List<Queued>::Element *next = queue.front(); next && held_back == 0 && running && can_move_on();) {
		Run *sender = find_run(next->get().sent_by_run);
		if (!sender || !sender->is_held_back) {
			next = next->next();
			continue;
		}
		const Event event = next->get().event;
		next->erase();
		CurrentRun now(*this, sender);
		deliver(event);
		next = queue.front();
	}
}

void Interpreter::deliver(const Event &p_event) {
	if (chain_depth == 0) {
		guard.hear_from_outside();
	}
	{
		ChainLink link(*this);
		if (is_same(p_event.name(), finished_event().name())) {
			offer_finished(p_event);
		} else if (root && !offer_forwarders(p_event) && root) {
			offer_inward(*root, p_event, last_serial);
		}
	}
	if (chain_depth == 0) {
		guard.hear_from_outside();
	}
}

// The state whose action says so has finished. When nobody in particular says so, every innermost state has.
void Interpreter::offer_finished(const Event &p_event) {
	if (current) {
		if (current->live) {
			offer(*current, p_event);
		}
		return;
	}
	const RunWalk runs(root);
	for (uint32_t i = 0; i < runs.size(); i++) {
		if (runs[i].live && !runs[i].has_live_inner()) {
			offer(runs[i], p_event);
		}
	}
}

// All of them are asked, whatever the first ones answer.
bool Interpreter::offer_forwarders(const Event &p_event) {
	if (forwarders.is_empty()) {
		return false;
	}
	bool taken = false;
	const Vector<Callable> asked = forwarders;
	for (const Callable &forwarder : asked) {
		if (forwarder.is_valid()) {
			taken = forwarder.call(p_event.name(), p_event.data).booleanize() || taken;
		}
	}
	return taken;
}

// Every region hears the event, also after another one has moved on by it. Runs that came since don't. The outer state
// is asked when none of the inner ones has a use for it.
bool Interpreter::offer_inward(Run &p_run, const Event &p_event, int64_t p_newest) {
	bool taken = false;
	for (uint32_t region = 0; region < p_run.inner.size() && p_run.live; region++) {
		Run *inner = p_run.inner[region];
		if (inner && inner->live && inner->serial <= p_newest) {
			taken = offer_inward(*inner, p_event, p_newest) || taken;
		}
	}
	return taken || !p_run.live || offer(p_run, p_event);
}

// Takes the run's first transition for the event that leads somewhere.
bool Interpreter::offer(Run &p_run, const Event &p_event) {
	const Way way = way_out(p_run, p_event);
	if (way.transition) {
		take_transition(p_run, way.target, *way.transition, p_event);
	}
	return way.transition;
}

// To a state that exists and that no other run stands in.
Interpreter::Way Interpreter::way_out(const Run &p_run, const Event &p_event) const {
	for (const CompiledTransition &transition : p_run.state->transitions().entries) {
		if (!is_same(transition.event.get(), p_event.name())) {
			continue;
		}
		const HeldState target = states->named(transition.to_state, p_run.state);
		if (target && (target == p_run.state || !run_in(target.ptr()))) {
			return { &transition, target };
		}
	}
	return {};
}

void Interpreter::take_transition(
		Run &p_run, const HeldState &p_target, const CompiledTransition &p_transition, const Event &p_event) {
	// The state's transitions may be edited meanwhile. These names outlast them.
	const LastingName event_name = p_transition.event;
	const StringName &store_in = p_transition.store_data_in.get();
	const int64_t newest = last_serial;
	const bool stores = !is_empty(store_in) && p_event.data.get_type() != Variant::NIL;
	if (!is_empty(p_event.kept_in.get())) {
		machine->set_value(p_event.kept_in.get(), p_event.data);
	}
	const bool changed = stores && machine && machine->_core_store_event_data(store_in, p_event.data);

	// Storing it may have moved the machine on already: other variables and other machines may depend on it.
	if (p_run.live && may_change_to(p_target)) {
		last_event.name = event_name;
		last_event.data = p_event.data;
		last_event.sender = p_event.sender;
		if (p_target == p_run.state) {
			restart(p_run);
		} else {
			change_to(p_target);
		}
	}
	if (changed && running) {
		tell_watchers(store_in, newest);
	}
}

void TWMachineBase::send_event(const StringName &event_name, const Variant &data) {
	AtWork(*interpreter)->send_event(Event(event_name, data), Interpreter::OTHERS);
}

void TWMachineBase::send_own_event(const StringName &event_name, const Variant &data) {
	AtWork(*interpreter)->send_event(Event(event_name, data));
}

bool TWMachineBase::reacts_to(const StringName &event_name) const {
	return interpreter->reacts_to(Event(event_name));
}

bool TWMachineBase::goes_on_by(const StringName &own_event) const {
	const bool is_done = is_part() && !is_empty(own_event) && is_same(interpreter->done_event.get(), own_event);
	return is_done || reacts_to(own_event);
}

void TWMachineBase::send_event_from_signal(const StringName &event_name, const Variant &data) {
	AtWork(*interpreter)->send_from_signal(Event(event_name, data));
}

void TWMachineBase::keep_and_send_from_signal(
		const StringName &variable_name, const StringName &event_name, const Variant &value) {
	AtWork work(*interpreter);
	Event event(event_name, value);
	event.kept_in = LastingName(variable_name);
	if (!is_empty(variable_name)) {
		set_value(event.kept_in.get(), value);
	}
	if (work->machine && !is_empty(event_name)) {
		work->send_from_signal(event);
	}
}

void TWMachineBase::_core_system_event(const StringName &event_name, const Variant &data) {
	if (Engine::get_singleton()->is_in_physics_frame()) {
		call_deferred(TW_NAME("_core_take_event_deferred"), event_name, data);
		return;
	}
	AtWork work(*interpreter);
	CurrentRun nobody(*interpreter, nullptr);
	work->take_event(Event(event_name, data), false);
}

void TWMachineBase::_core_take_event_deferred(const StringName &event_name, const Variant &data) {
	AtWork(*interpreter)->take_event(Event(event_name, data), false);
}

void TWMachineBase::send_event_to(const Machines &listeners, const StringName &event_name, const Variant &data) {
	if (core_is_global_event(event_name)) {
		return broadcast_everywhere(event_name, data);
	}
	Measure measure;
	const Event event(event_name, data);
	tell_quests(this, event);
	for (const MachineHandle &listener : listeners) {
		// Those who heard it before may have freed this one.
		if (TWMachineBase *machine = listener.get()) {
			AtWork(*machine->interpreter)->hear(event);
		}
	}
}

void TWMachineBase::broadcast_everywhere(const StringName &event_name, const Variant &data) {
	const Event event(event_name, data);
	tell_quests(this, event);
	machine_events.broadcast<TWMachineBase>(
			event_name, [&](TWMachineBase *machine) { AtWork(*machine->interpreter)->take_event(event, true); });
}

void TWMachineBase::take_forwarded_event(const StringName &event_name, const Variant &data) {
	const Event event(event_name, data);
	if (!event.known->is_global()) {
		AtWork(*interpreter)->hear(event);
	} else if (!events.has(event_name)) {
		AtWork(*interpreter)->take_event(event, false);
	}
}

bool TWMachineBase::core_is_global_event(const StringName &event_name) {
	return machine_events.of(event_name).is_global();
}

void TWMachineBase::set_quest_events(const Array &events) {
	machine_events.set_heard_by_quests(events);
}

void TWMachineBase::note_sender(const StringName &sent, Object *from) {
	if (from && !is_empty(sent)) {
		machine_events.of(sent).sender = from->get_instance_id();
	}
}

Object *TWMachineBase::sender_of(const StringName &sent) {
	return ObjectDB::get_instance(machine_events.of(sent).sender);
}

StringName TWMachineBase::_core_last_event_name() const {
	return interpreter->last_event.name.get();
}

Variant TWMachineBase::last_event_data() const {
	return interpreter->last_event.data;
}

Variant TWMachineBase::event_data(const StringName &event_name) const {
	return is_same(event_name, interpreter->last_event.name.get()) ? interpreter->last_event.data : Variant();
}

Node *TWMachineBase::last_event_sender() const {
	return node_by_id(interpreter->last_event.sender);
}

void TWMachineBase::add_forwarder(const Callable &forwarder) {
	interpreter->forwarders.push_back(forwarder);
}

void TWMachineBase::remove_forwarder(const Callable &forwarder) {
	interpreter->forwarders.erase(forwarder);
}

// The states' transitions say what the machine listens for.
LocalVector<StringName> TWMachineBase::events_heard_in(const Array &design) {
	LocalVector<StringName> heard;
	NameSet seen;
	each<Resource>(design, [&](Resource *state) {
		for (const CompiledTransition &transition : CompiledState::of(state).transitions().entries) {
			const StringName &event = transition.event.get();
			if (!seen.has(event)) {
				seen.insert(event);
				heard.push_back(event);
			}
		}
	});
	return heard;
}

void TWMachineBase::_core_register_globals(const Array &design, const Array &global_names) {
	LocalVector<StringName> global;
	for (int64_t i = 0; i < global_names.size(); i++) {
		global.push_back(global_names[i]);
	}
	events.listen(events_heard_in(design), global);
}

void TWMachineBase::_core_forget_globals() {
	events.forget();
}

Array TWMachineBase::_core_listening_for() const {
	Array names;
	for (uint32_t i = 0; i < events.size(); i++) {
		names.push_back(events.event(i));
	}
	return names;
}
