/*
 * Puts values into machines, saves them with TWSaveGameAction and checks both the text of the file
 * and what a load brings back. The save and load helpers call the action's own methods with a
 * fixed path, while works runs the action in a state and reads the result from a variable. Two
 * tests run in two passes, told apart by the environment variable HAS_SAVED, so that loading
 * starts without the memory of the first. Global values are shared between machines, so some tests
 * set them back before loading.
 */
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <csignal>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace godot;
using namespace test;

namespace {

// The order matters: each position is the number that the action takes as `what`.
enum { SAVE, LOAD, DELETE, EXISTS, SAVE_THE_SCENE, LOAD_THE_SCENE };
const char *const SLOT = "user://tarnwick/save.json";

template <typename... Args>
Variant machines(const char *p_function, const Args &...p_args) {
	return ClassDBSingleton::get_singleton()->class_call_static("TWMachine", p_function, p_args...);
}

Node *holding(const Array &p_variables) {
	return in_tree(machine(design(Array::make(state("Only")), { { "variables", p_variables } })));
}

// Skips the state machine's run of the action, so the result is the bare return value and
// p_machine can be any machine that a test has prepared.
bool save(Node *p_machine, const Properties &p_settings = {}) {
	return resource("TWSaveGameAction", p_settings)->call("_save", p_machine, SLOT);
}
bool load(Node *p_machine, const Properties &p_settings = {}) {
	return resource("TWSaveGameAction", p_settings)->call("_load", p_machine, SLOT);
}
bool works(int p_what, const char *p_slot = "save") {
	return value_in(
			doing("TWSaveGameAction", { { "what", p_what }, { "slot", p_slot }, { "store_worked_in", "worked" } }),
			"worked");
}

// Opening a file doesn't create its folder, so that comes first. The file closes at the end of the
// statement, which puts the text on disk before a load follows.
void write(const String &p_text, const char *p_path = SLOT) {
	DirAccess::make_dir_recursive_absolute("user://tarnwick");
	FileAccess::open(p_path, FileAccess::WRITE)->store_string(p_text);
}
String saved() {
	return FileAccess::get_file_as_string(SLOT);
}
// Spelling a value out shows its type as well, so &"a" differs from "a" and 2.0 from 2, where a
// plain comparison could let them pass as equal.
String spelt(const Variant &p_value) {
	return UtilityFunctions::var_to_str(p_value);
}

} // namespace

TEST("A game is saved in one process and goes on in another") {
	const Ref<PackedScene> save_point =
			ResourceLoader::get_singleton()->load(TARNWICK_SOURCE "/tests/play/scene/save_point.tscn");
	const Node *game = in_tree(save_point->instantiate());
	play(3);
	Node *machine = game->get_node_or_null("Machine");
	// The first pass has to reach Saved and ends in begin_anew. The second finds HAS_SAVED set,
	// skips this block and must find the scene already loading.
	if (!getenv("HAS_SAVED")) {
		CHECK_EQ(state_of(machine), String("Saved"));
		setenv("HAS_SAVED", "1", 1);
		begin_anew();
	}
	CHECK_EQ(state_of(machine), String("Loading"));
	CHECK_EQ(spelt(Dictionary(machine->get("values")).values()),
			String::utf8("[150, 150, 2.5, \"Zoë\", &\"glad\", true, Vector2(3, -4.5), [\"key\", 2], 12]"));
	CHECK_EQ(machines("global_value", "coins"), Variant(12));
}

