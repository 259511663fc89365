// Controls that are pressed, picked from or dragged.

#include <gui/button_group.hpp>
#include <gui/text_size.hpp>

#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/option_button.hpp>
#include <godot_cpp/classes/texture_button.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace godot {

// Buttons of which one is on.

TypedArray<BaseButton> ButtonGroup::get_buttons() {
	// The caller gets a list of its own, so it can go through it while signal handlers make
	// buttons join or leave the group.
	TypedArray<BaseButton> all;
	for (BaseButton *button : buttons) {
		all.push_back(button);
	}
	return all;
}

void ButtonGroup::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_buttons"), &ButtonGroup::get_buttons);
}

// Any button.

void BaseButton::join(const Ref<Resource> &p_button_group) {
	// The old group is left before the new one is joined, so a button doesn't stand in two lists.
	// The erase needs the button to be in the list, so button_group and the list must be changed
	// together. Setting the same group again moves the button to the end.
	if (ButtonGroup *left = Object::cast_to<ButtonGroup>(button_group.ptr())) {
		left->buttons.erase(std::find(left->buttons.begin(), left->buttons.end(), this));
	}
	// A resource of another type turns into a null reference here, which leaves the button without
	// a group, just as passing null does.
	const Ref<ButtonGroup> group = p_button_group;
	button_group = group;
	if (group.is_valid()) {
		group->buttons.push_back(this);
	}
}

void BaseButton::release_others() {
	const Ref<ButtonGroup> group = button_group;
	for (const Variant &entry : group.is_valid() ? Array(group->get_buttons()) : Array()) {
		// Turning one button off runs its signal handlers, and these may free another that is
		// still to come. The lookup then gives null and the entry is passed over.
		BaseButton *other = Object::cast_to<BaseButton>(entry.get_validated_object());
		if (other && other != this) {
			other->set_pressed(false);
		}
	}
}

void BaseButton::set_disabled(bool p_disabled) {
	disabled = p_disabled;
	if (disabled) {
		// Forgetting the hold means that a release arriving after the button is enabled again
		// neither acts nor emits button_up.
		held = false;
		held_inside = false;
	}
}

void BaseButton::set_toggle_mode(bool p_enabled) {
	// This must come before the mode changes, because set_pressed does nothing once toggle_mode is
	// off.
	if (!p_enabled) {
		set_pressed(false);
	}
	toggle_mode = p_enabled;
}

void BaseButton::set_pressed(bool p_pressed) {
	// Setting the state it already has is silent. This also ends the chain within a group: the
	// others are set to off, which doesn't release anyone further.
	if (toggle_mode && is_on != p_pressed) {
		is_on = p_pressed;
		if (is_on) {
			// The others go off first, so their toggled signals arrive before this button's own,
			// and handlers already find this one on.
			release_others();
		}
		emit_signal(SNAME("toggled"), is_on);
	}
}

void BaseButton::set_pressed_no_signal(bool p_pressed) {
	// The group isn't told either, so the caller has to keep its other buttons in step.
	if (toggle_mode) {
		is_on = p_pressed;
	}
}

void BaseButton::act() {
	// The state changes before pressed is announced, so its handlers read the new one.
	if (toggle_mode) {
		// The player can't turn the last of a group off.
		set_pressed(!is_on || button_group.is_valid());
	}
	pressed();
	emit_signal(SNAME("pressed"));
}

void BaseButton::gui_input(const Ref<InputEvent> &p_event) {
	if (disabled) {
		return;
	}
	const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event.ptr());
	const bool clicked = button && button->get_button_index() == MOUSE_BUTTON_LEFT;
	// Repeats of a held key are left out, or keeping it down would press the button over and over.
	if (clicked || (p_event->is_action("ui_accept", true) && !p_event->is_echo())) {
		press_or_release(p_event);
	} else if (const InputEventMouseMotion *motion = Object::cast_to<InputEventMouseMotion>(p_event.ptr())) {
		// Dragging off the button while holding it cancels the click, and dragging back restores
		// it.
		held_inside = held && has_point(motion->get_position());
	}
}

