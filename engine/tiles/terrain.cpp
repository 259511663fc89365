// Painting with a terrain. A tile says which terrain lies at its centre, on its sides and at its corners; cells that
// touch share such spots, and each gets the tile that agrees best with what is wished for its spots.

#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>

#include <algorithm>
#include <set>

namespace godot {

namespace {

// Empty cells and tiles of another terrain set count as having this on all their spots.
constexpr int32_t NO_TERRAIN = -1;

struct Spot {
	// What a tile saves it under.
	StringName setting;
	// From the centre, in eighths of a tile.
	Vector2i offset;
};

// The centre comes first.
std::vector<Spot> spots_of(const TileSet &p_tiles, int32_t p_terrain_set) {
	// Its place matters: connect reads entry 0 of a pattern as the cell's own terrain, and join
	// takes spots[0] for the centre.
	std::vector<Spot> spots = { { "terrain", Vector2i() } };
	const TileSet::TerrainMode mode = p_tiles.get_terrain_set_mode(p_terrain_set);
	for (const TileSet::Edge &edge : p_tiles.get_edges()) {
		// Matching corners drops the sides, matching sides drops the corners, and the third mode
		// keeps both.
		if (mode != (edge.is_side ? TileSet::TERRAIN_MODE_MATCH_CORNERS : TileSet::TERRAIN_MODE_MATCH_SIDES)) {
			spots.push_back({ "terrains_peering_bit/" + edge.name, edge.offset });
		}
	}
	return spots;
}

// Gathers wishes for the spots first, through connect or join, and then lets paint choose tiles
// that fit them. The wishes are the state that ties the steps together: each refitted cell writes
// its own result back, so the next cell adapts to it.
class Brush {
public:
	// The layer must have a tile set, as it is dereferenced here. Both callers below check that
	// before they make a brush.
	Brush(TileMapLayer &p_layer, int32_t p_terrain_set, int32_t p_terrain) :
			layer(p_layer),
			tiles(*p_layer.get_tile_set().ptr()),
			terrain_set(p_terrain_set),
			terrain(p_terrain),
			spots(spots_of(tiles, p_terrain_set)) {}

	// A spot gets the terrain when all who share it have it.
	void connect(const std::vector<Vector2i> &p_cells) {
		const std::set<Vector2i> painted(p_cells.begin(), p_cells.end());
		const auto has_it = [&](const Vector2i &cell) { return painted.count(cell) || pattern_at(cell)[0] == terrain; };
		for (const Vector2i &cell : p_cells) {
			for (const Spot &spot : spots) {
				// For squares (0, 0) and (1, 0) painted on an empty layer, the side they share
				// gets the wish. A corner does not, since two of the four cells that meet there
				// lack the terrain.
				const std::vector<Vector2i> sharing = who_shares(cell, spot);
				if (std::all_of(sharing.begin(), sharing.end(), has_it)) {
					wishes[place_of(cell, spot)] = { terrain, PAINTED };
				}
			}
		}
	}

	// False, and an error, for a path with a gap.
	bool join(const std::vector<Vector2i> &p_path) {
		for (size_t i = 0; i < p_path.size(); i++) {
			wishes[place_of(p_path[i], spots[0])] = { terrain, PAINTED };
			if (i > 0) {
				// Half the way between the centres of two neighbours is the edge where they touch.
				// From square (0, 0) to (1, 0) that is (8, 0) / 2 = (4, 0), the right side. A cell
				// given twice in a row yields (0, 0), which is no edge, and fails.
				const Vector2i halfway = (place_of(p_path[i], spots[0]) - place_of(p_path[i - 1], spots[0])) / 2;
				const std::vector<TileSet::Edge> edges = tiles.get_edges();
				const auto is_between = [&](const TileSet::Edge &edge) { return edge.offset == halfway; };
				// Wishes made before the gap remain in the brush, but the caller then skips paint,
				// so the layer is untouched.
				ERR_FAIL_COND_V_MSG(std::none_of(edges.begin(), edges.end(), is_between), false,
						vformat("Invalid terrain path, %s is not a neighboring tile of %s", p_path[i], p_path[i - 1]));
				wishes[place_of(p_path[i - 1], spots[0]) + halfway] = { terrain, PAINTED };
			}
		}
		return true;
	}

