/*
 * Offers a player the nearest thing that can be used, and passes the key press on to that thing's
 * machines. offer does the work on entering and again in each update: it finds the thing, notes it
 * in store_in when it changes, shows the prompt and then looks at the key. Storing and showing can
 * set off other code, so the thing is looked up again between these steps. A separate listener on
 * process_frame hides the prompt while the player is held still, and leaving the state takes
 * everything down.
 */
#include "kind/kind.hpp"
#include "prompt.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/nodes/groups.hpp"
#include "toolbox/nodes/signals.hpp"

using namespace godot;

// These are indexes into the warnings of _warn_interaction, so both must keep the same order.
enum { NO_CHARACTER, NO_GROUP, NO_LABEL };

class TWInteractionAction : public TWMachineAction {
	TW_KIND(TWInteractionAction, TWMachineAction,
			"Let the player use things by walking up to them and pressing a key, such as a chest, a lever or a shopkeeper. It shows a prompt for the nearest one in reach, and the key sends that thing's own machine an event. Only what has a way out on that event just now is offered, so a chest that is open stops asking. One action on the player takes the place of an area, a hint and a key on every chest.")

	StringName usable_group = "usable";
	double reach = 2.0;
	StringName input_action = "Key: E or Pad: Top Button (Y / Triangle)";
	StringName used_event = "USED";
	String prompt = "to use";
	NodePath prompt_path;
	StringName store_in;

	// near is optional so that "not looked yet" differs from 0. The first look is then news even
	// with nothing in reach, and empties store_in.
	struct Memory {
		// Within reach, 0 for nothing.
		std::optional<uint64_t> near;
		// Whether the machine was held still at the last process_frame, so that the prompt is
		// hidden once, on the change.
		bool was_held = false;
		HeldNode floating_prompt;
	};

	TWInteractionAction() { set_run_mode(EVERY_FRAME); }

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override {
		if (usable_group.is_empty()) {
			return "Pick what can be used";
		}
		return vformat("Use the nearest %s in reach with %s, sending %s", usable_group, name_or(input_action),
				name_or(used_event));
	}
	bool works_after_finishing_default() const override { return true; }
	TypedArray<StringName> optional_names_default() const override { return Array::make(TW_NAME("store_in")); }

	TW_WARNING(_warn_interaction, TWMachineBase *m, int32_t index, int32_t which, Node *body) {
		static constexpr Warning warnings[] = {
			"Interaction on {machine} needs a 2D or 3D character to reach from, and {body} is neither.",
			"Interaction on {machine}: nothing is picked under Usable Group, so there is nothing to use. Pick the things that can be used, such as the chests.",
			"Interaction on {machine}: there is no Label at Prompt to show the prompt in. Pick a Label, or leave Prompt empty for words floating over what is in reach.",
		};
		// A number that isn't one of the first two is taken as NO_LABEL, which keeps the index
		// inside the table.
		report_warning(warnings, is_any_of(which, NO_CHARACTER, NO_GROUP) ? which : NO_LABEL, m, index,
				{ { "body", body ? Variant(body) : Variant("nothing") } });
	}
	TW_BOUND(void, _warn_no_machine, TWMachineBase *m, Node *thing) const {
		if (thing) {
			report_warning(
					"Interaction on {machine}: {thing} is in {group} but has no machine, so pressing {key} cannot tell it it was used. Give it a machine with a way out on {event}.",
					m, vformat("used without a machine:%d", thing->get_instance_id()),
					{ { "thing", thing }, { "group", usable_group },
							{ "key", addon::input.call(TW_NAME("key_name"), input_action) }, { "event", used_event } });
		}
	}
};

// What is on offer.

static bool is_in_sight(const Node *thing) {
	const Node3D *solid = as_class<Node3D>(thing);
	// is_2d has to come first, as the cast after it checks nothing itself. What is neither 2D nor
	// 3D is never in sight.
	return solid ? solid->is_visible_in_tree()
				 : is_2d(thing) && static_cast<const CanvasItem *>(thing)->is_visible_in_tree();
}

