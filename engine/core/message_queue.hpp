#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <mutex>
#include <vector>

namespace godot {

// What was put off until the end of the frame's work. Any thread may put something in; only the frame takes it out.
class MessageQueue {
	// A call, or a property to set.
	struct Message {
		Callable callable;
		std::vector<Variant> args;
		ObjectID object;
		StringName property;
	};

	static MessageQueue *singleton;

	std::mutex mutex;
	std::vector<Message> messages;
	std::vector<Message> taken;
	bool flushing = false;

	void push(Message &&p_message);
	static void deliver(const Message &p_message);

public:
	static MessageQueue *get_singleton() { return singleton; }

	void push_callablep(const Callable &p_callable, const Variant **p_args, int p_argcount);
	void push_set(ObjectID p_object, const StringName &p_property, const Variant &p_value);

	// Also delivers what is put in meanwhile. A flush inside a flush does nothing.
	void flush();

	MessageQueue();
	~MessageQueue();
};

} // namespace godot
