/*
 * Keeps a window's size, mode, visibility and focus, and works out how the game's picture fits
 * into it. Changes to the size or the content scale lead to update_stretch(), which sets the
 * visible size and the transform to window pixels. set_mode() changes the size through set_size(),
 * so the stretch follows there too. The main window takes its first values from the project
 * settings; focus and close requests are passed on as notifications and signals.
 */
#include <godot_cpp/classes/window.hpp>

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

// Fills in fields directly and calls update_stretch() once they are all set, so the stretch isn't
// worked out from half the settings.
void Window::set_up_as_main_window() {
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	const auto number = [settings](const char *name, int64_t otherwise) {
		return int32_t(settings->get_setting(name, otherwise));
	};
	// "keep" and its kind, in the order of the enum's numbers.
	const auto choice = [settings](const char *name, std::initializer_list<const char *> words, const char *otherwise) {
		const String word = settings->get_setting(name, otherwise);
		// The place in the list is the enum's number, so "keep_width" gives 2. The words must stay
		// in enum order. An unknown word gives 0, the first choice.
		int number = 0;
		for (const char *known : words) {
			if (word == known) {
				return number;
			}
			number++;
		}
		return 0;
	};
	title = settings->get_setting("application/config/name", "");
	const Vector2i base(
			number("display/window/size/viewport_width", 1152), number("display/window/size/viewport_height", 648));
	const Vector2i override(number("display/window/size/window_width_override", 0),
			number("display/window/size/window_height_override", 0));
	// The override counts only if both sides are set: 1920 by 0 still opens at the base size.
	size = override.x > 0 && override.y > 0 ? override : base;
	// Centred: a window of 1152 by 648 on a screen of 1920 by 1080 goes to (384, 216).
	position = (DisplayServer::get_singleton()->screen_get_size() - size) / 2;
	flags[FLAG_BORDERLESS] = settings->get_setting("display/window/size/borderless", false);
	// The base size and not the window size, so an override enlarges the picture instead of
	// showing more of the game, if stretching is on.
	content_scale_size = base;
	content_scale_mode = ContentScaleMode(
			choice("display/window/stretch/mode", { "disabled", "canvas_items", "viewport" }, "disabled"));
	content_scale_aspect = ContentScaleAspect(choice(
			"display/window/stretch/aspect", { "ignore", "keep", "keep_width", "keep_height", "expand" }, "keep"));
	content_scale_factor = float(double(settings->get_setting("display/window/stretch/scale", 1.0)));
	focused = true;
	// With worlds of its own, this window is where find_world_2d() and find_world_3d() from below
	// come to an end.
	set_world_2d(memnew(World2D));
	set_world_3d(memnew(World3D));
	set_physics_object_picking(settings->get_setting("physics/common/enable_object_picking", true));
	update_stretch();
	// Comes last, because leaving windowed mode saves the size and position set above for the way
	// back.
	set_mode(Mode(number("display/window/size/mode", MODE_WINDOWED)));
}

// The size and what the game sees of it.

void Window::update_stretch() {
	// seen is the area in the game's units and covered the part of the window it fills. Without
	// stretching both are the window size.
	Vector2 seen = size;
	Vector2 covered = size;
	if (content_scale_mode != CONTENT_SCALE_MODE_DISABLED && content_scale_size.x > 0 && content_scale_size.y > 0) {
		seen = content_scale_size;
		const float wanted = seen.x / seen.y;
		const float has = covered.x / covered.y;
		const bool keeps_width = content_scale_aspect == CONTENT_SCALE_ASPECT_KEEP_WIDTH;
		const bool keeps_height = content_scale_aspect == CONTENT_SCALE_ASPECT_KEEP_HEIGHT;
		const bool expands = content_scale_aspect == CONTENT_SCALE_ASPECT_EXPAND;
		// Ignoring the aspect may scale the two axes differently.
		if (content_scale_aspect == CONTENT_SCALE_ASPECT_IGNORE || Math::is_equal_approx(wanted, has)) {
			// It fills the window as it is.
		} else if (has > wanted) {
			// Wider than the game: show more, or leave the sides black.
			if (keeps_height || expands) {
				// A game of 800 by 400 in a window of 1200 by 400 has ratios of 2 and 3. Expanding
				// shows 1200 by 400. Otherwise covered shrinks to 800 by 400 in the branch below,
				// with 200 black on either side.
				seen.x = seen.y * has;
			} else {
				covered.x = covered.y * wanted;
			}
		} else if (keeps_width || expands) {
			// The same for a window that is too narrow: 800 by 400 in 1000 by 1000 shows 800 by
			// 800. If the aspect is kept, the picture covers 1000 by 500 with 250 black above and
			// below.
			seen.y = seen.x / has;
		} else {
			covered.y = covered.x / wanted;
		}
		seen = seen.floor();
		covered = covered.floor();
	}
	// A factor of 2 halves what is seen while covered stays the same, so everything is drawn twice
	// as large.
	seen /= content_scale_factor;
	const Vector2 margin = ((Vector2(size) - covered) / 2).round();
	// Maps the game's units to window pixels: scaled by covered over seen, then moved past the
	// black bars.
	stretch = Transform2D(0, covered / seen, 0, margin);
	if (seen != visible_size) {
		// Stored before the signal, so handlers read the new size. A resize that shows the same
		// area changes the stretch without a signal.
		visible_size = seen;
		emit_signal(SNAME("size_changed"));
	}
}

