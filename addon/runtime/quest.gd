class_name TWQuest
extends Resource
## A task for the player, in steps, and what he gets for it.

@export var title := ""
## Done one after the other.
@export var steps := []
## What is added to global variables once the quest is done, by their names.
@export var reward := {}
@export var done_event := &""
@export var failed_event := &""
@export var abandoned_event := &""
