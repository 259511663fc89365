// Scenes and resources in the engine's text format: what an editor writes is read, lived with and written back.

#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include "engine/script/cpp_script.hpp"

#include <godot_cpp/classes/config_file.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/instance_placeholder.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

using namespace godot;

namespace {

// The file is closed when the handle goes out of scope, so a load right after this reads the whole
// text.
void write(const String &p_path, const String &p_text) {
	const Ref<FileAccess> file = FileAccess::open(p_path, FileAccess::WRITE);
	REQUIRE(file.is_valid());
	file->store_string(p_text);
}

// Uses the default cache mode: while somebody holds the resource of a path, loading that path
// again gives the same object.
Ref<Resource> load(const String &p_path) {
	return ResourceLoader::get_singleton()->load(p_path);
}

// Null if the file can't be loaded or holds something other than a scene, as the Ref then stays
// empty. The nodes belong to the caller, who frees the root with memdelete. They aren't in the
// tree until the test puts them there.
Node *play(const String &p_path) {
	const Ref<PackedScene> scene = load(p_path);
	return scene.is_valid() ? scene->instantiate() : nullptr;
}

// Answers at the path that the scene texts below name. Its properties cover the cases that a
// loader must tell apart: a plain value with a default, one node, a list of nodes and a resource.
const ScriptFile lamp("res://lamp.gd", "Lamp", [](ScriptBuilder &script) {
	script.extends("Node")
			.exported(PropertyInfo(Variant::FLOAT, "brightness"), 1.0)
			.exported(PropertyInfo(Variant::OBJECT, "switch", PROPERTY_HINT_NODE_TYPE, "Node"))
			.exported(PropertyInfo(Variant::ARRAY, "bulbs", PROPERTY_HINT_TYPE_STRING, "24/34:Node"))
			.exported(PropertyInfo(Variant::OBJECT, "colours", PROPERTY_HINT_RESOURCE_TYPE, "Resource"))
			.method(D_METHOD("lit", "by", "how"), [](Node *self, const Variant &by, const Variant &how) {
				// What the call brought is kept as metadata, where a test can read which arguments
				// a connection passed and in which order.
				self->set_meta("lit", Array::make(by, how));
			});
});

// `next` lets one such resource hold another, which the tests use for sub-resources, scene-local
// copies and deep copies.
const ScriptFile colours("res://colours.gd", "Colours", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::COLOR, "main"), Color(1, 1, 1))
			.exported(PropertyInfo(Variant::DICTIONARY, "others"), Dictionary())
			.exported(PropertyInfo(Variant::OBJECT, "next", PROPERTY_HINT_RESOURCE_TYPE, "Resource"));
});

// Compared letter by letter after saving, so spacing, order and ids all count. It has escaped
// quotes, keys of two string types, a null in a list and metadata. [resource] has no line for
// `main`, because white is the default in the script and a default isn't written.
const char *colours_text = R"([gd_resource type="Resource" script_class="Colours" format=3 uid="uid://b0colours"]

[ext_resource type="Script" uid="uid://c4script" path="res://colours.gd" id="1_dy3kx"]

[sub_resource type="Resource" id="Resource_2ofme"]
resource_name = "dark \"one\""
script = ExtResource("1_dy3kx")
main = Color(0, 0, 0.25, 1)

[resource]
script = ExtResource("1_dy3kx")
others = {
&"cold": Vector2(0.1, -3),
"warm": [Color(1, 0.5, 0, 1), null]
}
next = SubResource("Resource_2ofme")
metadata/how_often = 3
)";

// node_paths lists the properties whose paths turn into nodes when the scene is built. "Gone"
// leads to no node on purpose: it becomes null in the built scene, yet has to stay in the saved
// text. The uid of the colours is the one in their own header.
const char *lamp_text = R"([gd_scene format=3 uid="uid://d5lamp"]

[ext_resource type="Script" path="res://lamp.gd" id="1_lamp"]
[ext_resource type="Resource" uid="uid://b0colours" path="user://colours.tres" id="2_cols"]

