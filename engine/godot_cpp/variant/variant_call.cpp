/*
 * Finds and runs methods by name on values, and builds values from arguments. Templates take the
 * argument and return types from a function pointer and turn it into a plain function that works
 * on Variants. The add_ functions put these into one table for each type, filled when find_method
 * first runs. callp hands objects their own calls, and for the rest looks up the method, checks
 * the arguments, fills in defaults and calls. construct first tries a default or a conversion and
 * then the constructors in a table of their own.
 */
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/variant.hpp>
#include <godot_cpp/variant/variant_type_of.hpp>

#include <core/variant_internal.hpp>

#include <functional>
#include <utility>
#include <vector>

// What can be called by name on a value that is no object, and how values are made of others.

namespace godot {

namespace {

// Gets as many arguments as the method has types, with defaults already filled in. callp sees to
// the number and the types beforehand, as nothing is checked any more here.
typedef void (*Caller)(Variant &r_self, const Variant **p_args, Variant &r_ret);

// Has either call with types and defaults or call_with_any, and callp looks for the latter first.
// The length of types is the greatest number of arguments.
struct Method {
	Caller call;
	// What the arguments have to be; nil takes anything.
	std::vector<Variant::Type> types;
	// They belong to the last arguments. With three types and two defaults, one argument is needed
	// and defaults[0] is for the second.
	std::vector<Variant> defaults;
	// Gets the arguments as they come instead.
	void (*call_with_any)(Variant &r_self, const Variant **p_args, int p_argcount, Variant &r_ret,
			GDExtensionCallError &r_error) = nullptr;
};

typedef HashMap<StringName, Method> Methods;

// Turns one Variant into what a parameter takes. References and const are stripped from P first,
// so a const String & gets a String made for the call, which lives until the call is over.
template <typename P>
decltype(auto) argument(const Variant &p_value) {
	using Plain = std::decay_t<P>;
	if constexpr (std::is_same_v<Plain, Variant>) {
		// Returned as a reference, so that the Variant is handed on without a copy.
		return (p_value);
	} else if constexpr (std::is_enum_v<Plain>) {
		// An enum is carried in a Variant as an int, so it takes the way over int64_t here and
		// back again in returned.
		return Plain(int64_t(p_value));
	} else {
		return Plain(p_value);
	}
}

template <typename R>
Variant returned(R p_value) {
	if constexpr (std::is_enum_v<R>) {
		return int64_t(p_value);
	} else {
		return p_value;
	}
}

template <typename Class, auto F, typename R, typename... P, size_t... I>
void call_function(Variant &r_self, const Variant **p_args, Variant &r_ret, std::index_sequence<I...>) {
	Class &self = r_self.raw<Class>();
	// std::invoke takes a member pointer with self as its object or a free function with self as
	// its first argument, so both kinds of F share this line.
	const auto invoke = [&]() -> R { return std::invoke(F, self, argument<P>(*p_args[I])...); };
	if constexpr (std::is_void_v<R>) {
		invoke();
		r_ret = Variant();
	} else {
		r_ret = returned<R>(invoke());
	}
}

// F and the types are template arguments and not captured, so the lambda can be a plain Caller.
template <typename Class, auto F, typename R, typename... P>
Method described() {
	return { [](Variant &r_self, const Variant **p_args, Variant &r_ret) {
				call_function<Class, F, R, P...>(r_self, p_args, r_ret, std::index_sequence_for<P...>());
			},
		{ variant_type_of<P>()... }, {} };
}

// A pointer to a member, or to a function that takes the value first.
template <typename Class, auto F>
struct Binder;
// The signature is taken apart by matching, once for each form: a member, a const member and a
// free function. T stands apart from Class so that a member inherited from a base matches as well.
template <typename Class, typename T, typename R, typename... P, R (T::*F)(P...)>
struct Binder<Class, F> {
	static Method method() { return described<Class, F, R, P...>(); }
};
template <typename Class, typename T, typename R, typename... P, R (T::*F)(P...) const>
struct Binder<Class, F> {
	static Method method() { return described<Class, F, R, P...>(); }
};
// The first parameter is the value itself and is not in P, so it isn't among the arguments of the
// call. basis_rotated therefore takes two, an axis and an angle.
template <typename Class, typename R, typename... P, R (*F)(const Class &, P...)>
struct Binder<Class, F> {
	static Method method() { return described<Class, F, R, P...>(); }
};

// F has to name one function. With overloads the compiler couldn't choose, so such methods go
// through a small function such as basis_rotated.
template <typename Class, auto F>
void add(Methods &r_methods, const char *p_name, std::vector<Variant> p_defaults = {}) {
	Method method = Binder<Class, F>::method();
	method.defaults = std::move(p_defaults);
	r_methods.insert(p_name, method);
}

// Needs a type Class and a table methods in scope, which is why the functions below use these
// names. What follows the name becomes the defaults: METHOD(substr, -1) makes only the last
// argument optional.
#define METHOD(m_name, ...) add<Class, &Class::m_name>(methods, #m_name, { __VA_ARGS__ });

// What has overloads, or another name for scripts.
int64_t string_hash(const String &p_text) {
	return p_text.hash();
}
PackedByteArray string_to_utf8(const String &p_text) {
	return p_text.to_utf8_buffer();
}
Basis basis_rotated(const Basis &p_basis, const Vector3 &p_axis, real_t p_angle) {
	return p_basis.rotated(p_axis, p_angle);
}
Variant callable_object(const Callable &p_callable) {
	return p_callable.get_object();
}
Variant signal_object(const Signal &p_signal) {
	return p_signal.get_object();
}

void add_string(Methods &methods) {
	using Class = String;
	add<String, string_hash>(methods, "hash");
	add<String, string_to_utf8>(methods, "to_utf8_buffer");
	METHOD(length)
	METHOD(is_empty)
	METHOD(unicode_at)
	METHOD(casecmp_to)
	METHOD(nocasecmp_to)
	METHOD(naturalcasecmp_to)
	METHOD(naturalnocasecmp_to)
	METHOD(filecasecmp_to)
	METHOD(filenocasecmp_to)
	METHOD(substr, -1)
	METHOD(get_slice)
	METHOD(get_slicec)
	METHOD(get_slice_count)
	METHOD(find, 0)
	METHOD(findn, 0)
	METHOD(rfind, -1)
	METHOD(rfindn, -1)
	METHOD(count, 0, 0)
	METHOD(countn, 0, 0)
	METHOD(contains)
	METHOD(containsn)
	METHOD(match)
	METHOD(matchn)
	METHOD(begins_with)
	METHOD(ends_with)
	METHOD(is_subsequence_of)
	METHOD(is_subsequence_ofn)
	METHOD(bigrams)
	METHOD(similarity)
	METHOD(format, "{_}")
	METHOD(replace)
	METHOD(replacen)
	METHOD(replace_char)
	METHOD(replace_chars)
	METHOD(remove_char)
	METHOD(remove_chars)
	METHOD(repeat)
	METHOD(reverse)
	METHOD(insert)
	METHOD(erase, 1)
	METHOD(capitalize)
	METHOD(to_camel_case)
	METHOD(to_pascal_case)
	METHOD(to_snake_case)
	METHOD(to_kebab_case)
	METHOD(split, "", true, 0)
	METHOD(rsplit, "", true, 0)
	METHOD(split_floats, true)
	METHOD(join)
	METHOD(to_upper)
	METHOD(to_lower)
	METHOD(left)
	METHOD(right)
	METHOD(strip_edges, true, true)
	METHOD(strip_escapes)
	METHOD(lstrip)
	METHOD(rstrip)
	METHOD(trim_prefix)
	METHOD(trim_suffix)
	METHOD(lpad, " ")
	METHOD(rpad, " ")
	METHOD(pad_decimals)
	METHOD(pad_zeros)
	METHOD(indent)
	METHOD(get_extension)
	METHOD(get_basename)
	METHOD(get_base_dir)
	METHOD(get_file)
	METHOD(path_join)
	METHOD(simplify_path)
	METHOD(is_absolute_path)
	METHOD(is_relative_path)
	METHOD(validate_node_name)
	METHOD(validate_filename)
	METHOD(c_escape)
	METHOD(c_unescape)
	METHOD(json_escape)
	METHOD(is_valid_ascii_identifier)
	METHOD(is_valid_unicode_identifier)
	METHOD(is_valid_identifier)
	METHOD(is_valid_int)
	METHOD(is_valid_float)
	METHOD(is_valid_hex_number, false)
	METHOD(is_valid_html_color)
	METHOD(is_valid_filename)
	METHOD(to_int)
	METHOD(to_float)
	METHOD(hex_to_int)
	METHOD(bin_to_int)
	METHOD(to_ascii_buffer)
}

// Shared by the vectors of two, three and four numbers, whole or not.
template <typename Class>
void add_any_vector(Methods &methods) {
	METHOD(min_axis_index)
	METHOD(max_axis_index)
	METHOD(length)
	METHOD(length_squared)
	METHOD(distance_to)
	METHOD(distance_squared_to)
	METHOD(min)
	METHOD(max)
	METHOD(abs)
	METHOD(sign)
	METHOD(clamp)
	METHOD(snapped)
}
template <typename Class>
void add_whole_vector(Methods &methods) {
	add_any_vector<Class>(methods);
	METHOD(mini)
	METHOD(maxi)
	METHOD(clampi)
	METHOD(snappedi)
}
template <typename Class>
void add_real_vector(Methods &methods) {
	add_any_vector<Class>(methods);
	METHOD(minf)
	METHOD(maxf)
	METHOD(clampf)
	METHOD(snappedf)
	METHOD(normalized)
	METHOD(is_normalized)
	METHOD(direction_to)
	METHOD(dot)
	METHOD(floor)
	METHOD(ceil)
	METHOD(round)
	METHOD(lerp)
	METHOD(cubic_interpolate)
	METHOD(cubic_interpolate_in_time)
	METHOD(posmod)
	METHOD(posmodv)
	METHOD(is_equal_approx)
	METHOD(is_zero_approx)
	METHOD(is_finite)
}
// For Vector2 and Vector3; Vector4 is given add_real_vector alone. Each of these templates calls
// the more general one, so a method listed in add_any_vector reaches every vector.
template <typename Class>
void add_direction(Methods &methods) {
	add_real_vector<Class>(methods);
	METHOD(limit_length, 1.0)
	METHOD(angle_to)
	METHOD(cross)
	METHOD(project)
	METHOD(slerp)
	METHOD(bezier_interpolate)
	METHOD(bezier_derivative)
	METHOD(move_toward)
	METHOD(rotated)
	METHOD(slide)
	METHOD(bounce)
	METHOD(reflect)
}
void add_vector2(Methods &methods) {
	using Class = Vector2;
	add_direction<Class>(methods);
	METHOD(angle)
	METHOD(angle_to_point)
	METHOD(orthogonal)
	METHOD(aspect)
}
void add_vector3(Methods &methods) {
	using Class = Vector3;
	add_direction<Class>(methods);
	METHOD(signed_angle_to)
	METHOD(inverse)
	METHOD(outer)
	METHOD(octahedron_encode)
}

template <typename Class>
void add_any_rect(Methods &methods) {
	METHOD(get_center)
	METHOD(get_area)
	METHOD(has_area)
	METHOD(has_point)
	METHOD(encloses)
	METHOD(intersection)
	METHOD(merge)
	METHOD(expand)
	METHOD(grow)
	METHOD(grow_side)
	METHOD(grow_individual)
	METHOD(abs)
}
void add_rect2(Methods &methods) {
	using Class = Rect2;
	add_any_rect<Class>(methods);
	// intersects differs between the two rectangles, with an optional flag in Rect2 and without
	// one in Rect2i, so each lists it for itself.
	METHOD(intersects, false)
	METHOD(is_equal_approx)
	METHOD(is_finite)
	METHOD(get_support)
}
void add_rect2i(Methods &methods) {
	using Class = Rect2i;
	add_any_rect<Class>(methods);
	METHOD(intersects)
}
void add_aabb(Methods &methods) {
	using Class = AABB;
	// The forms with _bind stand in the table under the plain names, so a caller by name needn't
	// know of them.
	add<Class, &AABB::intersects_segment_bind>(methods, "intersects_segment");
	add<Class, &AABB::intersects_ray_bind>(methods, "intersects_ray");
	METHOD(get_center)
	METHOD(get_volume)
	METHOD(has_volume)
	METHOD(has_surface)
	METHOD(has_point)
	METHOD(is_equal_approx)
	METHOD(is_finite)
	METHOD(intersects)
	METHOD(encloses)
	METHOD(intersects_plane)
	METHOD(intersection)
	METHOD(merge)
	METHOD(expand)
	METHOD(grow)
	METHOD(get_support)
	METHOD(get_longest_axis)
	METHOD(get_longest_axis_index)
	METHOD(get_longest_axis_size)
	METHOD(get_shortest_axis)
	METHOD(get_shortest_axis_index)
	METHOD(get_shortest_axis_size)
	METHOD(get_endpoint)
	METHOD(abs)
}
void add_plane(Methods &methods) {
	using Class = Plane;
	add<Class, &Plane::intersect_3_bind>(methods, "intersect_3");
	add<Class, &Plane::intersects_ray_bind>(methods, "intersects_ray");
	add<Class, &Plane::intersects_segment_bind>(methods, "intersects_segment");
	METHOD(normalized)
	METHOD(get_center)
	METHOD(is_equal_approx)
	METHOD(is_finite)
	METHOD(is_point_over)
	METHOD(distance_to)
	METHOD(has_point, CMP_EPSILON)
	METHOD(project)
}
void add_quaternion(Methods &methods) {
	using Class = Quaternion;
	METHOD(length)
	METHOD(length_squared)
	METHOD(normalized)
	METHOD(is_normalized)
	METHOD(is_equal_approx)
	METHOD(is_finite)
	METHOD(inverse)
	METHOD(log)
	METHOD(exp)
	METHOD(angle_to)
	METHOD(dot)
	METHOD(slerp)
	METHOD(slerpni)
	METHOD(spherical_cubic_interpolate)
	METHOD(get_euler, EULER_ORDER_YXZ)
	METHOD(get_axis)
	METHOD(get_angle)
}
void add_basis(Methods &methods) {
	using Class = Basis;
	add<Class, basis_rotated>(methods, "rotated");
	METHOD(inverse)
	METHOD(transposed)
	METHOD(orthonormalized)
	METHOD(determinant)
	METHOD(scaled)
	METHOD(scaled_local)
	METHOD(get_scale)
	METHOD(get_euler, EULER_ORDER_YXZ)
	METHOD(slerp)
	METHOD(is_conformal)
	METHOD(is_equal_approx)
	METHOD(is_finite)
	METHOD(get_rotation_quaternion)
}
template <typename Class>
void add_any_transform(Methods &methods) {
	METHOD(inverse)
	METHOD(affine_inverse)
	METHOD(orthonormalized)
	METHOD(rotated)
	METHOD(rotated_local)
	METHOD(scaled)
	METHOD(scaled_local)
	METHOD(translated)
	METHOD(translated_local)
	METHOD(interpolate_with)
	METHOD(is_equal_approx)
	METHOD(is_finite)
}
void add_transform2d(Methods &methods) {
	using Class = Transform2D;
	add_any_transform<Class>(methods);
	METHOD(get_rotation)
	METHOD(get_origin)
	METHOD(get_scale)
	METHOD(get_skew)
	METHOD(determinant)
	METHOD(basis_xform)
	METHOD(basis_xform_inv)
	METHOD(is_conformal)
	METHOD(looking_at, Vector2())
}
void add_transform3d(Methods &methods) {
	using Class = Transform3D;
	add_any_transform<Class>(methods);
	// The target has to be given, while the up direction, Y by default, and the last flag may be
	// left out.
	METHOD(looking_at, Vector3(0, 1, 0), false)
}
void add_color(Methods &methods) {
	using Class = Color;
	METHOD(to_argb32)
	METHOD(to_abgr32)
	METHOD(to_rgba32)
	METHOD(to_argb64)
	METHOD(to_abgr64)
	METHOD(to_rgba64)
	METHOD(to_html, true)
	METHOD(clamp, Color(0, 0, 0, 0), Color(1, 1, 1, 1))
	METHOD(inverted)
	METHOD(lerp)
	METHOD(lightened)
	METHOD(darkened)
	METHOD(blend)
	METHOD(get_luminance)
	METHOD(srgb_to_linear)
	METHOD(linear_to_srgb)
	METHOD(is_equal_approx)
}
void add_node_path(Methods &methods) {
	using Class = NodePath;
	// The end of slice defaults to the largest 32-bit int, which stands for as far as there is
	// anything, so slice(1) drops only the first name.
	METHOD(is_absolute)
	METHOD(is_empty)
	METHOD(get_name_count)
	METHOD(get_name)
	METHOD(get_subname_count)
	METHOD(get_subname)
	METHOD(get_concatenated_names)
	METHOD(get_concatenated_subnames)
	METHOD(slice, 2147483647)
	METHOD(get_as_property_path)
	METHOD(hash)
}
void add_rid(Methods &methods) {
	using Class = RID;
	METHOD(is_valid)
	METHOD(get_id)
}

void add_callable(Methods &methods) {
	using Class = Callable;
	add<Class, callable_object>(methods, "get_object");
	METHOD(callv)
	METHOD(is_null)
	METHOD(is_custom)
	METHOD(is_standard)
	METHOD(is_valid)
	METHOD(get_object_id)
	METHOD(get_method)
	METHOD(get_argument_count)
	METHOD(get_bound_arguments_count)
	METHOD(get_bound_arguments)
	METHOD(get_unbound_arguments_count)
	METHOD(hash)
	METHOD(bindv)
	METHOD(unbind)
	const auto add_any = [&](const char *p_name, auto p_call) {
		// Types and call stay empty, so such an entry works only because callp turns to
		// call_with_any before it counts the arguments.
		Method method = {};
		method.call_with_any = p_call;
		methods.insert(p_name, method);
	};
	add_any("call",
			[](Variant &r_self, const Variant **p_args, int p_argcount, Variant &r_ret, GDExtensionCallError &r_error) {
				r_self.raw<Callable>().callp(p_args, p_argcount, r_ret, r_error);
			});
	add_any("call_deferred",
			[](Variant &r_self, const Variant **p_args, int p_argcount, Variant &r_ret, GDExtensionCallError &r_error) {
				r_self.raw<Callable>().call_deferredp(p_args, p_argcount);
			});
	add_any("bind",
			[](Variant &r_self, const Variant **p_args, int p_argcount, Variant &r_ret, GDExtensionCallError &r_error) {
				r_ret = r_self.raw<Callable>().bindp(p_args, p_argcount);
			});
}
void add_signal(Methods &methods) {
	using Class = Signal;
	add<Class, signal_object>(methods, "get_object");
	METHOD(is_null)
	METHOD(get_object_id)
	METHOD(get_name)
	METHOD(connect, 0)
	METHOD(disconnect)
	METHOD(is_connected)
	METHOD(get_connections)
	METHOD(has_connections)
	Method emit = {};
	// The number of arguments depends on the single signal and not on the type, so emit can't have
	// a fixed list of types.
	emit.call_with_any = [](Variant &r_self, const Variant **p_args, int p_argcount, Variant &r_ret,
								 GDExtensionCallError &r_error) { r_self.raw<Signal>().emitp(p_args, p_argcount); };
	methods.insert("emit", emit);
}

void add_dictionary(Methods &methods) {
	using Class = Dictionary;
	METHOD(size)
	METHOD(is_empty)
	METHOD(clear)
	METHOD(assign)
	METHOD(sort)
	METHOD(merge, false)
	METHOD(merged, false)
	METHOD(has)
	METHOD(has_all)
	METHOD(find_key)
	METHOD(erase)
	METHOD(hash)
	METHOD(keys)
	METHOD(values)
	METHOD(duplicate, false)
	METHOD(get, Variant())
	METHOD(get_or_add, Variant())
	METHOD(set)
	METHOD(is_typed)
	METHOD(is_typed_key)
	METHOD(is_typed_value)
	METHOD(is_same_typed)
	METHOD(is_same_typed_key)
	METHOD(is_same_typed_value)
	METHOD(get_typed_key_builtin)
	METHOD(get_typed_value_builtin)
	METHOD(get_typed_key_class_name)
	METHOD(get_typed_value_class_name)
	METHOD(get_typed_key_script)
	METHOD(get_typed_value_script)
	METHOD(make_read_only)
	METHOD(is_read_only)
}

template <typename Class>
void add_any_array(Methods &methods) {
	// What Array and the packed arrays have in common. Each name has to stand for one function
	// without overloads in every one of these classes, or the template doesn't compile.
	METHOD(size)
	METHOD(is_empty)
	METHOD(clear)
	METHOD(get)
	METHOD(set)
	METHOD(push_back)
	METHOD(append)
	METHOD(append_array)
	METHOD(insert)
	METHOD(remove_at)
	METHOD(erase)
	METHOD(resize)
	METHOD(fill)
	METHOD(find, 0)
	METHOD(rfind, -1)
	METHOD(count)
	METHOD(has)
	METHOD(bsearch, true)
	METHOD(reverse)
	METHOD(sort)
}
template <typename Class>
void add_packed_array(Methods &methods) {
	add_any_array<Class>(methods);
	// duplicate takes no argument here, as packed items hold nothing deeper, whereas Array lists
	// its own with a flag for a deep copy.
	METHOD(slice, 2147483647)
	METHOD(duplicate)
}
void add_byte_array(Methods &methods) {
	using Class = PackedByteArray;
	add_packed_array<Class>(methods);
	METHOD(get_string_from_ascii)
	METHOD(get_string_from_utf8)
	METHOD(hex_encode)
}
void add_array(Methods &methods) {
	using Class = Array;
	add_any_array<Class>(methods);
	METHOD(assign)
	METHOD(hash)
	METHOD(push_front)
	METHOD(front)
	METHOD(back)
	METHOD(pick_random)
	METHOD(pop_back)
	METHOD(pop_front)
	METHOD(pop_at)
	METHOD(find_custom, 0)
	METHOD(rfind_custom, -1)
	METHOD(sort_custom)
	METHOD(shuffle)
	METHOD(bsearch_custom, true)
	METHOD(duplicate, false)
	METHOD(slice, 2147483647, 1, false)
	METHOD(filter)
	METHOD(map)
	METHOD(reduce, Variant())
	METHOD(any)
	METHOD(all)
	METHOD(max)
	METHOD(min)
	METHOD(is_typed)
	METHOD(is_same_typed)
	METHOD(get_typed_builtin)
	METHOD(get_typed_class_name)
	METHOD(get_typed_script)
	METHOD(make_read_only)
	METHOD(is_read_only)
}

#undef METHOD

// Gives null for an unknown name and for types whose table stays empty, such as INT or PROJECTION.
// The tables are made together at the first call and then left alone, so the pointer stays good.
const Method *find_method(Variant::Type p_type, const StringName &p_name) {
	static const std::vector<Methods> tables = [] {
		std::vector<Methods> made(Variant::VARIANT_MAX);
		add_string(made[Variant::STRING]);
		add_vector2(made[Variant::VECTOR2]);
		add_whole_vector<Vector2i>(made[Variant::VECTOR2I]);
		add_vector3(made[Variant::VECTOR3]);
		add_whole_vector<Vector3i>(made[Variant::VECTOR3I]);
		add_real_vector<Vector4>(made[Variant::VECTOR4]);
		add_whole_vector<Vector4i>(made[Variant::VECTOR4I]);
		add_rect2(made[Variant::RECT2]);
		add_rect2i(made[Variant::RECT2I]);
		add_aabb(made[Variant::AABB]);
		add_plane(made[Variant::PLANE]);
		add_quaternion(made[Variant::QUATERNION]);
		add_basis(made[Variant::BASIS]);
		add_transform2d(made[Variant::TRANSFORM2D]);
		add_transform3d(made[Variant::TRANSFORM3D]);
		add_color(made[Variant::COLOR]);
		add_node_path(made[Variant::NODE_PATH]);
		add_rid(made[Variant::RID]);
		add_callable(made[Variant::CALLABLE]);
		add_signal(made[Variant::SIGNAL]);
		add_dictionary(made[Variant::DICTIONARY]);
		add_array(made[Variant::ARRAY]);
		add_byte_array(made[Variant::PACKED_BYTE_ARRAY]);
		add_packed_array<PackedInt32Array>(made[Variant::PACKED_INT32_ARRAY]);
		add_packed_array<PackedInt64Array>(made[Variant::PACKED_INT64_ARRAY]);
		add_packed_array<PackedFloat32Array>(made[Variant::PACKED_FLOAT32_ARRAY]);
		add_packed_array<PackedFloat64Array>(made[Variant::PACKED_FLOAT64_ARRAY]);
		add_packed_array<PackedStringArray>(made[Variant::PACKED_STRING_ARRAY]);
		add_packed_array<PackedVector2Array>(made[Variant::PACKED_VECTOR2_ARRAY]);
		add_packed_array<PackedVector3Array>(made[Variant::PACKED_VECTOR3_ARRAY]);
		add_packed_array<PackedColorArray>(made[Variant::PACKED_COLOR_ARRAY]);
		add_packed_array<PackedVector4Array>(made[Variant::PACKED_VECTOR4_ARRAY]);
		return made;
	}();
	return tables[p_type].getptr(p_name);
}

} // namespace

bool Variant::has_builtin_method(Type p_type, const StringName &p_method) {
	// A StringName has no methods of its own in the tables and borrows those of String. callp does
	// likewise, and the two have to agree.
	return find_method(p_type == STRING_NAME ? STRING : p_type, p_method) != nullptr;
}
bool Variant::has_method(const StringName &p_method) const {
	if (type == OBJECT) {
		const Object *object = get_validated_object();
		return object && object->has_method(p_method);
	}
	return has_builtin_method(type, p_method);
}

void Variant::callp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_ret,
		GDExtensionCallError &r_error) {
	r_error = { GDEXTENSION_CALL_OK, 0, 0 };
	// NIL has no object either, so a call on nil is answered as one on a null object and not as an
	// unknown method.
	if (type == OBJECT || type == NIL) {
		Object *object = get_validated_object();
		if (!object) {
			r_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
			return;
		}
		r_ret = object->callp(p_method, p_args, p_argcount, r_error);
		return;
	}
	if (type == STRING_NAME) {
		// The call goes to a String made for the purpose, whose type is STRING, so this happens
		// once. The StringName itself isn't changed by it.
		Variant text = String(*this);
		text.callp(p_method, p_args, p_argcount, r_ret, r_error);
		return;
	}
	const Method *method = find_method(type, p_method);
	if (!method) {
		r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return;
	}
	// Has to come before the count, as these methods list no types and any argument would be one
	// too many.
	if (method->call_with_any) {
		method->call_with_any(*this, p_args, p_argcount, r_ret, r_error);
		return;
	}
	const int most = int(method->types.size());
	const int least = most - int(method->defaults.size());
	if (p_argcount > most || p_argcount < least) {
		r_error.error = p_argcount > most ? GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS
										  : GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS;
		r_error.expected = p_argcount > most ? most : least;
		return;
	}
	// Holds pointers and copies no values. No method in the tables may have more than eight
	// arguments, as the loop below goes up to most without looking.
	const Variant *args[8] = {};
	for (int i = 0; i < most; i++) {
		// i - least can't be negative, for an argument left out lies at or beyond p_argcount,
		// which is no smaller than least. With most 3, least 1 and one argument given, the second
		// and third take defaults[0] and defaults[1].
		args[i] = i < p_argcount ? p_args[i] : &method->defaults[size_t(i - least)];
		const Type wanted = method->types[size_t(i)];
		// Defaults aren't checked, as they come from the tables above. The first argument that
		// doesn't fit ends the call before the method is run, with its place and the wanted type
		// in r_error.
		if (i < p_argcount && !can_convert_strict(args[i]->get_type(), wanted)) {
			r_error = { GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, int32_t(wanted) };
			return;
		}
	}
	method->call(*this, args, r_ret);
}

