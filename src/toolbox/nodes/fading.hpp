#pragma once

#include "claims.hpp"

#include "base/beside.hpp"
#include "base/name.hpp"

#include <godot_cpp/classes/tween.hpp>

namespace godot {

// One way to come and go slowly: an item fades in and out of sight, a light is switched on and off. Whether the thing
// is there changes at once and for good; what is still to be seen of it, or not yet, is claimed. So whoever tints it,
// switches it off or copies it meanwhile needn't know that it fades. What a script writes there is written over.
//     static Fading sight({ "visible", "modulate:a", "tarnwick_fade", "tarnwick_fading_in", "tarnwick_alpha" });
//     sight.begin(label, false, label->create_tween(), 0.5);
class Fading {
public:
	struct Names {
		// The properties that tell whether it is there, and how much of it.
		const char *there;
		const char *amount;
		// What scripts find on it meanwhile: the Tween, whether it comes, and the amount when all of it is there.
		const char *tween;
		const char *comes;
		const char *whole;
	};

	explicit Fading(const Names &p_names) : names(p_names) {}

	// Also one that was stopped half way.
	bool is_under_way(const Object *p_object);
	// What goes counts as gone, and what comes as there.
	bool is_there(const Object *p_object);

	// Takes over from an earlier one where that has got to. Whoever hears that the thing is shown may free it, as with
	// the others below.
	void begin(Object *p_object, bool p_comes, const Ref<Tween> &p_tween, double p_seconds);
	// All of it is there, or nothing.
	void end(Object *p_object);
	// It stays as it is now.
	void hold(Object *p_object);

private:
	struct Fade {
		Claim amount;
		// Only of what goes.
		Claim there;
	};

	const Names names;
	CachedName there{ names.there };
	CachedName amount{ names.amount };
	CachedName tween{ names.tween };
	CachedName comes{ names.comes };
	CachedName whole{ names.whole };
	Beside<Fade> fades;

	bool is_scripted(const Object *p_object);
	double share_of(const Object *p_object, double p_otherwise);
	Fade take(Object *p_object);
	void settle(Object *p_object);
};

} // namespace godot
