#include "base/physics_frame.hpp"
#include "base/script_table.hpp"
#include "kind/kind.hpp"
#include "toolbox/gameplay/items.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/texture2d.hpp>

using namespace godot;

enum { NO_CHARACTER, NO_STRENGTH, NO_AIM };

class TWAttackAction : public TWMachineAction {
	TW_KIND(TWAttackAction, TWMachineAction,
			"Swing the weapon that the character wears, or punch when it wears none. Whatever the swing touches that has a Hurt Box takes the weapon's damage and the character's strength. It finishes when the swing is over.")

	StringName slot = "Weapon";
	StringName strength_variable = "strength";
	StringName hurts_group = "enemies";
	double unarmed_damage = 1;
	double unarmed_reach = 0.8;
	StringName hit_event;
	bool show_weapon = true;
	StringName aim_at_variable;

	struct Memory {
		// 0 once it is put away.
		double seconds = 0;
		HeldNode box;
		// The weapon's picture.
		HeldNode shown;
		Vector2 heading;
	};

	String summary_default() const override { return vformat("Attack with the %s", String(slot).to_lower()); }
	bool wants_physics_default() const override { return physics_runs_apart(); }

	TW_WARNING(_warn_attack, TWMachineBase *m, int32_t index, int32_t which, Node *body) {
		if (which == NO_CHARACTER) {
			const String what =
					body ? vformat("%s is a %s", body->get_name(), body->get_class()) : String("there is none");
			report_warning("Attack on {machine} needs a 2D or 3D character to swing from, and {what}.", m, index,
					{ { "what", what } });
		} else if (which == NO_STRENGTH) {
			report_warning(
					"Attack on {machine} adds a variable called {variable} to its damage, but this machine has no variable of that name, so nothing is added. Is it spelt as in the Variables tab?",
					m, vformat("attack strength:%d", index), { { "variable", strength_variable } });
		} else if (which == NO_AIM) {
			report_warning(
					"Attack on {machine} swings at whoever {variable} names, but this machine has no variable of that name, so it swings the way it last moved. Is it spelt as in the Variables tab?",
					m, vformat("attack aim:%d", index), { { "variable", aim_at_variable } });
		}
	}
};

// What is swung.

// Nil for a punch, which is also what an item that does no damage gives. Nobody else may hold the item.
static Variant worn_weapon(Work<TWAttackAction> &work) {
	Node *bag = inventory_on(work.target(), Inventory::WORN);
	const Variant worn = bag ? bag->call(TW_NAME("worn"), work->slot) : Variant();
	const Object *item = object_in(worn);
	return item && as_number(item->get(TW_NAME("damage"))) > 0 ? worn : Variant();
}

static double reach_of(const Object *weapon, const TWAttackAction &action) {
	return weapon ? as_number(weapon->get(TW_NAME("reach"))) : action.unarmed_reach;
}

namespace {

struct Swing {
	double damage;
	double reach;
	double seconds = 0.25;
	double knockback = 0.5;
	Ref<Texture2D> picture;
	// In the character's own frame. In 2D it has no z.
	Vector3 direction;

	Swing(const Object *weapon, const TWAttackAction &action) :
			damage(action.unarmed_damage), reach(reach_of(weapon, action)) {
		if (weapon) {
			damage = as_number(weapon->get(TW_NAME("damage")));
			seconds = std::fmax(as_number(weapon->get(TW_NAME("swing_seconds"))), 0.05);
			knockback = as_number(weapon->get(TW_NAME("knockback")));
			picture = weapon->get(TW_NAME("icon"));
		}
	}
};

} // namespace

// Which way it goes.

static ScriptTable last_moves(addon::move, "_heading");

static Vector2 way_ahead(const Node2D &character) {
	const Variant moved = last_moves.get().get(int64_t(character.get_instance_id()), Variant());
	if (is_side_on(&character)) {
		// After a jump on the spot it last moved down.
		const real_t way = is_vector(moved) ? as_vector2(moved).x : 0;
		const bool left = std::abs(way) > 0.001 ? way < 0 : faces_left(&character);
		return left ? Vector2(-1, 0) : Vector2(1, 0);
	}
	return is_vector(moved) ? as_vector2(moved) : way_ahead_of(character);
}

static Vector3 way_ahead(const Node3D &character) {
	return way_ahead_of(character);
}

static Vector3 in_own_frame(const Node2D &character, const Vector2 &direction) {
	const Vector2 own = character.get_global_transform().basis_xform_inv(direction).normalized();
	return Vector3(own.x, own.y, 0);
}

static Vector3 in_own_frame(const Node3D &character, const Vector3 &direction) {
	const Basis basis = character.get_global_basis();
	return basis.determinant() == 0 ? Vector3() : basis.inverse().xform(direction).normalized();
}