[node name="Lamp" type="Node" unique_id=7 node_paths=PackedStringArray("switch", "bulbs") groups=["lamps", "things"]]
process_mode = 3
script = ExtResource("1_lamp")
brightness = 0.5
switch = NodePath("Switch")
bulbs = [NodePath("Switch/Bulb"), NodePath("Gone")]
colours = ExtResource("2_cols")

[node name="Switch" type="Node" parent="." unique_id=8]
unique_name_in_owner = true

[node name="Bulb" type="Node" parent="Switch" unique_id=9]

[connection signal="renamed" from="Switch" to="." method="lit" binds= ["switch", 2]]
)";

// Left and Right are the same lamp, but Left is opened for changes by [editable]. Its Bulb has no
// type, since it comes from the lamp and is merely changed, while Shade has one and is new. The 7
// and 8 are the unique ids of Lamp and Switch in the lamp's text. Later is a placeholder: its lamp
// isn't built with the room.
const char *room_text = R"([gd_scene format=3 uid="uid://e6room"]

[ext_resource type="PackedScene" uid="uid://d5lamp" path="user://lamp.tscn" id="1_lamp"]

[node name="Room" type="Node"]

[node name="Left" parent="." instance=ExtResource("1_lamp")]
brightness = 0.75

[node name="Bulb" parent="Left/Switch" parent_id_path=PackedInt32Array(7, 8) index="0"]
process_priority = 5

[node name="Shade" type="Node" parent="Left/Switch" index="0"]

[node name="Right" parent="." instance=ExtResource("1_lamp")]

[node name="Later" parent="." instance_placeholder="user://lamp.tscn"]
brightness = 0.125

[editable path="Left"]
)";

// The root is an instance without a parent, which makes this scene inherit the room. Left, Right
// and Later take the indices 0 to 2, so Door comes at 3.
const char *hall_text = R"([gd_scene format=3 uid="uid://f7hall"]

[ext_resource type="PackedScene" uid="uid://e6room" path="user://room.tscn" id="1_room"]

[node name="Hall" instance=ExtResource("1_room")]
process_priority = 1

[node name="Right" parent="." index="1"]
brightness = 9.0

[node name="Door" type="Node" parent="." index="3"]
)";

// Each text after the first refers to the file written before it, so a test that plays one of them
// needs the others on disk too. Tests call this at their start and so don't depend on what an
// earlier one saved.
void write_all() {
	write("user://colours.tres", colours_text);
	write("user://lamp.tscn", lamp_text);
	write("user://room.tscn", room_text);
	write("user://hall.tscn", hall_text);
}

} // namespace

TEST("A file that is read and saved again is the same, letter by letter") {
	write_all();
	// Adds what the other texts lack: a typed dictionary, typed arrays of sub-resources and a null
	// that has a line of its own.
	write("user://door.tres", R"([gd_resource type="TWMachineTemplate" format=3]

[sub_resource type="TWWaitAction" id="TWWaitAction_knock"]
seconds = 0.5
from_variables = Dictionary[StringName, StringName]({
&"seconds": &"patience"
})

[sub_resource type="TWMachineTransition" id="TWMachineTransition_open"]
event = &"opened"
to_state = &"Open"

[sub_resource type="TWMachineState" id="TWMachineState_closed"]
state_name = &"Closed"
actions = Array[TWMachineAction]([SubResource("TWWaitAction_knock")])
transitions = Array[TWMachineTransition]([SubResource("TWMachineTransition_open")])

[sub_resource type="TWMachineState" id="TWMachineState_open"]
state_name = &"Open"

[sub_resource type="TWMachineVariable" id="TWMachineVariable_any"]
name = &"anything"
default_value = null

[resource]
display_name = "Door"
initial_state = SubResource("TWMachineState_closed")
states = Array[TWMachineState]([SubResource("TWMachineState_closed"), SubResource("TWMachineState_open")])
variables = Array[TWMachineVariable]([SubResource("TWMachineVariable_any")])
)");
	for (const char *path :
			{ "user://colours.tres", "user://lamp.tscn", "user://room.tscn", "user://hall.tscn", "user://door.tres" }) {
		// Has to be read before the save, which is given no path and therefore writes over the
		// file the resource came from.
		const String before = FileAccess::get_file_as_string(path);
		const Ref<Resource> resource = load(path);
		REQUIRE(resource.is_valid());
		CHECK_EQ(ResourceSaver::get_singleton()->save(resource), OK);
		CHECK_EQ(FileAccess::get_file_as_string(path), before);
	}
}

