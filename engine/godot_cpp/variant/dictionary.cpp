/*
 * Implements the dictionary on top of one counted DictionaryData that its copies point to, so a
 * write through one copy is seen through the others. Writes first check the read-only flag, then
 * mostly pass keys and values through the two container types before they reach the entries.
 * Operations that replace the whole content build new entries aside and swap them in at the end.
 * Duplicating, comparing and hashing go down into nested values and carry a depth along, which
 * ends the recursion in a dictionary that contains itself.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <core/containers.hpp>
#include <core/merge_sort.hpp>

#include <atomic>

namespace godot {

// What copies have in common, the types and the read-only flag included. The counter is atomic,
// but the entries have no lock of their own.
struct DictionaryData {
	// Starts at 1 for the dictionary that creates it. Whoever brings it to 0 deletes the data.
	std::atomic<uint32_t> holders{ 1 };
	DictionaryEntries entries;
	ContainerType key_type;
	ContainerType value_type;
	bool read_only = false;
};

// Depths 0 to 100 are worked through. At 101 the recursive methods report an error and return a
// fixed result.
static constexpr int DEEPEST = 100;

// The argument is what the method returns on failure. Void methods leave it empty. Needs data to
// be non-null.
#define FAIL_IF_READ_ONLY(...) ERR_FAIL_COND_V_MSG(data->read_only, __VA_ARGS__, "Dictionary is in read-only state.")

Dictionary::Dictionary() : data(new DictionaryData) {}
Dictionary::Dictionary(const Dictionary &p_other) : data(p_other.data) {
	data->holders.fetch_add(1, std::memory_order_relaxed);
}
// Whoever is moved from may only be assigned to or go.
Dictionary::Dictionary(Dictionary &&p_other) noexcept : data(p_other.data) {
	p_other.data = nullptr;
}
// The new dictionary is untyped, so the pairs go straight in without a type check.
Dictionary::Dictionary(std::initializer_list<std::pair<Variant, Variant>> p_init) : Dictionary() {
	for (const std::pair<Variant, Variant> &entry : p_init) {
		data->entries.insert(entry.first, entry.second);
	}
}
// The delegated constructor gives an empty, untyped dictionary with one holder, which is what
// set_typed demands. The types must be set before assign, as assign converts to them. If an entry
// can't be converted, the result is typed but empty.
Dictionary::Dictionary(const Dictionary &p_base, int64_t p_key_type, const StringName &p_key_class_name,
		const Variant &p_key_script, int64_t p_value_type, const StringName &p_value_class_name,
		const Variant &p_value_script) :
		Dictionary() {
	set_typed(uint32_t(p_key_type), p_key_class_name, p_key_script, uint32_t(p_value_type), p_value_class_name,
			p_value_script);
	assign(p_base);
}
Dictionary::~Dictionary() {
	// Data is null after a move. The release and acquire order makes the other holders' earlier
	// writes visible to the one that deletes.
	if (data && data->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
		delete data;
	}
}
Dictionary &Dictionary::operator=(const Dictionary &p_other) {
	share(p_other);
	return *this;
}
Dictionary &Dictionary::operator=(Dictionary &&p_other) noexcept {
	std::swap(data, p_other.data);
	return *this;
}
// The copy raises the count before the old data is let go, so assigning a dictionary to itself
// works. The old data is dropped when the local goes, after this already points to the new.
void Dictionary::share(const Dictionary &p_other) {
	Dictionary copy(p_other);
	std::swap(data, copy.data);
}

int64_t Dictionary::size() const {
	return data->entries.size();
}
const DictionaryEntries &Dictionary::entries() const {
	return data->entries;
}
void Dictionary::clear() {
	FAIL_IF_READ_ONLY();
	// What is freed with the values may look at the dictionary.
	DictionaryEntries gone;
	std::swap(gone, data->entries);
}

const Variant *Dictionary::getptr(const Variant &p_key) const {
	const Variant *value = data->entries.getptr(p_key);
	return value;
}
bool Dictionary::has(const Variant &p_key) const {
	return data->entries.has(p_key);
}
// True for an empty array.
bool Dictionary::has_all(const Array &p_keys) const {
	for (const Variant &key : p_keys) {
		if (!has(key)) {
			return false;
		}
	}
	return true;
}
Variant Dictionary::get(const Variant &p_key, const Variant &p_default) const {
	const Variant *value = getptr(p_key);
	return value ? *value : p_default;
}

// An existing key is looked up as given, before any type check. Otherwise the key is checked and
// an entry is made for it, even if the caller only wants to read.
Variant &Dictionary::operator[](const Variant &p_key) {
	// What is written under a key that doesn't fit, or to a dictionary that mustn't change, is lost.
	static thread_local Variant lost;
	Variant *value = data->entries.getptr(p_key);
	if (data->read_only) {
		// The caller gets a copy of the value, so that writing to it leaves the dictionary alone.
		// The next such miss on the same thread overwrites it.
		return lost = value ? *value : Variant();
	}
	if (value) {
		return *value;
	}
	// The check takes a variable it may change, so it gets a copy of the key.
	Variant key = p_key;
	if (!data->key_type.accept(key, "TypedDictionary.Key", "use `operator[]`")) {
		return lost = Variant();
	}
	// A typed dictionary mustn't hold nil where a built-in type is due, so the default of the type
	// goes in, such as 0 for INT. Untyped values and objects start as nil.
	Variant blank;
	if (data->value_type.is_typed() && data->value_type.type != Variant::OBJECT) {
		GDExtensionCallError error = {};
		Variant::construct(data->value_type.type, blank, nullptr, 0, error);
	}
	return data->entries.insert(key, blank)->value;
}
const Variant &Dictionary::operator[](const Variant &p_key) const {
	static const Variant nothing;
	const Variant *value = getptr(p_key);
	ERR_FAIL_NULL_V_MSG(
			value, nothing, "Tried to get the value of a key that the dictionary hasn't: " + p_key.stringify() + ".");
	return *value;
}
bool Dictionary::set(const Variant &p_key, const Variant &p_value) {
	FAIL_IF_READ_ONLY(false);
	Variant key = p_key;
	Variant value = p_value;
	// Both checks come before the insertion, so a value that doesn't fit leaves no entry behind
	// for its key.
	if (!data->key_type.accept(key, "TypedDictionary.Key", "set") ||
			!data->value_type.accept(value, "TypedDictionary.Value", "set")) {
		return false;
	}
	data->entries.insert(key, value);
	return true;
}
// An existing value wins, even in a read-only dictionary. When set refuses, p_default is returned
// and nothing has been added.
Variant Dictionary::get_or_add(const Variant &p_key, const Variant &p_default) {
	const Variant *value = getptr(p_key);
	if (value) {
		return *value;
	}
	return set(p_key, p_default) ? *getptr(p_key) : p_default;
}
bool Dictionary::erase(const Variant &p_key) {
	FAIL_IF_READ_ONLY(false);
	const Variant *value = getptr(p_key);
	const Variant gone = value ? *value : Variant(); // What it frees may look at the dictionary.
	// The key is copied because p_key may refer to the one inside the entry that is being erased.
	// The value saved above is freed on return, when the entry is already gone.
	return data->entries.erase(Variant(p_key));
}

// The array takes on the key type, set while it is still empty, and follows the order of the
// entries.
Array Dictionary::keys() const {
	Array keys;
	if (data->key_type.is_typed()) {
		keys.set_typed(data->key_type.type, data->key_type.class_name, data->key_type.script);
	}
	keys.reserve(size());
	for (const KeyValue<Variant, Variant> &entry : data->entries) {
		keys.push_back(entry.key);
	}
	return keys;
}
Array Dictionary::values() const {
	Array values;
	if (data->value_type.is_typed()) {
		values.set_typed(data->value_type.type, data->value_type.class_name, data->value_type.script);
	}
	values.reserve(size());
	for (const KeyValue<Variant, Variant> &entry : data->entries) {
		values.push_back(entry.value);
	}
	return values;
}
// Goes through the entries in order and returns the first match. Nil means none was found, or that
// the key itself is nil.
Variant Dictionary::find_key(const Variant &p_value) const {
	for (const KeyValue<Variant, Variant> &entry : data->entries) {
		if (VariantComparator::compare(entry.value, p_value)) {
			return entry.key;
		}
	}
	return Variant();
}

// Sorts the keys as an array, then inserts them in that order into new entries. A reference from
// before doesn't carry over to the rebuilt entries.
void Dictionary::sort() {
	FAIL_IF_READ_ONLY();
	Array sorted = this->keys();
	sorted.sort();
	DictionaryEntries entries;
	for (const Variant &key : sorted) {
		entries.insert(key, data->entries.get(key));
	}
	std::swap(data->entries, entries);
}
void Dictionary::merge(const Dictionary &p_dictionary, bool p_overwrite) {
	FAIL_IF_READ_ONLY();
	// Merging with itself changes nothing, and going on would write to the entries while looping
	// over them.
	if (data == p_dictionary.data) {
		return;
	}
	for (const KeyValue<Variant, Variant> &entry : p_dictionary.data->entries) {
		// {a: 1} merged with {a: 2, b: 3} gives {a: 1, b: 3}, or {a: 2, b: 3} with p_overwrite.
		// Each entry goes through set, so one of the wrong type is refused while the others still
		// go in.
		if (p_overwrite || !has(entry.key)) {
			set(entry.key, entry.value);
		}
	}
}
Dictionary Dictionary::merged(const Dictionary &p_dictionary, bool p_overwrite) const {
	Dictionary copy = duplicate();
	copy.merge(p_dictionary, p_overwrite);
	return copy;
}

Dictionary Dictionary::duplicate(bool p_deep) const {
	return recursive_duplicate(p_deep, 0);
}
// The copy keeps the types but not the read-only state, so a duplicate can be written to.
Dictionary Dictionary::recursive_duplicate(bool p_deep, int p_depth) const {
	Dictionary copy;
	copy.data->key_type = data->key_type;
	copy.data->value_type = data->value_type;
	// The types are set before this, so even the empty result of a failure is typed like the
	// original.
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, copy, "Max recursion reached");
	for (const KeyValue<Variant, Variant> &entry : data->entries) {
		if (p_deep) {
			copy.data->entries.insert(entry.key.recursive_duplicate(true, p_depth + 1),
					entry.value.recursive_duplicate(true, p_depth + 1));
		} else {
			copy.data->entries.insert(entry.key, entry.value);
		}
	}
	return copy;
}

bool Dictionary::operator==(const Dictionary &p_other) const {
	return recursive_equal(p_other, 0);
}
bool Dictionary::recursive_equal(const Dictionary &p_dictionary, int p_depth) const {
	if (data == p_dictionary.data) {
		return true;
	}
	// With equal sizes and unique keys, finding each key of this one in the other is enough. No
	// second pass is needed to find extra keys there.
	if (size() != p_dictionary.size()) {
		return false;
	}
	// Two dictionaries nested this deep count as equal here, so the levels above decide. Types and
	// read-only state play no part in the comparison.
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, true, "Max recursion reached");
	for (const KeyValue<Variant, Variant> &entry : data->entries) {
		const Variant *other = p_dictionary.getptr(entry.key);
		if (!other || !entry.value.hash_compare(*other, p_depth + 1, false)) {
			return false;
		}
	}
	return true;
}
int64_t Dictionary::hash() const {
	return recursive_hash(0);
}
uint32_t Dictionary::recursive_hash(int p_depth) const {
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, 0, "Max recursion reached");
	// The order counts, though it doesn't for equality.
	uint32_t hash = hash_murmur3_one_32(Variant::DICTIONARY);
	for (const KeyValue<Variant, Variant> &entry : data->entries) {
		// The key goes in before its value, so {1: 2} and {2: 1} feed the chain differently.
		hash = hash_murmur3_one_32(uint32_t(entry.key.recursive_hash(p_depth + 1)), hash);
		hash = hash_murmur3_one_32(uint32_t(entry.value.recursive_hash(p_depth + 1)), hash);
	}
	return hash_fmix32(hash);
}

// Sets both types in one go, as typing just one side already makes is_typed true and bars a second
// call. The dictionary must be empty because existing entries aren't checked, and unshared because
// the type would change for the other holders too.
void Dictionary::set_typed(uint32_t p_key_type, const StringName &p_key_class_name, const Variant &p_key_script,
		uint32_t p_value_type, const StringName &p_value_class_name, const Variant &p_value_script) {
	FAIL_IF_READ_ONLY();
	ERR_FAIL_COND_MSG(!is_empty(), "Type can only be set when dictionary is empty.");
	ERR_FAIL_COND_MSG(data->holders > 1, "Type can only be set when dictionary has no more than one user.");
	ERR_FAIL_COND_MSG(is_typed(), "Type can only be set once.");
	ERR_FAIL_COND_MSG((!p_key_class_name.is_empty() && p_key_type != Variant::OBJECT) ||
					(!p_value_class_name.is_empty() && p_value_type != Variant::OBJECT),
			"Class names can only be set for type OBJECT.");
	data->key_type = { Variant::Type(p_key_type), p_key_class_name, p_key_script };
	data->value_type = { Variant::Type(p_value_type), p_value_class_name, p_value_script };
}
const ContainerType &Dictionary::key_type() const {
	return data->key_type;
}
const ContainerType &Dictionary::value_type() const {
	return data->value_type;
}
bool Dictionary::is_typed() const {
	return is_typed_key() || is_typed_value();
}
bool Dictionary::is_typed_key() const {
	return data->key_type.is_typed();
}
bool Dictionary::is_typed_value() const {
	return data->value_type.is_typed();
}
bool Dictionary::is_same_typed(const Dictionary &p_dictionary) const {
	return is_same_typed_key(p_dictionary) && is_same_typed_value(p_dictionary);
}
bool Dictionary::is_same_typed_key(const Dictionary &p_dictionary) const {
	return data->key_type == p_dictionary.data->key_type;
}
bool Dictionary::is_same_typed_value(const Dictionary &p_dictionary) const {
	return data->value_type == p_dictionary.data->value_type;
}
int64_t Dictionary::get_typed_key_builtin() const {
	return data->key_type.type;
}
int64_t Dictionary::get_typed_value_builtin() const {
	return data->value_type.type;
}
StringName Dictionary::get_typed_key_class_name() const {
	return data->key_type.class_name;
}
StringName Dictionary::get_typed_value_class_name() const {
	return data->value_type.class_name;
}
Variant Dictionary::get_typed_key_script() const {
	return data->key_type.script;
}
Variant Dictionary::get_typed_value_script() const {
	return data->value_type.script;
}
// Affects the copies that share the data as well, and can't be undone. Containers held as values
// keep their own state.
void Dictionary::make_read_only() {
	data->read_only = true;
}
bool Dictionary::is_read_only() const {
	return data->read_only;
}

// Copies the entries and converts them to this dictionary's types, unlike operator=, which takes
// over the other's data with its types. The first entry that can't be converted ends it with the
// old content untouched.
void Dictionary::assign(const Dictionary &p_dictionary) {
	FAIL_IF_READ_ONLY();
	DictionaryEntries entries;
	for (const KeyValue<Variant, Variant> &entry : p_dictionary.data->entries) {
		Variant key = entry.key;
		Variant value = entry.value;
		// The messages use the entry's own key and value, since the local copies may have been
		// changed by the conversion.
		ERR_FAIL_COND_MSG(!data->key_type.convert(key),
				vformat("Unable to convert key from \"%s\" to \"%s\".", Variant::get_type_name(entry.key.get_type()),
						data->key_type.get_name()));
		ERR_FAIL_COND_MSG(!data->value_type.convert(value),
				vformat("Unable to convert value at key \"%s\" from \"%s\" to \"%s\".", entry.key,
						Variant::get_type_name(entry.value.get_type()), data->value_type.get_name()));
		entries.insert(key, value);
	}
	std::swap(data->entries, entries);
}

} // namespace godot
