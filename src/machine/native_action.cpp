/*
 * Maps an action, a condition, a class name or a helper name to the compiled code that runs for
 * it. Registrations fill tables keyed by name and by the path of a front script. Look-ups go by
 * the path of an object's script, or by its class where it has none. Answers for scripts are kept
 * by instance id, misses included, so registering an action or a check empties the caches built on
 * it. Implementations are handed out as raw pointers, which hold because the registry owns them,
 * replaced ones too, until forget_native_registry().
 */
#include "native_action.hpp"

#include "base/name.hpp"
#include "base/values.hpp"
#include "design/condition.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/templates/local_vector.hpp>

using namespace godot;

namespace {

// Unlike operator[], this adds nothing to the table for an absent key. The answer is then null for
// the pointers kept here, or an empty String for a path.
template <typename Key, typename Value, typename... Ways>
Value find(const HashMap<Key, Value, Ways...> &p_table, const Key &p_key) {
	const Value *found = p_table.getptr(p_key);
	return found ? *found : Value();
}

// Null for an object without one. Lives as long as the object keeps it.
Script *script_of(Object *p_object) {
	Object *script = object_in(p_object->get_script());
	return script ? Object::cast_to<Script>(script) : nullptr;
}

// Conditions are asked every frame, so one without a script isn't looked up by the name of its class.
CompiledCheck declared_check_of(const TWMachineCondition *p_ours) {
	// p_ours may be null, as after a failed cast, and a kind may have no record: both give null.
	return p_ours && p_ours->kind_record() ? p_ours->kind_record()->check : nullptr;
}

} // namespace

namespace godot {

class NativeRegistry {
public:
	// The constructor copies the chain of helpers once, so an entry linked after the first call
	// isn't found. A call after forget_native_registry() makes a new registry that knows the
	// helpers but no registered action or check.
	static NativeRegistry &get() {
		if (!registry) {
			registry = std::make_unique<NativeRegistry>();
		}
		return *registry;
	}

	static std::unique_ptr<NativeRegistry> registry;
	// Made as the library is loaded, so they are only text and addresses.
	static const NativeHelperEntry *first_helper;

	NameMap<TWNativeAction *> by_name;
	HashMap<String, TWNativeAction *> by_script;
	HashMap<String, CompiledCheck> checks;
	HashMap<StringName, String> script_of_class;
	NameMap<NativeHelper> helpers;
	// Also those that were replaced: a machine may still be running them.
	LocalVector<std::shared_ptr<TWNativeAction>> owned;

	// By the instance id of a script, which is never given twice. Null says that there is nothing to find.
	HashMap<uint64_t, TWNativeAction *> known_natives;
	// These answers include what a script inherits, those of known_own_checks only what is
	// registered under its very path. A script that extends a front script can differ in the two,
	// so they can't share a table.
	HashMap<uint64_t, CompiledCheck> known_checks;
	HashMap<uint64_t, CompiledCheck> known_own_checks;

	NativeRegistry() {
		// The chain begins with the entry made last. If two share a name, the one made first is
		// written last and stays.
		for (const NativeHelperEntry *entry = first_helper; entry; entry = entry->next) {
			helpers[entry->name] = entry->helper;
		}
	}

