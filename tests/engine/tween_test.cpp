// Tweens: the curves, the order of steps, and who may stop them.

#include "support/callables.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

#include <functional>

using namespace godot;

namespace {

SceneTree *tree() {
	return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
}

Node2D *in_tree() {
	Node2D *node = memnew(Node2D);
	tree()->get_root()->add_child(node);
	return node;
}

// The callable keeps a reference, so the counter has to outlive every call. It ignores its
// arguments and so fits a step that passes none as well as a signal that passes some.
Callable count_in(int &r_count) {
	return test::callable([&r_count](const Array &) { return Variant(++r_count); });
}

} // namespace

// Four decimals pin each curve to its formula. Quad at a quarter: in is 0.25 squared, 0.0625; out
// is 1 - 0.75 squared, 0.4375; in and out is half of in at 0.5, 0.125; out and in is half of out
// at 0.5, 0.375.
TEST("Every curve starts at 0, ends at 1 and goes its own way between") {
	static const struct {
		Tween::TransitionType transition;
		// A quarter of the way: ease in, out, in and out, out and in.
		double at_a_quarter[4];
	} curves[] = {
		{ Tween::TRANS_LINEAR, { 0.25, 0.25, 0.25, 0.25 } },
		{ Tween::TRANS_SINE, { 0.07612, 0.38268, 0.14645, 0.353553 } },
		{ Tween::TRANS_QUINT, { 0.00098, 0.7627, 0.01562, 0.48438 } },
		{ Tween::TRANS_QUART, { 0.00391, 0.68359, 0.03125, 0.46875 } },
		{ Tween::TRANS_QUAD, { 0.0625, 0.4375, 0.125, 0.375 } },
		{ Tween::TRANS_EXPO, { 0.00452, 0.82405, 0.01512, 0.48486 } },
		{ Tween::TRANS_ELASTIC, { -0.00552, 0.91161, 0.01197, 0.50781 } },
		{ Tween::TRANS_CUBIC, { 0.01562, 0.57812, 0.0625, 0.4375 } },
		{ Tween::TRANS_CIRC, { 0.03175, 0.66144, 0.06699, 0.43301 } },
		{ Tween::TRANS_BOUNCE, { 0.02734, 0.47266, 0.11719, 0.38281 } },
		{ Tween::TRANS_BACK, { -0.06414, 0.81741, -0.09968, 0.54385 } },
	};
	for (const auto &curve : curves) {
		for (int ease = 0; ease < 4; ease++) {
			// With a duration of 2, time 0.5 is the table's quarter. The numbers 0 to 3 have to
			// match its columns.
			const auto at = [&](double time) {
				return double(Tween::interpolate_value(0.0, 1.0, time, 2.0, curve.transition, Tween::EaseType(ease)));
			};
			const String which = vformat("transition %d, ease %d", curve.transition, ease);
			// The sign is dropped first, since a tiny negative value would be written as -0.00 and
			// differ from 0.00 as text.
			CHECK_EQ(vformat("%s at 0: %.2f", which, Math::abs(at(0))), vformat("%s at 0: 0.00", which));
			CHECK_EQ(vformat("%s at 1: %.2f", which, at(2)), vformat("%s at 1: 1.00", which));
			CHECK_EQ(vformat("%s: %.4f", which, at(0.5)), vformat("%s: %.4f", which, curve.at_a_quarter[ease]));
		}
	}
	// The second argument is the way to go, not the goal: halfway, (1, 1) + (4, 0) * 0.5 is (3,
	// 1).
	CHECK_EQ(Tween::interpolate_value(Vector2(1, 1), Vector2(4, 0), 1, 2, Tween::TRANS_LINEAR, Tween::EASE_IN),
			Variant(Vector2(3, 1)));
	// 10 + 5 * 0.5 is 12.5, which is rounded to 13 because the start is a whole number.
	CHECK_EQ(Tween::interpolate_value(10, 5, 1, 2, Tween::TRANS_LINEAR, Tween::EASE_IN), Variant(13));
}

