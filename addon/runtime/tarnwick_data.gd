extends RefCounted
## Finds the Data record that an action asks for, and says so when there is none.

enum From { A_DATA_FILE, A_VARIABLE, DATA_ON_A_NODE }

const Warnings := preload("tarnwick_warnings.gd")


static func definition_of(data: Object) -> Resource:
	return data.definition if data else null


static func record(machine: TWMachine, index: int, title: String, from: int, data: Resource, data_variable: StringName,
		node_path: NodePath) -> Object:
	var found: Variant = data
	if from == From.A_VARIABLE:
		found = machine.get_value(data_variable)
	elif from == From.DATA_ON_A_NODE:
		var node: Node = machine.target if node_path.is_empty() else machine.node_at(node_path)
		found = null
		for candidate: Node in [node] + node.get_children() if node else []:
			if not found and candidate.has_method(&"has_field"):
				found = candidate
	if is_instance_valid(found) and found.has_method(&"has_field"):
		return found
	var found_none := "%s on %s finds no Data record, so there is nothing to read or change."
	Warnings.once(machine, index, found_none % [title, machine.name])
	return null


static func read(machine: TWMachine, index: int, title: String, data: Object, field: String) -> Variant:
	if data and data.has_field(field):
		return data.get_field(field)
	if data:
		Warnings.once(machine, index, "%s on %s: the record has no field called \"%s\"." % [title, machine.name, field])
	return null
