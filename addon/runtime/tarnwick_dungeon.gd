extends RefCounted
## Grows a floor from the start room, each room behind one door of an earlier one.

const SIDES := {
	"north": Vector2i(0, -1),
	"south": Vector2i(0, 1),
	"east": Vector2i(1, 0),
	"west": Vector2i(-1, 0),
}

## The floor that was built last: for each cell its kind and the id of its room.
static var cells := {}


static func _key(a: Vector2i, b: Vector2i) -> Vector2i:
	return a + b


static func lay_out(floor_seed: int, fight_rooms: int, kinds: PackedStringArray, with_secret: bool) -> Dictionary:
	var chance := RandomNumberGenerator.new()
	chance.seed = floor_seed
	var floor_cells := {Vector2i.ZERO: "start"}
	var depths := {Vector2i.ZERO: 0}
	var joins := []
	for i in fight_rooms:
		_add("fight", _doors(floor_cells, depths), floor_cells, depths, joins, chance)
	for kind in kinds:
		var doors := _doors(floor_cells, depths)
		if kind == "boss":
			var deepest: int = doors.map(func(door): return depths[door[0]]).max()
			doors = doors.filter(func(door): return depths[door[0]] == deepest)
		_add(kind, doors, floor_cells, depths, joins, chance)
	return {"cells": floor_cells, "joins": joins, "secret": _add_secret(floor_cells) if with_secret else []}


static func remember(layout: Dictionary, rooms: Dictionary, _room_size: Vector2, _seed: int) -> void:
	cells = {}
	for cell: Vector2i in rooms:
		cells[cell] = [layout.cells[cell], rooms[cell].get_instance_id()]


## From a start or fight room to an empty cell. The others are dead ends.
static func _doors(floor_cells: Dictionary, depths: Dictionary) -> Array:
	var doors := []
	for cell: Vector2i in depths:
		for side: Vector2i in SIDES.values():
			if not floor_cells.has(cell + side):
				doors.append([cell, cell + side])
	return doors


static func _add(kind: String, doors: Array, floor_cells: Dictionary, depths: Dictionary, joins: Array,
		chance: RandomNumberGenerator) -> void:
	var door: Array = doors[chance.randi_range(0, doors.size() - 1)]
	joins.append(door)
	floor_cells[door[1]] = kind
	if kind == "fight":
		depths[door[1]] = depths[door[0]] + 1


## Where the most rooms stand around it.
static func _add_secret(floor_cells: Dictionary) -> Array:
	var best := []
	for cell: Vector2i in floor_cells:
		for side: Vector2i in SIDES.values():
			var place := cell + side
			if not floor_cells.has(place):
				var around := SIDES.values().map(func(way): return place + way)
				around = around.filter(func(next_to): return floor_cells.has(next_to))
				if around.size() > best.size():
					best = around.map(func(room): return [room, place])
	floor_cells[best[0][1]] = "secret"
	return best
