#include "claims.hpp"

#include "game_timer.hpp"

#include "toolbox/motion/placing.hpp"

#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "base/nodes.hpp"

#include <godot_cpp/core/math.hpp>

#include <algorithm>

using namespace godot;

// Qualities.

const ClaimedQuality *ClaimedQuality::first = nullptr;

ClaimedQuality::ClaimedQuality(const char *p_name, Read p_read, Write p_write) :
		read(p_read), write(p_write), name(p_name), next(first) {
	first = this;
}

const ClaimedQuality *ClaimedQuality::named(const StringName &p_name) {
	const ClaimedQuality *quality = first;
	while (quality && !is_same(quality->name.get(), p_name)) {
		quality = quality->next;
	}
	return quality;
}

// Records.

namespace {

struct Claimant {
	int64_t serial;
	Claim::How how;
	Variant value;
};

// A property of an object.
struct Place {
	StringName property;
	// Null unless it needs one.
	const ClaimedQuality *quality;
	// Empty unless it lies inside another.
	NodePath inside;

	explicit Place(const StringName &p_property) : property(p_property), quality(ClaimedQuality::named(p_property)) {
		const String text = p_property;
		if (text.contains(":")) {
			inside = NodePath(text);
		}
	}

	Variant read(const Object *p_object) const {
		return quality				? quality->read(p_object)
				: inside.is_empty() ? p_object->get(property)
									: p_object->get_indexed(inside);
	}
	void write(Object *p_object, const Variant &p_value) const {
		if (quality) {
			quality->write(p_object, p_value);
		} else if (inside.is_empty()) {
			p_object->set(property, p_value);
		} else {
			p_object->set_indexed(inside, p_value);
		}
	}
};

struct Claimed {
	Place place;
	Variant underneath;
	// What was written last, to tell whether somebody else has written since.
	Variant shown;
	// When the value underneath was changed last, counted as the claims are.
	int64_t changed = 0;
	// The oldest first.
	std::vector<Claimant> claimants;

	Claimed(const Object *p_object, const Place &p_place) :
			place(p_place), underneath(p_place.read(p_object)), shown(underneath) {}

	void note_own_hand(const Object *p_object);
	Variant to_show() const;

private:
	bool is_beaten(const Claimant &p_claimant) const;
};

using ClaimedOnes = std::vector<Claimed>;

Beside<ClaimedOnes> claimed;
int64_t last_serial = 0;

// The engine keeps most fractions with half as many digits.
bool is_what_was_written(const Variant &now, const Variant &written) {
	return now.get_type() == Variant::FLOAT && written.get_type() == Variant::FLOAT
			? Math::is_equal_approx(float(now), float(written))
			: now == written;
}

Variant share_of(const Variant &value, const Variant &share) {
	return value.get_type() == Variant::BOOL ? Variant(bool(value) && bool(share))
											 : Variant(double(value) * double(share));
}

Claimed *find_claimed(const Object *object, const StringName &property) {
	if (ClaimedOnes *all = claimed.find(object)) {
		for (Claimed &one : *all) {
			if (is_same(one.place.property, property)) {
				return &one;
			}
		}
	}
	return nullptr;
}

} // namespace

void Claimed::note_own_hand(const Object *p_object) {
	const Variant now = place.read(p_object);
	if (!is_what_was_written(now, shown)) {
		underneath = shown = now;
		changed = ++last_serial;
	}
}

bool Claimed::is_beaten(const Claimant &p_claimant) const {
	if (changed < p_claimant.serial) {
		return false;
	}
	const bool is_off = underneath.get_type() == Variant::BOOL
			? !bool(underneath)
			: is_same(place.property, TW_NAME("process_mode")) && int64_t(underneath) == Node::PROCESS_MODE_DISABLED;
	return p_claimant.how == Claim::STEADY || is_off;
}

Variant Claimed::to_show() const {
	Variant value = underneath;
	for (const Claimant &claimant : claimants) {
		if (claimant.how == Claim::SHARE) {
			value = share_of(value, claimant.value);
		} else if (!is_beaten(claimant)) {
			value = claimant.value;
		}
	}
	return value;
}

// The last thing to do with a record: whoever hears of the change may change the records, too.
static void write_what_shows(Claimed &one, Object *object) {
	const Variant value = one.to_show();
	if (!is_what_was_written(value, one.shown)) {
		one.shown = value;
		const Place place = one.place;
		place.write(object, value);
	}
}

// Copies and saved scenes come with the metadata that tells what to put right. Each has a Dictionary of its own, as a
// packed scene would go on sharing that of the node.
static const StringName &note_for_copies() {
	return TW_NAME("tarnwick_underneath");
}

static void tell_copies(Object *object) {
	if (!Object::cast_to<Node>(object)) {
		return;
	}
	Dictionary note;
	if (const ClaimedOnes *all = claimed.find(object)) {
		for (const Claimed &one : *all) {
			note[one.place.property] = one.underneath;
		}
	}
	object->set_meta(note_for_copies(), note.is_empty() ? Variant() : Variant(note));
}

// Claims.

Claim::Claim(Object *p_object, const StringName &p_property, const Variant &p_value, How p_how) {
	ERR_FAIL_NULL(p_object);
	Claimed *one = find_claimed(p_object, p_property);
	if (one) {
		one->note_own_hand(p_object);
	} else {
		one = &claimed.of(p_object).emplace_back(p_object, Place(p_property));
		tell_copies(p_object);
	}
	id = p_object->get_instance_id();
	serial = ++last_serial;
	one->claimants.push_back({ serial, p_how, p_value });
	write_what_shows(*one, p_object);
}

