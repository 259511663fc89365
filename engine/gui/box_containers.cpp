// Controls that lay out others.

#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <algorithm>
#include <cmath>

namespace godot {

// In a row or a column.

void BoxContainer::set_vertical(bool p_vertical) {
	vertical = p_vertical;
	// Turning the axis changes both the size needed and every child's place, so the parent and the
	// children each have to be laid out anew.
	update_minimum_size();
	queue_sort();
}

real_t BoxContainer::get_separation() const {
	const Variant own = get("theme_override_constants/separation");
	// Without an override in the theme the gap is 4.
	return own.get_type() == Variant::NIL ? 4 : real_t(own);
}

Vector2 BoxContainer::get_minimum_size() const {
	// As an index false is x and true is y, so 1 - along is the direction across. Lengths add up
	// along the box, while across it the largest child decides.
	const int along = vertical;
	Vector2 needed;
	const std::vector<Control *> controls = get_laid_out();
	for (const Control *control : controls) {
		const Vector2 least = control->get_combined_minimum_size();
		needed[along] += least[along];
		needed[1 - along] = MAX(needed[1 - along], least[1 - along]);
	}
	// There is one gap fewer than there are controls. The count is unsigned, so with no controls
	// the subtraction would wrap round to a huge number.
	if (!controls.empty()) {
		needed[along] += get_separation() * (controls.size() - 1);
	}
	return needed;
}

// Each gets its smallest size; those that expand share what is left by their ratios, and one that needs more than its
// share keeps what it needs.
void BoxContainer::sort_children() {
	const int along = vertical;
	const std::vector<Control *> controls = get_laid_out();
	std::vector<real_t> lengths;
	std::vector<bool> stretched;
	// The count becomes a real_t before 1 is taken off, so an empty box can't wrap round here.
	real_t room = get_size()[along] - get_separation() * (real_t(controls.size()) - 1);
	real_t ratios = 0;
	for (const Control *control : controls) {
		const int64_t flags = vertical ? control->get_v_size_flags() : control->get_h_size_flags();
		lengths.push_back(control->get_combined_minimum_size()[along]);
		stretched.push_back(flags & SIZE_EXPAND);
		if (stretched.back()) {
			ratios += control->get_stretch_ratio();
		} else {
			// From here on room is what the stretched controls have between them, and ratios is
			// the sum of their ratios. The loop below keeps both in step.
			room -= lengths.back();
		}
	}
	// Fixing one control shrinks the shares of the others, so those already passed must be checked
	// again. With room 120, equal ratios and least lengths 30, 10 and 70, the share is 40 and only
	// the third is fixed. That leaves 50 for two, so the next pass fixes the first at 30, and the
	// second gets 20. Each repeat fixes at least one control, so the loop ends.
	for (bool settled = false; !settled;) {
		settled = true;
		for (size_t i = 0; i < controls.size(); i++) {
			const real_t ratio = controls[i]->get_stretch_ratio();
			if (stretched[i] && ratios > 0 && room * ratio / ratios < lengths[i]) {
				stretched[i] = false;
				ratios -= ratio;
				room -= lengths[i];
				settled = false;
			}
		}
	}
	Vector2 corner;
	for (size_t i = 0; i < controls.size(); i++) {
		Vector2 part = get_size();
		// Rounding down keeps stretched lengths whole and their sum within the room; a few pixels
		// may stay empty at the end. With no ratios left nothing is divided, and the least length
		// is used.
		part[along] = stretched[i] && ratios > 0 ? std::floor(room * real_t(controls[i]->get_stretch_ratio()) / ratios)
												 : lengths[i];
		fit_child_in_rect(controls[i], Rect2(corner, part));
		corner[along] += part[along] + get_separation();
	}
}

void BoxContainer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_vertical", "vertical"), &BoxContainer::set_vertical);
	ClassDB::bind_method(D_METHOD("is_vertical"), &BoxContainer::is_vertical);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "vertical"), "set_vertical", "is_vertical");
}

// One on another.

