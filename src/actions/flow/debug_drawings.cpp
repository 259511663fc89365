/*
 * Keeps lists of timed line drawings on two kinds of node, one for 2D and one for 3D, and paints
 * them. around() finds or makes the node for a host, and add() appends a drawing and wakes
 * _process(), which drops drawings whose time is up and goes back to sleep once the list is empty.
 * A change to the list asks for a repaint: the 2D node paints in _draw(), the 3D node rebuilds its
 * mesh in a deferred call.
 */
#include "debug_drawings.hpp"

#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "kind/class_order.hpp"
#include "toolbox/nodes/add_child.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

using namespace godot;

TW_INTERNAL_CLASS(TWDebugDrawings2D);
TW_INTERNAL_CLASS(TWDebugDrawings3D);

// Places in a drawing's array. made_now() must fill the array in this same order.
enum Part { POINTS, COLOR, SECONDS, FRAME, IN_PHYSICS };

// Physics and process frames are counted separately, so a frame number is only comparable with the
// counter it came from. That is why a drawing also keeps in_physics.
static int64_t frame_of(bool in_physics) {
	const Engine *engine = Engine::get_singleton();
	return in_physics ? engine->get_physics_frames() : engine->get_process_frames();
}

static Array made_now(const Variant &lines, const Color &color, double seconds) {
	const bool in_physics = Engine::get_singleton()->is_in_physics_frame();
	return { lines, color, seconds, frame_of(in_physics), in_physics };
}

// An Array passed by value still shares its contents, so the new time is written into the stored
// drawing. With 0.05 s left and steps of 0.02 it goes to 0.03, then 0.01, and is dropped at the
// third step. What survives has more than 0 left, so a timed drawing never slips into the
// single-frame case.
static bool outlives(Array drawing, double delta) {
	const double seconds = drawing[SECONDS];
	if (seconds <= 0) {
		// Made in frame 100, it stays while the counter reads 100 and goes at 101.
		return frame_of(drawing[IN_PHYSICS]) <= int64_t(drawing[FRAME]);
	}
	drawing[SECONDS] = seconds - delta;
	return seconds > delta;
}

// Whether any of them is gone.
static bool age(Array &r_drawn, double delta) {
	Array left;
	for (int64_t i = 0; i < r_drawn.size(); i++) {
		if (outlives(r_drawn[i], delta)) {
			left.push_back(r_drawn[i]);
		}
	}
	const bool is_less = left.size() != r_drawn.size();
	if (is_less) {
		r_drawn = left;
	}
	return is_less;
}

// The host's own, or new ones. New ones join at the end of the frame, so the host can't be asked for them.
template <typename T>
static T *drawings_on(Node *host) {
	// A static in a template exists once for each T, so the 2D and 3D nodes of one viewport don't
	// overwrite each other. Ids are kept instead of pointers, so a node freed meanwhile is looked
	// up as null and replaced.
	static Beside<uint64_t> by_host;
	if (!host) {
		return nullptr;
	}
	T *drawings = Object::cast_to<T>(ObjectDB::get_instance(by_host.of(host)));
	if (!drawings || drawings->is_queued_for_deletion()) {
		drawings = memnew(T);
		// Noted before the node has joined the tree, so a second drawing in the same frame finds
		// this node and doesn't make another.
		by_host.of(host) = drawings->get_instance_id();
		add_child_later(host, drawings, [](Node *) {});
	}
	return drawings;
}

// In 2D.

TWDebugDrawings2D::TWDebugDrawings2D() {
	set_name("DrawDebug2D");
	// The points come in global coordinates, so a parent's transform must not move them a second
	// time.
	set_as_top_level(true);
	set_z_as_relative(false);
	set_z_index(RenderingServer::CANVAS_ITEM_Z_MAX);
}

void TWDebugDrawings2D::add(const PackedVector2Array &p_lines, const Color &p_color, double p_seconds) {
	if (!p_lines.is_empty()) {
		drawn.push_back(made_now(p_lines, p_color, p_seconds));
		set_process(true);
		queue_redraw();
	}
}

