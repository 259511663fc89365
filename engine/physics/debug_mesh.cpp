/*
 * Draws a 3D shape as lines. get_debug_mesh asks the shape for its form and picks a drawing by
 * kind, Outline gathers the end points two by two, and the result becomes a single line surface.
 */
#include <physics/convert.hpp>
#include <physics/kernel/bullet.hpp>

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/shape3d.hpp>
#include <godot_cpp/core/math.hpp>

#include <LinearMath/btConvexHullComputer.h>

#include <cmath>

namespace godot {

namespace {

// Pairs of points, each pair a line.
struct Outline {
	PackedVector3Array points;

	void line(const Vector3 &p_from, const Vector3 &p_to) {
		points.push_back(p_from);
		points.push_back(p_to);
	}

	// From the first axis over the second: a half circle or a whole one.
	void arc(const Vector3 &p_middle, const Vector3 &p_first, const Vector3 &p_second, int p_halves) {
		// A step is 1/32 of a half turn either way, so a whole circle takes 64 lines.
		const int steps = 32 * p_halves;
		const auto point = [&](int step) {
			const double angle = Math::PI * step / 32;
			// The axes carry the radius as their length; they have to be equally long and at right
			// angles for a true circle.
			return p_middle + p_first * real_t(std::cos(angle)) + p_second * real_t(std::sin(angle));
		};
		for (int i = 0; i < steps; i++) {
			line(point(i), point(i + 1));
		}
	}

	void box(const Vector3 &p_half) {
		// Bits 0, 1 and 2 of the corner choose its side along x, y and z.
		for (int corner = 0; corner < 8; corner++) {
			const Vector3 from(corner & 1 ? p_half.x : -p_half.x, corner & 2 ? p_half.y : -p_half.y,
					corner & 4 ? p_half.z : -p_half.z);
			for (int axis = 0; axis < 3; axis++) {
				// An edge is drawn only from its negative end, so each of the twelve comes once.
				// Corner 5 lies at positive x and z, so it draws just the edge along y, to corner
				// 7.
				if (!(corner & 1 << axis)) {
					Vector3 to = from;
					to[axis] = -to[axis];
					line(from, to);
				}
			}
		}
	}

	// Along y; with a round cap at each end, or a flat one.
	void tube(real_t p_radius, real_t p_half, bool p_has_caps) {
		const Vector3 x(p_radius, 0, 0);
		const Vector3 z(0, 0, p_radius);
		for (const real_t side : { -1, 1 }) {
			const Vector3 end(0, p_half * side, 0);
			arc(end, x, z, 2);
			if (p_has_caps) {
				// Multiplying by side makes the cap bulge away from the middle at both ends.
				arc(end, x, Vector3(0, p_radius * side, 0), 1);
				arc(end, z, Vector3(0, p_radius * side, 0), 1);
			}
			line(x * side + end, x * side - end);
			line(z * side + end, z * side - end);
		}
	}

	void hull(const std::vector<Vector3> &p_points) {
		btConvexHullComputer computer;
		// Reads the coordinates in place, one Vector3 apart, and needs at least one point to take
		// the address of. The zeros leave the hull unshrunk.
		computer.compute(&p_points[0].x, sizeof(Vector3), int(p_points.size()), 0, 0);
		for (int i = 0; i < computer.edges.size(); i++) {
			const btConvexHullComputer::Edge &edge = computer.edges[i];
			const int from = edge.getSourceVertex();
			const int to = edge.getTargetVertex();
			// Each is listed in both directions.
			if (from < to) {
				// The edges index the computer's own vertices, not p_points.
				line(vector_of(computer.vertices[from]), vector_of(computer.vertices[to]));
			}
		}
	}

	static Vector3 vector_of(const btVector3 &p_point) {
		return Vector3(real_t(p_point.x()), real_t(p_point.y()), real_t(p_point.z()));
	}
};

} // namespace

Ref<ArrayMesh> Shape3D::get_debug_mesh() {
	using physics::Form;
	const Form form = get_form();
	Outline outline;
	switch (form.kind) {
		case Form::NOTHING:
			break;
		case Form::BOX:
			outline.box(form.half_size);
			break;
		case Form::ROUND:
			// A ball is a capsule without a straight part: both end circles coincide and the side
			// lines have no length.
			outline.tube(form.radius, 0, true);
			break;
		case Form::CAPSULE:
			// The height includes the caps. Height 2 and radius 0.5 leave 0.5 on each side of the
			// middle.
			outline.tube(form.radius, form.height / 2 - form.radius, true);
			break;
		case Form::CYLINDER:
			outline.tube(form.radius, form.height / 2, false);
			break;
		case Form::HULL:
			outline.hull(form.points);
			break;
	}
	Ref<ArrayMesh> mesh;
	mesh.instantiate();
	// Without lines the mesh is returned with no surface, since a surface can't be made from no
	// vertices.
	if (!outline.points.is_empty()) {
		Array arrays;
		arrays.resize(Mesh::ARRAY_MAX);
		arrays[Mesh::ARRAY_VERTEX] = outline.points;
		mesh->add_surface_from_arrays(Mesh::PRIMITIVE_LINES, arrays);
	}
	return mesh;
}

} // namespace godot
