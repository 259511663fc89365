#include "shared_drive.hpp"

#include "body.hpp"
#include "known_body.hpp"
#include "walking.hpp"

#include "base/physics_frame.hpp"

using namespace godot;

// The body keeps count of who drives it. With one driver, what that one left of its last direction is dropped, or a
// circling body would drift outward. With more, it is another's share.
void godot::drive_along(Node *body, const Vector3 &direction, double speed, bool sideways) {
	with_character(body, [&](auto &own) {
		using Vector = VectorOf<std::decay_t<decltype(own)>>;
		constexpr real_t next_to_nothing = 0.001;
		const Vector way = walked(unit_along(in_world_of(own, direction)), sideways);
		const Vector along = way.length() > next_to_nothing ? way.normalized() : Vector();
		if (!is_flat<std::decay_t<decltype(own)>> && along == Vector()) {
			return;
		}

		KnownBody::Drives &drives = KnownBody::of(own).drives;
		if (const int64_t frame = physics_frame(); drives.frame != frame) {
			drives.count_before = drives.frame == frame - 1 ? drives.count : 0;
			drives.count = 0;
			drives.frame = frame;
		}

		Vector velocity = walked(own.get_velocity(), sideways);
		const bool is_alone = drives.count == 0 && drives.count_before <= 1;
		const bool is_left_over = drives.count_before == 1 && in_3d(velocity).is_equal_approx(drives.velocity);
		if (is_alone && (is_left_over || sideways)) {
			velocity = along * velocity.dot(along);
		}
		velocity += along * (real_t(speed) - velocity.dot(along));
		set_walked_velocity(own, velocity, sideways);

		drives.count++;
		drives.velocity = in_3d(velocity);
	});
}
