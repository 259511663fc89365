/*
 * Moves a property of an object towards all or nothing with a tween, while a claim covers the
 * value underneath. A fade that begins here has an entry in `fades` and metadata for scripts; a
 * copy or a script's own fade has the metadata alone, so both are asked for. take() clears the two
 * and hands back the claims, which begin() and settle() let go only afterwards. end() and hold()
 * get there through settle().
 */
#include "fading.hpp"

#include "property_tween.hpp"

#include <godot_cpp/classes/callback_tweener.hpp>

using namespace godot;

// A script changes the amount itself, and may have left that half way. A copy has the same metadata, but its amount is
// whole.
bool Fading::is_scripted(const Object *p_object) {
	return p_object->has_meta(whole.get()) &&
			(!p_object->has_meta(tween.get()) || scripted_change(p_object, tween.get()).is_valid());
}

bool Fading::is_under_way(const Object *p_object) {
	return fades.find(p_object) || is_scripted(p_object);
}

bool Fading::is_there(const Object *p_object) {
	const bool is_told = is_scripted(p_object) && p_object->has_meta(comes.get());
	return as_truth(is_told ? p_object->get_meta(comes.get()) : value_underneath(p_object, there.get()));
}

double Fading::share_of(const Object *p_object, double p_otherwise) {
	if (const Fade *own = fades.find(p_object)) {
		return own->amount.value();
	}
	const double all = is_scripted(p_object) ? as_number(p_object->get_meta(whole.get())) : 0;
	// An amount of 0.2 where 0.8 is the whole gives a share of 0.25. A whole of 0 has no share to
	// tell, hence the other value.
	return all > 0 ? as_number(value_underneath(p_object, amount.get())) / all : p_otherwise;
}

// What it claims stays until the next one stands.
Fading::Fade Fading::take(Object *p_object) {
	Fade last;
	if (const Fade *own = fades.find(p_object)) {
		last = *own;
		fades.forget(p_object);
	} else if (is_scripted(p_object)) {
		change_for_good(p_object, amount.get(), as_number(p_object->get_meta(whole.get())));
	}
	cancel_scripted_change(p_object, tween.get());
	p_object->remove_meta(comes.get());
	p_object->remove_meta(whole.get());
	return last;
}

void Fading::begin(Object *p_object, bool p_comes, const Ref<Tween> &p_tween, double p_seconds) {
	const uint64_t id = p_object->get_instance_id();
	Fade fade;
	if (!p_comes) {
		fade.there = Claim(p_object, there.get(), true);
	}
	if (!ObjectDB::get_instance(id)) {
		return;
	}
	const EndedChange earlier(p_object, comes.get());
	// Read before take() drops the earlier fade, so that one turned round at 0.3 goes on from 0.3.
	const double share = share_of(p_object, p_comes ? 0 : 1);
	fade.amount = Claim(p_object, amount.get(), share, Claim::FADE);
	Fade last = take(p_object);
	last.amount.end();
	fades.of(p_object) = fade;

	p_tween->tween_method(late_call(p_object, "Fade: step",
								  [amount = fade.amount](Object *, const LateArguments &now) { amount.show(now[0]); }),
			share, p_comes ? 1.0 : 0.0, p_seconds);
	p_tween->tween_callback(
			late_call(p_object, "Fade: over", [this](Object *object, const LateArguments &) { settle(object); }));
	p_object->set_meta(comes.get(), p_comes);
	p_object->set_meta(whole.get(), value_underneath(p_object, amount.get()));
	keep_change(p_object, comes.get(), p_tween, names.tween);

	if (p_comes) {
		change_for_good(p_object, there.get(), true);
	} else {
		change_underneath(p_object, there.get(), false);
	}
	// Only now, when the property has its new value underneath: an earlier fade out that is turned
	// round would otherwise hide the thing for a moment.
	last.there.end();
}

void Fading::settle(Object *p_object) {
	Fade last = take(p_object);
	last.there.end();
	last.amount.end();
}

void Fading::end(Object *p_object) {
	// A copy comes with nothing but the metadata.
	if (fades.find(p_object) || p_object->has_meta(tween.get()) || p_object->has_meta(whole.get())) {
		const EndedChange earlier(p_object, comes.get());
		settle(p_object);
	}
}

void Fading::hold(Object *p_object) {
	if (const Fade *own = fades.find(p_object)) {
		// An amount of 0.8 that is half faded stays at 0.4 for good. Without this, end() would
		// bring back the 0.8.
		change_for_good(p_object, amount.get(),
				worked_out(value_underneath(p_object, amount.get()), Variant::OP_MULTIPLY, own->amount.value()));
		if (own->there.is_in_force()) {
			change_underneath(p_object, there.get(), own->there.value());
		}
	}
	end(p_object);
}
