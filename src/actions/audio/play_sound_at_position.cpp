/*
 * Leaves a sound behind where a node is, on a new player that belongs to the scene and not to the
 * node, so freeing the node doesn't cut it off. play() warns about the settings and settles bus
 * and pitch, while play_at() does this for scripts without warnings. Both end in leave_sound(),
 * which makes a player to suit the node, then places and starts it once it is ready. The player
 * frees itself when the sound finishes.
 */
#include "buses.hpp"
#include "playing.hpp"

#include "toolbox/nodes/find_node.hpp"

using namespace godot;

// These are places in warnings[], so both must keep the same order.
enum { NO_SOUND, NO_PLACE, NO_BUS };

class TWPlaySoundAtPositionAction : public ActionWithoutUpdates {
	TW_KIND(TWPlaySoundAtPositionAction, TWMachineAction,
			"Play a sound at the spot where something is, such as an explosion as the barrel is destroyed, a splash where the stone went in, or a pickup as it vanishes. The sound is left standing in the world on a separate player, and plays to its end even after the thing that made it has gone. Play Sound cannot do that, because its player belongs to the node.")

	Ref<AudioStream> stream;
	NodePath at_path;
	double volume_db = 0;
	double pitch = 1;
	double pitch_wobble = 0;
	StringName bus = "Effects";

	String summary_default() const override {
		return stream.is_valid() ? vformat("Play %s where it is", file_of(stream)) : String("Pick a sound to play");
	}

	TW_WARNING(_warn_place, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			{ "Play Sound At Position on {machine} has no sound to play.", Told::EVERY_TIME },
			"Play Sound At Position on {machine}: At points at {path}, which is not there, so the sound plays with no place in the world. Pick the node under At.",
			"Play Sound At Position on {missing}",
		};
		report_warning(
				warnings, which, m, index, { { "path", name_in_line(at_path) }, { "missing", bus_missing(m, bus) } });
	}

	static void play_at(Node *at, const Ref<AudioStream> &sound, double loudness, double pitch_now,
			const StringName &through, SceneTree *tree);
};

static Node *player_for_place(const Node *at) {
	// A plain player has no position and is heard the same from everywhere, which suits a sound
	// with no spot in the world.
	if (!has_a_place(at)) {
		return memnew(AudioStreamPlayer);
	}
	if (is_2d(at)) {
		return memnew(AudioStreamPlayer2D);
	}
	return memnew(AudioStreamPlayer3D);
}

static Variant place_in_scene(const Node *node, const Variant &otherwise) {
	return is_in_the_world(node) ? position_of(node) : otherwise;
}

// The player belongs to the scene, so it outlives whatever made the sound. Any of the first three may be null.
static void leave_sound(TWMachineBase *machine, SceneTree *tree, const Node *at, const Sound &sound) {
	if (!tree && at && at->is_inside_tree()) {
		tree = at->get_tree();
	}
	// This comes before the player is made, so none is left over without a parent.
	if (!tree) {
		return;
	}
	Node *player = player_for_place(at);
	give_sound(player, sound);
	player->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	// The start may come only at the end of the frame, when the node may be gone. So its id is
	// kept instead of a pointer, along with its place as of now. A barrel at (40, 10) that is
	// freed in between is no longer found by id, and the sound plays at (40, 10). One that has
	// moved is followed to its new place.
	start_under(machine, scene_or_root(tree), player, "Play Sound At Position: place when ready",
			[at_id = at ? at->get_instance_id() : 0, last_place = place_in_scene(at, Variant())](Node *ready) {
				const Variant place = place_in_scene(node_by_id(at_id), last_place);
				if (is_vector(place)) {
					set_position_of(ready, place);
				}
				// Only after the position is set, or the sound would begin at the scene's origin.
				ready->call(TW_NAME("play"));
			});
}

void TWPlaySoundAtPositionAction::play_at(Node *at, const Ref<AudioStream> &sound, double loudness, double pitch_now,
		const StringName &through, SceneTree *tree) {
	if (sound.is_valid()) {
		// Scripts get no warning for a bus that isn't there. The sound goes to Master instead.
		const bool has_bus = !is_empty(through) && addon_has_bus(through);
		leave_sound(
				nullptr, tree, at, { sound, loudness, playable_pitch(pitch_now), has_bus ? through : StringName() });
	}
}

static void play(Work<TWPlaySoundAtPositionAction> &work) {
	Sound sound = { work->stream, work->volume_db, own_pitch, work->bus };
	if (sound.stream.is_null()) {
		return TW_WARN(work, _warn_place, NO_SOUND);
	}
	// This doesn't return: the node stays null below, and so the sound gets a plain player.
	if (!work->at_path.is_empty() && !work.node(work->at_path)) {
		TW_WARN(work, _warn_place, NO_PLACE);
	}
	if (!is_empty(sound.bus) && bus_index_of(sound.bus) < 0) {
		TW_WARN(work, _warn_place, NO_BUS);
		sound.bus = StringName();
	}
	// The limit matters for more than speed. Pitch 0.5 with a wobble of 1 can roll -0.3, which
	// give_sound() would take for "leave the pitch alone" and play at 1. Here it becomes 0.01.
	sound.pitch = playable_pitch(wobbled(work->pitch, work->pitch_wobble));
	leave_sound(work.machine, work.tree(), work.node(work->at_path), sound);
}

TW_DESCRIBE(TWPlaySoundAtPositionAction) {
	kind.script("sound_at_place");
	kind.does_once<play>();

	TW_SETTING(stream, "The sound to play.");
	TW_SETTING(at_path, "Where to play it. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(volume_db, "Loudness, in decibels. Zero is the sound's own level.").range("-40.0,12.0,0.5");
	TW_SETTING(pitch, "How fast it plays, as a multiple of its recorded speed. 1 plays it as recorded.")
			.range("0.1,4.0,0.05");
	TW_SETTING(pitch_wobble, "Up to this much higher or lower each time.").range("0.0,1.0,0.01");
	TW_SETTING(bus,
			"The mixer bus it plays through. Effects, as it starts, is the bus an Options menu's effects volume turns up and down, and is made for you when the Audio tab has none.");

	// The defaults belong to the last four arguments. Without a tree, leave_sound() takes the one
	// the node is in, so a call with no node in the tree has to pass it or nothing plays.
	TW_METHOD(play_at, "at", "sound", "loudness", "pitch_now", "through", "tree", DEFVAL(0.0), DEFVAL(1.0),
			DEFVAL(StringName("Effects")), DEFVAL(Variant()));
}