	// The cells from the last to the first, then those round them.
	void paint(const std::vector<Vector2i> &p_cells, bool p_ignore_empty_terrains) {
		std::vector<Vector2i> order(p_cells.rbegin(), p_cells.rend());
		std::set<Vector2i> listed(p_cells.begin(), p_cells.end());
		for (const Vector2i &cell : p_cells) {
			for (const Spot &spot : spots) {
				// All votes are taken from the layer before the first refit below changes it.
				wish_as_it_is(cell, spot, p_ignore_empty_terrains);
				for (const Vector2i &neighbour : who_shares(cell, spot)) {
					if (listed.insert(neighbour).second) {
						order.push_back(neighbour);
					}
				}
			}
		}
		const std::vector<Choice> choices = list_choices();
		for (size_t i = 0; i < order.size(); i++) {
			// The painted cells fill the front of the order, so the position alone tells them from
			// their neighbours.
			refit(order[i], choices, i < p_cells.size());
		}
	}

private:
	// What it costs a tile to miss a wish. One missed PAINTED weighs as much as two missed
	// SETTLED.
	enum Weight { AS_IT_IS = 1, SETTLED = 5, PAINTED = 10 };
	using Pattern = std::vector<int32_t>;

	struct Wish {
		int32_t terrain;
		Weight weight;
	};
	struct Choice {
		Pattern pattern;
		int32_t source;
		Vector2i coords;
		int32_t alternative;
	};

	TileMapLayer &layer;
	const TileSet &tiles;
	const int32_t terrain_set;
	const int32_t terrain;
	// Built from tiles in the constructor, so it has to be declared after it.
	const std::vector<Spot> spots;
	// Keyed by the place in eighths, not by cell, so cells that touch find the same wish.
	std::map<Vector2i, Wish> wishes;

	Vector2i place_of(const Vector2i &p_cell, const Spot &p_spot) const {
		return tiles.get_centre_in_eighths(p_cell) + p_spot.offset;
	}

	// Tries each kind of spot in turn: if the place were that spot of some cell, where would its
	// centre be? The cell itself is among the results.
	std::vector<Vector2i> who_shares(const Vector2i &p_cell, const Spot &p_spot) const {
		std::vector<Vector2i> cells;
		for (const Spot &theirs : spots) {
			const Vector2i centre = place_of(p_cell, p_spot) - theirs.offset;
			const Vector2i cell = tiles.get_cell_at_eighths(centre);
			// A cell is found for places that are no centre too, so the centre has to match
			// exactly. For the side at (8, 4) between two squares, the left and right offsets lead
			// to the centres (12, 4) and (4, 4).
			if (tiles.get_centre_in_eighths(cell) == centre) {
				cells.push_back(cell);
			}
		}
		return cells;
	}

	static int32_t number_in(const TileData *p_tile, const StringName &p_setting) {
		const Variant saved = p_tile ? p_tile->get(p_setting) : Variant();
		return saved.get_type() == Variant::INT ? int32_t(saved) : NO_TERRAIN;
	}

	Pattern pattern_of(const TileData *p_tile) const {
		// Terrain numbers mean something within their own set only, so a tile of another set must
		// not match by chance.
		const bool belongs = number_in(p_tile, "terrain_set") == terrain_set;
		Pattern pattern;
		for (const Spot &spot : spots) {
			pattern.push_back(belongs ? number_in(p_tile, spot.setting) : NO_TERRAIN);
		}
		return pattern;
	}

	Pattern pattern_at(const Vector2i &p_cell) const { return pattern_of(layer.get_cell_tile_data(p_cell)); }

	// What most of the tiles that meet there have, unless something else is wished already.
	void wish_as_it_is(const Vector2i &p_cell, const Spot &p_spot, bool p_ignore_empty_terrains) {
		const Vector2i place = place_of(p_cell, p_spot);
		std::map<int32_t, int> votes;
		for (const Vector2i &cell : who_shares(p_cell, p_spot)) {
			const Pattern pattern = pattern_at(cell);
			for (size_t i = 0; i < spots.size(); i++) {
				if (place_of(cell, spots[i]) == place && (pattern[i] != NO_TERRAIN || !p_ignore_empty_terrains)) {
					votes[pattern[i]]++;
				}
			}
		}
		// In a tie the lowest terrain number wins, as the map is sorted and the first largest is
		// taken. Without votes no wish is made.
		const auto most = std::max_element(
				votes.begin(), votes.end(), [](const auto &a, const auto &b) { return a.second < b.second; });
		if (most != votes.end()) {
			// Insert does not overwrite, so wishes from connect and join stand.
			wishes.insert({ place, { most->first, AS_IT_IS } });
		}
	}

