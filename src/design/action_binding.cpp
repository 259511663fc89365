/*
 * Makes the action's C++ side callable from scripts as the class is registered. _bind_methods
 * binds the properties, then runs one list of operations through three macros, so that a single
 * entry yields the hook, the operation and its default. Three helpers then add static functions,
 * which need no action at hand: questions about kinds and settings, values read by way of a
 * machine, and wording for captions. The quoted names are what scripts call, so changing one
 * breaks the scripts that use it, whatever the C++ function is called.
 */
#include "action.hpp"

#include "base/places.hpp"
#include "base/property_records.hpp"
#include "base/values.hpp"
#include "editor/caption.hpp"
#include "editor/inspector.hpp"
#include "editor/names_used.hpp"
#include "hooks.hpp"
#include "kind/readers.hpp"
#include "kind/results.hpp"
#include "kind/wording.hpp"
#include "twins.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

// Everything that scripts can ask of an action, and of the class itself: the add-on's scripts and those of game makers
// rely on these names.

// Each is bound three times: as the hook that a script may have, as the operation, and as its default.
#define EACH_OPERATION(m_bind)                                                                                         \
	m_bind(enter, "m", "index");                                                                                       \
	m_bind(update, "m", "index", "delta");                                                                             \
	m_bind(exit, "m", "index");                                                                                        \
	m_bind(summary);                                                                                                   \
	m_bind(wants_physics);                                                                                             \
	m_bind(uses_run_mode);                                                                                             \
	m_bind(finishes_as_it_starts);                                                                                     \
	m_bind(works_after_finishing);                                                                                     \
	m_bind(needs_every_tick);                                                                                          \
	m_bind(holds_its_state);                                                                                           \
	m_bind(repeats);                                                                                                   \
	m_bind(variables_to_watch);                                                                                        \
	m_bind(variables_read);                                                                                            \
	m_bind(variables_written);                                                                                         \
	m_bind(events_sent);                                                                                               \
	m_bind(optional_names);                                                                                            \
	m_bind(suit_2d);                                                                                                   \
	m_bind(read_variables, "m");                                                                                       \
	m_bind(live_words, "m")

// Static here and defined below without the word, yet still private to this file: the first
// declaration settles the linkage.
static void bind_wording();
static void bind_readers();
static void bind_kind_questions();

// Lets a free function be called on the class itself. It has no room for default values, so the
// two functions that have one go to ClassDB directly.
template <typename F, typename... Args>
static void bind_static(const char *name, F function, const Args &...arguments) {
	ClassDB::bind_static_method("TWMachineAction", D_METHOD(name, arguments...), function);
}

void TWMachineAction::_bind_methods() {
	bind_static("doc_of", &doc_of, "class_name", "setting");
	TW_BIND(validate_setting, "property");

	BIND_ENUM_CONSTANT(ONCE);
	BIND_ENUM_CONSTANT(EVERY_FRAME);

	// The hint's words stand in the order of RunMode, so that Once stores 0 and Every Frame 1. A
	// new mode has to be added to both, in the same place.
	TW_BIND_STORED_AS("mode", run_mode, PROPERTY_HINT_ENUM, "Once,Every Frame");
	TW_BIND_STORED_AS("seconds", update_interval, PROPERTY_HINT_RANGE, "0,10,0.001,or_greater,suffix:s,hide_slider");
	TW_BIND_STORED_AS("wait", wait_for_previous);
	TW_BIND_STORED(disabled);
	TW_BIND_STORED_AS("name", display_name);
	TW_BIND_STORED_AS("named", from_variables, PROPERTY_HINT_DICTIONARY_TYPE, "StringName;StringName");
	// Bound before the property below, which names it as its getter: ClassDB looks for it when the
	// property is added.
	TW_BIND(get_typed_in);
	// The empty setter makes it read-only, and PROPERTY_USAGE_NONE keeps it out of both the
	// inspector and saved files.
	ADD_PROPERTY(PropertyInfo(Variant::DICTIONARY, "_typed_in", PROPERTY_HINT_DICTIONARY_TYPE, "StringName;Variant",
						 PROPERTY_USAGE_NONE),
			"", "get_typed_in");

#define BIND_HOOK(m_name, ...) TW_BIND_HOOK(_##m_name, ##__VA_ARGS__)
// The name for scripts is taken from the C++ name, so renaming a method renames it for scripts
// too. For summary the three macros give _summary, summary and summary_default.
#define BIND(m_name, ...) ClassDB::bind_method(D_METHOD(#m_name, ##__VA_ARGS__), &TWMachineAction::m_name)
#define BIND_DEFAULT(m_name, ...) BIND(m_name##_default, ##__VA_ARGS__)
	EACH_OPERATION(BIND_HOOK);
	EACH_OPERATION(BIND);
	// These three have no hook of their own: has_enter looks whether _enter is overridden, so a
	// script answers by having that method.
	BIND(has_enter);
	BIND(has_update);
	BIND(has_exit);
	BIND(begins_anew, "machine");
	// A script's hook can call the default and add to what the kind does.
	EACH_OPERATION(BIND_DEFAULT);
	BIND(is_typed_in, "setting");
	BIND(shown_summary);
	BIND(variables_used);

	bind_kind_questions();
	bind_readers();
	bind_wording();
}

