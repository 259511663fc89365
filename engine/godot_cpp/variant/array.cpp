/*
 * Implements a counted list of Variants: copies of an Array point at one shared ArrayData, so a
 * change through one handle shows in the others, and duplicate is the way to get a separate list.
 * Writers such as set, push_back and insert first refuse a read-only list, then pass a local copy
 * of the value through the element type before storing it. Methods that build a new list, such as
 * slice and filter, write straight into its items. Sorting, searching and ordering rest on is_less
 * or on a callable, which may itself touch the list while the method runs. The holder count is
 * atomic, but nothing locks the items.
 */
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <core/containers.hpp>
#include <core/merge_sort.hpp>

#include <atomic>

namespace godot {

// The block that the handles to one list share. It starts with one holder, the Array that creates
// it, and the handle that takes the count to zero deletes it.
struct ArrayData {
	std::atomic<uint32_t> holders{ 1 };
	std::vector<Variant> items;
	ContainerType type;
	bool read_only = false;
};

// Limit for nested lists in duplicate, equality and hashing: depths 0 to 100 are worked on, 101 is
// refused with an error.
static constexpr int DEEPEST = 100;

// Leaves the calling method when the list is locked. The arguments are the value to return, so a
// void method passes none.
#define FAIL_IF_READ_ONLY(...) ERR_FAIL_COND_V_MSG(data->read_only, __VA_ARGS__, "Array is in read-only state.")

Array::Array() : data(new ArrayData) {}
// Relaxed order is enough here: p_other already holds the block, so it can't be freed meanwhile.
Array::Array(const Array &p_other) : data(p_other.data) {
	data->holders.fetch_add(1, std::memory_order_relaxed);
}
// Whoever is moved from may only be assigned to or go.
Array::Array(Array &&p_other) noexcept : data(p_other.data) {
	p_other.data = nullptr;
}
Array::Array(std::initializer_list<Variant> p_init) : Array() {
	data->items = p_init;
}
// The type has to come first, as set_typed wants an empty list with one holder. assign then
// converts the values of p_base; if one can't be converted, the new list stays typed and empty.
Array::Array(const Array &p_base, int64_t p_type, const StringName &p_class_name, const Variant &p_script) : Array() {
	set_typed(uint32_t(p_type), p_class_name, p_script);
	assign(p_base);
}
Array::~Array() {
	// data is null after a move. fetch_sub gives the count from before, so 1 means this was the
	// last holder, and acquire-release order makes the writes of earlier holders visible before
	// the delete.
	if (data && data->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
		delete data;
	}
}
Array &Array::operator=(const Array &p_other) {
	share(p_other);
	return *this;
}
// The old block goes to p_other and is let go when that one is destroyed, not here.
Array &Array::operator=(Array &&p_other) noexcept {
	std::swap(data, p_other.data);
	return *this;
}
// Takes hold of the new block before the old one is let go at the end of the scope. That keeps
// self-assignment right, and also the case where p_other lives inside the list that is being
// freed.
void Array::share(const Array &p_other) {
	Array copy(p_other);
	std::swap(data, copy.data);
}

// Defines the conversions both ways between Array and one packed class. The packed side is resized
// first, so that ptrw has room for exactly as many items as the loop writes.
#define FROM_PACKED(m_class)                                                                                           \
	Array::Array(const m_class &p_from) : Array() {                                                                    \
		data->items.assign(p_from.begin(), p_from.end());                                                              \
	}                                                                                                                  \
	m_class::m_class(const Array &p_from) {                                                                            \
		resize(p_from.size());                                                                                         \
		Item *to = ptrw();                                                                                             \
		for (const Variant &value : p_from) {                                                                          \
			*to++ = value;                                                                                             \
		}                                                                                                              \
	}
FROM_PACKED(PackedByteArray)
FROM_PACKED(PackedInt32Array)
FROM_PACKED(PackedInt64Array)
FROM_PACKED(PackedFloat32Array)
FROM_PACKED(PackedFloat64Array)
FROM_PACKED(PackedStringArray)
FROM_PACKED(PackedVector2Array)
FROM_PACKED(PackedVector3Array)
FROM_PACKED(PackedColorArray)
FROM_PACKED(PackedVector4Array)
#undef FROM_PACKED

String PackedByteArray::get_string_from_utf8() const {
	return String::utf8(reinterpret_cast<const char *>(ptr()), size());
}
// Each byte becomes the character of that number, so 65 gives "A"; nothing is decoded across
// bytes.
String PackedByteArray::get_string_from_ascii() const {
	String text;
	for (const uint8_t byte : *this) {
		text += char32_t(byte);
	}
	return text;
}
String PackedByteArray::hex_encode() const {
	String text;
	for (const uint8_t byte : *this) {
		// The padding keeps two digits for each byte: 5 and 16 give "0510", where "510" could not
		// be read back.
		text += String::num_uint64(byte, 16).lpad(2, "0");
	}
	return text;
}

int64_t Array::size() const {
	return int64_t(data->items.size());
}
// A pointer into the vector: it dangles as soon as the list grows beyond its capacity, is swapped
// or is freed.
const Variant *Array::begin() const {
	return data->items.data();
}
const Variant *Array::end() const {
	return data->items.data() + data->items.size();
}

// For the operators that return a reference and so have no value to give back for a bad index.
static void check_index(int64_t p_index, int64_t p_size) {
	if (unlikely(p_index < 0 || p_index >= p_size)) {
		_crash("An index is out of range of an Array.");
	}
}
const Variant &Array::operator[](int64_t p_index) const {
	check_index(p_index, size());
	return data->items[size_t(p_index)];
}
// What is written to a list that mustn't change is lost.
static Variant &nowhere(const Variant &p_value) {
	// One slot for each thread, overwritten by the next such access, so the reference must not be
	// kept.
	static thread_local Variant lost;
	return lost = p_value;
}
// On a read-only list even a plain read through this overload gets a copy in nowhere, not the
// element.
Variant &Array::operator[](int64_t p_index) {
	check_index(p_index, size());
	Variant &value = data->items[size_t(p_index)];
	return data->read_only ? nowhere(value) : value;
}
// Unlike operator[], a bad index gives an error and null here. Negative ones are not counted from
// the end.
Variant Array::get(int64_t p_index) const {
	ERR_FAIL_INDEX_V(p_index, size(), Variant());
	return (*this)[p_index];
}
void Array::set(int64_t p_index, const Variant &p_value) {
	FAIL_IF_READ_ONLY();
	// accept gets a copy because it may change the value to fit the element type, and p_value is
	// const.
	Variant value = p_value;
	if (data->type.accept(value, "TypedArray", "set")) {
		ERR_FAIL_INDEX(p_index, size());
		data->items[size_t(p_index)] = value;
	}
}

void Array::clear() {
	FAIL_IF_READ_ONLY();
	// What is freed with the values may look at the list.
	std::vector<Variant> gone;
	gone.swap(data->items);
}
void Array::push_back(const Variant &p_value) {
	FAIL_IF_READ_ONLY();
	// The copy also keeps the value usable when p_value refers to an element of this list, which
	// may move as the list grows.
	Variant value = p_value;
	if (data->type.accept(value, "TypedArray", "push_back")) {
		data->items.push_back(std::move(value));
	}
}
void Array::append(const Variant &p_value) {
	push_back(p_value);
}
void Array::push_front(const Variant &p_value) {
	insert(0, p_value);
}
void Array::append_array(const Array &p_array) {
	FAIL_IF_READ_ONLY();
	// Working on a copy lets a list be appended to itself, and a refused value leaves the list as
	// it was, since nothing is added until all have passed.
	std::vector<Variant> added = p_array.data->items;
	for (Variant &value : added) {
		if (!data->type.accept(value, "TypedArray", "append_array")) {
			return;
		}
	}
	data->items.insert(data->items.end(), added.begin(), added.end());
}
int64_t Array::insert(int64_t p_position, const Variant &p_value) {
	FAIL_IF_READ_ONLY(ERR_LOCKED);
	Variant value = p_value;
	if (!data->type.accept(value, "TypedArray", "insert")) {
		return ERR_INVALID_PARAMETER;
	}
	// Negative positions count from the end: with 3 values, -1 becomes 2, in front of the last
	// one. Position 3 appends, which is why the bound below is size() + 1.
	const int64_t at = p_position < 0 ? p_position + size() : p_position;
	ERR_FAIL_INDEX_V(at, size() + 1, ERR_INVALID_PARAMETER);
	data->items.insert(data->items.begin() + at, std::move(value));
	return OK;
}
int64_t Array::resize(int64_t p_size) {
	FAIL_IF_READ_ONLY(ERR_LOCKED);
	ERR_FAIL_COND_V(p_size < 0, ERR_INVALID_PARAMETER);
	// What new slots are filled with: the default of a built-in element type, such as 0 for int,
	// and null for untyped lists and lists of objects.
	Variant blank;
	if (data->type.is_typed() && data->type.type != Variant::OBJECT) {
		GDExtensionCallError error = {};
		Variant::construct(data->type.type, blank, nullptr, 0, error);
	}
	data->items.resize(size_t(p_size), blank);
	return OK;
}
// Changes room, not values, so it does not ask for the read-only flag. A negative size counts as
// 0.
void Array::reserve(int64_t p_size) {
	data->items.reserve(size_t(MAX(p_size, int64_t(0))));
}
void Array::remove_at(int64_t p_position) {
	FAIL_IF_READ_ONLY();
	const int64_t at = p_position < 0 ? p_position + size() : p_position;
	ERR_FAIL_INDEX(at, size());
	// Keeps the value alive until the slot is gone. It is freed when the method ends, so whatever
	// its release runs sees the list without it.
	const Variant gone = std::move(data->items[size_t(at)]);
	data->items.erase(data->items.begin() + at);
}
// Overwrites the slots there are; the size stays, so an empty list stays empty.
void Array::fill(const Variant &p_value) {
	FAIL_IF_READ_ONLY();
	Variant value = p_value;
	if (data->type.accept(value, "TypedArray", "fill")) {
		std::fill(data->items.begin(), data->items.end(), value);
	}
}
// Removes the first match only, and does nothing when there is none.
void Array::erase(const Variant &p_value) {
	FAIL_IF_READ_ONLY();
	const int64_t at = find(p_value);
	if (at != -1) {
		remove_at(at);
	}
}

Variant Array::front() const {
	ERR_FAIL_COND_V_MSG(is_empty(), Variant(), "Can't take value from empty array.");
	return data->items.front();
}
Variant Array::back() const {
	ERR_FAIL_COND_V_MSG(is_empty(), Variant(), "Can't take value from empty array.");
	return data->items.back();
}
Variant Array::pick_random() const {
	ERR_FAIL_COND_V_MSG(is_empty(), Variant(), "Can't take value from empty array.");
	// The remainder stays below the size, and the check above rules out a division by zero.
	return data->items[Math::rand() % data->items.size()];
}
Variant Array::pop_at(int64_t p_position) {
	FAIL_IF_READ_ONLY(Variant());
	// Popping from an empty list is no error, unlike a bad position in a list that has values.
	if (is_empty()) {
		return Variant();
	}
	// With 4 values, -1 becomes 3, while -5 becomes -1 and is reported.
	const int64_t at = p_position < 0 ? p_position + size() : p_position;
	ERR_FAIL_INDEX_V_MSG(at, size(), Variant(),
			vformat("The calculated index %d is out of bounds (the array has %d elements). Leaving the array untouched "
					"and returning `null`.",
					at, size()));
	const Variant value = data->items[size_t(at)];
	remove_at(at);
	return value;
}
Variant Array::pop_back() {
	return pop_at(-1);
}
Variant Array::pop_front() {
	return pop_at(0);
}

int64_t Array::find(const Variant &p_what, int64_t p_from) const {
	// A negative start counts from the end but not past the front: with 4 values, -2 starts at 2
	// and -9 at 0. A start past the end finds nothing.
	for (int64_t i = p_from < 0 ? MAX(p_from + size(), int64_t(0)) : p_from; i < size(); i++) {
		if (VariantComparator::compare(data->items[size_t(i)], p_what)) {
			return i;
		}
	}
	return -1;
}
int64_t Array::rfind(const Variant &p_what, int64_t p_from) const {
	// With 4 values, -1 starts at 3 and 10 is cut to 3, while -9 becomes -5 and the loop doesn't
	// run.
	for (int64_t i = MIN(p_from < 0 ? p_from + size() : p_from, size() - 1); i >= 0; i--) {
		if (VariantComparator::compare(data->items[size_t(i)], p_what)) {
			return i;
		}
	}
	return -1;
}
int64_t Array::count(const Variant &p_value) const {
	int64_t count = 0;
	for (const Variant &value : data->items) {
		count += VariantComparator::compare(value, p_value);
	}
	return count;
}
bool Array::has(const Variant &p_value) const {
	return find(p_value) != -1;
}

// The callable may change the list while it is asked about it: each index is looked at anew.
int64_t Array::find_custom(const Callable &p_method, int64_t p_from) const {
	for (int64_t i = p_from < 0 ? MAX(p_from + size(), int64_t(0)) : p_from; i < size(); i++) {
		// Passes a copy, as the call may move or free the slot that the value lies in.
		if (p_method.call(Variant(data->items[size_t(i)])).booleanize()) {
			return i;
		}
	}
	return -1;
}
int64_t Array::rfind_custom(const Callable &p_method, int64_t p_from) const {
	for (int64_t i = MIN(p_from < 0 ? p_from + size() : p_from, size() - 1); i >= 0; i--) {
		// i was set before the last call, which may have shortened the list since, so the bound is
		// checked again.
		if (i < size() && p_method.call(Variant(data->items[size_t(i)])).booleanize()) {
			return i;
		}
	}
	return -1;
}

// Values that can't be compared are not less either way, so ordering treats them as equal.
static bool is_less(const Variant &p_a, const Variant &p_b) {
	Variant result;
	bool valid = false;
	Variant::evaluate(Variant::OP_LESS, p_a, p_b, result, valid);
	return valid && result.booleanize();
}

void Array::sort() {
	FAIL_IF_READ_ONLY();
	merge_sort(data->items, is_less);
}
void Array::sort_custom(const Callable &p_func) {
	FAIL_IF_READ_ONLY();
	// The callable may read or change the list while it is being sorted, so a copy is sorted
	// instead. Changes it makes to the items are replaced by the swap at the end.
	std::vector<Variant> sorted = data->items;
	merge_sort(sorted, [&](const Variant &p_a, const Variant &p_b) { return p_func.call(p_a, p_b).booleanize(); });
	data->items.swap(sorted);
}
void Array::shuffle() {
	FAIL_IF_READ_ONLY();
	// Fisher-Yates from the end: with 4 values, slot 3 swaps with one of 0 to 3, then slot 2 with
	// one of 0 to 2, then slot 1 with 0 or 1. A slot may be swapped with itself.
	for (size_t i = data->items.size(); i > 1; i--) {
		std::swap(data->items[i - 1], data->items[Math::rand() % i]);
	}
}
void Array::reverse() {
	FAIL_IF_READ_ONLY();
	std::reverse(data->items.begin(), data->items.end());
}

// Binary search for the place of p_value, in front of its equals with p_before and behind them
// without: in [1, 3, 3, 5], the value 3 gives 1 or 3. The list must already be sorted by the same
// p_less, or the result means nothing.
template <typename Less>
static int64_t place_in(const Array &p_array, const Variant &p_value, bool p_before, Less p_less) {
	int64_t low = 0;
	for (int64_t high = p_array.size(); low < high;) {
		const int64_t middle = (low + high) / 2;
		// get checks the index, which matters when a callable has shortened the list since high
		// was set.
		const Variant value = p_array.get(middle);
		if (p_before ? p_less(value, p_value) : !p_less(p_value, value)) {
			low = middle + 1;
		} else {
			high = middle;
		}
	}
	return low;
}
int64_t Array::bsearch(const Variant &p_value, bool p_before) const {
	return place_in(*this, p_value, p_before, is_less);
}
int64_t Array::bsearch_custom(const Variant &p_value, const Callable &p_func, bool p_before) const {
	return place_in(*this, p_value, p_before,
			[&](const Variant &p_a, const Variant &p_b) { return p_func.call(p_a, p_b).booleanize(); });
}

Array Array::slice(int64_t p_begin, int64_t p_end, int64_t p_step, bool p_deep) const {
	Array part;
	// Set before the checks, so that an empty result has the element type too.
	part.data->type = data->type;
	ERR_FAIL_COND_V_MSG(p_step == 0, part, "Slice step cannot be zero.");
	const int64_t count = size();
	// A start off the end that the step moves away from selects nothing. With 5 values, 7 and step
	// 1 gives an empty list, but 7 and step -1 starts at index 4.
	if (count == 0 || (p_begin < -count && p_step < 0) || (p_begin >= count && p_step > 0)) {
		return part;
	}
	int64_t begin = CLAMP(p_begin, -count, count - 1);
	begin += begin < 0 ? count : 0;
	// The lower limit is one beyond the front, so that a backward slice can include index 0: with
	// 5 values, -6 becomes -1 and the loop runs down to 0, while -1 becomes 4 and stops behind the
	// last value.
	int64_t end = CLAMP(p_end, -count - 1, count);
	end += end < 0 ? count : 0;
	ERR_FAIL_COND_V_MSG(p_step > 0 && begin > end, part, "Slice step is positive, but bounds are decreasing.");
	ERR_FAIL_COND_V_MSG(p_step < 0 && begin < end, part, "Slice step is negative, but bounds are increasing.");
	for (int64_t i = begin; p_step > 0 ? i < end : i > end; i += p_step) {
		part.data->items.push_back(p_deep ? data->items[size_t(i)].duplicate(true) : data->items[size_t(i)]);
	}
	return part;
}

Array Array::filter(const Callable &p_method) const {
	Array kept;
	kept.data->type = data->type;
	for (int64_t i = 0; i < size(); i++) {
		// Held here so that the value kept is the one asked about, even if the callable replaces
		// it in the list.
		const Variant value = data->items[size_t(i)];
		if (p_method.call(value).booleanize()) {
			kept.data->items.push_back(value);
		}
	}
	return kept;
}
Array Array::map(const Callable &p_method) const {
	// Left untyped, as the callable may return something other than the element type.
	Array results;
	for (int64_t i = 0; i < size(); i++) {
		results.data->items.push_back(p_method.call(Variant(data->items[size_t(i)])));
	}
	return results;
}
Variant Array::reduce(const Callable &p_method, const Variant &p_accum) const {
	// A null p_accum means that there is no start value: the first element takes its place and the
	// loop begins at 1, the number that true converts to. Adding up [1, 2, 3] then calls with (1,
	// 2) and (3, 3). An empty list gives p_accum back.
	const bool from_first = p_accum.get_type() == Variant::NIL && !is_empty();
	Variant sum = from_first ? data->items.front() : p_accum;
	for (int64_t i = from_first; i < size(); i++) {
		sum = p_method.call(sum, Variant(data->items[size_t(i)]));
	}
	return sum;
}
bool Array::any(const Callable &p_method) const {
	return find_custom(p_method) != -1;
}
// True for an empty list, where any gives false; stops at the first value that fails.
bool Array::all(const Callable &p_method) const {
	for (int64_t i = 0; i < size(); i++) {
		if (!p_method.call(Variant(data->items[size_t(i)])).booleanize()) {
			return false;
		}
	}
	return true;
}
// The first of those that no other one beats; nothing when two can't be compared.
static Variant best_of(const std::vector<Variant> &p_values, Variant::Operator p_beats) {
	Variant best = p_values.empty() ? Variant() : p_values.front();
	for (size_t i = 1; i < p_values.size(); i++) {
		Variant beaten;
		bool valid = false;
		Variant::evaluate(p_beats, p_values[i], best, beaten, valid);
		if (!valid) {
			return Variant();
		}
		best = beaten.booleanize() ? p_values[i] : best;
	}
	return best;
}
Variant Array::max() const {
	return best_of(data->items, Variant::OP_GREATER);
}
Variant Array::min() const {
	return best_of(data->items, Variant::OP_LESS);
}

Array Array::duplicate(bool p_deep) const {
	return recursive_duplicate(p_deep, 0);
}
// The copy gets the element type but not the read-only flag, so the duplicate of a locked list can
// be changed. Without p_deep, the elements are copied as plain Variants and nested lists stay
// shared.
Array Array::recursive_duplicate(bool p_deep, int p_depth) const {
	Array copy;
	copy.data->type = data->type;
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, copy, "Max recursion reached");
	copy.data->items = data->items;
	if (p_deep) {
		for (Variant &value : copy.data->items) {
			value = value.recursive_duplicate(true, p_depth + 1);
		}
	}
	return copy;
}

