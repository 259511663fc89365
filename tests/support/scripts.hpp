#pragma once

#include "callables.hpp"

#include <godot_cpp/classes/gd_script.hpp>

#include <string>
#include <utility>
#include <vector>

namespace test {

// A script that a test brings along. It is found under its path, whether there is such a file or not, until it goes out
// of scope; one outside of all functions serves each case of its file. A hook is what the test does when the script
// calls the variable of that name:
//
//	const test::Script ear("res://test/ear.gd", R"(
//		extends TWMachineAction
//		func _enter(m, index):
//			heard.call(index)
//	)", { { "heard", [&](const Array &arguments) { ... } } });
class Script {
public:
	using Hooks = std::vector<std::pair<const char *, Function::Body>>;

	Script(std::string p_path, std::string p_text, Hooks p_hooks = {}, const char *p_file = __builtin_FILE());
	Script(const Script &) = delete;
	void operator=(const Script &) = delete;
	~Script();

	// Around a case of that file.
	static void make_all_of(const char *p_file);
	static void let_go_of_all();

private:
	std::string path;
	std::string text;
	Hooks hooks;
	const char *file;
	Script *next = nullptr;
	// Made in the engine only: there is none yet as the library is loaded.
	godot::GDScript *script = nullptr;

	void make();
	void let_go();
};

} // namespace test