void bind_kind_questions() {
	using Kind = const Ref<Script> &;
	bind_static("kind_of", &kind_of, "object");
	bind_static("kind_name", &kind_name, "object");
	// The quoted name and the C++ name need not match, as here. To find the scripts that call a
	// function, search for the quoted one.
	bind_static("_is_a_base", &is_base_script, "script");
	bind_static("is_plumbing", &is_plumbing, "property");
	bind_static("the_machines_own", &the_machines_own);
	bind_static("_starting_run_mode", &starting_run_mode, "script");

	// The next functions come in pairs: one takes a script, and the one ending in _of takes an
	// object and finds its kind first. The plus turns the lambda into a plain function pointer,
	// from which the binding can work out the argument types.
	bind_static(
			"can_be_read_from_a_variable", +[](Kind script) { return readable_settings(script); }, "script");
	bind_static(
			"can_be_read_from_a_variable_of", +[](const Object *object) { return readable_settings(kind_of(object)); },
			"object");
	bind_static(
			"twin_settings", +[](Kind script) { return twin_settings(script); }, "script");
	bind_static(
			"twin_settings_of", +[](const Object *object) { return twin_settings(kind_of(object)); }, "object");
	bind_static(
			"setting_behind", +[](Kind script, const StringName &property) { return setting_behind(script, property); },
			"script", "property");
	bind_static(
			"setting_behind_of",
			+[](const Object *object, const StringName &property) { return setting_behind(kind_of(object), property); },
			"object", "property");

	bind_static("naming_settings", &naming_settings, "object");
	bind_static("shown_settings", &shown_settings, "object", "settings");
	bind_static("names_held_in", &names_held_in, "object", "settings");

	bind_static(
			"pixels_per_metre", +[] { return pixels_per_metre; });
	bind_static("starts_in_2d", &starts_in_2d);
	bind_static("suit_settings_2d", &suit_settings_2d, "object");
	// The state is set without naming an object, so it is one for all actions. The inspector's
	// rules ask shown_on_2d_known before they hide a setting on the strength of it.
	bind_static("set_shown_on_2d", &set_shown_on_2d, "state");
	bind_static("get_shown_on_2d", &get_shown_on_2d);
	bind_static("shown_on_2d", &shown_on_2d, "object");
	bind_static("shown_on_2d_known", &shown_on_2d_known);
	bind_static("hide_from_panels", &hide_from_panels, "property");
	bind_static("holds_any_type", &holds_any_type, "script", "setting");
	bind_static("show_as_any_type", &show_as_any_type, "property");
}

