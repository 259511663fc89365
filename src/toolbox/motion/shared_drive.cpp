#include "shared_drive.hpp"

#include "body.hpp"
#include "frame_record.hpp"
#include "walking.hpp"

#include "base/physics_frame.hpp"

using namespace godot;

// The body keeps count of who drives it. With one driver, what that one left of its last direction is dropped, or a
// circling body would drift outward. With more, it is another's share.
void godot::drive_along(Node *body, const Variant &direction, double speed, bool sideways) {
	with_character(body, [&](auto &own) {
		using Vector = VectorOf<std::decay_t<decltype(own)>>;
		constexpr real_t next_to_nothing = 0.001;
		const Vector way = walked(unit_along(as_vector_of(own, direction)), sideways);
		const Vector along = way.length() > next_to_nothing ? way.normalized() : Vector();
		if (!is_flat<std::decay_t<decltype(own)>> && along == Vector()) {
			return;
		}

		enum { FRAME, DRIVES, DRIVES_BEFORE, VELOCITY, SIZE };
		Array record = record_on(own, TW_NAME("tarnwick_drive"), SIZE);
		const int64_t frame = physics_frame();
		const int64_t last_frame = record[FRAME];
		const int64_t drives = last_frame == frame ? int64_t(record[DRIVES]) : 0;
		if (drives == 0) {
			record[DRIVES_BEFORE] = last_frame == frame - 1 ? int64_t(record[DRIVES]) : 0;
		}
		const int64_t drives_before = record[DRIVES_BEFORE];

		Vector velocity = walked(own.get_velocity(), sideways);
		const bool is_alone = drives == 0 && drives_before <= 1;
		const bool is_left_over = drives_before == 1 && velocity.is_equal_approx(as_vector_of(own, record[VELOCITY]));
		if (is_alone && (is_left_over || sideways)) {
			velocity = along * velocity.dot(along);
		}
		velocity += along * (real_t(speed) - velocity.dot(along));
		set_walked_velocity(own, velocity, sideways);

		record[FRAME] = frame;
		record[DRIVES] = drives + 1;
		record[VELOCITY] = velocity;
	});
}
