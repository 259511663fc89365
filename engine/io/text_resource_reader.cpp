/*
 * Reads the text format into a resource in one pass, without stepping back. read_assignments
 * drives it: it hands each assignment to a callback until the next tag has become `tag`, or sets
 * `at_end`. Section readers therefore take what they need from `tag` before they read on. The
 * header, external resources, built-in resources and the main part must come in this order, and
 * references inside values are answered from `externals` and `built_in`. Errors are reported where
 * they are found and travel up as false or a null Ref.
 */
#include "scene_record.hpp"
#include "stored_value.hpp"
#include "text_resource.hpp"

#include <core/variant_text.hpp>

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

#include <initializer_list>

namespace godot {

namespace {

// A file with a higher number is refused. One without a number counts as 0 and is read.
const int newest_format = 4;

// Serves one text and must not be copied or moved: `text` has the address of `references`, whose
// callbacks hold `this`. The path is a reference too and must outlive the reader.
class TextResourceReader {
	typedef VariantTextReader::Tag Tag;

	struct External {
		String path;
		String type;
	};

	const String &path;
	const bool keep;
	VariantTextReferences references;
	VariantTextReader text;
	Tag tag;
	bool at_end = false;
	HashMap<String, External> externals;
	HashMap<String, Ref<Resource>> built_in;

	// Always false, so that a caller can report and give up in one return. The line is the one
	// that the text reader has reached by now.
	bool fail(const String &p_error) const {
		ERR_PRINT(vformat("%s:%d - Parse Error: %s.", path, text.get_line(), p_error.trim_suffix(".")));
		return false;
	}

	bool has_fields(std::initializer_list<const char *> p_names) const {
		for (const char *name : p_names) {
			if (!tag.fields.has(name)) {
				return fail(vformat("Missing '%s' in [%s] tag", name, tag.name));
			}
		}
		return true;
	}

	// Answers from the current tag, so it has to be asked before the next read replaces that tag.
	Variant field(const char *p_name, const Variant &p_otherwise = Variant()) const {
		const Variant *value = tag.fields.getptr(p_name);
		return value ? *value : p_otherwise;
	}

	// The assignments up to the next tag, which becomes the current one, or to the end.
	template <typename Take>
	bool read_assignments(Take p_take) {
		while (true) {
			String name;
			Variant value;
			const Error wrong = text.read_next(tag, name, value);
			if (wrong == ERR_FILE_EOF) {
				// The end is no error, but `tag` tells nothing new then. Loops must test at_end
				// before they look at the tag's name.
				at_end = true;
				return true;
			}
			if (wrong != OK) {
				return fail(text.get_error());
			}
			// No name means that a tag was met instead of an assignment.
			if (name.is_empty()) {
				return true;
			}
			if (!p_take(StringName(name), value)) {
				return false;
			}
		}
	}

	// For sections that say everything in their tag: an assignment after one of them is an error.
	bool read_next_tag() {
		return read_assignments([this](const StringName &name, const Variant &) {
			return fail("Value '" + name + "' outside of a section");
		});
	}

	// Loaded when first used, so that a file nobody needs any more does no harm.
	Error find_external(const String &p_id, Variant &r_value, String &r_error) const {
		const External *external = externals.getptr(p_id);
		if (!external) {
			r_error = "Can't load cached ext-resource id: " + p_id;
			return ERR_PARSE_ERROR;
		}
		const Ref<Resource> resource = ResourceLoader::get_singleton()->load(external->path, external->type);
		if (resource.is_null()) {
			r_error = "[ext_resource] referenced non-existent resource at: " + external->path;
			return ERR_FILE_MISSING_DEPENDENCIES;
		}
		// The writer asks for this id with get_id_for_path and so keeps it on the next save.
		resource->set_id_for_path(path, p_id);
		r_value = resource;
		return OK;
	}

	Error find_built_in(const String &p_id, Variant &r_value, String &r_error) const {
		// Knows only what has been read so far, so a resource must stand above the ones that use
		// it.
		const Ref<Resource> *resource = built_in.getptr(p_id);
		if (!resource) {
			r_error = "Can't load cached sub-resource id: " + p_id;
			return ERR_PARSE_ERROR;
		}
		r_value = *resource;
		return OK;
	}

	bool read_external() {
		if (!has_fields({ "path", "type", "id" })) {
			return false;
		}
		ResourceLoader *loader = ResourceLoader::get_singleton();
		const String uid = field("uid", "");
		String where = field("path");
		if (!where.contains("://") && where.is_relative_path()) {
			where = path.get_base_dir().path_join(where).simplify_path();
		}
		// The written path wins while something exists there. If the uid isn't known either, the
		// path stays, and a later error can name it.
		if (!loader->exists(where) && !uid.is_empty()) {
			// A file that was moved is found by its own name.
			const String moved_to = loader->get_known_path(uid);
			where = moved_to.is_empty() ? where : moved_to;
		}
		loader->remember_uid(uid, where);
		externals[field("id")] = { where, field("type") };
		return read_next_tag();
	}

