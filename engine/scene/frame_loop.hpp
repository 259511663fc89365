#pragma once

#include <functional>
#include <vector>

namespace godot {

// One frame after another, in the engine's order. The other rooms hook their own work in.
class FrameLoop {
	static FrameLoop *singleton;

	// Time not yet spent on a physics frame.
	double owed = 0.0;

	bool physics_frame(double p_delta);

public:
	using Hook = std::function<void(double p_delta)>;

	static FrameLoop *get_singleton() { return singleton; }

	// Off while the game is paused: then neither of the next two happens.
	bool physics_active = true;
	// At the start of a physics frame: what the last step found is told to the nodes.
	std::vector<Hook> before_physics;
	// At its end: the step itself.
	std::vector<Hook> physics_step;
	// After the nodes of a process frame: what is drawn, heard, navigated.
	std::vector<Hook> after_process;

	// Moves the game on by so many real seconds: the physics frames that are due, then one process frame. False
	// when the game wants to end.
	bool advance(double p_delta);

	FrameLoop();
	~FrameLoop();
	FrameLoop(const FrameLoop &) = delete;
	FrameLoop &operator=(const FrameLoop &) = delete;
};

} // namespace godot
