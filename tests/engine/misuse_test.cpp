// What crashes or goes wrong with the engine's own binding layer does so here.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/stops.hpp"
#include "support/test.hpp"

#include <godot_cpp/templates/hash_set.hpp>
#include <godot_cpp/templates/local_vector.hpp>

using namespace godot;

namespace {

// The Variant is filled before the node is deleted, so what comes back refers to an object that no
// longer exists.
Variant freed_node() {
	Node *node = memnew(Node);
	const Variant held = node;
	memdelete(node);
	return held;
}

// INT64_MIN / -1 would be 2^63, one more than an int64_t can hold. The result is thrown away,
// since the stop is expected inside evaluate.
void divide(int64_t p_number, int64_t p_by) {
	Variant result;
	bool valid = false;
	Variant::evaluate(Variant::OP_DIVIDE, p_number, p_by, result, valid);
}

} // namespace

TEST("What crashes in the engine stops the program, and is named") {
	// The lambdas capture nothing, so they convert to plain function pointers. The words need only
	// be part of the last message. For String("ab") the first bad index is 3, as index 2 is still
	// the closing null.
	const struct {
		const char *words;
		void (*misuse)();
	} cases[] = {
		{ "memdelete is given a null", [] { memdelete(static_cast<String *>(nullptr)); } },
		{ "out of range of an Array", [] { Array::make(1)[1]; } },
		{ "out of range of an Array", [] { Array::make(1)[-1]; } },
		{ "out of range of a packed array", [] { PackedInt32Array()[0]; } },
		{ "out of range of a String", [] { String("ab")[3]; } },
		{ "dangling pointer", [] { Object::cast_to<Node>(freed_node()); } },
		{ "dangling pointer", [] { test::node("TWMachine", "M")->call("note_sender", "hit", freed_node()); } },
		{ "divided by -1", [] { divide(INT64_MIN, -1); } },
		{ "at namespace scope",
				[] {
					MadeByEngine::is_opening_library = true;
					const Variant too_early = true;
				} },
		{ "after scripts have ended",
				[] {
					// Later than the extension lets go of its global values.
					const Callable store = test::callable([](const Array &) {
						return ClassDBSingleton::get_singleton()->class_call_static(
								"TWMachine", "set_global_value", "late", test::callable({}));
					});
					test::doing("TWWaitAction", {});
					// Tied to tree_exited, the store waits until the root has left the tree.
					test::tree()->get_root()->connect("tree_exited", store);
					test::restart();
				} },
	};
	for (const auto &[words, misuse] : cases) {
		if (!test::last_words_of(misuse).contains(words)) {
			test::fail(__FILE__, __LINE__, vformat("not stopped with \"%s\"", words));
		}
	}
}

TEST("Values go as silently wrong as in the engine") {
	test::Reports reports;
	// None of these fits an int64_t, whose limit is about 9.22e18, and each ends up as INT64_MIN.
	for (const double too_big : { Math::INF, -Math::INF, Math::NaN, 1e19 }) {
		CHECK_EQ(int64_t(Variant(too_big)), INT64_MIN);
	}
	CHECK_EQ(vformat("%d and %d", 1), String("not enough arguments for format string"));
	// An array wrapped in a Variant counts as one value for one placeholder; a bare Array is
	// spread over the placeholders.
	CHECK_EQ(String("%s") % Variant(Array::make(1, 2)), String("[1, 2]"));
	CHECK_EQ(String("%s, %s") % Array::make(1, 2), String("1, 2"));
	CHECK_EQ(reports.take(), String());
}

TEST("A LocalVector moves bytes and clears none, and a HashSet loses its order") {
	struct PointsAtItself {
		const PointsAtItself *self = this;
		PointsAtItself() = default;
		// With no initializer here, the default one sets self again, so a real copy would point at
		// itself. Only a move of raw bytes leaves the old address behind.
		PointsAtItself(const PointsAtItself &) {}
	};
	LocalVector<PointsAtItself> moved;
	moved.resize(1);
	CHECK(moved[0].self == &moved[0]);
	moved.resize(100);
	CHECK(moved[0].self != &moved[0]);

	LocalVector<int> numbers;
	numbers.resize(1);
	CHECK(numbers[0] != 0);

	HashSet<int> set = { 1, 2, 3, 4 };
	// Erasing fills the hole with the last key: 1, 2, 3, 4 becomes 4, 2, 3, and dropping 3 from
	// the end leaves 4, 2.
	set.erase(1);
	set.erase(3);
	Array left;
	for (const int key : set) {
		left.push_back(key);
	}
	CHECK_EQ(left, Array::make(4, 2));
	CHECK(*set.find(4) == 4 && !set.has(1) && !set.has(3));
}

TEST("A Ref that is let go still points at its object while that ends") {
	struct Witness : RefCounted {
		std::function<void()> at_end;
		// at_end must be set before the last reference goes, because calling an empty
		// std::function throws.
		~Witness() override { at_end(); }
	};
	bool was_held = false;
	Witness *witness = memnew(Witness);
	Ref<RefCounted> held(witness);
	witness->at_end = [&] { was_held = held.is_valid(); };
	held.unref();
	CHECK(was_held && held.is_null());
}

TEST("A number outside an enum can be given to a property") {
	test::Reports reports;
	Node *label = test::node("Label", "Label", { { "mouse_filter", 99 }, { "horizontal_alignment", -7 } });
	test::in_tree(label);
	test::in_tree(test::node("RigidBody2D", "Body", { { "freeze_mode", 99 }, { "process_mode", 99 } }));
	// Nothing is compared in this test: it passes by getting through the frames below.
	test::doing("TWWaitAction", { { "run_mode", 99 } });
	test::play(2);
}