// Leaves out the player, what the player carries, and whatever the player is inside of, such as
// the room.
static bool belong_together(Node *body, Node *thing) {
	return is_or_holds(body, thing) || thing->is_ancestor_of(body);
}

static bool any_reacts(const Machines &machines, const StringName &event) {
	for (const MachineHandle &machine : machines) {
		// With no event named nothing can react, so nothing is offered.
		if (!is_empty(event) && machine.get()->reacts_to(event)) {
			return true;
		}
	}
	return false;
}

static Node *nearest_usable(const Work<TWInteractionAction> &work, Node *body) {
	Node *nearest = nullptr;
	double nearest_yet = Math::INF;
	each_in_group(body->is_inside_tree() ? work.tree() : nullptr, work->usable_group, [&](Node *thing) {
		const double distance = distance_between(body, thing);
		// With a reach of 2, a thing exactly 2 away still counts. Of two at the same distance, the
		// one that comes first in the group wins.
		if (distance > work->reach || distance >= nearest_yet || !is_in_sight(thing) || belong_together(body, thing)) {
			return;
		}
		const Machines machines = TWMachine::machines_of_or_above(thing);
		if (machines.is_empty()) {
			// Asked with the thing's own id, so that the warning is about this thing and not about
			// the action as a whole.
			if (work.machine->should_warn(work.holder, int32_t(thing->get_instance_id()))) {
				TW_CALL(work, _warn_no_machine, work.machine, thing);
			}
		} else if (any_reacts(machines, work->used_event)) {
			// A chest that is open already has no way out on being used, and stops asking to be.
			nearest = thing;
			// Moved only for a thing that reacts. An open chest at 1.0 therefore doesn't hide a
			// closed one at 1.8.
			nearest_yet = distance;
		}
	});
	return nearest;
}

// False once writing the variable has ended the state.
static bool note_offer(const Work<TWInteractionAction> &work, Node *thing) {
	const uint64_t id = thing ? thing->get_instance_id() : 0;
	// The variable is written only when the thing has changed, so whoever watches it isn't called
	// in every frame.
	return !is_news(work.own().near, id) || work.store(work->store_in, thing ? Variant(thing) : Variant());
}

static Node *picked_label(const Work<TWInteractionAction> &work) {
	// Null both when no path is set and when the node there can't show a prompt. show_prompt tells
	// the two apart by the path, and warns about the second.
	Node *label = work->prompt_path.is_empty() ? nullptr : work.node(work->prompt_path);
	return can_show_prompt(label) ? label : nullptr;
}

static void show_prompt(const Work<TWInteractionAction> &work, Node *thing) {
	Node *label = picked_label(work);
	const Node *shown_by = label && label->is_inside_tree() ? label : work.machine;
	const String text =
			thing ? prompt_text(shown_by, work->input_action, work->prompt, thing, work->used_event) : String();
	if (label) {
		// With nothing in reach the label is only hidden, and keeps its last words until the next
		// offer.
		if (thing) {
			label->set(TW_NAME("text"), text);
		}
		label->set(TW_NAME("visible"), thing != nullptr);
	} else if (!work->prompt_path.is_empty()) {
		TW_WARN(work, _warn_interaction, NO_LABEL, nullptr);
	} else if (thing) {
		float_prompt(work.machine, work.own().floating_prompt, thing, text);
	} else {
		hide_floating_prompt(work.own().floating_prompt);
	}
}

static void use_if_pressed(const Work<TWInteractionAction> &work, Node *thing) {
	if (input_just_pressed(work.machine, work->input_action)) {
		// The press is used up before the event goes out, so that what the event sets off doesn't
		// come upon it unused.
		use_press(work.machine, work->input_action);
		Node *user = work.target();
		work.send_to(TWMachine::machines_of_or_above(thing), work->used_event, user, user);
	}
}

