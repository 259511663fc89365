/*
 * Tells which arguments a method of a built-in value takes, from a table written by hand.
 * record_of_value_method() sorts the value's type into a group of receivers, finds the row of that
 * group that lists the method, and has record_for() turn the row's letters into a dictionary of
 * argument types and defaults. The group only picks the row. The type itself is passed on, as some
 * letters depend on it.
 */
#include "value_methods.hpp"

#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

using namespace godot;

namespace {

// One bit each, so a row of the table can serve several groups at once.
enum Receiver {
	TEXT = 1 << 0,
	LIST = 1 << 1,
	TABLE = 1 << 2,
	IN_2D = 1 << 3,
	IN_3D = 1 << 4,
	COLOUR = 1 << 5,
	PLANE = 1 << 6,
	OTHER = 1 << 7,
	PLACE = IN_2D | IN_3D,
};

// A letter for each value: one of the receiver's own type (=), a number (n), a vector (v), a list (a), a callable (f),
// anything (*). What comes after ? can be left out.
struct Methods {
	// The receivers the row is for, as bits of Receiver.
	int of;
	const char *takes;
	// Names with a single space between them, as they are split at each space when looked up.
	const char *names;
};

// A method that takes different arguments on different receivers needs a row for each: has_point
// takes a vector on a box, and on a plane a number after it as well. Methods without arguments
// have no row.
constexpr Methods known_methods[] = {
	{ TEXT, "=",
			"begins_with casecmp_to contains containsn ends_with filecasecmp_to filenocasecmp_to get_slice_count indent is_subsequence_of is_subsequence_ofn lstrip match matchn naturalcasecmp_to naturalnocasecmp_to nocasecmp_to path_join remove_chars rstrip similarity trim_prefix trim_suffix" },
	{ TEXT, "=n", "get_slice replace_chars" },
	{ TEXT, "=?n", "find findn rfind rfindn split_floats" },
	{ TEXT, "=?nn", "count countn" },
	{ TEXT, "==", "replace replacen" },
	{ TEXT, "*?=", "format" },
	{ TEXT, "a", "join" },
	{ TEXT, "n", "get_name get_subname left pad_decimals pad_zeros remove_char repeat right unicode_at" },
	{ TEXT, "nn", "get_slicec replace_char" },
	{ TEXT, "n=", "insert" },
	{ TEXT, "n?=", "lpad rpad" },
	{ TEXT, "n?n", "erase slice substr" },
	{ TEXT, "?n", "is_valid_hex_number xml_escape" },
	{ TEXT, "?nn", "strip_edges" },
	{ TEXT, "?=", "to_multibyte_char_buffer" },
	{ TEXT, "?=nn", "rsplit split" },

	{ LIST, "*", "append count erase fill has push_back push_front" },
	{ LIST, "*?n", "bsearch find rfind" },
	{ LIST, "a", "append_array assign has_all is_same_typed" },
	{ LIST, "f", "all any filter map sort_custom" },
	{ LIST, "f?*", "reduce" },
	{ LIST, "f?n", "find_custom rfind_custom" },
	{ LIST, "*f?n", "bsearch_custom" },
	{ LIST, "n", "get pop_at remove_at resize" },
	{ LIST, "n*", "insert set" },
	{ LIST, "n?nnn", "slice" },

	{ TABLE, "*", "erase find_key has" },
	{ TABLE, "**", "set" },
	{ TABLE, "*?*", "get get_or_add" },
	{ TABLE, "a", "has_all" },
	{ TABLE, "=", "assign is_same_typed is_same_typed_key is_same_typed_value" },
	{ TABLE, "=n", "recursive_equal" },
	{ TABLE, "=?n", "merge merged" },

	{ PLACE | OTHER, "=",
			"angle_to angle_to_point bounce cross direction_to distance_squared_to distance_to dot encloses intersection is_equal_approx max merge min outer posmodv project reflect slide snapped" },
	{ PLACE, "=?n", "intersects" },
	{ PLACE | OTHER, "==", "clamp signed_angle_to" },
	{ PLACE | OTHER | COLOUR, "=n", "interpolate_with lerp move_toward slerp slerpni" },
	{ PLACE | OTHER, "===n", "bezier_derivative bezier_interpolate cubic_interpolate spherical_cubic_interpolate" },
	{ PLACE | OTHER, "===nnnn", "cubic_interpolate_in_time spherical_cubic_interpolate_in_time" },
	{ PLACE | OTHER, "n", "get_endpoint grow maxf maxi minf mini posmod snappedf snappedi" },
	{ PLACE | OTHER, "nn", "clampf clampi grow_side" },
	{ PLACE, "nnnn", "grow_individual" },
	{ PLACE | OTHER, "?n", "get_euler limit_length" },
	{ PLACE, "v",
			"basis_xform basis_xform_inv expand get_support has_point scaled scaled_local tdotx tdoty tdotz translated translated_local" },
	{ PLACE | PLANE, "vv", "intersects_ray intersects_segment" },
	{ PLANE, "v", "distance_to is_point_over project" },
	{ PLANE, "v?n", "has_point" },
	{ IN_2D, "n", "rotated rotated_local" },
	{ IN_2D, "?v", "looking_at" },
	{ IN_3D, "vn", "rotated rotated_local" },
	{ IN_3D, "v?vn", "looking_at" },

	{ COLOUR | PLANE, "=", "blend is_equal_approx" },
	{ COLOUR, "?==", "clamp" },
	{ COLOUR, "n", "darkened lightened" },
	{ COLOUR, "?n", "to_html" },
	{ LIST | TABLE, "?n", "duplicate duplicate_deep" },
};

Receiver receiver_of(Variant::Type p_type) {
	switch (p_type) {
		case Variant::STRING:
		case Variant::STRING_NAME:
		case Variant::NODE_PATH:
			return TEXT;
		case Variant::DICTIONARY:
			return TABLE;
		case Variant::COLOR:
			return COLOUR;
		case Variant::VECTOR2:
		case Variant::VECTOR2I:
		case Variant::RECT2:
		case Variant::RECT2I:
		case Variant::TRANSFORM2D:
			return IN_2D;
		case Variant::VECTOR3:
		case Variant::VECTOR3I:
		case Variant::TRANSFORM3D:
		case Variant::BASIS:
		case Variant::AABB:
			return IN_3D;
		case Variant::PLANE:
			return PLANE;
		default:
			// In the engine's list of types the packed arrays come after Array, so this takes in
			// all of them. What is left, such as Quaternion and Vector4, is OTHER.
			return p_type >= Variant::ARRAY ? LIST : OTHER;
	}
}

Variant::Type type_for(char p_letter, Variant::Type p_own) {
	switch (p_letter) {
		case '=':
			// The exact type asked about, not its group: a StringName gives StringName here and
			// not String.
			return p_own;
		case 'n':
			// Whole numbers are given as floats too, as the letters do not tell the two apart.
			return Variant::FLOAT;
		case 'v':
			// A vector as wide as the receiver's space: a Rect2i gives Vector2, while a
			// Transform3D or a Plane gives Vector3.
			return receiver_of(p_own) == IN_2D ? Variant::VECTOR2 : Variant::VECTOR3;
		case 'a':
			return Variant::ARRAY;
		case 'f':
			return Variant::CALLABLE;
		default:
			// Nil stands for an argument of any type, as it does in the engine's own method lists.
			return Variant::NIL;
	}
}

Dictionary record_for(const char *p_takes, Variant::Type p_own) {
	Array arguments;
	Array left_out;
	bool is_optional = false;
	for (const char *letter = p_takes; *letter; letter++) {
		if (*letter == '?') {
			// Stays on for the rest of the letters, so arguments that can be left out must come
			// last in a row.
			is_optional = true;
			continue;
		}
		Dictionary argument;
		argument["type"] = type_for(*letter, p_own);
		arguments.push_back(argument);
		if (is_optional) {
			// Only the number of these says something: it tells how many arguments at the end can
			// be left out. The real default values are not known here. "n?nnn" gives four
			// arguments and three empty defaults.
			left_out.push_back(Variant());
		}
	}
	Dictionary record;
	record["args"] = arguments;
	record["default_args"] = left_out;
	return record;
}

} // namespace

Dictionary godot::record_of_value_method(Variant::Type type, const StringName &method) {
	const int receiver = receiver_of(type);
	for (const Methods &methods : known_methods) {
		// The names are split and compared whole. A search in the long text would find "find"
		// inside "findn" and could pick the wrong row. The first row that fits wins.
		if ((methods.of & receiver) && String(methods.names).split(" ").has(method)) {
			return record_for(methods.takes, type);
		}
	}
	// An empty dictionary means the table does not list the method for this type, which is also
	// the answer for one that takes no arguments, such as to_upper.
	return Dictionary();
}