Vector2 PanelContainer::get_minimum_size() const {
	// Width and height are taken separately and may come from different children: 100 by 20 and 30
	// by 50 need 100 by 50.
	Vector2 needed;
	for (const Control *control : get_laid_out()) {
		const Vector2 least = control->get_combined_minimum_size();
		needed = Vector2(MAX(needed.x, least.x), MAX(needed.y, least.y));
	}
	return needed;
}

void PanelContainer::sort_children() {
	for (Control *control : get_laid_out()) {
		// Every child gets the whole area, so they lie over each other.
		fit_child_in_rect(control, Rect2(Vector2(), get_size()));
	}
}

// Larger than its window.

Vector2i ScrollContainer::get_furthest_scroll() const {
	// Starting from the window's own size keeps the result from going below zero. Content 300 wide
	// in a window of 200 can scroll by 100, and smaller content by 0.
	Vector2 needed = get_size();
	for (const Control *control : get_laid_out()) {
		const Vector2 least = control->get_combined_minimum_size();
		needed = Vector2(MAX(needed.x, least.x), MAX(needed.y, least.y));
	}
	return Vector2i(needed - get_size());
}

void ScrollContainer::set_h_scroll(int32_t p_value) {
	// The limit is the one sort_children stored, so it reflects the content as of the last layout.
	scroll.x = CLAMP(p_value, 0, furthest.x);
	queue_sort();
}

void ScrollContainer::set_v_scroll(int32_t p_value) {
	scroll.y = CLAMP(p_value, 0, furthest.y);
	queue_sort();
}

void ScrollContainer::sort_children() {
	// The limit is renewed first and the scroll then pulled back to it, so content that has shrunk
	// isn't left scrolled past its end.
	furthest = get_furthest_scroll();
	scroll = Vector2i(MIN(scroll.x, furthest.x), MIN(scroll.y, furthest.y));
	for (Control *control : get_laid_out()) {
		const Vector2 least = control->get_combined_minimum_size();
		Vector2 part = least;
		// Expanding fills the window but doesn't squeeze the child below its least size, or there
		// would be nothing to scroll.
		if (int64_t(control->get_h_size_flags()) & SIZE_EXPAND) {
			part.x = MAX(part.x, get_size().x);
		}
		if (int64_t(control->get_v_size_flags()) & SIZE_EXPAND) {
			part.y = MAX(part.y, get_size().y);
		}
		fit_child_in_rect(control, Rect2(-Vector2(scroll), part));
	}
}

void ScrollContainer::ensure_control_visible(Control *p_control) {
	ERR_FAIL_NULL(p_control);
	ERR_FAIL_COND_MSG(!is_ancestor_of(p_control), "Must be an ancestor of the control.");
	// The control's rectangle as seen from this container, so the present scroll is already in it
	// and the amounts below are changes to that scroll.
	const Rect2 seen = (get_global_transform().affine_inverse() * p_control->get_global_transform())
							   .xform(Rect2(Vector2(), p_control->get_size()));
	const Vector2 past = seen.get_end() - get_size();
	// In a window 200 wide, a control from 250 to 300 is 100 past the end and scrolls by 100; one
	// from -30 to 20 gives -30, and one wholly in view gives 0. If a control sticks out on both
	// sides, its end is brought into view. The setters limit the result.
	set_h_scroll(scroll.x + int32_t(MAX(MIN(seen.position.x, real_t(0)), past.x)));
	set_v_scroll(scroll.y + int32_t(MAX(MIN(seen.position.y, real_t(0)), past.y)));
}

void ScrollContainer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_h_scroll", "value"), &ScrollContainer::set_h_scroll);
	ClassDB::bind_method(D_METHOD("get_h_scroll"), &ScrollContainer::get_h_scroll);
	ClassDB::bind_method(D_METHOD("set_v_scroll", "value"), &ScrollContainer::set_v_scroll);
	ClassDB::bind_method(D_METHOD("get_v_scroll"), &ScrollContainer::get_v_scroll);
	ClassDB::bind_method(D_METHOD("ensure_control_visible", "control"), &ScrollContainer::ensure_control_visible);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "scroll_horizontal"), "set_h_scroll", "get_h_scroll");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "scroll_vertical"), "set_v_scroll", "get_v_scroll");
}

} // namespace godot
