// What scripts find on nodes under the names that they know.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/tween.hpp>

using namespace godot;
using namespace test;

namespace {

// The name is asked from the class itself, through a static method that takes no arguments, so a
// row checks whatever name the kind gives out instead of spelling it again.
Variant ask(const char *p_class, const char *p_name) {
	return ClassDBSingleton::get_singleton()->class_call_static(p_class, p_name);
}

// An object answers with its class, such as Tween, and any other value with its Variant type, such
// as float. A freed object has no valid pointer left, so it falls through to the type name Object
// and fails a check for Tween.
String kind_of(const Variant &p_value) {
	const Object *object = p_value.get_type() == Variant::OBJECT ? p_value.get_validated_object() : nullptr;
	return object ? object->get_class() : Variant::get_type_name(p_value.get_type());
}

} // namespace

// Each row gets its own node and machine, and what is found on the node is held on to while a copy
// of the node lives beside it for three frames.
TEST("A change under way is found on what changes as a Tween, and a copy's change leaves it going") {
	const Variant hide = 1;
	const struct {
		const char *kind;
		Properties settings;
		const char *changes;
		// What is found there, by its type.
		Properties found;
	} cases[] = {
		{ "TWSetVisibleAction", { { "what", hide }, { "fade_seconds", 1 } }, "Label",
				{ { "Tween", ask("TWSetVisibleAction", "fade") }, { "bool", ask("TWSetVisibleAction", "fading_in") },
						{ "float", ask("TWSetVisibleAction", "alpha") } } },
		{ "TWSetVisibleAction", { { "what", hide } }, "Label",
				{ { "int", ask("TWSetVisibleAction", "mouse") }, { "Array", ask("TWSetVisibleAction", "input_inside") },
						{ "Callable", ask("TWSetVisibleAction", "watching") } } },
		{ "TWStopSoundAction", { { "fade_seconds", 1 } }, "AudioStreamPlayer",
				{ { "Tween", ask("TWPlaySoundAction", "fade") }, { "float", ask("TWPlaySoundAction", "fade_from") } } },
		{ "TWSetVolumeAction", { { "what", 0 }, { "over_seconds", 1 } }, "AudioStreamPlayer",
				{ { "Tween", "_tarnwick_easing_volume" } } },
		{ "TWSetModulateAction", { { "duration", 1 } }, "Sprite2D", { { "Tween", "tarnwick_modulate_tween" } } },
		{ "TWSetModulateAction", { { "duration", 1 }, { "change", 1 } }, "Sprite2D",
				{ { "Tween", "tarnwick_modulate_tween" } } },
		{ "TWSetLightAction", { { "property", 2 }, { "duration", 1 } }, "OmniLight3D",
				{ { "Tween", "tarnwick_light_fade_light_energy" } } },
		{ "TWSetLightAction", { { "enabled", 1 }, { "duration", 1 } }, "PointLight2D",
				{ { "Tween", "tarnwick_light_fade_energy" }, { "bool", "tarnwick_light_going" },
						{ "float", "tarnwick_light_energy" } } },
		{ "TWMoveCharacterAction", { { "floats_at_the_top", 0.5 } }, "CharacterBody2D",
				{ { "float", ask("TWJumpAction", "hangs") } } },
		{ "TWMoveCharacterAction", { { "gravity", 20 } }, "CharacterBody2D",
				{ { "float", ask("TWJumpAction", "walk_gravity") } } },
		{ "TWDriveAction", {}, "CharacterBody3D", { { "float", ask("TWDriveAction", "speed") } } },
	};
	for (const auto &each : cases) {
		Node *changed = in_tree(node(each.changes, "Changed"));
		Node *machine = doing(each.kind, each.settings, {}, changed);
		play(3);
		Array held;
		for (const auto &[type, name] : each.found) {
			// A name that isn't there gives an empty String, which matches none of the types in
			// the table, so the check fails with String as the type it found.
			held.push_back(changed->get_meta(name, ""));
			CHECK_EQ(kind_of(held[held.size() - 1]), type);
		}
		// With no flags the copy takes over no signal connections, groups or scripts, but it still
		// enters the tree with the node's other properties.
		Node *copy = in_tree(changed->duplicate(0));
		play(3);
		for (const Variant &value : held) {
			// Plain values become an empty Ref here, so the check below passes them and asks
			// tweens alone whether they still run. The array holds its own reference, so a tween
			// can be asked even if the node has dropped it.
			const Ref<Tween> tween = value.get_type() == Variant::OBJECT ? value : Variant();
			CHECK(tween.is_null() || tween->is_running());
		}
		memdelete(copy);
		// The machine sits below the node it changes. Freeing that node first would free the
		// machine with it, and this pointer would then be deleted twice.
		memdelete(machine);
		memdelete(changed);
	}
}

TEST("A change of an environment is found on the node's own") {
	Node *sky = in_tree(node("WorldEnvironment", "Sky", { { "environment", resource("Environment") } }));
	doing("TWSetEnvironmentAction", { { "duration", 1 } }, {}, sky);
	play(2);
	// The environment is read back after the change has begun, so the check looks at the resource
	// that the node holds by then, whether or not it is the one given above.
	const Ref<Resource> environment = sky->get("environment");
	CHECK_EQ(kind_of(environment->get_meta("tarnwick_environment_tween_fog_density", false)), "Tween");
}

TEST("The fade of the screen is found on what covers it, and finishes with the fade") {
	// At 60 frames a second, 0.1 s is about 6 frames: after 2 the fade is still going, and 12 more
	// take it past its end.
	doing("TWFadeScreenAction", { { "fade_seconds", 0.1 } });
	play(2);
	const Ref<Tween> fading = tree()->get_root()->get_node_or_null("TarnwickScreenFade")->get_meta("fading");
	REQUIRE(fading.is_valid());
	// A count and not a flag, so that a signal sent twice would fail as well.
	int finished = 0;
	fading->connect("finished", callable([&](const Array &) {
		finished++;
		return Variant();
	}));
	play(12);
	CHECK_EQ(finished, 1);
}

TEST("Who made a thing is named on it while that is in the tree, also on its copy") {
	Node *thrower = in_tree(node("Node2D", "Thrower"));
	Node *stone = node("Node2D", "Stone");
	const Ref<PackedScene> scene = resource("PackedScene");
	// Packing writes the node down in the scene, so the original can be freed before anything is
	// made from it.
	scene->pack(stone);
	memdelete(stone);
	doing("TWInstantiateAction", { { "scene", scene } }, {}, thrower);
	// The last argument also lets nodes without an owner be found. A node added while the game
	// runs may have none, and the search would pass it over by default.
	Node *thrown = tree()->get_root()->find_child("Stone", true, false);
	Node *copy = in_tree(thrown->duplicate());
	for (const Node *each : { thrown, copy }) {
		CHECK_EQ(each->get_meta("tarnwick_made_by"), Variant(thrower));
	}
	// The thrower is taken out of the tree but not freed, which is enough to take its name off
	// both things. Coming back puts it there again, and freeing it at the end counts as leaving
	// too.
	tree()->get_root()->remove_child(thrower);
	CHECK(!thrown->has_meta("tarnwick_made_by") && !copy->has_meta("tarnwick_made_by"));
	in_tree(thrower);
	CHECK_EQ(copy->get_meta("tarnwick_made_by"), Variant(thrower));
	memdelete(thrower);
	CHECK(!thrown->has_meta("tarnwick_made_by"));
}