TEST("Steps run one after the other, parallel ones together, and end exactly where they should") {
	Node2D *node = in_tree();
	Ref<Tween> tween = node->create_tween();
	int called = 0;
	int finished = 0;
	// At the 60 frames a second that the checks imply, the move ends at frame 30, the interval at
	// 45, the delay at 60 and the climb at 75. The turn shares the first step and is over at 15.
	tween->tween_property(node, "position", Vector2(10, 0), 0.5);
	tween->parallel()->tween_property(node, "rotation", 2, 0.25);
	tween->tween_interval(0.25);
	tween->tween_property(node, "position:y", 30.0, 0.25)->set_delay(0.25);
	tween->tween_callback(count_in(called));
	tween->connect("finished", count_in(finished));

	test::play(15);
	CHECK(node->get_position().is_equal_approx(Vector2(5, 0)));
	CHECK(Math::is_equal_approx(node->get_rotation(), real_t(2)));
	test::play(15);
	CHECK(node->get_position() == Vector2(10, 0));
	test::play(30);
	CHECK(node->get_position() == Vector2(10, 0) && finished == 0);
	test::play(8);
	// Frame 68 is 8 of the climb's 15 frames: 30 * 8 / 15 is 16.
	CHECK(node->get_position().y > 15 && node->get_position().y < 17);
	test::play(8);
	CHECK(node->get_position() == Vector2(10, 30));
	CHECK(called == 1 && finished == 1 && !tween->is_running());
	test::play();
	CHECK(!tween->is_valid());
}

TEST("Loops start anew from what they find; relative goals add up") {
	Node2D *node = in_tree();
	Ref<Tween> tween = node->create_tween()->set_loops(3);
	int rounds = 0;
	tween->connect("loop_finished", count_in(rounds));
	// Each round reads its start again, so the relative 10 leads to 10, 20 and 30, while from(2.0)
	// sends y back to 2 before it climbs to 8.
	tween->tween_property(node, "position:x", 10.0, 0.1)->as_relative();
	tween->tween_property(node, "position:y", 8.0, 0.1)->from(2.0);
	test::play(13);
	CHECK(node->get_position().is_equal_approx(Vector2(20, 8)) || node->get_position().x < 20);
	test::play(40);
	CHECK(node->get_position().is_equal_approx(Vector2(30, 8)));
	// The last of the three rounds ends the tween without another loop_finished.
	CHECK_EQ(rounds, 2);

	Ref<Tween> endless = node->create_tween()->set_loops();
	endless->tween_property(node, "rotation", 1.0, 0.1)->as_relative();
	// A round takes 6 frames and adds 1, so 61 frames come to a little over 10. An endless tween
	// has -1 loops left.
	test::play(61);
	CHECK(node->get_rotation() > 9.5 && endless->get_loops_left() == -1);
}

TEST("A tween stands still or ends with its node, and follows the pause as it is told") {
	Node2D *bound = in_tree();
	Node2D *moved = in_tree();
	// 60 units in one second is one unit a frame, so the positions below read as frames played.
	// The tween is bound to one node and moves another, which shows whose state it follows.
	const auto slide = [&] {
		Ref<Tween> tween = bound->create_tween();
		tween->tween_property(moved, "position:x", 60.0, 1.0)->from(0.0);
		return tween;
	};
	Ref<Tween> tween = slide();
	test::play(10);
	tree()->set_pause(true);
	test::play(10);
	CHECK_EQ(Math::round(moved->get_position().x), real_t(10));
	tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	test::play(10);
	CHECK_EQ(Math::round(moved->get_position().x), real_t(20));
	tree()->set_pause(false);
	tree()->get_root()->remove_child(bound);
	test::play(10);
	CHECK_EQ(Math::round(moved->get_position().x), real_t(20));
	tree()->get_root()->add_child(bound);
	// Double speed turns 5 frames into 10 units. It also applies to custom_step(0.05) further
	// down, which steps 0.1 seconds, or 6 units, even while the tween is paused.
	tween->set_speed_scale(2);
	test::play(5);
	CHECK_EQ(Math::round(moved->get_position().x), real_t(30));
	tween->pause();
	test::play(5);
	CHECK(!tween->is_running());
	tween->custom_step(0.05);
	CHECK_EQ(Math::round(moved->get_position().x), real_t(36));
	tween->play();
	int finished = 0;
	tween->connect("finished", count_in(finished));
	tween->kill();
	test::play(60);
	CHECK(Math::round(moved->get_position().x) == 36 && finished == 0 && !tween->is_valid());

	tween = slide();
	test::play(6);
	memdelete(bound);
	test::play(6);
	CHECK(Math::round(moved->get_position().x) == 6 && !tween->is_valid());
}

