// The lane in which one loop works for many bodies, through its own interface and through the check that rests in it.

#include "support/asking.hpp"
#include "support/reports.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <utility>

using namespace godot;

namespace {

// A lane of the test's own, driven by direct calls. Checks that rest by themselves go to the one
// named TarnwickFastLane under the root instead.
Node *lane() {
	return test::in_tree(test::node("TWFastLane", "Lane"));
}

// A machine that keeps what it hears: "name" or "name with Node".
struct Listener {
	Node *machine;
	PackedStringArray heard;

	explicit Listener(Node *p_parent = nullptr, const Variant &p_target = Variant()) {
		machine = test::machine(test::design(
				Array::make(test::state("A")), { { "variables", Array::make(test::variable("target", Variant())) } }));
		test::in_tree(machine, p_parent);
		machine->call("set_value", "target", p_target);
		// The callable keeps the address of this listener, so it has to stay where it is for as
		// long as its machine may send events.
		machine->connect("event_sent", test::callable([this](const Array &event) {
			const Node *data = Object::cast_to<Node>(event[1]);
			heard.push_back(data ? vformat("%s with %s", event[0], data->get_name()) : String(event[0]));
			return Variant();
		}));
	}

	// Empties the list as well, so each call answers only for what came since the one before.
	String take() {
		const String taken = String(" ").join(heard);
		heard.clear();
		return taken;
	}
};

template <typename N, typename V>
N *placed(const char *p_name, const V &p_place, const char *p_group = nullptr) {
	N *node = memnew(N);
	node->set_name(p_name);
	if (p_group) {
		node->add_to_group(p_group);
	}
	test::in_tree(node);
	// The place comes last because a global position needs the node to be in the tree.
	node->set_global_position(p_place);
	return node;
}

} // namespace

TEST("A lane says when a body comes near and when it no longer is") {
	Node *fast = lane();
	Listener listener;
	Node3D *body = placed<Node3D>("Body", Vector3(), "player");
	placed<Node2D>("Flat", Vector2(), "player");
	// The last argument is the answer the job starts from: -1 for none, so that even the first one
	// is told, 0 for far and 1 for near.
	const auto add = [&](bool flat, int64_t last, Node *to = nullptr) {
		return fast->call(
				"add_distance_check", false, listener.machine, body, "player", to, 10.0, flat, "near", "far", last);
	};
	// Neither itself nor something in the other dimension is near it.
	add(false, -1);
	test::play(2);
	CHECK_EQ(listener.take(), "far");

	// The root of 36 + 64 is exactly 10, so this also shows that the limit itself counts as near.
	Node3D *player = placed<Node3D>("Player", Vector3(6, 8, 0), "player");
	test::play(2);
	CHECK_EQ(listener.take(), "near");
	// About 100 away in space but only 1 along the ground, which is what tells the flat job below
	// from this one.
	player->set_global_position(Vector3(1, 100, 0));
	test::play(2);
	CHECK_EQ(listener.take(), "far");

	// Along the ground it is still there, and an answer that is known already isn't news.
	const Variant flat = add(true, 1);
	test::play(2);
	CHECK_EQ(listener.take(), "");
	fast->call("remove", flat);

	// A node that is given counts in place of the group, for as long as there is one.
	fast->call("remove", 0);
	// Starting from far, with the player still 100 up, it has nothing to tell until the player
	// stands 3 away.
	add(false, 0, player);
	player->set_global_position(Vector3(3, 0, 0));
	test::play(2);
	CHECK_EQ(listener.take(), "near");
	// Without the player the job falls back on the group, where only the body itself and a 2D node
	// are left. Neither counts, so the answer is far.
	memdelete(player);
	test::play(1);
	CHECK_EQ(listener.take(), "far");
}

