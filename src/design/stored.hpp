#pragma once

#include "base/name.hpp"

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/property_info.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

// A field that is saved as it stands, with the accessors the engine asks for. peek_...() saves the copy that a getter
// makes, which for a name, a list or a Ref is two calls into the engine.
#define TW_STORED(m_type, m_name, ...)                                                                                 \
	TW_STORED_UNSET(m_type, m_name, __VA_ARGS__)                                                                       \
	void set_##m_name(const m_type &p_value) {                                                                         \
		m_name = p_value;                                                                                              \
	}

// The same for a setter that does more.
#define TW_STORED_UNSET(m_type, m_name, ...)                                                                           \
private:                                                                                                               \
	m_type m_name{ __VA_ARGS__ };                                                                                      \
                                                                                                                       \
public:                                                                                                                \
	m_type get_##m_name() const {                                                                                      \
		return m_name;                                                                                                 \
	}                                                                                                                  \
	const m_type &peek_##m_name() const {                                                                              \
		return m_name;                                                                                                 \
	}

// In _bind_methods(), under its own name: TW_BIND(set_value, "variable_name", "value");
#define TW_BIND(m_name, ...) ClassDB::bind_method(D_METHOD(#m_name, ##__VA_ARGS__), &self_type::m_name)
#define TW_BIND_STATIC(m_name, ...)                                                                                    \
	ClassDB::bind_static_method(get_class_static(), D_METHOD(#m_name, ##__VA_ARGS__), &self_type::m_name)

#define TW_BIND_STORED(m_name)                                                                                         \
	ClassDB::bind_method(D_METHOD("set_" #m_name, #m_name), &self_type::set_##m_name);                                 \
	ClassDB::bind_method(D_METHOD("get_" #m_name), &self_type::get_##m_name)

#define TW_ADD_STORED(m_type, m_name, ...)                                                                             \
	ADD_PROPERTY(PropertyInfo(m_type, #m_name, ##__VA_ARGS__), "set_" #m_name, "get_" #m_name)

// The inspector offers exactly this class for the items of the list.
template <typename T>
PropertyInfo list_of(const char *p_name) {
	return PropertyInfo(Variant::ARRAY, p_name, PROPERTY_HINT_TYPE_STRING,
			vformat("%d/%d:%s", Variant::OBJECT, PROPERTY_HINT_RESOURCE_TYPE, T::get_class_static()));
}

// What is edited while the game runs is sent to it, and the resources in a list become mere ids on the way, which no
// list here can hold. Whoever is given one keeps what it has.
inline bool has_lost_its_resources(const Variant &p_value) {
	return p_value.get_type() == Variant::ARRAY &&
			Array(p_value).get_typed_class_name() == TW_NAME("EncodedObjectAsID");
}

template <typename T>
PropertyInfo one_of(const char *p_name) {
	return PropertyInfo(Variant::OBJECT, p_name, PROPERTY_HINT_RESOURCE_TYPE, T::get_class_static());
}

} // namespace godot
