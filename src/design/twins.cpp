/*
 * Works out which settings of an action or condition can be read from a variable, and answers
 * reads and writes of their twins. A kind, which is a script or a class name, goes through
 * own_properties() for what it adds to the base, and make_twins() filters that into a table that
 * twins_of() keeps. The queries read this table; get_twin() and set_twin() use it to get from
 * "speed_variable" to "speed", the key in the dictionary of chosen variables. Starting run modes
 * are kept apart, under a key that changes with a script's source, because finding one means
 * creating an object.
 */
#include "twins.hpp"

#include "base/per_kind.hpp"
#include "base/property_records.hpp"
#include "base/values.hpp"
#include "kind_record.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/templates/hash_set.hpp>

using namespace godot;

Variant godot::kind_of(const Object *object) {
	if (!object) {
		return Variant();
	}
	const Variant script = object->get_script();
	// The script comes first, so two objects of one class with different scripts are different
	// kinds.
	return object_in(script) ? script : Variant(StringName(object->get_class()));
}

String godot::kind_name(const Object *object) {
	if (!object) {
		return String();
	}
	const Ref<Script> script = object->get_script();
	return script.is_valid() ? String(script->get_global_name()) : object->get_class();
}

bool godot::is_base_class(const StringName &class_name) {
	return class_name == StringName("TWMachineAction") || class_name == StringName("TWMachineCondition");
}

bool godot::is_base_script(const Ref<Script> &p_script) {
	ERR_FAIL_COND_V(p_script.is_null(), false);
	return is_base_class(p_script->get_global_name());
}

PackedStringArray godot::the_machines_own() {
	return { "run_mode", "run_mode_saved", "update_interval", "wait_for_previous", "disabled", "display_name",
		"from_variables", "invert", "wait_for_actions" };
}

bool godot::is_twin_name(const StringName &property) {
	// Asked for every property that is read or written by name.
	constexpr char32_t ending[] = U"_variable";
	// The array ends in a zero that is not part of the ending, so 10 elements give a length of 9.
	constexpr int64_t length = sizeof(ending) / sizeof(char32_t) - 1;
	const String name = property;
	// The length is tested first, or the pointer would start before the text of a shorter name.
	return name.length() >= length && std::equal(ending, ending + length, name.ptr() + name.length() - length);
}

