#include <godot_cpp/classes/sprite_frames.hpp>
#include <script/cpp_script.hpp>

#include <cmath>

using namespace godot;

// Clockwise on the screen, an eighth of a turn apart.
static const char *const sides[] = { "right", "down-right", "down", "down-left", "left", "up-left", "up", "up-right" };

// The side that looks most nearly that way, as it was drawn or else mirrored: [animation, whether to flip it].
static Array pick(const Ref<SpriteFrames> &p_frames, const StringName &p_base, const Variant &p_facing) {
	const Vector2 facing = p_facing.get_type() == Variant::VECTOR2 ? Vector2(p_facing).normalized() : Vector2(0, 1);
	Array best = Array::make(p_base, false);
	double nearest = -INFINITY;
	for (const bool flipped : { false, true }) {
		for (size_t side = 0; side < std::size(sides); side++) {
			const StringName name = vformat("%s %s", p_base, sides[side]);
			const Vector2 looks = Vector2(1, 0).rotated(real_t(side * Math::TAU / 8)) * Vector2(flipped ? -1 : 1, 1);
			if (p_frames->has_animation(name) && looks.dot(facing) > nearest + CMP_EPSILON) {
				nearest = looks.dot(facing);
				best = Array::make(name, flipped);
			}
		}
	}
	return best;
}

static const ScriptFile file("res://addons/tarnwick/runtime/facings.gd", "", [](ScriptBuilder &script) {
	script.static_method(D_METHOD("pick", "frames", "base", "facing"),
			[](const Ref<SpriteFrames> &frames, const StringName &base, const Variant &facing) {
				return pick(frames, base, facing);
			});
});
