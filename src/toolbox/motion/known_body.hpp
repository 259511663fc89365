#pragma once

#include "stride.hpp"

#include "base/beside.hpp"
#include "machine/game_clock.hpp"

#include <godot_cpp/classes/node.hpp>

#include <array>
#include <memory>
#include <optional>

namespace godot {

// What is remembered of a body that machines move, for as long as it lives. It lies in one record, as each frame of a
// walk asks for most of it. Frames are those of the physics.
struct KnownBody {
	static constexpr int64_t LONG_AGO = -1000000;

	// From a frame in which somebody has dealt with the body until he is to do so again.
	struct Turn {
		int64_t frame = LONG_AGO;
		int32_t frames = 0;

		bool lasts(const Node &p_body, int32_t p_longer = 0) const {
			return frames > 0 && frames_lived_since(frame, &p_body) <= frames + p_longer;
		}
	};
	struct Throw {
		Variant velocity;
		// Until its first step, the floor is the one that it was picked up from.
		bool has_left = false;
		// For what falls nowhere, and never lands.
		double seconds_left = 0.5;
	};
	struct Drivers {
		Turn turn;
		int32_t count = 0;
		int32_t count_before = 0;
		// As the last driver left it. In 2D it has no z.
		Vector3 velocity;
	};

	Turn step;
	// Of who has it to himself.
	Turn hold;
	// Of who drives it, and leaves it to others to move it.
	Turn drive;
	// Of who moves it by its place, for as long as he does.
	std::weak_ptr<const Stride::Step> stride;
	// Until it lands.
	bool is_thrown = false;
	Drivers drivers;
	// What Move Character has told other actions of the gravity that it is walked with.
	std::optional<std::array<double, 3>> feel;
	// The last wall that it met in mid-air, and straight out of it.
	int64_t met_wall_in = LONG_AGO;
	Variant wall;
	Throw thrown;

	// Any node may be asked about.
	static KnownBody &of(const Node &p_body) { return all.of(&p_body); }
	static KnownBody *find(const Node &p_body) { return all.find(&p_body); }

private:
	static Beside<KnownBody> all;
};

} // namespace godot