	// No tile is a choice too.
	std::vector<Choice> list_choices() const {
		// The -1 values make set_cell erase the cell if this choice wins.
		std::vector<Choice> choices = { { pattern_of(nullptr), -1, Vector2i(-1, -1), -1 } };
		for (const auto &entry : tiles.get_sources()) {
			if (const TileSetAtlasSource *atlas = Object::cast_to<TileSetAtlasSource>(entry.second.ptr())) {
				atlas->each_tile([&](const Vector2i &coords, int32_t alternative, const TileData *tile) {
					if (number_in(tile, "terrain_set") == terrain_set) {
						choices.push_back({ pattern_of(tile), entry.first, coords, alternative });
					}
				});
			}
		}
		return choices;
	}

	// A spot that nothing is wished for has to stay as it is.
	int misfit_of(const Vector2i &p_cell, const Pattern &p_now, const Pattern &p_then) const {
		int misfit = 0;
		for (size_t i = 0; i < spots.size(); i++) {
			const auto wish = wishes.find(place_of(p_cell, spots[i]));
			if (wish != wishes.end()) {
				misfit += wish->second.terrain == p_then[i] ? 0 : wish->second.weight;
			} else if (p_now[i] != p_then[i]) {
				// Keeps a neighbour from changing on the edges that face away from the painted
				// cells.
				return INT32_MAX;
			}
		}
		return misfit;
	}

	void refit(const Vector2i &p_cell, const std::vector<Choice> &p_choices, bool p_is_painted) {
		const Pattern now = pattern_at(p_cell);
		const Choice *best = nullptr;
		int least = INT32_MAX;
		for (const Choice &choice : p_choices) {
			// Being strict, this gives ties to the earlier choice, with no tile first of all, and
			// never takes a forbidden one.
			if (const int misfit = misfit_of(p_cell, now, choice.pattern); misfit < least) {
				best = &choice;
				least = misfit;
			}
		}
		// A neighbour whose pattern already fits keeps its tile, even if another tile has the same
		// pattern.
		if (best && (p_is_painted || best->pattern != now)) {
			layer.set_cell(p_cell, best->source, best->coords, best->alternative);
		}
		for (size_t i = 0; i < spots.size(); i++) {
			// Replaces the earlier wishes, PAINTED ones too, with what the cell really has now, so
			// that later cells join on to it.
			wishes[place_of(p_cell, spots[i])] = { (best ? best->pattern : now)[i], SETTLED };
		}
	}
};

std::vector<Vector2i> listed(const TypedArray<Vector2i> &p_cells) {
	std::vector<Vector2i> cells;
	for (const Variant &cell : p_cells) {
		cells.push_back(cell);
	}
	return cells;
}

} // namespace

void TileMapLayer::set_cells_terrain_connect(
		const TypedArray<Vector2i> &p_cells, int32_t p_terrain_set, int32_t p_terrain, bool p_ignore_empty_terrains) {
	ERR_FAIL_COND(tile_set.is_null());
	ERR_FAIL_INDEX(p_terrain_set, tile_set->get_terrain_sets_count());
	Brush brush(*this, p_terrain_set, p_terrain);
	brush.connect(listed(p_cells));
	brush.paint(listed(p_cells), p_ignore_empty_terrains);
}

void TileMapLayer::set_cells_terrain_path(
		const TypedArray<Vector2i> &p_path, int32_t p_terrain_set, int32_t p_terrain, bool p_ignore_empty_terrains) {
	ERR_FAIL_COND(tile_set.is_null());
	ERR_FAIL_INDEX(p_terrain_set, tile_set->get_terrain_sets_count());
	Brush brush(*this, p_terrain_set, p_terrain);
	// A path with a gap paints nothing at all.
	if (brush.join(listed(p_path))) {
		brush.paint(listed(p_path), p_ignore_empty_terrains);
	}
}

} // namespace godot