void BaseButton::press_or_release(const Ref<InputEvent> &p_event) {
	// Handlers of the signals below may free this button. The id outlives it, so each later step
	// can ask whether the button still exists before touching a member.
	const ObjectID id(get_instance_id());
	const bool goes_down = p_event->is_pressed();
	// This must be worked out before held and held_inside are overwritten. In release mode a press
	// counts for nothing yet, and the release counts if the button was held with the pointer still
	// on it. In press mode the release does nothing but end the hold.
	const bool counts = goes_down ? action_mode == ACTION_MODE_BUTTON_PRESS
								  : action_mode == ACTION_MODE_BUTTON_RELEASE && held && held_inside;
	const bool was_held = held;
	held = goes_down;
	held_inside = goes_down;
	if (goes_down) {
		emit_signal(SNAME("button_down"));
	}
	if (counts && ObjectDB::get_instance(id)) {
		act();
	}
	// Emitted for a release outside as well, so each button_down can be matched even when no press
	// came of it. On a click in release mode the order is button_down, pressed, button_up.
	if (!goes_down && was_held && ObjectDB::get_instance(id)) {
		emit_signal(SNAME("button_up"));
	}
}

void BaseButton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_disabled", "disabled"), &BaseButton::set_disabled);
	ClassDB::bind_method(D_METHOD("is_disabled"), &BaseButton::is_disabled);
	ClassDB::bind_method(D_METHOD("set_toggle_mode", "enabled"), &BaseButton::set_toggle_mode);
	ClassDB::bind_method(D_METHOD("is_toggle_mode"), &BaseButton::is_toggle_mode);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &BaseButton::set_pressed);
	ClassDB::bind_method(D_METHOD("set_pressed_no_signal", "pressed"), &BaseButton::set_pressed_no_signal);
	ClassDB::bind_method(D_METHOD("is_pressed"), &BaseButton::is_pressed);
	ClassDB::bind_method(D_METHOD("set_action_mode", "mode"), &BaseButton::set_action_mode);
	ClassDB::bind_method(D_METHOD("get_action_mode"), &BaseButton::get_action_mode);
	ClassDB::bind_method(D_METHOD("set_button_group", "button_group"), &BaseButton::join);
	ClassDB::bind_method(D_METHOD("get_button_group"), &BaseButton::joined);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "disabled"), "set_disabled", "is_disabled");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "toggle_mode"), "set_toggle_mode", "is_toggle_mode");
	// Takes effect only once toggle_mode is on, so that property has to be set first.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "button_pressed"), "set_pressed", "is_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "action_mode", PROPERTY_HINT_ENUM, "Button Press,Button Release"),
			"set_action_mode", "get_action_mode");
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "button_group", PROPERTY_HINT_RESOURCE_TYPE, "ButtonGroup"),
			"set_button_group", "get_button_group");
	ADD_SIGNAL(MethodInfo("pressed"));
	ADD_SIGNAL(MethodInfo("button_up"));
	ADD_SIGNAL(MethodInfo("button_down"));
	ADD_SIGNAL(MethodInfo("toggled", PropertyInfo(Variant::BOOL, "toggled_on")));
	BIND_ENUM_CONSTANT(ACTION_MODE_BUTTON_PRESS);
	BIND_ENUM_CONSTANT(ACTION_MODE_BUTTON_RELEASE);
}

// With words on it.

void Button::set_text(const String &p_text) {
	text = p_text;
	// The least size depends on the text, so the containers around have to hear of it.
	// OptionButton shows its selection through here and gets this too.
	update_minimum_size();
}

void Button::set_autowrap_mode(TextServer::AutowrapMode p_autowrap_mode) {
	autowrap_mode = p_autowrap_mode;
	update_minimum_size();
}

Vector2 Button::get_minimum_size() const {
	const Vector2 needed = text_size(text, get_font_size());
	// Text that may wrap demands no width, so the button can be made narrower than its words. Text
	// of 60 by 20 needs 68 by 28 without wrapping and 8 by 28 with it; the 8 is room around the
	// text.
	return Vector2(autowrap_mode == TextServer::AUTOWRAP_OFF ? needed.x : 0, needed.y) + Vector2(8, 8);
}

