/*
 * Keeps a list of the scripts written in C++ and turns each into a GDScript when it is first asked
 * for. ScriptFile objects link themselves into the list; Scripts::load looks among the loaded
 * scripts, then in that list, and build runs the file's function with a ScriptBuilder that fills
 * the script's parts. Build then lays the script's own members over its base's in one table, where
 * later lookups go. Calls pass through run_script_method, which notes the running method so that
 * call_basep knows whose base to search. forget_all belongs at the end, since it empties static
 * variables and constants even of scripts still in use.
 */
#include "cpp_script_instance.hpp"

#include <core/call_error.hpp>

#include <godot_cpp/core/class_db.hpp>

#include <utility>

namespace godot {

// Files make themselves known before the engine starts; what is built of them ends with it.
static ScriptFile *first_file = nullptr;
static HashMap<String, Ref<GDScript>> *loaded = nullptr;
// The innermost script method running on this thread, null outside of any. Each thread has its
// own, so calls made at the same time don't mix up their bases.
static thread_local const ScriptMethod *running = nullptr;

Variant run_script_method(const ScriptMethod &p_method, Object *p_self, const Variant **p_args, int p_argcount,
		GDExtensionCallError &r_error) {
	// The body is not told how many arguments came, so it reads one entry for each parameter. With
	// two parameters, a default of 0 and one argument given, args[0] is the caller's and args[1]
	// points to the default.
	const Variant *args[MethodBind::MOST_ARGUMENTS];
	if (!MethodBind::check(*p_method.signature, p_method.defaults, p_args, p_argcount, args, r_error)) {
		return Variant();
	}
	if (!p_method.is_static && !p_self) {
		r_error = { GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL, 0, 0 };
		return Variant();
	}
	// Methods call each other, so the outer one is put back afterwards. Otherwise a call to the
	// base made after a nested call would start from the wrong script.
	const ScriptMethod *outer = std::exchange(running, &p_method);
	Variant result = p_method.body(p_self, args);
	running = outer;
	return result;
}

// Building.

ScriptBuilder::ScriptBuilder(GDScript *p_script, ScriptParts *p_parts) : script(p_script), parts(p_parts) {}

ScriptBuilder &ScriptBuilder::extends(const String &p_base) {
	// A class of the engine wins over a script with the same global name. A base script is loaded
	// right here, so its members are ready when build copies them.
	if (ClassDB::find(p_base)) {
		parts->native = p_base;
		return *this;
	}
	const Ref<Script> base = p_base.begins_with("res://") ? Scripts::load(p_base) : Scripts::find_global(p_base);
	ERR_FAIL_COND_V_MSG(base.is_null(), *this, vformat("Could not find base class \"%s\".", p_base));
	parts->base = base;
	return *this;
}

ScriptBuilder &ScriptBuilder::abstract() {
	parts->abstract = true;
	return *this;
}

ScriptBuilder &ScriptBuilder::no_tool() {
	parts->tool = false;
	return *this;
}

ScriptBuilder &ScriptBuilder::constant(const StringName &p_name, const Variant &p_value) {
	parts->constants.insert(p_name, p_value);
	return *this;
}

ScriptBuilder &ScriptBuilder::signal(const MethodInfo &p_signal) {
	parts->signals.insert(p_signal.name, p_signal);
	return *this;
}

static PropertyInfo script_property(PropertyInfo p_info) {
	p_info.usage |= PROPERTY_USAGE_SCRIPT_VARIABLE;
	if (p_info.type == Variant::NIL) {
		// Marks that NIL stands for any type here and not for no value.
		p_info.usage |= PROPERTY_USAGE_NIL_IS_VARIANT;
	}
	return p_info;
}

ScriptBuilder &ScriptBuilder::variable(const StringName &p_name, const Variant &p_value) {
	// Without the storage flag, which is also how get_source_code tells these from exported
	// variables.
	const PropertyInfo info(Variant::NIL, p_name, PROPERTY_HINT_NONE, String(), PROPERTY_USAGE_NONE);
	parts->variables.insert(p_name, { script_property(info), p_value, {}, {} });
	return *this;
}

ScriptBuilder &ScriptBuilder::exported(const PropertyInfo &p_info, const Variant &p_value) {
	parts->variables.insert(p_info.name, { script_property(p_info), p_value, {}, {} });
	return *this;
}

ScriptBuilder &ScriptBuilder::exported(const PropertyInfo &p_info, std::function<Variant(Object *p_self)> p_getter,
		std::function<void(Object *p_self, const Variant &p_value)> p_setter) {
	parts->variables.insert(
			p_info.name, { script_property(p_info), Variant(), std::move(p_getter), std::move(p_setter) });
	return *this;
}

ScriptBuilder &ScriptBuilder::static_variable(const StringName &p_name, const Variant &p_value) {
	parts->static_variables.insert(p_name, p_value);
	return *this;
}

ScriptBuilder &ScriptBuilder::add_method(const MethodDefinition &p_definition, ScriptMethod p_method) {
	p_method.name = p_definition.name;
	p_method.argument_names = p_definition.args;
	// A plain pointer, because the script owns its methods: a Ref from them back to it would keep
	// both alive forever. call_basep finds the base through it.
	p_method.script = script;
	parts->methods.insert(p_definition.name, p_method);
	return *this;
}

// Files.

ScriptFile::ScriptFile(const char *p_path, const char *p_global_name, std::function<void(ScriptBuilder &)> p_build) :
		path(p_path), global_name(p_global_name), build(std::move(p_build)), next(first_file) {
	// first_file is null before any constructor runs, so static ScriptFile objects may be
	// constructed in any order across the program. The newest stands first.
	first_file = this;
}

ScriptFile::~ScriptFile() {
	unlist();
}

void ScriptFile::unlist() {
	// Walks the links and not the files, so the first file needs no case of its own. A file
	// already taken out by Scripts::remove is not met, and its destructor changes nothing.
	for (ScriptFile **at = &first_file; *at; at = &(*at)->next) {
		if (*at == this) {
			*at = next;
			break;
		}
	}
}

// Gives the first file that fits, or null. Of two files with the same path, the one constructed
// later is found.
template <typename Fits>
static ScriptFile *find_file(const Fits &p_fits) {
	ScriptFile *file = first_file;
	while (file && !p_fits(*file)) {
		file = file->get_next();
	}
	return file;
}

// Asks the list alone: after remove this is false, though load still returns the script if it was
// loaded before.
bool Scripts::exists(const String &p_path) {
	const CharString path = p_path.utf8();
	return find_file([&](const ScriptFile &file) { return file.path == path.get_data(); }) != nullptr;
}

void Scripts::remove(const String &p_path) {
	const CharString path = p_path.utf8();
	ScriptFile *removed = find_file([&](const ScriptFile &file) { return file.path == path.get_data(); });
	ERR_FAIL_NULL(removed);
	removed->unlist();
}

// Called by load, which has made the table of loaded scripts by then.
Ref<GDScript> Scripts::build(const ScriptFile &p_file) {
	Ref<GDScript> script;
	script.instantiate();
	ScriptParts &parts = *script->parts;
	parts.global_name = p_file.global_name.c_str();
	// Known from now on: its functions may ask for it.
	const String path = String::utf8(p_file.path.c_str());
	loaded->insert(path, script);
	script->set_path(path);
	ScriptBuilder builder(script.ptr(), &parts);
	p_file.build(builder);

	// The base's entries go in first and the script's own over them, so one lookup covers the
	// whole chain. The entries are pointers, so a static variable of the base stays one value for
	// every script that extends it.
	if (const GDScript *base = script->base()) {
		parts.members = base->parts->members;
		parts.all_variables = base->parts->all_variables;
	}
	const auto add = [&parts](const StringName &name) -> ScriptMember & {
		// The table keeps the address of this element, so own_members must not move its elements
		// as it grows.
		ScriptMember &member = parts.own_members.emplace_back();
		parts.members.insert(name, &member);
		return member;
	};
	for (const KeyValue<StringName, ScriptMethod> &pair : parts.methods) {
		add(pair.key).method = &pair.value;
	}
	for (const KeyValue<StringName, MethodInfo> &pair : parts.signals) {
		add(pair.key).is_signal = true;
	}
	for (const KeyValue<StringName, Variant> &pair : parts.constants) {
		add(pair.key).constant = &pair.value;
	}
	for (KeyValue<StringName, Variant> &pair : parts.static_variables) {
		add(pair.key).shared = &pair.value;
	}
	for (const KeyValue<StringName, ScriptVariable> &pair : parts.variables) {
		ScriptMember &member = add(pair.key);
		member.variable = &pair.value;
		// The slot in each object's values, counted on from the base's. If the base has three
		// variables, the first one here gets place 3 and the next 4.
		member.place = uint32_t(parts.all_variables.size());
		parts.all_variables.push_back(&pair.value);
	}
	return script;
}

Ref<Script> Scripts::load(const String &p_path) {
	if (!loaded) {
		loaded = new HashMap<String, Ref<GDScript>>;
	}
	// Checked before the list, which gives one object per path and lets a script that is still
	// being built be found by its own functions.
	if (const Ref<GDScript> *found = loaded->getptr(p_path)) {
		return *found;
	}
	const CharString path = p_path.utf8();
	const ScriptFile *file = find_file([&](const ScriptFile &file) { return file.path == path.get_data(); });
	return file ? Ref<Script>(build(*file)) : Ref<Script>();
}

Ref<Script> Scripts::find_global(const StringName &p_name) {
	const CharString name = String(p_name).utf8();
	// An empty name fits nothing; it would otherwise match the first script that has no global
	// name.
	const ScriptFile *file =
			find_file([&](const ScriptFile &file) { return *name.get_data() && file.global_name == name.get_data(); });
	return file ? load(String::utf8(file->path.c_str())) : Ref<Script>();
}

TypedArray<Dictionary> Scripts::get_global_class_list() {
	// By name, since the order of the files is the linker's.
	std::vector<String> paths;
	for (const ScriptFile *file = first_file; file; file = file->next) {
		if (!file->global_name.empty()) {
			paths.push_back(String::utf8(file->path.c_str()));
		}
	}
	std::sort(paths.begin(), paths.end());
	TypedArray<Dictionary> classes;
	for (const String &path : paths) {
		const Ref<Script> script = load(path);
		const Ref<Script> base = script->get_base_script();
		Dictionary record;
		record["class"] = script->get_global_name();
		record["language"] = StringName("GDScript");
		record["path"] = path;
		// Only the direct base is asked for a name. A script that extends a nameless script on top
		// of Node is recorded with the base Node.
		record["base"] = base.is_valid() && !base->get_global_name().is_empty() ? base->get_global_name()
																				: script->get_instance_base_type();
		record["icon"] = String();
		record["is_abstract"] = script->is_abstract();
		record["is_tool"] = script->is_tool();
		classes.push_back(record);
	}
	return classes;
}

void Scripts::forget_all() {
	// Set to null first, so that objects which go while the values are cleared can't reach the
	// table being walked.
	HashMap<String, Ref<GDScript>> *gone = std::exchange(loaded, nullptr);
	if (gone) {
		// Objects kept in static variables hold their scripts, and these hold them.
		for (const KeyValue<String, Ref<GDScript>> &pair : *gone) {
			for (KeyValue<StringName, Variant> &held : pair.value->parts->static_variables) {
				held.value = Variant();
			}
			for (KeyValue<StringName, Variant> &held : pair.value->parts->constants) {
				held.value = Variant();
			}
		}
		delete gone;
	}
}

Variant Scripts::call_basep(Object *p_self, const StringName &p_method, const Variant **p_args, int p_argcount) {
	ERR_FAIL_NULL_V_MSG(running, Variant(), "There is no base to call outside of a script's method.");
	// Starts from the script of the running method, not from the object's. If C extends B extends
	// A and all have the method, C's call reaches B's and B's reaches A's; starting from the
	// object's script, B would call itself without end.
	const GDScript *base = running->script->base();
	// Stays an error when neither the base script nor the class has the method, so that case is
	// reported below too.
	GDExtensionCallError error = { GDEXTENSION_CALL_ERROR_INVALID_METHOD, 0, 0 };
	Variant result;
	if (const ScriptMethod *method = base ? base->find_method(p_method) : nullptr) {
		result = run_script_method(*method, p_self, p_args, p_argcount, error);
	} else if (const MethodBind *bind = ClassDB::get_method(p_self->get_class(), p_method)) {
		result = bind->callp(p_self, p_args, p_argcount, error);
	}
	ERR_FAIL_COND_V_MSG(error.error != GDEXTENSION_CALL_OK, Variant(),
			vformat("Invalid call to the base: %s.", call_error_text(p_self, p_method, p_args, p_argcount, error)));
	return result;
}

} // namespace godot
