#pragma once

#include "settings_for.hpp"

#include "base/late_call.hpp"

// Has the kind say what is wrong, in its own _warn_...() or in that of a script that stands for it:
//     TW_WARN(send, _warn_send, 1, node);
// The machine and, for an action, the slot come first by themselves.
#define TW_WARN(m_work, m_method, ...)                                                                                 \
	(m_work).warn(#m_method, &std::decay_t<decltype(*(m_work))>::m_method, ##__VA_ARGS__)
// The same for a condition that can't answer: it says why unless it has before, and the answer is no.
//     return TW_REFUSE(question, _warn_tile, 1, node);
#define TW_REFUSE(m_question, m_method, ...)                                                                           \
	(m_question).refuse(#m_method, &std::decay_t<decltype(*(m_question))>::m_method, __VA_ARGS__)

namespace godot {

// An action at work in one slot of one machine. It is made for each call and must not be kept: later() gives whatever
// happens afterwards one of its own.
template <typename T>
class Work : public SettingsFor<T> {
public:
	Work(TWMachineBase *p_machine, Object *p_action, int32_t p_index) :
			SettingsFor<T>(p_machine, p_action), index(p_index) {}

	const int32_t index;

	// What the action remembers until its state is left. Writes to it stay.
	Dictionary memory() const { return late ? this->machine->_core_slot(serial, index) : this->machine->slot(index); }
	bool every_frame() const { return (*this)->get_run_mode() == TWMachineAction::EVERY_FRAME; }
	// Keeps an answer until the state is left. True for the first one, and for one that isn't what it was.
	bool is_news(const StringName &p_key, const Variant &p_answer) const {
		Dictionary kept = memory();
		const Variant last = kept.get(p_key, Variant());
		kept[p_key] = p_answer;
		return last.get_type() != p_answer.get_type() || last != p_answer;
	}

	// Writes the variable that a setting names, if it names one. False once that has ended the state.
	bool store(const StringName &p_variable, const Variant &p_value) const {
		if (!p_variable.is_empty() && this->machine_exists()) {
			this->machine->set_value(p_variable, p_value);
		}
		return still_here();
	}
	// See TW_WARN.
	template <typename M, typename... Args>
	void warn(const char *p_name, M p_method, const Args &...p_arguments) const {
		this->call(p_name, p_method, this->machine, index, p_arguments...);
	}

	// Does nothing once the state was left or the machine is gone.
	void finish() const {
		if (!this->machine_exists()) {
			return;
		}
		if (late) {
			this->machine->_core_finish_serial(serial, index);
		} else {
			this->machine->finish(index);
		}
	}
	// False once the state was left or the machine is gone.
	bool still_here() const {
		return this->machine_exists() && (late ? this->machine->_core_is_live(serial) : this->machine->still_here());
	}

	// A callable for a signal, a timer or the end of a tween. It calls `then` with this slot's work and the arguments
	// that came, its settings read afresh, also when the state was left meanwhile; it does nothing once the machine is
	// gone.
	//     timer->connect("timeout", shake.later("Camera Shake: settle", settle));
	template <typename F>
	Callable later(const char *p_text, F p_then) const {
		return late_call(this->machine, p_text,
				[then = std::move(p_then), held = Variant(this->holder), slot = index,
						run = late ? serial : this->machine->_core_serial()](
						TWMachineBase *p_machine, const LateArguments &p_arguments) {
					using Answer = std::invoke_result_t<const F &, Work<T> &, const LateArguments &>;
					// Scripts may run a kind's work for any object, and a node isn't kept alive by being held.
					Object *action = held.get_validated_object();
					if (!action || !read_settings_for(p_machine, action)) {
						return Answer();
					}
					Work<T> work(p_machine, action, slot);
					work.late = true;
					work.serial = run;
					return then(work, p_arguments);
				});
	}

private:
	// When called late, the number of the slot may belong to another state's action: this one's run has a serial.
	bool late = false;
	int64_t serial = 0;
};

// A condition while a machine asks it. The answer is the plain one: whoever asked applies `invert`.
template <typename T>
class Question : public SettingsFor<T> {
public:
	using SettingsFor<T>::SettingsFor;

	// True the first time for each cause: what is wrong is told once, not at every asking.
	bool may_warn(int32_t which) const { return this->machine->should_warn(this->holder, which); }
	// See TW_WARN.
	template <typename M, typename... Args>
	void warn(const char *p_name, M p_method, const Args &...p_arguments) const {
		this->call(p_name, p_method, this->machine, p_arguments...);
	}
	// See TW_REFUSE.
	template <typename M, typename... Args>
	bool refuse(const char *p_name, M p_method, int32_t p_which, const Args &...p_arguments) const {
		if (may_warn(p_which)) {
			warn(p_name, p_method, p_which, p_arguments...);
		}
		return false;
	}
	// What the condition remembers for the slot that asks.
	Dictionary memory() const { return this->machine->condition_slot(); }
};

} // namespace godot
