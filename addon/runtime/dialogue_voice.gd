class_name TWDialogueVoice
extends Resource
## The voice that reads out what one speaker says.

@export var speaker := ""
## One of the system's. Empty for somebody who isn't heard.
@export var voice := ""


func speak(words: String) -> void:
	if DisplayServer.has_feature(DisplayServer.FEATURE_TEXT_TO_SPEECH):
		DisplayServer.tts_stop()
		DisplayServer.tts_speak(words, voice)
