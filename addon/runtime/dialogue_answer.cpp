/*
 * Holds what an answer says and leads to, asks a machine whether to offer it, and writes its
 * variable there.
 */
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file(
		"res://addons/tarnwick/runtime/dialogue_answer.gd", "TWDialogueAnswer", [](ScriptBuilder &script) {
			script.extends("Resource")
					.exported(PropertyInfo(Variant::STRING, "words"), String())
					.exported(PropertyInfo(Variant::STRING_NAME, "to_line"), StringName())
					.exported(
							PropertyInfo(Variant::OBJECT, "only_if", PROPERTY_HINT_RESOURCE_TYPE, "TWMachineCondition"))
					.exported(PropertyInfo(Variant::BOOL, "only_once"), false)
					.exported(PropertyInfo(Variant::STRING_NAME, "set_variable"), StringName())
					.exported(PropertyInfo(Variant::NIL, "to_value"))
					.exported(PropertyInfo(Variant::OBJECT, "start_quest", PROPERTY_HINT_RESOURCE_TYPE, "TWQuest"))
					.exported(PropertyInfo(Variant::STRING_NAME, "send_event"), StringName());

			// Without a condition the answer is offered and the machine is not touched, so it may
			// be null then. This looks at neither only_once nor what was picked before.
			script.method(
					D_METHOD("offered", "machine", "slot"), [](Resource *self, Node *machine, const Dictionary &slot) {
						const Ref<Resource> condition = self->get("only_if");
						return condition.is_null() || machine->call("ask", condition, -1, slot).booleanize();
					});
			// This writes the variable and nothing else: start_quest and send_event are not
			// handled here. An empty name leaves the machine alone.
			script.method(D_METHOD("make_change", "machine"), [](Resource *self, Node *machine) {
				const StringName variable = self->get("set_variable");
				if (!variable.is_empty()) {
					machine->call("set_value", variable, self->get("to_value"));
				}
			});
		});
