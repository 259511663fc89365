/*
 * Shows, hides, fades or blinks a node. start sorts the node: one that blinks gets a claim on its
 * visible property, a 2D item or control may get a tween, and anything else is switched at once.
 * go_on then runs each update, either counting time for the blink or waiting for the tween to end,
 * and stop gives a blinking node back its own look. Signals sent along the way can free the node
 * or end the state, so each step takes what it needs beforehand and asks for the node again
 * afterwards.
 */
#include "hidden_control.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/fading.hpp"
#include "toolbox/nodes/pause.hpp"
#include "toolbox/nodes/property_tween.hpp"

using namespace godot;

class TWSetVisibleAction : public ActionThatEnds {
	TW_KIND(TWSetVisibleAction, TWMachineAction,
			"Show or hide a node, such as a menu, a hint over a door, a whole HUD or a 3D model. 2D things and controls can fade in and out, and anything can blink for as long as the state runs, as a hero does who was just hit.")

	TW_ENUM(What, SHOW, HIDE, TOGGLE)

	NodePath node_path;
	What what = SHOW;
	double fade_seconds = 0;
	bool block_input_when_hidden = true;
	double blink_every = 0;

	struct Memory {
		// Set only by change_item when it fades. go_on takes a null one to mean that there may be
		// blinking to do.
		Ref<Tween> fade;
		// Of one that blinks.
		HeldNode node;
		// Holds the blinking look over the node's own value, which stays readable underneath and
		// is what stop returns to.
		Claim blink;
		// Seconds since the last flip was due. blink() keeps it below blink_every.
		double time = 0;
	};

	String summary_default() const override {
		static const char *const lines[] = { "Show %s", "Hide %s", "Show or hide %s" };
		// A number outside the enum would read past the end of lines.
		if (what < SHOW || what > TOGGLE) {
			return String();
		}
		const String who = name_in_line(node_path);
		if (blink_every > 0) {
			return vformat("Blink %s every %s s", who, number(blink_every));
		}
		return vformat(lines[what], who) + over_seconds(fade_seconds);
	}
	bool finishes_as_it_starts_default() const override {
		// Zero alone isn't enough, both times must be typed in too. A fade or a blink goes on
		// after the start.
		return fade_seconds <= 0 && blink_every <= 0 && is_typed_in("fade_seconds") && is_typed_in("blink_every");
	}

	TW_WARNING(_say_cannot, TWMachineBase *m, int32_t index) {
		const Node *node = m ? node_of(m, node_path) : nullptr;
		report_warning(
				node ? "Set Visible on {machine}: {node} is never drawn, so there is nothing to show or hide. Pick a Control, a Node2D, a Node3D or a CanvasLayer under Node."
					 : "Set Visible on {machine}: there is no node at {path} to show or hide. Pick a Control, a Node2D, a Node3D or a CanvasLayer under Node.",
				m, index, { { "path", name_in_line(node_path) }, { "node", node } });
	}
	// Only TOGGLE looks at is_shown. HIDE gives false and SHOW gives true whatever the node does
	// now.
	bool wanted(bool is_shown) const { return what == TOGGLE ? !is_shown : what == SHOW; }
};

static bool can_be_shown(const Node *node) {
	// A Node3D or a CanvasLayer passes by its bool property. A node without one, such as a Timer,
	// gives nil for it and fails.
	return as_class<CanvasItem>(node) || (node && node->get(TW_NAME("visible")).get_type() == Variant::BOOL);
}

// Whoever hears that a control loses the focus or the mouse may end the state, the machine or the control. False when
// the control is gone.
static bool settle_input(const TWSetVisibleAction &action, Node *node, bool visible) {
	// Taken before the input changes hands, as the pointer can't be asked once the node is freed.
	const uint64_t id = node->get_instance_id();
	Control *control = as_class<Control>(node);
	// Showing gives input back without regard to block_input_when_hidden. Only hiding depends on
	// that setting.
	if (control && visible) {
		give_input_back(control);
	} else if (control && action.block_input_when_hidden) {
		take_input_from(control);
	}
	return ObjectDB::get_instance(id) != nullptr;
}

static Fading sight({ "visible", "modulate:a", "tarnwick_fade", "tarnwick_fading_in", "tarnwick_alpha" });

static void change_item(Work<TWSetVisibleAction> &work, CanvasItem *item) {
	const HeldNode held(item);
	const StringName &alpha = TW_NAME("modulate:a");
	const bool was_fading = sight.is_under_way(item);
	// An item with alpha 0 counts as hidden even if visible is on. During a fade it doesn't, since
	// the alpha may be 0 just for that moment.
	const bool has_alpha = was_fading || double(value_underneath(item, alpha)) > 0;
	const bool is_shown = sight.is_there(item) && has_alpha;
	const bool goes_on = work.machine->goes_on_from_a_save();
	// Going on from a save keeps what is there, as TOGGLE would otherwise turn the item a second
	// time.
	const bool shows = goes_on ? is_shown : work->wanted(is_shown);
	const bool fades = work->fade_seconds > 0 && item->is_inside_tree();
	// Turning visible on would still leave an item with alpha 0 unseen.
	if (shows && !has_alpha) {
		change_for_good(item, alpha, 1.0);
	}
	// Showing what is already shown has nothing to fade, so it falls through and finishes at once.
	// A fade under way or taken up from a save is begun anew.
	if (fades && (was_fading || goes_on || shows != is_shown)) {
		Pace pace = { work->fade_seconds, false };
		pace.while_paused = true;
		pace.is_a_look = true;
		const Ref<Tween> fade = tween_for(work.machine, item, pace);
		// Stored before settle_input, which may set off listeners that end the state.
		work.own().fade = fade;
		const double passed = work.progress();
		if (settle_input(*work, item, shows)) {
			sight.begin(item, shows, fade, pace.seconds);
			// Skips the part that was already played: with a progress of 0.5 the new tween moves
			// on by half a second right away.
			if (passed > 0) {
				fade->custom_step(passed);
			}
		} else {
			fade->kill();
		}
		// Without a finish here, the state waits for go_on, which sees when the tween has stopped,
		// also after the kill above.
		return;
	}
	if (settle_input(*work, item, shows)) {
		change_for_good(item, TW_NAME("visible"), shows);
	}
	// Changing visible sends signals, and the item may be gone after them.
	if (held.get()) {
		sight.end(item);
	}
	work.finish();
}

