/*
 * Makes the models of a driven 3D car roll, steer and lean. What has to last between calls is kept
 * as metadata: the wheel list, steering angle and lean on the car, the roll on each wheel, and the
 * untouched basis on whatever is moved. turn_wheel_models() gets its wheels from find_wheels(),
 * which reuses the stored list while read_wheels() accepts it and searches the tree otherwise.
 * Each new basis is built afresh from the stored rest, so turns don't pile up.
 */
#include "car_model.hpp"

#include "base/name.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <cmath>

using namespace godot;

double godot::steered(double angle, double steering, double full_lock_degrees, double delta) {
	const double full_lock = Math::deg_to_rad(full_lock_degrees);
	// Steering to the right is a negative turn about Y, hence the minus. With a full lock of 30
	// degrees and a delta of 1/60, the angle moves at most 2 degrees towards its goal.
	return finite_or_zero(Math::move_toward(angle, -steering * full_lock, 4 * full_lock * delta));
}

// As the node was turned before it was first driven.
static Basis rest_of(Node3D &node, const StringName &key) {
	// Kept from the first call on. A later call must not read the basis again, as that one already
	// has a roll or a lean in it.
	if (!node.has_meta(key)) {
		node.set_meta(key, node.get_basis());
	}
	return node.get_meta(key);
}

// Finding the wheels.

static bool named_like_wheel(const Node &node) {
	const String name = String(node.get_name()).to_lower();
	return name.contains("wheel") || name.contains("tyre") || name.contains("tire");
}

static int count_wheel_named(const Node &node) {
	int count = 0;
	for (int32_t i = 0; i < node.get_child_count(); i++) {
		count += named_like_wheel(*node.get_child(i)) + count_wheel_named(*node.get_child(i));
	}
	return count;
}

// "Wheels" with four of them under it is no wheel, and "Wheel" with its "WheelMesh" is one.
static void collect_wheel_nodes(const Node &node, LocalVector<Node3D *> &r_wheels) {
	for (int32_t i = 0; i < node.get_child_count(); i++) {
		Node *child = node.get_child(i);
		Node3D *wheel = Object::cast_to<Node3D>(child);
		// A group, or a child that isn't a Node3D, is searched further down. A wheel is not, so
		// its own mesh isn't listed a second time, and a hidden wheel leaves out all that is under
		// it.
		if (!wheel || !named_like_wheel(*wheel) || count_wheel_named(*wheel) >= 2) {
			collect_wheel_nodes(*child, r_wheels);
		} else if (wheel->is_visible()) {
			r_wheels.push_back(wheel);
		}
	}
}

// Of the tallest mesh, its own or one under it.
static double half_height_of(Node &node) {
	double half = 0;
	const MeshInstance3D *model = Object::cast_to<MeshInstance3D>(&node);
	if (model && model->get_mesh().is_valid()) {
		half = model->get_mesh()->get_aabb().size.y / 2 * std::abs(model->get_scale().y);
	}
	for (int32_t i = 0; i < node.get_child_count(true); i++) {
		half = MAX(half_height_of(*node.get_child(i, true)), half);
	}
	return half;
}

static double radius_of(Node3D &wheel) {
	constexpr double usual = 0.3;
	const double half_height = half_height_of(wheel);
	const double radius = half_height * std::abs(wheel.get_scale().y);
	return half_height > 0.001 && radius > 0 ? radius : usual;
}

static Array list_wheels(const Node3D &car) {
	LocalVector<Node3D *> wheels;
	collect_wheel_nodes(car, wheels);
	const auto how_far_back = [&](const Node3D *wheel) { return car.to_local(wheel->get_global_position()).z; };
	double middle = 0;
	for (const Node3D *wheel : wheels) {
		middle += double(how_far_back(wheel)) / wheels.size();
	}
	Array list;
	for (Node3D *wheel : wheels) {
		Dictionary entry;
		entry["node"] = wheel;
		entry["rest"] = rest_of(*wheel, TW_NAME("tarnwick_driving_wheel_rest"));
		entry["radius"] = radius_of(*wheel);
		// Ahead is towards -Z. With two wheels at z -1.2 and two at 1.4, the middle is 0.1 and the
		// pair at -1.2 steers. When all of them are level with each other, none does.
		entry["steers"] = how_far_back(wheel) < middle - 0.01;
		list.push_back(entry);
	}
	return list;
}

