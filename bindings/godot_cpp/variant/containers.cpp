/*
 * Passes the subscripts, typing and joining of Array and Dictionary on to the engine's function
 * table. Elements stay in the engine's memory: a subscript casts the address the engine returns to
 * a Variant reference, so writing through it changes the container in place. The brace-list
 * constructors fill a fresh container through those same operations.
 */
#include <godot_cpp/variant/variant.hpp>

namespace godot {

Array::Array(std::initializer_list<Variant> p_items) {
	for (const Variant &item : p_items) {
		push_back(item);
	}
}
const Variant &Array::operator[](int64_t p_index) const {
	return *static_cast<const Variant *>(engine.array_operator_index_const(_native_ptr(), p_index));
}
Variant &Array::operator[](int64_t p_index) {
	return *static_cast<Variant *>(engine.array_operator_index(_native_ptr(), p_index));
}
// Iteration is plain pointer stepping over elements that lie side by side. An empty array has no
// element 0 to take the address of, so both ends are null and the loop body doesn't run.
ItemIterator<const Variant> Array::begin() const {
	return { is_empty() ? nullptr : &(*this)[0] };
}
ItemIterator<const Variant> Array::end() const {
	return { begin().item + size() };
}
void Array::set_typed(uint32_t p_type, const StringName &p_class_name, const Variant &p_script) {
	engine.array_set_typed(
			_native_ptr(), GDExtensionVariantType(p_type), p_class_name._native_ptr(), p_script._native_ptr());
}
// Copies of an Array share their elements, so appending to a plain copy would also change the left
// operand. duplicate() gives the sum its own list first.
Array Array::operator+(const Array &p_other) const {
	Array sum = duplicate();
	sum.append_array(p_other);
	return sum;
}

// Entries are assigned in list order, so for a repeated key the last value wins.
Dictionary::Dictionary(std::initializer_list<std::pair<Variant, Variant>> p_entries) {
	for (const auto &[key, value] : p_entries) {
		(*this)[key] = value;
	}
}
Variant &Dictionary::operator[](const Variant &p_key) {
	return *static_cast<Variant *>(engine.dictionary_operator_index(_native_ptr(), p_key._native_ptr()));
}
const Variant &Dictionary::operator[](const Variant &p_key) const {
	return *static_cast<const Variant *>(engine.dictionary_operator_index_const(_native_ptr(), p_key._native_ptr()));
}
void Dictionary::set_typed(uint32_t p_key_type, const StringName &p_key_class_name, const Variant &p_key_script,
		uint32_t p_value_type, const StringName &p_value_class_name, const Variant &p_value_script) {
	engine.dictionary_set_typed(_native_ptr(), GDExtensionVariantType(p_key_type), p_key_class_name._native_ptr(),
			p_key_script._native_ptr(), GDExtensionVariantType(p_value_type), p_value_class_name._native_ptr(),
			p_value_script._native_ptr());
}

} // namespace godot
