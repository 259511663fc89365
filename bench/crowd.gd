extends Node
## Prints what a crowd of machines costs a frame, for some kinds that work in every frame. To measure another kind, add a
## row: its class, and the settings that have it work.

const MACHINES := 10_000
const FRAMES := 120

const KINDS := {
	"nothing, at rest": ["", {}],
	"Set Variable": ["TWSetVariableAction", {"variable_name": &"speed", "value": 1.0, "run_mode": 1}],
	"Wait": ["TWWaitAction", {"seconds": 1000.0}],
	"Rotate": ["TWRotateAction", {}],
}


func _ready() -> void:
	# The first crowd finds the memory as no other does.
	await measure("", {})
	for title: String in KINDS:
		print("%-18s %6.2f ms" % [title, await measure(KINDS[title][0], KINDS[title][1])])
	get_tree().quit()


## The best of some rounds, in milliseconds a frame: whatever else the computer does only adds to it.
func measure(kind: String, settings: Dictionary) -> float:
	var design := design_of(kind, settings)
	var crowd := Node.new()
	for i in MACHINES:
		var body := Node2D.new()
		var machine: Node = ClassDB.instantiate(&"TWMachine")
		machine.set(&"template", design)
		body.add_child(machine)
		crowd.add_child(body)
	add_child(crowd)
	await get_tree().process_frame
	var best := INF
	for round in 5:
		var began := Time.get_ticks_usec()
		for frame in FRAMES / 5:
			await get_tree().process_frame
		best = minf(best, (Time.get_ticks_usec() - began) / 1000.0 / (FRAMES / 5))
	crowd.queue_free()
	await get_tree().process_frame
	return best


func design_of(kind: String, settings: Dictionary) -> Resource:
	var state: Resource = ClassDB.instantiate(&"TWMachineState")
	state.set(&"state_name", &"Working")
	if kind:
		var action: Resource = ClassDB.instantiate(kind)
		for setting: String in settings:
			action.set(setting, settings[setting])
		state.set(&"actions", [action])
	var variable: Resource = ClassDB.instantiate(&"TWMachineVariable")
	variable.set(&"name", &"speed")
	variable.set(&"default_value", 0.0)
	var design: Resource = ClassDB.instantiate(&"TWMachineTemplate")
	design.set(&"states", [state])
	design.set(&"initial_state", state)
	design.set(&"variables", [variable])
	return design
