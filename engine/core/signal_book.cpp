/*
 * Keeps the connections of one object's signals and calls their handlers. A connection with a
 * target object lies twice: in a Slot of the source's lines and as a copy in the target's
 * from_others, so whichever object goes first can clear the other's book. connect and disconnect
 * change both sides and drop the list made for emitting; emit makes it anew when needed and walks
 * it while handlers change the slots. The destructor undoes both directions.
 */
#include "signal_book.hpp"

#include "call_error.hpp"
#include "message_queue.hpp"

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

SignalBook::Connection::operator Dictionary() const {
	Dictionary record;
	record["signal"] = Signal(source, signal);
	record["callable"] = callable;
	record["flags"] = flags;
	return record;
}

// Slots are found by this, so f and f.bind(1) count as the same: connecting both clashes, and
// either one disconnects the other.
const Callable &SignalBook::base_of(const Callable &p_callable) {
	return *p_callable.get_base_comparator();
}

Error SignalBook::connect(const StringName &p_signal, const Callable &p_callable, uint32_t p_flags) {
	ERR_FAIL_COND_V_MSG(p_callable.is_null(), ERR_INVALID_PARAMETER,
			vformat("Cannot connect to '%s': the provided callable is null.", p_signal));
	// A plain method callable passes as long as its object lives, even if the method isn't there
	// yet; emit skips it until it is valid.
	ERR_FAIL_COND_V_MSG(!p_callable.is_valid() && !(p_callable.is_standard() && p_callable.get_object()),
			ERR_INVALID_PARAMETER,
			vformat("Cannot connect to '%s': the provided callable is not valid: '%s'.", p_signal, p_callable));
	ERR_FAIL_COND_V_MSG(!owner->has_signal(p_signal), ERR_INVALID_PARAMETER,
			vformat("In Object of type '%s': Attempt to connect nonexistent signal '%s' to callable '%s'.",
					owner->get_class(), p_signal, p_callable));

	Line &line = lines[p_signal];
	if (Slot *slot = line.slots.getptr(base_of(p_callable))) {
		ERR_FAIL_COND_V_MSG(!(p_flags & Object::CONNECT_REFERENCE_COUNTED), ERR_INVALID_PARAMETER,
				vformat("Signal '%s' is already connected to given callable '%s' in that object.", p_signal,
						p_callable));
		slot->references++;
		return OK;
	}

	Slot &slot = line.slots[base_of(p_callable)];
	slot.connection = { ObjectID(owner->get_instance_id()), p_signal, p_callable, p_flags };
	// A plain connection starts at 0, so one disconnect takes it to -1 and removes it. A counted
	// one connected twice stands at 2: the first disconnect leaves 1 and returns false, the second
	// removes it.
	slot.references = p_flags & Object::CONNECT_REFERENCE_COUNTED ? 1 : 0;
	if (Object *target = p_callable.get_object()) {
		std::list<Connection> &incoming = target->signal_book().from_others;
		// std::list keeps its iterators good while other entries come and go, so forget_target can
		// erase this very entry without a search.
		slot.at_target = incoming.insert(incoming.end(), slot.connection);
		slot.has_target = true;
	}
	line.has_one_shots = line.has_one_shots || p_flags & Object::CONNECT_ONE_SHOT;
	line.listed.reset();
	return OK;
}

void SignalBook::forget_target(Slot &p_slot) {
	// A target that is going has taken its list along.
	Object *target = p_slot.has_target ? p_slot.connection.callable.get_object() : nullptr;
	if (target && target->signals) {
		target->signals->from_others.erase(p_slot.at_target);
	}
}

// True means that the connection is gone; false may also mean that a counted one has references
// left. p_force skips the count.
bool SignalBook::disconnect(const StringName &p_signal, const Callable &p_callable, bool p_force) {
	ERR_FAIL_COND_V_MSG(p_callable.is_null(), false,
			vformat("Cannot disconnect from '%s': the provided callable is null.", p_signal));
	Line *line = lines.getptr(p_signal);
	ERR_FAIL_COND_V_MSG(!line && !owner->has_signal(p_signal), false,
			vformat("Disconnecting nonexistent signal '%s' in '%s'.", p_signal, owner->to_string()));
	Slot *slot = line ? line->slots.getptr(base_of(p_callable)) : nullptr;
	ERR_FAIL_COND_V_MSG(!slot, false,
			vformat("Attempt to disconnect a nonexistent connection from '%s'. Signal: '%s', callable: '%s'.",
					owner->to_string(), p_signal, p_callable));
	if (!p_force && --slot->references > 0) {
		return false;
	}
	forget_target(*slot);
	// Whoever gave the callable may have it from the slot.
	const Callable gone = p_callable;
	line->listed.reset();
	line->slots.erase(base_of(gone));
	return true;
}

