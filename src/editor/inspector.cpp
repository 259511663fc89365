/*
 * Decides how settings appear in the inspector: with which starting values, for which world, and
 * as what type. Starting values for 2D come from the kinds' records. The world comes from a
 * machine's own place in the scene where there is one, and otherwise from the side that the editor
 * has set, which the functions here share. Any-type settings are found in the record or in the
 * source of a script. InspectorRows wraps a write and reports when it changed the property list.
 */
#include "inspector.hpp"

#include "base/name.hpp"
#include "base/per_kind.hpp"
#include "base/places.hpp"
#include "base/values.hpp"
#include "design/condition.hpp"
#include "design/kind_record.hpp"
#include "design/twins.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

static int64_t shown_side = -1;
static const AtTheEnd forget_side([] { shown_side = -1; });
static PerKind<PackedStringArray> any_type_settings_of_scripts;

Dictionary godot::starts_in_2d() {
	Dictionary values;
	for (const KeyValue<StringName, KindRecord> &kind : kind_records()) {
		for (const SettingRecord &setting : kind.value.settings) {
			if (setting.in_2d.get_type() != Variant::NIL) {
				values[vformat("%s:%s", kind.key, setting.property.name)] = setting.in_2d;
			}
		}
	}
	values.make_read_only();
	return values;
}

void godot::suit_settings_2d(Object *p_object) {
	ERR_FAIL_NULL(p_object);
	const KindRecord *kind = record_of_class(kind_name(p_object));
	if (!kind) {
		return;
	}
	for (const SettingRecord &setting : kind->settings) {
		const StringName &name = setting.property.name;
		// Multiplies what the object holds now, so 3 metres become 96 pixels. A second call would
		// make 3072 of it, so an object should be suited once, while its values are still in
		// metres.
		if (setting.in_2d == Variant("px")) {
			p_object->set(name, double(p_object->get(name)) * pixels_per_metre);
		} else if (setting.in_2d.get_type() != Variant::NIL) {
			p_object->set(name, setting.in_2d);
		}
	}
}

void godot::set_shown_on_2d(int64_t state) {
	// Brought down to -1, 0 or 1, because the readers compare with exactly 1 and -1.
	shown_side = SIGN(state);
}

int64_t godot::get_shown_on_2d() {
	return shown_side;
}

bool godot::shown_on_2d_known() {
	return shown_side != -1;
}

static const Node *as_machine(const Object *object) {
	return object && object->is_class("TWMachine") ? Object::cast_to<Node>(object) : nullptr;
}

bool godot::shown_on_2d(const Object *object) {
	const Node *machine = as_machine(object);
	if (!machine && object && !Object::cast_to<TWMachineAction>(object) &&
			!Object::cast_to<TWMachineCondition>(object)) {
		machine = as_machine(object_in(object->get("machine")));
	}
	if (!machine) {
		// A side that isn't known counts as not 2D here, which is why may_be_for_2d asks about
		// that first.
		return shown_side == 1;
	}
	const NodePath path = machine->get("target_path");
	return is_2d(path.is_empty() ? machine->get_parent() : machine->get_node_or_null(path));
}

bool godot::may_be_for_2d(const Object &holder) {
	return !shown_on_2d_known() || shown_on_2d(&holder);
}

bool godot::may_be_for_3d(const Object &holder) {
	return !shown_on_2d(&holder);
}

void godot::hide_from_panels(Dictionary property) {
	// A Dictionary shares its contents when passed by value, so the caller's property changes. The
	// storage bit stays, and the setting is still saved.
	property["usage"] = int64_t(property.get("usage", 0)) & ~PROPERTY_USAGE_EDITOR;
}

void godot::show_as_any_type(Dictionary property) {
	property["type"] = Variant::NIL;
	property["usage"] = int64_t(property.get("usage", 0)) | PROPERTY_USAGE_NIL_IS_VARIANT;
}

bool godot::is_any_type_setting(const KindRecord *kind, const Ref<Script> &script, const StringName &setting) {
	const SettingRecord *declared = kind ? kind->setting(setting) : nullptr;
	return Engine::get_singleton()->is_editor_hint() &&
			((declared && declared->takes_any_type) || holds_any_type(script, setting));
}

// `@export var amount: Variant = 3`
static PackedStringArray any_type_exports(Ref<Script> script) {
	PackedStringArray names;
	for (; script.is_valid(); script = script->get_base_script()) {
		for (const String &line : script->get_source_code().split("\n")) {
			const String declaration = line.strip_edges();
			const int64_t begins = declaration.find("var ");
			if (declaration.begins_with("@export") && declaration.contains(": Variant") && begins >= 0) {
				// In the example above, "var " begins at 8, so the name is cut from 12 on:
				// "amount: Variant = 3", and up to the colon "amount".
				const String name = declaration.substr(begins + 4);
				names.push_back(name.substr(0, name.find(":")).strip_edges());
			}
		}
	}
	return names;
}

bool godot::holds_any_type(const Ref<Script> &script, const String &setting) {
	return script.is_valid() && Engine::get_singleton()->is_editor_hint() &&
			any_type_settings_of_scripts.get(script, [&] { return any_type_exports(script); }).has(setting);
}

InspectorRows::InspectorRows(Object *p_holder) :
		holder(p_holder->has_connections(TW_NAME("property_list_changed")) && !p_holder->is_blocking_signals()
						? p_holder
						: nullptr) {
	if (holder) {
		rows = holder->get_property_list();
	}
}

InspectorRows::~InspectorRows() {
	// Compared after the write, so this object must live across it, and the holder must outlive
	// both.
	if (holder && holder->get_property_list() != rows) {
		holder->notify_property_list_changed();
	}
}
