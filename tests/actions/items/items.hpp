/*
 * Builds the items, bags and holders that tests of item actions share, and runs one action on a
 * node to gather what came of it. Items and stat changes are resources made through scripted(),
 * while bag() and Holder put nodes into the tree. act() gives the node a machine of its own for a
 * single action, listens to it from before it enters the tree, and frees it once events and
 * variables are copied into an Outcome. pickup_scene() and level() make the scenes that a test may
 * need around that.
 */
#pragma once

#include "support/callables.hpp"
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <memory>

// Items, those who hold them, and what comes of one action.
namespace test {
inline namespace items_helpers {

using Item = godot::Ref<godot::Resource>;

inline godot::Ref<godot::Resource> addon_script(const char *p_name) {
	return godot::ResourceLoader::get_singleton()->load(godot::vformat("res://addons/tarnwick/runtime/%s.gd", p_name));
}

// The script goes on first, because settings such as `stat` or `amount` are no properties of a
// plain Resource.
inline godot::Ref<godot::Resource> scripted(const char *p_script, const Properties &p_properties) {
	const godot::Ref<godot::Resource> made = resource("Resource", { { "script", addon_script(p_script) } });
	with(made.ptr(), p_properties);
	return made;
}

// The name is set last, so it wins over a `display_name` among the properties.
inline Item item(const char *p_name, const Properties &p_properties = {}) {
	const Item made = scripted("item", p_properties);
	made->set("display_name", p_name);
	return made;
}

inline godot::Ref<godot::Resource> change(const char *p_stat, double p_amount) {
	return scripted("stat_change", { { "stat", p_stat }, { "amount", p_amount } });
}

// The slot `hand` and the stat `damage` have to match the names that Holder gives its Worn bag and
// its machine.
inline Item weapon(const char *p_name, double p_adds) {
	return item(p_name,
			{ { "equips_to", "hand" }, { "stack_size", 1 },
					{ "changes", godot::Array::make(change("damage", p_adds)) } });
}

inline godot::Node *bag(godot::Node *p_owner, int p_slots = 0, const char *p_name = "Pack") {
	return in_tree(node("Node", p_name, { { "script", addon_script("bag") }, { "slots", p_slots } }), p_owner);
}

// "3 Arrow, 1 Sword"
inline godot::String contents_of(godot::Object *p_bag) {
	// Stacks keep the order of `held` and are not merged, so two stacks of arrows give two
	// entries. An empty bag gives an empty string.
	godot::PackedStringArray stacks;
	for (const Item stack : godot::Array(p_bag->get("held"))) {
		stacks.push_back(godot::vformat("%d %s", stack->get("how_many"), Item(stack->get("item"))->call("shown_name")));
	}
	return godot::String(", ").join(stacks);
}

// Somebody who carries things and wears them, and has a machine with the stat `damage`.
struct Holder {
	// Members are initialised in the order of these declarations, and the bags are built with
	// `body`, so it has to stay first. The tree owns the nodes; the struct only points at them,
	// and freeing the body leaves the other pointers dangling.
	godot::Node *body;
	godot::Node *pack;
	godot::Node *worn;
	godot::Node *stats;

	explicit Holder(
			const char *p_name, int p_slots = 0, const char *p_class = "Node2D", godot::Node *p_parent = nullptr) :
			body(in_tree(node(p_class, p_name), p_parent)), pack(bag(body, p_slots)), worn(bag(body, 0, "Worn")) {
		worn->set("slot_names", godot::TypedArray<godot::StringName>(godot::Array::make("hand", "head")));
		const godot::Array variables = godot::Array::make(variable("damage", 1.0));
		stats = in_tree(machine(design(godot::Array::make(state("Idle")), { { "variables", variables } })), body);
	}

	void carry(const Item &p_item, int p_how_many = 1) const { pack->call("add", p_item, p_how_many); }
	godot::String carried() const { return contents_of(pack); }
	double damage() const { return value_in(stats, "damage"); }
};

struct Outcome {
	// "dropped Sword, dropped 5": each with its data.
	godot::String events;
	godot::Dictionary values;
};

// Has a second machine on the node do one thing. Each event that the kind has is named after its setting. `hear` is
// called with every one as it is sent.
inline Outcome act(godot::Node *p_owner, const char *p_kind, const Properties &p_settings,
		const Properties &p_variables = {}, const std::function<void(godot::Node *machine)> &p_hear = nullptr) {
	using namespace godot;
	const Ref<Resource> action = resource(p_kind);
	for (const Dictionary property : action->get_property_list()) {
		if (const String name = property["name"]; name.ends_with("_event")) {
			action->set(name, name.trim_suffix("_event"));
		}
	}
	// Taken from the machine, which ends up as a child of p_owner.
	action->set("on_path", NodePath(".."));
	// Comes after the defaults above, so that a test can rename an event or point the action
	// elsewhere.
	with(action.ptr(), p_settings);
	Array variables;
	for (const auto &[name, value] : p_variables) {
		variables.push_back(variable(name, value));
	}
	const Array states =
			Array::make(state("Only", { { "leave", "Left" } }, { { "actions", Array::make(action) } }), state("Left"));
	Node *doer = machine(design(states, { { "variables", variables } }), "Doer");
	PackedStringArray events;
	// Connected before the machine enters the tree, since the action runs on entering. The
	// captured locals outlive the connection, because the machine is freed before the return. Data
	// that is no resource leaves `carried` null and is printed as it is: 5 gives "dropped 5".
	doer->connect("event_sent", callable([&](const Array &event) {
		if (const String name = event[0]; name != "FINISHED" && name != "leave") {
			const Item carried = event[1];
			const Variant data = carried.is_valid() ? carried->call("shown_name") : event[1];
			events.push_back(data.get_type() == Variant::NIL ? name : vformat("%s %s", name, data));
			if (p_hear) {
				p_hear(doer);
			}
		}
		return Variant();
	}));
	in_tree(doer, p_owner);
	// No frame is played here, so an action that needs time fails this check.
	CHECK(state_of(doer) == "Left" || bool(doer->call("is_finished", 0)));
	const Outcome outcome = { String(", ").join(events), Dictionary(doer->get("values")).duplicate() };
	memdelete(doer);
	return outcome;
}

// A pickup with an Inventory of so many slots, and without one for less than 0.
inline godot::Ref<godot::PackedScene> pickup_scene(int p_slots, const char *p_class = "Node2D") {
	godot::Node *root = node(p_class, "Pickup");
	if (p_slots >= 0) {
		// Packing keeps only the nodes that the root owns; without an owner the bag would be left
		// out of the scene.
		bag(root, p_slots)->set_owner(root);
	}
	godot::Ref<godot::PackedScene> scene;
	scene.instantiate();
	scene->pack(root);
	memdelete(root);
	return scene;
}

// An empty scene that is being played.
inline godot::Node *level() {
	godot::Node *scene = in_tree(node("Node", "Level"));
	// The tree takes only a child of its root window as the current scene, so the node has to be
	// added first.
	tree()->set_current_scene(scene);
	return scene;
}

} // namespace items_helpers
} // namespace test
