#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/callable_custom.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <type_traits>
#include <utility>

namespace godot {

// What the signal or the caller passed; an argument that isn't there is nil.
class LateArguments {
public:
	LateArguments(const Variant **p_arguments, int p_count) : arguments(p_arguments), count(p_count) {}

	int size() const { return count; }
	Variant operator[](int p_index) const { return p_index < count ? *arguments[p_index] : Variant(); }

private:
	const Variant **arguments;
	int count;
};

class LateCallBase : public CallableCustom {
public:
	LateCallBase(const Object *p_owner, const char *p_text) : owner_id(p_owner->get_instance_id()), text(p_text) {}

	uint32_t hash() const override;
	String get_as_text() const override { return text; }
	CompareEqualFunc get_compare_equal_func() const override;
	CompareLessFunc get_compare_less_func() const override;
	ObjectID get_object() const override { return ObjectID(owner_id); }
	// By itself the binding layer would look for its own side of the owner, in every step of a tween.
	bool is_valid() const override { return UtilityFunctions::is_instance_id_valid(owner_id); }

private:
	const uint64_t owner_id;
	const char *const text;
};

template <typename T, typename F>
class LateCall final : public LateCallBase {
public:
	LateCall(const T *p_owner, const char *p_text, F p_function) :
			LateCallBase(p_owner, p_text), owner(const_cast<T *>(p_owner)), function(std::move(p_function)) {}

	void call(
			const Variant **p_arguments, int p_count, Variant &r_result, GDExtensionCallError &r_error) const override {
		r_error.error = GDEXTENSION_CALL_OK;
		if (!is_valid()) {
			return;
		}
		if constexpr (std::is_void_v<std::invoke_result_t<const F &, T *, const LateArguments &>>) {
			function(owner, LateArguments(p_arguments, p_count));
		} else {
			r_result = function(owner, LateArguments(p_arguments, p_count));
		}
	}

private:
	T *const owner;
	F function;
};

// A callable for what happens later: a signal, a timer, the end of a tween, the next frame. It does nothing once its
// owner is gone, takes any number of arguments, and is equal only to itself.
//     timer->connect(TW_NAME("timeout"), late_call(machine, "Wait: time up", [=](TWMachineBase *machine, const
//     LateArguments &) { ... }));
template <typename T, typename F>
Callable late_call(const T *p_owner, const char *p_text, F p_function) {
	using Call = LateCall<T, F>;
	return Callable(memnew(Call(p_owner, p_text, std::move(p_function))));
}

} // namespace godot
