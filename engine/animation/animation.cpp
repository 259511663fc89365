/*
 * Holds a clip's keyed tracks, works out a track's value at a given time, and saves and loads the
 * tracks as properties. get_value_at finds the two keys around the time through find_key, eases
 * the weight between them and mixes their values, in a straight line or through four points.
 * Looping tracks also mix across the seam from the last key to the first. Saved names such as
 * "tracks/0/keys" pass from _set and _get to set_track and get_track, and a track has to be
 * created by its "type" before its other parts can be set.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/core/property_info.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/packed_float32_array.hpp>

#include <algorithm>

namespace godot {

// Keeps the length above zero, so that it can serve as a divisor when times are wrapped around a
// loop.
void Animation::set_length(double p_time_sec) {
	length = MAX(p_time_sec, 0.001);
	emit_changed();
}

// Index of the last key at or just after p_time, within CMP_EPSILON, or -1 if there is none. The
// binary search needs the keys in ascending order of time. With keys at 0, 0.5 and 1, a time of
// 0.7 finds the third key as the first later one, and so returns 1.
int Animation::Track::find_key(double p_time) const {
	const auto after = std::upper_bound(keys.begin(), keys.end(), p_time + CMP_EPSILON,
			[](double time, const Key &key) { return time < key.time; });
	return int(after - keys.begin()) - 1;
}

// Through four points, of which the middle two are p_from and p_to. Times are counted from p_from's.
static Variant mix_smoothly(const Variant &p_before, const Variant &p_from, const Variant &p_to, const Variant &p_after,
		double p_weight, double p_before_time, double p_to_time, double p_after_time) {
	const double time = p_weight * p_to_time;
	// Where two times coincide, as with a neighbour that is missing and repeated, the first value
	// is taken instead of dividing by zero.
	const auto mix = [time](const Variant &from, const Variant &to, double start, double end) {
		return Tween::mix(from, to, start == end ? 0.0f : float((time - start) / (end - start)));
	};
	const Variant first = mix(p_before, p_from, p_before_time, 0);
	const Variant second = mix(p_from, p_to, 0, p_to_time);
	const Variant third = mix(p_to, p_after, p_to_time, p_after_time);
	// Three straight mixes are narrowed to two and then to one. At weight 0 this comes out as
	// p_from and at weight 1 as p_to, so the curve passes through both keys.
	return mix(mix(first, second, p_before_time, p_to_time), mix(second, third, 0, p_after_time), 0, p_to_time);
}

// Returns a nil Variant if no key lies within the length; AnimationMixer::collect skips the track
// then.
Variant Animation::get_value_at(const Track &p_track, double p_time) const {
	const std::vector<Key> &keys = p_track.keys;
	// Keys beyond the end aren't reached.
	const int last = p_track.find_key(length);
	if (last < 0) {
		return Variant();
	}
	const bool wraps = loop_mode == LOOP_LINEAR && p_track.loop_wrap;
	// Is -1 before the first key and stops at last, so both ends fall through to the wrapping or
	// holding branches below.
	int from = std::min(p_track.find_key(p_time), last);
	int to = from + 1;
	double start = 0.0;
	double end = 0.0;
	if (from >= 0 && from < last) {
		start = keys[size_t(from)].time;
		end = keys[size_t(to)].time;
	} else if (wraps) {
		// Before the first key the last one is moved back by a length, and after the last key the
		// first one is moved on by it. With length 2 and keys at 0.5 and 1.5, time 0.2 lies
		// between -0.5 and 0.5 with weight 0.7, and time 1.8 between 1.5 and 2.5 with weight 0.3.
		start = keys[size_t(last)].time - (from < 0 ? length : 0);
		end = keys[0].time + (from < 0 ? 0 : length);
		from = last;
		to = 0;
	} else {
		// Without wrapping, the first or last key's value holds outside the keys.
		return keys[size_t(MAX(from, 0))].value;
	}

	const Key &here = keys[size_t(from)];
	double weight = end > start ? (p_time - start) / (end - start) : 0.0;
	// A transition of 0 holds the key's value until the next key is reached.
	if (here.transition == 0 || p_track.interpolation == INTERPOLATION_NEAREST) {
		return here.value;
	}
	if (here.transition != 1) {
		weight = Math::ease(weight, here.transition);
	}
	const auto value = [&](int key) {
		const Variant &held = keys[size_t(key)].value;
		// The shorter way round.
		const bool is_angle = p_track.interpolation >= INTERPOLATION_LINEAR_ANGLE && held.is_num();
		// Other angles are told relative to this key's. From 3.0 to -3.0 the difference is about
		// 0.283, so the mix runs on to 3.283 instead of back through 0.
		return is_angle ? Variant(double(here.value) + Math::angle_difference(double(here.value), double(held))) : held;
	};
	if (p_track.interpolation != INTERPOLATION_CUBIC && p_track.interpolation != INTERPOLATION_CUBIC_ANGLE) {
		return Tween::mix(here.value, value(to), float(weight));
	}
	// At either end the outer neighbour comes from the other side of the loop, or is the end key
	// itself once more.
	const int before = from > 0 ? from - 1 : wraps ? last : 0;
	const int after = to < last ? to + 1 : wraps ? 0 : last;
	// A neighbour taken across the seam has the wrong sign here, which the call below mends by one
	// length. With length 2 and keys at 0.5 and 1.5, the key before the first is 1.0 later, and so
	// counts as -1.0.
	const double before_time = keys[size_t(before)].time - here.time;
	const double after_time = keys[size_t(after)].time - keys[size_t(to)].time;
	return mix_smoothly(value(before), here.value, value(to), value(after), weight,
			before_time > 0 ? before_time - length : before_time, end - start,
			end - start + (after_time < 0 ? after_time + length : after_time));
}

// Tracks as they are saved.

static Dictionary keys_of(const Animation::Track &p_track) {
	PackedFloat32Array times;
	PackedFloat32Array transitions;
	Array values;
	for (const Animation::Key &key : p_track.keys) {
		times.push_back(float(key.time));
		transitions.push_back(float(key.transition));
		values.push_back(key.value);
	}
	Dictionary told;
	told["times"] = times;
	told["transitions"] = transitions;
	// Method tracks have no update mode to save.
	if (!p_track.is_method) {
		told["update"] = p_track.update;
	}
	told["values"] = values;
	return told;
}

// False means an unknown part or refused keys. "type" isn't handled here, because _set creates the
// track with it.
bool Animation::set_track(Track &r_track, const String &p_what, const Variant &p_value) {
	if (p_what == "path") {
		r_track.path = p_value;
	} else if (p_what == "interp") {
		r_track.interpolation = InterpolationType(int(p_value));
	} else if (p_what == "loop_wrap") {
		r_track.loop_wrap = p_value;
	} else if (p_what == "enabled") {
		r_track.enabled = p_value;
	} else if (p_what == "imported") {
		r_track.imported = p_value;
	} else if (p_what == "keys") {
		const Dictionary told = p_value;
		const PackedFloat32Array times = told.get("times", PackedFloat32Array());
		const PackedFloat32Array transitions = told.get("transitions", PackedFloat32Array());
		const Array values = told.get("values", Array());
		// Checked before anything is cleared, so a refused value leaves the track's old keys in
		// place.
		ERR_FAIL_COND_V(times.size() != values.size(), false);
		r_track.update = UpdateMode(int(told.get("update", UPDATE_CONTINUOUS)));
		r_track.keys.clear();
		// Keys keep the order in which they are given, which find_key needs to be ascending.
		// Missing transitions count as 1, which leaves the weight as it is.
		for (int64_t i = 0; i < times.size(); i++) {
			r_track.keys.push_back({ times[i], i < transitions.size() ? transitions[i] : 1.0f, values[i] });
		}
	} else {
		return false;
	}
	return true;
}

bool Animation::get_track(const Track &p_track, const String &p_what, Variant &r_value) const {
	if (p_what == "type") {
		r_value = p_track.is_method ? "method" : "value";
	} else if (p_what == "path") {
		r_value = p_track.path;
	} else if (p_what == "interp") {
		r_value = p_track.interpolation;
	} else if (p_what == "loop_wrap") {
		r_value = p_track.loop_wrap;
	} else if (p_what == "enabled") {
		r_value = p_track.enabled;
	} else if (p_what == "imported") {
		r_value = p_track.imported;
	} else if (p_what == "keys") {
		r_value = keys_of(p_track);
	} else {
		return false;
	}
	return true;
}

// The property list follows this order. "type" has to stay first, because setting it creates the
// track that the other parts are stored in.
static const char *const track_parts[] = { "type", "imported", "enabled", "path", "interp", "loop_wrap", "keys" };

bool Animation::_set(const StringName &p_name, const Variant &p_value) {
	const PackedStringArray parts = String(p_name).split("/");
	if (parts.size() != 3 || parts[0] != "tracks") {
		return false;
	}
	// A negative number turns into a huge index, which the comparisons with the track count then
	// refuse.
	const size_t index = size_t(parts[1].to_int());
	if (parts[2] == "type") {
		// Only the next free index may be given a type: with two tracks there, "tracks/2/type"
		// adds the third, and any other index fails.
		ERR_FAIL_COND_V(index != tracks.size(), false);
		const String type = p_value;
		ERR_FAIL_COND_V_MSG(type != "value" && type != "method", false,
				vformat("Animation tracks of the type '%s' can't be played here.", type));
		tracks.emplace_back().is_method = type == "method";
		return true;
	}
	return index < tracks.size() && set_track(tracks[index], parts[2], p_value);
}

bool Animation::_get(const StringName &p_name, Variant &r_value) const {
	const PackedStringArray parts = String(p_name).split("/");
	if (parts.size() != 3 || parts[0] != "tracks") {
		return false;
	}
	const size_t index = size_t(parts[1].to_int());
	return index < tracks.size() && get_track(tracks[index], parts[2], r_value);
}

void Animation::_get_property_list(List<PropertyInfo> *p_list) const {
	for (size_t i = 0; i < tracks.size(); i++) {
		for (const char *part : track_parts) {
			Variant value;
			// Read just for its type, which the property has to state.
			get_track(tracks[i], part, value);
			p_list->push_back(PropertyInfo(value.get_type(), vformat("tracks/%d/%s", i, part), PROPERTY_HINT_NONE, "",
					PROPERTY_USAGE_NO_EDITOR | PROPERTY_USAGE_INTERNAL));
		}
	}
}

void Animation::_bind_methods() {
	Binder<Animation> bind;
	bind.property("length", &Animation::set_length, &Animation::get_length);
	bind.property("loop_mode", &Animation::set_loop_mode, &Animation::get_loop_mode, PROPERTY_HINT_ENUM,
			"None,Linear,Ping-Pong");
	bind.field("step", &Animation::step);

	BIND_ENUM_CONSTANT(LOOP_NONE);
	BIND_ENUM_CONSTANT(LOOP_LINEAR);
	BIND_ENUM_CONSTANT(LOOP_PINGPONG);
}

} // namespace godot
