/*
 * Keeps calls and property changes until flush carries them out in the order they were pushed. Any
 * thread may push, as the mutex guards messages. flush swaps the waiting list with taken and
 * delivers without the lock, so what it calls may push more, which the same flush still delivers.
 */
#include "message_queue.hpp"

#include "call_error.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>

#include <utility>

namespace godot {

MessageQueue *MessageQueue::singleton = nullptr;

MessageQueue::MessageQueue() {
	singleton = this;
}

MessageQueue::~MessageQueue() {
	singleton = nullptr;
}

void MessageQueue::push(Message &&p_message) {
	std::lock_guard lock(mutex);
	messages.push_back(std::move(p_message));
}

// Copies the arguments, since the caller's pointers needn't last until flush.
void MessageQueue::push_callablep(const Callable &p_callable, const Variant **p_args, int p_argcount) {
	Message message;
	message.callable = p_callable;
	message.args.reserve(size_t(p_argcount));
	for (int i = 0; i < p_argcount; i++) {
		message.args.push_back(*p_args[i]);
	}
	push(std::move(message));
}

void MessageQueue::push_set(ObjectID p_object, const StringName &p_property, const Variant &p_value) {
	// The null callable is what tells deliver that this is a property change.
	push({ Callable(), { p_value }, p_object, p_property });
}

void MessageQueue::deliver(const Message &p_message) {
	const Callable &callable = p_message.callable;
	if (callable.is_null()) {
		// The id is looked up only now; if the object is gone, the change is dropped without an
		// error.
		if (Object *object = ObjectDB::get_instance(p_message.object)) {
			object->set(p_message.property, p_message.args[0]);
		}
		return;
	}
	// A method that isn't there is an error; an object that is gone is not.
	if (callable.is_standard() ? !callable.get_object() : !callable.is_valid()) {
		return;
	}
	std::vector<const Variant *> args;
	for (const Variant &value : p_message.args) {
		args.push_back(&value);
	}
	Variant ignored;
	GDExtensionCallError error = {};
	callable.callp(args.data(), int(args.size()), ignored, error);
	if (error.error != GDEXTENSION_CALL_OK) {
		ERR_PRINT(vformat(
				"Error calling deferred method: %s.", call_error_text(callable, args.data(), int(args.size()), error)));
	}
}

void MessageQueue::flush() {
	// A delivered call may call flush again. It returns at once, because the outer one is still
	// walking through taken. Neither flushing nor taken is locked, so flush belongs to one thread.
	if (flushing) {
		return;
	}
	flushing = true;
	while (true) {
		{
			std::lock_guard lock(mutex);
			// taken is empty at this point, so messages starts again empty.
			std::swap(messages, taken);
		}
		if (taken.empty()) {
			break;
		}
		for (Message &message : taken) {
			deliver(message);
			message = Message(); // What it held goes before the next one's turn.
		}
		taken.clear();
	}
	flushing = false;
}

} // namespace godot
