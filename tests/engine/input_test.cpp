// What devices do, and who hears of it first.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

#include <string>

using namespace godot;

namespace {

// The log that every callback here writes to, as words with blanks between them. take_heard()
// empties it while reading, so each check sees only what came since the last one. Anything left
// unread would show up in the next check.
std::string heard;

void hear(const std::string &p_what) {
	heard += (heard.empty() ? "" : " ") + p_what;
}

String take_heard() {
	return String::utf8(std::exchange(heard, std::string()).c_str());
}

// The callable keeps the pointer and not a copy of the text, so pass a literal or something else
// that outlives the connection.
Callable hearing(const char *p_what) {
	return test::callable([p_what](const Array &) {
		hear(p_what);
		return Variant();
	});
}

Window *root() {
	return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())->get_root();
}

// Unlike stick(), point() and button(), this plays no frame, so that several keys can arrive
// within one. Call test::play() before looking at the result. The letter is what a text field
// types, and a key without one only acts as a key.
void key(Key p_key, bool p_pressed, char32_t p_letter = 0) {
	Ref<InputEventKey> event;
	event.instantiate();
	event->set_keycode(p_key);
	event->set_pressed(p_pressed);
	event->set_unicode(p_letter);
	Input::get_singleton()->parse_input_event(event);
}

void stick(double p_value) {
	Ref<InputEventJoypadMotion> event;
	event.instantiate();
	event->set_axis(JOY_AXIS_LEFT_X);
	event->set_axis_value(p_value);
	Input::get_singleton()->parse_input_event(event);
	test::play();
}

void point(const Vector2 &p_at) {
	Ref<InputEventMouseMotion> event;
	event.instantiate();
	event->set_position(p_at);
	event->set_global_position(p_at);
	Input::get_singleton()->parse_input_event(event);
	test::play();
}

void button(const Vector2 &p_at, bool p_pressed) {
	Ref<InputEventMouseButton> event;
	event.instantiate();
	event->set_position(p_at);
	event->set_global_position(p_at);
	event->set_button_index(MOUSE_BUTTON_LEFT);
	event->set_pressed(p_pressed);
	Input::get_singleton()->parse_input_event(event);
	test::play();
}

// Takes two frames, one for pressing and one for letting go.
void click(const Vector2 &p_at) {
	button(p_at, true);
	button(p_at, false);
}

// Says which of its hooks was called, and keeps the event when told to.
class Listener : public Node {
	GDCLASS(Listener, Node)

	void take(const char *p_hook) {
		// Writes the name of the node and the hook, such as "a:input". The comparison below is by
		// contents, as one side is a std::string.
		hear(std::string(String(get_name()).utf8().get_data()) + ":" + p_hook);
		if (keeps == p_hook) {
			// From here on the event goes to nobody else, neither in this round of hooks nor in
			// the later ones.
			get_viewport()->set_input_as_handled();
		}
	}

protected:
	static void _bind_methods() {}

public:
	// The one hook that keeps the event: "input", "shortcut", "key" or "rest". When empty it
	// matches none, and everything is passed on.
	std::string keeps;

	void _input(const Ref<InputEvent> &p_event) override { take("input"); }
	void _shortcut_input(const Ref<InputEvent> &p_event) override { take("shortcut"); }
	void _unhandled_key_input(const Ref<InputEvent> &p_event) override { take("key"); }
	void _unhandled_input(const Ref<InputEvent> &p_event) override { take("rest"); }
};

Listener *listener(const char *p_name) {
	// The class has to be registered before the first one is made, but only once, though several
	// tests come through here.
	if (!ClassDB::find("Listener")) {
		GDREGISTER_CLASS(Listener);
	}
	Listener *node = memnew(Listener);
	node->set_name(p_name);
	// The order of the calls matters, because the node added last hears of an event first.
	root()->add_child(node);
	return node;
}

template <typename T>
T *control(const Rect2 &p_rect) {
	T *made = memnew(T);
	root()->add_child(made);
	made->set_position(p_rect.position);
	made->set_size(p_rect.size);
	return made;
}

} // namespace

