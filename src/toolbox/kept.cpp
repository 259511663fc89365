/*
 * Each Kept puts itself at the head of one list when made, and release_all walks it, newest first.
 */
#include "kept.hpp"

using namespace godot;

Kept *Kept::first = nullptr;

Kept::Kept() : next(first) {
	first = this;
}

void Kept::release_all() {
	for (Kept *entry = first; entry; entry = entry->next) {
		entry->release();
	}
}