void Button::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_text", "text"), &Button::set_text);
	ClassDB::bind_method(D_METHOD("get_text"), &Button::get_text);
	ClassDB::bind_method(D_METHOD("set_autowrap_mode", "autowrap_mode"), &Button::set_autowrap_mode);
	ClassDB::bind_method(D_METHOD("get_autowrap_mode"), &Button::get_autowrap_mode);
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "text", PROPERTY_HINT_MULTILINE_TEXT), "set_text", "get_text");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "autowrap_mode", PROPERTY_HINT_ENUM, "Off,Arbitrary,Word,Word (Smart)"),
			"set_autowrap_mode", "get_autowrap_mode");
}

// With a picture on it.

void TextureButton::set_texture_normal(const Ref<Texture2D> &p_texture) {
	texture_normal = p_texture;
	update_minimum_size();
}

Vector2 TextureButton::get_minimum_size() const {
	// Without a texture the button asks for no space.
	return texture_normal.is_valid() ? texture_normal->get_size() : Vector2();
}

void TextureButton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_texture_normal", "texture"), &TextureButton::set_texture_normal);
	ClassDB::bind_method(D_METHOD("get_texture_normal"), &TextureButton::get_texture_normal);
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "texture_normal", PROPERTY_HINT_RESOURCE_TYPE, "Texture2D"),
			"set_texture_normal", "get_texture_normal");
}

// One of several.

void OptionButton::add_item(const String &p_label, int32_t p_id) {
	// A negative id stands for the index the item is about to get: the third item added with -1
	// gets id 2.
	items.push_back({ p_label, p_id < 0 ? int32_t(items.size()) : p_id });
	// The first item is selected at once, so a filled list shows something. It goes through select
	// and thus emits no item_selected.
	if (items.size() == 1) {
		select(0);
	}
}

void OptionButton::clear() {
	items.clear();
	selected = -1;
	set_text(String());
}

void OptionButton::set_item_count(int32_t p_count) {
	ERR_FAIL_COND(p_count < 0);
	// The loop can only lengthen the list and the resize after it can only shorten it. New items
	// have no text and take their index as id. Unlike add_item this selects nothing.
	while (get_item_count() < p_count) {
		items.push_back({ String(), get_item_count() });
	}
	items.resize(size_t(p_count));
}

String OptionButton::get_item_text(int32_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_item_count(), String());
	return items[p_idx].text;
}

void OptionButton::select(int32_t p_idx) {
	// -1 is allowed and means that nothing is selected, which empties the text.
	ERR_FAIL_COND(p_idx < -1 || p_idx >= get_item_count());
	selected = p_idx;
	set_text(p_idx < 0 ? String() : items[p_idx].text);
}

void OptionButton::pick(int32_t p_idx) {
	// Scripts change the selection silently through select, while this one announces it, even when
	// the item was selected already.
	select(p_idx);
	emit_signal(SNAME("item_selected"), p_idx);
}

// A scene keeps them as popup/item_0/text and popup/item_0/id.
bool OptionButton::_set(const StringName &p_name, const Variant &p_value) {
	const String path = p_name;
	if (!path.begins_with("popup/item_")) {
		return false;
	}
	// "popup/item_2/text" is cut at the slashes, which gives place 2 and the field "text".
	const int64_t place = path.get_slice("/", 1).trim_prefix("item_").to_int();
	const String what = path.get_slice("/", 2);
	// Items aren't created here, so item_count has to be set before their fields. False tells the
	// engine that the name was not taken.
	if (place < 0 || place >= get_item_count() || (what != "text" && what != "id")) {
		return false;
	}
	if (what == "text") {
		items[place].text = p_value;
		// The button shows a copy of the item's text, which must be renewed. This matters when
		// selected is set before the texts are.
		if (place == selected) {
			select(selected);
		}
	} else {
		items[place].id = p_value;
	}
	return true;
}

bool OptionButton::_get(const StringName &p_name, Variant &r_value) const {
	const String path = p_name;
	const int64_t place = path.get_slice("/", 1).trim_prefix("item_").to_int();
	// The place was worked out from whatever name came in, and means something only once the
	// prefix has been checked.
	if (!path.begins_with("popup/item_") || place < 0 || place >= get_item_count()) {
		return false;
	}
	const Item &item = items[place];
	r_value = path.ends_with("/id") ? Variant(item.id) : Variant(item.text);
	return true;
}

