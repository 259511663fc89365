/*
 * Turns the settings into a shot of bullets, and into another each time one comes due. fire checks
 * the scene, the count and From, then plan settles every number of the shot in a Volley, and shoot
 * hands the bullets one by one to addon::bullets, which makes them. The angles are worked out on a
 * flat plane for both worlds, and 3D puts that plane on x and z. What lasts from shot to shot is
 * the turn kept in Memory, which plan reads first and then moves on. The same settings also give
 * the line shown for the action and the words of its warnings.
 */
#include "every_seconds.hpp"

#include "kind/kind.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/packed_scene.hpp>

using namespace godot;

// The order is that of the texts in _warn_bullets, which are picked by this number. WRONG_WORLD
// has to stay last, as it bounds the range there.
enum { NO_SCENE, NO_COUNT, NO_PLACE, HITS_NOTHING, NO_TARGET, WIDE_GAP, NO_BULLET, WRONG_WORLD };

class TWBulletPatternAction : public TWMachineAction {
	TW_KIND(TWBulletPatternAction, TWMachineAction,
			"Fire a pattern of bullets, from one aimed shot to a shotgun fan, a ring, a spiral that turns with each shot, or a wall with a gap to slip through. The bullets are plain scenes with no machine. They are moved and looked after together, and hundreds can be in the air. A bullet that touches something in Hits Group sends that thing's machine Hit Event carrying Damage. Anything else solid stops it. Works in 2D and in 3D. In a 3D game the pattern lies flat, as in a top-down shooter. It sits round From at its height, the bullets fly level, and the angles and directions are as the camera looking down sees them.")

	TW_ENUM(Aim, THE_WAY_IT_FACES, AT_A_NODE, ALONG_A_DIRECTION, AN_ANGLE)

	Ref<PackedScene> scene;
	NodePath from_path;
	Aim aim = THE_WAY_IT_FACES;
	NodePath target_path;
	Vector2 direction = Vector2(1, 0);
	// In degrees, like spread, wobble, turn_each_shot and homing. Each is turned into radians only
	// where it is used, in aimed_angle, draw_angle, plan and bullet_data.
	double angle = 0;
	int64_t count = 1;
	double spread = 0;
	double wobble = 0;
	double turn_each_shot = 0;
	int64_t gap = 0;
	double speed = 120;
	double start_out = 0;
	double every_seconds = 0;
	double lifetime = 4;
	StringName hits_group;
	StringName hit_event = "HIT";
	double damage = 1;
	int64_t pierce = 0;
	int64_t bounces = 0;
	double homing = 0;
	Ref<AudioStream> sound;
	StringName sound_bus = "Effects";

	// What a shot leaves for the next one.
	struct Memory {
		// The sum of turn_each_shot over the shots planned so far. With 10 a shot, the shots are
		// turned by 0, 10 and 20 degrees.
		double degrees_turned = 0;
	};

	String summary_default() const override;
	bool needs_every_tick_default() const override { return may_come_again(*this); }

	void _warn_bullets(TWMachineBase *m, int32_t index, int32_t which, Node *node, bool flag, int64_t gap_now) const;
};

using Pattern = TWBulletPatternAction;

