#pragma once

#include <godot_cpp/core/wrappers.hpp>
#include <godot_cpp/templates/hashfuncs.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <utility>

namespace godot {

// Holds a counted object. Counting needs nothing but its address, so T may be a class that is only declared.
template <typename T>
class Ref {
	T *held = nullptr;

	// The new one is held before the old one goes, since the old one may be all that keeps it.
	void hold(T *p_object) {
		if (p_object != held) {
			T *old = std::exchange(held, p_object && hold_counted(p_object) ? p_object : nullptr);
			let_go_of_counted(old);
		}
	}

public:
	static Ref counted_already(T *p_object) {
		Ref made;
		made.held = p_object;
		return made;
	}

	T *ptr() const { return held; }
	T *operator*() const { return held; }
	T *operator->() const { return held; }
	bool is_valid() const { return held != nullptr; }
	bool is_null() const { return held == nullptr; }

	bool operator==(const T *p_object) const { return held == p_object; }
	bool operator!=(const T *p_object) const { return held != p_object; }
	bool operator==(const Ref<T> &p_other) const { return held == p_other.held; }
	bool operator!=(const Ref<T> &p_other) const { return held != p_other.held; }
	bool operator<(const Ref<T> &p_other) const { return held < p_other.held; }
	uint32_t hash() const { return HashMapHasherDefault::hash(held); }

	operator Variant() const { return Variant(static_cast<const Object *>(held)); }

	void operator=(const Ref<T> &p_other) { hold(p_other.held); }
	void operator=(Ref<T> &&p_other) { std::swap(held, p_other.held); }
	template <typename Other>
	void operator=(const Ref<Other> &p_other) {
		hold(T::template cast_to<T>(p_other.ptr()));
	}
	void operator=(const Variant &p_variant) { hold(T::template cast_to<T>(p_variant.get_validated_object())); }

	// The object's destructor still finds it here.
	void unref() {
		let_go_of_counted(held);
		held = nullptr;
	}
	template <typename... Args>
	void instantiate(Args... p_args) {
		*this = _post_initialize(new T(p_args...));
	}

	Ref() = default;
	Ref(T *p_object) { hold(p_object); }
	Ref(const Ref<T> &p_other) { hold(p_other.held); }
	Ref(Ref<T> &&p_other) : held(std::exchange(p_other.held, nullptr)) {}
	template <typename Other>
	Ref(const Ref<Other> &p_other) {
		*this = p_other;
	}
	Ref(const Variant &p_variant) { *this = p_variant; }
	~Ref() { let_go_of_counted(held); }
};

} // namespace godot
