#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <vector>

namespace godot {

class BaseButton;

// Scenes and scripts know it by name. The library does not link against it.
class ButtonGroup : public Resource {
	GDCLASS(ButtonGroup, Resource)

	friend class BaseButton;

	std::vector<BaseButton *> buttons;

protected:
	static void _bind_methods();

public:
	TypedArray<BaseButton> get_buttons();
};

} // namespace godot
