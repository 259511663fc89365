#pragma once

#include <core/bind.hpp>

namespace godot {

// What the four kinds of particles share. None is made or moved here.
template <class Base>
class Particles : public Base {
	bool emitting = true;
	int32_t restarts = 0;

protected:
	template <class T>
	static void bind() {
		Binder<T> binder;
		binder.field("emitting", "set_emitting", "is_emitting", &Particles::emitting);
		binder.method(D_METHOD("restart", "keep_seed"), &Particles::restart, DEFVAL(false));
	}

public:
	void restart(bool p_keep_seed = false) {
		emitting = true;
		restarts++;
	}

	// For tests: a restart shows in nothing but the picture.
	int32_t get_restarts() const { return restarts; }
};

} // namespace godot
