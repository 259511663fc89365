// Nodes, the scene tree and the order of a frame: everything that is played stands on these.

#include "support/callables.hpp"
#include "support/reports.hpp"
#include "support/stops.hpp"
#include "support/test.hpp"

#include "engine/scene/frame_loop.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>

#include <functional>
#include <string>

using namespace godot;

namespace {

// Shared by the witnesses and the callbacks. It outlives a single test, so a test first takes
// whatever its own setup has caused before it compares.
std::string heard;

// Puts a blank between words but none in front, so the expected texts can be written plainly.
void hear(const String &p_what) {
	heard += (heard.empty() ? "" : " ") + std::string(p_what.utf8().get_data());
}

String take_heard() {
	return String::utf8(std::exchange(heard, std::string()).c_str());
}

// Tells what happens to it.
class Witness : public Node {
	GDCLASS(Witness, Node)

protected:
	static void _bind_methods() {}
	void _notification(int p_what) {
		// Only what has no virtual method below is told here; entering, leaving, getting ready and
		// processing are told by the overrides. Other notifications are passed over.
		static const std::pair<int, const char *> names[] = {
			{ NOTIFICATION_PAUSED, "paused" },
			{ NOTIFICATION_UNPAUSED, "unpaused" },
			{ NOTIFICATION_DISABLED, "disabled" },
			{ NOTIFICATION_ENABLED, "enabled" },
			{ NOTIFICATION_PREDELETE, "gone" },
		};
		for (const auto &[what, name] : names) {
			if (what == p_what) {
				hear(String(get_name()) + ":" + name);
			}
		}
	}

public:
	// Hooks that let a test act from inside _ready or _process. They run after the word is
	// written, so what they cause is heard behind it. Calling an empty std::function would throw,
	// hence the checks.
	std::function<void()> on_ready;
	std::function<void()> on_process;

	void _enter_tree() override { hear(String(get_name()) + ":enter"); }
	void _exit_tree() override { hear(String(get_name()) + ":exit"); }
	void _ready() override {
		hear(String(get_name()) + ":ready");
		if (on_ready) {
			on_ready();
		}
	}
	void _process(double p_delta) override {
		hear(String(get_name()) + ":process");
		if (on_process) {
			on_process();
		}
	}
	// Because this is overridden, a witness takes part in physics frames as soon as it is ready.
	// Tests that do not care for these words switch it off afterwards.
	void _physics_process(double p_delta) override { hear(String(get_name()) + ":physics"); }
};

// Registers the class on first use and only if it is unknown, so any test may come first. The
// children are added before the node is in a tree, so nothing is heard yet. The caller has to put
// the result into the tree or free it.
Witness *witness(const char *p_name, std::initializer_list<Node *> p_children = {}) {
	if (!ClassDB::find("Witness")) {
		GDREGISTER_CLASS(Witness);
	}
	Witness *node = memnew(Witness);
	node->set_name(p_name);
	for (Node *child : p_children) {
		node->add_child(child);
	}
	return node;
}

SceneTree *tree() {
	return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
}

Node *root() {
	return tree()->get_root();
}

// Like witness(), but with a plain node that tells nothing.
Node *node(const char *p_name, std::initializer_list<Node *> p_children = {}) {
	Node *made = memnew(Node);
	made->set_name(p_name);
	for (Node *child : p_children) {
		made->add_child(child);
	}
	return made;
}

// Keeps the order of the array, so a comparison checks the order of the nodes too.
String names_of(const TypedArray<Node> &p_nodes) {
	PackedStringArray names;
	for (const Variant &found : p_nodes) {
		names.push_back(Object::cast_to<Node>(found.get_validated_object())->get_name());
	}
	return String(",").join(names);
}

} // namespace

