/*
 * Chains each cache into a list as it is constructed; release_all() runs the end functions first,
 * then releases the caches.
 */
#include "cache.hpp"

using namespace godot;

CacheBase *CacheBase::first = nullptr;

CacheBase::CacheBase() : next(first) {
	first = this;
}

void CacheBase::release_all() {
	for (const AtTheEnd *entry = AtTheEnd::first; entry; entry = entry->next) {
		entry->end();
	}
	for (CacheBase *entry = first; entry; entry = entry->next) {
		entry->release();
	}
}
