/*
 * Defines GDScript-like files in C++, loads them by path and checks what scripted objects and the
 * script objects themselves answer. Script methods and tests share one list of words: methods
 * append to it, and a test takes the whole list to compare both what ran and in which order. A
 * test has to take the words it caused, or they turn up in the next comparison. The last test
 * restarts the engine with the editor hint and loads the same paths again.
 */
#include "support/reports.hpp"
#include "support/test.hpp"

#include "engine/script/cpp_script.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;
using test::Reports;

namespace {

PackedStringArray heard;

// Emptying the list along with reading it lets the next check start from nothing.
String take_heard() {
	const String taken = String(" ").join(heard);
	heard.clear();
	return taken;
}

const ScriptFile animal_file("res://animal.gd", "TestAnimal", [](ScriptBuilder &script) {
	script.extends("Node")
			.constant("LEGS", 4)
			.signal(MethodInfo("fed", PropertyInfo(Variant::STRING, "with")))
			.exported(PropertyInfo(Variant::STRING, "sound"), "...")
			.exported(PropertyInfo(Variant::NIL, "wanted"), 1)
			.exported(PropertyInfo(Variant::OBJECT, "home", PROPERTY_HINT_RESOURCE_TYPE, "Resource"))
			.variable("eaten", Array())
			.static_variable("known", Dictionary())
			.static_method(D_METHOD("name_of", "animal"), [](Node *animal) { return animal->get_name(); })
			.method(D_METHOD("_init"), [](Node *self) { heard.push_back(vformat("init:%s", self->get("sound"))); })
			.method(D_METHOD("_notification", "what"),
					[](Node *, int64_t what) {
						// The engine sends notifications of its own to the same method, so only
						// the number the test sends is written down.
						if (what == 5000) {
							heard.push_back("animal");
						}
					})
			.method(
					D_METHOD("speak", "times", "loud"),
					[](Node *self, int64_t times, bool loud) {
						// With the sound "wuff", two times and loud, this makes "wuffwuff" and
						// then "WUFFWUFF". The trailing 1 and false are the defaults of both
						// arguments.
						const String sound = String(self->get("sound")).repeat(times);
						return loud ? sound.to_upper() : sound;
					},
					1, false);
});

const ScriptFile dog_file("res://dog.gd", "", [](ScriptBuilder &script) {
	// The base is named by its global class name, not by its path. The age lives in the object's
	// metadata, and the getter answers 0 until something has been set.
	script.extends("TestAnimal")
			.exported(
					PropertyInfo(Variant::INT, "age"), [](Object *self) { return self->get_meta("age", 0); },
					[](Object *self, const Variant &age) { self->set_meta("age", age); })
			.method(D_METHOD("_notification", "what"),
					[](Node *, int64_t what) {
						if (what == 5000) {
							heard.push_back("dog");
						}
					})
			.method(D_METHOD("_to_string"), [](Node *) { return String("a dog"); })
			.method(D_METHOD("speak", "times", "loud"), [](Node *self, int64_t times, bool loud) {
				// Both arguments are handed on, since this override declares no defaults of its
				// own.
				return String("Dog: ") + String(Scripts::call_base(self, "speak", times, loud));
			});
});

const ScriptFile shape_file(
		"res://shape.gd", "TestShape", [](ScriptBuilder &script) { script.extends("Resource").abstract(); });

const ScriptFile pet_file("res://pet.gd", "TestPet", [](ScriptBuilder &script) { script.no_tool(); });

} // namespace

