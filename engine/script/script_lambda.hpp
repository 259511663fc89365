#pragma once

#include <godot_cpp/core/defs.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

namespace godot {

// A function that a script made. It can't outlive the scripts, which end before an extension's terminator runs.
class ScriptLambda : public CallableCustom {
public:
	static inline bool scripts_have_ended = false;

	~ScriptLambda() override {
		if (scripts_have_ended) {
			_crash("A script's callable is still held after scripts have ended.");
		}
	}
};

} // namespace godot