// Node is From, or null where the cause has no use for it. The flag is true for a 2D bullet and
// matters only to WRONG_WORLD, and gap_now, the gap really left out, only to WIDE_GAP.
void Pattern::_warn_bullets(
		TWMachineBase *m, int32_t index, int32_t which, Node *node, bool flag, int64_t gap_now) const {
	static constexpr Warning warnings[] = {
		"Bullet Pattern on {machine} has no bullet scene picked, so nothing was fired. Pick one beside Scene.",
		"Bullet Pattern on {machine} has a Count of {count}, so nothing was fired. Give Count 1 or more.",
		"Bullet Pattern on {machine}: {no_place}, so nothing was fired. Pick a 2D or 3D node beside From.",
		"Bullet Pattern on {machine} has nothing picked beside Hits Group, so its bullets hurt nothing and only something solid stops them. Pick what they hit, such as the player.",
		"Bullet Pattern on {machine} aims At A Node, but {no_target}, so it fires the way From faces instead. Pick who to fire at beside Target.",
		"Bullet Pattern on {machine} has a Gap of {gap} in a pattern of {count}, which would leave nothing to fire, so {gap_now} is left out instead.",
		"Bullet Pattern on {machine}: the bullet scene {file} is not a 2D or 3D node at its top, so nothing was fired. Build the bullet on an Area2D in a 2D game or an Area3D in a 3D one.",
		"Bullet Pattern on {machine} fires {bullet_world} bullets from {node}, a {node_world} node, so they cannot fly where it is. Use an Area2D bullet in a 2D game and an Area3D one in a 3D game.",
	};
	// A number outside the enum, below zero or too high, becomes WRONG_WORLD, so the index stays
	// inside the table.
	const int32_t cause = which >= 0 && which < WRONG_WORLD ? which : WRONG_WORLD;
	// These two texts name the scene's file and the node. When that is gone by now, there is
	// nothing to fill them with and nothing is reported.
	if ((cause == NO_BULLET && scene.is_null()) || (cause == WRONG_WORLD && !node)) {
		return;
	}
	// All the words are made whatever the cause, so each one has to cope with a null node or a
	// missing scene.
	const Words words = { { "count", count }, { "gap", gap }, { "gap_now", gap_now }, { "node", node },
		{ "no_place",
				node ? vformat("From, %s, is a %s, which has no place in the game to fire from", node->get_name(),
							   node->get_class())
					 : String("there is no node at From") },
		{ "no_target", target_path.is_empty() ? "no Target is picked" : "there is nothing at Target" },
		{ "file", scene.is_valid() ? scene->get_path().get_file() : String() }, { "bullet_world", flag ? "2D" : "3D" },
		{ "node_world", Object::cast_to<Node3D>(node) ? "3D" : "2D" } };
	// One shot can report both of these and still fly. Each goes under a text key with the
	// action's index in it, such as "bullet pattern no target:3", which keeps the two apart. The
	// other causes go under the bare index.
	if (is_any_of(cause, HITS_NOTHING, NO_TARGET)) {
		const String key =
				vformat(cause == NO_TARGET ? "bullet pattern no target:%d" : "bullet pattern hits nothing:%d", index);
		report_warning(warnings[cause], m, key, words);
	} else {
		report_warning(warnings[cause], m, index, words);
	}
}

// A ring needs its own spacing: at 360 degrees the first and last bullet of a fan would lie on top
// of each other. The sign doesn't matter, and 720 is the same ring as 360.
static bool is_ring(double spread) {
	return Math::abs(spread) >= 360;
}

static String bullets_in_words(const Pattern &pattern) {
	String noun = not_picked();
	if (pattern.scene.is_valid()) {
		// A scene that was never saved to a file has no path to take a name from.
		const String path = pattern.scene->get_path();
		noun = path.is_empty() ? String("bullets") : path.get_file().get_basename();
	}
	if (pattern.count <= 1) {
		// The first letter picks the article, so arrow.tscn reads "an arrow" and pellet.tscn "a
		// pellet".
		return vformat(!noun.is_empty() && String("aeiou").contains(noun.left(1).to_lower()) ? "an %s" : "a %s", noun);
	}
	if (is_ring(pattern.spread)) {
		return vformat("a ring of %d %s", pattern.count, noun);
	}
	return pattern.spread > 0 ? vformat(String::utf8("%d %s across %s°"), pattern.count, noun, number(pattern.spread))
							  : vformat("%d %s", pattern.count, noun);
}

