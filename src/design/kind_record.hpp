#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <functional>
#include <vector>

// What is known of each kind once its file has declared it. The editor and the machine read it here.
namespace godot {

class Script;
class TWMachineBase;

// The plain answer of a condition; whoever asked applies its "invert".
using CompiledCheck = bool (*)(TWMachineBase *machine, Object *condition);

struct SettingRecord {
	PropertyInfo property;
	// set_speed() and get_speed() for "speed".
	String accessors;
	// Its setter, without the way through the engine.
	void (*write)(Object *, const Variant &) = nullptr;
	// Whether two of the kind have the same.
	bool (*is_same)(const Object *, const Object *) = nullptr;
	const char *help = "";
	// Nil leaves the setting as it is, "px" turns metres into pixels, anything else is its value in 2D.
	Variant in_2d;
	// Hidden while the edited design is known to be for the other one.
	bool only_in_2d = false;
	bool only_in_3d = false;
	bool takes_any_type = false;
	// Null when it is always shown.
	std::function<bool(const Object *)> is_shown;
};

struct KindRecord {
	StringName class_name;
	// Null when the class above is a base.
	const KindRecord *parent = nullptr;
	const char *help = "";
	// "flow", as the folder of its file is called. All conditions are in one.
	String category;
	// "res://addons/tarnwick/actions/flow/action_wait.gd": the script that stands for the kind in the editor.
	String front_script;
	// What scripts call an action's implementation by. Conditions have none.
	StringName key;
	// No LocalVector, which would move their std::function as bytes.
	std::vector<SettingRecord> settings;

	// When an action of the kind is done, unless its class says so itself.
	enum Ends { LATER, AS_IT_STARTS, BY_RUN_MODE };
	Ends ends = LATER;

	// What an action does, null where it does nothing, and how a condition answers. One record serves every machine:
	// what lasts between these calls lies in the machine's slot.
	void (*enter)(TWMachineBase *, Object *, int32_t) = nullptr;
	void (*update)(TWMachineBase *, Object *, int32_t, double) = nullptr;
	void (*exit)(TWMachineBase *, Object *, int32_t) = nullptr;
	// Only scripts ask for it, with a code that the kind gives a meaning to.
	void (*other)(TWMachineBase *, Object *, int32_t, int32_t) = nullptr;
	CompiledCheck check = nullptr;

	// Where the class keeps the address of this record.
	const KindRecord **place = nullptr;

	// Both look at the kinds above it, too.
	const SettingRecord *setting(const StringName &p_name) const;
	CompiledCheck inherited_check() const;
	// Only a script can have the kind word a warning for no machine. That is an error for some, and nothing for others.
	bool may_warn(const TWMachineBase *p_machine) const;
	// Takes a setting that means nothing now out of the inspector.
	void hide_unused(const Object *p_holder, PropertyInfo &r_property) const;
};

// For what may be null.
template <typename... Params, typename... Args>
void do_work(void (*p_work)(Params...), const Args &...p_arguments) {
	if (p_work) {
		p_work(p_arguments...);
	}
}

// All of these answer null when there is none.
const KindRecord *record_of_class(const StringName &p_class_name);
const KindRecord *record_of_key(const StringName &p_key);
// The kind that the script stands for. One that extends such a script may do something else.
const KindRecord *record_of_front_script(const Script *p_script);
// By the object's script or, without one, by its class.
const KindRecord *record_behind(const Object *p_object);
// In the order of their classes. The records stay where they are.
const HashMap<StringName, KindRecord> &kind_records();
// An empty one, whose address is written to the place.
KindRecord &add_kind_record(const StringName &p_class_name, const StringName &p_parent, const KindRecord **p_place);
// Once all is said of it: by its key and its script.
void file_kind_record(const KindRecord &p_record);

// What the editor calls an action or a condition: "TWPlaySoundAction" is "Play Sound". Empty for the bare bases.
String title_of(Object *object);

} // namespace godot
