#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/node_path.hpp>

#include <vector>

namespace godot {

class Animation : public Resource {
	GDCLASS(Animation, Resource)

public:
	enum LoopMode : int {
		LOOP_NONE = 0,
		LOOP_LINEAR = 1,
		LOOP_PINGPONG = 2,
	};

	enum InterpolationType : int {
		INTERPOLATION_NEAREST = 0,
		INTERPOLATION_LINEAR = 1,
		INTERPOLATION_CUBIC = 2,
		INTERPOLATION_LINEAR_ANGLE = 3,
		INTERPOLATION_CUBIC_ANGLE = 4,
	};

	enum UpdateMode : int {
		UPDATE_CONTINUOUS = 0,
		UPDATE_DISCRETE = 1,
		UPDATE_CAPTURE = 2,
	};

	// For whoever plays it.
	struct Key {
		double time;
		// The curve to the next key; see Math::ease.
		float transition;
		Variant value;
	};
	struct Track {
		// Calls methods instead of setting a property. The values are dictionaries then.
		bool is_method = false;
		bool enabled = true;
		bool imported = false;
		// After the last key comes the first when the animation loops.
		bool loop_wrap = true;
		NodePath path;
		InterpolationType interpolation = INTERPOLATION_LINEAR;
		UpdateMode update = UPDATE_CONTINUOUS;
		std::vector<Key> keys;

		// The last key up to then, or -1.
		int find_key(double p_time) const;
	};

private:
	double length = 1.0;
	double step = 1.0 / 30;
	LoopMode loop_mode = LOOP_NONE;
	std::vector<Track> tracks;

	bool set_track(Track &r_track, const String &p_what, const Variant &p_value);
	bool get_track(const Track &p_track, const String &p_what, Variant &r_value) const;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	void set_length(double p_time_sec);
	double get_length() const { return length; }
	// Players that use the clip already follow it.
	void set_loop_mode(LoopMode p_loop_mode) { loop_mode = p_loop_mode; }
	LoopMode get_loop_mode() const { return loop_mode; }

	const std::vector<Track> &get_tracks() const { return tracks; }
	// What lies between the keys at that time.
	Variant get_value_at(const Track &p_track, double p_time) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Animation::LoopMode);
