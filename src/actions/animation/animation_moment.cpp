#include "kind/kind.hpp"
#include "toolbox/nodes/animation_players.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/animation.hpp>

namespace godot {

enum { NO_EVENT, NO_PLAYER, COUNTS_SECONDS, COUNTS_FRAMES };

class TWAnimationEventAction : public TWMachineAction {
	TW_KIND(TWAnimationEventAction, TWMachineAction)

public:
	TW_ENUM(Measure, SECONDS, FRAMES)

	NodePath player_path;
	StringName animation_name;
	Measure measured_in = SECONDS;
	double at = 0;
	StringName event_name;

	bool watches(const StringName &animation) const {
		return is_empty(animation_name) || is_same(animation_name, animation);
	}

	String summary_default() const override {
		return vformat("%s moment sends %s", name_or(animation_name, "animation").capitalize(), name_or(event_name));
	}

	void _warn_moment(TWMachineBase *m, int32_t index, int32_t which, Node *node) const {
		static constexpr Warning not_there =
				"Animation Event on {machine}: Player points at {path}, which is not there. Pick an AnimationPlayer or animated sprite under Player.";
		static constexpr Warning warnings[] = {
			{ NO_EVENT, "Animation Event on {machine} has no event to send. Pick one under Event Name." },
			{ NO_PLAYER,
					"Animation Event on {machine}: there is no AnimationPlayer or animated sprite at or under {node} to watch. Pick one under Player." },
			{ COUNTS_SECONDS,
					"Animation Event on {machine} is set to count in frames, but {node} is an AnimationPlayer, which counts in seconds. The number is read as seconds." },
			{ COUNTS_FRAMES,
					"Animation Event on {machine} is set to count in seconds, but {node} is an animated sprite, which counts in frames. The number is read as a frame." },
		};
		if (which == NO_PLAYER && !node && !player_path.is_empty()) {
			report_warning(not_there, m, index, { { "path", name_in_line(player_path) } });
		} else if (node || which <= NO_PLAYER) {
			report_warning(warnings, which, m, index, { { "node", node ? Variant(node) : Variant("Self") } });
		}
	}
};

namespace {

using Watching = Work<TWAnimationEventAction>;

// For the last place, while the animation isn't seen playing.
constexpr double nowhere = -1;
// Seconds that the last digits of a place may be off by.
constexpr double slack = 0.001;

// Going either way. What lies at `from` was passed before.
bool lies_on_way(double moment, double from, double to) {
	return from < to ? from < moment && moment <= to : to <= moment && moment < from;
}

// How a clip has moved from one update to the next.
struct Advance {
	double last;
	double place;
	bool was_backwards;
	bool backwards;
	// How far it gets in the time between.
	double reach;

	bool has_just_crossed(double moment) const {
		const double beyond = backwards ? moment - place : place - moment;
		return beyond >= 0 && beyond <= reach;
	}