TEST("A check that rests in the lane says what one that is asked every frame says") {
	for (const bool inverted : { false, true }) {
		Node2D *level = placed<Node2D>("Level", Vector2());
		const auto player_at = [&](real_t x) {
			return test::in_tree(test::node("Node2D", "Player", { { "position", Vector2(x, 0) } }), level);
		};
		Node *player = player_at(50);
		// The first is kept out of the lane by its interval.
		Node *machines[2];
		// Filled by the callables through a reference, while each keeps its own copy of the index.
		// The machines are freed with the level, before these strings go.
		String heard[2];
		for (const int i : { 0, 1 }) {
			const Ref<Resource> near = test::resource("TWDistanceCondition",
					{ { "to_node_path", NodePath("../Player") }, { "distance", 10.0 }, { "invert", inverted } });
			machines[i] = test::doing("TWCheckAction",
					{ { "condition", near }, { "true_event", "yes" }, { "false_event", "no" }, { "run_mode", 1 },
							{ "update_interval", i == 0 ? 1e-6 : 0.0 } },
					{}, level);
			machines[i]->connect("event_sent", test::callable([&heard, i](const Array &event) {
				heard[i] += String(event[0]);
				return Variant();
			}));
		}
		// Compares what both machines heard in three frames, then empties both strings, so that a
		// difference shows up at the step that caused it.
		const auto take = [&]() -> String {
			test::play(3);
			CHECK_EQ(heard[1], heard[0]);
			heard[0] = "";
			return std::exchange(heard[1], "");
		};
		const String near = inverted ? "no" : "yes";
		const String far = inverted ? "yes" : "no";
		// The player stands at 50, beyond the 10. What holds from the beginning isn't told, also
		// when inverting makes it true.
		CHECK_EQ(take(), "");
		// Makes sure that two ways are compared at all: the first machine asks by itself in each
		// frame, the second sleeps and leaves it to the lane.
		CHECK(machines[0]->is_processing() && !machines[1]->is_processing());
		player->set("position", Vector2(10, 0));
		CHECK_EQ(take(), near);

		// Whoever has the name counts, whether the one before is gone or only called something else.
		player->set_name("Corpse");
		CHECK_EQ(take(), far);
		// The old player is called Corpse by now, so the new one gets the name that the path looks
		// for.
		player = player_at(5);
		CHECK_EQ(take(), near);
		memdelete(player);
		CHECK_EQ(take(), far);
		player = player_at(5);
		CHECK_EQ(take(), near);

		// The player leaves during the pause. Neither machine may tell of it before the pause
		// ends, and then both must.
		test::tree()->set_pause(true);
		player->set("position", Vector2(50, 0));
		CHECK_EQ(take(), "");
		test::tree()->set_pause(false);
		CHECK_EQ(take(), far);

		// However its state ends and begins again, a machine has one job, and none while it is away.
		Node *fast = test::tree()->get_root()->get_node_or_null("TarnwickFastLane");
		// Only this machine ever had a job, as the first one works by itself, so the count falls
		// to 0 at once, without a frame between.
		machines[1]->call("stop");
		CHECK_EQ(fast->call("job_count"), Variant(0));
		machines[1]->call("start");
		// Taken out right after the start, before a frame is played: no job may be left behind for
		// a machine outside of the tree.
		level->remove_child(machines[1]);
		CHECK_EQ(fast->call("job_count"), Variant(0));
		level->add_child(machines[1]);
		test::play(2);
		CHECK_EQ(fast->call("job_count"), Variant(1));
		// The machines go with the level and the job with its machine, so the next round begins
		// with an empty lane.
		memdelete(level);
		CHECK_EQ(fast->call("job_count"), Variant(0));
	}
}

TEST("A check in the lane tells of each coming once, also when that begins its state anew") {
	Node2D *trap = placed<Node2D>("Trap", Vector2());
	Node2D *player = placed<Node2D>("Player", Vector2(50, 0), "player");
	// Of no world, and near nobody.
	Node *label = test::in_tree(test::node("Label", "Health"));
	label->add_to_group("player");
	const Ref<Resource> near = test::resource("TWDistanceCondition", { { "distance", 10.0 } });
	const Ref<Resource> check =
			test::resource("TWCheckAction", { { "condition", near }, { "true_event", "bite" }, { "run_mode", 1 } });
	// The event leads from Armed back to Armed, so each bite ends the check that sent it and
	// begins it anew.
	Node *machine = test::in_tree(test::machine(test::design(Array::make(test::state(
										  "Armed", { { "bite", "Armed" } }, { { "actions", Array::make(check) } })))),
			trap);
	int bites = 0;
	machine->connect("event_sent", test::callable([&](const Array &) {
		bites++;
		return Variant();
	}));
	// Each round counts first and then prepares the next coming: 20 frames at 50, then onto the
	// trap. In the second round the player rests on the trap for 20 frames while the state has
	// begun anew, and still there is one bite.
	for (const int times : { 0, 1, 2 }) {
		test::play(20);
		CHECK_EQ(bites, times);
		player->set_position(Vector2(50, 0));
		test::play(20);
		player->set_position(Vector2());
	}
}

