extends Node
## Waits for the next key or button, and tells of it once. The game and its menus hear nothing meanwhile.

signal caught(event: InputEvent)
signal gave_up

const Controls := preload("tarnwick_input.gd")

var kind := Controls.EITHER
var sticks_allowed := false


func _enter_tree() -> void:
	Controls.hold_back(true)


func _exit_tree() -> void:
	Controls.hold_back(false)


func _input(event: InputEvent) -> void:
	if not event.is_pressed() or event.is_echo() or Controls.name_of(event) == "":
		return
	get_viewport().set_input_as_handled()
	var is_escape: bool = event is InputEventKey and event.keycode == KEY_ESCAPE
	var is_select: bool = event is InputEventJoypadButton and event.button_index == JOY_BUTTON_BACK
	var gives_up := is_escape or (is_select and kind != Controls.EITHER)
	var is_wanted: bool = Controls._is_of(kind, event) and (sticks_allowed or not Controls._is_stick(event))
	if gives_up or is_wanted:
		get_parent().remove_child(self)
		queue_free()
		if gives_up:
			gave_up.emit()
		else:
			caught.emit(event)
