/*
 * Makes a noise at one spot and tells those who can hear it. make_noise works out the place and
 * hands every working Perception node in the hearing group to a NoiseMade, which sorts out who is
 * in range, who is deaf and whose machines are to be told. The event goes out after that round is
 * complete, so the Perception nodes that heard the noise know its place before any machine reacts.
 * At the end the number of hearers is stored.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/switched_off.hpp"

using namespace godot;

// These values pick the text in _warn_noise, so their order has to match the table there.
enum { NO_NODE, NO_DISTANCE, ALL_DEAF };

class TWMakeNoiseAction : public ActionThatEnds {
	TW_KIND(TWMakeNoiseAction, TWMachineAction,
			"Make a noise that characters hear, such as a gunshot, a bottle thrown to smash round a corner, a door slammed, an alarm bell or footsteps on a creaking floor. Every character with a Perception node within Max Distance, and within its own Hearing Range, hears it, through walls and whichever way it faces, and its machine is sent HEARD carrying where the noise was, so a guard can go and look. A Perception with Hearing Range 0 is deaf. A character that hears it while it is dealing with nothing remembers the place, so Search Last Known goes there. The noise itself makes no sound, so play one beside it with Play Sound At Position. Alert Allies is the one for a guard telling its friends who it has seen.")

	TW_ENUM(At, A_NODE, A_PLACE)

	At at = A_NODE;
	NodePath at_node_path;
	Variant place = Vector3();
	double max_distance = 15.0;
	StringName only_group;
	StringName heard_event = "HEARD";
	StringName store_count_in;

	String summary_default() const override {
		return vformat("Make a noise %s that %s within %s hears, sending %s",
				at == A_NODE ? vformat("at %s", name_in_line(at_node_path)) : String("at a place"),
				only_group.is_empty() ? String("anyone") : vformat("the %s", only_group), number(max_distance),
				name_or(heard_event));
	}
	TypedArray<StringName> optional_names_default() const override {
		return Array::make(TW_NAME("only_group"), TW_NAME("store_count_in"));
	}

	TW_WARNING(_warn_noise, TWMachineBase *m, int32_t index, int32_t which, const PackedStringArray &deaf) {
		static constexpr Warning warnings[] = {
			"Make Noise on {machine}: there is no node in the world to make the noise at. Pick one under At Node, such as the gun, or choose A Place.",
			"Make Noise on {machine}: Max Distance is {distance}, so nobody can hear it. Give it how far the noise carries.",
			"Make Noise on {machine}: {deaf} would hear it, but {whose} Perception has Hearing Range 0, which is deaf. Give it a Hearing Range.",
		};
		// Whatever isn't one of the first two becomes the last, which keeps the index inside the
		// table.
		report_warning(warnings, is_any_of(which, NO_NODE, NO_DISTANCE) ? which : ALL_DEAF, m, index,
				{ { "distance", number(max_distance) }, { "deaf", String(", ").join(deaf) },
						{ "whose", deaf.size() == 1 ? "its" : "their" } });
	}
};

// Vector2 or Vector3, and nil for anything but a 2D or 3D node in the tree.
static Variant place_of(const Node *node) {
	const bool has_one = Object::cast_to<Node2D>(node) || Object::cast_to<Node3D>(node);
	return has_one && node->is_inside_tree() ? position_of(node) : Variant();
}

// Whoever hears it may free anybody, also its maker: nodes are held as values, and looked up at each use.
struct NoiseMade {
	Variant maker;
	Variant place;
	double reach;
	StringName only_group;

	// Counts Perception nodes that heard it, not machines: a character may have several machines
	// or none.
	int64_t hearers = 0;
	Machines machines = {};
	PackedStringArray deaf = {};

	// The types are compared first, and that does several jobs: a 2D noise isn't heard by a 3D
	// character, and a parent that is missing, out of the tree or without a position gives nil and
	// is dropped before it is used further on. The maker doesn't hear its own noise.
	void come_to(Node *perception) {
		Node *character = perception->get_parent();
		const Variant there = place_of(character);
		if (there.get_type() != place.get_type() || character == object_in(maker) ||
				!(is_empty(only_group) || character->is_in_group(only_group))) {
			return;
		}
		const double distance = as_vector3(place).distance_to(as_vector3(there));
		// Turned round like this so that a distance of NaN is out of reach too.
		if (!(distance <= reach)) {
			return;
		}
		const double hearing_range = as_number(perception->get(TW_NAME("hearing_range")));
		// Tested after the reach, so the warning names just those whom the noise did get to. With
		// a reach of 15 and a hearing range of 10, a character 8 away hears it, and one 12 away
		// doesn't but isn't listed as deaf.
		if (hearing_range <= 0) {
			deaf.push_back(character->get_name());
		} else if (distance <= hearing_range) {
			be_heard(perception, character);
		}
	}

	// The call to hear can run other code, so the character comes in as a value and is looked up
	// again after it. Its machines are collected here and sent the event later.
	void be_heard(Node *perception, const Variant &character) {
		hearers++;
		perception->call(TW_NAME("hear"), place);
		for (const MachineHandle &machine : TWMachine::machines_of(as_node(character))) {
			machines.push_back(machine);
		}
	}
};

static Variant where(const Work<TWMakeNoiseAction> &work) {
	if (work->at == TWMakeNoiseAction::A_NODE) {
		return place_of(work.node(work->at_node_path));
	}
	return place_in_world_of(work.target(), work->place);
}

static void make_noise(Work<TWMakeNoiseAction> &work) {
	// Filled in the order in which the members are declared. The place is worked out once, so all
	// listeners are measured from the same spot.
	NoiseMade noise = { work.target(), where(work), work->max_distance, work->only_group };
	// Gives up before the count is stored, so the variable keeps its old value. A distance of zero
	// or less warns too but carries on, and stores 0.
	if (holds_nothing(noise.place)) {
		return TW_WARN(work, _warn_noise, NO_NODE);
	}
	if (noise.reach <= 0) {
		TW_WARN(work, _warn_noise, NO_DISTANCE);
	} else if (SceneTree *tree = work.tree()) {
		// The list is a copy made now. A listener freed by an earlier one's reaction is still in
		// it, which is why each entry is looked up when its turn comes.
		const Array listeners = tree->get_nodes_in_group(TW_NAME("tarnwick_hearing"));
		for (int64_t i = 0; i < listeners.size(); i++) {
			Node *listener = as_node(listeners[i]);
			if (addon::senses.runs_on(listener) && !is_out_of_play(listener)) {
				noise.come_to(listener);
			}
		}
	}
	work.send_to(noise.machines, work->heard_event, noise.place, work.target());
	// One hearer is enough to keep this quiet, even if others in reach are deaf.
	if (noise.hearers == 0 && !noise.deaf.is_empty()) {
		TW_WARN(work, _warn_noise, ALL_DEAF, noise.deaf);
	}
	work.store(work->store_count_in, noise.hearers);
}

TW_DESCRIBE(TWMakeNoiseAction) {
	kind.does_once<make_noise>();

	TW_SETTING(at, "Where the noise is.");
	TW_SETTING(at_node_path, "The node the noise comes from. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::at, A_NODE>();
	TW_SETTING(place, "Where the noise is, in the world. Two numbers in a 2D game, three in a 3D one.")
			.vector()
			.shown_for<&self_type::at, A_PLACE>();
	TW_SETTING(max_distance,
			"How far the noise carries. Every character with a Perception node this close, and within its own Hearing Range, hears it. In metres in 3D and pixels in 2D, the way an AudioStreamPlayer's own Max Distance is measured.")
			.metres();
	TW_SETTING(only_group,
			"Only these hear it. Pick them in the scene, such as every copy of the guard. Empty lets every character with a Perception node hear it.");
	TW_SETTING(heard_event, "The event each one that hears it is sent, carrying where the noise was.");
	TW_SETTING(store_count_in,
			"A number variable given how many heard it, so nobody hearing can be told apart. Empty keeps nothing.");
}
