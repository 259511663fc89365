/*
 * Works out a written formula against a machine's variables and stores the answer in one of them.
 * The parsed formula is kept in `meaning` between runs. From it comes a reading that depends on
 * which names are variables of the machine at hand, and running that reading fetches and changes
 * variables through two callbacks. Entering the state and the later updates share work_out and
 * differ only in where delta comes from. answer_with takes the same path over a design's default
 * values, with no machine at all.
 */
#include "formula.hpp"

#include "design/walk.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWExpressionAction : public TWMachineAction {
	TW_KIND(TWExpressionAction, TWMachineAction,
			"Work out a formula and keep the answer in a variable, for example speed * 2 + boost, clamp(health - damage, 0, 100) or (target - here).normalized() * speed. Write the machine's variables by their names. For the everyday sums Math, Vector and Set Variable do the same one step at a time, but a formula says it in one line. Angles are in degrees with sine(), cosine(), tangent() and angle_of(x, y). Godot's own sin() and cos() also work and take radians. Numbers, Vectors (Vector2(1, 2), Vector3(0, 1, 0)), true and false, text in quotes, and Godot's functions such as min, max, clamp, lerp, abs, floor, round and randf_range can all be used.")

	String formula;
	StringName store_in;

	// What the formula says, until there is another.
	mutable std::shared_ptr<Formula> meaning;
	// Handed to the formula setting below. work_out asks for a new Formula only while `meaning` is
	// empty, so without this reset an edited formula would go on giving the old one's answers.
	void forget_meaning() { meaning.reset(); }

	String summary_default() const override {
		return vformat("%s = %s", name_or(store_in), formula.strip_edges().is_empty() ? not_picked() : formula);
	}
	// Reads the names from a Formula of its own, so it works without a machine and leaves
	// `meaning` alone.
	PackedStringArray variables_read_default() const override { return Formula(formula).names_read(); }
	PackedStringArray variables_written_default() const override { return those_set({ store_in }); }

	// What it would give in a machine that has just started.
	TW_BOUND(Variant, answer_with, const Ref<TWMachineTemplate> &design) const;

	TW_BOUND(static PackedStringArray, braced_names, const String &text) { return braced_names_in(text); }
	TW_BOUND(static String, plain_formula, const String &text) { return plain_formula_of(text); }
	TW_BOUND(static PackedStringArray, names_used, const String &text) { return bare_names_in(text); }
	TW_BOUND(static String, error_in, const String &text, const PackedStringArray &names) {
		return error_in_formula(text, names);
	}

	TW_PLAIN_WARNING(_warn_no_formula,
			"Expression on {machine} has no formula to work out, so nothing changed. Write one beside Formula, such as speed * 2.")
	TW_PLAIN_WARNING(_warn_no_store,
			"Expression on {machine}: no variable is picked to put the answer in, so it was lost. Pick one beside Store In.")
	TW_PLAIN_WARNING_OF(_warn_cannot_read, const String &wrong,
			"Expression on {machine} cannot read its formula \"{formula}\": {wrong}", { "formula", formula },
			{ "wrong", wrong })
	TW_PLAIN_WARNING_OF(_warn_could_not, const String &error,
			"Expression on {machine} could not work out \"{formula}\": {error}", { "formula", formula },
			{ "error", error })
	TW_WARNING(_warn_wrong_kind, TWMachineBase *m, int32_t index, const Variant &answer, const Variant &now) {
		report_warning(
				"Expression on {machine}: \"{formula}\" gives {answer}, and {variable} holds {held}, so it was not changed. Make the formula give {held}, or store it in a variable of that kind.",
				m, index,
				{ { "formula", formula }, { "answer", kind_in_words(answer) }, { "variable", store_in },
						{ "held", kind_in_words(now) } });
	}
};

// Gives a null Variant for a missing design, a blank formula, one that cannot be read and one that
// fails while running. The caller cannot tell these apart.
Variant TWExpressionAction::answer_with(const Ref<TWMachineTemplate> &design) const {
	const std::shared_ptr<Formula> known = Formula::of(formula);
	if (design.is_null() || known->is_blank()) {
		return Variant();
	}
	NameMap<Variant> starting;
	each<TWMachineVariable>(design->get_variables(), [&](const TWMachineVariable *variable) {
		starting[variable->peek_variable_name()] = variable->get_default_value();
	});
	// Which names count as variables decides how the formula is read, so the map of starting
	// values has to be filled before this.
	const Formula::Reading &reading = known->reading_for([&](const StringName &name) { return starting.has(name); });
	const auto value_of = [&](const StringName &name) { return starting[name]; };
	// Whatever the formula would change is dropped, so asking for an answer leaves the design as
	// it is.
	const auto write = [](const StringName &, const Variant &) {};
	Variant answer;
	// No frame is running here, so a sixtieth of a second serves as delta: speed * delta with
	// speed at 120 gives 2. After a failed run `answer` holds the error text, which must not pass
	// for a result.
	return reading.expression.is_valid() && reading.run(value_of, write, 1.0 / 60, answer) ? answer : Variant();
}

static void work_out(Work<TWExpressionAction> &work, double delta) {
	if (!work->meaning) {
		work->meaning = Formula::of(work->formula);
	}
	// Holding a share of its own keeps the Formula alive to the end of this call, even if
	// `meaning` is reset while the formula runs and writes variables.
	const std::shared_ptr<Formula> formula = work->meaning;
	if (formula->is_blank()) {
		return TW_WARN(work, _warn_no_formula);
	}
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_no_store);
	}
	const Formula::Reading &reading =
			formula->reading_for([&](const StringName &name) { return work.has_variable(name); });
	if (reading.expression.is_null()) {
		return TW_WARN(work, _warn_cannot_read, reading.error);
	}
	const auto value_of = [&](const StringName &name) { return work.variable(name); };
	const auto write = [&](const StringName &name, const Variant &changed) { work.store(name, changed); };
	Variant answer;
	// The same Variant carries the answer on success and the error text on failure, which is why
	// the warning turns it into a String.
	if (!reading.run(value_of, write, delta, answer)) {
		TW_WARN(work, _warn_could_not, String(answer));
	} else if (!work.store_fitted(work->store_in, answer, reading.variables.has(work->store_in))) {
		// The answer was refused. The variable is read again so that the warning can name the kind
		// it holds beside the kind the formula gave.
		TW_WARN(work, _warn_wrong_kind, answer, work.variable(work->store_in));
	}
}

// `delta` means something on entering too.
static void start(Work<TWExpressionAction> &work) {
	const TWMachineBase &machine = *work.machine;
	const TWMachine *node = work.machine->as_machine_node();
	// A machine that ticks with physics gets the physics step, so delta on entering matches that
	// of its later updates. A machine that is not a node counts as ticking with the frames.
	work_out(work,
			node && node->get_physics_tick() ? machine.get_physics_process_delta_time()
											 : machine.get_process_delta_time());
}

TW_DESCRIBE(TWExpressionAction) {
	kind.script("calculate");
	kind.does<work_out>();
	kind.enter<Kind<self_type>::do_first<start>>();

	TW_SETTING(formula,
			"The formula. A variable is written by its name, or in braces as Set Text writes them, like {time left}. A name with a space in it needs the braces.",
			&self_type::forget_meaning);
	TW_SETTING(store_in, "The variable the answer goes into.");
}
