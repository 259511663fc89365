extends RefCounted
## Looks through a design before it first runs, so that the frame in which it does isn't a long one.


static func warm_up(_machine: TWMachine, template: TWMachineTemplate) -> void:
	for state: TWMachineState in template.all_states():
		for action in state.actions:
			if action:
				action.variables_used()
