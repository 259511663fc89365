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

static std::vector<Variant> copies_of(const Variant **p_args, int p_argcount) {
	std::vector<Variant> args;
	args.reserve(size_t(p_argcount));
	for (int i = 0; i < p_argcount; i++) {
		args.push_back(*p_args[i]);
	}
	return args;
}

void MessageQueue::push(Message &&p_message) {
	std::lock_guard lock(mutex);
	messages.push_back(std::move(p_message));
}

void MessageQueue::push_callp(ObjectID p_object, const StringName &p_method, const Variant **p_args, int p_argcount) {
	push({ Message::CALL, p_object, p_method, Variant(), copies_of(p_args, p_argcount), 0 });
}

void MessageQueue::push_callablep(const Callable &p_callable, const Variant **p_args, int p_argcount) {
	push({ Message::CALL_CALLABLE, ObjectID(), StringName(), p_callable, copies_of(p_args, p_argcount), 0 });
}

void MessageQueue::push_set(ObjectID p_object, const StringName &p_property, const Variant &p_value) {
	push({ Message::SET, p_object, p_property, Variant(), { p_value }, 0 });
}

void MessageQueue::push_notification(ObjectID p_object, int p_notification) {
	push({ Message::NOTIFICATION, p_object, StringName(), Variant(), {}, p_notification });
}

void MessageQueue::deliver(const Message &p_message) {
	std::vector<const Variant *> args;
	for (const Variant &value : p_message.args) {
		args.push_back(&value);
	}
	const int argcount = int(args.size());
	GDExtensionCallError error = {};
	if (p_message.kind == Message::CALL_CALLABLE) {
		const Callable callable = p_message.callable;
		if (!callable.is_valid()) {
			return;
		}
		Variant ignored;
		callable.callp(args.data(), argcount, ignored, error);
		if (error.error != GDEXTENSION_CALL_OK) {
			ERR_PRINT(vformat(
					"Error calling deferred method: %s.", call_error_text(callable, args.data(), argcount, error)));
		}
		return;
	}
	Object *object = ObjectDB::get_instance(p_message.object);
	if (!object) {
		return;
	}
	switch (p_message.kind) {
		case Message::CALL:
			object->callp(p_message.name, args.data(), argcount, error);
			if (error.error != GDEXTENSION_CALL_OK) {
				ERR_PRINT(vformat("Error calling deferred method: %s.",
						call_error_text(ObjectDB::get_instance(p_message.object), p_message.name, args.data(), argcount,
								error)));
			}
			break;
		case Message::SET:
			object->set(p_message.name, p_message.args[0]);
			break;
		case Message::NOTIFICATION:
			object->notification(p_message.notification);
			break;
		case Message::CALL_CALLABLE:
			break;
	}
}

void MessageQueue::flush() {
	if (flushing) {
		return;
	}
	flushing = true;
	while (true) {
		{
			std::lock_guard lock(mutex);
			std::swap(messages, taken);
		}
		if (taken.empty()) {
			break;
		}
		for (const Message &message : taken) {
			deliver(message);
		}
		taken.clear();
	}
	flushing = false;
}

} // namespace godot
