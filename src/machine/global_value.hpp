#pragma once

#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <optional>

namespace godot {

namespace running {

struct Interpreter;

// Some writes are told to the actions that watch the variable by whoever has written it.
enum Watchers { TELL_WATCHERS, SKIP_WATCHERS };

} // namespace running

// What a global variable holds, once for all machines. Whoever reads the variable looks here, so a write takes as long
// for a thousand machines as for one; only those who follow the variable are told of it.
class GlobalValue {
public:
	// Stays where it is.
	static GlobalValue &of(const StringName &p_name);
	static void let_go_of_all();

	// Tells the followers whose value changes by it, the writer first.
	void write(const StringName &p_name, const Variant &p_value, running::Interpreter *p_writer = nullptr,
			running::Watchers p_watchers = running::TELL_WATCHERS);
	// It begins anew, for machines that outlast a scene too. They are told with the next write.
	void begin(const Variant &p_value);
	// Nobody can write it any more until all have been told.
	void settle() { is_settled = is_being_told; }
	bool is_followed() const { return !followers.is_empty(); }

	Variant value;
	uint32_t writes = 0;

	struct Follower {
		running::Interpreter *interpreter = nullptr;
		// What the machine made of the value, within its limits, before it was written. Only until it is told.
		std::optional<Variant> had;
	};
	// Those with actions that watch the variable, or with other variables that it limits, by the machine's id. One that
	// follows it no longer is left out as soon as that shows.
	HashMap<uint64_t, Follower> followers;
	// To the editor, at the end of the frame.
	bool is_to_be_reported = false;
	// A machine may hold something else than the value comes to there. It has to hear when the same is written again.
	bool is_news_to_some = false;

private:
	bool is_being_told = false;
	bool is_settled = false;

	void tell(const StringName &p_name, running::Interpreter *p_writer, running::Watchers p_watchers);
};

} // namespace godot
