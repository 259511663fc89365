/*
 * Finds the data record that a machine's step works on and reads fields from it. record() looks in
 * one of three places and warns when it finds none; its result is then handed to read(), which
 * warns about a missing field instead.
 */
#include <godot_cpp/classes/node.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

enum From : int64_t { A_DATA_FILE, A_VARIABLE, DATA_ON_A_NODE };

void warn(Node *p_machine, int64_t p_index, const String &p_title, const String &p_what) {
	Scripts::load("res://addons/tarnwick/runtime/tarnwick_warnings.gd")
			->call("once", p_machine, p_index, vformat("%s on %s%s", p_title, p_machine->get_name(), p_what));
}

// Anything with a has_field method counts as a record, whatever its class; null stays null.
Object *if_record(Object *p_object) {
	return p_object && p_object->has_method("has_field") ? p_object : nullptr;
}

// The node itself goes before its children, and the first child that fits wins. Deeper descendants
// aren't searched.
Object *record_on(Node *p_node) {
	Object *record = if_record(p_node);
	for (int32_t i = 0; p_node && !record && i < p_node->get_child_count(); i++) {
		record = if_record(p_node->get_child(i));
	}
	return record;
}

} // namespace

static const ScriptFile file(
		"res://addons/tarnwick/runtime/tarnwick_data.gd", "TWDataReach", [](ScriptBuilder &script) {
			script.constant("From",
					Dictionary{ { "A_DATA_FILE", A_DATA_FILE }, { "A_VARIABLE", A_VARIABLE },
							{ "DATA_ON_A_NODE", DATA_ON_A_NODE } });
			script.static_method(D_METHOD("definition_of", "record"),
					[](Object *record) { return record ? record->get("definition") : Variant(); });
			script.static_method(
					D_METHOD("record", "machine", "index", "title", "from", "data", "data_variable", "node_path"),
					[](Node *machine, int64_t index, const String &title, int64_t from, Object *data,
							const StringName &variable, const NodePath &path) {
						Object *record = nullptr;
						// Each branch sets its own ending for the warning, which is used only if
						// no record turns up.
						const char *wrong = nullptr;
						if (from == A_DATA_FILE) {
							record = if_record(data);
							wrong = " has no Data picked";
						} else if (from == A_VARIABLE) {
							record = if_record(machine->call("get_value", variable).get_validated_object());
							wrong = ": its variable holds no Data record";
						} else {
							// An empty path means the node that the machine drives. Any value of
							// from other than the first two ends up here.
							const Variant node =
									path.is_empty() ? machine->get("target") : machine->call("node_at", path);
							record = record_on(Object::cast_to<Node>(node.get_validated_object()));
							wrong = ": the node has no Data node under it";
						}
						if (!record) {
							warn(machine, index, title, vformat("%s, so there is nothing to read or change.", wrong));
						}
						return Variant(record);
					});
			script.static_method(D_METHOD("read", "machine", "index", "title", "record", "field"),
					[](Node *machine, int64_t index, const String &title, Object *record, const String &field) {
						if (record && record->call("has_field", field)) {
							return record->call("get_field", field);
						}
						// A null record gives Nil without a word, as record() is where that is
						// warned about.
						if (record) {
							warn(machine, index, title,
									field.is_empty() ? String(" has no field picked.")
													 : vformat(": the record has no field called %s.", field));
						}
						return Variant();
					});
		});
