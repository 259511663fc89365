#pragma once

#include "base/name.hpp"
#include "base/values.hpp"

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

// A field's accessors and its property. After the name comes what a PropertyInfo takes, unless its type says it all.
#define TW_BIND_STORED(m_name, ...) TW_BIND_STORED_AS(#m_name, m_name, ##__VA_ARGS__)
// The same for a setter that calls its argument something else.
#define TW_BIND_STORED_AS(m_argument, m_name, ...)                                                                     \
	ClassDB::bind_method(D_METHOD("set_" #m_name, m_argument), &self_type::set_##m_name);                              \
	ClassDB::bind_method(D_METHOD("get_" #m_name), &self_type::get_##m_name);                                          \
	ADD_PROPERTY(property_of<decltype(std::declval<self_type &>().get_##m_name())>(#m_name, ##__VA_ARGS__),            \
			"set_" #m_name, "get_" #m_name)

// What the inspector is told of a property by its type alone: which resource it takes, or what a list may hold.
template <typename V>
struct FieldHint {
	static void give(PropertyInfo &r_property) {}
};
template <typename R>
struct FieldHint<Ref<R>> {
	static void give(PropertyInfo &r_property) {
		r_property.hint = PROPERTY_HINT_RESOURCE_TYPE;
		r_property.hint_string = r_property.class_name = R::get_class_static();
	}
};
template <typename E>
struct FieldHint<TypedArray<E>> {
	static void give(PropertyInfo &r_property) {
		r_property.hint = PROPERTY_HINT_TYPE_STRING;
		if constexpr (std::is_base_of_v<Object, E>) {
			r_property.hint_string =
					vformat("%d/%d:%s", Variant::OBJECT, PROPERTY_HINT_RESOURCE_TYPE, E::get_class_static());
		} else {
			r_property.hint_string = vformat("%d:", GetTypeInfo<E>::VARIANT_TYPE);
		}
	}
};

template <typename T, typename... Hint>
PropertyInfo property_of(const char *p_name, const Hint &...p_hint) {
	PropertyInfo property(Variant::Type(GetTypeInfo<T>::VARIANT_TYPE), p_name, p_hint...);
	if constexpr (sizeof...(Hint) == 0) {
		FieldHint<T>::give(property);
	}
	return property;
}

// What is edited while the game runs is sent to it, and the resources in a list or a table become mere ids on the way.
// Whoever is given one keeps what it has.
inline bool has_lost_its_resources(const Variant &p_value) {
	if (p_value.get_type() == Variant::ARRAY && Array(p_value).get_typed_builtin() == Variant::OBJECT) {
		return Array(p_value).get_typed_class_name() == TW_NAME("EncodedObjectAsID");
	}
	// Nothing that goes too deep is sent: a script has made it, such as a bag whose things know it.
	bool has_lost_one = false;
	holds_one(p_value, [&](const Variant &value) {
		const Object *object = object_in(value);
		return has_lost_one = object && object->is_class("EncodedObjectAsID");
	});
	return has_lost_one;
}

} // namespace godot
