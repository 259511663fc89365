// Every kind there is, in designs that nobody means well with. They may warn as they like, but not crash, hang or leak.
// By hand, for longer, with another beginning, or for the kinds with a text in their name:
//     TARNWICK_SOAK_SEED=7000 TARNWICK_SOAK_SECONDS=600 TARNWICK_KINDS=Jump,Dash ./test hostile
// A failure ends with the design that was being played. The same seed plays a kind the same designs.

#include "compiled_helpers.hpp"
#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/fence.hpp"
#include "support/long_run.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/performance.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

#include <csignal>
#include <filesystem>
#include <random>

#include <sys/time.h>

// Weak, so that the test links without a sanitizer too. Its address is null then, which
// watch_for_the_end asks about.
extern "C" [[gnu::weak]] void __sanitizer_set_death_callback(void (*)());

using namespace godot;

namespace {

// Counted in processor time by the timer of begin_round, so a round isn't cut off because the
// system is busy with other work.
constexpr int seconds_for_a_round = 20;

// Those that kinds work on most. Any other node class has its turn less often.
const char *const usual_classes[] = { "Node", "Node2D", "Node3D", "Control", "CharacterBody2D", "CharacterBody3D",
	"RigidBody2D", "RigidBody3D", "Area2D", "Area3D", "Camera2D", "Camera3D", "Sprite2D", "Label", "Button",
	"MeshInstance3D", "AnimationPlayer", "AudioStreamPlayer", "TileMapLayer" };
// None of them leads out of the working folder, and a program by any of these names isn't found.
const char *const texts[] = { "", " ", "it", "0", "-1e999", "1/0", "%s %d %", "{", "{number} {list:%} {nothing}", "a/b",
	"a:b:c", "position", "position:x", "visible", "name", "ready", "tree_exiting", "queue_free", "Node2D", "Doing",
	"crowd", "ui_accept", "Master", "res://it.tscn", "user://it" };
// These become texts too, and so the names of files: none may be absolute, or climb more than three folders.
const char *const paths[] = { "", ".", "..", "../..", "../Part", "../Part", "../../Other", "../../Other", "../Nothing",
	"../../..", "..:position" };
const double numbers[] = { 0, -0.0, 1, -1, 2, 0.5, 1e-9, -1e9, 3e9, 1e300, -1e300, INFINITY, -INFINITY, NAN };
// Cut to 32 bits for the integer vectors, INT64_MAX becomes -1 and INT64_MIN becomes 0.
const int64_t wholes[] = { 0, 1, -1, 2, 3, 99, INT32_MAX, INT32_MIN, INT64_MAX, INT64_MIN };
// hostile_design declares each of these except "missing".
const char *const variable_names[] = { "number", "whole", "text", "list", "table", "vector", "node", "any", "missing" };

// What the round has done so far. It is global because the handlers for a crash are given nothing
// to find it by.
std::string playing;

void tell_what_was_playing() {
	// This runs in signal handlers, where write is allowed and printf is not.
	[[maybe_unused]] const ssize_t told = write(STDERR_FILENO, playing.data(), playing.size());
}

void watch_for_the_end() {
	if (__sanitizer_set_death_callback) {
		__sanitizer_set_death_callback(tell_what_was_playing);
	}
	// SIGVTALRM comes from the timer of begin_round, when a round hangs.
	for (const int ending : { SIGABRT, SIGILL, SIGTRAP, SIGVTALRM }) {
		signal(ending, [](int p_signal) {
			tell_what_was_playing();
			// The default is put back before the signal is raised again, so the process still ends
			// by that signal and not as if all had gone well.
			signal(p_signal, SIG_DFL);
			raise(p_signal);
		});
	}
}

// Whatever a kind does to files, to the bin or to the home folder, it does in the test's own, and to a copy of the game
// that lacks these files.
void move_into_scratch_folder(const std::vector<std::string> &p_missing) {
	// HOME and PATH being the same is the mark that this was done before. Without it a second call
	// would go down another four folders. From a/b/c/home the steepest of the paths, "../../..",
	// ends in a, which is still in the test's own home.
	const std::filesystem::path home = getenv("HOME");
	if (home != getenv("PATH")) {
		const std::filesystem::path deeper = home / "a/b/c/home";
		std::filesystem::create_directories(deeper);
		for (const char *name : { "HOME", "PATH", "XDG_DATA_HOME" }) {
			setenv(name, deeper.c_str(), 1);
		}
	}
	test::begin_without(p_missing);
}

// Finds the heirs of a class that can be made, either the library's or the engine's. The base
// itself is not among them, and resource_of adds it where it is wanted.
PackedStringArray classes_below(const StringName &p_base, bool p_of_the_library) {
	ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	PackedStringArray found;
	for (const String &name : classes->get_inheriters_from_class(p_base)) {
		// The engine's sound thread goes on reading this one when it is freed, and may hang.
		if (name == "AudioStreamGenerator") {
			continue;
		}
		if (classes->can_instantiate(name) && name.begins_with("TW") == p_of_the_library) {
			found.push_back(name);
		}
	}
	return found;
}

int nodes_astray() {
	return int(Performance::get_singleton()->get_monitor(Performance::OBJECT_ORPHAN_NODE_COUNT));
}

// Plays one kind, or one helper, with one seed. A round builds a stage, works on it, notes what it
// does and clears it again, so that little is carried over but the random numbers, the welcome
// classes and the count of strays. Nodes are kept by their ids, because a kind may free them at
// any time, and found then gives null instead of a stale pointer.
class Ordeal {
public:
	// The name goes into the seed, so a kind plays the same designs whichever others run, and
	// kinds differ at the same seed.
	Ordeal(const String &p_kind, uint64_t p_seed) : kind(p_kind), seed(p_seed), random(p_seed + p_kind.hash()) {}

