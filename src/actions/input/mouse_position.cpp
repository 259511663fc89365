/*
 * Puts up to three readings into variables: the pointer's place on the screen, the turn of the
 * wheel and the pointer's place in the game's world. For each one, read gives fill a variable name
 * and a function that looks the value up, and fill calls the function when it is needed. Nothing
 * is kept between runs.
 */
#include "base/physics_frame.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/pointer.hpp"

using namespace godot;

class TWMousePositionAction : public TWMachineAction {
	TW_KIND(TWMousePositionAction, TWMachineAction,
			"Put where the mouse pointer is into a variable. This gives a place in the game's world that other actions can use, such as Move To, Look At or Spawn. Works in 2D and in 3D. In a 3D game the place is the spot on whatever is under the pointer, or on flat ground where nothing is.")

	StringName store_in = "pointer";
	StringName store_on_screen_in;
	StringName store_wheel_in;
	double ground_height = 0.0;
	// A bit mask handed to the 3D lookup, where 1 is the first layer alone. The 2D lookup does not
	// use it.
	uint32_t layers = 1;

	TWMousePositionAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override { return vformat("%s = where the mouse points", store_in); }
	bool wants_physics_default() const override { return physics_runs_apart(); }
};

static Variant on_screen(const Work<TWMousePositionAction> &work) {
	return pointer_on_screen(work.machine->get_viewport());
}

static Variant wheel(const Work<TWMousePositionAction> &work) {
	return wheel_turned(work.tree());
}

// Relies on the check for a tree in fill, because a machine outside the tree has no viewport and
// the 3D branch calls a method on it.
static Variant in_the_world(const Work<TWMousePositionAction> &work) {
	Viewport *viewport = work.machine->get_viewport();
	Node *target = work.target();
	// The target decides between 2D and 3D, and the machine itself does when there is no target.
	return is_2d_game(target ? target : work.machine)
			? pointer_in_2d(viewport)
			: pointer_in_3d(viewport->get_camera_3d(), work->ground_height, work->layers);
}

// Only what a variable is named for is looked up, and no answer leaves it as it was. False once the state is left.
template <typename F>
static bool fill(const Work<TWMousePositionAction> &work, const StringName &variable, F look_up) {
	// An unnamed variable, a missing tree and a lookup without an answer all end as an empty
	// Variant, which counts as success. With no screen variable set, the wheel is still read.
	const Variant found = is_empty(variable) || !work.tree() ? Variant() : look_up(work);
	return holds_nothing(found) || work.store(variable, found);
}

static void read(Work<TWMousePositionAction> &work) {
	// The order matters once a store leads out of the state: the && then skips the readings after
	// it, so a state that was left writes nothing more.
	if (fill(work, work->store_on_screen_in, on_screen) && fill(work, work->store_wheel_in, wheel)) {
		fill(work, work->store_in, in_the_world);
	}
}

TW_DESCRIBE(TWMousePositionAction) {
	kind.does<read>();

	TW_SETTING(store_in,
			"The variable the place in the world goes into, with two numbers in a 2D game and three in a 3D one.");
	TW_SETTING(store_on_screen_in,
			"The variable the place on the screen goes into, in pixels from the top left. Empty stores nothing.");
	TW_SETTING(store_wheel_in,
			"The variable how far the wheel turned this frame goes into, in clicks. Up or away is positive, down or towards you negative, and 0 while it is still. A trackpad gives parts of a click. Empty stores nothing.");
	TW_SETTING(ground_height,
			"In a 3D game, how high the flat ground is that the pointer lands on where nothing is under it, in metres.");
	TW_SETTING(layers,
			"In a 3D game, which layers count as something under the pointer. World is walls, ground and anything you add yourself.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
}
