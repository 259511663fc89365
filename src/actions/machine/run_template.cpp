#include "kind/kind.hpp"
#include "toolbox/nodes/add_child.hpp"

namespace godot {

enum { NO_TEMPLATE, NO_TARGET };

class TWRunTemplateAction : public TWMachineAction {
	TW_KIND(TWRunTemplateAction, TWMachineAction)

public:
	Ref<TWMachineTemplate> design;
	TypedArray<StringName> shared_variables;
	StringName done_event = "Done";

	struct Memory {
		HeldNode inner;
		bool is_done = false;
	};

	String summary_default() const override;
	bool uses_run_mode_default() const override { return false; }

	void _warn_run_template(TWMachineBase *m, int32_t index, int32_t which) const {
		static constexpr Warning warnings[] = {
			{ NO_TEMPLATE,
					"Run Template on {machine} has no Template picked, so nothing runs and the state carries on at once. Pick the template to run." },
			{ NO_TARGET,
					"Run Template on {machine}: this Machine has no node to work on, so {template} has nothing to run on and the state carries on at once." },
		};
		const String shown = design.is_valid() ? design->get_display_name() : String();
		report_warning(warnings, which, m, index, { { "template", name_or(shown, "the template") } });
	}
};

static String name_of(const Ref<TWMachineTemplate> &design) {
	return design->get_path().get_file().get_basename();
}

String TWRunTemplateAction::summary_default() const {
	if (design.is_null()) {
		return "Pick a template to run";
	}
	const String shown = design->get_display_name();
	return vformat("Run %s", shown.is_empty() ? name_of(design) : shown);
}

static void hand_over(const Work<TWRunTemplateAction> &work, TWMachine *inner) {
	Dictionary handed = inner->get_handed_values();
	const TypedArray<StringName> names = work->shared_variables;
	for (int64_t i = 0; i < names.size(); i++) {
		if (work.has_variable(names[i])) {
			handed[names[i]] = own_copy(work.variable(names[i]));
		}
	}
}

// The variables come back once, when the template is done or when its state is left, whichever is first. True then.
static bool take_back(Work<TWRunTemplateAction> &work) {
	auto &own = work.own();
	const TWMachine *inner = Object::cast_to<TWMachine>(own.inner.get());
	if (!inner || std::exchange(own.is_done, true)) {
		return false;
	}
	Dictionary taken;
	for (const Variant &name : Array(work->shared_variables)) {
		if (inner->has_value(name)) {
			taken[name] = own_copy(inner->get_value(name));
		}
	}
	// From here on the inner machine may be gone, and so may the outer one.
	for (const Variant &name : taken.keys()) {
		work.store(name, taken[name]);
	}
	return true;
}

// Both signals come from within the inner machine, so what follows waits until it is at rest.
static void listen(const Work<TWRunTemplateAction> &work, TWMachine *inner) {
	const Callable done = work.later("Run Template: done", [](Work<TWRunTemplateAction> &late, const LateArguments &) {
		if (take_back(late)) {
			late.finish();
		}
	});
	inner->connect("state_changed",
			work.later(
					"Run Template: state changed", [done](Work<TWRunTemplateAction> &, const LateArguments &arguments) {
						const TWMachineState *now =
								Object::cast_to<TWMachineState>(arguments[1].get_validated_object());
						if (now && now->get_is_end_state()) {
							done.call_deferred();
						}
					}));
	inner->connect("event_sent",
			work.later("Run Template: event sent",
					[done](Work<TWRunTemplateAction> &late, const LateArguments &arguments) {
						if (!late->done_event.is_empty() && late->done_event == StringName(arguments[0])) {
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
	add_child_safely(work.machine, holder, inner, [](TWMachine *joined) { joined->start(); });
}

static void stop(Work<TWRunTemplateAction> &work) {
	const HeldNode held = work.own().inner;
	take_back(work);
	if (TWMachine *inner = Object::cast_to<TWMachine>(held.get())) {
		// In this order: what it does as it stops may free it.
		inner->queue_free();
		inner->stop();
	}
}

TW_DESCRIBE(TWRunTemplateAction) {
	kind.category("machine");
	kind.help(
			"Run another template inside this state, on the same node, for as long as the state runs. Build a behaviour once, such as \"open a door\" or \"take a hit\", and use it from many templates. The state carries on once the other template reaches a state marked as an end state, or when it sends the Done event, and leaving the state stops it. Variables named below are handed to it as it starts and taken back when it ends.");
	kind.enter<start>();
	kind.exit<stop>();

	kind.setting<&self_type::design>("template").help("The template to run.");
	TW_SETTING(shared_variables)
			.help("Variables this machine hands to the other template as it starts, and takes back from it when it ends, by the same names in both.");
	TW_SETTING(done_event)
			.help("An event the other template sends to say it is done, as well as reaching an end state. Empty waits for an end state only.");

	TW_WARNING(_warn_run_template, "which");
}

} // namespace godot
