#include "wording.hpp"

#include "base/values.hpp"
#include "machine/machine_base.hpp"
#include "machine/native_action.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

namespace {

// A hole runs from the last "{" before a "}" to that "}". Its name ends at the first ":".
struct Hole {
	int64_t begins = -1;
	int64_t ends = -1;
	String name;
	String how;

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

} // namespace

String godot::fill_in(const String &line, TWMachineBase *machine, Node *target, const Dictionary &also) {
	String filled;
	int64_t done = 0;
	for (Hole hole = Hole::next_in(line, 0); hole.ends >= 0; hole = Hole::next_in(line, done)) {
		filled += line.substr(done, hole.begins - done);
		if (hole.name == "target") {
			filled += target ? String(target->get_name()) : String("?");
		} else if (also.has(hole.name)) {
			filled += UtilityFunctions::str(also[hole.name]);
		} else if (machine && machine->has_value(hole.name)) {
			filled += shown_as(machine->get_value(hole.name), hole.how);
		} else {
			filled += line.substr(hole.begins, hole.ends - hole.begins);
		}
		done = hole.ends;
	}
	return filled + line.substr(done);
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

static Variant said_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return said(p_arguments[0]);
}

static Variant number_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return number(p_arguments[0]);
}

static Variant text_of_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return text_of(p_arguments[0]);
}

static Variant shown_as_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, String());
	return shown_as(p_arguments[0], p_arguments[1]);
}

static Variant fill_in_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 4, String());
	return fill_in(p_arguments[0], Object::cast_to<TWMachineBase>(object_in(p_arguments[1])),
			Object::cast_to<Node>(object_in(p_arguments[2])), p_arguments[3]);
}

static const NativeHelperEntry said_entry("said", said_helper);
static const NativeHelperEntry number_entry("number", number_helper);
static const NativeHelperEntry text_of_entry("text_of", text_of_helper);
static const NativeHelperEntry shown_as_entry("shown_as", shown_as_helper);
static const NativeHelperEntry fill_in_entry("fill_in", fill_in_helper);
