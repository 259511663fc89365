/*
 * Tells whether a node is touching something now, whether a character is against a floor, wall or
 * ceiling, or whether it is at a ledge. Touching first works out how the node can tell, by its
 * area, contacts, overlaps or slides, and remembers that for the node. The other tests ask the
 * character itself. What was touched can be stored in a variable. While an area is empty, the
 * condition can also name the signals that would end its rest, so it needn't be asked meanwhile.
 */
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/ledge.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/physics/collision_masks.hpp"
#include "toolbox/physics/floor_under.hpp"
#include "toolbox/physics/occupants.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>

using namespace godot;

// The numbers pick the texts in _warn_touching, so the two lists share one order.
enum { NO_NODE, NO_CHARACTER, CANNOT_TOUCH, NO_WALKER };

namespace {

// How a node tells what touches it.
enum Way { NOT_AT_ALL, AS_AN_AREA, BY_CONTACTS, BY_OVERLAPS, BY_SLIDES };

} // namespace

class TWTouchingCondition : public TWMachineCondition {
	TW_KIND(TWTouchingCondition, TWMachineCondition,
			"True while something is touching, such as a player standing in a trigger, a crate resting on a plate, or a character with its feet on the ground or its shoulder against a wall. Where Event On Collision fires the moment something arrives, this asks whether it is touching right now, so a state can be left the moment the contact ends. Works in 2D and in 3D.")

	TW_ENUM(Test, TOUCHING, ON_FLOOR, ON_WALL, ON_CEILING, AT_A_LEDGE)

	NodePath node_path;
	Test test = TOUCHING;
	StringName only_group;
	bool include_areas = false;
	StringName store_touching_in;

	// Holds the way found for one node, known by its instance id. No living object has the id 0,
	// so the first check finds the way.
	struct Memory {
		uint64_t node = 0;
		Way way = NOT_AT_ALL;
	};

	// Has to agree with the starting value of test, which is TOUCHING.
	TWTouchingCondition() { set_can_rest(true); }

	String summary_default() const override {
		static constexpr const char *lines[] = { "Touching {group}", "On the floor", "Against a wall",
			"Hit the ceiling", "At a ledge" };
		return line_for(test, lines, { { "group", name_or(only_group, "something") } }, TOUCHING);
	}
	// Contacts, overlaps and slides change with the physics step, so that is when asking makes
	// sense.
	bool wants_physics_default() const override { return true; }
	Array rest_signals_default(TWMachine *m, int32_t slot) override;

	// Only Touching has signals to wait for. A floor, a wall or a ledge announces nothing, so
	// those tests have to go on being asked.
	void test_changed() { set_can_rest(test == TOUCHING); }

	TW_WARNING(_warn_touching, TWMachineBase *m, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Touching on {machine}: Node points at nothing, so the answer is always no. Pick an area or a body under Node.",
			"Touching on {machine}: {node} is not a CharacterBody2D or CharacterBody3D, so On Floor, On Wall and On Ceiling are always no. Pick the character body under Node, or ask Touching instead.",
			"Touching on {machine}: {node} is not an area, a RigidBody or a CharacterBody, so it can never say what touches it and the answer is always no. Pick one of those under Node.",
			"Touching on {machine}: {node} is not a CharacterBody2D or CharacterBody3D, so At A Ledge is always no. Pick the character body under Node.",
		};
		report_warning(warnings, which, m, { { "node", node } });
	}
};

// An area that nothing is in says when something comes.
Array TWTouchingCondition::rest_signals_default(TWMachine *m, int32_t slot) {
	Array wakers;
	// It doesn't say when a variable makes this another question.
	if (test != TOUCHING || reads_variables()) {
		return wakers;
	}
	Node *node = node_of(m, node_path);
	with_2d_or_3d<Area2D, Area3D>(node, [&](auto &area) {
		// A signal tells of an arrival and not of what is already inside, so an area that has
		// something in it can't rest. One that isn't monitoring sends no signals at all. With a
		// group picked, a collision mask still at its default rules out resting too.
		if (!area.is_monitoring() || (!is_empty(only_group) && area.get_collision_mask() == default_mask) ||
				area.has_overlapping_bodies() || (include_areas && area.has_overlapping_areas())) {
			return;
		}
		// With the number of arguments, for callers who connect a function of their own.
		wakers.push_back(Array::make(node, "body_entered", 1));
		// Must match what the check counts. Without this signal, an area coming in would go
		// unnoticed during the rest.
		if (include_areas) {
			wakers.push_back(Array::make(node, "area_entered", 1));
		}
	});
	return wakers;
}

