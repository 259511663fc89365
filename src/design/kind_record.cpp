/*
 * Keeps one record for each declared kind and finds it by class, key or front script.
 * add_kind_record() makes the record, its declarer fills it in, and file_kind_record() then enters
 * it in the other tables. Those tables, the parent links and the classes' own places all hold bare
 * pointers into records, so a record has to stay put until everything is forgotten at the end.
 */
#include "kind_record.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/property_records.hpp"
#include "base/values.hpp"
#include "twins.hpp"

#include <godot_cpp/classes/script.hpp>

using namespace godot;

static HashMap<StringName, KindRecord> records;
static HashMap<StringName, const KindRecord *> by_key;
static HashMap<String, const KindRecord *> by_script;
// By the instance id of a script, which is never given twice.
static HashMap<uint64_t, const KindRecord *> known_scripts;

template <typename Key>
static const KindRecord *find(const HashMap<Key, const KindRecord *> &p_table, const Key &p_key) {
	const KindRecord *const *found = p_table.getptr(p_key);
	return found ? *found : nullptr;
}

const SettingRecord *KindRecord::setting(const StringName &p_name) const {
	// The kind's own settings come first, so one of the same name further up is never reached.
	for (const SettingRecord &own : settings) {
		if (is_same(own.property.name, p_name)) {
			return &own;
		}
	}
	return parent ? parent->setting(p_name) : nullptr;
}

CompiledCheck KindRecord::inherited_check() const {
	// The nearest check up the chain wins. Null means that no kind in it has one.
	return check || !parent ? check : parent->inherited_check();
}

bool KindRecord::may_warn(const TWMachineBase *p_machine) const {
	if (category == "items") {
		// Without a machine, "items" reports an error, "audio" and "camera" quietly say no, and
		// other categories may warn.
		ERR_FAIL_NULL_V(p_machine, false);
	}
	return p_machine || (category != "audio" && category != "camera");
}

void KindRecord::hide_unused(const Object *p_holder, PropertyInfo &r_property) const {
	const SettingRecord *named = setting(r_property.name);
	if (named && named->is_shown && !named->is_shown(p_holder)) {
		hide_from_inspector(r_property);
	}
}

const KindRecord *godot::record_of_class(const StringName &p_class_name) {
	return records.getptr(p_class_name);
}

const KindRecord *godot::record_of_key(const StringName &p_key) {
	return find(by_key, p_key);
}

const KindRecord *godot::record_of_front_script(const Script *p_script) {
	const uint64_t id = p_script->get_instance_id();
	if (const KindRecord *const *known = known_scripts.getptr(id)) {
		return *known;
	}
	// A miss is remembered as null too, so a script has to be filed before it is first asked
	// about.
	return known_scripts[id] = find(by_script, p_script->get_path());
}

const KindRecord *godot::record_behind(const Object *p_object) {
	const Script *script = Object::cast_to<Script>(object_in(p_object->get_script()));
	// A script decides alone: if it is no front script, the answer is null, even when the class
	// below has a record.
	return script ? record_of_front_script(script) : record_of_class(p_object->get_class());
}

const HashMap<StringName, KindRecord> &godot::kind_records() {
	return records;
}

KindRecord &godot::add_kind_record(
		const StringName &p_class_name, const StringName &p_parent, const KindRecord **p_place) {
	KindRecord &record = records[p_class_name];
	record.class_name = p_class_name;
	// The parent must have been added before, or the link stays null and nothing is inherited.
	record.parent = record_of_class(p_parent);
	record.place = p_place;
	*p_place = &record;
	return record;
}

void godot::file_kind_record(const KindRecord &p_record) {
	by_script[p_record.front_script] = &p_record;
	// Conditions have no key, and would all overwrite one another under the empty one.
	if (!p_record.key.is_empty()) {
		by_key[p_record.key] = &p_record;
	}
}

// The places are emptied while the records that name them still exist. The tables of pointers go
// before the records they point to.
static const AtTheEnd forget_records([] {
	for (const KeyValue<StringName, KindRecord> &kind : records) {
		*kind.value.place = nullptr;
	}
	known_scripts.clear();
	by_script.clear();
	by_key.clear();
	records.clear();
});

String godot::title_of(Object *object) {
	const StringName class_name = object->get_class();
	const Ref<Script> script = object->get_script();
	// A front script has no name of its own.
	String title = script.is_valid() ? String(script->get_global_name()) : String();
	// A script's global name goes before the class name.
	if (title.is_empty() && !is_base_class(class_name)) {
		title = class_name;
	}
	return title.trim_prefix("TW").trim_suffix("Action").trim_suffix("Condition").capitalize();
}
