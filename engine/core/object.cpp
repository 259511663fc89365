/*
 * Gives every object its by-name side: properties, methods, signals, metadata and an attached
 * script. Most requests go to the script instance first and then to the class record, which holds
 * what the engine or an extension registered. The script instance, the signal book and the
 * metadata map may each be null, belong to the object and go with it. An object gets its id in the
 * constructor, its record in _postinitialize_object(), and loses the record again in
 * _predelete_object() before the destructors run.
 */
#include <core/call_error.hpp>
#include <core/class_record.hpp>
#include <core/message_queue.hpp>
#include <core/signal_book.hpp>
#include <script/script_instance.hpp>

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <utility>

VARIANT_ENUM_CAST(Object::ConnectFlags);

namespace godot {

Object::Object() : Object(false) {}

// The flag becomes the top bit of the id, so the id alone tells whether its object counts
// references.
Object::Object(bool p_ref_counted) : id(ObjectDB::add(this, p_ref_counted)) {}

Object::~Object() {
	// Each member is null before what it held is destroyed, so code reached from that destructor
	// finds nothing there instead of something half gone. The id is given up last and can still be
	// looked up until then.
	delete std::exchange(script_instance, nullptr);
	delete std::exchange(signals, nullptr);
	delete std::exchange(metadata, nullptr);
	ObjectDB::remove(id);
}

// Kept out of the constructor, where a virtual call would not reach the derived class. The record
// is cached before the notification, so the hooks already find it.
void _postinitialize_object(Object *p_object) {
	p_object->tag = p_object->_get_class_tag();
	p_object->record = p_object->get_class_record();
	p_object->notification(Object::NOTIFICATION_POSTINITIALIZE);
}

bool _predelete_object(Object *p_object) {
	// While doing is set it holds the end of a sentence, such as what the object is busy with.
	// Setting it below also catches a second free from within the predelete notification.
	CRASH_COND_MSG(p_object->doing,
			vformat("%s was freed while it %s, which crashes the engine. Use queue_free().", p_object->to_string(),
					p_object->doing));
	p_object->doing = "is being freed";
	p_object->notification(Object::NOTIFICATION_PREDELETE, true);
	// From here on it is less and less of what it was.
	p_object->tag = nullptr;
	// With the cached record cleared, get_class_record() goes by the class tag again on each call.
	p_object->record = nullptr;
	return true;
}

const ClassTag *Object::_get_class_tag() const {
	return &class_tag<Object>;
}

const ClassRecord *Object::get_class_record() const {
	return record ? record : ClassDB::find(*get_class_tag());
}

String Object::get_class() const {
	return get_class_record()->name;
}

bool Object::is_class(const String &p_class) const {
	// The walk starts at the object's own class, so that counts too. Only registered classes are
	// compared, not the attached script.
	for (const ClassRecord *at = get_class_record(); at; at = at->parent) {
		if (at->name == p_class) {
			return true;
		}
	}
	return false;
}

String Object::to_string() {
	String text;
	// The script may decline by returning false, and then the text comes from the class.
	if (script_instance && script_instance->to_string(text)) {
		return text;
	}
	return get_class_record()->hooks.to_string(this);
}

String Object::_to_string() const {
	return vformat("<%s#%d>", get_class(), int64_t(id));
}

// Forwards, the class hooks run first and the script last. Reversed, the script runs first and the
// hooks follow from last to first, so that teardown mirrors setup.
void Object::notification(int p_what, bool p_reversed) {
	const auto &hooks = get_class_record()->hooks.notification;
	if (!p_reversed) {
		// A node may free itself in its own frame.
		const uint64_t self = id;
		for (const auto hook : hooks) {
			hook(this, p_what);
			// Asks by the copied id, because the member can't be read once the object is gone.
			// Returning here also keeps the script_instance below from being read out of freed
			// memory.
			if (!ObjectDB::get_instance(self)) {
				return;
			}
		}
	}
	if (script_instance) {
		script_instance->notification(p_what, p_reversed);
	}
	if (p_reversed) {
		for (size_t i = hooks.size(); i > 0; i--) {
			hooks[i - 1](this, p_what);
		}
	}
}

// Properties.

static bool run_setter(Object *p_object, const ClassProperty &p_property, const Variant &p_value) {
	// A property without a setter is read-only, which set() reports as not valid.
	if (!p_property.set) {
		return false;
	}
	GDExtensionCallError error = {};
	// Several properties may share one setter that takes an index in front. With index 2 the
	// setter is called as (2, value), and with a negative index as (value).
	if (p_property.index >= 0) {
		const Variant index = p_property.index;
		const Variant *args[] = { &index, &p_value };
		p_property.set->callp(p_object, args, 2, error);
	} else {
		const Variant *arg = &p_value;
		p_property.set->callp(p_object, &arg, 1, error);
	}
	return error.error == GDEXTENSION_CALL_OK;
}

static Variant run_getter(const Object *p_object, const ClassProperty &p_property) {
	if (!p_property.get) {
		return Variant();
	}
	GDExtensionCallError error = {};
	const Variant index = p_property.index;
	const Variant *arg = &index;
	// The index is always prepared, but the count of 0 hides it from a getter that takes none.
	return p_property.get->callp(const_cast<Object *>(p_object), &arg, p_property.index >= 0 ? 1 : 0, error);
}

// Stands only in property names. The map itself is keyed without it, so metadata/speed is the
// entry speed.
static const char META_PREFIX[] = "metadata/";

// The first taker ends the search: script, extension hooks, registered property, the script
// property itself, class hooks, metadata. A registered property ends it even if its setter fails,
// so the later hooks never see that name.
void Object::set(const StringName &p_property, const Variant &p_value, bool *r_valid) {
	bool ignored = false;
	bool &valid = r_valid ? *r_valid : ignored;
	// Starts out true so that the early returns below report success without saying so.
	valid = true;
	if (script_instance && script_instance->set(p_property, p_value)) {
		return;
	}
	const ClassRecord *known = get_class_record();
	for (const auto hook : known->hooks.extension_set) {
		if (hook(this, p_property, p_value)) {
			return;
		}
	}
	if (const ClassProperty *property = known->properties.find(p_property)) {
		valid = run_setter(this, *property, p_value);
		return;
	}
	if (p_property == SNAME("script")) {
		set_script(p_value);
		return;
	}
	for (const auto hook : known->hooks.set) {
		if (hook(this, p_property, p_value)) {
			return;
		}
	}
	const String name = p_property;
	valid = name.begins_with(META_PREFIX);
	if (valid) {
		set_meta(name.trim_prefix(META_PREFIX), p_value);
	}
}

// Follows the order of set(), with constants, methods and signals tried after the registered
// properties. A hook that returns true must have filled in the value.
Variant Object::get(const StringName &p_property, bool *r_valid) const {
	bool ignored = false;
	bool &valid = r_valid ? *r_valid : ignored;
	valid = true;
	Variant value;
	if (script_instance && script_instance->get(p_property, value)) {
		return value;
	}
	const ClassRecord *known = get_class_record();
	for (const auto hook : known->hooks.extension_get) {
		if (hook(this, p_property, value)) {
			return value;
		}
	}
	if (const ClassProperty *property = known->properties.find(p_property)) {
		return run_getter(this, *property);
	}
	if (const ClassConstant *constant = known->constants.find(p_property)) {
		return constant->value;
	}
	Object *self = const_cast<Object *>(this);
	// Reading a method's name doesn't call it but gives a Callable bound to this object. Signals
	// are handed out likewise just below.
	if (known->methods.find(p_property)) {
		return Callable(self, p_property);
	}
	if (known->signals.find(p_property)) {
		return Signal(self, p_property);
	}
	if (p_property == SNAME("script")) {
		return get_script();
	}
	for (const auto hook : known->hooks.get) {
		if (hook(this, p_property, value)) {
			return value;
		}
	}
	// Reading never creates the map. A prefixed name that isn't in it ends up as not valid, like
	// any other unknown name.
	if (metadata) {
		const String name = p_property;
		if (name.begins_with(META_PREFIX)) {
			if (const Variant *found = metadata->getptr(name.trim_prefix(META_PREFIX))) {
				return *found;
			}
		}
	}
	valid = false;
	return Variant();
}

void Object::set_indexed(const NodePath &p_property_path, const Variant &p_value) {
	const NodePath path = p_property_path.get_as_property_path();
	const int64_t count = path.get_subname_count();
	if (count == 0) {
		return;
	}
	if (count == 1) {
		set(path.get_subname(0), p_value);
		return;
	}
	// Values are copies: each part that changes is put back into the one it came from.
	std::vector<Variant> parts;
	// Turns false at the first part that can't be read or written, and then the object itself is
	// never set.
	bool valid = true;
	for (int64_t i = 0; i < count - 1 && valid; i++) {
		parts.push_back(i == 0 ? get(path.get_subname(0), &valid) : parts.back().get_named(path.get_subname(i), valid));
	}
	parts.push_back(p_value);
	// For transform:origin:x the parts are the transform, its origin and the new value. The value
	// goes into the origin at i = 2, the origin into the transform at i = 1, and the transform is
	// then set on the object.
	for (int64_t i = count - 1; i > 0 && valid; i--) {
		parts[size_t(i) - 1].set_named(path.get_subname(i), parts[size_t(i)], valid);
	}
	if (valid) {
		set(path.get_subname(0), parts[0]);
	}
}

Variant Object::get_indexed(const NodePath &p_property_path) const {
	const NodePath path = p_property_path.get_as_property_path();
	const int64_t count = path.get_subname_count();
	// An empty path gives null, and so does a path that breaks off at any part.
	bool valid = count > 0;
	Variant value;
	for (int64_t i = 0; i < count && valid; i++) {
		value = i == 0 ? get(path.get_subname(0), &valid) : value.get_named(path.get_subname(i), valid);
	}
	return valid ? value : Variant();
}

void Object::validate_property(PropertyInfo &p_property) const {
	for (const auto hook : get_class_record()->hooks.validate_property) {
		hook(this, p_property);
	}
}

static void list_class(const Object *p_object, const ClassRecord &p_record, List<PropertyInfo> *r_list) {
	// The root has nothing to head.
	if (p_record.parent) {
		r_list->push_back(
				PropertyInfo(Variant::NIL, p_record.name, PROPERTY_HINT_NONE, p_record.name, PROPERTY_USAGE_CATEGORY));
	}
	for (const auto &property : p_record.own_properties) {
		// Works on a copy, because the record is shared by all objects of the class while the
		// hooks may change the entry for this one alone.
		PropertyInfo info = property->info;
		p_object->validate_property(info);
		r_list->push_back(info);
	}
	if (p_record.tag->get_property_list) {
		p_record.tag->get_property_list(p_object, r_list);
	}
}

// Goes up to the root before listing anything, so the root comes first and the given class last.
static void list_engine_classes(const Object *p_object, const ClassRecord *p_record, List<PropertyInfo> *r_list) {
	if (p_record->parent) {
		list_engine_classes(p_object, p_record->parent, r_list);
	}
	list_class(p_object, *p_record, r_list);
}

void Object::get_property_list(List<PropertyInfo> *r_list) const {
	const ClassRecord *known = get_class_record();
	// An extension's classes come first, the object's own in front; then the engine's, from the root on.
	for (; known->api == ClassDB::API_EXTENSION; known = known->parent) {
		list_class(this, *known, r_list);
	}
	list_engine_classes(this, known, r_list);
	// The loop has stopped at the nearest class that isn't an extension's. A script is not offered
	// a script of its own.
	if (!known->is_script) {
		r_list->push_back(PropertyInfo(Variant::OBJECT, "script", PROPERTY_HINT_RESOURCE_TYPE, "Script"));
	}
	if (script_instance) {
		script_instance->get_property_list(r_list);
	}
	if (metadata) {
		// Each entry is listed under its prefixed name, the one that get() and set() accept.
		for (const KeyValue<StringName, Variant> &pair : *metadata) {
			PropertyInfo info(pair.value.get_type(), META_PREFIX + String(pair.key));
			if (info.type == Variant::OBJECT) {
				info.hint = PROPERTY_HINT_RESOURCE_TYPE;
				info.hint_string = "Resource";
			}
			r_list->push_back(info);
		}
	}
}

template <typename T>
static TypedArray<Dictionary> as_records(const List<T> &p_list) {
	TypedArray<Dictionary> records;
	for (const T &item : p_list) {
		records.push_back(Dictionary(item));
	}
	return records;
}

TypedArray<Dictionary> Object::get_property_list() const {
	List<PropertyInfo> list;
	get_property_list(&list);
	return as_records(list);
}

void Object::notify_property_list_changed() {
	emit_signal(SNAME("property_list_changed"));
}

// Methods.

bool Object::has_method(const StringName &p_method) const {
	// The name free is answered here because callp() handles it itself, before any lookup.
	if (p_method == SNAME("free") || (script_instance && script_instance->has_method(p_method))) {
		return true;
	}
	const ClassRecord *known = get_class_record();
	// A script object also answers for the static methods it defines. The cast holds only because
	// is_script is tested before it.
	return known->methods.find(p_method) ||
			(known->is_script && static_cast<const Script *>(this)->has_static_method(p_method));
}

// Goes from the object's own class up to the root, then adds free and the script's methods.
// Nothing filters out repeats, so a method defined again further down can be listed twice.
void Object::get_method_list(List<MethodInfo> *r_list) const {
	for (const ClassRecord *at = get_class_record(); at; at = at->parent) {
		for (const MethodInfo &method : at->own_virtuals) {
			r_list->push_back(method);
		}
		for (const auto &method : at->own_methods) {
			r_list->push_back(method->get_info());
		}
	}
	r_list->push_back(MethodInfo("free"));
	if (script_instance) {
		script_instance->get_method_list(r_list);
	}
}

TypedArray<Dictionary> Object::get_method_list() const {
	List<MethodInfo> list;
	get_method_list(&list);
	return as_records(list);
}

Variant Object::callp(
		const StringName &p_method, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) {
	r_error = {};
	// Comes before the script is asked, so a script can't take this name over.
	if (p_method == SNAME("free")) {
		if (p_argcount != 0) {
			r_error.error = GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS;
			return Variant();
		}
		// The reference count decides when such an object goes, and freeing it by hand would leave
		// the remaining references pointing at nothing.
		if (cast_to<RefCounted>(this)) {
			r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
			ERR_FAIL_V_MSG(Variant(), "Can't free a RefCounted object.");
		}
		// An emission from this object is still under way and will need it again afterwards.
		if (emitting > 0) {
			r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
			ERR_FAIL_V_MSG(Variant(), "Object is locked and can't be freed.");
		}
		// Nothing of the object may be touched after this, so the return follows at once.
		memdelete(this);
		return Variant();
	}
	if (script_instance) {
		Variant result = script_instance->callp(p_method, p_args, p_argcount, r_error);
		// Only an unknown method passes on to the class. Any other error, such as a wrong
		// argument, is final, since the script does have the method.
		if (r_error.error != GDEXTENSION_CALL_ERROR_INVALID_METHOD) {
			return result;
		}
		r_error = {};
	}
	const ClassRecord *known = get_class_record();
	if (known->is_script && static_cast<Script *>(this)->has_static_method(p_method)) {
		return static_cast<Script *>(this)->call_static(p_method, p_args, p_argcount, r_error);
	}
	if (const MethodBind *bind = known->methods.find(p_method)) {
		return bind->callp(this, p_args, p_argcount, r_error);
	}
	r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
	return Variant();
}

Variant Object::callv(const StringName &p_method, const Array &p_arg_array) {
	std::vector<const Variant *> args;
	for (const Variant &value : p_arg_array) {
		// These point into the array's own elements and copy nothing.
		args.push_back(&value);
	}
	GDExtensionCallError error = {};
	// The call may free this object. The id is copied beforehand, so the error text gets its
	// object by lookup, which gives null if it is gone, and not through a dangling pointer.
	const ObjectID self(id);
	Variant result = callp(p_method, args.data(), int(args.size()), error);
	ERR_FAIL_COND_V_MSG(error.error != GDEXTENSION_CALL_OK, Variant(),
			vformat("Error calling method from 'callv': %s.",
					call_error_text(ObjectDB::get_instance(self), p_method, args.data(), int(args.size()), error)));
	return result;
}

void Object::call_deferredp(const StringName &p_method, const Variant **p_args, int p_argcount) {
	MessageQueue::get_singleton()->push_callablep(Callable(this, p_method), p_args, p_argcount);
}

void Object::set_deferred(const StringName &p_property, const Variant &p_value) {
	// The queue gets the id and not a pointer, since the object may be freed before the queue is
	// flushed.
	MessageQueue::get_singleton()->push_set(ObjectID(id), p_property, p_value);
}

// Signals.

SignalBook &Object::signal_book() {
	// Made on first use. Code that only reads tests signals for null instead of coming through
	// here, and takes null to mean no connections and no user signals.
	if (!signals) {
		signals = new SignalBook(this);
	}
	return *signals;
}

void Object::add_user_signal(const String &p_signal, const Array &p_arguments) {
	ERR_FAIL_COND_MSG(p_signal.is_empty(), "Signal name cannot be empty.");
	ERR_FAIL_COND_MSG(get_class_record()->signals.find(p_signal),
			vformat("User signal's name conflicts with a built-in signal of '%s'.", get_class()));
	ERR_FAIL_COND_MSG(has_user_signal(p_signal), vformat("Trying to add already existing signal '%s'.", p_signal));
	MethodInfo info{ StringName(p_signal) };
	for (const Variant &argument : p_arguments) {
		info.arguments.push_back(PropertyInfo::from_dict(argument));
	}
	// Reached only after all checks, so a refused name changes nothing.
	signal_book().add_user_signal(info);
}

bool Object::has_user_signal(const StringName &p_signal) const {
	return signals && signals->get_user_signals().has(p_signal);
}

static bool script_has_signal(const Ref<Script> &p_script, const StringName &p_signal) {
	if (p_script.is_valid()) {
		// Searches the script's whole list, one dictionary at a time. That is why has_signal()
		// tries the two keyed lookups first.
		for (const Variant &record : p_script->get_script_signal_list()) {
			if (StringName(Dictionary(record)["name"]) == p_signal) {
				return true;
			}
		}
	}
	return false;
}

bool Object::has_signal(const StringName &p_signal) const {
	return get_class_record()->signals.find(p_signal) || has_user_signal(p_signal) ||
			(script_instance && script_has_signal(script_instance->get_script(), p_signal));
}

// The script's signals come first, then the classes from the object's own up to the root, then
// those added by add_user_signal().
void Object::get_signal_list(List<MethodInfo> *r_list) const {
	if (script_instance) {
		for (const Variant &record : script_instance->get_script()->get_script_signal_list()) {
			r_list->push_back(MethodInfo::from_dict(record));
		}
	}
	for (const ClassRecord *at = get_class_record(); at; at = at->parent) {
		for (const auto &signal : at->own_signals) {
			r_list->push_back(*signal);
		}
	}
	if (signals) {
		for (const KeyValue<StringName, MethodInfo> &pair : signals->get_user_signals()) {
			r_list->push_back(pair.value);
		}
	}
}

TypedArray<Dictionary> Object::get_signal_list() const {
	List<MethodInfo> list;
	get_signal_list(&list);
	return as_records(list);
}

// Does for the signal book's vectors what the template above does for lists.
static TypedArray<Dictionary> as_records(const std::vector<SignalBook::Connection> &p_connections) {
	TypedArray<Dictionary> records;
	for (const SignalBook::Connection &connection : p_connections) {
		records.push_back(Dictionary(connection));
	}
	return records;
}

TypedArray<Dictionary> Object::get_signal_connection_list(const StringName &p_signal) const {
	return signals ? as_records(signals->connections_of(p_signal)) : TypedArray<Dictionary>();
}

TypedArray<Dictionary> Object::get_incoming_connections() const {
	return signals ? as_records(signals->incoming()) : TypedArray<Dictionary>();
}

Error Object::connect(const StringName &p_signal, const Callable &p_callable, uint32_t p_flags) {
	return signal_book().connect(p_signal, p_callable, p_flags);
}

void Object::disconnect(const StringName &p_signal, const Callable &p_callable) {
	signal_book().disconnect(p_signal, p_callable);
}

bool Object::is_connected(const StringName &p_signal, const Callable &p_callable) const {
	ERR_FAIL_COND_V_MSG(p_callable.is_null(), false,
			vformat("Cannot determine if connected to '%s': the provided callable is null.", p_signal));
	if (signals && signals->is_connected(p_signal, p_callable)) {
		return true;
	}
	// Whether the signal exists is asked only when no connection was found. An existing signal
	// without this connection gives a quiet false, an unknown one gives false with an error.
	ERR_FAIL_COND_V_MSG(!has_signal(p_signal), false, vformat("Nonexistent signal: '%s'.", p_signal));
	return false;
}

bool Object::has_connections(const StringName &p_signal) const {
	if (signals && signals->has_connections(p_signal)) {
		return true;
	}
	ERR_FAIL_COND_V_MSG(!has_signal(p_signal), false, vformat("Nonexistent signal: '%s'.", p_signal));
	return false;
}

Error Object::emit_signalp(const StringName &p_signal, const Variant **p_args, int p_argcount) {
	// Blocking comes before everything else, so while it lasts even an unknown signal raises no
	// error message.
	if (blocks_signals) {
		return ERR_CANT_ACQUIRE_RESOURCE;
	}
	if (signals && signals->has_connections(p_signal)) {
		return signals->emit(p_signal, p_args, p_argcount);
	}
	// The engine holds only scripted objects to their declared signals.
	ERR_FAIL_COND_V_MSG(script_instance && !has_signal(p_signal), ERR_UNAVAILABLE,
			vformat("Can't emit non-existing signal \"%s\".", p_signal));
	// The signal has no connections. The code is the same as for a signal that doesn't exist, so a
	// caller can't tell the two apart by it.
	return ERR_UNAVAILABLE;
}

// Metadata.

void Object::set_meta(const StringName &p_name, const Variant &p_value) {
	// Setting null removes the entry. The notification goes out only if there was one, so removing
	// twice is harmless.
	if (p_value.get_type() == Variant::NIL) {
		if (metadata && metadata->erase(p_name)) {
			notify_property_list_changed();
		}
		return;
	}
	// Replacing a value sends no notification; only adding or removing an entry does. The name
	// needs no check here, as it passed the one below when it was first added.
	if (Variant *held = metadata ? metadata->getptr(p_name) : nullptr) {
		*held = p_value;
		return;
	}
	ERR_FAIL_COND_MSG(
			!String(p_name).is_valid_ascii_identifier(), vformat("Invalid metadata identifier: '%s'.", p_name));
	if (!metadata) {
		metadata = new HashMap<StringName, Variant>;
	}
	metadata->insert(p_name, p_value);
	notify_property_list_changed();
}

Variant Object::get_meta(const StringName &p_name, const Variant &p_default) const {
	if (const Variant *held = metadata ? metadata->getptr(p_name) : nullptr) {
		return *held;
	}
	// A null default counts as no default, so a missing key is then an error. Pass any other value
	// to have it returned quietly.
	ERR_FAIL_COND_V_MSG(p_default.get_type() == Variant::NIL, Variant(),
			vformat("The object does not have any 'meta' values with the key '%s'.", p_name));
	return p_default;
}

bool Object::has_meta(const StringName &p_name) const {
	return metadata && metadata->has(p_name);
}

void Object::remove_meta(const StringName &p_name) {
	set_meta(p_name, Variant());
}

TypedArray<StringName> Object::get_meta_list() const {
	TypedArray<StringName> names;
	if (metadata) {
		for (const KeyValue<StringName, Variant> &pair : *metadata) {
			names.push_back(pair.key);
		}
	}
	return names;
}

// The script.

void Object::set_script(const Variant &p_script) {
	// Setting the script the object already has keeps the running instance and its variables, and
	// sends no signals.
	if (get_script() == p_script) {
		return;
	}
	const Ref<Script> script = p_script;
	// Both a plain null and an empty object reference mean taking the script away. Anything else
	// has to convert to a script: 5, for instance, leaves script null and is refused.
	if (p_script.get_type() != Variant::NIL && !(p_script.get_type() == Variant::OBJECT && p_script.is_null())) {
		ERR_FAIL_COND_MSG(script.is_null(),
				"Cannot set object script. Parameter should be null or a reference to a valid script.");
		ERR_FAIL_COND_MSG(script->is_abstract(),
				vformat("Cannot set object script. Script '%s' should not be abstract.", script->get_path()));
	}
	// The old instance goes only after the checks, so a refused script leaves the object as it
	// was.
	delete std::exchange(script_instance, nullptr);
	if (script.is_valid()) {
		GDExtensionCallError error = {};
		script->attach(this, nullptr, 0, error);
		// A failure is printed but doesn't end the change: both signals below are still sent.
		if (error.error != GDEXTENSION_CALL_OK) {
			ERR_PRINT(vformat("Error constructing a GDScriptInstance: %s.",
					call_error_text(this, SNAME("_init"), nullptr, 0, error)));
		}
	}
	notify_property_list_changed();
	emit_signal(SNAME("script_changed"));
}

Variant Object::get_script() const {
	return script_instance ? Variant(script_instance->get_script()) : Variant();
}

// True if either the script or the object's class provides the method, so it doesn't by itself
// mean that there is a script to call.
bool Object::overrides(const StringName &p_virtual) const {
	return (script_instance && script_instance->has_method(p_virtual)) || get_class_record()->overrides.has(p_virtual);
}

bool Object::call_scriptp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_return) {
	GDExtensionCallError error = {};
	// Needs an attached script, as the pointer isn't tested here. On any error r_return keeps what
	// it held, so the caller can put its fallback there beforehand.
	Variant result = script_instance->callp(p_method, p_args, p_argcount, error);
	if (error.error != GDEXTENSION_CALL_OK) {
		return false;
	}
	r_return = std::move(result);
	return true;
}

