#pragma once

#include <memory>
#include <utility>

namespace godot {

// What has led to the work under way, for whoever counts how long a chain gets. It goes along with what is put off to
// the end of the frame.
class Cause {
public:
	using Held = std::shared_ptr<const void>;

	explicit Cause(Held p_cause) : before(std::exchange(now, std::move(p_cause))) {}
	~Cause() { now = std::move(before); }
	Cause(const Cause &) = delete;

	static const Held &get() { return now; }

private:
	static inline Held now;

	Held before;
};

} // namespace godot