bool Array::operator==(const Array &p_other) const {
	return recursive_equal(p_other, 0);
}
bool Array::recursive_equal(const Array &p_array, int p_depth) const {
	// One shared block is equal to itself, which also settles a list that contains itself without
	// going down into it.
	if (data == p_array.data) {
		return true;
	}
	if (size() != p_array.size()) {
		return false;
	}
	// Too deep counts as equal, so only differences found above the limit make lists unequal.
	// Element types are not compared at all.
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, true, "Max recursion reached");
	for (size_t i = 0; i < data->items.size(); i++) {
		if (!data->items[i].hash_compare(p_array.data->items[i], p_depth + 1, false)) {
			return false;
		}
	}
	return true;
}
// The first pair that differs decides, so [1, 2] comes before [1, 3]. When no pair does, the
// shorter list comes first: [1, 2] before [1, 2, 0].
bool Array::operator<(const Array &p_other) const {
	for (int64_t i = 0; i < MIN(size(), p_other.size()); i++) {
		const Variant &ours = data->items[size_t(i)];
		const Variant &theirs = p_other.data->items[size_t(i)];
		if (is_less(ours, theirs)) {
			return true;
		}
		if (is_less(theirs, ours)) {
			return false;
		}
	}
	return size() < p_other.size();
}
Array Array::operator+(const Array &p_other) const {
	Array sum;
	// Lists of different element types give an untyped sum, which can hold the values of both.
	if (is_same_typed(p_other)) {
		sum.data->type = data->type;
	}
	sum.data->items = data->items;
	sum.data->items.insert(sum.data->items.end(), p_other.begin(), p_other.end());
	return sum;
}
int64_t Array::hash() const {
	return recursive_hash(0);
}
// The order of the values counts, as each hash is the seed for the next. The element type is left
// out, as it is in recursive_equal, so that equal lists hash alike.
uint32_t Array::recursive_hash(int p_depth) const {
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, 0, "Max recursion reached");
	uint32_t hash = hash_murmur3_one_32(Variant::ARRAY);
	for (const Variant &value : data->items) {
		hash = hash_murmur3_one_32(uint32_t(value.recursive_hash(p_depth + 1)), hash);
	}
	return hash_fmix32(hash);
}