void Window::set_size(const Vector2i &p_size) {
	ERR_FAIL_COND(p_size.x < 0 || p_size.y < 0);
	// A side of 0 becomes 1, since update_stretch() divides by the height.
	const Vector2i at_least(MAX(p_size.x, 1), MAX(p_size.y, 1));
	if (size != at_least) {
		size = at_least;
		// Done before the notification, so those who get it find the stretch up to date.
		update_stretch();
		propagate_notification(NOTIFICATION_WM_SIZE_CHANGED);
	}
}

void Window::move_to_center() {
	position = (DisplayServer::get_singleton()->screen_get_size() - size) / 2;
}

void Window::set_mode(Mode p_mode) {
	if (mode == p_mode || DisplayServer::get_singleton()->is_headless()) {
		return;
	}
	// Saved only on leaving windowed mode. Going from maximized to fullscreen keeps the earlier
	// values, so the window returns to where it was.
	if (mode == MODE_WINDOWED) {
		windowed_size = size;
		windowed_position = position;
	}
	// Set before set_size(), whose notification reaches nodes that may ask for the mode.
	mode = p_mode;
	if (mode == MODE_WINDOWED) {
		position = windowed_position;
		set_size(windowed_size);
	} else if (mode != MODE_MINIMIZED) {
		position = Vector2i();
		set_size(DisplayServer::get_singleton()->screen_get_size());
	}
}

void Window::set_flag(Flags p_flag, bool p_enabled) {
	// The flag is an index into an array, so a number from a script has to be checked.
	ERR_FAIL_INDEX(p_flag, FLAG_MAX);
	flags[p_flag] = p_enabled;
}

bool Window::get_flag(Flags p_flag) const {
	ERR_FAIL_INDEX_V(p_flag, FLAG_MAX, false);
	return flags[p_flag];
}

void Window::set_content_scale_size(const Vector2i &p_size) {
	// Zero is allowed and switches the stretching off in update_stretch().
	ERR_FAIL_COND(p_size.x < 0 || p_size.y < 0);
	content_scale_size = p_size;
	update_stretch();
}

void Window::set_content_scale_mode(ContentScaleMode p_mode) {
	content_scale_mode = p_mode;
	update_stretch();
}

void Window::set_content_scale_aspect(ContentScaleAspect p_aspect) {
	content_scale_aspect = p_aspect;
	update_stretch();
}

void Window::set_content_scale_factor(double p_factor) {
	// The visible size is divided by the factor, so it has to be above zero.
	ERR_FAIL_COND(p_factor <= 0);
	content_scale_factor = float(p_factor);
	update_stretch();
}

// Being open.

void Window::set_visible(bool p_visible) {
	if (visible == p_visible) {
		return;
	}
	// The main window can be hidden only while it is outside the tree.
	ERR_FAIL_COND_MSG(is_main_window() && is_inside_tree() && !p_visible, "Can't change visibility of main window.");
	visible = p_visible;
	// Tells its canvas items before the signal goes out, so handlers find them up to date.
	each_child([p_visible](Node *child) {
		if (CanvasItem *item = Object::cast_to<CanvasItem>(child)) {
			item->parent_visibility_changed(p_visible);
		}
	});
	emit_signal(SNAME("visibility_changed"));
}

void Window::popup_centered_ratio(double p_ratio) {
	ERR_FAIL_COND_MSG(p_ratio <= 0.0 || p_ratio > 1.0, "Ratio must be between 0.0 and 1.0!");
	ERR_FAIL_COND(!is_inside_tree());
	// The room is what the root window shows, in its units and not in screen pixels. With 1000 by
	// 500 and a ratio of 0.5, the window becomes 500 by 250 at (250, 125).
	const Vector2 room = get_tree()->get_root()->get_visible_rect().size;
	set_size(Vector2i(room * float(p_ratio)));
	// Uses size after set_size(), which may have raised a side to 1.
	position = (Vector2i(room) - size) / 2;
	// Sent before the window shows, so a handler can still prepare its content.
	emit_signal(SNAME("about_to_popup"));
	set_visible(true);
}

void Window::receive_focus(bool p_focused) {
	// A repeated report is dropped, so notifications and signals come only on a change.
	if (focused == p_focused) {
		return;
	}
	focused = p_focused;
	propagate_notification(p_focused ? NOTIFICATION_WM_WINDOW_FOCUS_IN : NOTIFICATION_WM_WINDOW_FOCUS_OUT);
	emit_signal(p_focused ? SNAME("focus_entered") : SNAME("focus_exited"));
	if (is_main_window()) {
		if (!p_focused) {
			// Keys let go while another window has the focus may not be reported here, and would
			// otherwise seem held down.
			Input::get_singleton()->release_pressed_events();
		}
		// The main window also stands for the application as a whole, so the tree is told as well.
		get_tree()->notification(p_focused ? NOTIFICATION_APPLICATION_FOCUS_IN : NOTIFICATION_APPLICATION_FOCUS_OUT);
	}
}