namespace {

// Unlike a method it has no defaults: the number of arguments must match exactly, and each way of
// making a value is an entry of its own.
struct Constructor {
	std::vector<Variant::Type> types;
	Variant (*make)(const Variant **p_args);
};

template <typename Class, typename... P, size_t... I>
Variant made(const Variant **p_args, std::index_sequence<I...>) {
	return Class(argument<P>(*p_args[I])...);
}
template <typename Class, typename... P>
Constructor constructor() {
	return { { variant_type_of<P>()... },
		[](const Variant **p_args) { return made<Class, P...>(p_args, std::index_sequence_for<P...>()); } };
}

const std::vector<Constructor> &constructors_of(Variant::Type p_type) {
	// A type that isn't listed can still be made by construct from nothing or from one value that
	// converts. Where several entries fit, the first one wins, so their order counts.
	static const std::vector<std::vector<Constructor>> tables = [] {
		std::vector<std::vector<Constructor>> all(Variant::VARIANT_MAX);
		typedef real_t R;
		typedef int32_t I;
		all[Variant::VECTOR2] = { constructor<Vector2, R, R>() };
		all[Variant::VECTOR2I] = { constructor<Vector2i, I, I>() };
		all[Variant::VECTOR3] = { constructor<Vector3, R, R, R>() };
		all[Variant::VECTOR3I] = { constructor<Vector3i, I, I, I>() };
		all[Variant::VECTOR4] = { constructor<Vector4, R, R, R, R>() };
		all[Variant::VECTOR4I] = { constructor<Vector4i, I, I, I, I>() };
		all[Variant::RECT2] = { constructor<Rect2, Vector2, Vector2>(), constructor<Rect2, R, R, R, R>() };
		all[Variant::RECT2I] = { constructor<Rect2i, Vector2i, Vector2i>(), constructor<Rect2i, I, I, I, I>() };
		all[Variant::TRANSFORM2D] = { constructor<Transform2D, R, Vector2>(),
			constructor<Transform2D, R, Vector2, R, Vector2>(), constructor<Transform2D, Vector2, Vector2, Vector2>() };
		all[Variant::PLANE] = { constructor<Plane, Vector3>(), constructor<Plane, Vector3, R>(),
			constructor<Plane, Vector3, Vector3>(), constructor<Plane, Vector3, Vector3, Vector3>(),
			constructor<Plane, R, R, R, R>() };
		all[Variant::QUATERNION] = { constructor<Quaternion, Vector3, R>(), constructor<Quaternion, Vector3, Vector3>(),
			constructor<Quaternion, R, R, R, R>() };
		all[Variant::AABB] = { constructor<AABB, Vector3, Vector3>() };
		all[Variant::BASIS] = { constructor<Basis, Vector3, R>(), constructor<Basis, Vector3, Vector3, Vector3>() };
		all[Variant::TRANSFORM3D] = { constructor<Transform3D, Basis, Vector3>(),
			constructor<Transform3D, Vector3, Vector3, Vector3, Vector3>() };
		all[Variant::PROJECTION] = { constructor<Projection, Vector4, Vector4, Vector4, Vector4>() };
		all[Variant::COLOR] = { constructor<Color, Color, float>(), constructor<Color, String, float>(),
			constructor<Color, float, float, float>(), constructor<Color, float, float, float, float>() };
		// For typed containers: the source, then type, class name and script of the items. A
		// Dictionary takes these three twice, for its keys and for its values.
		all[Variant::ARRAY] = { constructor<Array, Array, int64_t, StringName, Variant>() };
		all[Variant::DICTIONARY] = {
			constructor<Dictionary, Dictionary, int64_t, StringName, Variant, int64_t, StringName, Variant>()
		};
		// The cast uses Variant::operator Object *, which crashes at a freed object rather than
		// put a dangling pointer into the Callable. A null object is let through.
		all[Variant::CALLABLE] = { { { Variant::OBJECT, Variant::STRING_NAME },
				[](const Variant **p_args) -> Variant { return Callable((Object *)*p_args[0], *p_args[1]); } } };
		all[Variant::SIGNAL] = { { { Variant::OBJECT, Variant::STRING_NAME },
				[](const Variant **p_args) -> Variant { return Signal((Object *)*p_args[0], *p_args[1]); } } };
		return all;
	}();
	return tables[p_type];
}

} // namespace

