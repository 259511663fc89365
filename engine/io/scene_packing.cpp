/*
 * Turns a tree of live nodes into a SceneRecord. ScenePacker goes through the tree twice with
 * each_node, first for the nodes with their properties and groups, then for the signal connections
 * between them. Nodes the root does not own are passed over unless they lie in an instance whose
 * children may be edited, and such a node is kept only if it has properties or groups to store.
 * SceneRecord::pack takes the result over when both passes succeed.
 */
#include "scene_record.hpp"
#include "stored_value.hpp"

#include <core/containers.hpp>

#include <godot_cpp/classes/instance_placeholder.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/variant/callable.hpp>

namespace godot {

namespace {

class ScenePacker {
	Node *root;
	SceneRecord &record;

	// The entry number stays -1 here, as the entries are not complete yet; SceneRecord::pack calls
	// find_places after the walk.
	SceneRecord::Place place_of(const Node *p_node) const {
		return { p_node == root ? NodePath(".") : root->get_path_to(const_cast<Node *>(p_node)), -1 };
	}

	bool belongs(const Node *p_node) const { return p_node == root || p_node->get_owner() == root; }
	bool is_shown_for_changes(const Node *p_node) const {
		return p_node->get_owner() && p_node->get_owner() != root && root->is_editable_instance(p_node->get_owner());
	}

	// Nodes are kept as the paths that lead to them; tells whether there was one.
	static bool nodes_to_paths(const Node *p_from, Variant &r_value, int p_depth = 0) {
		if (p_depth > 100) {
			return false; // A list that holds itself.
		}
		if (r_value.get_type() == Variant::OBJECT) {
			const Node *node = Object::cast_to<Node>(r_value.get_validated_object());
			if (node) {
				r_value = p_from->get_path_to(const_cast<Node *>(node));
			}
			return node;
		}
		bool found = false;
		if (r_value.get_type() == Variant::ARRAY) {
			Array paths;
			for (Variant item : Array(r_value)) {
				// The call stands before found, because the other order would skip the remaining
				// items after the first node.
				found = nodes_to_paths(p_from, item, p_depth + 1) || found;
				paths.push_back(item);
			}
			// The items were copied out, so the node's own list is not touched; without a node in
			// it the value stays the original list.
			r_value = found ? Variant(paths) : r_value;
		} else if (r_value.get_type() == Variant::DICTIONARY) {
			Dictionary paths;
			for (const KeyValue<Variant, Variant> &entry : Dictionary(r_value).entries()) {
				Variant key = entry.key;
				Variant value = entry.value;
				found = nodes_to_paths(p_from, key, p_depth + 1) || found;
				found = nodes_to_paths(p_from, value, p_depth + 1) || found;
				paths[key] = value;
			}
			r_value = found ? Variant(paths) : r_value;
		}
		return found;
	}

	static void pack_properties(const Node *p_node, SceneRecord::Entry &r_entry) {
		List<PropertyInfo> properties;
		p_node->get_property_list(&properties);
		for (const PropertyInfo &property : properties) {
			if (!(property.usage & PROPERTY_USAGE_STORAGE)) {
				continue;
			}
			SceneRecord::Property kept = { property.name, p_node->get(property.name), false };
			// A property whose default is not known is stored in any case. The comparison needs
			// the real value, so nodes become paths afterwards.
			bool known = false;
			const Variant initial = StoredValue::get_default(p_node, property.name, known);
			if (known && !StoredValue::is_different(kept.value, initial)) {
				continue;
			}
			kept.holds_nodes = nodes_to_paths(p_node, kept.value);
			r_entry.properties.push_back(kept);
		}
	}

	Error pack(Node *p_node) {
		SceneRecord::Entry entry;
		entry.name = p_node->get_name();
		const String scene = p_node->get_scene_file_path();
		if (is_shown_for_changes(p_node)) {
			// A node made by another scene gets no type; its place among its siblings is kept
			// instead.
			entry.index = p_node->get_index();
		} else {
			entry.type = p_node->get_class();
		}
		// The root is left out, so packing a scene that came from a file does not make it an
		// instance of itself.
		if (p_node != root) {
			entry.parent = place_of(p_node->get_parent());
			if (p_node->get_owner() == root) {
				entry.owner.path = NodePath(".");
			}
			if (InstancePlaceholder *placeholder = Object::cast_to<InstancePlaceholder>(p_node)) {
				entry.placeholder = placeholder->get_instance_path();
				entry.type = StringName();
			} else if (!scene.is_empty()) {
				entry.instance = ResourceLoader::get_singleton()->load(scene);
				if (entry.instance.is_null()) {
					return ERR_CANT_OPEN;
				}
				if (root->is_editable_instance(p_node)) {
					record.editable.push_back(root->get_path_to(p_node));
				}
			}
		}
		pack_properties(p_node, entry);
		for (const Variant &group : p_node->get_groups()) {
			if (p_node->is_in_persistent_group(group)) {
				entry.groups.push_back(group);
			}
		}
		// What another scene makes is only told where it has changed.
		if (!is_shown_for_changes(p_node) || !entry.properties.empty() || !entry.groups.empty()) {
			record.entries.push_back(entry);
		}
		return OK;
	}

