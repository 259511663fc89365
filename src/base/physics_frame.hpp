#pragma once

#include "late_call.hpp"
#include "name.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

bool is_physics_frame();
// The number of the last one that began.
int64_t physics_frame();
// With physics on threads of its own, as a project may have it, the physics worlds can be looked into only in physics
// frames.
bool physics_runs_apart();
bool can_ask_physics();
// Whether the physics is just telling what has met. Meanwhile it refuses to have 2D bodies frozen, shapes disabled and
// the like.
bool is_physics_telling();

// Calls `then` at the beginning of the next physics frame, unless the owner is gone by then.
template <typename T, typename F>
void in_next_physics_frame(T *owner, SceneTree *tree, const char *text, F then) {
	tree->connect(TW_NAME("physics_frame"),
			late_call(owner, text, [then = std::move(then)](T *late, const LateArguments &) { then(late); }),
			Object::CONNECT_ONE_SHOT);
}

// Calls it in a physics frame, which may be this one, before anybody moves or at once; but not while the physics is
// telling what has met. Outside the tree any frame will do.
void in_physics_frame(const Node *node, const Callable &then);
// The same once everybody has moved.
void after_physics_frame(const Node *node, const Callable &then);

} // namespace godot
