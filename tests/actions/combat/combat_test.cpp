/*
 * Checks attacking, healing and hurting on small characters built in code. The helpers attach the
 * runtime's scripts to plain nodes and resources, and `patient` makes a body whose hurt box and
 * machine work together, so that a heal can be seen both in health and in the event's payload. The
 * swing tests start an attack, look up the children it adds to the character by name, and step
 * frames to see the swing arm, move and end.
 */
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/sprite2d.hpp>

using namespace godot;
using namespace test;

namespace {

// Works for node pointers and for Ref alike, since both are used through ->, and hands the object
// back so that calls can be nested.
template <typename O>
O scripted(O p_object, const char *p_script, const Properties &p_properties = {}) {
	p_object->set_script(
			ResourceLoader::get_singleton()->load(vformat("res://addons/tarnwick/runtime/%s.gd", p_script)));
	// The script has to be attached first, because the properties it declares do not exist on the
	// object before that.
	for (const auto &[name, value] : p_properties) {
		p_object->set(name, value);
	}
	return p_object;
}

// Its machine keeps what HEALED carries in `given`.
Node *patient(const Variant &p_health, const Properties &p_limits) {
	Node *body = node("Node3D", "Patient");
	body->add_child(scripted(node("Node", "HurtBox"), "hurt_box"));
	// HEALED leads from Ill to Better and leaves its payload in `given`, which therefore stays
	// null when no such event arrives.
	body->add_child(machine(design(Array::make(state("Ill", { { "HEALED", "Better", "given" } }), state("Better")),
			{ { "variables", Array::make(variable("health", p_health, p_limits), variable("given", Variant())) } })));
	// The body enters the tree last, so its hurt box and machine are both in place when they
	// become ready.
	return in_tree(body);
}

Node *inner(const Node *p_character, const char *p_name) {
	return p_character->get_node_or_null(p_name);
}

} // namespace

TEST("Combat actions read as what they do, and say whom they can't work on") {
	expect_captions({
			{ "TWAttackAction", {}, "Attack with the weapon" },
			{ "TWHealAction", { { "revives", true } }, "Heal Self by 1, reviving it if beaten" },
			{ "TWHurtAction", { { "attacker_path", NodePath("../Trap") } }, "Hurt Self by 1, from Trap" },
	});
	// The owner's class is part of a row where it matters: a plain Node has no position to swing
	// from, while Node2D and Node3D get past that check to the next one.
	expect_warnings({
			{ "TWAttackAction", {},
					"Attack on Machine needs a 2D or 3D character to swing from, and Owner is a Node." },
			{ "TWAttackAction", { { "strength_variable", "might" } }, "Attack on Machine adds a variable called might",
					"Node2D", {}, false },
			{ "TWAttackAction", { { "aim_at_variable", "foe" } }, "Attack on Machine swings at whoever foe names",
					"Node3D", {}, false },
			{ "TWHealAction", { { "target_path", NodePath("../Gone") } },
					"Heal on Machine: there is nothing here to heal." },
			{ "TWHealAction", {}, "Heal on Machine: Owner has no Hurt Box" },
			{ "TWHurtAction", { { "target_path", NodePath("../Gone") } },
					"Hurt on Machine: there is nothing here to hurt." },
			{ "TWHurtAction", {}, "Hurt on Machine: Owner has no Hurt Box" },
	});
}

TEST("Health is given back up to its most, and the healed one hears how much") {
	Reports reports;
	// An int health takes whole steps: 0.4 still gives 1, and 2.5 gives 3. A float health of 3.5
	// takes 0.25 as it is. From 8 of 10 an amount of 5 gives only 2, and that 2 is what HEALED
	// carries. At 10 of 10.5 no whole step fits, so nothing is given and no event is sent.
	const struct {
		Variant health;
		Variant most;
		Properties settings;
		Variant after;
		Variant given;
		const char *warning = "";
	} cases[] = {
		{ 8, 10, { { "amount", 5 } }, 10, 2 },
		{ 5, 10, { { "amount", 0.4 } }, 6, 1 },
		{ 5, 10, { { "amount", 2.5 } }, 8, 3 },
		{ 3.5, 10, { { "amount", 0.25 } }, 3.75, 0.25 },
		{ 10, 10, {}, 10, Variant() },
		{ 10, 10.5, {}, 10, Variant() },
		{ 5, 10, { { "healed_event", "" } }, 6, Variant() },
		{ -3, 10, { { "revives", true } }, -2, 1 },
		{ 0, 10, {}, 0, Variant(), "Patient's health has run out" },
		{ 5, 10, { { "amount", 0 } }, 5, Variant(), "Amount is 0" },
		{ 5, Variant(), { { "amount", 20 } }, 25, 20, "Patient's health has no Max" },
	};
	for (const auto &each : cases) {
		// A null `most` becomes an empty `never_above`, which stands for health without a maximum.
		Node *body = patient(each.health,
				{ { "never_above", each.most.get_type() == Variant::NIL ? String() : each.most.stringify() } });
		Node *healed = inner(body, "Machine");
		doing("TWHealAction", each.settings, {}, body);
		CHECK_EQ(Array::make(value_in(healed, "health"), value_in(healed, "given")),
				Array::make(each.after, each.given));
		const String told = reports.take();
		// A row without a warning demands silence, so an unexpected report fails it too.
		CHECK(*each.warning ? told.contains(each.warning) : told.is_empty());
		memdelete(body);
	}

	// Damage of 2 every 0.5 s falls at 0, 0.5 and 1 s within 70 frames at 60 a second, so 10 - 3 *
	// 2 leaves 4.
	Node *poisoned = patient(10, {});
	doing("TWHurtAction", { { "damage", 2 }, { "run_mode", 1 }, { "update_interval", 0.5 } }, {}, poisoned);
	play(70);
	CHECK_EQ(value_in(inner(poisoned, "Machine"), "health"), Variant(4));
}