TEST("A frame goes from physics to timers to deletions in the engine's order") {
	Witness *first = witness("a");
	root()->add_child(first);
	// Drops the words of entering and getting ready, which are not part of the frame.
	take_heard();

	// Makes a callback that writes one word and ignores whatever arguments a signal brings.
	const auto says = [](const char *what) {
		return test::callable([what](const Array &) {
			hear(what);
			return Variant();
		});
	};
	SceneTree *t = tree();
	t->connect("physics_frame", says("[physics"));
	// Deferred calls wait for the next flush of the queue. In the physics step that comes after
	// the nodes, in the process step already before them, as the expected text shows.
	t->connect("physics_frame", says("deferred"), Object::CONNECT_DEFERRED);
	t->connect("process_frame", says("[process"));
	t->connect("process_frame", says("deferred"), Object::CONNECT_DEFERRED);
	// Deferred from within _process, so it must come after the node's own word but before the
	// timers.
	first->on_process = [&] { says("later").call_deferred(); };
	// A thousandth of a second is shorter than a frame, so both timers ring in the first one. The
	// last argument of the next timer moves it to the physics step.
	t->create_timer(0.001)->connect("timeout", says("timer"));
	t->create_timer(0.001, true, true)->connect("timeout", says("physics-timer"));
	t->create_tween()->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS)->tween_callback(says("physics-tween"));
	// It never enters the tree, so all that can be heard of it is its end. The tween only queues
	// the deletion, which therefore comes after the last tween.
	Node *done = witness("done");
	t->create_tween()->tween_callback(Callable(done, "queue_free"));
	t->create_tween()->tween_callback(says("tween"));
	// Queued before the frame begins, so it goes at the end of the physics step, before processing
	// starts.
	witness("doomed")->queue_free();
	test::play();
	CHECK_EQ(take_heard(),
			String("[physics a:physics deferred physics-timer physics-tween doomed:gone "
				   "[process deferred a:process later timer tween done:gone"));
}

TEST("Nodes enter from the top, get ready from the bottom and leave from the bottom") {
	Witness *branch = witness("a", { witness("b", { witness("c") }), witness("d") });
	branch->connect("ready", test::callable([](const Array &) {
		hear("!");
		return Variant();
	}));
	root()->add_child(branch);
	// Entering goes parent first, getting ready children first, both in child order. The "!" is
	// last because the ready signal follows the node's own _ready.
	CHECK_EQ(take_heard(), String("a:enter b:enter c:enter d:enter c:ready b:ready d:ready a:ready !"));
	CHECK(branch->is_node_ready());

	root()->remove_child(branch);
	// The exact reverse of entering: the last child leaves first, and a parent leaves after its
	// children.
	CHECK_EQ(take_heard(), String("d:exit c:exit b:exit a:exit"));
	root()->add_child(branch);
	// A node gets ready once; coming back into the tree does not repeat it.
	CHECK_EQ(take_heard(), String("a:enter b:enter c:enter d:enter"));
	root()->remove_child(branch);
	// The request holds for this node alone, so its children stay silent when it enters again.
	branch->request_ready();
	take_heard();
	root()->add_child(branch);
	CHECK_EQ(take_heard(), String("a:enter b:enter c:enter d:enter a:ready !"));
}

TEST("Whoever hears of a node that comes or goes may take it or its children elsewhere") {
	Witness *child = witness("b", { witness("c") });
	Witness *branch = witness("a", { child });
	Node *house = node("house");
	root()->add_child(house);
	// One shot, because the handler itself makes the node leave or enter and would otherwise call
	// itself again.
	const auto once = [](Node *of, const char *when, std::function<void()> what) {
		of->connect(when, test::callable([=](const Array &) {
			what();
			return Variant();
		}),
				Object::CONNECT_ONE_SHOT);
	};
	// Counted with the house already in the tree, so the later differences come from the branch
	// alone.
	const int32_t before = tree()->get_node_count();
	take_heard();

	once(branch, "tree_entered", [=] { branch->reparent(house); });
	root()->add_child(branch);
	// The branch is moved before its children have entered, so they enter once, under the house,
	// and get ready once.
	CHECK_EQ(take_heard(), String("a:enter a:exit a:enter b:enter c:enter c:ready b:ready a:ready"));
	// Three for a, b and c: the node that entered twice must not be counted twice.
	CHECK_EQ(tree()->get_node_count(), before + 3);

	// Its children have left before it.
	once(branch, "tree_exiting", [=] { branch->remove_child(child); });
	house->remove_child(branch);
	CHECK_EQ(take_heard(), String("c:exit b:exit a:exit"));
	// The child was taken off while its parent was leaving, and it must not be left behind in the
	// count.
	CHECK_EQ(tree()->get_node_count(), before);

	// One that is added to a node on its way out goes with it.
	once(branch, "tree_exiting", [=] { branch->add_child(child); });
	house->add_child(branch);
	house->remove_child(branch);
	CHECK(!child->is_inside_tree() && tree()->get_node_count() == before);
	// This frees the child as well, since the handler has put it back under the branch.
	memdelete(branch);
}

