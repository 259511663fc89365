extends Node
## The senses of the character that it is a child of.

signal spotted(seen: Node)
signal seen_again(seen: Node)
signal lost

const Facings := preload("facings.gd")
const Move := preload("tarnwick_move.gd")
const Somebody := preload("somebody.gd")
const SIGHT := 10.0
const HEARING := 15.0

@export var watch_group := &"player"
## In 2D in pixels, but in metres there, too, as long as it is left as it comes. So is the hearing range.
@export var sight_range := SIGHT
@export var view_angle := 120.0
@export var walls := 1
@export var remember_for := 3.0
@export var hearing_range := HEARING

@export_storage var target: Variant
@export_storage var can_see_target := false
@export_storage var unseen_for := 0.0
@export_storage var last_known_position: Variant
@export_storage var last_lost_position: Variant
@export_storage var last_heard_position: Variant
## Whoever is seen from above and never does is drawn from all sides, and looks where he last went.
@export_storage var _turns := false


func _enter_tree() -> void:
	add_to_group(&"tarnwick_hearing")
	if get_parent() is Node2D:
		sight_range *= TWMachineAction.pixels_per_metre() if sight_range == SIGHT else 1.0
		hearing_range *= TWMachineAction.pixels_per_metre() if hearing_range == HEARING else 1.0


static func line_is_clear(spot: Node, from: Variant, to: Variant, danger: Object, mask: int, exclude := []) -> bool:
	var through := Array(exclude, TYPE_RID, &"", null)
	var hit: Dictionary
	if from is Vector2:
		var ray := PhysicsRayQueryParameters2D.create(from, to, mask, through)
		hit = spot.get_world_2d().direct_space_state.intersect_ray(ray)
	else:
		var ray := PhysicsRayQueryParameters3D.create(from, to, mask, through)
		hit = spot.get_world_3d().direct_space_state.intersect_ray(ray)
	return hit.is_empty() or hit.collider == danger or danger is Node and danger.is_ancestor_of(hit.collider)


func has_a_target() -> bool:
	return is_instance_valid(target)


func has_lost_it(seconds: float) -> bool:
	return has_a_target() and not can_see_target and unseen_for >= seconds


func look_now() -> void:
	var seen := _nearest_in_sight()
	if seen:
		var is_new: bool = not has_a_target() or target != seen
		var is_back := not can_see_target
		target = seen
		can_see_target = true
		unseen_for = 0.0
		last_known_position = seen.global_position
		last_lost_position = null
		if is_new or is_back:
			(spotted if is_new else seen_again).emit(seen)
		return
	can_see_target = false
	if typeof(target) != TYPE_NIL and (not has_a_target() or (remember_for > 0 and unseen_for >= remember_for)):
		target = null
		last_lost_position = last_known_position
		last_known_position = null
		lost.emit()


## An ally says who is there.
func notice(who: Node) -> void:
	var is_new: bool = not has_a_target() or target != who
	target = who
	unseen_for = 0.0
	last_known_position = who.global_position
	last_lost_position = null
	if is_new:
		can_see_target = false
		spotted.emit(who)


func hear(at: Variant) -> void:
	last_heard_position = at
	if not has_a_target():
		last_known_position = null
		last_lost_position = at


func _physics_process(delta: float) -> void:
	unseen_for += delta
	var body := get_parent() as Node2D
	_turns = _turns or body and not body.global_transform.y.normalized().is_equal_approx(Vector2.DOWN)
	look_now()


func _nearest_in_sight() -> Node:
	if has_a_target() and target.is_in_group(watch_group) and _sight_of(target) < INF:
		return target
	var nearest: Node
	var distance := INF
	for thing in get_tree().get_nodes_in_group(watch_group):
		var sight := INF if thing == get_parent() else _sight_of(thing)
		if sight < distance:
			nearest = thing
			distance = sight
	return nearest


func _sight_of(thing: Node) -> float:
	var body := get_parent()
	var way: Variant = Somebody.way_between(body, thing) if thing.is_inside_tree() else null
	# First what is quick to tell: two armies look for each other.
	if way == null or way.length() > sight_range or TWEnableNodeAction._is_put_aside(thing):
		return INF
	var ahead: Variant = null if _turns or body.has_meta(&"tarnwick_side_on") else Move.last_way_of(body)
	ahead = ahead if ahead else Facings.ahead_of(body)
	var aside := absf(ahead.angle_to(way)) if way.length() > 0 else 0.0
	if aside > deg_to_rad(view_angle / 2) + 0.0001:
		return INF
	var eyes: Variant = Vector2.ZERO if way is Vector2 else Vector3.UP
	var own := [body.get_rid()] if body.has_method(&"get_rid") else []
	var clear := line_is_clear(body, body.global_position + eyes, thing.global_position + eyes, thing, walls, own)
	return way.length() if clear else INF
