/*
 * Checks how objects act when they are used by name: properties, calls, notifications, signals,
 * deferred calls, metadata, reference counts and the class database. Door registers its members
 * for this, and Gate derives from it and adds a signal and hooks of its own. Notifications,
 * destructors and callbacks write to one shared list, which the tests read back as text to check
 * order. A gate comes from make_gate, which registers both classes first if need be. Error texts
 * are gathered by a Reports object and compared in the same way.
 */
#include "support/callables.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include "engine/core/message_queue.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <atomic>
#include <thread>

using namespace godot;
using test::callable;
using test::Reports;

namespace {

// Shared by the tests in this file, so leftovers must be cleared before an order is checked.
PackedStringArray heard;

// Empties the list as it reads it, so each check sees only what came since the one before.
String take_heard() {
	const String taken = String(" ").join(heard);
	heard.clear();
	return taken;
}

// One class of the engine's making, and one that derives from it.
class Door : public Object {
	GDCLASS(Door, Object)

public:
	// The gap before 5 keeps a constant's value apart from its position.
	enum State { CLOSED, OPEN = 5 };

	void set_width(double p_width) { width = p_width; }
	double get_width() const { return width; }
	void set_place(const Vector2 &p_place) { place = p_place; }
	Vector2 get_place() const { return place; }
	void set_state(State p_state) { state = p_state; }
	State get_state() const { return state; }
	// Nothing checks the index, which must be 0 or 1. The property far_corner passes 1.
	void set_corner(int32_t p_corner, double p_value) { corners[p_corner] = p_value; }
	double get_corner(int32_t p_corner) const { return corners[p_corner]; }
	String open(const StringName &p_by, int64_t p_times, const Ref<Resource> &p_key) {
		return vformat("%s %d %s", p_by, p_times, p_key.is_valid() ? p_key->get_name() : String("no key"));
	}
	static int64_t count(const Array &p_doors) { return p_doors.size(); }

	~Door() override { heard.push_back("~Door"); }

protected:
	static void _bind_methods();
	// Gate's function of the same name doesn't replace this one: GDCLASS has each class's own
	// called in turn, so one notification leaves two entries.
	void _notification(int p_what) { heard.push_back(vformat("Door:%d", p_what)); }
	void _validate_property(PropertyInfo &p_property) const {
		if (p_property.name == StringName("width")) {
			p_property.hint_string += "door";
			// Takes the editor bit out of the default usage, 6 & ~4 = 2, which is the number the
			// property list test expects for width.
			p_property.usage &= ~PROPERTY_USAGE_EDITOR;
		}
	}
	// The value is filled in whatever the name, but counts only when true is returned. Although
	// width is claimed here too, its registered getter is asked first, so the hook is seen only
	// for hidden.
	bool _get(const StringName &p_name, Variant &r_value) const {
		r_value = "from the hook";
		return p_name == StringName("hidden") || p_name == StringName("width");
	}

private:
	double width = 1.0;
	Vector2 place;
	State state = CLOSED;
	double corners[2] = {};
};

class Gate : public Door {
	GDCLASS(Gate, Door)

protected:
	static void _bind_methods() {
		// Listeners get two arguments, which is where the 2 in entries such as plain2 comes from.
		ADD_SIGNAL(MethodInfo("opened", PropertyInfo(Variant::STRING, "by"), PropertyInfo(Variant::INT, "times")));
	}
	void _notification(int p_what) { heard.push_back(vformat("Gate:%d", p_what)); }
	void _get_property_list(List<PropertyInfo> *p_list) const {
		// This property has no setter or getter. It is only listed here, and its value comes from
		// the _get of Door.
		p_list->push_back(PropertyInfo(Variant::STRING, "hidden"));
	}
	void _validate_property(PropertyInfo &p_property) const {
		if (p_property.name == StringName("width")) {
			// Appended after Door has added its part, so the hint reads door+gate; the other order
			// would show as +gatedoor.
			p_property.hint_string += "+gate";
		}
	}
	String _to_string() const { return "a gate"; }
};

} // namespace

// Must stand outside the unnamed namespace and ahead of the bindings that use the enum, which is
// why _bind_methods is defined after it and not in the class.
VARIANT_ENUM_CAST(Door::State);

