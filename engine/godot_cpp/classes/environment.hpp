/*
 * Carries the settings for background, ambient light, glow, fog and colour adjustment as one
 * resource. Its setters write their field and do nothing else: no range is checked and no signal
 * goes out. Whoever draws with it therefore has to read the values afresh instead of waiting to be
 * told of a change.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/color.hpp>

namespace godot {

class Environment : public Resource {
	GDCLASS(Environment, Resource)

public:
	enum BGMode : int {
		BG_CLEAR_COLOR = 0,
		BG_COLOR = 1,
		BG_SKY = 2,
		BG_CANVAS = 3,
		BG_KEEP = 4,
		BG_CAMERA_FEED = 5,
		// The number of modes above, not a mode to set.
		BG_MAX = 6,
	};

	enum AmbientSource : int {
		// The default follows the background, so changing the background mode can change the
		// ambient light as well.
		AMBIENT_SOURCE_BG = 0,
		AMBIENT_SOURCE_DISABLED = 1,
		AMBIENT_SOURCE_COLOR = 2,
		AMBIENT_SOURCE_SKY = 3,
	};

private:
	BGMode background = BG_CLEAR_COLOR;
	// A Color starts as opaque black, here and for the ambient light.
	Color bg_color;
	float bg_energy_multiplier = 1.0;
	AmbientSource ambient_source = AMBIENT_SOURCE_BG;
	Color ambient_light_color;
	float ambient_light_energy = 1.0;
	// The mix between sky and ambient_light_color: 1 is all sky, 0 all colour, and 0.25 a quarter
	// sky.
	float ambient_light_sky_contribution = 1.0;
	// The switch stands apart from its values, as with fog and adjustment, so turning it off and
	// on again loses none of them.
	bool glow_enabled = false;
	float glow_intensity = 0.3;
	bool fog_enabled = false;
	// Roughly (132, 141, 155) in bytes, a greyish blue.
	Color fog_light_color = Color(0.518, 0.553, 0.608);
	float fog_density = 0.01;
	// At 1 the fog covers the sky as well, at 0 it leaves the sky clear.
	float fog_sky_affect = 1.0;
	bool adjustment_enabled = false;
	// For all three adjustments 1 is neutral, so switching them on shows nothing until one is
	// moved.
	float adjustment_brightness = 1.0;
	float adjustment_contrast = 1.0;
	float adjustment_saturation = 1.0;

protected:
	static void _bind_methods();

public:
	void set_background(BGMode p_mode) { background = p_mode; }
	BGMode get_background() const { return background; }
	void set_ambient_source(AmbientSource p_source) { ambient_source = p_source; }
	AmbientSource get_ambient_source() const { return ambient_source; }
	void set_bg_color(const Color &p_color) { bg_color = p_color; }
	Color get_bg_color() const { return bg_color; }
	// Takes a double but keeps a float, so 0.1 reads back as about 0.1000000015. Compare such
	// values with a tolerance.
	void set_bg_energy_multiplier(double p_value) { bg_energy_multiplier = p_value; }
	float get_bg_energy_multiplier() const { return bg_energy_multiplier; }
	void set_ambient_light_color(const Color &p_color) { ambient_light_color = p_color; }
	Color get_ambient_light_color() const { return ambient_light_color; }
	void set_ambient_light_energy(double p_value) { ambient_light_energy = p_value; }
	float get_ambient_light_energy() const { return ambient_light_energy; }
	void set_ambient_light_sky_contribution(double p_value) { ambient_light_sky_contribution = p_value; }
	float get_ambient_light_sky_contribution() const { return ambient_light_sky_contribution; }
	void set_glow_enabled(bool p_enabled) { glow_enabled = p_enabled; }
	bool is_glow_enabled() const { return glow_enabled; }
	void set_glow_intensity(double p_value) { glow_intensity = p_value; }
	float get_glow_intensity() const { return glow_intensity; }
	void set_fog_enabled(bool p_enabled) { fog_enabled = p_enabled; }
	bool is_fog_enabled() const { return fog_enabled; }
	void set_fog_light_color(const Color &p_color) { fog_light_color = p_color; }
	Color get_fog_light_color() const { return fog_light_color; }
	void set_fog_density(double p_value) { fog_density = p_value; }
	float get_fog_density() const { return fog_density; }
	void set_fog_sky_affect(double p_value) { fog_sky_affect = p_value; }
	float get_fog_sky_affect() const { return fog_sky_affect; }
	void set_adjustment_enabled(bool p_enabled) { adjustment_enabled = p_enabled; }
	bool is_adjustment_enabled() const { return adjustment_enabled; }
	void set_adjustment_brightness(double p_value) { adjustment_brightness = p_value; }
	float get_adjustment_brightness() const { return adjustment_brightness; }
	void set_adjustment_contrast(double p_value) { adjustment_contrast = p_value; }
	float get_adjustment_contrast() const { return adjustment_contrast; }
	void set_adjustment_saturation(double p_value) { adjustment_saturation = p_value; }
	float get_adjustment_saturation() const { return adjustment_saturation; }
};

} // namespace godot

VARIANT_ENUM_CAST(Environment::BGMode);
VARIANT_ENUM_CAST(Environment::AmbientSource);
