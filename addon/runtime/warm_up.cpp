#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

// An action works out once which variables it uses, and each kind which settings it has. Asked here, the first
// machine to enter a state doesn't wait for it in the middle of the game.
static const ScriptFile file("res://addons/tarnwick/runtime/warm_up.gd", "", [](ScriptBuilder &script) {
	script.static_method(D_METHOD("warm_up", "machine", "template"), [](Node *machine, const Ref<Resource> &design) {
		const Array states = design->call("all_states");
		for (int64_t i = 0; i < states.size(); i++) {
			const Array actions = Object::cast_to<Object>(states[i])->get("actions");
			for (int64_t j = 0; j < actions.size(); j++) {
				Object *action = actions[j];
				if (action && action->has_method("variables_used")) {
					action->call("variables_used");
				}
			}
		}
	});
});