bool SignalBook::is_connected(const StringName &p_signal, const Callable &p_callable) const {
	const Line *line = lines.getptr(p_signal);
	return line && line->slots.has(base_of(p_callable));
}

bool SignalBook::has_connections(const StringName &p_signal) const {
	const Line *line = lines.getptr(p_signal);
	return line && !line->slots.is_empty();
}

void SignalBook::add_user_signal(const MethodInfo &p_signal) {
	user_signals.insert(p_signal.name, p_signal);
}

std::vector<SignalBook::Connection> SignalBook::connections_of(const StringName &p_signal) const {
	Connections found;
	if (const Line *line = lines.getptr(p_signal)) {
		for (const KeyValue<Callable, Slot> &pair : line->slots) {
			found.push_back(pair.value.connection);
		}
	}
	return found;
}

Error SignalBook::emit(const StringName &p_signal, const Variant **p_args, int p_argcount) {
	Line *line = lines.getptr(p_signal);
	if (!line || line->slots.is_empty()) {
		return ERR_UNAVAILABLE;
	}
	if (!line->listed) {
		line->listed = std::make_shared<const Connections>(connections_of(p_signal));
	}
	// This hold keeps the list alive when a handler connects or disconnects and so resets
	// line->listed. Such changes count from the next emission on.
	const std::shared_ptr<const Connections> listed = line->listed;

	// A handler may let go of the last reference to the one that emits.
	RefCounted *counted = Object::cast_to<RefCounted>(owner);
	const bool held = counted && counted->is_claimed() && counted->reference();

	// They are gone before any of them runs, so each may connect itself again.
	if (line->has_one_shots) {
		line->has_one_shots = false;
		for (const Connection &connection : *listed) {
			// A counted one-shot with references left stays connected, so the mark is set again
			// for the next emission.
			if (connection.flags & Object::CONNECT_ONE_SHOT && !disconnect(p_signal, connection.callable)) {
				line->has_one_shots = true;
			}
		}
	}

	// It refuses `free` meanwhile, but may still go with its parent.
	owner->emitting++;
	Error result = OK;
	// The owner may go while a handler runs, and this book with it, so from here on the object is
	// looked up by its id and the members aren't touched.
	const ObjectID source(owner->get_instance_id());
	for (const Connection &connection : *listed) {
		const Callable &callable = connection.callable;
		if (!callable.is_valid()) {
			continue;
		}
		std::vector<const Variant *> with_source;
		Variant source_object;
		const Variant **args = p_args;
		int argcount = p_argcount;
		if (connection.flags & Object::CONNECT_APPEND_SOURCE_OBJECT) {
			source_object = Variant(ObjectDB::get_instance(source));
			with_source.assign(p_args, p_args + p_argcount);
			with_source.push_back(&source_object);
			args = with_source.data();
			argcount++;
		}
		if (connection.flags & Object::CONNECT_DEFERRED) {
			MessageQueue::get_singleton()->push_callablep(callable, args, argcount);
			continue;
		}
		Variant ignored;
		GDExtensionCallError error = {};
		callable.callp(args, argcount, ignored, error);
		if (error.error != GDEXTENSION_CALL_OK) {
			ERR_PRINT(vformat("Error calling from signal '%s' to callable: %s.", p_signal,
					call_error_text(callable, args, argcount, error)));
			result = ERR_METHOD_NOT_FOUND;
		}
	}
	if (Object *emitter = ObjectDB::get_instance(source)) {
		emitter->emitting--;
	}
	// Gives back the reference taken above; if handlers let go of the rest, it was the last and
	// the object is deleted here.
	if (held && counted->unreference()) {
		memdelete(counted);
	}
	return result;
}

SignalBook::~SignalBook() {
	for (KeyValue<StringName, Line> &line : lines) {
		for (KeyValue<Callable, Slot> &slot : line.value.slots) {
			forget_target(slot.value);
		}
	}
	// Slots are erased directly, whatever their reference count. disconnect would end in
	// forget_target, which may erase from from_others while this loop walks it.
	for (const Connection &connection : from_others) {
		Object *source = ObjectDB::get_instance(connection.source);
		Line *line = source && source->signals ? source->signals->lines.getptr(connection.signal) : nullptr;
		if (line) {
			line->listed.reset();
			line->slots.erase(base_of(connection.callable));
		}
	}
}

} // namespace godot