void Door::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_width", "width"), &Door::set_width);
	ClassDB::bind_method(D_METHOD("get_width"), &Door::get_width);
	ClassDB::bind_method(D_METHOD("set_place", "place"), &Door::set_place);
	ClassDB::bind_method(D_METHOD("get_place"), &Door::get_place);
	ClassDB::bind_method(D_METHOD("set_state", "state"), &Door::set_state);
	ClassDB::bind_method(D_METHOD("get_state"), &Door::get_state);
	ClassDB::bind_method(D_METHOD("set_corner", "corner", "value"), &Door::set_corner);
	ClassDB::bind_method(D_METHOD("get_corner", "corner"), &Door::get_corner);
	// Defaults fill from the right: times is 2 and key is null, while by must be given.
	ClassDB::bind_method(D_METHOD("open", "by", "times", "key"), &Door::open, DEFVAL(2), DEFVAL(Variant()));
	ClassDB::bind_static_method("Door", D_METHOD("count", "doors"), &Door::count);
	// No hint string is given, so what the two validating hooks append is all there is in it.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "width", PROPERTY_HINT_RANGE), "set_width", "get_width");
	ADD_GROUP("Place", "");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "place"), "set_place", "get_place");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "state", PROPERTY_HINT_ENUM, "Closed,Open:5"), "set_state", "get_state");
	// The 1 is passed as the first argument of both functions, so this property reads and writes
	// corners[1].
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "far_corner"), "set_corner", "get_corner", 1);
	// The order of these lines is kept: the class database lists OPEN before CLOSED.
	BIND_ENUM_CONSTANT(OPEN);
	BIND_ENUM_CONSTANT(CLOSED);
}

// Registers the classes once, Door first, since a parent must be known before what derives from
// it. The notification of creation is cleared away. The caller owns the gate and has to delete it.
static Gate *make_gate() {
	if (!ClassDB::find("Door")) {
		GDREGISTER_CLASS(Door);
		GDREGISTER_CLASS(Gate);
	}
	Gate *gate = memnew(Gate);
	heard.clear();
	return gate;
}

TEST("Properties are read and written by name, converted, and reached inside") {
	Gate *gate = make_gate();
	// The rows run in order on one gate, so each starts from what the last one left. After them
	// place is 1,2, which the indexed writes further down build on.
	const struct {
		const char *name;
		Variant written;
		Variant read;
	} cases[] = {
		{ "width", 3, 3.0 },
		// What doesn't fit is written all the same.
		{ "width", Variant(), 0.0 },
		{ "width", "4", 4.0 },
		{ "place", Vector3(3, 4, 5), Vector2(3, 4) },
		{ "place", 5.0, Vector2() },
		{ "place", Vector2i(1, 2), Vector2(1, 2) },
		{ "state", Door::OPEN, 5 },
		{ "far_corner", 0.5, 0.5 },
		{ "unknown", 1, Variant() },
		{ "metadata/note", "x", "x" },
	};
	for (const auto &entry : cases) {
		gate->set(entry.name, entry.written);
		CHECK_EQ(gate->get(entry.name), entry.read);
	}
	// Shows that far_corner reached the second corner through its index.
	CHECK_EQ(gate->get_corner(1), 0.5);
	CHECK_EQ(gate->get("hidden"), Variant("from the hook"));
	// Constants, methods and signals can be read by name too, the latter two as a Callable and a
	// Signal.
	CHECK_EQ(gate->get("CLOSED"), Variant(0));
	CHECK_EQ(gate->get("open"), Variant(Callable(gate, "open")));
	CHECK_EQ(gate->get("opened"), Variant(Signal(gate, "opened")));

	// The first name is taken as the property with or without a leading colon. The whole number 7
	// becomes 7.0 inside the vector.
	gate->set_indexed(NodePath("place:y"), 7);
	CHECK_EQ(gate->get_indexed(NodePath(":place:y")), Variant(7.0));
	// Neither an unknown part nor an unknown property changes anything, so place stays at 1,7.
	gate->set_indexed(NodePath("place:colour"), 7);
	gate->set_indexed(NodePath("nowhere:y"), 7);
	CHECK_EQ(gate->get("place"), Variant(Vector2(1, 7)));
	CHECK_EQ(gate->get_indexed(NodePath("place:colour")), Variant());
	memdelete(gate);
}

