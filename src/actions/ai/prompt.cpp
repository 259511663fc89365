#include "prompt.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/places.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "machine/machine.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/properties.hpp"

#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

namespace {

String key_for(SceneTree *tree, const StringName &input) {
	const Variant device = addon::devices.call(TW_NAME("last_used"), tree);
	const bool is_pad = !holds_nothing(device) && same_value(device, addon::devices.constant(TW_NAME("GAMEPAD")));
	const Variant kind = addon::input.constant(is_pad ? TW_NAME("GAMEPAD") : TW_NAME("KEYBOARD_AND_MOUSE"));
	const auto text_in = [](const Variant &answer) { return is_text(answer) ? String(answer) : String(); };
	String key = text_in(addon::input.call(TW_NAME("key_name"), input, kind));
	if (key.is_empty()) {
		key = text_in(addon::input.call(TW_NAME("key_name"), input));
	}
	return key.is_empty() ? String(input) : key;
}

Color outline_colour() {
	return Color(0.05, 0.05, 0.08);
}

Node *make_flat_label() {
	Label *label = memnew(Label);
	label->add_theme_font_size_override("font_size", 24);
	label->add_theme_color_override("font_outline_color", outline_colour());
	label->add_theme_constant_override("outline_size", 8);
	label->set_horizontal_alignment(HORIZONTAL_ALIGNMENT_CENTER);
	label->set_size(Vector2(320, 34));
	label->set_z_index(100);
	label->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	return label;
}

Node *make_solid_label() {
	Label3D *label = memnew(Label3D);
	label->set_font_size(48);
	label->set_outline_modulate(outline_colour());
	label->set_pixel_size(0.006);
	label->set_billboard_mode(BaseMaterial3D::BILLBOARD_ENABLED);
	label->set_draw_flag(Label3D::FLAG_DISABLE_DEPTH_TEST, true);
	return label;
}

struct Floating {
	HeldNode label;
	uint64_t thing;
};

// In the order in which they came to where they are.
std::vector<Floating> all_floating;

// Several players may stand at one thing, each with keys of their own. Their words lie one above the other, but the
// same words on one another.
int32_t row_of(const Node *label, const String &text, const Node *thing) {
	const uint64_t thing_id = thing->get_instance_id();
	const auto was_elsewhere = [&](const Floating &one) {
		return !one.label.get() || (one.label.get() == label && one.thing != thing_id);
	};
	all_floating.erase(std::remove_if(all_floating.begin(), all_floating.end(), was_elsewhere), all_floating.end());
	const auto is_mine = [&](const Floating &one) { return one.label.get() == label; };
	if (std::none_of(all_floating.begin(), all_floating.end(), is_mine)) {
		all_floating.push_back({ HeldNode(label), thing_id });
	}
	PackedStringArray rows;
	for (const Floating &one : all_floating) {
		const Node *other = one.label.get();
		const String words = other->get(TW_NAME("text"));
		if (one.thing == thing_id && as_truth(other->get(TW_NAME("visible"))) && !rows.has(words)) {
			rows.push_back(words);
		}
	}
	return rows.find(text);
}

void place_over(Label &label, Node *thing, int32_t row) {
	constexpr real_t gap = 34;
	Node2D *flat = as_class<Node2D>(thing);
	const real_t height = flat ? real_t(as_number(addon::hurt_box.call(TW_NAME("_height_2d"), flat))) : 0;
	const Vector2 size = label.get_size();
	label.set_global_position(as_vector2(thing) - Vector2(size.x / 2, gap + height + size.y * (1 + row)));
}

// The highest point of what is drawn under the node. A light or a cloud of particles has a box too, but that is how far
// it reaches, not how large it is.
real_t top_under(const Node &node) {
	real_t top = -real_t(Math::INF);
	for (int32_t i = 0; i < node.get_child_count(true); i++) {
		const Node *child = node.get_child(i, true);
		const GeometryInstance3D *drawn = as_class<GeometryInstance3D>(child);
		if (drawn && !as_class<GPUParticles3D>(child) && !as_class<CPUParticles3D>(child)) {
			top = std::max(top, drawn->get_global_transform().xform(drawn->get_aabb()).get_end().y);
		}
		top = std::max(top, top_under(*child));
	}
	return top;
}

void place_over(Label3D &label, Node *thing, int32_t row) {
	constexpr real_t gap = 0.35;
	constexpr real_t line = 0.4;
	constexpr real_t usual_height = 1;
	const Vector3 at = as_vector3(thing);
	const real_t top = top_under(*thing);
	label.set_global_position(
			Vector3(at.x, (Math::is_finite(top) ? top : at.y + usual_height) + gap + line * row, at.z));
}

template <typename L>
void show_over(L &label, Node *thing, const String &text) {
	label.set_text(text);
	label.set_visible(true);
	place_over(label, thing, row_of(&label, text, thing));
}

// Rather of the machine that will hear that the thing is used: a door may have one for its lock and one for its leaf.
String own_prompt(Node *thing, const StringName &used_event) {
	String first;
	for (const MachineHandle &machine : TWMachine::machines_of_or_above(thing)) {
		const Variant held = machine.get()->get_value(TW_NAME("prompt"));
		const String own = is_text(held) ? String(held) : String();
		if (!own.is_empty() && machine.get()->reacts_to(used_event)) {
			return own;
		}
		first = name_or(first, own);
	}
	return first;
}

} // namespace

String godot::prompt_text(
		const Node *shown_by, const StringName &input, const String &words, Node *thing, const StringName &used_event) {
	// With the key before them nobody knows them any more.
	const String translated = shown_by->atr(name_or(own_prompt(thing, used_event), words));
	return (key_for(shown_by->get_tree(), input) + " " + translated).strip_edges();
}

bool godot::can_show_prompt(const Node *node) {
	return (as_class<CanvasItem>(node) || as_class<Node3D>(node)) && has_property(node, TW_NAME("text"));
}

void godot::float_prompt(TWMachineBase *machine, HeldNode &floating, Node *thing, const String &text) {
	const bool in_2d = is_2d(thing);
	Node *home = scene_beside(thing);
	Node *label = floating.get();
	if (!label || label->get_parent() != home || is_2d(label) != in_2d) {
		remove_floating_prompt(floating);
		label = in_2d ? make_flat_label() : make_solid_label();
		label->set_name("Prompt");
		label->set(TW_NAME("visible"), false);
		floating = HeldNode(label);
		// A scene that is still getting ready takes it later, and it shows in the step after that.
		add_child_safely(machine, home, label, [](Node *) {});
	}
	if (label->is_inside_tree()) {
		in_2d ? show_over(*static_cast<Label *>(label), thing, text)
			  : show_over(*static_cast<Label3D *>(label), thing, text);
	}
}

void godot::hide_floating_prompt(const HeldNode &floating) {
	if (Node *label = floating.get()) {
		label->set(TW_NAME("visible"), false);
	}
}

void godot::remove_floating_prompt(HeldNode &floating) {
	if (Node *label = floating.get()) {
		label->queue_free();
	}
	floating = HeldNode();
}
