#include "spawn_chain.hpp"

#include "toolbox/nodes/add_child.hpp"

#include <memory>
#include <utility>

using namespace godot;

namespace {

constexpr int most_depth = 64;
// A chain that forks, and whose links wait for their parents, grows wide long before it grows deep.
constexpr int deep_from = 4;
constexpr int most_deep_spawns = 10000;

struct Chain {
	int deep_spawns = 0;
	bool is_cut_off = false;
};

struct Link {
	std::shared_ptr<Chain> chain;
	int depth = 0;
};

// Of the spawn that is being added just now.
Link being_added;

} // namespace

ChainState godot::ask_spawn_chain() {
	if (!being_added.chain) {
		return ChainState::MAY_GROW;
	}
	Chain &chain = *being_added.chain;
	if (chain.is_cut_off) {
		return ChainState::CUT_OFF;
	}
	chain.deep_spawns += being_added.depth >= deep_from;
	chain.is_cut_off = being_added.depth >= most_depth || chain.deep_spawns > most_deep_spawns;
	return chain.is_cut_off ? ChainState::RUNS_AWAY : ChainState::MAY_GROW;
}

void godot::add_spawned(TWMachineBase *machine, Node *parent, Node *node) {
	const Link link = { being_added.chain ? being_added.chain : std::make_shared<Chain>(), being_added.depth + 1 };
	join_safely(machine, parent, node, "Spawn: add later", [link](Node *under, Node *spawned) {
		Link outer = std::exchange(being_added, link);
		add_named_child(under, spawned);
		being_added = std::move(outer);
	});
}
