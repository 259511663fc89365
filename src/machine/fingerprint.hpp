#pragma once

#include <cstdint>

namespace godot {

namespace running {

// A number for a list of numbers, by which machines find what others have made from the same list.
inline void mix(uint64_t &r_fingerprint, uint64_t p_next) {
	r_fingerprint = (r_fingerprint ^ p_next) * 0x9e3779b97f4a7c15u;
	r_fingerprint ^= r_fingerprint >> 32;
}

} // namespace running

} // namespace godot
