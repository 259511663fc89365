/*
 * Lays temporary values over an object's properties and brings back what lies beneath when they
 * end. For each object, `claimed` holds one record per property. A change to an existing record
 * first calls note_own_hand(), which takes in what others wrote since, then alters the record,
 * then calls write_what_shows(), which works the claimants out over the value underneath and
 * writes the result if it differs. That write may run code that changes the records, so it comes
 * last. Metadata on nodes repeats the values underneath for copies.
 */
#include "claims.hpp"

#include "marks.hpp"
#include "own_hand.hpp"

#include "toolbox/motion/placing.hpp"

#include "base/beside.hpp"
#include "base/nodes.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/core/math.hpp>

#include <algorithm>

using namespace godot;

namespace {

// One claim as the record keeps it. The Claim outside holds only the object's id and the serial,
// by which with_claimant() finds this.
struct Claimant {
	int64_t serial;
	Claim::How how;
	NodePath path;
	Variant value;
	// Something was changed for good since it came.
	bool is_overruled = false;
};

// A property with all claims on it and on what lies inside it.
struct Claimed {
	// A bare pointer, so with_claimant() makes sure that the id is still valid before it uses
	// this.
	Object *object;
	// Names the whole property, so claims on "modulate" and "modulate:a" share one record and are
	// worked out together.
	std::shared_ptr<const ClaimedName> name;
	Variant underneath;
	// What was written last, to tell whether somebody else has written since.
	Variant shown;
	// The oldest first, but the firm ones last.
	std::vector<Claimant> claimants;
	// By now or before. A nudge has to leave no trace, and even the slowest mover has to get on.
	bool is_nudged = false;
	// By how much has to be told to copies. That of a light that wavers just has its full energy.
	bool is_moved = false;
	bool has_place = false;
	bool bobs = false;
	// A count and not a flag, as several NudgesOff may live at once.
	int32_t nudges_off = 0;
	OwnHand own_hand;

	// Members are set in the order they are declared: name has to be there before underneath is
	// read through it, and underneath before shown copies it.
	Claimed(Object *p_object, const StringName &p_whole) :
			object(p_object), name(claimed_name(p_whole)), underneath(name->read_on(p_object)), shown(underneath) {}

	void add(const Claimant &p_claimant);
	bool is_shown(const Variant &p_value) const { return is_nudged ? p_value == shown : is_about(p_value, shown); }
	void note_own_hand();
	Variant to_show() const;
	// A steady claim takes the change over, and shows it at once.
	template <typename F>
	void change(F p_change) {
		// With a steady red claim on "modulate", a change of "modulate:a" to 0.5 gives that claim
		// red at 0.5, as the change is made to the whole and the claimant's part is taken out
		// again.
		underneath = p_change(underneath);
		for (Claimant &claimant : claimants) {
			claimant.is_overruled = true;
			if (claimant.how == Claim::STEADY || claimant.how == Claim::OPPOSITE) {
				// An opposite claim would turn the new value round again, so it becomes a steady
				// one that holds it.
				claimant.how = Claim::STEADY;
				claimant.value = part_of(p_change(with_part(shown, claimant.path, claimant.value)), claimant.path);
			}
		}
	}

private:
	Variant changed_by_hand(const Variant &p_value, const Variant &p_now) const;
	Variant shown_by(const Claimant &p_claimant, const Variant &p_below) const;
};

using ClaimedOnes = std::vector<Claimed>;

Beside<ClaimedOnes> claimed;
// Serials start at 1, since 0 marks a Claim that holds nothing.
int64_t last_serial = 0;

// The pointer leads into a vector, so it is good only until a record of the same object is added
// or erased.
Claimed *find_claimed(const Object *object, const StringName &property) {
	if (ClaimedOnes *all = claimed.find(object)) {
		for (Claimed &one : *all) {
			if (is_same(one.name->whole, property)) {
				return &one;
			}
		}
	}
	return nullptr;
}

} // namespace

static bool is_nudge(Claim::How how) {
	return how == Claim::NUDGE || how == Claim::BOB || how == Claim::SWAY;
}

// A newcomer goes on top of the others but below the first firm one; a firm one goes to the very
// end. The flags are only ever set here, so they last as long as the record, even when the claim
// that set them has ended.
void Claimed::add(const Claimant &p_claimant) {
	const auto is_above = [&](const Claimant &other) { return other.how == Claim::FIRM; };
	const auto end = claimants.end();
	claimants.insert(p_claimant.how == Claim::FIRM ? end : std::find_if(claimants.begin(), end, is_above), p_claimant);
	const bool wavers = p_claimant.how == Claim::SHARE && underneath.get_type() == Variant::FLOAT;
	is_moved |= is_nudge(p_claimant.how);
	is_nudged |= wavers || is_moved;
	has_place |= wavers || p_claimant.how == Claim::SWAY;
	bobs |= p_claimant.how == Claim::BOB;
}