	// Stage and machines are put together first and enter the tree as one, so the machines start
	// with their nodes in place. The target's class is chosen here, to be remembered if the first
	// play brings no report.
	void play_a_design() {
		test::Reports reports;
		begin_round();

		const String target_class = class_of_node();
		build_stage(target_class);
		// Two machines share the design.
		const Ref<Resource> design = hostile_design();
		add_machine(design, "Machine");
		if (one_in(4)) {
			add_machine(design, "Second");
		}
		test::in_tree(found(stage));
		test::play();
		// A class that the kind has nothing against lets it get further.
		if (reports.take().is_empty()) {
			welcome_classes.push_back(target_class);
		}
		for (int i = 0; i < 3; i++) {
			disturb();
			test::play();
		}
		clear_stage();
	}

	// As a script may call them: each with what its arguments are declared as, or with nothing in an object's place.
	void call_its_methods() {
		test::Reports reports;
		begin_calls();
		const Ref<Resource> made = hostile_kind();
		for (const Dictionary method : ClassDBSingleton::get_singleton()->class_get_method_list(kind, true)) {
			const String name = method["name"];
			// Accessors are passed over, as hostile_kind tries the settings: "set_speed" without
			// its first four letters is "speed", and if that has a getter the method is left out.
			if (ClassDBSingleton::get_singleton()->class_get_property_getter(kind, name.substr(4)) != StringName()) {
				continue;
			}
			Array arguments;
			for (const Dictionary argument : Array(method["args"])) {
				arguments.push_back(argument_like(argument));
			}
			// Noted before the call, or a crash would not tell of it.
			note(vformat("%s%s", name, arguments));
			made->callv(name, arguments);
		}
		clear_stage();
	}

	void call_it_as_a_helper() {
		test::Reports reports;
		begin_calls();
		Array arguments;
		// Seven calls, from no argument up to six. Each keeps the arguments of the one before and
		// adds one.
		for (int count = 0; count <= 6; count++) {
			note(Variant(arguments).stringify());
			ClassDBSingleton::get_singleton()->class_call_static("TWMachineBase", "native_helper", kind, arguments);
			arguments.push_back(one_in(4) ? Variant(found(machine)) : anything());
		}
		clear_stage();
	}

private:
	const String kind;
	const uint64_t seed;
	std::mt19937_64 random;
	int rounds = 0;
	// Nodes that were outside the tree before the first round. clear_stage complains only of more
	// than these.
	int strays = nodes_astray();
	PackedStringArray welcome_classes;
	uint64_t stage = 0;
	uint64_t target = 0;
	uint64_t other = 0;
	uint64_t machine = 0;
	// Also set by clear_stage, so that no machine frees Other while the whole stage goes.
	bool other_is_leaving = false;