namespace {

// What make_twins() finds for one kind. `settings` and `twins` run in the same order, `behind`
// leads from a twin's name to its setting, and `of_any_type` holds those settings that are
// declared as a Variant.
struct TwinTable {
	TypedArray<StringName> settings;
	HashMap<StringName, StringName> behind;
	LocalVector<PropertyInfo> twins;
	HashSet<StringName> of_any_type;
};

PerKind<TwinTable> twins;
PerKind<Variant> starting_run_modes;

bool derives_from_a_base(const StringName &class_name) {
	return ClassDB::is_parent_class(class_name, "TWMachineAction") ||
			ClassDB::is_parent_class(class_name, "TWMachineCondition");
}

// What the kind adds to the base that all share, the most derived first.
TypedArray<Dictionary> own_properties(const Variant &kind) {
	TypedArray<Dictionary> properties;
	StringName class_name;
	if (Ref<Script> script = kind; script.is_valid()) {
		for (; script.is_valid(); script = script->get_base_script()) {
			// A script that carries a base's name ends the search at once: it and all below it are
			// shared by every kind. Otherwise the loop ends with the native class under the
			// scripts, whose own additions follow.
			if (is_base_script(script)) {
				return properties;
			}
			properties.append_array(script->get_script_property_list());
			class_name = script->get_instance_base_type();
		}
	} else {
		class_name = kind;
	}
	// A class outside both bases would never meet the loop's end condition on its way up, so it is
	// sorted out first and adds nothing.
	if (derives_from_a_base(class_name)) {
		for (; !is_base_class(class_name);
				class_name = ClassDBSingleton::get_singleton()->get_parent_class(class_name)) {
			// The true leaves out inherited properties; each class on the way up adds its own.
			properties.append_array(ClassDBSingleton::get_singleton()->class_get_property_list(class_name, true));
		}
	}
	return properties;
}

bool is_picked_from_a_list(const PropertyInfo &property) {
	switch (property.hint) {
		case PROPERTY_HINT_ENUM:
		case PROPERTY_HINT_FLAGS:
		case PROPERTY_HINT_LAYERS_2D_RENDER:
		case PROPERTY_HINT_LAYERS_2D_PHYSICS:
		case PROPERTY_HINT_LAYERS_3D_RENDER:
		case PROPERTY_HINT_LAYERS_3D_PHYSICS:
		case PROPERTY_HINT_LAYERS_AVOIDANCE:
			return true;
		default:
			return false;
	}
}

bool type_can_be_read(const PropertyInfo &property, const HashSet<StringName> &names) {
	switch (property.type) {
		case Variant::NIL:
			// Nil with this flag is a setting that takes any type. Without it there is no value to
			// read, as with the headings of groups and categories.
			return property.usage & PROPERTY_USAGE_NIL_IS_VARIANT;
		case Variant::BOOL:
		case Variant::FLOAT:
		case Variant::STRING:
		case Variant::VECTOR2:
		case Variant::VECTOR3:
		case Variant::COLOR:
			return true;
		case Variant::INT:
			return !is_picked_from_a_list(property);
		case Variant::STRING_NAME:
			return property.name == StringName("input_action");
		case Variant::NODE_PATH:
			// A path gives way to a variable that the kind declares for the node itself:
			// "door_path" gets no twin where "door_variable" exists.
			return !names.has(property.name.trim_suffix("_path") + "_variable");
		default:
			return false;
	}
}

TwinTable make_twins(const Variant &kind) {
	const LocalVector<PropertyInfo> properties = records_of(own_properties(kind));
	// All names are gathered before any twin is made, since a declared twin may come later in the
	// list than its setting.
	HashSet<StringName> names;
	for (const PropertyInfo &property : properties) {
		names.insert(property.name);
	}

	TwinTable table;
	const PackedStringArray never = the_machines_own();
	for (const PropertyInfo &property : properties) {
		const StringName twin = String(property.name) + "_variable";
		// A class that declares the twin itself reads it itself.
		if ((property.usage & PROPERTY_USAGE_EDITOR) && !is_twin_name(property.name) && !never.has(property.name) &&
				!names.has(twin) && !table.behind.has(twin) && type_can_be_read(property, names)) {
			table.settings.push_back(property.name);
			table.behind[twin] = property.name;
			// Shown in the inspector but without the storage flag, so the twin itself is not
			// written to a saved file.
			table.twins.push_back(
					PropertyInfo(Variant::STRING_NAME, twin, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR));
			if (property.type == Variant::NIL) {
				table.of_any_type.insert(property.name);
			}
		}
	}
	return table;
}

const TwinTable &twins_of(const Variant &kind) {
	return twins.get(kind, [&] { return make_twins(kind); });
}

} // namespace

TypedArray<StringName> godot::readable_settings(const Variant &kind) {
	// A copy, so that nobody changes what is kept.
	return holds_nothing(kind) ? TypedArray<StringName>() : TypedArray<StringName>(twins_of(kind).settings.duplicate());
}

bool godot::is_of_any_type(const Variant &kind, const StringName &setting) {
	return !holds_nothing(kind) && twins_of(kind).of_any_type.has(setting);
}

StringName godot::setting_behind(const Variant &kind, const StringName &property) {
	if (holds_nothing(kind)) {
		return StringName();
	}
	const StringName *setting = twins_of(kind).behind.getptr(property);
	return setting ? *setting : StringName();
}