TEST("A scene becomes nodes: scripts, values, groups, owners, nodes in properties, connections") {
	write_all();
	Node *lamp = play("user://lamp.tscn");
	REQUIRE(lamp);
	Node *wall_switch = lamp->get_node_or_null(NodePath("Switch"));
	Node *bulb = lamp->get_node_or_null(NodePath("Switch/Bulb"));
	CHECK_EQ(lamp->get_process_mode(), Node::PROCESS_MODE_ALWAYS);
	CHECK_EQ(lamp->get("brightness"), Variant(0.5));
	// The text holds a path, but the property gives the node itself.
	CHECK_EQ(lamp->get("switch"), Variant(wall_switch));
	const Array bulbs = lamp->get("bulbs");
	// The path that leads nowhere keeps its place as null, so the list still has two entries.
	CHECK(bulbs.size() == 2 && bulbs[0] == Variant(bulb) && bulbs[1].is_null());
	CHECK(lamp->is_in_group("lamps") && lamp->is_in_group("things"));
	CHECK_EQ(lamp->get_scene_file_path(), "user://lamp.tscn");
	// The owner is the root of the scene, not the parent: Bulb sits under Switch but belongs to
	// Lamp. The root itself has none.
	CHECK(bulb->get_owner() == lamp && !lamp->get_owner());
	CHECK(lamp->get_node_or_null(NodePath("%Switch")) == wall_switch);
	// The signal is sent by hand and without arguments, so what `lit` receives is exactly the
	// connection's binds.
	wall_switch->emit_signal("renamed");
	CHECK_EQ(lamp->get_meta("lit", Variant()), Variant(Array::make("switch", 2)));
	memdelete(lamp);
}

TEST("Scenes in scenes: changes on them, nodes put into them, inherited ones, and those that wait") {
	write_all();
	Node *hall = play("user://hall.tscn");
	REQUIRE(hall);
	CHECK_EQ(hall->get_name(), StringName("Hall"));
	CHECK_EQ(hall->get_process_priority(), 1);
	// get() wants the name of a property and doesn't walk a path to a child, so the answer is an
	// empty Variant.
	CHECK_EQ(hall->get("Left:brightness"), Variant());
	// Where the values come from: Left and its Bulb are changed in the room, Right in the hall.
	// Right's Bulb stays at 0, which shows that a change inside one instance doesn't reach the
	// other. The list is used twice, on the hall as loaded and on the hall after packing, saving
	// and loading.
	const struct {
		const char *node;
		const char *property;
		Variant value;
	} wanted[] = {
		{ "Left", "brightness", 0.75 },
		{ "Left/Switch/Bulb", "process_priority", 5 },
		{ "Right", "brightness", 9.0 },
		{ "Right/Switch/Bulb", "process_priority", 0 },
		{ "Later", "brightness", 0.125 },
	};
	for (const auto &[path, property, value] : wanted) {
		const Node *node = hall->get_node_or_null(NodePath(path));
		REQUIRE(node);
		CHECK_EQ(node->get(property), value);
	}
	// Shade asks for index 0 under Switch and so goes in front of the Bulb that was there.
	CHECK_EQ(hall->get_node_or_null(NodePath("Left/Switch/Shade"))->get_index(), 0);
	CHECK_EQ(hall->get_node_or_null(NodePath("Door"))->get_index(), 3);
	// The cast succeeds if the node is still the placeholder and not yet a lamp.
	auto *later = Object::cast_to<InstancePlaceholder>(hall->get_node_or_null(NodePath("Later")));
	REQUIRE(later);

	// What was built and changed in the game can be kept as a scene.
	Ref<PackedScene> packed;
	// This is the method of Ref and makes an empty PackedScene; it builds no nodes.
	packed.instantiate();
	CHECK(!packed->can_instantiate());
	// Packed before the placeholder is replaced below, so the saved scene still has Later waiting.
	CHECK_EQ(packed->pack(hall), OK);
	const Ref<SceneState> state = packed->get_state();
	CHECK_EQ(state->get_node_name(0), StringName("Hall"));
	// Of the root's many properties just the changed one is kept; those at their default are left
	// out.
	CHECK_EQ(state->get_node_property_count(0), 1);
	CHECK_EQ(state->get_node_property_name(0, 0), StringName("process_priority"));
	CHECK_EQ(state->get_node_property_value(0, 0), Variant(1));
	// Door is the last child of the root. No instance brings it, so its type has to be stored.
	CHECK_EQ(state->get_node_type(state->get_node_count() - 1), StringName("Node"));

	// A placeholder can make its instance only inside the tree, since the new node takes a place
	// beside it.
	test::in_tree(hall);
	// True means replace: the lamp takes over the name and the index, 2 here. The placeholder is
	// on its way out, so `later` isn't to be used after this.
	const Node *come = later->create_instance(true);
	CHECK(come && come == hall->get_node_or_null(NodePath("Later")) && come->get_index() == 2);
	// The placeholder kept the value for a property it doesn't have itself and hands it to the
	// real lamp.
	CHECK_EQ(come->get("brightness"), Variant(0.125));
	// The packed scene holds descriptions and not these nodes, so it can still be saved after they
	// are gone.
	memdelete(hall);
	CHECK_EQ(ResourceSaver::get_singleton()->save(packed, "user://again.tscn"), OK);
	Node *again = play("user://again.tscn");
	REQUIRE(again);
	for (const auto &[path, property, value] : wanted) {
		const Node *node = again->get_node_or_null(NodePath(path));
		REQUIRE(node);
		CHECK_EQ(node->get(property), value);
	}
	memdelete(again);
}

