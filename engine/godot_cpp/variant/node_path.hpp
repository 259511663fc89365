/*
 * Declares a path as a handle to counted data that stays unchanged after construction, so copies
 * never need to be separated. Assigning swaps the pointers, and the destructor drops this path's
 * hold. The engine-only part adds direct access to the lists and comparisons with text, which
 * parse the text into a path first.
 */
#pragma once

#include <godot_cpp/variant/string_name.hpp>

#include <atomic>
#include <vector>

namespace godot {

class NodePath {
	struct Data;
	[[no_unique_address]] MadeByEngine made_by_engine;
	// Null is the empty path, so a default path costs no allocation.
	Data *data = nullptr;

	void release();

public:
	NodePath() = default;
	NodePath(const NodePath &p_other);
	// The source becomes an empty path and can still be used.
	NodePath(NodePath &&p_other) noexcept : data(p_other.data) { p_other.data = nullptr; }
	NodePath(const String &p_path);
	NodePath(const char *p_path) : NodePath(String(p_path)) {}
	NodePath(const std::vector<StringName> &p_names, const std::vector<StringName> &p_subnames, bool p_absolute);
	~NodePath() { release(); }
	NodePath &operator=(const NodePath &p_other) {
		NodePath copy(p_other);
		std::swap(data, copy.data);
		return *this;
	}
	// The old data goes to the source and is freed when that one goes.
	NodePath &operator=(NodePath &&p_other) noexcept {
		std::swap(data, p_other.data);
		return *this;
	}

	bool is_absolute() const;
	// "/" isn't empty, though it has no names.
	bool is_empty() const { return data == nullptr; }
	int64_t get_name_count() const;
	StringName get_name(int64_t p_idx) const;
	int64_t get_subname_count() const;
	StringName get_subname(int64_t p_idx) const;
	StringName get_concatenated_names() const;
	StringName get_concatenated_subnames() const;
	// Negative places count from the end, and p_end is clamped to the number of parts, so the
	// default means up to the end.
	NodePath slice(int64_t p_begin, int64_t p_end = 2147483647) const;
	// The names before the colon become part of the property's name.
	NodePath get_as_property_path() const;
	int64_t hash() const;

	bool operator==(const NodePath &p_path) const;
	bool operator!=(const NodePath &p_path) const { return !(*this == p_path); }

	ENGINE_ONLY
	// For loops over the parts without a count at every step.
	const std::vector<StringName> &names() const;
	const std::vector<StringName> &subnames() const;
	bool operator==(const String &p_path) const { return *this == NodePath(p_path); }
	bool operator!=(const String &p_path) const { return *this != NodePath(p_path); }
	bool operator==(const char *p_path) const { return *this == NodePath(p_path); }
	bool operator!=(const char *p_path) const { return *this != NodePath(p_path); }
};

} // namespace godot
