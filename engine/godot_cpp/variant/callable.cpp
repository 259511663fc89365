/*
 * Carries out calls and signals. A standard Callable and a Signal keep an object id and a name,
 * look the object up at each use and don't keep it alive; a custom Callable passes the work to a
 * counted CallableCustom. bind and unbind wrap a callable in an AdaptedCallable, which rearranges
 * the arguments and calls the one inside, so wrappers nest, and queries about them walk inwards.
 * Calls meet in callp, which reports only through its error argument; call_told turns a failure
 * into a message.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/hashfuncs.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/callable_custom.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/signal.hpp>

#include <core/call_error.hpp>
#include <core/message_queue.hpp>

#include <vector>

namespace godot {

// The default: valid as long as the object exists, whatever the call would do.
bool CallableCustom::is_valid() const {
	return ObjectDB::get_instance(get_object()) != nullptr;
}
// The default says that the count isn't known, which Callable::get_argument_count turns into 0.
int CallableCustom::get_argument_count(bool &r_is_valid) const {
	r_is_valid = false;
	return 0;
}

namespace {

// A callable with some arguments fixed, or with the last ones of each call dropped.
class AdaptedCallable : public CallableCustom {
	// The casts hold because Callable::operator== calls this only when both sides give this very
	// function.
	static bool is_equal(const CallableCustom *p_a, const CallableCustom *p_b) {
		const AdaptedCallable *a = static_cast<const AdaptedCallable *>(p_a);
		const AdaptedCallable *b = static_cast<const AdaptedCallable *>(p_b);
		return a->callable == b->callable && a->dropped == b->dropped && a->bound == b->bound;
	}
	static bool is_less(const CallableCustom *p_a, const CallableCustom *p_b) {
		const AdaptedCallable *a = static_cast<const AdaptedCallable *>(p_a);
		const AdaptedCallable *b = static_cast<const AdaptedCallable *>(p_b);
		return a->callable == b->callable ? a < b : a->callable < b->callable;
	}

public:
	const Callable callable;
	const std::vector<Variant> bound;
	const int dropped;

	// Leaves out the bound and dropped arguments. Equal wrappers still hash alike, and those that
	// differ only in arguments collide and are told apart by is_equal.
	uint32_t hash() const override { return uint32_t(callable.hash()); }
	String get_as_text() const override { return callable.operator String(); }
	CompareEqualFunc get_compare_equal_func() const override { return &is_equal; }
	CompareLessFunc get_compare_less_func() const override { return &is_less; }
	bool is_valid() const override { return callable.is_valid(); }
	ObjectID get_object() const override { return ObjectID(uint64_t(callable.get_object_id())); }
	int get_argument_count(bool &r_is_valid) const override {
		const int64_t count = callable.get_argument_count();
		// The inner callable gives 0 both for no arguments and for an unknown count, so 0 is
		// passed on as unknown.
		r_is_valid = count > 0;
		// With an inner callable that takes 3, binding 1 leaves 2, and dropping 2 takes 3 + 2 = 5.
		// Binding more than it takes gives 0, not a negative count.
		return MAX(int(count) - int(bound.size()), 0) + dropped;
	}

	// Drops the last arguments of the call, then adds the bound ones behind the rest: f.bind(9)
	// called with (1, 2) calls f(1, 2, 9), and f.unbind(1) called with (1, 2) calls f(1).
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override {
		if (p_argcount < dropped) {
			r_call_error.error = GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS;
			r_call_error.expected = dropped;
			return;
		}
		// Few callables take more than this; the rest pays for a list.
		const Variant *few[16];
		std::vector<const Variant *> many;
		const Variant **args = few;
		const int given = p_argcount - dropped;
		const int count = given + int(bound.size());
		if (count > 16) {
			many.resize(size_t(count));
			args = many.data();
		}
		// Only pointers are gathered. Those to bound values point into this object, so it has to
		// outlive the call, which Callable::callp sees to by holding a copy.
		std::copy_n(p_arguments, given, args);
		for (size_t i = 0; i < bound.size(); i++) {
			args[size_t(given) + i] = &bound[i];
		}
		// It may drop the last callable that holds this one.
		const Callable called = callable;
		called.callp(args, count, r_return_value, r_call_error);
	}

	AdaptedCallable(const Callable &p_callable, std::vector<Variant> p_bound, int p_dropped) :
			callable(p_callable), bound(std::move(p_bound)), dropped(p_dropped) {}
};

} // namespace

// After a refusal the callable stays null. An empty name can't be let in, because an empty method
// with a non-zero object is how a custom callable is recognised.
Callable::Callable(Object *p_object, const StringName &p_method) {
	ERR_FAIL_COND_MSG(p_method.is_empty(), "Method argument to Callable constructor must be a non-empty string.");
	ERR_FAIL_NULL_MSG(p_object, "Object argument to Callable constructor must be non-null.");
	method = p_method;
	object = p_object->get_instance_id();
}
// Takes the id as it is: whether such an object exists is found out at the call.
Callable::Callable(ObjectID p_object, const StringName &p_method) {
	ERR_FAIL_COND_MSG(p_method.is_empty(), "Method argument to Callable constructor must be a non-empty string.");
	method = p_method;
	object = p_object;
}
Callable::Callable(CallableCustom *p_custom) {
	ERR_FAIL_NULL(p_custom);
	// Has to be set before hold, which counts only once is_custom is true.
	custom = p_custom;
	hold();
}
void Callable::hold() {
	if (is_custom()) {
		custom->holders.fetch_add(1, std::memory_order_relaxed);
	}
}
// Does nothing for null and standard callables. The holder that takes the count from 1 to 0 frees
// the custom part, so the pointer must not be used after this.
void Callable::release() {
	if (is_custom() && custom->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
		memdelete(custom);
	}
}

// Null for a null pointer and for other kinds of custom callable, so callers can pass get_custom()
// straight in.
static const AdaptedCallable *adapted(const CallableCustom *p_custom) {
	return dynamic_cast<const AdaptedCallable *>(p_custom);
}

bool Callable::is_valid() const {
	if (is_custom()) {
		return custom->is_valid();
	}
	const Object *target = get_object();
	// Asked anew each time: the object may have been freed, or may no longer have the method.
	return target && target->has_method(method);
}
// The cast keeps the bits of an unsigned id, and get_object casts them back.
int64_t Callable::get_object_id() const {
	return is_custom() ? int64_t(custom->get_object()) : int64_t(object);
}
Object *Callable::get_object() const {
	return is_null() ? nullptr : ObjectDB::get_instance(uint64_t(get_object_id()));
}
// Wrappers give the method of the innermost callable. Other custom ones have no method name, so
// the result is empty.
StringName Callable::get_method() const {
	const AdaptedCallable *inner = adapted(get_custom());
	return inner ? inner->callable.get_method() : method;
}
// 0 can also mean that the count is unknown: the object is gone, it lists no such method, or the
// custom callable can't tell.
int64_t Callable::get_argument_count() const {
	if (is_custom()) {
		bool known = false;
		const int count = custom->get_argument_count(known);
		return known ? count : 0;
	}
	const Object *target = get_object();
	const Array methods = target ? Array(target->get_method_list()) : Array();
	for (const Variant &record : methods) {
		const Dictionary described = record;
		if (described.get("name", Variant()) == Variant(String(method))) {
			return Array(described.get("args", Array())).size();
		}
	}
	return 0;
}
// Adds up all nested wrappers: f.bind(1).bind(2, 3) gives 3.
int64_t Callable::get_bound_arguments_count() const {
	const AdaptedCallable *outer = adapted(get_custom());
	return outer ? int64_t(outer->bound.size()) + outer->callable.get_bound_arguments_count() : 0;
}
int64_t Callable::get_unbound_arguments_count() const {
	const AdaptedCallable *outer = adapted(get_custom());
	return outer ? outer->dropped + outer->callable.get_unbound_arguments_count() : 0;
}
Array Callable::get_bound_arguments() const {
	Array all;
	// Goes from the outermost wrapper inwards, which is the order the method receives them in:
	// f.bind(1).bind(2) gives [2, 1] and calls f(2, 1).
	for (const AdaptedCallable *outer = adapted(get_custom()); outer; outer = adapted(outer->callable.get_custom())) {
		for (const Variant &value : outer->bound) {
			all.push_back(value);
		}
	}
	return all;
}
// Steps through the wrappers to the first callable that isn't one. The pointer is to this callable
// or one held inside it, so it is good only while this one lives.
const Callable *Callable::get_base_comparator() const {
	const AdaptedCallable *outer = adapted(get_custom());
	return outer ? outer->callable.get_base_comparator() : this;
}

int64_t Callable::hash() const {
	return is_custom() ? custom->hash() : hash_murmur3_one_64(object, method.hash());
}

void Callable::callp(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
		GDExtensionCallError &r_call_error) const {
	// Cleared first, because AdaptedCallable::call writes the error itself only when there are too
	// few arguments.
	r_call_error = { GDEXTENSION_CALL_OK, 0, 0 };
	if (is_custom()) {
		const Callable kept = *this; // The call may let go of the last other one.
		kept.custom->call(p_arguments, p_argcount, r_return_value, r_call_error);
		return;
	}
	Object *target = get_object();
	// A null callable ends up here too, as get_object gives null for it.
	if (!target) {
		r_call_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
		r_return_value = Variant();
		return;
	}
	r_return_value = target->callp(method, p_arguments, p_argcount, r_call_error);
}
// For callers that have no error argument to look at: a failure is printed with its reason and
// gives null.
Variant Callable::call_told(const Variant **p_arguments, int p_argcount) const {
	Variant result;
	GDExtensionCallError error = {};
	callp(p_arguments, p_argcount, result, error);
	ERR_FAIL_COND_V_MSG(error.error != GDEXTENSION_CALL_OK, Variant(),
			"Error calling method from 'call': " + call_error_text(*this, p_arguments, p_argcount, error) + ".");
	return result;
}
// Leaves the call to the message queue, so there is no result or error to return.
void Callable::call_deferredp(const Variant **p_arguments, int p_argcount) const {
	MessageQueue::get_singleton()->push_callablep(*this, p_arguments, p_argcount);
}

Callable Callable::bindp(const Variant **p_arguments, int p_argcount) const {
	std::vector<Variant> bound;
	for (int i = 0; i < p_argcount; i++) {
		// Copies the values, as the wrapper outlives the caller's pointers.
		bound.push_back(*p_arguments[i]);
	}
	return Callable(memnew(AdaptedCallable(*this, std::move(bound), 0)));
}
Callable Callable::bindv(const Array &p_arguments) const {
	// Nothing to bind, so no wrapper is made and the result equals this callable.
	if (p_arguments.is_empty()) {
		return *this;
	}
	return Callable(memnew(AdaptedCallable(*this, std::vector<Variant>(p_arguments.begin(), p_arguments.end()), 0)));
}
Callable Callable::unbind(int64_t p_argcount) const {
	// 0 is refused as well; after the error the callable comes back unchanged.
	ERR_FAIL_COND_V_MSG(p_argcount <= 0, *this, "Amount of unbind() arguments must be 1 or greater.");
	return Callable(memnew(AdaptedCallable(*this, {}, int(p_argcount))));
}
Variant Callable::callv(const Array &p_arguments) const {
	const Array kept = p_arguments.duplicate(); // The call may change the list.
	std::vector<const Variant *> pointers;
	for (const Variant &value : kept) {
		// The pointers lead into kept, whose block nobody else shares, so they stay good during
		// the call.
		pointers.push_back(&value);
	}
	return call_told(pointers.data(), int(pointers.size()));
}

bool Callable::operator==(const Callable &p_other) const {
	if (!is_custom() || !p_other.is_custom()) {
		// This also settles a mixed pair: a standard callable has a method name and a null one has
		// a zero object, so neither can equal a custom one.
		return method == p_other.method && object == p_other.object;
	}
	// The same compare function on both sides means that it knows both classes and may cast them;
	// otherwise they are unequal without being looked into.
	return custom == p_other.custom ||
			(custom->get_compare_equal_func() == p_other.custom->get_compare_equal_func() &&
					custom->get_compare_equal_func()(custom, p_other.custom));
}
// Callables that aren't custom come first. Custom ones of different kinds are ordered by the
// address of their compare function, through std::less, since a plain < on unrelated pointers
// promises no order.
bool Callable::operator<(const Callable &p_other) const {
	if (is_custom() != p_other.is_custom()) {
		return p_other.is_custom();
	}
	if (!is_custom()) {
		return object == p_other.object ? method < p_other.method : object < p_other.object;
	}
	const CallableCustom::CompareLessFunc less = custom->get_compare_less_func();
	const CallableCustom::CompareLessFunc other = p_other.custom->get_compare_less_func();
	return less == other ? less(custom, p_other.custom) : std::less<CallableCustom::CompareLessFunc>()(less, other);
}

// The class of an object, its script in brackets: "Node(player.gd)".
static String described(Object *p_object) {
	const Variant attached = p_object->get_script();
	Object *script = attached.get_validated_object();
	if (!script) {
		return p_object->get_class();
	}
	const String global_name = script->call("get_global_name");
	const String path = script->get("resource_path");
	// A script without a global name goes by its file name; with neither, only the class is shown.
	const String name = global_name.is_empty() ? path.get_file() : global_name;
	return name.is_empty() ? p_object->get_class() : p_object->get_class() + "(" + name + ")";
}
// A null callable reads "null::null"; a standard one whose object is gone keeps its method name,
// as in "null::run".
Callable::operator String() const {
	if (is_custom()) {
		return custom->get_as_text();
	}
	Object *target = get_object();
	return (target ? described(target) : String("null")) + "::" + (is_null() ? String("null") : String(method));
}

// Compares the whole buffer that holds the method pointer, so bytes that a shorter pointer leaves
// unused must be the same in both.
bool CallableCustomMethodPointerBase::is_equal(const CallableCustom *p_a, const CallableCustom *p_b) {
	const CallableCustomMethodPointerBase *a = static_cast<const CallableCustomMethodPointerBase *>(p_a);
	const CallableCustomMethodPointerBase *b = static_cast<const CallableCustomMethodPointerBase *>(p_b);
	return a->object == b->object && memcmp(a->function, b->function, sizeof(a->function)) == 0;
}
bool CallableCustomMethodPointerBase::is_less(const CallableCustom *p_a, const CallableCustom *p_b) {
	const CallableCustomMethodPointerBase *a = static_cast<const CallableCustomMethodPointerBase *>(p_a);
	const CallableCustomMethodPointerBase *b = static_cast<const CallableCustomMethodPointerBase *>(p_b);
	return a->object == b->object ? memcmp(a->function, b->function, sizeof(a->function)) < 0 : a->object < b->object;
}
// Uses the same object and bytes as is_equal, so equal callables hash alike.
uint32_t CallableCustomMethodPointerBase::hash() const {
	uint32_t hash = hash_murmur3_one_64(object);
	for (const unsigned char byte : function) {
		hash = hash_murmur3_one_32(byte, hash);
	}
	return hash_fmix32(hash);
}
// Text such as "&Node::run" is shown as "Node::run".
String CallableCustomMethodPointerBase::get_as_text() const {
	return String(text).trim_prefix("&");
}

// Keeps the id, not the pointer, so a signal can outlive its object; the methods below then find
// null. With a null object the name is still set.
Signal::Signal(const Object *p_object, const StringName &p_signal) : name(p_signal) {
	ERR_FAIL_NULL_MSG(p_object, "Object argument to Signal constructor must be non-null.");
	object = ObjectID(p_object->get_instance_id());
}
Object *Signal::get_object() const {
	return ObjectDB::get_instance(object);
}
// Returns ERR_UNCONFIGURED when the object is gone, and otherwise whatever the object's own
// connect returns.
int64_t Signal::connect(const Callable &p_callable, int64_t p_flags) {
	Object *source = get_object();
	ERR_FAIL_NULL_V(source, ERR_UNCONFIGURED);
	return source->connect(name, p_callable, uint32_t(p_flags));
}
void Signal::disconnect(const Callable &p_callable) {
	Object *source = get_object();
	ERR_FAIL_NULL(source);
	source->disconnect(name, p_callable);
}
bool Signal::is_connected(const Callable &p_callable) const {
	const Object *source = get_object();
	ERR_FAIL_NULL_V(source, false);
	return source->is_connected(name, p_callable);
}
bool Signal::has_connections() const {
	const Object *source = get_object();
	ERR_FAIL_NULL_V(source, false);
	return source->has_connections(name);
}
// A missing object gives an empty list without an error, unlike the other queries here.
Array Signal::get_connections() const {
	const Object *source = get_object();
	return source ? Array(source->get_signal_connection_list(name)) : Array();
}
Error Signal::emitp(const Variant **p_arguments, int p_argcount) const {
	Object *source = get_object();
	ERR_FAIL_NULL_V(source, ERR_INVALID_DATA);
	return source->emit_signalp(name, p_arguments, p_argcount);
}
Signal::operator String() const {
	Object *source = get_object();
	return (source ? described(source) : String("null")) + "::[signal]" + String(name);
}

} // namespace godot
