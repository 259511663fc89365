#pragma once

#include "machine/machine.hpp"

#include <godot_cpp/core/gdvirtual.gen.inc>

namespace godot {

#define TW_BIND_HOOK(m_name, ...)                                                                                      \
	ClassDB::add_virtual_method(                                                                                       \
			get_class_static(), with_machine(_gdvirtual_##m_name##_get_method_info()), { __VA_ARGS__ })

// Scripts declare the machine as what it is, and a method that overrides another has to agree with it.
inline MethodInfo with_machine(MethodInfo p_hook) {
	for (PropertyInfo &argument : p_hook.arguments) {
		if (argument.type == Variant::OBJECT) {
			argument.class_name = TWMachine::get_class_static();
		}
	}
	return p_hook;
}

// Our own code calls these functions with any machine and any object. To scripts they take the narrower class, which
// the editor checks as they are written.
template <typename Wide, typename Narrow, auto F>
struct Narrowed;
template <typename Wide, typename Narrow, typename R, typename... Params, R (*F)(Params...)>
struct Narrowed<Wide, Narrow, F> {
	template <typename P>
	using Taken = std::conditional_t<std::is_same_v<P, Wide *> || std::is_same_v<P, const Wide *>, Narrow *, P>;

	static R call(Taken<Params>... p_arguments) { return F(p_arguments...); }
};
template <auto F>
constexpr auto for_machine_node = &Narrowed<TWMachineBase, TWMachine, F>::call;
template <auto F>
constexpr auto for_nodes = &Narrowed<Object, Node, F>::call;

} // namespace godot
