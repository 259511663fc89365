/*
 * Scatters things over a grid of heights and turns them into data for drawing and for collision.
 * place_things tries random spots, drops the unsuitable ones and answers with a flat list of
 * floats. That list is what the other two take: pack_things sorts it into square pieces of ground
 * with a transform and a colour for each thing, and solid_faces builds triangles from it. Nothing
 * is kept between calls, so the same input gives the same landscape.
 */
#include "terrain_work.hpp"

#include "base/values.hpp"
#include "design/stored.hpp"

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <algorithm>
#include <cmath>
#include <optional>

using namespace godot;

namespace {

// One thing as it lies in the flat list. place_things writes the numbers in this order, so a
// change here has to be made there too.
struct Thing {
	static constexpr int64_t NUMBERS = 6;

	double x, y, z, scale, yaw, pick;

	static int64_t count_in(const PackedFloat32Array &places) { return places.size() / NUMBERS; }
	// The index is not checked: it has to be below count_in(), which leaves out an unfinished
	// thing at the end.
	static Thing at(const PackedFloat32Array &places, int64_t index) {
		const float *numbers = places.ptr() + index * NUMBERS;
		return { numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5] };
	}
};

struct Spot {
	double x, z;
};

// PCG32. A saved seed stands for a whole landscape, so neither these numbers nor the order of the draws may change.
class Dice {
public:
	// Two steps in one: from 0 the first step gives INCREMENT, then the seed is added and the
	// second step is made.
	explicit Dice(uint64_t seed) : state((seed + INCREMENT) * MULTIPLIER + INCREMENT) {}

	uint32_t bits() {
		const uint32_t mixed = uint32_t(((state >> 18) ^ state) >> 27);
		const uint32_t turn = uint32_t(state >> 59);
		state = state * MULTIPLIER + INCREMENT;
		// Turns the bits round to the right. The mask matters for a turn of 0, where shifting by
		// 32 would be undefined.
		return (mixed >> turn) | (mixed << (-turn & 31));
	}
	// From 0 to just below 1.
	double fraction() { return bits() * 0x1p-32; }

	Spot anywhere_in(double extent) {
		// The ground is centred on 0: an extent of 100 gives -50 to just below 50. x is drawn
		// before z.
		const double x = fraction() * extent - extent / 2;
		return { x, fraction() * extent - extent / 2 };
	}
	Spot near_one_of(const LocalVector<Spot> &centres) {
		constexpr double spread = 6;
		// There has to be at least one centre, or this divides by 0.
		const Spot centre = centres[bits() % centres.size()];
		const double angle = fraction() * Math::TAU;
		// With the cosine below this makes a normally distributed number. The fraction can be 0,
		// whose logarithm is infinite, hence the lower bound.
		const double radius = std::sqrt(-2 * std::log(std::max(fraction(), 1e-12)));
		// About two thirds of the spots fall within one spread of their centre.
		const double distance = std::abs(radius * std::cos(Math::TAU * fraction()) * spread);
		return { centre.x + std::cos(angle) * distance, centre.z + std::sin(angle) * distance };
	}

private:
	static constexpr uint64_t MULTIPLIER = 6364136223846793005u;
	static constexpr uint64_t INCREMENT = 1442695040888963407u;

	uint64_t state;
};

// Only points at the heights, so the array has to outlive it. They lie row by row: x runs within a
// row, z from row to row.
struct Ground {
	const float *heights;
	int64_t side;
	double step;

	// 5 points that are 2 apart span 8, as there are only 4 gaps.
	double extent() const { return (side - 1) * step; }

	// Of a spot on the grid; none where the ground is too steep.
	std::optional<double> height_at(const Spot &spot, double steepest) const {
		// With an extent of 8 and a step of 2, an x of 1 gives 2.5: halfway across cell 2.
		const double gx = (extent() / 2 + spot.x) / step;
		const double gz = (extent() / 2 + spot.z) / step;
		// A spot on the far edge belongs to the last cell, as the corners after it are read too.
		// Nothing guards the near edge, so callers must stay on the grid.
		const int64_t i = std::min(int64_t(gx), side - 2);
		const int64_t j = std::min(int64_t(gz), side - 2);
		const float *corner = heights + j * side + i;
		const double h00 = corner[0], h10 = corner[1], h01 = corner[side], h11 = corner[side + 1];

		// The steeper of the two opposite edges counts in each direction. Rises of 3 and 4 over a
		// step of 2 make a slope of 2.5.
		const double dx = std::max(std::abs(h10 - h00), std::abs(h11 - h01));
		const double dz = std::max(std::abs(h01 - h00), std::abs(h11 - h10));
		if (std::sqrt(dx * dx + dz * dz) / step > steepest) {
			return std::nullopt;
		}
		const double fx = gx - i, fz = gz - j;
		// Blends along x on both edges of the cell, then between them along z.
		return (1 - fz) * (h00 + (h10 - h00) * fx) + fz * (h01 + (h11 - h01) * fx);
	}
};

