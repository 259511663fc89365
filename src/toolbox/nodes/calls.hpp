#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <utility>

namespace godot {

// What the kinds share that call a method or emit a signal. In a released game the engine doesn't look whether the
// values are what it takes.

inline constexpr int64_t most_arguments = 2;

// The values typed in. They are copied: what is called may have another machine run the same action.
struct Arguments {
	Variant first;
	Variant second;
	int64_t count = 0;

	template <typename T>
	Arguments(const T &p_action, int64_t p_count) :
			first(p_action.argument_1), second(p_action.argument_2), count(p_count) {}

	// Gives `call` none, one or both.
	template <typename F>
	auto handed_to(F call) const {
		return count <= 0 ? call() : count == 1 ? call(first) : call(first, second);
	}

	// Makes them what a method takes, as the "args" of its record tell. Gives the number of the first that can't become
	// that, or 0: the engine would go ahead, with zero or nothing in its place.
	int64_t fit_to(const Array &p_wanted);
};

// Says which value the method doesn't take. The title is the kind's.
void report_unfit_argument(const char *title, Node *machine, int32_t index, const String &method, int64_t place,
		const Array &wanted, const Variant &given);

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
// Makes the value what the method takes in this place, as one of the record's "args" tells. False when it can't be
// that.
bool make_fit(Variant &r_value, const Dictionary &wanted);
// "a float", "a Node2D".
String wanted_in_words(const Dictionary &wanted);

// Searching the engine's lists is slow next to a call, so a slot remembers the last one that was found to fit.
struct CheckedCall {
	uint64_t object = 0;
	uint64_t script = 0;
	StringName name;
	int64_t count = 0;
	// What the engine tells of each value.
	Array takes;
	// What the values were that fitted as they are.
	std::pair<Variant::Type, Variant::Type> fitted = { Variant::VARIANT_MAX, Variant::VARIANT_MAX };

	// As fit_to(), but looks only at values of another type than before.
	int64_t fit(Arguments &r_arguments);

	bool is_of(const Object *p_object, const StringName &p_name, int64_t p_count) const;
	static CheckedCall of(
			const Object *p_object, const StringName &p_name, int64_t p_count, const Array &p_takes = Array());
};

} // namespace godot
