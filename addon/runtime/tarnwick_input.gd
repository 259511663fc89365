extends Node
## Actions of the input map, and inputs by name: each that is asked for gets an action of its own. The player's bindings
## are kept in FILE.

const Devices := preload("tarnwick_devices.gd")
const KEY := "Key: "
const MOUSE := "Mouse: "
const PAD := "Pad: "
const EITHER := 0
const KEYBOARD_AND_MOUSE := 1
const GAMEPAD := 2
const ANYTHING := &"Any Key or Button"
const FILE := "user://tarnwick_controls.cfg"
const NEVER := [-1e9, -1e9]
const MOUSE_BUTTONS := {
	"Left Button": MOUSE_BUTTON_LEFT, "Right Button": MOUSE_BUTTON_RIGHT, "Middle Button": MOUSE_BUTTON_MIDDLE,
	"Wheel Up": MOUSE_BUTTON_WHEEL_UP, "Wheel Down": MOUSE_BUTTON_WHEEL_DOWN,
	"Back Button": MOUSE_BUTTON_XBUTTON1, "Forward Button": MOUSE_BUTTON_XBUTTON2,
}
const PAD_BUTTONS := {
	"Bottom Button (A / Cross)": JOY_BUTTON_A, "Right Button (B / Circle)": JOY_BUTTON_B,
	"Left Button (X / Square)": JOY_BUTTON_X, "Top Button (Y / Triangle)": JOY_BUTTON_Y,
	"Select / Back": JOY_BUTTON_BACK, "Start": JOY_BUTTON_START, "Left Shoulder": JOY_BUTTON_LEFT_SHOULDER, "Right Shoulder": JOY_BUTTON_RIGHT_SHOULDER,
	"Left Stick Press": JOY_BUTTON_LEFT_STICK, "Right Stick Press": JOY_BUTTON_RIGHT_STICK,
	"D-Pad Up": JOY_BUTTON_DPAD_UP, "D-Pad Down": JOY_BUTTON_DPAD_DOWN, "D-Pad Left": JOY_BUTTON_DPAD_LEFT,
	"D-Pad Right": JOY_BUTTON_DPAD_RIGHT,
}
const PAD_PUSHES := {
	"Left Stick Left": [JOY_AXIS_LEFT_X, -1.0], "Left Stick Right": [JOY_AXIS_LEFT_X, 1.0],
	"Left Stick Up": [JOY_AXIS_LEFT_Y, -1.0], "Left Stick Down": [JOY_AXIS_LEFT_Y, 1.0],
	"Right Stick Left": [JOY_AXIS_RIGHT_X, -1.0], "Right Stick Right": [JOY_AXIS_RIGHT_X, 1.0],
	"Right Stick Up": [JOY_AXIS_RIGHT_Y, -1.0], "Right Stick Down": [JOY_AXIS_RIGHT_Y, 1.0],
	"Left Trigger": [JOY_AXIS_TRIGGER_LEFT, 1.0], "Right Trigger": [JOY_AXIS_TRIGGER_RIGHT, 1.0],
}

## Not null while a key catcher has all input for itself.
static var _swallowed: Variant
static var _control_of := {}
static var _on_a_stick := {}
static var _held_since_made := {}
static var _defaults := {}
static var _is_loaded := false
static var _pressed_at := {}
## Seconds that the game has played, and those that have passed.
static var _clock := [0.0, 0.0]
static var _watcher: Node
static var _catchers := 0
static var _let_through_after := []
static var _released_frame := -1
static var _released_step := -1


static func action_for(input: StringName) -> StringName:
	_load_bindings()
	if input == &"" or InputMap.has_action(input):
		return input
	if _control_of.has(input):
		return _control_of[input]
	var events: Array[InputEvent] = []
	for part in String(input).split(" or "):
		var event := _event_named(part)
		if InputMap.has_action(part):
			events.append_array(InputMap.action_get_events(part))
		elif event:
			events.append(event)
		else:
			return &""
	var action := StringName("tarnwick/" + input)
	# A stick counts as pressed from half way, a trigger from the start.
	InputMap.add_action(action, 0.05 if "Trigger" in input else 0.5)
	_put_on(action, events)
	if events.any(_is_down):
		# The engine would not know before it is let go.
		Input.action_press(action)
		_held_since_made[action] = Engine.get_process_frames()
	_control_of[input] = action
	return action


static func is_held(input: StringName) -> bool:
	var action := _unless_held_back(input)
	return Input.is_anything_pressed() if action == ANYTHING else action != &"" and Input.is_action_pressed(action)


