/*
 * Moves a character by its velocity and lets it slide along what it meets. move_and_slide is the
 * way in: it first carries the body along with the floor of the last move, then hands over to
 * slide_on_ground or slide_freely. Both work in rounds: go tries a motion from the private
 * transform, look_at_hits sorts the hits into floor, wall and ceiling, and the remainder is bent
 * into the next motion. The node is placed once, at the end. What was found stays in the members
 * until the next move, which starts from on_floor and platform.
 */
#include <physics/character_body.hpp>

#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/collider.hpp>

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>

#include <cmath>

namespace godot {
namespace physics {

// A slope exactly at the limit is still a floor.
static constexpr float ANGLE_SLACK = 0.01f;

// The two transforms keep their position under different names. This pair gives the templates a
// reference they can both read and write through.
static Vector2 &origin_of(Transform2D &p_transform) {
	return p_transform.columns[2];
}

static Vector3 &origin_of(Transform3D &p_transform) {
	return p_transform.origin;
}

template <class D>
CharacterBody<D>::CharacterBody() {
	this->set_body_mode(Collider::KINEMATIC);
}

template <class D>
CharacterBody<D>::~CharacterBody() = default;

// Pieces of a move.

template <class D>
Motion<D> CharacterBody<D>::go(const Vector &p_motion, bool p_keeps_course, const RID &p_ignored) {
	// Starts at here and not at the node, so that the rounds of one move build on each other while
	// the node stays put.
	const Motion<D> result =
			this->try_motion(here, p_motion, { safe_margin, true, p_keeps_course, Motion<D>::MOST_HITS, p_ignored });
	origin_of(here) += result.travel;
	// Only motions that hit something are kept, so the size of this list is the number of slide
	// collisions a script can ask for.
	if (result.hit_count > 0) {
		collisions.push_back(result);
	}
	return result;
}

template <class D>
void CharacterBody<D>::land_on(const Hit<D> &p_hit) {
	on_floor = true;
	floor_normal = p_hit.normal;
	platform = p_hit.collider_rid;
	platform_velocity = p_hit.collider_velocity;
}

// Sorts by the cosine between normal and up. The result speaks of this motion alone, while
// on_floor, on_wall and on_ceiling gather up over the whole move. In floating mode each hit is a
// wall.
template <class D>
typename CharacterBody<D>::Surfaces CharacterBody<D>::look_at_hits(const Motion<D> &p_motion) {
	Surfaces met;
	// With the default 45 degrees this is about 0.700 instead of 0.707. Ground tilted by 30
	// degrees has a slope of 0.866 and is floor, 60 degrees gives 0.5 and is a wall, and a flat
	// ceiling gives -1.
	const float steepest = std::cos(floor_max_angle + ANGLE_SLACK);
	// What barred the way comes first and has the last word.
	for (int i = p_motion.hit_count - 1; i >= 0; i--) {
		const Hit<D> &hit = p_motion.hits[i];
		const float slope = hit.normal.dot(up_direction);
		if (motion_mode == MOTION_MODE_GROUNDED && slope >= steepest) {
			met.floor = true;
			land_on(hit);
		} else if (motion_mode == MOTION_MODE_GROUNDED && slope <= -steepest) {
			met.ceiling = on_ceiling = true;
		} else {
			met.wall = on_wall = true;
			wall_normal = hit.normal;
		}
	}
	return met;
}

// Asks the floor of the last move how fast it goes now, at the place where this body's origin is,
// so that a turning platform carries it round. Needs here to be set and on_floor and platform not
// yet cleared. A floor that is gone or has left its space carries nothing.
template <class D>
typename D::Vector CharacterBody<D>::get_carrying_velocity() {
	const Collider *floor = on_floor ? Collider::find(platform) : nullptr;
	if (!floor || !floor->get_space()) {
		return Vector();
	}
	return from_metres<D>(floor->get_velocity_at(to_metres(origin_of(here))));
}

// Looks for a floor below and puts the body on it. Without one that is flat enough nothing
// changes, neither the place nor on_floor.
template <class D>
void CharacterBody<D>::snap_to_floor() {
	const float length = std::max(floor_snap_length, safe_margin);
	const Motion<D> result =
			this->try_motion(here, up_direction * -length, { safe_margin, true, true, Motion<D>::MOST_HITS });
	for (int i = 0; i < result.hit_count; i++) {
		if (result.hits[i].normal.dot(up_direction) < std::cos(floor_max_angle + ANGLE_SLACK)) {
			continue;
		}
		land_on(result.hits[i]);
		// Within the margin it stands already. Otherwise it comes to stand right there, where nothing pushes it.
		if (result.travel.length() > safe_margin) {
			// The margin is a distance square to the floor, so along up it is longer by the slope.
			// With a margin of 0.08 and a cosine of 0.8 the lift is 0.1, and a travel of -0.5
			// along up becomes -0.4. Sideways travel is left out.
			const real_t lift = safe_margin / floor_normal.dot(up_direction);
			origin_of(here) += up_direction * (result.travel.dot(up_direction) + lift);
		}
		return;
	}
}

// The two ways to move.

template <class D>
void CharacterBody<D>::slide_on_ground(double p_delta, bool p_was_on_floor) {
	const Vector &up = up_direction;
	const bool rising = velocity.dot(up) > 0;
	Vector motion = velocity * real_t(p_delta);
	// Where it is heading, without rise or fall. It stays as it was at the start while motion gets
	// bent from round to round.
	const Vector along = motion.slide(up);

	for (int i = 0; i < max_slides; i++) {
		const Motion<D> result = go(motion, floor_stop_on_slope && i == 0);
		if (result.hit_count == 0) {
			break;
		}
		const Surfaces met = look_at_hits(result);
		const Vector &normal = result.hits[0].normal;

		// True if the velocity points straight down, since its direction and up then cancel out. A
		// velocity of zero leaves a length of 1 and doesn't count.
		if (on_floor && floor_stop_on_slope && (velocity.normalized() + up).length() < 0.01f) {
			// Nothing but its weight moves it, and the floor bears that.
			if (result.travel.length() <= safe_margin + real_t(CMP_EPSILON)) {
				// Taking back so small a travel keeps the body from creeping down the slope a
				// little each frame. A longer fall is kept.
				origin_of(here) -= result.travel;
			}
			velocity = Vector();
			break;
		}
		if (result.remainder.is_zero_approx()) {
			break;
		}

		if (met.wall && floor_block_on_wall && along.dot(wall_normal) <= 0) {
			// The wall's normal laid flat, which treats a steep slope like an upright wall: with
			// up (0, 1) the normal (0.8, 0.6) becomes (1, 0). Sliding along that takes away the
			// push into the wall but doesn't turn it into height.
			const Vector into = wall_normal.slide(up).normalized();
			motion = result.remainder.slide(into);
			velocity = velocity.slide(into);
			// In a corner the second wall would lead it back out, and the first one in again in the next frame.
			bool is_stopped = motion.slide(up).dot(along) < 0;
			if (p_was_on_floor && !rising) {
				// Who presses against a steep slope mustn't be pushed up on it bit by bit.
				if (result.travel.length() <= safe_margin + real_t(CMP_EPSILON)) {
					origin_of(here) -= result.travel;
				}
				if (!on_floor) {
					snap_to_floor();
				}
				// True when heading into the wall by less than wall_min_slide_angle off its flat
				// normal. At the default 15 degrees the cosine has to exceed about 0.966.
				is_stopped |= along.normalized().dot(-into) > std::cos(wall_min_slide_angle);
			}
			if (is_stopped) {
				motion = up * motion.dot(up);
				velocity = up * velocity.dot(up);
			}
			// On a floor nothing up or down is left to do. In the air a falling body glides down
			// the wall's real surface, not the flattened one.
			if (on_floor) {
				motion = motion.slide(up);
			} else if (motion.dot(up) < 0) {
				motion = motion.slide(wall_normal);
			}
		} else if (met.ceiling && rising && !slide_on_ceiling) {
			motion = result.remainder.slide(up);
			velocity = velocity.slide(up);
		} else {
			motion = result.remainder.slide(normal);
			if (met.floor && !met.wall && !along.is_zero_approx()) {
				// Up or down the slope, but in the direction it is heading for.
				const Vector ahead = along - up * (along.dot(floor_normal) / up.dot(floor_normal));
				// ahead lies in the floor: along (1, 0) on the normal (0.6, 0.8) gives (1, -0.75),
				// which is square to it. Only its direction is used; the length stays what the
				// slide left.
				motion = ahead.normalized() * motion.length();
			}
			// A motion that has been bent back against the velocity ends here, so the body doesn't
			// bounce out of a corner.
			if (motion.dot(velocity) <= 0) {
				motion = Vector();
			}
			if (met.ceiling) {
				// Rising, it slides off along the ceiling. Otherwise only the part along up is
				// kept.
				velocity = rising ? velocity.slide(normal) : up * up.dot(velocity);
			} else if (met.wall && along.dot(wall_normal) < 0) {
				// Rise and fall stay whole, and only the flat part loses what goes into the wall.
				velocity = up * up.dot(velocity) + velocity.slide(wall_normal).slide(up);
			}
		}
		if (motion.is_zero_approx()) {
			break;
		}
	}

	// Keeps it on the ground over edges and down slopes. A rising body is left alone, or a jump
	// would be pulled back at once.
	if (p_was_on_floor && !on_floor && !rising) {
		snap_to_floor();
	}
	// The fall is taken out while it stands, so that weight added frame by frame doesn't pile up.
	if (on_floor && !rising) {
		velocity = velocity.slide(up);
	}
}

template <class D>
void CharacterBody<D>::slide_freely(double p_delta) {
	Vector motion = velocity * real_t(p_delta);
	for (int i = 0; i < max_slides; i++) {
		const Motion<D> result = go(motion, false);
		if (result.hit_count == 0) {
			break;
		}
		look_at_hits(result);
		const Vector &normal = result.hits[0].normal;
		// Stops when it runs into the surface almost head-on, within about 15 degrees by default,
		// instead of creeping sideways along it. The velocity isn't changed anywhere in this
		// method.
		if (result.remainder.is_zero_approx() ||
				velocity.normalized().dot(-normal) > std::cos(wall_min_slide_angle + ANGLE_SLACK)) {
			break;
		}
		// If 4 of 10 units were travelled, the first surface still gets a motion of 6, even where
		// the projection leaves only 3. From the second surface on the projection counts as it is.
		const Vector slid = result.remainder.slide(normal);
		// The first wall costs no speed.
		motion = i == 0 ? slid.normalized() * std::max(real_t(0), motion.length() - result.travel.length()) : slid;
		if (motion.is_zero_approx() || motion.dot(velocity) <= 0) {
			break;
		}
	}
}

template <class D>
bool CharacterBody<D>::move_and_slide() {
	ERR_FAIL_COND_V(!this->is_inside_tree(), false);
	const double delta = Engine::get_singleton()->is_in_physics_frame() ? this->get_physics_process_delta_time()
																		: this->get_process_delta_time();
	// From here on the order matters: the carrying velocity, the carrier and was_on_floor come
	// from the last move and must be read before they are cleared.
	here = this->get_global_transform();
	const Vector start = origin_of(here);
	const Vector carrying = get_carrying_velocity();
	const RID carrier = platform;
	const bool was_on_floor = on_floor;

	on_floor = on_wall = on_ceiling = false;
	// wall_normal isn't cleared, so it means something only while on_wall is true.
	floor_normal = platform_velocity = Vector();
	platform = RID();
	collisions.clear();
	if (!carrying.is_zero_approx()) {
		// The platform itself is left out, or it would bar the way of the body it carries. What
		// remains of this motion after a hit is dropped.
		const Motion<D> result = go(carrying * real_t(delta), false, carrier);
		look_at_hits(result);
	}
	if (motion_mode == MOTION_MODE_GROUNDED) {
		slide_on_ground(delta, was_on_floor);
	} else {
		slide_freely(delta);
	}
	const Vector way = origin_of(here) - start;
	// The whole of it, so that angles and scale are derived anew: a mirrored body comes out turned.
	this->set_global_transform(here);
	// Measured over the whole way, carrying included, so it can differ from velocity: 2 units in
	// half a second make 4.
	real_velocity = delta > 0 ? way / real_t(delta) : Vector();
	if (!on_floor && !on_wall) {
		// Whoever jumps off a moving floor keeps its speed.
		velocity += carrying;
	}
	return !collisions.empty();
}

// What it tells of the last move.

template <class D>
Ref<typename D::KinematicCollision> CharacterBody<D>::get_slide_collision(int32_t p_slide_idx) {
	// The objects handed out are reused from move to move. One that is still held elsewhere is
	// replaced by a new one, so its holder doesn't see it change.
	ERR_FAIL_INDEX_V(p_slide_idx, collisions.size(), Ref<KinematicCollision>());
	if (told_collisions.size() <= size_t(p_slide_idx)) {
		told_collisions.resize(p_slide_idx + 1);
	}
	Ref<KinematicCollision> &collision = told_collisions[p_slide_idx];
	// Somebody may still hold the one from an earlier move.
	if (collision.is_null() || collision->get_reference_count() > 1) {
		collision.instantiate();
	}
	collision->set_motion(collisions[p_slide_idx]);
	return collision;
}

template <class D>
Ref<typename D::KinematicCollision> CharacterBody<D>::get_last_slide_collision() {
	return collisions.empty() ? Ref<KinematicCollision>() : get_slide_collision(int32_t(collisions.size()) - 1);
}

// Normalized because its dot products are used as cosines throughout. A zero vector has no
// direction and is refused; the old one stays.
template <class D>
void CharacterBody<D>::set_up_direction(const Vector &p_up_direction) {
	ERR_FAIL_COND_MSG(p_up_direction == Vector(),
			vformat("up_direction can't be equal to Vector%d.ZERO, consider using Floating motion mode instead.",
					D::DIMENSIONS));
	up_direction = p_up_direction.normalized();
}

// With less than one round the body would not move at all.
template <class D>
void CharacterBody<D>::set_max_slides(int32_t p_max_slides) {
	ERR_FAIL_COND(p_max_slides < 1);
	max_slides = p_max_slides;
}

// Zero is allowed, but snap_to_floor still looks as far down as the safe margin.
template <class D>
void CharacterBody<D>::set_floor_snap_length(float p_floor_snap_length) {
	ERR_FAIL_COND(p_floor_snap_length < 0);
	floor_snap_length = p_floor_snap_length;
}

template <class D>
template <class T>
void CharacterBody<D>::bind() {
	// The editor shows degrees, while the fields and accessors hold radians.
	const char *angle = "0,180,0.1,radians_as_degrees";
	Binder<T> bind;
	bind.method(D_METHOD("move_and_slide"), &T::move_and_slide);
	bind.property("motion_mode", &T::set_motion_mode, &T::get_motion_mode, PROPERTY_HINT_ENUM, "Grounded,Floating");
	bind.property("up_direction", &T::set_up_direction, &T::get_up_direction);
	bind.property("slide_on_ceiling", "set_slide_on_ceiling_enabled", &T::set_slide_on_ceiling_enabled,
			"is_slide_on_ceiling_enabled", &T::is_slide_on_ceiling_enabled);
	bind.property("velocity", &T::set_velocity, &T::get_velocity);
	bind.property("max_slides", &T::set_max_slides, &T::get_max_slides);
	bind.property("wall_min_slide_angle", &T::set_wall_min_slide_angle, &T::get_wall_min_slide_angle,
			PROPERTY_HINT_RANGE, angle);
	bind.property("floor_stop_on_slope", "set_floor_stop_on_slope_enabled", &T::set_floor_stop_on_slope_enabled,
			"is_floor_stop_on_slope_enabled", &T::is_floor_stop_on_slope_enabled);
	bind.property("floor_block_on_wall", "set_floor_block_on_wall_enabled", &T::set_floor_block_on_wall_enabled,
			"is_floor_block_on_wall_enabled", &T::is_floor_block_on_wall_enabled);
	bind.property("floor_max_angle", &T::set_floor_max_angle, &T::get_floor_max_angle, PROPERTY_HINT_RANGE, angle);
	bind.property("floor_snap_length", &T::set_floor_snap_length, &T::get_floor_snap_length);
	bind.property("safe_margin", &T::set_safe_margin, &T::get_safe_margin);

	bind.method(D_METHOD("is_on_floor"), &T::is_on_floor);
	bind.method(D_METHOD("is_on_wall"), &T::is_on_wall);
	bind.method(D_METHOD("is_on_ceiling"), &T::is_on_ceiling);
	bind.method(D_METHOD("get_floor_normal"), &T::get_floor_normal);
	bind.method(D_METHOD("get_wall_normal"), &T::get_wall_normal);
	bind.method(D_METHOD("get_real_velocity"), &T::get_real_velocity);
	bind.method(D_METHOD("get_platform_velocity"), &T::get_platform_velocity);
	bind.method(D_METHOD("get_slide_collision_count"), &T::get_slide_collision_count);
	bind.method(D_METHOD("get_slide_collision", "slide_idx"), &T::get_slide_collision);
	bind.method(D_METHOD("get_last_slide_collision"), &T::get_last_slide_collision);
	bind.constant("MOTION_MODE_GROUNDED", T::MOTION_MODE_GROUNDED);
	bind.constant("MOTION_MODE_FLOATING", T::MOTION_MODE_FLOATING);
}

template class CharacterBody<In2D>;
template class CharacterBody<In3D>;

} // namespace physics

void CharacterBody2D::_bind_methods() {
	bind<CharacterBody2D>();
}

void CharacterBody3D::_bind_methods() {
	bind<CharacterBody3D>();
}

} // namespace godot
