extends RefCounted
## How far the states of a machine are, in a saved scene. What an action had done isn't done again.
##
## Whoever saves goes on behind that. If he leaves the scene there, he is back where he came from.

## The state that leads to another scene. It goes on until that is there.
static var leading_on: TWMachineState


## Of each state its name and what else _core_progress() tells of it. A machine that hasn't begun yet has none.
static func of(machine: TWMachine) -> Array:
	var states := machine._core_progress()
	if machine.previous_state() and _leaves(machine):
		states.push_front(_as_it_was_left(machine.previous_state(), machine.last_event() == &"FINISHED"))
	for state: Array in states:
		for i in state[1].size():
			var action: Object = state[0].actions[i]
			if state[1][i] is float:
				# What it does at once may have led somebody else to save.
				if action.finishes_as_it_starts() and not _lasts(action) and not action is TWSaveGameAction:
					state[1][i] = true
			elif action is TWLookForTargetAction or action is TWGrabFocusAction or action is TWSetMouseModeAction or (
					action is TWChangeSceneAction and state[0] == leading_on) or (
					action is TWPauseGameAction and action.what != TWPauseGameAction.RESUME and machine.get_tree().paused):
				# He still keeps watch. The others are the game's, and nothing in the scene tells of them.
				state[1][i] = false
		state[0] = state[0].state_name
	return states


## Who saves does so there, or in the state that follows.
static func _leaves(machine: TWMachine) -> bool:
	var state: TWMachineState = machine.running_state()
	if not machine.still_here():
		# One that had finished leads on again.
		return state == leading_on and machine.last_event() != &"FINISHED"
	var events := [&"FINISHED"]
	for action in state.actions:
		if action is TWSaveGameAction:
			events.append(action.worked_event)
	var there := state.actions.duplicate()
	for transition in state.transitions:
		var next: TWMachineState = machine.find_state(transition.to_state) if transition else null
		if next and transition.event in events:
			there.append_array(next.actions)
	return there.any(func(action: Object) -> bool: return action is TWChangeSceneAction or action is TWQuitGameAction)


## For a state of which no more is known. What lasts as long as it does begins anew.
static func _as_it_was_left(state: TWMachineState, had_finished: bool) -> Array:
	return [state, state.actions.map(func(action: TWMachineAction) -> bool:
		return action and (had_finished or action.finishes_as_it_starts()) and not _lasts(action)), had_finished, 0.0, &"", &""]


static func _lasts(action: TWMachineAction) -> bool:
	return action.has_exit() or action.has_update() and action.works_after_finishing()


static func go_on(machine: TWMachine, states: Array) -> void:
	machine._core_resume(states.map(func(saved: Variant) -> Variant:
		# Older games have only names, in brackets where all was done.
		var state := machine.find_state(saved[0] if saved is Array else saved)
		if saved is Array and state:
			return _as_it_was_left(state, true) if saved.size() == 1 else [state] + saved.slice(1)
		return state))