void OptionButton::_get_property_list(List<PropertyInfo> *p_list) const {
	// These names must match what _set and _get take apart, or items would be listed that can't be
	// read or stored.
	for (size_t i = 0; i < items.size(); i++) {
		p_list->push_back(PropertyInfo(Variant::STRING, vformat("popup/item_%d/text", int64_t(i))));
		p_list->push_back(PropertyInfo(Variant::INT, vformat("popup/item_%d/id", int64_t(i))));
	}
}

void OptionButton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("add_item", "label", "id"), &OptionButton::add_item, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("clear"), &OptionButton::clear);
	ClassDB::bind_method(D_METHOD("set_item_count", "count"), &OptionButton::set_item_count);
	ClassDB::bind_method(D_METHOD("get_item_count"), &OptionButton::get_item_count);
	ClassDB::bind_method(D_METHOD("get_item_text", "idx"), &OptionButton::get_item_text);
	ClassDB::bind_method(D_METHOD("select", "idx"), &OptionButton::select);
	ClassDB::bind_method(D_METHOD("get_selected"), &OptionButton::get_selected);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "item_count"), "set_item_count", "get_item_count");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "selected"), "select", "get_selected");
	ADD_SIGNAL(MethodInfo("item_selected", PropertyInfo(Variant::INT, "index")));
}

// A number between two others.

// Three steps of 0.1 are exactly 0.3.
static double snapped_to(double p_value, double p_step) {
	// For a step of 0.1, in_one is 10 and 1 / 10 gives the step back, so the result is 3 / 10,
	// where 3 * 0.1 would be slightly more than 0.3. A step of 0.3 or 5 fails that test and is
	// multiplied. The step must be above zero, which set_value checks.
	const double steps = Math::round(p_value / p_step);
	const double in_one = Math::round(1 / p_step);
	return 1 / in_one == p_step ? steps / in_one : steps * p_step;
}

void Range::set_value(double p_value) {
	// Steps are counted from the minimum: with minimum 1 and step 2, 3.8 becomes 3. A step of zero
	// or less turns snapping off.
	double now = step > 0 ? snapped_to(p_value - minimum, step) + minimum : p_value;
	// The limits come after snapping, so the end can be reached even if it is no step: from 0 to
	// 10 by 3, 11 snaps to 12 and is cut to 10. The page is kept free at the top, so 100 with a
	// page of 20 ends at 80. The minimum is checked last and wins if the two conflict.
	if (!allow_greater && now > maximum - page) {
		now = maximum - page;
	}
	if (!allow_lesser && now < minimum) {
		now = minimum;
	}
	// NaN differs even from itself, so without the second test setting it again would signal each
	// time. The comparison has to come before value is overwritten.
	const bool differs = now != value && !(Math::is_nan(now) && Math::is_nan(value));
	value = now;
	// Outside of the tree the value is stored silently, for instance while a scene is being put
	// together.
	if (differs && is_inside_tree()) {
		emit_signal(SNAME("value_changed"), value);
	}
}

void Range::set_min(double p_minimum) {
	minimum = p_minimum;
	// The maximum is pushed up rather than the new minimum refused, so the span can't become
	// negative. Setting the value again then moves it inside the new limits.
	maximum = MAX(maximum, minimum);
	set_value(value);
	emit_signal(SNAME("changed"));
}

void Range::set_max(double p_maximum) {
	// Here the minimum stands firm: asking for 5 with a minimum of 10 gives 10.
	maximum = MAX(p_maximum, minimum);
	set_value(value);
	emit_signal(SNAME("changed"));
}

void Range::set_step(double p_step) {
	// The present value isn't snapped to the new step until it is next set.
	step = p_step;
	emit_signal(SNAME("changed"));
}

void Range::set_page(double p_pagesize) {
	page = CLAMP(p_pagesize, 0.0, maximum - minimum);
	// A larger page lowers the highest value allowed, so the value is checked again.
	set_value(value);
	emit_signal(SNAME("changed"));
}

void Range::set_as_ratio(double p_value) {
	// The ratio covers the whole span, the page included. From 0 to 100 with a page of 20, a ratio
	// of 1 asks for 100 and set_value cuts it to 80, which get_as_ratio then reads as 0.8.
	set_value(minimum + CLAMP(p_value, 0.0, 1.0) * (maximum - minimum));
}