Variant Claimed::changed_by_hand(const Variant &p_value, const Variant &p_now) const {
	// Where bits are claimed, only those that were flipped by hand are carried over. With 5 shown,
	// 7 found and 8 underneath, the flipped bit is 2 and the result is 10.
	if (p_now.get_type() == Variant::INT && claimants[0].path.get_subname_count() > 1) {
		const int64_t bits = int64_t(p_now) ^ int64_t(shown);
		return (int64_t(p_value) & ~bits) | (int64_t(p_now) & bits);
	}
	return with_change(p_value, shown, p_now);
}

Variant Claimed::shown_by(const Claimant &p_claimant, const Variant &p_below) const {
	// Switched off means false for a bool, or disabled for process_mode. A restless claim gives
	// way only if that is so and something was changed for good since it came.
	const bool is_off = underneath.get_type() == Variant::BOOL
			? !bool(underneath)
			: is_same(name->whole, TW_NAME("process_mode")) && int64_t(underneath) == Node::PROCESS_MODE_DISABLED;
	const bool is_truth = p_below.get_type() == Variant::BOOL;
	switch (p_claimant.how) {
		case Claim::SHARE:
		// A truth shows only if both are true; a number is multiplied, so 2.0 with a share of 0.5
		// shows 1.0.
		case Claim::FADE:
			return is_truth ? Variant(bool(p_below) && bool(p_claimant.value))
							: worked_out(p_below, Variant::OP_MULTIPLY, p_claimant.value);
		case Claim::OPPOSITE:
			return is_truth ? Variant(!bool(p_below)) : worked_out(p_below, Variant::OP_MULTIPLY, -1);
		case Claim::RESTLESS:
			return p_claimant.is_overruled && is_off ? p_below : p_claimant.value;
		case Claim::NUDGE:
		case Claim::BOB:
		case Claim::SWAY:
			return nudges_off > 0 ? p_below : worked_out(p_below, Variant::OP_ADD, p_claimant.value);
		default:
			return p_claimant.value;
	}
}

// Each claimant works on what those before it have left at its path. With 1.0 underneath, a share
// of 0.5 and then a nudge of 0.2 show 0.7.
Variant Claimed::to_show() const {
	Variant value = underneath;
	for (const Claimant &claimant : claimants) {
		value = with_part(value, claimant.path, shown_by(claimant, part_of(value, claimant.path)));
	}
	return value;
}

// Copies and saved scenes come with the metadata that tells what to put right: a list of each property, what lies
// underneath, and for a nudged one what shows. Every change needs a new list, as a packed scene goes on sharing that of
// the node.
static const StringName &note_for_copies() {
	return TW_NAME("tarnwick_underneath");
}

static void tell_copies(Object *object) {
	if (!as_class<Node>(object)) {
		return;
	}
	Array note;
	if (const ClaimedOnes *all = claimed.find(object)) {
		// Three places for each property. The third stays Nil unless the property was nudged, and
		// settle_copy() tells the two cases apart by that.
		note.resize(int64_t(3 * all->size()));
		int64_t at = 0;
		for (const Claimed &one : *all) {
			note[at] = one.name->whole;
			note[at + 1] = one.underneath;
			if (one.is_moved) {
				note[at + 2] = one.shown;
			}
			at += 3;
		}
	}
	// Setting metadata to Nil removes it, so a node without claims carries no note.
	object->set_meta(note_for_copies(), note.is_empty() ? Variant() : Variant(note));
}

void Claimed::note_own_hand() {
	const Variant now = name->read_on(object);
	if (is_shown(now)) {
		return;
	}
	Variant written = now;
	// What was written where a fade lies is replaced by what showed there, so it doesn't count as
	// a change and never reaches the value underneath.
	for (const Claimant &claimant : claimants) {
		if (claimant.how == Claim::FADE) {
			written = with_part(written, claimant.path, part_of(shown, claimant.path));
		}
	}
	if (!is_shown(written)) {
		const Variant meant = bobs ? moved_along(underneath, shown, written)
				: is_nudged		   ? own_hand.underneath(underneath, shown, written, has_place)
								   : Variant();
		// For a nudged property the value is already worked out, so underneath and steady claims
		// get the same one. Otherwise the difference made by hand is applied to each by itself.
		change([&](const Variant &value) { return is_nudged ? meant : changed_by_hand(value, written); });
	}
	// This takes what was really found, not `written`, so that write_what_shows() sees the
	// difference and writes a fade's value again.
	shown = now;
	tell_copies(object);
}

