/*
 * Joins the polygons of several regions into one net and finds paths over it. A region added or
 * removed makes its map stale; update then copies the polygons in begin_making and puts them to
 * use three frames later, when join_polygons sets the doors between them. Until then the map's
 * queries work on the old polygons. get_path searches from polygon to polygon through the doors,
 * and pull_tight draws the result straight. step_all brings all maps up to date before it lets the
 * movers of each avoid each other, as that may end a map.
 */
#include "map.hpp"

#include "avoidance.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>
#include <map>
#include <queue>
#include <tuple>
#include <unordered_map>
#include <utility>

namespace godot::navigation {

// Doesn't own the maps: the constructor enters one and the destructor takes it out. As a local
// static it is there as soon as the first map needs it.
static std::unordered_map<int64_t, Map *> &all_maps() {
	static std::unordered_map<int64_t, Map *> maps;
	return maps;
}

// Maps and regions draw from one count, so no map shares its number with a region.
static RID next_rid() {
	// Far from the numbers that other rooms count with.
	static uint64_t last = uint64_t(1) << 41;
	return RID::from_uint64(++last);
}

Region::Region() {
	terms.region = next_rid();
}

Map::Map(float p_cell, float p_margin) : rid(next_rid()), cell(p_cell), margin(p_margin) {
	all_maps()[rid.get_id()] = this;
}

Map::~Map() {
	all_maps().erase(rid.get_id());
}

// Null for a map that has ended or never was.
Map *Map::find(const RID &p_rid) {
	const auto found = all_maps().find(p_rid.get_id());
	return found == all_maps().end() ? nullptr : found->second;
}

// Finds a region once its map has listed it in begin_making. The pointer lasts until that map's
// next begin_making, which builds the list anew.
const Listing *Map::find_region(const RID &p_region) {
	for (const auto &[id, map] : all_maps()) {
		if (const auto found = map->listed.find(p_region); found != map->listed.end()) {
			return &found->second;
		}
	}
	ERR_FAIL_V_MSG(nullptr, "Parameter \"region\" is null.");
}

void Map::step_all(float p_delta) {
	// Ids and not pointers, because a map may be gone by its turn, and find then gives null. The
	// second loop also stays off all_maps, which such an end would change in the middle of it.
	std::vector<RID> maps;
	for (const auto &[id, map] : all_maps()) {
		map->update();
		maps.push_back(map->rid);
	}
	// Whoever hears of a velocity may end a world.
	std::sort(maps.begin(), maps.end());
	for (const RID &id : maps) {
		if (Map *map = find(id)) {
			avoid_each_other(map->movers, p_delta);
		}
	}
}

// Just sets a mark, so many changes between two updates lead to one making.
void Map::add(Region *p_region) {
	regions.push_back(p_region);
	stale = true;
}

// The region has to be on the list: otherwise find gives the end, which erase may not be handed.
void Map::remove(Region *p_region) {
	regions.erase(std::find(regions.begin(), regions.end(), p_region));
	stale = true;
}

// Here too the mover has to be listed. Agent sees to that by calling this only while its
// avoidance_map is set.
void Map::remove(Mover *p_mover) {
	movers.erase(std::find(movers.begin(), movers.end(), p_mover));
}

// Making it: polygons that share a side are joined, and so are sides of two regions that lie close together.

struct Side {
	int polygon;
	Vector3 from;
	Vector3 to;
};

// Tells by its sign to which side of the way to a the point b lies, with heights left out; 0 means
// all in one line. From the origin, a at (1, 0, 0) and b at (0, 0, -1) give 1, and swapped they
// give -1.
static double turn(const Vector3 &p_from, const Vector3 &p_a, const Vector3 &p_b) {
	return double(p_a.z - p_from.z) * (p_b.x - p_from.x) - double(p_a.x - p_from.x) * (p_b.z - p_from.z);
}

// Opens the way in one direction; the way back takes a second join with the polygons swapped.
void Map::join(int p_from, int p_to, Vector3 p_a, Vector3 p_b) {
	Polygon &polygon = polygons[size_t(p_from)];
	Vector3 middle;
	// The average of the corners, which lies within a convex polygon.
	for (const Vector3 &corner : polygon.corners) {
		middle += corner / real_t(polygon.corners.size());
	}
	// Seen from within, so that left stays left all along a path.
	if (turn(middle, p_a, p_b) < 0) {
		std::swap(p_a, p_b);
	}
	polygon.doors.push_back({ p_to, p_a, p_b });
}

// The part of the first side that the second one lies beside, halfway between the two.
static bool find_passage(const Side &p_a, const Side &p_b, float p_margin, Vector3 &r_from, Vector3 &r_to) {
	const Vector3 along = p_a.to - p_a.from;
	// Shares of the first side, which must have a length. With a from (0, 0, 0) to (10, 0, 0) and
	// b from (12, 0, 0.2) to (4, 0, 0.2) they are 1.2 and 0.4. Cut to 1 and 0.4, they give a
	// passage from (10, 0, 0.1) to (4, 0, 0.1), if the margin is at least 0.2.
	const real_t start = along.dot(p_b.from - p_a.from) / along.length_squared();
	const real_t end = along.dot(p_b.to - p_a.from) / along.length_squared();
	// Lying beyond one end, or just level with it, makes no passage.
	if (MAX(start, end) <= 0 || MIN(start, end) >= 1) {
		return false;
	}
	for (const auto &[share, passage] : { std::pair(start, &r_from), std::pair(end, &r_to) }) {
		const real_t within = CLAMP(share, real_t(0), real_t(1));
		const Vector3 own = p_a.from + along * within;
		// A side at right angles to the first has start == end, which would otherwise divide by
		// zero.
		const Vector3 other = p_b.from.lerp(p_b.to, start == end ? 0 : (within - start) / (end - start));
		// When the second end fails, r_from is already written, so the results count only if this
		// returns true.
		if (own.distance_to(other) > p_margin) {
			return false;
		}
		*passage = (own + other) / 2;
	}
	return true;
}

void Map::update() {
	if (++frames == 2) {
		iteration = 1;
	}
	// Comes before the loop over listed, so that a new region is in it at once, with iteration 0.
	// If that is in frame 5, it turns 1 in frame 7, and the polygons are in use from frame 8.
	if (std::exchange(stale, false)) {
		begin_making();
	}
	for (auto &[region, listing] : listed) {
		listing.iteration = frames >= listing.made_in_frame;
	}
	// At most one making begins in a frame and all wait equally long, so they fall due in order
	// and looking at the front is enough.
	if (!makings.empty() && makings.front().done_in_frame == frames) {
		polygons = std::move(makings.front().polygons);
		makings.pop_front();
		join_polygons();
		// Agents compare this with the number they last saw and ask for a new path when it
		// differs.
		iteration++;
	}
}

// Copies the polygons as they are now. What a region changes afterwards needs another making.
void Map::begin_making() {
	Making &making = makings.emplace_back(Making{ frames + 3, {} });
	const std::map<RID, Listing> listed_before = std::exchange(listed, {});
	for (const Region *region : regions) {
		const RID &id = region->terms.region;
		const auto before = listed_before.find(id);
		Listing &listing = listed[id];
		listing.node = region->get_owner_id();
		// A region that was listed before keeps its frame, so a change elsewhere doesn't make it
		// count as new.
		listing.made_in_frame = before == listed_before.end() ? frames + 2 : before->second.made_in_frame;
		region->collect(listing.polygons);
		making.polygons.insert(making.polygons.end(), listing.polygons.begin(), listing.polygons.end());
	}
}

void Map::join_polygons() {
	using Spot = std::tuple<int64_t, int64_t, int64_t>;
	// Rounds to the grid, so that corners a little apart still meet. With a cell of 0.25, x at
	// 1.01 and at 0.95 both give 4, while 1.13 gives 5.
	const auto spot = [this](const Vector3 &point) {
		return Spot(std::llround(point.x / cell), std::llround(point.y / cell), std::llround(point.z / cell));
	};
	std::map<std::pair<Spot, Spot>, std::vector<Side>> sides;
	for (size_t i = 0; i < polygons.size(); i++) {
		const std::vector<Vector3> &corners = polygons[i].corners;
		for (size_t k = 0; k < corners.size(); k++) {
			const Vector3 &from = corners[k];
			const Vector3 &to = corners[(k + 1) % corners.size()];
			const Spot a = spot(from);
			const Spot b = spot(to);
			if (a != b) {
				// Neighbours may run along a shared side in opposite directions; with the ends
				// sorted both get the same key. A side whose ends fall on one spot is left out,
				// which also keeps find_passage from dividing by a length of 0.
				sides[std::minmax(a, b)].push_back({ int(i), from, to });
			}
		}
	}
	std::vector<Side> open;
	for (const auto &[ends, shared] : sides) {
		if (shared.size() == 1) {
			open.push_back(shared[0]);
			continue;
		}
		if (shared.size() > 2) {
			WARN_PRINT(
					"Navigation map synchronization error. Attempted to merge a navigation mesh polygon edge with "
					"another already-merged edge. This is usually caused by crossing edges, overlapping polygons, or "
					"a mismatch of the NavigationMesh / NavigationPolygon baked 'cell_size' and navigation map "
					"'cell_size'.");
		}
		// Of more than two, the first two are joined. Each uses its own corners, as these may
		// differ within a cell.
		join(shared[0].polygon, shared[1].polygon, shared[0].from, shared[0].to);
		join(shared[1].polygon, shared[0].polygon, shared[1].from, shared[1].to);
	}
	// Every pair comes up both ways round, so one join at a time serves both directions. The work
	// grows with the square of the open sides.
	for (const Side &a : open) {
		for (const Side &b : open) {
			Vector3 from;
			Vector3 to;
			if (polygons[size_t(a.polygon)].terms.region != polygons[size_t(b.polygon)].terms.region &&
					find_passage(a, b, margin, from, to)) {
				join(a.polygon, b.polygon, from, to);
			}
		}
	}
}

// Asking it.

static Vector3 closest_on_triangle(const Vector3 &p, const Vector3 &a, const Vector3 &b, const Vector3 &c) {
	// Inside, unless one of the sides says that the point lies beyond it.
	const Vector3 normal = (b - a).cross(c - a);
	const Vector3 corners[3] = { a, b, c };
	// The foot of the point on the triangle's plane, which stands if the point is beyond none of
	// the sides. Without an area there is no plane, and the nearest point on the sides decides.
	Vector3 closest = normal.is_zero_approx() ? a : p - normal * (normal.dot(p - a) / normal.length_squared());
	real_t least = INFINITY;
	for (int i = 0; i < 3; i++) {
		const Vector3 &from = corners[i];
		const Vector3 along = corners[(i + 1) % 3] - from;
		if (along.cross(p - from).dot(normal) >= 0 && !normal.is_zero_approx()) {
			continue;
		}
		const real_t share = along.dot(p - from) / MAX(along.length_squared(), real_t(CMP_EPSILON));
		const Vector3 on_side = from + along * CLAMP(share, real_t(0), real_t(1));
		if (on_side.distance_squared_to(p) < least) {
			least = on_side.distance_squared_to(p);
			closest = on_side;
		}
	}
	return closest;
}

static Vector3 closest_on_polygon(const Vector3 &p_point, const Polygon &p_polygon) {
	const std::vector<Vector3> &corners = p_polygon.corners;
	// The triangles fan out from the first corner, so there has to be one, and the polygon has to
	// be convex.
	Vector3 closest = corners[0];
	for (size_t i = 2; i < corners.size(); i++) {
		const Vector3 on_part = closest_on_triangle(p_point, corners[0], corners[i - 1], corners[i]);
		if (on_part.distance_squared_to(p_point) < closest.distance_squared_to(p_point)) {
			closest = on_part;
		}
	}
	return closest;
}

AABB Listing::get_bounds() const {
	AABB bounds;
	bool is_empty = true;
	for (const Polygon &polygon : polygons) {
		for (const Vector3 &corner : polygon.corners) {
			// The first corner starts the box, since expanding an empty one would draw the origin
			// in.
			bounds = std::exchange(is_empty, false) ? AABB(corner, Vector3()) : bounds.expand(corner);
		}
	}
	return bounds;
}

// Gives the origin when there are no polygons.
Vector3 Listing::get_closest_point(const Vector3 &p_point) const {
	Vector3 nearest;
	real_t least = INFINITY;
	for (const Polygon &polygon : polygons) {
		const Vector3 point = closest_on_polygon(p_point, polygon);
		if (point.distance_squared_to(p_point) < least) {
			least = point.distance_squared_to(p_point);
			nearest = point;
		}
	}
	return nearest;
}

// One layer in common is enough. Callers take a polygon below 0 to mean that none fitted; at equal
// distance the earlier one stays.
Map::Place Map::find_place(const Vector3 &p_point, uint32_t p_layers) const {
	Place nearest;
	real_t least = INFINITY;
	for (size_t i = 0; i < polygons.size(); i++) {
		if (!(polygons[i].terms.layers & p_layers)) {
			continue;
		}
		const Vector3 point = closest_on_polygon(p_point, polygons[i]);
		if (point.distance_squared_to(p_point) < least) {
			least = point.distance_squared_to(p_point);
			nearest = { int(i), point };
		}
	}
	return nearest;
}

Vector3 Map::get_closest_point(const Vector3 &p_point) const {
	// Lets in all polygons that have at least one layer.
	return find_place(p_point, UINT32_MAX).point;
}

RID Map::get_closest_region(const Vector3 &p_point) const {
	const Place place = find_place(p_point, UINT32_MAX);
	return place.polygon < 0 ? RID() : polygons[size_t(place.polygon)].terms.region;
}

namespace {

// How one gets to a polygon.
struct Arrival {
	double cost = INFINITY;
	Vector3 point;
	int from = -1;
	// Null for the polygon of the start, which is where the walk back from the end stops.
	const Polygon::Door *door = nullptr;
	bool done = false;
};

} // namespace

std::vector<Vector3> Map::get_path(
		const Vector3 &p_from, const Vector3 &p_to, bool p_optimize, uint32_t p_layers) const {
	const Place start = find_place(p_from, p_layers);
	if (start.polygon < 0) {
		return {};
	}
	// If a start was found, some polygon fits the layers, so there is an end too and its index can
	// be used below.
	Place end = find_place(p_to, p_layers);

	std::vector<Arrival> arrivals(polygons.size());
	arrivals[size_t(start.polygon)] = { 0, start.point, -1, nullptr, false };
	using Guess = std::pair<double, int>;
	// Lowest guess first: the cost so far plus the straight way that is left.
	std::priority_queue<Guess, std::vector<Guess>, std::greater<Guess>> next;
	next.push({ 0, start.polygon });
	while (!next.empty() && !arrivals[size_t(end.polygon)].done) {
		const int index = next.top().second;
		next.pop();
		Arrival &here = arrivals[size_t(index)];
		// A polygon is pushed again when a cheaper way to it turns up. The entries left over from
		// before are dropped here.
		if (std::exchange(here.done, true)) {
			continue;
		}
		const Polygon &polygon = polygons[size_t(index)];
		for (const Polygon::Door &door : polygon.doors) {
			const Terms &terms = polygons[size_t(door.to)].terms;
			Arrival &there = arrivals[size_t(door.to)];
			if (there.done || !(terms.layers & p_layers)) {
				continue;
			}
			const Vector3 along = door.right - door.left;
			const real_t share = along.dot(here.point - door.left) / MAX(along.length_squared(), real_t(CMP_EPSILON));
			const Vector3 point = door.left + along * CLAMP(share, real_t(0), real_t(1));
			// The way to the door costs what this polygon asks, and entering is paid only where
			// the region changes. 3 units at a travel_cost of 2 into a region with an enter_cost
			// of 5 add 3 * 2 + 5 = 11.
			const double cost = here.cost + double(here.point.distance_to(point)) * polygon.terms.travel_cost +
					(terms.region == polygon.terms.region ? 0 : terms.enter_cost);
			if (cost < there.cost) {
				there = { cost, point, index, &door, false };
				next.push({ cost + double(point.distance_to(end.point)) * terms.travel_cost, door.to });
			}
		}
	}

	if (!arrivals[size_t(end.polygon)].done) {
		// As near as one gets.
		real_t least = INFINITY;
		// The queue has run dry, so done marks all that can be reached. The start is among it, so
		// an end is found in any case.
		for (size_t i = 0; i < polygons.size(); i++) {
			const Vector3 point = arrivals[i].done ? closest_on_polygon(p_to, polygons[i]) : Vector3();
			if (arrivals[i].done && point.distance_squared_to(p_to) < least) {
				least = point.distance_squared_to(p_to);
				end = { int(i), point };
			}
		}
	}
	std::vector<const Polygon::Door *> doors;
	for (int i = end.polygon; arrivals[size_t(i)].door; i = arrivals[size_t(i)].from) {
		doors.push_back(arrivals[size_t(i)].door);
	}
	std::reverse(doors.begin(), doors.end());

	if (p_optimize) {
		return pull_tight(doors, start.point, end.point);
	}
	// Unoptimized, the path goes through the middle of each door.
	std::vector<Vector3> path = { start.point };
	for (const Polygon::Door *door : doors) {
		path.push_back((door->left + door->right) / 2);
	}
	path.push_back(end.point);
	return path;
}

// A string from the start to the end, pulled until it bends only round corners. Between these it follows the ground
// where that rises and falls.
std::vector<Vector3> Map::pull_tight(
		const std::vector<const Polygon::Door *> &p_doors, const Vector3 &p_from, const Vector3 &p_to) {
	const int count = int(p_doors.size());
	std::vector<Vector3> path = { p_from };
	int reached = -1;
	const auto go_to = [&](const Vector3 &point, int door) {
		// Looks at the doors passed since the last point, without the one that the new corner
		// belongs to.
		for (int i = reached + 1; i < door; i++) {
			const Vector3 here = path.back();
			const Polygon::Door &passed = *p_doors[size_t(i)];
			const double left = turn(here, point, passed.left);
			const double right = turn(here, point, passed.right);
			// Where the straight way cuts the door: with left 3 and right -1 it is 3 / 4 of the
			// way from left to right. Equal values mean a door parallel to the way, which would
			// divide by zero.
			const Vector3 crossing = left == right
					? passed.left
					: passed.left.lerp(passed.right, real_t(CLAMP(left / (left - right), 0.0, 1.0)));
			const real_t way = Vector2(point.x - here.x, point.z - here.z).length();
			const real_t share = way > 0 ? Vector2(crossing.x - here.x, crossing.z - here.z).length() / way : 0;
			if (std::abs(crossing.y - Math::lerp(here.y, point.y, share)) > 0.001f) {
				path.push_back(crossing);
			}
		}
		reached = door;
		// A corner shared by several doors goes in once.
		if (!path.back().is_equal_approx(point)) {
			path.push_back(point);
		}
	};

	// From the apex, left and right span the view through the doors passed so far. Each door may
	// narrow it but not widen it.
	Vector3 apex = p_from;
	Vector3 left = p_from;
	Vector3 right = p_from;
	int left_door = 0;
	int right_door = 0;
	// The last round takes the end as a door without width.
	for (int i = 0; i <= count; i++) {
		const Vector3 &next_left = i < count ? p_doors[size_t(i)]->left : p_to;
		const Vector3 &next_right = i < count ? p_doors[size_t(i)]->right : p_to;
		// A door that reaches further out on this side leaves the view as it is. While right still
		// lies on the apex there is no view to cross yet.
		if (turn(apex, right, next_right) <= 0) {
			if (apex.is_equal_approx(right) || turn(apex, left, next_right) > 0) {
				right = next_right;
				right_door = i;
			} else {
				// The right side has crossed the left one: the string bends there.
				apex = right = left;
				// Goes back to the door of the corner, and the loop goes on with the one after it:
				// those beyond have to be looked at again from the new apex.
				i = right_door = left_door;
				go_to(apex, left_door);
				continue;
			}
		}
		if (turn(apex, left, next_left) >= 0) {
			if (apex.is_equal_approx(left) || turn(apex, right, next_left) < 0) {
				left = next_left;
				left_door = i;
			} else {
				apex = left = right;
				i = left_door = right_door;
				go_to(apex, right_door);
				continue;
			}
		}
	}
	go_to(p_to, count);
	// With the end on the start go_to adds nothing, yet a path has at least two points.
	if (path.size() == 1) {
		path.push_back(p_to);
	}
	return path;
}

} // namespace godot::navigation