String Pattern::summary_default() const {
	String line = "Fire " + bullets_in_words(*this);
	if (aim == AN_ANGLE) {
		line += vformat(String::utf8(" at %s°"), number(angle));
	} else if (aim == ALONG_A_DIRECTION) {
		line += vformat(" along %s", said(direction));
	} else if (aim == AT_A_NODE) {
		line += vformat(" at %s", name_in_line(target_path, "nothing yet"));
	}
	// A single bullet can have no gap, since plan holds the gap below the count, so the line
	// doesn't promise one.
	if (gap >= 1 && count >= 2) {
		line += vformat(" with a gap of %d", gap);
	}
	if (turn_each_shot != 0) {
		line += vformat(String::utf8(", turning %s° a shot"), number(turn_each_shot));
	}
	if (every_seconds > 0) {
		line += vformat(" every %s s", number(every_seconds));
	}
	return line;
}

// Also false for null, which is how fire catches a From or a Target that isn't there.
static bool has_a_flat_place(const Node *node) {
	return Object::cast_to<Node3D>(node) || Object::cast_to<Node2D>(node);
}

// In 3D a pattern lies on the ground: x and z.
static Vector2 laid_flat(const Variant &place) {
	// The height is dropped: (1, 5, 2) becomes (1, 2).
	return place.get_type() == Variant::VECTOR2 ? Vector2(place) : Vector2(Vector3(place).x, Vector3(place).z);
}

// The way stays zero unless the node is placed in 2D or 3D. fire has made sure of that for From
// before this is reached.
static Vector2 way_faced_by(Node *node) {
	Vector2 way;
	with_2d_or_3d<Node2D, Node3D>(node, [&](auto &placed) { way = laid_flat(way_ahead_of(placed)); });
	return way;
}

// The middle of the pattern in radians, before the turn is added. Each way of aiming that can't
// give a direction falls through to the way From faces. The target is null unless the aim is At A
// Node and something with a place was found.
static double aimed_angle(const Work<Pattern> &work, Node *from, const Node *target) {
	if (work->aim == Pattern::AN_ANGLE) {
		return Math::deg_to_rad(work->angle);
	}
	// A direction shorter than about 0.01 has no angle worth using, so it falls through as well.
	if (work->aim == Pattern::ALONG_A_DIRECTION && work->direction.length_squared() > 0.0001) {
		return work->direction.angle();
	}
	// The difference is taken after both places are laid flat, so a target higher or lower in 3D
	// doesn't tilt the aim. From (0, 4) to (3, 4) the way is (3, 0), an angle of 0.
	const Vector2 way = target ? laid_flat(position_of(target)) - laid_flat(position_of(from)) : Vector2();
	// A target right on top of From gives next to no way, and then the facing decides.
	return (way.length_squared() > 0.000001 ? way : way_faced_by(from)).angle();
}

// All is settled before the first bullet is made, since making one runs scripts.
struct Volley {
	// More than anybody could dodge. A count that a variable has let run away must not stop the game.
	static constexpr int64_t most_bullets = 10000;

	// Held here with the other values, so a script that changes the settings halfway through
	// doesn't change the bullets still to come.
	Ref<PackedScene> scene;
	// A Vector2 or a Vector3.
	Variant origin;
	double start_out = 0;
	// In radians and with the turn already in it, while spread and wobble stay in degrees until
	// draw_angle.
	double centre = 0;
	double spread = 0;
	double wobble = 0;
	int64_t count = 0;
	// The first bullet left out. It means nothing while gap is zero.
	int64_t gap_start = 0;
	int64_t gap = 0;
	Dictionary data;

	bool is_2d() const { return origin.get_type() == Variant::VECTOR2; }
	// The end is not part of the gap: a start of 2 and a gap of 3 leave out bullets 2, 3 and 4.
	bool leaves_out(int64_t bullet) const { return bullet >= gap_start && bullet < gap_start + gap; }

