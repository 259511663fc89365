#pragma once

#include <cstddef>
#include <cstring>

// The binding layer moves a Variant by swapping the bytes that it lies in. Clang does that one by one, and then waits
// for each of them: a call from a script spent more time there than in all that it led to. The compiler is told to
// include this first, so that std::swap() finds the better way.
namespace std {

template <size_t N>
void swap(unsigned char (&one)[N], unsigned char (&other)[N]) noexcept {
	unsigned char kept[N];
	memcpy(kept, one, N);
	memcpy(one, other, N);
	memcpy(other, kept, N);
}

} // namespace std
