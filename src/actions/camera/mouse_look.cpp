/*
 * Turns a body left and right and tilts a head up and down, as the mouse and the right stick ask.
 * start() takes the mouse, look() runs on each update, and stop() gives the mouse back. look()
 * gets the turn in degrees from turn_asked_for(), may let smoothed() spread it over time, and
 * applies it in radians. Memory carries what one update leaves for the next. For an interpolated
 * body, watch_body() notes its earlier place and draw_turn_at_once() uses it, so the turn shows at
 * once while the movement stays smooth.
 */
#include "looking.hpp"

#include "kind/kind.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/signals.hpp"

using namespace godot;

// In the order of the texts in _warn_mouse_look, where the value serves as the index.
enum { NO_BODY, NO_HEAD };

class TWMouseLookAction : public TWMachineAction {
	TW_KIND(TWMouseLookAction, TWMachineAction,
			"Look around with the mouse, the way a first-person game does. Moving the mouse left and right turns the body, and moving it up and down tilts the head. The right stick on a gamepad turns it too. 3D only. The usual setup is a CharacterBody3D with its Camera3D as a child, with this action on the body and Head set to the camera. Put Move Character beside it with Space set to Local, and the player walks the way they are looking. It carries on for as long as the state is active, and does not hold the state up. Leaving the state gives the mouse back.")

	NodePath node_path;
	NodePath head_path;
	double sensitivity = 0.15;
	double stick_speed = 150.0;
	// Both limits are counted away from level as positive numbers, so 85 and 85 allow a pitch from
	// -85 to 85 degrees.
	double lowest = 85.0;
	double highest = 85.0;
	bool invert_up_and_down = false;
	bool capture_the_mouse = true;
	double smoothing = 0.0;

	struct Memory {
		// Tells what was really taken, whatever the setting says by now, so stop() gives the mouse
		// back even if capture_the_mouse has changed meanwhile.
		bool has_mouse = false;
		bool is_body_watched = false;
		// Before the physics frame.
		std::optional<Vector3> place_before;
		// What is left of earlier turns.
		Vector2 owed;
	};

	String summary_default() const override {
		return vformat("Look around with the mouse%s", smoothing > 0 ? ", smoothed" : "");
	}

	TW_BOUND(static Vector2, stick, double degrees) { return right_stick() * real_t(degrees); }

	TW_WARNING(_warn_mouse_look, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Mouse Look on {machine}: {body} is not a 3D node, so nothing turns. Mouse Look is for 3D, so pick the body under Node.",
			"Mouse Look on {machine}: {head} under Head is not a 3D node, so the view only turns left and right. Pick the camera under Head.",
		};
		report_warning(warnings, which, m, index,
				{ { "body", name_in_line(node_path) }, { "head", name_in_line(head_path) } });
	}
};

static const NativeHelperEntry stick_entry("mouse_look_stick", lenient_helper_of<&TWMouseLookAction::stick>);

// Only what is drawn between physics frames has to have been somewhere before, which may begin at any time.
static void watch_body(const Work<TWMouseLookAction> &work, const Node3D &body) {
	// look() calls this on every update, and is_body_watched keeps it to one listener.
	if (!work.own().is_body_watched && body.is_physics_interpolated_and_enabled() && work.tree()) {
		work.own().is_body_watched = true;
		listen(work, work.tree(), TW_NAME("physics_frame"), "Mouse Look: before the body moves",
				[](Work<TWMouseLookAction> &work, const LateArguments &) {
					// Looked up again each time, as the node that watch_body() was given may be
					// gone by then.
					if (const Node3D *body = work.node<Node3D>(work->node_path)) {
						work.own().place_before = body->get_position();
					}
				});
	}
}

// A body that moves in physics frames is drawn on its way from one to the next. It would turn as late as it moves, and
// the view trail behind the mouse. So the turn is made as if it had been there in the frame before.
static void draw_turn_at_once(const Work<TWMouseLookAction> &work, Node3D &body, Node3D *head) {
	if (Engine::get_singleton()->is_in_physics_frame()) {
		return;
	}
	if (body.is_physics_interpolated_and_enabled()) {
		const Vector3 place = body.get_position();
		// A reset makes the present transform the start of the interpolation. So the body, already
		// turned, goes back to its earlier place, is reset there and then moves on. From x = 1.0
		// to 1.2 it still glides, but with the new rotation at both ends. Until a physics frame
		// has been noted there is no earlier place, and the present one is used.
		body.set_position(work.own().place_before.value_or(place));
		body.reset_physics_interpolation();
		body.set_position(place);
	}
	if (head && head != &body) {
		head->reset_physics_interpolation();
	}
}

