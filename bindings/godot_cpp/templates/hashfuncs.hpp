/*
 * Turns keys into 32-bit hashes and compares them, as the default behaviour of the hash
 * containers. HashMapHasherDefault picks a function by the key's type, and
 * HashMapComparatorDefault has to agree with it: keys that compare equal must hash equally, or a
 * lookup starts from the wrong slot. The murmur functions take a seed, so several values can be
 * hashed together by passing each result on as the next seed.
 */
#pragma once

#include <cstdint>
#include <cstring>
#include <type_traits>
#include <utility>

#define HASH_MURMUR3_SEED 0x7F07C65

namespace godot {

// p_by has to be from 1 to 31, as shifting a 32-bit value by 32 is undefined.
inline uint32_t hash_rotl32(uint32_t p_value, int8_t p_by) {
	return (p_value << p_by) | (p_value >> (32 - p_by));
}

inline uint32_t hash_fmix32(uint32_t p_hash) {
	p_hash ^= p_hash >> 16;
	p_hash *= 0x85ebca6b;
	p_hash ^= p_hash >> 13;
	p_hash *= 0xc2b2ae35;
	p_hash ^= p_hash >> 16;
	return p_hash;
}

inline uint32_t hash_murmur3_one_32(uint32_t p_in, uint32_t p_seed = HASH_MURMUR3_SEED) {
	p_in *= 0xcc9e2d51;
	p_in = hash_rotl32(p_in, 15);
	p_in *= 0x1b873593;
	p_seed ^= p_in;
	p_seed = hash_rotl32(p_seed, 13);
	return p_seed * 5 + 0xe6546b64;
}

inline uint32_t hash_murmur3_one_64(uint64_t p_in, uint32_t p_seed = HASH_MURMUR3_SEED) {
	p_seed = hash_murmur3_one_32(uint32_t(p_in), p_seed);
	return hash_murmur3_one_32(uint32_t(p_in >> 32), p_seed);
}

// Equal numbers have equal hashes: both zeros, and every form of "not a number".
inline uint32_t hash_murmur3_one_double(double p_in, uint32_t p_seed = HASH_MURMUR3_SEED) {
	uint64_t bits = 0x7ff8000000000000;
	// Only NaN differs from itself, and so it keeps the pattern above. Then -0.0 is replaced by
	// 0.0, because the two compare equal but differ in their sign bit.
	if (p_in == p_in) {
		p_in = p_in == 0.0 ? 0.0 : p_in;
		memcpy(&bits, &p_in, sizeof(bits));
	}
	return hash_murmur3_one_64(bits, p_seed);
}

inline uint32_t hash_murmur3_one_float(float p_in, uint32_t p_seed = HASH_MURMUR3_SEED) {
	uint32_t bits = 0x7fc00000;
	if (p_in == p_in) {
		p_in = p_in == 0.0f ? 0.0f : p_in;
		memcpy(&bits, &p_in, sizeof(bits));
	}
	return hash_murmur3_one_32(bits, p_seed);
}

inline uint32_t hash_murmur3_one_real(float p_in, uint32_t p_seed = HASH_MURMUR3_SEED) {
	return hash_murmur3_one_float(p_in, p_seed);
}

inline uint32_t hash_one_uint64(uint64_t p_int) {
	p_int ^= p_int >> 33;
	p_int *= 0xff51afd7ed558ccd;
	p_int ^= p_int >> 33;
	p_int *= 0xc4ceb9fe1a85ec53;
	p_int ^= p_int >> 33;
	return uint32_t(p_int);
}

inline uint32_t hash_djb2(const char *p_text) {
	uint32_t hash = 5381;
	while (*p_text) {
		// Times 33, then xor with the byte: for the text "a", 5381 * 33 is 177573, and xor 97
		// makes it 177604.
		hash = ((hash << 5) + hash) ^ uint8_t(*p_text++);
	}
	return hash;
}

template <typename T, typename = void>
struct HasHash : std::false_type {};
template <typename T>
struct HasHash<T, std::void_t<decltype(std::declval<const T &>().hash())>> : std::true_type {};

struct HashMapHasherDefault {
	template <typename T>
	static uint32_t hash(const T &p_key) {
		if constexpr (HasHash<T>::value) {
			return uint32_t(p_key.hash());
		} else if constexpr (std::is_pointer_v<T>) {
			return hash_one_uint64(uint64_t(uintptr_t(p_key)));
		} else if constexpr (std::is_floating_point_v<T>) {
			return hash_murmur3_one_double(p_key);
		} else {
			return hash_one_uint64(uint64_t(p_key));
		}
	}
	static uint32_t hash(const char *p_text) { return hash_djb2(p_text); }
};

struct HashMapComparatorDefault {
	template <typename T>
	static bool compare(const T &p_a, const T &p_b) {
		if constexpr (std::is_floating_point_v<T>) {
			// Two NaNs count as one key here, or an entry stored under NaN could never be found
			// again.
			return p_a == p_b || (p_a != p_a && p_b != p_b);
		} else {
			return p_a == p_b;
		}
	}
};

} // namespace godot