TEST("Each instance has its own lists and its own resources that are local to the scene") {
	// `own` is used by two nodes and holds `inner`; both are local to the scene. `shared` isn't
	// marked as local, and the list is a plain value.
	write("user://local.tscn", R"([gd_scene format=3]

[ext_resource type="Script" path="res://colours.gd" id="1"]
[ext_resource type="Script" path="res://lamp.gd" id="2"]

[sub_resource type="Resource" id="inner"]
resource_local_to_scene = true

[sub_resource type="Resource" id="own"]
resource_local_to_scene = true
script = ExtResource("1")
next = SubResource("inner")

[sub_resource type="Resource" id="shared"]

[node name="A" type="Node"]
script = ExtResource("2")
colours = SubResource("own")
metadata/list = [1]
metadata/shared = SubResource("shared")

[node name="B" type="Node" parent="."]
metadata/own = SubResource("own")
)");
	Node *first = play("user://local.tscn");
	Node *second = play("user://local.tscn");
	REQUIRE(first && second);
	const Ref<Resource> own = first->get("colours");
	REQUIRE(own.is_valid());
	// Within one instance the local resource is copied once, so both nodes that name it get the
	// same copy.
	CHECK_EQ(first->get_child(0)->get_meta("own"), Variant(own));
	CHECK(own->get_local_scene() == first);
	CHECK(first->get("colours") != second->get("colours"));
	// `inner` is reached through `own` alone, and it too has to differ between the instances.
	CHECK(own->get("next") != Ref<Resource>(second->get("colours"))->get("next"));
	CHECK_EQ(first->get_meta("shared"), second->get_meta("shared"));
	// An Array made from the Variant shares its contents, so this changes the first node's list in
	// place. The second must still be [1].
	Array(first->get_meta("list")).push_back(2);
	CHECK_EQ(second->get_meta("list"), Variant(Array::make(1)));
	memdelete(first);
	memdelete(second);
	// The Ref keeps the resource alive past its scene, and it must then answer null instead of a
	// freed node.
	CHECK(!own->get_local_scene());
}

