extends RefCounted
## Moves nodes on and on in the physics frames that their machines have.

const Facings := preload("facings.gd")

static var _jobs := {}
static var _last := 0


static func add(machine: Node, node: Node, speed: float, forward: bool, direction: Variant) -> int:
	var tree := machine.get_tree()
	if not tree.physics_frame.is_connected(_advance):
		tree.physics_frame.connect(_advance)
	_last += 1
	_jobs[_last] = [machine, node, speed, forward, direction]
	return _last


static func remove(job: int) -> void:
	_jobs.erase(job)


static func step_machine(machine: Node, step: float) -> void:
	_advance(machine, step)


static func _advance(stepped: Node = null, step := 0.0) -> void:
	for id: int in _jobs.keys():
		var job: Array = _jobs.get(id, [null, null])
		if not is_instance_valid(job[0]) or not is_instance_valid(job[1]):
			_jobs.erase(id)
			continue
		var has_a_turn: bool = job[0] == stepped if stepped else job[0].can_process() and not job[0].is_paused()
		if has_a_turn and job[1].is_inside_tree():
			var seconds: float = step if stepped else job[0].get_physics_process_delta_time()
			_move(job[0], job[1], _way(job[1], job[3], job[4]) * job[2], seconds)


static func _way(node: Node, forward: bool, direction: Variant) -> Variant:
	if forward and node is not Control:
		return Facings.ahead_of(node)
	if node is Node3D:
		return Vector3(direction.x, direction.y, direction.z if direction is Vector3 else 0.0).normalized()
	return Vector2(direction.x, direction.y).normalized()


static func _move(machine: Node, node: Node, velocity: Variant, seconds: float) -> void:
	if node is RigidBody2D or node is RigidBody3D:
		node.linear_velocity = velocity
	elif node is CharacterBody2D or node is CharacterBody3D:
		node.velocity = velocity
		machine.move_character(node, false, 0.0, seconds)
	elif node is Control:
		node.position += velocity * seconds
	elif node is AnimatableBody2D or node is AnimatableBody3D:
		# It doesn't read yet what others have just written.
		TWMachine.native_helper(&"move_or_turn_by", [node, &"global_position", velocity * seconds])
	else:
		node.global_position += velocity * seconds
