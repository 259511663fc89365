#pragma once

#include "kind/work.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/translation_server.hpp>

#include <memory>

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

class FollowedNode {
public:
	uint64_t id = 0;

	~FollowedNode() { stop(); }
	void hear(const Signal &p_signal, const Callable &p_handler, uint32_t p_flags = 0) {
		stop();
		signal = p_signal;
		handler = p_handler;
		signal.connect(handler, p_flags);
	}

private:
	Signal signal;
	Callable handler;

	void stop() {
		if (signal.get_object() && signal.is_connected(handler)) {
			signal.disconnect(handler);
		}
	}
};

// For an action that is only updated when one of its variables is written. It wouldn't notice that another node has
// taken the place of its own, as in a panel that is made anew: `write` is called then.
template <typename T, typename F>
void write_on_next_too(const Work<T> &work, Node *node, F write) {
	FollowedNode &followed = work.template remembered<FollowedNode>();
	const uint64_t id = node ? node->get_instance_id() : 0;
	if (!work.every_frame() || work->needs_every_tick_default() || (node && id == followed.id)) {
		return;
	}
	followed.id = id;
	if (node) {
		// Not at once: its whole branch may only be on its way to another place.
		followed.hear(Signal(node, TW_NAME("tree_exited")),
				work.later("Tarnwick following a control",
						[=](Work<T> &late, const LateArguments &) { write_on_next_too(late, nullptr, write); }),
				Object::CONNECT_DEFERRED);
	} else if (SceneTree *tree = work.tree()) {
		followed.hear(Signal(tree, TW_NAME("process_frame")),
				work.later("Tarnwick looking for a control", [=](Work<T> &late, const LateArguments &) {
					if (late.still_here() && late.node(late->node_path)) {
						write(late);
					}
				}));
	}
}

// For a slot that has words on the screen and waits for the player. In another language `reword` is called, to fill
// them in anew. Once all that could be answered with has been freed, `end` is called to end the wait. It looks every
// frame, since no signal tells of either.
template <typename T, typename Reword, typename End>
void while_asking(const Work<T> &work, const Array &controls, const char *text, Reword reword, End end) {
	SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	const auto language = [] { return TranslationServer::get_singleton()->get_locale(); };
	const auto look = [=, last = std::make_shared<String>(language())](Work<T> &late, const LateArguments &) {
		for (int64_t i = 0; i < controls.size(); i++) {
			if (object_in(controls[i])) {
				if (const String now = language(); std::exchange(*last, now) != now) {
					reword(late);
				}
				return;
			}
		}
		end(late);
	};
	listen(work, tree, TW_NAME("process_frame"), text, look);
}

} // namespace godot
