/*
 * Sets a sprite's flip_h or flip_v from a fixed choice, a toggle, a direction in a variable or a
 * body's movement. flip finds the sprite and reads its present flip, flip_wanted decides what it
 * should be, and flip_for turns a direction into that decision. An empty decision means that the
 * sprite stays as it is, which is how slow movement and a missing body are handled. faces_a_way
 * tells the two choices that follow something from the three that happen once, and the repeating,
 * the writing and the shown settings depend on it.
 */
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/nodes/animation_players.hpp"

#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>

using namespace godot;

enum { NO_SPRITE, SPRITE_NOT_THERE, CANNOT_FLIP, BODY_NOT_THERE };

class TWFlipSpriteAction : public TWMachineAction {
	TW_KIND(TWFlipSpriteAction, TWMachineAction,
			"Turn a sprite around so it faces the way it is going. Most 2D characters are drawn facing one way and flipped for the other. This does the flipping, on a Sprite2D or an AnimatedSprite2D (and their 3D cousins). Left on Face The Way It Moves it watches the body every frame, so a character that turns around turns its picture around too, with nothing else to set up. Flipped, Not Flipped and Toggle happen once, as the state starts, whatever Run Mode says, so the state can go on to complete.")

	TW_ENUM(How, FACE_THE_WAY_IT_MOVES, FACE_A_DIRECTION, FLIPPED, NOT_FLIPPED, TOGGLE)

	NodePath sprite_path;
	How how = FACE_THE_WAY_IT_MOVES;
	NodePath body_path;
	StringName direction_variable;
	bool up_and_down = false;
	bool drawn_facing_right = true;
	double least_speed = 0.01;

	// Matches the default of `how`, which has to look at the body again in each frame.
	TWFlipSpriteAction() { set_run_mode(EVERY_FRAME); }

	// Static and given the action, so that TW_DESCRIBE can hand it to shown_when as a condition.
	static bool faces_a_way(const TWFlipSpriteAction &action) {
		return is_any_of(action.how, FACE_THE_WAY_IT_MOVES, FACE_A_DIRECTION);
	}

	String summary_default() const override {
		static constexpr const char *lines[] = { "Face the way it moves{on}", "Face {direction}{on}",
			"Turn {sprite} around", "Face the way it was drawn{on}", "Swap which way it faces{on}" };
		return line_for(how, lines,
				{ { "on", sprite_path.is_empty() ? String() : ": " + name_in_line(sprite_path) },
						{ "direction", direction_variable }, { "sprite", name_in_line(sprite_path, "the sprite") } },
				FACE_THE_WAY_IT_MOVES);
	}
	// The other three must not repeat: a Toggle that ran in every frame would flip the sprite back
	// and forth without end.
	bool may_repeat() const override { return faces_a_way(*this); }

	TW_WARNING(_warn_flip, TWMachineBase *m, int32_t index, int32_t which, Node *sprite) {
		// In the order of the unnamed enum at the top, whose values pick the text.
		static constexpr Warning warnings[] = {
			"Flip Sprite on {machine}: there is no sprite at Self or directly under it to turn. Pick a Sprite2D, AnimatedSprite2D, Sprite3D or AnimatedSprite3D under Sprite.",
			"Flip Sprite on {machine}: Sprite points at {path}, which is not there. Pick the sprite again under Sprite.",
			"Flip Sprite on {machine}: {sprite} is a {class}, which cannot be flipped. Pick a Sprite2D, AnimatedSprite2D, Sprite3D or AnimatedSprite3D under Sprite.",
			"Flip Sprite on {machine}: Body points at {body}, which is not there, so there is no movement to follow. Pick the body again under Body.",
		};
		report_warning(warnings, which, m, index,
				{ { "path", name_in_line(sprite_path) }, { "body", name_in_line(body_path) }, { "sprite", sprite },
						{ "class", sprite ? sprite->get_class() : String() } });
	}
};

using Action = TWFlipSpriteAction;

static bool is_flippable_sprite(const Node *node) {
	return Object::cast_to<Sprite2D>(node) || is_animated_sprite(node) || Object::cast_to<Sprite3D>(node);
}

