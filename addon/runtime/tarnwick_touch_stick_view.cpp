/*
 * Draws an on-screen stick from the script variables reach and direction. show_at stores them, and
 * _draw reads them back once the engine redraws the node.
 */
#include <godot_cpp/classes/node2d.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static void draw_ring(Node2D *p_view, const Vector2 &p_centre, real_t p_radius) {
	constexpr int sides = 24;
	PackedVector2Array lines;
	for (int i = 0; i < sides; i++) {
		// draw_multiline takes points in pairs, one pair for each line, so every corner goes in
		// twice.
		lines.push_back(p_centre + Vector2(p_radius, 0).rotated(Math::TAU * i / sides));
		lines.push_back(p_centre + Vector2(p_radius, 0).rotated(Math::TAU * (i + 1) / sides));
	}
	p_view->draw_multiline(lines, Color(1, 1, 1, 0.5), 3);
}

// The stick under a thumb: a ring where it came down, and a knob that is pushed about in it.
static const ScriptFile file(
		"res://addons/tarnwick/runtime/tarnwick_touch_stick_view.gd", "", [](ScriptBuilder &script) {
			script.extends("Node2D").variable("reach", 0.0).variable("direction", Vector2());

			script.method(D_METHOD("show_at", "centre", "reach", "direction"),
					[](Node2D *self, const Vector2 &centre, double reach, const Vector2 &direction) {
						self->set_position(centre);
						self->set("reach", reach);
						self->set("direction", direction);
						self->show();
						// The engine keeps the last drawing until it is asked for a new one;
						// changed variables alone don't show.
						self->queue_redraw();
					});
			script.method(D_METHOD("hide_stick"), [](Node2D *self) { self->hide(); });
			script.method(D_METHOD("_draw"), [](Node2D *self) {
				const real_t reach = self->get("reach");
				draw_ring(self, Vector2(), reach);
				// With a reach of 60 and direction (0.5, 0), the knob sits 30 to the right with a
				// radius of 20.
				draw_ring(self, Vector2(self->get("direction")) * reach, reach / 3);
			});
		});
