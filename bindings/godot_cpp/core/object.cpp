/*
 * Pairs each engine object with its C++ wrapper and looks up engine functions by name. For a new
 * object, Owner has the engine construct it and the EngineObject constructor attaches the wrapper.
 * For an object that the engine already has, wrapper_of asks for its binding, and make_wrapper
 * builds one of the nearest known class if there is none. For our own classes announce_new must
 * come just before the constructor, on the same thread.
 */
#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/godot.hpp>

#include <mutex>
#include <unordered_map>
#include <vector>

namespace godot {

// Head of the list that find reads. A constant initializer sets it before any dynamic one runs, so
// the order of source files does not matter.
const EngineClass *EngineClass::first = nullptr;

// The class of ours whose object is being made, from its memory until its first constructor.
static thread_local const char *newly_made = nullptr;

void announce_new(const char *p_class) {
	newly_made = p_class;
}

static void *make_wrapper(void *, void *p_object) {
	StringName name;
	engine.object_get_class_name(p_object, library(), name._native_ptr());
	return EngineClass::find(name)->make_wrapper(p_object);
}
static constexpr GDExtensionInstanceBindingCallbacks for_engine_classes = {
	make_wrapper,
	[](void *, void *, void *wrapper) { delete static_cast<EngineObject *>(wrapper); },
	nullptr,
};
// An object of ours is deleted when the engine asks for that.
static constexpr GDExtensionInstanceBindingCallbacks for_our_classes = { nullptr, nullptr, nullptr };

// The map is built from the list on the first call, so classes linked in later are not found.
const EngineClass *EngineClass::find(const StringName &p_name) {
	// By the names' hashes: an engine value would outlive the engine here.
	static const std::unordered_map<int64_t, const EngineClass *> all = [] {
		std::unordered_map<int64_t, const EngineClass *> by_name;
		for (const EngineClass *known = first; known; known = known->next) {
			by_name[StringName(known->name).hash()] = known;
		}
		return by_name;
	}();
	if (const auto known = all.find(p_name.hash()); known != all.end()) {
		return known->second;
	}
	// A class unknown here is treated as its parent, step by step, until a known one turns up. The
	// search ends only because some ancestor is in the list.
	return find(ClassDBSingleton::get_singleton()->get_parent_class(p_name));
}

EngineObject::Owner::Owner(const char *p_new_of_class) :
		object(engine.classdb_construct_object2(StringName(p_new_of_class)._native_ptr())), is_new(true) {}

EngineObject::EngineObject(const Owner &p_owner) : owner(p_owner.object) {
	// For an existing object the engine is asking through make_wrapper and stores the returned
	// wrapper itself.
	if (!p_owner.is_new) {
		return;
	}
	// The name is taken and cleared at once, or the next object made on this thread would pass for
	// one of our class.
	const char *ours = std::exchange(newly_made, nullptr);
	if (ours) {
		engine.object_set_instance(owner, StringName(ours)._native_ptr(), this);
	}
	// Without this binding a later wrapper_of would build a second wrapper for the same object.
	// The callbacks decide who deletes this one: for engine classes the binding does, for ours it
	// must not.
	engine.object_set_instance_binding(owner, library(), this, ours ? &for_our_classes : &for_engine_classes);
}

// A void pointer is cast without adjustment, so p_object must be the address of the EngineObject
// part.
GDExtensionObjectPtr engine_pointer(const void *p_object) {
	return p_object ? static_cast<const EngineObject *>(p_object)->get_owner_ptr() : nullptr;
}
EngineObject *wrapper_of(GDExtensionObjectPtr p_object) {
	return p_object
			? static_cast<EngineObject *>(engine.object_get_instance_binding(p_object, library(), &for_engine_classes))
			: nullptr;
}

static std::mutex singletons_lock;
static std::vector<GDExtensionObjectPtr> singletons;

// Remembers the singleton so that its wrapper can be released at the end.
EngineObject *singleton_called(const char *p_name) {
	const GDExtensionObjectPtr singleton = engine.global_get_singleton(StringName(p_name)._native_ptr());
	const std::lock_guard<std::mutex> guard(singletons_lock);
	singletons.push_back(singleton);
	return wrapper_of(singleton);
}
// Releases the wrappers, not the singletons. Pointers got from singleton_called are dead
// afterwards.
void let_go_of_singletons() {
	for (const GDExtensionObjectPtr singleton : singletons) {
		engine.object_free_instance_binding(singleton, library());
	}
	singletons.clear();
}

void tell_made(EngineObject *p_object) {
	static_cast<Object *>(p_object)->notification(Object::NOTIFICATION_POSTINITIALIZE);
}
// Only the engine's object is destroyed here. The wrapper goes with it, so deleting it as well
// would free it twice.
void destroy(EngineObject *p_object) {
	engine.object_destroy(p_object->get_owner_ptr());
}

static RefCounted *as_counted(const void *p_object) {
	return static_cast<RefCounted *>(static_cast<EngineObject *>(const_cast<void *>(p_object)));
}
bool hold_counted(const void *p_object) {
	return as_counted(p_object)->init_ref();
}
// unreference is true when the last reference has gone, and only then is the object destroyed.
// Null is ignored.
void let_go_of_counted(const void *p_object) {
	if (p_object && as_counted(p_object)->unreference()) {
		destroy(as_counted(p_object));
	}
}

// An id that the engine no longer knows gives null, which wrapper_of passes on.
Object *ObjectDB::get_instance(uint64_t p_id) {
	return static_cast<Object *>(wrapper_of(engine.object_get_instance_from_id(p_id)));
}

// The signature's number says that the method still is what it was when this was built.
EngineMethod::EngineMethod(const char *p_class, const char *p_name, int64_t p_hash) :
		bind(engine.classdb_get_method_bind(
				StringName(p_class)._native_ptr(), StringName(p_name)._native_ptr(), p_hash)) {
	CRASH_COND_MSG(!bind, vformat("The engine has no method %s.%s as it was built for.", p_class, p_name));
}
// p_object may be null, and the engine then gets a null object.
Variant EngineMethod::call(const void *p_object, const Variant **p_arguments, int p_count) const {
	Variant result;
	GDExtensionCallError error = {};
	engine.object_method_bind_call(bind, engine_pointer(p_object), reinterpret_cast<const void *const *>(p_arguments),
			p_count, result._native_ptr(), &error);
	return result;
}

ValueMethod::ValueMethod(GDExtensionVariantType p_type, const char *p_name, int64_t p_hash) :
		function(engine.variant_get_ptr_builtin_method(p_type, StringName(p_name)._native_ptr(), p_hash)) {
	CRASH_COND_MSG(!function, vformat("The engine has no %s as it was built for.", p_name));
}
UtilityFunction::UtilityFunction(const char *p_name, int64_t p_hash) :
		function(engine.variant_get_ptr_utility_function(StringName(p_name)._native_ptr(), p_hash)) {
	CRASH_COND_MSG(!function, vformat("The engine has no %s as it was built for.", p_name));
}

} // namespace godot
