// A scene as one value, for scenes that are kept inside another file or copied: numbers that point into tables.

#include "scene_record.hpp"

#include <godot_cpp/templates/hash_map.hpp>

namespace godot {

namespace {

// The three flags share bit 30 but stand in different numbers, so they do not meet. NOTHING has
// that bit set too, as -1 has every bit set, and must be tested before a flag is. The low 24 bits
// hold the place in a table.
enum : int32_t {
	NOTHING = -1,
	IS_PATH = 1 << 30,
	IS_PLACEHOLDER = 1 << 30,
	HOLDS_NODES = 1 << 30,
	FROM_INSTANCE = 0x7FFFFFFF,
	PLACE_MASK = (1 << 24) - 1,
	// A node's place among its siblings, plus one, stands above its name.
	NAME_BITS = 18,
	VERSION = 3,
};

// Writes a record as two lists of numbers. Each distinct name, value and path gets a place in its
// table at first use, and the tables are listed in that same order, so a number is the position in
// the list. Removing an entry would shift the later ones.
class Bundler {
	HashMap<StringName, int32_t> names;
	HashMap<Variant, int32_t, VariantHasher, VariantComparator> values;
	HashMap<String, int32_t> paths;

	template <typename Table, typename Item>
	static int32_t place_in(Table &r_table, const Item &p_item) {
		const int32_t *known = r_table.getptr(p_item);
		// Since C++17 the right side is worked out before the left, so the size is the one before
		// the insertion: the first item gets 0, the second 1.
		return known ? *known : (r_table[p_item] = int32_t(r_table.size()));
	}

	// A node with an entry in this record is given by its number, another by its path: the path at
	// place 2 becomes 2^30 + 2, or 1073741826.
	int32_t place(const SceneRecord::Place &p_place) {
		if (p_place.path.is_empty()) {
			return NOTHING;
		}
		return p_place.entry >= 0 ? p_place.entry : IS_PATH | place_in(paths, String(p_place.path));
	}

	void add_entry(const SceneRecord::Entry &p_entry, bool p_is_root, PackedInt32Array &r_numbers) {
		// Unbundler::read_entry takes the numbers in this same order, so both must change
		// together. A name at place 5 with index 2 becomes 5 + 3 * 262144 = 786437; an index of -1
		// leaves the upper bits empty.
		r_numbers.append_array({ place(p_entry.parent), place(p_entry.owner),
				p_entry.type.is_empty() ? FROM_INSTANCE : place_in(names, p_entry.type),
				place_in(names, p_entry.name) | (p_entry.index + 1) << NAME_BITS });
		if (!p_entry.placeholder.is_empty()) {
			r_numbers.push_back(IS_PLACEHOLDER | place_in(values, Variant(p_entry.placeholder)));
		} else if (p_entry.instance.is_valid() && !p_is_root) {
			r_numbers.push_back(place_in(values, Variant(p_entry.instance)));
		} else {
			// Also for a root with an instance, which run writes as base_scene.
			r_numbers.push_back(NOTHING);
		}
		r_numbers.push_back(int32_t(p_entry.properties.size()));
		for (const SceneRecord::Property &property : p_entry.properties) {
			r_numbers.push_back(place_in(names, property.name) | (property.holds_nodes ? HOLDS_NODES : 0));
			r_numbers.push_back(place_in(values, property.value));
		}
		r_numbers.push_back(int32_t(p_entry.groups.size()));
		for (const StringName &group : p_entry.groups) {
			r_numbers.push_back(place_in(names, group));
		}
	}

	void add_connection(const SceneRecord::Connection &p_connection, PackedInt32Array &r_numbers) {
		r_numbers.append_array({ place(p_connection.from), place(p_connection.to), place_in(names, p_connection.signal),
				place_in(names, p_connection.method), int32_t(p_connection.flags),
				int32_t(p_connection.binds.size()) });
		for (const Variant &bind : p_connection.binds) {
			r_numbers.push_back(place_in(values, bind));
		}
		r_numbers.push_back(p_connection.unbinds);
	}

	template <typename Item, typename Table>
	static Array list_of(const Table &p_table) {
		Array list;
		for (const auto &entry : p_table) {
			list.push_back(Item(entry.key));
		}
		return list;
	}

public:
	Dictionary run(const SceneRecord &p_record) {
		PackedInt32Array nodes;
		PackedInt32Array connections;
		Array editable;
		Dictionary bundle;
		for (size_t i = 0; i < p_record.entries.size(); i++) {
			add_entry(p_record.entries[i], i == 0, nodes);
		}
		for (const SceneRecord::Connection &connection : p_record.connections) {
			add_connection(connection, connections);
		}
		for (const NodePath &path : p_record.editable) {
			editable.push_back(path);
		}
		// This may add to the values, so it must come before the tables are listed below.
		if (!p_record.entries.empty() && p_record.entries[0].instance.is_valid()) {
			bundle["base_scene"] = place_in(values, Variant(p_record.entries[0].instance));
		}
		bundle["names"] = PackedStringArray(Variant(list_of<String>(names)));
		bundle["variants"] = list_of<Variant>(values);
		bundle["node_count"] = int64_t(p_record.entries.size());
		bundle["nodes"] = nodes;
		bundle["conn_count"] = int64_t(p_record.connections.size());
		bundle["conns"] = connections;
		bundle["node_paths"] = list_of<NodePath>(paths);
		bundle["editable_instances"] = editable;
		bundle["version"] = VERSION;
		return bundle;
	}
};

// The numbers come from a file: one that points nowhere makes the whole bundle worthless.
class Unbundler {
	const PackedStringArray names;
	const Array values;
	const Array paths;
	PackedInt32Array numbers;
	int64_t at = 0;
	// Once set it stays set: the readers then give empty values and the loops stop, so run can
	// judge the whole bundle by it at the end.
	bool wrong = false;

