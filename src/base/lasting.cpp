/*
 * Ends everything in two passes, as the end functions may still use lasting values.
 */
#include "lasting.hpp"

using namespace godot;

void LastingBase::release_all() {
	AtTheEnd::each([](const AtTheEnd &entry) { entry.end(); });
	each([](LastingBase &entry) { entry.release(); });
}