static void blink_to(Work<TWSetVisibleAction> &work, Node *node, bool visible) {
	// Whoever hears of it may leave the state, which ends the claim.
	const Claim blink = work.own().blink;
	if (settle_input(*work, node, visible)) {
		blink.show(visible);
	}
}

static void start_blinking(Work<TWSetVisibleAction> &work, Node *node) {
	const HeldNode held(node);
	sight.end(node);
	if (held.get()) {
		const bool is_shown = as_truth(value_underneath(node, TW_NAME("visible")));
		auto &own = work.own();
		own.node = held;
		own.blink = Claim(node, TW_NAME("visible"), node->get(TW_NAME("visible")), Claim::RESTLESS);
		// The first look comes at once and not after blink_every: HIDE begins hidden, TOGGLE with
		// the opposite of now.
		blink_to(work, node, work->wanted(is_shown));
	}
}

static void blink(Work<TWSetVisibleAction> &work, double delta) {
	auto &own = work.own();
	Node *node = own.node.get();
	const double every = work->blink_every;
	if (!node || every <= 0) {
		return;
	}
	own.time += delta;
	// A long frame may span several flips. With blink_every 0.2, a time of 0.15 and a delta of
	// 0.5, the sum 0.65 holds 3 flips and leaves 0.05 for the next round.
	const double flips = std::floor(own.time / every);
	own.time -= flips * every;
	// An even number of flips ends where it began, so listeners hear nothing of it. Three flips
	// show up as one.
	if (std::fmod(flips, 2) == 1) {
		blink_to(work, node, !as_truth(own.blink.value()));
	}
}

static void start(Work<TWSetVisibleAction> &work) {
	Node *node = work.node(work->node_path);
	CanvasItem *item = as_class<CanvasItem>(node);
	if (const CanvasLayer *layer = as_class<CanvasLayer>(node)) {
		Pause::get().note_layer(layer);
	}
	if (!can_be_shown(node)) {
		TW_GIVE_UP(work, _say_cannot);
	} else if (work->blink_every > 0) {
		start_blinking(work, node);
	} else if (item) {
		change_item(work, item);
	} else {
		// A Node3D or a CanvasLayer ends up here, where fade_seconds plays no part.
		const bool is_shown = as_truth(value_underneath(node, TW_NAME("visible")));
		change_for_good(node, TW_NAME("visible"), work->wanted(is_shown));
		work.finish();
	}
}

static void go_on(Work<TWSetVisibleAction> &work, double delta) {
	const auto &own = work.own();
	if (own.fade.is_null()) {
		return blink(work, delta);
	}
	// Counted for change_item, which steps a fresh tween forward by it.
	work.progress() += delta;
	// It also ends when its node goes, without a signal.
	if (!own.fade->is_valid() || !own.fade->is_running()) {
		work.finish();
	}
}

static void stop(Work<TWSetVisibleAction> &work) {
	// Emptied before anything else happens, so a second exit set off by the calls below finds no
	// claim to end.
	Claim blink = std::exchange(work.own().blink, Claim());
	Node *node = work.own().node.get();
	if (node && blink.is_in_force()) {
		// Input follows the look that the node is about to return to, not the one the blink shows
		// right now.
		settle_input(*work, node, as_truth(value_underneath(node, TW_NAME("visible"))));
		blink.end();
	}
}

TW_DESCRIBE(TWSetVisibleAction) {
	kind.enter<start>();
	kind.update<go_on>();
	kind.exit<stop>();

	TW_SETTING(node_path, "Node to show or hide. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(what, "Show it, hide it, or turn it to the opposite of what it is now.");
	TW_SETTING(fade_seconds, "Seconds to fade in or out. 0 changes it at once. Only 2D nodes and controls fade.")
			.seconds()
			.shown_when([](const TWSetVisibleAction &action) { return action.blink_every <= 0; });
	TW_SETTING(block_input_when_hidden,
			"A control takes no clicks and no focus from the moment it is hidden, also while it still fades out. It takes them again once it is shown, whoever shows it.");
	TW_SETTING(blink_every,
			"Blink, changing between shown and hidden every so many seconds while the state runs. Afterwards it is as it was before. 0 does not blink.")
			.seconds();

	// Each pair becomes a static method that scripts can call for the name, so
	// TWSetVisibleAction.fade() gives tarnwick_fade. The lambdas capture nothing, which lets them
	// sit in the table as plain function pointers.
	static constexpr std::pair<const char *, StringName (*)()> records[] = {
		{ "fade", [] { return StringName("tarnwick_fade"); } },
		{ "fading_in", [] { return StringName("tarnwick_fading_in"); } },
		{ "alpha", [] { return StringName("tarnwick_alpha"); } },
		{ "mouse", [] { return StringName("tarnwick_mouse_filter"); } },
		{ "input_inside", [] { return StringName("tarnwick_input_inside"); } },
		{ "watching", [] { return StringName("tarnwick_input_watch"); } },
	};
	for (const auto &record : records) {
		ClassDB::bind_static_method("TWSetVisibleAction", D_METHOD(record.first), record.second);
	}
}
