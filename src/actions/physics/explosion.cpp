/*
 * Hurts what is near a centre, less with distance, and then throws the rigid bodies around it. The
 * checks come first, then a Blast is built for this one run and is handed the candidates one at a
 * time. Damage reaches nodes through the group or the machines of the scene, while the push finds
 * its bodies by a physics overlap and pays no heed to the group. Both use the same shelter test.
 * If the centre leaves the tree while others are being hurt, the run ends there, with no push and
 * no count stored.
 */
#include "casts.hpp"
#include "toolbox/nodes/switched_off.hpp"
#include "toolbox/physics/collision_shapes.hpp"

using namespace godot;

// These values pick the text in _warn_explosion, so both lists must keep the same order.
enum { NO_CENTRE, NO_PLACE, NO_RADIUS };

class TWExplosionAction : public PhysicsAction {
	TW_KIND(TWExplosionAction, TWMachineAction,
			"An explosion's reach. Everything in a group within Radius is sent an event carrying damage that is greatest at the centre and falls away to the edge, rigid bodies inside it are thrown outward, and walls can shelter what is behind them. A rocket, a grenade or a barrel going up needs one action for the damage, beside whatever shows the fireball. Each machine is told once, however many of its nodes are in the group. A soldier whose body and head are both enemies takes the blast once. Anything with a Hurt Box is hurt through it instead, as a Hit Box or a bullet hurts it, with health taken, blinking, and HURT and DIED sent. Works in 2D and 3D, measured from where the centre is.")

	NodePath center_path;
	double radius = 6;
	StringName group = "enemies";
	StringName event_name = "HIT";
	double damage = 100;
	double damage_at_edge = 10;
	double push = 10;
	bool walls_shelter = true;
	int64_t walls = 1;
	StringName store_count_in;

	String summary_default() const override {
		const String who = name_or(group, "everything");
		if (only_pushes()) {
			return vformat("Explosion %s within %s: push %s, no damage", who, number(radius), number(push));
		}
		String line = vformat(
				"Explosion %s within %s: %s to %s damage", who, number(radius), number(damage), number(damage_at_edge));
		if (event_name.is_empty()) {
			line += vformat(", sent as %s", not_picked());
		}
		return line;
	}
	// An empty group is a real choice, meaning every machine, so it may stay blank. The event name
	// may stay blank only when there is no damage to tell of.
	TypedArray<StringName> optional_names_default() const override {
		return only_pushes() ? Array::make(TW_NAME("group"), TW_NAME("event_name")) : Array::make(TW_NAME("group"));
	}

	TW_WARNING(_warn_explosion, TWMachineBase *m, int32_t index, int32_t which, Node *center) {
		static constexpr Warning warnings[] = {
			"Explosion on {machine}: there is no node at Center for the blast to be at. Pick one, or leave it empty for Self.",
			"Explosion on {machine}: {reason}.",
			"Explosion on {machine}: its Radius is {radius}, so it reaches nothing. Set Radius above 0.",
		};
		const String reason = which == NO_PLACE ? no_place_words(center, "Center") : String();
		report_warning(warnings, which, m, index, { { "reason", reason }, { "radius", number(radius) } });
	}

	// Both ends have to be zero. A blast with 0 at the centre and 10 at the edge still hurts.
	bool only_pushes() const { return Math::is_zero_approx(damage) && Math::is_zero_approx(damage_at_edge); }
};

namespace {

// Whoever is hit may do anything before the next one's turn: blow up too, free itself, the centre or this machine.
class Blast {
public:
	// Place and radius are copied, so every candidate is measured from the same spot even if the
	// centre moves during the loop. The work is held by reference and must outlive the blast.
	Blast(const Work<TWExplosionAction> &p_work, const Node *p_centre) :
			work(p_work),
			centre_id(p_centre->get_instance_id()),
			in_2d(is_2d(p_centre)),
			at(position_of(p_centre)),
			radius(p_work->radius) {}

	// Null once it is gone, which ends the blast.
	Node *centre() const {
		// The id is looked up afresh on each call, because a pointer kept from the start would
		// dangle once somebody hit frees the centre.
		Node *node = node_by_id(centre_id);
		return node && node->is_inside_tree() ? node : nullptr;
	}
	int64_t machines_caught() const { return caught.size(); }

