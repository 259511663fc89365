#include "design/walk.hpp"
#include "kind/kind.hpp"
#include "machine/timed_stats.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/marks.hpp"
#include "toolbox/variables/shared.hpp"

using namespace godot;

enum { NO_TEMPLATE, NO_TARGET };

static String name_of(const Ref<TWMachineTemplate> &design) {
	return design->get_path().get_file().get_basename();
}

class TWRunTemplateAction : public TWMachineAction {
	TW_KIND(TWRunTemplateAction, TWMachineAction,
			"Run another template inside this state, on the same node, for as long as the state runs. Build a behaviour once, such as \"open a door\" or \"take a hit\", and use it from many templates. The state carries on once the other template reaches a state marked as an end state, or when it sends the Done event, and leaving the state stops it. Variables named below are handed to it as it starts and taken back when it ends.")

	Ref<TWMachineTemplate> design;
	TypedArray<StringName> shared_variables;
	StringName done_event = "Done";

	struct Memory {
		HeldNode inner;
		// Those that both machines know as global are common to them anyway.
		TypedArray<StringName> shared;
		// The shared variables as both machines know them, less those that the inner one has set since.
		Dictionary handed;
		bool is_done = false;
	};

	String summary_default() const override {
		if (design.is_null()) {
			return "Pick a template to run";
		}
		const String shown = design->get_display_name();
		return vformat("Run %s", shown.is_empty() ? name_of(design) : shown);
	}

	TW_WARNING(_warn_run_template, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Run Template on {machine} has no Template picked, so nothing runs and the state carries on at once. Pick the template to run.",
			"Run Template on {machine}: this Machine has no node to work on, so {template} has nothing to run on and the state carries on at once.",
		};
		const String shown = design.is_valid() ? design->get_display_name() : String();
		report_warning(warnings, which, m, index, { { "template", name_or(shown, "the template") } });
	}

	using SeenDesigns = HashSet<const TWMachineTemplate *>;
	// Whether a template has this action, or runs one that does.
	bool is_run_by(const Ref<TWMachineTemplate> &other, SeenDesigns &seen) const {
		if (other.is_null() || seen.has(other.ptr())) {
			return false;
		}
		seen.insert(other.ptr());
		bool found = false;
		each<TWMachineState>(other->all_states(), [&](const TWMachineState *state) {
			each<TWRunTemplateAction>(state->peek_actions(), [&](const TWRunTemplateAction *action) {
				found = found || action == this || is_run_by(action->design, seen);
			});
		});
		return found;
	}
	// The engine saves files that need each other, but doesn't load them.
	void warn_of_circle() {
		SeenDesigns seen;
		if (Engine::get_singleton()->is_editor_hint() && is_run_by(design, seen)) {
			report_warning(
					"Run Template: {template} leads back to the template that this action is in. Godot saves such a circle but can't open it again, nor a scene that uses it. Pick another template.",
					nullptr,
					{ { "template", name_or(design->get_display_name(), name_or(name_of(design), "the template")) } });
		}
	}
};

static void hand_over(const Work<TWRunTemplateAction> &work, TWMachine *inner) {
	Dictionary lent;
	const Array inner_variables = work->design->get_variables();
	for (const Variant &name : Array(work->shared_variables)) {
		if (shares(work.machine, name) && TWMachine::_is_global_in(inner_variables, name)) {
			continue;
		}
		work.own().shared.push_back(name);
		if (work.has_variable(name)) {
			lent[name] = work.variable(name);
		}
		if (const Variant made_of = held_parts(work.machine, name)) {
			lent[parts_of(name)] = made_of;
		}
	}
	work.own().handed = own_copy(lent);
	inner->get_handed_values().merge(own_copy(lent), true);
}

// Others may have changed the variable since. A number gets what the inner machine has added to it or taken away.
static Variant changed_too(const Variant &here, const Variant &handed, const Variant &inner) {
	if (same_value(here, handed) || !is_int_or_float(here) || !is_int_or_float(handed) || !is_int_or_float(inner)) {
		return inner;
	}
	const bool is_whole = here.get_type() == Variant::INT && inner.get_type() == Variant::INT;
	return is_whole ? Variant(int64_t(here) + int64_t(inner) - to_whole(handed))
					: Variant(double(here) + double(inner) - double(handed));
}

