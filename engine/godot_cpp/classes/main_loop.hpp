/*
 * Defines the hooks of a game's main loop, from _initialize through the frame calls to _finalize;
 * the defaults do nothing and keep the game running.
 */
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>

namespace godot {

class MainLoop : public Object {
	GDCLASS(MainLoop, Object)

protected:
	static void _bind_methods();

public:
	// The numbers equal those of the same names in Node.
	enum {
		NOTIFICATION_TRANSLATION_CHANGED = 2010,
		NOTIFICATION_APPLICATION_RESUMED = 2014,
		NOTIFICATION_APPLICATION_PAUSED = 2015,
		NOTIFICATION_APPLICATION_FOCUS_IN = 2016,
		NOTIFICATION_APPLICATION_FOCUS_OUT = 2017,
	};

	virtual void _initialize() {}
	// True ends the game after this frame.
	virtual bool _physics_process(double p_delta) { return false; }
	virtual bool _process(double p_delta) { return false; }
	virtual void _finalize() {}
};

} // namespace godot
