#pragma once

#include "base/enrolled.hpp"
#include "base/name.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A mark says to scripts that an action has made or changed a thing. A copy of the thing has the mark too, so for whom
// it was made is remembered beside it.
void mark_for(const Object *owner, Object *marked, const StringName &key);
bool is_marked_for(const Object *owner, const Object *marked, const StringName &key);

// For what scripts look for under that name, which is the node itself: who made a thing. It is taken off as long as the
// named node is out of the tree.
void name_on(Object *marked, const StringName &key, Node *named);

// For a node that a machine has added, and that is ready. Whoever copies its parent copies it too, with nobody to take
// it away, so the copy goes as soon as it is ready. The engine copies that connection by the node's name, which no
// other may have.
inline void free_copies_of(Node *node) {
	node->connect(TW_NAME("ready"), Callable(node, TW_NAME("queue_free")), Object::CONNECT_PERSIST);
}
// The same for one that has yet to get a name.
inline void keep_out_of_copies(Node *node) {
	node->set_name(vformat("%s%d", node->get_class(), node->get_instance_id()));
	free_copies_of(node);
}

// Each node that joins the tree with that metadata is looked at. It may be a copy, or come from a saved scene, and have
// it by mistake. With "" each is looked at.
//     static const LookAtCopies with_claims("tarnwick_underneath", &settle_copy);
class LookAtCopies : public Enrolled<LookAtCopies> {
public:
	using Look = void (*)(Node *joined);

	LookAtCopies(const char *p_metadata, Look p_look) : metadata(p_metadata), look(p_look) {}

	// Called once for each game, before its first scene enters.
	static void begin();

private:
	mutable CachedName metadata;
	const Look look;
};

} // namespace godot