// By name.

static StringName first_name(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error) {
	// An empty name makes the callers stop. For these two failures r_error says why: call(5) gives
	// an invalid argument at place 0, where a StringName was wanted.
	if (p_argcount < 1) {
		r_error = { GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, 1 };
		return StringName();
	}
	if (!p_args[0]->is_string()) {
		r_error = { GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, 0, Variant::STRING_NAME };
		return StringName();
	}
	return *p_args[0];
}

Variant Object::call_bound(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error) {
	const StringName method = first_name(p_args, p_argcount, r_error);
	// Steps past the name: call("move", 3) becomes callp("move", { 3 }, 1). The places in errors
	// from callp() therefore count from the argument after the name.
	return method.is_empty() ? Variant() : callp(method, p_args + 1, int(p_argcount) - 1, r_error);
}

Variant Object::call_deferred_bound(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error) {
	const StringName method = first_name(p_args, p_argcount, r_error);
	if (!method.is_empty()) {
		call_deferredp(method, p_args + 1, int(p_argcount) - 1);
	}
	return Variant();
}

Error Object::emit_signal_bound(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error) {
	const StringName signal = first_name(p_args, p_argcount, r_error);
	// Here r_error speaks only of the name. How the emission itself went is in the returned Error.
	return signal.is_empty() ? ERR_INVALID_PARAMETER : emit_signalp(signal, p_args + 1, int(p_argcount) - 1);
}