void Variant::construct(
		Type p_type, Variant &r_value, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) {
	r_error = { GDEXTENSION_CALL_OK, 0, 0 };
	// A value may well be turned into a text or a truth, but none is made from it.
	const Type from = p_argcount == 1 ? p_args[0]->get_type() : NIL;
	// The tags are compared by their order: those after FLOAT can't become a bool here, even where
	// can_convert allows it. A text is made only from the three kinds of text, so an int given for
	// STRING ends as an invalid method.
	const bool is_refused = p_type == STRING ? from != STRING && from != STRING_NAME && from != NODE_PATH
											 : p_type == BOOL && from > FLOAT;
	// Without arguments from is NIL and is_refused may be true, but the count is tested first and
	// the default is made.
	if (p_argcount == 0 || (p_argcount == 1 && !is_refused && can_convert(from, p_type))) {
		const Variant source = p_argcount ? *p_args[0] : Variant();
		switch (p_type) {
#define CONVERT(m_type, m_class)                                                                                       \
	case m_type:                                                                                                       \
		r_value = p_argcount ? m_class(source) : m_class();                                                            \
		return;
			EACH_VARIANT_TYPE(CONVERT)
#undef CONVERT
			case OBJECT:
				// Anything else that came this far gives a null that still has the type OBJECT,
				// not a nil.
				r_value = source.get_type() == OBJECT ? source : Variant((Object *)nullptr);
				return;
			default:
				r_value = Variant();
				return;
		}
	}
	// An entry with another count leaves this as it is, so it is the answer when no entry takes
	// that many arguments.
	r_error = { GDEXTENSION_CALL_ERROR_INVALID_METHOD, 0, 0 };
	for (const Constructor &constructor : constructors_of(p_type)) {
		bool fits = int(constructor.types.size()) == p_argcount;
		for (int i = 0; fits && i < p_argcount; i++) {
			const Type wanted = constructor.types[size_t(i)];
			fits = can_convert_strict(p_args[i]->get_type(), wanted);
			if (!fits) {
				// Kept while the search goes on, so if nothing fits, the report is about the last
				// entry with the right count. Rect2 with an int and a text fails at argument 0,
				// where its entry of two wants a VECTOR2; the entry of four is passed over by its
				// count.
				r_error = { GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, int32_t(wanted) };
			}
		}
		if (fits) {
			// Wipes the failure that an earlier entry may have left.
			r_error = { GDEXTENSION_CALL_OK, 0, 0 };
			r_value = constructor.make(p_args);
			return;
		}
	}
}

} // namespace godot
