/*
 * Notes the frame numbers when the state is entered, then sends the event and finishes at the
 * first update that falls in a later frame.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWNextFrameEventAction : public ActionThatEnds {
	TW_KIND(TWNextFrameEventAction, TWMachineAction,
			"Send an event on the next frame. Useful to let everything else settle before moving on, or to make a state that passes straight through.")

	StringName event_name = "FINISHED";

	// Both counters are kept because it isn't known on entering which kind of frame the updates
	// will come in.
	struct Memory {
		uint64_t frame = 0;
		uint64_t physics_frame = 0;
	};

	String summary_default() const override { return vformat("Next frame, send %s", event_name); }

	TW_PLAIN_WARNING(_warn_next_frame,
			"Next Frame on {machine} has no Event Name, so nothing is sent. Type or pick the event to send.")
};

static void note_frame(Work<TWNextFrameEventAction> &work) {
	work.own() = { Engine::get_singleton()->get_process_frames(), Engine::get_singleton()->get_physics_frames() };
}

static void send_in_a_later_frame(Work<TWNextFrameEventAction> &work, double) {
	const Engine *engine = Engine::get_singleton();
	// Entered at process frame 200 and physics frame 120, an update in a physics frame waits for
	// 121 and any other waits for 201.
	const bool is_later = engine->is_in_physics_frame() ? engine->get_physics_frames() > work.own().physics_frame
														: engine->get_process_frames() > work.own().frame;
	if (!is_later) {
		return;
	}
	if (is_empty(work->event_name)) {
		TW_WARN(work, _warn_next_frame);
	} else {
		work.send(work->event_name);
	}
	// Also reached without an event name, so the action ends after one warning and doesn't warn
	// again at each update.
	work.finish();
}

TW_DESCRIBE(TWNextFrameEventAction) {
	kind.script("next_frame");
	kind.enter<note_frame>();
	kind.update<send_in_a_later_frame>();

	TW_SETTING(event_name, "The event sent next frame.");
}
