/*
 * Reads and writes a property, or a part inside it, by a path whose first name is the whole.
 * ClaimedName decides when it is made whether the engine's own indexed access will do. Where it
 * won't, the whole is read, part_of() or with_part() works on that value, and the whole is written
 * back.
 */
#include "claimed_name.hpp"

#include "base/cache.hpp"
#include "base/values.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

// "3" gives 1 << 2 = 4. The clamp keeps the shift within 0 to 62, so a name that is no number
// gives the lowest bit.
static int64_t bit_named(const StringName &name) {
	return int64_t(1) << CLAMP(String(name).to_int() - 1, int64_t(0), int64_t(62));
}

static bool is_all_but_opacity(const Variant &whole, const StringName &name) {
	return whole.get_type() == Variant::COLOR && is_same(name, TW_NAME("rgb"));
}

// A bit comes out as a bool. "rgb" gives the whole colour with its opacity still in it, which
// with_part() ignores when writing.
Variant godot::part_of(Variant value, const NodePath &path) {
	const int64_t depth = path.get_subname_count();
	for (int64_t at = 1; at < depth; at++) {
		const StringName name = path.get_subname(at);
		bool is_there = false;
		if (value.get_type() == Variant::INT) {
			value = (int64_t(value) & bit_named(name)) != 0;
		} else if (!is_all_but_opacity(value, name)) {
			value = value.get_named(name, is_there);
		}
	}
	return value;
}

// Goes down to the end of the path and puts each changed copy into the one above it. Bits and
// "rgb" end the descent early, as nothing lies inside them.
static Variant with_part_from(int64_t at, Variant whole, const NodePath &path, const Variant &value) {
	if (at >= path.get_subname_count()) {
		return value;
	}
	const StringName name = path.get_subname(at);
	if (whole.get_type() == Variant::INT) {
		const int64_t bit = bit_named(name);
		return as_truth(value) ? int64_t(whole) | bit : int64_t(whole) & ~bit;
	}
	if (is_all_but_opacity(whole, name)) {
		return Color(Color(value), Color(whole).a);
	}
	bool is_there = false;
	whole.set_named(name, with_part_from(at + 1, whole.get_named(name, is_there), path, value), is_there);
	return whole;
}

Variant godot::with_part(const Variant &value, const NodePath &path, const Variant &part) {
	return with_part_from(1, value, path, part);
}

ClaimedName::ClaimedName(const StringName &p_name) : PropertyName(*property_named(p_name)) {
	ClaimedQuality::each([&](const ClaimedQuality &one) { quality = is_same(one, whole) ? &one : quality; });
	is_plain = !quality;
	for (int64_t at = 1; at < path.get_subname_count(); at++) {
		const StringName part = path.get_subname(at);
		// One part that is "rgb" or a number other than 0 is enough to keep the engine's own
		// access from being used.
		is_plain &= !is_same(part, TW_NAME("rgb")) && String(part).to_int() == 0;
	}
}

Variant ClaimedName::read_whole(const Object *p_object) const {
	return quality ? quality->read(p_object) : p_object->get(whole);
}

Variant ClaimedName::read_on(const Object *p_object) const {
	return is_plain ? value_of(p_object) : part_of(read_whole(p_object), path);
}

void ClaimedName::write_on(Object *p_object, const Variant &p_value) const {
	if (is_plain && !is_whole) {
		return p_object->set_indexed(path, p_value);
	}
	const Variant all = is_whole ? p_value : with_part(read_whole(p_object), path, p_value);
	quality ? quality->write(p_object, all) : p_object->set(whole, all);
}

std::shared_ptr<const ClaimedName> godot::claimed_name(const StringName &name) {
	static Cache<StringName, std::shared_ptr<const ClaimedName>> known;
	return known.get(name, [](const StringName &asked) { return std::make_shared<const ClaimedName>(asked); });
}
