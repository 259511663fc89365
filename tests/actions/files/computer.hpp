#pragma once

#include "support/callables.hpp"
#include "support/jobs.hpp"
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <thread>

#include <sys/resource.h>

namespace test {

namespace fs = std::filesystem;

// A player's computer inside the test's scratch folder, so deep in it that a few ".." too many still end there:
//     disk/users/player   home, with papers/documents, and game, the project and the working folder
//     disk/data/...       user:// and the bin             disk/programs     all that PATH finds
class Computer {
public:
	const fs::path disk =
			getenv("TEST_DISK") ? fs::path(getenv("TEST_DISK")) : fs::canonical(getenv("HOME")) / "a/b/c/disk";
	const fs::path home = disk / "users/player";
	const fs::path game = home / "game";
	const fs::path bin = disk / "data/Trash/files";
	fs::path saves;

	Computer() {
		for (const fs::path &folder : { home / "papers/documents", disk / "programs", disk / "data" }) {
			fs::create_directories(folder);
		}
		put_program(disk / "programs/xdg-user-dir", "echo $HOME/papers/documents");
		if (!getenv("TEST_DISK")) {
			fs::create_symlink("/bin/mv", disk / "programs/mv");
		}
		setenv("TEST_DISK", disk.c_str(), 1);
		setenv("HOME", home.c_str(), 1);
		setenv("XDG_DATA_HOME", (disk / "data").c_str(), 1);
		setenv("PATH", (disk / "programs").c_str(), 1);
		unsetenv("XDG_CONFIG_HOME");
		begin_without({});
		saves = godot::OS::get_singleton()->get_user_data_dir().utf8().get_data();
		if (saves.string().rfind(disk.string(), 0) != 0) {
			std::abort();
		}
	}

	static void put(const fs::path &p_file, const std::string &p_bytes) {
		fs::create_directories(p_file.parent_path());
		std::ofstream(p_file, std::ios::binary) << p_bytes;
	}
	static void put_program(const fs::path &p_file, const std::string &p_script) {
		put(p_file, "#!/bin/sh\n" + p_script + "\n");
		fs::permissions(p_file, fs::perms::owner_all);
	}
};

inline godot::String spelt(const fs::path &p_path) {
	return godot::String::utf8(p_path.c_str());
}

// While this lasts, no file grows beyond so many bytes.
class LittleRoom {
public:
	explicit LittleRoom(rlim_t p_bytes) {
		signal(SIGXFSZ, SIG_IGN);
		getrlimit(RLIMIT_FSIZE, &before);
		const rlimit little = { p_bytes, before.rlim_max };
		setrlimit(RLIMIT_FSIZE, &little);
	}
	~LittleRoom() { setrlimit(RLIMIT_FSIZE, &before); }

private:
	rlimit before;
};

// Threads and programs take real time.
template <typename F>
bool play_until(F p_is_so) {
	for (int frame = 0; frame < 30000 && !p_is_so(); frame++) {
		std::this_thread::sleep_for(std::chrono::milliseconds(1));
		play();
	}
	return p_is_so();
}

// A machine that does one thing, and all that it has to say.
class Trial {
public:
	godot::Node *machine;

	// Each of the events is sent under its own name: "failed" for failed_event.
	Trial(const char *p_kind, const Properties &p_settings, const Properties &p_variables = {}) {
		const godot::Ref<godot::Resource> action = resource(p_kind);
		for (const char *event : { "done", "failed", "started", "chosen", "cancelled" }) {
			action->set(godot::vformat("%s_event", event), event);
		}
		with(action.ptr(), p_settings);
		godot::Array variables;
		for (const auto &[name, value] : p_variables) {
			variables.push_back(variable(name, value));
		}
		const godot::Array states = godot::Array::make(
				state("Doing", { { "leave", "Away" } }, { { "actions", godot::Array::make(action) } }), state("Away"));
		machine = test::machine(design(states, { { "variables", variables } }));
		id = machine->get_instance_id();
		machine->connect("event_sent", callable([this](const godot::Array &p_arguments) {
			if (const godot::String event = p_arguments[0]; event != "FINISHED" && event != "leave") {
				events += godot::vformat("[%s]", event);
			}
			return godot::Variant();
		}));
		in_tree(machine);
	}
	~Trial() {
		if (godot::ObjectDB::get_instance(id)) {
			memdelete(machine);
		}
	}

	bool is_finished() const { return machine->call("is_finished", 0); }
	// "[failed]Read File on ...": the events, then the warnings.
	godot::String said() { return std::exchange(events, godot::String()) + reports.take(); }
	godot::String outcome() {
		return play_until([&] { return is_finished(); }) ? said() : "It never finished.";
	}

private:
	uint64_t id;
	Reports reports;
	godot::String events;
};

inline godot::String outcome_of(const char *p_kind, const Properties &p_settings, const Properties &p_variables = {}) {
	return Trial(p_kind, p_settings, p_variables).outcome();
}

template <typename... Args>
godot::Variant call_static(const char *p_class, const char *p_method, const Args &...p_arguments) {
	return godot::ClassDBSingleton::get_singleton()->class_call_static(p_class, p_method, p_arguments...);
}

} // namespace test
