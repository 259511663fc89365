#pragma once

#include "design/kind_record.hpp"

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <memory>

namespace godot {

class TWMachineBase;

// What a kind of action does. One object serves every machine, so it holds nothing of a run: what must last
// between calls lives in the machine's slot.
class TWNativeAction {
public:
	virtual ~TWNativeAction() = default;
	// Does the work and then finishes the slot, unless the action goes on in update.
	virtual void enter(TWMachineBase *machine, Object *action, int32_t index) = 0;
	virtual void update(TWMachineBase *machine, Object *action, int32_t index, double delta) {}
	virtual void exit(TWMachineBase *machine, Object *action, int32_t index) {}
	// Only scripts come here, through native_action() with a code that the kind gives a meaning to.
	virtual void other(TWMachineBase *machine, Object *action, int32_t index, int32_t what) {}
};

// A function that the add-on's scripts call by name, with their arguments in one list.
using NativeHelper = Variant (*)(const Array &arguments);

// Makes a function a helper, from the file that holds it: static const NativeHelperEntry said_entry("said", &said);
class NativeHelperEntry {
public:
	NativeHelperEntry(const char *name, NativeHelper helper);

private:
	friend class NativeRegistry;

	const char *name;
	NativeHelper helper;
	const NativeHelperEntry *next;
};

// The kinds' declarations fill the registry when their classes are registered. A later entry under the same key or
// path replaces the earlier one, for look-ups made from then on.
void register_native_action(const StringName &key, const String &front_script, std::shared_ptr<TWNativeAction> native);
void register_compiled_condition(const String &front_script, CompiledCheck check);
void register_class_script(const StringName &class_name, const String &front_script);

// All of these answer null when there is nothing. What they answer lives until forget_native_registry().
TWNativeAction *native_named(const StringName &key);
TWNativeAction *native_for(Object *action);
// The check of the condition's script or of what it extends.
CompiledCheck compiled_check_for(Object *condition);
// Only the check of the very script or class: a script that extends a front script may answer differently.
CompiledCheck own_compiled_check_for(Object *condition);
CompiledCheck compiled_check_of_class(StringName class_name);
// Empty for a class that has none.
String front_script_of_class(const StringName &class_name);

Variant tw_native_helper(const StringName &name, const Array &arguments);

// Ends every implementation. The last thing the extension's terminator does.
void forget_native_registry();

} // namespace godot
