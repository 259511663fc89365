#pragma once

#include "base/cache.hpp"
#include "toolbox/nodes/claims.hpp"

#include <godot_cpp/classes/scene_tree.hpp>

#include <optional>

namespace godot {

// What pausing the game has changed, to be put back by whoever lets it run again.
class Pause : CacheBase {
public:
	static Pause &get();

	static constexpr int64_t no_mouse_mode = -1;
	int64_t mouse_mode_before = no_mouse_mode;

	// The process modes that nodes had, by their ids. The add-on's scripts hold the same Dictionary.
	Dictionary &kept_running();

	void keep_running(Node *p_node);
	void put_nodes_back();
	void resume(SceneTree *p_tree, bool p_with_mouse = true);

private:
	struct KeptRunning {
		Claim claim;
		int64_t mode_before;
	};

	std::optional<Dictionary> modes;
	std::vector<KeptRunning> claims;

	void release() override;
};

} // namespace godot
