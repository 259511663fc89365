/*
 * Wraps a 64-bit number as a handle that can be compared and ordered, with 0 standing for no
 * handle.
 */
#pragma once

#include <godot_cpp/core/defs.hpp>

namespace godot {

class RID {
	[[no_unique_address]] MadeByEngine made_by_engine;
	uint64_t id = 0;

public:
	RID() = default;
	// A named function rather than a constructor, so a plain integer doesn't turn into a RID
	// unnoticed.
	static RID from_uint64(uint64_t p_id) {
		RID rid;
		rid.id = p_id;
		return rid;
	}

	bool is_valid() const { return id != 0; }
	// An id of 2^63 or more comes out negative here, while the comparisons below stay unsigned.
	int64_t get_id() const { return int64_t(id); }

	bool operator==(const RID &p_rid) const { return id == p_rid.id; }
	bool operator!=(const RID &p_rid) const { return id != p_rid.id; }
	bool operator<(const RID &p_rid) const { return id < p_rid.id; }
	bool operator>(const RID &p_rid) const { return id > p_rid.id; }
	bool operator<=(const RID &p_rid) const { return id <= p_rid.id; }
	bool operator>=(const RID &p_rid) const { return id >= p_rid.id; }

	ENGINE_ONLY
	bool is_null() const { return id == 0; }
};

} // namespace godot
