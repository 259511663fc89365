/*
 * Reads from the window's size whether the game is upright or on its side, or asks the system to
 * turn the screen. Get connects to the root window's size_changed signal and reads the shape once
 * at the start. Later resizes run the same reading, which compares with the shape kept in the
 * slot's memory and sends an event on a change. Set makes one call to the display server, or warns
 * where turning is not supported. Leaving the state stops the listening.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/display_server.hpp>

using namespace godot;

// These index the table in _warn_orientation, so the order has to match there.
enum { CANNOT_TURN, UNFIT_VARIABLE };

class TWScreenOrientationAction : public ActionThatEnds {
	TW_KIND(TWScreenOrientationAction, TWMachineAction,
			"Know whether the screen is held upright or on its side, or turn it. Think of a puzzle that plays upright but shows its map on its side, a racing game that asks to be held sideways, or a menu that lays itself out again when the phone is turned. Get puts the words portrait or landscape into a variable, from the shape of the game's window, and can send an event each time it turns while the state runs. That works everywhere, a computer's window included. Set turns the screen to one of Godot's orientations. Only phones and tablets can turn. On a computer it prints a warning that it cannot. The orientation a game starts in is set in Project Settings, under Display > Window > Handheld.")

	TW_ENUM(Mode, GET, SET)
	// The engine's own numbers.
	TW_ENUM(Orientation, LANDSCAPE, PORTRAIT, REVERSE_LANDSCAPE, REVERSE_PORTRAIT, SENSOR_LANDSCAPE, SENSOR_PORTRAIT,
			SENSOR)

	Mode mode = GET;
	StringName store_in = "orientation";
	StringName changed_event;
	// Cast straight to the DisplayServer's own enum in turn and used as an index into words.
	// Reordering the values would turn the screen the wrong way and misname it in the summary.
	Orientation orientation = PORTRAIT;

	struct Memory {
		std::optional<String> shape;
	};

	String summary_default() const override {
		if (mode == SET) {
			// The check keeps a number outside the enum from indexing past the words. PORTRAIT is
			// 1 and gives "Turn the screen to portrait".
			return vformat("Turn the screen to %s", names_an_orientation() ? words()[orientation] : String());
		}
		// With a variable and an event set, both parts are joined by a comma. With neither, the
		// summary asks for a variable.
		PackedStringArray parts;
		if (!store_in.is_empty()) {
			parts.push_back(vformat("%s = portrait or landscape", store_in));
		}
		if (!changed_event.is_empty()) {
			parts.push_back(vformat("turning sends %s", changed_event));
		}
		return parts.is_empty() ? String("Read which way the screen is held (pick a variable)")
								: String(", ").join(parts);
	}

	TW_WARNING(_warn_orientation, TWMachineBase *m, int32_t index, int32_t which, const Variant &now,
			const String &words) {
		static constexpr Warning warnings[] = {
			{ "Screen Orientation on {machine}: this computer's screen cannot be turned, so it stays as it is. Only phones and tablets turn, so try the game on one.",
					Told::EVERY_TIME },
			"Screen Orientation on {machine}: {variable} holds {held}, and this gives the word {words}, so it was not changed. Store it in a String variable.",
		};
		report_warning(warnings[which == CANNOT_TURN ? CANNOT_TURN : UNFIT_VARIABLE], m, index,
				{ { "variable", store_in }, { "held", kind_in_words(now) }, { "words", words } });
	}

	// By Orientation.
	TW_BOUND(static PackedStringArray, words) {
		return { "landscape", "portrait", "reverse landscape", "reverse portrait", "sensor landscape",
			"sensor portrait", "whichever way it is held" };
	}

	// An exported enum is stored as an integer, so a scene can hold a number without a name. Both
	// the summary and turn ask here first.
	bool names_an_orientation() const { return orientation >= LANDSCAPE && orientation <= SENSOR; }
};

// The first shape that a slot sees is no turn.
static void read_shape(const Work<TWScreenOrientationAction> &work, const Window *window) {
	const Vector2i size = window->get_size();
	// A square window counts as landscape: 720 by 1280 is portrait, while 1280 by 720 and 800 by
	// 800 are landscape.
	const String shape = size.y > size.x ? "portrait" : "landscape";
	std::optional<String> &last = work.own().shape;
	// Has to be worked out before last is overwritten. A resize from 1280 by 720 to 1000 by 720
	// stays landscape and sends nothing.
	const bool has_turned = last && *last != shape;
	last = shape;
	// A store that fails warns but does not hold back the event, which is useful without the
	// variable.
	if (!work.store_text(work->store_in, shape)) {
		TW_WARN(work, _warn_orientation, UNFIT_VARIABLE, work.variable(work->store_in), shape);
	}
	// Asked again here because storing the word may have led out of the state.
	if (has_turned && work.still_here()) {
		work.send_from_signal(work->changed_event);
	}
}

static void watch(const Work<TWScreenOrientationAction> &work, Window *window) {
	listen(work, window, TW_NAME("size_changed"), "Screen Orientation: heard",
			[id = window->get_instance_id()](Work<TWScreenOrientationAction> &later, const LateArguments &) {
				const Window *resized = Object::cast_to<Window>(ObjectDB::get_instance(id));
				if (resized && later.still_here()) {
					read_shape(later, resized);
				}
			});
	// Fills the variable at once, without waiting for a first resize.
	read_shape(work, window);
}

static void turn(const Work<TWScreenOrientationAction> &work) {
	// It is no slot's fault, so once is enough for the whole game.
	static bool was_told = false;
	DisplayServer *display = DisplayServer::get_singleton();
	if (!display->has_feature(DisplayServer::FEATURE_ORIENTATION)) {
		// The exchange tests and sets the flag in one step, so the first call warns and later ones
		// are silent. The text itself is marked to be told every time, so the limit comes from
		// this flag.
		if (!std::exchange(was_told, true)) {
			TW_CALL(work, _warn_orientation, work.machine, -1, CANNOT_TURN, Variant(), String());
		}
	} else if (work->names_an_orientation()) {
		display->screen_set_orientation(DisplayServer::ScreenOrientation(work->orientation));
	}
}

static void start(Work<TWScreenOrientationAction> &work) {
	if (work->mode == TWScreenOrientationAction::SET) {
		turn(work);
	} else if (const SceneTree *tree = work.tree()) {
		// The root window is the game's main window, so a machine inside a SubViewport still reads
		// the shape of the whole game.
		watch(work, tree->get_root());
	}
}

TW_DESCRIBE(TWScreenOrientationAction) {
	// start runs once in a visit, and the connection it made carries the later readings until the
	// exit below.
	kind.does_once<start>();
	kind.exit<stop_listening>();

	TW_SETTING(mode, "Get reads which way the screen is, and Set turns it.");
	TW_SETTING(store_in,
			"The variable the words portrait or landscape go into. It is portrait when the screen is taller than it is wide.")
			.shown_for<&self_type::mode, GET>();
	TW_SETTING(changed_event,
			"Sent each time the screen turns from portrait to landscape or back while the state runs. Empty sends nothing.")
			.shown_for<&self_type::mode, GET>();
	TW_SETTING(orientation, "The way to turn the screen. The Sensor ones let the phone turn it as it is held.")
			.shown_for<&self_type::mode, SET>();
}
