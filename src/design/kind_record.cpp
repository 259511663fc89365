#include "kind_record.hpp"

#include "base/name.hpp"
#include "base/property_records.hpp"
#include "twins.hpp"

#include <godot_cpp/classes/script.hpp>

using namespace godot;

static HashMap<StringName, KindRecord> records;

const SettingRecord *KindRecord::setting(const StringName &p_name) const {
	for (const SettingRecord &own : settings) {
		if (is_same(own.property.name, p_name)) {
			return &own;
		}
	}
	return parent ? parent->setting(p_name) : nullptr;
}

void KindRecord::hide_unused(const Object *p_holder, PropertyInfo &r_property) const {
	const SettingRecord *named = setting(r_property.name);
	if (named && named->is_shown && !named->is_shown(p_holder)) {
		hide_from_inspector(r_property);
	}
}

const KindRecord *godot::kind_of_class(const StringName &p_class_name) {
	return records.getptr(p_class_name);
}

const HashMap<StringName, KindRecord> &godot::kind_records() {
	return records;
}

KindRecord &godot::add_kind_record(
		const StringName &p_class_name, const StringName &p_parent, const KindRecord **p_place) {
	KindRecord &record = records[p_class_name];
	record.class_name = p_class_name;
	record.parent = kind_of_class(p_parent);
	record.place = p_place;
	*p_place = &record;
	return record;
}

void godot::forget_kind_records() {
	for (const KeyValue<StringName, KindRecord> &kind : records) {
		*kind.value.place = nullptr;
	}
	records.clear();
}

String godot::title_of(Object *object) {
	const StringName class_name = object->get_class();
	const Ref<Script> script = object->get_script();
	String title = class_name;
	if (script.is_valid()) {
		title = script->get_global_name();
	} else if (is_base_class(class_name)) {
		return String();
	}
	return title.trim_prefix("TW").trim_suffix("Action").trim_suffix("Condition").capitalize();
}