	int32_t next() {
		wrong = wrong || at >= numbers.size();
		return wrong ? 0 : numbers[at++];
	}

	// An item takes at least one number, so a count above what is left cannot be true. With 5
	// numbers left, a count of 1000 ends the reading at once.
	int32_t count() {
		const int32_t number = next();
		wrong = wrong || number < 0 || number > numbers.size() - at;
		return wrong ? 0 : number;
	}

	StringName name(int32_t p_place) {
		wrong = wrong || p_place < 0 || p_place >= names.size();
		return wrong ? StringName() : StringName(names[p_place]);
	}

	Variant value(int32_t p_place) {
		wrong = wrong || p_place < 0 || p_place >= values.size();
		return wrong ? Variant() : values[p_place];
	}

	SceneRecord::Place place(const SceneRecord &p_record) {
		const int32_t number = next();
		if (number == NOTHING || wrong) {
			return {};
		}
		if (number & IS_PATH) {
			const int32_t path = number & PLACE_MASK;
			wrong = wrong || path >= paths.size();
			return wrong ? SceneRecord::Place() : SceneRecord::Place{ paths[path], -1 };
		}
		// While entries are read, a number can only point to an earlier one, since an entry is
		// added after its own places are read. Parents must therefore stand before their children.
		wrong = wrong || number < 0 || size_t(number) >= p_record.entries.size();
		return wrong ? SceneRecord::Place() : SceneRecord::Place{ p_record.path_of(number), number };
	}

	void read_entry(SceneRecord &r_record) {
		SceneRecord::Entry entry;
		entry.parent = place(r_record);
		entry.owner = place(r_record);
		const int32_t type = next();
		entry.type = type == FROM_INSTANCE ? StringName() : name(type);
		// Unsigned, so that the shift brings in zeros. 786437 gives name 5 and index 3 - 1 = 2.
		const uint32_t name_and_index = uint32_t(next());
		entry.name = name(int32_t(name_and_index & ((1 << NAME_BITS) - 1)));
		entry.index = int32_t(name_and_index >> NAME_BITS) - 1;
		const int32_t instance = next();
		if (instance != NOTHING && (instance & IS_PLACEHOLDER)) {
			entry.placeholder = value(instance & PLACE_MASK);
		} else if (instance != NOTHING) {
			entry.instance = value(instance);
		}
		for (int32_t left = count(); left > 0 && !wrong; left--) {
			const int32_t property = next();
			const StringName property_name = name(property & ~HOLDS_NODES);
			entry.properties.push_back({ property_name, value(next()), bool(property & HOLDS_NODES) });
		}
		for (int32_t left = count(); left > 0 && !wrong; left--) {
			entry.groups.push_back(name(next()));
		}
		// The first entry must have no parent and the later ones must have one, or the record has
		// no single root.
		wrong = wrong || entry.parent.path.is_empty() != r_record.entries.empty();
		r_record.entries.push_back(entry);
	}

	void read_connection(SceneRecord &r_record) {
		SceneRecord::Connection connection;
		connection.from = place(r_record);
		connection.to = place(r_record);
		connection.signal = name(next());
		connection.method = name(next());
		connection.flags = uint32_t(next());
		for (int32_t left = count(); left > 0 && !wrong; left--) {
			connection.binds.push_back(value(next()));
		}
		connection.unbinds = next();
		r_record.connections.push_back(connection);
	}

public:
	explicit Unbundler(const Dictionary &p_bundle) :
			names(p_bundle.get("names", PackedStringArray())),
			values(p_bundle.get("variants", Array())),
			paths(p_bundle.get("node_paths", Array())) {}

	bool run(const Dictionary &p_bundle, SceneRecord &r_record) {
		numbers = p_bundle.get("nodes", PackedInt32Array());
		// A node_count that is too high ends when next runs out of numbers, which makes the bundle
		// wrong.
		for (int64_t left = p_bundle.get("node_count", 0); left > 0 && !wrong; left--) {
			read_entry(r_record);
		}
		numbers = p_bundle.get("conns", PackedInt32Array());
		// Both lists share one reading position, so the second has to start again from 0.
		at = 0;
		for (int64_t left = p_bundle.get("conn_count", 0); left > 0 && !wrong; left--) {
			read_connection(r_record);
		}
		for (const Variant &path : Array(p_bundle.get("editable_instances", Array()))) {
			r_record.editable.push_back(path);
		}
		if (p_bundle.has("base_scene") && !r_record.entries.empty()) {
			r_record.entries[0].instance = value(p_bundle["base_scene"]);
		}
		return !wrong && (r_record.entries.empty() || r_record.entries[0].is_made_here());
	}
};

} // namespace

Dictionary SceneRecord::get_bundle() const {
	return Bundler().run(*this);
}

void SceneRecord::set_bundle(const Dictionary &p_bundle) {
	// Read into a record of its own, so a broken bundle leaves this one as it was. A bundle
	// without a version counts as version 1.
	SceneRecord record;
	ERR_FAIL_COND_MSG(int64_t(p_bundle.get("version", 1)) > VERSION, "Save format version too new.");
	ERR_FAIL_COND_MSG(!Unbundler(p_bundle).run(p_bundle, record), "The scene's data is broken.");
	*this = record;
}

} // namespace godot