double Range::get_as_ratio() const {
	// An empty span counts as full, which also avoids dividing zero by zero.
	return maximum == minimum ? 1.0 : CLAMP((value - minimum) / (maximum - minimum), 0.0, 1.0);
}

void Range::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_min", "minimum"), &Range::set_min);
	ClassDB::bind_method(D_METHOD("get_min"), &Range::get_min);
	ClassDB::bind_method(D_METHOD("set_max", "maximum"), &Range::set_max);
	ClassDB::bind_method(D_METHOD("get_max"), &Range::get_max);
	ClassDB::bind_method(D_METHOD("set_step", "step"), &Range::set_step);
	ClassDB::bind_method(D_METHOD("get_step"), &Range::get_step);
	ClassDB::bind_method(D_METHOD("set_page", "pagesize"), &Range::set_page);
	ClassDB::bind_method(D_METHOD("get_page"), &Range::get_page);
	ClassDB::bind_method(D_METHOD("set_value", "value"), &Range::set_value);
	ClassDB::bind_method(D_METHOD("get_value"), &Range::get_value);
	ClassDB::bind_method(D_METHOD("set_as_ratio", "value"), &Range::set_as_ratio);
	ClassDB::bind_method(D_METHOD("get_as_ratio"), &Range::get_as_ratio);
	ClassDB::bind_method(D_METHOD("set_allow_greater", "allow"), &Range::set_allow_greater);
	ClassDB::bind_method(D_METHOD("is_greater_allowed"), &Range::is_greater_allowed);
	ClassDB::bind_method(D_METHOD("set_allow_lesser", "allow"), &Range::set_allow_lesser);
	ClassDB::bind_method(D_METHOD("is_lesser_allowed"), &Range::is_lesser_allowed);
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "min_value"), "set_min", "get_min");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "max_value"), "set_max", "get_max");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "step"), "set_step", "get_step");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "page"), "set_page", "get_page");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "value"), "set_value", "get_value");
	// Being derived from the value, the ratio isn't stored in scenes.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "ratio", PROPERTY_HINT_RANGE, "0,1,0.01", PROPERTY_USAGE_NONE),
			"set_as_ratio", "get_as_ratio");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "allow_greater"), "set_allow_greater", "is_greater_allowed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "allow_lesser"), "set_allow_lesser", "is_lesser_allowed");
	ADD_SIGNAL(MethodInfo("value_changed", PropertyInfo(Variant::FLOAT, "value")));
	ADD_SIGNAL(MethodInfo("changed"));
}

HSlider::HSlider() {
	// Key events reach a control that has the focus, and the arrow keys in gui_input depend on
	// that.
	set_focus_mode(FOCUS_ALL);
	set_step(1.0);
}

void HSlider::gui_input(const Ref<InputEvent> &p_event) {
	// The difference of two truths is 1 for right, -1 for left and 0 for neither or both. Echoes
	// are let through here, so holding the key keeps the slider moving.
	const int steps = p_event->is_action_pressed("ui_right", true) - p_event->is_action_pressed("ui_left", true);
	if (steps != 0) {
		// Otherwise the arrow key would go on to move the focus to a neighbour.
		accept_event();
		return set_value(get_value() + steps * get_step());
	}
	if (const InputEventMouseButton *button = Object::cast_to<InputEventMouseButton>(p_event.ptr())) {
		if (button->get_button_index() != MOUSE_BUTTON_LEFT) {
			return;
		}
		// A press starts the drag and falls through, so the value jumps to the pointer at once. A
		// release ends it and leaves the value where the last motion put it.
		dragged = button->is_pressed();
	} else if (!dragged || !Object::cast_to<InputEventMouseMotion>(p_event.ptr())) {
		return;
	}
	if (dragged) {
		// Only mouse button and motion events get this far, which makes the cast valid. At 50 of a
		// width of 200 the ratio is 0.25, and set_as_ratio limits it when the pointer is dragged
		// past either end.
		set_as_ratio(static_cast<const InputEventMouse *>(p_event.ptr())->get_position().x / get_size().x);
	}
}

} // namespace godot