// What the inner machine has changed comes back when the template is done or when its state is left, whichever is
// first. If this machine runs as a template itself, it also does when that is done. False once no more is to come.
static bool take_back(Work<TWRunTemplateAction> &work, bool is_done) {
	const HeldNode held = work.own().inner;
	TWMachine *inner = Object::cast_to<TWMachine>(held.get());
	if (!inner || work.own().is_done) {
		return false;
	}
	work.own().is_done = is_done;
	inner->have_parts_give_back();
	Dictionary handed = work.own().handed;
	const Dictionary lent = handed.duplicate();
	const Array names = work.own().shared;
	Dictionary changed;
	for (const Variant &name : names) {
		if (!held.get() || !inner->has_value(name)) {
			continue;
		}
		const Variant value = own_copy(inner->get_value(name));
		if (const Variant made_of = held_parts(inner, name)) {
			handed[parts_of(name)] = own_copy(made_of);
		} else if (!handed.has(name) || !same_value(value, handed[name])) {
			changed[name] = changed_too(work.variable(name), handed.get(name, Variant()), value);
		}
		take_over_boosts(work.machine, inner, name);
		handed[name] = own_copy(value);
	}
	// Twice, as one may be the limit of another that comes before it. From here on the machine may be gone.
	for (int round = 0; round < 2; round++) {
		for (const Variant &name : changed.keys()) {
			if (work.machine_exists() && (round == 0 || !same_value(work.variable(name), changed[name]))) {
				lent.has(name) ? work.machine->set_value(name, changed[name])
							   : work.machine->replace_value(name, changed[name]);
			}
		}
	}
	for (const Variant &name : names) {
		if (work.machine_exists() && held.get() && held_parts(inner, name)) {
			addon::stats.call(TW_NAME("take_back"), work.machine, name, inner, lent);
		}
	}
	return true;
}

static bool has_ended(const TWMachine *inner) {
	const Array chain = inner->active_chain();
	const TWMachineState *outermost = chain.is_empty() ? nullptr : Object::cast_to<TWMachineState>(object_in(chain[0]));
	return outermost && outermost->get_is_end_state();
}

// Both signals come from within the inner machine, so what follows waits until it is at rest.
static void listen(const Work<TWRunTemplateAction> &work, TWMachine *inner) {
	const Callable done = work.later("Run Template: done", [](Work<TWRunTemplateAction> &late, const LateArguments &) {
		if (take_back(late, true)) {
			late.finish();
		}
	});
	inner->connect("state_changed",
			late_call(inner, "Run Template: state changed", [done](TWMachine *changed, const LateArguments &) {
				if (has_ended(changed)) {
					done.call_deferred();
				}
			}));
	// One that leads on within the template isn't meant for whoever runs it.
	inner->connect("event_sent",
			work.later("Run Template: event sent",
					[done, inner](Work<TWRunTemplateAction> &late, const LateArguments &arguments) {
						const StringName event = arguments[0];
						if (!is_empty(event) && is_same(late->done_event, event) && !inner->reacts_to(event)) {
							done.call_deferred();
						}
					}));
}

static void start(Work<TWRunTemplateAction> &work) {
	const Ref<TWMachineTemplate> design = work->design;
	Node *target = work.target();
	Node *holder = work.machine->get_parent();
	if (design.is_null() || !target || !holder) {
		return TW_GIVE_UP(work, _warn_run_template, design.is_valid() ? NO_TARGET : NO_TEMPLATE);
	}
	const String name = name_of(design);
	TWMachine *inner = memnew(TWMachine);
	inner->set_name("Running" + (name.is_empty() ? String("Template") : name.to_pascal_case()));
	inner->set_template(design);
	inner->set_autostart(false);
	inner->set_target_path(NodePath("../" + String(holder->get_path_to(target))));
	hand_over(work, inner);
	listen(work, inner);
	work.own().inner = HeldNode(inner);
	work.machine->add_part(inner,
			work.later("Run Template: give back",
					[](Work<TWRunTemplateAction> &late, const LateArguments &) { take_back(late, false); }),
			work.own().handed, work->done_event);
	add_child_safely(work.machine, holder, inner, [](TWMachine *joined) {
		free_copies_of(joined);
		joined->start();
	});
}

static void stop(Work<TWRunTemplateAction> &work) {
	TWMachine *inner = Object::cast_to<TWMachine>(work.own().inner.get());
	if (!inner) {
		return;
	}
	// It leaves its name to the next one, as a saved game knows it by that.
	inner->set_name("Ended");
	// In this order: what it does as it stops may free it, and counts too.
	inner->queue_free();
	work.machine->remove_part(inner);
	inner->stop();
	take_back(work, true);
}

TW_DESCRIBE(TWRunTemplateAction) {
	kind.enter<start>();
	kind.exit<stop>();

	kind.setting<&self_type::design, &self_type::warn_of_circle>("template", "The template to run.");
	TW_SETTING(shared_variables,
			"Variables this machine hands to the other template as it starts, and takes back from it when it ends, by the same names in both.");
	TW_SETTING(done_event,
			"An event the other template sends to say it is done, as well as reaching an end state. Empty waits for an end state only.");
}
