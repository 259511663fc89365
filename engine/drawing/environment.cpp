/*
 * Makes the settings of an Environment usable from scripts and the inspector, and decides which
 * environment a 3D world gets. WorldEnvironment nodes join a shared group on entering the tree.
 * Whenever one enters, leaves or is given another environment inside the tree, update_world()
 * searches that group afresh and hands the world the first match, or none. No node remembers
 * whether its own environment is the active one. Both _bind_methods() register names with ClassDB,
 * methods first and then the properties that refer to them.
 */
#include <godot_cpp/classes/environment.hpp>

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/classes/world_environment.hpp>

namespace godot {

void Environment::_bind_methods() {
	// ADD_PROPERTY looks up its accessors by these names, so a method must be bound before the
	// property that uses it, and with the same spelling.
	ClassDB::bind_method(D_METHOD("set_background", "mode"), &Environment::set_background);
	ClassDB::bind_method(D_METHOD("get_background"), &Environment::get_background);
	ClassDB::bind_method(D_METHOD("set_ambient_source", "source"), &Environment::set_ambient_source);
	ClassDB::bind_method(D_METHOD("get_ambient_source"), &Environment::get_ambient_source);
	ClassDB::bind_method(D_METHOD("set_bg_color", "color"), &Environment::set_bg_color);
	ClassDB::bind_method(D_METHOD("get_bg_color"), &Environment::get_bg_color);
	ClassDB::bind_method(D_METHOD("set_bg_energy_multiplier", "value"), &Environment::set_bg_energy_multiplier);
	ClassDB::bind_method(D_METHOD("get_bg_energy_multiplier"), &Environment::get_bg_energy_multiplier);
	ClassDB::bind_method(D_METHOD("set_ambient_light_color", "color"), &Environment::set_ambient_light_color);
	ClassDB::bind_method(D_METHOD("get_ambient_light_color"), &Environment::get_ambient_light_color);
	ClassDB::bind_method(D_METHOD("set_ambient_light_energy", "value"), &Environment::set_ambient_light_energy);
	ClassDB::bind_method(D_METHOD("get_ambient_light_energy"), &Environment::get_ambient_light_energy);
	ClassDB::bind_method(
			D_METHOD("set_ambient_light_sky_contribution", "value"), &Environment::set_ambient_light_sky_contribution);
	ClassDB::bind_method(
			D_METHOD("get_ambient_light_sky_contribution"), &Environment::get_ambient_light_sky_contribution);
	ClassDB::bind_method(D_METHOD("set_glow_enabled", "enabled"), &Environment::set_glow_enabled);
	ClassDB::bind_method(D_METHOD("is_glow_enabled"), &Environment::is_glow_enabled);
	ClassDB::bind_method(D_METHOD("set_glow_intensity", "value"), &Environment::set_glow_intensity);
	ClassDB::bind_method(D_METHOD("get_glow_intensity"), &Environment::get_glow_intensity);
	ClassDB::bind_method(D_METHOD("set_fog_enabled", "enabled"), &Environment::set_fog_enabled);
	ClassDB::bind_method(D_METHOD("is_fog_enabled"), &Environment::is_fog_enabled);
	ClassDB::bind_method(D_METHOD("set_fog_light_color", "color"), &Environment::set_fog_light_color);
	ClassDB::bind_method(D_METHOD("get_fog_light_color"), &Environment::get_fog_light_color);
	ClassDB::bind_method(D_METHOD("set_fog_density", "value"), &Environment::set_fog_density);
	ClassDB::bind_method(D_METHOD("get_fog_density"), &Environment::get_fog_density);
	ClassDB::bind_method(D_METHOD("set_fog_sky_affect", "value"), &Environment::set_fog_sky_affect);
	ClassDB::bind_method(D_METHOD("get_fog_sky_affect"), &Environment::get_fog_sky_affect);
	ClassDB::bind_method(D_METHOD("set_adjustment_enabled", "enabled"), &Environment::set_adjustment_enabled);
	ClassDB::bind_method(D_METHOD("is_adjustment_enabled"), &Environment::is_adjustment_enabled);
	ClassDB::bind_method(D_METHOD("set_adjustment_brightness", "value"), &Environment::set_adjustment_brightness);
	ClassDB::bind_method(D_METHOD("get_adjustment_brightness"), &Environment::get_adjustment_brightness);
	ClassDB::bind_method(D_METHOD("set_adjustment_contrast", "value"), &Environment::set_adjustment_contrast);
	ClassDB::bind_method(D_METHOD("get_adjustment_contrast"), &Environment::get_adjustment_contrast);
	ClassDB::bind_method(D_METHOD("set_adjustment_saturation", "value"), &Environment::set_adjustment_saturation);
	ClassDB::bind_method(D_METHOD("get_adjustment_saturation"), &Environment::get_adjustment_saturation);

	// An enum hint without explicit numbers counts from 0, so Sky is stored as 2. The names must
	// keep the order of the BG_ constants, or the inspector would set another mode than it shows.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "background_mode", PROPERTY_HINT_ENUM,
						 "Clear Color,Custom Color,Sky,Canvas,Keep,Camera Feed"),
			"set_background", "get_background");
	ADD_PROPERTY(
			PropertyInfo(Variant::INT, "ambient_light_source", PROPERTY_HINT_ENUM, "Background,Disabled,Color,Sky"),
			"set_ambient_source", "get_ambient_source");
	// Scripts and saved scenes use the property's name, not that of its accessors:
	// background_color goes through set_bg_color(). After a renaming, values saved under the old
	// name would no longer find their property.
	ADD_PROPERTY(PropertyInfo(Variant::COLOR, "background_color"), "set_bg_color", "get_bg_color");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "background_energy_multiplier"), "set_bg_energy_multiplier",
			"get_bg_energy_multiplier");
	ADD_PROPERTY(
			PropertyInfo(Variant::COLOR, "ambient_light_color"), "set_ambient_light_color", "get_ambient_light_color");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "ambient_light_energy"), "set_ambient_light_energy",
			"get_ambient_light_energy");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "ambient_light_sky_contribution"), "set_ambient_light_sky_contribution",
			"get_ambient_light_sky_contribution");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "glow_enabled"), "set_glow_enabled", "is_glow_enabled");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "glow_intensity"), "set_glow_intensity", "get_glow_intensity");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "fog_enabled"), "set_fog_enabled", "is_fog_enabled");
	ADD_PROPERTY(PropertyInfo(Variant::COLOR, "fog_light_color"), "set_fog_light_color", "get_fog_light_color");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "fog_density"), "set_fog_density", "get_fog_density");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "fog_sky_affect"), "set_fog_sky_affect", "get_fog_sky_affect");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "adjustment_enabled"), "set_adjustment_enabled", "is_adjustment_enabled");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "adjustment_brightness"), "set_adjustment_brightness",
			"get_adjustment_brightness");
	ADD_PROPERTY(
			PropertyInfo(Variant::FLOAT, "adjustment_contrast"), "set_adjustment_contrast", "get_adjustment_contrast");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "adjustment_saturation"), "set_adjustment_saturation",
			"get_adjustment_saturation");

	// Lets scripts write Environment.BG_SKY instead of the bare number behind the hint.
	BIND_ENUM_CONSTANT(BG_CLEAR_COLOR);
	BIND_ENUM_CONSTANT(BG_COLOR);
	BIND_ENUM_CONSTANT(BG_SKY);
	BIND_ENUM_CONSTANT(BG_CANVAS);
	BIND_ENUM_CONSTANT(BG_KEEP);
	BIND_ENUM_CONSTANT(BG_CAMERA_FEED);
	BIND_ENUM_CONSTANT(AMBIENT_SOURCE_BG);
	BIND_ENUM_CONSTANT(AMBIENT_SOURCE_DISABLED);
	BIND_ENUM_CONSTANT(AMBIENT_SOURCE_COLOR);
	BIND_ENUM_CONSTANT(AMBIENT_SOURCE_SKY);
}