TEST("A parent that readies its children takes no other, except later") {
	Witness *child = witness("child");
	Node *other = node("other");
	Witness *parent = witness("parent", { child, other });
	Node *late = node("late");
	test::Reports reports;
	// Runs while the parent is still getting its children ready. The direct calls are refused, the
	// same calls deferred are carried out once the parent is done.
	child->on_ready = [=] {
		parent->add_child(late);
		parent->remove_child(other);
		parent->call_deferred("add_child", late);
		parent->call_deferred("remove_child", other);
	};
	root()->add_child(parent);
	const String told = reports.take();
	CHECK(told.contains("Parent node is busy setting up children, `add_child()` failed."));
	CHECK(told.contains("Parent node is busy adding/removing children, `remove_child()` can't be called"));
	// Neither direct call has changed anything, and the deferred ones have not run yet.
	CHECK(!late->get_parent() && other->get_parent() == parent);
	test::play();
	CHECK(late->get_parent() == parent && !other->get_parent());
	// It has no parent any more, so nothing else would free it.
	memdelete(other);
	CHECK(late->is_node_ready());
}

TEST("The root takes no child while the game starts, but it does when the scene changes") {
	Witness *first = witness("first");
	Node *late = node("late");
	test::Reports reports;
	// Here the root itself is still getting ready, so it refuses the child. The node stays without
	// a parent and is used again for the scene change.
	first->on_ready = [=] {
		CHECK(!root()->is_node_ready());
		root()->add_child(late);
	};
	take_heard();
	tree()->start_game({ witness("autoload") }, first);
	// Both nodes enter before either gets ready, and the autoload goes ahead of the scene.
	CHECK_EQ(take_heard(), String("autoload:enter first:enter autoload:ready first:ready"));
	CHECK(reports.take().begins_with("Parent node is busy setting up children"));

	Ref<PackedScene> next;
	next.instantiate();
	// Nothing has been packed yet, so there is no scene to make.
	CHECK_EQ(tree()->change_scene_to_packed(next), ERR_CANT_CREATE);
	CHECK_EQ(tree()->change_scene_to_file("res://nowhere.tscn"), ERR_CANT_OPEN);
	next->pack(first);
	CHECK_EQ(tree()->change_scene_to_packed(next), OK);
	// The old scene leaves at once, but the new one only comes with a later frame. In between
	// there is no current scene, and so nothing to reload.
	CHECK(!first->is_inside_tree() && !tree()->get_current_scene());
	CHECK_EQ(tree()->reload_current_scene(), ERR_UNCONFIGURED);
	// The hook is a C++ member and not part of the packed scene, so it has to be set on the new
	// node. The signal comes on entering, early enough for _ready to find it.
	tree()->connect("node_added", test::callable([=](const Array &added) {
		Object::cast_to<Witness>(added[0].get_validated_object())->on_ready = [=] { root()->add_child(late); };
		return Variant();
	}),
			Object::CONNECT_ONE_SHOT);
	test::play();
	// This time the root is not busy, so the same call from _ready succeeds.
	CHECK(tree()->get_current_scene() && late->get_parent() == root());
}

TEST("A node that is freed where the engine goes on using it stops the program, which says so") {
	Node2D *parent = memnew(Node2D);
	Node2D *child = memnew(Node2D);
	parent->add_child(child);
	// Each row names the signal whose handler frees the parent, the act that sends it, and words
	// of the message. For ready the act is empty, as adding the parent is enough.
	const struct {
		const char *signal;
		std::function<void()> cause;
		const char *words;
	} cases[] = {
		{ "ready", [] {}, "goes through its children" },
		{ "renamed", [=] { child->set_name("other"); }, "tells of its new name" },
		{ "visibility_changed", [=] { child->hide(); }, "changes its visibility" },
		{ "tree_exiting", [=] { root()->remove_child(parent); }, "goes through its children" },
		{ "tree_exited", [=] { parent->call("free"); }, "was freed while it" },
	};
	// The same two nodes serve each row and are freed at the end, so the code relies on
	// last_words_of leaving them as they were.
	for (const auto &row : cases) {
		const String words = test::last_words_of([&] {
			// The child's signal frees its parent, and the child with it, while the engine is
			// still busy with both.
			child->connect(row.signal, Callable(parent, "free"));
			root()->add_child(parent);
			row.cause();
		});
		// On a match both sides are the expected words; otherwise the whole message is on the
		// left, so a failure shows what was said instead.
		CHECK_EQ(words.contains(row.words) ? String(row.words) : words, String(row.words));
	}
	memdelete(parent);
}

