#pragma once

#include "nodes.hpp"

#include <utility>

namespace godot {

// The engine tells a whole branch that it was shown, hidden or switched on. Until the last has heard it, the parents on
// the way take no child and let none go, and there is no asking which ones are at it. So whoever hears such news keeps
// one of these while it acts on it.
class HeardFromAbove {
public:
	explicit HeardFromAbove(const Node *p_hearer) : hearer(p_hearer), outer(std::exchange(innermost, this)) {}
	~HeardFromAbove() { innermost = outer; }
	HeardFromAbove(const HeardFromAbove &) = delete;

	static bool is_being_told_through(const Node *p_parent) {
		for (const HeardFromAbove *news = innermost; news; news = news->outer) {
			if (Node *told = news->hearer.get(); told && told != p_parent && p_parent->is_ancestor_of(told)) {
				return true;
			}
		}
		return false;
	}

private:
	static inline const HeardFromAbove *innermost = nullptr;

	HeldNode hearer;
	const HeardFromAbove *outer;
};

} // namespace godot
