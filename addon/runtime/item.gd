@tool
class_name TWItem
extends Resource
## A thing that can be carried, worn or used up.

@export var display_name := ""
## What it does, in a line.
@export var line := ""
## What sort of thing it is, for sorting.
@export var type := ""
@export_enum("Common", "Uncommon", "Rare", "Legendary") var rarity := 0
@export var price := 0
@export var stack_size := 99
@export var icon: Texture2D
## To the stats of whoever wears it or was given it.
@export var changes := []
## The slot it is worn in. Empty for what can't be worn.
@export var equips_to := &""
@export var damage := 0.0
@export var reach := 1.0
@export var swing_seconds := 0.25
@export var knockback := 1.0
## Used with a button, once it has so much charge.
@export var active := false
@export var charge := 0
@export var use_event := &""
## As a potion is. Its changes are for good unless they last some seconds.
@export var used_up := false
@export var leaves_the_bag := true
@export var when_used := []
@export var lasts_seconds := 0.0


func shown_name() -> String:
	var path: String = get_meta(&"tarnwick_varied_from", resource_path)
	return display_name if display_name != "" else path.get_file().get_basename().capitalize()


## A copy has no file. It goes by its numbers, so that a sword that turned out better stays apart.
func key() -> String:
	if resource_path != "":
		return resource_path
	var amounts := changes.map(func(change: Resource) -> Variant: return change.amount if change else null)
	return "%s|%s|%s|%s" % [get_meta(&"tarnwick_varied_from", ""), display_name, damage, amounts]
