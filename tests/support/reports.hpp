#pragma once

#include <godot_cpp/classes/logger.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/script_backtrace.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <mutex>

namespace test {

// The engine tells it of warnings and errors, from whatever thread.
class Ear : public godot::Logger {
	GDCLASS(Ear, godot::Logger)

public:
	void _log_error(const godot::String &p_function, const godot::String &p_file, int32_t p_line,
			const godot::String &p_code, const godot::String &p_rationale, bool p_editor_notify, int32_t p_error_type,
			const godot::TypedArray<godot::Ref<godot::ScriptBacktrace>> &p_script_backtraces) override {
		const std::lock_guard<std::mutex> guard(lock);
		told.push_back(p_rationale.is_empty() ? p_code : p_rationale);
	}
	godot::PackedStringArray take() {
		const std::lock_guard<std::mutex> guard(lock);
		const godot::PackedStringArray taken = told;
		told = godot::PackedStringArray();
		return taken;
	}

protected:
	static void _bind_methods() {}

private:
	std::mutex lock;
	godot::PackedStringArray told;
};

// Hears warnings and errors for as long as it lives. They are printed all the same.
class Reports {
public:
	Reports() {
		ear.instantiate();
		godot::OS::get_singleton()->add_logger(ear);
	}
	Reports(const Reports &) = delete;
	void operator=(const Reports &) = delete;
	~Reports() { godot::OS::get_singleton()->remove_logger(ear); }

	// Those since the last time, each on a line.
	godot::String take() { return godot::String("\n").join(ear->take()); }

private:
	godot::Ref<Ear> ear;
};

} // namespace test
