#pragma once

#include "kind/work.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

// The nodes that the inspector offers where words are written or read. Any with a property `text` will do.
inline constexpr const char *nodes_with_words = "Label,Button,RichTextLabel,LineEdit,TextEdit,Label3D";

// What shows a line translates it, but can't know it any more once its {holes} are filled. So this comes before that.
inline String to_fill_in(const Node *shown_by, const String &line) {
	return line.contains("{") ? shown_by->atr(line) : line;
}

// Call it before anything is stored: that may leave the state, and only who listens by then is told to stop.
template <typename T, typename F>
void listen_to_control(const Work<T> &work, Object *control, const StringName &signal, F then) {
	listen(work, control, signal, "Tarnwick listening to a control", std::move(then));
}

// For a slot that waits for the player: once all that they could answer with has been freed, `then` is called to end
// the wait. It looks every frame, since no signal tells of a node that is freed outside the tree.
template <typename T, typename F>
void when_all_are_gone(const Work<T> &work, const Array &controls, const char *text, F then) {
	if (SceneTree *tree = work.tree()) {
		listen(work, tree, TW_NAME("process_frame"), text, [controls, then](Work<T> &late, const LateArguments &) {
			for (int64_t i = 0; i < controls.size(); i++) {
				if (object_in(controls[i])) {
					return;
				}
			}
			then(late);
		});
	}
}

} // namespace godot
