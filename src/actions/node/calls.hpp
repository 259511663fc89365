#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {

// What the kinds share that call a method or emit a signal with the values typed in.

inline constexpr int64_t most_arguments = 2;

// Gives `call` none, one or both of the action's arguments. They are copied first: what is called may have another
// machine run the same action.
template <typename T, typename F>
auto with_arguments(const T &action, int64_t count, F call) {
	if (count <= 0) {
		return call();
	}
	const Variant first = action.argument_1;
	return count == 1 ? call(first) : call(first, Variant(action.argument_2));
}

template <typename T, int64_t Place>
bool hands_over(const T &action) {
	return action.argument_count >= Place;
}

// A record is what the engine tells of a method or a signal. These give an empty one when there is none.
Dictionary record_named(const Array &records, const StringName &name);
// A script's own functions, or those of an object's script and then of its class.
Dictionary method_record_of(Object *object, const StringName &method);
bool is_static(const Dictionary &record);

// How many values a method takes.
struct Takes {
	int64_t least = 0;
	int64_t most = 0;

	// "2", or the two numbers in the format.
	String in_words(const char *pair_format) const;
	const char *values() const { return least == 1 && most == 1 ? "value" : "values"; }
};

// A method that nothing is known of takes any count.
bool takes_count(const Dictionary &record, int64_t count, Takes &r_takes);

// Searching the engine's lists is slow next to a call, so a slot remembers the last one that was found to fit.
class CheckedCall {
public:
	CheckedCall(Dictionary &p_memory, const StringName &p_key, const Object *p_node, const StringName &p_name,
			int64_t p_count);

	bool is_known_to_fit() const;
	void remember_it_fits();

private:
	Variant &remembered;
	const Variant parts[4];
};

} // namespace godot
