/*
 * Collects the events that can disturb a container's layout and answers them with one deferred
 * sort. Resizes, child changes and flag changes lead to queue_sort, whose sort_queued flag folds
 * repeated requests into a single call of sort. That runs sort_children between two signals, and
 * fit_child_in_rect sets one child into the part it is given.
 */
#include <godot_cpp/classes/container.hpp>

#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <cmath>

namespace godot {

void Container::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_RESIZED:
		case NOTIFICATION_ENTER_TREE:
			queue_sort();
			break;
	}
}

void Container::child_added(Node *p_child) {
	if (Object::cast_to<Control>(p_child)) {
		p_child->connect("size_flags_changed", callable_mp(this, &Container::queue_sort));
		update_minimum_size();
		queue_sort();
	}
}

void Container::child_moved(Node *p_child) {
	queue_sort();
}

void Container::child_removed(Node *p_child) {
	if (Object::cast_to<Control>(p_child)) {
		p_child->disconnect("size_flags_changed", callable_mp(this, &Container::queue_sort));
		callable_mp(this, &Container::update_minimum_size).call_deferred();
		queue_sort();
	}
}

std::vector<Control *> Container::get_laid_out() const {
	std::vector<Control *> controls;
	for (int32_t i = 0; i < get_child_count(); i++) {
		Control *control = Object::cast_to<Control>(get_child(i));
		if (control && control->is_visible() && !control->is_set_as_top_level()) {
			controls.push_back(control);
		}
	}
	return controls;
}

void Container::queue_sort() {
	if (is_inside_tree() && !sort_queued) {
		sort_queued = true;
		callable_mp(this, &Container::sort).call_deferred();
	}
}

void Container::sort() {
	// A container inside another is sized by its parent. The flag is still set here, so a resize
	// from update_layout queues no second sort.
	if (is_inside_tree() && !Object::cast_to<Container>(get_parent())) {
		update_layout();
	}
	// Cleared before the children are sorted, so a request made meanwhile gets a sort of its own.
	sort_queued = false;
	if (is_inside_tree()) {
		emit_signal(SNAME("pre_sort_children"));
		sort_children();
		emit_signal(SNAME("sort_children"));
	}
}

// Within its part, a child that doesn't fill it stands where its flags say.
void Container::fit_child_in_rect(Control *p_child, const Rect2 &p_rect) {
	ERR_FAIL_NULL(p_child);
	ERR_FAIL_COND(p_child->get_parent() != this);
	const Vector2 least = p_child->get_combined_minimum_size();
	Rect2 rect = p_rect;
	for (int axis = 0; axis < 2; axis++) {
		const int64_t flags = p_child->size_flags[axis];
		if (flags & SIZE_FILL) {
			continue;
		}
		// With a part 100 wide and a smallest width of 31, spare is 69: centred moves by 34, end
		// by 69.
		const real_t spare = p_rect.size[axis] - least[axis];
		rect.size[axis] = least[axis];
		if (flags & SIZE_SHRINK_CENTER) {
			rect.position[axis] += std::floor(spare / 2);
		} else if (flags & SIZE_SHRINK_END) {
			rect.position[axis] += spare;
		}
	}
	// With the anchors at zero, set_rect stores the rectangle's sides directly as offsets.
	std::fill_n(p_child->anchors, 4, real_t(0));
	p_child->set_rect(rect.position, rect.size, false);
	p_child->set_rotation(0);
	p_child->set_scale(Vector2(1, 1));
}

void Container::_bind_methods() {
	ClassDB::bind_method(D_METHOD("queue_sort"), &Container::queue_sort);
	ClassDB::bind_method(D_METHOD("fit_child_in_rect", "child", "rect"), &Container::fit_child_in_rect);
	ADD_SIGNAL(MethodInfo("pre_sort_children"));
	ADD_SIGNAL(MethodInfo("sort_children"));
}

} // namespace godot
