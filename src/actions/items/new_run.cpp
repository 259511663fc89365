/*
 * Passes the request for a new run to the items add-on in a single call; the action has no
 * settings and keeps no state of its own.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWNewRunAction : public TWMachineAction {
	TW_KIND(TWNewRunAction, TWMachineAction,
			"Start a new run, in which every item can turn up again and none is held. Items ever found stay found.")

	String summary_default() const override { return "Start a new run of items"; }
};

static void new_run(Work<TWNewRunAction> &work) {
	addon::items.call(TW_NAME("new_run"));
}

TW_DESCRIBE(TWNewRunAction) {
	kind.does_once<new_run>();
}
