/*
 * Turns a resource or a scene into the text format in two stages. First find_resource walks what
 * can be reached from `main` and sorts it into `externals`, which are only referred to, and
 * `built_in`, which are written out. Then both kinds get their ids, and after that the sections
 * are appended to `text`, because value_text puts those ids into the values. A scene ends with its
 * nodes, connections and editable marks from the SceneRecord, any other resource with a [resource]
 * section. The collected state is never cleared, so a writer is good for one call of write.
 */
#include "scene_record.hpp"
#include "stored_value.hpp"
#include "text_resource.hpp"

#include <core/containers.hpp>
#include <core/variant_text.hpp>

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/templates/hash_set.hpp>

#include <algorithm>
#include <vector>

namespace godot {

namespace {

class TextResourceWriter {
	const String &path;
	const Ref<Resource> &main;
	// Null when `main` is no PackedScene; this decides between the two layouts throughout. The two
	// references above must outlive the writer.
	const Ref<PackedScene> scene;

	// Resources that the walk has reached, finished or not. value_text writes null for a resource
	// that isn't in here.
	HashSet<Ref<Resource>> seen;
	// What has a file of its own, by the name it has in this one.
	HashMap<Ref<Resource>, String> externals;
	// What is written with this file; whatever one needs stands before it.
	std::vector<Ref<Resource>> built_in;
	String text;

	static std::vector<PropertyInfo> stored_properties(const Resource *p_resource) {
		List<PropertyInfo> all;
		p_resource->get_property_list(&all);
		std::vector<PropertyInfo> stored;
		for (const PropertyInfo &property : all) {
			if (property.usage & PROPERTY_USAGE_STORAGE) {
				stored.push_back(property);
			}
		}
		return stored;
	}

	// A list may hold itself: what lies too deep to be written isn't looked for either.
	void find_resources(const Variant &p_value, int p_depth = 0) {
		// Counts only lists and dictionaries inside each other. Each resource starts again at 0,
		// as `seen` already ends circles between resources.
		if (p_depth > 100) {
			return;
		}
		if (p_value.get_type() == Variant::OBJECT) {
			// An object that is no resource becomes a null Ref here and is passed over.
			find_resource(p_value);
		} else if (p_value.get_type() == Variant::ARRAY) {
			const Array list = p_value;
			// The type of a typed list can be a script, which needs its entry in the file even
			// when the list is empty.
			find_resource(list.get_typed_script());
			for (const Variant &item : list) {
				find_resources(item, p_depth + 1);
			}
		} else if (p_value.get_type() == Variant::DICTIONARY) {
			const Dictionary dictionary = p_value;
			find_resource(dictionary.get_typed_key_script());
			find_resource(dictionary.get_typed_value_script());
			for (const KeyValue<Variant, Variant> &entry : dictionary.entries()) {
				find_resources(entry.key, p_depth + 1);
				find_resources(entry.value, p_depth + 1);
			}
		}
	}

	// Enters a resource in `seen` before it walks the properties, so that circles end, and in
	// built_in afterwards, so that what it needs comes first. `main` counts as built in whatever
	// its path is and, as the start of the walk, lands at the end.
	void find_resource(const Ref<Resource> &p_resource) {
		if (p_resource.is_null() || seen.has(p_resource)) {
			return;
		}
		if (p_resource != main && !p_resource->is_built_in()) {
			// Another resource already has the path that is being saved. It stays out of `seen`,
			// which makes value_text write null for it.
			if (p_resource->get_path() == path) {
				ERR_PRINT(vformat(
						"Circular reference to resource being saved found: '%s' will be null next time it's loaded.",
						path));
				return;
			}
			seen.insert(p_resource);
			// Just the start of a name, "3_" for the third one found. name_externals keeps or
			// completes it.
			externals[p_resource] = itos(externals.size() + 1) + "_";
			return;
		}
		seen.insert(p_resource);
		// A scene's content is in its record, so its properties aren't walked and it isn't added
		// to built_in; write_scene takes care of it.
		if (p_resource == main && scene.is_valid()) {
			find_scene_resources();
			return;
		}
		// By name, so that the order in the file doesn't hang on how a class lists its properties.
		std::vector<PropertyInfo> properties = stored_properties(p_resource.ptr());
		std::stable_sort(properties.begin(), properties.end(),
				[](const PropertyInfo &a, const PropertyInfo &b) { return String(a.name) < String(b.name); });
		for (const PropertyInfo &property : properties) {
			find_resources(p_resource->get(property.name));
		}
		built_in.push_back(p_resource);
	}

