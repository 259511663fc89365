// The library that the engine loads beside the real one to run a single case: that which TARNWICK_CASE names.
//
// A case lets the engine go on for some frames and takes up again where it was. So it has a stack of its own, and the
// two take turns.

#include "reports.hpp"
#include "scripts.hpp"
#include "test.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/godot.hpp>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>

#include <dlfcn.h>
#include <pthread.h>
#include <sys/mman.h>
#include <time.h>
#include <ucontext.h>
#include <unistd.h>

using namespace godot;
namespace fs = std::filesystem;

// The address sanitizer's, which has to know of a change of stack.
extern "C" {
[[gnu::weak]] void __sanitizer_start_switch_fiber(void **fake_stack, const void *bottom, size_t size);
[[gnu::weak]] void __sanitizer_finish_switch_fiber(void *fake_stack, const void **bottom, size_t *size);
}

static test::Case *first_case = nullptr;
static int failures = 0;
// Ours and the sanitizers', as the runner named them.
static const char *const loaded_first = "LD_PRELOAD";
static std::string libraries;

test::Case::Case(const char *p_name, const char *p_file, void (*p_body)()) :
		name(p_name), file(p_file), body(p_body), next(first_case) {
	first_case = this;
}

void test::fail(const char *p_file, int p_line, const String &p_what) {
	failures++;
	fprintf(stderr, "%s:%d: %s\n", p_file, p_line, p_what.utf8().get_data());
}

namespace {

struct Stack {
	ucontext_t context = {};
	void *bottom = nullptr;
	size_t size = 0;
	void *fake_stack = nullptr;

