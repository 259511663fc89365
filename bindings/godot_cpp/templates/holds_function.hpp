#pragma once

#include <functional>
#include <type_traits>
#include <utility>

namespace godot {

// Whether a type is a std::function, or a plain struct with one among its members, however deep. It tries to make the
// struct from so many values of any type and then a function. The members of other classes can't be seen that way.
class FunctionFinder {
	// Without a conversion to a struct, the compiler takes the values for that struct's members.
	template <size_t>
	struct AnyMember {
		template <typename T, std::enable_if_t<!std::is_aggregate_v<T>, int> = 0>
		operator T() const;
	};
	struct Function {
		template <typename Signature>
		operator std::function<Signature>() const;
	};
	template <typename T>
	struct Holder {
		T held;
	};

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmissing-field-initializers"
#pragma GCC diagnostic ignored "-Wmissing-braces"
	template <typename T, typename Last, size_t... I>
	static constexpr auto takes(std::index_sequence<I...>) -> decltype(Holder<T>{ AnyMember<I>()..., Last() }, true) {
		return true;
	}
#pragma GCC diagnostic pop
	template <typename T, typename Last>
	static constexpr bool takes(...) {
		return false;
	}

public:
	template <typename T, size_t before = 0>
	static constexpr bool finds() {
		constexpr size_t most_members = 48;
		if constexpr (std::is_trivially_copyable_v<T> || before == most_members ||
				!takes<T, AnyMember<0>>(std::make_index_sequence<before>())) {
			return false;
		} else {
			return takes<T, Function>(std::make_index_sequence<before>()) || finds<T, before + 1>();
		}
	}
};

} // namespace godot