// The last thing to do with a record: whoever hears of the change may change the records, too.
static void write_what_shows(Claimed &one, Object *object) {
	const Variant value = one.to_show();
	if (one.is_shown(value)) {
		return;
	}
	// The id and the name are copied because the write may end claims and so destroy the record,
	// or free the object. After it, `one` must not be touched.
	const uint64_t id = object->get_instance_id();
	const auto name = one.name;
	const bool is_nudged = one.is_nudged;
	if (is_nudged) {
		one.own_hand.may_give_back(one.shown);
	}
	// Set before the write, so that a note_own_hand() called from within it doesn't take this
	// value for somebody else's.
	one.shown = value;
	name->write_on(object, value);
	Object *still = is_nudged && UtilityFunctions::is_instance_id_valid(id) ? object : nullptr;
	if (Claimed *same = still ? find_claimed(still, name->whole) : nullptr) {
		// It may have kept fewer digits.
		same->shown = name->read_on(still);
		if (same->is_moved) {
			tell_copies(still);
		}
	}
}

// Claims.

Claim::Claim(Object *p_object, const StringName &p_property, const Variant &p_value, How p_how) {
	// With no object the claim stays as empty as a default one, and showing or ending it does
	// nothing.
	ERR_FAIL_NULL(p_object);
	const auto way = claimed_name(p_property);
	const Placing placing(is_nudge(p_how) ? p_object : nullptr);
	Claimed *one = find_claimed(p_object, way->whole);
	if (one) {
		one->note_own_hand();
	} else {
		// Made before it is put into the list, since making it reads the property, which can run a
		// script's getter.
		Claimed made(p_object, way->whole);
		one = &claimed.of(p_object).emplace_back(std::move(made));
	}
	id = p_object->get_instance_id();
	serial = ++last_serial;
	one->add({ serial, p_how, way->path, p_value });
	// Told even if the new claim changes nothing that shows, as the note needs the value
	// underneath from now on.
	tell_copies(p_object);
	write_what_shows(*one, p_object);
}

// The claimant may be one of any of the object's properties.
template <typename F>
static void with_claimant(uint64_t id, int64_t serial, F then) {
	ClaimedOnes *all = serial ? claimed.find(id) : nullptr;
	if (!all || all->empty() || !UtilityFunctions::is_instance_id_valid(id)) {
		return;
	}
	Object *object = all->front().object;
	for (Claimed &one : *all) {
		for (Claimant &claimant : one.claimants) {
			if (claimant.serial == serial) {
				const Placing placing(one.is_nudged ? object : nullptr);
				// Leaves both loops at once, as end() erases from the very vectors they go
				// through.
				return then(object, one, claimant);
			}
		}
	}
}

void Claim::show(const Variant &p_value) const {
	with_claimant(id, serial, [&](Object *object, Claimed &one, Claimant &claimant) {
		// Has to come before the new value is written, or a value set by hand in the meantime
		// would be lost.
		one.note_own_hand();
		claimant.value = p_value;
		write_what_shows(one, object);
	});
}

Variant Claim::value() const {
	Variant value;
	with_claimant(id, serial, [&](Object *, Claimed &, Claimant &claimant) { value = claimant.value; });
	return value;
}

void Claim::end() {
	// The serial is cleared before anything runs, so a second end(), even one called from within
	// this one, finds nothing.
	with_claimant(id, std::exchange(serial, 0), [](Object *object, Claimed &one, Claimant &claimant) {
		one.note_own_hand();
		one.claimants.erase(one.claimants.begin() + (&claimant - one.claimants.data()));
		if (!one.claimants.empty()) {
			return write_what_shows(one, object);
		}
		// The last claim takes the record with it. It is moved out and erased before the write, so
		// whoever hears of the change finds the property unclaimed. Without claimants, to_show()
		// gives the value underneath.
		Claimed last = std::move(one);
		ClaimedOnes &all = claimed.of(object);
		all.erase(all.begin() + (&one - all.data()));
		if (all.empty()) {
			claimed.forget(object);
		}
		tell_copies(object);
		write_what_shows(last, object);
	});
}

