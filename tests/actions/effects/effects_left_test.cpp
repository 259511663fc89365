/*
 * With one physics step a second, a fade of 0.5 s must still be halfway after 15 drawn frames, so
 * alpha is near 0.5.
 */
#include "support/kind_tables.hpp"

using namespace godot;
using namespace test;

TEST("A body's tint fades with the frames that are drawn, however seldom physics steps") {
	Engine::get_singleton()->set_physics_ticks_per_second(1);
	Node *body = in_tree(node("CharacterBody2D", "Body"));
	doing("TWSetModulateAction", { { "change", 2 }, { "alpha", 0 }, { "duration", 0.5 } }, {}, body);
	play(15);
	CHECK(Math::abs(Color(body->get("modulate")).a - 0.5) < 0.1);
}