TEST("A broken file is refused whole, with its name, the line and the reason") {
	const struct {
		const char *text;
		const char *complaint;
	} broken[] = {
		{ "", ":1 - Parse Error: " },
		{ "[gd_thing format=3]\n[resource]", ":1 - Parse Error: Unrecognized file type: gd_thing" },
		{ "[gd_resource format=3]\n[resource]", ":1 - Parse Error: Missing 'type' in [gd_resource] tag" },
		{ "[gd_resource type=\"Resource\" format=99]\n", "Saved with newer format version" },
		{ "[gd_resource type=\"Resource\" format=3]\n", "Unexpected end of file" },
		{ "[gd_resource type=\"Nothing\" format=3]\n[resource]\n", "Can't create sub resource of type: Nothing" },
		{ "[gd_resource type=\"Node\" format=3]\n[resource]\n", "because not a resource: Node" },
		{ "[gd_resource type=\"Resource\" format=3]\n\n[resource]\nresource_name = [1,\n", ":5 - Parse Error: " },
		{ "[gd_resource type=\"Resource\" format=3]\n[resource]\nx = ExtResource(\"1\")\n",
				":3 - Parse Error: Can't load cached ext-resource id: 1" },
		{ "[gd_resource type=\"Resource\" format=3]\n[ext_resource type=\"Resource\" path=\"user://gone.tres\" "
		  "id=\"1\"]\n"
		  "[resource]\nmetadata/x = ExtResource(\"1\")\n",
				":4 - Parse Error: [ext_resource] referenced non-existent resource at: user://gone.tres" },
		{ "[gd_resource type=\"Resource\" format=3]\n[resource]\n[resource]\n", "Extra tag found" },
		{ "[gd_resource type=\"Resource\" format=3]\n[node name=\"A\" type=\"Node\"]\n",
				"found the 'node' tag on a resource file!" },
		{ "[gd_scene format=3]\n[node name=\"A\" type=\"Node\"]\n[node name=\"B\" type=\"Node\"]\n",
				"node B does not specify its parent node" },
		{ "[gd_scene format=3]\n[node type=\"Node\"]\n", "Missing 'name' in [node] tag" },
		{ "[gd_scene format=3]\n[node name=\"A\"]\n", "root node A in an instance, but there's no base scene" },
		{ "[gd_scene format=3]\n[node name=\"A\" type=\"Node\"]\n[connection signal=\"ready\" from=\".\" to=\".\"]\n",
				"Missing 'method' in [connection] tag" },
	};
	for (const auto &[text, complaint] : broken) {
		write("user://broken.tres", text);
		// Made anew for each case, so a complaint can't be taken from the case before.
		test::Reports reports;
		CHECK(load("user://broken.tres").is_null());
		const String told = reports.take();
		if (!told.contains("user://broken.tres:") || !told.contains(complaint)) {
			test::fail(__FILE__, __LINE__, vformat("%s\ngives %s", text, told));
		}
		// The cases all use one path. Were a failed resource left in the cache, the next load
		// could answer from there without reading the new text.
		CHECK(!ResourceLoader::get_singleton()->has_cached("user://broken.tres"));
	}
}

TEST("A parent that the file only makes later isn't there yet") {
	// C is named as a parent one line before it is made, and D names itself.
	write("user://later.tscn", R"([gd_scene format=3]
[node name="A" type="Node"]
[node name="B" type="Node" parent="C"]
[node name="C" type="Node" parent="."]
[node name="D" type="Node" parent="D"]
)");
	test::Reports reports;
	Node *scene = play("user://later.tscn");
	REQUIRE(scene);
	CHECK(reports.take().contains("Parent path 'C' for node 'B' has vanished"));
	// No node is lost: B and D go under the root for want of their parents, so A has B, C and D as
	// direct children.
	CHECK_EQ(scene->get_child_count(), 3);
	memdelete(scene);
}