// Walking tells whether a character is seen from the side. One that has never walked is when it stands on a floor.
static void find_out_how_it_is_seen(Node2D &character) {
	constexpr real_t half_a_metre = 16;
	CharacterBody2D *body = Object::cast_to<CharacterBody2D>(&character);
	if (!body || is_side_on(body) || body->get_motion_mode() == CharacterBody2D::MOTION_MODE_FLOATING ||
			last_moves.get().has(int64_t(body->get_instance_id())) || !can_ask_physics()) {
		return;
	}
	if (body->test_move(body->get_global_transform(), body->get_up_direction() * -half_a_metre)) {
		mark_side_on(body);
	}
}

// The character turns to a foe who is within reach, or nearly. Otherwise it swings straight ahead.
template <typename N>
static Vector3 take_aim(N &character, Node *foe, double reach) {
	const N *other = Object::cast_to<N>(foe);
	VectorOf<N> offset;
	if (other && other->is_inside_tree()) {
		offset = other->get_global_position() - character.get_global_position();
	}
	if constexpr (!is_flat<N>) {
		offset.y = 0;
	}
	constexpr double leeway = is_flat<N> ? 40 : 0.8;
	if (offset.length() > 0.001 && offset.length() <= reach * 1.5 + leeway) {
		if constexpr (is_flat<N>) {
			find_out_how_it_is_seen(character);
		}
		turn_toward(&character, offset.normalized(), 1);
		return in_own_frame(character, offset);
	}
	return in_own_frame(character, way_ahead(character));
}

// The hit box and the weapon's picture stay under the character from one swing to the next, out of its scripts' sight.

// A new one has no parent yet. Null without the add-on's script.
static Node *swinging_box(const Node *character) {
	const auto is_kept = [](const Node *child) {
		return is_same(child->get_name(), TW_NAME("Swing")) && addon::hit_box.runs_on(child);
	};
	if (Node *kept = first_child(character, is_kept, true)) {
		return kept;
	}
	Node *box = as_node(addon::hit_box.call(TW_NAME("new")));
	ERR_FAIL_NULL_V(box, nullptr);
	// It goes where it is aimed, and hits each thing once a swing.
	box->set_name(TW_NAME("Swing"));
	box->set(TW_NAME("shape"), 1);
	box->set(TW_NAME("hit_again"), 1);
	box->set(TW_NAME("on"), false);
	return box;
}

static Sprite2D *weapon_sprite(const Node *character) {
	const auto is_kept = [](const Node *child) {
		return is_same(child->get_name(), TW_NAME("SwungWeapon")) && Object::cast_to<Sprite2D>(child);
	};
	Node *kept = first_child(character, is_kept, true);
	Sprite2D *sprite = kept ? Object::cast_to<Sprite2D>(kept) : memnew(Sprite2D);
	sprite->set_name(TW_NAME("SwungWeapon"));
	return sprite;
}

// Calls `then` once the part is under the character, which for one that is still getting ready is at the frame's end.
template <typename F>
static void keep_under_character(Work<TWAttackAction> &work, Node *part, F then) {
	if (part->get_parent()) {
		then();
	} else {
		join_safely(work.machine, work.target(), part, "Attack: join the character",
				[then](Node *character, Node *joining) {
					character->add_child(joining, false, Node::INTERNAL_MODE_BACK);
					then();
				});
	}
}

static void arm(Work<TWAttackAction> &work, const Swing &swing) {
	Node *box = work.own().box.get();
	if (!box || !box->get_parent()) {
		return;
	}
	box->set(TW_NAME("damage"), swing.damage);
	box->set(TW_NAME("damage_variable"), StringName());
	box->set(TW_NAME("hurts_group"), work->hurts_group);
	box->set(TW_NAME("knockback"), swing.knockback);
	box->set(TW_NAME("hit_event"), work->hit_event);
	box->call(TW_NAME("aim"), swing.reach / 2, swing.direction * real_t(swing.reach / 2));
	// Off and on makes it a new swing, which may hit those again that the last one did.
	box->set(TW_NAME("on"), false);
	box->set(TW_NAME("on"), true);
}

// The picture sweeps from a radian before the swing's direction to a radian past it, point outward.
static void hold_weapon(Sprite2D *sprite, const Vector2 &heading, double reach, double share_done) {
	const real_t angle = heading.angle() + real_t(2 * share_done - 1);
	sprite->set_position(Vector2::from_angle(angle) * real_t(reach * 0.6));
	sprite->set_rotation(angle + real_t(Math::PI / 2));
}

