/*
 * Checks a call by name before it is made: finds the method's record, compares the number of
 * arguments, and converts values where the parameter wants another type. method_record_of() keeps
 * the records by kind of object. Arguments::fit_to() runs make_fit() on each value, and the place
 * it returns for a misfit is what report_unfit_argument() puts into words. A CheckedCall keeps the
 * outcome for one object, script, name and count, so that repeated calls with the same plain types
 * skip the conversion.
 */
#include "calls.hpp"

#include "base/name.hpp"
#include "base/per_kind.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "design/twins.hpp"
#include "kind/warning.hpp"
#include "node_classes.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <memory>

using namespace godot;

Dictionary godot::record_named(const Array &records, const StringName &name) {
	for (const Variant &entry : records) {
		const Dictionary record = entry;
		if (StringName(record.get("name", StringName())) == name) {
			return record;
		}
	}
	return Dictionary();
}

Dictionary godot::method_record_of(Object *object, const StringName &method) {
	if (!object) {
		return Dictionary();
	}
	// Also reached from the call below, which passes the object's script so that a script's own
	// record goes before the engine's.
	if (Script *script = Object::cast_to<Script>(object)) {
		return record_named(script->get_script_method_list(), method);
	}
	// The engine writes its whole list anew for each who asks.
	using Records = NameMap<Dictionary>;
	static PerKind<std::shared_ptr<Records>> known;
	Records &records = *known.get(kind_of(object), [] { return std::make_shared<Records>(); });
	if (const Dictionary *record = records.getptr(method)) {
		return *record;
	}
	const Dictionary own = method_record_of(object_in(object->get_script()), method);
	const Dictionary record = own.is_empty() ? record_named(object->get_method_list(), method) : own;
	// A method that isn't found is kept as an empty record, so it isn't searched for again either.
	records.insert(method, record);
	return record;
}

bool godot::is_static(const Dictionary &record) {
	return int64_t(record.get("flags", 0)) & METHOD_FLAG_STATIC;
}

String Takes::in_words(const char *pair_format) const {
	return least == most ? String::num_int64(least) : vformat(pair_format, least, most);
}

bool godot::takes_count(const Dictionary &record, int64_t count, Takes &r_takes) {
	// Without a record, or with a variable number of arguments, any count passes and `r_takes` is
	// left as it was.
	if (record.is_empty() || int64_t(record.get("flags", 0)) & METHOD_FLAG_VARARG) {
		return true;
	}
	r_takes.most = Array(record.get("args", Array())).size();
	// Three arguments of which one has a default give 2 to 3.
	r_takes.least = r_takes.most - Array(record.get("default_args", Array())).size();
	return r_takes.least <= count && count <= r_takes.most;
}

static bool is_list_of_one_kind(const Dictionary &wanted) {
	return int64_t(wanted.get("hint", PROPERTY_HINT_NONE)) == PROPERTY_HINT_ARRAY_TYPE;
}

// A list for one kind of value takes no other list, such as the inspector makes.
static bool make_list_fit(Variant &r_list, const String &kind) {
	// A typed array of a script's class needs the engine class below it as well as the script.
	const Ref<Script> script = script_of_class(kind);
	const StringName class_name = script.is_valid() ? script->get_instance_base_type() : StringName(kind);
	const bool is_class = ClassDBSingleton::get_singleton()->class_exists(class_name);
	// What is neither a class nor a type is an enum.
	int32_t type = is_class ? Variant::OBJECT : Variant::INT;
	// "int" or "Vector2" is found here by its name. "Node" matches none and stays an object, and
	// the name of an enum stays an int.
	for (int32_t each = 0; each < Variant::VARIANT_MAX; each++) {
		type = Variant::get_type_name(Variant::Type(each)) == kind ? each : type;
	}
	Array fitted;
	fitted.set_typed(type, is_class ? class_name : StringName(), script);
	const Array given = r_list;
	if (!given.is_same_typed(fitted)) {
		fitted.assign(given);
		r_list = fitted;
	}
	// assign() returns nothing, so the sizes tell whether it took the elements. By then `r_list`
	// may already be the new list, even where this is false.
	return Array(r_list).size() == given.size();
}

