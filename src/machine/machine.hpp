#pragma once

#include "base/known_paths.hpp"
#include "design/template.hpp"
#include "machine_base.hpp"
#include "scene_registry.hpp"

namespace godot {

class InputEvent;

// Methods take and give it as a plain Dictionary: Godot 4.6 complains of a script that names one with this type.
using ValuesByName = TypedDictionary<StringName, Variant>;

// Made when somebody first asks for it: there can be ten thousand machines, and few have values of their own.
class RareValues {
public:
	bool is_empty() const { return !values || values->is_empty(); }
	void set(const Dictionary &p_values) { values = std::make_unique<ValuesByName>(p_values); }
	ValuesByName &get() {
		if (!values) {
			values = std::make_unique<ValuesByName>();
		}
		return *values;
	}

private:
	std::unique_ptr<ValuesByName> values;
};

// The node that game makers add: it ties a running design to the scene it stands in.
class TWMachine : public TWMachineBase {
	GDCLASS(TWMachine, TWMachineBase)

	// Where the node that the machine drives is; empty for the parent.
	TW_STORED(NodePath, target_path)
	TW_STORED(bool, autostart, true)
	// Taken from the design at every start. A machine without a design runs on what is set here.
	TW_STORED(Ref<TWMachineState>, initial_state)

public:
	enum { LOOP_INCREMENT_LIMIT = 50 };

	void set_template(const Ref<TWMachineTemplate> &p_template) {
		design = p_template;
		has_first_values = false;
	}
	Ref<TWMachineTemplate> get_template() const { return design; }
	void set_states(const TypedArray<TWMachineState> &p_states) { states = p_states; }
	TypedArray<TWMachineState> get_states();
	void set_variables(const TypedArray<TWMachineVariable> &p_variables) {
		variables = p_variables;
		has_first_values = false;
	}
	TypedArray<TWMachineVariable> get_variables();
	// What this node starts with in place of the design's values: typed in by the game maker, or given by code.
	void set_starting_values(const Dictionary &p_values) {
		starting_values.set(p_values);
		has_first_values = false;
	}
	Dictionary get_starting_values() { return starting_values.get(); }
	void set_handed_values(const Dictionary &p_values) {
		handed_values.set(p_values);
		has_first_values = false;
	}
	Dictionary get_handed_values() { return handed_values.get(); }
	void set_physics_tick(bool p_on);
	bool get_physics_tick() const { return physics_tick; }
	void set_debug_log(bool p_on);
	bool get_debug_log() const { return debug_log; }
	void set_values(const Dictionary &p_table);
	// Read-only while the machine runs.
	Dictionary get_values() const;
	void set_target(Node *p_target);
	Node *get_target() const { return parent_target ? parent_target : look_up_target(); }

	void start() override;
	bool is_about_to_start() const override;
	void once_started(const Callable &p_then) override;
	void give_first_values() override;
	Array all_states() override;
	Node *node_at(const NodePath &p_path) const;
	// To the machines of every node in a group.
	void broadcast_event(const StringName &p_group, const StringName &p_event, const Variant &p_data = Variant());

	// The machine of the node itself, then of the nodes above it as far as the window.
	static TWMachine *machine_of(Node *p_node);
	static TWMachine *machine_of_or_above(Node *p_node);
	// All that hear what the node is told. A machine is told alone.
	static Machines machines_of(Node *p_node);
	static Machines machines_of_or_above(Node *p_node);
	// Gives the node another parent while the machines that drive it, or a node inside it, run on.
	static void move_node(Node *p_node, Node *p_parent, bool p_keep_global_transform = true);

	static TypedArray<TWMachine> machines_in_the_scene();
	static int64_t machines_running();

	// Values that machines share under one name, and that outlive the scene.
	static Variant global_value(const StringName &p_name, const Variant &p_fallback = Variant());
	static void set_global_value(const StringName &p_name, const Variant &p_value);
	static TypedArray<StringName> global_names();
	// To what they were when the scene began, for machines that start from now on.
	static void put_globals_back(const TypedArray<StringName> &p_keep = TypedArray<StringName>());
	static Dictionary _core_global_values();
	bool is_global_value(const StringName &p_name) const {
		return shares_from && !shares_from->shares.is_empty() && shares_from->shares.has(p_name);
	}

