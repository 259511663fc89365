extends RefCounted
## A stat is its base and all that was added, times all factors. Its variable holds the result, and one beside it what
## that is made of: so both are saved, shared and taken along alike.

const PARTS_OF := "parts of "
## What a machine has changed of global values.
const SHARES := &"tarnwick_shares"


static func add(machine: TWMachine, stat: StringName, source: String, amount: float, stack: bool) -> void:
	_change(machine, stat, source, func(was: Array) -> Array: return [amount + (was[0] if stack else 0.0), was[1]])


static func multiply(machine: TWMachine, stat: StringName, source: String, factor: float, stack: bool) -> void:
	_change(machine, stat, source, func(was: Array) -> Array: return [was[0], factor * (was[1] if stack else 1.0)])


static func take_away(machine: TWMachine, stat: StringName, source: String) -> void:
	var parts := _parts(machine, stat)
	if parts.changes.erase(_key(machine, stat, source, parts.changes)):
		_show(machine, stat, parts)


## What variables will hold once these changes have run out, each given as its stat, its source and whose it is. Without
## a machine they are global ones.
static func without(machine: TWMachine, changes: Array) -> Dictionary:
	var left := {}
	for change: Array in changes:
		var stat: StringName = change[0]
		var parts: Dictionary = left.get_or_add(PARTS_OF + stat, _parts(machine, stat).duplicate(true))
		parts.changes.erase([change[1], change[2]])
		left[stat] = _result(machine, stat, parts)
	return left


## A template gives back a stat that it was lent. What it has changed in it counts here, too.
static func take_back(machine: TWMachine, stat: StringName, template: TWMachine, lent: Dictionary) -> void:
	var was := _settled(template, stat, lent.get(PARTS_OF + stat), lent.get(stat))
	var there := _parts(template, stat).duplicate(true)
	var here := _parts(machine, stat)
	here.base = there.base + (here.base - was.base if lent.has(stat) else 0.0)
	for key: Array in was.changes:
		if there.changes.get(key) == was.changes[key]:
			there.changes.erase(key)
		elif not there.changes.has(key):
			here.changes.erase(key)
	here.changes.merge(there.changes, true)
	_show(machine, stat, here)


static func _change(machine: TWMachine, stat: StringName, source: String, change: Callable) -> void:
	var parts := _parts(machine, stat)
	var key := _key(machine, stat, source, parts.changes)
	parts.changes[key] = change.call(parts.changes.get(key, [0.0, 1.0]))
	if key[1]:
		_note(machine, stat, key)
	_show(machine, stat, parts)


## In a global value each node that is driven has a share of its own. That of one which has gone with its scene is for who
## does the same next.
static func _key(machine: TWMachine, stat: StringName, source: String, changes: Dictionary) -> Array:
	var driven := machine.target if machine.is_global_value(stat) else null
	var own := [source, driven.get_path() if driven and driven.is_inside_tree() else ^""]
	for key: Array in [] if changes.has(own) else changes.keys():
		if key[0] == source and not (own[1] and key[1] and driven.has_node(key[1])):
			changes[own] = changes[key]
			changes.erase(key)
			break
	return own


static func _note(machine: TWMachine, stat: StringName, key: Array) -> void:
	if not machine.has_meta(SHARES):
		machine.set_meta(SHARES, {})
		machine.tree_exiting.connect(_leave.bind(machine))
	machine.get_meta(SHARES)[[stat, key[0]]] = key


## The next coin isn't the same coin: what one did that is removed, while its scene goes on, is the base's from now on.
static func _leave(machine: TWMachine) -> void:
	if machine.target and machine.target.is_queued_for_deletion():
		var shares: Dictionary = machine.get_meta(SHARES)
		for boost: Array in TWModifyStatAction.running_out(machine):
			shares.erase([boost[0], boost[1]])
		for change: Array in shares:
			var parts := _parts(machine, change[0])
			parts.changes.erase(shares[change])
			_result(machine, change[0], parts)


static func _is_global(machine: TWMachine, stat: StringName) -> bool:
	return not machine or machine.is_global_value(stat)


static func _held(machine: TWMachine, stat: StringName) -> Variant:
	return machine.get_value(stat) if machine else TWMachine.global_value(stat)


static func _parts(machine: TWMachine, stat: StringName) -> Dictionary:
	var is_global := _is_global(machine, stat)
	var parts: Variant = TWMachine.global_value(PARTS_OF + stat) if is_global else machine.get_value(PARTS_OF + stat)
	if parts and not is_global:
		# A script may have handed all the values of a machine to another.
		parts = parts.duplicate(true)
	return _settled(machine, stat, parts, _held(machine, stat))


## What others wrote to the variable since the last change goes to the base.
static func _settled(machine: TWMachine, stat: StringName, parts: Variant, held: Variant) -> Dictionary:
	var now: float = held if held is float or held is int else 0.0
	if not parts:
		return {base = now, shown = now, factor = 1.0, changes = {}}
	var more: float = now - _fitted(machine, stat, parts.shown)
	if more:
		parts.base += more / (parts.factor if parts.factor else 1.0)
		parts.shown = now
	return parts


static func _result(machine: TWMachine, stat: StringName, parts: Dictionary) -> Variant:
	var sum: float = parts.base
	var factor := 1.0
	for change: Array in parts.changes.values():
		sum += change[0]
		factor *= change[1]
	var result: Variant = _fitted(machine, stat, sum * factor)
	parts.factor = factor
	parts.shown = float(result)
	return result


## As the variable takes it: whole where that is, and within its limits.
static func _fitted(machine: TWMachine, stat: StringName, number: float) -> Variant:
	var fitted: Variant = roundi(number) if _held(machine, stat) is int else number
	return machine._within_limits(stat, fitted) if machine else fitted


## The parts first: whoever watches the stat may change it again, or free the machine.
static func _show(machine: TWMachine, stat: StringName, parts: Dictionary) -> void:
	var result: Variant = _result(machine, stat, parts)
	if _is_global(machine, stat):
		TWMachine.set_global_value(PARTS_OF + stat, parts)
	else:
		machine.set_value(PARTS_OF + stat, parts)
	machine.set_value(stat, result)
