/*
 * Sets, clears or reads one cell of a GridMap. The function work_on_cell finds the grid, asks
 * place_for for a position in the grid's own space, turns that into a cell and adds the offset. It
 * then branches on the change: set_piece checks the piece against the mesh library before writing,
 * clearing writes the invalid item, and get_piece stores its answers and sends an event. A step
 * that finds no grid or place ends the action before any cell is touched.
 */
#include "picked_cell.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/physics/changes.hpp"

#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/mesh_library.hpp>

using namespace godot;

// Numbered from 3 because the first three entries of the table in _warn cover the grid, the node
// and its place.
enum { NO_LIBRARY = 3, NO_PIECE };

class TWGridMapCellAction : public TWMachineAction {
	TW_KIND(TWGridMapCellAction, TWMachineAction,
			"Change or look at one cell of a GridMap, Godot's 3D grid of pieces. Build a wall where the player points, knock a block out, or ask what is under a character's feet. The piece is picked by name from the grid's mesh library.")

	TW_ENUM(Change, SET, CLEAR, GET)
	TW_ENUM(At, A_NODE, THE_MOUSE)
	TW_ENUM(Turn, ROTATE_0, ROTATE_90, ROTATE_180, ROTATE_270)

	NodePath grid_path;
	Change change = SET;
	At at = A_NODE;
	NodePath at_node_path;
	Vector3i cell_offset;
	// An item id in the mesh library, not a position in its list: set_piece looks for this value
	// among the ids.
	int64_t piece = 0;
	// The values 0 to 3 count quarter turns, and set_piece does arithmetic on them, so their order
	// matters.
	Turn turn = ROTATE_0;
	StringName store_name_in;
	StringName store_has_piece_in;
	StringName found_event;
	StringName empty_event;

	String summary_default() const override {
		const char *where = at == THE_MOUSE ? " under the mouse" : "";
		return change == GET	  ? vformat("Get the grid cell%s", where)
				: change == CLEAR ? vformat("Empty the grid cell%s", where)
								  : vformat("Set item %d in the grid cell%s", piece, where);
	}

	void _warn(TWMachineBase *m, int32_t index, int32_t which, Node *node) const {
		static constexpr Warning warnings[] = {
			"Grid Map Cell on {machine}: {no_grid}. Pick the GridMap under Grid.",
			"Grid Map Cell on {machine}: there is no node at At Node to find the cell of. Pick one, or leave it empty for Self.",
			"Grid Map Cell on {machine}: {no_place}.",
			"Grid Map Cell on {machine}: {grid} has no MeshLibrary to take pieces from, so nothing is put in the cell. Pick the piece from the list beside Piece.",
			"Grid Map Cell on {machine}: {grid}'s MeshLibrary has no piece {piece}, so nothing is put in the cell. Pick the piece from the list beside Piece.",
		};
		report_warning(warnings, which, m, index,
				{ { "no_grid",
						  node ? vformat("%s is not a GridMap", node->get_name())
							   : String("there is no GridMap here") },
						{ "no_place", node ? no_place_words(node, "At Node") : String() }, { "grid", node },
						{ "piece", piece } });
	}
};

// Within the grid, which may be scaled. Nil when there is none.
static Variant place_for(Work<TWGridMapCellAction> &work, const GridMap *grid) {
	if (work->at == TWGridMapCellAction::THE_MOUSE) {
		// The pointer lies on the grid's floor, between two layers of cells. The one below is meant.
		const Variant pointer = pointer_in_3d(camera_showing(grid), grid->get_global_position().y);
		// Half a cell is taken off in local space, after the conversion, so the grid's scale does
		// not distort it. With cells 2 high, a pointer at local height 0 becomes -1, which falls
		// in layer -1 and not on the border with layer 0. A pointer that hits nothing gives nil
		// and no warning.
		return holds_nothing(pointer) ? Variant()
									  : Variant(grid->to_local(pointer) - Vector3(0, grid->get_cell_size().y / 2, 0));
	}
	Node *at = work.node(work->at_node_path);
	// This one test covers a missing node and a node without a position, and the warning then
	// tells them apart.
	if (!has_a_place(at)) {
		TW_WARN(work, _warn, at ? NO_PLACE : NO_NODE, at);
		return Variant();
	}
	return grid->to_local(as_vector3(at));
}

