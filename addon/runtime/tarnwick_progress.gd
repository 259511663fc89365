extends RefCounted
## How far the states of a machine are, in a saved scene. What an action had done isn't done again.
##
## Whoever saves goes on behind that. If that only leads out of the scene, he is back where he last waited for an event.


## Of each state its name and what else _core_progress() tells of it. A machine that hasn't begun yet has none.
static func of(machine: TWMachine) -> Array:
	var states := machine._core_progress()
	var names := _by_name(machine)
	var own := states.filter(func(state: Array) -> bool:
		return state[0] == machine.running_state() if machine.still_here() else _is_leaving(state))
	var waited_in: TWMachineState = own[0][6] if own else null
	var back: TWMachineState = waited_in if waited_in else machine.previous_state()
	var around := names.values().filter(func(state: TWMachineState) -> bool: return back and state.contains(back))
	if around and (_leads_out(machine, around, waited_in != null) if machine.still_here() else _is_led_out(own, back)):
		states = around.map(_as_it_was_left.bind(machine, false)) + states
	return states.map(func(state: Array) -> Array:
		return [names.find_key(state[0])] + state.slice(1, 4) + [names.find_key(state[4]), state[5]])


## Whether all that whoever saves has before him is to leave the scene, or to go back. Behind the next state, that goes only for
## one whom an event has led here: a level that saves as it begins may have a game in between.
static func _leads_out(machine: TWMachine, back: Array, was_led_by_an_event: bool) -> bool:
	var state: TWMachineState = machine.running_state()
	var passed := []
	while state and state not in passed:
		passed.append(state)
		var events := [&"FINISHED"] + state.actions.map(func(action: Object) -> Variant:
			return action.worked_event if action is TWSaveGameAction else action.event_name if action is TWSendEventAction else (
					action.failed_event if action is TWChangeSceneAction else null))
		var ways := state.transitions.filter(func(way: Object) -> bool: return way and machine.find_state(way.to_state) not in back)
		var on := ways.filter(func(way: Object) -> bool: return way.event in events)
		if _changes_the_scene(state):
			# Who can still win there has a game before him.
			return passed.size() == 1 or ways == on
		var goes_on := passed.size() == 1 or was_led_by_an_event and ways == on
		state = machine.find_state(on[0].to_state) if on and goes_on else null
	return false


static func _changes_the_scene(state: TWMachineState) -> bool:
	return state.actions.any(func(action: Object) -> bool: return action is TWChangeSceneAction or action is TWQuitGameAction)


## While somebody else saves. Where something has finished or was done on the way, as a key is used up, it leads on again.
static func _is_led_out(leaving: Array, back: TWMachineState) -> bool:
	return leaving.any(func(state: Array) -> bool: return state[4] == back and state[5] != &"FINISHED")


static func _is_leaving(state: Array) -> bool:
	return range(state[1].size()).any(func(i: int) -> bool:
		return state[1][i] is float and state[0].actions[i] is TWChangeSceneAction)


## For a state of which no more is known. What lasts as long as it does begins anew.
static func _as_it_was_left(state: TWMachineState, machine: TWMachine, had_finished: bool) -> Array:
	return [state, state.actions.map(func(action: TWMachineAction) -> Variant:
		var lasts := action and (action.has_exit() or action.has_update() and action.works_after_finishing() or
				action.begins_anew(machine))
		return 0.0 if lasts else action and (had_finished or action.finishes_as_it_starts())), had_finished, 0.0, null, &""]


## Those in different places may share a name. The first has it as it is.
static func _by_name(machine: TWMachine) -> Dictionary:
	var states := {}
	for state: TWMachineState in machine.all_states():
		var name: String = state.state_name
		while states.has(name):
			name += "'"
		states[name] = state
	return states


static func go_on(machine: TWMachine, states: Array) -> void:
	var named := _by_name(machine)
	machine._core_resume(states.map(func(saved: Variant) -> Variant:
		# Older games have only names, in brackets where all was done.
		var state: TWMachineState = named.get(saved[0] if saved is Array else saved)
		if saved is Array and state:
			return _as_it_was_left(state, machine, true) if saved.size() == 1 else (
					[state] + saved.slice(1, 4) + [named.get(saved[4]), saved[5]])
		return state))
