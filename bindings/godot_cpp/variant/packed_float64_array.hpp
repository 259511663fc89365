#pragma once

#include <godot_cpp/variant/packed_arrays.hpp>
