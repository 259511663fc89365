// What scripts find on nodes under the names that they know.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/tween.hpp>

using namespace godot;
using namespace test;

namespace {

Variant ask(const char *p_class, const char *p_name) {
	return ClassDBSingleton::get_singleton()->class_call_static(p_class, p_name);
}

String kind_of(const Variant &p_value) {
	const Object *object = p_value.get_type() == Variant::OBJECT ? p_value.get_validated_object() : nullptr;
	return object ? object->get_class() : Variant::get_type_name(p_value.get_type());
}

} // namespace

TEST("A change under way is found on what changes as a Tween, and a copy's change leaves it going") {
	const Variant hide = 1;
	const struct {
		const char *kind;
		Properties settings;
		const char *changes;
		Variant name;
		const char *held = "Tween";
	} cases[] = {
		{ "TWSetVisibleAction", { { "what", hide }, { "fade_seconds", 1 } }, "Label",
				ask("TWSetVisibleAction", "fade") },
		{ "TWSetVisibleAction", { { "what", hide }, { "fade_seconds", 1 } }, "Label",
				ask("TWSetVisibleAction", "fading_in"), "bool" },
		{ "TWSetVisibleAction", { { "what", hide }, { "fade_seconds", 1 } }, "Label",
				ask("TWSetVisibleAction", "alpha"), "float" },
		{ "TWSetVisibleAction", { { "what", hide } }, "Label", ask("TWSetVisibleAction", "mouse"), "int" },
		{ "TWSetVisibleAction", { { "what", hide } }, "Label", ask("TWSetVisibleAction", "input_inside"), "Array" },
		{ "TWSetVisibleAction", { { "what", hide } }, "Label", ask("TWSetVisibleAction", "watching"), "Callable" },
		{ "TWStopSoundAction", { { "fade_seconds", 1 } }, "AudioStreamPlayer", ask("TWPlaySoundAction", "fade") },
		{ "TWStopSoundAction", { { "fade_seconds", 1 } }, "AudioStreamPlayer", ask("TWPlaySoundAction", "fade_from"),
				"float" },
		{ "TWSetVolumeAction", { { "what", 0 }, { "over_seconds", 1 } }, "AudioStreamPlayer",
				"_tarnwick_easing_volume" },
		{ "TWSetModulateAction", { { "duration", 1 } }, "Sprite2D", "tarnwick_modulate_tween" },
		{ "TWSetModulateAction", { { "duration", 1 }, { "change", 1 } }, "Sprite2D", "tarnwick_modulate_tween" },
		{ "TWSetLightAction", { { "property", 2 }, { "duration", 1 } }, "OmniLight3D",
				"tarnwick_light_fade_light_energy" },
		{ "TWSetLightAction", { { "enabled", 1 }, { "duration", 1 } }, "PointLight2D", "tarnwick_light_fade_energy" },
		{ "TWSetLightAction", { { "enabled", 1 }, { "duration", 1 } }, "PointLight2D", "tarnwick_light_going", "bool" },
		{ "TWSetLightAction", { { "enabled", 1 }, { "duration", 1 } }, "PointLight2D", "tarnwick_light_energy",
				"float" },
		{ "TWMoveCharacterAction", { { "floats_at_the_top", 0.5 } }, "CharacterBody2D", ask("TWJumpAction", "hangs"),
				"float" },
		{ "TWMoveCharacterAction", { { "gravity", 20 } }, "CharacterBody2D", ask("TWJumpAction", "walk_gravity"),
				"float" },
		{ "TWDriveAction", {}, "CharacterBody3D", ask("TWDriveAction", "speed"), "float" },
		{ "TWScreenEffectAction", { { "effect", 3 }, { "over_seconds", 1 } }, "CanvasModulate",
				"tarnwick_environment_tween_color" },
	};
	for (const auto &each : cases) {
		Node *changed = in_tree(node(each.changes, "Changed"));
		Node *machine = doing(each.kind, each.settings, {}, changed);
		play(3);
		const Variant held = changed->get_meta(each.name, false);
		CHECK_EQ(kind_of(held), each.held);
		Node *copy = in_tree(changed->duplicate(0));
		const Ref<Tween> tween = held.get_type() == Variant::OBJECT ? held : Variant();
		play(3);
		CHECK(tween.is_null() || tween->is_running());
		memdelete(copy);
		memdelete(machine);
		memdelete(changed);
	}
}

TEST("The fade of the screen is found on what covers it, and finishes with the fade") {
	doing("TWFadeScreenAction", { { "fade_seconds", 0.1 } });
	play(2);
	const Ref<Tween> fading = tree()->get_root()->get_node_or_null("TarnwickScreenFade")->get_meta("fading");
	REQUIRE(fading.is_valid());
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
	scene->pack(stone);
	memdelete(stone);
	doing("TWInstantiateAction", { { "scene", scene } }, {}, thrower);
	Node *thrown = tree()->get_root()->find_child("Stone", true, false);
	Node *copy = in_tree(thrown->duplicate());
	for (const Node *each : { thrown, copy }) {
		CHECK_EQ(each->get_meta("tarnwick_made_by"), Variant(thrower));
	}
	tree()->get_root()->remove_child(thrower);
	CHECK(!thrown->has_meta("tarnwick_made_by") && !copy->has_meta("tarnwick_made_by"));
	in_tree(thrower);
	CHECK_EQ(copy->get_meta("tarnwick_made_by"), Variant(thrower));
	memdelete(thrower);
	CHECK(!thrown->has_meta("tarnwick_made_by"));
}
