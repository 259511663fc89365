// Curves, with the figures that the engine gives.

#include "support/designs.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/classes/curve2d.hpp>

using namespace godot;

TEST("A line is sampled a little off near its ends and corners") {
	const Ref<Curve2D> line = test::resource("Curve2D");
	for (const Vector2 &point : { Vector2(0, 0), Vector2(100, 0), Vector2(100, 100) }) {
		line->add_point(point);
	}
	CHECK(Math::is_equal_approx(line->get_baked_length(), 200.0f));
	CHECK(line->sample_baked(1, true).distance_to(Vector2(0.692, 0)) < 0.001);
	CHECK(line->sample_baked(99, true).distance_to(Vector2(99.308, -0.294)) < 0.001);
	CHECK_EQ(line->sample_baked(250, true), Vector2(100, 100));
	// The nearest point is (100, 40): 100 along the first side and 40 up the second.
	CHECK(Math::is_equal_approx(line->get_closest_offset(Vector2(130, 40)), 140.0f));
}

TEST("A curve eases between flat points, and holds its ends") {
	const Ref<Curve> curve = test::resource("Curve");
	// The points are given from right to left, and sampling still needs them sorted by x.
	curve->add_point(Vector2(1, 1));
	curve->add_point(Vector2(0, 0));
	// Between flat tangents the curve is 3t² - 2t³, here 0.1875 - 0.03125.
	CHECK_EQ(curve->sample(0.25), 0.15625f);
	CHECK_EQ(curve->sample(2), 1.0f);

	// Each point takes five entries of _data: position, left and right tangent, then their modes.
	// Both inner tangents are 2, the slope from (0, 0) to (2, 4), so the curve is straight and
	// gives 1 at 0.5.
	const Ref<Curve> saved = test::resource("Curve",
			{ { "_limits", Array::make(0.0, 4.0, 0.0, 2.0) },
					{ "_data", Array::make(Vector2(0, 0), 0.0, 2.0, 0, 1, Vector2(2, 4), 2.0, 0.0, 1, 0) },
					{ "point_count", 2 } });
	CHECK_EQ(saved->get_max_domain(), 2.0f);
	CHECK(Math::is_equal_approx(saved->sample(0.5), 1.0f));
}