TypedArray<Dictionary> godot::twin_settings(const Variant &kind) {
	TypedArray<Dictionary> properties;
	List<PropertyInfo> twins;
	// The local list hides the table of the same name, so the twins have to come through
	// list_twins().
	list_twins(kind, &twins);
	for (const PropertyInfo &twin : twins) {
		Dictionary property;
		property["name"] = twin.name;
		property["type"] = twin.type;
		property["usage"] = twin.usage;
		properties.push_back(property);
	}
	return properties;
}

void godot::list_twins(const Variant &kind, List<PropertyInfo> *r_properties) {
	if (!holds_nothing(kind)) {
		for (const PropertyInfo &twin : twins_of(kind).twins) {
			r_properties->push_back(twin);
		}
	}
}

// A script that is edited is another kind each time.
static Variant kind_as_written(const Variant &kind) {
	Ref<Script> script = kind;
	if (script.is_null()) {
		return kind;
	}
	// The key is the script's id and then a hash for the source of it and of each script below it,
	// as in "12:345:678" for one base. Editing a base therefore changes the key as well.
	String version = String::num_uint64(script->get_instance_id());
	for (; script.is_valid(); script = script->get_base_script()) {
		version += vformat(":%d", script->get_source_code().hash());
	}
	return StringName(version);
}

// Nil where nothing can be made: a script may not compile yet.
static Variant run_mode_of_new(const Variant &kind) {
	Variant made;
	if (Object *script = object_in(kind)) {
		// Only GDScript is created this way; a script in another language leaves the result Nil.
		made = script->is_class("GDScript") ? script->call("new") : Variant();
	} else if (ClassDBSingleton::get_singleton()->can_instantiate(kind)) {
		made = ClassDBSingleton::get_singleton()->instantiate(kind);
	}
	Object *object = object_in(made);
	const Variant mode = object ? object->get("run_mode") : Variant();
	// Scripts may ask about any class.
	if (object && !Object::cast_to<RefCounted>(object)) {
		// A RefCounted goes with the last reference to it, but any other object would stay behind.
		// The run mode has been read by now.
		memdelete(object);
	}
	return mode;
}

int32_t godot::starting_run_mode(const Variant &kind) {
	if (holds_nothing(kind)) {
		return 0;
	}
	const Variant version = kind_as_written(kind);
	const Variant mode = starting_run_modes.get(version, [&] { return run_mode_of_new(kind); });
	// A failed attempt is not kept. Otherwise a script that could not be created once would keep
	// that answer for as long as its source stays the same.
	if (mode.get_type() == Variant::NIL) {
		starting_run_modes.forget(version);
	}
	return whole_part(mode);
}

static StringName setting_of(const Object *object, const StringName &property) {
	// The ending is checked first, so that other properties cost neither a look at the script nor
	// one at the table.
	return is_twin_name(property) ? setting_behind(kind_of(object), property) : StringName();
}

bool godot::get_twin(
		const Object *object, const VariablesBySetting &named, const StringName &property, Variant &r_value) {
	const StringName setting = setting_of(object, property);
	if (setting.is_empty()) {
		return false;
	}
	// A twin with no variable chosen reads as an empty name and still counts as answered.
	r_value = named.get(setting, StringName());
	return true;
}

bool godot::set_twin(Resource *object, VariablesBySetting &named, const StringName &property, const Variant &value) {
	const StringName setting = setting_of(object, property);
	if (setting.is_empty()) {
		return false;
	}
	const StringName variable = holds_nothing(value) ? StringName() : StringName(value.stringify());
	// A new one: the engine's copy of a resource shares its dictionaries.
	named = named.duplicate();
	// Clearing the choice removes the entry, so the dictionary names only settings that do have a
	// variable.
	if (variable.is_empty()) {
		named.erase(setting);
	} else {
		named[setting] = variable;
	}
	// Sent last, so that whoever listens finds the new choice in place.
	object->emit_changed();
	return true;
}