	// Draws a new random wobble at each call, so call it once for a bullet and use that angle for
	// both its start and its flight.
	double draw_angle(int64_t bullet) const {
		const double width = Math::deg_to_rad(spread);
		// A ring divides the circle by the count, so 4 bullets sit at 0, 90, 180 and 270 degrees
		// from the centre. A fan divides by one less, so that both edges get a bullet: 5 across 40
		// degrees sit at -20, -10, 0, 10 and 20. A single bullet goes down the middle, which also
		// avoids dividing by zero.
		const double offset = count == 1 ? 0
				: is_ring(spread)		 ? bullet * Math::TAU / count
										 : bullet * width / (count - 1) - width / 2;
		return centre + offset + (wobble > 0 ? Math::deg_to_rad(UtilityFunctions::randf_range(-wobble, wobble)) : 0);
	}

	// In 3D the second flat number goes on z and the height stays that of the origin. At 90
	// degrees and 8 out, (0, 3, 0) gives (0, 3, 8).
	Variant start_for(double angle) const {
		const Vector2 out = Vector2(Math::cos(angle), Math::sin(angle)) * start_out;
		return is_2d() ? Variant(Vector2(origin) + out) : Variant(Vector3(origin) + Vector3(out.x, 0, out.y));
	}
};

// What the bullets of one shot have in common. The same dictionary goes along with each of them,
// so nothing that differs from bullet to bullet belongs in it.
static Dictionary bullet_data(const Work<Pattern> &work) {
	Dictionary data;
	data[TW_NAME("speed")] = work->speed;
	data[TW_NAME("seconds")] = work->lifetime;
	data[TW_NAME("group")] = work->hits_group;
	data[TW_NAME("event")] = work->hit_event;
	data[TW_NAME("damage")] = work->damage;
	data[TW_NAME("pierce")] = work->pierce;
	data[TW_NAME("bounces")] = work->bounces;
	// From degrees a second to radians a second.
	data[TW_NAME("homing")] = Math::deg_to_rad(work->homing);
	data[TW_NAME("shooter")] = work.target();
	return data;
}

// Needs a From with a place and a Count of at least 1, both checked by fire. Calling it counts as
// a shot, since it moves the turn on.
static Volley plan(Work<Pattern> &work, Node *from, const Node *target) {
	double &turned = work.own().degrees_turned;
	Volley volley;
	volley.scene = work->scene;
	volley.origin = position_of(from);
	volley.start_out = work->start_out;
	// Reads the turn before this shot's step is added below, so the first shot goes exactly where
	// it is aimed.
	volley.centre = Math::deg_to_rad(turned) + aimed_angle(work, from, target);
	volley.spread = work->spread;
	volley.wobble = work->wobble;
	volley.count = MIN(work->count, Volley::most_bullets);
	// At least one bullet is left to fire: a gap of 9 in a count of 5 becomes 4. With a count
	// below 1 the upper limit would fall under the lower one.
	volley.gap = CLAMP(work->gap, int64_t(0), volley.count - 1);
	// Both ends can be drawn, and the gap fits in whole wherever it starts. With 8 bullets and a
	// gap of 2 the start is 0 to 6, and 6 leaves out the last two.
	volley.gap_start = volley.gap > 0 ? UtilityFunctions::randi_range(0, volley.count - volley.gap) : 0;
	volley.data = unmoved(bullet_data(work));
	// Through the reference this changes Memory, so the next shot starts from the new turn.
	turned += work->turn_each_shot;
	return volley;
}

