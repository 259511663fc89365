/*
 * Holds the names by which the add-on's scripts reach the compiled helpers, in one list that two
 * tests share. One test asks native_helper for each name and fails if it is unknown, and the other
 * calls each with arguments that nobody means well with.
 */
#pragma once

#include <godot_cpp/variant/packed_string_array.hpp>

namespace test {

// What the add-on's scripts call by name.
inline godot::PackedStringArray compiled_helpers() {
	// The test of the names also checks how many there are, so its number has to change along with
	// this list. On a system without a fence, names with file, folder or save_ in them, such as
	// copy_folder, are not given hostile arguments.
	return { "add_node_can_make", "add_node_class_named", "add_node_in_games", "add_node_is_a_node", "bundle_of",
		"calculate_braced_names", "calculate_error_in", "calculate_expression", "calculate_helpers",
		"calculate_names_used", "calculate_plain_formula", "calculate_says_delta", "call_static_global_script",
		"call_static_method_record", "call_static_native_record", "camera_limits_area_of", "camera_shake_setting_scale",
		"change_text_in_file", "copy_folder", "file_where", "fill_in", "find_row_pick", "format_time_written",
		"grid_path_is_square_grid", "head_bob_stride_at", "mouse_look_stick", "number", "pointer_over_ui", "program_at",
		"random_color_any_colour", "random_color_from_gradient", "random_vector_in_2d", "random_vector_in_3d", "said",
		"save_game_holds_an_object", "save_game_load", "save_game_path", "save_game_save",
		"screen_settings_is_fullscreen", "set_gravity_apply", "set_joint_first_joint", "set_joint_property_on",
		"set_language_languages", "set_light_is_on", "set_light_set_on", "set_light_setting_for",
		"set_material_color_meshes_under", "set_material_drawn_under", "set_material_fits", "set_modulate_can_tint",
		"set_shader_value_material_of", "shown_as", "switch_event_for", "system_folder_path", "system_runs_on",
		"take_cover_hidden_at", "take_screenshot_after", "take_screenshot_hide_the_ui", "take_screenshot_save_picture",
		"take_screenshot_show_again", "text_of", "travel_playback_of", "warp_mouse_place_on_screen" };
}

} // namespace test
