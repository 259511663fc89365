/*
 * Finds the engine's record of a method or signal by name, works out from it how many values fit,
 * and keeps the last fitting call in a dictionary slot. An empty record means nothing is known,
 * and takes_count lets that pass.
 */
#include "calls.hpp"

#include "base/values.hpp"

#include <godot_cpp/classes/script.hpp>

using namespace godot;

Dictionary godot::record_named(const Array &records, const StringName &name) {
	for (const Variant &entry : records) {
		const Dictionary record = entry;
		if (StringName(record.get("name", StringName())) == name) {
			return record;
		}
	}
	return Dictionary();
}

Dictionary godot::method_record_of(Object *object, const StringName &method) {
	if (!object) {
		return Dictionary();
	}
	if (Script *script = Object::cast_to<Script>(object)) {
		return record_named(script->get_script_method_list(), method);
	}
	// The script is an Object too, so the inner call takes the Script branch above and goes no
	// deeper. Without a script it gets null and gives an empty record, and the class's list is
	// searched.
	const Dictionary own = method_record_of(object_in(object->get_script()), method);
	return own.is_empty() ? record_named(object->get_method_list(), method) : own;
}

bool godot::is_static(const Dictionary &record) {
	return int64_t(record.get("flags", 0)) & METHOD_FLAG_STATIC;
}

String Takes::in_words(const char *pair_format) const {
	return least == most ? String::num_int64(least) : vformat(pair_format, least, most);
}

bool godot::takes_count(const Dictionary &record, int64_t count, Takes &r_takes) {
	if (record.is_empty() || int64_t(record.get("flags", 0)) & METHOD_FLAG_VARARG) {
		return true;
	}
	// With three args of which one has a default, most is 3 and least is 2, so a count of 1 fails.
	// The early return above leaves r_takes as it was.
	r_takes.most = Array(record.get("args", Array())).size();
	r_takes.least = r_takes.most - Array(record.get("default_args", Array())).size();
	return r_takes.least <= count && count <= r_takes.most;
}

CheckedCall::CheckedCall(Dictionary &p_memory, const StringName &p_key, const Object *p_node, const StringName &p_name,
		int64_t p_count) :
		remembered(p_memory[p_key]),
		parts{ int64_t(p_node->get_instance_id()), p_node->get_script(), p_name, p_count } {}

bool CheckedCall::is_known_to_fit() const {
	if (remembered.get_type() != Variant::ARRAY) {
		return false;
	}
	const Array last = remembered;
	return last.size() == 4 && last[0] == parts[0] && last[1] == parts[1] && last[2] == parts[2] && last[3] == parts[3];
}

void CheckedCall::remember_it_fits() {
	remembered = Array::make(parts[0], parts[1], parts[2], parts[3]);
}
