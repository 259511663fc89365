#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <mutex>
#include <vector>

namespace godot {

class Callable;

// What was put off until the end of the frame's work. Any thread may put something in; only the frame takes it out.
class MessageQueue {
	struct Message {
		enum Kind { CALL, CALL_CALLABLE, SET, NOTIFICATION } kind;
		ObjectID object;
		StringName name;
		Variant callable;
		std::vector<Variant> args;
		int notification = 0;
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

	void push_callp(ObjectID p_object, const StringName &p_method, const Variant **p_args, int p_argcount);
	void push_callablep(const Callable &p_callable, const Variant **p_args, int p_argcount);
	void push_set(ObjectID p_object, const StringName &p_property, const Variant &p_value);
	void push_notification(ObjectID p_object, int p_notification);

	// Also delivers what is put in meanwhile. A flush inside a flush does nothing.
	void flush();
	bool is_flushing() const { return flushing; }

	MessageQueue();
	~MessageQueue();
};

} // namespace godot