	Ref<Resource> make(const String &p_type) const {
		Object *made = ClassDB::instantiate(p_type);
		Resource *resource = Object::cast_to<Resource>(made);
		if (!made) {
			fail("Can't create sub resource of type: " + p_type);
		} else if (!resource) {
			fail("Can't create sub resource of type, because not a resource: " + p_type);
			// Nothing else holds an object that is no resource, so it has to be deleted here. The
			// Ref below is null then, as it is for an unknown type.
			memdelete(made);
		}
		return Ref<Resource>(resource);
	}

	bool read_properties(const Ref<Resource> &p_resource) {
		return read_assignments([&](const StringName &name, const Variant &value) {
			// The text may give a plain list where the property wants a typed one; fitted_to reads
			// the types from the new resource.
			p_resource->set(name, StoredValue::fitted_to(p_resource.ptr(), name, value));
			return true;
		});
	}

	bool read_built_in() {
		if (!has_fields({ "type", "id" })) {
			return false;
		}
		const String id = field("id");
		const String own_path = path + "::" + id;
		Resource *known = keep ? ResourceLoader::get_singleton()->find_loaded(own_path) : nullptr;
		if (known && known->is_class(field("type"))) {
			// Somebody still uses it, with whatever it has come to hold.
			built_in[id] = Ref<Resource>(known);
			// The assignments are dropped but must still be read, as that is the way to the next
			// tag.
			return read_assignments([](const StringName &, const Variant &) { return true; });
		}
		const Ref<Resource> resource = make(field("type"));
		if (resource.is_null()) {
			return false;
		}
		// Entered before its properties are read, so that a value among them can refer to the
		// resource itself.
		built_in[id] = resource;
		// With `keep` the resource takes the path over from any other that has it. Without, it
		// just carries the path, and a loaded one stays the one that is found.
		if (keep) {
			resource->take_over_path(own_path);
		} else {
			resource->set_path_cache(own_path);
		}
		resource->set_scene_unique_id(id);
		return read_properties(resource);
	}

	// Drops a leading "./", since path_of never makes one: "./Arm" would not match "Arm" in
	// find_places. The entry stays -1 until then.
	static SceneRecord::Place place(const Variant &p_path) {
		const String path = p_path;
		return { NodePath(path.begins_with("./") ? path.substr(2) : path), -1 };
	}

	bool read_node(SceneRecord &r_record) {
		if (!has_fields({ "name" })) {
			return false;
		}
		SceneRecord::Entry entry;
		// The first node in the file is the root. It must have no parent, and each later one must
		// name its parent.
		const bool is_root = r_record.entries.empty();
		entry.name = field("name");
		entry.type = field("type", "");
		entry.instance = field("instance");
		entry.placeholder = field("instance_placeholder", "");
		entry.parent = place(field("parent", ""));
		// The writer puts the index in quotes. Going through String accepts both "2" and 2.
		entry.index = String(field("index", -1)).to_int();
		entry.unique_id = field("unique_id", 0);
		entry.parent_id_path = field("parent_id_path", PackedInt32Array());
		entry.owner_id_path = field("owner_uid_path", PackedInt32Array());
		if (is_root && !entry.parent.path.is_empty()) {
			return fail(vformat("Invalid scene: root node %s cannot specify a parent node", entry.name));
		}
		if (!is_root && entry.parent.path.is_empty()) {
			return fail(vformat("Invalid scene: node %s does not specify its parent node", entry.name));
		}
		if (is_root && !entry.placeholder.is_empty()) {
			return fail("Instance Placeholder can't be used for inheritance");
		}
		// An entry without type, instance or placeholder changes a node that another scene made,
		// and a root has no such scene. SceneMaker relies on this check.
		if (is_root && !entry.is_made_here()) {
			return fail(vformat("Invalid scene: root node %s in an instance, but there's no base scene", entry.name));
		}
		// A value of another kind also turns into null, so the field's presence tells a wrong
		// instance from none.
		if (tag.fields.has("instance") && entry.instance.is_null()) {
			return fail(vformat("What node %s is an instance of is no scene", entry.name));
		}
		// An owner of "." isn't written, so a node made here without the field belongs to the
		// root. A node that is only changed keeps the owner it has.
		if (tag.fields.has("owner")) {
			entry.owner = place(field("owner"));
		} else if (!is_root && entry.is_made_here()) {
			entry.owner = place(".");
		}
		for (const Variant &group : Array(field("groups", Array()))) {
			entry.groups.push_back(group);
		}
		// Must be taken now, because reading the assignments replaces `tag`.
		const PackedStringArray holding_nodes = field("node_paths", PackedStringArray());
		const bool done = read_assignments([&](const StringName &name, const Variant &value) {
			entry.properties.push_back({ name, value, holding_nodes.has(String(name)) });
			return true;
		});
		r_record.entries.push_back(entry);
		return done;
	}