void TWDebugDrawings2D::_process(double p_delta) {
	if (age(drawn, p_delta)) {
		queue_redraw();
	}
	set_process(!drawn.is_empty());
}

void TWDebugDrawings2D::_draw() {
	for (int64_t i = 0; i < drawn.size(); i++) {
		const Array drawing = drawn[i];
		draw_multiline(drawing[POINTS], drawing[COLOR]);
	}
}

TWDebugDrawings2D *TWDebugDrawings2D::around(Node *p_node) {
	const CanvasItem *item = Object::cast_to<CanvasItem>(p_node);
	Node *layer = item ? item->get_canvas_layer_node() : nullptr;
	// A canvas item on a canvas layer uses that layer, other nodes use their viewport, and a null
	// node passes null on.
	return drawings_on<TWDebugDrawings2D>(layer || !p_node ? layer : p_node->get_viewport());
}

void TWDebugDrawings2D::_bind_methods() {
	TW_BIND(add, "lines", "colour", "seconds");
	TW_BIND_STORED_AS("value", drawn, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE);
}

// In 3D.

TWDebugDrawings3D::TWDebugDrawings3D() {
	set_name("DrawDebug3D");
	set_cast_shadows_setting(SHADOW_CASTING_SETTING_OFF);
	lines.instantiate();
	set_mesh(lines);
	// Vertex colours let drawings of different colours share one surface and one material. Without
	// the depth test the lines show through whatever stands in front of them.
	Ref<StandardMaterial3D> material;
	material.instantiate();
	material->set_shading_mode(BaseMaterial3D::SHADING_MODE_UNSHADED);
	material->set_flag(BaseMaterial3D::FLAG_ALBEDO_FROM_VERTEX_COLOR, true);
	material->set_transparency(BaseMaterial3D::TRANSPARENCY_ALPHA);
	material->set_flag(BaseMaterial3D::FLAG_DISABLE_DEPTH_TEST, true);
	material->set_render_priority(Material::RENDER_PRIORITY_MAX);
	set_material_override(material);
}

void TWDebugDrawings3D::add(const PackedVector3Array &p_lines, const Color &p_color, double p_seconds) {
	if (!p_lines.is_empty()) {
		drawn.push_back(made_now(p_lines, p_color, p_seconds));
		set_process(true);
		redraw_later();
	}
}

void TWDebugDrawings3D::_process(double p_delta) {
	if (age(drawn, p_delta)) {
		redraw_later();
	}
	set_process(!drawn.is_empty());
}

// However much is drawn in a frame, the mesh is made once.
void TWDebugDrawings3D::redraw_later() {
	if (!is_stale) {
		is_stale = true;
		late_call(this, "Draw Debug: make the mesh", [](TWDebugDrawings3D *drawings, const LateArguments &) {
			drawings->redraw();
		}).call_deferred();
	}
}

void TWDebugDrawings3D::redraw() {
	// Cleared first, so a drawing added after this can ask for the next rebuild.
	is_stale = false;
	lines->clear_surfaces();
	// An ImmediateMesh surface can't be ended without vertices, so an empty list stops at the
	// cleared mesh.
	if (drawn.is_empty()) {
		return;
	}
	lines->surface_begin(Mesh::PRIMITIVE_LINES);
	for (int64_t i = 0; i < drawn.size(); i++) {
		const Array drawing = drawn[i];
		const PackedVector3Array points = drawing[POINTS];
		// Applies to the vertices added after it, so it has to come before the drawing's points.
		lines->surface_set_color(drawing[COLOR]);
		for (const Vector3 &point : points) {
			lines->surface_add_vertex(point);
		}
	}
	lines->surface_end();
}

TWDebugDrawings3D *TWDebugDrawings3D::around(Node *p_node) {
	return drawings_on<TWDebugDrawings3D>(p_node ? p_node->get_viewport() : nullptr);
}

void TWDebugDrawings3D::_bind_methods() {
	TW_BIND(add, "lines", "colour", "seconds");
	TW_BIND_STORED_AS("value", drawn, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE);
}
