/*
 * Wraps a C++ function as a Callable, so that a test can connect it to a signal or hand it to the
 * engine. When the Callable is called, the arguments are packed into an Array for the function,
 * and its result goes back to the caller.
 */
#pragma once

#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/callable_custom.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <functional>

namespace test {

class Function : public godot::CallableCustom {
public:
	using Body = std::function<godot::Variant(const godot::Array &arguments)>;

	explicit Function(Body p_body) : body(std::move(p_body)) {}

	// Identity is the address, here and in both comparisons: wrapping the same lambda twice gives
	// two unequal Callables. The lowest bits say little, as allocations are aligned.
	uint32_t hash() const override { return uint32_t(uintptr_t(this) >> 4); }
	godot::String get_as_text() const override { return "test"; }
	CompareEqualFunc get_compare_equal_func() const override {
		return [](const CallableCustom *a, const CallableCustom *b) { return a == b; };
	}
	CompareLessFunc get_compare_less_func() const override {
		return [](const CallableCustom *a, const CallableCustom *b) { return a < b; };
	}
	// Bound to no object, so is_valid() has to answer for itself.
	godot::ObjectID get_object() const override { return godot::ObjectID(); }
	bool is_valid() const override { return true; }
	void call(const godot::Variant **p_arguments, int p_count, godot::Variant &r_result,
			GDExtensionCallError &r_error) const override {
		r_error.error = GDEXTENSION_CALL_OK;
		godot::Array arguments;
		for (int i = 0; i < p_count; i++) {
			arguments.push_back(*p_arguments[i]);
		}
		r_result = body(arguments);
	}

private:
	Body body;
};

// What a test does when a signal comes or a script would be called.
inline godot::Callable callable(Function::Body p_body) {
	return godot::Callable(memnew(Function(std::move(p_body))));
}

} // namespace test