	bool one_in(int p_many) { return random() % p_many == 0; }
	template <typename T, size_t N>
	T any_of(const T (&p_choices)[N]) {
		return p_choices[random() % N];
	}
	// The list must have something in it, as the remainder of a division by 0 isn't defined.
	String any_of(const PackedStringArray &p_choices) { return p_choices[random() % p_choices.size()]; }
	static Node *found(uint64_t p_id) { return Object::cast_to<Node>(ObjectDB::get_instance(p_id)); }
	static void note(const String &p_what) { playing += vformat("  %s\n", p_what).utf8().get_data(); }

	void begin_round() {
		// Starts the time anew, whatever was left of the round before. The interval is zero, so it
		// goes off once.
		const itimerval allowed = { {}, { seconds_for_a_round, 0 } };
		setitimer(ITIMER_VIRTUAL, &allowed, nullptr);
		playing = vformat("\n%s, seed %d, round %d:\n", kind, int64_t(seed), ++rounds).utf8().get_data();
	}

	void begin_calls() {
		begin_round();
		build_stage(class_of_node());
		add_machine(test::design(Array::make(test::state("Only"))), "Machine");
		test::in_tree(found(stage));
	}

	Variant argument_like(const Dictionary &p_argument) {
		const Variant::Type type = Variant::Type(int(p_argument["type"]));
		if (type != Variant::OBJECT) {
			return type == Variant::NIL ? anything() : hostile(type);
		}
		const bool is_machine = String(p_argument["class_name"]) == "TWMachine";
		return one_in(4) ? Variant() : is_machine ? Variant(found(machine)) : hostile(type);
	}

	// One of the add-on's classes, as it starts. Null when the add-on isn't there.
	static Variant scripted(const StringName &p_class) {
		for (const Dictionary script : ProjectSettings::get_singleton()->get_global_class_list()) {
			// Being listed isn't enough, as the file may be one of those the game is made to lack.
			if (script["class"] == Variant(p_class) && ResourceLoader::get_singleton()->exists(script["path"])) {
				return ResourceLoader::get_singleton()->load(script["path"])->call("new");
			}
		}
		return Variant();
	}

	String class_of_node() {
		// Two times in three this is a class that brought no report before. Else, and as long as
		// there is none, one in three is any node class of the engine and the others are usual
		// ones.
		if (!welcome_classes.is_empty() && !one_in(3)) {
			return any_of(welcome_classes);
		}
		return one_in(3) ? any_of(classes_below("Node", false)) : String(any_of(usual_classes));
	}

	Node *new_node(const String &p_class, const char *p_name) {
		note(vformat("%s is a %s", p_name, p_class));
		Node *node = test::node(p_class.utf8().get_data(), p_name);
		node->add_to_group("crowd");
		// A body without a shape touches nothing, so a kind that waits for a touch would not get
		// further.
		if (node->is_class("CollisionObject2D")) {
			node->add_child(test::node("CollisionShape2D", "Shape", { { "shape", test::resource("CircleShape2D") } }));
		} else if (node->is_class("CollisionObject3D")) {
			node->add_child(test::node("CollisionShape3D", "Shape", { { "shape", test::resource("BoxShape3D") } }));
		}
		return node;
	}

