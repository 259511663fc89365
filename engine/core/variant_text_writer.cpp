/*
 * Turns a Variant into text from which its type and contents can be read. value() picks the form
 * by type and is called again, one level deeper, for whatever an array, dictionary or object
 * holds. Math types and packed arrays become a flat list behind their type name. An object becomes
 * a reference if resource() finds one, and is otherwise written out with its properties. The
 * caller's object writer is the only state shared along the way.
 */
#include <core/variant_text.hpp>

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <core/containers.hpp>
#include <core/merge_sort.hpp>
#include <core/number_text.hpp>
#include <core/variant_internal.hpp>

namespace godot {

namespace {

// The value handed in stands at depth 0, so depths 0 to 100 are written and anything at 101
// becomes "null" with an error. This also ends the descent into a container that holds itself.
constexpr int DEEPEST = 100;

template <typename T>
String number(T p_number) {
	if constexpr (std::is_integral_v<T>) {
		return itos(int64_t(p_number));
	} else {
		// Without a minus sign before a zero, which would only look like a change.
		return p_number == 0 ? String("0") : p_number == -T(Math::INF) ? String("inf_neg") : shortest_text(p_number);
	}
}

String quoted(const String &p_text) {
	return "\"" + p_text.c_escape_multiline() + "\"";
}

// The numbers that a value or an item consists of, parted by commas.
template <typename Number, typename T>
String numbers_of(const T &p_value) {
	// Reads the value's memory as an array, so T must consist of nothing but Number: 16 bytes read
	// as int32_t give four numbers.
	const Number *numbers = reinterpret_cast<const Number *>(&p_value);
	String text;
	for (size_t i = 0; i < sizeof(T) / sizeof(Number); i++) {
		text += i > 0 ? ", " : "";
		text += number(numbers[i]);
	}
	return text;
}
// Being no template, this overload wins for a String, whose memory the one below would read as
// numbers.
String item_text(const String &p_item) {
	return quoted(p_item);
}
template <typename T>
String item_text(const T &p_item) {
	if constexpr (std::is_arithmetic_v<T>) {
		return number(p_item);
	} else {
		return numbers_of<real_t>(p_item);
	}
}

class Writer {
	const VariantTextObjectWriter &object_writer;

public:
	explicit Writer(const VariantTextObjectWriter &p_object_writer) : object_writer(p_object_writer) {}

	// An empty result means that there is no reference, and both callers rely on that. The path is
	// used only if the object writer gave no text.
	String resource(Object *p_object) const {
		const String text = object_writer ? object_writer(p_object) : String();
		const Resource *resource = Object::cast_to<Resource>(p_object);
		if (!text.is_empty() || !resource || !resource->get_path().is_resource_file()) {
			return text;
		}
		const String uid = ResourceLoader::get_singleton()->get_uid(resource->get_path());
		return "Resource(" + (uid.is_empty() ? "" : quoted(uid) + ", ") + quoted(resource->get_path()) + ")";
	}

	String object(Object *p_object, int p_depth) const {
		if (!p_object) {
			return "null";
		}
		const String reference = resource(p_object);
		if (!reference.is_empty()) {
			return reference;
		}
		String text = "Object(" + p_object->get_class();
		const Array properties = p_object->get_property_list();
		for (const Variant &record : properties) {
			const Dictionary property = record;
			const String name = property["name"];
			if (int64_t(property["usage"]) & (PROPERTY_USAGE_STORAGE | PROPERTY_USAGE_SCRIPT_VARIABLE)) {
				text += "," + quoted(name) + ":" + value(p_object->get(name), p_depth + 1);
			}
		}
		return text + ")\n";
	}

	// The most exact name wins: script, then class, then built-in type. NIL means no restriction
	// and is written as Variant, as in Dictionary[String, Variant].
	String element_type(const ContainerType &p_type) const {
		Object *script = p_type.script.get_validated_object();
		const String reference = script ? resource(script) : String();
		if (script && reference.is_empty()) {
			ERR_PRINT("Failed to encode a path to a custom script for an array type.");
		}
		return !reference.is_empty() ? reference
				: p_type.class_name.is_empty()
				? p_type.type == Variant::NIL ? String("Variant") : Variant::get_type_name(p_type.type)
				: String(p_type.class_name);
	}

