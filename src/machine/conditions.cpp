#include "base/name.hpp"
#include "design/condition.hpp"
#include "interpreter.hpp"
#include "native_action.hpp"
#include "read_settings.hpp"

using namespace godot;
using namespace godot::running;

// A condition is asked for an action's slot and shares its memory, unless whoever asks brings another.
class Interpreter::Question {
public:
	Question(Interpreter &p_interpreter, const Variant &p_memory, int32_t p_slot) :
			interpreter(p_interpreter), memory(p_interpreter.condition_memory), slot(p_interpreter.asking_index) {
		interpreter.condition_memory = p_memory;
		interpreter.asking_index = p_slot;
	}
	~Question() {
		interpreter.condition_memory = memory;
		interpreter.asking_index = slot;
	}

private:
	Interpreter &interpreter;
	const Variant memory;
	const int32_t slot;
};

bool Interpreter::ask(Object *p_condition, int32_t p_slot, const Variant &p_record) {
	const Question question(
			*this, p_record.get_type() == Variant::NIL ? Variant(machine->slot(p_slot)) : p_record, p_slot);
	TWMachineCondition *ours = Object::cast_to<TWMachineCondition>(p_condition);
	if (!ours || ours->reads_variables()) {
		read_settings_for(machine, p_condition);
		if (!machine) {
			return false;
		}
	}
	const bool inverted = ours ? ours->get_invert() : p_condition->get(TW_NAME("invert")).booleanize();
	if (const CompiledCheck check = own_compiled_check_for(p_condition)) {
		return check(machine, p_condition) != inverted;
	}
	if (ours) {
		return ours->check(machine->as_machine_node(), p_slot) != inverted;
	}
	return p_condition->call(TW_NAME("check"), machine, p_slot).booleanize() != inverted;
}

// Called by the condition's own check, mostly in the middle of ask(), whose memory it then uses.
bool Interpreter::ask_compiled(Object *p_condition, int32_t p_slot) {
	const CompiledCheck check = compiled_check_for(p_condition);
	if (!check) {
		return false;
	}
	if (condition_memory.get_type() == Variant::DICTIONARY) {
		return check(machine, p_condition);
	}
	const Question question(*this, p_slot < 0 ? Dictionary() : machine->slot(p_slot), p_slot);
	return check(machine, p_condition);
}

bool TWMachineBase::ask(Object *condition, int32_t action_index, const Variant &record) {
	return condition && AtWork(*interpreter)->ask(condition, action_index, record);
}

bool TWMachineBase::ask_compiled(Object *condition, int32_t index) {
	return condition && AtWork(*interpreter)->ask_compiled(condition, index);
}

Dictionary TWMachineBase::condition_slot(int32_t index) {
	const Variant &memory = interpreter->condition_memory;
	return memory.get_type() == Variant::DICTIONARY ? Dictionary(memory) : Dictionary();
}

bool TWMachineBase::should_warn(Object *object, int32_t which) {
	if (interpreter->asking_index >= 0) {
		Dictionary memory = condition_slot();
		const bool first = !memory.get(TW_NAME("warned"), false).booleanize();
		memory[TW_NAME("warned")] = true;
		return first;
	}
	const uint64_t cause = (object ? object->get_instance_id() : 0) * 31 + which;
	if (interpreter->warned.has(cause)) {
		return false;
	}
	interpreter->warned.insert(cause);
	return true;
}
