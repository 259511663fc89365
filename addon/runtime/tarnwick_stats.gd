extends RefCounted
## A stat is its base and all that was added, times all factors. The machine keeps the parts, by source, and its
## variable the result.

const PARTS := &"tarnwick_stats"


static func add(machine: TWMachine, stat: StringName, source: String, amount: float, stack: bool) -> void:
	var record := _record(machine, stat)
	record.added[source] = amount + (record.added.get(source, 0.0) if stack else 0.0)
	_show(machine, stat, record)


static func multiply(machine: TWMachine, stat: StringName, source: String, factor: float, stack: bool) -> void:
	var record := _record(machine, stat)
	record.factors[source] = factor * (record.factors.get(source, 1.0) if stack else 1.0)
	_show(machine, stat, record)


static func take_away(machine: TWMachine, stat: StringName, source: String) -> void:
	var record := _record(machine, stat)
	var had_added: bool = record.added.erase(source)
	if record.factors.erase(source) or had_added:
		_show(machine, stat, record)


static func pack(machine: TWMachine) -> Dictionary:
	return machine.get_meta(PARTS, {}).duplicate(true)


static func unpack(machine: TWMachine, stats: Dictionary) -> void:
	machine.set_meta(PARTS, stats.duplicate(true))


## What others wrote to the variable since the last change goes to the base.
static func _record(machine: TWMachine, stat: StringName) -> Dictionary:
	if not machine.has_meta(PARTS):
		machine.set_meta(PARTS, {})
	var held: Variant = machine.get_value(stat, 0.0)
	var now: float = held if held is float or held is int else 0.0
	var stats: Dictionary = machine.get_meta(PARTS)
	var record: Dictionary = stats.get_or_add(stat, {base = now, shown = now, added = {}, factors = {}})
	var factor := _factor(record)
	record.base += (now - record.shown) / (factor if factor else 1.0)
	record.shown = now
	return record


static func _factor(record: Dictionary) -> float:
	return record.factors.values().reduce(func(product: float, each: float) -> float: return product * each, 1.0)


static func _show(machine: TWMachine, stat: StringName, record: Dictionary) -> void:
	var added := func(sum: float, each: float) -> float: return sum + each
	var result: float = record.added.values().reduce(added, record.base) * _factor(record)
	var whole := machine.get_value(stat) is int
	if whole:
		result = roundi(result)
	# Noted first: whoever watches the variable may change the stat again, or free the machine.
	var limits: Array = machine.limits_of(stat)
	var most: float = INF if limits[1] == null else limits[1]
	record.shown = maxf(minf(result, most), -INF if limits[0] == null else limits[0])
	machine.set_value(stat, int(result) if whole else result)
