// Who belongs to whom, under which name, and the way into the tree and out of it.

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <algorithm>

namespace godot {

namespace {

// On the way into the tree and out of it scripts and signals are called, and any of them may take the node out, put it
// elsewhere or free it. Whoever was at it then has nothing left to do.
class Passage {
	static Passage *innermost;

	// Set before the constructor's body runs, so it still holds the passage that was innermost
	// until now. The passages form a stack this way.
	Passage *const outer = innermost;
	// Compared by address but never followed, so a passage can outlast its node.
	const Node *const node;
	bool over = false;

public:
	// Ends those that others have begun.
	static void end(const Node *p_node) {
		// Goes through the whole stack, since one node can have several passages open: enter()
		// holds one while propagate_enter() holds another.
		for (Passage *passage = innermost; passage; passage = passage->outer) {
			passage->over = passage->over || passage->node == p_node;
		}
	}
	bool is_over() const { return over; }
	// One step after another, until it is over. Tells whether it went through.
	template <typename... Steps>
	bool go(const Steps &...p_steps) const {
		// The flag is read before a step and again after it, as the step itself may end the
		// passage. No later step then runs, so none touches a node that has left or is gone.
		return (... && (!over && (p_steps(), !over)));
	}

	explicit Passage(const Node *p_node) : node(p_node) { innermost = this; }
	Passage(const Passage &) = delete;
	void operator=(const Passage &) = delete;
	// Passages have to end in the reverse order of their beginning, as local variables do.
	// Otherwise innermost would point to one that no longer exists.
	~Passage() { innermost = outer; }
};

Passage *Passage::innermost = nullptr;

} // namespace

// Names.

void Node::set_name(const StringName &p_name) {
	const String valid = String(p_name).validate_node_name();
	ERR_FAIL_COND(valid.is_empty());
	if (name == valid) {
		return;
	}
	// The key in the owner's table is built from the name, so it has to go while the old name
	// still stands.
	if (unique_name_in_owner && owner) {
		release_unique_name();
	}
	if (parent) {
		// Erased before a new name is sought, so the node isn't in its own way: "Enemy2" renamed
		// to "Enemy" beside another "Enemy" gets "Enemy2" back.
		parent->child_names.erase(name);
	}
	name = valid;
	if (parent) {
		parent->make_name_unique(this, true);
		parent->child_names.insert(name, this);
	}
	if (unique_name_in_owner && owner) {
		claim_unique_name();
	}
	const InUse in_use(this, "tells of its new name");
	propagate_notification(NOTIFICATION_PATH_RENAMED);
	// Kept in a local, because a handler of "renamed" may take the node out, which sets tree to
	// null.
	if (SceneTree *renamed_in = tree) {
		emit_signal(SNAME("renamed"));
		renamed_in->emit_signal(SNAME("node_renamed"), this);
		renamed_in->tree_changed();
	}
}

void Node::make_name_unique(Node *p_child, bool p_readable) {
	// An empty name counts as taken, so a nameless child gets one made from its class.
	const bool taken = p_child->name.is_empty() || child_names.has(p_child->name);
	if (!taken) {
		return;
	}
	if (p_readable) {
		p_child->name = readable_name_for(p_child);
	} else {
		// Quick, and out of the way of names that people choose: those can't hold this sign.
		static uint32_t last_number = 1;
		// One counter serves all parents and is raised before use, so the first such name ends in
		// 2, as in "@Node@2".
		p_child->name = vformat("@%s@%d", p_child->get_class(), ++last_number);
	}
}

// "Enemy", "Enemy2", "Enemy3"; a number that the name ends with is counted on, its zeros kept.
StringName Node::readable_name_for(const Node *p_child) const {
	const String wanted = p_child->name.is_empty() ? p_child->get_class() : String(p_child->name);
	if (!child_names.has(wanted)) {
		return wanted;
	}
	int64_t digits_from = wanted.length();
	while (digits_from > 0 && wanted[digits_from - 1] >= '0' && wanted[digits_from - 1] <= '9') {
		digits_from--;
	}
	const String stem = wanted.substr(0, digits_from);
	const int64_t digits = wanted.length() - digits_from;
	// "Slot009" splits into the stem "Slot" and 3 digits; counting starts at 10, padded to
	// "Slot010". Without digits it starts at 2 and the padding to 0 places adds nothing.
	for (int64_t number = digits ? wanted.substr(digits_from).to_int() + 1 : 2;; number++) {
		const StringName candidate = stem + String::num_int64(number).pad_zeros(digits);
		if (!child_names.has(candidate)) {
			return candidate;
		}
	}
}

// The list of children.

void Node::renumber_children(uint32_t p_from) const {
	// There must be no gap from p_from on, since a null entry would be followed here. The callers
	// close the gaps first.
	for (uint32_t i = p_from; i < children.size(); i++) {
		children[i]->index = i;
	}
}

void Node::close_gaps() const {
	// While somebody walks the children, they stay where they are.
	if (gaps == 0 || busy > 0) {
		return;
	}
	children.erase(std::remove(children.begin(), children.end(), nullptr), children.end());
	gaps = 0;
	renumber_children(0);
}

void Node::children_changed() {
	notification(NOTIFICATION_CHILD_ORDER_CHANGED);
	emit_signal(SNAME("child_order_changed"));
}

int32_t Node::get_child_count(bool p_include_internal) const {
	// Gaps are subtracted, so the count is right even while the children are walked and the list
	// can't be closed up.
	const int32_t all = int32_t(children.size() - gaps);
	return p_include_internal ? all : all - int32_t(internal_front + internal_back);
}

Node *Node::child_at(int32_t p_idx, bool p_include_internal) const {
	close_gaps();
	const int32_t from = p_include_internal ? 0 : int32_t(internal_front);
	if (gaps == 0) {
		return children[from + p_idx];
	}
	// Places and indices differ while there are gaps, so the children are counted off. In [A,
	// null, B] index 1 passes A, skips the null without counting it and finds B.
	int32_t left = from + p_idx;
	for (Node *child : children) {
		if (child && left-- == 0) {
			return child;
		}
	}
	return nullptr;
}

Node *Node::get_child(int32_t p_idx, bool p_include_internal) const {
	const int32_t count = get_child_count(p_include_internal);
	// Negative indices count from the end: with 3 children, -1 becomes 2. In an empty list it
	// stays -1 and the check below refuses it.
	const int32_t idx = p_idx < 0 ? p_idx + count : p_idx;
	ERR_FAIL_INDEX_V(idx, count, nullptr);
	return child_at(idx, p_include_internal);
}

TypedArray<Node> Node::get_children(bool p_include_internal) const {
	TypedArray<Node> found;
	const int32_t count = get_child_count(p_include_internal);
	found.resize(count);
	for (int32_t i = 0; i < count; i++) {
		found[i] = child_at(i, p_include_internal);
	}
	return found;
}

int32_t Node::get_index(bool p_include_internal) const {
	ERR_FAIL_COND_V_MSG(!p_include_internal && internal_mode != INTERNAL_MODE_DISABLED, -1,
			"Node is internal. Can't get index with 'include_internal' being false.");
	if (!parent) {
		return -1;
	}
	parent->close_gaps();
	// The stored index counts the internal children in front as well: behind two of them, a child
	// stored at 3 is told 1.
	return int32_t(p_include_internal ? index : index - parent->internal_front);
}

void Node::add_child(Node *p_node, bool p_force_readable_name, InternalMode p_internal) {
	ERR_FAIL_NULL(p_node);
	ERR_FAIL_COND_MSG(p_node == this, vformat("Can't add child '%s' to itself.", p_node->name));
	ERR_FAIL_COND_MSG(p_node->parent,
			vformat("Can't add child '%s' to '%s', already has a parent '%s'.", p_node->name, name,
					p_node->parent->name));
	ERR_FAIL_COND_MSG(p_node->is_ancestor_of(this),
			vformat("Can't add child '%s' to '%s' as it would result in a cyclic dependency since '%s' is already a "
					"parent of '%s'.",
					p_node->name, name, p_node->name, name));
	ERR_FAIL_COND_MSG(busy > 0,
			"Parent node is busy setting up children, `add_child()` failed. Consider using "
			"`add_child.call_deferred(child)` instead.");
	// Has to come before insert_child(), which enters the name into child_names; afterwards the
	// child would find its own name taken.
	make_name_unique(p_node, p_force_readable_name);
	insert_child(p_node, p_internal);
}

void Node::insert_child(Node *p_child, InternalMode p_internal) {
	close_gaps();
	// The list holds front internals, then ordinary children, then back internals. With 1, 3 and 1
	// of them, a new front one goes to place 1, an ordinary one to 4 and a back one to 5.
	uint32_t at = uint32_t(children.size());
	if (p_internal == INTERNAL_MODE_FRONT) {
		at = internal_front++;
	} else if (p_internal == INTERNAL_MODE_BACK) {
		internal_back++;
	} else {
		at -= internal_back;
	}
	children.insert(children.begin() + at, p_child);
	renumber_children(at);
	child_names.insert(p_child->name, p_child);
	p_child->internal_mode = p_internal;
	// List, names, mode and parent agree from here on; only now may notifications run, as they can
	// ask for any of these.
	p_child->parent = this;

	const InUse in_use(this, "takes a child");
	const ObjectID id(p_child->get_instance_id());
	p_child->notification(NOTIFICATION_PARENTED);
	if (tree) {
		p_child->enter(tree);
	}
	// Entering runs callbacks that may free the child or move it elsewhere. The id is looked up
	// first, because parent can't be read from a freed object.
	if (ObjectDB::get_instance(id) && p_child->parent == this) {
		child_added(p_child);
	}
	children_changed();
}

void Node::remove_child(Node *p_node) {
	ERR_FAIL_NULL(p_node);
	ERR_FAIL_COND_MSG(busy > 0,
			"Parent node is busy adding/removing children, `remove_child()` can't be called at this time. Consider "
			"using `remove_child.call_deferred(child)` instead.");
	ERR_FAIL_COND(p_node->parent != this);
	detach_child(p_node);
}

// Also for a child that is freed while the children are walked: then it leaves a gap.
void Node::detach_child(Node *p_child) {
	// While this node leaves, its children have left before it.
	const bool was_inside = p_child->tree != nullptr;
	{
		const InUse parent_in_use(this, "lets a child go");
		const InUse child_in_use(p_child, "leaves its parent");
		// Keeps the children in their places during the callbacks: add_child(), remove_child() and
		// move_child() refuse, and close_gaps() does nothing.
		busy++;
		while (p_child->tree) {
			p_child->propagate_exit(); // Again, if this node itself went and came back meanwhile.
		}
		// The child is still in the list and still has its parent here, so both can be looked at
		// during these calls.
		child_removed(p_child);
		p_child->notification(NOTIFICATION_UNPARENTED);
		busy--;
	}

	// Cutting off the last entry moves nobody. Any other place becomes null, so that the indices
	// of those behind it, and a walk in progress, stay right until close_gaps().
	if (p_child->index + 1 == children.size()) {
		children.pop_back();
	} else {
		children[p_child->index] = nullptr;
		gaps++;
	}
	internal_front -= p_child->internal_mode == INTERNAL_MODE_FRONT;
	internal_back -= p_child->internal_mode == INTERNAL_MODE_BACK;
	child_names.erase(p_child->name);
	p_child->parent = nullptr;
	p_child->internal_mode = INTERNAL_MODE_DISABLED;

	children_changed();
	if (was_inside) {
		// Has to wait until parent is null: only then does propagate_exited() see which owners are
		// no longer above the branch.
		p_child->propagate_exited();
	}
}

void Node::move_child(Node *p_child_node, int32_t p_to_index) {
	ERR_FAIL_NULL(p_child_node);
	ERR_FAIL_COND_MSG(p_child_node->parent != this, "Child is not a child of this node.");
	ERR_FAIL_COND_MSG(busy > 0,
			"Parent node is busy setting up children, `move_child()` failed. Consider using "
			"`move_child.call_deferred(child, index)` instead.");
	// The places worked out below are positions in the list, which match the order of children
	// only without gaps.
	close_gaps();
	// It stays among its own kind.
	uint32_t from = 0;
	uint32_t count = internal_front;
	if (p_child_node->internal_mode == INTERNAL_MODE_DISABLED) {
		from = internal_front;
		count = uint32_t(get_child_count());
	} else if (p_child_node->internal_mode == INTERNAL_MODE_BACK) {
		from = uint32_t(children.size()) - internal_back;
		count = internal_back;
	}
	// With 3 children of its kind, -1 becomes 2, and 3 is accepted but lowered to 2; 4 and -4 are
	// refused. The sum is signed, so that it can fall below zero and be caught.
	int64_t wanted = p_to_index < 0 ? int64_t(p_to_index) + count : p_to_index;
	ERR_FAIL_INDEX_MSG(wanted, int64_t(count) + 1, vformat("Invalid new child index: %d.", p_to_index));
	// One past the last means the last.
	wanted = MIN(wanted, int64_t(count) - 1);
	const uint32_t to = from + uint32_t(wanted);
	if (p_child_node->index == to) {
		return;
	}
	const uint32_t was = p_child_node->index;
	// The target is the place after the move, so taking the child out first needs no correction: A
	// moved to 2 in [A, B, C] gives [B, C], then [B, C, A].
	children.erase(children.begin() + was);
	children.insert(children.begin() + to, p_child_node);
	// Nothing in front of the smaller of both places has moved.
	renumber_children(MIN(was, to));
	if (tree) {
		tree->order_changed();
		tree->tree_changed();
	}
	child_moved(p_child_node);
	p_child_node->notification(NOTIFICATION_MOVED_IN_PARENT);
	children_changed();
}

void Node::reparent(Node *p_new_parent, bool p_keep_global_transform) {
	ERR_FAIL_NULL(p_new_parent);
	ERR_FAIL_NULL_MSG(parent, "Node needs a parent to be reparented.");
	ERR_FAIL_COND_MSG(p_new_parent == this, vformat("Can't reparent '%s' to itself.", name));
	if (p_new_parent == parent) {
		return;
	}
	// Whoever was saved with the scene still is, as long as it stays inside it.
	Node *old_owner = owner && (owner == p_new_parent || owner->is_ancestor_of(p_new_parent)) ? owner : nullptr;
	std::vector<Node *> saved_with_it;
	if (old_owner) {
		// Collected before the removal, because leaving the tree makes nodes forget an owner that
		// is no longer above them.
		collect_owned_by(old_owner, saved_with_it);
	}
	parent->remove_child(this);
	p_new_parent->add_child(this);
	for (Node *node : saved_with_it) {
		node->set_owner(old_owner);
	}
}

void Node::replace_by(Node *p_node, bool p_keep_groups) {
	ERR_FAIL_NULL(p_node);
	ERR_FAIL_COND(p_node->parent);
	// Owner and lists are copied up front: removing this node can clear its owner, and set_owner()
	// changes the owned list that would otherwise be walked.
	Node *new_owner = owner;
	std::vector<Node *> saved_with_it;
	if (owner) {
		collect_owned_by(owner, saved_with_it);
	}
	const std::vector<Node *> own(owned.begin(), owned.end());
	if (p_keep_groups) {
		for (const Membership &membership : groups) {
			p_node->add_to_group(membership.group, membership.persistent);
		}
	}
	if (Node *old_parent = parent) {
		// Read before the removal, as a node without a parent has no index. The new node is added
		// at the end and then moved here.
		const int32_t place = get_index();
		old_parent->remove_child(this);
		old_parent->add_child(p_node);
		old_parent->move_child(p_node, place);
	}
	emit_signal(SNAME("replacing_by"), p_node);
	// Taking the first child again and again keeps the order, since the next one moves up.
	// Internal children are not counted and stay behind.
	while (get_child_count() > 0) {
		Node *child = get_child(0);
		remove_child(child);
		p_node->add_child(child);
	}
	// Comes after the children have moved, because set_owner() refuses an owner that isn't an
	// ancestor.
	for (Node *node : own) {
		if (node != p_node) {
			node->set_owner(p_node);
		}
	}
	if (new_owner) {
		p_node->set_owner(new_owner);
		for (Node *node : saved_with_it) {
			if (node != this) {
				node->set_owner(new_owner);
			}
		}
	}
	p_node->set_scene_file_path(scene_file_path);
}

// Into the tree and out of it.

void Node::enter(SceneTree *p_tree) {
	const Passage passage(this);
	// Needed for a node without a parent, for which propagate_enter() has no other source of the
	// tree.
	tree = p_tree;
	passage.go([this] { propagate_enter(); },
			[this] {
				// Below a parent that is still waiting for its own turn, that turn brings this node's.
				if (!parent || parent->ready_notified) {
					propagate_ready();
				}
			},
			[this] { tree->tree_changed(); });
}

void Node::propagate_enter() {
	if (parent) {
		tree = parent->tree;
		depth = parent->depth + 1;
	} else {
		depth = 1;
	}
	viewport = Object::cast_to<Viewport>(this);
	if (!viewport && parent) {
		viewport = parent->viewport;
	}
	// By reference, as the list writes the place into the membership itself; propagate_exit()
	// hands it back to be removed.
	for (Membership &membership : groups) {
		tree->group_list(membership.group).add(this, membership.place);
	}
	process_owner = process_mode == PROCESS_MODE_INHERIT && parent ? parent->process_owner : this;
	update_turns();
	// The bookkeeping up to here is complete before the first callback. If the node is taken out
	// from within one, propagate_exit() can undo it as a whole.
	tree->node_count++;

	const Passage passage(this);
	passage.go([this] { notification(NOTIFICATION_ENTER_TREE); },
			[this] {
				Variant ignored;
				if (!call_script(SNAME("_enter_tree"), ignored)) {
					_enter_tree();
				}
			},
			[this] { emit_signal(SNAME("tree_entered")); }, [this] { tree->node_entered(this); },
			[this] {
				if (parent) {
					parent->emit_signal(SNAME("child_entered_tree"), this);
				}
			},
			[this, &passage] {
				each_child([&passage](Node *child) {
					// One that was added just now, from within, is inside already.
					if (!passage.is_over() && !child->tree) {
						child->propagate_enter();
					}
				});
			});
}

void Node::propagate_ready() {
	const Passage passage(this);
	// Set before the children's turn, so a child that is added to this node during callbacks from
	// here on is made ready by its own enter().
	ready_notified = true;
	each_child([&passage](Node *child) { passage.go([child] { child->propagate_ready(); }); });
	if (passage.go([this] { notification(NOTIFICATION_POST_ENTER_TREE); }) && ready_first) {
		// Cleared before the notification, so a node that goes out and comes back from within its
		// handler isn't made ready twice. Later entries bring just the first of both
		// notifications.
		ready_first = false;
		passage.go([this] { notification(NOTIFICATION_READY); }, [this] { emit_signal(SNAME("ready")); });
	}
}

void Node::propagate_exit() {
	// Comes before this call's own passage, which would otherwise be ended too. It stops an entry
	// still under way, or an exit that this call has overtaken.
	Passage::end(this);
	const Passage passage(this);
	const auto children_leave = [this] {
		each_child_backwards([](Node *child) {
			// It may not have come in yet.
			if (child->tree) {
				child->propagate_exit();
			}
		});
	};
	const bool leaves = passage.go(
			children_leave,
			[this] {
				Variant ignored;
				if (!call_script(SNAME("_exit_tree"), ignored)) {
					_exit_tree();
				}
			},
			[this] { emit_signal(SNAME("tree_exiting")); }, [this] { notification(NOTIFICATION_EXIT_TREE, true); },
			[this] { tree->node_left(this); },
			[this] {
				if (parent) {
					parent->emit_signal(SNAME("child_exiting_tree"), this);
				}
			},
			// Those that were added just now.
			children_leave);
	// An exit begun from within a step has already done the rest. Going on would lower node_count
	// twice and use a tree that is null.
	if (!leaves) {
		return;
	}
	for (Membership &membership : groups) {
		tree->group_list(membership.group).remove(membership.place);
	}
	leave_turns();
	tree->node_count--;
	// The lists and the count above are reached through tree, so it is cleared after them; the
	// local is for the last call.
	SceneTree *left = tree;
	viewport = nullptr;
	process_owner = nullptr;
	ready_notified = false;
	tree = nullptr;
	depth = -1;
	left->tree_changed();
}

void Node::propagate_exited() {
	// Owners inside the branch are kept: if S owns A and A owns its child C, taking A out of S
	// clears A's owner but not C's.
	if (owner && !owner->is_ancestor_of(this)) {
		forget_owner();
	}
	each_child_backwards([](Node *child) { child->propagate_exited(); });
	emit_signal(SNAME("tree_exited"));
}

} // namespace godot