	void reach(Node *node) {
		// What has no place in the blast's own world, as a score keeper or the HUD of a 3D game, is near nothing.
		if (!is_in_the_world(node) || is_out_of_play(node) || is_2d(node) != in_2d || node == centre() ||
				node->is_ancestor_of(centre())) {
			return;
		}
		// Going through Vector3 lets one distance serve both 2D and 3D.
		const double distance = as_vector3(at).distance_to(as_vector3(node));
		const TWMachine *machine = distance <= radius ? TWMachine::machine_of_or_above(node) : nullptr;
		// Only a node that is really reached marks its machine as caught. If a soldier's body is
		// behind a wall but his head is not, the sheltered body is passed over and the head still
		// takes the blast. The ray tests come last, so they are skipped for machines already
		// caught.
		if (machine && !caught.has(machine->id()) && !is_sheltered(node)) {
			caught.push_back(machine->id());
			// A straight line from centre to edge. With 100, 10 and radius 6, a node at distance 3
			// takes 100 + (10 - 100) * 0.5 = 55, and one at exactly 6 takes 10. The division
			// relies on explode having refused a radius that is not above 0.
			hurt(node, work->damage + (work->damage_at_edge - work->damage) * (distance / radius));
		}
	}

	template <typename N>
	void throw_bodies(N &from) const {
		auto *space = Casting<N>::space_of(from);
		const Ref<Resource> ball = ball_of_radius<N>(real_t(radius));
		if (!space || ball.is_null()) {
			return;
		}
		auto pose = Casting<N>::pose_of(from, false);
		// The centre may have been moved by those just hurt, so the ball is put where the blast
		// began and not where the centre is now.
		pose.set_origin(at);
		Ref<typename Casting<N>::ShapeQuery> query;
		query.instantiate();
		query->set_shape(ball);
		query->set_transform(pose);
		const Array near = nodes_overlapped(*space, query);
		for (int64_t i = 0; i < near.size(); i++) {
			auto *body = Object::cast_to<typename Casting<N>::RigidBody>(object_in(near[i]));
			if (body && !body->is_freeze_enabled()) {
				throw_body(*body);
			}
		}
	}

private:
	const Work<TWExplosionAction> &work;
	const uint64_t centre_id;
	const bool in_2d;
	const Variant at;
	const double radius;
	LocalVector<uint64_t> caught;

	// Starts at the node itself and climbs until it meets a collision object. The result is null
	// if there is none up to the root.
	static Node *body_around(Node *node) {
		while (node && !is_collision_object(node)) {
			node = node->get_parent();
		}
		return node;
	}

	bool is_sheltered(Node *node) const {
		if (!work->walls_shelter) {
			return false;
		}
		if (in_2d) {
			return is_hidden(node, at, position_of(node));
		}
		// Both may stand on the ground, which would shelter everybody. And what lies on top of a thing is no wall.
		const Vector3 from = Vector3(at) + Vector3(0, 0.3f, 0);
		const Vector3 place = as_vector3(node);
		// One clear line is enough to be hit. With both at height 0, the lines run from 0.3 up to
		// 0.8 and from 0.3 down to 0, and only when both are blocked does the target count as
		// sheltered.
		return is_hidden(node, from, place + Vector3(0, 0.8f, 0)) && is_hidden(node, from, place);
	}

	bool is_hidden(Node *node, const Variant &from, const Variant &to) const {
		// A nil answer reads as false too, and so counts as hidden.
		return !addon::senses.call(TW_NAME("line_is_clear"), centre(), from, to, body_around(node), work->walls)
						.booleanize();
	}

	void hurt(Node *node, double amount) const {
		// A Hurt Box replaces the event, so a target never gets both. An amount of 0 or less does
		// not touch the box at all, while the event has no such test and carries a 0 along.
		if (Object *hurt_box = object_in(addon::bullets.call(TW_NAME("_hurt_box_of"), node))) {
			if (amount > 0) {
				hurt_box->call(TW_NAME("take_hit"), amount, centre());
			}
		} else {
			work.send_to(TWMachine::machines_of_or_above(node), work->event_name, amount, work.target());
		}
	}