TEST("An action is pressed for as long as its key is, and just pressed for one frame of each kind") {
	Input *input = Input::get_singleton();
	String seen;
	// Writes one word for each frame: p or f for its kind, + or - for whether the action is
	// pressed, ! when it was just pressed and ? when just released.
	const auto look = [&](const char *frame) {
		return test::callable([&seen, frame, input](const Array &) {
			seen += String(frame) + (input->is_action_pressed("ui_left") ? "+" : "-") +
					(input->is_action_just_pressed("ui_left") ? "!" : "") +
					(input->is_action_just_released("ui_left") ? "?" : "") + " ";
			return Variant();
		});
	};
	SceneTree *tree = root()->get_tree();
	tree->connect("physics_frame", look("p"));
	tree->connect("process_frame", look("f"));
	key(KEY_LEFT, true);
	test::play(2);
	key(KEY_LEFT, false);
	test::play(2);
	// Both kinds of frame see the change once, each in its own first frame after it. One flag
	// cleared by whichever frame came first would hide it from the other.
	CHECK_EQ(seen, String("p+! f+! p+ f+ p-? f-? p- f- "));
	CHECK_EQ(input->get_action_strength("ui_left"), 0.0);
	test::Reports reports;
	// An unknown action counts as not pressed, and is reported.
	CHECK(!input->is_action_pressed("dance"));
	CHECK_EQ(reports.take(), String("The InputMap action \"dance\" doesn't exist."));
}

TEST("A stick drives an action beyond its dead zone") {
	Input *input = Input::get_singleton();
	InputMap::get_singleton()->action_set_deadzone("ui_right", 0.2);
	// What lies beyond the dead zone is stretched to the full range: 0.6 gives (0.6 - 0.2) / (1 -
	// 0.2) = 0.5. The raw strength skips this and stays 0.6, and even 0.1 shows there. A push to
	// the other side is nothing at all to this action.
	static const struct {
		double push;
		bool pressed;
		double strength;
		double raw;
	} pushes[] = { { 0.1, false, 0, 0.1 }, { 0.6, true, 0.5, 0.6 }, { 1, true, 1, 1 }, { -1, false, 0, 0 } };
	for (const auto &push : pushes) {
		stick(push.push);
		CHECK_EQ(input->is_action_pressed("ui_right"), push.pressed);
		CHECK(Math::is_equal_approx(input->get_action_strength("ui_right"), push.strength));
		CHECK(Math::is_equal_approx(input->get_action_raw_strength("ui_right"), push.raw));
	}
	// The stick is still at -1 from the last row.
	CHECK(input->get_vector("ui_left", "ui_right", "ui_up", "ui_down").is_equal_approx(Vector2(-1, 0)));
	stick(0.6);
	// The dead zone given here works on the length of the vector, again (0.6 - 0.2) / 0.8 = 0.5.
	CHECK(input->get_vector("ui_left", "ui_right", "ui_up", "ui_down", 0.2).is_equal_approx(Vector2(0.5, 0)));
	// The state of the stick outlasts the test, so it is put back.
	stick(0);
	CHECK(!input->is_action_pressed("ui_right"));
}

TEST("A key goes past everybody in turn until someone keeps it") {
	Listener *first = listener("a");
	Listener *last = listener("b");
	key(KEY_X, true);
	test::play();
	// There are four rounds, and each goes through all the nodes, the last one first, before the
	// next begins.
	CHECK_EQ(take_heard(), String("b:input a:input b:shortcut a:shortcut b:key a:key b:rest a:rest"));
	last->keeps = "shortcut";
	key(KEY_X, false);
	test::play();
	// Node b keeps the event in the second round, so a misses that round and both miss the other
	// two.
	CHECK_EQ(take_heard(), String("b:input a:input b:shortcut"));
	last->keeps = "input";
	key(KEY_X, true);
	test::play();
	CHECK_EQ(take_heard(), String("b:input"));
	// A disabled node hears nothing, not even in the hook where it would keep the event. Node a
	// has two of its hooks switched off and hears the remaining two.
	last->set_process_mode(Node::PROCESS_MODE_DISABLED);
	first->set_process_shortcut_input(false);
	first->set_process_unhandled_key_input(false);
	key(KEY_X, false);
	test::play();
	CHECK_EQ(take_heard(), String("a:input a:rest"));
}

