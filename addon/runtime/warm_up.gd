extends RefCounted
## Looks through a design before it first runs, so that the frame in which it does isn't a long one.

const Inputs := preload("tarnwick_input.gd")


static func warm_up(_machine: TWMachine, template: TWMachineTemplate) -> void:
	# The player's own keys are for the whole game, from its first frame on.
	Inputs.action_for.call_deferred(&"")
	for state: TWMachineState in template.all_states():
		for action in state.actions:
			if action:
				action.variables_used()
