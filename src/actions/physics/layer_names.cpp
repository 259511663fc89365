/*
 * Turns physics layer bits into the project's layer names, and works out which layers stop a
 * pickup ray. Both functions read names through name_of_layer, which caches the setting paths but
 * not the names, so a renamed layer shows at the next call.
 */
#include "layer_names.hpp"

#include "base/cache.hpp"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

static constexpr int32_t layer_count = 32;

// Both by the layer's bit.
static Cache<int32_t, String> settings_2d;
static Cache<int32_t, String> settings_3d;

// Bits count from 0 and the settings from 1, so bit 2 reads layer_3. A layer without a setting
// gives an empty string.
static String name_of_layer(int32_t bit, bool in_2d) {
	const String setting = (in_2d ? settings_2d : settings_3d).get(bit, [&](int32_t) {
		return vformat("layer_names/%s_physics/layer_%d", in_2d ? "2d" : "3d", bit + 1);
	});
	return UtilityFunctions::str(ProjectSettings::get_singleton()->get_setting(setting, String()));
}

String godot::layers_in_line(int64_t bits, bool in_2d) {
	PackedStringArray names;
	for (int32_t bit = 0; bit < layer_count; bit++) {
		if (uint64_t(bits) >> bit & 1) {
			const String name = name_of_layer(bit, in_2d);
			names.push_back(name.is_empty() ? String::num_int64(bit + 1) : name);
		}
	}
	return names.is_empty() ? String("none") : String(", ").join(names);
}

// The lowest layer with a matching name wins, whatever its case or outer spaces. Pickups on layer
// 6 gives bit 5 together with bit 31.
uint32_t godot::pickup_layers(bool in_2d) {
	constexpr uint32_t usual_pickups = 1u << 3;
	constexpr uint32_t hit_and_hurt_boxes = 1u << 31;
	for (int32_t bit = 0; bit < layer_count; bit++) {
		const String name = name_of_layer(bit, in_2d);
		if (!name.is_empty() && name.strip_edges().to_lower() == "pickups") {
			return 1u << bit | hit_and_hurt_boxes;
		}
	}
	return usual_pickups | hit_and_hurt_boxes;
}
