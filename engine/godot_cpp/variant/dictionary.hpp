/*
 * Declares a dictionary that is a handle to shared data: copying it copies a pointer, and
 * duplicate is what makes separate entries. The public part is the interface that extensions also
 * use, with an optional type for keys and one for values. The parts marked ENGINE_ONLY give the
 * engine direct access to the entries and to the recursive methods, which take the depth reached
 * so far.
 */
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <initializer_list>
#include <utility>

namespace godot {

class Array;
class StringName;
class Variant;
struct ContainerType;
// Left incomplete here, so its members can only be used where it is defined, in the source file.
struct DictionaryData;
struct DictionaryEntries;

// Values by key, in the order in which the keys came, shared by every copy.
class Dictionary {
	[[no_unique_address]] MadeByEngine made_by_engine;
	// Null only after a move. The methods use it unchecked, so a dictionary that was moved from
	// must be assigned to before it is used.
	DictionaryData *data;
	friend class Variant;

	// What was held before leaks in the engine's own binding layer. An extension initialises, or assigns a constant.
	ENGINE_ONLY
	Dictionary &operator=(Dictionary &&p_other) noexcept;

private:
	explicit Dictionary(DictionaryData *p_data);

protected:
	// From here on both dictionaries see each other's writes, as after operator=.
	void share(const Dictionary &p_other);

public:
	Dictionary();
	Dictionary(const Dictionary &p_other);
	Dictionary(Dictionary &&p_other) noexcept;
	Dictionary(std::initializer_list<std::pair<Variant, Variant>> p_init);
	Dictionary(const Dictionary &p_base, int64_t p_key_type, const StringName &p_key_class_name,
			const Variant &p_key_script, int64_t p_value_type, const StringName &p_value_class_name,
			const Variant &p_value_script);
	~Dictionary();
	Dictionary &operator=(const Dictionary &p_other);

	int64_t size() const;
	bool is_empty() const { return size() == 0; }
	void clear();
	// Keeps this dictionary's data and types and replaces the entries, so holders of the same data
	// see the new content.
	void assign(const Dictionary &p_dictionary);
	void sort();
	void merge(const Dictionary &p_dictionary, bool p_overwrite = false);
	// Works on a shallow duplicate, so it is also possible for a read-only dictionary.
	Dictionary merged(const Dictionary &p_dictionary, bool p_overwrite = false) const;
	bool has(const Variant &p_key) const;
	bool has_all(const Array &p_keys) const;
	Variant find_key(const Variant &p_value) const;
	bool erase(const Variant &p_key);
	int64_t hash() const;
	Array keys() const;
	Array values() const;
	// Even a shallow duplicate has entries of its own. With p_deep the keys and values are
	// duplicated too.
	Dictionary duplicate(bool p_deep = false) const;
	Variant get(const Variant &p_key, const Variant &p_default) const;
	Variant get_or_add(const Variant &p_key, const Variant &p_default);
	bool set(const Variant &p_key, const Variant &p_value);

	// Makes the entry when there is none. The reference is good until the entry is erased.
	Variant &operator[](const Variant &p_key);
	// Never adds an entry. A missing key is reported as an error and gives nil, so use get or has
	// where that is expected.
	const Variant &operator[](const Variant &p_key) const;

	void set_typed(uint32_t p_key_type, const StringName &p_key_class_name, const Variant &p_key_script,
			uint32_t p_value_type, const StringName &p_value_class_name, const Variant &p_value_script);
	bool is_typed() const;
	bool is_typed_key() const;
	bool is_typed_value() const;
	bool is_same_typed(const Dictionary &p_dictionary) const;
	bool is_same_typed_key(const Dictionary &p_dictionary) const;
	bool is_same_typed_value(const Dictionary &p_dictionary) const;
	int64_t get_typed_key_builtin() const;
	int64_t get_typed_value_builtin() const;
	StringName get_typed_key_class_name() const;
	StringName get_typed_value_class_name() const;
	Variant get_typed_key_script() const;
	Variant get_typed_value_script() const;
	void make_read_only();
	bool is_read_only() const;

	bool operator==(const Dictionary &p_other) const;
	bool operator!=(const Dictionary &p_other) const { return !(*this == p_other); }

	ENGINE_ONLY
	// Null when there is no such key.
	const Variant *getptr(const Variant &p_key) const;
	// Compares the data, not the content: two dictionaries with equal entries can still be
	// different instances.
	bool is_same_instance(const Dictionary &p_other) const { return data == p_other.data; }
	const void *id() const { return data; }
	const ContainerType &key_type() const;
	const ContainerType &value_type() const;
	// See core/containers.hpp.
	const DictionaryEntries &entries() const;
	// Callers inside a nested comparison pass their depth on, so that the limit counts across the
	// levels. Start with 0.
	bool recursive_equal(const Dictionary &p_dictionary, int p_depth) const;
	uint32_t recursive_hash(int p_depth) const;
	Dictionary recursive_duplicate(bool p_deep, int p_depth) const;
};

} // namespace godot
