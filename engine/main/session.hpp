#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace godot {

// The engine in this process, from start to end. It may be started again once it has ended; two at a time can't be.
class Session {
public:
	struct Options {
		// The folder with project.godot. Without one, res:// is the working folder.
		std::string project;
		// What the game itself is told; OS.get_cmdline_args.
		std::vector<std::string> arguments;
		std::string executable;
		// The version that extensions meet.
		uint32_t version[3] = { 4, 7, 2 };
		bool editor_hint = false;
	};

	// False when another session runs.
	bool start(const Options &p_options);
	// A library, or a .gdextension file that names one.
	bool load_extension(const std::string &p_path);
	void end();
	bool is_running() const { return state != nullptr; }

	// One frame with a fixed delta. False once the game has ended.
	bool step(double p_delta);

	// The options of the session that runs.
	static const Options &get_options();

	Session();
	Session(const Session &) = delete;
	void operator=(const Session &) = delete;
	~Session();

private:
	struct State;
	std::unique_ptr<State> state;
};

} // namespace godot
