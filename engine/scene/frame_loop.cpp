/*
 * Drives the game by one call per frame: clock, input and display move first, then come physics
 * frames of fixed length, then one process frame. Deferred calls are flushed after the nodes have
 * run, so the physics step and the drawing find their results in place.
 */
#include "frame_loop.hpp"

#include <core/message_queue.hpp>

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/main_loop.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/time.hpp>

#include <algorithm>
#include <cmath>

namespace godot {

FrameLoop *FrameLoop::singleton = nullptr;

FrameLoop::FrameLoop() {
	singleton = this;
}

FrameLoop::~FrameLoop() {
	singleton = nullptr;
}

static void run(const std::vector<FrameLoop::Hook> &p_hooks, double p_delta) {
	for (const FrameLoop::Hook &hook : p_hooks) {
		hook(p_delta);
	}
}

bool FrameLoop::physics_frame(double p_delta) {
	Engine *engine = Engine::get_singleton();
	engine->in_physics_frame = true;
	engine->physics_frames++;
	if (physics_active) {
		run(before_physics, p_delta);
	}
	const bool ends = engine->main_loop->_physics_process(p_delta);
	MessageQueue::get_singleton()->flush();
	// A loop that wants to end gets no further step.
	if (!ends && physics_active) {
		run(physics_step, p_delta);
		MessageQueue::get_singleton()->flush();
	}
	engine->in_physics_frame = false;
	return !ends;
}

bool FrameLoop::advance(double p_delta) {
	Engine *engine = Engine::get_singleton();
	ERR_FAIL_NULL_V(engine->main_loop, false);
	Time::get_singleton()->step(p_delta);
	Input::get_singleton()->advance(p_delta);
	DisplayServer::get_singleton()->advance(p_delta);
	Input::get_singleton()->flush_buffered_events();

	const double physics_delta = 1.0 / engine->physics_ticks_per_second;
	owed += p_delta;
	// A sixtieth sixty times over is a whole second, whatever the last digits say.
	int due = int(std::floor(owed / physics_delta + 1e-6));
	// The 1e-6 above can make due * physics_delta slightly more than is owed, so the rest is held
	// at 0.
	owed = std::max(0.0, owed - due * physics_delta);
	// Cut only after the debt is paid: with 20 due and a limit of 8, the other 12 are dropped, not
	// made up later.
	due = std::min(due, engine->max_physics_steps_per_frame);
	engine->physics_interpolation_fraction = owed / physics_delta;

	bool goes_on = true;
	engine->real_delta = physics_delta;
	for (int i = 0; i < due && goes_on; i++) {
		// Slow motion shortens the delta, not the number of frames.
		goes_on = physics_frame(physics_delta * engine->time_scale);
	}
	engine->real_delta = p_delta;
	// The last frame is played to its end.
	goes_on = !engine->main_loop->_process(p_delta * engine->time_scale) && goes_on;
	MessageQueue::get_singleton()->flush();
	run(after_process, p_delta * engine->time_scale);
	RenderingServer::get_singleton()->draw();
	engine->process_frames++;
	return goes_on;
}

} // namespace godot
