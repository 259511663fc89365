#pragma once

#include "readers.hpp"
#include "settings_for.hpp"
#include "warning.hpp"

#include "base/name.hpp"
#include "base/values.hpp"

#include <optional>
#include <tuple>

// Calls a bound method of the kind, or the one that a script has in its place:
//     TW_CALL(work, _by_zero, work.machine, number);
#define TW_CALL(m_work, m_method, ...)                                                                                 \
	(m_work).call(#m_method, &std::decay_t<decltype(*(m_work))>::m_method, ##__VA_ARGS__)

namespace godot {

// What an action at work and a condition that is asked can both do with their machine. All of it may be called when
// the machine is gone: nothing is found then, and a setting is what was typed in.
template <typename T>
class Context : public SettingsFor<T> {
public:
	using SettingsFor<T>::SettingsFor;

	// The node that the machine works on.
	template <typename N = Node>
	N *target() const {
		return this->machine_exists() ? as_class<N>(worked_on_by(this->machine)) : nullptr;
	}
	// The node that a setting names, which is the target when it names none. Null too for one of another class.
	template <typename N = Node>
	N *node(const NodePath &p_path) const {
		return this->machine_exists() ? as_class<N>(node_of(this->machine, p_path)) : nullptr;
	}
	// The same for a setting whose twin may name a variable that holds the node.
	template <typename N = Node>
	N *node(const NodePath &p_path, const StringName &p_variable) const {
		return is_empty(p_variable) ? node<N>(p_path) : node_in<N>(p_variable);
	}
	template <typename N = Node>
	N *node_in(const StringName &p_variable) const {
		const Variant *held = find_variable(p_variable);
		return held ? as_class<N>(object_in(*held)) : nullptr;
	}
	// Null outside it.
	SceneTree *tree() const { return this->machine_exists() ? this->machine->tree_around(this->machine) : nullptr; }

	// A setting through its twin: work.number(work->speed, work->speed_variable). A variable that the machine doesn't
	// have is told once, and what was typed in counts.
	double number(double p_typed_in, const StringName &p_variable) const {
		return this->machine_exists() ? number_of(this->machine, p_typed_in, p_variable) : p_typed_in;
	}
	Variant value(const Variant &p_typed_in, const StringName &p_variable) const {
		return this->machine_exists() ? value_of(this->machine, p_typed_in, p_variable) : own_copy(p_typed_in);
	}

	// Without a word about one that isn't there.
	Variant variable(const StringName &p_name) const {
		const Variant *held = find_variable(p_name);
		return held ? *held : Variant();
	}
	Variant variable(const StringName &p_name, const Variant &p_fallback) const {
		const Variant *held = find_variable(p_name);
		return held ? *held : p_fallback;
	}
	// For whoever counts a time by itself. See TWMachineBase::is_over().
	bool is_over(double p_passed, double p_seconds) const {
		return this->machine_exists() && this->machine->is_over(p_passed, p_seconds);
	}

	bool has_variable(const StringName &p_name) const { return find_variable(p_name); }
	Variant::Type type_of(const StringName &p_variable) const {
		const Variant *held = find_variable(p_variable);
		return held ? held->get_type() : Variant::NIL;
	}

	// What the kind remembers until its state is left. It declares it in its class:
	//     struct Memory {
	//         double angle = 0;
	//     };
	//     work.own().angle += step;
	// The reference is good for as long as the work is.
	template <typename K = T>
	typename K::Memory &own() const {
		return remembered<typename K::Memory>();
	}
	// The same under names, for what scripts read or write as well.
	Dictionary &memory() const { return remembered<Dictionary>(); }
	// The same for a helper that remembers something for whoever calls it: work.template remembered<Heard>().
	template <typename M>
	M &remembered() const {
		SlotMemory *lent = this->machine_exists() ? lend_memory() : nullptr;
		return (lent ? *lent : spare).template get<M>();
	}

protected:
	// Null when there is no slot, or none any more.
	virtual SlotMemory *lend_memory() const { return nullptr; }

	const Variant *find_variable(const StringName &p_name) const {
		return this->machine_exists() ? this->machine->find_value(p_name) : nullptr;
	}

	// A name that is a setting read from a variable changes when another machine runs the design, as one may while an
	// event is delivered. Only then is it worth a copy.
	class Steady {
	public:
		Steady(const StringName &p_name, bool p_may_change) : name(&p_name) {
			if (p_may_change) {
				name = &copy.emplace(p_name);
			}
		}
		Steady(const Steady &) = delete;
		operator const StringName &() const { return *name; }

	private:
		const StringName *name;
		std::optional<StringName> copy;
	};
	Steady steady(const StringName &p_name) const { return Steady(p_name, this->reads_variables()); }

	void write(const StringName &p_variable, const Variant &p_value) const {
		if (!is_empty(p_variable) && this->machine_exists()) {
			this->machine->replace_value(p_variable, p_value);
		}
	}

	// Calls a method that words a warning. It takes the words of all its causes, and few causes need them all.
	template <typename K, typename... Params, typename... Args>
	void word(const char *p_name, void (K::*p_method)(Params...) const, const Args &...p_arguments) const {
		if constexpr (sizeof...(Args) < sizeof...(Params)) {
			using LeftOut = std::tuple_element_t<sizeof...(Args), std::tuple<std::decay_t<Params>...>>;
			static_assert(!std::is_pointer_v<LeftOut>, "Name the node, or nullptr where the cause has none.");
			word(p_name, p_method, p_arguments..., LeftOut());
		} else {
			this->call(p_name, p_method, p_arguments...);
		}
	}
	// The same, unless it was told in this visit to the state and would be the same.
	template <typename M, typename... Args>
	void warn_unless_told(const char *p_name, M p_method, const Args &...p_arguments) const {
		const Variant arguments[] = { Variant(), Variant(for_scripts(p_arguments))... };
		const WarningCall warning(remembered<ToldWarnings>(), this->holder, p_name, arguments, 1 + sizeof...(Args));
		if (!warning.was_told()) {
			word(p_name, p_method, this->machine, p_arguments...);
			warning.remember_if_told();
		}
	}

private:
	mutable SlotMemory spare;
};

} // namespace godot