TEST("The property list runs from the root down, each property checked by every class") {
	Gate *gate = make_gate();
	// Gives the list a metadata entry, which comes last.
	gate->set_meta("note", 1);
	String names;
	for (const Variant &record : gate->get_property_list()) {
		const Dictionary property = record;
		names += vformat("%s:%d ", property["name"], property["usage"]);
		if (property["name"] == Variant("width")) {
			CHECK_EQ(property["hint_string"], Variant("door+gate"));
		}
	}
	// The number is the usage: 128 marks a class heading, 64 a group, 6 the default and 2 the
	// width that Door has hidden from the editor.
	CHECK_EQ(names,
			String("Door:128 width:2 Place:64 place:6 state:6 far_corner:6 Gate:128 hidden:6 script:6 metadata/note:6 "));
	memdelete(gate);
}

TEST("A call by name checks its arguments and fills in what is left out") {
	Gate *gate = make_gate();
	const Ref<Resource> key = memnew(Resource);
	key->set_name("key");
	// Leaves out two arguments, which become 2 and null. In the next call 1.0 is converted to the
	// int 1.
	CHECK_EQ(gate->call("open", "Ann"), Variant("Ann 2 no key"));
	CHECK_EQ(gate->call("open", "Ann", 1.0, key), Variant("Ann 1 key"));
	CHECK_EQ(gate->call("count", Array::make(1, 2)), Variant(2));
	// A static method of Door is found under the name of the derived class as well.
	CHECK_EQ(ClassDBSingleton::get_singleton()->class_call_static("Gate", "count", Array()), Variant(0));

	Reports reports;
	const struct {
		const char *method;
		Array arguments;
		const char *error;
	} cases[] = {
		{ "open", Array(), "Method expected 1 argument(s), but called with 0" },
		{ "open", Array::make("a", 1, key, 4), "Method expected 3 argument(s), but called with 4" },
		{ "open", Array::make("a", "b"), "Cannot convert argument 2 from String to int" },
		{ "open", Array::make("a", 1, gate), "Cannot convert argument 3 from Object to Object" },
		{ "shut", Array(), "Method not found" },
	};
	// Each bad call gives null and exactly one report. Taking the report in every turn keeps the
	// rows apart.
	for (const auto &entry : cases) {
		CHECK_EQ(gate->callv(entry.method, entry.arguments), Variant());
		CHECK_EQ(reports.take(),
				vformat("Error calling method from 'callv': 'Gate::%s': %s.", entry.method, entry.error));
	}
	// Here the mismatch is reported and the method runs all the same, with the text converted:
	// width becomes 7.0.
	gate->callv("set_width", Array::make("7"));
	CHECK(reports.take().contains("Cannot convert argument 1 from String to float."));
	CHECK_EQ(gate->get_width(), 7.0);
	// An object of the wrong class arrives as null. That this goes unreported shows when the
	// reports are next taken, as they hold only the two static failures.
	CHECK_EQ(gate->call("open", "Ann", 1, gate), Variant("Ann 1 no key"));
	CHECK_EQ(ClassDBSingleton::get_singleton()->class_call_static("Gate", "shut"), Variant(0));
	CHECK_EQ(ClassDBSingleton::get_singleton()->class_call_static("Gate", "open"), Variant(0));
	CHECK_EQ(reports.take(), String("Cannot find static method.\nMethod is not static."));

	// free takes no arguments, so unbind drops the two the signal sends. During the emission the
	// gate is locked, so freeing it is refused and it can be used further on.
	gate->connect("opened", Callable(gate, "free").unbind(2));
	gate->emit_signal("opened", "Ann", 1);
	CHECK(reports.take().begins_with("Object is locked and can't be freed."));
	key->call("free");
	CHECK_EQ(reports.take(), String("Can't free a RefCounted object."));

	CHECK(gate->has_method("free") && gate->has_method("open") && !gate->has_method("shut"));
	// The id is taken beforehand, because the pointer must not be used once the gate is freed.
	const uint64_t id = gate->get_instance_id();
	gate->call("free");
	CHECK(!ObjectDB::get_instance(id));
}

TEST("Notifications go down the classes, or up again") {
	// make_gate serves only to register the classes here. It clears the list, and this test wants
	// to hear the creation itself.
	if (!ClassDB::find("Door")) {
		memdelete(make_gate());
		heard.clear();
	}
	Gate *gate = memnew(Gate);
	CHECK_EQ(take_heard(), String("Door:0 Gate:0"));
	gate->notification(77);
	// The second argument turns the order round, so Gate hears 78 before Door does.
	gate->notification(78, true);
	CHECK_EQ(take_heard(), String("Door:77 Gate:77 Gate:78 Door:78"));
	CHECK_EQ(gate->to_string(), String("a gate"));
	Object *object = memnew(Object);
	CHECK_EQ(object->to_string(), vformat("<Object#%d>", int64_t(object->get_instance_id())));
	memdelete(object);
	memdelete(gate);
	// Deletion notifies from the derived class up, and the destructor runs only after both have
	// heard it.
	CHECK_EQ(take_heard(), String("Gate:1 Door:1 ~Door"));
}

