#include "spawn_chain.hpp"

#include "base/cause.hpp"
#include "toolbox/nodes/add_child.hpp"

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
	int depth;
};

// Of the spawn that is being added just now, or that has led to this. Null for none.
const Link *link_now() {
	return static_cast<const Link *>(Cause::get().get());
}

} // namespace

ChainState godot::ask_spawn_chain() {
	const Link *link = link_now();
	if (!link) {
		return ChainState::MAY_GROW;
	}
	Chain &chain = *link->chain;
	if (chain.is_cut_off) {
		return ChainState::CUT_OFF;
	}
	chain.deep_spawns += link->depth >= deep_from;
	chain.is_cut_off = link->depth >= most_depth || chain.deep_spawns > most_deep_spawns;
	return chain.is_cut_off ? ChainState::RUNS_AWAY : ChainState::MAY_GROW;
}

void godot::add_spawned(TWMachineBase *machine, Node *parent, Node *node) {
	const Link *from = link_now();
	const Link next = { from ? from->chain : std::make_shared<Chain>(), from ? from->depth + 1 : 1 };
	join_safely(machine, parent, node, "Spawn: add later",
			[link = std::make_shared<const Link>(next)](Node *under, Node *spawned) {
				const Cause cause(link);
				add_named_child(under, spawned);
			});
}
