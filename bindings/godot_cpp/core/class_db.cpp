/*
 * Tells the engine of classes and their members through its C interface, and answers when it calls
 * back. The engine gets bare pointers to class records and method binds, so these stay in told
 * until unregister_all. Descriptions of properties merely borrow their names and strings, and
 * their owners have to outlast the call that uses them. add_class registers a class and then runs
 * its bind_methods, which lands in add_method and the other functions here.
 */
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/godot.hpp>

#include <deque>
#include <memory>

namespace godot {

// What the engine holds pointers to until the end.
struct ToldOfClasses {
	// A deque, since adding at its end leaves the earlier records where they are, and the engine
	// has their addresses.
	std::deque<ClassDB::ClassRecord> classes;
	// The vector may move its pointers as it grows, but the binds themselves stay in place.
	std::vector<std::unique_ptr<MethodBind>> methods;
};
static ToldOfClasses told;

// The result points into p_info and owns nothing, so p_info has to live for as long as the result
// is used.
static GDExtensionPropertyInfo as_told(const PropertyInfo &p_info) {
	return { GDExtensionVariantType(p_info.type), p_info.name._native_ptr(), p_info.class_name._native_ptr(),
		p_info.hint, p_info.hint_string._native_ptr(), p_info.usage };
}
// The entries point into the elements of p_infos, which must not grow or go away before the engine
// has read them.
static std::vector<GDExtensionPropertyInfo> as_told(const std::vector<PropertyInfo> &p_infos) {
	std::vector<GDExtensionPropertyInfo> all;
	for (const PropertyInfo &info : p_infos) {
		all.push_back(as_told(info));
	}
	return all;
}

namespace {
// infos owns the names and strings that told points to, so the two are kept and freed together.
struct LentProperties {
	std::vector<PropertyInfo> infos;
	std::vector<GDExtensionPropertyInfo> told;
};
} // namespace

// In front of what is lent lies an entry that leads back to all of it.
const GDExtensionPropertyInfo *ClassDB::lend(const List<PropertyInfo> &p_properties, uint32_t *r_count) {
	*r_count = uint32_t(p_properties.size());
	// Nothing is allocated for an empty list, and take_back accepts the null.
	if (*r_count == 0) {
		return nullptr;
	}
	LentProperties *lent = new LentProperties;
	for (const PropertyInfo &info : p_properties) {
		lent->infos.push_back(info);
	}
	// Done once infos is complete, since its growth would move the elements that told points to.
	lent->told = as_told(lent->infos);
	GDExtensionPropertyInfo way_back = {};
	way_back.name = lent;
	// For two properties told now has three entries, while the count stays 2. The engine gets the
	// address of the second entry and doesn't see the first.
	lent->told.insert(lent->told.begin(), way_back);
	return lent->told.data() + 1;
}
void ClassDB::take_back(const GDExtensionPropertyInfo *p_properties) {
	if (p_properties) {
		// Works just for a pointer that came from lend, as it reads the entry in front of it.
		delete static_cast<LentProperties *>(p_properties[-1].name);
	}
}

// What has changed is written where the engine has it.
bool ClassDB::validate(GDExtensionPropertyInfo *r_property, const std::function<void(PropertyInfo &)> &p_validate) {
	// These are copies, so p_validate can change them freely. Afterwards the engine's own strings
	// are assigned to, and the pointers in r_property stay as they were.
	PropertyInfo info(Variant::Type(r_property->type), *static_cast<const StringName *>(r_property->name),
			PropertyHint(r_property->hint), *static_cast<const String *>(r_property->hint_string), r_property->usage,
			*static_cast<const StringName *>(r_property->class_name));
	p_validate(info);
	r_property->type = GDExtensionVariantType(info.type);
	r_property->hint = info.hint;
	r_property->usage = info.usage;
	*static_cast<StringName *>(r_property->name) = info.name;
	*static_cast<StringName *>(r_property->class_name) = info.class_name;
	*static_cast<String *>(r_property->hint_string) = info.hint_string;
	return true;
}

void ClassDB::add_class(ClassRecord &&p_record, GDExtensionClassCreationInfo5 &p_info) {
	// The record moves to its final place before its address is taken. It is also the last one
	// now, which is how add_method finds the class being registered.
	ClassRecord &record = told.classes.emplace_back(std::move(p_record));
	p_info.class_userdata = &record;
	p_info.free_property_list_func = [](void *, const GDExtensionPropertyInfo *properties, uint32_t) {
		take_back(properties);
	};
	// What the engine wants is its own object, so the owner is returned and not the address of
	// ours. tell_made runs just when the engine asks for it.
	p_info.create_instance_func = [](void *userdata, GDExtensionBool is_told) {
		EngineObject *made = static_cast<ClassRecord *>(userdata)->create();
		if (is_told) {
			tell_made(made);
		}
		return made->get_owner_ptr();
	};
	// Without a create function there is nothing for create_instance_func to call, so the class is
	// declared abstract.
	p_info.is_abstract = !record.create;
	// Every callback reads the instance as an EngineObject, so that is the type whose address the
	// engine has to be given.
	p_info.free_instance_func = [](void *, void *instance) { delete static_cast<EngineObject *>(instance); };
	// The address of the entry found here comes back as "known" in the function below, so
	// overrides.found must not change once the class is registered. Null says that the class has
	// no such override. The hash is compared first, which spares making a StringName for most
	// entries that don't fit.
	p_info.get_virtual_call_data_func = [](void *userdata, const void *name, uint32_t hash) -> void * {
		for (EngineOverrides::Override &known : static_cast<ClassRecord *>(userdata)->overrides.found) {
			if (known.hash == hash && *static_cast<const StringName *>(name) == StringName(known.name)) {
				return &known;
			}
		}
		return nullptr;
	};
	p_info.call_virtual_with_data_func = [](void *instance, const void *, void *known, const void *const *arguments,
												 void *r_returned) {
		static_cast<EngineOverrides::Override *>(known)->function(
				static_cast<EngineObject *>(instance), arguments, r_returned);
	};
	const StringName name = record.name;
	const StringName parent = record.parent;
	// The engine looks the parent up by name, so a parent that is ours has to be registered before
	// its children.
	engine.classdb_register_extension_class5(library(), name._native_ptr(), parent._native_ptr(), &p_info);
	// The engine must know the class before it takes members for it. Null means that the class
	// adds no binding function of its own.
	if (record.bind_methods) {
		record.bind_methods();
	}
}

void ClassDB::unregister_all() {
	// Children were registered after their parents, so going backwards removes them first. The
	// engine won't let go of a class that others still inherit.
	for (auto record = told.classes.rbegin(); record != told.classes.rend(); ++record) {
		engine.classdb_unregister_extension_class(library(), StringName(record->name)._native_ptr());
	}
	// Freed after the engine has dropped the classes, since until then it may still use these
	// addresses.
	told.classes.clear();
	told.methods.clear();
}

MethodBind *ClassDB::add_method(const StringName &p_class, const MethodDefinition &p_definition, MethodBind *p_bind,
		std::vector<Variant> p_defaults) {
	// From here on told owns the bind, which must have been made with new.
	told.methods.emplace_back(p_bind);
	p_bind->defaults = std::move(p_defaults);
	const MethodBind::Signature &signature = p_bind->signature;
	std::vector<PropertyInfo> arguments;
	for (int i = 0; i < signature.argument_count; i++) {
		arguments.push_back(signature.arguments[i].info());
		// Fewer names than arguments are fine: the rest keep the name that info gave them. Names
		// beyond the last argument are ignored.
		if (size_t(i) < p_definition.args.size()) {
			arguments.back().name = p_definition.args[size_t(i)];
		}
	}
	std::vector<GDExtensionPropertyInfo> told_arguments = as_told(arguments);
	// One entry more than there are arguments, so that data() isn't null for a method without any.
	// Zeros mean no special metadata.
	std::vector<GDExtensionClassMethodArgumentMetadata> metadata(arguments.size() + 1);
	// A method that returns nothing has no returns function. It still gets an empty description
	// for return_value_info to point to.
	const PropertyInfo returned = signature.returns ? signature.returns() : PropertyInfo();
	GDExtensionPropertyInfo told_return = as_told(returned);
	std::vector<GDExtensionVariantPtr> defaults;
	for (const Variant &value : p_bind->defaults) {
		// Points into the defaults that the bind now owns, which is why they were moved there
		// first.
		defaults.push_back(value._native_ptr());
	}

	GDExtensionClassMethodInfo info = {};
	info.name = p_definition.name._native_ptr();
	info.method_userdata = p_bind;
	// This way in gets Variants, as from a script, and call_checked looks at their number and
	// types.
	info.call_func = [](void *bind, void *instance, const void *const *args, GDExtensionInt count, void *r_return,
							 GDExtensionCallError *r_error) {
		static_cast<const MethodBind *>(bind)->call_checked(
				static_cast<Object *>(static_cast<EngineObject *>(instance)),
				reinterpret_cast<const Variant *const *>(args), count, *static_cast<Variant *>(r_return), *r_error);
	};
	// This way in gets the addresses of plain typed values. Nothing is checked here, so the caller
	// has to match the signature.
	info.ptrcall_func = [](void *bind, void *instance, const void *const *args, void *r_return) {
		const MethodBind &method = *static_cast<const MethodBind *>(bind);
		method.ptrcall(method.function, static_cast<Object *>(static_cast<EngineObject *>(instance)), args, r_return);
	};
	info.method_flags = p_bind->flags;
	info.has_return_value = signature.returns != nullptr;
	info.return_value_info = &told_return;
	info.argument_count = uint32_t(arguments.size());
	info.arguments_info = told_arguments.data();
	info.arguments_metadata = metadata.data();
	info.default_argument_count = uint32_t(defaults.size());
	info.default_arguments = defaults.data();
	// An empty name stands for the class registered last, so methods that come without one have to
	// be bound while that class's bind_methods runs.
	const StringName name = p_class == StringName() ? StringName(told.classes.back().name) : p_class;
	engine.classdb_register_extension_class_method(library(), name._native_ptr(), &info);
	return p_bind;
}

bool MethodBind::takes(int p_argument, const Variant &p_value) const {
	const Type &wanted = signature.arguments[p_argument];
	const Variant::Type type = p_value.get_type();
	// A null or freed object suits any class. A living one has to be of the wanted class, and no
	// conversion is tried for it.
	if (wanted.suits && type == Variant::OBJECT) {
		Object *object = p_value.get_validated_object();
		return !object || wanted.suits(object);
	}
	// NIL as the wanted type means that the method takes any Variant. Otherwise a strict
	// conversion will do, such as an int for a float.
	return wanted.type == Variant::NIL || type == wanted.type || Variant::can_convert_strict(type, wanted.type);
}

void MethodBind::call_checked(Object *p_object, const Variant *const *p_args, int64_t p_count, Variant &r_return,
		GDExtensionCallError &r_error) const {
	const int wanted = signature.argument_count;
	// With three arguments and one default, calls with two or three get through. For others the
	// error names the nearest number that would do.
	const int needed = wanted - int(defaults.size());
	if (p_count > wanted || p_count < needed) {
		r_error.error =
				p_count > wanted ? GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS : GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS;
		r_error.expected = p_count > wanted ? wanted : needed;
		return;
	}
	const Variant *arguments[MOST_ARGUMENTS];
	for (int i = 0; i < wanted; i++) {
		// Defaults belong to the last arguments. With four wanted and two defaults, needed is 2,
		// so a call with three takes defaults[1] for the fourth. The check above keeps this index
		// from going below zero.
		arguments[i] = i < p_count ? p_args[i] : &defaults[size_t(i - needed)];
		// Just what the caller passed is checked, and the first argument that doesn't fit ends the
		// call before the method runs.
		if (i < p_count && !takes(i, *arguments[i])) {
			r_error = { GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, int32_t(signature.arguments[i].type) };
			return;
		}
	}
	r_error.error = GDEXTENSION_CALL_OK;
	call(function, p_object, arguments, r_return);
}

void ClassDB::add_property(const StringName &p_class, const PropertyInfo &p_info, const StringName &p_setter,
		const StringName &p_getter, int p_index) {
	// Borrows from p_info, which outlives the call below.
	const GDExtensionPropertyInfo info = as_told(p_info);
	engine.classdb_register_extension_class_property_indexed(
			library(), p_class._native_ptr(), &info, p_setter._native_ptr(), p_getter._native_ptr(), p_index);
}
void ClassDB::add_property_group(const StringName &p_class, const String &p_name, const String &p_prefix) {
	engine.classdb_register_extension_class_property_group(
			library(), p_class._native_ptr(), p_name._native_ptr(), p_prefix._native_ptr());
}
void ClassDB::add_property_subgroup(const StringName &p_class, const String &p_name, const String &p_prefix) {
	engine.classdb_register_extension_class_property_subgroup(
			library(), p_class._native_ptr(), p_name._native_ptr(), p_prefix._native_ptr());
}
void ClassDB::add_signal(const StringName &p_class, const MethodInfo &p_signal) {
	// The vector keeps the descriptions in one block until the engine has read them. A signal
	// without arguments passes a count of 0.
	const std::vector<GDExtensionPropertyInfo> arguments = as_told(p_signal.arguments);
	engine.classdb_register_extension_class_signal(
			library(), p_class._native_ptr(), p_signal.name._native_ptr(), arguments.data(), int64_t(arguments.size()));
}
void ClassDB::bind_integer_constant(const StringName &p_class, const StringName &p_enum, const StringName &p_constant,
		int64_t p_value, bool p_is_bitfield) {
	engine.classdb_register_extension_class_integer_constant(
			library(), p_class._native_ptr(), p_enum._native_ptr(), p_constant._native_ptr(), p_value, p_is_bitfield);
}
void ClassDB::add_virtual_method(
		const StringName &p_class, const MethodInfo &p_method, const Vector<StringName> &p_argument_names) {
	// A copy, so that names can be put in without touching the caller's method.
	std::vector<PropertyInfo> arguments = p_method.arguments;
	// Stops at the shorter of the two, so missing names leave the arguments as they were.
	for (size_t i = 0; i < arguments.size() && int64_t(i) < p_argument_names.size(); i++) {
		arguments[i].name = p_argument_names[int64_t(i)];
	}
	std::vector<GDExtensionPropertyInfo> told_arguments = as_told(arguments);
	std::vector<GDExtensionClassMethodArgumentMetadata> metadata(arguments.size() + 1);
	GDExtensionClassVirtualMethodInfo info = {};
	info.name = p_method.name._native_ptr();
	info.method_flags = p_method.flags;
	info.return_value = as_told(p_method.return_val);
	info.argument_count = uint32_t(arguments.size());
	info.arguments = told_arguments.data();
	info.arguments_metadata = metadata.data();
	engine.classdb_register_extension_class_virtual_method(library(), p_class._native_ptr(), &info);
}

} // namespace godot
