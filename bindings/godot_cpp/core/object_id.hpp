#pragma once

#include <cstdint>

namespace godot {

// An object's number. It is never given to another object, so it tells a freed one from a live one.
class ObjectID {
	uint64_t id = 0;

public:
	bool is_ref_counted() const { return (id & (uint64_t(1) << 63)) != 0; }
	bool is_valid() const { return id != 0; }
	bool is_null() const { return id == 0; }
	operator uint64_t() const { return id; }
	operator int64_t() const { return int64_t(id); }

	bool operator==(const ObjectID &p_id) const { return id == p_id.id; }
	bool operator!=(const ObjectID &p_id) const { return id != p_id.id; }
	bool operator<(const ObjectID &p_id) const { return id < p_id.id; }

	ObjectID() = default;
	explicit ObjectID(uint64_t p_id) : id(p_id) {}
	explicit ObjectID(int64_t p_id) : id(uint64_t(p_id)) {}
};

} // namespace godot