TEST("A swing turns to a foe within reach, and goes straight ahead otherwise") {
	// In 3D the height is left out: a foe at (-2, 9, 0) counts as 2 away and is turned to, one 2.5
	// away is not, and one straight above gives no direction. The offset is half the reach of 1,
	// along -Z in 3D and along X in 2D. A side-on character mirrors the offset to the left instead
	// of rotating.
	const struct {
		const char *kind;
		Properties character;
		Variant foe;
		Vector3 offset;
		const char *turned;
		Variant to;
	} cases[] = {
		{ "Node3D", {}, Vector3(-2, 9, 0), Vector3(0, 0, -0.5), "rotation:y", Math::PI / 2 },
		{ "Node3D", {}, Vector3(-2.5, 0, 0), Vector3(0, 0, -0.5), "rotation:y", 0.0 },
		{ "Node3D", {}, Vector3(0, 1, 0), Vector3(0, 0, -0.5), "rotation:y", 0.0 },
		{ "Node2D", {}, Vector2(0, 30), Vector3(0.5, 0, 0), "rotation", Math::PI / 2 },
		{ "Node2D", { { "metadata/tarnwick_side_on", true } }, Vector2(-30, 0), Vector3(-0.5, 0, 0), "rotation", 0.0 },
		{ "Node2D", { { "metadata/tarnwick_faces_left", true } }, Vector2(300, 0), Vector3(-0.5, 0, 0), "rotation",
				0.0 },
	};
	for (const auto &each : cases) {
		Node *character = in_tree(node(each.kind, "Hero", each.character));
		Node *foe = in_tree(node(each.kind, "Foe", { { "position", each.foe } }));
		doing("TWAttackAction", { { "unarmed_reach", 1 }, { "aim_at_variable", "foe" } }, { { "foe", foe } },
				character);
		CHECK(Vector3(inner(character, "Swing")->get("_offset")).distance_to(each.offset) < 0.001);
		// get_indexed also reads one part of a property, as in "rotation:y".
		CHECK(Math::abs(double(character->get_indexed(each.turned)) - double(each.to)) < 0.001);
	}
}

TEST("A swing that starts with the scene is armed, shows its weapon, and is put away with its state") {
	Reports reports;
	const Ref<Resource> sword = scripted(resource("Resource"), "item",
			{ { "equips_to", "Weapon" }, { "damage", 5.0 }, { "reach", 40.0 },
					{ "icon", resource("PlaceholderTexture2D", { { "size", Vector2(64, 32) } }) } });
	Node *hero = node("Node2D", "Hero");
	hero->add_child(scripted(node("Node", "Worn"), "bag",
			{ { "slot_names", TypedArray<StringName>(Array::make("Weapon")) },
					{ "held", Array::make(scripted(resource("Resource"), "item_stack", { { "item", sword } })) } }));
	// The hero is still outside the tree here, so the attack begins as the whole scene enters it,
	// when its parts are only just becoming ready.
	Node *fighting = doing("TWAttackAction", {}, { { "strength", 3 } }, hero);
	in_tree(hero);
	play(2);
	Node *box = inner(hero, "Swing");
	const Sprite2D *sprite = Object::cast_to<Sprite2D>(inner(hero, "SwungWeapon"));
	REQUIRE(box && sprite);
	CHECK(box->get("on") && sprite->is_visible() && sprite->get_position().y < 0);
	// The sword's 5 and the variable strength's 3 add up to 8.
	CHECK_EQ(box->get("damage"), Variant(8.0));
	CHECK_EQ(sprite->get_scale(), Vector2(0.5, 0.5));
	// Y points down in 2D, so the weapon passes from above the hero to below it.
	play(10);
	CHECK(sprite->get_position().y > 0);
	fighting->call("stop");
	CHECK(!box->get("on") && !sprite->is_visible());

	// Internal children are counted as well, so a second start that added another box or sprite
	// instead of using the first ones would show.
	const int32_t parts = hero->get_child_count(true);
	fighting->call("start");
	CHECK(box->get("on") && sprite->is_visible());
	CHECK_EQ(hero->get_child_count(true), parts);
	// Left to run out this time, the swing finishes and switches its box off without a call to
	// stop.
	play(17);
	CHECK(fighting->call("is_finished", 0) && !box->get("on"));
	CHECK_EQ(reports.take(), String());
}

TEST("An attack without the hit box's script says so and finishes") {
	// This has to come before the attack is made, since the hit box is needed as soon as the swing
	// starts.
	begin_without({ "res://addons/tarnwick/runtime/hit_box.gd" });
	Reports reports;
	CHECK(doing("TWAttackAction", {}, {}, in_tree(node("Node3D", "Hero")))->call("is_finished", 0));
	CHECK_EQ(reports.take().count("\"box\" is null"), 2);
}