static void show_weapon(Work<TWAttackAction> &work, Node2D *character, const Swing &swing) {
	Sprite2D *sprite = weapon_sprite(character);
	const Vector2 heading(swing.direction.x, swing.direction.y);
	const int32_t size = MAX(swing.picture->get_width(), swing.picture->get_height());
	work.own().shown = HeldNode(sprite);
	work.own().heading = heading;
	sprite->set_texture(swing.picture);
	sprite->set_scale(Vector2(1, 1) * real_t(size > 0 ? std::fmin(swing.reach * 0.8 / size, 1.0) : 1.0));
	hold_weapon(sprite, heading, swing.reach, 0);
	if (sprite->get_parent()) {
		sprite->set_visible(true);
	} else {
		keep_under_character(work, sprite, [] {});
	}
}

// The swing.

static void warn_of_missing_variables(Work<TWAttackAction> &work) {
	const auto is_missing = [&](const StringName &name) { return !is_empty(name) && !work.has_variable(name); };
	// Every attack starts out adding "strength", which not every game has.
	if (is_missing(work->strength_variable) && work->strength_variable != TW_NAME("strength")) {
		TW_WARN(work, _warn_attack, NO_STRENGTH, work.target());
	}
	if (is_missing(work->aim_at_variable)) {
		TW_WARN(work, _warn_attack, NO_AIM, work.target());
	}
}

static void start(Work<TWAttackAction> &work) {
	if (!work.target<Node2D>() && !work.target<Node3D>()) {
		return TW_GIVE_UP(work, _warn_attack, NO_CHARACTER, work.target());
	}
	warn_of_missing_variables(work);
	Swing swing(object_in(worn_weapon(work)), *work);
	swing.damage += as_number(work.variable(work->strength_variable));
	Node *character = work.target();
	if (!character || !character->is_inside_tree()) {
		return work.finish();
	}
	with_2d_or_3d<Node2D, Node3D>(character, [&](auto &placed) {
		swing.direction = take_aim(placed, work.node_in(work->aim_at_variable), swing.reach);
	});
	auto &own = work.own();
	own.seconds = swing.seconds;
	if (work.progress() > 0) {
		// It has struck already.
		return;
	}
	Node *box = swinging_box(character);
	if (!box) {
		work.finish();
	}
	ERR_FAIL_NULL(box);
	own.box = HeldNode(box);
	const Callable joined = work.later(
			"Attack: swing", [swing](Work<TWAttackAction> &work, const LateArguments &) { arm(work, swing); });
	keep_under_character(work, box, [joined] {
		if (joined.is_valid()) {
			joined.call();
		}
	});
	Node2D *flat = work.target<Node2D>();
	if (flat && work->show_weapon && swing.picture.is_valid() && own.seconds > 0) {
		show_weapon(work, flat, swing);
	}
}

static void put_away(Work<TWAttackAction> &work) {
	const auto own = std::exchange(work.own(), {});
	// Only once: by the time the state is left, a later attack may be swinging the same box.
	if (!own.seconds) {
		return;
	}
	if (Node *box = own.box.get()) {
		box->set(TW_NAME("on"), false);
	}
	if (Sprite2D *sprite = Object::cast_to<Sprite2D>(own.shown.get())) {
		sprite->set_visible(false);
	}
}

static void go_on(Work<TWAttackAction> &work, double delta) {
	auto &own = work.own();
	if (!own.seconds) {
		return;
	}
	const double left = own.seconds - (work.progress() += delta);
	if (Sprite2D *sprite = Object::cast_to<Sprite2D>(own.shown.get())) {
		const double share_left = CLAMP(left / own.seconds, 0.0, 1.0);
		hold_weapon(sprite, own.heading, reach_of(object_in(worn_weapon(work)), *work), 1 - share_left);
	}
	if (work.is_over(-left, 0)) {
		put_away(work);
		work.finish();
	}
}

TW_DESCRIBE(TWAttackAction) {
	kind.enter<start>();
	kind.update<go_on>();
	kind.exit<put_away>();

	TW_SETTING(slot, "The slot of the character's Inventory that the weapon is worn in.");
	TW_SETTING(strength_variable,
			"A number variable that is added to the damage, such as a strength that grows with levels. Empty adds nothing.");
	TW_SETTING(hurts_group,
			"The group whose members it hurts. Empty hurts anything with a Hurt Box but the character itself.");
	TW_SETTING(unarmed_damage, "The damage of a punch. The strength is added to it too.")
			.range("0,1000,0.1,or_greater,hide_slider");
	TW_SETTING(unarmed_reach, "How far a punch reaches: metres in 3D, pixels in 2D.").metres();
	TW_SETTING(hit_event, "The event sent when the swing lands, carrying what it hit. Empty sends none.");
	TW_SETTING(show_weapon, "In 2D, show the weapon's picture sweeping across in front of the character.");
	TW_SETTING(aim_at_variable,
			"A variable that holds whoever is being fought. When they are within reach, the character turns and swings at them. Empty always swings the way it last moved.");
}