	// The variable's kind of value.
	bool holds_whole(const StringName &p_name) const;
	static bool same_kind(const Variant &p_value, const Variant &p_was);
	static Variant _fit_to(const Variant &p_now, const Variant &p_data);
	static Variant _bound_of(const String &p_typed) { return DesignFacts::bound_of(p_typed); }
	static bool _holds_node_in(const Array &p_variables, const StringName &p_name);
	static bool _is_global_in(const Array &p_variables, const StringName &p_name);

	// See ask_the_agent() in toolbox/motion.
	void _ask_the_agent(Node *p_agent, Node *p_body);
	void _on_velocity_computed(const Variant &p_safe, Node *p_body, Node *p_agent);

	// Parts of starting and of joining the scene, which the add-on's scripts also call.
	bool _switched_off() const;
	// The scene that has yet to be as it was saved: nobody begins before that. Null once it is.
	static Node *_waiting_scene();
	static void _wait_with_scene(Node *p_scene);
	void _let_go();
	void _resume();
	void _join_the_scene();
	void _leave_the_scene();
	void _register_globals(const Array &p_design = Array());
	// To the events of its transitions, once one of them was changed.
	void listen_again();
	void _forget_globals();
	void _note_scene_start();
	void _learn_limits();
	void _start_attributes() { start_attributes(LocalVector<StringName>()); }

	void _connect_system_events() override;
	void _disconnect_system_events();
	bool _hear(Object *p_source, const StringName &p_signal, const Callable &p_handler);
	bool _listen_to_system_event(const StringName &p_wanted);
	bool _pickable(Node *p_node);
	void _on_visibility_changed(const StringName &p_wanted);
	void _on_mouse_button(const Ref<InputEvent> &p_event, const StringName &p_wanted);
	void _system_event(const StringName &p_event, const Variant &p_data) { _core_system_event(p_event, p_data); }

	void _report_actions();
	void _report_values() override;

	TWMachine *as_machine_node() override { return this; }
	void _core_on_stopped() override;
	void _core_after_step(double p_step) override;
	void _core_quest_heard(const StringName &p_event) override;
	bool _core_store_event_data(const StringName &p_stored, const Variant &p_data) override;

	TWMachine();

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	void _notification(int p_what);

private:
	struct SystemConnection {
		uint64_t source_id;
		StringName signal;
		Callable handler;
	};

	Ref<TWMachineTemplate> design;
	// The design's own lists while it runs on one. Who asks for them gets a copy.
	TypedArray<TWMachineState> states;
	TypedArray<TWMachineVariable> variables;
	RareValues starting_values;
	RareValues handed_values;
	// Empty while the machine runs: it has a table of its own for them.
	ValuesByName values;
	uint64_t target_id = 0;
	LocalVector<SystemConnection> system_connections;
	// A bit for each mouse button that was pressed on the target.
	uint32_t buttons_down = 0;
	bool physics_tick = false;
	bool debug_log = false;
	bool has_borrowed_lists = false;
	// Autostart is for the first time only.
	bool was_ready = false;
	bool is_being_moved = false;
	// Its variables have their values for the next start.
	bool has_first_values = false;
	// What it brought along from another scene, until it starts.
	std::unique_ptr<Dictionary> carried;
	// What it was told before it came to that.
	Vector<Callable> told_early;
	// Asked to start where its target can't be found yet.
	bool starts_in_tree = false;
	// Stands in a disabled branch.
	bool starts_when_enabled = false;
	mutable KnownPaths known_paths;

	void enter_tree();
	void become_ready();
	void tell_what_waited();
	void leave_tree();
	void find_target();
	bool wants_start() const;
	void take_first_values();
	// As the next start will find it.
	Ref<TWMachineState> start_state() const;
	Node *look_up_target() const;
	void own_lists();
	// Also gives the global variables whose values this machine is the first to have.
	void fill_values(LocalVector<StringName> &r_made_globals);
	void put_in_starting_values();
	void start_attributes(const LocalVector<StringName> &p_made_globals);
	void take_up_global_values();
	// As the next start will find them.
	std::shared_ptr<const DesignFacts> design_facts() const;
	TypedArray<Array> get_system_connections() const;
	Dictionary get_limits() const { return limits_from ? limits_from->limits : TypedDictionary<StringName, Array>(); }
	Dictionary get_limited_by() const {
		return limits_from ? limits_from->limited_by : TypedDictionary<StringName, Array>();
	}
	Dictionary get_shares() const { return shares_from ? shares_from->shares : TypedDictionary<StringName, bool>(); }
};

} // namespace godot
