/*
 * Fills in the record that describes a kind of action or condition, and hands its constants and
 * properties to the engine. Kind<T>::declare() drives it: the constructor adds the record, the
 * kind's description adds settings and choices to it, and finish() binds what was gathered.
 * copy_settings() later reads the same records to carry values from one object to another.
 */
#include "kind.hpp"

using namespace godot;

KindDeclaration::KindDeclaration(
		const StringName &p_class_name, const StringName &p_parent, const KindRecord **p_place, const char *p_file) :
		record(&add_kind_record(p_class_name, p_parent, p_place)) {
	// "src/conditions/timer.cpp" gives "conditions", the word that finish() looks for.
	record->category = String(p_file).replace("\\", "/").get_base_dir().get_file();
}

SettingRecord &KindDeclaration::add_setting(const char *p_name, Variant::Type p_type) {
	SettingRecord added;
	added.property.name = p_name;
	added.property.type = p_type;
	record->settings.push_back(added);
	// Hands back the stored entry, not the local copy, so that what Setting<T> adds later reaches
	// the record.
	return record->settings[record->settings.size() - 1];
}

// Goes through "SET, ADD, TOGGLE = 3" by name and value.
template <typename F>
static void each_constant(const EnumText &p_enum, F p_visit) {
	int64_t value = 0;
	for (const String &constant : String(p_enum.constants).split(",")) {
		const PackedStringArray sides = constant.split("=");
		// A constant without a number goes on from the one before: "A, B = 5, C" gives 0, 5 and 6.
		value = sides.size() > 1 ? sides[1].strip_edges().to_int() : value;
		p_visit(sides[0].strip_edges(), value++);
	}
}

String godot::label_of(const EnumText &p_enum, int64_t p_value) {
	String label;
	each_constant(
			p_enum, [&](const String &name, int64_t value) { label = value == p_value ? name.capitalize() : label; });
	return label;
}

// Offers it as "Set:0,Add:1,Toggle:3".
void KindDeclaration::add_choice(SettingRecord &r_setting, const EnumText &p_enum) {
	PackedStringArray labels;
	each_constant(p_enum, [&](const String &name, int64_t value) {
		constants[{ p_enum.name, name }] = value;
		labels.push_back(vformat("%s:%d", name.capitalize(), value));
	});
	r_setting.property.hint = PROPERTY_HINT_ENUM;
	r_setting.property.hint_string = String(",").join(labels);
	r_setting.property.usage |= PROPERTY_USAGE_CLASS_IS_ENUM;
	r_setting.property.class_name = vformat("%s.%s", record->class_name, p_enum.name);
}

MethodDefinition godot::method_as_written(const char *p_name, const char *p_parameters) {
	MethodDefinition method = D_METHOD(p_name);
	for (const String &parameter : String(p_parameters).split(", ", false)) {
		const PackedStringArray words = parameter.split(" ");
		// The last word is the name: "const String &why" gives "why".
		method.args.push_back(words[words.size() - 1].trim_prefix("*").trim_prefix("&"));
	}
	return method;
}

void KindDeclaration::finish() {
	// "TWPointerOverUiCondition" is "pointer_over_ui".
	const String own_name =
			record->class_name.trim_prefix("TW").trim_suffix("Action").trim_suffix("Condition").to_snake_case();
	const String name = script_name.is_empty() ? own_name : script_name;
	if (record->category == "conditions") {
		record->front_script = vformat("res://addons/tarnwick/conditions/condition_%s.gd", name);
	} else {
		record->front_script = vformat("res://addons/tarnwick/actions/%s/action_%s.gd", record->category, name);
		// A key told by key() stays. Only actions fall back to the script's name.
		record->key = record->key.is_empty() ? StringName(name) : record->key;
	}
	for (const auto &[names, value] : constants) {
		ClassDB::bind_integer_constant(record->class_name, names.first, names.second, value);
	}
	// The accessors must be bound by now, as Kind::setting() does, since the engine looks them up
	// by name here.
	for (const SettingRecord &setting : record->settings) {
		ClassDB::add_property(
				record->class_name, setting.property, "set_" + setting.accessors, "get_" + setting.accessors);
	}
	file_kind_record(*record);
}

void godot::copy_settings(const Object *p_from, Object *r_to) {
	const auto copy = [&](const StringName &name, bool takes_nil = false) {
		const Variant value = p_from->get(name);
		// Nil also comes back for a property the source lacks, so the target then keeps its
		// default. Where any type is allowed, nil may be the real value and is copied.
		if (takes_nil || value.get_type() != Variant::NIL) {
			r_to->set(name, value);
		}
	};
	copy("run_mode");
	copy("update_interval");
	// Climbs from the target's class through its parents, so inherited settings are copied too.
	for (const KindRecord *kind = record_of_class(r_to->get_class()); kind; kind = kind->parent) {
		for (const SettingRecord &setting : kind->settings) {
			copy(setting.property.name, setting.takes_any_type);
		}
	}
}
