#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "design/condition.hpp"
#include "design/kind_record.hpp"
#include "interpreter.hpp"

#include <godot_cpp/classes/script.hpp>

#include <utility>

using namespace godot;
using namespace godot::running;

// A condition is asked for an action's slot and shares its memory, unless whoever asks brings another.
class Interpreter::Asking {
public:
	Asking(Interpreter &p_interpreter, SlotMemory *p_memory, int32_t p_slot) :
			interpreter(p_interpreter),
			memory(std::exchange(p_interpreter.condition_memory, p_memory)),
			slot(std::exchange(p_interpreter.asking_index, p_slot)) {}
	~Asking() {
		interpreter.condition_memory = memory;
		interpreter.asking_index = slot;
	}

private:
	Interpreter &interpreter;
	SlotMemory *const memory;
	const int32_t slot;
};

namespace {

// Lies in the Dictionary that a script asks with, and ends with it.
class RecordMemory final : public LateCallBase {
public:
	SlotMemory memory;

	explicit RecordMemory(const Object *p_machine) : LateCallBase(p_machine, "TWMachine condition memory") {}
	void call(const Variant **, int, Variant &, GDExtensionCallError &r_error) const override {
		r_error.error = GDEXTENSION_CALL_OK;
	}

	static RecordMemory *in(const Callable &p_held) {
		return p_held.is_custom() ? dynamic_cast<RecordMemory *>(p_held.get_custom()) : nullptr;
	}
};

// As scripts find it under the name "warned".
struct HasWarned {
	bool now = false;
};

// Null for one that answers by its own method, as a script may that extends another.
CompiledCheck own_check_of(const Object *p_condition, const TWMachineCondition *p_ours) {
	const KindRecord *kind = p_ours && !p_ours->has_own_check() ? p_ours->kind_record() : nullptr;
	kind = kind && kind->check ? kind : record_behind(p_condition);
	return kind ? kind->check : nullptr;
}

// Also that of a script or a class that the condition's extends.
CompiledCheck inherited_check_of(const Object *p_condition) {
	for (Ref<Script> script = p_condition->get_script(); script.is_valid(); script = script->get_base_script()) {
		if (const KindRecord *kind = record_of_front_script(script.ptr())) {
			return kind->check;
		}
	}
	const KindRecord *kind = record_of_class(p_condition->get_class());
	return kind ? kind->inherited_check() : nullptr;
}

} // namespace

bool Interpreter::ask(Object *p_condition, int32_t p_slot, SlotMemory *p_memory) {
	const Asking question(*this, p_memory, p_slot);
	TWMachineCondition *ours = as_class<TWMachineCondition>(p_condition);
	if (!read_variables(ours)) {
		return false;
	}
	const bool inverted = ours ? ours->get_invert() : p_condition->get(TW_NAME("invert")).booleanize();
	if (const CompiledCheck check = own_check_of(p_condition, ours)) {
		return check(machine, p_condition) != inverted;
	}
	if (ours) {
		return ours->check(machine->as_machine_node(), p_slot) != inverted;
	}
	return p_condition->call(TW_NAME("check"), machine, p_slot).booleanize() != inverted;
}

// Called by the condition's own check, mostly in the middle of ask(), whose memory it then uses.
bool Interpreter::ask_compiled(Object *p_condition, int32_t p_slot) {
	const CompiledCheck check = inherited_check_of(p_condition);
	if (!check) {
		return false;
	}
	if (condition_memory) {
		return check(machine, p_condition);
	}
	SlotMemory spare;
	SlotMemory *memory = machine->find_memory(p_slot);
	const Asking question(*this, memory ? memory : &spare, p_slot);
	return check(machine, p_condition);
}

bool TWMachineBase::ask(Object *condition, int32_t action_index) {
	SlotMemory spare;
	SlotMemory *memory = find_memory(action_index);
	return condition && AtWork(*interpreter)->ask(condition, action_index, memory ? memory : &spare);
}

bool TWMachineBase::ask_with(Object *condition, int32_t action_index, const Variant &record) {
	if (!condition || record.get_type() == Variant::NIL) {
		return ask(condition, action_index);
	}
	AtWork work(*interpreter);
	if (record.get_type() != Variant::DICTIONARY) {
		return work->ask(condition, action_index, nullptr);
	}
	Dictionary brought = record;
	Callable held = brought.get(TW_NAME("_remembered"), Callable());
	if (!RecordMemory::in(held)) {
		held = Callable(memnew(RecordMemory(this)));
		brought[TW_NAME("_remembered")] = held;
	}
	SlotMemory &memory = RecordMemory::in(held)->memory;
	// Only meanwhile, or the two would hold each other for ever.
	const Dictionary before = memory.get<Dictionary>();
	memory.get<Dictionary>() = unmoved(brought);
	const bool answer = work->ask(condition, action_index, &memory);
	memory.get<Dictionary>() = before;
	return answer;
}

bool TWMachineBase::ask_compiled(Object *condition, int32_t index) {
	return condition && AtWork(*interpreter)->ask_compiled(condition, index);
}

Dictionary TWMachineBase::condition_slot(int32_t index) {
	SlotMemory *memory = interpreter->condition_memory;
	return memory ? memory->get<Dictionary>() : Dictionary();
}

SlotMemory *TWMachineBase::find_condition_memory() const {
	return interpreter->condition_memory;
}

int32_t TWMachineBase::asking_slot() const {
	const SlotMemory *memory = interpreter->condition_memory;
	return memory && memory == find_memory(interpreter->asking_index) ? interpreter->asking_index : -1;
}

bool TWMachineBase::should_warn(Object *object, int32_t which) {
	if (interpreter->asking_index >= 0) {
		SlotMemory spare;
		SlotMemory &memory = interpreter->condition_memory ? *interpreter->condition_memory : spare;
		// A question that finds nothing to ask about comes here in every frame.
		if (std::exchange(memory.get<HasWarned>().now, true)) {
			return false;
		}
		Variant &told = memory.get<Dictionary>()[TW_NAME("warned")];
		return !std::exchange(told, true).booleanize();
	}
	const uint64_t cause = (object ? object->get_instance_id() : 0) * 31 + which;
	if (interpreter->warned.has(cause)) {
		return false;
	}
	interpreter->warned.insert(cause);
	return true;
}
