#pragma once

#include "base/name.hpp"
#include "kind/work.hpp"

#include <godot_cpp/variant/signal.hpp>

namespace godot {

// Calls `then` with the slot's work and what a signal brings, until the state is left. A slot may listen to several.
// The kind has to say when it ends:
//     kind.exit<stop_listening>();
template <typename T, typename F>
void listen(const Work<T> &work, Object *source, const StringName &signal, const char *text, F then) {
	const Callable handler = work.later(text, std::move(then));
	source->connect(signal, handler);
	Dictionary &memory = work.memory();
	Array heard = memory.get(TW_NAME("heard"), Array());
	heard.push_back(Array::make(Signal(source, signal), handler));
	memory[TW_NAME("heard")] = heard;
}

template <typename T>
void stop_listening(Work<T> &work) {
	const Array heard = work.memory().get(TW_NAME("heard"), Array());
	for (int64_t i = 0; i < heard.size(); i++) {
		const Array connection = heard[i];
		Signal signal = connection[0];
		if (signal.get_object() && signal.is_connected(connection[1])) {
			signal.disconnect(connection[1]);
		}
	}
}

} // namespace godot
