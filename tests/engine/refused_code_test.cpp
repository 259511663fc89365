// What the engine's own binding layer doesn't compile mustn't compile in an extension here. Nothing in this file runs.

#undef ENGINE_INSIDES

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_set.hpp>
#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#if defined(Math_PI) || defined(Math_TAU) || defined(Math_INF) || defined(Math_NAN)
#	error "The constants are in the namespace Math."
#endif

// Each would clash with a function of its name.
namespace godot::Math {
// A plain enum puts its names straight into the namespace, so a function Math::rand in one of the
// headers would stop the build here. An enum class would keep the names to itself and notice
// nothing.
enum Absent { ease, step_decimals, seed, randomize, rand, randf, randfn, random };
}

using namespace godot;

namespace {

template <typename T, typename Use>
constexpr bool compiles(Use) {
	// The expression stands in the lambda's return type, so one that doesn't compile makes the
	// lambda impossible to call instead of breaking the build. T & keeps the const of the type:
	// const String is tried as a constant.
	return std::is_invocable_v<Use, T &>;
}

// `it` is a value of the type.
#define COMPILES(m_type, ...) compiles<m_type>([](auto &it) -> decltype(void(__VA_ARGS__)) {})
#define REFUSED(m_type, ...) static_assert(!COMPILES(m_type, __VA_ARGS__))
#define ALLOWED(m_type, ...) static_assert(COMPILES(m_type, __VA_ARGS__))
// decay_t takes the reference and const off, since a member can't be named through a reference
// type.
#define LACKS(m_type, m_member) REFUSED(m_type, &std::decay_t<decltype(it)>::m_member)

REFUSED(const String, it + "s");
REFUSED(const String, it + U's');
// "s" + it makes a new String that isn't const, and adding a literal to such a one compiles, as it
// does two lines below.
ALLOWED(const String, "s" + it + "s");
ALLOWED(const String, it + it);
ALLOWED(String, it + "s");
REFUSED(String, it % 1);
ALLOWED(String, it % Variant(1));
REFUSED(StringName, it + "s");
REFUSED(StringName, it == "s");
REFUSED(StringName, it != "s");
REFUSED(StringName, "s" == it);
ALLOWED(StringName, it == StringName("s"));
REFUSED(NodePath, it == "s");
REFUSED(NodePath, it == String());
ALLOWED(NodePath, it == NodePath("s"));
REFUSED(Array, it == PackedStringArray());
ALLOWED(Array, it == Array());
REFUSED(Callable, String(it));
ALLOWED(Callable, String(Variant(it)));

// Here both the node and the argument are const. The same call on a plain Node compiles, so const
// is what is refused.
REFUSED(const Node, it.is_ancestor_of(&it));
REFUSED(const Node, it.get_path_to(&it));
ALLOWED(Node, it.is_ancestor_of(&it));

// clang-format off
REFUSED(Basis, it * Vector3());
REFUSED(Quaternion, it * Vector3());
REFUSED(Transform2D, it * Vector2());
REFUSED(Transform2D, it * Rect2());
REFUSED(Transform3D, it * Vector3());
REFUSED(Transform3D, it * AABB());
ALLOWED(Transform3D, it * it);
// clang-format on

ALLOWED(Variant, &std::decay_t<decltype(it)>::get_type);
LACKS(Variant, is_null);
LACKS(Variant, is_num);
LACKS(Variant, is_string);
LACKS(Variant, is_array);
LACKS(Variant, is_ref_counted);
LACKS(Variant, construct);
LACKS(Variant, identity_compare);
LACKS(Array, reserve);
LACKS(Array, id);
LACKS(Array, is_same_instance);
LACKS(Dictionary, getptr);
LACKS(Dictionary, id);
LACKS(Dictionary, entries);
// resources_test.cpp does call this member; here ENGINE_INSIDES is undefined ahead of the headers.
LACKS(Dictionary, is_same_instance);
LACKS(NodePath, names);
LACKS(NodePath, subnames);
LACKS(RID, is_null);
LACKS(StringName, utf8);
LACKS(StringName, data_unique_pointer);
LACKS(String, is_resource_file);
LACKS(Color, is_same);
LACKS(BitField<MouseButtonMask>, is_empty);
LACKS(BitField<MouseButtonMask>, clear);
LACKS(Callable, callp);
LACKS(Callable, bindp);
LACKS(Signal, emitp);
LACKS(Object, callp);
LACKS(UtilityFunctions, is_instance_valid);

// True if the copy constructor is explicit: T b(a) compiles, T b = a doesn't.
template <typename T>
constexpr bool is_copied_only_when_asked = std::is_copy_constructible_v<T> && !std::is_convertible_v<const T &, T>;

static_assert(is_copied_only_when_asked<LocalVector<int>>);
static_assert(is_copied_only_when_asked<HashMap<int, int>>);
static_assert(is_copied_only_when_asked<HashSet<int>>);
static_assert(is_copied_only_when_asked<List<int>>);

// decltype runs nothing, so no object is made. What is counted comes in a Ref at once, while a
// plain Object comes as a bare pointer.
static_assert(std::is_same_v<decltype(memnew(RefCounted)), Ref<RefCounted>>);
static_assert(std::is_same_v<decltype(memnew(Object)), Object *>);

struct Plain {
	PropertyInfo property;
	Variant values[2];
};
struct WithRule {
	Plain plain;
	std::function<bool(const Object *)> rule;
};
struct Outer {
	String name;
	WithRule inner;
};

static_assert(!FunctionFinder::finds<Plain>());
static_assert(FunctionFinder::finds<std::function<void()>>());
// The search goes into fields of fields: Outer has no function of its own, but inner.rule is one.
static_assert(FunctionFinder::finds<Outer>());

} // namespace