TEST("Whoever hears from a lane may add jobs, end them, and free their bodies") {
	Node *fast = lane();
	Listener first, second;
	placed<Node2D>("Player", Vector2(), "player");
	Node2D *body = placed<Node2D>("Body", Vector2());
	Node2D *mortal = placed<Node2D>("Mortal", Vector2(), "player");
	const auto add = [&](Node *machine, Node *who, const char *event) {
		return fast->call("add_distance_check", false, machine, who, "player", Variant(), 1.0, false, event, "", -1);
	};
	// All three jobs are due in the same frame, as both bodies stand on the player. What the first
	// one's event does must keep the other two from being told.
	const Variant own = add(first.machine, body, "first");
	const Variant next = add(second.machine, body, "removed");
	add(second.machine, mortal, "freed");
	first.machine->connect("event_sent", test::callable([&](const Array &) {
		fast->call("remove", own);
		fast->call("remove", next);
		memdelete(mortal);
		// The jobs grow from three to a hundred while the lane is still busy with the first. Only
		// one of the new ones has an event to send; the others just count.
		for (int i = 0; i < 100; i++) {
			add(second.machine, body, i == 0 ? "added" : "");
		}
		return Variant();
	}));
	// New jobs wait for the next frame: second has heard nothing by now, neither of the removed
	// job nor of the freed body, and hears of the added one a frame later.
	test::play(2);
	CHECK_EQ(first.take(), "first");
	CHECK_EQ(second.take(), "");
	test::play();
	CHECK_EQ(second.take(), "added");
	CHECK_EQ(fast->call("job_count"), Variant(100));
}

TEST("A lane's jobs wait while their machine is paused or disabled") {
	Node *fast = lane();
	Node2D *prey = placed<Node2D>("Prey", Vector2(100, 0));
	Node2D *body = placed<Node2D>("Body", Vector2());
	Listener listener(body, prey);
	// At 60 a second the body makes about 1 a frame, so the fifteen frames of this test can't
	// bring it to the prey at 100. If it stands still, the job is waiting.
	fast->call("add_chase", true, listener.machine, body, "target", 60.0, 1.0, "", false);
	test::play(3);
	const real_t start = body->get_position().x;
	CHECK(start > 0);
	const auto moves = [&]() {
		const real_t before = body->get_position().x;
		test::play(3);
		return body->get_position().x != before;
	};
	listener.machine->call("set_paused", true);
	CHECK(!moves());
	listener.machine->call("set_paused", false);
	CHECK(moves());
	// Only the machine is disabled. The lane and the body go on as before, so the lane has to heed
	// the mode of the machine.
	listener.machine->set_process_mode(Node::PROCESS_MODE_DISABLED);
	CHECK(!moves());
	listener.machine->set_process_mode(Node::PROCESS_MODE_INHERIT);
	CHECK(moves());
}

TEST("A chase goes straight to its target, stops within reach, and says so each time it arrives") {
	Node *fast = lane();
	struct Case {
		Node *body;
		Node *prey;
		// Where the body must end. For the solid one that is the prey's place at the body's own
		// height of 5, so reach is measured along the ground: in space it would stay 5 away and
		// never arrive.
		Variant arrived;
		Variant away;
	};
	// In 3D it stays at its own height.
	const Case cases[] = {
		{ placed<Node2D>("Flat", Vector2(0, 0)), placed<Node2D>("Prey", Vector2(0, 2)), Vector2(0, 2), Vector2(0, 9) },
		{ placed<Node3D>("Solid", Vector3(0, 5, 0)), placed<Node3D>("Prey3D", Vector3(2, 0, 0)), Vector3(2, 5, 0),
				Vector3(9, 0, 0) },
	};
	for (const Case &entry : cases) {
		Listener listener(entry.body, entry.prey);
		const Variant job =
				fast->call("add_chase", true, listener.machine, entry.body, "target", 50.0, 0.1, "caught", false);
		// At 50 a second a step is about 0.83, and the third would end at 2.5. It is cut short at
		// 2, where the prey is.
		test::play(10);
		// It never runs past.
		CHECK_EQ(entry.body->get("global_position"), entry.arrived);
		CHECK_EQ(listener.take(), vformat("caught with %s", entry.prey->get_name()));
		// The prey gets out of reach, 7 away, which twenty frames are enough to cover. Being
		// caught is told once more, not once for each frame within reach.
		entry.prey->set("global_position", entry.away);
		test::play(20);
		CHECK_EQ(listener.take(), vformat("caught with %s", entry.prey->get_name()));

		// Without a target there is nobody to chase, and nothing is told, though the job is still
		// there.
		listener.machine->call("set_value", "target", Variant());
		entry.prey->set("global_position", entry.arrived);
		test::play(5);
		CHECK_EQ(listener.take(), "");
		// The job has to go before the listener does, as its events would reach for a listener
		// that is gone.
		fast->call("remove", job);
	}
}

