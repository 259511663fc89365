/*
 * Declares the shared script objects, so that all callers use the same one and each script is
 * loaded, and its constants copied, in a single place.
 */
#pragma once

#include "addon_script.hpp"

// Every script of the add-on that the library calls: addon::quests.call(TW_NAME("status_of"), quest).
namespace godot::addon {

// Every name here needs its definition in addon_scripts.cpp, under the same namespace. A
// declaration alone compiles, but the first use of it fails to link.
extern AddonScript bag;
extern AddonScript bullets;
extern AddonScript buses;
extern AddonScript calculate_helpers;
extern AddonScript carry_over;
extern AddonScript conversation;
extern AddonScript data;
extern AddonScript data_node;
extern AddonScript data_record;
extern AddonScript devices;
extern AddonScript dialogue_box;
extern AddonScript dungeon;
extern AddonScript facings;
extern AddonScript fast;
extern AddonScript ground_loot;
extern AddonScript ground_loot_3d;
extern AddonScript hit_box;
extern AddonScript hurt_box;
extern AddonScript input;
extern AddonScript item;
extern AddonScript items;
extern AddonScript key_catcher;
extern AddonScript layers;
extern AddonScript mouse;
extern AddonScript move;
extern AddonScript movers;
extern AddonScript music;
extern AddonScript quests;
extern AddonScript scene_changer;
extern AddonScript scene_save;
extern AddonScript senses;
extern AddonScript stats;
extern AddonScript system_events;
extern AddonScript tiles;
extern AddonScript touch;
extern AddonScript touch_stick_view;
extern AddonScript warm_up;
extern AddonScript warnings;

} // namespace godot::addon
