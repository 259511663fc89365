class_name TWDialogue
extends Resource
## What is said in one talk, line by line, and in whose voices.

@export var display_name := ""
@export var lines := []
@export var voices := []


func first_line() -> Resource:
	return lines[0] if lines else null


func line(id: StringName) -> Resource:
	for one in lines:
		if one and one.id == id:
			return one
	return null


func voice_of(speaker: String) -> Resource:
	for one in voices:
		if one and one.speaker == speaker:
			return one
	return null
