#include "cache.hpp"

using namespace godot;

CacheBase *CacheBase::first = nullptr;

CacheBase::CacheBase() : next(first) {
	first = this;
}

void CacheBase::release_all() {
	for (CacheBase *entry = first; entry; entry = entry->next) {
		entry->release();
	}
}