static func strength(input: StringName) -> float:
	var action := _unless_held_back(input)
	return float(is_held(input)) if action in [&"", ANYTHING] else Input.get_action_strength(action)


static func just_pressed(tree: SceneTree, input: StringName) -> bool:
	var action := _unless_held_back(input)
	if action == ANYTHING:
		return Devices.any_just_pressed(tree)
	return action != &"" and Input.is_action_just_pressed(action) \
			and Engine.get_process_frames() > _held_since_made.get(action, -9) + 1


static func just_released(_tree: SceneTree, input: StringName) -> bool:
	var action := _unless_held_back(input)
	if action == ANYTHING:
		_watch()
		return Engine.get_physics_frames() == _released_step if Engine.is_in_physics_frame() \
				else Engine.get_process_frames() == _released_frame
	return action != &"" and Input.is_action_just_released(action)


static func has_stick_push(input: StringName) -> bool:
	var action := action_for(input)
	return _on_a_stick.has(action) and Input.get_action_raw_strength(action) > 0.2


static func remember_presses_of(input: StringName) -> void:
	var action := action_for(input)
	if action != &"":
		_pressed_at.get_or_add(action, NEVER)
	_watch()


static func pressed_lately(input: StringName, seconds: float) -> bool:
	_watch()
	# Whoever asks in a pause goes on in it.
	var since := int(Engine.get_main_loop().paused)
	return _swallowed == null and _clock[since] - _pressed_at.get(action_for(input), NEVER)[since] <= seconds


static func take_press(input: StringName) -> void:
	if _pressed_at.has(action_for(input)):
		_pressed_at[action_for(input)] = NEVER


static func key_name(input: StringName, kind := EITHER) -> String:
	for event in _events_of(input):
		if _is_of(kind, event):
			return name_of(event)
	return ""


static func name_of(event: InputEvent) -> String:
	var name := _full_name(event)
	if "(" in name:
		return "Pad " + name.get_slice("(", 1).get_slice(" ", 0)
	return name.trim_prefix(KEY).replace(": ", " ")


static func takes_a_stick(input: StringName) -> bool:
	var on_a_pad := _events_of(input).filter(func(event): return _is_of(GAMEPAD, event))
	return on_a_pad.is_empty() or on_a_pad.any(_is_stick)


static func bind(input: StringName, event: InputEvent, keep: bool) -> void:
	var action := action_for(input)
	var events := _events_of(input)
	var fresh := _event_named(_full_name(event))
	var kind := GAMEPAD if _is_of(GAMEPAD, event) else KEYBOARD_AND_MOUSE
	for old: InputEvent in events.filter(func(old): return _is_of(kind, old)):
		if kind == GAMEPAD:
			# Of two players each has a pad of his own.
			fresh.device = old.device
		if not keep:
			events.erase(old)
	events.append(fresh)
	_rebind(action, events)
	var kept := ConfigFile.new()
	kept.load(FILE)
	kept.set_value("controls", String(input).uri_encode(), events)
	kept.save(FILE)


static func put_back_defaults() -> void:
	for action in _defaults:
		_put_on(action, _defaults[action])
	_defaults.clear()
	DirAccess.remove_absolute(FILE)


static func let_pads_accept() -> void:
	if not InputMap.action_get_events(&"ui_accept").any(func(event): return event is InputEventJoypadButton):
		InputMap.action_add_event(&"ui_accept", _event_named("Pad: Bottom Button (A / Cross)"))


## The press that ends the wait is not for the game, so input is let through again a moment late.
static func hold_back(on: bool) -> void:
	_watch()
	_catchers += 1 if on else -1
	_let_through_after = [] if _catchers else [Engine.get_process_frames(), Engine.get_physics_frames() + 1]
	if on:
		_swallowed = true
		TWMachineBase.input_swallowed()


static func _load_bindings() -> void:
	if _is_loaded:
		return
	_is_loaded = true
	for action in InputMap.get_actions():
		_note_stick(action)
	var kept := ConfigFile.new()
	if kept.load(FILE) == OK:
		for key in kept.get_section_keys("controls"):
			var action := action_for(key.uri_decode())
			var held: Variant = kept.get_value("controls", key)
			var events: Array = held if held is Array else []
			# Once they were written as names.
			events = events.map(func(event): return _event_named(event) if event is String else event)
			events = events.filter(func(event): return event is InputEvent)
			if action != &"" and events:
				_rebind(action, events)


static func _unless_held_back(input: StringName) -> StringName:
	return &"" if _swallowed != null else input if input == ANYTHING else action_for(input)


