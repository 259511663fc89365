#include "properties.hpp"

#include "base/cache.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>

using namespace godot;

std::shared_ptr<const PropertyName> godot::property_named(const StringName &name) {
	static Cache<StringName, std::shared_ptr<const PropertyName>> parsed;
	return parsed.get(name, [](const String &text) {
		const NodePath path = NodePath(text).get_as_property_path();
		const int64_t parts = path.get_subname_count();
		return std::make_shared<const PropertyName>(
				PropertyName{ text, path, parts > 0 ? path.get_subname(0) : StringName(), parts == 1 });
	});
}

bool godot::has_property(const Object *object, const StringName &whole) {
	Variant answer;
	bool could_ask = false;
	Variant::evaluate(Variant::OP_IN, whole, object, answer, could_ask);
	return could_ask && bool(answer);
}

bool godot::is_alike(const Variant &held, const Variant &given) {
	return held.get_type() == given.get_type() || (is_number(held) && is_number(given)) ||
			(is_text(held) && is_text(given)) ||
			(held.get_type() == Variant::OBJECT && given.get_type() == Variant::NIL);
}

// What the list of properties says of the last name in the path. Empty for a part of a value.
static Dictionary record_of(const Object *object, const NodePath &path) {
	const int64_t last = path.get_subname_count() - 1;
	Variant owner = object;
	for (int64_t i = 0; i < last && object_in(owner); i++) {
		owner = object_in(owner)->get(path.get_subname(i));
	}
	if (const Object *listing = object_in(owner)) {
		const String name = path.get_subname(last);
		const Array records = listing->get_property_list();
		for (int64_t i = 0; i < records.size(); i++) {
			const Dictionary record = records[i];
			if (String(record["name"]) == name) {
				return record;
			}
		}
	}
	return Dictionary();
}

// `classes` has commas between them. A script's class isn't known by its name here; a script keeps out by itself what
// isn't of it.
static bool may_be_one_of(const Object *object, const String &classes) {
	const PackedStringArray names = classes.split(",");
	const bool has_script = !holds_nothing(object->get_script());
	for (const String &name : names) {
		if (name.is_empty() || object->is_class(name) ||
				(has_script && !ClassDBSingleton::get_singleton()->class_exists(name))) {
			return true;
		}
	}
	return false;
}

// These are listed with a type, but keep a value of any.
static bool keeps_anything(const String &name) {
	return name.begins_with("metadata/") || name.begins_with("shader_parameter/") || name.begins_with("parameters/");
}

bool godot::would_be_spoilt(const Object *object, const NodePath &path, const Variant &value) {
	const Variant held = object->get_indexed(path);
	const Object *held_object = object_in(held);
	const Object *given = object_in(value);
	// The list is long, so it is the last thing to be asked.
	if (holds_nothing(held) ||
			(held_object && given ? given->is_class(held_object->get_class()) : is_alike(held, value))) {
		return false;
	}
	const Dictionary record = record_of(object, path);
	if (int64_t(record.get("type", Variant::NIL)) == Variant::NIL || keeps_anything(record["name"])) {
		return false;
	}
	return !held_object || !given || !may_be_one_of(given, record["class_name"]);
}