// Works once, on an empty list with one holder: no unchecked value can be in it already, and no
// other handle finds its list typed all of a sudden.
void Array::set_typed(uint32_t p_type, const StringName &p_class_name, const Variant &p_script) {
	FAIL_IF_READ_ONLY();
	ERR_FAIL_COND_MSG(!is_empty(), "Type can only be set when array is empty.");
	ERR_FAIL_COND_MSG(data->holders > 1, "Type can only be set when array has no more than one user.");
	ERR_FAIL_COND_MSG(data->type.is_typed(), "Type can only be set once.");
	ERR_FAIL_COND_MSG(
			!p_class_name.is_empty() && p_type != Variant::OBJECT, "Class names can only be set for type OBJECT.");
	data->type = { Variant::Type(p_type), p_class_name, p_script };
}
const ContainerType &Array::element_type() const {
	return data->type;
}
bool Array::is_typed() const {
	return data->type.is_typed();
}
bool Array::is_same_typed(const Array &p_array) const {
	return data->type == p_array.data->type;
}
int64_t Array::get_typed_builtin() const {
	return data->type.type;
}
StringName Array::get_typed_class_name() const {
	return data->type.class_name;
}
Variant Array::get_typed_script() const {
	return data->type.script;
}
// Locks the list for each handle that shares it, and nothing here unlocks it. Lists inside it are
// not locked along with it.
void Array::make_read_only() {
	data->read_only = true;
}
bool Array::is_read_only() const {
	return data->read_only;
}

// Replaces the values and keeps this list's own type. Conversion runs on a copy, so a value that
// can't be converted leaves the list untouched.
void Array::assign(const Array &p_array) {
	FAIL_IF_READ_ONLY();
	std::vector<Variant> values = p_array.data->items;
	if (!is_same_typed(p_array)) {
		for (size_t i = 0; i < values.size(); i++) {
			// Read before convert, which may change the value, so that the message can name the
			// type it had.
			const String from = Variant::get_type_name(values[i].get_type());
			ERR_FAIL_COND_MSG(!data->type.convert(values[i]),
					vformat("Unable to convert array index %d from \"%s\" to \"%s\".", int64_t(i), from,
							data->type.get_name()));
		}
	}
	data->items.swap(values);
}

} // namespace godot