namespace {

struct Wheel {
	Node3D *node = nullptr;
	Basis rest;
	double radius = 0;
	bool steers = false;
};

} // namespace

// False when one of them is gone, or another car's, as in the list that a copy brings along.
static bool read_wheels(const Node3D &car, const Array &list, LocalVector<Wheel> &r_wheels) {
	r_wheels.clear();
	for (int64_t i = 0, count = list.size(); i < count; i++) {
		const Dictionary entry = list[i];
		Node3D *node = Object::cast_to<Node3D>(object_in(entry.get(TW_NAME("node"), Variant())));
		if (!node || !car.is_ancestor_of(node)) {
			return false;
		}
		r_wheels.push_back({ node, entry.get(TW_NAME("rest"), Basis()), entry.get(TW_NAME("radius"), 0.0),
				entry.get(TW_NAME("steers"), false) });
	}
	return true;
}

// Looked for once, and again when one has come off.
static void find_wheels(Node3D &car, LocalVector<Wheel> &r_wheels) {
	const Variant known = car.get_meta(TW_NAME("tarnwick_driving_wheels"), false);
	// An empty list is accepted too, so a car without wheels is searched once. A wheel added later
	// goes unseen as long as the listed ones are still there.
	if (known.get_type() != Variant::ARRAY || !read_wheels(car, known, r_wheels)) {
		const Array list = list_wheels(car);
		car.set_meta(TW_NAME("tarnwick_driving_wheels"), list);
		read_wheels(car, list, r_wheels);
	}
}

// Making them move.

void godot::turn_wheel_models(Node3D &car, double speed, double steering, double full_lock_degrees, double delta) {
	LocalVector<Wheel> wheels;
	find_wheels(car, wheels);
	if (wheels.is_empty()) {
		return;
	}
	const StringName &steer_key = TW_NAME("tarnwick_driving_wheel_steer");
	const StringName &roll_key = TW_NAME("tarnwick_driving_wheel_roll");
	const double angle = steered(car.get_meta(steer_key, 0.0), steering, full_lock_degrees, delta);
	car.set_meta(steer_key, angle);
	for (const Wheel &wheel : wheels) {
		// The distance covered divided by the radius: 10 metres a second for 0.02 seconds on a
		// radius of 0.5 is 0.4 radians. It is subtracted because rolling towards -Z is a negative
		// turn about X.
		const double rolled = finite_or_zero(speed / wheel.radius * delta);
		const double roll = Math::wrapf(double(wheel.node->get_meta(roll_key, 0.0)) - rolled, -Math::TAU, Math::TAU);
		wheel.node->set_meta(roll_key, roll);
		const Basis steer(Vector3(0, 1, 0), wheel.steers ? real_t(angle) : 0);
		// Read from the right: the wheel at rest is rolled about X, then steered about Y. The
		// other way round, the axle wouldn't turn with the steering.
		wheel.node->set_basis(steer * Basis(Vector3(1, 0, 0), real_t(roll)) * wheel.rest);
	}
}

void godot::lean_body_model(
		Node3D &car, Node3D &model, double surge, double cornering, double most_degrees, double delta) {
	// It leans all the way when it is pushed as hard as gravity pulls.
	constexpr double hardest = 9.8;
	constexpr double springs = 8.0;
	const auto tilt = [&](double push) {
		// With 6 degrees at most, a push of 4.9 tilts by 3, and one of 20 by no more than 6.
		return real_t(finite_or_zero(Math::deg_to_rad(most_degrees) * CLAMP(push / hardest, -1.0, 1.0)));
	};
	const Basis rest = rest_of(model, TW_NAME("tarnwick_driving_model_rest"));
	const Vector3 before = car.get_meta(TW_NAME("tarnwick_driving_lean"), Vector3());
	// Each call covers a share of the way, 0.16 of it at a delta of 0.02. The limit of 1 keeps a
	// long frame from swinging past the goal.
	const Vector3 lean = before.lerp(Vector3(tilt(surge) / 2, 0, tilt(cornering)), real_t(MIN(springs * delta, 1.0)));
	car.set_meta(TW_NAME("tarnwick_driving_lean"), lean);
	model.set_basis(Basis::from_euler(lean) * rest);
}
