/*
 * Chains each table into a list as it is constructed, for release_all() to walk.
 */
#include "per_kind.hpp"

using namespace godot;

std::recursive_mutex PerKindTable::mutex;
PerKindTable *PerKindTable::first = nullptr;

PerKindTable::PerKindTable() : next(first) {
	first = this;
}

void PerKindTable::release_all() {
	for (PerKindTable *table = first; table; table = table->next) {
		table->release();
	}
}
