/*
 * Tells what is in an area, either from the lists that the area keeps or by asking the world about
 * each of its shapes. All three questions go through must_ask(), which picks the world as long as
 * the area is new to us or its mask has just changed, and the physics can be asked. Otherwise the
 * area's own lists answer.
 */
#include "occupants.hpp"

#include "casting.hpp"

#include "base/beside.hpp"
#include "base/nodes.hpp"
#include "machine/game_clock.hpp"

using namespace godot;

namespace {

struct Watch {
	// 0 until it is asked about.
	int64_t since = 0;
	// The mask at that time. With another one the count starts anew.
	uint32_t mask = 0;
};

} // namespace

// How old an area is it doesn't say. So one counts as new when it is first asked about.
static bool may_not_know_yet(const Object *area, uint32_t mask) {
	constexpr int64_t frames_until_known = 3;
	static Beside<Watch> watches;
	Watch &watch = watches.of(area);
	if (watch.since == 0 || watch.mask != mask) {
		watch = { physics_frame(), mask };
	}
	return frames_lived_since(watch.since) < frames_until_known;
}

// All bodies, or all areas that let themselves be noticed.
template <typename Area>
static Array find_in(Area &area, bool wants_areas) {
	Array found;
	Ref<typename Casting<Area>::ShapeQuery> query;
	query.instantiate();
	// With the area's own mask the world finds what the area itself would come to notice.
	query->set_collision_mask(area.get_collision_mask());
	query->set_collide_with_bodies(!wants_areas);
	query->set_collide_with_areas(wants_areas);
	// Otherwise an area that asks for areas would meet itself.
	query->set_exclude(Array::make(area.get_rid()));
	auto &space = *Casting<Area>::space_of(area);
	for (const int32_t owner : area.get_shape_owners()) {
		if (area.is_shape_owner_disabled(owner)) {
			continue;
		}
		query->set_transform(area.get_global_transform() * area.shape_owner_get_transform(owner));
		for (int32_t i = 0; i < area.shape_owner_get_shape_count(owner); i++) {
			query->set_shape(area.shape_owner_get_shape(owner, i));
			const Array overlapped = nodes_overlapped(space, query);
			for (int64_t at = 0; at < overlapped.size(); at++) {
				const Area *other = as_class<Area>(object_in(overlapped[at]));
				// A body is no Area and passes at once. What touches two of the shapes is listed
				// once.
				if ((!other || other->is_monitorable()) && !found.has(overlapped[at])) {
					found.push_back(overlapped[at]);
				}
			}
		}
	}
	return found;
}

template <typename Area>
static bool must_ask(const Area &area) {
	// The watch begins even if the physics can't be asked now, as that is checked last. Outside
	// the tree it doesn't begin.
	return area.is_inside_tree() && may_not_know_yet(&area, area.get_collision_mask()) && can_ask_physics();
}

template <typename Area>
Array godot::occupants_of(Area &area, bool wants_areas) {
	if (must_ask(area)) {
		return find_in(area, wants_areas);
	}
	return wants_areas ? Array(area.get_overlapping_areas()) : Array(area.get_overlapping_bodies());
}

template <typename Area>
bool godot::is_known_empty(const Area &area, bool of_areas) {
	// While the world would have to be asked this is false even if the lists are empty, so false
	// means only that occupants_of() is worth a call.
	return !area.has_overlapping_bodies() && !(of_areas && area.has_overlapping_areas()) && !must_ask(area);
}

template <typename Area>
bool godot::is_in_area(Area &area, Node *who) {
	const bool is_area = as_class<Area>(who);
	if (must_ask(area)) {
		return find_in(area, is_area).has(who);
	}
	return is_area ? area.overlaps_area(who) : area.overlaps_body(who);
}

// The header only declares the templates, so both kinds of area have to be made here for other
// files to link to.
template Array godot::occupants_of(Area2D &, bool);
template Array godot::occupants_of(Area3D &, bool);
template bool godot::is_known_empty(const Area2D &, bool);
template bool godot::is_known_empty(const Area3D &, bool);
template bool godot::is_in_area(Area2D &, Node *);
template bool godot::is_in_area(Area3D &, Node *);
