#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/hash_map.hpp>

#include <list>
#include <memory>
#include <vector>

namespace godot {

// An object's connections: those from its signals, and those that lead to it.
class SignalBook {
public:
	struct Connection {
		ObjectID source;
		StringName signal;
		Callable callable;
		uint32_t flags = 0;

		operator Dictionary() const;
	};

	Error connect(const StringName &p_signal, const Callable &p_callable, uint32_t p_flags);
	bool disconnect(const StringName &p_signal, const Callable &p_callable, bool p_force = false);
	bool is_connected(const StringName &p_signal, const Callable &p_callable) const;
	bool has_connections(const StringName &p_signal) const;
	Error emit(const StringName &p_signal, const Variant **p_args, int p_argcount);

	void add_user_signal(const MethodInfo &p_signal);
	const HashMap<StringName, MethodInfo> &get_user_signals() const { return user_signals; }

	std::vector<Connection> connections_of(const StringName &p_signal) const;
	std::vector<Connection> incoming() const { return { from_others.begin(), from_others.end() }; }

	explicit SignalBook(Object *p_owner) : owner(p_owner) {}
	~SignalBook();

private:
	using Connections = std::vector<Connection>;

	struct Slot {
		Connection connection;
		int references = 0;
		std::list<Connection>::iterator at_target;
		bool has_target = false;
	};
	struct Line {
		// By what the callable was before arguments were bound to it.
		HashMap<Callable, Slot> slots;
		// The same as a plain list, made when next emitted. Whoever emits holds on to it, so that connections may come
		// and go meanwhile.
		std::shared_ptr<const Connections> listed;
		bool has_one_shots = false;
	};

	Object *owner;
	HashMap<StringName, Line> lines;
	HashMap<StringName, MethodInfo> user_signals;
	std::list<Connection> from_others;

	static const Callable &base_of(const Callable &p_callable);
	static void forget_target(Slot &p_slot);
};

} // namespace godot
