/*
 * Builds state machine designs from short nested lists and puts running machines into the scene
 * tree. Classes are created by name and set through properties, so a test needs none of their
 * headers. Variables, actions and transitions go into states, states into a design, and a design
 * into a machine, which starts once in_tree() adds it. doing() goes the whole way for a single
 * action.
 */
#pragma once

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <utility>
#include <vector>

// Designs and machines for tests, made through the same interface that scripts use.
namespace test {

using Properties = std::vector<std::pair<const char *, godot::Variant>>;

// Sets the properties in the order given and returns the same object, so that calls can be nested.
inline godot::Object *with(godot::Object *p_object, const Properties &p_properties) {
	for (const auto &[name, value] : p_properties) {
		p_object->set(name, value);
	}
	return p_object;
}

// Of two entries with the same key, the later one stays.
inline godot::Dictionary dictionary(std::initializer_list<std::pair<godot::Variant, godot::Variant>> p_entries) {
	godot::Dictionary made;
	for (const auto &[key, value] : p_entries) {
		made[key] = value;
	}
	return made;
}

inline godot::Ref<godot::Resource> resource(const char *p_class, const Properties &p_properties = {}) {
	// The class has to be registered: the properties are set without a look at whether anything
	// was made.
	const godot::Ref<godot::Resource> made = godot::ClassDBSingleton::get_singleton()->instantiate(p_class);
	with(made.ptr(), p_properties);
	return made;
}

// The node has no parent yet, so the caller has to add it to one or free it.
inline godot::Node *node(const char *p_class, const char *p_name, const Properties &p_properties = {}) {
	godot::Object *made = godot::ClassDBSingleton::get_singleton()->instantiate(p_class);
	godot::Node *node = godot::Object::cast_to<godot::Node>(with(made, p_properties));
	node->set_name(p_name);
	return node;
}

struct Way {
	const char *event;
	const char *to_state;
	const char *store_data_in = "";
};

// state("Closed", { { "opened", "Open" } })
inline godot::Ref<godot::Resource> state(
		const char *p_name, std::initializer_list<Way> p_ways = {}, const Properties &p_properties = {}) {
	godot::Array transitions;
	for (const Way &way : p_ways) {
		transitions.push_back(resource("TWMachineTransition",
				{ { "event", way.event }, { "to_state", way.to_state }, { "store_data_in", way.store_data_in } }));
	}
	const godot::Ref<godot::Resource> made = resource("TWMachineState", p_properties);
	// Set after p_properties, so the name and the ways win over entries of the same name in there.
	made->set("state_name", p_name);
	made->set("transitions", transitions);
	return made;
}

inline godot::Ref<godot::Resource> variable(
		const char *p_name, const godot::Variant &p_value, const Properties &p_properties = {}) {
	const godot::Ref<godot::Resource> made =
			resource("TWMachineVariable", { { "name", p_name }, { "default_value", p_value } });
	// Here the extra properties come last and can replace even the default value.
	with(made.ptr(), p_properties);
	return made;
}

// It starts in its first state.
inline godot::Ref<godot::Resource> design(const godot::Array &p_states, const Properties &p_properties = {}) {
	const godot::Ref<godot::Resource> made = resource("TWMachineTemplate", p_properties);
	made->set("states", p_states);
	// The very resource that is first in the list, not its name, so there has to be at least one
	// state.
	made->set("initial_state", p_states[0]);
	return made;
}

inline godot::SceneTree *tree() {
	return godot::Object::cast_to<godot::SceneTree>(godot::Engine::get_singleton()->get_main_loop());
}

// In the tree, so it has started.
template <typename N>
N *in_tree(N *p_node, godot::Node *p_parent = nullptr) {
	(p_parent ? p_parent : tree()->get_root())->add_child(p_node);
	return p_node;
}

// Not in the tree yet, which leaves time to connect signals before it starts.
inline godot::Node *machine(const godot::Ref<godot::Resource> &p_design, const char *p_name = "Machine") {
	return node("TWMachine", p_name, { { "template", p_design } });
}

// A running machine whose only state does this one thing. Its variables start with what is given.
inline godot::Node *doing(const char *p_action, const Properties &p_settings, const Properties &p_variables = {},
		godot::Node *p_parent = nullptr) {
	// Each pair is a variable's name and its default value here, not a property of the machine.
	godot::Array variables;
	for (const auto &[name, value] : p_variables) {
		variables.push_back(variable(name, value));
	}
	const godot::Array actions = godot::Array::make(resource(p_action, p_settings));
	const godot::Array states = godot::Array::make(state("Only", {}, { { "actions", actions } }));
	// Without a parent it hangs below the root window.
	return in_tree(machine(design(states, { { "variables", variables } })), p_parent);
}

inline godot::Variant value_in(godot::Object *p_machine, const char *p_variable) {
	return p_machine->call("get_value", p_variable);
}

// Empty when the machine has no current state.
inline godot::String state_of(godot::Object *p_machine) {
	const godot::Ref<godot::Resource> state = p_machine->get("current_state");
	return state.is_valid() ? godot::String(state->get("state_name")) : godot::String();
}

} // namespace test