TEST("A save is the file that players already have, without what can't outlast the run") {
	// Holds itself twice, so a walk without a limit would not just go on for ever but double its
	// work at each level.
	Array endless;
	endless.push_back(endless);
	endless.push_back(endless);
	machines("set_global_value", "level", 3);
	machines("set_global_value", "name", "the world's");
	Node *hero = holding(Array::make(variable("name", "Ada"), variable("coins", 7, { { "is_global", true } })));
	hero->call("set_value", "friend", hero);
	hero->call("set_value", "party", dictionary({ { "first", Array::make(hero) } }));
	hero->call("set_value", "endless", endless);
	CHECK(save(hero));
	// Breaks the circle, as an array that refers to itself would never be freed.
	endless.clear();
	// The friend, the party and the endless list are left out. The global coins stand there twice,
	// under the bare name and with the prefix, and the prefix keeps the world's name apart from
	// the hero's.
	CHECK_EQ(saved(),
			String("{\n\t\"coins\": \"i:7\",\n\t\"global:coins\": \"i:7\",\n\t\"global:level\": \"i:3\",\n\t\"global:name\": \"s:the world's\",\n\t\"global:tarnwick_given\": null,\n\t\"global:tarnwick_heard\": null,\n\t\"global:tarnwick_quests\": null,\n\t\"global:tarnwick_seen\": null,\n\t\"name\": \"s:Ada\"\n}"));

	const Array listed = Array::make("name", "unknown");
	CHECK(save(hero, { { "variables", listed } }));
	CHECK_EQ(saved(), String("{\n\t\"name\": \"s:Ada\",\n\t\"unknown\": null\n}"));
	// The list limits loading too: the file offers coins and level, but they stay 7 and 3.
	write(R"({"name": "s:Bo", "coins": "i:1", "global:level": "i:9"})");
	CHECK(load(hero, { { "variables", listed } }));
	CHECK_EQ(spelt(Array::make(value_in(hero, "name"), value_in(hero, "coins"), machines("global_value", "level"))),
			String("[\"Bo\", 7, 3]"));

	for (const auto &[slot, file] :
			{ std::pair(Variant(3), "3"), std::pair(Variant(" ../a:b "), ".._a_b"), std::pair(Variant(""), "") }) {
		hero->call("set_value", "slot", slot);
		CHECK_EQ(String(resource("TWSaveGameAction", { { "slot_variable", "slot" } })->call("_path", hero)),
				vformat("user://tarnwick/%s.json", file));
	}
}

TEST("Every sort of value comes back as it was, also beside one that can't") {
	// 9007199254740993 is 2^53 + 1, which a double can't hold, so it would come back changed if it
	// passed through a JSON number. The text "i:3" looks like a saved int and must still come back
	// as text.
	const Array values = UtilityFunctions::str_to_var(
			R"([true, 9007199254740993, 0.25, inf, "i:3", &"a", NodePath("a:b"), Vector2(0.1, 2), Vector2i(1, 2), Vector3(1, 2, 3),
			Vector4i(1, 2, 3, 4), Rect2(1, 2, 3, 4), Color(1, 0.5, 0, 1), Quaternion(0, 1, 0, 0), Plane(0, 1, 0, 2), AABB(1, 2, 3, 4, 5, 6),
			Transform2D(1, 2, 3, 4, 5, 6), Transform3D(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12), [1, [2.0, null]], Array[int]([1]),
			{2: {"a": &"b"}}, PackedByteArray(1, 2), PackedStringArray("a"), PackedVector3Array(1, 2, 3)])");
	// Text that fails to parse would give an empty list, and the loops below would then check
	// nothing.
	REQUIRE(!values.is_empty());
	Node *before = holding(Array());
	for (int i = 0; i < values.size(); i++) {
		before->call("set_value", itos(i), values[i]);
	}
	// The value that can't be saved. The save still succeeds, and loading into the same machine
	// must leave the callable as it is.
	before->call("set_value", "call", Callable(before, "stop"));
	CHECK(save(before));
	Node *after = holding(Array());
	CHECK(load(after));
	for (int i = 0; i < values.size(); i++) {
		CHECK_EQ(spelt(after->call("get_value", itos(i))), spelt(values[i]));
	}
	CHECK(load(before));
	CHECK(Callable(value_in(before, "call")).is_valid());
}

TEST("Global values come back also on a title screen, whose machine doesn't have them") {
	Node *level = holding(Array::make(variable("coins", 7, { { "is_global", true } })));
	const auto coins_after_load = [](Node *machine) {
		// Set to 0 first, so that a 7 afterwards can only come from the file.
		machines("set_global_value", "coins", 0);
		CHECK(load(machine));
		return machines("global_value", "coins");
	};
	Node *title = holding(Array::make(variable("choice", 0)));
	for (const Array &listed : { Array(), Array::make("coins") }) {
		CHECK(save(level, { { "variables", listed } }));
		CHECK_EQ(coins_after_load(title), Variant(7));
		CHECK_EQ(coins_after_load(level), Variant(7));
	}
	CHECK(!bool(title->call("has_value", "coins")));
	// From before they were saved as global ones, and changed by hand since.
	for (const char *file : { R"({"coins": "i:5"})", R"({"coins": 5, "global:coins": "i:7"})" }) {
		// In the second file the two entries disagree, and the bare one wins with 5.
		write(file);
		CHECK_EQ(coins_after_load(level), Variant(5));
	}
}

