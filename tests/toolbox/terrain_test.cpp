// What the add-on's scripts dress a generated terrain with.

#include "support/test.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>

using namespace godot;

namespace {

template <typename... Args>
Variant terrain(const char *p_function, const Args &...p_arguments) {
	// Calling by class and method name takes the route a script takes, so the arguments travel as
	// Variants and each caller converts the result.
	return ClassDBSingleton::get_singleton()->class_call_static("TWTerrainWork", p_function, p_arguments...);
}

// Sizes are compared first, which keeps the indexing in range, and a NaN fails because its
// comparison is false.
bool is_about(const PackedFloat32Array &p_is, const PackedFloat32Array &p_wanted) {
	bool same = p_is.size() == p_wanted.size();
	for (int64_t i = 0; same && i < p_is.size(); i++) {
		same = Math::abs(p_is[i] - p_wanted[i]) < 1e-4;
	}
	return same;
}

// Twenty metres a side: a gentle slope, with a cliff in the quarter where x and z are above 0.
PackedFloat32Array scatter(
		double p_per_m2, int64_t p_seed, bool p_clustered, double p_keep = 3, int64_t p_side = 3, double p_step = 10) {
	// Rows run along x, centred on the origin: away from the cliff the height is 2 + (x + z) / 10,
	// so x -4.71229 and z 7.49104 give 2.27788.
	const PackedFloat32Array ground = { 0, 1, 2, 1, 2, 3, 2, 3, 40 };
	return terrain("place_things", ground, p_side, p_step, p_per_m2, p_seed, p_keep, 1.0, 1.0, p_clustered);
}

} // namespace

TEST("A seed stands for one landscape, whose things keep off cliffs, lowlands, the middle and the rim") {
	const struct {
		double per_m2;
		int64_t seed;
		bool clustered;
		PackedFloat32Array last;
	} cases[] = {
		{ 0.5, 42, false, { -4.71229f, 2.27788f, 7.49104f, 0.97581f, 5.39606f, 0.65854f } },
		{ 0.5, 42, true, { 3.02176f, 1.99272f, -3.09454f, 1.34773f, 5.53329f, 0.31921f } },
		{ 1.0, -7, true, { 2.95379f, 1.52953f, -7.6585f, 1.14399f, 2.42012f, 0.22161f } },
	};
	for (const auto &[per_m2, seed, clustered, last] : cases) {
		const PackedFloat32Array things = scatter(per_m2, seed, clustered);
		// Each thing takes six floats, so 0.5 per square metre over 400 gives 200 things and 1200
		// floats.
		CHECK_EQ(things.size(), int64_t(per_m2 * 400) * 6);
		CHECK(is_about(things.slice(-6), last));
		for (int64_t i = 0; i < things.size(); i += 6) {
			const Vector2 spot(things[i], things[i + 2]);
			// The 3 is the default p_keep, and 9 leaves one metre to the rim at 10. The y of spot
			// holds z.
			CHECK(spot.length() >= 3 && Math::abs(spot.x) <= 9 && Math::abs(spot.y) <= 9);
			CHECK(things[i + 1] >= 1 && (spot.x < 0 || spot.y < 0));
		}
	}
}

TEST("Nothing is placed where there is no room, too little ground or no number to go by") {
	CHECK(scatter(1, 1, true, 100).is_empty());
	// One point spans no cell, 4 needs 16 heights where 9 are given, and 2^32 squared wraps to 0
	// in 64 bits.
	for (const int64_t side : { int64_t(1), int64_t(4), int64_t(1) << 32 }) {
		CHECK(scatter(1, 1, true, 0, side).is_empty());
	}
	for (const double number : { 0.0, -1.0, 1e30, double(Math::INF), double(Math::NaN) }) {
		CHECK(scatter(number, 1, true).is_empty());
		CHECK(scatter(1, 1, true, 0, 3, number).is_empty());
	}
}

TEST("Things are packed by the piece they stand in, coloured by a palette or a brightness") {
	const float quarter = Math::TAU / 4;
	// The last number belongs to no thing.
	const PackedFloat32Array things = { 3, 1, 0.5, 1, quarter, 0.999f, -0.5, 0, 0, 1, 0, -0.5, 3.5, 0, 0, 1, 0, 0, 9 };
	const PackedColorArray palette = { Color(1, 0, 0), Color(0, 1, 0), Color(0, 0, 1) };
	const auto pack = [&](double p_dimmest, double p_piece) -> Dictionary {
		return terrain("pack_things", things, 2.0, -0.25, Color(1, 0.5, 0), p_dimmest, 0.5, palette, p_piece);
	};

	const Dictionary pieces = pack(-1, 1);
	// Pieces are found by rounding down, so x -0.5 falls in -1 rather than 0. The first and third
	// things share a piece, hence 32 floats there.
	CHECK_EQ(pieces.keys(), Array::make(Vector2i(3, 0), Vector2i(-1, 0)));
	const PackedFloat32Array first = pieces[Vector2i(3, 0)];
	CHECK_EQ(first.size(), 32);
	// Twelve floats hold the transform by rows, then four the colour. Height is 1 - 0.25 * 2 =
	// 0.5, and pick 0.999 of three colours lands on the last and stays as alpha.
	CHECK(is_about(first.slice(0, 16), { 0, 0, 2, 3, 0, 2, 0, 0.5, -2, 0, 0, 0.5, 0, 0, 1, 0.999f }));
	// A pick that place_things never gives stays within the palette.
	CHECK(is_about(PackedFloat32Array(pieces[Vector2i(-1, 0)]).slice(12), { 0, 0, 1, -0.5 }));

	const PackedFloat32Array dimmed = pack(0.25, 1)[Vector2i(3, 0)];
	// Brightness is 0.25 + 0.5 * 0.999 = 0.7495, multiplied into the base colour.
	CHECK(is_about(dimmed.slice(12, 16), { 0.7495f, 0.37475f, 0, 0.999f }));
	CHECK(pack(0, 0).is_empty());
}

TEST("Trunks and boulders have their size and face outward") {
	const PackedFloat32Array thing = { 5, 1, -2, 2, 0, 0 };
	const struct {
		double trunk_radius;
		int64_t corners;
		double radius, bottom, top;
	} cases[] = { { 0.5, 54, 0.5, 1, 4 }, { 0, 36, 1.33, 0.74, 2.5 } };
	for (const auto &[trunk_radius, count, radius, bottom, top] : cases) {
		const PackedVector3Array corners = terrain("solid_faces", thing, trunk_radius, 3.0, 1.0);
		REQUIRE(corners.size() == count);
		const Vector3 inside(5, (bottom + top) / 2, -2);
		AABB box(inside, Vector3());
		for (int64_t i = 0; i < count; i += 3) {
			const Vector3 a = corners[i], b = corners[i + 1], c = corners[i + 2];
			// The normal must point away from the inner point; a triangle without area gives 0 and
			// fails too.
			CHECK((b - a).cross(c - a).dot(a - inside) > 0);
			box = box.expand(a).expand(b).expand(c);
		}
		CHECK(Vector3(box.get_end().x, box.position.y, box.get_end().y)
						.is_equal_approx(Vector3(5 + radius, bottom, top)));
	}
	CHECK(PackedVector3Array(terrain("solid_faces", PackedFloat32Array(), 1.0, 1.0, 1.0)).is_empty());
}
