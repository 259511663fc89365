/*
 * Names a signal by the id of its object together with its own name, and declares connecting,
 * disconnecting and emitting on that pair. It keeps the id and no pointer to the object.
 */
#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/string_name.hpp>

namespace godot {

class Array;
class Callable;
class Object;
class Variant;

class Signal {
	StringName name;
	ObjectID object;

public:
	Signal() = default;
	Signal(const Object *p_object, const StringName &p_signal);
	Signal(ObjectID p_object, const StringName &p_signal) : name(p_signal), object(p_object) {}

	// Both parts have to be missing: a name without an object is not null by this test.
	bool is_null() const { return object.is_null() && name.is_empty(); }
	Object *get_object() const;
	int64_t get_object_id() const { return int64_t(object); }
	StringName get_name() const { return name; }

	int64_t connect(const Callable &p_callable, int64_t p_flags = 0);
	void disconnect(const Callable &p_callable);
	bool is_connected(const Callable &p_callable) const;
	Array get_connections() const;
	bool has_connections() const;
	template <typename... Args>
	void emit(const Args &...p_args) const;

	bool operator==(const Signal &p_other) const { return object == p_other.object && name == p_other.name; }
	bool operator!=(const Signal &p_other) const { return !(*this == p_other); }
	// The object decides first and the name only breaks ties, so signals of one object sort next
	// to each other.
	bool operator<(const Signal &p_other) const {
		return object == p_other.object ? name < p_other.name : object < p_other.object;
	}
	operator String() const;

	ENGINE_ONLY
	Error emitp(const Variant **p_arguments, int p_argcount) const;
};

} // namespace godot
