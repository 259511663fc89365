extends RefCounted
## What items do to machines, and which of them turned up and were given in this run. That lies among the global values, as
## quests do.

const Quests := preload("quests.gd")
const Stats := preload("tarnwick_stats.gd")

## By their keys.
static var _seen: Dictionary:
	get:
		return Quests.global_table(&"tarnwick_seen")
## How many of each.
static var _given: Dictionary:
	get:
		return Quests.global_table(&"tarnwick_given")


## Each item weighs what its rarity does. One that weighs nothing never comes up.
static func pick(items: Array, weights: PackedFloat32Array, not_seen: bool, counts := true) -> Resource:
	var left := items.filter(func(item: Resource) -> bool:
		return item != null and weights[item.rarity] > 0 and not (not_seen and _seen.has(item.key())))
	var weight: float = left.reduce(func(sum: float, item: Resource) -> float: return sum + weights[item.rarity], 0.0)
	var roll := randf() * weight
	for item: Resource in left:
		roll -= weights[item.rarity]
		if roll <= 0 or item == left[-1]:
			if counts:
				_seen[item.key()] = true
			return item
	return null


static func was_given(item: Resource) -> bool:
	return _given.get(item.key(), 0) > 0


static func new_run() -> void:
	_seen.clear()
	_given.clear()


static func give(machine: TWMachine, item: Resource) -> void:
	_seen[item.key()] = true
	_given[item.key()] = _given.get(item.key(), 0) + 1
	_make(machine, item.changes, "given " + item.key(), true)


static func take_away(machine: TWMachine, item: Resource) -> void:
	_given[item.key()] = maxi(_given.get(item.key(), 0) - 1, 0)
	for i in item.changes.size():
		if is_instance_valid(machine):
			var change: Resource = item.changes[i]
			var amount: float = 0.0 if change.multiplies else change.amount
			var factor: float = change.amount if change.multiplies else 1.0
			Stats.take_one_away(machine, change.stat, _source("given " + item.key(), i), amount, factor)


static func apply_changes(machine: TWMachine, item: Resource) -> void:
	_make(machine, item.changes, "worn " + item.key())


static func undo_changes(machine: TWMachine, item: Resource) -> void:
	for i in item.changes.size():
		if is_instance_valid(machine):
			Stats.take_away(machine, item.changes[i].stat, _source("worn " + item.key(), i))


## A second potion starts the time of the first anew.
static func use_up(machine: TWMachine, item: Resource) -> void:
	if item.lasts_seconds > 0:
		for i in item.when_used.size():
			var source := _source("used " + item.key(), i)
			TWModifyStatAction.run_out_later(machine, item.when_used[i].stat, source, item.lasts_seconds)
		_make(machine, item.when_used, "used " + item.key())
		return
	for change: Resource in item.when_used:
		if is_instance_valid(machine):
			var held: Variant = machine.get_value(change.stat, 0.0)
			var result: float = held * change.amount if change.multiplies else held + change.amount
			machine.set_value(change.stat, roundi(result) if held is int else result)


static func no_item_words(item_variable: StringName) -> String:
	if item_variable == &"":
		return "no item is picked under Item"
	return "there is no item in the variable %s" % item_variable


static func no_machine_words(machine: TWMachine, path: NodePath) -> String:
	var node := machine.get_node_or_null(path)
	return "%s has no Machine on it" % node.name if node else "the node named in On was not found"


## Several changes of an item may be to the same stat.
static func _source(item: String, change: int) -> String:
	return "%s, %d" % [item, change + 1]


## Whoever watches a stat may free the machine.
static func _make(machine: Variant, changes: Array, item: String, stack := false) -> void:
	for i in changes.size():
		if is_instance_valid(machine):
			var change_stat := Stats.multiply if changes[i].multiplies else Stats.add
			change_stat.call(machine, changes[i].stat, _source(item, i), changes[i].amount, stack)
