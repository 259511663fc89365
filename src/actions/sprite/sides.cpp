/*
 * Converts between a base name such as "walk" and its eight sided names. Both directions go
 * through function-local caches keyed by name.
 */
#include "sides.hpp"

#include "base/cache.hpp"

using namespace godot;

// The order sets precedence: name_or_first_side returns the first match, so "walk right" wins over
// "walk left".
static constexpr const char *sides[] = { "right", "down-right", "down", "down-left", "left", "up-left", "up",
	"up-right" };

// An action that lacks its animation asks in every frame.
static Array sides_of(const StringName &base) {
	static Cache<StringName, Array> names;
	return names.get(base, [](const StringName &name) {
		Array sided;
		for (const char *side : sides) {
			sided.push_back(StringName(vformat("%s %s", name, side)));
		}
		return sided;
	});
}

StringName godot::name_or_first_side(const Ref<SpriteFrames> &frames, const StringName &name) {
	if (frames.is_null()) {
		return StringName();
	}
	if (frames->has_animation(name)) {
		return name;
	}
	const Array sided = sides_of(name);
	for (int64_t i = 0; i < sided.size(); i++) {
		if (frames->has_animation(sided[i])) {
			return sided[i];
		}
	}
	return StringName();
}

StringName godot::base_of(const StringName &animation) {
	static Cache<StringName, StringName> bases;
	return bases.get(animation, [](const String &name) {
		for (const char *side : sides) {
			// The leading space keeps sides apart: "walk up-right" does not end in " right", only
			// in " up-right", and gives "walk".
			if (const String ending = vformat(" %s", side); name.ends_with(ending)) {
				return StringName(name.trim_suffix(ending));
			}
		}
		return StringName(name);
	});
}
