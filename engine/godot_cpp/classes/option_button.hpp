/*
 * A button with a list of items and the position of the chosen one. Items are addressed by their
 * index in the vector, while the id is a separate number that travels with each item.
 */
#pragma once

#include <godot_cpp/classes/button.hpp>

#include <vector>

namespace godot {

class OptionButton : public Button {
	GDCLASS(OptionButton, Button)

	struct Item {
		String text;
		int32_t id;
	};

	std::vector<Item> items;
	// -1 stands for no choice, which is also the state before any item is there.
	int32_t selected = -1;

	void set_item_count(int32_t p_count);

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	void add_item(const String &p_label, int32_t p_id = -1);
	void clear();
	int32_t get_item_count() const { return int32_t(items.size()); }
	String get_item_text(int32_t p_idx) const;
	void select(int32_t p_idx);
	int32_t get_selected() const { return selected; }

	// What the player does in the list that opens.
	void pick(int32_t p_idx);
};

} // namespace godot