TEST("A wander pauses, walks to a place around its home, and pauses again") {
	Node *fast = lane();
	Listener listener;
	Node3D *body = placed<Node3D>("Body", Vector3(0, 3, 0));
	Node2D *flat = placed<Node2D>("Flat", Vector2());
	const auto add = [&](Node *who, const Variant &home) {
		fast->call("add_wander", false, listener.machine, who, home, 4.0, 10.0, 0.1, 0.5, 0.0, 0.0, 0.5, Variant());
	};
	add(body, Vector3(0, 3, 0));
	add(flat, Vector2());
	// The first pause lasts half a second, or 30 frames; after 29 both must still be where they
	// began.
	test::play(29);
	CHECK_EQ(body->get_global_position(), Vector3(0, 3, 0));
	CHECK_EQ(flat->get_global_position(), Vector2());

	int rests = 0;
	// It stands in its first pause, which must not count as a new rest.
	bool rested = true;
	for (int i = 0; i < 600; i++) {
		const Vector3 before = body->get_global_position();
		test::play();
		const Vector3 now = body->get_global_position();
		// The hundredth leaves room for rounding at the edge of the circle of 4. The height is
		// compared exactly, since a walk leaves it alone.
		CHECK(Vector2(now.x, now.z).length() <= 4.01 && now.y == 3);
		CHECK(flat->get_global_position().length() <= 4.01);
		// Counts only the change from walking to standing, so a pause of many frames is one rest.
		rests += now == before && !rested;
		rested = now == before;
	}
	// Places are at most 8 apart, which takes 0.8 seconds at 10 a second. With half a second of
	// rest a round stays around 1.3 seconds, so ten seconds hold more than five.
	CHECK(rests > 5);
	CHECK(flat->get_global_position() != Vector2());
}

TEST("A job's number is given away only when nobody can remove it any more") {
	Node *fast = lane();
	Listener listener;
	const auto add = [&](Node *who) -> int64_t {
		return fast->call("add_chase", false, listener.machine, who, "target", 1.0, 1.0, "", false);
	};
	Node2D *body = placed<Node2D>("Body", Vector2());
	Node2D *mortal = placed<Node2D>("Mortal", Vector2());
	CHECK_EQ(add(body), int64_t(0));
	CHECK_EQ(add(mortal), int64_t(1));
	// Numbers that were never given out are passed over, and the two jobs stay.
	for (int64_t nobodys : { -1, 2, 100 }) {
		fast->call("remove", nobodys);
	}
	fast->call("remove", 0);
	// Removing twice must not set the number free twice, or two later jobs would share it. Below,
	// 0 is given out once and the next new number is 2.
	fast->call("remove", 0);
	CHECK_EQ(fast->call("job_count"), Variant(1));
	CHECK_EQ(add(body), int64_t(0));

	// The machine still rests on the job of a body that is gone.
	memdelete(mortal);
	// The lane drops the job of the freed body by itself but keeps its number 1 back. Otherwise
	// the remove that the machine still owes would hit a stranger's job.
	test::play(2);
	CHECK_EQ(fast->call("job_count"), Variant(1));
	CHECK_EQ(add(body), int64_t(2));
	// Ends no job, so the count stays at 2, but now the number is free and the next job gets it.
	fast->call("remove", 1);
	CHECK_EQ(fast->call("job_count"), Variant(2));
	CHECK_EQ(add(body), int64_t(1));

	// Listens from here on only, so that each take holds just the refusal of the call before it.
	test::Reports reports;
	CHECK_EQ(add(nullptr), int64_t(-1));
	CHECK_EQ(reports.take(), "Parameter \"p_body\" is null.");
	fast->call("add_wander", false, Variant(), Variant(), Vector2(), 1.0, 1.0, 1.0, 1.0, 1.0, 1.0, 1.0, Variant());
	CHECK_EQ(reports.take(), "Parameter \"p_machine\" is null.");
}