static void start(Work<TWMouseLookAction> &work) {
	if (work->capture_the_mouse) {
		take_mouse(work.tree(), work.own().has_mouse);
	}
	// The add-on begins to listen when it is first asked.
	(void)mouse_moved(work.tree());
}

// Pays out a share of the turn and of what is still owed from earlier ones.
static Vector2 smoothed(const Work<TWMouseLookAction> &work, const Vector2 &turn, double delta) {
	Vector2 &owed = work.own().owed;
	const Vector2 total = turn + owed;
	// The exponential fits the share to the length of the frame, so the view catches up equally
	// fast at any frame rate. With smoothing 0.05 and a delta of 1/60 the share is 1 -
	// exp(-0.333), about 0.28: of 10 degrees, 2.8 are paid and 7.2 stay owed. It divides by
	// smoothing, so look() calls this only when that is above 0.
	const Vector2 paid = total * real_t(1 - Math::exp(-MAX(delta, 0.0) / work->smoothing));
	// A rest of a thousandth of a degree or less is dropped, or the debt would go on shrinking
	// long after the mouse has stopped.
	owed = (total - paid).length_squared() > 1e-6 ? total - paid : Vector2();
	return paid;
}

static void look(Work<TWMouseLookAction> &work, double delta) {
	Node3D *body = work.node<Node3D>(work->node_path);
	if (!body) {
		return TW_WARN(work, _warn_mouse_look, NO_BODY);
	}
	watch_body(work, *body);
	Vector2 turn = turn_asked_for(work, true, delta);
	if (work->smoothing > 0) {
		turn = smoothed(work, turn, delta);
	}
	// A head that can't be found doesn't end the update: the body still turns, and the warning
	// comes last.
	Node3D *head = work->head_path.is_empty() ? body : work.node<Node3D>(work->head_path);
	if (!turn.is_zero_approx()) {
		const Placing placing(body);
		// A turn to the right is negative about Y, and a look down is negative about X, hence both
		// minus signs.
		body->rotate_y(-Math::deg_to_rad(double(turn.x)));
		if (head) {
			Vector3 rotation = head->get_rotation();
			// The limits apply to the whole pitch and not to the turn, so a head that something
			// else tilted too far is brought back by the next turn, even a sideways one.
			rotation.x = pitch_within(rotation.x - Math::deg_to_rad(double(turn.y)), work->lowest, work->highest, 90);
			head->set_rotation(rotation);
		}
		draw_turn_at_once(work, *body, head);
	}
	if (!head) {
		TW_WARN(work, _warn_mouse_look, NO_HEAD);
	}
}

static void stop(Work<TWMouseLookAction> &work) {
	stop_listening(work);
	let_mouse_go(work.tree(), work.own().has_mouse);
}

TW_DESCRIBE(TWMouseLookAction) {
	kind.does_once<start>();
	kind.update<look>();
	kind.exit<stop>();

	TW_SETTING(node_path,
			"The node that turns left and right, usually the character's body. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(head_path,
			"The node that tilts up and down, usually the camera under the body. Leave empty to tilt the body itself, for a camera flying on its own.");
	TW_SETTING(sensitivity, "How far the view turns for each pixel the mouse moves, in degrees.")
			.range("0,2,0.001,or_greater,hide_slider");
	TW_SETTING(stick_speed,
			"How fast the right stick turns the view when pushed all the way, in degrees a second. 0 leaves the stick alone.")
			.range("0,720,1,or_greater,suffix:°,hide_slider");
	TW_SETTING(lowest, "How far the view can tilt down, in degrees below straight ahead.")
			.range("0,90,0.1,suffix:°,hide_slider");
	TW_SETTING(highest, "How far the view can tilt up, in degrees above straight ahead.")
			.range("0,90,0.1,suffix:°,hide_slider");
	TW_SETTING(invert_up_and_down, "Moving the mouse up looks down, as some players prefer.");
	TW_SETTING(capture_the_mouse,
			"Hide the mouse and keep it in the window while looking, so it never runs off the edge. Esc gives it back and a click in the game takes it again. It also comes back when the state is left.");
	TW_SETTING(smoothing,
			"Seconds the view takes to catch up with the mouse, for a softer look. 0 turns at once, which most shooters use. 0.03 to 0.08 takes the jitter out of a cheap mouse or a shaky stick.")
			.range("0,1,0.01,or_greater,suffix:s,hide_slider");
}