void append(LocalVector<float> &r_numbers, std::initializer_list<double> more) {
	for (const double number : more) {
		r_numbers.push_back(float(number));
	}
}

PackedFloat32Array packed(const LocalVector<float> &numbers) {
	PackedFloat32Array result;
	result.resize(numbers.size());
	std::copy_n(numbers.ptr(), numbers.size(), result.ptrw());
	return result;
}

// The piece's x in the upper half, its z in the lower.
uint64_t piece_of(const Thing &thing, double piece) {
	// Rounds down, not towards 0: with pieces of 10, a place of -0.5 is in piece -1. Otherwise the
	// pieces around 0 would be twice as wide.
	const auto along = [piece](double place) {
		return uint32_t(std::clamp<int64_t>(to_whole(std::floor(place / piece)), INT32_MIN, INT32_MAX));
	};
	return uint64_t(along(thing.x)) << 32 | along(thing.z);
}

constexpr int RING_SIDES = 6;

Vector3 on_ring(const Thing &thing, int corner, double radius, double height) {
	const double angle = corner * Math::TAU / RING_SIDES;
	return Vector3(thing.x + std::cos(angle) * radius, height, thing.z + std::sin(angle) * radius);
}

// Both answer where the next solid's corners go. A trunk is open at the bottom.
Vector3 *write_trunk(Vector3 *r_corners, const Thing &thing, double radius, double height) {
	const double top = thing.y + height;
	const Vector3 cap(thing.x, top, thing.z);
	for (int k = 0; k < RING_SIDES; k++) {
		const Vector3 b0 = on_ring(thing, k, radius, thing.y), b1 = on_ring(thing, k + 1, radius, thing.y);
		const Vector3 t0 = on_ring(thing, k, radius, top), t1 = on_ring(thing, k + 1, radius, top);
		// Three triangles a side: two for the wall and one for the cap. solid_faces counts on that
		// number.
		for (const Vector3 &corner : { b0, t1, b1, b0, t0, t1, cap, t1, t0 }) {
			*r_corners++ = corner;
		}
	}
	return r_corners;
}

Vector3 *write_boulder(Vector3 *r_corners, const Thing &thing, double size) {
	// On ground at 0, a boulder of size 1 has its ring at 0.2, its top at 0.75 and its bottom at
	// -0.13, under the ground.
	const double middle = thing.y + 0.2 * size;
	const double radius = 0.7 * 0.95 * size;
	const Vector3 top(thing.x, middle + 0.55 * size, thing.z);
	const Vector3 bottom(thing.x, middle - 0.6 * 0.55 * size, thing.z);
	for (int k = 0; k < RING_SIDES; k++) {
		const Vector3 p0 = on_ring(thing, k, radius, middle), p1 = on_ring(thing, k + 1, radius, middle);
		for (const Vector3 &corner : { top, p1, p0, bottom, p0, p1 }) {
			*r_corners++ = corner;
		}
	}
	return r_corners;
}

} // namespace

PackedFloat32Array TWTerrainWork::place_things(const PackedFloat32Array &ground, int64_t side, double step,
		double per_m2, int64_t seed, double keep, double lowest, double steepest, bool clustered) {
	// Dividing asks whether the list holds side * side heights without a product that could
	// overflow.
	if (side < 2 || per_m2 <= 0 || step <= 0 || ground.size() / side < side) {
		return PackedFloat32Array();
	}
	const Ground grid = { ground.ptr(), side, step };
	const double extent = grid.extent();
	const double amount = per_m2 * (extent * extent);
	if (!(amount < INT32_MAX / Thing::NUMBERS)) {
		// More than a list holds, or no number at all.
		return PackedFloat32Array();
	}
	const int64_t wanted = int64_t(amount);

	Dice dice(seed);
	LocalVector<Spot> centres;
	if (clustered) {
		// One centre for every 60 things, but at least 4: 600 things get 10 centres.
		centres.resize(std::max<int64_t>(4, wanted / 60));
		for (Spot &centre : centres) {
			centre = dice.anywhere_in(extent);
		}
	}

	LocalVector<float> things;
	things.reserve(wanted * Thing::NUMBERS);
	// Spots near a centre may land off the grid; this border also keeps them away from
	// height_at().
	const double border = extent / 2 - 1;
	// Three tries for each thing wanted, so the loop ends even where hardly any spot will do. The
	// list may then be shorter.
	for (int64_t attempt = 0; attempt < 3 * wanted && things.size() < wanted * Thing::NUMBERS; attempt++) {
		const Spot spot = clustered && dice.fraction() < 0.85 ? dice.near_one_of(centres) : dice.anywhere_in(extent);
		if (std::abs(spot.x) > border || std::abs(spot.z) > border || spot.x * spot.x + spot.z * spot.z < keep * keep) {
			continue;
		}
		const std::optional<double> height = grid.height_at(spot, steepest);
		if (!height || *height < lowest) {
			continue;
		}
		// Only a spot that is kept draws these three, in the order scale, yaw, pick.
		const double scale = 0.75 + dice.fraction() * (1.35 - 0.75);
		const double yaw = dice.fraction() * Math::TAU;
		append(things, { spot.x, *height, spot.z, scale, yaw, dice.fraction() });
	}
	return packed(things);
}

