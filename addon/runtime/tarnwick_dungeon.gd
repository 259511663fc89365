extends RefCounted
## Grows a floor from the start room, each room behind one door of an earlier one.

const SIDES := {
	"north": Vector2i(0, -1),
	"south": Vector2i(0, 1),
	"east": Vector2i(1, 0),
	"west": Vector2i(-1, 0),
}

## The rooms of the last floor, each with its id. They know that they are, and so do those of a loaded scene.
static var cells: Dictionary:
	get:
		var found := {}
		for room: Node in Engine.get_main_loop().get_nodes_in_group(&"tarnwick_rooms"):
			found[room] = [room.name, room.get_instance_id()]
		return found


static func _key(a: Vector2i, b: Vector2i) -> Vector2i:
	return a + b


static func lay_out(floor_seed: int, fight_rooms: int, kinds: PackedStringArray, with_secret: bool) -> Dictionary:
	var chance := RandomNumberGenerator.new()
	chance.seed = floor_seed
	var floor_cells := {Vector2i.ZERO: "start"}
	var joins := []
	var doors := {}
	_open_doors(Vector2i.ZERO, 1, doors, floor_cells)
	for i in fight_rooms:
		_add("fight", doors.keys(), doors, floor_cells, joins, chance)
	for kind in kinds:
		var deepest: int = doors.values().max() if kind == "boss" else 0
		var wanted := doors.keys().filter(func(door): return doors[door] >= deepest)
		_add(kind, wanted, doors, floor_cells, joins, chance)
	return {"cells": floor_cells, "joins": joins, "secret": _add_secret(floor_cells) if with_secret else []}


static func remember(_layout: Dictionary, rooms: Dictionary, _room_size: Vector2, _seed: int) -> void:
	for room: Node in rooms.values():
		room.add_to_group(&"tarnwick_rooms")


## From a start or fight room to the empty cells beside it, with how many rooms from the start those are. The others are
## dead ends.
static func _open_doors(cell: Vector2i, depth: int, doors: Dictionary, floor_cells: Dictionary) -> void:
	for side: Vector2i in SIDES.values():
		if not floor_cells.has(cell + side):
			doors[[cell, cell + side]] = depth


static func _add(kind: String, wanted: Array, doors: Dictionary, floor_cells: Dictionary, joins: Array,
		chance: RandomNumberGenerator) -> void:
	var door: Array = wanted[chance.randi_range(0, wanted.size() - 1)]
	var cell: Vector2i = door[1]
	var depth: int = doors[door]
	joins.append(door)
	floor_cells[cell] = kind
	for side: Vector2i in SIDES.values():
		doors.erase([cell + side, cell])
	if kind == "fight":
		_open_doors(cell, depth + 1, doors, floor_cells)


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
