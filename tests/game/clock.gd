class_name Clock
extends Node
## What tests find by its global name.

signal ticked

static var ticks: Callable


static func minutes_between(late: int, early := 1) -> int:
	return late - early


static func tock() -> Variant:
	return ticks.call()


func tick() -> Variant:
	return ticks.call()