	void build_stage(const String &p_target_class) {
		// The names fit the table of paths. A machine stands below Owner, so "../Part" is its
		// neighbour there, "../../Other" is the node beside Owner, and "../Nothing" leads nowhere.
		Node *root = test::node("Node", "Stage");
		Node *owner = test::in_tree(new_node(p_target_class, "Owner"), root);
		test::in_tree(new_node(class_of_node(), "Part"), owner);
		other = test::in_tree(new_node(one_in(2) ? p_target_class : class_of_node(), "Other"), root)->get_instance_id();
		for (const char *gear : { "TWInventory", "TWHurtBox", "TWPerception", "TWDataNode" }) {
			if (Node *node = one_in(3) ? Object::cast_to<Node>(scripted(gear)) : nullptr) {
				note(vformat("Owner has a %s", gear));
				test::in_tree(node, owner);
			}
		}
		if (one_in(2)) {
			test::in_tree(new_node(owner->is_class("Node3D") ? "Camera3D" : "Camera2D", "Camera"), root);
		}
		other_is_leaving = false;
		found(other)->connect(
				"tree_exiting", test::callable([this](const Array &) { return other_is_leaving = true; }));
		stage = root->get_instance_id();
		target = owner->get_instance_id();
	}

	void clear_stage() {
		other_is_leaving = true;
		Window *root = test::tree()->get_root();
		// Whatever is below the root goes, also what a kind added beside the stage. Each deletion
		// takes the first child out, and the next one moves up.
		while (root->get_child_count() > 0) {
			memdelete(root->get_child(0));
		}
		// A kind may have paused the game or changed its speed, which would spoil the next round.
		test::tree()->set_pause(false);
		Engine::get_singleton()->set_time_scale(1);
		test::play();
		// What was still to be added finds its parent gone, and is freed in its turn.
		for (int i = 0; i < 3 && nodes_astray() > strays; i++) {
			test::play();
		}
		if (nodes_astray() > strays) {
			// The new count becomes the measure, or the same node would be told again after each
			// later round.
			strays = nodes_astray();
			test::fail(__FILE__, __LINE__, String("A node is left outside the tree:") + String::utf8(playing.c_str()));
		}
	}

	Variant hostile(Variant::Type p_type) {
		// About half the parts are a plain 1, so that some vectors have only one odd number.
		const auto real = [&] { return real_t(one_in(2) ? any_of(numbers) : 1.0); };
		switch (p_type) {
			case Variant::BOOL:
				return one_in(2);
			case Variant::INT:
				return any_of(wholes);
			case Variant::FLOAT:
				return any_of(numbers);
			case Variant::STRING:
			case Variant::STRING_NAME:
				return any_of(texts);
			case Variant::NODE_PATH:
				return NodePath(any_of(paths));
			case Variant::VECTOR2:
				return Vector2{ real(), real() };
			case Variant::VECTOR3:
				return Vector3{ real(), real(), real() };
			case Variant::VECTOR2I:
				return Vector2i{ int32_t(any_of(wholes)), int32_t(any_of(wholes)) };
			case Variant::VECTOR3I:
				return Vector3i{ int32_t(any_of(wholes)), 0, int32_t(any_of(wholes)) };
			case Variant::COLOR:
				return Color{ real(), real(), real(), real() };
			case Variant::OBJECT:
				return one_in(3) ? Variant(test::resource("Resource")) : Variant(found(one_in(2) ? other : target));
			case Variant::ARRAY:
				return one_in(4) ? Array() : Array::make(Variant(), anything(), hostile(Variant::OBJECT));
			case Variant::PACKED_STRING_ARRAY:
				return PackedStringArray({ any_of(texts), any_of(texts) });
			case Variant::DICTIONARY: {
				Dictionary table;
				table[any_of(texts)] = anything();
				return table;
			}
			default:
				return Variant();
		}
	}

	Variant anything() {
		// Of these fourteen only Array and Dictionary lead back here, each for one value at most,
		// so nesting is rare and soon ends.
		static constexpr Variant::Type types[] = { Variant::NIL, Variant::BOOL, Variant::INT, Variant::FLOAT,
			Variant::FLOAT, Variant::STRING, Variant::NODE_PATH, Variant::VECTOR2, Variant::VECTOR3, Variant::VECTOR2I,
			Variant::COLOR, Variant::OBJECT, Variant::ARRAY, Variant::DICTIONARY };
		return hostile(any_of(types));
	}

