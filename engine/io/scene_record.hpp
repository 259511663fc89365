#pragma once

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/packed_int32_array.hpp>

#include <vector>

namespace godot {

class Node;

// A scene as its file tells it: an entry for each node that the scene makes, or that it changes in another scene.
struct SceneRecord {
	// A node of the scene: an entry of this record, or one that stands in another scene and is known by its path.
	struct Place {
		NodePath path;
		int entry = -1;
	};

	struct Property {
		StringName name;
		Variant value;
		// The value is the path of the node that the property holds, or a list or dictionary of such paths.
		bool holds_nodes = false;
	};

	struct Entry {
		StringName name;
		// Empty for a node that another scene makes.
		StringName type;
		// Empty for the root alone.
		Place parent;
		Place owner;
		// Where it stands among its siblings; -1 when it is the next one.
		int32_t index = -1;
		int32_t unique_id = 0;
		PackedInt32Array parent_id_path;
		PackedInt32Array owner_id_path;
		// The scene that makes it. On the root it is the scene that this one inherits.
		Ref<PackedScene> instance;
		// The path of a scene that is only loaded when the game asks for it.
		String placeholder;
		std::vector<StringName> groups;
		std::vector<Property> properties;

		bool is_made_here() const { return !type.is_empty() || instance.is_valid() || !placeholder.is_empty(); }
	};

	struct Connection {
		Place from;
		Place to;
		StringName signal;
		StringName method;
		uint32_t flags = 0;
		int32_t unbinds = 0;
		Array binds;
	};

	std::vector<Entry> entries;
	std::vector<Connection> connections;
	// Instanced scenes whose own nodes the editor shows for changes.
	std::vector<NodePath> editable;

	// From the root, which is ".".
	NodePath path_of(int p_entry) const;
	// Finds the entries behind the paths. To be called once all nodes are told.
	void find_places();

	Node *instantiate(const String &p_path) const;
	Error pack(Node *p_root);

	// The whole as one value, in the engine's own form.
	Dictionary get_bundle() const;
	void set_bundle(const Dictionary &p_bundle);
};

} // namespace godot