static Node *if_it_counts(Object *touching, const StringName &group) {
	Node *node = Object::cast_to<Node>(touching);
	// An empty group lets any node through. Something that is no node, or is null, fails the cast
	// and doesn't count.
	return node && (is_empty(group) || node->is_in_group(group)) ? node : nullptr;
}

static Node *first_that_counts(const Array &touching, const StringName &group) {
	Node *found = nullptr;
	for (int64_t i = 0; i < touching.size() && !found; i++) {
		found = if_it_counts(object_in(touching[i]), group);
	}
	return found;
}

// What a character came up against in its last move. A script may have a kind of character of its own.
static Node *first_slid_against(Node *character, const StringName &group) {
	Node *found = nullptr;
	const auto look = [&](auto &body) {
		for (int32_t i = 0; i < body.get_slide_collision_count() && !found; i++) {
			found = if_it_counts(body.get_slide_collision(i)->get_collider(), group);
		}
		if (const auto floor = floor_under(body); floor.is_valid()) {
			found = if_it_counts(floor->get_collider(), group);
		}
	};
	const StringName &how_many = TW_NAME("get_slide_collision_count");
	// with_character says whether it knew the node as one of the engine's characters. If so, look
	// has already run and its result stands, even when that is null. Only a node with slide
	// methods of its own goes on to the calls by name below.
	if (with_character(character, look) || !character->has_method(how_many)) {
		return found;
	}
	const int64_t count = character->call(how_many);
	for (int64_t i = 0; i < count && !found; i++) {
		const Variant held = character->call(TW_NAME("get_slide_collision"), i);
		Object *collision = object_in(held);
		// A slide may come back as null, so it is tested before its collider is asked for.
		found = collision ? if_it_counts(object_in(collision->call(TW_NAME("get_collider"))), group) : nullptr;
	}
	return found;
}

template <typename Area>
static Node *first_inside(Area &area, const StringName &group, bool include_areas) {
	// Godot reports an error when an area that isn't monitoring is asked for its overlaps, so that
	// is tested first. An area known to be empty is spared the making of a list.
	if (!area.is_monitoring() || is_known_empty(area, include_areas)) {
		return nullptr;
	}
	Node *body = first_that_counts(occupants_of(area, false), group);
	// Bodies go first, so an area is returned only when no body counts.
	return body || !include_areas ? body : first_that_counts(occupants_of(area, true), group);
}

static Way way_of(Node *node) {
	// Only the answer is wanted here, so the function passed in does nothing. Areas must be tested
	// before the methods below, as they have get_overlapping_bodies too and would end up as
	// BY_OVERLAPS.
	if (with_2d_or_3d<Area2D, Area3D>(node, [](auto &) {})) {
		return AS_AN_AREA;
	}
	// Asking for the method and not the class lets a node with a script of its own take part.
	if (node->has_method(TW_NAME("get_colliding_bodies"))) {
		return BY_CONTACTS;
	}
	if (node->has_method(TW_NAME("get_overlapping_bodies"))) {
		return BY_OVERLAPS;
	}
	return node->has_method(TW_NAME("get_slide_collision_count")) ? BY_SLIDES : NOT_AT_ALL;
}

static Node *first_touching(Node *node, Way way, const StringName &group, bool include_areas) {
	Node *found = nullptr;
	if (way == AS_AN_AREA) {
		with_2d_or_3d<Area2D, Area3D>(node, [&](auto &area) { found = first_inside(area, group, include_areas); });
		return found;
	}
	if (way == BY_CONTACTS) {
		// A RigidBody lists what it collides with only while its contacts are being recorded, so
		// this comes before the list is read.
		with_rigid_body(node, [](auto &body) { record_contacts(body); });
		return first_that_counts(node->call(TW_NAME("get_colliding_bodies")), group);
	}
	if (way == BY_SLIDES) {
		return first_slid_against(node, group);
	}
	// What is left is BY_OVERLAPS. The caller has to turn NOT_AT_ALL away first, since such a node
	// has no method of this name to call.
	found = first_that_counts(node->call(TW_NAME("get_overlapping_bodies")), group);
	return found || !include_areas ? found : first_that_counts(node->call(TW_NAME("get_overlapping_areas")), group);
}

// The way it goes, or else the way it faces.
static Vector2 way_ahead(const CharacterBody2D &body) {
	const real_t speed = body.get_velocity().x;
	// Moving at -120 gives (-1, 0), whatever way the body faces. Facing counts only at a speed of
	// exactly 0, and then gives -1 for left and 1 for right.
	return Vector2(speed != 0 ? SIGN(speed) : faces_left(&body) ? -1 : 1, 0);
}