static void get_piece(Work<TWGridMapCellAction> &work, const GridMap *grid, const Vector3i &cell) {
	const int32_t item = grid->get_cell_item(cell);
	const bool has_piece = item != GridMap::INVALID_CELL_ITEM;
	// The library is fetched only when the cell holds a piece and its name is wanted. Otherwise
	// the reference stays null and the name comes out empty.
	const Ref<MeshLibrary> library =
			has_piece && !is_empty(work->store_name_in) ? grid->get_mesh_library() : Ref<MeshLibrary>();
	// A cell can keep an item id that the library does not have. The name is then empty, yet the
	// cell still counts as holding a piece.
	const String name =
			library.is_valid() && library->get_item_list().has(item) ? library->get_item_name(item) : String();
	// Both variables are stored before the event goes out, so its handler can read them.
	work.store(work->store_has_piece_in, has_piece);
	work.store(work->store_name_in, name);
	work.send(has_piece ? work->found_event : work->empty_event);
}

static void set_piece(Work<TWGridMapCellAction> &work, GridMap *grid, const Vector3i &cell) {
	const Ref<MeshLibrary> library = grid->get_mesh_library();
	// Narrowed before the lookup, so the id that is checked is the same one that is written.
	const int32_t piece = in_32_bits(work->piece);
	if (library.is_null() || !library->get_item_list().has(piece)) {
		return TW_WARN(work, _warn, library.is_null() ? NO_LIBRARY : NO_PIECE, grid);
	}
	// A quarter turn is half of pi about the vertical axis: ROTATE_270 is 3, which gives 3 * pi /
	// 2. The remainder keeps the count within one full turn.
	const Basis turned(Vector3(0, 1, 0), real_t(double(work->turn % 4) * Math::PI / 2));
	// GridMap stores a rotation as an index into its fixed set of right-angled orientations, so
	// the basis has to be converted first.
	grid->set_cell_item(cell, piece, grid->get_orthogonal_index_from_basis(turned));
}

static void work_on_cell(Work<TWGridMapCellAction> &work) {
	Node *node = work.node(work->grid_path);
	GridMap *grid = as_map<GridMap>(node);
	if (!grid) {
		return TW_WARN(work, _warn, NO_LAYER, node);
	}
	const Variant place = place_for(work, grid);
	if (holds_nothing(place)) {
		return;
	}
	// The offset is added after the conversion, so it counts whole cells whatever their size: cell
	// (4, 0, 2) with (0, -1, 0) gives (4, -1, 2).
	const Vector3i cell = grid->local_to_map(place) + work->cell_offset;
	// Get only reads, so it announces no change. The other two must do so before the cell is
	// written.
	if (work->change != TWGridMapCellAction::GET) {
		about_to_change(*grid, cell);
	}
	switch (work->change) {
		case TWGridMapCellAction::SET:
			return set_piece(work, grid, cell);
		case TWGridMapCellAction::CLEAR:
			// The same value that get_piece tests for. Clearing needs no mesh library, unlike
			// setting.
			return grid->set_cell_item(cell, GridMap::INVALID_CELL_ITEM);
		case TWGridMapCellAction::GET:
			return get_piece(work, grid, cell);
	}
}

TW_DESCRIBE(TWGridMapCellAction) {
	kind.script("grid_cell");
	kind.key("grid_map_cell");
	kind.does<work_on_cell>();

	TW_SETTING(grid_path, "The GridMap. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(change, "What to do.");
	TW_SETTING(at, "Where.");
	TW_SETTING(at_node_path, "The node whose cell it is. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::at, A_NODE>();
	TW_SETTING(cell_offset, "Move this many cells across, up and along from there. (0, -1, 0) is the cell below.");
	TW_SETTING(piece, "The piece to put, picked from the grid's mesh library.")
			.range("0,100,1,or_greater,hide_slider")
			.shown_for<&self_type::change, SET>();
	TW_SETTING(turn, "How far to turn the piece round as it goes down.").shown_for<&self_type::change, SET>();
	TW_SETTING(store_name_in,
			"For Get, the variable the piece's name goes into, empty text for an empty cell. Empty stores nothing.")
			.shown_for<&self_type::change, GET>();
	TW_SETTING(store_has_piece_in,
			"For Get, the variable true or false goes into for whether the cell holds a piece. Empty stores nothing.")
			.shown_for<&self_type::change, GET>();
	TW_SETTING(found_event, "For Get, sent when the cell holds a piece. Empty sends nothing.")
			.shown_for<&self_type::change, GET>();
	TW_SETTING(empty_event, "For Get, sent when the cell is empty. Empty sends nothing.")
			.shown_for<&self_type::change, GET>();

	TW_METHOD(_warn, "m", "index", "which", "node", DEFVAL(Variant()));
}
