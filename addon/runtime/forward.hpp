#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

// The way that a node looks, in the world.
godot::Vector2 forward_of(const godot::Node2D *p_node);
godot::Vector3 forward_of(const godot::Node3D *p_node);