// Of several the first counts, and the next takes over when it goes.
void WorldEnvironment::update_world(const Node *p_leaving) {
	// Only the world of this node's own viewport is updated. The node must be inside the tree, as
	// it has no viewport to ask otherwise.
	const Ref<World3D> world = get_viewport()->find_world_3d();
	for (const Variant &node : get_tree()->get_nodes_in_group(SNAME("_world_environments"))) {
		const WorldEnvironment *giver = Object::cast_to<WorldEnvironment>(node.get_validated_object());
		// A leaving node is still in the group during its exit notification, so it has to be
		// skipped by hand. A node without an environment does not block those after it. Nodes
		// under a viewport with a world of its own share the group but not this world, hence the
		// comparison.
		if (giver != p_leaving && giver->environment.is_valid() && giver->get_viewport()->find_world_3d() == world) {
			return world->set_environment(giver->environment);
		}
	}
	// Reached when no node is left to give one. With A and B in one world, A leaving hands over to
	// B, and B leaving ends here, so the world does not keep the environment of a node that is
	// gone.
	world->set_environment(Ref<Environment>());
}

void WorldEnvironment::set_environment(const Ref<Environment> &p_env) {
	// Stored before the search, which reads this field through the group. Outside the tree storing
	// is enough, since entering it runs the search.
	environment = p_env;
	if (is_inside_tree()) {
		update_world();
	}
}

void WorldEnvironment::_notification(int p_what) {
	if (p_what == NOTIFICATION_ENTER_TREE) {
		// Joining comes before the search, or the node would not find itself.
		add_to_group(SNAME("_world_environments"));
		update_world();
	} else if (p_what == NOTIFICATION_EXIT_TREE) {
		update_world(this);
	}
}

void WorldEnvironment::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_environment", "env"), &WorldEnvironment::set_environment);
	ClassDB::bind_method(D_METHOD("get_environment"), &WorldEnvironment::get_environment);
	// Assigning the property runs set_environment(), so a change made in the inspector or by a
	// script reaches the world without a further call if the node is inside the tree.
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "environment", PROPERTY_HINT_RESOURCE_TYPE, "Environment"),
			"set_environment", "get_environment");
}

} // namespace godot
