#pragma once

namespace godot {

class TWMachineBase;

// A machine that starts again begins with the values of its design. Whoever has changed one for a while only takes that
// back first:
//     static const BeforeStart with_boosts(&end_boosts);
class BeforeStart {
public:
	using TakeBack = void (*)(TWMachineBase *machine);

	explicit BeforeStart(TakeBack p_take_back) : take_back(p_take_back), next(first) { first = this; }

	static void take_all_back(TWMachineBase *p_machine) {
		for (const BeforeStart *one = first; one; one = one->next) {
			one->take_back(p_machine);
		}
	}

private:
	const TakeBack take_back;
	const BeforeStart *const next;

	static inline const BeforeStart *first = nullptr;
};

} // namespace godot
