#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

// Items with the same one are the same thing, and share a stack. One that has no file goes by its name and its numbers,
// so that a sword that turned out better stays apart.
static String key_of(const Resource *p_item) {
	if (!p_item->get_path().is_empty()) {
		return p_item->get_path();
	}
	String key = vformat("%s|%s|%s", p_item->get_meta("tarnwick_varied_from", ""), p_item->get("display_name"),
			p_item->get("damage"));
	for (const Variant &entry : Array(p_item->get("changes"))) {
		const Ref<Resource> change = entry;
		key += vformat("|%s", change.is_valid() ? change->get("amount") : Variant());
	}
	return key;
}

static String shown_name_of(const Resource *p_item) {
	const String name = p_item->get("display_name");
	const String path = p_item->get_meta("tarnwick_varied_from", p_item->get_path());
	return name.is_empty() ? path.get_file().get_basename().capitalize() : name;
}

static const ScriptFile file("res://addons/tarnwick/runtime/item.gd", "TWItem", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::STRING, "display_name"), String())
			// What it does, in a line.
			.exported(PropertyInfo(Variant::STRING, "line"), String())
			// What sort of thing it is, for sorting.
			.exported(PropertyInfo(Variant::STRING, "type"), String())
			.exported(PropertyInfo(Variant::INT, "rarity", PROPERTY_HINT_ENUM, "Common,Uncommon,Rare,Legendary"), 0)
			.exported(PropertyInfo(Variant::INT, "price"), 0)
			.exported(PropertyInfo(Variant::INT, "stack_size", PROPERTY_HINT_RANGE, "1,999,1,or_greater"), 99)
			.exported(PropertyInfo(Variant::OBJECT, "icon", PROPERTY_HINT_RESOURCE_TYPE, "Texture2D"))
			// To the stats of whoever wears it or was given it.
			.exported(PropertyInfo(Variant::ARRAY, "changes", PROPERTY_HINT_TYPE_STRING, "24/17:TWStatChange"), Array())
			// The slot it is worn in. Empty for what can't be worn.
			.exported(PropertyInfo(Variant::STRING_NAME, "equips_to"), StringName())
			// Above 0 for a weapon.
			.exported(PropertyInfo(Variant::FLOAT, "damage"), 0.0)
			.exported(PropertyInfo(Variant::FLOAT, "reach"), 1.0)
			.exported(PropertyInfo(Variant::FLOAT, "swing_seconds"), 0.25)
			.exported(PropertyInfo(Variant::FLOAT, "knockback"), 1.0)
			// Used with a button, once it has so much charge.
			.exported(PropertyInfo(Variant::BOOL, "active"), false)
			.exported(PropertyInfo(Variant::INT, "charge"), 0)
			.exported(PropertyInfo(Variant::STRING_NAME, "use_event"), StringName())
			// As a potion is. Its changes are for good unless they last some seconds.
			.exported(PropertyInfo(Variant::BOOL, "used_up"), false)
			.exported(PropertyInfo(Variant::BOOL, "leaves_the_bag"), true)
			.exported(
					PropertyInfo(Variant::ARRAY, "when_used", PROPERTY_HINT_TYPE_STRING, "24/17:TWStatChange"), Array())
			.exported(PropertyInfo(Variant::FLOAT, "lasts_seconds"), 0.0)
			.method(D_METHOD("shown_name"), [](Resource *self) { return shown_name_of(self); })
			.method(D_METHOD("key"), [](Resource *self) { return key_of(self); });
});
