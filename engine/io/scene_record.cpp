/*
 * Turns a list of node entries into a living tree of nodes. find_places links the paths in entries
 * and connections to entry indices, and instantiate hands the record to a SceneMaker that serves a
 * single run. It goes through the entries in order and keeps `nodes` in step with them, so a
 * stored index leads straight to a node. Properties that hold nodes, the setup of local resources,
 * connections and editable marks wait until the loop is done, since they may need nodes from the
 * end of the list.
 */
#include "scene_record.hpp"

#include "resource_copier.hpp"
#include "stored_value.hpp"

#include <core/containers.hpp>

#include <godot_cpp/classes/instance_placeholder.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/callable.hpp>

namespace godot {

// Joins the parent's path to the name: under "." the node Arm is "Arm", and under "Arm" the node
// Hand is "Arm/Hand". The parent's path is taken as stored, so it must already run from the root
// and have no leading "./".
NodePath SceneRecord::path_of(int p_entry) const {
	const Entry &entry = entries[p_entry];
	if (entry.parent.path.is_empty()) {
		return NodePath(".");
	}
	const String parent = entry.parent.path;
	return NodePath(parent == "." ? String(entry.name) : parent + "/" + String(entry.name));
}

void SceneRecord::find_places() {
	HashMap<String, int> known;
	// The map must be full before anything is looked up, as a place may point to a later entry.
	// Where two entries share a path, the later one wins.
	for (int i = 0; i < int(entries.size()); i++) {
		known[path_of(i)] = i;
	}
	const auto find = [&](Place &r_place) {
		const int *entry = r_place.path.is_empty() ? nullptr : known.getptr(r_place.path);
		// -1 means that no entry has this path, as for a node inside an instanced scene.
		// SceneMaker::find then walks the tree instead.
		r_place.entry = entry ? *entry : -1;
	};
	for (Entry &entry : entries) {
		find(entry.parent);
		find(entry.owner);
	}
	for (Connection &connection : connections) {
		find(connection.from);
		find(connection.to);
	}
}

namespace {

// Keeps references to the record and pointers to its properties, so the record must stay alive and
// unchanged for the whole run.
class SceneMaker {
	const SceneRecord &record;
	const String &path;
	std::vector<Node *> nodes;
	ResourceCopier resources;

	struct NodeProperty {
		Node *node;
		const SceneRecord::Property *property;
	};
	// Set when every node stands.
	std::vector<NodeProperty> node_properties;

	Node *root() const { return nodes[0]; }

	Node *find(const SceneRecord::Place &p_place) const {
		// A file may name a parent that it only makes later.
		const bool is_made = p_place.entry >= 0 && p_place.entry < int(nodes.size());
		// Can be null in both cases: a path may lead nowhere, and the slot of a vanished node
		// holds null.
		return is_made ? nodes[p_place.entry] : root()->get_node_or_null(p_place.path);
	}

	static Node *make_stand_in(const SceneRecord::Entry &p_entry, const Node *p_parent) {
		WARN_PRINT(vformat("Node %s of type %s cannot be created. A placeholder will be created instead.", p_entry.name,
				p_entry.type));
		for (const char *kind : { "Control", "Node2D", "Node3D" }) {
			if (p_parent && p_parent->is_class(kind)) {
				return Object::cast_to<Node>(ClassDB::instantiate(kind));
			}
		}
		return memnew(Node);
	}

	Node *make_node(const SceneRecord::Entry &p_entry, const Node *p_parent) const {
		if (!p_entry.placeholder.is_empty()) {
			InstancePlaceholder *placeholder = memnew(InstancePlaceholder);
			placeholder->set_instance_path(p_entry.placeholder);
			return placeholder;
		}
		if (p_entry.instance.is_valid()) {
			Node *node = p_entry.instance->instantiate();
			ERR_FAIL_NULL_V_MSG(node, nullptr,
					vformat("Failed to load scene dependency: \"%s\". Make sure the required scene is valid.",
							p_entry.instance->get_path()));
			return node;
		}
		Object *made = ClassDB::instantiate(p_entry.type);
		Node *node = Object::cast_to<Node>(made);
		if (made && !node) {
			memdelete(made);
		}
		return node ? node : make_stand_in(p_entry, p_parent);
	}

	void set_properties(Node *p_node, const SceneRecord::Entry &p_entry) {
		for (const SceneRecord::Property &property : p_entry.properties) {
			// Stored order counts: a script has to come before the values of its variables. A
			// placeholder gets the plain paths at once, without waiting for the nodes.
			if (property.holds_nodes && !Object::cast_to<InstancePlaceholder>(p_node)) {
				node_properties.push_back({ p_node, &property });
			} else if (property.name == SNAME("script")) {
				StoredValue::set_script(p_node, property.value);
			} else {
				const Variant value = resources.value(property.value);
				p_node->set(property.name, StoredValue::fitted_to(p_node, property.name, value));
			}
		}
	}

