#pragma once

#include "design/work.hpp"

#include <godot_cpp/variant/signal.hpp>

namespace godot {

// Calls `then` with the slot's work and what a signal brings, until the state is left. The kind has to say so:
//     kind.exit<stop_listening>();
template <typename T, typename F>
void listen(const Work<T> &work, Object *source, const StringName &signal, const char *text, F then) {
	const Callable handler = work.later(text, std::move(then));
	source->connect(signal, handler);
	Dictionary memory = work.memory();
	memory["heard"] = Signal(source, signal);
	memory["handler"] = handler;
}

template <typename T>
void stop_listening(Work<T> &work) {
	const Dictionary memory = work.memory();
	Signal heard = memory.get("heard", Signal());
	const Callable handler = memory.get("handler", Callable());
	if (heard.get_object() && heard.is_connected(handler)) {
		heard.disconnect(handler);
	}
}

} // namespace godot