// False when it came to an end before its last bullet.
static bool shoot(Work<Pattern> &work, const Volley &volley, const HeldNode &from, const HeldNode &parent) {
	for (int64_t i = 0; i < volley.count; i++) {
		if (volley.leaves_out(i)) {
			continue;
		}
		// Asked for again for each bullet, because the scripts run by the one before may have
		// freed the parent.
		Node *under = parent.get();
		if (!under) {
			return false;
		}
		const double angle = volley.draw_angle(i);
		const Variant made =
				addon::bullets.call(TW_NAME("fire"), volley.scene, under, volley.start_for(angle), angle, volley.data);
		const Node *bullet = as_node(made);
		// The bullets share one scene, so when one can't be made the rest would fail too. Stopping
		// gives one warning instead of one for each bullet.
		if (!bullet) {
			TW_WARN(work, _warn_bullets, NO_BULLET, nullptr);
			return false;
		}
		// Which world a bullet belongs to is known only once it is made, so the first one is taken
		// away again and ends the shot. From may be gone by then, in which case _warn_bullets
		// stays silent.
		if (const bool is_flat = Object::cast_to<Node2D>(bullet); is_flat != volley.is_2d()) {
			addon::bullets.call(TW_NAME("remove"), made);
			TW_WARN(work, _warn_bullets, WRONG_WORLD, from.get(), is_flat);
			return false;
		}
	}
	return true;
}

// Causes that leave nothing to fire return early. Those that only change the shot are reported
// after the plan is made, and the bullets fly all the same.
static void fire(Work<Pattern> &work) {
	SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	if (work->scene.is_null() || work->count < 1) {
		return TW_WARN(work, _warn_bullets, work->scene.is_null() ? NO_SCENE : NO_COUNT, nullptr);
	}
	Node *from = work.node(work->from_path);
	if (!has_a_flat_place(from)) {
		return TW_WARN(work, _warn_bullets, NO_PLACE, from);
	}
	const bool aims_at_a_node = work->aim == Pattern::AT_A_NODE;
	// An empty path stands for Self beside From. Here it has to mean that nobody is picked, so it
	// is not looked up.
	const Node *target = aims_at_a_node && !work->target_path.is_empty() ? work.node(work->target_path) : nullptr;
	const bool has_target = has_a_flat_place(target);
	// Comes before the warnings, since WIDE_GAP tells the gap that the plan settled on.
	const Volley volley = plan(work, from, has_target ? target : nullptr);
	const HeldNode shooter(from);
	// A From outside the tree has no scene beside it to use, so the bullets go under the current
	// scene. If there is none, shoot ends before its first bullet.
	const HeldNode parent(from->is_inside_tree() ? scene_beside(from) : tree->get_current_scene());

	if (is_empty(work->hits_group)) {
		TW_WARN(work, _warn_bullets, HITS_NOTHING, nullptr);
	}
	if (aims_at_a_node && !has_target) {
		TW_WARN(work, _warn_bullets, NO_TARGET, nullptr);
	}
	if (work->gap >= work->count) {
		TW_WARN(work, _warn_bullets, WIDE_GAP, nullptr, false, volley.gap);
	}
	// Played once for the whole shot, and only when it got to its last bullet.
	if (shoot(work, volley, shooter, parent) && work->sound.is_valid()) {
		addon::bullets.call(TW_NAME("play_shot_sound"), tree, work->sound, work->sound_bus);
	}
}

// With a Count that isn't typed in, the number may be larger once the game runs, so Spread and Gap
// stay in view.
static bool fires_several(const Pattern &pattern) {
	return pattern.count >= 2 || !pattern.is_typed_in("count");
}

