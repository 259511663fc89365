/*
 * Makes and frees the singletons in two stages, first the engine's basic ones and then the
 * display's. Each stage is taken down in the reverse of the order in which it was built.
 */
#include "register_types.hpp"

#include <os/singleton.hpp>

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/main_loop.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/time.hpp>

namespace godot {

void start_engine() {
	GDREGISTER_ABSTRACT_CLASS(Engine);
	// Made by hand, because make_singleton registers through Engine::get_singleton() and so needs
	// this object to exist already.
	memnew(Engine);
	Engine::get_singleton()->register_singleton("Engine", Engine::get_singleton());
	GDREGISTER_CLASS(MainLoop);
	make_singleton<Time>();
	make_singleton<OS>();
	make_singleton<EngineDebugger>();
}

void end_engine() {
	free_singleton<EngineDebugger>();
	free_singleton<OS>();
	free_singleton<Time>();
	memdelete(Engine::get_singleton());
}

void start_display() {
	make_singleton<DisplayServer>();
	make_singleton<RenderingServer>();
}

void end_display() {
	free_singleton<RenderingServer>();
	free_singleton<DisplayServer>();
}

} // namespace godot