TEST("A script gives an object its variables, functions and signals") {
	const Ref<Script> dog = ResourceLoader::get_singleton()->load("res://dog.gd");
	REQUIRE(dog.is_valid());
	CHECK(dog == ResourceLoader::get_singleton()->load("res://dog.gd"));
	CHECK(dog->is_class("GDScript"));

	// One object comes from the script's own `new`, the other is a plain node that gets the script
	// afterwards. Both must end up alike.
	Node *rex = Object::cast_to<Node>(dog->call("new").get_validated_object());
	Node *max = memnew(Node);
	max->set_script(dog);
	REQUIRE(rex);
	// The dog has no _init, so the animal's runs, once per object. It already reads "...", so
	// defaults are in place before _init is called.
	CHECK_EQ(take_heard(), String("init:... init:..."));
	CHECK_EQ(max->get_script(), Variant(dog));
	CHECK_EQ(max->get_class(), String("Node"));
	CHECK_EQ(max->to_string(), String("a dog"));

	rex->set("sound", StringName("wuff"));
	rex->set("wanted", Vector2(1, 2));
	rex->set("home", 5); // Not a thing of its type.
	// An Array variant refers to shared storage, so pushing through this temporary changes what
	// rex holds. The eaten list of max must stay empty, which shows that the default is not shared
	// between instances.
	Array(rex->get("eaten")).push_back("bone");
	const struct {
		const char *name;
		Variant of_rex;
		Variant of_max;
	} cases[] = {
		{ "sound", "wuff", "..." },
		{ "wanted", Vector2(1, 2), 1 },
		{ "home", Variant(), Variant() },
		{ "eaten", Array::make("bone"), Array() },
		{ "age", 0, 0 },
		{ "LEGS", 4, 4 },
		{ "speak", Callable(rex, "speak"), Callable(max, "speak") },
		{ "fed", Signal(rex, "fed"), Signal(max, "fed") },
		{ "none", Variant(), Variant() },
	};
	for (const auto &entry : cases) {
		CHECK_EQ(rex->get(entry.name), entry.of_rex);
		CHECK_EQ(max->get(entry.name), entry.of_max);
	}
	// The property is declared as INT, so 3.0 reaches the setter as the integer 3.
	max->set("age", 3.0);
	CHECK_EQ(max->get_meta("age"), Variant(3));

	// The dog's method puts "Dog: " before the result of the animal's method, which gives
	// "WUFFWUFF" for rex's sound.
	CHECK_EQ(rex->call("speak", 2, true), Variant("Dog: WUFFWUFF"));
	CHECK(rex->has_method("speak") && rex->has_method("name_of") && !rex->has_method("fly"));
	CHECK(rex->has_signal("fed"));
	// The signal's argument becomes the new name of max, so the name read below proves that the
	// signal arrived with its argument.
	rex->connect("fed", Callable(max, "set_name"));
	rex->emit_signal("fed", "Max");
	CHECK_EQ(rex->call("name_of", max), Variant(StringName("Max")));
	rex->notification(5000);
	// Forwards the base hears first, then the derived script; reversed, it is the other way round.
	rex->notification(5000, true);
	CHECK_EQ(take_heard(), String("animal dog dog animal"));
	memdelete(rex);
	memdelete(max);
}

