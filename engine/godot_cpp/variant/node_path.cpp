/*
 * Parses, stores and rebuilds paths made of names divided by slashes and subnames divided by
 * colons. A parsed path ends up in the constructor that takes lists, which allocates the shared
 * data just when there is something to keep. Reading goes through names and subnames, which stand
 * in an empty list for null data, so the other methods needn't check for it. The data isn't
 * changed once it is built, so copies can share it for good.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/templates/hashfuncs.hpp>
#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/packed_arrays.hpp>

namespace godot {

struct NodePath::Data {
	std::atomic<uint32_t> holders{ 1 };
	bool absolute = false;
	std::vector<StringName> names;
	std::vector<StringName> subnames;
};

// Returned by reference for an empty path, so it has to outlive the call.
static const std::vector<StringName> NO_NAMES;

void NodePath::release() {
	if (data && data->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
		delete data;
	}
	data = nullptr;
}

NodePath::NodePath(const NodePath &p_other) : data(p_other.data) {
	if (data) {
		data->holders.fetch_add(1, std::memory_order_relaxed);
	}
}

NodePath::NodePath(const std::vector<StringName> &p_names, const std::vector<StringName> &p_subnames, bool p_absolute) {
	// An empty path stays null, which is_empty relies on. A lone "/" gets data, because being
	// absolute is worth keeping.
	if (p_absolute || !p_names.empty() || !p_subnames.empty()) {
		data = new Data;
		data->absolute = p_absolute;
		data->names = p_names;
		data->subnames = p_subnames;
	}
}

// "/root/Main:position:x" becomes an absolute path with the names root and Main and the subnames
// position and x. A path that fails stays empty, as it is assigned only at the end.
NodePath::NodePath(const String &p_path) {
	const int64_t colon = p_path.find(":");
	std::vector<StringName> subnames;
	if (colon != -1) {
		const PackedStringArray parts = p_path.substr(colon + 1).split(":");
		for (int64_t i = 0; i < parts.size(); i++) {
			if (!parts[i].is_empty()) {
				// An empty part comes from two colons in a row or one at the end: "a:b:" passes,
				// while "a::b" is an error.
				subnames.push_back(parts[i]);
			} else {
				// Only the last colon may stand alone.
				ERR_FAIL_COND_MSG(i != parts.size() - 1, "Invalid NodePath '" + p_path + "'.");
			}
		}
	}
	std::vector<StringName> names;
	// Empty names are left out, so "a//b" equals "a/b", and the leading slash survives only as the
	// absolute flag.
	for (const String &name : (colon == -1 ? p_path : p_path.left(colon)).split("/", false)) {
		names.push_back(name);
	}
	*this = NodePath(names, subnames, p_path.begins_with("/"));
}

const std::vector<StringName> &NodePath::names() const {
	return data ? data->names : NO_NAMES;
}
const std::vector<StringName> &NodePath::subnames() const {
	return data ? data->subnames : NO_NAMES;
}
bool NodePath::is_absolute() const {
	return data && data->absolute;
}
int64_t NodePath::get_name_count() const {
	return int64_t(names().size());
}
// An index that is negative or too large is reported and gives an empty name.
StringName NodePath::get_name(int64_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_name_count(), StringName());
	return names()[size_t(p_idx)];
}
int64_t NodePath::get_subname_count() const {
	return int64_t(subnames().size());
}
StringName NodePath::get_subname(int64_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_subname_count(), StringName());
	return subnames()[size_t(p_idx)];
}

static String joined(const std::vector<StringName> &p_names, const char *p_between) {
	String text;
	for (size_t i = 0; i < p_names.size(); i++) {
		text += i > 0 ? p_between : "";
		text += String(p_names[i]);
	}
	return text;
}
// Keeps the leading slash of an absolute path, which joined doesn't know about.
StringName NodePath::get_concatenated_names() const {
	return (is_absolute() ? "/" : "") + joined(names(), "/");
}
StringName NodePath::get_concatenated_subnames() const {
	return joined(subnames(), ":");
}
// Writes the form that the parser reads, such as "/a/b:c:d". Without subnames there is no colon.
String::String(const NodePath &p_from) {
	*this = (p_from.is_absolute() ? "/" : "") + joined(p_from.names(), "/");
	if (!p_from.subnames().empty()) {
		*this += ":" + joined(p_from.subnames(), ":");
	}
}

// Counts names and subnames as one row and splits the result where the names end. "a/b:c:d" has
// four parts with the split at 2, so slice(1, 3) takes b and c and gives "b:c".
NodePath NodePath::slice(int64_t p_begin, int64_t p_end) const {
	std::vector<StringName> all = names();
	all.insert(all.end(), subnames().begin(), subnames().end());
	const int64_t total = int64_t(all.size());
	// Clamps first, then counts negative places from the end: of 4 parts, -1 is place 3 and -9
	// becomes 0.
	const auto place = [total](int64_t p_at) {
		const int64_t at = CLAMP(p_at, -total, total);
		return at < 0 ? at + total : at;
	};
	const int64_t split = get_name_count();
	const int64_t begin = place(p_begin);
	// An end before the beginning gives an empty range, not a negative one.
	const int64_t end = MAX(place(p_end), begin);
	return NodePath(std::vector<StringName>(all.begin() + MIN(begin, split), all.begin() + MIN(end, split)),
			std::vector<StringName>(all.begin() + MAX(begin, split), all.begin() + MAX(end, split)),
			is_absolute() && begin == 0);
}

// "a/b:c" becomes ":a/b:c", with "a/b" as the first subname. The leading slash of an absolute path
// is dropped.
NodePath NodePath::get_as_property_path() const {
	if (names().empty()) {
		return *this;
	}
	std::vector<StringName> properties = subnames();
	properties.insert(properties.begin(), joined(names(), "/"));
	return NodePath(std::vector<StringName>(), properties, false);
}

int64_t NodePath::hash() const {
	uint32_t hash = is_absolute() ? 1 : 0;
	for (const StringName &name : names()) {
		hash = hash_murmur3_one_32(name.hash(), hash);
	}
	for (const StringName &name : subnames()) {
		// Inverted so that a subname counts differently from a name. Otherwise "a/b" and "a:b"
		// would hash alike.
		hash = hash_murmur3_one_32(~name.hash(), hash);
	}
	return hash_fmix32(hash);
}

bool NodePath::operator==(const NodePath &p_path) const {
	// Copies share their data and are equal at once. Paths built separately are compared part by
	// part.
	return data == p_path.data ||
			(is_absolute() == p_path.is_absolute() && names() == p_path.names() && subnames() == p_path.subnames());
}

} // namespace godot