static func _events_of(input: StringName) -> Array:
	return InputMap.action_get_events(action_for(input)) if action_for(input) != &"" else []


static func _rebind(action: StringName, events: Array) -> void:
	_defaults.get_or_add(action, InputMap.action_get_events(action))
	_put_on(action, events)


static func _put_on(action: StringName, events: Array) -> void:
	InputMap.action_erase_events(action)
	for event: InputEvent in events:
		InputMap.action_add_event(action, event)
	_note_stick(action)


static func _note_stick(action: StringName) -> void:
	_on_a_stick.erase(action)
	if InputMap.action_get_events(action).any(_is_stick):
		_on_a_stick[action] = true


static func _event_named(name: String) -> InputEvent:
	var plain := name.get_slice(": ", 1)
	var event: InputEvent
	if name.begins_with(KEY) and OS.find_keycode_from_string(plain):
		event = InputEventKey.new()
		event.keycode = OS.find_keycode_from_string(plain)
	elif name.begins_with(MOUSE) and MOUSE_BUTTONS.has(plain):
		event = InputEventMouseButton.new()
		event.button_index = MOUSE_BUTTONS[plain]
	elif name.begins_with(PAD) and PAD_BUTTONS.has(plain):
		event = InputEventJoypadButton.new()
		event.button_index = PAD_BUTTONS[plain]
	elif name.begins_with(PAD) and PAD_PUSHES.has(plain):
		event = InputEventJoypadMotion.new()
		event.axis = PAD_PUSHES[plain][0]
		event.axis_value = PAD_PUSHES[plain][1]
	if event:
		event.device = -1
	return event


## Empty for what is no key and no button.
static func _full_name(event: InputEvent) -> String:
	if event is InputEventKey:
		return KEY + OS.get_keycode_string(event.keycode if event.keycode else _key_at(event.physical_keycode))
	if event is InputEventMouseButton and event.button_index in MOUSE_BUTTONS.values():
		return MOUSE + MOUSE_BUTTONS.find_key(event.button_index)
	if event is InputEventJoypadButton and event.button_index in PAD_BUTTONS.values():
		return PAD + PAD_BUTTONS.find_key(event.button_index)
	if event is InputEventJoypadMotion and [event.axis, signf(event.axis_value)] in PAD_PUSHES.values():
		return PAD + PAD_PUSHES.find_key([event.axis, signf(event.axis_value)])
	return ""


## What the player's keyboard says on the key in that place.
static func _key_at(place: Key) -> Key:
	return place if DisplayServer.get_name() == "headless" else DisplayServer.keyboard_get_keycode_from_physical(place)


static func _is_of(kind: int, event: InputEvent) -> bool:
	return kind == EITHER or (kind == GAMEPAD) == (event is InputEventJoypadButton or event is InputEventJoypadMotion)


static func _is_stick(event: InputEvent) -> bool:
	return event is InputEventJoypadMotion and event.axis <= JOY_AXIS_RIGHT_Y


static func _is_down(event: InputEvent) -> bool:
	if event is InputEventKey:
		if event.keycode:
			return Input.is_key_pressed(event.keycode)
		return Input.is_physical_key_pressed(event.physical_keycode)
	if event is InputEventMouseButton:
		return Input.is_mouse_button_pressed(event.button_index)
	return Input.get_connected_joypads().any(func(pad):
		if event is InputEventJoypadButton:
			return Input.is_joy_button_pressed(pad, event.button_index)
		return Input.get_joy_axis(pad, event.axis) * event.axis_value >= 0.5)


static func _watch() -> void:
	if not is_instance_valid(_watcher):
		_watcher = new()
		_watcher.name = "TarnwickInput"
		_watcher.process_mode = Node.PROCESS_MODE_ALWAYS
		Engine.get_main_loop().root.add_child.call_deferred(_watcher)


func _input(event: InputEvent) -> void:
	var is_button := event is not InputEventJoypadMotion and _full_name(event) != ""
	if is_button and event.is_released() and not Input.is_anything_pressed():
		_released_frame = Engine.get_process_frames()
		_released_step = Engine.get_physics_frames() + 1
	for action: StringName in _pressed_at:
		if _swallowed == null and event.is_action(action) and Input.is_action_just_pressed(action):
			_pressed_at[action] = _clock.duplicate()


func _process(delta: float) -> void:
	_clock[0] += 0.0 if get_tree().paused else delta
	_clock[1] += delta
	if _let_through_after and Engine.get_process_frames() > _let_through_after[0] \
			and Engine.get_physics_frames() > _let_through_after[1]:
		_let_through_after = []
		_swallowed = null