	void place(Node *p_node, Node *p_parent, const SceneRecord::Entry &p_entry) const {
		p_node->set_name(p_entry.name);
		if (!p_parent) {
			return;
		}
		p_parent->add_child(p_node);
		// add_child puts the node last, so it moves only to an earlier place. With four children
		// after adding, index 1 moves it and index 3 leaves it.
		if (p_entry.index >= 0 && p_entry.index < p_parent->get_child_count() - 1) {
			p_parent->move_child(p_node, p_entry.index);
		}
	}

	// Adds one slot to `nodes` whatever happens, null included, or later indices would lead to the
	// wrong nodes. False ends the run; a changed node that has vanished is just skipped.
	bool make(const SceneRecord::Entry &p_entry) {
		Node *parent = nullptr;
		if (!nodes.empty()) {
			parent = find(p_entry.parent);
			if (!parent) {
				WARN_PRINT(vformat("Parent path '%s' for node '%s' has vanished when instantiating: '%s'.",
						p_entry.parent.path, p_entry.name, path));
				parent = root();
			}
		}
		Node *node = nullptr;
		if (p_entry.is_made_here()) {
			node = make_node(p_entry, parent);
		} else {
			// The first entry has no parent, so it must be one that is made here. The text reader
			// refuses any other root.
			node = parent->get_node_or_null(NodePath(String(p_entry.name)));
			if (!node) {
				WARN_PRINT(vformat("Node '%s/%s' was modified from inside an instance, but it has vanished.",
						root()->get_path_to(parent), p_entry.name));
			}
		}
		nodes.push_back(node);
		if (!node) {
			return !p_entry.is_made_here();
		}
		resources.scene = root();
		set_properties(node, p_entry);
		for (const StringName &group : p_entry.groups) {
			node->add_to_group(group, true);
		}
		if (p_entry.is_made_here()) {
			place(node, parent, p_entry);
		}
		// The owner comes after place, because set_owner wants an ancestor and the node has none
		// before add_child.
		if (!p_entry.owner.path.is_empty()) {
			if (Node *owner = find(p_entry.owner)) {
				node->set_owner(owner);
			}
		}
		return true;
	}

	static Variant node_at(const Node *p_from, const Variant &p_path) {
		return p_path.get_type() == Variant::NODE_PATH ? Variant(p_from->get_node_or_null(p_path)) : p_path;
	}

	// Paths start from the node that has the property, not from the root. A path to no node
	// becomes null, and items that aren't paths stay as they are. The lists built here are untyped
	// until fitted_to gives them the property's types.
	static void set_node_property(Node *p_node, const SceneRecord::Property &p_property) {
		const Variant &paths = p_property.value;
		Variant value = node_at(p_node, paths);
		if (paths.get_type() == Variant::ARRAY) {
			Array found;
			for (const Variant &path : Array(paths)) {
				found.push_back(node_at(p_node, path));
			}
			value = found;
		} else if (paths.get_type() == Variant::DICTIONARY) {
			Dictionary found;
			for (const KeyValue<Variant, Variant> &entry : Dictionary(paths).entries()) {
				found[node_at(p_node, entry.key)] = node_at(p_node, entry.value);
			}
			value = found;
		}
		p_node->set(p_property.name, StoredValue::fitted_to(p_node, p_property.name, value));
	}

	void connect(const SceneRecord::Connection &p_connection) const {
		Node *from = find(p_connection.from);
		Node *to = find(p_connection.to);
		if (!from || !to) {
			return;
		}
		// What is dropped are the signal's own arguments, so that comes before the bound ones are added.
		Callable callable = Callable(to, p_connection.method).bindv(p_connection.binds);
		// With binds [7] and unbinds 1, a signal that emits (a, b) calls the method with (a, 7).
		if (p_connection.unbinds > 0) {
			callable = callable.unbind(p_connection.unbinds);
		}
		from->connect(p_connection.signal, callable, p_connection.flags | Object::CONNECT_PERSIST);
	}

public:
	SceneMaker(const SceneRecord &p_record, const String &p_path) : record(p_record), path(p_path) {}

	Node *run() {
		nodes.reserve(record.entries.size());
		for (const SceneRecord::Entry &entry : record.entries) {
			if (!make(entry)) {
				// make fills its slot even when it fails, so root() can be asked here. Deleting
				// the root takes the nodes below it along.
				if (root()) {
					memdelete(root());
				}
				return nullptr;
			}
		}
		for (const NodeProperty &waiting : node_properties) {
			set_node_property(waiting.node, *waiting.property);
		}
		for (const KeyValue<Ref<Resource>, Ref<Resource>> &pair : resources.copies) {
			pair.value->setup_local_to_scene();
		}
		for (const SceneRecord::Connection &connection : record.connections) {
			connect(connection);
		}
		for (const NodePath &instance : record.editable) {
			if (Node *node = root()->get_node_or_null(instance)) {
				root()->set_editable_instance(node, true);
			}
		}
		return root();
	}
};

} // namespace

Node *SceneRecord::instantiate(const String &p_path) const {
	ERR_FAIL_COND_V_MSG(entries.empty(), nullptr,
			vformat("Failed to instantiate scene state of \"%s\", node count is 0. Make sure the PackedScene resource "
					"is "
					"valid.",
					p_path));
	return SceneMaker(*this, p_path).run();
}

} // namespace godot
