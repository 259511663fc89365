#pragma once

#include "properties.hpp"

#include "base/enrolled.hpp"
#include "base/name.hpp"

namespace godot {

// Something that can be claimed though it is no property, or is one that takes more than to be written. The name of one
// that is none has a space, as no script's property may be taken for it.
//     static const ClaimedQuality weight("its weight", &weight_of, &set_weight);
class ClaimedQuality : public Enrolled<ClaimedQuality> {
public:
	using Read = Variant (*)(const Object *p_object);
	using Write = void (*)(Object *p_object, const Variant &p_value);

	ClaimedQuality(const char *p_name, Read p_read, Write p_write) : read(p_read), write(p_write), name(p_name) {}

	// It stands for its name.
	operator const StringName &() const { return name.get(); }

	const Read read;
	const Write write;

private:
	mutable CachedName name;
};

// What a claim is on: a property, a quality, or what lies inside one, "modulate:a". Of a whole number that is a bit,
// counted from 1 as layers are, and of a colour also all but its opacity, "modulate:rgb".
struct ClaimedName : PropertyName {
	explicit ClaimedName(const StringName &p_name);

	Variant read_on(const Object *p_object) const;
	void write_on(Object *p_object, const Variant &p_value) const;

private:
	// Null for a plain property.
	const ClaimedQuality *quality = nullptr;
	// The engine finds it by itself: it leads to no quality, and to no part that only claims know.
	bool is_plain;

	Variant read_whole(const Object *p_object) const;
};

// Read once for all who use the same name.
std::shared_ptr<const ClaimedName> claimed_name(const StringName &name);

// What of a value lies where the path leads, and the value with another there.
Variant part_of(Variant value, const NodePath &path);
Variant with_part(const Variant &value, const NodePath &path, const Variant &part);

} // namespace godot
