#include "sides.hpp"

#include "base/cache.hpp"

using namespace godot;

static constexpr const char *sides[] = { "right", "down-right", "down", "down-left", "left", "up-left", "up",
	"up-right" };

StringName godot::name_or_first_side(const Ref<SpriteFrames> &frames, const StringName &name) {
	if (frames.is_null()) {
		return StringName();
	}
	if (frames->has_animation(name)) {
		return name;
	}
	for (const char *side : sides) {
		const StringName sided = vformat("%s %s", name, side);
		if (frames->has_animation(sided)) {
			return sided;
		}
	}
	return StringName();
}

StringName godot::base_of(const StringName &animation) {
	static Cache<StringName, StringName> bases;
	return bases.get(animation, [](const String &name) {
		for (const char *side : sides) {
			if (const String ending = vformat(" %s", side); name.ends_with(ending)) {
				return StringName(name.trim_suffix(ending));
			}
		}
		return StringName(name);
	});
}