TEST("A connection drops what the signal brings before it adds its own") {
	// child_entered_tree brings the new node. unbinds=1 drops it and the binds follow, so `lit`
	// gets its two arguments; otherwise there would be three.
	write("user://bound.tscn", R"([gd_scene format=3]
[ext_resource type="Script" path="res://lamp.gd" id="1"]
[node name="Lamp" type="Node"]
script = ExtResource("1")
[connection signal="child_entered_tree" from="." to="." method="lit" unbinds=1 binds=["by", "how"]]
)");
	Node *lamp = play("user://bound.tscn");
	REQUIRE(lamp);
	// The signal is sent when a child enters the tree, which takes a parent that is already
	// inside.
	test::in_tree(lamp);
	lamp->add_child(memnew(Node));
	CHECK_EQ(lamp->get_meta("lit", Variant()), Variant(Array::make("by", "how")));
	memdelete(lamp);
}

TEST("A list that holds itself can be copied and saved, as deep as it goes") {
	Array list = Array::make(1);
	// An Array is shared when it is put into another, so the second entry is the list itself and
	// not a copy.
	list.push_back(list);
	Ref<Resource> holder = memnew(Resource);
	holder->set_meta("list", list);
	test::Reports reports;
	// Copying and saving both walk down the list and must stop at the depth limit with a report,
	// not run out of stack. What was saved is finite and can be loaded.
	CHECK(holder->duplicate(true).is_valid());
	CHECK_EQ(ResourceSaver::get_singleton()->save(holder, "user://round.tres"), OK);
	CHECK(reports.take().contains("Max recursion reached"));
	CHECK(load("user://round.tres").is_valid());
	// A list that holds itself keeps its own count above zero. Emptying it breaks the ring so that
	// it can be freed.
	list.clear();
}

TEST("Scenes that contain each other are refused") {
	// One text for both files, with the other's name put in: loading the hen needs the egg, which
	// needs the hen that is still being loaded.
	const char *text = R"([gd_scene format=3]
[ext_resource type="PackedScene" path="user://%s.tscn" id="1"]
[node name="A" type="Node"]
[node name="B" parent="." instance=ExtResource("1")]
)";
	write("user://hen.tscn", vformat(text, "egg"));
	write("user://egg.tscn", vformat(text, "hen"));
	test::Reports reports;
	CHECK(load("user://hen.tscn").is_null());
	CHECK(reports.take().contains("possible cyclic resource inclusion"));
}

TEST("A resource is shared by its path, found by its uid, and may give its path away") {
	write_all();
	ResourceLoader *loader = ResourceLoader::get_singleton();
	Ref<Resource> resource = load("user://colours.tres");
	REQUIRE(resource.is_valid());
	CHECK(load("user://colours.tres") == resource);
	CHECK(load("uid://b0colours") == resource);
	// Reads the file anew and gives a separate object, leaving the cached one in place.
	CHECK(loader->load("user://colours.tres", "", ResourceLoader::CACHE_MODE_IGNORE) != resource);
	CHECK(load("res://lamp.gd") == load("res://lamp.gd"));
	CHECK(loader->exists("res://lamp.gd") && loader->exists("user://colours.tres"));
	// The image itself is never written. An .import file beside the path is enough for it to
	// exist; sea.png has none.
	write("user://sky.png.import", "[remap]\n");
	CHECK(loader->exists("user://sky.png") && !loader->exists("user://sea.png"));
	// The room does exist, but not as a Script, and the type that is asked for counts.
	CHECK(!loader->exists("res://nothing.gd") && !loader->exists("user://room.tscn", "Script"));

	const Ref<Resource> heir = resource->duplicate();
	// One path leads to one resource, so a copy starts without any.
	CHECK(heir->get_path().is_empty());
	heir->take_over_path("user://colours.tres");
	CHECK(resource->get_path().is_empty());
	CHECK(load("user://colours.tres") == heir);
	// The old resource may have been the last of its kind to go, but the entry for the path
	// belongs to the heir now and has to survive.
	resource.unref();
	CHECK(loader->has_cached("user://colours.tres"));
}

