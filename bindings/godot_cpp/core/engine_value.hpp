#pragma once

#include <godot_cpp/core/defs.hpp>
#include <godot_cpp/core/engine_interface.hpp>

namespace godot {

// A value that only the engine can look into. What lies here are its bytes, which may be moved.
template <typename Self, GDExtensionVariantType m_type, size_t m_size>
class EngineValue {
	alignas(8) unsigned char bytes[m_size] = {};

	template <GDExtensionVariantOperator m_operator>
	bool compare(const Self &p_other) const {
		static const auto function = engine.variant_get_ptr_operator_evaluator(m_operator, m_type, m_type);
		GDExtensionBool answer = false;
		function(bytes, p_other.bytes, &answer);
		return answer;
	}

protected:
	// By the constructor's place in the engine's list: the first makes an empty value, the second a copy.
	template <int m_constructor>
	void construct(std::initializer_list<const void *> p_arguments = {}) {
		static const auto function = engine.variant_get_ptr_constructor(m_type, m_constructor);
		function(bytes, p_arguments.begin());
	}
	// What a value is made by: its base, told that something else follows that makes it.
	using Value = EngineValue;
	enum Unmade { UNMADE };
	explicit EngineValue(Unmade) {}

	template <GDExtensionVariantOperator m_operator>
	bool is_before(const Self &p_other) const {
		return compare<m_operator>(p_other);
	}

public:
	static constexpr GDExtensionVariantType TYPE = m_type;

	void *_native_ptr() const { return const_cast<unsigned char *>(bytes); }

	bool operator==(const Self &p_other) const { return compare<GDEXTENSION_VARIANT_OP_EQUAL>(p_other); }
	bool operator!=(const Self &p_other) const { return compare<GDEXTENSION_VARIANT_OP_NOT_EQUAL>(p_other); }

	EngineValue() { construct<0>(); }
	EngineValue(const EngineValue &p_other) { construct<1>({ p_other.bytes }); }
	// What is left behind can only be let go of, or assigned to.
	EngineValue(EngineValue &&p_other) noexcept { swap(p_other); }
	EngineValue &operator=(const EngineValue &p_other) {
		EngineValue copy(p_other);
		swap(copy);
		return *this;
	}
	EngineValue &operator=(EngineValue &&p_other) noexcept {
		swap(p_other);
		return *this;
	}
	void swap(EngineValue &p_other) noexcept {
		unsigned char kept[m_size];
		memcpy(kept, bytes, m_size);
		memcpy(bytes, p_other.bytes, m_size);
		memcpy(p_other.bytes, kept, m_size);
	}
	~EngineValue() {
		static constexpr unsigned char left_behind[m_size] = {};
		static const auto function = engine.variant_get_ptr_destructor(m_type);
		if (function && memcmp(bytes, left_behind, m_size) != 0) {
			function(bytes);
		}
	}
};

// Good for a loop. The standard algorithms take it no more than that of the layer that games ship with.
template <typename T>
struct ItemIterator {
	T *item;

	T &operator*() const { return *item; }
	ItemIterator &operator++() {
		++item;
		return *this;
	}
	bool operator==(const ItemIterator &p_other) const { return item == p_other.item; }
	bool operator!=(const ItemIterator &p_other) const { return item != p_other.item; }
};

} // namespace godot
