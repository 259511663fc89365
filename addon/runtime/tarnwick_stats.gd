extends RefCounted
## A stat is its base and all that was added, times all factors. Its variable holds the result, and one beside it what
## that is made of: so both are saved, shared and taken along alike.

const PARTS_OF := "parts of "
## What is added, and the factor.
const NO_CHANGE := [0.0, 1.0]
## What a machine has changed of global values.
const SHARES := &"tarnwick_shares"


static func add(machine: TWMachine, stat: StringName, source: String, amount: float, stack: bool) -> void:
	_change(machine, stat, source, func(was: Array) -> Array: return [amount + (was[0] if stack else 0.0), was[1]])


static func multiply(machine: TWMachine, stat: StringName, source: String, factor: float, stack: bool) -> void:
	_change(machine, stat, source, func(was: Array) -> Array: return [was[0], factor * (was[1] if stack else 1.0)])


static func take_away(machine: TWMachine, stat: StringName, source: String) -> void:
	_change(machine, stat, source, func(_was: Array) -> Array: return NO_CHANGE)


## One of several that came on top of each other.
static func take_one_away(machine: TWMachine, stat: StringName, source: String, amount: float, factor: float) -> void:
	_change(machine, stat, source, func(was: Array) -> Array:
		var left := [was[0] - amount, was[1] / factor if factor else 1.0]
		var was_last := is_zero_approx(left[0]) and is_equal_approx(left[1], 1.0)
		return NO_CHANGE if was_last or was == NO_CHANGE else left)


## What variables will hold once these changes have run out, each given as its stat, its source and whose it is. Without
## a machine they are global ones.
static func without(machine: TWMachine, changes: Array) -> Dictionary:
	var left := {}
	for change: Array in changes:
		var stat: StringName = change[0]
		if not left.has(stat):
			left[PARTS_OF + stat] = _parts(machine, stat).duplicate(true)
		_put(left[PARTS_OF + stat], _key(change[1], change[2]), change[2], NO_CHANGE)
		left[stat] = _result(machine, stat, left[PARTS_OF + stat])
	return left


## A template gives back a stat that it was lent. What it has changed in it counts here, too. It may be a global value for one
## of the two only, and such a one was lent no more than its number.
static func take_back(machine: TWMachine, stat: StringName, template: TWMachine, lent: Dictionary) -> void:
	var its_place := _place(template, stat)
	var was := _settled(template, stat, null if its_place else lent.get(PARTS_OF + stat), lent.get(stat))
	var there := _parts(template, stat)
	var here := _parts(machine, stat)
	here.base = there.base + (here.base - was.base if lent.has(stat) else 0.0)
	for key: String in was.changes.merged(there.changes):
		var before: Dictionary = was.changes.get(key, {})
		var after: Dictionary = there.changes.get(key, {})
		for place: NodePath in before.merged(after):
			if before.get(place) != after.get(place):
				var here_at := _place(machine, stat) if place == its_place else place
				_put(here, _key(key.trim_suffix(_key("", place)), here_at), here_at, after.get(place, NO_CHANGE))
	_show(machine, stat, here)


static func _change(machine: TWMachine, stat: StringName, source: String, change: Callable) -> void:
	var parts := _parts(machine, stat)
	var place := _place(machine, stat)
	var key := _key(source, place)
	var shares: Dictionary = parts.changes.get(key, {})
	for oldest: NodePath in {} if shares.has(place) else shares:
		# Left from an earlier scene, by who had this name there.
		if not machine.target.has_node(oldest):
			shares[place] = shares[oldest]
			shares.erase(oldest)
		break
	var was: Array = shares.get(place, NO_CHANGE)
	var now: Array = change.call(was)
	if now != was and is_finite(now[0]) and is_finite(now[1]):
		_put(parts, key, place, now)
		if place and was == NO_CHANGE:
			_note(machine, stat, source, place)
		_show(machine, stat, parts)


## In a global value each node that is driven has a share of its own, and goes on with it in the next scene by its name.
static func _place(machine: TWMachine, stat: StringName) -> NodePath:
	var driven := machine.target if machine.is_global_value(stat) else null
	return driven.get_path() if driven and driven.is_inside_tree() else ^""


