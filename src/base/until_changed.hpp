#pragma once

#include "beside.hpp"
#include "late_call.hpp"
#include "name.hpp"

namespace godot {

// What was found out about an object, for as long as it doesn't say that it has changed:
//     static UntilChanged<HeldNode> agents("child_order_changed");
//     agents.of(body, [&](HeldNode &agent) { agent = find_agent(body); }).get();
template <typename T>
class UntilChanged {
public:
	explicit UntilChanged(const char *p_signal) : signal(p_signal) {}

	// Good until it changes, or others are asked about.
	template <typename F>
	const T &of(const Object *p_object, F p_find_out) {
		if (const T *known = records.find(p_object)) {
			return *known;
		}
		const_cast<Object *>(p_object)->connect(signal.get(),
				late_call(p_object, "Until changed: forget",
						[this](const Object *changed, const LateArguments &) { records.forget(changed); }),
				Object::CONNECT_ONE_SHOT);
		T &record = records.of(p_object);
		p_find_out(record);
		return record;
	}

private:
	CachedName signal;
	Beside<T> records;
};

} // namespace godot