TEST("A node lists what can be overridden, and in the tree passes for its own ancestor") {
	Node *alone = node("alone");
	Dictionary flags;
	for (const Dictionary method : alone->get_method_list()) {
		flags[method["name"]] = method["flags"];
	}
	// 1 is a normal method, 8 a virtual one, and 17 a normal one that takes any number of
	// arguments, 1 + 16.
	CHECK_EQ(Array::make(flags["free"], flags["_ready"], flags["call"]), Array::make(1, 8, 17));
	// A virtual method is listed but does not count as present while nothing implements it.
	CHECK(!alone->has_method("_ready") && !alone->is_ancestor_of(alone));
	root()->add_child(alone);
	CHECK(alone->is_ancestor_of(alone));
}

TEST("Who joins a frame waits for the next one, who leaves it is passed over") {
	Witness *late = witness("late");
	Witness *gone = witness("gone");
	Witness *first = witness("first");
	root()->add_child(first);
	root()->add_child(gone);
	for (Node *each : { first, gone, late }) {
		each->set_physics_process(false);
	}
	take_heard();
	// Runs in each frame, so the check for a parent keeps it to the first one.
	first->on_process = [=] {
		if (!late->get_parent()) {
			root()->add_child(late);
			// Getting ready switches physics processing on again for a class that overrides it, so
			// the call made before entering is not enough.
			late->set_physics_process(false);
			memdelete(gone);
		}
	};
	test::play();
	// The late node is in the tree but does not process in this frame, and the one freed before
	// its turn is not called. Its own end is heard before it leaves the tree.
	CHECK_EQ(take_heard(), String("first:process late:enter late:ready gone:gone gone:exit"));
	first->set_process_priority(1);
	test::play();
	// Lower priorities go first, so 0 now comes before 1 although the node was added later.
	CHECK_EQ(take_heard(), String("late:process first:process"));
	late->set_process(false);
	// Moving a node changes its place in the order, but must not bring back one that has stopped
	// processing.
	root()->move_child(late, 0);
	test::play();
	CHECK_EQ(take_heard(), String("first:process"));
}

TEST("The pause and process modes say who takes part") {
	Witness *plain = witness("plain");
	Witness *always = witness("always");
	Witness *menu = witness("menu");
	Witness *off = witness("off", { witness("below") });
	always->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	menu->set_process_mode(Node::PROCESS_MODE_WHEN_PAUSED);
	off->set_process_mode(Node::PROCESS_MODE_DISABLED);
	for (Witness *each : { plain, always, menu, off }) {
		root()->add_child(each);
		each->set_physics_process(false);
	}
	// The mode is inherited but the physics switch is not, so the child needs its own call.
	off->get_child(0)->set_physics_process(false);
	take_heard();
	test::play();
	// The menu waits for a pause, and the child below a disabled node inherits its mode.
	CHECK_EQ(take_heard(), String("plain:process always:process"));
	int physics_steps = 0;
	FrameLoop::get_singleton()->physics_step.push_back([&](double) { physics_steps++; });
	tree()->set_pause(true);
	// Only those whose state changes are told. One goes on as before and the other stays off, so
	// neither says a word.
	CHECK_EQ(take_heard(), String("plain:paused menu:unpaused"));
	test::play();
	CHECK_EQ(take_heard(), String("always:process menu:process"));
	// The physics step itself stands still during a pause, not only the nodes in it.
	CHECK_EQ(physics_steps, 0);
	tree()->set_pause(false);
	take_heard();
	off->set_process_mode(Node::PROCESS_MODE_INHERIT);
	// The tree is not paused at this point, so leaving the disabled mode brings both notices, for
	// the node first and then for its child.
	CHECK_EQ(take_heard(), String("off:unpaused off:enabled below:unpaused below:enabled"));
	off->set_process_mode(Node::PROCESS_MODE_DISABLED);
	CHECK_EQ(take_heard(), String("off:paused off:disabled below:paused below:disabled"));
}