// The claimant may be one of any of the object's properties.
template <typename F>
static void with_claimant(uint64_t id, int64_t serial, F then) {
	ClaimedOnes *all = serial ? claimed.find(id) : nullptr;
	Object *object = all ? ObjectDB::get_instance(id) : nullptr;
	if (!object) {
		return;
	}
	for (Claimed &one : *all) {
		for (Claimant &claimant : one.claimants) {
			if (claimant.serial == serial) {
				return then(object, one, claimant);
			}
		}
	}
}

void Claim::show(const Variant &p_value) const {
	with_claimant(id, serial, [&](Object *object, Claimed &one, Claimant &claimant) {
		one.note_own_hand(object);
		claimant.value = p_value;
		write_what_shows(one, object);
	});
}

void Claim::end() {
	with_claimant(id, std::exchange(serial, 0), [](Object *object, Claimed &one, Claimant &claimant) {
		one.note_own_hand(object);
		one.claimants.erase(one.claimants.begin() + (&claimant - one.claimants.data()));
		if (!one.claimants.empty()) {
			return write_what_shows(one, object);
		}
		Claimed last = one;
		ClaimedOnes &all = claimed.of(object);
		all.erase(all.begin() + (&one - all.data()));
		if (all.empty()) {
			claimed.forget(object);
		}
		tell_copies(object);
		write_what_shows(last, object);
	});
}

bool Claim::is_in_force() const {
	bool found = false;
	with_claimant(id, serial, [&](Object *, Claimed &, Claimant &) { found = true; });
	return found;
}

void godot::end_after(const Node *p_machine, double p_seconds, std::vector<Claim> p_claims) {
	if (p_seconds > 0 && p_machine->is_inside_tree()) {
		after_game_seconds(p_machine, p_seconds,
				late_call(p_machine->get_tree(), "For a while: over",
						[claims = std::move(p_claims)](SceneTree *, const LateArguments &) {
							for (Claim claim : claims) {
								claim.end();
							}
						}));
	}
}

// For good.

Variant godot::value_underneath(const Object *p_object, const StringName &p_property) {
	if (Claimed *one = find_claimed(p_object, p_property)) {
		one->note_own_hand(p_object);
		return one->underneath;
	}
	const ClaimedQuality *quality = ClaimedQuality::named(p_property);
	return quality ? quality->read(p_object) : p_object->get(p_property);
}

Variant godot::value_underneath(const Object *p_object, const NodePath &p_property) {
	return find_claimed(p_object, String(p_property)) || p_property.get_subname_count() == 0
			? value_underneath(p_object, StringName(String(p_property)))
			: p_object->get_indexed(p_property);
}

// Of "modulate:a" in "modulate" it is "a". Empty for what doesn't lie in it.
static StringName name_inside(const StringName &whole, const Place &part) {
	return !part.inside.is_empty() && is_same(part.inside.get_name(0), whole)
			? StringName(part.inside.get_concatenated_subnames())
			: StringName();
}

static void change_underneath(Claimed &one, Object *object, const Variant &value) {
	one.note_own_hand(object);
	one.underneath = value;
	one.changed = ++last_serial;
	tell_copies(object);
}

void godot::change_for_good(Object *p_object, const StringName &p_property, const Variant &p_value) {
	if (Claimed *one = find_claimed(p_object, p_property)) {
		change_underneath(*one, p_object, p_value);
		return write_what_shows(*one, p_object);
	}
	Variant value = p_value;
	if (ClaimedOnes *all = claimed.find(p_object)) {
		for (Claimed &one : *all) {
			const StringName inside = name_inside(p_property, one.place);
			bool is_there = false;
			const Variant part = is_empty(inside) ? Variant() : value.get_named(inside, is_there);
			if (is_there) {
				change_underneath(one, p_object, part);
				one.shown = one.to_show();
				value.set_named(inside, one.shown, is_there);
			}
		}
	}
	if (const ClaimedQuality *quality = ClaimedQuality::named(p_property)) {
		quality->write(p_object, value);
	} else {
		p_object->set(p_property, value);
	}
}

void godot::change_for_good(Object *p_object, const NodePath &p_property, const Variant &p_value) {
	const StringName name = String(p_property);
	if (p_property.get_subname_count() == 0 || find_claimed(p_object, name)) {
		change_for_good(p_object, name, p_value);
	} else {
		p_object->set_indexed(p_property, p_value);
	}
}

// Copies.

static void settle(Node *joined) {
	if (!joined->has_meta(note_for_copies()) || claimed.find(joined)) {
		return;
	}
	const Dictionary note = joined->get_meta(note_for_copies());
	joined->remove_meta(note_for_copies());
	for (const Variant &property : note.keys()) {
		Place(property).write(joined, note[property]);
	}
}

void godot::settle_copies(SceneTree *p_tree) {
	p_tree->connect(
			TW_NAME("node_added"), late_call(p_tree, "Settle a copy", [](SceneTree *, const LateArguments &joined) {
				if (Node *node = as_node(joined[0])) {
					settle(node);
					take_off_copied_nudges(node);
				}
			}));
}