// A text takes any number.
bool godot::make_fit(Variant &r_value, const Dictionary &wanted) {
	const Variant::Type type = Variant::Type(int64_t(wanted[TW_NAME("type")]));
	if (r_value.get_type() == Variant::ARRAY && is_list_of_one_kind(wanted)) {
		return make_list_fit(r_value, wanted["hint_string"]);
	}
	if (type == Variant::OBJECT) {
		const StringName class_name = wanted["class_name"];
		const Object *object = object_in(r_value);
		// A script's class isn't known by its name here.
		return holds_nothing(r_value) ||
				(object &&
						(object->is_class(class_name) || !ClassDBSingleton::get_singleton()->class_exists(class_name)));
	}
	if (is_number(r_value) && (type == Variant::STRING || type == Variant::STRING_NAME)) {
		r_value = text_of(r_value);
	}
	// A parameter without a type is NIL and takes everything.
	return type == Variant::NIL || Variant::can_convert_strict(r_value.get_type(), type);
}

String godot::wanted_in_words(const Dictionary &wanted) {
	const int64_t type = wanted.get("type", Variant::NIL);
	// Converting null gives the type's default value, which kind_in_words() can then describe.
	return is_list_of_one_kind(wanted) ? vformat("an Array[%s]", wanted["hint_string"])
			: type == Variant::OBJECT  ? vformat("a %s", wanted.get("class_name", "Object"))
									   : kind_in_words(UtilityFunctions::type_convert(Variant(), type));
}

// Returns the place of the first value that doesn't fit, counted from 1, or 0 when all do. Values
// before it may have been converted already, and those beyond the wanted list aren't checked.
int64_t Arguments::fit_to(const Array &p_wanted) {
	Variant *const values[] = { &first, &second };
	for (int64_t i = 0; i < count && i < p_wanted.size(); i++) {
		if (!make_fit(*values[i], p_wanted[i])) {
			return i + 1;
		}
	}
	return 0;
}

void godot::report_unfit_argument(const char *title, Node *machine, int32_t index, const String &method, int64_t place,
		const Array &wanted, const Variant &given) {
	// A place of 0 is what fit_to() returns when all is well, so there is nothing to report.
	if (place < 1 || place > wanted.size()) {
		return;
	}
	report_warning(
			"{title} on {machine}: {method} takes {wanted} for Argument {place}, which is {given}, so nothing is called. Give it {wanted}.",
			machine, index,
			{ { "title", title }, { "method", method }, { "wanted", wanted_in_words(wanted[place - 1]) },
					{ "place", place }, { "given", kind_in_words(given) } });
}

static uint64_t script_id_of(const Object *object) {
	return uint64_t(ObjectID(object->get_script()));
}

bool CheckedCall::is_of(const Object *p_object, const StringName &p_name, int64_t p_count) const {
	// The script is compared too, as the same object may have been given another one, with other
	// parameters under the same name.
	return object == p_object->get_instance_id() && script == script_id_of(p_object) && is_same(name, p_name) &&
			count == p_count;
}

CheckedCall CheckedCall::of(const Object *p_object, const StringName &p_name, int64_t p_count, const Array &p_takes) {
	return { p_object->get_instance_id(), script_id_of(p_object), p_name, p_count, p_takes };
}

int64_t CheckedCall::fit(Arguments &r_arguments) {
	const auto types = [&] { return std::pair(r_arguments.first.get_type(), r_arguments.second.get_type()); };
	const auto given = types();
	if (given == fitted) {
		return 0;
	}
	const int64_t unfit = r_arguments.fit_to(takes);
	// One object or list may fit where another doesn't.
	if (unfit == 0 && types() == given && std::max(given.first, given.second) < Variant::OBJECT) {
		fitted = given;
	}
	return unfit;
}
