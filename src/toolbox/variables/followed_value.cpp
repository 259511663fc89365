#include "followed_value.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;

const Variant &godot::followed_value(TWMachineBase *machine, const StringName &variable) {
	static Lasting<Variant> nothing;
	const Variant *held = machine->find_value(variable);
	const Variant &value = held ? *held : nothing.get();
	Node *node = value.get_type() == Variant::OBJECT ? as_node(value) : nullptr;
	if (node && machine->_core_is_watching()) {
		// A node leaves the tree before it is freed, so the news waits for the next frame. One that stands outside goes
		// without a word: it is looked after every frame.
		const bool is_inside = node->is_inside_tree();
		Object *teller = is_inside ? static_cast<Object *>(node) : machine->get_tree();
		const StringName signal = is_inside ? TW_NAME("tree_exited") : TW_NAME("process_frame");
		const Callable tell = callable_mp(machine, &TWMachineBase::_tell_every_watcher);
		if (teller && !teller->is_connected(signal, tell)) {
			teller->connect(signal, tell, Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
		}
	}
	return value;
}