void Object::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_class"), &Object::get_class);
	ClassDB::bind_method(D_METHOD("is_class", "class"), &Object::is_class);
	// A bound variant stands in for set(), whose r_valid pointer a script couldn't pass. The same
	// goes for get() below.
	ClassDB::bind_method(D_METHOD("set", "property", "value"), &Object::set_bound);
	ClassDB::bind_method(D_METHOD("get", "property"), &Object::get_bound);
	ClassDB::bind_method(D_METHOD("set_indexed", "property_path", "value"), &Object::set_indexed);
	ClassDB::bind_method(D_METHOD("get_indexed", "property_path"), &Object::get_indexed);
	// The method has two overloads, and the cast picks the one that returns an array.
	ClassDB::bind_method(D_METHOD("get_property_list"),
			static_cast<TypedArray<Dictionary> (Object::*)() const>(&Object::get_property_list));
	ClassDB::bind_method(D_METHOD("get_method_list"),
			static_cast<TypedArray<Dictionary> (Object::*)() const>(&Object::get_method_list));
	ClassDB::bind_method(D_METHOD("notification", "what", "reversed"), &Object::notification, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("to_string"), &Object::to_string);
	ClassDB::bind_method(D_METHOD("get_instance_id"), &Object::get_instance_id);
	ClassDB::bind_method(D_METHOD("set_script", "script"), &Object::set_script);
	ClassDB::bind_method(D_METHOD("get_script"), &Object::get_script);
	ClassDB::bind_method(D_METHOD("set_meta", "name", "value"), &Object::set_meta);
	ClassDB::bind_method(D_METHOD("remove_meta", "name"), &Object::remove_meta);
	// The null default is what get_meta() takes to mean that none was given.
	ClassDB::bind_method(D_METHOD("get_meta", "name", "default"), &Object::get_meta, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("has_meta", "name"), &Object::has_meta);
	ClassDB::bind_method(D_METHOD("get_meta_list"), &Object::get_meta_list);
	ClassDB::bind_method(D_METHOD("add_user_signal", "signal", "arguments"), &Object::add_user_signal, DEFVAL(Array()));
	ClassDB::bind_method(D_METHOD("has_user_signal", "signal"), &Object::has_user_signal);
	// Only the name is declared. The arguments after it are free in number and type and reach
	// emit_signal_bound() as they are.
	ClassDB::bind_vararg_method(METHOD_FLAGS_DEFAULT, "emit_signal", &Object::emit_signal_bound,
			MethodInfo("emit_signal", PropertyInfo(Variant::STRING_NAME, "signal")));
	ClassDB::bind_vararg_method(METHOD_FLAGS_DEFAULT, "call", &Object::call_bound,
			MethodInfo("call", PropertyInfo(Variant::STRING_NAME, "method")));
	ClassDB::bind_vararg_method(METHOD_FLAGS_DEFAULT, "call_deferred", &Object::call_deferred_bound,
			MethodInfo("call_deferred", PropertyInfo(Variant::STRING_NAME, "method")));
	ClassDB::bind_method(D_METHOD("set_deferred", "property", "value"), &Object::set_deferred);
	ClassDB::bind_method(D_METHOD("callv", "method", "arg_array"), &Object::callv);
	ClassDB::bind_method(D_METHOD("has_method", "method"), &Object::has_method);
	ClassDB::bind_method(D_METHOD("has_signal", "signal"), &Object::has_signal);
	ClassDB::bind_method(D_METHOD("get_signal_list"),
			static_cast<TypedArray<Dictionary> (Object::*)() const>(&Object::get_signal_list));
	ClassDB::bind_method(D_METHOD("get_signal_connection_list", "signal"), &Object::get_signal_connection_list);
	ClassDB::bind_method(D_METHOD("get_incoming_connections"), &Object::get_incoming_connections);
	ClassDB::bind_method(D_METHOD("connect", "signal", "callable", "flags"), &Object::connect, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("disconnect", "signal", "callable"), &Object::disconnect);
	ClassDB::bind_method(D_METHOD("is_connected", "signal", "callable"), &Object::is_connected);
	ClassDB::bind_method(D_METHOD("has_connections", "signal"), &Object::has_connections);
	ClassDB::bind_method(D_METHOD("set_block_signals", "enable"), &Object::set_block_signals);
	ClassDB::bind_method(D_METHOD("is_blocking_signals"), &Object::is_blocking_signals);
	ClassDB::bind_method(D_METHOD("notify_property_list_changed"), &Object::notify_property_list_changed);
	ClassDB::bind_method(D_METHOD("is_queued_for_deletion"), &Object::is_queued_for_deletion);

	// These names must match the ones emitted in set_script() and notify_property_list_changed().
	ADD_SIGNAL(MethodInfo("script_changed"));
	ADD_SIGNAL(MethodInfo("property_list_changed"));

	BIND_CONSTANT(NOTIFICATION_POSTINITIALIZE);
	BIND_CONSTANT(NOTIFICATION_PREDELETE);
	BIND_ENUM_CONSTANT(CONNECT_DEFERRED);
	BIND_ENUM_CONSTANT(CONNECT_PERSIST);
	BIND_ENUM_CONSTANT(CONNECT_ONE_SHOT);
	BIND_ENUM_CONSTANT(CONNECT_REFERENCE_COUNTED);
	BIND_ENUM_CONSTANT(CONNECT_APPEND_SOURCE_OBJECT);
}

} // namespace godot