TW_DESCRIBE(TWBulletPatternAction) {
	// Two halves of the same action: fire runs for the first shot here, and again from the update
	// below when another is due.
	kind.does_once<first_time<Pattern, fire>>();
	kind.update<again_when_due<Pattern, fire>>();

	// Shared by Gap, Pierce and Bounces, where zero means none and the box takes more than 100.
	const char *from_none = "0,100,1,or_greater,hide_slider";
	TW_SETTING(scene,
			"The bullet scene. It is an area with a collision shape and a picture or a model, an Area2D in a 2D game and an Area3D in a 3D one. Its collision layer says what it is, and its mask what it touches (the hurt boxes of what it hits, and the walls).");
	TW_SETTING(from_path,
			"Where the bullets start from, and, for The Way It Faces, which way that is. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(aim, "Which way the middle of the pattern points.");
	TW_SETTING(target_path, "The node to fire at, for At A Node.").shown_for<&self_type::aim, AT_A_NODE>();
	TW_SETTING(direction,
			"The direction, for Along A Direction. In a 3D game the two numbers are across and forward, as Get Input Vector gives them.")
			.shown_for<&self_type::aim, ALONG_A_DIRECTION>();
	TW_SETTING(angle, "The angle in degrees, for An Angle.").shown_for<&self_type::aim, AN_ANGLE>();
	TW_SETTING(count, "How many bullets each shot fires.").range("1,100,1,or_greater,hide_slider");
	TW_SETTING(spread,
			"How wide the pattern is, in degrees, from the first bullet to the last. 30 is a shotgun fan and 360 a whole ring.")
			.range("0,360,0.1,suffix:°,hide_slider")
			.shown_when(fires_several);
	TW_SETTING(wobble,
			"Each bullet's way wobbles by up to this many degrees either side, as a gun that is not quite steady.")
			.range("0,180,0.1,suffix:°,hide_slider");
	TW_SETTING(turn_each_shot,
			"Turn the whole pattern this many degrees more each time it fires. A ring that fires again and again, turned a little each time, is a spiral.");
	TW_SETTING(gap,
			"Leave out this many bullets side by side, at a different place each shot, to make a wall with a gap to slip through.")
			.range(from_none)
			.shown_when(fires_several);
	TW_SETTING(speed, "How fast the bullets fly, in pixels a second in 2D or metres a second in 3D.").amount();
	TW_SETTING(start_out,
			"Start the bullets this far out from From along their way, in pixels in 2D or metres in 3D, so a ring fired by a boss starts outside it.")
			.amount();
	TW_SETTING(every_seconds,
			"Keep firing another shot every this many seconds for as long as the state runs. Zero fires just the one.")
			.seconds();
	TW_SETTING(lifetime, "Seconds a bullet flies before it is gone.").seconds();
	TW_SETTING(hits_group,
			"What the bullets hit. Pick it in the scene, such as the player for an enemy's bullets, or every copy of an enemy for the player's. A Hurt Box inside it counts. Empty hits nothing, so the bullets fly until something solid stops them.");
	TW_SETTING(hit_event,
			"The event sent to what a bullet hits, carrying Damage. Something with a Hurt Box is hurt through it instead, and its machine is sent the Hurt Box's own HURT or DIED. Empty sends nothing.");
	TW_SETTING(damage,
			"What the hit event carries, or, for something with a Hurt Box, the health it takes before its defence.")
			.range("0,1000,0.1,or_greater,hide_slider");
	TW_SETTING(pierce, "How many more things a bullet can pass through after its first hit.").range(from_none);
	TW_SETTING(bounces, "How many times a bullet bounces off walls before a wall stops it.").range(from_none);
	TW_SETTING(homing,
			"Turn toward the nearest thing in Hits Group by up to this many degrees a second. Zero flies straight.")
			.range("0,720,0.1,or_greater,suffix:°,hide_slider");
	TW_SETTING(sound,
			"A sound played each time it fires. However many fire it in the same frame, only a few copies play together, and a room of enemies firing never builds into a roar.");
	TW_SETTING(sound_bus,
			"The mixer bus the sound plays through, such as Effects, so an Options menu's volume reaches it.")
			.shown_when([](const Pattern &pattern) { return pattern.sound.is_valid(); });

	// The defaults stand for node, flag and gap_now, so a warning that needs none of them can
	// leave them out.
	TW_METHOD(_warn_bullets, "m", "index", "which", "node", "flag", "gap_now", DEFVAL(Variant()), DEFVAL(false),
			DEFVAL(0));
}