TEST("Names are kept apart and lead to their nodes") {
	Node *scene = node("Scene", { node("Door"), node("Enemy09") });
	root()->add_child(scene);
	Node *readable = node("Door");
	// The second argument asks for a readable name, so a number is added to the one already taken.
	scene->add_child(readable, true);
	CHECK_EQ(readable->get_name(), StringName("Door2"));
	Node *counted = node("Enemy09");
	scene->add_child(counted, true);
	// A number that is already there is counted up, 09 to 10, instead of getting another digit.
	CHECK_EQ(counted->get_name(), StringName("Enemy10"));
	Node *quick = node("Door");
	scene->add_child(quick);
	// Without that argument a clash gives a made-up name that starts with the class.
	CHECK(String(quick->get_name()).begins_with("@Node@"));
	quick->set_name("Door:2/left");
	// A colon and a slash have a meaning in node paths, so both are replaced in a name.
	CHECK_EQ(quick->get_name(), StringName("Door_2_left"));

	Node *lamp = node("Lamp");
	scene->get_node<Node>("Door")->add_child(lamp);
	// The owner is set first, as a unique name is looked up within its owner.
	lamp->set_owner(scene);
	lamp->set_unique_name_in_owner(true);
	static const std::pair<const char *, const char *> paths[] = {
		{ "Door/Lamp", "Lamp" },
		{ "%Lamp", "Lamp" },
		{ ".", "Scene" },
		{ "../Scene/Door2", "Door2" },
		{ "/root/Scene/Door/Lamp/..", "Door" },
		{ "Door/Lamp/../..", "Scene" },
	};
	for (const auto &[path, name] : paths) {
		// A path that leads nowhere gives null, which shows as "nobody" instead of crashing the
		// test.
		const Node *found = scene->get_node_or_null(path);
		CHECK_EQ(found ? found->get_name() : StringName("nobody"), StringName(name));
	}
	// An unknown name, an empty path and a path that climbs above the root all give null.
	CHECK(!scene->get_node_or_null("Cellar") && !scene->get_node_or_null("") && !scene->get_node_or_null("../../.."));
	CHECK_EQ(lamp->get_path(), NodePath("/root/Scene/Door/Lamp"));
	CHECK_EQ(lamp->get_path_to(readable), NodePath("../../Door2"));
	CHECK_EQ(readable->get_path_to(lamp, true), NodePath("../Door/Lamp"));
	CHECK_EQ(scene->get_path_to(scene), NodePath("."));
	lamp->set_name("Lantern");
	// The unique mark stays with the node, so after renaming only the new name leads to it.
	CHECK(scene->get_node_or_null("%Lantern") == lamp && !scene->get_node_or_null("%Lamp"));
}

TEST("Nodes are found by pattern, class and group, in tree order") {
	Node *scene = node("Scene", { node("Enemies", { node("Orc1"), node("Orc2") }), node("Orc3") });
	Timer *timer = memnew(Timer);
	timer->set_name("OrcTimer");
	// An internal child is left out of counts and indices unless they are asked to include it.
	scene->add_child(timer, false, Node::INTERNAL_MODE_FRONT);
	root()->add_child(scene);
	CHECK_EQ(scene->get_child_count(), 2);
	CHECK_EQ(scene->get_child_count(true), 3);
	// Negative indices count from the end, and with internal children included the timer is the
	// first.
	CHECK(scene->get_child(-1)->get_name() == StringName("Orc3") && scene->get_child(0, true) == timer);
	// The last argument lifts the limit to nodes with an owner. These nodes have none, so the
	// plain call two lines below finds nothing.
	CHECK_EQ(names_of(scene->find_children("Orc*", "", true, false)), String("OrcTimer,Orc1,Orc2,Orc3"));
	CHECK_EQ(names_of(scene->find_children("*", "Timer", true, false)), String("OrcTimer"));
	CHECK_EQ(names_of(scene->find_children("*")), String());
	CHECK(scene->find_child("Orc?", true, false)->get_name() == StringName("Orc1"));

	// Added against the tree order, so the order checked below cannot come from the order of
	// joining.
	for (const char *path : { "Orc3", "Enemies/Orc2", "Enemies/Orc1" }) {
		scene->get_node<Node>(path)->add_to_group("orcs");
	}
	CHECK_EQ(names_of(tree()->get_nodes_in_group("orcs")), String("Orc1,Orc2,Orc3"));
	scene->move_child(scene->get_node<Node>("Orc3"), 0);
	// Moving a node is enough to change the order of the group.
	CHECK_EQ(names_of(tree()->get_nodes_in_group("orcs")), String("Orc3,Orc1,Orc2"));
	CHECK(tree()->get_first_node_in_group("orcs")->get_name() == StringName("Orc3"));
	tree()->call_group("orcs", "set_process_priority", 7);
	CHECK_EQ(scene->get_node<Node>("Enemies/Orc2")->get_process_priority(), 7);
	test::Reports reports;
	// The method name is left out on purpose: a call with the group alone has to be reported.
	tree()->callv("call_group", Array::make("orcs"));
	CHECK(reports.take().contains("p_arg_count < 2"));
	// Frees both nodes below it as well, and they must leave the group on their way.
	memdelete(scene->get_node<Node>("Enemies"));
	CHECK_EQ(tree()->get_node_count_in_group("orcs"), 1);
}

