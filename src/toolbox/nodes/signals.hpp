#pragma once

#include "kind/work.hpp"

#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/signal.hpp>

namespace godot {

struct Heard {
	struct Connection {
		Signal signal;
		Callable handler;
	};
	LocalVector<Connection> connections;
};

// Calls `then` with the slot's work and what a signal brings, until the state is left. A slot may listen to several.
// The kind has to say when it ends:
//     kind.exit<stop_listening>();
template <typename T, typename F>
void listen(const Work<T> &work, Object *source, const StringName &signal, const char *text, F then) {
	const Callable handler = work.later(text, std::move(then));
	source->connect(signal, handler);
	work.template remembered<Heard>().connections.push_back({ Signal(source, signal), handler });
}

template <typename T>
void stop_listening(Work<T> &work) {
	for (Heard::Connection &heard : work.template remembered<Heard>().connections) {
		if (heard.signal.get_object() && heard.signal.is_connected(heard.handler)) {
			heard.signal.disconnect(heard.handler);
		}
	}
}

} // namespace godot
