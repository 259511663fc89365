/*
 * Answers questions about the registered classes for scripts, mostly by reading the ClassRecord
 * that ClassDB finds under a name. Questions about one member look into the tables, which cover
 * inherited members. Lists are gathered by each_class(), which walks from the class up through its
 * parents and reads what each declares itself. An unknown class gives an empty list, an empty name
 * or false rather than a crash.
 */
#include <core/class_record.hpp>

#include <godot_cpp/classes/class_db_singleton.hpp>

namespace godot {

ClassDBSingleton *ClassDBSingleton::singleton = nullptr;

ClassDBSingleton::ClassDBSingleton() {
	// The last one made is the one that is found; its destructor clears the pointer again.
	singleton = this;
}

ClassDBSingleton::~ClassDBSingleton() {
	singleton = nullptr;
}

PackedStringArray ClassDBSingleton::get_class_list() const {
	PackedStringArray names;
	for (const ClassRecord *record : ClassDB::get_classes()) {
		// Classes that are not exposed stay out of the list, though class_exists() still finds
		// them by name.
		if (record->exposed) {
			names.push_back(record->name);
		}
	}
	return names;
}

PackedStringArray ClassDBSingleton::get_inheriters_from_class(const StringName &p_class) const {
	PackedStringArray names;
	// Looked up once before the loop. If the class is unknown, no record passes the test and the
	// list stays empty.
	const ClassRecord *ancestor = ClassDB::find(p_class);
	for (const ClassRecord *record : ClassDB::get_classes()) {
		// The class itself is left out by comparing records, so only its descendants are listed,
		// however far down.
		if (ancestor && record != ancestor && record->exposed && ClassDB::is_parent_class(record->name, p_class)) {
			names.push_back(record->name);
		}
	}
	return names;
}

StringName ClassDBSingleton::get_parent_class(const StringName &p_class) const {
	const ClassRecord *record = ClassDB::find(p_class);
	// An empty name stands both for an unknown class and for one at the root.
	return record && record->parent ? record->parent->name : StringName();
}

bool ClassDBSingleton::class_exists(const StringName &p_class) const {
	return ClassDB::find(p_class) != nullptr;
}

bool ClassDBSingleton::is_parent_class(const StringName &p_class, const StringName &p_inherits) const {
	return ClassDB::is_parent_class(p_class, p_inherits);
}

bool ClassDBSingleton::can_instantiate(const StringName &p_class) const {
	const ClassRecord *record = ClassDB::find_told(p_class);
	// Needs a function that creates objects, and the class must be exposed. Being registered is
	// not enough.
	return record && record->create && record->exposed;
}

Variant ClassDBSingleton::instantiate(const StringName &p_class) const {
	return ClassDB::instantiate(p_class);
}

ClassDB::APIType ClassDBSingleton::class_get_api_type(const StringName &p_class) const {
	const ClassRecord *record = ClassDB::find_told(p_class);
	// An unknown class counts as belonging to no API.
	return record ? record->api : ClassDB::API_NONE;
}

// Goes up from the class until there is no more, or only the class itself is wanted.
template <typename Visit>
static void each_class(const StringName &p_class, bool p_no_inheritance, const Visit &p_visit) {
	// The class comes first, then its parent and so on, so the lists start with the most derived
	// members. With no inheritance wanted, the loop ends after one round. An unknown class is
	// never visited.
	for (const ClassRecord *at = ClassDB::find_told(p_class); at; at = p_no_inheritance ? nullptr : at->parent) {
		p_visit(*at);
	}
}

bool ClassDBSingleton::class_has_signal(const StringName &p_class, const StringName &p_signal) const {
	const ClassRecord *record = ClassDB::find_told(p_class);
	// The table holds inherited signals too, so no walk up the parents is needed.
	return record && record->signals.find(p_signal);
}

TypedArray<Dictionary> ClassDBSingleton::class_get_signal_list(const StringName &p_class, bool p_no_inheritance) const {
	TypedArray<Dictionary> records;
	each_class(p_class, p_no_inheritance, [&](const ClassRecord &at) {
		// Reads what the class itself declares. The table would repeat the inherited signals at
		// every level of the walk.
		for (const auto &signal : at.own_signals) {
			records.push_back(Dictionary(*signal));
		}
	});
	return records;
}

TypedArray<Dictionary> ClassDBSingleton::class_get_property_list(
		const StringName &p_class, bool p_no_inheritance) const {
	TypedArray<Dictionary> records;
	each_class(p_class, p_no_inheritance, [&](const ClassRecord &at) {
		for (const auto &property : at.own_properties) {
			// Only the description is handed out; the accessors have to be asked for by
			// class_get_property_getter() and class_get_property_setter().
			records.push_back(Dictionary(property->info));
		}
	});
	return records;
}

// Finds a property that the class declares or inherits, or null if either name is unknown. The
// result belongs to the class record and must not be freed.
static const ClassProperty *property_of(const StringName &p_class, const StringName &p_property) {
	const ClassRecord *record = ClassDB::find(p_class);
	return record ? record->properties.find(p_property) : nullptr;
}

StringName ClassDBSingleton::class_get_property_getter(const StringName &p_class, const StringName &p_property) {
	const ClassProperty *property = property_of(p_class, p_property);
	// An empty name may mean that there is no such property, or that it has no getter.
	return property ? property->getter : StringName();
}

StringName ClassDBSingleton::class_get_property_setter(const StringName &p_class, const StringName &p_property) {
	const ClassProperty *property = property_of(p_class, p_property);
	// Likewise empty for a property that can only be read.
	return property ? property->setter : StringName();
}

Variant ClassDBSingleton::class_get_property_default_value(
		const StringName &p_class, const StringName &p_property) const {
	return ClassDB::get_property_default_value(p_class, p_property);
}

bool ClassDBSingleton::class_has_method(
		const StringName &p_class, const StringName &p_method, bool p_no_inheritance) const {
	const MethodBind *method = ClassDB::get_method(p_class, p_method);
	// The lookup may find an inherited method. The class stored in the bind tells where it was
	// declared, so with no inheritance wanted it has to be the class asked about.
	return method && (!p_no_inheritance || method->get_instance_class() == p_class);
}

TypedArray<Dictionary> ClassDBSingleton::class_get_method_list(const StringName &p_class, bool p_no_inheritance) const {
	TypedArray<Dictionary> records;
	each_class(p_class, p_no_inheritance, [&](const ClassRecord &at) {
		// For each class the virtual methods come before the bound ones. They are kept as plain
		// descriptions, while a bound method has to make its own.
		for (const MethodInfo &method : at.own_virtuals) {
			records.push_back(Dictionary(method));
		}
		for (const auto &method : at.own_methods) {
			records.push_back(Dictionary(method->get_info()));
		}
	});
	return records;
}

PackedStringArray ClassDBSingleton::class_get_integer_constant_list(
		const StringName &p_class, bool p_no_inheritance) const {
	PackedStringArray names;
	each_class(p_class, p_no_inheritance, [&](const ClassRecord &at) {
		// Covers the values of enums as well as constants that stand alone.
		for (const auto &constant : at.own_constants) {
			names.push_back(constant->name);
		}
	});
	return names;
}

int64_t ClassDBSingleton::class_get_integer_constant(const StringName &p_class, const StringName &p_name) const {
	const ClassRecord *record = ClassDB::find_told(p_class);
	const ClassConstant *constant = record ? record->constants.find(p_name) : nullptr;
	// A missing constant prints an error and gives 0, which a real constant may be as well. The
	// result alone doesn't tell them apart.
	ERR_FAIL_NULL_V(constant, 0);
	return constant->value;
}

PackedStringArray ClassDBSingleton::class_get_enum_list(const StringName &p_class, bool p_no_inheritance) const {
	PackedStringArray names;
	each_class(p_class, p_no_inheritance, [&](const ClassRecord &at) {
		for (const auto &constant : at.own_constants) {
			// Each value of an enum carries the enum's name, so an enum with three values would be
			// listed three times without the search. Constants outside any enum have an empty name
			// and are skipped.
			if (!constant->enum_name.is_empty() && !names.has(constant->enum_name)) {
				names.push_back(constant->enum_name);
			}
		}
	});
	return names;
}

PackedStringArray ClassDBSingleton::class_get_enum_constants(
		const StringName &p_class, const StringName &p_enum, bool p_no_inheritance) const {
	PackedStringArray names;
	each_class(p_class, p_no_inheritance, [&](const ClassRecord &at) {
		for (const auto &constant : at.own_constants) {
			// Compares by name at every level, so an enum of the same name in a parent adds its
			// values to the list.
			if (constant->enum_name == p_enum) {
				names.push_back(constant->name);
			}
		}
	});
	return names;
}

// Calls a static method by name. The first two arguments are the class and the method, and all
// that follow go to the method itself.
Variant ClassDBSingleton::class_call_static_bound(
		const Variant **p_args, GDExtensionInt p_arg_count, GDExtensionCallError &r_error) {
	// Checked before anything is read, as both names are needed. The error reports 2 as the least
	// number of arguments.
	if (p_arg_count < 2) {
		r_error = { GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, 2 };
		return Variant();
	}
	const StringName name = *p_args[0];
	const StringName method = *p_args[1];
	const MethodBind *bind = ClassDB::get_method(name, method);
	// This failure and the next one print an error and return 0. They leave r_error as the caller
	// set it.
	ERR_FAIL_NULL_V_MSG(bind, 0, "Cannot find static method.");
	ERR_FAIL_COND_V_MSG(!bind->is_static(), 0, "Method is not static.");
	// A static method needs no object, hence the null. Skipping the two names means that a call
	// with "A", "f" and 5 gives f one argument, 5, and an argument index in the error counts from
	// there.
	return bind->callp(nullptr, p_args + 2, p_arg_count - 2, r_error);
}

// The names given here are what scripts call, and each must fit the order of the method's
// parameters. Where no_inheritance can be left out it is false, so inherited members are included
// by default.
void ClassDBSingleton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_class_list"), &ClassDBSingleton::get_class_list);
	ClassDB::bind_method(D_METHOD("get_inheriters_from_class", "class"), &ClassDBSingleton::get_inheriters_from_class);
	ClassDB::bind_method(D_METHOD("get_parent_class", "class"), &ClassDBSingleton::get_parent_class);
	ClassDB::bind_method(D_METHOD("class_exists", "class"), &ClassDBSingleton::class_exists);
	ClassDB::bind_method(D_METHOD("is_parent_class", "class", "inherits"), &ClassDBSingleton::is_parent_class);
	ClassDB::bind_method(D_METHOD("can_instantiate", "class"), &ClassDBSingleton::can_instantiate);
	ClassDB::bind_method(D_METHOD("instantiate", "class"), &ClassDBSingleton::instantiate);
	ClassDB::bind_method(D_METHOD("class_get_api_type", "class"), &ClassDBSingleton::class_get_api_type);
	ClassDB::bind_method(D_METHOD("class_has_signal", "class", "signal"), &ClassDBSingleton::class_has_signal);
	ClassDB::bind_method(D_METHOD("class_get_signal_list", "class", "no_inheritance"),
			&ClassDBSingleton::class_get_signal_list, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("class_get_property_list", "class", "no_inheritance"),
			&ClassDBSingleton::class_get_property_list, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("class_get_property_getter", "class", "property"), &ClassDBSingleton::class_get_property_getter);
	ClassDB::bind_method(
			D_METHOD("class_get_property_setter", "class", "property"), &ClassDBSingleton::class_get_property_setter);
	ClassDB::bind_method(D_METHOD("class_get_property_default_value", "class", "property"),
			&ClassDBSingleton::class_get_property_default_value);
	ClassDB::bind_method(D_METHOD("class_has_method", "class", "method", "no_inheritance"),
			&ClassDBSingleton::class_has_method, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("class_get_method_list", "class", "no_inheritance"),
			&ClassDBSingleton::class_get_method_list, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("class_get_integer_constant_list", "class", "no_inheritance"),
			&ClassDBSingleton::class_get_integer_constant_list, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("class_get_integer_constant", "class", "name"), &ClassDBSingleton::class_get_integer_constant);
	ClassDB::bind_method(D_METHOD("class_get_enum_list", "class", "no_inheritance"),
			&ClassDBSingleton::class_get_enum_list, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("class_get_enum_constants", "class", "enum", "no_inheritance"),
			&ClassDBSingleton::class_get_enum_constants, DEFVAL(false));
	// Bound with a variable number of arguments, so the function gets them raw. The two listed
	// here describe the required ones. Scripts know it by a name without the "_bound" at the end.
	ClassDB::bind_vararg_method(METHOD_FLAGS_DEFAULT, "class_call_static", &ClassDBSingleton::class_call_static_bound,
			MethodInfo("class_call_static", PropertyInfo(Variant::STRING_NAME, "class"),
					PropertyInfo(Variant::STRING_NAME, "method")));
}

} // namespace godot
