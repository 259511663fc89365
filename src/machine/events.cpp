#include "base/name.hpp"
#include "debugger.hpp"
#include "interpreter.hpp"

#include <godot_cpp/classes/engine.hpp>

using namespace godot;
using namespace godot::running;

// An event's road: send_event() finds the machines it is for, each takes it, tells who listens, and offers it to its
// states, innermost first, until one of them has a transition for it.

namespace {

// Events that quests listen for, and who was noted as the last sender of each.
HashSet<StringName> *quest_events = nullptr;
HashMap<StringName, uint64_t> *senders = nullptr;

uint64_t sender_id(const StringName &p_event) {
	const uint64_t *id = senders ? senders->getptr(p_event) : nullptr;
	return id ? *id : 0;
}

} // namespace

void Interpreter::send_event(const StringName &p_name, const Variant &p_data) {
	if (p_name.is_empty()) {
		return;
	}
	Measure measure;
	if (quest_events && quest_events->has(p_name)) {
		machine->_core_quest_heard(p_name);
	}
	if (machine && machine_events.is_global(p_name)) {
		machine->broadcast_everywhere(p_name, p_data);
	} else if (machine) {
		take_event(Event(p_name, p_data, sender_id(p_name)), false);
	}
}

void Interpreter::take_event(const Event &p_event, bool p_global) {
	if (machine->has_connections(TW_NAME("event_sent"))) {
		CurrentRun nobody(*this, nullptr);
		machine->emit_signal(TW_NAME("event_sent"), p_event.name, p_event.data);
	}
	if (machine && DebuggerLink::is_active()) {
		DebuggerLink::tell_event(machine, p_event.name, p_event.data, p_global);
	}
	if (machine && debug_log) {
		DebuggerLink::log_event(machine, p_event.name, p_global);
	}
	if (!running || leaving > 0) {
		return;
	}
	if (is_on_hold()) {
		queue.push_back({ p_event, current ? current->serial : 0 });
	} else {
		deliver(p_event);
	}
}

void Interpreter::deliver_queue() {
	while (can_deliver_queue()) {
		const Queued next = queue.front()->get();
		queue.pop_front();
		CurrentRun sender(*this, find_run(next.sent_by_run));
		deliver(next.event);
	}
}