	void find_scene_resources() {
		const SceneRecord &record = scene->get_state()->get_record();
		for (const SceneRecord::Entry &entry : record.entries) {
			find_resource(entry.instance);
			for (const SceneRecord::Property &property : entry.properties) {
				find_resources(property.value);
			}
		}
		// Bound arguments can hold resources as well, and one that isn't found here would be
		// written as null.
		for (const SceneRecord::Connection &connection : record.connections) {
			find_resources(connection.binds);
		}
	}

	// Names that the file has used before stay, so that a save changes no more lines than it must.
	void name_externals() {
		HashSet<String> taken;
		// All remembered ids are claimed before a new one is made, so that a new one can't take a
		// name that is still in use. If two resources remember the same id, the first keeps it.
		for (KeyValue<Ref<Resource>, String> &external : externals) {
			const String known = external.key->get_id_for_path(path);
			if (!known.is_empty() && !taken.has(known)) {
				external.value = known;
				taken.insert(known);
			}
		}
		for (KeyValue<Ref<Resource>, String> &external : externals) {
			if (taken.has(external.value)) {
				continue;
			}
			external.value = free_name(external.value, taken);
			// Remembered for this path, so that the next save finds it in the loop above.
			external.key->set_id_for_path(path, external.value);
		}
	}

	void name_built_in() {
		HashSet<String> taken;
		for (const Ref<Resource> &resource : built_in) {
			const String id = resource->get_scene_unique_id();
			// `main` needs no id: it is written as [resource], and nothing can refer to it.
			if (resource == main || id.is_empty()) {
				continue;
			}
			if (taken.has(id)) {
				// Two resources may carry the same id, for instance after one was copied. The
				// first in file order keeps it; the other gets a new one below, once all kept ids
				// are known.
				resource->set_scene_unique_id(String());
			}
			taken.insert(id);
		}
		for (const Ref<Resource> &resource : built_in) {
			if (resource != main && resource->get_scene_unique_id().is_empty()) {
				// The class leads the name, so a Curve gets "Curve_" and a generated ending. The
				// resource keeps it for later saves.
				resource->set_scene_unique_id(free_name(resource->get_class() + "_", taken));
			}
		}
	}

	// Draws until a name is free and claims it at once, so that the next call can't return it
	// again.
	static String free_name(const String &p_start, HashSet<String> &r_taken) {
		String name;
		do {
			name = p_start + Resource::generate_scene_unique_id();
		} while (r_taken.has(name));
		r_taken.insert(name);
		return name;
	}

	String value_text(const Variant &p_value) const {
		// Ids must be final before this is called. Externals are asked first, since they are in
		// `seen` too and would otherwise pass for sub-resources. A reference to `main` becomes
		// null because [resource] has no id.
		return variant_to_text(p_value, [this](Object *object) -> String {
			const Ref<Resource> resource(Object::cast_to<Resource>(object));
			if (resource.is_null()) {
				return String();
			}
			if (const String *id = externals.getptr(resource)) {
				return "ExtResource(\"" + *id + "\")";
			}
			return resource == main || !seen.has(resource) ? "null"
														   : "SubResource(\"" + resource->get_scene_unique_id() + "\")";
		});
	}

	// Escapes the text, so that a quote or backslash inside a name can't end the string early.
	static String quoted(const String &p_text) { return "\"" + p_text.c_escape() + "\""; }

	void write_property(const String &p_name, const Variant &p_value) {
		text += StoredValue::name_to_text(p_name) + " = " + value_text(p_value) + "\n";
	}

	void write_header() {
		// A scene's header has no type, and the reader asks for one in gd_resource alone.
		text += scene.is_valid() ? String("[gd_scene") : "[gd_resource type=" + quoted(main->get_class());
		const Ref<Script> script = main->get_script();
		if (scene.is_null() && script.is_valid() && !script->get_global_name().is_empty()) {
			text += " script_class=" + quoted(script->get_global_name());
		}
		text += " format=3";
		const String uid = ResourceLoader::get_singleton()->get_uid(path);
		text += (uid.is_empty() ? uid : " uid=" + quoted(uid)) + "]\n\n";
	}