TEST("A copy shares what the original holds; a deep one copies what has no file of its own") {
	write_all();
	const Ref<Resource> original = load("user://colours.tres");
	REQUIRE(original.is_valid());
	// This Dictionary shares its contents with the original's property, so the two entries added
	// next are in the original as well.
	Dictionary others = original->get("others");
	others["file"] = load("res://lamp.gd");
	// The sub-resource can now be reached in two ways, through `next` and through this list.
	others["twice"] = Array::make(original->get("next"));

	const Ref<Resource> shallow = original->duplicate();
	CHECK_EQ(shallow->get("next"), original->get("next"));
	// Not merely equal: a shallow copy holds the very same dictionary, so a change through one
	// shows in the other.
	CHECK(Dictionary(shallow->get("others")).is_same_instance(others));
	CHECK_EQ(shallow->get_meta("how_often"), Variant(3));

	const Ref<Resource> deep = original->duplicate(true);
	const Dictionary copied = deep->get("others");
	CHECK(deep->get("next") != original->get("next"));
	// The deep copy makes one copy of the sub-resource and uses it in both places, so the shape of
	// the original is kept.
	CHECK_EQ(Array(copied["twice"])[0], deep->get("next"));
	// The script has a path of its own and is therefore shared even by a deep copy.
	CHECK_EQ(copied["file"], others["file"]);
	CHECK_EQ(Ref<Resource>(deep->get("next"))->get_name(), "dark \"one\"");
}

TEST("Settings files keep types and order, and a broken one names its line") {
	Ref<ConfigFile> file;
	file.instantiate();
	file->set_value("sound", "volume", 0.5);
	file->set_value("sound", "muted buses", PackedStringArray({ "Music" }));
	file->set_value("keys", "jump", Vector2i(1, 2));
	file->set_value("sound", "gone", 1);
	// Setting an empty Variant removes the key. It is missing from the saved text, and get_value()
	// further down falls back to its 7.
	file->set_value("sound", "gone", Variant());
	CHECK_EQ(file->save("user://settings.cfg"), OK);
	// Sections stand in the order of their first use, though "sound" was written to again after
	// "keys". A key with a space in it gets quotes.
	CHECK_EQ(FileAccess::get_file_as_string("user://settings.cfg"),
			"[sound]\n\nvolume=0.5\n\"muted buses\"=PackedStringArray(\"Music\")\n\n[keys]\n\njump=Vector2i(1, 2)\n");

	Ref<ConfigFile> again;
	again.instantiate();
	CHECK_EQ(again->load("user://settings.cfg"), OK);
	CHECK_EQ(again->get_value("sound", "muted buses"), Variant(PackedStringArray({ "Music" })));
	CHECK_EQ(again->get_value("sound", "gone", 7), Variant(7));
	CHECK_EQ(again->load("user://nothing.cfg"), ERR_FILE_NOT_FOUND);

	test::Reports reports;
	// The bracket is never closed. The text comes from no file, so the report says <string> where
	// a path would be.
	CHECK_EQ(again->parse("[a]\nb=1\nc=Vector2(1\n"), ERR_PARSE_ERROR);
	CHECK(reports.take().contains("ConfigFile parse error at <string>:"));
}

TEST("Project settings have the engine's defaults and tell of changes once") {
	ProjectSettings *settings = ProjectSettings::get_singleton();
	CHECK_EQ(settings->get_setting("physics/2d/default_gravity"), Variant(980.0));
	CHECK_EQ(settings->get_setting("layer_names/3d_physics/layer_32"), Variant(""));
	// Asking with a fallback gives the 5 back for a setting that isn't there.
	CHECK_EQ(settings->get_setting("my/own", 5), Variant(5));
	settings->set_setting("my/own", 6);
	CHECK(settings->has_setting("my/own"));
	CHECK_EQ(settings->get("my/own"), Variant(6));
	// An empty Variant removes the setting, which also leaves nothing behind for other tests.
	settings->set_setting("my/own", Variant());
	CHECK(!settings->has_setting("my/own"));
	// The two calls undo each other on the path alone; a/b.txt doesn't have to exist.
	CHECK_EQ(settings->localize_path(settings->globalize_path("res://a/b.txt")), "res://a/b.txt");
	CHECK(settings->globalize_path("user://a.txt").is_absolute_path());
}