TEST("A node that moves house keeps its place in the world and its owner") {
	Node2D *cart = memnew(Node2D);
	Node2D *passenger = memnew(Node2D);
	Node *scene = node("Scene", { cart, passenger });
	root()->add_child(scene);
	passenger->set_owner(scene);
	cart->set_position(Vector2(100, 0));
	cart->set_rotation_degrees(90);
	passenger->set_position(Vector2(10, 20));
	passenger->reparent(cart);
	CHECK(passenger->get_global_position().is_equal_approx(Vector2(10, 20)));
	// The cart stands at (100, 0) and is turned by 90 degrees, so a local (x, y) lies at (100 - y,
	// x). For (10, 20) that makes x = 20 and y = 90.
	CHECK(passenger->get_position().is_equal_approx(Vector2(20, 90)));
	// The scene is still above the passenger after the move, so it may remain the owner.
	CHECK(passenger->get_owner() == scene);
	scene->remove_child(cart);
	// Once the cart is out of the scene, the owner is no longer above the passenger and is
	// dropped.
	CHECK(!passenger->get_owner());
	memdelete(cart);
}

TEST("Places follow the nodes above, and those who ask hear of it once") {
	Node3D *ship = memnew(Node3D);
	Node3D *gun = memnew(Node3D);
	ship->add_child(gun);
	root()->add_child(ship);
	gun->set_position(Vector3(0, 0, -2));
	ship->set_rotation(Vector3(0, Math_PI / 2, 0));
	// A quarter turn about y carries the gun from 2 along negative z to 2 along negative x.
	CHECK(gun->get_global_position().is_equal_approx(Vector3(-2, 0, 0)));
	gun->set_global_position(Vector3(5, 0, 0));
	// The way back: a place at 5 along the world's x is 5 along z as seen from the turned ship.
	CHECK(gun->get_position().is_equal_approx(Vector3(0, 0, 5)));
	// What was written comes back as it was, also past a full turn.
	gun->set_rotation_degrees(Vector3(0, 725, 0));
	// 725 is two full turns and 5 degrees; worked out again from the matrix it would come back as
	// 5.
	CHECK(gun->get_rotation_degrees().is_equal_approx(Vector3(0, 725, 0)));
	gun->set_scale(Vector3(2, 2, 2));
	CHECK(gun->get_scale() == Vector3(2, 2, 2));
	ship->look_at(Vector3(0, 0, 10));
	// A node looks along its negative z axis, hence the minus sign. The ship is at the origin, so
	// the direction is (0, 0, 1).
	CHECK((-ship->get_global_basis().get_column(2)).is_equal_approx(Vector3(0, 0, 1)));

	Node2D *sprite = memnew(Node2D);
	sprite->set_scale(Vector2(-1, 1));
	// A matrix alone cannot tell a mirrored x from a mirrored y with half a turn, so the written
	// scale has to be kept.
	CHECK(sprite->get_scale() == Vector2(-1, 1));
	sprite->set_rotation(7.0);
	CHECK_EQ(sprite->get_rotation(), real_t(7.0));
	memdelete(sprite);
}

