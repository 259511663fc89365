/*
 * Binds four particle classes through the template they share, which gives each its own emitting
 * property and restart method and names that class to Binder.
 */
#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/gpu_particles2d.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>

namespace godot {

void CPUParticles2D::_bind_methods() {
	bind<CPUParticles2D>();
}

void CPUParticles3D::_bind_methods() {
	bind<CPUParticles3D>();
}

void GPUParticles2D::_bind_methods() {
	bind<GPUParticles2D>();
}

void GPUParticles3D::_bind_methods() {
	bind<GPUParticles3D>();
}

} // namespace godot