TEST("Methods get every value between, and one that frees what is eased does no harm") {
	Node2D *node = in_tree();
	Array values;
	Ref<Tween> tween = node->create_tween()->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
	// 4.0 / 60 seconds is four physics frames, so the method gets about 1, 2 and 3, and then
	// exactly 4.
	tween->tween_method(test::callable([&](const Array &arguments) {
		values.push_back(arguments[0]);
		return Variant();
	}),
			0.0, 4.0, 4.0 / 60);
	tween->tween_property(node, "position", Vector2(1, 1), 1.0);
	tween->tween_callback(test::callable([](const Array &) { return Variant(); }));
	test::play(4);
	CHECK_EQ(values.size(), int64_t(4));
	CHECK_EQ(values.back(), Variant(4.0));
	CHECK(Math::is_equal_approx(double(values[1]), 2.0));
	node->queue_free();
	test::play(4);
	CHECK(!tween->is_valid());

	Node2D *weighted = in_tree();
	// This tween comes from the tree and is bound to no node. The interpolator returns the share
	// of the way, 0.25 up to the middle, so x is 25 after 10 frames. At the end the goal itself is
	// written, 100 and not 75.
	tree()->create_tween()
			->tween_property(weighted, "position:x", 100.0, 1.0)
			->set_custom_interpolator(test::callable(
					[](const Array &arguments) { return Variant(double(arguments[0]) > 0.5 ? 0.75 : 0.25); }));
	test::play(10);
	CHECK_EQ(weighted->get_position().x, real_t(25));
	test::play(50);
	CHECK_EQ(weighted->get_position().x, real_t(100));
}

TEST("What can't be eased is refused with the engine's words") {
	Node2D *node = in_tree();
	static const struct {
		const char *what;
		std::function<void(Node2D *node)> attempt;
		const char *report;
	} mistakes[] = {
		{ "nothing to do", [](Node2D *node) { node->create_tween(); }, "started with no Tweeners." },
		{ "another type", [](Node2D *node) { node->create_tween()->tween_property(node, "position", 1.0, 1.0); },
				"Type mismatch between initial and final value: Vector2 and float" },
		{ "nobody's tween", [](Node2D *node) { Ref<Tween>(memnew(Tween))->tween_interval(1.0); },
				"Tween invalid. Either finished or created outside scene tree." },
		{ "endless in no time",
				[](Node2D *node) {
					node->create_tween()->set_loops()->tween_callback(
							test::callable([](const Array &) { return Variant(); }));
				},
				"Infinite loop detected. Check set_loops() description for more info." },
	};
	for (const auto &mistake : mistakes) {
		test::Reports reports;
		mistake.attempt(node);
		// Some mistakes show only once the tween is stepped, such as having no steps at all, so a
		// few frames pass before the reports are read.
		test::play(3);
		const String told = reports.take();
		CHECK_EQ(String(mistake.what) + (told.contains(mistake.report) ? "" : ": " + told), String(mistake.what));
	}
}

TEST("A node outside the tree gets a tween that waits for it, and whole numbers are rounded") {
	Node2D *node = memnew(Node2D);
	node->create_tween()->tween_property(node, "z_index", 10, 0.1);
	test::play(2);
	CHECK_EQ(node->get_z_index(), 0);
	SceneTree::get_singleton()->get_root()->add_child(node);
	// One frame of six gives 10 / 6, about 1.67, which is rounded to 2, where cutting it off would
	// give 1. The two frames spent waiting don't count, or z_index would be 5 by now.
	test::play();
	CHECK_EQ(node->get_z_index(), 2);
}
