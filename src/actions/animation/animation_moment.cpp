/*
 * Sends an event when playback of an AnimationPlayer or an animated sprite gets to a set moment.
 * Each update compares where playback is now with what Memory kept from the look before, and the
 * event goes out when the moment was reached in between. Entering makes one such look and drops
 * its answer, so that later looks have something to compare with. For an AnimationPlayer, a
 * listener to animation_finished looks once more as a clip ends. It shares the same Memory, so the
 * next update doesn't count that stretch again.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/animation_players.hpp"
#include "toolbox/nodes/class_search.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/animation.hpp>

using namespace godot;

// The values index the table in _warn_moment, so both must keep the same order.
enum { NO_EVENT, NO_PLAYER, COUNTS_SECONDS, COUNTS_FRAMES };

class TWAnimationEventAction : public TWMachineAction {
	TW_KIND(TWAnimationEventAction, TWMachineAction,
			"Send an event at a moment in an animation while it plays, for example a footstep sound as each foot lands, the sword's hit box on the frame it swings through or a shout at the top of a jump. Each time the animation passes the moment, loop after loop, the event is sent again. Works with an AnimationPlayer and with an animated sprite in 2D or 3D.")

	TW_ENUM(Measure, SECONDS, FRAMES)

	NodePath player_path;
	StringName animation_name;
	// Serves the mismatch warning. The kind of node found decides whether `at` is taken as seconds
	// or as a frame.
	Measure measured_in = SECONDS;
	double at = 0;
	StringName event_name;

	struct Memory {
		HeldNode watched;
		// The player whose clips are heard to end.
		std::optional<uint64_t> player;
		// When it was looked at last.
		std::optional<StringName> clip;
		// Seconds from the clip's start, not mirrored when it runs backwards. Empty makes the next
		// look treat the clip as freshly started.
		std::optional<double> place;
		std::optional<bool> plays;
		std::optional<bool> backwards;
		// The same of a sprite.
		std::optional<int64_t> picture;
	};

	bool watches(const StringName &animation) const {
		return is_empty(animation_name) || is_same(animation_name, animation);
	}

	String summary_default() const override {
		return vformat("%s moment sends %s", name_or(animation_name, "animation").capitalize(), name_or(event_name));
	}

	TW_WARNING(_warn_moment, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning not_there =
				"Animation Event on {machine}: Player points at {path}, which is not there. Pick an AnimationPlayer or animated sprite under Player.";
		static constexpr Warning warnings[] = {
			"Animation Event on {machine} has no event to send. Pick one under Event Name.",
			"Animation Event on {machine}: there is no AnimationPlayer or animated sprite at or under {node} to watch. Pick one under Player.",
			"Animation Event on {machine} is set to count in frames, but {node} is an AnimationPlayer, which counts in seconds. The number is read as seconds.",
			"Animation Event on {machine} is set to count in seconds, but {node} is an animated sprite, which counts in frames. The number is read as a frame.",
		};
		// A path was given but leads nowhere, so the path is named instead of a node.
		if (which == NO_PLAYER && !node && !player_path.is_empty()) {
			report_warning(not_there, m, index, { { "path", name_in_line(player_path) } });
		} else if (node || which <= NO_PLAYER) {
			// The two mismatch warnings name a node, so they are dropped once it is gone.
			report_warning(warnings, which, m, index, { { "node", node ? Variant(node) : Variant("Self") } });
		}
	}
};

using Watching = Work<TWAnimationEventAction>;

// Looks how far the player has got since it was looked at last. True when that led over the moment.
//
// It looks on entering too: a moment that leads to another state and back is behind it then, and isn't heard again.
static bool passes_moment(const Watching &work, const AnimationPlayer &player, double delta) {
	// Seconds that the last digits of a place may be off by.
	constexpr double slack = 0.001;

	auto &last = work.own();
	const StringName clip = player.get_assigned_animation();
	// A player that was stopped has no place.
	const bool is_watched = player.is_animation_active() && work->watches(clip);
	// After another clip or an unwatched spell the old place means nothing, and comparing with it
	// would report moments that were not played through.
	if (!is_watched || is_news(last.clip, clip)) {
		last.place.reset();
	}
	if (!is_watched) {
		return false;
	}
	const double place = player.get_current_animation_position();
	const double length = player.get_current_animation_length();
	const double speed = player.get_playing_speed();
	const bool plays = player.is_playing();
	const bool has_played = last.plays.value_or(plays);
	const bool was_backwards = last.backwards.value_or(speed < 0);
	// A speed of 0 has no direction, so the last known one stands and a halt isn't taken for a
	// turn.
	const bool backwards = speed == 0 ? was_backwards : speed < 0;
	const std::optional<double> seen_at = last.place;
	last.plays = plays;
	last.backwards = backwards;
	last.place = place;
	// A place that moved while the player stood still, by a seek for example, sends nothing, but
	// it is stored already and the next look starts from it. A player paused since the last look
	// still counts the stretch it played before that.
	if (!plays && !has_played) {
		return false;
	}

	// As if every clip went forward.
	const auto along = [=](double there) { return backwards ? length - there : there; };
	const double to = along(place);
	// A moment within the slack of the clip's end is moved onto it. With a clip of 0.9996 s and a
	// moment of 1.0, playback would otherwise end or wrap before it got there.
	const double moment = along(std::abs(work->at - length) < slack ? length : work->at);
	double from = seen_at ? along(*seen_at) : to;
	// The same moment on the round before.
	double earlier = moment;
	const bool came_back = to < from;
	const Animation::LoopMode loop = came_back || backwards != was_backwards
			? player.get_animation(clip)->get_loop_mode()
			: Animation::LOOP_NONE;
	if (backwards != was_backwards && loop == Animation::LOOP_PINGPONG) {
		// Folds the stretch before the turn below zero. In a 1 s clip seen at 0.9 going forward
		// and now at 0.8 going back, the mirrored places are 0.1 and 0.2, and `from` becomes -0.1.
		// A moment at 0.95 then lies at both 0.05 and -0.05, passed twice but sent once for this
		// look.
		from = -from;
		earlier = -moment;
	} else if (came_back && has_played && loop == Animation::LOOP_LINEAR) {
		// Unrolls the wrap. From 0.9 to 0.1 in a 1 s clip, `from` becomes -0.1, so a moment at
		// 0.95 is found through `earlier` at -0.05 and one at 0.05 through `moment`.
		from -= length;
		earlier = moment - length;
	} else if (came_back || !seen_at) {
		// It was started anew. One that has yet to set out passes what lies at its start as it does.
		if (place == (backwards ? player.get_section_end_time() : player.get_section_start_time())) {
			last.place.reset();
			return false;
		}
		// No earlier place is known, so one is worked out from the step. At delta 0.016 and speed
		// 2, a clip now at 0.032 gets -0.001, and a moment at 0 counts thanks to the slack.
		from = to - std::abs(delta * speed) - slack;
	}
	// Open at the near end and closed at the far one, so a moment that one look ended on isn't
	// counted again by the next.
	const auto lies_on_way = [=](double passed) { return from < passed && passed <= to; };
	return lies_on_way(moment) || lies_on_way(earlier);
}

// The same for the picture that an animated sprite shows.
template <typename Sprite>
static bool reaches_picture(const Watching &work, const Sprite &sprite) {
	std::optional<int64_t> &last = work.own().picture;
	if (!sprite.is_playing() || !work->watches(sprite.get_animation())) {
		last.reset();
		return false;
	}
	const int64_t picture = sprite.get_frame();
	// A first look at a frame that has not advanced at all leaves `last` empty, so that frame is
	// still news at the next look.
	const bool has_set_out = last || sprite.get_frame_progress() != (sprite.get_playing_speed() < 0 ? 1 : 0);
	// is_news stands before the comparison because it also records the picture, which has to
	// happen for the frames that aren't wanted too.
	return has_set_out && is_news(last, picture) && picture == to_whole(work->at);
}

static Node *search(Node *from) {
	return self_or_first_below(from, { "AnimationPlayer", "AnimatedSprite2D", "AnimatedSprite3D" });
}

static Node *find_watched(const Watching &work) {
	Node *from = work.node(work->player_path);
	return from ? find_once(from, work.own().watched, search) : nullptr;
}

static bool passes(const Watching &work, Node *node, double delta) {
	if (const AnimationPlayer *player = Object::cast_to<AnimationPlayer>(node)) {
		return passes_moment(work, *player, delta);
	}
	bool passes = false;
	with_animated_sprite(node, [&](auto &sprite) { passes = reaches_picture(work, sprite); });
	return passes;
}

// By the next update the player may play something else, and a state that waited for the end be over.
static void hear_end(Watching &work, AnimationPlayer *player) {
	// An id of 0 stands for no player, so losing the player also drops the listener.
	if (is_news(work.own().player, player ? player->get_instance_id() : 0)) {
		stop_listening(work);
		if (player) {
			listen(work, player, TW_NAME("animation_finished"), "Animation Event: the clip ends",
					[player](Watching &later, const LateArguments &) {
						// The signal comes from this very player, so the pointer is alive here.
						if (passes_moment(later, *player, 0)) {
							later.send_from_signal(later->event_name);
						}
					});
		}
	}
}

static void watch(Watching &work, double delta) {
	using Action = TWAnimationEventAction;
	Node *node = find_watched(work);
	if (!node) {
		return TW_WARN(
				work, _warn_moment, NO_PLAYER, work->player_path.is_empty() ? nullptr : work.node(work->player_path));
	}
	AnimationPlayer *player = Object::cast_to<AnimationPlayer>(node);
	hear_end(work, player);
	// True for frames with an AnimationPlayer and for seconds with a sprite, the two mismatches.
	// The node is still watched after the warning.
	if ((work->measured_in == Action::FRAMES) == bool(player)) {
		TW_WARN(work, _warn_moment, player ? COUNTS_SECONDS : COUNTS_FRAMES, node);
	}
	if (passes(work, node, delta)) {
		work.send(work->event_name);
	}
}

static void start(Watching &work) {
	if (is_empty(work->event_name)) {
		TW_WARN(work, _warn_moment, NO_EVENT, nullptr);
	}
	Node *node = find_watched(work);
	hear_end(work, Object::cast_to<AnimationPlayer>(node));
	passes(work, node, 0);
}

TW_DESCRIBE(TWAnimationEventAction) {
	kind.script("animation_moment");
	kind.does_once<start>();
	kind.update<watch>();
	kind.exit<stop_listening>();

	TW_SETTING(player_path,
			"The AnimationPlayer or animated sprite. Leave empty for Self, the node this Machine works on, or the first one under it.");
	TW_SETTING(animation_name, "The animation to watch. Empty watches whichever is playing.");
	TW_SETTING(measured_in,
			"How the moment below is counted. Seconds suit an AnimationPlayer, and frames suit an animated sprite.");
	TW_SETTING(at, "The moment, in seconds from the animation's start or as the frame counting from 0.")
			.range("0,10,0.01,or_greater,hide_slider");
	TW_SETTING(event_name, "The event sent at that moment.");
}