static func _key(source: String, place: NodePath) -> String:
	return source + " of " + place.get_name(place.get_name_count() - 1) if place else source


## Thousands may change a stat in one frame, so the sum goes on from what it was. What rounding takes off it is kept beside
## it, so that nothing is left of what has come and gone.
static func _put(parts: Dictionary, key: String, place: NodePath, change: Array) -> void:
	var shares: Dictionary = parts.changes.get_or_add(key, {})
	var was: Array = shares.get(place, NO_CHANGE)
	shares[place] = change
	if change == NO_CHANGE:
		shares.erase(place)
	if not shares:
		parts.changes.erase(key)
	var more: float = change[0] - was[0]
	var sum: float = parts.added + more
	var kept: float = sum - parts.added
	parts.rest += parts.added - (sum - kept) + (more - kept)
	parts.added = sum
	if change[1] != was[1]:
		parts.factors[change[1]] = parts.factors.get(change[1], 0) + 1
		parts.factors[was[1]] = parts.factors.get(was[1], 0) - 1
		if not parts.factors[was[1]]:
			parts.factors.erase(was[1])


static func _note(machine: TWMachine, stat: StringName, source: String, place: NodePath) -> void:
	if not machine.has_meta(SHARES):
		machine.set_meta(SHARES, {})
		machine.tree_exiting.connect(_leave.bind(machine))
	machine.get_meta(SHARES)[[stat, source]] = place


## The next coin isn't the same coin: what one did that is removed, while its scene goes on, is the base's from now on.
static func _leave(machine: TWMachine) -> void:
	if machine.target and machine.target.is_queued_for_deletion():
		var shares: Dictionary = machine.get_meta(SHARES)
		for boost: Array in TWModifyStatAction.running_out(machine):
			shares.erase([boost[0], boost[1]])
		for change: Array in shares:
			var parts := _parts(machine, change[0])
			_put(parts, _key(change[1], shares[change]), shares[change], NO_CHANGE)
			_result(machine, change[0], parts)


static func _parts(machine: TWMachine, stat: StringName) -> Dictionary:
	var held: Variant = machine.get_value(stat) if machine else TWMachine.global_value(stat)
	if not machine or machine.is_global_value(stat):
		return _settled(machine, stat, TWMachine.global_value(PARTS_OF + stat), held)
	# A script may have handed all the values of a machine to another.
	var parts: Variant = machine.get_value(PARTS_OF + stat)
	return _settled(machine, stat, parts.duplicate(true) if parts else null, held)


## What others wrote to the variable since the last change goes to the base. Besides that and the changes, the parts are
## their sum, how often each factor is there, and what the variable showed.
static func _settled(machine: TWMachine, stat: StringName, parts: Variant, held: Variant) -> Dictionary:
	var now: Variant = held if held is float or held is int else 0.0
	if not parts or not parts.changes:
		return {base = float(now), shown = now, changes = {}, added = 0.0, rest = 0.0, factors = {}}
	var more: float = now - (machine._within_limits(stat, parts.shown) if machine else parts.shown)
	if more:
		var factor := _factor(parts)
		parts.base += more / (factor if factor else 1.0)
		parts.shown = now
	return parts


static func _factor(parts: Dictionary) -> float:
	var product := 1.0
	for factor: float in parts.factors:
		product *= factor ** parts.factors[factor]
	return product


## A whole number stays whole.
static func _result(machine: TWMachine, stat: StringName, parts: Dictionary) -> Variant:
	var result: float = (parts.base + (parts.added + parts.rest)) * _factor(parts)
	parts.shown = roundi(result) if parts.shown is int else result
	if machine:
		parts.shown = machine._within_limits(stat, parts.shown)
	return parts.shown


## The parts first: whoever watches the stat may change it again, or free the machine.
static func _show(machine: TWMachine, stat: StringName, parts: Dictionary) -> void:
	var result: Variant = _result(machine, stat, parts)
	if machine.is_global_value(stat):
		TWMachine.set_global_value(PARTS_OF + stat, parts)
	else:
		machine.set_value(PARTS_OF + stat, parts)
	machine.set_value(stat, result)
