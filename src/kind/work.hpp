#pragma once

#include "context.hpp"
#include "results.hpp"

#include "base/late_call.hpp"

// Has the kind say what is wrong, in its own _warn_...() or in that of a script that stands for it:
//     TW_WARN(work, _warn_send, NO_MACHINE, node);
// The machine and, for an action, the slot come first by themselves. What the cause has no use for is left out at the
// end, and empty then; but a node is never left out, or one that is forgotten would go unnoticed.
#define TW_WARN(m_work, m_method, ...)                                                                                 \
	(m_work).warn(#m_method, &std::decay_t<decltype(*(m_work))>::m_method, ##__VA_ARGS__)
// The same, and the slot finishes: for a kind that would otherwise do so itself, later.
#define TW_GIVE_UP(m_work, ...) (TW_WARN(m_work, __VA_ARGS__), (m_work).finish())
// The same for a condition that can't answer: it says why unless it has before, and the answer is no.
//     return TW_REFUSE(question, _warn_tile, NO_PLACE, node);
#define TW_REFUSE(m_question, m_method, ...)                                                                           \
	(m_question).refuse(#m_method, &std::decay_t<decltype(*(m_question))>::m_method, __VA_ARGS__)

namespace godot {

// An action at work in one slot of one machine. It is made for each call and must not be kept: later() gives whatever
// happens afterwards one of its own.
//
// An event, a variable that is written, a signal or a script may end the state or free the machine. Every verb here
// looks first, so a kind needs no guard between them; it does need one before it goes on with a node, or `machine`.
template <typename T>
class Work final : public Context<T> {
public:
	Work(TWMachineBase *p_machine, Object *p_action, int32_t p_index) :
			Context<T>(p_machine, p_action), index(p_index) {}

	const int32_t index;

	bool every_frame() const {
		return (*this)->get_run_mode() == TWMachineAction::EVERY_FRAME && (*this)->may_repeat();
	}

	// Those that only a script has asked for may never come to the kind.
	bool gets_updates() const { return (*this)->needs_every_tick_default() && this->machine->gets_updates(index); }

	// Whether an answer is worth an event: any, but while the work is done in every frame only one that has changed,
	// if the kind's setting says so.
	template <typename V>
	bool is_to_be_told(std::optional<V> &r_last, const V &p_answer) const {
		const bool is_new = is_news(r_last, p_answer);
		return is_new || !every_frame() || !(*this)->only_when_it_changes;
	}

	// Sends the event that a setting names, if it names one and the state wasn't left. False once it was.
	bool send(const StringName &p_event, const Variant &p_data = Variant()) const {
		if (!is_empty(p_event) && !was_left()) {
			this->machine->send_own_event(this->steady(p_event), p_data);
		}
		return still_here();
	}
	// For what has happened for good, an item dropped or an answer given: it is heard also once the state was left.
	void announce(const StringName &p_event, const Variant &p_data = Variant()) const {
		if (serial && !still_here()) {
			send_from_signal(p_event, p_data);
		} else if (!is_empty(p_event) && this->machine_exists()) {
			this->machine->send_own_event(this->steady(p_event), p_data);
		}
	}
	// To other machines, if there are any, which can ask who it was.
	void send_to(const Machines &p_machines, const StringName &p_event, const Variant &p_data, Node *p_sender) const {
		if (!is_empty(p_event) && !p_machines.is_empty() && this->machine_exists()) {
			const auto event = this->steady(p_event);
			TWMachineBase::note_sender(event, p_sender);
			this->machine->send_event_to(p_machines, event, p_data);
		}
	}
	// For whoever hears a signal: the event belongs to no state then, and waits for the end of a physics frame.
	void send_from_signal(const StringName &p_event, const Variant &p_data = Variant()) const {
		if (!is_empty(p_event) && this->machine_exists()) {
			this->machine->send_event_from_signal(this->steady(p_event), p_data);
		}
	}

	// The same, with the value that the signal brings kept in a variable, if a setting names one.
	void keep_and_send_from_signal(
			const StringName &p_variable, const StringName &p_event, const Variant &p_value) const {
		if (this->machine_exists()) {
			this->machine->keep_and_send_from_signal(p_variable, this->steady(p_event), p_value);
		}
	}

	// Writes the variable that a setting names, if it names one. False once that has ended the state.
	bool store(const StringName &p_variable, const Variant &p_value) const {
		this->write(p_variable, p_value);
		return still_here();
	}
	// The same, rounded for a variable that holds an int, with a word about the fraction that is lost.
	bool store_number(const StringName &p_variable, double p_number) const {
		if (this->type_of(p_variable) != Variant::INT) {
			return store(p_variable, p_number);
		}
		const auto variable = this->steady(p_variable);
		return store(variable, keep_whole(this->machine, variable, p_number));
	}
	// For what an action found: the variable keeps the kind of value it holds. False when the result can't become that
	// kind. Nothing is stored then, and the action says so in its own words. One made from what is there is a sum.
	[[nodiscard]] bool store_fitted(
			const StringName &p_variable, const Variant &p_result, bool p_is_sum = false) const {
		return is_empty(p_variable) || !this->machine_exists() ||
				store_result(this->machine, p_variable, p_result, p_is_sum);
	}
	// The same for names and the like, which only go where text is.
	[[nodiscard]] bool store_text(const StringName &p_variable, const String &p_text) const {
		const Variant *held = this->find_variable(p_variable);
		return (!held || takes_text(*held)) && store_fitted(p_variable, p_text);
	}

	// See TW_WARN.
	template <typename M, typename... Args>
	void warn(const char *p_name, M p_method, const Args &...p_arguments) const {
		if (this->machine_exists()) {
			this->warn_unless_told(p_name, p_method, index, p_arguments...);
		}
	}

	// For an action that counts by itself how far it is: seconds or a way, from 0 on. A saved game goes on with it.
	double &progress() const { return this->template remembered<Progress>().so_far; }
	// What it has to know for the rest, such as its way. Nil as it begins.
	Variant &kept() const { return this->template remembered<Progress>().kept; }

	// Calls `then` first. A second wait takes the place of the first.
	void finish_after(double p_seconds, bool p_real_time = false, const Callable &p_then = Callable()) const {
		if (!was_left()) {
			this->machine->finish_after(index, p_seconds, p_then, p_real_time);
		}
	}
	// Does nothing once the state was left or the machine is gone.
	void finish() const {
		if (!this->machine_exists()) {
			return;
		}
		if (serial) {
			this->machine->_core_finish_serial(serial, index);
		} else {
			this->machine->finish(index);
		}
	}
	// The run mode may have the action go on after it was entered.
	void finish_if_once() const {
		if (!every_frame()) {
			finish();
		}
	}
	// False once the state was left or the machine is gone.
	bool still_here() const {
		return this->machine_exists() && (serial ? this->machine->_core_is_live(serial) : this->machine->still_here());
	}

	// A callable for a signal, a timer or the end of a tween. It calls `then` with this slot's work and the arguments
	// that came, its settings read afresh, also when the state was left meanwhile; it does nothing once the machine is
	// gone.
	//     timer->connect("timeout", work.later("Camera Shake: settle", settle));
	template <typename F>
	Callable later(const char *p_text, F p_then) const {
		return late_call(this->machine, p_text,
				[then = std::move(p_then), held = Variant(this->holder), slot = index,
						run = serial ? serial : this->machine->_core_serial()](
						TWMachineBase *p_machine, const LateArguments &p_arguments) {
					using Answer = std::invoke_result_t<const F &, Work<T> &, const LateArguments &>;
					// Scripts may run a kind's work for any object, and a node isn't kept alive by being held.
					Object *action = held.get_validated_object();
					if (!action || !read_variables_for(p_machine, action)) {
						return Answer();
					}
					Work<T> work(p_machine, action, slot);
					work.serial = run;
					return then(work, p_arguments);
				});
	}

private:
	bool was_left() const {
		return !this->machine_exists() ||
				(serial ? !this->machine->_core_is_live(serial) : this->machine->has_moved_on());
	}
	SlotMemory *lend_memory() const override { return this->machine->lend_memory(index, serial, lease); }

	// When called late, the number of the slot may belong to another state's action: then this is its own run's.
	int64_t serial = 0;
	mutable std::shared_ptr<void> lease;
};

// A condition while a machine asks it. The answer is the plain one: whoever asked applies `invert`.
template <typename T>
class Question final : public Context<T> {
public:
	using Context<T>::Context;

	// Writes the variable that a setting names, if it names one. False when that has freed the machine.
	bool store(const StringName &p_variable, const Variant &p_value) const {
		this->write(p_variable, p_value);
		return this->machine_exists();
	}

	// True the first time for each cause: what is wrong is told once, not at every asking.
	bool may_warn(int32_t which) const {
		return this->machine_exists() && this->machine->should_warn(this->holder, which);
	}
	// See TW_WARN.
	template <typename M, typename... Args>
	void warn(const char *p_name, M p_method, const Args &...p_arguments) const {
		if (this->machine_exists()) {
			this->warn_unless_told(p_name, p_method, p_arguments...);
		}
	}
	// See TW_REFUSE.
	template <typename M, typename... Args>
	bool refuse(const char *p_name, M p_method, int32_t p_which, const Args &...p_arguments) const {
		if (may_warn(p_which)) {
			this->word(p_name, p_method, this->machine, p_which, p_arguments...);
		}
		return false;
	}

private:
	SlotMemory *lend_memory() const override { return this->machine->find_condition_memory(); }
};

} // namespace godot
