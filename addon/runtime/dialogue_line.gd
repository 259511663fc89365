class_name TWDialogueLine
extends Resource
## One thing that somebody says, with the answers to it.

@export var id := &""
@export var speaker := ""
@export var portrait: Texture2D
@export_storage var actor: Variant
@export_multiline var words := ""
@export var answers := []
## One taken at random is none that the player sees.
@export_enum("Shown", "Taken At Random") var answers_are := 0
@export var next_line := &""


func shown_speaker() -> String:
	return speaker


func shown_portrait() -> Texture2D:
	return portrait