TEST("Connections may come and go while a signal is emitted") {
	Gate *gate = make_gate();
	// Makes a listener that notes its name and how many arguments it was given.
	const auto hear = [](const char *name) {
		return callable([name](const Array &args) {
			heard.push_back(vformat("%s%d", name, args.size()));
			return Variant();
		});
	};
	const Callable plain = hear("plain");
	const Callable late = hear("late");
	Callable again;
	// Captures the variable by reference, so that when it is called it finds itself there and can
	// connect again.
	again = callable([&](const Array &) {
		heard.push_back("again");
		gate->connect("opened", again, Object::CONNECT_ONE_SHOT);
		return Variant();
	});
	const Callable restless = callable([&](const Array &) {
		heard.push_back("restless");
		gate->disconnect("opened", restless);
		gate->connect("opened", late);
		return Variant();
	});
	gate->connect("opened", again, Object::CONNECT_ONE_SHOT);
	gate->connect("opened", restless);
	gate->connect("opened", plain);
	gate->connect("opened", hear("source"), Object::CONNECT_APPEND_SOURCE_OBJECT);
	gate->emit_signal("opened", "Ann", 2);
	// An emission calls those who were connected when it began. again has connected itself anew
	// and restless has swapped itself for late, but neither change shows until the next emission,
	// where both stand at the end. source counts 3 arguments because the gate is appended.
	CHECK_EQ(take_heard(), String("again restless plain2 source3"));
	gate->emit_signal("opened", "Ann", 2);
	CHECK_EQ(take_heard(), String("plain2 source3 again late2"));

	gate->set_block_signals(true);
	gate->emit_signal("opened", "Ann", 2);
	gate->set_block_signals(false);
	CHECK_EQ(take_heard(), String());

	// Whoever emits may be freed by who hears it.
	gate->connect("opened", callable([&](const Array &) {
		memdelete(gate);
		return Variant();
	}));
	// Connected behind the listener that deletes the gate, and still called after the gate has
	// gone.
	gate->connect("opened", hear("last"));
	gate->emit_signal("opened", "Ann", 2);
	CHECK_EQ(take_heard(), String("plain2 source3 late2 again Gate:1 Door:1 ~Door last2"));
	again = Callable();
}

TEST("A connection is one callable, whatever is bound to it, and ends with its object") {
	Gate *gate = make_gate();
	Gate *other = make_gate();
	Reports reports;
	const Callable open(other, "notification");
	// Bound arguments don't count when callables are compared: after connecting with 5 bound, the
	// plain callable and one with 6 bound both pass as connected, and a second connect is refused.
	CHECK_EQ(gate->connect("opened", open.bind(5)), OK);
	CHECK(gate->is_connected("opened", open) && gate->is_connected("opened", open.bind(6)));
	CHECK_EQ(gate->connect("opened", open), ERR_INVALID_PARAMETER);
	CHECK(reports.take().begins_with("Signal 'opened' is already connected to given callable"));
	CHECK_EQ(gate->connect("closed", open), ERR_INVALID_PARAMETER);
	CHECK(reports.take().begins_with("In Object of type 'Gate': Attempt to connect nonexistent signal 'closed'"));
	gate->disconnect("opened", Callable(other, "get"));
	CHECK(reports.take().begins_with("Attempt to disconnect a nonexistent connection from 'a gate'."));

	CHECK_EQ(gate->get_signal_connection_list("opened").size(), 1);
	CHECK_EQ(other->get_incoming_connections().size(), 1);
	// Deleting the receiver takes the connection off the sender as well.
	memdelete(other);
	CHECK(!gate->has_connections("opened"));

	const Callable counted(gate, "notification");
	for (int i = 0; i < 2; i++) {
		// A counted connection may be made twice without an error, and then takes two disconnects
		// to end.
		CHECK_EQ(gate->connect("opened", counted, Object::CONNECT_REFERENCE_COUNTED), OK);
	}
	gate->disconnect("opened", counted);
	CHECK(gate->is_connected("opened", counted));
	gate->disconnect("opened", counted);
	CHECK(!gate->is_connected("opened", counted));

	gate->add_user_signal("painted", Array::make(Dictionary(PropertyInfo(Variant::COLOR, "colour"))));
	CHECK(gate->has_signal("painted") && gate->has_user_signal("painted") && !gate->has_user_signal("opened"));
	// The object behind open was deleted above, so there is nothing left to connect to.
	CHECK_EQ(gate->connect("painted", open.bind(1).unbind(1)), ERR_INVALID_PARAMETER);
	// opened and painted, and the two that every Object has: script_changed and
	// property_list_changed.
	CHECK_EQ(gate->get_signal_list().size(), 4);
	memdelete(gate);
	reports.take();
}

