#pragma once

#include "action.hpp"
#include "condition.hpp"

#include "machine/late_call.hpp"
#include "machine/machine_base.hpp"

namespace godot {

// Copies the machine's variables into the settings of any action or condition that are read from them.
void read_settings_for(TWMachineBase *p_machine, Object *p_holder);
// Every setting that the kind of the second declares, by its name.
void copy_settings(const Object *p_from, Object *r_to);

// Reads the settings of an action or a condition for one machine, through the arrow: chase->speed.
//
// Machines that run the same design share its actions, so a setting that is read from a variable holds the value of
// whichever machine read it last. The arrow reads it again when that was another one. What it gives may therefore
// change with every call that leaves our code, as sending an event does: copy what you need afterwards.
template <typename T> class SettingsFor {
public:
	SettingsFor(TWMachineBase *p_machine, Object *p_holder) :
			machine(p_machine),
			holder(p_holder),
			machine_id(p_machine->get_instance_id()),
			settings(Object::cast_to<T>(p_holder)) {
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
		if (settings->must_read_for(machine_id) && machine_exists()) {
			settings->read_variables(machine->as_machine_node());
		}
		return *settings;
	}
	const T *operator->() const { return &**this; }

	// Whatever is called can free the machine: ask still_here() before using it again.
	TWMachineBase *const machine;
	// The action or the condition itself, for what goes by its identity.
	Object *const holder;

protected:
	bool machine_exists() const { return ObjectDB::get_instance(machine_id) != nullptr; }

private:
	const uint64_t machine_id;
	T *settings;
	Ref<T> stand_in;
};

// An action at work in one slot of one machine. It is made for each call and must not be kept: later() gives whatever
// happens afterwards one of its own.
template <typename T> class Work : public SettingsFor<T> {
public:
	Work(TWMachineBase *p_machine, Object *p_action, int32_t p_index) :
			SettingsFor<T>(p_machine, p_action), index(p_index) {}

	const int32_t index;

	// What the action remembers until its state is left. Writes to it stay.
	Dictionary memory() const { return is_late() ? kept_memory : this->machine->slot(index); }
	bool every_frame() const { return (*this)->get_run_mode() == TWMachineAction::EVERY_FRAME; }

	// Does nothing once the state was left or the machine is gone.
	void finish() const {
		if (is_late()) {
			finisher.call();
		} else if (this->machine_exists()) {
			this->machine->finish(index);
		}
	}
	// In enter, update and exit: false once what the action called has moved the machine on.
	bool still_here() const { return this->machine_exists() && this->machine->still_here(); }

	// A callable for a signal, a timer or the end of a tween. It calls `then` with this slot's work and the arguments
	// that came, its settings read afresh, and does nothing once the machine is gone. The state may have been left:
	// finishing does nothing then, and nobody reads the memory any more.
	//     timer->connect("timeout", shake.later("Camera Shake: settle",
	//             [](Work<TWCameraShakeAction> &shake, const LateArguments &) { ... }));
	template <typename F> Callable later(const char *p_text, F p_then) const {
		return late_call(this->machine, p_text,
				[then = std::move(p_then), action = Ref<Resource>(Object::cast_to<Resource>(this->holder)),
						slot = index, ends = is_late() ? finisher : this->machine->finisher(index),
						remembered = memory()](TWMachineBase *p_machine, const LateArguments &p_arguments) {
					read_settings_for(p_machine, action.ptr());
					Work<T> work(p_machine, action.ptr(), slot);
					work.finisher = ends;
					work.kept_memory = remembered;
					then(work, p_arguments);
				});
	}

private:
	// Only when called late: by then the number of the slot may belong to another state's action.
	Callable finisher;
	Dictionary kept_memory;

	bool is_late() const { return finisher.is_valid(); }
};

// A condition while a machine asks it. The answer is the plain one: whoever asked applies `invert`.
template <typename T> class Question : public SettingsFor<T> {
public:
	using SettingsFor<T>::SettingsFor;

	// What the condition remembers for the slot that asks.
	Dictionary memory() const { return this->machine->condition_slot(); }
};

} // namespace godot