	bool holds(const void *p_place) const {
		return p_place >= bottom && p_place < static_cast<const char *>(bottom) + size;
	}
};

Stack engine_stack;
Stack case_stack;
const test::Case *running = nullptr;
bool has_ended = false;

void arrive(Stack &r_here, Stack &r_from) {
	if (__sanitizer_finish_switch_fiber) {
		const void *bottom = nullptr;
		size_t size = 0;
		__sanitizer_finish_switch_fiber(r_here.fake_stack, &bottom, &size);
		r_from.bottom = const_cast<void *>(bottom);
		r_from.size = size;
	}
}

// As much as a game's main thread has. Unoptimised and with sanitizers, calls take more.
const size_t stack_size = (__sanitizer_start_switch_fiber ? 16 : 8) << 20;

// Returns when the other one hands over.
void hand_over(Stack &r_from, Stack &r_to) {
	if (__sanitizer_start_switch_fiber) {
		__sanitizer_start_switch_fiber(&r_from.fake_stack, r_to.bottom, r_to.size);
	}
	swapcontext(&r_from.context, &r_to.context);
	arrive(r_from, r_to);
}

SceneTree *tree() {
	return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
}

void run_case() {
	arrive(case_stack, engine_stack);
	test::Script::make_all_of(running->file);
	running->body();
	test::Script::let_go_of_all();
	has_ended = true;
	hand_over(case_stack, engine_stack);
}

// "machine/events_test: A name"
bool is_called(const test::Case *p_case, const char *p_name) {
	const std::string file = p_case->file;
	const std::string below = "/tests/";
	const size_t start = file.rfind(below) + below.size();
	return file.substr(start, file.rfind('.') - start) + ": " + p_case->name == p_name;
}

void begin() {
	const char *name = getenv("TARNWICK_CASE");
	for (running = first_case; running && !is_called(running, name ? name : "");) {
		running = running->next;
	}
	if (!running) {
		fprintf(stderr, "There is no test called \"%s\".\n", name ? name : "");
		tree()->quit(1);
		has_ended = true;
		return;
	}
	// A game can't begin without a scene.
	if (Node *scene = tree()->get_current_scene()) {
		memdelete(scene);
	}
	// Without a screen it would be tiny.
	tree()->get_root()->set_size(Vector2i(1152, 648));
	case_stack.size = stack_size;
	case_stack.bottom = mmap(nullptr, case_stack.size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
	getcontext(&case_stack.context);
	case_stack.context.uc_stack.ss_sp = case_stack.bottom;
	case_stack.context.uc_stack.ss_size = case_stack.size;
	makecontext(&case_stack.context, &run_case, 0);
}

// After each frame.
void take_turn() {
	if (has_ended) {
		return;
	}
	if (!running) {
		begin();
	}
	if (running) {
		hand_over(engine_stack, case_stack);
	}
	if (has_ended) {
		tree()->quit(failures ? 1 : 0);
	}
}

// What stands on the case's stack would never end.
void refuse_to_end() {
	if (running && !has_ended) {
		fprintf(stderr, "The game has quit before the test was over.\n");
		_exit(1);
	}
}

void register_classes(ModuleInitializationLevel p_level) {
	if (p_level == MODULE_INITIALIZATION_LEVEL_SCENE) {
		GDREGISTER_INTERNAL_CLASS(test::Ear);
	}
}

} // namespace

// What the engine's clock shows by itself, and none while that is the time on the wall.
static std::atomic<int64_t> frame_clock_nsec = 0;

void test::follow_frames() {
	timespec now = {};
	clock_gettime(CLOCK_MONOTONIC_RAW, &now);
	frame_clock_nsec = now.tv_sec * 1'000'000'000 + now.tv_nsec;
}

void test::play(int p_frames) {
	// What the engine calls meanwhile is no place to wait for the engine.
	CRASH_COND(!case_stack.holds(__builtin_frame_address(0)));
	for (int i = 0; i < p_frames; i++) {
		if (frame_clock_nsec) {
			frame_clock_nsec += 1'000'000'000 / 60;
		}
		hand_over(case_stack, engine_stack);
	}
}

void test::play(int p_frames, double p_delta) {
	Engine *engine = Engine::get_singleton();
	const double time_scale = engine->get_time_scale();
	engine->set_time_scale(p_delta * 60.0);
	play(p_frames);
	engine->set_time_scale(time_scale);
}

void test::begin_anew(const std::vector<std::string> &p_words) {
	if (failures) {
		_exit(1);
	}
	std::ifstream file("/proc/self/cmdline");
	std::vector<std::string> words;
	for (std::string word; std::getline(file, word, '\0');) {
		words.push_back(word);
	}
	words.insert(words.end(), p_words.begin(), p_words.end());
	std::vector<char *> arguments;
	for (std::string &word : words) {
		arguments.push_back(word.data());
	}
	arguments.push_back(nullptr);
	fflush(nullptr);
	setenv(loaded_first, libraries.c_str(), 1);
	execv("/proc/self/exe", arguments.data());
	CRASH_NOW_MSG("The engine can't be started anew.");
}

void test::begin_without(const std::vector<std::string> &p_files) {
	const fs::path own = fs::path(getenv("HOME")) / "game";
	if (fs::exists(own)) {
		return;
	}
	const fs::path game = ProjectSettings::get_singleton()->globalize_path("res://").utf8().get_data();
	for (const fs::directory_entry &entry :
			fs::recursive_directory_iterator(game, fs::directory_options::follow_directory_symlink)) {
		const std::string file = entry.path().lexically_relative(game);
		if (entry.is_directory()) {
			fs::create_directories(own / file);
		} else if (std::find(p_files.begin(), p_files.end(), "res://" + file) == p_files.end()) {
			fs::create_symlink(fs::canonical(entry.path()), own / file);
		}
	}
	begin_anew({ "--path", own });
}

// These are heard in place of the system's, as this library is loaded before all others.

template <typename F>
static F *the_system_s(const char *p_function) {
	return reinterpret_cast<F *>(dlsym(RTLD_NEXT, p_function));
}

// The library asks how much of the stack is left.
extern "C" GDE_EXPORT int pthread_getattr_np(pthread_t p_thread, pthread_attr_t *r_attributes) {
	const int result = the_system_s<decltype(pthread_getattr_np)>("pthread_getattr_np")(p_thread, r_attributes);
	if (result == 0 && case_stack.holds(__builtin_frame_address(0)) && pthread_equal(p_thread, pthread_self())) {
		return pthread_attr_setstack(r_attributes, case_stack.bottom, case_stack.size);
	}
	return result;
}

// The clock that the engine tells its ticks by.
extern "C" GDE_EXPORT int clock_gettime(clockid_t p_clock, timespec *r_now) noexcept {
	if (const int64_t nsec = frame_clock_nsec; nsec && p_clock == CLOCK_MONOTONIC_RAW) {
		*r_now = { nsec / 1'000'000'000, nsec % 1'000'000'000 };
		return 0;
	}
	static const auto system_s = the_system_s<int(clockid_t, timespec *)>("clock_gettime");
	return system_s(p_clock, r_now);
}

// The engine has each extension take the system's functions first: neither the one above nor those of the sanitizers.
extern "C" GDE_EXPORT void *dlopen(const char *p_file, int p_mode) {
	return the_system_s<decltype(dlopen)>("dlopen")(p_file, p_mode & ~RTLD_DEEPBIND);
}

extern "C" GDExtensionBool GDE_EXPORT tarnwick_tests_init(GDExtensionInterfaceGetProcAddress p_get_proc_address,
		GDExtensionClassLibraryPtr p_library, GDExtensionInitialization *r_initialization) {
	// They are nothing for the programs that the engine starts.
	if (const char *named = getenv(loaded_first)) {
		libraries = named;
		unsetenv(loaded_first);
	}
	GDExtensionBinding::InitObject init(p_get_proc_address, p_library, r_initialization);
	init.register_initializer(register_classes);
	init.register_frame_callback(take_turn);
	init.register_shutdown_callback(refuse_to_end);
	init.set_minimum_library_initialization_level(MODULE_INITIALIZATION_LEVEL_SCENE);
	return init.init();
}
