#pragma once

#include "enrolled.hpp"

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// A function that the add-on's scripts call by name, with their arguments in one list.
using NativeHelper = Variant (*)(const Array &arguments);

// Makes a function a helper, from the file that holds it: see kind/helper_of.hpp.
class NativeHelperEntry : public Enrolled<NativeHelperEntry> {
public:
	NativeHelperEntry(const char *p_name, NativeHelper p_helper) : name(p_name), helper(p_helper) {}

	static Variant call(const StringName &p_name, const Array &p_arguments);

private:
	const char *name;
	NativeHelper helper;
};

} // namespace godot