void Interpreter::deliver(const Event &p_event) {
	if (chain_depth == 0) {
		guard.chain = 0;
	}
	{
		ChainLink link(*this);
		if (p_event.name == TW_NAME("FINISHED")) {
			offer_finished(p_event);
		} else if (root && !offer_forwarders(p_event) && root) {
			offer_inward(*root, p_event, last_serial);
		}
	}
	if (chain_depth == 0) {
		guard.chain = 0;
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
			taken = forwarder.call(p_event.name, p_event.data).booleanize() || taken;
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

// Takes the run's first transition for the event that leads somewhere: to a state that exists and that no other run
// stands in.
bool Interpreter::offer(Run &p_run, const Event &p_event) {
	for (const CompiledTransition &transition : p_run.compiled->transitions().entries) {
		if (transition.event != p_event.name) {
			continue;
		}
		const Ref<Resource> target = states->named(transition.to_state);
		if (target.is_valid() && (target == p_run.state || !run_in(target))) {
			// A copy: the state's transitions may be edited meanwhile.
			const StringName store_in = transition.store_data_in;
			take_transition(p_run, target, store_in, p_event);
			return true;
		}
	}
	return false;
}

void Interpreter::take_transition(
		Run &p_run, const Ref<Resource> &p_target, const StringName &p_store_in, const Event &p_event) {
	const int64_t newest = last_serial;
	const bool stores = !p_store_in.is_empty() && p_event.data.get_type() != Variant::NIL;
	const bool changed = stores && machine->_core_store_event_data(p_store_in, p_event.data);

	// Storing it may have moved the machine on already: other variables and other machines may depend on it.
	if (p_run.live && may_change_to(p_target)) {
		last_event = p_event;
		if (p_target == p_run.state) {
			restart(p_run);
		} else {
			change_to(p_target);
		}
	}
	if (changed && running) {
		tell_watchers(p_store_in, newest);
	}
}

void TWMachineBase::send_event(const StringName &event_name, const Variant &data) {
	AtWork(*interpreter)->send_event(event_name, data);
}

bool TWMachineBase::send_and_stay(const StringName &event_name, const Variant &data) {
	AtWork work(*interpreter);
	work->send_event(event_name, data);
	return work->machine && still_here();
}

void TWMachineBase::send_event_from_signal(const StringName &event_name, const Variant &data) {
	if (Engine::get_singleton()->is_in_physics_frame()) {
		call_deferred(TW_NAME("send_event"), event_name, data);
		return;
	}
	AtWork work(*interpreter);
	CurrentRun nobody(*interpreter, nullptr);
	work->send_event(event_name, data);
}

void TWMachineBase::_core_system_event(const StringName &event_name, const Variant &data) {
	if (Engine::get_singleton()->is_in_physics_frame()) {
		call_deferred(TW_NAME("_core_take_event_deferred"), event_name, data);
		return;
	}
	AtWork work(*interpreter);
	CurrentRun nobody(*interpreter, nullptr);
	work->take_event(Event(event_name, data, sender_id(event_name)), false);
}

void TWMachineBase::_core_take_event_deferred(const StringName &event_name, const Variant &data) {
	AtWork(*interpreter)->take_event(Event(event_name, data, sender_id(event_name)), false);
}

void TWMachineBase::broadcast_everywhere(const StringName &event_name, const Variant &data) {
	const Event event(event_name, data, sender_id(event_name));
	machine_events.broadcast<TWMachineBase>(
			event_name, [&](TWMachineBase *machine) { AtWork(*machine->interpreter)->take_event(event, true); });
}

void TWMachineBase::take_forwarded_event(const StringName &event_name, const Variant &data) {
	if (!machine_events.is_global(event_name)) {
		send_event(event_name, data);
	} else if (!events.has(event_name)) {
		AtWork(*interpreter)->take_event(Event(event_name, data, sender_id(event_name)), false);
	}
}

bool TWMachineBase::core_is_global_event(const StringName &event_name) {
	return machine_events.is_global(event_name);
}

void TWMachineBase::set_quest_events(const Array &events) {
	if (!quest_events) {
		quest_events = memnew(HashSet<StringName>);
	}
	quest_events->clear();
	for (int64_t i = 0; i < events.size(); i++) {
		quest_events->insert(events[i]);
	}
}

void TWMachineBase::note_sender(const StringName &sent, Object *from) {
	if (!from || sent.is_empty()) {
		return;
	}
	if (!senders) {
		senders = memnew((HashMap<StringName, uint64_t>));
	}
	(*senders)[sent] = from->get_instance_id();
}

Object *TWMachineBase::sender_of(const StringName &sent) {
	return ObjectDB::get_instance(sender_id(sent));
}

void Interpreter::release_event_names() {
	if (quest_events) {
		memdelete(std::exchange(quest_events, nullptr));
	}
	if (senders) {
		memdelete(std::exchange(senders, nullptr));
	}
}

StringName TWMachineBase::_core_last_event_name() const {
	return interpreter->last_event.name;
}

Variant TWMachineBase::last_event_data() const {
	return interpreter->last_event.data;
}

Variant TWMachineBase::event_data(const StringName &event_name) const {
	return event_name == interpreter->last_event.name ? interpreter->last_event.data : Variant();
}

Node *TWMachineBase::last_event_sender() const {
	return Object::cast_to<Node>(ObjectDB::get_instance(interpreter->last_event.sender));
}

void TWMachineBase::add_forwarder(const Callable &forwarder) {
	interpreter->forwarders.push_back(forwarder);
}

void TWMachineBase::remove_forwarder(const Callable &forwarder) {
	interpreter->forwarders.erase(forwarder);
}

// The states' transitions say what the machine listens for.
void TWMachineBase::_core_register_globals(const Array &design, const Array &global_names) {
	LocalVector<StringName> listened;
	HashSet<StringName> seen;
	for (int64_t i = 0; i < design.size(); i++) {
		const Ref<Resource> state = design[i];
		if (state.is_null()) {
			continue;
		}
		for (const CompiledTransition &transition : CompiledState::of(state).transitions().entries) {
			if (!seen.has(transition.event)) {
				seen.insert(transition.event);
				listened.push_back(transition.event);
			}
		}
	}
	LocalVector<StringName> global;
	for (int64_t i = 0; i < global_names.size(); i++) {
		global.push_back(global_names[i]);
	}
	events.listen(listened, global);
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
