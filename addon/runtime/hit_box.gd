extends Node
## A ball that goes with the node it lies under, and hurts the hurt boxes that it touches while it is on.

const Somebody := preload("somebody.gd")
const PIXELS_IN_A_METRE := 32.0

enum Shape { ROUND_ITS_NODE, AIMED }
enum HitAgain { WHILE_TOUCHING, ONCE_A_SWING }

@export var shape := Shape.ROUND_ITS_NODE
## In pixels in 2D.
@export var radius := 0.5
@export var hit_again := HitAgain.WHILE_TOUCHING
@export var damage := 1.0
@export var damage_variable := &""
## Empty for everybody but its own node.
@export var hurts_group := &""
@export var knockback := 1.0
## Sent to the machines of its own node, with what was hit.
@export var hit_event := &""
@export var on := true:
	set(value):
		on = value
		if not on:
			_hit.clear()

## By this swing.
@export_storage var _hit := {}

var _offset := Vector3.ZERO


func aim(half_reach: float, offset: Vector3) -> void:
	radius = half_reach
	_offset = offset


func _physics_process(_delta: float) -> void:
	for box in _boxes_to_hit() if on else []:
		# A hit may end the swing, or free anybody.
		if not on or not is_inside_tree():
			return
		if is_instance_valid(box) and box.is_inside_tree() and _may_hit(box) and _touches(box):
			_hurt(box)


## Of a crowd only those in the group are looked at.
func _boxes_to_hit() -> Array[Node]:
	if hurts_group == &"":
		return get_tree().get_nodes_in_group(&"tarnwick_hurt_boxes")
	var boxes: Array[Node] = []
	for member in get_tree().get_nodes_in_group(hurts_group):
		for part in member.get_children():
			if part.is_in_group(&"tarnwick_hurt_boxes"):
				boxes.append(part)
	return boxes


func _may_hit(box: Node) -> bool:
	return not get_parent().is_ancestor_of(box) and not _hit.has(box)


func _touches(box: Node) -> bool:
	var mine := get_parent()
	var other := box.get_parent()
	var offset := _offset if shape == Shape.AIMED else Vector3.ZERO
	if mine is Node2D and other is Node2D:
		var centre: Vector2 = mine.to_global(Vector2(offset.x, offset.y))
		return centre.distance_to(other.global_position) <= radius + box.radius * PIXELS_IN_A_METRE
	if mine is Node3D and other is Node3D:
		return mine.to_global(offset).distance_to(other.global_position) <= radius + box.radius
	return false


func _hurt(box: Node) -> void:
	if hit_again == HitAgain.ONCE_A_SWING:
		_hit[box] = true
	var machine := Somebody.machine_with(damage_variable, self)
	var amount: float = machine.get_value(damage_variable) if machine else damage
	var mine := get_parent()
	var victim := box.get_parent()
	if box.take_hit(amount, mine, knockback) and is_instance_valid(mine):
		TWSendEventAction._tell(mine, hit_event, victim if is_instance_valid(victim) else null)
