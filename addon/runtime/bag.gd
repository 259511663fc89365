class_name TWInventory
extends Node
## An inventory: stacks of items, in a number of slots. One with slot names holds what is worn, one thing in each.

const Stack := preload("item_stack.gd")
## An inventory without a limit ends somewhere too.
const MOST_SLOTS := 10000

enum Which { ANY, CARRIED, WORN }
enum SortBy { NAME, TYPE, RARITY }

## 0 for no limit.
@export var slots := 0
@export var slot_names: Array[StringName] = []
## The stacks that a scene starts with are shared by all that are made from it, so they are copied.
@export var held := []:
	set(value):
		held = value.filter(func(stack: Resource) -> bool: return stack and stack.item).map(
				func(stack: Resource) -> Resource: return stack.duplicate())
## [item, how many] of each stack, as doors and older saved scenes keep them.
var contents := []:
	get:
		return held.map(func(stack: Resource) -> Array: return [stack.item, stack.how_many])
	set(value):
		held = value.map(func(kept: Array) -> Resource: return Stack.of(kept[0], kept[1]))


## The bag that a node is or has.
static func on(node: Node, which: int = Which.ANY) -> Node:
	for found: Node in [node] + node.get_children() if node else []:
		if found.has_method(&"stacks"):
			var kind := Which.CARRIED if found.slot_names.is_empty() else Which.WORN
			if which in [Which.ANY, kind]:
				return found
	return null


## How many went in.
func add(item: Resource, how_many: int) -> int:
	var fitting := clampi(how_many, 0, room_for(item))
	var left := fitting
	for stack: Resource in _stacks_of(item):
		var more := clampi(item.stack_size - stack.how_many, 0, left)
		stack.how_many += more
		left -= more
	while left > 0:
		held.append(Stack.of(item, mini(left, item.stack_size)))
		left -= held[-1].how_many
	return fitting


func take(item: Resource, how_many: int) -> void:
	var stacks_of := _stacks_of(item)
	stacks_of.reverse()
	for stack: Resource in stacks_of:
		var taken := clampi(how_many, 0, stack.how_many)
		stack.how_many -= taken
		how_many -= taken
		if stack.how_many == 0:
			held.erase(stack)


func has(item: Resource, how_many := 1) -> bool:
	return count(item) >= how_many


func count(item: Resource) -> int:
	return _stacks_of(item).reduce(func(sum: int, stack: Resource) -> int: return sum + stack.how_many, 0)


func stacks() -> int:
	return held.size()


func is_full() -> bool:
	return slots > 0 and held.size() >= slots


func room_for(item: Resource) -> int:
	if slot_names:
		return int(item.equips_to in slot_names and not worn(item.equips_to) and not is_full())
	var free := maxi((mini(slots, MOST_SLOTS) if slots > 0 else MOST_SLOTS) - held.size(), 0)
	return _stacks_of(item).reduce(func(room: int, stack: Resource) -> int:
		return room + maxi(item.stack_size - stack.how_many, 0), free * item.stack_size)


## How many moved.
func move_to(other: Node, item: Resource, how_many: int) -> int:
	var moved: int = 0 if other == self else other.add(item, mini(how_many, count(item)))
	take(item, moved)
	return moved


## What is alike in that goes by name.
func sort_by(order: int) -> void:
	var rank := func(stack: Resource) -> Array:
		return [-stack.item.rarity if order == SortBy.RARITY else 0, stack.item.type if order == SortBy.TYPE else "",
				stack.item.shown_name().to_lower()]
	held.sort_custom(func(a: Resource, b: Resource) -> bool: return rank.call(a) < rank.call(b))


func worn(slot: StringName) -> Resource:
	for stack: Resource in held if slot in slot_names else []:
		if stack.item and stack.item.equips_to == slot:
			return stack.item
	return null


func empty() -> void:
	held.clear()


func _stacks_of(item: Resource) -> Array:
	return held.filter(func(stack: Resource) -> bool: return stack.item and item and stack.item.key() == item.key())