Dictionary TWTerrainWork::pack_things(const PackedFloat32Array &places, double scale_by, double sink,
		const Color &colour, double dimmest, double spread, const PackedColorArray &palette, double piece) {
	if (piece <= 0) {
		return Dictionary();
	}
	// A dimmest below 0 is what chooses the palette.
	const bool uses_palette = !palette.is_empty() && dimmest < 0;
	// The map keeps the order in which the pieces were met.
	HashMap<uint64_t, LocalVector<float>> buffers;
	for (int64_t i = 0; i < Thing::count_in(places); i++) {
		const Thing thing = Thing::at(places, i);
		LocalVector<float> &buffer = buffers[piece_of(thing, piece)];

		const double size = thing.scale * scale_by;
		const double cosine = std::cos(thing.yaw) * size, sine = std::sin(thing.yaw) * size;
		// Three rows of a transform with the position last in each, then four colour numbers: 16
		// floats, as a MultiMesh buffer has them.
		append(buffer, { cosine, 0, sine, thing.x });
		append(buffer, { 0, size, 0, thing.y + size * sink });
		append(buffer, { -sine, 0, cosine, thing.z });

		// A pick of 0.6 takes colour 2 out of 4. A pick just below 1 can become 1 when stored as a
		// float, and then wraps round to colour 0.
		const Color tint = uses_palette
				? palette[Math::posmod(to_whole(std::trunc(thing.pick * palette.size())), palette.size())]
				: colour;
		const double brightness = uses_palette ? 1 : thing.pick * spread + dimmest;
		// The pick travels to the shader in place of the alpha.
		append(buffer, { tint.r * brightness, tint.g * brightness, tint.b * brightness, thing.pick });
	}
	Dictionary pieces;
	for (const KeyValue<uint64_t, LocalVector<float>> &buffer : buffers) {
		// The casts bring the sign back: a half with all bits set is piece -1.
		pieces[Vector2i(int32_t(buffer.key >> 32), int32_t(buffer.key))] = packed(buffer.value);
	}
	return pieces;
}

PackedVector3Array TWTerrainWork::solid_faces(
		const PackedFloat32Array &places, double trunk_radius, double trunk_height, double boulder_size) {
	const bool are_trunks = trunk_radius > 0;
	const int64_t triangles_a_side = are_trunks ? 3 : 2;
	PackedVector3Array corners;
	// Exactly 54 corners for a trunk and 36 for a boulder. The writers check no bounds, so this
	// has to match what they write.
	corners.resize(Thing::count_in(places) * RING_SIDES * triangles_a_side * 3);
	Vector3 *next = corners.ptrw();
	for (int64_t i = 0; i < Thing::count_in(places); i++) {
		const Thing thing = Thing::at(places, i);
		// Trunks all get the same size; only boulders follow the thing's scale.
		next = are_trunks ? write_trunk(next, thing, trunk_radius, trunk_height)
						  : write_boulder(next, thing, thing.scale * boulder_size);
	}
	return corners;
}

void TWTerrainWork::_bind_methods() {
	TW_BIND_STATIC(place_things, "ground", "side", "step", "per_m2", "seed", "keep", "lowest", "steepest", "clustered");
	TW_BIND_STATIC(pack_things, "places", "scale_by", "sink", "colour", "dimmest", "spread", "palette", "piece");
	TW_BIND_STATIC(solid_faces, "places", "trunk_radius", "trunk_height", "boulder_size");
}
