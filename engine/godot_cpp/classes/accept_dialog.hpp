/*
 * A window that starts out hidden and handles a close request in its own way.
 */
#pragma once

#include <godot_cpp/classes/window.hpp>

namespace godot {

class AcceptDialog : public Window {
	GDCLASS(AcceptDialog, Window)

protected:
	static void _bind_methods();

public:
	void receive_close_request() override;

	AcceptDialog() { set_visible(false); }
};

} // namespace godot