TEST("What is put off comes in order, and not to those who are gone") {
	Gate *gate = make_gate();
	Gate *gone = make_gate();
	MessageQueue *queue = MessageQueue::get_singleton();
	// Clears out calls left from before, which would otherwise run among those queued here.
	queue->flush();
	gate->call_deferred("notification", 1001);
	gone->call_deferred("notification", 1002);
	gate->set_deferred("width", 9);
	callable([&](const Array &args) {
		heard.push_back(vformat("%s %s", args[0], gate->get_width()));
		gate->call_deferred("notification", 1003);
		return Variant();
	}).call_deferred("wide");
	gate->connect("opened", callable([](const Array &) {
		heard.push_back("opened");
		return Variant();
	}),
			Object::CONNECT_DEFERRED | Object::CONNECT_ONE_SHOT);
	gate->emit_signal("opened", "Ann", 1);
	// Deleted with its call still queued, so 1002 is never heard. The list is cleared next to drop
	// what the deletion itself wrote.
	memdelete(gone);
	heard.clear();
	CHECK_EQ(gate->get_width(), 1.0);
	queue->flush();
	// The order is that of queuing, across calls, property writes and signals: width is already
	// 9.0 when wide runs. 1003 is queued during the flush and still runs in it, at the end.
	CHECK_EQ(take_heard(), String("Door:1001 Gate:1001 wide 9.0 opened Door:1003 Gate:1003"));
	memdelete(gate);

	// What a call was given is gone when the next one comes.
	Ref<RefCounted> parcel = memnew(RefCounted);
	const uint64_t id = parcel->get_instance_id();
	callable([](const Array &) { return Variant(); }).call_deferred(parcel);
	callable([id](const Array &) {
		CHECK(!ObjectDB::get_instance(id));
		return Variant();
	}).call_deferred();
	// From here only the queued call holds the parcel. The second callable finds it gone, so the
	// queue must let go of a call's arguments before it starts the next.
	parcel.unref();
	queue->flush();
}

TEST("Metadata keeps what it is given, under names") {
	Gate *gate = make_gate();
	Reports reports;
	Dictionary shared;
	gate->set_meta("notes", shared);
	// Added after the dictionary was stored, yet seen through the metadata, which holds the same
	// dictionary and not a copy.
	shared["a"] = 1;
	CHECK_EQ(Dictionary(gate->get_meta("notes")).size(), 1);
	// A default, if given, is returned without a report; without one, a missing name gives null
	// and an error.
	CHECK_EQ(gate->get_meta("none", 3), Variant(3));
	CHECK_EQ(reports.take(), String());
	CHECK_EQ(gate->get_meta("none"), Variant());
	CHECK_EQ(reports.take(), String("The object does not have any 'meta' values with the key 'none'."));
	gate->set_meta("not a name", 1);
	CHECK_EQ(reports.take(), String("Invalid metadata identifier: 'not a name'."));
	// Setting null removes the entry, and removing it once more does no harm.
	gate->set_meta("notes", Variant());
	gate->remove_meta("notes");
	CHECK(!gate->has_meta("notes") && gate->get_meta_list().is_empty());
	memdelete(gate);
}

