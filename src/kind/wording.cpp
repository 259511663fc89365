/*
 * Splits a line at its {name:how} holes and puts values into them. fill_in() gets the split form
 * of a line from a cache that all calls share, then walks its pieces in order, appending the text
 * before each hole and whatever stands for the hole. names_in() walks the same holes without the
 * cache and only collects their names. The entries at the end offer these functions, and others,
 * to scripts.
 */
#include "wording.hpp"

#include "helper_of.hpp"

#include "base/cache.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <memory>
#include <vector>

using namespace godot;

namespace {

// A hole runs from the last "{" before a "}" to that "}". Its name ends at the first ":".
struct Hole {
	int64_t begins = -1;
	int64_t ends = -1;
	String name;
	String how;

	// Callers stop when `ends` is negative, which is also the answer for a "{" that is never
	// closed. In "a {b {c:d}" the first "}" is at 9 and the last "{" before it at 5: the hole runs
	// from 5 to 10, named "c", with "d" as its `how`.
	static Hole next_in(const String &line, int64_t from) {
		Hole hole;
		const int64_t opened = line.find("{", from);
		const int64_t closed = opened < 0 ? -1 : line.find("}", opened);
		if (closed < 0) {
			return hole;
		}
		hole.begins = line.rfind("{", closed);
		hole.ends = closed + 1;
		const String inside = line.substr(hole.begins + 1, closed - hole.begins - 1);
		const int64_t colon = inside.find(":");
		hole.name = colon < 0 ? inside : inside.substr(0, colon);
		hole.how = colon < 0 ? String() : inside.substr(colon + 1);
		return hole;
	}
};

// A line taken apart, for one that is filled again in every frame.
struct Pattern {
	struct Piece {
		String before;
		Hole hole;
		StringName variable;
		String as_written;
	};
	std::vector<Piece> pieces;
	String rest;

	// "HP {hp:x}!" becomes one piece, with "HP " before the hole and "{hp:x}" as written, and "!"
	// as the rest.
	explicit Pattern(const String &line) {
		int64_t done = 0;
		for (Hole hole = Hole::next_in(line, 0); hole.ends >= 0; hole = Hole::next_in(line, done)) {
			pieces.push_back({ line.substr(done, hole.begins - done), hole, hole.name,
					line.substr(hole.begins, hole.ends - hole.begins) });
			done = hole.ends;
		}
		rest = line.substr(done);
	}
};

Cache<String, std::shared_ptr<const Pattern>> patterns;

} // namespace

String godot::fill_in(const String &line, TWMachineBase *machine, Node *target, const Dictionary &also) {
	if (line.find("{") < 0) {
		return line;
	}
	// This copy of the pointer keeps the pattern alive through the loop, whatever the cache does
	// meanwhile.
	const auto pattern = patterns.get(line, [](const String &text) { return std::make_shared<const Pattern>(text); });
	String filled;
	for (const Pattern::Piece &piece : pattern->pieces) {
		filled += piece.before;
		// Compared first, so neither `also` nor a variable of that name can replace the node's
		// name.
		if (is_same(piece.variable, TW_NAME("target"))) {
			filled += target ? String(target->get_name()) : String("?");
		} else if (!also.is_empty() && also.has(piece.hole.name)) {
			filled += UtilityFunctions::str(also[piece.hole.name]);
		} else if (const Variant *held = machine ? machine->find_value(piece.variable) : nullptr) {
			// A copy: an item's script is asked for its name, and may write variables.
			filled += shown_as(Variant(*held), piece.hole.how);
		} else {
			filled += piece.as_written;
		}
	}
	return filled + pattern->rest;
}

PackedStringArray godot::names_in(const String &words) {
	PackedStringArray names;
	for (Hole hole = Hole::next_in(words, 0); hole.ends >= 0; hole = Hole::next_in(words, hole.ends)) {
		if (!hole.name.is_empty() && hole.name != "target" && !names.has(hole.name)) {
			names.push_back(hole.name);
		}
	}
	return names;
}

// The add-on's scripts call these by name.

static Variant fill_in_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 4, String());
	return HelperCall::make(&fill_in, p_arguments);
}

static const NativeHelperEntry said_entry("said", helper_of<&said>);
static const NativeHelperEntry number_entry("number", helper_of<&number>);
static const NativeHelperEntry text_of_entry("text_of", helper_of<&text_of>);
static const NativeHelperEntry shown_as_entry("shown_as", helper_of<&shown_as>);
static const NativeHelperEntry fill_in_entry("fill_in", fill_in_helper);