static void offer(Work<TWInteractionAction> &work) {
	Node *body = work.target();
	if (!as_class<Node2D>(body) && !as_class<Node3D>(body)) {
		return TW_WARN(work, _warn_interaction, NO_CHARACTER, body);
	}
	if (is_empty(work->usable_group)) {
		return TW_WARN(work, _warn_interaction, NO_GROUP, nullptr);
	}
	// Whoever watches the variable or the label may take the thing away.
	const Variant offered = nearest_usable(work, body);
	// Called anew before each step, as a pointer kept from an earlier one might be to a node that
	// is gone.
	const auto thing = [&] {
		Node *node = as_node(offered);
		return node && node->is_inside_tree() && work.tree() ? node : nullptr;
	};
	// The state has ended, so its exit is due or done. Showing the prompt now could put it back up
	// with nobody to remove it.
	if (!note_offer(work, thing())) {
		return;
	}
	show_prompt(work, thing());
	// Showing the prompt may have ended the state as well, so that is checked before the key.
	if (Node *usable = thing(); usable && work.still_here()) {
		use_if_pressed(work, usable);
	}
}

// A player who is held still, as in a dialogue, gets no frames in which to take the words away, and nothing can be
// used.
static void hush_when_held(Work<TWInteractionAction> &work, const LateArguments &) {
	const SceneTree *tree = work.tree();
	// A paused tree doesn't count as being held, so a pause leaves the prompt as it is.
	const bool is_held = tree && !tree->is_paused() && !goes_on(work.machine);
	// Acts only on the change from free to held. Nothing has to be undone afterwards, as offer
	// shows the prompt again in the next update.
	if (!std::exchange(work.own().was_held, is_held) && is_held) {
		show_prompt(work, nullptr);
	}
}

static void start(Work<TWInteractionAction> &work) {
	work.machine->hear_player();
	if (SceneTree *tree = work.tree()) {
		// The tree's own signal is used because updates stop while the machine is held, which is
		// just when the prompt has to go.
		listen(work, tree, TW_NAME("process_frame"), "Interaction: held still", hush_when_held);
	}
	// Offers at once, without waiting for the first update.
	offer(work);
}

static void go_on(Work<TWInteractionAction> &work, double) {
	// offer still runs in the update that finishes the action.
	work.finish_if_once();
	offer(work);
}

// The listener goes first, so that it can't touch the prompt after this. The floating prompt is
// removed for good here, while show_prompt merely hides it between offers; a picked label belongs
// to the scene and is just made invisible.
static void take_prompt_down(Work<TWInteractionAction> &work) {
	stop_listening(work);
	remove_floating_prompt(work.own().floating_prompt);
	if (Node *label = picked_label(work)) {
		label->set(TW_NAME("visible"), false);
	}
}

TW_DESCRIBE(TWInteractionAction) {
	kind.enter<start>();
	kind.update<go_on>();
	kind.exit<take_prompt_down>();

	TW_SETTING(usable_group, "What can be used. Pick them in the scene, such as the chests, levers and doors.");
	TW_SETTING(reach,
			"How near something must be to be used, from the middle of the player to its middle, in metres in 3D and pixels in 2D.")
			.metres();
	TW_SETTING(input_action, "The key or button that uses it.");
	TW_SETTING(used_event,
			"The event sent to what is used, carrying who used it. A chest opens on USED, as it does when it is clicked on with Click To Move.");
	TW_SETTING(prompt,
			"The words after the key in the prompt, as in E to use. A thing whose own machine has a text variable called prompt gives its own words instead.");
	TW_SETTING(prompt_path,
			"A Label to write the prompt in, such as one on the screen, shown only while something is in reach. Leave empty for the words to float over the thing itself.");
	TW_SETTING(
			store_in, "A Node variable holding the thing in reach, emptied while there is none. Empty keeps nothing.");
}
