#include "kind/kind.hpp"

namespace godot {

class TWNewRunAction : public TWMachineAction {
	TW_KIND(TWNewRunAction, TWMachineAction)

public:
	String summary_default() const override { return "Start a new run of items"; }
};

static void new_run(Work<TWNewRunAction> &work) {
	addon::items.call(TW_NAME("new_run"));
}

TW_DESCRIBE(TWNewRunAction) {
	kind.category("items");
	kind.help("Start a new run, in which every item can turn up again and none is held. Items ever found stay found.");
	kind.does_once<new_run>();
}

} // namespace godot