	CompiledCheck check_of_script(const Script *p_script) {
		if (const CompiledCheck *known = known_own_checks.getptr(p_script->get_instance_id())) {
			return *known;
		}
		// A null is stored too, so a script without a check costs one look-up by path and later
		// calls stop at the id.
		return known_own_checks[p_script->get_instance_id()] = find(checks, p_script->get_path());
	}
};

std::unique_ptr<NativeRegistry> NativeRegistry::registry;
// Null is a constant initialiser, so it stands before any entry's constructor runs, whichever
// file's statics are made first.
const NativeHelperEntry *NativeRegistry::first_helper = nullptr;

NativeHelperEntry::NativeHelperEntry(const char *p_name, NativeHelper p_helper) :
		name(p_name), helper(p_helper), next(NativeRegistry::first_helper) {
	// The initialiser list has already put the old head into next. Were the head set before that,
	// the entry would point to itself.
	NativeRegistry::first_helper = this;
}

void register_native_action(
		const StringName &p_key, const String &p_front_script, std::shared_ptr<TWNativeAction> p_native) {
	NativeRegistry &registry = NativeRegistry::get();
	registry.by_name[p_key] = p_native.get();
	registry.by_script[p_front_script] = p_native.get();
	// Comes after both get() calls, since the move leaves p_native null.
	registry.owned.push_back(std::move(p_native));
	// An earlier answer, null or a replaced implementation, would otherwise hide the new one.
	registry.known_natives.clear();
}

void register_compiled_condition(const String &p_front_script, CompiledCheck p_check) {
	NativeRegistry &registry = NativeRegistry::get();
	registry.checks[p_front_script] = p_check;
	// Both caches derive from checks: a script that was asked about before its check came would go
	// on answering null.
	registry.known_checks.clear();
	registry.known_own_checks.clear();
}

void register_class_script(const StringName &p_class_name, const String &p_front_script) {
	NativeRegistry::get().script_of_class[p_class_name] = p_front_script;
}

TWNativeAction *native_named(const StringName &p_key) {
	return find(NativeRegistry::get().by_name, p_key);
}

TWNativeAction *native_for(Object *p_action) {
	NativeRegistry &registry = NativeRegistry::get();
	Script *script = script_of(p_action);
	if (!script) {
		return find(registry.by_script, front_script_of_class(p_action->get_class()));
	}
	if (TWNativeAction *const *known = registry.known_natives.getptr(script->get_instance_id())) {
		return *known;
	}
	// A script that extends a front script may do something else: it runs through its own methods.
	return registry.known_natives[script->get_instance_id()] = find(registry.by_script, script->get_path());
}

CompiledCheck compiled_check_for(Object *p_condition) {
	NativeRegistry &registry = NativeRegistry::get();
	Script *script = script_of(p_condition);
	if (!script) {
		const CompiledCheck own = declared_check_of(Object::cast_to<TWMachineCondition>(p_condition));
		return own ? own : compiled_check_of_class(p_condition->get_class());
	}
	if (const CompiledCheck *known = registry.known_checks.getptr(script->get_instance_id())) {
		return *known;
	}
	CompiledCheck check = nullptr;
	// The nearest script wins. If C extends B and B extends a front script A, C and B give null
	// and A's check is taken in the third round.
	for (Ref<Script> from = script; from.is_valid() && !check; from = from->get_base_script()) {
		check = registry.check_of_script(from.ptr());
	}
	if (!check) {
		// No script in the chain has one, so the engine or extension class beneath them is asked,
		// and then its parents.
		check = compiled_check_of_class(script->get_instance_base_type());
	}
	return registry.known_checks[script->get_instance_id()] = check;
}

// A declared check stands unless has_own_check() gives the script its say. Then only the script's
// own path counts: with nothing registered there the answer is null, even if the class declares a
// check.
CompiledCheck own_compiled_check_for(Object *p_condition, const TWMachineCondition *p_ours) {
	const CompiledCheck declared = declared_check_of(p_ours);
	if (declared && !p_ours->has_own_check()) {
		return declared;
	}
	Script *script = script_of(p_condition);
	return script ? NativeRegistry::get().check_of_script(script) : declared;
}

CompiledCheck compiled_check_of_class(StringName p_class_name) {
	const NativeRegistry &registry = NativeRegistry::get();
	// A class is passed over if it has no front script or if that script has no check. The parent
	// of the topmost class is an empty name, which ends the loop.
	for (; !p_class_name.is_empty(); p_class_name = ClassDBSingleton::get_singleton()->get_parent_class(p_class_name)) {
		if (CompiledCheck check = find(registry.checks, find(registry.script_of_class, p_class_name))) {
			return check;
		}
	}
	return nullptr;
}

String front_script_of_class(const StringName &p_class_name) {
	return find(NativeRegistry::get().script_of_class, p_class_name);
}

Variant tw_native_helper(const StringName &p_name, const Array &p_arguments) {
	const NativeHelper helper = find(NativeRegistry::get().helpers, p_name);
	ERR_FAIL_NULL_V_MSG(helper, Variant(), vformat("Tarnwick has no compiled helper called %s.", p_name));
	return helper(p_arguments);
}

void forget_native_registry() {
	NativeRegistry::registry.reset();
}

} // namespace godot
