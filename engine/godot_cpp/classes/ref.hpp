/*
 * A counted pointer to an object derived from RefCounted. Assignments and constructors that share
 * an object go through hold, which takes the new reference and gives up the old one through
 * let_go; moves only pass the pointer along. The address is stored as a RefCounted and cast back
 * to T on the way out.
 */
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <utility>

namespace godot {

// Counting needs nothing but the object's address, so T may be a class that is only declared.
template <typename T>
class Ref {
	RefCounted *held = nullptr;

	// The cast doesn't adjust the address, so RefCounted has to lie at the very start of T.
	// Constness is dropped because counting changes the object.
	static RefCounted *counted(const T *p_object) {
		return reinterpret_cast<RefCounted *>(const_cast<std::remove_cv_t<T> *>(p_object));
	}
	static void let_go(RefCounted *p_object) {
		if (p_object && p_object->unreference()) {
			memdelete(p_object);
		}
	}
	// The new one is held before the old one goes, since the old one may be all that keeps it.
	void hold(RefCounted *p_object) {
		// Assigning the object already held, or null over null, changes no count.
		if (p_object != held) {
			// init_ref runs first, then held changes, and the old object goes last, so a
			// destructor run by let_go already finds the new one here. A fresh object keeps its
			// count of one, and a second Ref makes it two. If init_ref refuses, this Ref ends up
			// null.
			let_go(std::exchange(held, p_object && p_object->init_ref() ? p_object : nullptr));
		}
	}

public:
	T *ptr() const { return reinterpret_cast<T *>(held); }
	T *operator*() const { return ptr(); }
	T *operator->() const { return ptr(); }
	bool is_valid() const { return held != nullptr; }
	bool is_null() const { return held == nullptr; }

	bool operator==(const T *p_object) const { return ptr() == p_object; }
	bool operator!=(const T *p_object) const { return ptr() != p_object; }
	bool operator==(const Ref<T> &p_other) const { return held == p_other.held; }
	bool operator!=(const Ref<T> &p_other) const { return held != p_other.held; }
	// Orders by address, which is enough for a map key but says nothing of the objects and may
	// differ from run to run.
	bool operator<(const Ref<T> &p_other) const { return held < p_other.held; }
	uint32_t hash() const { return HashMapHasherDefault::hash(held); }

	operator Variant() const { return Variant(static_cast<const Object *>(held)); }

	void operator=(const Ref<T> &p_other) { hold(p_other.held); }
	// Swaps instead of releasing: the object held here until now lives on in p_other until that
	// one is destroyed or reassigned.
	void operator=(Ref<T> &&p_other) { std::swap(held, p_other.held); }
	template <typename Other>
	void operator=(const Ref<Other> &p_other) {
		// An object that isn't a T comes out of the cast as null, so the assignment then drops
		// what was held and leaves this Ref null.
		hold(counted(Object::cast_to<T>(p_other.ptr())));
	}
	void operator=(const Variant &p_variant) { hold(counted(Object::cast_to<T>(p_variant.get_validated_object()))); }

	// The object's destructor still finds it here.
	void unref() {
		let_go(held);
		held = nullptr;
	}

	template <typename... Args>
	void instantiate(Args... p_args) {
		hold(_post_initialize(new T(p_args...)));
	}

	Ref() = default;
	Ref(T *p_object) { hold(counted(p_object)); }
	Ref(const Ref<T> &p_other) { hold(p_other.held); }
	// The count stays the same, as the reference moves over and p_other is left null.
	Ref(Ref<T> &&p_other) : held(std::exchange(p_other.held, nullptr)) {}
	template <typename Other>
	Ref(const Ref<Other> &p_other) {
		*this = p_other;
	}
	Ref(const Variant &p_variant) { *this = p_variant; }
	~Ref() { let_go(held); }
};

} // namespace godot
