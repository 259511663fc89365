#pragma once

namespace godot {

// The base of what a file makes as the library is loaded, and others need all of. Nobody lists those: each enrols
// itself. The files do it in no known order and before the engine can be called, so an entry is only text and
// addresses.
//     class AtTheEnd : public Enrolled<AtTheEnd> { ... };
template <typename T>
class Enrolled {
public:
	Enrolled(const Enrolled &) = delete;

	// Those of one file in the order in which they stand there.
	template <typename F>
	static void each(F p_visit) {
		for (Enrolled *entry = first; entry; entry = entry->next) {
			p_visit(*static_cast<T *>(entry));
		}
	}

protected:
	Enrolled() {
		*last = this;
		last = &next;
	}

private:
	// An entry may be constant.
	mutable Enrolled *next = nullptr;

	static inline Enrolled *first = nullptr;
	static inline Enrolled **last = &first;
};

} // namespace godot
