#pragma once

#include "findings.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/physics/casting.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

namespace godot {

// What a scene is made of becomes solid only when all of it is there. Whoever looks before that looks again then.
template <typename T, void (*Cast)(Work<T> &)>
void begin_casting(Work<T> &work) {
	const SceneTree *tree = work.tree();
	Node *scene = tree ? scene_or_root(tree) : nullptr;
	if (scene && !scene->is_node_ready()) {
		expect_changes_in(scene);
		return work.machine->begin_after_frame();
	}
	Kind<T>::template do_first<Cast>(work);
}

struct LastCast {
	std::optional<bool> hit;
};

// The event that a cast is to send: that of its first outcome, and after that only of one that isn't the last.
// Asked before anything is stored, as storing may end the state.
class CastOutcome {
public:
	template <typename T>
	CastOutcome(const Work<T> &work, bool p_hit) :
			hit(p_hit), has_changed(is_news(work.template remembered<LastCast>().hit, p_hit)) {}

	template <typename T>
	void tell(const Work<T> &work) const {
		if (has_changed) {
			work.send(hit ? work->hit_event : work->miss_event);
		}
	}

	const bool hit;

private:
	const bool has_changed;
};

} // namespace godot
