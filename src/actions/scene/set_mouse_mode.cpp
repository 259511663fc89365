/*
 * Sets the mouse mode through the Input singleton, and then replaces the pointer's picture, puts
 * the ordinary one back or leaves it alone. The two settings are independent: the mode is applied
 * first and on every run, whatever Cursor says, while KEEP doesn't touch the picture.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/texture2d.hpp>

using namespace godot;

class TWSetMouseModeAction : public TWMachineAction {
	TW_KIND(TWSetMouseModeAction, TWMachineAction,
			"Show, hide or capture the mouse, and change the pointer's picture. A menu wants it visible. A first-person game wants it captured so the view can turn without the cursor leaving the window, and a shooter wants crosshairs.")

	// Numbered as the engine's are.
	TW_ENUM(MouseMode, VISIBLE, HIDDEN, CAPTURED, CONFINED)
	TW_ENUM(Cursor, KEEP, CUSTOM, DEFAULT)

	MouseMode mode = VISIBLE;
	Cursor cursor = KEEP;
	Ref<Texture2D> picture;
	Vector2 hotspot;

	String summary_default() const override {
		const String label = label_of(text_of_enum(mode), mode);
		// Without a label for the value there is nothing to write, so the summary is empty.
		if (label.is_empty()) {
			return String();
		}
		String line = vformat("Mouse %s", label.to_lower());
		if (cursor == DEFAULT) {
			line += ", ordinary pointer";
		} else if (cursor == CUSTOM) {
			const String path = picture.is_valid() ? picture->get_path() : String();
			line += vformat(", pointer %s", path.is_empty() ? String("a picture") : path.get_file().get_basename());
		}
		return line;
	}
	bool begins_anew(TWMachineBase *) const override { return true; }

	TW_PLAIN_WARNING(_warn_mouse,
			"Set Mouse Mode on {machine}: Cursor is Custom, but no Picture is picked, so the pointer stays as it was. Pick a picture under Picture.")
};

static void set_mouse_mode(Work<TWSetMouseModeAction> &work) {
	Input *input = Input::get_singleton();
	// Relies on VISIBLE being first and CONFINED last. A number outside 0 to 3 falls back to
	// VISIBLE, and so does the engine's own mode 4, which isn't offered here.
	const bool is_offered = work->mode >= 0 && work->mode <= TWSetMouseModeAction::CONFINED;
	change_for_good(input, TW_NAME("mouse_mode"), is_offered ? work->mode : TWSetMouseModeAction::VISIBLE);

	if (work->cursor == TWSetMouseModeAction::DEFAULT) {
		// A null resource takes the custom picture away and brings back the system's pointer.
		input->set_custom_mouse_cursor(Ref<Resource>());
	} else if (work->cursor == TWSetMouseModeAction::CUSTOM && work->picture.is_valid()) {
		// Replaces the arrow shape alone. Other shapes, such as the one over a text field, keep
		// their own pictures.
		input->set_custom_mouse_cursor(work->picture, Input::CURSOR_ARROW, work->hotspot);
	} else if (work->cursor == TWSetMouseModeAction::CUSTOM) {
		// Custom without a picture. The mouse mode has been applied by now, so it is just the
		// picture that stays as it was.
		TW_WARN(work, _warn_mouse);
	}
}

TW_DESCRIBE(TWSetMouseModeAction) {
	kind.does_once<set_mouse_mode>();

	TW_SETTING(mode,
			"Visible shows the cursor, Hidden hides it, Captured hides it and locks it to the window so the view can turn, Confined keeps it inside the window.");
	TW_SETTING(cursor, "The pointer's picture.");
	TW_SETTING(picture, "The picture shown as the pointer. Keep it small. 32 by 32 pixels is usual.")
			.shown_for<&self_type::cursor, CUSTOM>();
	TW_SETTING(hotspot,
			"The spot in the picture that points, in pixels from its top left, such as the middle of crosshairs or the tip of a finger.")
			.shown_for<&self_type::cursor, CUSTOM>();
}
