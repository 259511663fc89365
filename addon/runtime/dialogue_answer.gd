class_name TWDialogueAnswer
extends Resource
## One thing that the player may say to a line, and what comes of it.

@export var words := ""
## Empty ends the dialogue.
@export var to_line := &""
@export var only_if: TWMachineCondition
@export var only_once := false
@export var set_variable := &""
@export_storage var to_value: Variant
@export var start_quest: Resource
@export var send_event := &""


func offered(machine: TWMachine, slot: Dictionary) -> bool:
	return not only_if or machine.ask(only_if, -1, slot)


func make_change(machine: TWMachine) -> void:
	if set_variable:
		machine.set_value(set_variable, to_value)