// Only passes the request on; nothing is closed or hidden here, so that is up to whoever listens.
void Window::receive_close_request() {
	propagate_notification(NOTIFICATION_WM_CLOSE_REQUEST);
	emit_signal(SNAME("close_requested"));
}

void Window::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_title", "title"), &Window::set_title);
	ClassDB::bind_method(D_METHOD("get_title"), &Window::get_title);
	ClassDB::bind_method(D_METHOD("set_size", "size"), &Window::set_size);
	ClassDB::bind_method(D_METHOD("get_size"), &Window::get_size);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &Window::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &Window::get_position);
	ClassDB::bind_method(D_METHOD("move_to_center"), &Window::move_to_center);
	ClassDB::bind_method(D_METHOD("set_mode", "mode"), &Window::set_mode);
	ClassDB::bind_method(D_METHOD("get_mode"), &Window::get_mode);
	ClassDB::bind_method(D_METHOD("set_flag", "flag", "enabled"), &Window::set_flag);
	ClassDB::bind_method(D_METHOD("get_flag", "flag"), &Window::get_flag);
	ClassDB::bind_method(D_METHOD("set_visible", "visible"), &Window::set_visible);
	ClassDB::bind_method(D_METHOD("is_visible"), &Window::is_visible);
	ClassDB::bind_method(D_METHOD("show"), &Window::show);
	ClassDB::bind_method(D_METHOD("hide"), &Window::hide);
	ClassDB::bind_method(D_METHOD("popup_centered_ratio", "ratio"), &Window::popup_centered_ratio, DEFVAL(0.8));
	ClassDB::bind_method(D_METHOD("has_focus"), &Window::has_focus);
	ClassDB::bind_method(D_METHOD("set_content_scale_size", "size"), &Window::set_content_scale_size);
	ClassDB::bind_method(D_METHOD("get_content_scale_size"), &Window::get_content_scale_size);
	ClassDB::bind_method(D_METHOD("set_content_scale_mode", "mode"), &Window::set_content_scale_mode);
	ClassDB::bind_method(D_METHOD("get_content_scale_mode"), &Window::get_content_scale_mode);
	ClassDB::bind_method(D_METHOD("set_content_scale_aspect", "aspect"), &Window::set_content_scale_aspect);
	ClassDB::bind_method(D_METHOD("get_content_scale_aspect"), &Window::get_content_scale_aspect);
	ClassDB::bind_method(D_METHOD("set_content_scale_factor", "factor"), &Window::set_content_scale_factor);
	ClassDB::bind_method(D_METHOD("get_content_scale_factor"), &Window::get_content_scale_factor);

	// The names must follow the order of the Mode numbers, as the editor stores the position in
	// this list.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "mode", PROPERTY_HINT_ENUM,
						 "Windowed,Minimized,Maximized,Fullscreen,Exclusive Fullscreen"),
			"set_mode", "get_mode");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "title"), "set_title", "get_title");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2I, "position"), "set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2I, "size"), "set_size", "get_size");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "visible"), "set_visible", "is_visible");
	// One pair of methods serves several flags; the index at the end is passed to them as the
	// flag.
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "borderless"), "set_flag", "get_flag", FLAG_BORDERLESS);
	ADD_PROPERTY(
			PropertyInfo(Variant::VECTOR2I, "content_scale_size"), "set_content_scale_size", "get_content_scale_size");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "content_scale_mode", PROPERTY_HINT_ENUM, "Disabled,Canvas Items,Viewport"),
			"set_content_scale_mode", "get_content_scale_mode");
	// In the same order as the words in set_up_as_main_window(), since both stand for the enum's
	// numbers.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "content_scale_aspect", PROPERTY_HINT_ENUM,
						 "Ignore,Keep,Keep Width,Keep Height,Expand"),
			"set_content_scale_aspect", "get_content_scale_aspect");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "content_scale_factor"), "set_content_scale_factor",
			"get_content_scale_factor");

	ADD_SIGNAL(MethodInfo("focus_entered"));
	ADD_SIGNAL(MethodInfo("focus_exited"));
	ADD_SIGNAL(MethodInfo("close_requested"));
	ADD_SIGNAL(MethodInfo("visibility_changed"));
	ADD_SIGNAL(MethodInfo("about_to_popup"));

	BIND_ENUM_CONSTANT(FLAG_RESIZE_DISABLED);
	BIND_ENUM_CONSTANT(FLAG_BORDERLESS);
	BIND_ENUM_CONSTANT(FLAG_ALWAYS_ON_TOP);
}

} // namespace godot
