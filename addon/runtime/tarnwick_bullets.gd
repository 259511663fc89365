extends Node
## Flies the bullet that it is a child of. What the bullet touches is asked for in short steps, so that a fast one skips
## nothing. It has a scene of its own, so a saved scene has it, too.

const HurtBox := preload("hurt_box.gd")
const Somebody := preload("somebody.gd")
const MOST_SOUNDS := 3

static var _sounds := []

@export_storage var way: Variant
@export_storage var data: Dictionary
@export_storage var told := {}
var passed: Array[RID] = []

@onready var _shape: Node = get_parent().find_children(
		"*", "CollisionShape%dD" % (2 if get_parent() is Node2D else 3), true, false).pop_front()


static func fire(scene: PackedScene, parent: Node, position: Variant, angle: float, data: Dictionary) -> Node:
	var bullet := scene.instantiate()
	if bullet is not Node2D and bullet is not Node3D:
		bullet.free()
		return null
	if (position is Vector2) != (bullet is Node2D):
		return bullet
	var flight := new()
	flight.scene_file_path = "res://addons/tarnwick/runtime/tarnwick_bullets.tscn"
	flight.name = "Flight"
	flight.data = data.duplicate()
	if bullet is Node2D:
		flight.way = Vector2.from_angle(angle)
		var above: Transform2D = parent.get_global_transform() if parent is CanvasItem else Transform2D.IDENTITY
		bullet.transform = above.affine_inverse() * Transform2D(angle, bullet.scale, 0, position)
	else:
		flight.way = Vector3(cos(angle), 0, sin(angle))
		var above: Transform3D = parent.global_transform if parent is Node3D else Transform3D.IDENTITY
		var turned := Basis.looking_at(flight.way).scaled_local(bullet.scale)
		bullet.transform = above.affine_inverse() * Transform3D(turned, position)
	bullet.add_child(flight)
	_join.call_deferred(parent, bullet)
	return bullet


static func remove(bullet: Node) -> void:
	bullet.queue_free()


static func play_shot_sound(tree: SceneTree, stream: AudioStream, bus: StringName) -> void:
	_sounds = _sounds.filter(is_instance_valid)
	if _sounds.filter(func(player): return player.stream == stream).size() >= MOST_SOUNDS:
		return
	var player := AudioStreamPlayer.new()
	player.stream = stream
	player.bus = bus
	player.autoplay = true
	_sounds.append(player)
	player.finished.connect(player.queue_free)
	tree.root.add_child.call_deferred(player)


## Whoever has a machine isn't hurt in place of those who stand under him, as the foes of a wave do.
static func _hurt_box_of(node: Node) -> Node:
	var own := TWMachine.machine_of(node) if node else null
	for found: Node in [node] + node.find_children("*", "", true, false) if node else []:
		if found is HurtBox and own in [null, TWMachine.machine_of_or_above(found)]:
			return found
	return null


static func _join(parent: Variant, bullet: Variant) -> void:
	if is_instance_valid(parent) and is_instance_valid(bullet):
		parent.add_child(bullet)
	elif is_instance_valid(bullet):
		bullet.free()


func _physics_process(delta: float) -> void:
	var bullet := get_parent()
	data.seconds -= delta
	if data.seconds <= 0:
		bullet.queue_free()
	_turn_to_the_nearest(data.homing * delta)
	var steps := ceili(data.speed * delta / (4.0 if bullet is Node2D else 0.1))
	for i in steps:
		if not bullet.is_queued_for_deletion():
			var before: Variant = bullet.global_position
			bullet.global_position += way * data.speed * delta / steps
			if _shape and (bullet is CollisionObject2D or bullet is CollisionObject3D):
				_meet_what_is_at(_shape, before)


func _turn_to_the_nearest(most: float) -> void:
	var bullet := get_parent()
	var nearest: Variant = null
	for thing in get_tree().get_nodes_in_group(data.group) if most > 0 else []:
		var to: Variant = Somebody.way_between(bullet, thing)
		if to != null and (nearest == null or to.length() < nearest.length()) \
				and not TWEnableNodeAction._is_put_aside(thing):
			nearest = to
	if nearest is Vector2:
		_fly(way.rotated(clampf(way.angle_to(nearest), -most, most)))
	elif nearest is Vector3:
		_fly(way.rotated(Vector3.UP, clampf(way.signed_angle_to(nearest * Vector3(1, 0, 1), Vector3.UP), -most, most)))


## The bullet points where it flies.
func _fly(along: Variant) -> void:
	way = along
	var ahead: Variant = get_parent().global_position + way
	if way is Vector2:
		get_parent().look_at(ahead)
	else:
		get_parent().look_at(ahead, Vector3.UP if absf(way.y) < 0.99 else Vector3.BACK)


func _meet_what_is_at(shape: Node, before: Variant) -> void:
	var bullet := get_parent()
	var world: Resource = bullet.get_world_2d() if bullet is Node2D else bullet.get_world_3d()
	var space: Object = world.direct_space_state
	var query: Object = PhysicsShapeQueryParameters2D.new() if bullet is Node2D else PhysicsShapeQueryParameters3D.new()
	query.shape = shape.shape
	query.transform = shape.global_transform
	query.collision_mask = bullet.collision_mask
	query.collide_with_areas = true
	query.exclude = passed + [bullet.get_rid()]
	for touch: Dictionary in space.intersect_shape(query):
		var thing: Node = touch.collider
		var hit := _member_of_the_group(thing)
		var shooter: Variant = data.shooter if is_instance_valid(data.shooter) else null
		if bullet.is_queued_for_deletion():
			return
		if shooter and (thing == shooter or shooter.is_ancestor_of(thing)) or (hit and hit in told):
			passed.append(touch.rid)
		elif hit:
			passed.append(touch.rid)
			told[hit] = true
			data.pierce -= 1
			if data.pierce < 0:
				bullet.queue_free()
			_hurt(hit, shooter)
		elif thing is not Area2D and thing is not Area3D:
			data.bounces -= 1
			if data.bounces < 0:
				bullet.queue_free()
				return
			query.collide_with_areas = false
			_fly(way.bounce(space.get_rest_info(query).get("normal", -way)))
			bullet.global_position = before
			return


func _member_of_the_group(thing: Node) -> Node:
	while thing and data.group != &"" and not thing.is_in_group(data.group):
		thing = thing.get_parent()
	return thing if data.group != &"" else null


func _hurt(hit: Node, shooter: Node) -> void:
	var box := _hurt_box_of(hit)
	if box:
		box.take_hit(data.damage, shooter)
	else:
		TWMachine.note_sender(data.event, shooter)
		TWSendEventAction._tell(hit, data.event, data.damage)
