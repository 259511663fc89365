/*
 * Puts an item's icon, name and line on nodes of the scene, and its price, charge and active flag
 * into variables. show_item finds the item once and skips the parts whose path is empty;
 * show_picture and show_text find the node and fill it if it is of a class they know. Having no
 * item is a normal case: empty values take the same way as real ones, which clears what was shown
 * before.
 */
#include "item_settings.hpp"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

using namespace godot;

// Shared by path_of, word_for and _warn. The two lookups take anything that is neither PICTURE nor
// NAME for LINE.
enum { PICTURE, NAME, LINE };

class TWShowItemAction : public ItemAction {
	TW_KIND(TWShowItemAction, TWMachineAction,
			"Show an item's picture, name and line, for a pedestal, a shop shelf, a popup or a collection page. With no item they are cleared. On Every Frame it keeps up with the item in a variable.")

	NodePath picture_path;
	NodePath name_path;
	NodePath line_path;
	StringName store_price_in;
	StringName store_charge_in;
	StringName store_active_in;

	const NodePath &path_of(int32_t part) const {
		return part == PICTURE ? picture_path : part == NAME ? name_path : line_path;
	}
	static const char *word_for(int32_t part) { return part == PICTURE ? "picture" : part == NAME ? "name" : "line"; }

	String summary_default() const override {
		PackedStringArray parts;
		for (const int32_t part : { PICTURE, NAME, LINE }) {
			if (!path_of(part).is_empty()) {
				parts.push_back(word_for(part));
			}
		}
		// Gives, for example, "Show Sword's picture, name". With no path set, as when the action
		// only stores values, it ends after the item.
		return vformat("Show %s%s", item_in_line(*this, not_picked()),
				parts.is_empty() ? String() : "'s " + String(", ").join(parts));
	}

	// found is null when the path led to no node, and otherwise the node of a class that does not
	// fit. The two get different reasons.
	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which, Node *found) {
		const String part = word_for(which);
		const String setting = which == PICTURE ? String("Texture") : part.capitalize();
		const String reason = found
				? vformat("%s is a %s", found->get_name(), found->get_class())
				: vformat("the node named in %s, %s, was not found", setting, name_in_line(path_of(which)));
		report_warning(which == PICTURE
						? "Show Item on {machine}: {reason}, so no picture is shown. Texture wants a Sprite2D, a Sprite3D or a TextureRect."
						: "Show Item on {machine}: {reason}, so the item's {part} is not shown. {setting} wants a Label, a RichTextLabel, a Label3D or a Button.",
				m, vformat("show item %s %d", which == PICTURE ? part : setting, index),
				{ { "reason", reason }, { "part", part }, { "setting", setting } });
	}
};

// Icon, line, price, charge and active are read through here, so that a missing item gives the
// fallback and not a call on null.
static Variant property_of(const Item &item, const StringName &property, const Variant &without_item) {
	return item.is_valid() ? item->get(property) : without_item;
}

static void show_picture(Work<TWShowItemAction> &work, const Ref<Texture2D> &picture) {
	Node *node = work.node(work->picture_path);
	// These classes have no common base with set_texture, so each is tried in turn. A null picture
	// is set too, which clears the node. A null node fails every cast and ends in the warning,
	// like a wrong class.
	if (Sprite2D *flat = Object::cast_to<Sprite2D>(node)) {
		flat->set_texture(picture);
	} else if (Sprite3D *standing = Object::cast_to<Sprite3D>(node)) {
		standing->set_texture(picture);
	} else if (TextureRect *box = Object::cast_to<TextureRect>(node)) {
		box->set_texture(picture);
	} else {
		TW_WARN(work, _warn, PICTURE, node);
	}
}

static void show_text(Work<TWShowItemAction> &work, int32_t part, const String &text) {
	Node *node = work.node(work->path_of(part));
	// All four have a text property, so setting it by name serves them all. Classes derived from
	// them pass as well, such as a CheckBox, which is a Button.
	if (Object::cast_to<Label>(node) || Object::cast_to<RichTextLabel>(node) || Object::cast_to<Label3D>(node) ||
			Object::cast_to<Button>(node)) {
		node->set(TW_NAME("text"), text);
	} else {
		TW_WARN(work, _warn, part, node);
	}
}

static void show_item(Work<TWShowItemAction> &work) {
	const Item item = item_of(work);
	// An empty path means that the part is not wanted, and gives no warning. A path that is set
	// but leads nowhere does.
	if (!work->picture_path.is_empty()) {
		show_picture(work, resource_in(property_of(item, TW_NAME("icon"), Variant())));
	}
	if (!work->name_path.is_empty()) {
		show_text(work, NAME, text_of(item));
	}
	if (!work->line_path.is_empty()) {
		show_text(work, LINE, property_of(item, TW_NAME("line"), String()));
	}
	// Stored on every run, also without an item: price and charge become 0 and active becomes
	// false, so that a shop does not go on comparing with the price of the last item.
	work.store(work->store_price_in, property_of(item, TW_NAME("price"), 0));
	work.store(work->store_charge_in, property_of(item, TW_NAME("charge"), 0));
	work.store(work->store_active_in, property_of(item, TW_NAME("active"), false).booleanize());
}

TW_DESCRIBE(TWShowItemAction) {
	// Registered with does, where the other actions here use does_once, as this one may run every
	// frame to follow a variable.
	kind.does<show_item>();

	declare_item(kind, "The item to show.");
	TW_SETTING(picture_path, "The Sprite2D, Sprite3D or TextureRect that shows its picture. Empty shows no picture.");
	TW_SETTING(name_path, "The label or button that shows its name. Empty shows no name.");
	TW_SETTING(line_path, "The label or button that shows its line, which says what it does. Empty shows no line.");
	TW_SETTING(store_price_in, "The variable that receives its price, for a shop to compare with the player's coins.");
	TW_SETTING(store_charge_in, "The variable that receives the charge an active item needs.");
	TW_SETTING(
			store_active_in, "The bool variable that receives whether it is an active item, one used with a button.");
}