// As on the screen, where y grows downward. Zero for what has no velocity.
static Vector2 movement_of(Node *body) {
	Variant velocity = velocity_of(body);
	// A rigid body has no `velocity` but a `linear_velocity`. A node with neither leaves this at
	// NIL.
	if (body && velocity.get_type() == Variant::NIL) {
		velocity = body->get(TW_NAME("linear_velocity"));
	}
	// In 3D y grows upward, so it is negated: a Vector3 velocity of (3, 5, 0) becomes (3, -5),
	// which is up and to the right on a screen.
	return as_vector2(velocity) * Vector2(1, velocity.get_type() == Variant::VECTOR3 ? -1 : 1);
}

// Nothing while it is too slow to tell.
static std::optional<bool> flip_for(const Work<Action> &work, const Vector2 &way) {
	// Positive means right, or up when up_and_down is set. Just one axis is looked at, so a
	// character that moves straight up keeps facing left or right as before.
	const double lean = work->up_and_down ? -way.y : way.x;
	// Flipped when the way differs from how the art was drawn. With art that faces right, a way of
	// (-3, 0) gives a lean of -3, and false != true flips it. A way of (3, 0) gives true != true,
	// which doesn't. With least_speed at 0, standing still passes the test and counts as a lean to
	// the right.
	return std::abs(lean) >= work->least_speed ? std::optional((lean >= 0) != work->drawn_facing_right) : std::nullopt;
}

static std::optional<bool> flip_wanted(const Work<Action> &work, bool is_flipped) {
	switch (work->how) {
		case Action::FLIPPED:
			return true;
		case Action::NOT_FLIPPED:
			return false;
		case Action::TOGGLE:
			return !is_flipped;
		case Action::FACE_A_DIRECTION:
			// The direction goes through least_speed as well, so a stick that is almost centred,
			// at 0.005 against the default of 0.01, turns nothing.
			return flip_for(work, as_vector2(work.variable(work->direction_variable)));
		default:
			break;
	}
	Node *body = work.node(work->body_path);
	// Warns just for a path that was filled in and leads nowhere. The sprite then keeps the flip
	// it has.
	if (!body && !work->body_path.is_empty()) {
		TW_WARN(work, _warn_flip, BODY_NOT_THERE, nullptr);
		return std::nullopt;
	}
	return flip_for(work, movement_of(body));
}

static void flip(Work<Action> &work) {
	Node *sprite = find_sprite(work, work->sprite_path, is_flippable_sprite);
	if (!sprite) {
		return TW_WARN(work, _warn_flip, work->sprite_path.is_empty() ? NO_SPRITE : SPRITE_NOT_THERE, nullptr);
	}
	const StringName &property = work->up_and_down ? TW_NAME("flip_v") : TW_NAME("flip_h");
	const Variant held = sprite->get(property);
	// An object gives NIL for a property that it doesn't have, which is how a node that can't be
	// flipped shows itself.
	if (held.get_type() == Variant::NIL) {
		return TW_WARN(work, _warn_flip, CANNOT_FLIP, sprite);
	}
	const std::optional<bool> wanted = flip_wanted(work, held.booleanize());
	// The two choices that follow something can run in every frame, so they write just when the
	// flip changes. The three that happen once write in any case.
	if (wanted && (*wanted != held.booleanize() || !Action::faces_a_way(*work))) {
		sprite->set(property, *wanted);
	}
}

TW_DESCRIBE(TWFlipSpriteAction) {
	kind.does<flip>();

	TW_SETTING(sprite_path, "The sprite to turn. Leave empty for Self, or a sprite directly under it.");
	TW_SETTING(how, "What decides which way it faces.");
	TW_SETTING(body_path,
			"The body whose movement to follow, for Face The Way It Moves. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::how, FACE_THE_WAY_IT_MOVES>();
	TW_SETTING(direction_variable, "The variable holding the direction to face, for Face A Direction.")
			.shown_for<&self_type::how, FACE_A_DIRECTION>();
	TW_SETTING(up_and_down, "Turn it upside down instead of left to right.");
	TW_SETTING(drawn_facing_right,
			"The artwork faces right as it was drawn. Untick it if your art is drawn facing left, and everything turns the other way.")
			.shown_when(faces_a_way);
	TW_SETTING(least_speed,
			"How fast it has to be moving before it counts as changing direction, so it does not flicker when it is nearly still.")
			.amount()
			.shown_when(faces_a_way);
}
