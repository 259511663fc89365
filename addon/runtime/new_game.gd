class_name TWNewGame
extends RefCounted
## For the New Game button of a title screen, which may be there for the second time.

const CarryOver := preload("tarnwick_carry_over.gd")


## Quests, what was said and all global variables are as they were when the program started, but for those to keep, such as
## the volume.
static func begin(keep: Array[StringName] = []) -> void:
	CarryOver.begin_a_new_game()
	# That ends what runs out, too.
	TWMachine.put_globals_back(keep)
	for variable in TWMachine.global_names():
		if variable.trim_prefix("parts of ") not in keep:
			TWMachine._core_global_values().erase(variable)