TEST("A copy has the groups, the marks and the connections of the original") {
	Node *lamp = node("Lamp");
	Node *scene = node("Scene", { lamp });
	root()->add_child(scene);
	// The second argument makes the group persistent, as the flag below does for the connections.
	lamp->add_to_group("lamps", true);
	lamp->set_meta("colour", Array::make("red"));
	lamp->set_meta("bulb", Ref<Resource>(memnew(Resource)));
	lamp->set_process_priority(3);
	lamp->connect("renamed", Callable(scene, "queue_free"), Object::CONNECT_PERSIST);
	lamp->connect("renamed", Callable(lamp, "request_ready"), Object::CONNECT_PERSIST);

	Node *copy = scene->duplicate();
	Node *lamp_copy = copy->get_child(0);
	CHECK(!copy->is_inside_tree() && lamp_copy->is_in_group("lamps"));
	CHECK_EQ(lamp_copy->get_process_priority(), 3);
	CHECK_EQ(Array(lamp_copy->get_meta("colour")), Array::make("red"));
	// The array is a copy of its own, while the resource in the next line is shared.
	CHECK(!Array(lamp_copy->get_meta("colour")).is_same_instance(lamp->get_meta("colour")));
	CHECK(lamp_copy->get_meta("bulb") == lamp->get_meta("bulb"));
	// A target inside the copied branch is replaced by its counterpart: the copied scene here, the
	// copied lamp in the next line.
	CHECK(lamp_copy->is_connected("renamed", Callable(copy, "queue_free")));
	CHECK(lamp_copy->is_connected("renamed", Callable(lamp_copy, "request_ready")));
	memdelete(copy);
	// Without any flags, neither groups nor connections are carried over.
	Node *plain = lamp->duplicate(0);
	CHECK(!plain->is_in_group("lamps") && !plain->has_connections("renamed"));
	memdelete(plain);
}

TEST("Timers keep time, also slowed, paused or in physics frames") {
	Timer *timer = memnew(Timer);
	int rings = 0;
	timer->connect("timeout", test::callable([&](const Array &) { return Variant(++rings); }));
	timer->set_wait_time(0.1);
	timer->set_autostart(true);
	root()->add_child(timer);
	// Sixty frames make a second, so 61 go just past the tenth ring at 1.0.
	test::play(61);
	CHECK_EQ(rings, 10);
	Engine::get_singleton()->set_time_scale(0.5);
	test::play(60);
	// At half speed 60 frames are half a second for the timer, which makes five more rings.
	CHECK_EQ(rings, 15);
	int once = 0;
	const Callable count_once = test::callable([&](const Array &) { return Variant(++once); });
	tree()->set_pause(true);
	// The false makes this timer stop during a pause, so it must not have rung below.
	tree()->create_timer(0.1, false)->connect("timeout", count_once);
	test::play(60);
	CHECK(rings == 15 && once == 0);
	tree()->set_pause(false);
	// Starting with a time also replaces the old waiting time. Thirty frames at half speed are
	// 0.25 seconds, room for five rings, but one shot stops it after the first. The other timer's
	// 0.1 seconds end in the same stretch.
	timer->start(0.05);
	timer->set_one_shot(true);
	test::play(30);
	CHECK(rings == 16 && timer->is_stopped());
	CHECK_EQ(std::exchange(once, 0), 1);

	// The last argument makes it ignore the time scale: 0.25 seconds are 15 frames although the
	// engine runs at half speed. So it is silent after 14 and has rung after 16.
	tree()->create_timer(0.25, true, false, true)->connect("timeout", count_once);
	test::play(14);
	CHECK_EQ(once, 0);
	test::play(2);
	CHECK_EQ(once, 1);
	Engine::get_singleton()->set_time_scale(1);
}

TEST("Physics frames keep their own pace") {
	Engine *engine = Engine::get_singleton();
	engine->set_physics_ticks_per_second(120);
	const uint64_t before = engine->get_physics_frames();
	test::play(60);
	// 60 frames are one second, thus 120 physics frames, two for each frame played.
	CHECK_EQ(engine->get_physics_frames() - before, uint64_t(120));
	engine->set_physics_ticks_per_second(30);
	test::play(60);
	// Counted from the same start: 120 from before and 30 for the second second.
	CHECK_EQ(engine->get_physics_frames() - before, uint64_t(150));
}

TEST("A mirrored character comes out of its first move turned instead") {
	Node2D *body = Object::cast_to<Node2D>(ClassDB::instantiate("CharacterBody2D"));
	root()->add_child(body);
	body->set_scale(Vector2(-1, 1));
	body->call("move_and_slide");
	// Mirroring x is the same matrix as mirroring y with half a turn. The move makes the node read
	// its scale and rotation back from the matrix, which gives the second form, with a rotation
	// close to minus pi.
	CHECK_EQ(body->get_scale(), Vector2(1, -1));
	CHECK(body->get_rotation() < -3.14);
}
