/*
 * Saves the picture on the screen as a PNG file and finishes the action only when that is done.
 * The work is spread over one frame: take() waits for frame_pre_draw, where the interface is
 * hidden if that is wanted, and this in turn waits for frame_post_draw, where the picture is read,
 * the interface shown again and the file written. A last late call then stores the path or sends
 * the failed event. The steps share three arrays, which hold the hidden items, the hidden layers
 * and the control that had the focus.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/parallax_background.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>

using namespace godot;

enum { NO_SCREEN, NOT_SAVED };

class TWTakeScreenshotAction : public ActionWithoutUpdates {
	TW_KIND(TWTakeScreenshotAction, TWMachineAction,
			"Save what is on the screen as a PNG picture in user://screenshots: a photo mode, a screenshot key, the small picture beside a save slot. It finishes once the next frame is drawn.")

	String file_name = "screenshot";
	bool add_date_and_time = true;
	bool hide_ui = false;
	StringName store_path_in;
	StringName failed_event;

	String summary_default() const override {
		return vformat(
				"Save the screen as %s.png%s", name_or(file_name, "screenshot"), hide_ui ? " without the UI" : "");
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("store_path_in")); }

	TW_BOUND(static String, folder) { return "user://screenshots"; }
	// Where it was saved, which is in that folder whatever the name. Empty when it wasn't.
	TW_BOUND(static String, save_picture, const Ref<Image> &picture, const String &named, bool timed);
	// What it hides is added to the caller's two lists.
	static void hide_the_ui(
			Node *root, const TypedArray<CanvasItem> &items, const TypedArray<CanvasLayer> &layers, bool behind);
	TW_BOUND(static void, show_again, const TypedArray<CanvasItem> &items, const TypedArray<CanvasLayer> &layers);
	TW_BOUND(void, _after, TWMachineBase *m, const String &path);

	TW_WARNING(_warn_screenshot, TWMachineBase *m, int32_t index, int32_t which) {
		if (which == NO_SCREEN) {
			report_warning(
					"Take Screenshot on {machine}: the game is running with no screen, so there is no picture to take. It works when the game runs in a window.",
					m, index);
		} else {
			report_warning(
					"Take Screenshot on {machine}: the picture could not be saved into {folder}. Check the disk is not full.",
					m, "Take Screenshot could not save", { { "folder", folder() } });
		}
	}
};

String TWTakeScreenshotAction::save_picture(const Ref<Image> &picture, const String &named, bool timed) {
	// No picture gives an empty path, which tell_outcome takes as a failure.
	if (picture.is_null() || picture->is_empty()) {
		return String();
	}
	// Made before each picture, since save_png doesn't create folders.
	DirAccess::make_dir_recursive_absolute(ProjectSettings::get_singleton()->globalize_path(folder()));
	// Characters that a file name can't hold become underscores, slashes among them: "slot/1" is
	// saved as "slot_1" and doesn't lead into another folder.
	String name = named.strip_edges().validate_filename();
	if (name.is_empty()) {
		name = "screenshot";
	}
	if (timed) {
		// The time is local and has a space after the date. It is added after the name was
		// cleaned, so its colons have to be replaced here: 14:05:09 becomes 14-05-09.
		name += " " + Time::get_singleton()->get_datetime_string_from_system(false, true).replace(":", "-");
	}
	String path = vformat("%s/%s.png", folder(), name);
	// Two pictures within one second would share a name, so the second gets " (2)" and the next "
	// (3)". Without the time in the name there is no counting, and the old picture is replaced.
	for (int count = 2; timed && FileAccess::file_exists(path); count++) {
		path = vformat("%s/%s (%d).png", folder(), name, count);
	}
	return picture->save_png(path) == OK ? path : String();
}

// The interface is every layer above the game, and every control that is on no layer. Controls on a layer behind the
// game belong to the picture, and so does a fade of the screen.
static void find_ui(Node *node, bool behind, Array &r_found) {
	for (int32_t i = 0; i < node->get_child_count(); i++) {
		Node *child = node->get_child(i);
		const CanvasLayer *layer = Object::cast_to<CanvasLayer>(child);
		// Skipped together with all that is under it.
		if (child->get_name() == TW_NAME("TarnwickScreenFade")) {
			continue;
		}
		// The search goes on below such a layer with `behind` on: its controls are passed over,
		// but a layer in front that is nested there is still found.
		if (layer && (layer->get_layer() < 1 || Object::cast_to<ParallaxBackground>(child))) {
			find_ui(child, true, r_found);
		} else if (layer || (!behind && Object::cast_to<Control>(child))) {
			// The search stops at a part that is found, so nothing beneath it is listed.
			r_found.push_back(child);
		} else if (behind || !Object::cast_to<Viewport>(child)) {
			find_ui(child, behind, r_found);
		}
	}
}

// All is found first: whoever hears that something is hidden may change the tree.
static void hide_ui_under(Node *root, Array items, Array layers, bool behind) {
	// The arrays come by value but share their contents with the caller's, so what is added here
	// reaches the lists that show_ui goes through later.
	ERR_FAIL_NULL(root);
	Array found;
	find_ui(root, behind, found);
	for (int64_t i = 0; i < found.size(); i++) {
		Object *part = object_in(found[i]);
		// Only parts that are visible now are hidden and listed. One the game had hidden itself
		// would otherwise appear after the picture. A part that was freed since the search is
		// passed over.
		if (part && as_truth(part->get(TW_NAME("visible")))) {
			(Object::cast_to<CanvasLayer>(part) ? layers : items).push_back(part);
			part->set(TW_NAME("visible"), false);
		}
	}
}

template <typename N>
static void show_each(const Array &hidden) {
	for (int64_t i = 0; i < hidden.size(); i++) {
		// A part that was freed while the frame was drawn gives null here and is skipped.
		if (N *part = Object::cast_to<N>(object_in(hidden[i]))) {
			part->set_visible(true);
		}
	}
}

static void show_ui(const Array &items, const Array &layers) {
	show_each<CanvasItem>(items);
	show_each<CanvasLayer>(layers);
}

void TWTakeScreenshotAction::hide_the_ui(
		Node *root, const TypedArray<CanvasItem> &items, const TypedArray<CanvasLayer> &layers, bool behind) {
	hide_ui_under(root, items, layers, behind);
}

void TWTakeScreenshotAction::show_again(const TypedArray<CanvasItem> &items, const TypedArray<CanvasLayer> &layers) {
	show_ui(items, layers);
}

// A control loses the focus when it is hidden, and a menu without one can't be played with a pad.
static void give_focus_back(Window *root, const Array &had_it) {
	// The list is empty when nothing was hidden, and holds null when no control had the focus.
	// Both end without a change.
	Control *control = had_it.is_empty() ? nullptr : Object::cast_to<Control>(object_in(had_it[0]));
	// Another control may have taken the focus in the meantime, and then it keeps it.
	if (control && control->is_visible_in_tree() && !root->gui_get_focus_owner() &&
			control->get_focus_mode_with_override() != Control::FOCUS_NONE) {
		control->grab_focus();
	}
}

// Also when the state was left meanwhile.
static void tell_outcome(Work<TWTakeScreenshotAction> &work, const String &path) {
	if (path.is_empty()) {
		// The number is -1, as the action may no longer be part of the running state, and the text
		// for NOT_SAVED does without it.
		TW_CALL(work, _warn_screenshot, work.machine, -1, NOT_SAVED);
		// Reached from a late call and not from the action's own run, hence send_from_signal,
		// where take() uses send.
		work.send_from_signal(work->failed_event);
	} else {
		work.store(work->store_path_in, path);
	}
}

static void tell_outcome_for(Object *action, TWMachineBase *machine, const String &path) {
	ERR_FAIL_COND(action == nullptr || machine == nullptr);
	// Work needs the machine's variables, so when they can't be read nothing is stored or sent.
	if (read_variables_for(machine, action)) {
		Work<TWTakeScreenshotAction> work(machine, action, -1);
		tell_outcome(work, path);
	}
}

void TWTakeScreenshotAction::_after(TWMachineBase *m, const String &path) {
	ERR_FAIL_NULL(m);
	tell_outcome_for(this, m, path);
}

static void take(Work<TWTakeScreenshotAction> &work) {
	// Without a tree or a screen there is no frame to wait for, so the action fails and finishes
	// at once.
	if (!work.tree() || DisplayServer::get_singleton()->get_name() == "headless") {
		TW_WARN(work, _warn_screenshot, NO_SCREEN);
		work.send(work->failed_event);
		return work.finish();
	}
	Window *root = work.tree()->get_root();
	// The const holds for the handle only. Each lambda copies the handles and all copies share one
	// content, so what `begun` adds is there for `drawn`.
	const Array items;
	const Array layers;
	const Array focused;
	const Callable saved =
			work.later("Take Screenshot: saved", [](Work<TWTakeScreenshotAction> &work, const LateArguments &path) {
				tell_outcome(work, path[0]);
				work.finish();
			});
	// It is the window's: the interface comes back and the picture is saved also when the machine is gone by then.
	const Callable drawn = late_call(root, "Take Screenshot: picture taken",
			[items, layers, focused, saved, shown_in = Variant(work.machine->get_viewport()),
					name = fill_in(work->file_name, work.machine, work.target()),
					timed = work->add_date_and_time](Window *root, const LateArguments &) {
				// Looked up again, as the viewport may have been freed since take() ran. The
				// picture is then null, and saving it fails in the ordinary way.
				const Viewport *view = Object::cast_to<Viewport>(object_in(shown_in));
				const Ref<Image> picture = view ? view->get_texture()->get_image() : Ref<Image>();
				// Comes after the picture was read and before the focus is given back, because
				// give_focus_back passes over a control that isn't visible.
				show_ui(items, layers);
				give_focus_back(root, focused);
				// The name was filled in when take() ran, so a variable that changed before the
				// frame was drawn doesn't alter it.
				const String path = TWTakeScreenshotAction::save_picture(picture, name, timed);
				if (saved.is_valid()) {
					saved.call(path);
				}
			});
	// Just before the frame is drawn, or a menu that is closed until then would be shown again. A thread that draws may
	// tell only now that it has drawn the frame before.
	const Callable begun = late_call(root, "Take Screenshot: frame begun",
			[items, layers, focused, drawn, hides = work->hide_ui](Window *root, const LateArguments &) {
				// Connected only once this frame has begun, so that it answers to this frame's
				// drawing. One shot, as one picture is wanted.
				RenderingServer::get_singleton()->connect(TW_NAME("frame_post_draw"), drawn, Object::CONNECT_ONE_SHOT);
				if (hides) {
					// Noted before anything is hidden, since hiding takes the focus away.
					// Array(focused) is a second handle on the same list, one that isn't const.
					Array(focused).push_back(root->gui_get_focus_owner());
					hide_ui_under(root, items, layers, false);
				}
			});
	RenderingServer::get_singleton()->connect(TW_NAME("frame_pre_draw"), begun, Object::CONNECT_ONE_SHOT);
	// In low processor mode no frame is drawn until something has been written.
	root->set_canvas_transform(root->get_canvas_transform());
}

static const NativeHelperEntry save_picture_entry(
		"take_screenshot_save_picture", helper_of<&TWTakeScreenshotAction::save_picture>);
// The class's hide_the_ui, show_again and _after only forward to the functions registered here, so
// both ways do the same work.
static const NativeHelperEntry hide_the_ui_entry("take_screenshot_hide_the_ui", helper_of<&hide_ui_under>);
static const NativeHelperEntry show_again_entry("take_screenshot_show_again", helper_of<&show_ui>);
static const NativeHelperEntry after_entry("take_screenshot_after", helper_of<&tell_outcome_for>);

TW_DESCRIBE(TWTakeScreenshotAction) {
	// The work goes on after take() returns, so every way through it has to end in work.finish(),
	// either at once or in the `saved` call.
	kind.enter<take>();

	TW_SETTING(file_name,
			"The picture's name, without .png. A variable's name in braces puts its value in, such as slot {slot}.");
	TW_SETTING(add_date_and_time,
			"Add the date and time to the name, so that every picture is kept. Off, a new picture replaces the old one of that name.");
	TW_SETTING(hide_ui, "Hide menus and the HUD for the picture. They are back right after it.");
	TW_SETTING(store_path_in, "The String variable for the saved picture's path. Empty stores nothing.");
	TW_SETTING(failed_event, "The event sent when no picture could be taken or saved. Empty sends none.");

	// By default the root counts as in front, so controls directly below it are hidden too. Pass
	// true for a root that lies behind the game.
	TW_METHOD(hide_the_ui, "root", "items", "layers", "behind", DEFVAL(false));
}