	bool passes(double moment, const AnimationPlayer &player) const {
		if (backwards != was_backwards) {
			// A clip that plays to and fro has been to an end, unless it was turned round on its way.
			const double end = backwards ? player.get_current_animation_length() : 0;
			const double one_step = std::abs(player.get_playing_speed()) * player.get_physics_process_delta_time();
			return std::abs(end - last) + std::abs(end - place) <= reach + one_step
					? lies_on_way(moment, last, end) || lies_on_way(moment, end, place)
					: lies_on_way(moment, last, place);
		}
		if (backwards ? place > last : place < last) {
			// It has come round.
			return backwards ? moment < last || moment >= place : moment > last || moment <= place;
		}
		return lies_on_way(moment, last, place);
	}
};

// By the next update the player has stopped, and a state that waited for it may be over.
void hear_end(Watching &work, AnimationPlayer &player, const StringName &clip) {
	Dictionary &memory = work.memory();
	const double last = memory.get(TW_NAME("last"), nowhere);
	if (last < 0 || !work->watches(clip) || !player.has_animation(clip)) {
		return;
	}
	const bool backwards = memory.get(TW_NAME("backwards"), false);
	memory[TW_NAME("last")] = nowhere;
	if (lies_on_way(work->at, last, backwards ? 0 : player.get_animation(clip)->get_length() + slack)) {
		work.send_from_signal(work->event_name);
	}
}

void watch_clip(Watching &work, AnimationPlayer &player, double delta) {
	const bool plays = player.is_playing() && work->watches(player.get_current_animation());
	const double place = plays ? player.get_current_animation_position() : nowhere;
	Dictionary &memory = work.memory();
	const double last = std::exchange(memory[TW_NAME("last")], place);
	if (!plays) {
		if (last >= 0) {
			memory[TW_NAME("held_at")] = last;
		}
		return;
	}
	if (work->measured_in == TWAnimationEventAction::FRAMES) {
		TW_WARN(work, _warn_moment, COUNTS_SECONDS, &player);
	}
	const double speed = player.get_playing_speed();
	const bool was_backwards = memory.get(TW_NAME("backwards"), false);
	const Advance advance = { last, place, was_backwards, speed == 0 ? was_backwards : speed < 0,
		std::abs(delta * speed) + slack };
	if (advance.backwards != was_backwards) {
		memory[TW_NAME("backwards")] = advance.backwards;
	}
	if (last >= 0) {
		if (advance.passes(work->at, player)) {
			work.send(work->event_name);
		}
		return;
	}
	// A clip that was paused at its moment, as a hit stop does, goes on from there without passing it again.
	const bool resumes = double(memory.get(TW_NAME("held_at"), nowhere)) == place;
	memory.erase(TW_NAME("held_at"));
	if (!resumes && advance.has_just_crossed(work->at)) {
		work.send(work->event_name);
	}
}

template <typename Sprite>
void watch_sprite(Watching &work, Sprite &sprite) {
	const bool plays = sprite.is_playing() && work->watches(sprite.get_animation());
	if (plays && work->measured_in == TWAnimationEventAction::SECONDS) {
		TW_WARN(work, _warn_moment, COUNTS_FRAMES, &sprite);
	}
	const double frame = plays ? sprite.get_frame() : nowhere;
	if (work.is_news(TW_NAME("last"), frame) && plays && int64_t(frame) == to_whole(work->at)) {
		work.send(work->event_name);
	}
}

template <typename N>
Node *first_of(Node *from) {
	return first_under(
			from, [](Node *node) { return Object::cast_to<N>(node) != nullptr; }, true);
}

Node *search(Node *from) {
	Node *found = plays_animations(from) ? from : first_of<AnimationPlayer>(from);
	found = found ? found : first_of<AnimatedSprite2D>(from);
	return found ? found : first_of<AnimatedSprite3D>(from);
}

void watch(Watching &work, double delta) {
	Node *from = work.node(work->player_path);
	Node *node = from ? find_once(from, TW_NAME("watched"), work.memory(), search) : nullptr;
	if (!node) {
		return TW_WARN(work, _warn_moment, NO_PLAYER, work->player_path.is_empty() ? nullptr : from);
	}
	AnimationPlayer *player = Object::cast_to<AnimationPlayer>(node);
	if (!player) {
		with_animated_sprite(node, [&](auto &sprite) { watch_sprite(work, sprite); });
		return;
	}
	if (work.is_news(TW_NAME("player"), int64_t(player->get_instance_id()))) {
		stop_listening(work);
		listen(work, player, TW_NAME("animation_finished"), "Animation Event: the clip ends",
				[player](Watching &later, const LateArguments &arguments) { hear_end(later, *player, arguments[0]); });
	}
	watch_clip(work, *player, delta);
}

void start(Watching &work) {
	work.memory()[TW_NAME("last")] = nowhere;
	if (is_empty(work->event_name)) {
		TW_WARN(work, _warn_moment, NO_EVENT, nullptr);
	}
}

} // namespace

TW_DESCRIBE(TWAnimationEventAction) {
	kind.category("animation");
	kind.script("animation_moment");
	kind.help(
			"Send an event at a moment in an animation while it plays, for example a footstep sound as each foot lands, the sword's hit box on the frame it swings through or a shout at the top of a jump. Each time the animation passes the moment, loop after loop, the event is sent again. Works with an AnimationPlayer and with an animated sprite in 2D or 3D.");
	kind.does_once<start>();
	kind.update<watch>();
	kind.exit<stop_listening>();

	TW_SETTING(player_path)
			.help("The AnimationPlayer or animated sprite. Leave empty for Self, the node this Machine works on, or the first one under it.");
	TW_SETTING(animation_name).help("The animation to watch. Empty watches whichever is playing.");
	TW_SETTING(measured_in)
			.help("How the moment below is counted. Seconds suit an AnimationPlayer, and frames suit an animated sprite.");
	TW_SETTING(at)
			.range("0,10,0.01,or_greater,hide_slider")
			.help("The moment, in seconds from the animation's start or as the frame counting from 0.");
	TW_SETTING(event_name).help("The event sent at that moment.");

	TW_WARNING(_warn_moment, "which", "node");
}

} // namespace godot
