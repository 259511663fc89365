class_name TWItemStack
extends Resource
## So many of one item, as a bag holds them.

@export var item: Resource
@export var how_many := 1


static func of(what: Resource, count: int) -> Resource:
	var stack := new()
	stack.item = what
	stack.how_many = count
	return stack
