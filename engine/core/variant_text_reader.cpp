/*
 * Reads values, tags and assignments from the engine's text form. skip_blanks and next turn the
 * text into tokens one at a time, read_value picks a reader by the token, and the readers for
 * arrays, dictionaries and objects call back for what lies inside them. at and line are the one
 * shared position, and a token that was taken can't be put back, so helpers are handed the token
 * already read or look ahead by character. Errors travel up as return values, with the reason left
 * in error; after one, the position is wherever reading stopped.
 */
#include <core/variant_text.hpp>

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <core/containers.hpp>
#include <core/letters.hpp>

namespace godot {

// As deep as values may lie in each other: a longer file of brackets would use up the stack.
static constexpr int DEEPEST = 512;

// Leaves the calling function or lambda at the first error. Where something must be undone first,
// as depth in read_value or the object in read_object, the result is kept in a variable instead.
#define TRY(m_call)                                                                                                    \
	do {                                                                                                               \
		const Error failed = m_call;                                                                                   \
		if (failed != OK) {                                                                                            \
			return failed;                                                                                             \
		}                                                                                                              \
	} while (false)

VariantTextReader::VariantTextReader(const String &p_text, const VariantTextReferences *p_references) :
		text(p_text), references(p_references) {}

Error VariantTextReader::fail(const String &p_error) {
	error = p_error;
	return ERR_PARSE_ERROR;
}

// Passes over blanks, lines and comments.
void VariantTextReader::skip_blanks() {
	// Characters up to 32 count as blanks. A comment runs to its line break, which the test below
	// then counts. After a comment that ends the text, at stands one past the length, so the end
	// is tested with >= and not ==.
	for (; at < text.length(); at++) {
		const char32_t c = look();
		if (c == ';') {
			while (at < text.length() && look() != '\n') {
				at++;
			}
		}
		if (look() == '\n') {
			line++;
		} else if (look() > 32) {
			return;
		}
	}
}

bool VariantTextReader::at_end() {
	skip_blanks();
	return at >= text.length();
}

VariantTextReader::Token VariantTextReader::next() {
	skip_blanks();
	Token token;
	const char32_t c = look();
	// look() gives 0 at the end but also for a zero in the text, so the position decides. The
	// token is TK_END by default.
	if (at >= text.length()) {
		return token;
	}
	if (c == '"') {
		return next_string(TK_STRING);
	}
	if ((c == '&' || c == '@') && look(1) == '"') {
		at++;
		return next_string(TK_STRING_NAME);
	}
	// A minus starts a number only before a digit or a point; -inf is left for the words further
	// down.
	if (is_digit_char(c) || (c == '-' && (is_digit_char(look(1)) || look(1) == '.'))) {
		return next_number();
	}
	const int64_t from = at++;
	if (c == '#') {
		while (hex_digit_value(look()) >= 0) {
			at++;
		}
		token.type = TK_COLOR;
		token.value = Color::html(text.substr(from, at - from));
		return token;
	}
	if (is_word_char(c) || (c == '-' && is_word_char(look()))) {
		while (is_word_char(look())) {
			at++;
		}
		token.type = TK_WORD;
		token.value = text.substr(from, at - from);
		return token;
	}
	token.type = String("{}[]():,=.").contains(String::chr(c)) ? TK_SIGN : TK_WRONG;
	token.sign = c;
	if (token.type == TK_WRONG) {
		fail("Unexpected character: " + String::chr(c));
	}
	return token;
}

VariantTextReader::Token VariantTextReader::next_string(TokenType p_type) {
	Token token;
	token.type = TK_WRONG;
	String result;
	// look() gives 0 beyond the end, which isn't a quote, so the test for the end inside the loop
	// is what stops an unclosed string.
	for (at++; look() != '"'; at++) {
		if (at >= text.length()) {
			fail("Unterminated string");
			return token;
		}
		line += look() == '\n';
		if (look() != '\\') {
			result += look();
			continue;
		}
		at++;
		line += look() == '\n';
		if (!add_escaped(text, at, result)) {
			fail("Malformed hex constant in string");
			return token;
		}
	}
	at++;
	token.type = p_type;
	token.value = p_type == TK_STRING ? Variant(result) : Variant(StringName(result));
	return token;
}

VariantTextReader::Token VariantTextReader::next_number() {
	const int64_t from = at++;
	bool real = false;
	// A sign inside the number belongs to it just after an e: 1e-5 is read whole, while 3-4 stops
	// before the minus and gives 3. A point or an exponent makes it a float, so 10 is an integer
	// and 10.0 is not.
	for (char32_t c = look(); is_digit_char(c) || c == '.' || c == 'e' || c == 'E' || c == '-' || c == '+';
			c = look()) {
		const char32_t before = text[at - 1];
		if ((c == '-' || c == '+') && before != 'e' && before != 'E') {
			break;
		}
		real = real || !is_digit_char(c);
		at++;
	}
	const String number = text.substr(from, at - from);
	Token token;
	token.type = TK_NUMBER;
	token.value = real ? Variant(number.to_float()) : Variant(number.to_int());
	return token;
}

Error VariantTextReader::expect(char32_t p_sign) {
	return next().is(p_sign) ? OK : fail("Expected '" + String::chr(p_sign) + "'");
}

Error VariantTextReader::read_value(Variant &r_value) {
	return read_value(next(), r_value);
}

// depth grows by one for a value inside another and must shrink again on the way out, so the cases
// set result instead of returning. With DEEPEST at 512, 512 brackets in each other pass: the
// innermost is entered at depth 511, and one more would find 512 and fail.
Error VariantTextReader::read_value(const Token &p_token, Variant &r_value) {
	if (depth >= DEEPEST) {
		return fail("Values are nested too deeply");
	}
	depth++;
	Error result = OK;
	switch (p_token.type) {
		case TK_STRING:
		case TK_STRING_NAME:
		case TK_NUMBER:
		case TK_COLOR:
			r_value = p_token.value;
			break;
		case TK_WORD:
			result = read_word(p_token.value, r_value);
			break;
		case TK_SIGN:
			if (p_token.sign == '{') {
				Dictionary dictionary;
				result = read_dictionary(dictionary);
				r_value = dictionary;
			} else if (p_token.sign == '[') {
				Array array;
				result = read_array(array);
				r_value = array;
			} else {
				result = fail("Expected value, got '" + String::chr(p_token.sign) + "'");
			}
			break;
		case TK_END:
			result = fail("Unexpected end of file");
			break;
		case TK_WRONG:
			result = ERR_PARSE_ERROR;
			break;
	}
	depth--;
	return result;
}

// In round brackets, parted by commas.
template <typename F>
Error VariantTextReader::read_list(F p_read_item) {
	// The item reader gets its first token ready-made, since that had to be read to see whether
	// the list is empty. () is a list of nothing; a comma before ')' hands ')' to the item reader
	// as if it were an item, and the readers here refuse it.
	TRY(expect('('));
	Token token = next();
	for (bool first = true; !token.is(')'); first = false) {
		if (!first) {
			if (!token.is(',')) {
				return fail("Expected ',' or ')' in constructor");
			}
			token = next();
		}
		TRY(p_read_item(token));
		token = next();
	}
	return OK;
}

// The one that no number is: nil for any other word.
static Variant number_named(const String &p_word) {
	return p_word == "inf"							  ? Variant(Math::INF)
			: p_word == "-inf" || p_word == "inf_neg" ? Variant(-Math::INF)
			: p_word == "nan"						  ? Variant(Math::NaN)
													  : Variant();
}

// inf and nan are words to next(), so they are looked up here; another word gives nil, which is no
// number. A p_count below 0 takes a list of whatever length, as packed arrays need:
// PackedVector2Array(1, 2, 3, 4) gives 4 numbers for 2 items.
Error VariantTextReader::read_numbers(std::vector<double> &r_numbers, int p_count) {
	TRY(read_list([&](const Token &p_token) {
		const Variant number = p_token.type == TK_WORD ? number_named(p_token.value) : p_token.value;
		if ((p_token.type != TK_WORD && p_token.type != TK_NUMBER) || !number.is_num()) {
			return fail("Expected float in constructor");
		}
		r_numbers.push_back(number);
		return OK;
	}));
	// from_numbers fills as many parts as it gets, so the count must be right: a third number for
	// a Vector2 would land behind it in memory.
	return p_count < 0 || int(r_numbers.size()) == p_count
			? OK
			: fail(vformat("Expected %d arguments for constructor", p_count));
}

// Treats T as a plain run of real_t and fills it in the order of the text, so T must hold nothing
// else and p_numbers must not be longer than it.
template <typename T>
static T from_numbers(const std::vector<double> &p_numbers) {
	T value;
	real_t *parts = reinterpret_cast<real_t *>(&value);
	for (size_t i = 0; i < p_numbers.size(); i++) {
		parts[i] = real_t(p_numbers[i]);
	}
	return value;
}
// The same for int32_t parts. A double holds integers of 32 bits exactly, so reading them as
// doubles first loses nothing.
template <typename T>
static T from_whole_numbers(const std::vector<double> &p_numbers) {
	T value;
	int32_t *parts = reinterpret_cast<int32_t *>(&value);
	for (size_t i = 0; i < p_numbers.size(); i++) {
		parts[i] = Variant(p_numbers[i]);
	}
	return value;
}

// What a packed array's items are made of.
template <typename T>
struct NumberIn {
	typedef real_t Type;
};
// Such an item is one number of its own type; by the general case its memory would be filled as
// real_t.
template <>
struct NumberIn<int32_t> {
	typedef int32_t Type;
};
template <>
struct NumberIn<double> {
	typedef double Type;
};

Error VariantTextReader::read_word(const String &p_word, Variant &r_value) {
	if (p_word == "true" || p_word == "false") {
		r_value = p_word == "true";
		return OK;
	}
	if (p_word == "null" || p_word == "nil") {
		r_value = Variant();
		return OK;
	}
	r_value = number_named(p_word);
	if (r_value.is_num()) {
		return OK;
	}

	std::vector<double> numbers;
// The class name is both the word looked for and the type that is built. TRY and return leave
// read_word, so numbers serves one constructor at most.
#define READ(m_class, m_count, m_from)                                                                                 \
	if (p_word == #m_class) {                                                                                          \
		TRY(read_numbers(numbers, m_count));                                                                           \
		r_value = m_from<m_class>(numbers);                                                                            \
		return OK;                                                                                                     \
	}
	// The count is how many numbers the type is made of: two vectors of 2 give 4 for a Rect2, a
	// basis of 9 and an origin of 3 give 12 for a Transform3D.
	READ(Vector2, 2, from_numbers)
	READ(Vector2i, 2, from_whole_numbers)
	READ(Rect2, 4, from_numbers)
	READ(Rect2i, 4, from_whole_numbers)
	READ(Vector3, 3, from_numbers)
	READ(Vector3i, 3, from_whole_numbers)
	READ(Vector4, 4, from_numbers)
	READ(Vector4i, 4, from_whole_numbers)
	READ(Transform2D, 6, from_numbers)
	READ(Plane, 4, from_numbers)
	READ(Quaternion, 4, from_numbers)
	READ(AABB, 6, from_numbers)
	READ(Basis, 9, from_numbers)
	READ(Transform3D, 12, from_numbers)
	READ(Projection, 16, from_numbers)
	READ(Color, 4, from_numbers)
#undef READ
#define READ_PACKED(m_class, m_per_item)                                                                               \
	if (p_word == #m_class) {                                                                                          \
		TRY(read_numbers(numbers, -1));                                                                                \
		m_class array;                                                                                                 \
		array.resize(int64_t(numbers.size()) / m_per_item);                                                            \
		auto *items = reinterpret_cast<NumberIn<m_class::Item>::Type *>(array.ptrw());                                 \
		for (int64_t i = 0; i < array.size() * m_per_item; i++) {                                                      \
			items[i] = Variant(numbers[size_t(i)]);                                                                    \
		}                                                                                                              \
		r_value = array;                                                                                               \
		return OK;                                                                                                     \
	}
	READ_PACKED(PackedInt32Array, 1)
	READ_PACKED(PackedFloat32Array, 1)
	READ_PACKED(PackedFloat64Array, 1)
	READ_PACKED(PackedVector2Array, 2)
	READ_PACKED(PackedVector3Array, 3)
	READ_PACKED(PackedColorArray, 4)
	READ_PACKED(PackedVector4Array, 4)
#undef READ_PACKED

	if (p_word == "PackedInt64Array") {
		// Whole numbers of this size don't all fit a float.
		PackedInt64Array array;
		// The token holds an int64_t, so 9007199254740993 arrives as written; as a double it would
		// become 9007199254740992. An entry of the wrong type may be added, but the failure then
		// returns before array reaches r_value.
		TRY(read_list([&](const Token &p_token) {
			array.push_back(p_token.value);
			return p_token.type == TK_NUMBER ? OK : fail("Expected integer in constructor");
		}));
		r_value = array;
		return OK;
	}
	if (p_word == "PackedStringArray") {
		PackedStringArray array;
		TRY(read_list([&](const Token &p_token) {
			array.push_back(p_token.value);
			return p_token.type == TK_STRING ? OK : fail("Expected string");
		}));
		r_value = array;
		return OK;
	}
	if (p_word == "PackedByteArray") {
		return read_packed_bytes(r_value);
	}
	if (p_word == "NodePath") {
		Array parts;
		TRY(read_list([&](const Token &p_token) {
			parts.push_back(p_token.value);
			return p_token.type == TK_STRING ? OK : fail("Expected string as argument for NodePath()");
		}));
		r_value = parts.is_empty() ? NodePath() : NodePath(String(parts[0]));
		return OK;
	}
	// None of these outlives the run that made it.
	if (p_word == "RID" || p_word == "Callable" || p_word == "Signal") {
		// Numbers in the brackets are read and dropped, so RID(5) gives an empty RID.
		TRY(read_list([&](const Token &p_token) {
			return p_token.type == TK_NUMBER ? OK : fail("Expected number as argument or ')'");
		}));
		r_value = p_word == "RID" ? Variant(RID()) : p_word == "Callable" ? Variant(Callable()) : Variant(Signal());
		return OK;
	}
	if (p_word == "Array") {
		return read_typed_array(r_value);
	}
	if (p_word == "Dictionary") {
		return read_typed_dictionary(r_value);
	}
	if (p_word == "Object") {
		return read_object(r_value);
	}
	if (p_word == "Resource" || p_word == "SubResource" || p_word == "ExtResource") {
		return read_reference(p_word, r_value);
	}
	return fail("Unexpected identifier: '" + p_word + "'");
}

Error VariantTextReader::read_packed_bytes(Variant &r_value) {
	PackedByteArray bytes;
	TRY(read_list([&](const Token &p_token) {
		if (p_token.type == TK_NUMBER) {
			bytes.push_back(p_token.value);
			return OK;
		}
		if (p_token.type != TK_STRING) {
			return fail("Expected base64 string, or list of numbers as argument for PackedByteArray()");
		}
		const String encoded = p_token.value;
		static const String DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
		uint32_t bits = 0;
		int count = 0;
		for (int64_t i = 0; i < encoded.length() && encoded[i] != '='; i++) {
			const int64_t digit = DIGITS.find(String::chr(encoded[i]));
			if (digit < 0) {
				return fail("Invalid base64-encoded string");
			}
			// Six bits come in per digit and a byte goes out once 8 are there. "QUI=" has the
			// digits 16, 20 and 8: after two, bits is 1044, and 1044 >> 4 is 65; after three, 10
			// bits are waiting, and 66824 >> 2, cut to its low byte, is 66. The 2 bits left over
			// are dropped, and older ones are shifted out at the top.
			bits = bits << 6 | uint32_t(digit);
			count += 6;
			if (count >= 8) {
				count -= 8;
				bytes.push_back(uint8_t(bits >> count));
			}
		}
		return OK;
	}));
	r_value = bytes;
	return OK;
}

Error VariantTextReader::read_array(Array &r_array) {
	for (Token token = next(); !token.is(']'); token = next()) {
		if (!r_array.is_empty()) {
			if (!token.is(',')) {
				return token.type == TK_END ? fail("Unexpected end of file while parsing array") : fail("Expected ','");
			}
			token = next();
			if (token.is(']')) {
				break; // After the last entry a comma may stand.
			}
		}
		Variant value;
		TRY(read_value(token, value));
		r_array.push_back(value);
	}
	return OK;
}

Error VariantTextReader::read_dictionary(Dictionary &r_dictionary) {
	bool first = true;
	for (Token token = next(); !token.is('}'); token = next()) {
		if (!first) {
			if (!token.is(',')) {
				return token.type == TK_END ? fail("Unexpected end of file while parsing dictionary")
											: fail("Expected '}' or ','");
			}
			token = next();
			if (token.is('}')) {
				break;
			}
		}
		first = false;
		Variant key;
		Variant value;
		// The key's first token was taken to test for '}', so it is handed over, while the value
		// starts with a fresh one. With the same key twice the later value stays.
		TRY(read_value(token, key));
		TRY(expect(':'));
		TRY(read_value(value));
		r_dictionary[key] = value;
	}
	return OK;
}

// One type of those in square brackets; it ends before what follows it.
Error VariantTextReader::read_element_type(ContainerType &r_type) {
	const Token token = next();
	if (token.type != TK_WORD) {
		return fail("Expected type identifier");
	}
	const String word = token.value;
	const Variant::Type type = Variant::get_type_by_name(word);
	if (type != Variant::VARIANT_MAX) {
		r_type.type = type;
		return OK;
	}
	// Just looks, since in Array[Node] the ']' belongs to the caller and couldn't be given back
	// once taken by next().
	skip_blanks();
	if (look() == '(') {
		// A script's resource.
		Variant resource;
		TRY(read_reference(word, resource));
		const Ref<Script> script = resource;
		if (script.is_valid()) {
			r_type = { Variant::OBJECT, script->get_instance_base_type(), resource };
		}
	} else if (ClassDB::find(word)) {
		r_type = { Variant::OBJECT, word, Variant() };
	}
	return OK; // Of an unknown class the values may still be good.
}

Error VariantTextReader::read_typed_array(Variant &r_value) {
	ContainerType type;
	TRY(expect('['));
	TRY(read_element_type(type));
	TRY(expect(']'));
	TRY(expect('('));
	// This '[' is taken here because read_array starts inside the brackets. The values are read
	// untyped and given their type in one go at the end.
	TRY(expect('['));
	Array values;
	TRY(read_array(values));
	TRY(expect(')'));
	r_value = Array(values, type.type, type.class_name, type.script);
	return OK;
}

Error VariantTextReader::read_typed_dictionary(Variant &r_value) {
	ContainerType key;
	ContainerType value;
	TRY(expect('['));
	TRY(read_element_type(key));
	TRY(expect(','));
	TRY(read_element_type(value));
	TRY(expect(']'));
	TRY(expect('('));
	TRY(expect('{'));
	Dictionary entries;
	TRY(read_dictionary(entries));
	TRY(expect(')'));
	r_value = Dictionary(entries, key.type, key.class_name, key.script, value.type, value.class_name, value.script);
	return OK;
}

Error VariantTextReader::read_reference(const String &p_word, Variant &r_value) {
	if (p_word == "Resource") {
		return read_resource_path(r_value);
	}
	const VariantTextReferences::Find *find = !references ? nullptr
			: p_word == "ExtResource"					  ? &references->ext_resource
			: p_word == "SubResource"					  ? &references->sub_resource
														  : nullptr;
	if (!find || !*find) {
		return fail("Unexpected identifier: '" + p_word + "'");
	}
	TRY(expect('('));
	const Token id = next();
	if (id.type != TK_STRING && id.type != TK_NUMBER) {
		return fail("Expected string or number as " + p_word + " id");
	}
	String reason;
	// The id goes in as text, so SubResource(1) and SubResource("1") ask for the same. The error
	// of the lookup is passed on as it is, so a caller can tell it from ERR_PARSE_ERROR.
	const Error result = (*find)(id.value.stringify(), r_value, reason);
	if (result != OK) {
		fail(reason);
		return result;
	}
	return expect(')');
}

// A path, a uid:// or both, in any order. What the uid names counts first, since files are moved.
Error VariantTextReader::read_resource_path(Variant &r_value) {
	String uid;
	String path;
	TRY(read_list([&](const Token &p_token) {
		if (p_token.type != TK_STRING) {
			return fail("Expected string as argument for Resource()");
		}
		const String name = p_token.value;
		String &place = name.begins_with("uid://") ? uid : path;
		if (!place.is_empty()) {
			return fail(name.begins_with("uid://") ? "Two uid:// paths in one Resource reference"
												   : "Two non-uid paths in one Resource reference");
		}
		place = name;
		return OK;
	}));
	ResourceLoader *loader = ResourceLoader::get_singleton();
	const String known = uid.is_empty() ? String() : loader->get_known_path(uid);
	Ref<Resource> resource;
	if (!known.is_empty()) {
		resource = loader->load(known);
	}
	// Reached too when the uid is known but its file didn't load: the path is the second try.
	if (resource.is_null() && !path.is_empty()) {
		resource = loader->load(path);
	}
	if (resource.is_null()) {
		fail("Can't load resource at path: '" + path + "' with uid: '" + uid + "'");
		return ERR_FILE_MISSING_DEPENDENCIES;
	}
	r_value = resource;
	return OK;
}

// Object(Class,"property":value,...)
Error VariantTextReader::read_object(Variant &r_value) {
	TRY(expect('('));
	const Token name = next();
	if (name.type != TK_WORD) {
		return fail("Expected identifier with type of object");
	}
	Object *object = ClassDB::instantiate(name.value);
	if (!object) {
		return fail("Can't instantiate Object() of type: " + String(name.value));
	}
	// Counted ones go with this when the rest can't be read.
	r_value = object;
	// From here on there is no TRY: an early return would leave out the cleanup at the end, and an
	// object that isn't counted would be left over.
	Token token = next();
	Error result = OK;
	while (result == OK && !token.is(')')) {
		const Token property = next();
		Variant value;
		if (!token.is(',')) {
			result = fail("Expected ',' or ')'");
		} else if (property.type != TK_STRING) {
			result = fail("Expected property name as string");
		} else {
			result = expect(':');
		}
		if (result == OK) {
			result = read_value(value);
		}
		if (result == OK) {
			object->set(property.value, value);
			token = next();
		}
	}
	if (result != OK) {
		// An object that isn't counted must be deleted by hand. r_value is asked before that and
		// emptied after, so it doesn't keep a pointer to a deleted object; for a counted one,
		// emptying it drops the reference.
		if (!r_value.is_ref_counted()) {
			memdelete(object);
		}
		r_value = Variant();
	}
	return result;
}

Error VariantTextReader::read_next(Tag &r_tag, String &r_assign, Variant &r_value, bool p_simple_tag) {
	r_assign = "";
	if (at_end()) {
		return ERR_FILE_EOF;
	}
	if (look() == '[') {
		at++;
		return read_tag(r_tag, p_simple_tag);
	}
	String name;
	// Blanks and comments inside a name fall away: a b = 1 assigns to ab. A quoted name may hold
	// blanks and '=', and it replaces what was gathered before. Text that ends without '=' counts
	// as the end of the file.
	while (look() != '=') {
		if (at >= text.length()) {
			return ERR_FILE_EOF;
		}
		if (look() == '"') {
			const Token quoted = next();
			if (quoted.type != TK_STRING) {
				return fail("Error reading quoted string");
			}
			name = quoted.value;
		} else {
			name += String::chr(look());
			at++;
		}
		skip_blanks();
	}
	at++;
	r_assign = name;
	return read_value(r_value);
}

Error VariantTextReader::read_tag(Tag &r_tag, bool p_simple_tag) {
	r_tag.name = "";
	r_tag.fields.clear();
	if (p_simple_tag) {
		// Taken by character, since next() would split the name into tokens or refuse some of its
		// characters. [a\]b] gives the name a]b.
		for (; look() != ']'; at++) {
			if (at >= text.length()) {
				return fail("Unexpected EOF while parsing simple tag");
			}
			at += look() == '\\' && look(1) == ']'; // Brackets of the name itself.
			r_tag.name += look();
		}
		at++;
		r_tag.name = r_tag.name.strip_edges();
		return OK;
	}
	Token token = next();
	if (token.type != TK_WORD) {
		return fail("Expected identifier (tag name)");
	}
	r_tag.name = token.value;
	// A ']' inside a value, as in [node groups=["x"]], is used up by read_value, so only the tag's
	// own one ends the loop. A field given twice keeps the later value.
	for (token = next(); !token.is(']'); token = next()) {
		if (token.type != TK_WORD) {
			return token.type == TK_END ? fail("Unexpected end of file while parsing tag")
										: fail("Expected identifier");
		}
		TRY(expect('='));
		Variant value;
		TRY(read_value(value));
		r_tag.fields[token.value] = value;
	}
	return OK;
}

} // namespace godot
