#pragma once

#include <godot_cpp/classes/noise.hpp>

namespace godot {

// Five octaves of smooth simplex noise. Its values are spread as the engine's are, but its hills lie elsewhere.
class FastNoiseLite : public Noise {
	GDCLASS(FastNoiseLite, Noise)

	int32_t seed = 0;
	float frequency = 0.01;

protected:
	static void _bind_methods();

	float sample(float p_x, float p_y) const override;

public:
	void set_seed(int32_t p_seed) { seed = p_seed; }
	int32_t get_seed() const { return seed; }
	void set_frequency(float p_freq) { frequency = p_freq; }
};

} // namespace godot
