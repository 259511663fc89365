#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <utility>

namespace godot {

template <typename T> class Ref {
	T *reference = nullptr;

	// The new one is held before the old one goes, since the old one may be all that keeps it.
	void hold(T *p_object) {
		if (p_object == reference) {
			return;
		}
		T *gone = reference;
		reference = p_object && p_object->init_ref() ? p_object : nullptr;
		let_go(gone);
	}
	static void let_go(T *p_object) {
		if (p_object && p_object->unreference()) {
			memdelete(p_object);
		}
	}

public:
	T *ptr() const { return reference; }
	T *operator*() const { return reference; }
	T *operator->() const { return reference; }
	bool is_valid() const { return reference != nullptr; }
	bool is_null() const { return reference == nullptr; }

	bool operator==(const T *p_object) const { return reference == p_object; }
	bool operator!=(const T *p_object) const { return reference != p_object; }
	bool operator==(const Ref<T> &p_other) const { return reference == p_other.reference; }
	bool operator!=(const Ref<T> &p_other) const { return reference != p_other.reference; }
	bool operator<(const Ref<T> &p_other) const { return reference < p_other.reference; }
	uint32_t hash() const { return HashMapHasherDefault::hash(reference); }

	operator Variant() const { return Variant(static_cast<const Object *>(reference)); }

	void operator=(const Ref<T> &p_other) { hold(p_other.reference); }
	void operator=(Ref<T> &&p_other) { std::swap(reference, p_other.reference); }
	template <typename Other> void operator=(const Ref<Other> &p_other) { hold(Object::cast_to<T>(p_other.ptr())); }
	void operator=(const Variant &p_variant) { hold(Object::cast_to<T>(p_variant.get_validated_object())); }

	template <typename Other> void reference_ptr(Other *p_object) { hold(Object::cast_to<T>(p_object)); }
	void unref() { let_go(std::exchange(reference, nullptr)); }

	template <typename... Args> void instantiate(Args... p_args) { hold(memnew(T(p_args...))); }

	Ref() = default;
	Ref(T *p_object) { hold(p_object); }
	Ref(const Ref<T> &p_other) { hold(p_other.reference); }
	Ref(Ref<T> &&p_other) : reference(std::exchange(p_other.reference, nullptr)) {}
	template <typename Other> Ref(const Ref<Other> &p_other) { hold(Object::cast_to<T>(p_other.ptr())); }
	Ref(const Variant &p_variant) { *this = p_variant; }
	~Ref() { let_go(reference); }
};

} // namespace godot