TEST("The pointer finds the topmost control, and buttons are pressed by letting go on them") {
	Listener *behind = listener("game");
	// With this hook off, the listener stands for the game behind the controls and hears only what
	// they leave over.
	behind->set_process_input(false);
	// The two overlap from x = 200 to 300, so (250, 120) lies on both. The cover was added later
	// and is on top.
	Button *below = control<Button>(Rect2(100, 100, 200, 50));
	Control *cover = control<Control>(Rect2(200, 100, 200, 50));
	below->connect("pressed", hearing("pressed"));
	below->connect("mouse_entered", hearing("enter"));
	below->connect("mouse_exited", hearing("exit"));
	below->connect("focus_entered", hearing("focus"));

	point(Vector2(150, 120));
	CHECK_EQ(take_heard(), String("enter"));
	CHECK(root()->gui_get_hovered_control() == below);
	click(Vector2(150, 120));
	// Focus comes with pressing, the signal with letting go.
	CHECK_EQ(take_heard(), String("focus pressed"));
	point(Vector2(250, 120));
	CHECK(root()->gui_get_hovered_control() == cover);
	click(Vector2(250, 120));
	// The cover takes the click: the button only loses the pointer, and the game hears nothing.
	CHECK_EQ(take_heard(), String("exit"));
	cover->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	click(Vector2(250, 120));
	// A control that ignores the mouse lets the pointer through to the button beneath. There is no
	// second "focus", as the button has it already.
	CHECK_EQ(take_heard(), String("enter pressed"));
	// Pressed on it, let go beside it.
	button(Vector2(150, 120), true);
	point(Vector2(150, 300));
	button(Vector2(150, 300), false);
	CHECK_EQ(take_heard(), String("exit"));
	click(Vector2(600, 600));
	// No control is there, so pressing and letting go both get through to the game.
	CHECK_EQ(take_heard(), String("game:rest game:rest"));
	below->set_disabled(true);
	click(Vector2(150, 120));
	// A disabled button is not pressed, yet it still keeps the click from the game.
	CHECK_EQ(take_heard(), String("enter"));
}

TEST("Keys go to the control with the focus, and move it") {
	VBoxContainer *menu = control<VBoxContainer>(Rect2(0, 0, 300, 300));
	Button *top = memnew(Button);
	Button *middle = memnew(Button);
	LineEdit *bottom = memnew(LineEdit);
	// The list needs its type spelt out, since a Button and a LineEdit have no common type to
	// deduce. The order of adding is also the order from top to bottom in which the keys move the
	// focus.
	for (Control *each : std::initializer_list<Control *>{ top, middle, bottom }) {
		menu->add_child(each);
	}
	middle->connect("pressed", hearing("pressed"));
	// The container places its children during a frame, so their positions mean nothing before it.
	test::play();
	CHECK(top->get_position().y < middle->get_position().y && top->get_size().x == 300);
	top->grab_focus();
	// All three arrive within one frame and are handled in turn: the focus has to be on the middle
	// button before Enter comes, or the wrong one is pressed.
	key(KEY_DOWN, true);
	key(KEY_ENTER, true);
	key(KEY_ENTER, false);
	test::play();
	CHECK(middle->has_focus());
	CHECK_EQ(take_heard(), String("pressed"));
	key(KEY_TAB, true);
	test::play();
	CHECK(bottom->has_focus());
	bottom->connect("text_submitted", test::callable([](const Array &arguments) {
		hear(String(arguments[0]).utf8().get_data());
		return Variant();
	}));
	key(KEY_H, true, 'h');
	key(KEY_I, true, 'i');
	key(KEY_ENTER, true);
	test::play();
	CHECK_EQ(take_heard(), String("hi"));
	// Hiding the container takes the focus from the field inside it.
	menu->hide();
	CHECK(!root()->gui_get_focus_owner());
}

TEST("Pads come and go, and what they held is let go with them") {
	Input *input = Input::get_singleton();
	input->connect("joy_connection_changed", test::callable([input](const Array &arguments) {
		// The text is the new state followed by the list of pads, such as "true[1]", which shows
		// that the list is already up to date when the signal comes.
		hear(vformat("%s%s", arguments[1], input->get_connected_joypads()).utf8().get_data());
		return Variant();
	}));
	input->joy_connection_changed(1, true, "Pad");
	Ref<InputEventJoypadButton> event;
	event.instantiate();
	event->set_device(1);
	event->set_button_index(JOY_BUTTON_DPAD_LEFT);
	event->set_pressed(true);
	input->parse_input_event(event);
	test::play();
	CHECK(input->is_action_pressed("ui_left"));
	// A weak strength of 0.5 and a strong one of 1, for 0.1 seconds. It is still felt after 3
	// frames and over after 7.
	input->start_joy_vibration(1, 0.5, 1, 0.1);
	test::play(3);
	CHECK(input->get_joy_vibration_strength(1) == Vector2(0.5, 1));
	test::play(4);
	CHECK(input->get_joy_vibration_strength(1) == Vector2());
	// The button was never let go, so the pad's leaving has to release the action.
	input->joy_connection_changed(1, false);
	CHECK(!input->is_action_pressed("ui_left"));
	CHECK_EQ(take_heard(), String("true[1] false[]"));
}