TEST("A check for a distance rests in the lane, but only when the lane can do all of it") {
	Node2D *door = placed<Node2D>("Door", Vector2());
	const Ref<Resource> plain = test::resource("TWDistanceCondition", { { "distance", 10.0 } });
	const Ref<Resource> storing = test::resource("TWDistanceCondition", { { "store_in", "target" } });
	// The further settings go on top of the common ones. Nobody is in the group yet, so each
	// machine stays in A, and two frames give its check the time to move into the lane.
	const auto check = [&](const Ref<Resource> &condition, const test::Properties &more = {}) {
		const Ref<Resource> action = test::resource(
				"TWCheckAction", { { "condition", condition }, { "true_event", "yes" }, { "run_mode", 1 } });
		test::with(action.ptr(), more);
		Node *machine = test::in_tree(
				test::machine(test::design(
						Array::make(test::state("A", { { "yes", "B" } }, { { "actions", Array::make(action) } }),
								test::state("B")),
						{ { "variables", Array::make(test::variable("target", Variant())) } })),
				door);
		test::play(2);
		return machine;
	};
	Node *resting = check(plain);
	Node *fast = test::tree()->get_root()->get_node_or_null("TarnwickFastLane");
	// What follows calls the lane, so without one the test has to end here.
	REQUIRE(fast);
	CHECK(!resting->is_processing());
	CHECK_EQ(fast->call("job_count"), Variant(1));
	// Each of these asks for something the lane leaves to the action: storing whom it found,
	// telling what hasn't changed, or keeping an interval. They go on processing, and the lane
	// still has the one job.
	for (Node *awake : { check(storing), check(plain, { { "store_in", "target" } }),
				 check(plain, { { "only_when_it_changes", false } }), check(plain, { { "update_interval", 0.1 } }) }) {
		CHECK(awake->is_processing());
	}
	CHECK_EQ(fast->call("job_count"), Variant(1));

	// Whom the machine works on is what counts, though it becomes another.
	placed<Node2D>("Player", Vector2(0, 50), "player");
	Node2D *gate = placed<Node2D>("Gate", Vector2(0, 200));
	// Sets whom the machine works on, not its variable of the same name. The door stays 50 from
	// the player throughout, so a yes can come only from the gate, which is 150 away at first and
	// then exactly 10.
	resting->set("target", gate);
	test::play(2);
	CHECK_EQ(test::state_of(resting), "A");
	gate->set_position(Vector2(0, 60));
	test::play(2);
	// The lane has moved the machine on, which took the job back.
	CHECK_EQ(test::state_of(resting), "B");
	CHECK_EQ(fast->call("job_count"), Variant(0));
}

namespace {

struct Seen {
	String events;
	std::vector<Vector2> places;
	Variant stored;
};

// All that is seen of an action that works on a plain node.
Seen seen_of(const Ref<Resource> &p_action) {
	Node2D *level = placed<Node2D>("Level", Vector2());
	const auto add = [&](const char *name, const char *group, const Vector2 &place) {
		Node2D *node = test::in_tree(memnew(Node2D), level);
		node->set_name(name);
		node->add_to_group(group);
		node->set_position(place);
		return node;
	};
	Node2D *hero = add("Hero", "heroes", Vector2());
	Node2D *prey = add("Prey", "player", Vector2(50, 3));
	// Within 10 of the hero from the start, while Prey begins 50 away, so an action that looks at
	// the wrong one gives itself away.
	Node2D *other = add("Other", "others", Vector2(-9, 0));
	const Array variables = Array::make(
			test::variable("target", Variant()), test::variable("other", Variant()), test::variable("pace", 90.0));
	Node *machine =
			test::machine(test::design(Array::make(test::state("Only", {}, { { "actions", Array::make(p_action) } })),
					{ { "variables", variables } }));
	Seen all;
	machine->connect("event_sent", test::callable([&](const Array &event) {
		all.events += String(event[0]) + " ";
		return Variant();
	}));
	// Goes into the tree only after the signal is connected, so that no event of its beginning is
	// missed.
	test::in_tree(machine, hero);
	machine->call("set_value", "target", prey);
	// For a hero that stands still, (9, 3) is about 9.5 away and (-15, 3) beyond 10 again, so Prey
	// comes and goes. Other is put equally far off but a right angle away, at (3, -9) for (9, 3),
	// so that chasing it leads elsewhere.
	for (const Vector2 &next : { Vector2(9, 3), Vector2(-15, 3), Vector2() }) {
		test::play(20);
		all.places.insert(all.places.end(), { hero->get_position(), other->get_position() });
		prey->set_position(next);
		other->set_position(next.orthogonal());
	}
	// Only the type can be compared, as each run has nodes of its own, which are freed with the
	// level.
	all.stored = test::value_in(machine, "other").get_type();
	memdelete(level);
	return all;
}

} // namespace