TEST("A script object answers for itself") {
	const Ref<Script> animal = Scripts::load("res://animal.gd");
	const Ref<Script> dog = Scripts::load("res://dog.gd");
	CHECK(dog->get_base_script() == animal);
	CHECK(animal->get_base_script().is_null());
	CHECK_EQ(animal->get_global_name(), StringName("TestAnimal"));
	CHECK_EQ(dog->get_global_name(), StringName());
	CHECK_EQ(dog->get_instance_base_type(), StringName("Node"));
	CHECK_EQ(animal->get_script_constant_map(), Dictionary({ { "LEGS", 4 } }));
	CHECK_EQ(animal->get_source_code(),
			String("class_name TestAnimal\nextends Node\n\n@export var sound: String\n@export var wanted: Variant\n"
				   "@export var home: Resource\nvar eaten\n"));

	// What is static is one for all, and reached through the script.
	Dictionary(dog->get("known"))["cat"] = true;
	// The entry was written through the dog but is counted through the animal, so both reach one
	// dictionary.
	CHECK_EQ(Dictionary(animal->get("known")).size(), 1);
	animal->set("known", 5);
	CHECK_EQ(dog->get("known"), Variant(5));
	// The script object itself offers static methods; speak needs an instance and is not found
	// here.
	CHECK(dog->has_method("name_of") && !dog->has_method("speak"));
	Node *node = memnew(Node);
	node->set_name("Tom");
	CHECK_EQ(dog->call("name_of", node), Variant(StringName("Tom")));

	String methods;
	for (const Variant &record : dog->get_script_method_list()) {
		const Dictionary method = record;
		// Each record reads name, arguments, defaults, flags: "speak:2:2:1" takes two arguments,
		// both with defaults.
		methods += vformat("%s:%d:%d:%d ", method["name"], Array(method["args"]).size(),
				Array(method["default_args"]).size(), method["flags"]);
	}
	// The script's own methods come before those of its base, and an overridden one is listed
	// twice. The 33 of name_of is the normal flag 1 plus the static flag 32.
	CHECK_EQ(methods,
			String("_notification:1:0:1 _to_string:0:0:1 speak:2:0:1 name_of:1:0:33 _init:0:0:1 _notification:1:0:1 "
				   "speak:2:2:1 "));
	String properties;
	for (const Variant &record : animal->get_script_property_list()) {
		const Dictionary property = record;
		properties += vformat("%s:%d ", property["name"], property["usage"]);
	}
	// The first entry is the category, 128. An exported variable has 4096 for a script variable
	// plus 6 for stored and shown in the editor, thus 4102. An untyped one adds 131072, thus
	// 135174, or 135168 for eaten, which is not exported. The static variable is not listed.
	CHECK_EQ(properties, String("animal.gd:128 sound:4102 wanted:135174 home:4102 eaten:135168 "));

	Reports reports;
	const Ref<Script> shape = Scripts::find_global("TestShape");
	REQUIRE(shape.is_valid());
	CHECK(!shape->can_instantiate());
	CHECK_EQ(shape->call("new"), Variant());
	node->set_script(shape);
	CHECK_EQ(reports.take(), String("Cannot set object script. Script 'res://shape.gd' should not be abstract."));
	const Ref<Resource> resource = memnew(Resource);
	resource->set_script(dog);
	CHECK_EQ(reports.take(),
			String("Script inherits from native type 'Node', so it can't be assigned to an object of type: 'Resource'"));
	// The refused script leaves no trace: the resource still has none.
	CHECK_EQ(resource->get_script(), Variant());
	memdelete(node);
}

TEST("A script takes the place of what its class does") {
	const ScriptFile file("res://late.gd", "", [](ScriptBuilder &script) {
		script.extends("Node").method(D_METHOD("_ready"), [](Node *self) { heard.push_back("ready"); });
	});
	Node *node = memnew(Node);
	// The signal brings no arguments of its own, so the bound word is what set_name receives.
	node->connect("script_changed", Callable(node, "set_name").bind("Changed"));
	CHECK(!node->overrides("_ready"));
	node->set_script(Scripts::load("res://late.gd"));
	CHECK_EQ(node->get_name(), StringName("Changed"));
	CHECK(node->overrides("_ready"));
	Variant ignored;
	// The return value tells whether the script has such a method: true for _ready, false for
	// _process below.
	CHECK(node->call_script("_ready", ignored));
	CHECK(!node->call_script("_process", ignored, 0.5));
	CHECK_EQ(take_heard(), String("ready"));
	node->set_script(Variant());
	CHECK(!node->overrides("_ready"));
	memdelete(node);
}

TEST("The editor instantiates only tools") {
	// Loads by path on each call, so no script reference is held across the restart.
	const auto can_instantiate = [](const char *path) {
		return Ref<Script>(ResourceLoader::get_singleton()->load(path))->can_instantiate();
	};
	CHECK(can_instantiate("res://pet.gd"));
	Session::Options options;
	options.editor_hint = true;
	REQUIRE(test::restart(options));
	// With the editor hint, the script marked no_tool is refused, while the animal, which has no
	// such mark, still works.
	CHECK(!can_instantiate("res://pet.gd") && can_instantiate("res://animal.gd"));
}
