/*
 * Starts and ends the engine's parts in a fixed order and runs frames in between. start()
 * registers the classes, reads the project and starts the subsystems; load_extension() and step()
 * need the state it made, and end() takes everything down again. A static pointer to the options
 * of the running session lets other code read them, and also keeps a second session from starting.
 */
#include "session.hpp"

#include "extension.hpp"

#include <animation/register_types.hpp>
#include <core/message_queue.hpp>
#include <core/register_types.hpp>
#include <drawing/register_types.hpp>
#include <gui/register_types.hpp>
#include <input/register_types.hpp>
#include <io/register_types.hpp>
#include <navigation/register_types.hpp>
#include <os/register_types.hpp>
#include <paths/register_types.hpp>
#include <physics/register_types.hpp>
#include <scene/frame_loop.hpp>
#include <scene/register_types.hpp>
#include <script/cpp_script.hpp>
#include <script/script_lambda.hpp>
#include <sound/register_types.hpp>
#include <tiles/register_types.hpp>

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/translation_server.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <map>
#include <utility>

namespace godot {

struct Session::State {
	Options options;
	std::unique_ptr<MessageQueue> message_queue;
	// In the order of loading. The libraries close when the state is destroyed, not when their
	// levels end.
	std::vector<std::unique_ptr<Extension>> extensions;
};

// Points into the state of the running session, so it must be cleared when that state goes.
static const Session::Options *running_options = nullptr;

const Session::Options &Session::get_options() {
	CRASH_COND_MSG(!running_options, "The engine has not started.");
	return *running_options;
}

// Defined here because the header only declares State, and the unique_ptr needs the full type to
// destroy it.
Session::Session() = default;

Session::~Session() {
	if (state) {
		end();
	}
}

// Also false when the project can't be set up; the session is then already ended again.
bool Session::start(const Options &p_options) {
	ERR_FAIL_COND_V_MSG(running_options, false, "The engine already runs in this process.");
	state.reset(new State);
	state->options = p_options;
	running_options = &state->options;

	ClassDB::start();
	state->message_queue.reset(new MessageQueue);
	register_object_types();
	start_engine();
	register_resource_types();
	register_value_types();
	register_script_types();
	register_input_types();
	register_scene_types();
	register_gui_types();
	register_physics_types();
	register_paths_types();
	register_navigation_types();
	register_drawing_types();
	register_tiles_types();
	register_sound_types();
	register_animation_types();
	// Its inputs are objects, so this comes once the classes are known.
	const Error project = ProjectSettings::get_singleton()->setup(String::utf8(p_options.project.c_str()));
	TranslationServer::get_singleton()->load_project_translations();
	start_display();
	start_input();
	start_scene();
	start_navigation();
	start_physics();
	start_sound();
	start_main_loop();
	// end() takes down every subsystem, so a project error is kept until all of them have started
	// and is acted on only here.
	if (project != OK) {
		end();
	}
	return project == OK;
}

bool Session::load_extension(const std::string &p_path) {
	ERR_FAIL_COND_V_MSG(!state, false, "The engine has not started.");
	// An extension finds no main loop yet while it registers its classes.
	Engine *engine = Engine::get_singleton();
	MainLoop *main_loop = engine->get_main_loop();
	engine->set_main_loop(nullptr);
	std::unique_ptr<Extension> extension = Extension::load(String::utf8(p_path.c_str()));
	// Put back whether or not the load worked, and before start_up(), so the startup callback does
	// find the main loop.
	engine->set_main_loop(main_loop);
	const bool loaded = extension != nullptr;
	if (loaded) {
		extension->start_up();
		state->extensions.push_back(std::move(extension));
	}
	return loaded;
}

bool Session::step(double p_delta) {
	ERR_FAIL_COND_V_MSG(!state, false, "The engine has not started.");
	return FrameLoop::get_singleton()->advance(p_delta);
}

// Whoever is still there is held by nobody who could let it go.
static bool tell_leaks() {
	if (ObjectDB::release()) {
		return false;
	}
	// The lambda captures nothing and reaches the local map through this static pointer, which is
	// therefore set anew on each call. The result reads like "Node x2, Timer x1", sorted by class
	// name.
	static std::map<std::string, int> *counts = nullptr;
	std::map<std::string, int> counted;
	counts = &counted;
	ObjectDB::each([](Object *object) { (*counts)[object->get_class_tag()->name]++; });
	String classes;
	for (const auto &[name, count] : counted) {
		classes += vformat("%s%s x%d", classes.is_empty() ? "" : ", ", name.c_str(), count);
	}
	WARN_PRINT(vformat("ObjectDB instances leaked at exit: %s.", classes));
	return true;
}

void Session::end() {
	ERR_FAIL_COND_MSG(!state, "The engine has not started.");
	// Runs the calls queued so far while the main loop is still there. The second flush runs
	// whatever ending it has queued.
	state->message_queue->flush();
	end_main_loop();
	state->message_queue->flush();

	// What scripts hold goes while the extensions still know their objects.
	Scripts::forget_all();
	ClassDB::forget_default_values();
	ScriptLambda::scripts_have_ended = true;
	// Last loaded, first ended, since a later extension may build on an earlier one.
	for (size_t i = state->extensions.size(); i > 0; i--) {
		state->extensions[i - 1]->end_levels();
	}
	// Static, so it would otherwise still be set when another session starts in this process.
	ScriptLambda::scripts_have_ended = false;
	Scripts::forget_all();

	// The subsystems end in the reverse of the order in which start() started them.
	end_sound();
	end_physics();
	end_navigation();
	end_scene();
	end_input();
	end_display();
	unregister_resource_types();
	end_engine();
	unregister_object_types();
	state->message_queue.reset();
	if (tell_leaks()) {
		// A leaked object may have its code in one of these libraries. The count doesn't say
		// which, so all of them stay.
		for (const std::unique_ptr<Extension> &extension : state->extensions) {
			extension->stay_in_memory();
		}
	}
	// Has to come before the state goes, because that closes the libraries in which registered
	// classes may have their code.
	ClassDB::end();
	state.reset();
	running_options = nullptr;
}

} // namespace godot