	Variant resource_of(const String &p_class) {
		if (p_class == "PackedScene") {
			Ref<PackedScene> scene;
			scene.instantiate();
			// One scene in four stays empty. For the others, pack records the node without taking
			// it over, so the node is freed here.
			if (!one_in(4)) {
				Node *content = test::node(any_of(usual_classes), "Made");
				scene->pack(content);
				memdelete(content);
			}
			return scene;
		}
		if (!ClassDBSingleton::get_singleton()->class_exists(p_class)) {
			// ClassDB doesn't know the classes that scripts declare. One time in four a plain
			// Resource comes in place of one, which is of the wrong class.
			return one_in(4) ? Variant(test::resource("Resource")) : scripted(p_class);
		}
		PackedStringArray classes = classes_below(p_class, p_class.begins_with("TW"));
		if (ClassDBSingleton::get_singleton()->can_instantiate(p_class)) {
			classes.push_back(p_class);
		}
		return classes.is_empty() ? Variant() : Variant(test::resource(any_of(classes).utf8().get_data()));
	}

	Variant value_for(const Dictionary &p_setting) {
		const String name = p_setting["name"];
		const String hint = p_setting["hint_string"];
		const Variant::Type type = Variant::Type(int(p_setting["type"]));
		if (type == Variant::OBJECT) {
			return resource_of(hint.get_slice(",", 0));
		}
		if (type == Variant::STRING_NAME && name.contains("event")) {
			// Doing has a way out by "leave" and none by "unheard".
			return one_in(2) ? "leave" : "unheard";
		}
		if (type == Variant::STRING_NAME && (name.contains("variable") || name.begins_with("store") || one_in(2))) {
			return any_of(variable_names);
		}
		if (type == Variant::INT && int(p_setting["hint"]) == PROPERTY_HINT_ENUM && !one_in(8)) {
			// Seven times in eight this is a choice from the hint: three entries give 0, 1 or 2.
			// Otherwise it goes on to any whole number or, rarely, to another type.
			return int64_t(random() % hint.get_slice_count(","));
		}
		return type == Variant::NIL || one_in(16) ? anything() : hostile(type);
	}

	// Most settings stay sound, or the kind would give up at its first look.
	Ref<Resource> hostile_kind() {
		const Ref<Resource> made = test::resource(kind.utf8().get_data());
		Dictionary from_variables;
		for (const Variant &entry : ClassDBSingleton::get_singleton()->class_get_property_list(kind, true)) {
			const Dictionary setting = entry;
			if (kind == "TWChangeSceneAction" && setting["name"] == Variant("fade_seconds")) {
				// The engine leaks what a script waits for that is freed meanwhile.
				continue;
			}
			const bool is_choice = int(setting["hint"]) == PROPERTY_HINT_ENUM;
			// An empty text, object or list often has to be filled in before a kind does its work,
			// so it is changed one time in two, and other settings one in three. Types are
			// ordered, and the comparison leaves out truth values and plain numbers, for which
			// false or 0 may be quite right.
			const bool is_needed = !made->get(setting["name"]).booleanize() && int(setting["type"]) > Variant::FLOAT;
			if (is_choice || one_in(is_needed ? 2 : 3)) {
				made->set(setting["name"], value_for(setting));
				note(vformat("%s = %s", setting["name"], made->get(setting["name"])));
			} else if (one_in(12)) {
				// The setting is then to be read from a variable, which may be of the wrong type
				// or missing.
				from_variables[setting["name"]] = StringName(any_of(variable_names));
			}
		}
		made->set("from_variables", from_variables);
		note(vformat("from variables: %s", from_variables));
		// Odd settings must not crash the caption or the list of properties either.
		made->call("shown_summary");
		made->get_property_list();
		return made;
	}

