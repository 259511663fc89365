/*
 * Searches and replaces text by a pattern that is kept behind an untyped pointer. A null pointer
 * means there is no pattern, which is what is_valid reports. Matches come back as RegExMatch
 * objects.
 */
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/reg_ex_match.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

class RegEx : public RefCounted {
	GDCLASS(RegEx, RefCounted)

	void *code = nullptr;

	void clear();

protected:
	static void _bind_methods();

public:
	// The result is a Ref, so the new object is freed with its last holder.
	static Ref<RegEx> create_from_string(const String &p_pattern, bool p_show_error = true);

	Error compile(const String &p_pattern, bool p_show_error = true);
	bool is_valid() const { return code != nullptr; }
	// Const, so a search leaves the pattern as it was.
	Ref<RegExMatch> search(const String &p_subject, int32_t p_offset = 0, int32_t p_end = -1) const;
	TypedArray<RegExMatch> search_all(const String &p_subject, int32_t p_offset = 0, int32_t p_end = -1) const;
	String sub(const String &p_subject, const String &p_replacement, bool p_all = false, int32_t p_offset = 0,
			int32_t p_end = -1) const;

	~RegEx() override;
};

} // namespace godot
