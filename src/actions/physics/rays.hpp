#pragma once

#include "casts.hpp"
#include "layer_names.hpp"

namespace godot {

// What the kinds have in common that look along a line.
class RayAction : public PhysicsAction {
public:
	NodePath from_path;
	NodePath toward_path;
	Variant direction = Vector3(0, -1, 0);
	bool local_space = true;
	double distance = 5;
	// In degrees.
	double spread = 0;
	int64_t layers = 1;
	StringName hit_event;
	StringName miss_event;

	RayAction() { set_run_mode(EVERY_FRAME); }

	// From its start to its end, when it isn't aimed at a node. Each call scatters it anew.
	Vector2 drawn_from(const Node2D &node) const;
	Vector3 drawn_from(const Node3D &node) const;

	// For captions: "ahead 5, spread 2°", "5 along (0, -1, 0)".
	String way_in_line() const;
};

struct RayHit {
	Variant collider;
	Variant point;
	Variant normal;
	double distance = 0;
};

// Kept from one look to the next: the names of 32 layers take longer than to look.
struct KnownPickups {
	std::optional<uint32_t> layers;
};

// Goes along one line from a node, and tells what lies on it, nearest first and each thing once.
template <typename N>
class Ray {
public:
	using Space = typename Casting<N>::Space;

	// It ends before `toward`, which may be null. Areas that are no pickups are passed through, so many at the most.
	Ray(N &from, Space &p_space, const VectorOf<N> &end, Node *p_toward, int64_t layers, KnownPickups &known,
			int32_t most_passed) :
			space(p_space),
			start(from.get_global_position()),
			toward(p_toward),
			pickups(uint32_t(layers) & pickups_in(known)),
			passes_left(most_passed) {
		if (start.is_finite() && end.is_finite()) {
			beam = &Beam<N>::between(start, end, uint32_t(layers), pickups != 0);
			beam->pass_itself(from);
		}
	}

	// False when there is nothing more.
	bool find_next(RayHit &r_hit) {
		while (beam) {
			const Dictionary found = beam->meet(space);
			if (found.is_empty()) {
				return false;
			}
			beam->pass(found[TW_NAME("rid")]);
			const Variant collider = found[TW_NAME("collider")];
			Object *object = object_in(collider);
			if (passes_left > 0 && is_passed(object)) {
				passes_left--;
				continue;
			}
			if (is_the_goal(Object::cast_to<Node>(object))) {
				return false;
			}
			const VectorOf<N> point = found[TW_NAME("position")];
			r_hit = { collider, point, found[TW_NAME("normal")], start.distance_to(point) };
			return true;
		}
		return false;
	}

private:
	Space &space;
	const VectorOf<N> start;
	Node *const toward;
	const uint32_t pickups;
	int32_t passes_left;
	// Null when it leads nowhere.
	Beam<N> *beam = nullptr;

	static uint32_t pickups_in(KnownPickups &known) {
		if (!known.layers) {
			known.layers = pickup_layers(is_flat<N>);
		}
		return *known.layers;
	}
	bool is_passed(Object *object) const {
		const auto *area = Object::cast_to<typename Casting<N>::Area>(object);
		return area && !(area->get_collision_layer() & pickups);
	}
	bool is_the_goal(Node *node) const { return toward && node && is_or_holds(toward, node); }
};

// Declares all but the events, which come after what the kind stores.
template <typename T>
void declare_ray(Kind<T> &kind, const char *toward_help, const char *distance_help) {
	const auto goes_by_direction = [](const T &action) { return action.toward_path.is_empty(); };
	kind.template setting<&T::from_path>(
			"from_path", "Where the line starts. Leave empty for Self, the node this Machine works on.");
	kind.template setting<&T::toward_path>("toward_path", toward_help);
	kind.template setting<&T::direction>("direction",
				"The direction, in the world's directions unless Local Space is on. A 2D cast uses X and Y, where Y counts downward on screen, so looking at the ground under a foot is Y of 1 in 2D and Y of -1 in 3D.")
			.vector(Vector2(0, 1))
			.shown_when(goes_by_direction);
	kind.template setting<&T::local_space>(
				"local_space", "Treat the direction as the node's own, so forward means its forward.")
			.shown_when(goes_by_direction);
	kind.template setting<&T::distance>("distance", distance_help).metres().shown_when(goes_by_direction);
	kind.template setting<&T::spread>("spread",
				"Aim this many degrees off at random, at most, as a gun that is not perfectly accurate does. Each look picks a new direction inside that cone. 0 looks exactly along the direction. Press Var to read it from a variable, so moving or firing can widen it. A look toward a node is always exact, so this does nothing there.")
			.range("0,180,0.1,suffix:°,hide_slider")
			.shown_when(goes_by_direction);
	kind.template setting<&T::layers>("layers",
				"What it can hit, by layer. World is walls, ground and anything you add yourself. The ready-made player, enemies and pickups each have a layer of their own. Areas are hit only on the Pickups layer and the Hit And Hurt Boxes layer, so a trigger on the World layer never stops a look for the ground.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
}

} // namespace godot
