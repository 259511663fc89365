/*
 * Replaces chosen parts of a vector in a variable. set_parts() reads the vector as three numbers,
 * swaps in the parts ticked in a bit mask, and stores it back as the kind it was. The same mask
 * decides which settings and which pieces of the summary are shown.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWSetVectorComponentsAction : public TWMachineAction {
	TW_KIND(TWSetVectorComponentsAction, TWMachineAction,
			"Change the X, Y or Z of a Vector held in a variable and leave its other parts alone, such as a speed whose up and down is set to 0.")

	static constexpr int64_t X = 1, Y = 2, Z = 4;

	StringName variable_name;
	// A sum of the bits above: 5 is X and Z, and 0 changes nothing in a vector that exists.
	int64_t parts = X | Y | Z;
	double x = 0;
	double y = 0;
	double z = 0;

	String summary_default() const override {
		PackedStringArray changes;
		if (parts & X) {
			changes.push_back(vformat("X = %s", number(x)));
		}
		if (parts & Y) {
			changes.push_back(vformat("Y = %s", number(y)));
		}
		if (shows_z()) {
			changes.push_back(vformat("Z = %s", number(z)));
		}
		return changes.is_empty() ? vformat("Leave %s as it is", name_or(variable_name))
								  : vformat("%s: %s", name_or(variable_name), String(", ").join(changes));
	}
	PackedStringArray variables_written_default() const override { return those_set({ variable_name }); }

	// Used by both the summary and the Z setting, so the two agree on when Z matters.
	bool shows_z() const { return (parts & Z) && !shown_on_2d(this); }

	TW_PLAIN_WARNING(_warn_nothing_picked,
			"Set Vector Components on {machine}: no variable is picked, so nothing was changed. Pick a Vector variable under Variable Name.")
	TW_PLAIN_WARNING_OF(_warn_not_a_vector, const Variant &now,
			"Set Vector Components on {machine}: {variable} holds {held}, not a Vector, so it was left as it was. Pick a Vector2 or Vector3 variable under Variable Name.",
			{ "variable", variable_name }, { "held", kind_in_words(now) })
};

static void set_parts(Work<TWSetVectorComponentsAction> &work) {
	if (is_empty(work->variable_name)) {
		return TW_WARN(work, _warn_nothing_picked);
	}
	const Variant held = work.variable(work->variable_name);
	// A variable with nothing in it is not a mistake here. It is made as a new vector below.
	const bool is_new = holds_nothing(held);
	if (!is_new && !is_vector(held)) {
		return TW_WARN(work, _warn_not_a_vector, held);
	}
	const Vector3 was = as_vector3(held);
	// With only Y ticked and y at 0, (3, 4, 5) becomes (3, 0, 5).
	const Vector3 now(work->parts & work->X ? work->x : was.x, work->parts & work->Y ? work->y : was.y,
			work->parts & work->Z ? work->z : was.z);
	// Only a new vector goes by the machine's parent. One that exists stays Vector2 or Vector3,
	// whatever the scene is.
	const bool in_2d = is_new ? is_2d(work.machine->get_parent()) : is_vector2(held);
	// A Vector2 drops Z here, so a ticked Z does nothing to it.
	work.store(work->variable_name, in_2d ? Variant(Vector2(now.x, now.y)) : Variant(now));
}

TW_DESCRIBE(TWSetVectorComponentsAction) {
	kind.script("set_vector_parts");
	kind.key("set_vector_components");
	kind.does<set_parts>();

	TW_SETTING(variable_name, "The variable that holds the Vector. It is made for you if it does not exist yet.");
	// The editor gives these names the values 1, 2 and 4 in turn, so their order must match the
	// constants X, Y and Z.
	TW_SETTING(parts, "Which parts are set.").hint(PROPERTY_HINT_FLAGS, "X,Y,Z");
	TW_SETTING(x, "The new X.").shown_when([](const self_type &set) { return bool(set.parts & X); });
	TW_SETTING(y, "The new Y.").shown_when([](const self_type &set) { return bool(set.parts & Y); });
	TW_SETTING(z, "The new Z, in a 3D game.").shown_when(&self_type::shows_z);

	BIND_CONSTANT(X);
	BIND_CONSTANT(Y);
	BIND_CONSTANT(Z);
}