void godot::end_all(std::vector<Claim> &r_claims) {
	// The list is emptied first, so that claims added to it by code that runs meanwhile don't
	// disturb the loop.
	for (std::vector<Claim> ended = std::exchange(r_claims, {}); !ended.empty(); ended.pop_back()) {
		ended.back().end();
	}
}

bool Claim::is_in_force() const {
	bool found = false;
	with_claimant(id, serial, [&](Object *, Claimed &, Claimant &) { found = true; });
	return found;
}

// For good.

Variant godot::value_underneath(const Object *p_object, const StringName &p_property) {
	const auto way = claimed_name(p_property);
	if (Claimed *one = find_claimed(p_object, way->whole)) {
		// Takes in what was written by hand, so that the answer counts it already.
		one->note_own_hand();
		return part_of(one->underneath, way->path);
	}
	return way->read_on(p_object);
}

// What nobody claims is just written.
template <typename F>
static void change_claimed(Object *object, const StringName &property, const Variant &value, F change) {
	const auto way = claimed_name(property);
	Claimed *one = find_claimed(object, way->whole);
	if (!one) {
		return way->write_on(object, value);
	}
	one->note_own_hand();
	// `change` gets a function that puts the new value at its path into whatever whole it is
	// given, so the callers decide which of the record's values it applies to.
	change(*one, [&](const Variant &whole) { return with_part(whole, way->path, value); });
	tell_copies(object);
	write_what_shows(*one, object);
}

void godot::change_for_good(Object *p_object, const StringName &p_property, const Variant &p_value) {
	change_claimed(p_object, p_property, p_value, [](Claimed &one, auto changed) { one.change(changed); });
}

void godot::change_underneath(Object *p_object, const StringName &p_property, const Variant &p_value) {
	// Claimants aren't marked as overruled and steady ones keep their values. A share still
	// follows at once, as to_show() starts from underneath.
	change_claimed(p_object, p_property, p_value,
			[](Claimed &one, auto changed) { one.underneath = changed(one.underneath); });
}

void godot::change_what_shows(Object *p_object, const StringName &p_property, const Variant &p_value) {
	change_claimed(p_object, p_property, p_value, [&](Claimed &one, auto) { one.claimants.back().value = p_value; });
}

// Nudges.

static void switch_nudges(uint64_t id, int32_t off) {
	// The names are gathered first, as each write below may change the records. For the same
	// reason the object and its record are looked up anew for each name.
	std::vector<StringName> nudged;
	if (const ClaimedOnes *all = claimed.find(id)) {
		for (const Claimed &one : *all) {
			if (one.is_nudged) {
				nudged.push_back(one.name->whole);
			}
		}
	}
	for (const StringName &property : nudged) {
		Object *object = ObjectDB::get_instance(id);
		if (Claimed *one = object ? find_claimed(object, property) : nullptr) {
			const Placing placing(object);
			one->note_own_hand();
			// A property first nudged while a NudgesOff lives was never counted up, so the count
			// must not fall below 0 when that one goes.
			one->nudges_off = MAX(one->nudges_off + off, 0);
			write_what_shows(*one, object);
		}
	}
}

NudgesOff::NudgesOff(Object *p_object) : id(p_object && claimed.find(p_object) ? p_object->get_instance_id() : 0) {
	if (id) {
		switch_nudges(id, 1);
	}
}

NudgesOff::~NudgesOff() {
	if (id) {
		switch_nudges(id, -1);
	}
}

// Copies.

void godot::settle_copy(Node *p_copy) {
	// A node with claims of its own carries the note for its copies, so it is left alone.
	const Array note = claimed.find(p_copy) ? Array() : Array(p_copy->get_meta(note_for_copies(), Array()));
	if (note.is_empty()) {
		return;
	}
	p_copy->remove_meta(note_for_copies());
	for (int64_t i = 0; i + 2 < note.size(); i += 3) {
		const auto name = claimed_name(note[i]);
		const Variant &underneath = note[i + 1];
		const Variant &shown = note[i + 2];
		const bool is_nudged = shown.get_type() != Variant::NIL;
		const Placing placing(is_nudged ? p_copy : nullptr);
		// A nudged property may have been moved since it was copied, so its present value is read
		// and taken into account. Any other simply gets the value underneath.
		name->write_on(p_copy, is_nudged ? moved_along(underneath, shown, name->read_on(p_copy)) : underneath);
	}
}

// The name has to be the one in note_for_copies(), so the two can only be changed together.
static const LookAtCopies with_claims("tarnwick_underneath", &settle_copy);