TEST("A finger is a mouse to those who know no touch") {
	Button *target = control<Button>(Rect2(100, 100, 100, 50));
	target->connect("pressed", hearing("pressed"));
	// First the finger comes down, then it lifts. The button needs both to be pressed, as with a
	// mouse.
	for (const bool pressed : { true, false }) {
		Ref<InputEventScreenTouch> touch;
		touch.instantiate();
		touch->set_position(Vector2(120, 120));
		touch->set_pressed(pressed);
		Input::get_singleton()->parse_input_event(touch);
		test::play();
	}
	CHECK_EQ(take_heard(), String("pressed"));
	CHECK_EQ(Input::get_singleton()->get_mouse_position(), Vector2(120, 120));
}

TEST("What no control takes reaches the bodies and areas under the pointer") {
	Ref<RectangleShape2D> square;
	square.instantiate();
	square->set_size(Vector2(100, 100));
	CollisionShape2D *shape = memnew(CollisionShape2D);
	shape->set_shape(square);
	Area2D *area = memnew(Area2D);
	// The square is centred here, so it covers 250 to 350 both ways.
	area->set_position(Vector2(300, 300));
	area->add_child(shape);
	root()->add_child(area);

	Ref<BoxShape3D> box;
	box.instantiate();
	CollisionShape3D *solid_shape = memnew(CollisionShape3D);
	solid_shape->set_shape(box);
	Area3D *solid = memnew(Area3D);
	solid->add_child(solid_shape);
	// The camera stands at the origin and looks along -z, which puts the box in the middle of the
	// view.
	solid->set_position(Vector3(0, 0, -5));
	root()->add_child(memnew(Camera3D));
	root()->add_child(solid);
	// The physics has to learn of the shapes before a pointer can find them.
	test::play(2);

	area->connect("mouse_entered", hearing("enter"));
	area->connect("mouse_exited", hearing("exit"));
	area->connect("input_event", hearing("event"));
	solid->connect("mouse_entered", hearing("enter3d"));
	solid->connect("input_event", hearing("event3d"));
	point(Vector2(320, 320));
	CHECK_EQ(take_heard(), String("enter event"));
	button(Vector2(320, 320), true);
	CHECK_EQ(take_heard(), String("event"));
	point(root()->get_visible_rect().get_center());
	// In 3D the event comes before the entering, in 2D after it.
	CHECK_EQ(take_heard(), String("exit event3d enter3d"));
	Control *cover = control<Control>(Rect2(0, 0, 2000, 2000));
	point(Vector2(320, 320));
	// The cover fills the view and takes the motion, so neither area hears of it.
	CHECK_EQ(take_heard(), String());
	cover->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	// Now the cover lets the pointer through, and it is the area itself that no longer wants it.
	area->set_pickable(false);
	point(Vector2(321, 320));
	CHECK_EQ(take_heard(), String());
}

TEST("A binding is for its own device, and an action that loses its events is let go") {
	Input *input = Input::get_singleton();
	InputMap *map = InputMap::get_singleton();
	const Ref<InputEvent> bound = test::resource("InputEventKey", { { "keycode", KEY_J }, { "pressed", true } });
	map->add_action("jump");
	map->action_add_event("jump", bound);
	// The key is the same, but the event from device 0 is not taken for the one that was bound
	// with its device left as it was.
	CHECK(!map->event_is_action(test::resource("InputEventKey", { { "keycode", KEY_J }, { "device", 0 } }), "jump"));

	input->parse_input_event(bound);
	// An event from a pad that never announced itself does not put it on the list.
	input->parse_input_event(test::resource("InputEventJoypadButton", { { "pressed", true } }));
	test::play();
	CHECK(input->get_connected_joypads().is_empty());
	CHECK(input->is_action_pressed("jump"));
	// The key is still down, but with no event left to release the action, erasing has to do it.
	map->action_erase_events("jump");
	CHECK(!input->is_action_pressed("jump"));
}