	Ref<Resource> hostile_design() {
		Ref<Resource> action = hostile_kind();
		if (action->is_class("TWMachineCondition")) {
			action = test::resource("TWCheckAction", { { "condition", action }, { "true_event", "unheard" } });
		}
		action->set("run_mode", one_in(3) ? 0 : 1);
		// The two states lead to each other by "leave" and "back", the events that disturb sends.
		const Array states =
				Array::make(test::state("Doing", { { "leave", "Away" } }, { { "actions", Array::make(action) } }),
						test::state("Away", { { "back", "Doing" } }));
		// Most values fit the name of their variable. The stage must be built by now, as "node"
		// holds Other.
		const Array variables = Array::make(test::variable("number", hostile(Variant::FLOAT)),
				test::variable("whole", hostile(Variant::INT)), test::variable("text", hostile(Variant::STRING)),
				test::variable("list", hostile(Variant::ARRAY)), test::variable("table", hostile(Variant::DICTIONARY)),
				test::variable("vector", hostile(one_in(2) ? Variant::VECTOR2 : Variant::VECTOR3)),
				test::variable("node", found(other)), test::variable("any", anything()));
		for (const Variant &variable : variables) {
			note(vformat("variable %s = %s", variable.get("name"), variable.get("default_value")));
		}
		return test::design(states, { { "variables", variables } });
	}

	void add_machine(const Ref<Resource> &p_design, const char *p_name) {
		Node *added = test::in_tree(test::machine(p_design, p_name), found(target));
		machine = added->get_instance_id();
		if (one_in(3)) {
			note("whoever hears an event frees Other");
			added->connect("event_sent", test::callable([this](const Array &) {
				// The engine frees no node that is on its way out, and no child of one that is still getting ready.
				Node *node = other_is_leaving ? nullptr : found(other);
				if (node && node->get_parent() && node->get_parent()->is_node_ready()) {
					node->call("free");
				}
				return Variant();
			}));
		}
	}

	void disturb() {
		Node *running = found(machine);
		Node *owner = found(target);
		// Either may have gone in an earlier disturbance or by the kind's own work.
		if (!running || !owner) {
			return;
		}
		// Five of the twelve numbers do nothing, and the design just runs on.
		switch (random() % 12) {
			case 0:
				note("then the state is left");
				running->call("send_event", "leave");
				break;
			case 1:
				note("then the state is entered anew");
				running->call("send_event", "leave");
				if (found(machine)) {
					running->call("send_event", "back");
				}
				break;
			case 2:
				note("then Owner is freed");
				memdelete(owner);
				break;
			case 3:
				if (Node *node = found(other)) {
					note("then Other is freed");
					memdelete(node);
				}
				break;
			case 4:
				note("then the machine is freed");
				memdelete(running);
				break;
			case 5: {
				const char *name = any_of(variable_names);
				const Variant value = anything();
				note(vformat("then %s becomes %s", name, value));
				running->call("set_value", name, value);
				break;
			}
			case 6:
				if (Node *parent = owner->get_parent()) {
					note("then Owner is out of the tree for a frame, and entered there");
					// The machine goes out of the tree along with Owner, so its state is left and
					// entered while it has no tree.
					parent->remove_child(owner);
					running->call("send_event", "leave");
					running->call("send_event", "back");
					test::play();
					// The id is asked first, as Owner may have been freed meanwhile and its
					// pointer would be stale. If it has found another parent, it stays there.
					if (found(target) && !owner->get_parent()) {
						test::in_tree(owner, found(stage));
					}
				}
				break;
			default:
				break;
		}
	}
};

PackedStringArray texts_asked_for() {
	const char *asked = getenv("TARNWICK_KINDS");
	// An unset variable gives an empty list, which is_asked_for takes as asking for all.
	return String(asked ? asked : "").split(",", false);
}

bool is_asked_for(const String &p_kind) {
	// With the game the test would end.
	if (p_kind == "TWQuitGameAction" || p_kind == "TWAssertAction") {
		return false;
	}
	// Where the system has no fence, only our choice of texts would stand between these and somebody's files.
	for (const char *touches_files : { "File", "Folder", "Bin", "Program", "file", "folder", "save_" }) {
		if (!test::is_fenced_in() && p_kind.contains(touches_files)) {
			return false;
		}
	}
	const PackedStringArray texts = texts_asked_for();
	for (const String &text : texts) {
		if (p_kind.contains(text)) {
			return true;
		}
	}
	return texts.is_empty();
}

PackedStringArray all_kinds() {
	PackedStringArray kinds = classes_below("TWMachineAction", true);
	kinds.append_array(classes_below("TWMachineCondition", true));
	// If a base had no heirs, nothing would be played and the tests would pass.
	CHECK(kinds.has("TWWaitAction") && kinds.has("TWChanceCondition"));
	return kinds;
}

void try_each(const PackedStringArray &p_names, void (Ordeal::*p_round)(), int p_rounds,
		const std::vector<std::string> &p_missing = {}) {
	move_into_scratch_folder(p_missing);
	watch_for_the_end();
	const test::LongRun run;
	// The first seed is played whether or not the run goes on, so each name that is asked for has
	// at least one turn.
	for (uint64_t seed = run.first_seed; seed == run.first_seed || run.goes_on(); seed++) {
		for (const String &name : p_names) {
			// Made anew for each seed, so no welcome classes come over from the seed before and a
			// failure can be played again from its own seed.
			Ordeal ordeal(name, seed);
			for (int round = 0; round < p_rounds && is_asked_for(name); round++) {
				(ordeal.*p_round)();
			}
		}
	}
	// Else a crash in a later step would be told as that of the last design.
	playing.clear();
}

// The kinds are dealt out to several tests, which run side by side.
void play_share(int p_share) {
	// Has to match the number of tests that call this. With six, share 1 plays the kinds 1, 7, 13
	// and so on, so neighbours in the list go to different tests.
	constexpr int shares = 6;
	const PackedStringArray kinds = all_kinds();
	PackedStringArray own;
	for (int64_t i = p_share; i < kinds.size(); i += shares) {
		own.push_back(kinds[i]);
	}
	try_each(own, &Ordeal::play_a_design, 16);
}

} // namespace

