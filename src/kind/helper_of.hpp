#pragma once

#include "settings_for.hpp"

#include "base/native_helper.hpp"
#include "base/values.hpp"

#include <utility>

namespace godot {

// For a helper that scripts hand an action to, which may be a script that stands for the kind by having its settings.
template <typename T>
Ref<T> as_kind(Object *p_holder) {
	Ref<T> settings(Object::cast_to<T>(p_holder));
	if (settings.is_null()) {
		settings.instantiate();
		copy_settings(p_holder, settings.ptr());
	}
	return settings;
}

// What helper_of() makes of a list of arguments and of an answer.
class HelperCall {
public:
	template <typename R, typename... Params>
	static Variant make(R (*p_function)(Params...), const Array &p_arguments) {
		return call<R, Params...>(p_function, p_arguments, 0, std::index_sequence_for<Params...>());
	}
	template <typename T, typename R, typename... Params>
	static Variant make(R (T::*p_method)(Params...) const, const Array &p_arguments) {
		Object *action = p_arguments.is_empty() ? nullptr : object_in(p_arguments[0]);
		ERR_FAIL_NULL_V(action, as_variant(R()));
		const Ref<T> settings = as_kind<T>(action);
		const auto call_method = [&](Params... p_taken) { return (settings.ptr()->*p_method)(p_taken...); };
		return call<R, Params...>(call_method, p_arguments, 1, std::index_sequence_for<Params...>());
	}

private:
	template <typename P>
	struct IsRef : std::false_type {};
	template <typename T>
	struct IsRef<Ref<T>> : std::true_type {
		using Type = T;
	};

	template <typename R, typename... Params, typename F, size_t... I>
	static Variant call(const F &p_function, const Array &arguments, int64_t p_first, std::index_sequence<I...>) {
		if constexpr (std::is_void_v<R>) {
			ERR_FAIL_COND_V(arguments.size() < p_first + int64_t(sizeof...(I)), Variant());
			p_function(taken_as<std::decay_t<Params>>(arguments[p_first + I])...);
			return Variant();
		} else {
			ERR_FAIL_COND_V(arguments.size() < p_first + int64_t(sizeof...(I)), as_variant(R()));
			return as_variant(p_function(taken_as<std::decay_t<Params>>(arguments[p_first + I])...));
		}
	}

	// Scripts may hand over anything, also what was freed.
	template <typename P>
	static P taken_as(const Variant &p_value) {
		if constexpr (std::is_pointer_v<P>) {
			return Object::cast_to<std::remove_cv_t<std::remove_pointer_t<P>>>(object_in(p_value));
		} else if constexpr (IsRef<P>::value) {
			return P(Object::cast_to<typename IsRef<P>::Type>(object_in(p_value)));
		} else if constexpr (std::is_same_v<P, bool>) {
			return as_truth(p_value);
		} else if constexpr (std::is_floating_point_v<P>) {
			return P(as_number(p_value));
		} else if constexpr (std::is_integral_v<P> || std::is_enum_v<P>) {
			return P(whole_part(p_value));
		} else {
			return P(p_value);
		}
	}

	template <typename R>
	static Variant as_variant(const R &p_answer) {
		if constexpr (std::is_enum_v<R>) {
			return int64_t(p_answer);
		} else {
			return p_answer;
		}
	}
	template <typename R>
	static Variant as_variant(const Ref<R> &p_answer) {
		return p_answer.is_valid() ? Variant(p_answer) : Variant();
	}
};

// Has the add-on's scripts call a function by name, as they call what is bound. A method takes its action first:
//     static const NativeHelperEntry is_on_entry("set_light_is_on", helper_of<&TWSetLightAction::is_on>);
template <auto F>
Variant helper_of(const Array &p_arguments) {
	return HelperCall::make(F, p_arguments);
}
// For one that scripts may call with fewer arguments than it takes. The others are nothing then.
template <auto F>
Variant lenient_helper_of(const Array &p_arguments) {
	constexpr int64_t most = 4;
	Array arguments = p_arguments.duplicate();
	arguments.resize(MAX(arguments.size(), most));
	return HelperCall::make(F, arguments);
}

} // namespace godot
