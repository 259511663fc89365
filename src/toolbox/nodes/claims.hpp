#pragma once

#include "claimed_name.hpp"

#include <godot_cpp/classes/node.hpp>

#include <vector>

namespace godot {

class TWMachineBase;

// What something has for a while: it is frozen, weightless, out of sight, kept running. Below lies the value that it
// has for good, and on that the claims, of which the newest shows. They end in any order, and whoever ends one needn't
// know what was there before:
//     own.hidden = Claim(ghost, TW_NAME("visible"), false, Claim::RESTLESS);
//     own.hidden.show(true);
//     own.hidden.end();
//
// A change for good goes underneath, so it stays when the claims have ended: see change_for_good(). So does what a
// script or anybody else has written by its own hand. Copies of a node and saved scenes get the values underneath.
// What lies inside a property is claimed and changed by a name of its own: "modulate:a", "modulate:rgb" for the colour
// without that, or "collision_mask:3" for the third layer.
class Claim {
public:
	enum How : uint8_t {
		// Keeps one value. A later change for good shows at once, and nothing of the claim is left.
		STEADY,
		// Goes on changing the value. A later change for good waits underneath, unless it switches the thing off.
		RESTLESS,
		// Its value is the share that is left of what lies below it: half the light, or none at all. What a script
		// writes of the light is taken as with SWAY.
		SHARE,
		// The same of what comes or goes slowly, but what others write there meanwhile is written over.
		FADE,
		// Keeps the opposite of what lies below it, whatever its value.
		OPPOSITE,
		// Is added to what lies below it: a kick, a recoil. Whatever else moves the thing moves it from there.
		NUDGE,
		// The same of one that never rests, as a walker's head: whoever else writes it goes on from what shows.
		BOB,
		// The same on a thing that has its place, as a gun has in the hand: what a script writes there once is a new
		// place, not a step.
		SWAY,
		// Lies on all others, whichever comes later. A later change for good waits underneath.
		FIRM,
	};

	// None. It may be shown and ended all the same.
	Claim() = default;
	Claim(Object *p_object, const StringName &p_property, const Variant &p_value, How p_how = STEADY);

	void show(const Variant &p_value) const;
	// What it shows, or would if no other lay on it. Nil once it has ended.
	Variant value() const;
	// Does nothing the second time, or once the object is gone.
	void end();

	bool is_in_force() const;
	Object *object() const { return ObjectDB::get_instance(id); }

private:
	uint64_t id = 0;
	int64_t serial = 0;
};

// The last first.
void end_all(std::vector<Claim> &r_claims);

// The value that stays when all claims have ended, and a change of it. Both are for any property, claimed or not, that
// says nothing of where a node is: for those see change_or_move_for_good().
Variant value_underneath(const Object *p_object, const StringName &p_property);
void change_for_good(Object *p_object, const StringName &p_property, const Variant &p_value);
// The same for one that isn't meant to be seen before the claims have ended.
void change_underneath(Object *p_object, const StringName &p_property, const Variant &p_value);
// The same for one that ends with the newest claim.
void change_what_shows(Object *p_object, const StringName &p_property, const Variant &p_value);

// A copy shows what its original did until it joins the tree. For whoever needs to see what lies underneath before
// that.
void settle_copy(Node *p_copy);

// As long as it lives, an object is free of its nudges. For whoever gives a node another parent, or writes where it is
// in several steps or under another name.
class NudgesOff {
public:
	// Any object, or none.
	explicit NudgesOff(Object *p_object);
	~NudgesOff();
	NudgesOff(const NudgesOff &) = delete;
	NudgesOff &operator=(const NudgesOff &) = delete;

private:
	// 0 unless it has any.
	uint64_t id = 0;
};

} // namespace godot
