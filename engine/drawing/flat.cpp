/*
 * Exposes fields of three flat drawing classes to scripts and the editor through Binder. The data
 * is stored as given, since no setter here checks or converts it.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/canvas_modulate.hpp>
#include <godot_cpp/classes/line2d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>

namespace godot {

void Line2D::_bind_methods() {
	Binder<Line2D> bind;
	bind.field("points", &Line2D::points);
	bind.field("width", &Line2D::width);
	bind.field("default_color", &Line2D::default_color);
}

void Polygon2D::_bind_methods() {
	Binder<Polygon2D> bind;
	bind.field("polygon", &Polygon2D::polygon);
	bind.field("color", &Polygon2D::color);
}

void CanvasModulate::_bind_methods() {
	Binder<CanvasModulate>().field("color", &CanvasModulate::color);
}

} // namespace godot