	bool read_connection(SceneRecord &r_record) {
		if (!has_fields({ "from", "to", "signal", "method" })) {
			return false;
		}
		// What may be left out gets the values that the writer leaves out: CONNECT_PERSIST alone,
		// no unbinds and no binds.
		r_record.connections.push_back({ place(field("from")), place(field("to")), field("signal"), field("method"),
				field("flags", int64_t(Object::CONNECT_PERSIST)), field("unbinds", 0), field("binds", Array()) });
		return read_next_tag();
	}

	bool read_scene(SceneRecord &r_record) {
		// Each branch ends by reading up to the next tag or the end, which is what moves this loop
		// on.
		while (!at_end) {
			if (tag.name == "node") {
				if (!read_node(r_record)) {
					return false;
				}
			} else if (tag.name == "connection") {
				if (!read_connection(r_record)) {
					return false;
				}
			} else if (tag.name == "editable") {
				if (!has_fields({ "path" })) {
					return false;
				}
				r_record.editable.push_back(place(field("path")).path);
				if (!read_next_tag()) {
					return false;
				}
			} else {
				return fail("Unknown tag in file: " + tag.name);
			}
		}
		// Waits for the last node, since a parent, an owner or a connection may name one that
		// comes later.
		r_record.find_places();
		return true;
	}

	Ref<Resource> read_main(bool p_is_scene, const String &p_type) {
		if (at_end) {
			fail("Unexpected end of file");
			return Ref<Resource>();
		}
		if (p_is_scene && tag.name == "node") {
			Ref<PackedScene> scene;
			scene.instantiate();
			return read_scene(scene->get_state()->get_record()) ? Ref<Resource>(scene) : Ref<Resource>();
		}
		if (!p_is_scene && tag.name == "resource") {
			const Ref<Resource> resource = make(p_type);
			if (resource.is_null() || !read_properties(resource)) {
				return Ref<Resource>();
			}
			// [resource] has to be the last section. Scenes need no such test, as read_scene goes
			// on to the end.
			if (!at_end) {
				fail("Extra tag found when parsing main resource file");
				return Ref<Resource>();
			}
			return resource;
		}
		if (tag.name == "node" || tag.name == "resource") {
			fail(vformat("found the '%s' tag on a %s file!", tag.name, p_is_scene ? "scene" : "resource"));
		} else {
			fail("Unknown tag in file: " + tag.name);
		}
		return Ref<Resource>();
	}

public:
	TextResourceReader(const String &p_path, const String &p_text, bool p_keep) :
			path(p_path), keep(p_keep), text(p_text, &references) {
		references.ext_resource = [this](const String &id, Variant &r_value, String &r_error) {
			return find_external(id, r_value, r_error);
		};
		references.sub_resource = [this](const String &id, Variant &r_value, String &r_error) {
			return find_built_in(id, r_value, r_error);
		};
	}

	Ref<Resource> read() {
		if (!read_next_tag()) {
			return Ref<Resource>();
		}
		const bool is_scene = tag.name == "gd_scene";
		if (!is_scene && tag.name != "gd_resource") {
			fail("Unrecognized file type: " + tag.name);
			return Ref<Resource>();
		}
		if (int64_t(field("format", 0)) > newest_format) {
			fail("Saved with newer format version");
			return Ref<Resource>();
		}
		if (!is_scene && !has_fields({ "type" })) {
			return Ref<Resource>();
		}
		// Copied here because the next read replaces `tag`, while read_main needs the type after
		// all other sections.
		const String type = field("type", "");
		ResourceLoader::get_singleton()->remember_uid(field("uid", ""), path);
		bool fine = read_next_tag();
		// The two loops fix the order: an ext_resource below the first sub_resource ends both and
		// is reported by read_main as an unknown tag.
		while (fine && !at_end && tag.name == "ext_resource") {
			fine = read_external();
		}
		while (fine && !at_end && tag.name == "sub_resource") {
			fine = read_built_in();
		}
		return fine ? read_main(is_scene, type) : Ref<Resource>();
	}
};

} // namespace

Ref<Resource> TextResource::read(const String &p_path, bool p_keep) {
	const Ref<FileAccess> file = FileAccess::open(p_path, FileAccess::READ);
	ERR_FAIL_COND_V_MSG(file.is_null(), Ref<Resource>(), "Cannot open file '" + p_path + "'.");
	return TextResourceReader(p_path, file->get_as_text(), p_keep).read();
}

// Reads no further than the first tag and gives the text reader no references, so no other
// resource is loaded. A file that can't be read, another kind of header and a header without uid
// all give an empty string.
String TextResource::read_uid(const String &p_path) {
	VariantTextReader text(FileAccess::get_file_as_string(p_path));
	VariantTextReader::Tag tag;
	String name;
	Variant value;
	const bool is_header = text.read_next(tag, name, value) == OK && tag.name.begins_with("gd_");
	return is_header && tag.fields.has("uid") ? String(tag.fields["uid"]) : String();
}

} // namespace godot