static Vector3 way_ahead(const CharacterBody3D &body) {
	constexpr real_t next_to_nothing = 0.001;
	const Vector3 velocity = body.get_velocity();
	// Height is left out, so a fall doesn't point the way down. A body dropping straight down has
	// nothing left here and uses its facing, which in Godot is the negative Z axis.
	const Vector3 ahead(velocity.x, 0, velocity.z);
	return ahead.length() >= next_to_nothing ? ahead : -body.get_global_transform().basis.get_column(2);
}

// Nothing for a node that can't tell.
static std::optional<bool> is_against(Node *node, TWTouchingCondition::Test test) {
	std::optional<bool> answer;
	const bool floor = test == TWTouchingCondition::ON_FLOOR;
	const bool wall = test == TWTouchingCondition::ON_WALL;
	with_character(node, [&](auto &body) {
		// Anything but floor and wall is taken as the ceiling, so the caller has to deal with
		// Touching and At A Ledge before this.
		answer = floor ? body.is_on_floor() : wall ? body.is_on_wall() : body.is_on_ceiling();
	});
	const StringName &asked = floor ? TW_NAME("is_on_floor") : wall ? TW_NAME("is_on_wall") : TW_NAME("is_on_ceiling");
	if (!answer && node->has_method(asked)) {
		answer = as_truth(node->call(asked));
	}
	return answer;
}

static bool holds(Question<TWTouchingCondition> &question) {
	Node *node = question.node(question->node_path);
	if (!node) {
		return TW_REFUSE(question, _warn_touching, NO_NODE, node);
	}
	if (question->test == TWTouchingCondition::AT_A_LEDGE) {
		bool answer = false;
		const bool is_character = with_character(node, [&](auto &body) {
			// The ledge is looked for from a point ahead of the body. In 2D, a body at (100, 50)
			// moving left asks about (99, 50). Outside the tree there is no global position to
			// use, so the answer stays no.
			answer = body.is_inside_tree() && is_at_ledge(&body, body.get_global_position() + way_ahead(body));
		});
		// Returns before the store at the end, so this test leaves the variable as it was.
		return is_character ? answer : TW_REFUSE(question, _warn_touching, NO_WALKER, node);
	}

	Node *touched = nullptr;
	bool answer = false;
	if (question->test == TWTouchingCondition::TOUCHING) {
		auto &known = question.own();
		// The path can lead to another node later on, and what was known of the old one would then
		// be wrong. Comparing ids finds this without keeping a pointer to a node that may be gone.
		if (known.node != node->get_instance_id()) {
			known = { node->get_instance_id(), way_of(node) };
			notice_group(node, question->only_group);
		}
		if (known.way == NOT_AT_ALL) {
			return TW_REFUSE(question, _warn_touching, CANNOT_TOUCH, node);
		}
		keep_noticing_group(node, question->only_group);
		touched = first_touching(node, known.way, question->only_group, question->include_areas);
		answer = touched;
	} else {
		const std::optional<bool> told = is_against(node, question->test);
		if (!told) {
			return TW_REFUSE(question, _warn_touching, NO_CHARACTER, node);
		}
		answer = *told;
		// The group has no say in the answer here, only in what is stored. The slides are searched
		// only when there is a yes to explain and a variable to put it in.
		if (answer && !is_empty(question->store_touching_in)) {
			touched = first_slid_against(node, question->only_group);
		}
	}
	// Storing null when nothing was found clears the node left by an earlier check. The refusals
	// above return before this and leave the variable alone.
	question.store(question->store_touching_in, touched ? Variant(touched) : Variant());
	return answer;
}

TW_DESCRIBE(TWTouchingCondition) {
	kind.check<holds>();

	TW_SETTING(node_path, "The area or body to ask about. Leave empty for Self, the node this Machine works on.");
	// test_changed goes along with the setting, so the right to rest follows each change of the
	// test.
	TW_SETTING(test, "What to ask.", &self_type::test_changed);
	TW_SETTING(only_group,
			"Only count what is picked here, so a door ignores everything but the player. Anything counts anything. Used by Touching.");
	TW_SETTING(include_areas,
			"Also count other areas, not only physics bodies, so one trigger notices another. Used by Touching, and only when the node asked about is itself an Area, because a body cannot be asked what areas it is in.");
	TW_SETTING(store_touching_in,
			"Store what is being touched in this variable, so the state can act on it. On Floor, On Wall and On Ceiling store what the character last slid against. Empty stores nothing, and nothing touching stores nothing.");
}
