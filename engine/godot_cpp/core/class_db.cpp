/*
 * Keeps the table of known classes and fills it as they register. add_class copies the parent's
 * member tables into a new record, files it, and runs the class's binding functions, which come
 * back through add_method, add_property, add_signal and the like; binding_class finds them their
 * record. Lookups of members then read one record without walking up the ancestry. The state is a
 * single Book that start creates and end destroys, so calls belong between the two, with parents
 * registered before children and methods bound before the properties that use them.
 */
#include <core/class_record.hpp>

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <memory>
#include <utility>

namespace godot {

namespace {

// Records are owned by `classes`; by_id and binding only point at them. Members are destroyed in
// reverse order, so the default values go before the records.
struct Book {
	HashMap<StringName, std::unique_ptr<ClassRecord>> classes;
	HashMap<uint64_t, ClassRecord *> by_id;
	ClassDB::APIType api = ClassDB::API_CORE;
	// The class whose binding functions are running, null outside of registration.
	ClassRecord *binding = nullptr;
	// Of classes that somebody asked for.
	HashMap<StringName, HashMap<StringName, Variant>> defaults;
};

} // namespace

static Book *book = nullptr;

void ClassDB::start() {
	book = new Book;
}

void ClassDB::end() {
	// book is already null while the records are being destroyed.
	delete std::exchange(book, nullptr);
}

void ClassDB::set_api(APIType p_api) {
	book->api = p_api;
}

void ClassDB::forget_default_values() {
	book->defaults.clear();
}

// Looking up.

ClassRecord *ClassDB::find_own(const StringName &p_class) {
	const std::unique_ptr<ClassRecord> *found = book->classes.getptr(p_class);
	return found ? found->get() : nullptr;
}

const ClassRecord *ClassDB::find(const StringName &p_class) {
	return find_own(p_class);
}

const ClassRecord *ClassDB::find(const ClassTag &p_class) {
	// Starts at the class itself and goes up, so an unregistered class is taken for its nearest
	// registered ancestor. With depth 3 and only the ids at 0 and 1 on file, the answer is the
	// record at 1.
	for (int depth = p_class.depth; depth >= 0; depth--) {
		if (ClassRecord **found = book->by_id.getptr(p_class.line[depth])) {
			return *found;
		}
	}
	CRASH_NOW_MSG("Objects can't be made before the engine has started.");
}

const ClassRecord *ClassDB::find_told(const StringName &p_class) {
	const ClassRecord *found = find_own(p_class);
	ERR_FAIL_NULL_V_MSG(found, nullptr, vformat("Cannot get class '%s'.", p_class));
	return found;
}

std::vector<const ClassRecord *> ClassDB::get_classes() {
	std::vector<const ClassRecord *> classes;
	for (const KeyValue<StringName, std::unique_ptr<ClassRecord>> &pair : book->classes) {
		classes.push_back(pair.value.get());
	}
	return classes;
}

bool ClassDB::is_parent_class(const StringName &p_class, const StringName &p_inherits) {
	const ClassRecord *at = find_own(p_class);
	// A class counts as its own parent here; an unknown one ends at null and gives false.
	while (at && at->name != p_inherits) {
		at = at->parent;
	}
	return at != nullptr;
}

MethodBind *ClassDB::get_method(const StringName &p_class, const StringName &p_method) {
	const ClassRecord *found = find_own(p_class);
	return found ? found->methods.find(p_method) : nullptr;
}

Object *ClassDB::instantiate(const StringName &p_class) {
	const ClassRecord *found = find_told(p_class);
	if (!found) {
		return nullptr;
	}
	ERR_FAIL_NULL_V_MSG(
			found->create, nullptr, vformat("Class '%s' or its base class cannot be instantiated.", p_class));
	return found->create();
}

Variant ClassDB::get_property_default_value(const StringName &p_class, const StringName &p_property, bool *r_valid) {
	// The answer comes from a sample object, made once per class and then dropped. A class that is
	// unknown or can't be created gets an empty entry too, so it isn't tried again until
	// forget_default_values.
	if (!book->defaults.has(p_class)) {
		HashMap<StringName, Variant> values;
		const ClassRecord *found = find_own(p_class);
		Object *sample = found && found->create ? found->create() : nullptr;
		// Holds a reference if the sample is reference counted, which frees it at the end of this
		// block; other objects are deleted by hand below.
		const Variant held = sample;
		if (sample) {
			List<PropertyInfo> list;
			sample->get_property_list(&list);
			for (const PropertyInfo &info : list) {
				if (info.usage & (PROPERTY_USAGE_STORAGE | PROPERTY_USAGE_EDITOR)) {
					values.insert(info.name, sample->get(info.name));
				}
			}
		}
		if (sample && !held.is_ref_counted()) {
			memdelete(sample);
		}
		book->defaults.insert(p_class, values);
	}
	const Variant *value = book->defaults.get(p_class).getptr(p_property);
	if (r_valid) {
		*r_valid = value != nullptr;
	}
	return value ? *value : Variant();
}

// Registering.

static void add_hooks(ClassRecord &r_class) {
	ClassRecord::Hooks &hooks = r_class.hooks;
	const ClassTag &tag = *r_class.tag;
	const bool extension = r_class.api == ClassDB::API_EXTENSION;
	const auto add = [](auto &r_list, auto hook) {
		if (hook) {
			r_list.push_back(hook);
		}
	};
	// The parent's hooks were copied in before this call, so the class's own go last, after those
	// of its ancestors.
	add(hooks.notification, tag.notification);
	add(extension ? hooks.extension_get : hooks.get, tag.get);
	add(extension ? hooks.extension_set : hooks.set, tag.set);
	add(hooks.validate_property, tag.validate_property);
	// There is one to_string, not a list: the nearest class that declares it replaces the
	// inherited one.
	if (tag.to_string) {
		hooks.to_string = tag.to_string;
	}
}

void ClassDB::add_class(const Definition &p_definition) {
	const ClassTag &tag = *p_definition.tag;
	const StringName name = tag.name;
	ERR_FAIL_COND_MSG(book->classes.has(name), vformat("Class '%s' already exists.", name));
	// Catches two different names with the same id: tags are looked up by id alone, so the second
	// class is refused.
	ERR_FAIL_COND_MSG(book->by_id.has(tag.line[tag.depth]),
			vformat("Class '%s' can't be told from '%s'.", name, book->by_id.get(tag.line[tag.depth])->name));

	std::unique_ptr<ClassRecord> made(new ClassRecord);
	if (p_definition.parent) {
		const ClassRecord *parent = find_own(p_definition.parent->name);
		ERR_FAIL_NULL_MSG(
				parent, vformat("Class '%s' is registered before its parent '%s'.", name, p_definition.parent->name));
		// The member tables copy pointers only: the objects belong to the own_ lists of the class
		// that bound them. What the parent learns later reaches this record through add_member.
		made->methods = parent->methods;
		made->properties = parent->properties;
		made->signals = parent->signals;
		made->constants = parent->constants;
		made->overrides = parent->overrides;
		made->hooks = parent->hooks;
		made->is_script = parent->is_script;
		made->parent = parent;
	}
	made->tag = &tag;
	made->name = name;
	made->create = p_definition.create;
	made->api = book->api;
	made->is_virtual = p_definition.is_virtual;
	made->exposed = p_definition.exposed;
	made->is_runtime = p_definition.runtime;
	made->is_script = made->is_script || name == StringName("Script");
	add_hooks(*made);

	ClassRecord *record = made.get();
	// Filed before binding, because the functions below look the class up by name.
	book->by_id.insert(tag.line[tag.depth], record);
	book->classes[name] = std::move(made);

	// Kept and put back, so that a class registered from within another's binding leaves the outer
	// one current.
	ClassRecord *outer = std::exchange(book->binding, record);
	if (p_definition.bind_methods) {
		p_definition.bind_methods();
	}
	if (p_definition.find_overrides) {
		p_definition.find_overrides();
	}
	book->binding = outer;
	// From now on children may hold copies of the tables, and add_member has to update them.
	record->complete = true;
}

void ClassDB::mark_override(const ClassTag &p_class, const char *p_virtual) {
	find_own(p_class.name)->overrides.insert(p_virtual);
}

ClassRecord *ClassDB::binding_class(const StringName &p_class) {
	// An empty name stands for the class being bound. Outside of registration that is null, which
	// is reported.
	ClassRecord *found = p_class.is_empty() ? book->binding : find_own(p_class);
	ERR_FAIL_NULL_V_MSG(found, nullptr, vformat("Class '%s' doesn't exist.", p_class));
	return found;
}

// A class whose children exist already tells them what it has learned.
template <typename T>
static void add_member(
		ClassRecord &r_class, MemberTable<T> ClassRecord::*p_table, const StringName &p_name, T *p_member) {
	// What the name meant before the insert, null if nothing. Below, a descendant still holding
	// that same pointer has inherited it and gets the new member; one holding another has bound
	// its own and keeps it.
	T *before = (r_class.*p_table).find(p_name);
	(r_class.*p_table).insert(p_name, p_member);
	if (!r_class.complete) {
		return;
	}
	for (KeyValue<StringName, std::unique_ptr<ClassRecord>> &pair : book->classes) {
		ClassRecord &other = *pair.value;
		// Descendants have this class's id at this class's depth; in shallower classes that slot
		// is 0.
		if (other.parent && other.tag->line[r_class.tag->depth] == r_class.tag->line[r_class.tag->depth] &&
				(other.*p_table).find(p_name) == before) {
			(other.*p_table).insert(p_name, p_member);
		}
	}
}

MethodDefinition::MethodDefinition(const StringName &p_name) : name(p_name) {}
MethodDefinition::MethodDefinition(const char *p_name) : name(p_name) {}
MethodDefinition::MethodDefinition(const StringName &p_name, std::initializer_list<const char *> p_args) :
		name(p_name), args(p_args.begin(), p_args.end()) {}
MethodDefinition::MethodDefinition(const MethodDefinition &p_other) = default;
MethodDefinition::~MethodDefinition() = default;

MethodBind *ClassDB::add_method(const MethodDefinition &p_definition, MethodBind *p_bind) {
	return add_method(p_definition, p_bind, {});
}

MethodBind *ClassDB::add_method(
		const MethodDefinition &p_definition, MethodBind *p_bind, std::initializer_list<Variant> p_defaults) {
	// Takes ownership at once, so that each early return below deletes the bind.
	std::unique_ptr<MethodBind> bind(p_bind);
	ClassRecord *home = binding_class(bind->instance_class);
	if (!home) {
		return nullptr;
	}
	// The table holds inherited methods too. Only one bound by this class is a duplicate; one from
	// an ancestor is shadowed.
	const MethodBind *known = home->methods.find(p_definition.name);
	ERR_FAIL_COND_V_MSG(known && known->instance_class == home->name, nullptr,
			vformat("Binding duplicate method: %s::%s().", home->name, p_definition.name));
	ERR_FAIL_COND_V_MSG(int(p_definition.args.size()) > bind->get_argument_count(), nullptr,
			vformat("Method definition has more arguments than the actual method '%s::%s()'.", home->name,
					p_definition.name));
	bind->name = p_definition.name;
	bind->instance_class = home->name;
	bind->argument_names = p_definition.args;
	bind->defaults = p_defaults;
	add_member(*home, &ClassRecord::methods, bind->name, bind.get());
	home->own_methods.push_back(std::move(bind));
	return p_bind;
}

MethodBind *ClassDB::add_vararg_method(uint32_t p_flags, const StringName &p_name, MethodBind *p_bind,
		const MethodInfo &p_info, const std::vector<Variant> &p_defaults, bool p_return_nil_is_variant) {
	p_bind->told = p_info;
	p_bind->told.default_arguments = p_defaults;
	if (p_bind->signature->returns) {
		// The C++ signature decides the return type over what p_info says, unless it gives NIL.
		const PropertyInfo returns = p_bind->signature->returns();
		if (returns.type != Variant::NIL) {
			p_bind->told.return_val = returns;
		}
	}
	// A NIL return can mean nothing or any Variant; the flag says the latter.
	if (p_return_nil_is_variant && p_bind->told.return_val.type == Variant::NIL) {
		p_bind->told.return_val.usage |= PROPERTY_USAGE_NIL_IS_VARIANT;
	}
	p_bind->flags |= p_flags;
	return add_method(p_name, p_bind);
}

static MethodBind *accessor(
		const ClassRecord &p_class, const StringName &p_property, const StringName &p_method, int p_arguments) {
	if (p_method.is_empty()) {
		return nullptr;
	}
	MethodBind *bind = p_class.methods.find(p_method);
	ERR_FAIL_NULL_V_MSG(bind, nullptr,
			vformat("Method '%s::%s()' not found for property '%s::%s'.", p_class.name, p_method, p_class.name,
					p_property));
	// Defaulted arguments may be left out: a method with 3 arguments and 1 default serves calls
	// with 2 or 3.
	const int most = bind->get_argument_count();
	ERR_FAIL_COND_V_MSG(p_arguments > most || p_arguments < most - bind->get_default_argument_count(), nullptr,
			vformat("Method '%s::%s()' must take %d argument(s) to serve property '%s::%s'.", p_class.name, p_method,
					p_arguments, p_class.name, p_property));
	return bind;
}

void ClassDB::add_property(const StringName &p_class, const PropertyInfo &p_info, const StringName &p_setter,
		const StringName &p_getter, int p_index) {
	ClassRecord *home = binding_class(p_class);
	if (!home) {
		return;
	}
	// Headings share this list and have no getter, so a property may carry a group's name.
	for (const auto &property : home->own_properties) {
		ERR_FAIL_COND_MSG(property->info.name == p_info.name && property->get,
				vformat("Property '%s' already exists in class '%s'.", p_info.name, home->name));
	}
	// An indexed accessor takes the index as an extra argument: with p_index 0 the setter has to
	// accept 2 and the getter 1; with -1 it is 1 and 0.
	const int indices = p_index >= 0 ? 1 : 0;
	std::unique_ptr<ClassProperty> property(new ClassProperty{ p_info, p_setter, p_getter, nullptr, nullptr, p_index });
	property->set = accessor(*home, p_info.name, p_setter, 1 + indices);
	property->get = accessor(*home, p_info.name, p_getter, indices);
	// A missing setter is let through; a property without a getter is not.
	ERR_FAIL_NULL_MSG(property->get, vformat("Getter method must be specified for '%s::%s'.", home->name, p_info.name));
	add_member(*home, &ClassRecord::properties, p_info.name, property.get());
	home->own_properties.push_back(std::move(property));
}

void ClassDB::add_property(
		const char *p_class, const PropertyInfo &p_info, const char *p_setter, const char *p_getter, int p_index) {
	add_property(StringName(p_class), p_info, StringName(p_setter), StringName(p_getter), p_index);
}

// Headings go only into the ordered own list, not the lookup table, so their place among the
// add_property calls is what counts. The prefix travels in the hint string.
static void add_heading(ClassRecord *p_home, const String &p_name, const String &p_prefix, uint32_t p_usage) {
	if (p_home) {
		std::unique_ptr<ClassProperty> heading(new ClassProperty);
		heading->info = PropertyInfo(Variant::NIL, p_name, PROPERTY_HINT_NONE, p_prefix, p_usage);
		p_home->own_properties.push_back(std::move(heading));
	}
}

void ClassDB::add_property_group(const StringName &p_class, const String &p_name, const String &p_prefix) {
	add_heading(binding_class(p_class), p_name, p_prefix, PROPERTY_USAGE_GROUP);
}

void ClassDB::add_property_subgroup(const StringName &p_class, const String &p_name, const String &p_prefix) {
	add_heading(binding_class(p_class), p_name, p_prefix, PROPERTY_USAGE_SUBGROUP);
}

void ClassDB::add_signal(const StringName &p_class, const MethodInfo &p_signal) {
	ClassRecord *home = binding_class(p_class);
	if (!home) {
		return;
	}
	// Looks at inherited signals as well, unlike the constants below, which are checked against
	// this class alone.
	ERR_FAIL_COND_MSG(home->signals.find(p_signal.name),
			vformat("Class '%s' already has signal '%s'.", home->name, p_signal.name));
	home->own_signals.emplace_back(new MethodInfo(p_signal));
	add_member(*home, &ClassRecord::signals, p_signal.name, home->own_signals.back().get());
}

void ClassDB::bind_integer_constant(const StringName &p_class, const StringName &p_enum, const StringName &p_constant,
		int64_t p_value, bool p_is_bitfield) {
	ClassRecord *home = binding_class(p_class);
	if (!home) {
		return;
	}
	for (const auto &constant : home->own_constants) {
		ERR_FAIL_COND_MSG(
				constant->name == p_constant, vformat("Constant '%s::%s' already registered.", home->name, p_constant));
	}
	home->own_constants.emplace_back(new ClassConstant{ p_constant, p_enum, p_value, p_is_bitfield });
	add_member(*home, &ClassRecord::constants, p_constant, home->own_constants.back().get());
}

void ClassDB::add_virtual_method(
		const StringName &p_class, const MethodInfo &p_method, const Vector<StringName> &p_arg_names) {
	ClassRecord *home = binding_class(p_class);
	if (!home) {
		return;
	}
	MethodInfo method = p_method;
	method.flags |= METHOD_FLAG_VIRTUAL;
	// Stops at the shorter of the two: names beyond the arguments are ignored, and arguments
	// without a new name keep theirs.
	for (size_t i = 0; i < method.arguments.size() && int64_t(i) < p_arg_names.size(); i++) {
		method.arguments[i].name = p_arg_names[int64_t(i)];
	}
	home->own_virtuals.push_back(method);
}

} // namespace godot
