/*
 * Lets the game go on, pause or draw fewer frames while the player is in another program. The
 * action only checks its settings and hands them to a watcher node under the root, which hears the
 * engine's focus notifications and carries the choice out. There is one watcher for all runs, so a
 * later run replaces the choice of an earlier one. What the watcher changes is undone when the
 * focus comes back or another choice arrives.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/pause.hpp"

using namespace godot;

class TWRunWhenUnfocusedAction : public ActionWithoutUpdates {
	TW_KIND(TWRunWhenUnfocusedAction, TWMachineAction,
			"Say what the game does while the player has switched to another program. Set it once, as the game starts: it holds through every change of scene.")

	TW_ENUM(WhenUnfocused, KEEP_RUNNING, PAUSE, LOWER_FRAME_RATE)

	WhenUnfocused when_unfocused = PAUSE;
	int64_t unfocused_max_fps = 10;

	String summary_default() const override {
		if (when_unfocused == LOWER_FRAME_RATE) {
			return vformat("Draw %d FPS when the player switches away", unfocused_max_fps);
		}
		return when_unfocused == KEEP_RUNNING ? "Keep running when the player switches away"
											  : "Pause when the player switches away";
	}

	TW_PLAIN_WARNING(_warn_unfocused,
			"Run When Unfocused on {machine}: Unfocused Max FPS is {fps}, which is no limit at all, so nothing would be lowered. Set it to a small number such as 10.",
			{ "fps", unfocused_max_fps })
};

// Carries out the choice. It lives under the root, where it outlasts the machine that made it and every change of
// scene.
class TWRunWhenUnfocusedWatcher : public Node {
	GDCLASS(TWRunWhenUnfocusedWatcher, Node)

public:
	// The old choice is undone before the new one is noted. Going from a lower frame rate to a
	// pause while unfocused thus gives the frame limit back first, and then the pause begins at
	// once.
	void choose(int64_t what, int64_t fps) {
		undo();
		mode = what;
		frame_limit = fps;
		if (is_unfocused) {
			apply();
		}
	}

protected:
	static void _bind_methods() { TW_BIND(choose, "what", "fps"); }

	void _notification(int p_what) {
		// The flag lets a repeated notification pass without effect, so each loss of focus is
		// applied once and undone once.
		if (p_what == NOTIFICATION_APPLICATION_FOCUS_OUT && !is_unfocused) {
			is_unfocused = true;
			apply();
		} else if (p_what == NOTIFICATION_APPLICATION_FOCUS_IN && is_unfocused) {
			is_unfocused = false;
			undo();
		}
	}

private:
	int64_t mode = TWRunWhenUnfocusedAction::KEEP_RUNNING;
	int64_t frame_limit = 10;
	bool is_unfocused = false;
	// Holds a value only while the watcher's own limit is in force.
	std::optional<int32_t> limit_before;

	void apply() {
		if (mode == TWRunWhenUnfocusedAction::LOWER_FRAME_RATE) {
			// A limit that is already kept stays, or the lowered one could be taken for the game's
			// own. With 60 before and 10 while away, 60 is kept and comes back.
			limit_before = limit_before.value_or(Engine::get_singleton()->get_max_fps());
			Engine::get_singleton()->set_max_fps(int32_t(CLAMP(frame_limit, int64_t(0), int64_t(INT32_MAX))));
		} else if (mode == TWRunWhenUnfocusedAction::PAUSE && is_inside_tree()) {
			Pause::get().begin_absence(get_tree());
		}
	}

	void undo() {
		if (limit_before) {
			// The exchange empties limit_before, so undoing twice doesn't set an old limit over
			// one the game has chosen since.
			Engine::get_singleton()->set_max_fps(*std::exchange(limit_before, std::nullopt));
		}
		// Runs whatever the mode is, so end_absence has to cope with an absence that was never
		// begun.
		if (is_inside_tree()) {
			Pause::get().end_absence(get_tree());
		}
	}
};

TW_INTERNAL_CLASS(TWRunWhenUnfocusedWatcher);

static TWRunWhenUnfocusedWatcher *watcher_under(Window *root) {
	// It joins at the end of the frame, and until then can't be found by its name.
	static uint64_t made_last = 0;
	auto *watcher = Object::cast_to<TWRunWhenUnfocusedWatcher>(root->get_node_or_null("TarnwickRunWhenUnfocused"));
	if (!watcher || watcher->is_queued_for_deletion()) {
		// An instance id and not a pointer is kept, as looking up the id of a freed node gives
		// null.
		watcher = Object::cast_to<TWRunWhenUnfocusedWatcher>(ObjectDB::get_instance(made_last));
	}
	if (!watcher || watcher->is_queued_for_deletion()) {
		watcher = memnew(TWRunWhenUnfocusedWatcher);
		watcher->set_name("TarnwickRunWhenUnfocused");
		// Keeps the watcher itself out of the pause it begins.
		watcher->set_process_mode(Node::PROCESS_MODE_ALWAYS);
		made_last = watcher->get_instance_id();
		add_child_later(root, watcher, [](Node *) {});
	}
	return watcher;
}

static void choose(Work<TWRunWhenUnfocusedAction> &work) {
	if (Engine::get_singleton()->is_editor_hint() || !work.tree()) {
		return;
	}
	// A limit of 0 would mean no limit. The run ends here without reaching the watcher, so an
	// earlier choice stays in force.
	if (work->when_unfocused == TWRunWhenUnfocusedAction::LOWER_FRAME_RATE && work->unfocused_max_fps < 1) {
		return TW_WARN(work, _warn_unfocused);
	}
	watcher_under(work.tree()->get_root())->choose(work->when_unfocused, work->unfocused_max_fps);
}

TW_DESCRIBE(TWRunWhenUnfocusedAction) {
	kind.does_once<choose>();

	TW_SETTING(when_unfocused,
			"Keep running, as an online game must; pause until the player is back; or go on with few frames a second, to spare the battery.");
	TW_SETTING(unfocused_max_fps, "The most frames a second that are drawn while the player is elsewhere.")
			.range("1,60,1,or_greater,hide_slider")
			.shown_for<&self_type::when_unfocused, LOWER_FRAME_RATE>();
}
