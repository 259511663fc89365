#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

// A name that the engine keeps once: it is the pointer to what is kept, or null.
class StringName : public EngineValue<StringName, GDEXTENSION_VARIANT_TYPE_STRING_NAME, 8> {
public:
	StringName() = default;
	StringName(const char *p_latin1, bool p_static = false);

#include <godot_cpp/variant/string_name_members.hpp>

	using EngineValue::operator==;
	using EngineValue::operator!=;
	bool operator==(const String &p_text) const {
		return String(*this) == p_text;
	}
	bool operator!=(const String &p_text) const {
		return String(*this) != p_text;
	}
	// A steady order, but not the alphabet's.
	bool operator<(const StringName &p_other) const {
		return is_before<GDEXTENSION_VARIANT_OP_LESS>(p_other);
	}
	bool operator>(const StringName &p_other) const {
		return p_other < *this;
	}
	String operator+(const String &p_text) const {
		return String(*this) + p_text;
	}
	String operator%(const Variant &p_value) const;

private: // The binding layer that games ship with lacks them.
	bool operator==(const char *p_text) const;
	bool operator!=(const char *p_text) const;
	String operator+(const char *p_text) const;
};

bool operator==(const char *p_text, const StringName &p_name) = delete;
bool operator!=(const char *p_text, const StringName &p_name) = delete;

} // namespace godot

// A literal as a name that is looked up once. It stays until the process ends, when there is no engine to give it back
// to.
#define SNAME(m_text)                                                                                                  \
	([]() -> const ::godot::StringName & {                                                                             \
		static const ::godot::StringName &name = *new ::godot::StringName(m_text, true);                               \
		return name;                                                                                                   \
	})()
