/*
 * Defines the one shared AddonScript for each runtime script that the library calls. Constructing
 * them only notes the path, so none of the scripts is loaded here; that happens when one is first
 * used. A wrong path therefore shows neither at build time nor at startup: calls through that
 * object just answer nil.
 */
#include "addon_scripts.hpp"

namespace godot::addon {

// AddonScript keeps the bare pointer it is given. A string literal lasts as long as the program,
// which a temporary string would not.
AddonScript bag("res://addons/tarnwick/runtime/bag.gd");
AddonScript bullets("res://addons/tarnwick/runtime/tarnwick_bullets.gd");
AddonScript buses("res://addons/tarnwick/runtime/tarnwick_buses.gd");
AddonScript calculate_helpers("res://addons/tarnwick/runtime/calculate_helpers.gd");
AddonScript carry_over("res://addons/tarnwick/runtime/tarnwick_carry_over.gd");
AddonScript conversation("res://addons/tarnwick/runtime/conversation.gd");
// The names here don't always follow the files: data is tarnwick_data.gd, while data.gd is
// data_record.
AddonScript data("res://addons/tarnwick/runtime/tarnwick_data.gd");
AddonScript data_node("res://addons/tarnwick/runtime/data_node.gd");
AddonScript data_record("res://addons/tarnwick/runtime/data.gd");
AddonScript devices("res://addons/tarnwick/runtime/tarnwick_devices.gd");
AddonScript dialogue_box("res://addons/tarnwick/runtime/dialogue_box.gd");
AddonScript dungeon("res://addons/tarnwick/runtime/tarnwick_dungeon.gd");
AddonScript facings("res://addons/tarnwick/runtime/facings.gd");
AddonScript fast("res://addons/tarnwick/runtime/tarnwick_fast.gd");
AddonScript ground_loot("res://addons/tarnwick/runtime/ground_loot.gd");
AddonScript ground_loot_3d("res://addons/tarnwick/runtime/ground_loot_3d.gd");
AddonScript hit_box("res://addons/tarnwick/runtime/hit_box.gd");
AddonScript hurt_box("res://addons/tarnwick/runtime/hurt_box.gd");
AddonScript input("res://addons/tarnwick/runtime/tarnwick_input.gd");
AddonScript item("res://addons/tarnwick/runtime/item.gd");
AddonScript items("res://addons/tarnwick/runtime/tarnwick_items.gd");
AddonScript key_catcher("res://addons/tarnwick/runtime/tarnwick_key_catcher.gd");
AddonScript layers("res://addons/tarnwick/runtime/tarnwick_layers.gd");
AddonScript mouse("res://addons/tarnwick/runtime/tarnwick_mouse.gd");
// A different script from movers below, so a mix-up of the two still compiles.
AddonScript move("res://addons/tarnwick/runtime/tarnwick_move.gd");
AddonScript movers("res://addons/tarnwick/runtime/tarnwick_movers.gd");
AddonScript music("res://addons/tarnwick/runtime/tarnwick_music.gd");
AddonScript quests("res://addons/tarnwick/runtime/quests.gd");
AddonScript scene_changer("res://addons/tarnwick/runtime/tarnwick_scene_changer.gd");
AddonScript scene_save("res://addons/tarnwick/runtime/tarnwick_scene_save.gd");
AddonScript senses("res://addons/tarnwick/runtime/senses.gd");
AddonScript stats("res://addons/tarnwick/runtime/tarnwick_stats.gd");
AddonScript system_events("res://addons/tarnwick/runtime/system_events.gd");
AddonScript tiles("res://addons/tarnwick/runtime/tarnwick_tiles.gd");
AddonScript touch("res://addons/tarnwick/runtime/tarnwick_touch.gd");
AddonScript touch_stick_view("res://addons/tarnwick/runtime/tarnwick_touch_stick_view.gd");
AddonScript warm_up("res://addons/tarnwick/runtime/warm_up.gd");
// warn_once_for, warn_once and warn call this one by the names "once_for", "once" and "say", so
// those functions must keep their names in the script.
AddonScript warnings("res://addons/tarnwick/runtime/tarnwick_warnings.gd");

} // namespace godot::addon