	String array(const Array &p_array, int p_depth) const {
		String text = "[";
		for (const Variant &item : p_array) {
			// The first item is known by its address, so the loop has to go by reference; a copy
			// would get a comma too.
			text += &item == p_array.begin() ? "" : ", ";
			text += value(item, p_depth + 1);
		}
		text += "]";
		return p_array.is_typed() ? "Array[" + element_type(p_array.element_type()) + "](" + text + ")" : text;
	}

	String dictionary(const Dictionary &p_dictionary, int p_depth) const {
		// In the order of their keys, so that a saved file changes only where its values do.
		std::vector<Variant> keys;
		for (const KeyValue<Variant, Variant> &entry : p_dictionary.entries()) {
			keys.push_back(entry.key);
		}
		merge_sort(keys, [](const Variant &p_a, const Variant &p_b) {
			return p_a.is_string() && p_b.is_string() ? String(p_a) < String(p_b) : p_a < p_b;
		});
		String text = "{";
		for (const Variant &key : keys) {
			// Before the first entry the text is just the brace, of length 1, so no comma is
			// written. Without entries the result is {}.
			text += text.length() > 1 ? ",\n" : "\n";
			text += value(key, p_depth + 1) + ": " + value(p_dictionary[key], p_depth + 1);
		}
		text += keys.empty() ? "}" : "\n}";
		if (!p_dictionary.is_typed()) {
			return text;
		}
		return "Dictionary[" + element_type(p_dictionary.key_type()) + ", " + element_type(p_dictionary.value_type()) +
				"](" + text + ")";
	}

	String value(const Variant &p_value, int p_depth) const {
		ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, "null", "Max recursion reached");
		const String type = Variant::get_type_name(p_value.get_type());
		switch (p_value.get_type()) {
			case Variant::NIL:
				return "null";
			case Variant::BOOL:
			case Variant::INT:
				return p_value.stringify();
			case Variant::FLOAT: {
				// Both 0.0 and -0.0 arrive here as "0" and leave as "0.0"; the parts of a vector
				// skip this step and stay "0".
				const String text = number(double(p_value));
				// What reads like a whole number would come back as one.
				return text.is_valid_int() ? text + ".0" : text;
			}
			case Variant::STRING:
				return quoted(p_value);
			case Variant::STRING_NAME:
				return "&" + quoted(p_value);
			case Variant::NODE_PATH:
				return "NodePath(" + quoted(p_value) + ")";
			case Variant::RID:
			case Variant::CALLABLE:
			case Variant::SIGNAL:
				return type + "()";
			case Variant::OBJECT:
				return object(p_value.get_validated_object(), p_depth);
			case Variant::ARRAY:
				return array(p_value, p_depth);
			case Variant::DICTIONARY:
				return dictionary(p_value, p_depth);
			default:
				break;
		}
		return type + "(" + visit_variant(p_value, [](const auto &...p_held) -> String {
			if constexpr (sizeof...(p_held) == 0) {
				return String();
			} else {
				const auto &held = (p_held, ...);
				using T = std::decay_t<decltype(held)>;
				if constexpr (is_packed_array<T>) {
					String text;
					for (const auto &item : held) {
						// Nothing marks where an item ends: the Vector2 items (1, 2) and (3, 4)
						// give 1, 2, 3, 4.
						text += &item == held.begin() ? "" : ", ";
						text += item_text(item);
					}
					return text;
				} else if constexpr (std::is_same_v<T, Vector2i> || std::is_same_v<T, Vector3i> ||
						std::is_same_v<T, Vector4i> || std::is_same_v<T, Rect2i>) {
					// Types made of integers must be named in this condition, as their bits would
					// give wrong numbers when read as real_t.
					return numbers_of<int32_t>(held);
				} else {
					return numbers_of<real_t>(held);
				}
			}
		}) + ")";
	}
};

} // namespace

String variant_to_text(const Variant &p_value, const VariantTextObjectWriter &p_object_writer) {
	return Writer(p_object_writer).value(p_value, 0);
}

} // namespace godot
