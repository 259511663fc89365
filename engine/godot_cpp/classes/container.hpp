#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Lays out its children, once for all that changed in a frame.
class Container : public Control {
	GDCLASS(Container, Control)

	friend class Control;

	bool sort_queued = false;

	void sort();

protected:
	static void _bind_methods();
	void _notification(int p_what);
	void child_added(Node *p_child) override;
	void child_moved(Node *p_child) override;
	void child_removed(Node *p_child) override;

	virtual void sort_children() {}
	// Those that take part.
	std::vector<Control *> get_laid_out() const;

public:
	void queue_sort();
	void fit_child_in_rect(Control *p_child, const Rect2 &p_rect);
};

} // namespace godot
