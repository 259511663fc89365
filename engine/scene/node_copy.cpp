// What belongs to a scene, and copies of whole branches.

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/core/property_info.hpp>
#include <godot_cpp/templates/list.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <algorithm>

namespace godot {

// Owners.

void Node::set_owner(Node *p_owner) {
	// The old owner is given up before the checks, so a refused or null owner leaves the node
	// without one.
	if (owner) {
		forget_owner();
	}
	ERR_FAIL_COND(p_owner == this);
	if (!p_owner) {
		return;
	}
	ERR_FAIL_COND_MSG(!p_owner->is_ancestor_of(this), "Invalid owner. Owner must be an ancestor in the tree.");
	owner = p_owner;
	// The place is remembered so that forget_owner() can erase the entry without a search. It has
	// to stay valid while other nodes are added and erased.
	place_in_owned = owner->owned.insert(owner->owned.end(), this);
	if (unique_name_in_owner) {
		claim_unique_name();
	}
}

void Node::forget_owner() {
	// Has to come first, as releasing the name reads owner.
	if (unique_name_in_owner) {
		release_unique_name();
	}
	owner->owned.erase(place_in_owned);
	owner = nullptr;
}

void Node::collect_owned_by(const Node *p_owner, std::vector<Node *> &r_found) {
	// The node itself is looked at too, and the search goes on below nodes of other owners.
	// Parents are found before their children.
	if (owner == p_owner) {
		r_found.push_back(this);
	}
	each_child([&](Node *child) { child->collect_owned_by(p_owner, r_found); });
}

void Node::set_unique_name_in_owner(bool p_enable) {
	if (unique_name_in_owner == p_enable) {
		return;
	}
	if (owner && !p_enable) {
		release_unique_name();
	}
	// Set before the claim, because claim_unique_name() clears it again if another node holds the
	// name.
	unique_name_in_owner = p_enable;
	if (owner && p_enable) {
		claim_unique_name();
	}
}

void Node::claim_unique_name() {
	const StringName key = "%" + String(name);
	Node *const *holder = owner->unique_names.getptr(key);
	// Whoever came first keeps the name, and the newcomer loses its flag. A node that already
	// holds the key just writes it again.
	if (holder && *holder != this) {
		const String path = owner->get_path_to(this);
		WARN_PRINT(vformat("Setting node name '%s' to be unique within scene for '%s', but it's already claimed by "
						   "'%s'.\n'%s' is no longer set as having a unique name.",
				name, path, owner->get_path_to(*holder), path));
		unique_name_in_owner = false;
		return;
	}
	owner->unique_names.insert(key, this);
}

void Node::release_unique_name() {
	const StringName key = "%" + String(name);
	Node *const *holder = owner->unique_names.getptr(key);
	// An entry that belongs to another node of the same name is left alone.
	if (holder && *holder == this) {
		owner->unique_names.erase(key);
	}
}

// Copies.

Node *Node::duplicate(int32_t p_flags) const {
	Node *copy = copy_branch(p_flags);
	ERR_FAIL_NULL_V_MSG(copy, nullptr, "Failed to duplicate node.");
	// Runs after the whole branch exists, because values that refer to nodes are looked up by path
	// in the copy. Connections need the same.
	copy_properties_to(this, copy, copy, p_flags);
	if (p_flags & DUPLICATE_SIGNALS) {
		copy_connections_to(this, copy);
	}
	return copy;
}

Node *Node::copy_branch(int32_t p_flags) const {
	Node *copy = nullptr;
	const bool from_scene = (p_flags & DUPLICATE_USE_INSTANTIATION) && !scene_file_path.is_empty();
	if (from_scene) {
		const Ref<PackedScene> scene = ResourceLoader::get_singleton()->load(scene_file_path);
		ERR_FAIL_COND_V(scene.is_null(), nullptr);
		copy = scene->instantiate();
	} else {
		copy = Object::cast_to<Node>(ClassDB::instantiate(get_class()));
	}
	ERR_FAIL_NULL_V(copy, nullptr);
	copy->scene_file_path = scene_file_path;
	// Written directly: the copy has no parent yet, so there are no siblings to check and no table
	// to update. add_child() sees to that later.
	copy->name = name;
	if (p_flags & DUPLICATE_GROUPS) {
		for (const Membership &membership : groups) {
			copy->add_to_group(membership.group, membership.persistent);
		}
	}
	// Passing this node as the instance makes the children that the scene has brought be matched;
	// with null they are all copied. A failure further down discards the half-built copy and is
	// passed up as null.
	if (!copy_children_to(copy, from_scene ? this : nullptr, p_flags)) {
		memdelete(copy);
		return nullptr;
	}
	return copy;
}

bool Node::comes_with(const Node *p_instance) const {
	const Node *of = owner;
	// Climbs from owner to owner as long as they lie inside the instance. A node owned by a nested
	// instance J, itself owned by p_instance, gets there in two steps. One owned by a scene
	// further out stops at that scene and is told apart as added.
	while (of && of != p_instance && p_instance->is_ancestor_of(const_cast<Node *>(of))) {
		of = of->owner;
	}
	return of == p_instance;
}

// An instanced scene has brought its own nodes to the copy already; what was added to it is copied. Only what scripts
// have put deep inside it is left out, as it would be in a saved scene.
bool Node::copy_children_to(Node *p_copy, const Node *p_instance, int32_t p_flags) const {
	for (int32_t i = 0; i < get_child_count(); i++) {
		const Node *child = get_child(i);
		if (p_instance && child->comes_with(p_instance)) {
			// Matched by name, since added nodes may have shifted the places. Without a
			// counterpart the child is passed over with everything below it.
			Node *const *counterpart = p_copy->child_names.getptr(child->name);
			if (counterpart && !child->copy_children_to(*counterpart, p_instance, p_flags)) {
				return false;
			}
			continue;
		}
		// Directly below the instance's root, children without an owner are still copied.
		if (p_instance && p_instance != this && !child->owner) {
			continue;
		}
		Node *child_copy = child->copy_branch(p_flags);
		if (!child_copy) {
			return false;
		}
		p_copy->add_child(child_copy);
		// add_child() appends, behind nodes that the instance has brought. For [A, X, B] with X
		// added, the copy becomes [A, B, X]; X has i = 1, which is less than 2, and is moved to
		// give [A, X, B].
		if (i < p_copy->get_child_count() - 1) {
			p_copy->move_child(child_copy, i);
		}
	}
	return true;
}

// Resources are shared, lists and dictionaries are not. A node inside the branch becomes its copy. Children are paired
// by their place, so an instance that has lost one gives its copy's children each other's values.
void Node::copy_properties_to(const Node *p_root, Node *p_copied_root, Node *p_copy, int32_t p_flags) const {
	// The script comes first, since the properties it declares can be set only once it is there.
	// The loop below therefore leaves "script" out.
	if (p_flags & DUPLICATE_SCRIPTS) {
		p_copy->set_script(get_script());
	}
	List<PropertyInfo> properties;
	get_property_list(&properties);
	for (const PropertyInfo &property : properties) {
		if (!(property.usage & PROPERTY_USAGE_STORAGE) || property.name == SNAME("script")) {
			continue;
		}
		Variant value = get(property.name).duplicate(true);
		const Node *node = Object::cast_to<Node>(value.get_validated_object());
		if (node && (node == p_root || p_root->is_ancestor_of(const_cast<Node *>(node)))) {
			// The path from the old root is followed from the new one. Nodes outside the branch
			// don't get here and stay the same reference.
			value = p_copied_root->get_node_or_null(p_root->get_path_to(const_cast<Node *>(node)));
		}
		p_copy->set(property.name, value);
	}
	for (int32_t i = 0; i < get_child_count(); i++) {
		// Setters called above can run scripts that change the copy's children, so the count is
		// read anew for each child.
		ERR_FAIL_COND_MSG(i >= p_copy->get_child_count(), "Child node disappeared while duplicating.");
		get_child(i)->copy_properties_to(p_root, p_copied_root, p_copy->get_child(i), p_flags);
	}
}

// Only what is saved with a scene. A connection to a node inside the branch goes to its copy.
void Node::copy_connections_to(const Node *p_root, Node *p_copied_root) const {
	Node *copy = p_copied_root->get_node_or_null(p_root->get_path_to(const_cast<Node *>(this)));
	if (!copy) {
		return;
	}
	for (const Dictionary signal : get_signal_list()) {
		const StringName signal_name = signal["name"];
		if (!has_connections(signal_name)) {
			continue;
		}
		for (const Dictionary connection : get_signal_connection_list(signal_name)) {
			const uint32_t flags = connection["flags"];
			const Callable callable = connection["callable"];
			Node *target = Object::cast_to<Node>(callable.get_object());
			// Also passes over callables that name no method, as the new one is built from target
			// and method name.
			if (!(flags & CONNECT_PERSIST) || !target || callable.get_method().is_empty()) {
				continue;
			}
			if (target == p_root || p_root->is_ancestor_of(target)) {
				target = p_copied_root->get_node_or_null(p_root->get_path_to(target));
			}
			const Callable to = Callable(target, callable.get_method()).bindv(callable.get_bound_arguments());
			// The target is null if the copy has no such node. An instanced scene brings its own
			// connections, which must not be made a second time.
			if (target && !copy->is_connected(signal_name, to)) {
				copy->connect(signal_name, to, flags);
			}
		}
	}
	for (int32_t i = 0; i < get_child_count(); i++) {
		get_child(i)->copy_connections_to(p_root, p_copied_root);
	}
}

} // namespace godot