TEST("A list that only takes nodes is saved while it is empty, as any other") {
	// The expected values below are plain lists: an empty list of nodes comes back without its
	// element type.
	const Variant foes = UtilityFunctions::str_to_var("Array[Node]([])");
	machines("set_global_value", "foes", foes);
	Node *hero = holding(Array::make(variable("near", Array())));
	hero->call("set_value", "near", dictionary({ { "foes", foes } }));
	Reports reports;
	CHECK(save(hero) && load(hero));
	CHECK_EQ(reports.take(), String());
	CHECK_EQ(spelt(Array::make(value_in(hero, "near"), machines("global_value", "foes"))),
			spelt(Array::make(dictionary({ { "foes", Array() } }), Array())));
}

TEST("A loaded value isn't cut by a limit that is loaded after it") {
	const auto below = [](const char *name, const char *limit, bool is_global = false) {
		return variable(name, 100, { { "never_above", limit }, { "is_global", is_global } });
	};
	// Each variable starts at 100 and is capped by the next. If a were set to 150 while b is still
	// 100, it would be cut to 100. Only d really breaks its limit, and its 900 becomes 500.
	Node *hero = holding(Array::make(below("a", "b"), below("b", "c"), below("c", "d"), below("d", "500")));
	Node *other = holding(Array::make(below("mana", "most", true), below("most", "", true)));
	write(R"({"a": "i:150", "b": "i:160", "c": "i:170", "d": "i:900", "global:mana": "i:120", "global:most": "i:130"})");
	CHECK(load(hero));
	CHECK_EQ(spelt(Dictionary(hero->get("values")).values()), String("[150, 160, 170, 500]"));
	CHECK_EQ(value_in(other, "mana"), Variant(120));
}

TEST("A file that is cut short, of the wrong shape or written by hand changes only what fits") {
	Reports reports;
	// 100000 nested brackets make the whole file fail, while 300 lose just the one value and are
	// reported. Floats lose their fraction on the way into an int, so -2.9 becomes -2; infinity
	// becomes the largest int and nan becomes 0. In the row with the plain number 12 the name
	// keeps its "s:" as text.
	const struct {
		String file;
		bool works;
		// The int `score`, the text `name`, the vector `home` and the global int `level`.
		const char *values = "[1, \"Ada\", Vector2(1, 1), 1]";
		bool tells = false;
	} cases[] = {
		{ "", false },
		{ R"({"score": "i:5", "name": "s:B)", false },
		{ "null", false },
		{ R"(["i:5"])", false },
		{ "{\"score\": " + String("[").repeat(100000) + String("]").repeat(100000) + "}", false },
		{ "{\"score\": " + String("[").repeat(300) + String("]").repeat(300) + "}", true,
				"[1, \"Ada\", Vector2(1, 1), 1]", true },
		{ "{}", true },
		{ R"({"score": "s:five", "name": "i:5", "home": null, "global:level": "s:two", "other": "i:1"})", true,
				"[1, 5, Vector2(1, 1), 1]", true },
		{ R"({"home": {"type": "Vector2", "args": [1]}, "global:level": {"type": "Nope", "args": []}})", true,
				"[1, \"Ada\", Vector2(1, 1), 1]", true },
		{ R"({"score": "f:-2.9", "name": "sn:Bo", "global:level": null})", true, "[-2, \"Bo\", Vector2(1, 1), null]" },
		{ R"({"score": 12, "name": "s:Bo", "home": {"type": "Vector2", "args": [2, 3]}, "global:level": 2.9})", true,
				"[12, \"s:Bo\", Vector2(2, 3), 2]" },
		{ R"({"score": "f:inf", "global:level": "f:nan"})", true, "[9223372036854775807, \"Ada\", Vector2(1, 1), 0]" },
	};
	for (const auto &[file, works, values, tells] : cases) {
		// Global values outlive the machine of a row, so level has to be set back each time.
		machines("set_global_value", "level", 1);
		Node *hero =
				holding(Array::make(variable("score", 1), variable("name", "Ada"), variable("home", Vector2(1, 1))));
		write(file);
		CHECK_EQ(load(hero), works);
		Array now = Dictionary(hero->get("values")).values();
		now.push_back(machines("global_value", "level"));
		CHECK_EQ(spelt(now), String(values));
		CHECK_EQ(reports.take().is_empty(), !tells);
	}
}