	void write_externals() {
		std::vector<std::pair<String, Ref<Resource>>> sorted;
		for (const KeyValue<Ref<Resource>, String> &external : externals) {
			sorted.emplace_back(external.value, external.key);
		}
		// Natural order puts "2_a" before "10_a", where comparing letter by letter would put
		// "10_a" first.
		std::sort(sorted.begin(), sorted.end(),
				[](const auto &a, const auto &b) { return a.first.naturalnocasecmp_to(b.first) < 0; });
		for (const std::pair<String, Ref<Resource>> &external : sorted) {
			const Ref<Resource> &resource = external.second;
			// Scripts of any language are listed as "Script" instead of by their own class.
			const bool is_script = Object::cast_to<Script>(resource.ptr());
			const String uid = ResourceLoader::get_singleton()->get_uid(resource->get_path());
			text += "[ext_resource type=" + quoted(is_script ? String("Script") : resource->get_class());
			text += uid.is_empty() ? uid : " uid=" + quoted(uid);
			text += " path=" + quoted(resource->get_path()) + " id=" + quoted(external.first) + "]\n";
		}
		if (!sorted.empty()) {
			text += "\n";
		}
	}

	// Leaves out values that a new object has anyway, so a property that isn't in the file stands
	// for its initial value. The properties come in the class's own order here; sorting by name
	// matters only for the order of the resources.
	void write_resource(const Ref<Resource> &p_resource) {
		if (p_resource == main) {
			text += "[resource]\n";
		} else {
			text += "[sub_resource type=" + quoted(p_resource->get_class()) +
					" id=" + quoted(p_resource->get_scene_unique_id()) + "]\n";
		}
		for (const PropertyInfo &property : stored_properties(p_resource.ptr())) {
			const Variant value = p_resource->get(property.name);
			bool known = false;
			// A script has no initial value to compare with, so it is written whenever there is
			// one.
			const Variant initial = property.name == SNAME("script")
					? Variant()
					: StoredValue::get_default(p_resource.ptr(), property.name, known);
			// As the engine's operator compares: 0 isn't written where 0.0 is the initial value.
			Variant is_same;
			Variant::evaluate(Variant::OP_EQUAL, value, initial, is_same, known);
			// An empty initial value proves nothing about the property, so the value is written
			// then. `known` only receives evaluate's success here and plays no part in the choice.
			const bool is_initial = initial.get_type() != Variant::NIL && is_same.booleanize();
			// A null object is left out unless the property asks for it with its own flag.
			const bool is_nothing = property.type == Variant::OBJECT && value.is_null() &&
					!(property.usage & PROPERTY_USAGE_STORE_IF_NULL);
			if (!is_initial && !is_nothing) {
				write_property(property.name, value);
			}
		}
		if (p_resource != main) {
			text += "\n";
		}
	}