void bind_readers() {
	// Functions that take the machine are bound through a wrapper, here and in the wording below,
	// and so are those that work on the places of nodes. Functions of plain values are bound as
	// they are.
	bind_static("value_of", for_machine_node<value_of>, "m", "literal", "variable");
	bind_static("number_of", for_machine_node<number_of>, "m", "literal", "variable");
	bind_static("_no_such_variable", for_machine_node<say_no_such_variable>, "m", "variable");
	bind_static("keep_whole", for_machine_node<keep_whole>, "m", "variable", "answer");
	bind_static("node_of", for_machine_node<node_of>, "m", "path");
	bind_static("item_in", for_machine_node<item_in>, "m", "variable");
	bind_static("path_to", for_machine_node<path_to>, "m", "held");
	bind_static("read_variables_into", for_machine_node<read_variables_into>, "object", "named", "typed_in", "m");
	bind_static("can_fit", &can_fit, "typed_in", "held");
	bind_static("fitted_to", &fitted_to, "typed_in", "held");
	// The values change places here: held comes before typed_in, while can_fit and fitted_to take
	// typed_in first. The machine comes last, not first as in value_of.
	bind_static("_say_it_cannot_fit", &Narrowed<Node, TWMachine, say_it_cannot_fit>::call, "object", "setting",
			"variable", "held", "typed_in", "m");

	bind_static("is_list", &is_list, "value");
	bind_static("as_number", &as_number, "value");
	bind_static("as_truth", &as_truth, "value");
	// has_changed compares by this too, so a script that uses it agrees with that condition on
	// which values differ.
	bind_static("same_value", &same_value, "a", "b");
	bind_static("position_of", for_nodes<position_of>, "node");
	bind_static("has_a_place", for_nodes<has_a_place>, "node");
	bind_static("set_position_of", for_nodes<set_position_of>, "node", "place");
	bind_static("is_2d", for_nodes<is_2d>, "node");
	bind_static("as_vector3", &as_vector3, "value");
	bind_static("as_vector2", &as_vector2, "value");
	bind_static("distance_between", for_nodes<distance_between>, "a", "b");
}

void bind_wording() {
	bind_static("said", &said, "value");
	bind_static("number", &number, "value");
	bind_static("text_of", &text_of, "value");
	bind_static("shown_as", &shown_as, "value", "how");
	// The default belongs to the last argument: called with line, m and target alone, fill_in gets
	// an empty dictionary for also.
	ClassDB::bind_static_method("TWMachineAction", D_METHOD("fill_in", "line", "m", "target", "also"),
			for_machine_node<fill_in>, Dictionary());
	bind_static("names_in", &names_in, "words");
	bind_static("not_picked", &not_picked);
	bind_static("no_node", &no_node);
	bind_static("no_place_words", &no_place_words, "node", "setting");
	// With a path alone, otherwise is "Self".
	ClassDB::bind_static_method(
			"TWMachineAction", D_METHOD("name_in_line", "path", "otherwise"), &name_in_line, "Self");
	bind_static("property_in_line", &property_in_line, "property");
	bind_static("kind_in_words", &kind_in_words, "value");

	bind_static("shown_line", &shown_line, "object");
	bind_static("summary_with_variables", &summary_with_variables, "object", "said");
	bind_static("has_a_hole", &has_a_hole, "line");
	bind_static("variables_behind", &variables_behind, "object");
	bind_static("_line_marked", &line_marked, "object", "setting", "number");
	// This and the next two take the same three arguments in the same order.
	bind_static("_yes_or_no_that_changed", &yes_or_no_that_changed, "said", "marked", "name");
	bind_static("_part_that_changed", &part_that_changed, "said", "marked", "name");
	bind_static("_swap_the_part_that_changed", &swap_the_part_that_changed, "said", "marked", "name");
	bind_static("_choices_of", &choices_of, "object", "setting");
	bind_static("_marker_for", &marker_for, "like", "number");
	bind_static("_marker_named", &marker_named, "line", "number", "name");
	bind_static("_has_setting", &has_setting, "object", "setting");
}
