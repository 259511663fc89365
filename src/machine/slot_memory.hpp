#pragma once

#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/variant/array.hpp>

#include <type_traits>
#include <utility>

namespace godot {

// For a struct that is still there when its state begins anew from itself.
struct KeptOnRestart {};

// How far an action is that takes its time, from 0 on, and what else it has to know for the rest. A saved game goes on
// with it.
struct Progress {
	double so_far = 0.0;
	Variant kept = {};

	// As a saved game has it: a number, or with what is kept.
	Variant saved() const {
		return kept.get_type() == Variant::NIL ? Variant(so_far) : Variant(Array::make(so_far, kept));
	}
	static Progress from(const Variant &p_saved) {
		const bool has_kept = p_saved.get_type() == Variant::ARRAY && Array(p_saved).size() == 2;
		return has_kept ? Progress{ Array(p_saved)[0], Array(p_saved)[1] } : Progress{ p_saved };
	}
};

// What a slot remembers until its state is left: one struct of each type that somebody at work in it asks for, made
// when it is first asked for. It stays where it is, wherever the slot moves.
class SlotMemory {
public:
	SlotMemory() = default;
	SlotMemory(SlotMemory &&p_other) noexcept : first(std::exchange(p_other.first, nullptr)) {}
	SlotMemory &operator=(SlotMemory &&p_other) noexcept {
		std::swap(first, p_other.first);
		return *this;
	}
	~SlotMemory() {
		while (first) {
			memdelete(std::exchange(first, first->next));
		}
	}

	template <typename M>
	M &get() {
		M *known = find<M>();
		return known ? *known : add(memnew(Holder<M>))->held;
	}
	// Null for what nobody has asked for.
	template <typename M>
	M *find() const {
		for (Part *part = first; part; part = part->next) {
			if (part->type == &type_of<M>) {
				return &static_cast<Holder<M> *>(part)->held;
			}
		}
		return nullptr;
	}

	bool holds_any() const { return first; }

	void take_over_on_restart(const SlotMemory &p_before) {
		for (const Part *part = p_before.first; part; part = part->next) {
			if (Part *kept = part->copy_for_restart()) {
				add(kept);
			}
		}
	}

private:
	struct Part {
		const char *const type;
		Part *next = nullptr;

		explicit Part(const char *p_type) : type(p_type) {}
		virtual ~Part() = default;
		virtual Part *copy_for_restart() const { return nullptr; }
	};
	template <typename M>
	struct Holder final : Part {
		M held = {};

		Holder() : Part(&type_of<M>) {}
		Part *copy_for_restart() const override {
			if constexpr (std::is_base_of_v<KeptOnRestart, M>) {
				Holder *copy = memnew(Holder);
				copy->held = held;
				return copy;
			} else {
				return nullptr;
			}
		}
	};
	// Known by its place.
	template <typename M>
	static inline char type_of = 0;

	Part *first = nullptr;

	template <typename P>
	P *add(P *p_part) {
		p_part->next = std::exchange(first, p_part);
		return p_part;
	}
};

} // namespace godot