// Each setting in turn gets another value. One that the lane doesn't know has to keep the action out of it.
TEST("The lane does what an action does by itself, whatever is set on it") {
	const auto another = [](const StringName &setting, const Variant &value) -> Variant {
		switch (value.get_type()) {
			case Variant::BOOL:
				return !bool(value);
			case Variant::FLOAT:
				// Halving and adding 1 changes every number but 2, also 0: 60 becomes 31 and 10
				// becomes 6.
				return double(value) / 2 + 1;
			case Variant::NODE_PATH:
				// The machine hangs under Hero, so two steps up is the level.
				return NodePath("../../Other");
			default:
				// Names that mean something in seen_of: a variable that holds 90, the group of
				// Other, and a variable that starts out empty.
				return setting == StringName("speed_variable") ? "pace"
						: setting == StringName("group")	   ? "others"
															   : "other";
		}
	};
	struct Case {
		const char *kind;
		// Whose settings are changed: the action's or its question's.
		bool of_question;
		test::Properties settings;
	};
	const test::Properties ask = { { "true_event", "near" }, { "false_event", "far" }, { "run_mode", 1 } };
	const Case cases[] = {
		{ "TWChaseAction", false, { { "target_variable", "target" }, { "speed", 60.0 }, { "turn_to_face", false } } },
		{ "TWCheckAction", false, ask },
		{ "TWCheckAction", true, ask },
	};
	for (const Case &entry : cases) {
		const char *varied = entry.of_question ? "TWDistanceCondition" : entry.kind;
		// Asks the class itself, without what it inherits, so a setting that is added to it later
		// is tried as well.
		const Array properties = ClassDBSingleton::get_singleton()->class_get_property_list(varied, true);
		for (int64_t i = 0; i < properties.size(); i++) {
			const StringName name = Dictionary(properties[i])["name"];
			// By itself it works at an interval, which every frame keeps to.
			Seen seen[2];
			for (const bool by_itself : { false, true }) {
				const Ref<Resource> question = test::resource("TWDistanceCondition", { { "distance", 10.0 } });
				const Ref<Resource> action = test::resource(entry.kind, entry.settings);
				action->set("condition", question);
				const Ref<Resource> changed = entry.of_question ? question : action;
				// The question itself is left alone, since another value would leave nothing to
				// ask.
				if (name != StringName("condition")) {
					changed->set(name, another(name, changed->get(name)));
				}
				// Set after the varied setting, so that the two runs differ in who does the work
				// even when the interval is the one being varied.
				action->set("update_interval", by_itself ? 1e-6 : 0.0);
				seen[by_itself] = seen_of(action);
			}
			const auto [in_lane, by_itself] = seen;
			// The name stands on both sides so that a failure says which setting it was.
			CHECK_EQ(vformat("%s: %s%s", name, in_lane.events, in_lane.stored),
					vformat("%s: %s%s", name, by_itself.events, by_itself.stored));
			// The lane begins a frame later, and another while it is new.
			for (size_t k = 0; k < in_lane.places.size(); k++) {
				// At the given speed of 60 a frame is worth 1, so two frames of delay make 2, and
				// the rest is for rounding.
				CHECK(in_lane.places[k].distance_to(by_itself.places[k]) < 2.1);
			}
		}
	}
}
