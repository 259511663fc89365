extends RefCounted
## Keeps, by the path of each machine, its state, its variables, its boosts and where the node stands that it drives.


static func save(_machine: TWMachine, path: String) -> bool:
	var records := {}
	for machine in TWMachine.machines_in_the_scene():
		if machine.current_state and machine.is_inside_tree():
			var values := {}
			for variable: StringName in machine.values:
				if not TWSaveGameAction._holds_an_object(machine.values[variable]):
					values[variable] = machine.values[variable]
			records[String(machine.get_path())] = {
				state = machine.current_state.state_name,
				values = values,
				stats = machine.get_meta(&"tarnwick_stats", {}).duplicate(true),
				boosts = Array(TWModifyStatAction.running_out(machine)),
				position = machine.target.get(&"position") if machine.target else null,
			}
	DirAccess.make_dir_recursive_absolute(path.get_base_dir())
	var file := FileAccess.open(path, FileAccess.WRITE)
	return file != null and file.store_string(JSON.stringify(JSON.from_native(records), "\t"))


static func load_into(machine: TWMachine, path: String) -> bool:
	if not FileAccess.file_exists(path):
		return false
	var parsed: Variant = JSON.parse_string(FileAccess.get_file_as_string(path))
	if not parsed is Dictionary:
		return false
	var records: Dictionary = JSON.to_native(parsed)
	for where: String in records:
		var found := machine.get_node_or_null(where) as TWMachine
		if found:
			_put_back(found, records[where], found == machine)
	return true


## The machine that loads goes on where it is: it was saved in the state that saves.
static func _put_back(machine: TWMachine, record: Dictionary, is_loading: bool) -> void:
	if machine.target and record.position != null:
		machine.target.set(&"position", record.position)
	TWModifyStatAction.forget_timers(machine)
	machine.set_meta(&"tarnwick_stats", record.stats)
	# Twice: one may be the limit of another.
	for i in 2:
		for variable: StringName in record.values:
			machine.set_value(variable, record.values[variable])
	for boost: Array in record.boosts:
		TWModifyStatAction.run_out_later(machine, boost[0], boost[1], boost[2])
	if not is_loading:
		machine.go_to(record.state)
