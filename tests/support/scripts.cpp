/*
 * Gives scripts that exist as text a path in the engine, and ties their static variables to
 * functions of the test. One built before the engine is there waits in a list until make_all_of is
 * called for its file; a later one is made at once and stays out of the list.
 */
#include "scripts.hpp"

#include <cstring>

static bool is_engine_there = false;
static test::Script *first_outside = nullptr;

test::Script::Script(std::string p_path, std::string p_text, Hooks p_hooks, const char *p_file) :
		path(std::move(p_path)), text(std::move(p_text)), hooks(std::move(p_hooks)), file(p_file) {
	if (is_engine_there) {
		make();
	} else {
		next = first_outside;
		first_outside = this;
	}
}

test::Script::~Script() {
	if (!script) {
		return;
	}
	// Whatever still runs it finds nobody to call.
	for (const auto &[name, body] : hooks) {
		script->set(name, callable([](const godot::Array &) { return godot::Variant(); }));
	}
	let_go();
}

void test::Script::make() {
	godot::String source = godot::String::utf8(text.c_str()).dedent();
	for (const auto &[name, body] : hooks) {
		source += godot::vformat("\nstatic var %s: Callable\n", name);
	}
	godot::Ref<godot::GDScript> made;
	made.instantiate();
	made->set_source_code(source);
	made->take_over_path(path.c_str());
	made->reload();
	// The static variables can be set only once the reload has compiled them.
	for (const auto &[name, body] : hooks) {
		made->set(name, callable(body));
	}
	// The count is kept by hand, so that after let_go_of_all a destructor that runs late finds
	// null and leaves the engine alone.
	script = made.ptr();
	script->reference();
}

void test::Script::let_go() {
	if (script && script->unreference()) {
		memdelete(script);
	}
	script = nullptr;
}

void test::Script::make_all_of(const char *p_file) {
	is_engine_there = true;
	for (Script *script = first_outside; script; script = script->next) {
		if (strcmp(script->file, p_file) == 0) {
			script->make();
		}
	}
}

void test::Script::let_go_of_all() {
	for (Script *script = first_outside; script; script = script->next) {
		script->let_go();
	}
}
