#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

#include <memory>

namespace godot {

// A formula: parsed once, worked out as often as one likes with other inputs.
class Expression : public RefCounted {
	GDCLASS(Expression, RefCounted)

public:
	// One step of the formula; those it needs lie below it.
	struct Step;

private:
	std::shared_ptr<const Step> formula;
	String error;
	bool parsed = false;
	bool failed = false;

protected:
	static void _bind_methods();

public:
	// A name that is no input is looked for in the base instance when the formula is worked out.
	Error parse(const String &p_expression, const PackedStringArray &p_input_names = PackedStringArray());
	Variant execute(const Array &p_inputs = Array(), Object *p_base_instance = nullptr, bool p_show_error = true,
			bool p_const_calls_only = false);
	bool has_execute_failed() const { return failed; }
	String get_error_text() const { return error; }

	Expression();
	~Expression() override;
};

} // namespace godot