	template <typename Body>
	void throw_body(Body &body) const {
		VectorOf<Body> away = body.get_global_position() - VectorOf<Body>(at);
		if constexpr (!is_flat<Body>) {
			// As if from a little below, so that things fly and don't just slide.
			away.y += 0.5f;
		}
		// The overlap finds bodies that merely reach into the ball, so an origin beyond the radius
		// gives a negative strength and is not thrown. In 3D the lift counts in the length: 3
		// metres to the side, with push 10 and radius 6, gives a length of about 3.04 and a
		// strength of about 4.9.
		const double strength = work->push * (1 - away.length() / radius);
		// Multiplying by the mass makes strength a change of speed, the same for a light crate and
		// a heavy one. In 2D a body exactly on the centre has no direction and gets a zero
		// impulse.
		const VectorOf<Body> impulse = unit_along(away) * real_t(strength) * body.get_mass();
		if (strength > 0 && impulse.is_finite() && !is_sheltered(&body)) {
			shove(body, impulse);
		}
	}
};

} // namespace

static Array candidates_of(const Work<TWExplosionAction> &work) {
	if (!is_empty(work->group)) {
		SceneTree *tree = work.tree();
		return tree ? Array(tree->get_nodes_in_group(work->group)) : Array();
	}
	const Array machines = TWMachine::machines_in_the_scene();
	Array targets;
	for (int64_t i = 0; i < machines.size(); i++) {
		const TWMachine *machine = Object::cast_to<TWMachine>(object_in(machines[i]));
		if (machine && machine->is_inside_tree()) {
			// Without a group, a machine is represented by the node it works on, and that is the
			// node whose distance counts.
			targets.push_back(machine->get_target());
		}
	}
	return targets;
}

static void explode(Work<TWExplosionAction> &work) {
	Node *centre = work.node(work->center_path);
	if (!centre || !centre->is_inside_tree()) {
		return TW_WARN(work, _warn_explosion, NO_CENTRE, nullptr);
	}
	if (!has_a_place(centre)) {
		return TW_WARN(work, _warn_explosion, NO_PLACE, centre);
	}
	// Written as a negated comparison so that a radius that is not a number is refused as well.
	// Storing 0 keeps a count from an earlier blast from being taken for this one.
	if (!(work->radius > 0)) {
		TW_WARN(work, _warn_explosion, NO_RADIUS, centre);
		work.store(work->store_count_in, 0);
		return;
	}
	Blast blast(work, centre);
	const Array candidates = candidates_of(work);
	for (int64_t i = 0; i < candidates.size(); i++) {
		blast.reach(as_node(candidates[i]));
		if (!blast.centre()) {
			return;
		}
	}
	if (work->push > 0) {
		// The pointer is still good here, because the loop returns as soon as the centre is gone.
		// A push of 0 or less never gets this far.
		with_2d_or_3d<Node2D, Node3D>(centre, [&](auto &from) { blast.throw_bodies(from); });
	}
	// Counts machines that were reached, not the bodies thrown.
	work.store(work->store_count_in, blast.machines_caught());
}

TW_DESCRIBE(TWExplosionAction) {
	kind.script("blast");
	kind.finishes_and_does<explode>();

	TW_SETTING(center_path, "Where the blast is. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(radius, "How far it reaches, in metres in 3D or pixels in 2D.").amount();
	TW_SETTING(group,
			"Who it hurts, told through their own machine. Pick them in the scene. Every Machine In Reach tells every machine within Radius.");
	TW_SETTING(event_name,
			"The event each one is sent. Its value is the damage, so their transition can put it in a variable. Something with a Hurt Box is not sent it, because the Hurt Box takes the damage. Empty sends nothing, for a blast that only pushes.");
	TW_SETTING(damage, "The damage right at the centre.").range("0,1000,0.1,or_greater,hide_slider");
	TW_SETTING(damage_at_edge, "The damage at the very edge of the radius. In between it falls away evenly.")
			.range("0,1000,0.1,or_greater,hide_slider");
	TW_SETTING(push,
			"How hard rigid bodies inside the radius are thrown outward. This is the push right at the centre, and it is less further out. 0 throws nothing.")
			.range("0,100,0.1,or_greater,hide_slider");
	TW_SETTING(walls_shelter, "A wall between the blast and something keeps it from harm, and from the push.");
	TW_SETTING(
			walls, "Which layers count as walls for sheltering. World is walls, ground and anything you add yourself.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS);
	TW_SETTING(store_count_in, "Store how many were caught in the blast in this variable. Empty stores nothing.");
}
