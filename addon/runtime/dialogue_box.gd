class_name TWDialogueBox
extends PanelContainer
## Shows a line of a dialogue, a letter at a time, and then its answers. Accepting shows the whole line, then moves on,
## and so does a click or a tap, on the box or beside it.

const Inputs := preload("tarnwick_input.gd")
const Mouse := preload("tarnwick_mouse.gd")

signal moved_on
signal answered(position: int)
signal taken_over

@export var letters_a_second := 40.0

var _talking := false
var _letters := 0.0
var _was_read := false
var _portrait := TextureRect.new()
var _speaker := Label.new()
var _words := Label.new()
var _answers := VBoxContainer.new()


func _init() -> void:
	var column := VBoxContainer.new()
	column.name = "Column"
	_words.autowrap_mode = TextServer.AUTOWRAP_WORD_SMART
	var parts := {Portrait = _portrait, Speaker = _speaker, Words = _words, Answers = _answers}
	for part: String in parts:
		parts[part].name = part
		column.add_child(parts[part])
	add_child(column)


func _ready() -> void:
	visible = _talking
	Inputs.let_pads_accept()


func is_talking() -> bool:
	return _talking


func show_line(speaker: String, words: String, portrait: Texture2D, answers: PackedStringArray,
		_actor: Variant) -> void:
	_clear_answers()
	_portrait.texture = portrait
	_speaker.text = speaker
	_words.text = words
	for i in answers.size():
		var button := Button.new()
		button.name = "Answer%d" % (i + 1)
		button.text = answers[i]
		button.pressed.connect(answered.emit.bind(i))
		_answers.add_child(button)
	_talking = true
	_was_read = false
	show()
	_show_letters(0.0)


func close() -> void:
	_talking = false
	_clear_answers()
	hide()


func _process(delta: float) -> void:
	if _talking and not _is_whole():
		_show_letters(_letters + letters_a_second * delta)


func _unhandled_input(event: InputEvent) -> void:
	if _talking and event.is_action("ui_accept"):
		get_viewport().set_input_as_handled()
		if not _is_click(event):
			_hear(event)


## The engine makes a click of each tap, or a tap of each click. That one is left out.
func _input(event: InputEvent) -> void:
	if _talking and _is_click(event) and event.device != InputEvent.DEVICE_ID_EMULATION \
			and Mouse.clicks_on_the_game(get_viewport(), self):
		_hear(event)


func _is_click(event: InputEvent) -> bool:
	return event is InputEventScreenTouch or (event is InputEventMouseButton and event.button_index == MOUSE_BUTTON_LEFT)


## It moves on when the key is let go: whoever is listening for the press again by then would hear the same one.
func _hear(event: InputEvent) -> void:
	if event.is_pressed() and not event.is_echo():
		_was_read = _is_whole() and _answers.get_child_count() == 0
		if not _is_whole():
			_show_letters(INF)
	elif event.is_released() and _was_read:
		moved_on.emit()


func _is_whole() -> bool:
	return _letters >= _words.get_total_character_count()


## The answers come when the whole line stands.
func _show_letters(letters: float) -> void:
	_letters = letters
	_words.visible_characters = -1 if _is_whole() else int(letters)
	_answers.visible = _is_whole()
	if _is_whole() and _answers.get_child_count() > 0 and is_inside_tree():
		_answers.get_child(0).grab_focus()


func _clear_answers() -> void:
	for button in _answers.get_children():
		_answers.remove_child(button)
		button.queue_free()
