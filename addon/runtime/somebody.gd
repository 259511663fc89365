extends RefCounted
## What scripts ask of whoever they meet, in a group or in their way.


## Null for what is in another world, or in none: a group may have machines in it, too.
static func way_between(from: Node, to: Node) -> Variant:
	var share_a_world := from is Node2D and to is Node2D or from is Node3D and to is Node3D
	return to.global_position - from.global_position if share_a_world else null


## The first of somebody's machines that has the variable.
static func machine_with(variable: StringName, somebody: Node) -> TWMachine:
	var first := TWMachine.machine_of_or_above(somebody) if somebody else null
	for machine in first.get_parent().get_children() if first else []:
		if machine is TWMachine and machine.has_value(variable):
			return machine
	return null