	// The scenes that made the two nodes may have joined them as well.
	bool is_made_by_instance(const Node *p_from, const SceneRecord::Connection &p_connection, const Node *p_to) const {
		// Goes from the sender up through its owners and looks into the scene files that hold both
		// ends, with paths counted from that scene's root. For an instance Enemy, a connection
		// from Enemy/Button to Enemy is looked up as 'Button' to '.'. Storing it again would list
		// the same connection in both scenes.
		for (const Node *made = p_from; made && made != root; made = made->get_owner()) {
			if (made->get_scene_file_path().is_empty() ||
					!(made == p_to || made->is_ancestor_of(const_cast<Node *>(p_to)))) {
				continue;
			}
			const Ref<PackedScene> scene = ResourceLoader::get_singleton()->load(made->get_scene_file_path());
			if (scene.is_null()) {
				continue;
			}
			const NodePath from = made == p_from ? NodePath(".") : made->get_path_to(const_cast<Node *>(p_from));
			const NodePath to = made == p_to ? NodePath(".") : made->get_path_to(const_cast<Node *>(p_to));
			for (const SceneRecord::Connection &known : scene->get_state()->get_record().connections) {
				if (known.signal == p_connection.signal && known.method == p_connection.method &&
						known.from.path == from && known.to.path == to) {
					return true;
				}
			}
		}
		return false;
	}

	void pack_connections(Node *p_node) {
		List<MethodInfo> signals;
		p_node->get_signal_list(&signals);
		for (const MethodInfo &signal : signals) {
			for (const Variant &told : p_node->get_signal_connection_list(signal.name)) {
				const Dictionary connection = told;
				const Callable callable = connection["callable"];
				const uint32_t flags = connection["flags"];
				const Node *target = Object::cast_to<Node>(callable.get_object());
				// A connection is stored as paths and a method name, so the target has to be a
				// node at or below the root and the method has to have a name.
				if (!(flags & Object::CONNECT_PERSIST) || !target || callable.get_method().is_empty() ||
						!(target == root || root->is_ancestor_of(const_cast<Node *>(target)))) {
					continue;
				}
				const SceneRecord::Connection kept = { place_of(p_node), place_of(target), signal.name,
					callable.get_method(), flags, int32_t(callable.get_unbound_arguments_count()),
					callable.get_bound_arguments() };
				if (!is_made_by_instance(p_node, kept, target)) {
					record.connections.push_back(kept);
				}
			}
		}
	}

	template <typename Do>
	Error each_node(Node *p_from, Do p_do) {
		// Leaving here skips the whole branch: children of a node that is passed over are not
		// visited.
		if (!belongs(p_from) && !is_shown_for_changes(p_from)) {
			return OK;
		}
		// The parent comes before its children, which is the order that Unbundler needs to resolve
		// entry numbers.
		const Error wrong = p_do(p_from);
		for (int32_t i = 0; i < p_from->get_child_count() && wrong == OK; i++) {
			if (const Error below = each_node(p_from->get_child(i), p_do)) {
				return below;
			}
		}
		return wrong;
	}

public:
	ScenePacker(Node *p_root, SceneRecord &r_record) : root(p_root), record(r_record) {}

	Error run() {
		const Error wrong = each_node(root, [this](Node *node) { return pack(node); });
		if (wrong != OK) {
			return wrong;
		}
		return each_node(root, [this](Node *node) {
			pack_connections(node);
			return OK;
		});
	}
};

} // namespace

Error SceneRecord::pack(Node *p_root) {
	// Filled apart, so that a failure leaves this record as it was.
	SceneRecord packed;
	const Error wrong = ScenePacker(p_root, packed).run();
	if (wrong == OK) {
		packed.find_places();
		*this = packed;
	}
	return wrong;
}

} // namespace godot