	void write_node(const SceneRecord::Entry &p_entry) {
		// Goes through value_text, so that an instance comes out as a reference such as
		// ExtResource("1_a") and arrays in their text form. Plain names are quoted directly
		// instead.
		const auto field = [this](const char *name, const Variant &value) {
			text += String(" ") + name + "=" + value_text(value);
		};
		const auto path_field = [&](const char *name, const NodePath &value) {
			if (!value.is_empty()) {
				text += String(" ") + name + "=" + quoted(value);
			}
		};
		text += "[node name=" + quoted(p_entry.name);
		if (!p_entry.type.is_empty()) {
			text += " type=" + quoted(p_entry.type);
		}
		path_field("parent", p_entry.parent.path);
		if (!p_entry.parent_id_path.is_empty()) {
			field("parent_id_path", p_entry.parent_id_path);
		}
		// "." is what the reader assumes for a node made here, so it is left out. Any other owner
		// has to be named.
		if (p_entry.owner.path != NodePath(".")) {
			path_field("owner", p_entry.owner.path);
		}
		if (!p_entry.owner_id_path.is_empty()) {
			field("owner_uid_path", p_entry.owner_id_path);
		}
		// -1 stands for the next place and isn't written. The reader turns the quoted number back.
		if (p_entry.index >= 0) {
			text += " index=" + quoted(itos(p_entry.index));
		}
		if (p_entry.unique_id) {
			field("unique_id", p_entry.unique_id);
		}
		// Lists the properties whose paths stand for nodes. Without this field the reader would
		// set them as plain NodePaths.
		PackedStringArray holding_nodes;
		for (const SceneRecord::Property &property : p_entry.properties) {
			if (property.holds_nodes) {
				holding_nodes.push_back(property.name);
			}
		}
		if (!holding_nodes.is_empty()) {
			field("node_paths", holding_nodes);
		}
		if (!p_entry.groups.empty()) {
			PackedStringArray groups;
			for (const StringName &group : p_entry.groups) {
				// Quoted one by one, as the list is joined by hand below. Sorting keeps the line
				// the same when the groups merely change their order.
				groups.push_back(quoted(group));
			}
			groups.sort();
			text += " groups=[" + String(", ").join(groups) + "]";
		}
		if (!p_entry.placeholder.is_empty()) {
			field("instance_placeholder", p_entry.placeholder);
		}
		if (p_entry.instance.is_valid()) {
			field("instance", p_entry.instance);
		}
		text += "]\n";
		for (const SceneRecord::Property &property : p_entry.properties) {
			write_property(property.name, property.value);
		}
	}

	void write_connection(const SceneRecord::Connection &p_connection) {
		text += "[connection signal=" + quoted(p_connection.signal) + " from=" + quoted(p_connection.from.path) +
				" to=" + quoted(p_connection.to.path) + " method=" + quoted(p_connection.method);
		// Flags, unbinds and binds are written only where they differ from what the reader fills
		// in.
		if (p_connection.flags != Object::CONNECT_PERSIST) {
			text += " flags=" + itos(p_connection.flags);
		}
		if (p_connection.unbinds > 0) {
			text += " unbinds=" + itos(p_connection.unbinds);
		}
		if (!p_connection.binds.is_empty()) {
			text += " binds= " + value_text(p_connection.binds);
		}
		text += "]\n";
	}

	void write_scene(const SceneRecord &p_record) {
		for (size_t i = 0; i < p_record.entries.size(); i++) {
			// The sections above end with an empty line of their own, so the first node gets none.
			// The entries must keep their order, as the reader takes the first one for the root.
			text += i ? "\n" : "";
			write_node(p_record.entries[i]);
		}
		text += p_record.connections.empty() ? "" : "\n";
		for (const SceneRecord::Connection &connection : p_record.connections) {
			write_connection(connection);
		}
		text += p_record.editable.empty() ? "" : "\n";
		for (const NodePath &instance : p_record.editable) {
			text += "[editable path=" + quoted(instance) + "]\n";
		}
	}

public:
	TextResourceWriter(const Ref<Resource> &p_resource, const String &p_path) :
			path(p_path), main(p_resource), scene(p_resource) {}

	// The order is fixed: the walk finds the resources, naming needs them all, and text needs the
	// names. Since built_in has the needed ones first, the reader can look up each reference as it
	// comes. For anything but a scene its last element is `main`, which gives the closing
	// [resource] section.
	String write() {
		find_resource(main);
		name_externals();
		name_built_in();
		write_header();
		write_externals();
		for (const Ref<Resource> &resource : built_in) {
			write_resource(resource);
		}
		if (scene.is_valid()) {
			write_scene(scene->get_state()->get_record());
		}
		return text;
	}
};

} // namespace

Error TextResource::write(const Ref<Resource> &p_resource, const String &p_path) {
	// The text is complete before the file is opened, because opening it for writing empties it.
	const String text = TextResourceWriter(p_resource, p_path).write();
	const Ref<FileAccess> file = FileAccess::open(p_path, FileAccess::WRITE);
	ERR_FAIL_COND_V_MSG(file.is_null(), ERR_CANT_OPEN, "Cannot save file '" + p_path + "'.");
	return file->store_string(text) ? OK : ERR_CANT_CREATE;
}

} // namespace godot
