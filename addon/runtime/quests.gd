class_name TWQuests
extends RefCounted
## What became of every quest that was ever begun. It lies among the global values, and is saved, loaded and put back
## with them.

const Text := preload("saved_text.gd")

enum Status { NOT_STARTED, ACTIVE, DONE, FAILED, ABANDONED }

const NOT_BEGUN := {status = Status.NOT_STARTED, tracked = false, steps_done = 0, times = 0}

static var _quests := {}


static func status_of(quest: Resource) -> Status:
	return _entry(quest).status


static func is_tracked(quest: Resource) -> bool:
	return _entry(quest).tracked


static func step_done(quest: Resource, step: int) -> bool:
	return status_of(quest) == Status.DONE or step < _entry(quest).steps_done


static func step_counts_now(quest: Resource, step: int) -> bool:
	return status_of(quest) == Status.ACTIVE and step == _entry(quest).steps_done


static func start(quest: Resource, _tree: SceneTree) -> void:
	if not status_of(quest) in [Status.ACTIVE, Status.DONE]:
		_log()[Text.key_of(quest)] = NOT_BEGUN.merged({status = Status.ACTIVE, tracked = true}, true)
		_listen()


static func complete(quest: Resource, tree: SceneTree) -> void:
	start(quest, tree)
	if status_of(quest) == Status.ACTIVE:
		for variable: StringName in quest.reward:
			var had: Variant = TWMachine.global_value(variable, 0)
			TWMachine.set_global_value(variable, had + quest.reward[variable])
		_end(quest, Status.DONE, quest.done_event)


static func fail(quest: Resource) -> void:
	_end(quest, Status.FAILED, quest.failed_event)


static func abandon(quest: Resource) -> void:
	_end(quest, Status.ABANDONED, quest.abandoned_event)


static func track(quest: Resource, tracked: bool) -> void:
	if status_of(quest) != Status.NOT_STARTED:
		_entry(quest).tracked = tracked


static func heard(event_name: StringName, tree: SceneTree) -> void:
	_tick_off(tree, func(step): return step.times if step.event == event_name else 0)


static func talked(dialogue: Resource, tree: SceneTree) -> void:
	_tick_off(tree, func(step): return 1 if step.dialogue == dialogue else 0)


## A table among the global values. It is another one once a game was loaded.
static func global_table(named: StringName) -> Dictionary:
	if not TWMachine.global_value(named) is Dictionary:
		TWMachine.set_global_value(named, {})
	return TWMachine.global_value(named)


static func _log() -> Dictionary:
	return global_table(&"tarnwick_quests")


static func _entry(quest: Resource) -> Dictionary:
	_quests[Text.key_of(quest)] = quest
	return _log().get(Text.key_of(quest), NOT_BEGUN)


static func _begun() -> Array:
	for key: String in _log():
		if not _quests.has(key):
			_quests[key] = Text.load_file(key)
	return _log().keys().map(func(key: String) -> Resource: return _quests[key]).filter(
			func(quest: Resource) -> bool: return quest != null)


## `times_wanted` answers how often this has to happen for a step, or 0 where the step is about something else.
static func _tick_off(tree: SceneTree, times_wanted: Callable) -> void:
	var finished := []
	for quest: Resource in _begun():
		var wanted: int = times_wanted.call(_step_to_do(quest)) if _step_to_do(quest) else 0
		if wanted == 0:
			continue
		var entry := _entry(quest)
		entry.times += 1
		if entry.times >= wanted:
			entry.times = 0
			entry.steps_done += 1
			if entry.steps_done == quest.steps.size():
				finished.append(quest)
	_listen()
	for quest: Resource in finished:
		complete(quest, tree)


static func _step_to_do(quest: Resource) -> Resource:
	var entry := _entry(quest)
	var is_left: bool = entry.status == Status.ACTIVE and entry.steps_done < quest.steps.size()
	return quest.steps[entry.steps_done] if is_left else null


static func _end(quest: Resource, status: Status, event: StringName) -> void:
	if status_of(quest) != Status.ACTIVE:
		return
	_entry(quest).status = status
	_listen()
	var machines := TWMachine.machines_in_the_scene()
	if machines:
		machines[0].broadcast_everywhere(event, quest)


## Machines tell only of the events that some step waits for.
static func _listen() -> void:
	var events := _begun().map(_step_to_do).filter(func(step): return step and step.event)
	TWMachineBase.set_quest_events(events.map(func(step): return step.event))
