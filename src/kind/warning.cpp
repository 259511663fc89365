/*
 * Fills in the words of warnings, passes them on, and remembers which calls have already led to
 * one. The reporting functions count what they pass on. A WarningCall notes both counts when it is
 * made, before the method runs; remember_if_told() compares them afterwards, and was_told() lets a
 * later call with the same key and subject be recognized.
 */
#include "warning.hpp"

#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/node.hpp>

#include <algorithm>

using namespace godot;

// How many were handed to the reporter, by which a WarningCall sees what its method did.
static uint64_t reported_once = 0;
static uint64_t reported_every_time = 0;

static String filled(const Warning &warning, const Node *machine, Words words) {
	return with_words(warning.text, { { "machine", machine } }, words);
}

// An object that is gone matters only if the text has its name in braces; other words may be
// empty.
bool godot::can_be_said(const Warning &warning, Words words) {
	return std::none_of(words.begin(), words.end(), [&](const std::pair<const char *, Variant> &word) {
		return word.second.get_type() == Variant::OBJECT && !object_in(word.second) &&
				String::utf8(warning.text).contains(vformat("{%s}", word.first));
	});
}

void godot::report_warning(const Warning &warning, Node *machine, int64_t slot, Words words) {
	if (warning.told == Told::EVERY_TIME) {
		return report_warning(warning, machine, words);
	}
	reported_once++;
	warn_once(machine, slot, filled(warning, machine, words));
}

// Counts as told once whatever the warning itself says, since the key decides.
void godot::report_warning(const Warning &warning, Node *machine, const String &key, Words words) {
	reported_once++;
	warn_once_for(machine, key, filled(warning, machine, words));
}

void godot::report_warning(const Warning &warning, Node *machine, Words words) {
	reported_every_time++;
	warn(filled(warning, machine, words));
}

// Worked out unsigned, where overflow wraps around; in a signed number it would be undefined.
static int64_t mixed(int64_t hash, uint64_t more) {
	return int64_t(uint64_t(hash) * 1099511628211u + more);
}

WarningCall::WarningCall(ToldWarnings &p_told, const Object *p_holder, const char *p_method, const Variant *p_arguments,
		size_t p_count) :
		told(p_told),
		key(int64_t(p_holder->get_instance_id())),
		once_before(reported_once),
		every_time_before(reported_every_time) {
	for (const char *letter = p_method; *letter; letter++) {
		key = mixed(key, *letter);
	}
	// The slot and the cause stand first. A number after them may be another in every frame, and must not fill the
	// memory.
	for (size_t i = 0; i < p_count; i++) {
		const Variant &argument = p_arguments[i];
		// With the arguments 2, 7 and 0.5, the two ints go into the key and 0.5 into the subject.
		// A fourth argument goes into the subject even if it is an int.
		const bool is_cause = i < 3 && argument.get_type() == Variant::INT;
		int64_t &hash = is_cause ? key : subject;
		hash = mixed(hash, argument.get_type() == Variant::OBJECT ? uint64_t(ObjectID(argument)) : argument.hash());
	}
	const Dictionary from_variables = p_holder->get(TW_NAME("from_variables"));
	if (!from_variables.is_empty()) {
		// The values now in these settings belong to the subject, so a changed variable makes it a
		// new case.
		for (const Variant &setting : from_variables.keys()) {
			subject = mixed(subject, p_holder->get(setting).hash());
		}
	}
}

bool WarningCall::was_told() const {
	// Each key keeps just its last subject: after A and then B were told, A counts as new again.
	const int64_t *last = told.subjects.getptr(key);
	return last && *last == subject;
}

void WarningCall::remember_if_told() const {
	// A warning meant for every time must not be remembered, or the next one would be taken for
	// told. A call that reported nothing leaves no trace either.
	if (reported_once != once_before && reported_every_time == every_time_before) {
		told.subjects[key] = subject;
	}
}