TEST("No design makes a kind crash or hang, 1") {
	play_share(0);
}
TEST("No design makes a kind crash or hang, 2") {
	play_share(1);
}
TEST("No design makes a kind crash or hang, 3") {
	play_share(2);
}
TEST("No design makes a kind crash or hang, 4") {
	play_share(3);
}
TEST("No design makes a kind crash or hang, 5") {
	play_share(4);
}
TEST("No design makes a kind crash or hang, 6") {
	play_share(5);
}

TEST("No kind crashes or hangs in a game that lacks the add-on's scripts") {
	const String named = FileAccess::get_file_as_string(TARNWICK_SOURCE "/src/base/addon_scripts.cpp");
	std::vector<std::string> missing;
	for (const String &text : named.split("\"")) {
		if (text.begins_with("res://")) {
			missing.push_back(text.utf8().get_data());
		}
	}
	try_each(all_kinds(), &Ordeal::play_a_design, 3, missing);
}

TEST("No script makes a kind's own methods crash or hang") {
	try_each(all_kinds(), &Ordeal::call_its_methods, 3);
}

TEST("No script makes a compiled helper crash or hang") {
	try_each(test::compiled_helpers(), &Ordeal::call_it_as_a_helper, 12);
}

TEST("Each text in TARNWICK_KINDS finds a kind or a helper") {
	// A misspelt text would match nothing, and the tests above would pass with nothing played.
	const String names = String(" ").join(all_kinds()) + " " + String(" ").join(test::compiled_helpers());
	for (const String &text : texts_asked_for()) {
		if (!names.contains(text)) {
			test::fail("TARNWICK_KINDS", 0, vformat("no kind has \"%s\" in its name", text));
		}
	}
}

TEST("A test can change no file outside its own folder") {
	if (test::is_fenced_in()) {
		const std::filesystem::path own = getenv("HOME");
		std::error_code refused;
		// The new folder would stand beside HOME, and the rename would move HOME itself. Both must
		// be refused, and the error code tells of it without an exception.
		std::filesystem::create_directory(own.string() + "-beside", refused);
		CHECK(refused == std::errc::permission_denied);
		std::filesystem::rename(own, own.string() + "-moved", refused);
		CHECK(refused == std::errc::permission_denied);
	} else {
		printf("This system has no fence: the kinds that touch files are not given hostile designs.\n");
	}
}