TEST("The old save is still there when the disk fills up or the game is killed while saving") {
	Node *hero = holding(Array::make(variable("diary", "short")));
	REQUIRE(save(hero));
	const String old = saved();
	// A short text is only written when its file is closed, where nobody hears of a failure.
	for (const int length : { 3000, 300000 }) {
		hero->call("set_value", "diary", String("x").repeat(length));
		// The file also holds the key and the quotes around the text, so even a limit of length is
		// a few bytes short and the save has to fail.
		for (const rlim_t room : { 0, 1, 1024, length }) {
			for (const bool is_killed : { true, false }) {
				const pid_t game = fork();
				// The child gets a copy of the hero and limits of its own, so the parent can go on
				// writing files. Exceeding the file size raises SIGXFSZ, which kills by default;
				// when it is ignored, the write fails instead.
				if (game == 0) {
					const rlimit no_core = { 0, 0 };
					const rlimit disk = { room, room };
					setrlimit(RLIMIT_CORE, &no_core);
					setrlimit(RLIMIT_FSIZE, &disk);
					signal(SIGXFSZ, is_killed ? SIG_DFL : SIG_IGN);
					// A save that reports failure gives exit status 0, which is what the parent
					// expects. _exit leaves out the engine's cleanup, which belongs to the parent.
					_exit(save(hero));
				}
				int status = 0;
				waitpid(game, &status, 0);
				CHECK(is_killed ? WIFSIGNALED(status) && WTERMSIG(status) == SIGXFSZ : status == 0);
				CHECK(saved() == old);
			}
		}
	}
	// After 16 broken saves nothing else is left lying in the folder.
	CHECK_EQ(DirAccess::get_files_at("user://tarnwick").size(), 1);
	CHECK(save(hero));
	CHECK(saved().length() > 300000);
}

TEST("A quest that lies in a scene goes on before that is there again") {
	// The scene belongs to the game.
	begin_without({});
	if (!getenv("HAS_SAVED")) {
		DirAccess::copy_absolute(TARNWICK_SOURCE "/tests/play/quests/saved_quest.tscn",
				ProjectSettings::get_singleton()->globalize_path("res://saved_quest.tscn"));
		const Ref<PackedScene> wood = ResourceLoader::get_singleton()->load("res://saved_quest.tscn");
		in_tree(wood->instantiate());
		setenv("HAS_SAVED", "1", 1);
		begin_anew();
	}
	// The scene is not put in the tree in this pass, so the quest must go on from the save alone
	// and pay its 10 gold when a new machine sends the event.
	CHECK(works(LOAD));
	in_tree(machine(design(Array::make(state("Only")))))->call("send_event", "rat died");
	CHECK_EQ(machines("global_value", "gold"), Variant(10));
}

TEST("A slot has a second file for the scene, and is deleted with it") {
	CHECK(!works(EXISTS) && !works(DELETE) && !works(LOAD) && !works(LOAD_THE_SCENE));

	const Ref<PackedScene> file =
			ResourceLoader::get_singleton()->load(TARNWICK_SOURCE "/tests/play/scene/sapling.tscn");
	Node *scene = in_tree(file->instantiate());
	// The scene actions work on the tree's current scene, so it has to be set before they run.
	tree()->set_current_scene(scene);
	scene->set("position", Vector2(5, 6));
	CHECK(works(SAVE_THE_SCENE));
	CHECK_EQ(String(",").join(DirAccess::get_files_at("user://tarnwick")), String("save.scene.json"));
	CHECK(works(EXISTS) && !works(EXISTS, "other"));
	// Moved away, so that (5, 6) can only come back from the file.
	scene->set("position", Vector2());
	CHECK(works(LOAD_THE_SCENE));
	CHECK_EQ(scene->get("position"), Variant(Vector2(5, 6)));

	// Both files are there after this save, so EXISTS turns false only if DELETE removes the two
	// of them.
	CHECK(works(SAVE) && works(DELETE) && !works(EXISTS));
	// A folder in the place of the file makes writing impossible, and the action has to report
	// that.
	DirAccess::make_dir_recursive_absolute(SLOT);
	CHECK(!works(SAVE));
}