TEST("References count from any thread, and a number is never used twice") {
	const Ref<Resource> shared = memnew(Resource);
	const uint64_t id = shared->get_instance_id();
	std::atomic<int> found{ 0 };
	std::atomic<bool> twice{ false };
	std::vector<std::thread> threads;
	for (int i = 0; i < 4; i++) {
		threads.emplace_back([&] {
			uint64_t last = 0;
			for (int round = 0; round < 2000; round++) {
				// Each round takes and drops a reference to the shared object while the other
				// threads do the same. A lost count would free it early or leave the final count
				// off 1.
				const Ref<Resource> copy = shared;
				found += ObjectDB::get_instance(id) == copy.ptr();
				const Ref<RefCounted> mine = memnew(RefCounted);
				// The object of the round before has been freed, so its number must neither come
				// back nor lead to an object. The first round asks for 0, which finds none.
				twice = twice || mine->get_instance_id() == last || ObjectDB::get_instance(last);
				last = mine->get_instance_id();
			}
		});
	}
	for (std::thread &thread : threads) {
		// The threads use local variables by reference, so they must end before the totals are
		// read: 4 times 2000 is 8000.
		thread.join();
	}
	CHECK_EQ(found.load(), 8000);
	CHECK(!twice);
	CHECK_EQ(shared->get_reference_count(), 1);
	// Going through Object makes the cast depend on what the object really is, not on its static
	// type.
	CHECK(Object::cast_to<Resource>(static_cast<Object *>(shared.ptr())));
	CHECK(!Object::cast_to<Door>(static_cast<Object *>(shared.ptr())));
}

TEST("The class database answers for classes by name") {
	// Makes sure both classes are registered, as the answers below depend on it.
	memdelete(make_gate());
	Object *db = ClassDBSingleton::get_singleton();
	const struct {
		const char *method;
		Array arguments;
		Variant answer;
	} cases[] = {
		{ "class_exists", Array::make("Gate"), true },
		{ "class_exists", Array::make("gate"), false },
		{ "get_parent_class", Array::make("Gate"), StringName("Door") },
		{ "get_parent_class", Array::make("Object"), StringName() },
		{ "get_inheriters_from_class", Array::make("Door"), PackedStringArray({ "Gate" }) },
		{ "is_parent_class", Array::make("Gate", "Gate"), true },
		{ "is_parent_class", Array::make("Door", "Gate"), false },
		{ "can_instantiate", Array::make("Script"), false },
		{ "can_instantiate", Array::make("ProjectSettings"), false },
		{ "class_get_api_type", Array::make("Gate"), ClassDB::API_CORE },
		{ "class_get_property_getter", Array::make("Gate", "width"), StringName("get_width") },
		{ "class_get_property_getter", Array::make("Gate", "hidden"), StringName() },
		{ "class_get_property_default_value", Array::make("Gate", "state"), 0 },
		{ "class_get_enum_list", Array::make("Gate"), PackedStringArray({ "State", "ConnectFlags" }) },
		{ "class_get_enum_constants", Array::make("Door", "State"), PackedStringArray({ "OPEN", "CLOSED" }) },
	};
	// is_parent_class asks whether the first class is the second or derives from it, so Gate with
	// Gate is true and Door with Gate false. hidden has no getter, since it was never registered
	// as a property.
	for (const auto &entry : cases) {
		CHECK_EQ(db->callv(entry.method, entry.arguments), entry.answer);
	}

	const Array methods = db->call("class_get_method_list", "Door", true);
	// The list follows the order of binding: setters and getters for width, place, state and
	// corner fill 0 to 7, then come open at 8 and count at 9. A method bound ahead of them shifts
	// these numbers.
	const Dictionary open = methods[8];
	const Dictionary key = Array(open["args"])[2];
	CHECK_EQ(open["name"], Variant("open"));
	CHECK_EQ(open["default_args"], Variant(Array::make(2, Variant())));
	CHECK_EQ(Dictionary(open["return"])["type"], Variant(Variant::STRING));
	CHECK_EQ(key["name"], Variant("key"));
	CHECK_EQ(key["class_name"], Variant(StringName("Resource")));
	CHECK_EQ(Dictionary(methods[9])["flags"], Variant(METHOD_FLAG_NORMAL | METHOD_FLAG_STATIC));
	// Entry 4 is set_state, whose argument carries the enum's name with a dot and the flag that
	// marks it as an enum.
	const Dictionary state = Array(Dictionary(methods[4])["args"])[0];
	CHECK_EQ(state["class_name"], Variant(StringName("Door.State")));
	CHECK_EQ(state["usage"], Variant(PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_CLASS_IS_ENUM));

	const Variant made = db->call("instantiate", "Resource");
	CHECK(Object::cast_to<Resource>(made.get_validated_object()));
}
