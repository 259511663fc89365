/*
 * Ties a Dictionary to the key and value types given in C++, by telling the engine both when it is
 * built. Construction from other entries converts them where the types differ, while assignment
 * refuses and reports it.
 */
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant_type_of.hpp>

namespace godot {

template <typename K, typename V>
class TypedDictionary : public Dictionary {
	// A tag that picks the constructor which skips set_typed().
	enum Untyped { UNTYPED };
	explicit TypedDictionary(Untyped) {}

public:
	TypedDictionary() {
		set_typed(variant_type_of<K>(), class_name_of<K>(), Variant(), variant_type_of<V>(), class_name_of<V>(),
				Variant());
	}
	// One typed alike is shared, another is copied, each entry converted.
	TypedDictionary(const Dictionary &p_dictionary) : TypedDictionary() {
		if (is_same_typed(p_dictionary)) {
			Dictionary::operator=(p_dictionary);
		} else {
			assign(p_dictionary);
		}
	}
	TypedDictionary(const Variant &p_variant) : TypedDictionary(Dictionary(p_variant)) {}
	TypedDictionary(std::initializer_list<std::pair<Variant, Variant>> p_init) : TypedDictionary(Dictionary(p_init)) {}
	// For the engine to fill.
	static TypedDictionary untyped() { return TypedDictionary(UNTYPED); }

	void operator=(const Dictionary &p_dictionary) {
		// Returns after the message, so this dictionary keeps the entries it had.
		ERR_FAIL_COND_MSG(!is_same_typed(p_dictionary), "Cannot assign a dictionary with a different element type.");
		Dictionary::operator=(p_dictionary);
	}
};

} // namespace godot
