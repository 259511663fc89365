/*
 * Checks that TWRepeatAction leaves a count of infinity or 1e19, beyond a signed 64-bit integer,
 * unchanged.
 */
#include "support/designs.hpp"
#include "support/test.hpp"

using namespace godot;

TEST("A loop whose count of rounds is too big for a whole number is done") {
	for (const double rounds : { Math::INF, 1e19 }) {
		Node *machine =
				test::doing("TWRepeatAction", { { "start_again_when_done", false } }, { { "repeat step", rounds } });
		CHECK_EQ(test::value_in(machine, "repeat step"), Variant(rounds));
	}
}
