#pragma once

#include "base/nodes.hpp"
#include "design/action.hpp"
#include "design/condition.hpp"
#include "machine/machine_base.hpp"

namespace godot {

// Every setting that the kind of the second declares, by its name.
void copy_settings(const Object *p_from, Object *r_to);

// The name of a cause or a choice is a number to them.
template <typename V>
decltype(auto) for_scripts(const V &p_value) {
	if constexpr (std::is_enum_v<V>) {
		return int64_t(p_value);
	} else if constexpr (std::is_null_pointer_v<V>) {
		return Variant();
	} else {
		return (p_value);
	}
}

// Reads the settings of an action or a condition for one machine, through the arrow: chase->speed.
//
// Machines that run the same design share its actions, so a setting that is read from a variable holds the value of
// whichever machine read it last. The arrow reads it again when that was another one. What it gives may therefore
// change with every call that leaves our code, as sending an event does: copy what you need afterwards.
template <typename T>
class SettingsFor {
public:
	SettingsFor(TWMachineBase *p_machine, Object *p_holder) :
			machine(p_machine), holder(p_holder), handle(p_machine), settings(as_class<T>(p_holder)) {
		if (!settings) {
			// A script that isn't based on the class stands for it by having the same settings.
			stand_in.instantiate();
			copy_settings(p_holder, stand_in.ptr());
			settings = stand_in.ptr();
		}
	}
	SettingsFor(const SettingsFor &) = delete;
	SettingsFor &operator=(const SettingsFor &) = delete;

	const T &operator*() const {
		if (settings->must_read_for(handle.get_id()) && machine_exists()) {
			settings->read_variables(machine->as_machine_node());
		}
		return *settings;
	}
	const T *operator->() const { return &**this; }

	// Whatever is called can free the machine. After an event, a signal, a script or a variable that was written, ask
	// before using it again.
	TWMachineBase *const machine;
	// The action or the condition itself, for what goes by its identity.
	Object *const holder;

	bool machine_exists() const { return handle.get(); }

	// Calls a bound method of the kind. A script that extends the kind or stands for it may have its own by that name.
	template <typename C, typename R, typename... Params, typename... Args>
	R call(const char *p_name, R (C::*p_method)(Params...) const, const Args &...p_arguments) const {
		const T &read = **this;
		if (holder->get_script().get_validated_object() && holder->has_method(p_name)) {
			return R(holder->call(p_name, for_scripts(p_arguments)...));
		}
		return (read.*p_method)(p_arguments...);
	}

protected:
	bool reads_variables() const { return settings->reads_variables(); }

private:
	const MachineHandle handle;
	T *settings;
	Ref<T> stand_in;
};

} // namespace godot
