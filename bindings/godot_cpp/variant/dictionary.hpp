#pragma once

#include <godot_cpp/core/engine_value.hpp>

#include <initializer_list>
#include <utility>

namespace godot {

class Array;
class StringName;
class Variant;

// Values by key, in the order in which the keys came, shared by every copy.
class Dictionary : public EngineValue<Dictionary, GDEXTENSION_VARIANT_TYPE_DICTIONARY, 8> {
protected:
	explicit Dictionary(Unmade p_unmade) : EngineValue(p_unmade) {}

public:
	Dictionary() = default;
	Dictionary(std::initializer_list<std::pair<Variant, Variant>> p_entries);

#include <godot_cpp/variant/dictionary_members.hpp>

	// Makes the entry when there is none. The reference is good until the entry is erased.
	Variant &operator[](const Variant &p_key);
	const Variant &operator[](const Variant &p_key) const;

	void set_typed(uint32_t p_key_type, const StringName &p_key_class_name, const Variant &p_key_script,
			uint32_t p_value_type, const StringName &p_value_class_name, const Variant &p_value_script);
};

} // namespace godot
