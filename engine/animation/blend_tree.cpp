/*
 * Mixes animations by passing time and weight down a tree of named nodes. The tree stores the
 * nodes and who feeds whom, and find_input resolves a node's input to the part that feeds it.
 * Blending nodes keep what changes during playback in parameters reached through TreePart,
 * declared by collect_parameters under the node's path, and not in themselves. advance moves the
 * inputs on and updates those parameters; collect then reads them to split the incoming weight
 * between the two inputs, so it should follow advance.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/animation_node_blend2.hpp>
#include <godot_cpp/classes/animation_node_blend_tree.hpp>
#include <godot_cpp/classes/animation_node_one_shot.hpp>
#include <godot_cpp/core/property_info.hpp>

#include <cmath>
#include <utility>

namespace godot {

// An unknown name reports an error and gives a null reference.
Ref<AnimationNode> AnimationNodeBlendTree::get_node(const StringName &p_name) const {
	const Ref<AnimationNode> *node = nodes.getptr(p_name);
	ERR_FAIL_NULL_V(node, Ref<AnimationNode>());
	return *node;
}

// Connections lie flat in threes: the receiving node, its input's index, the node that feeds it.
// An incomplete group at the end is passed over. An input that nothing feeds gives a part with no
// name and no node.
TreePart AnimationNodeBlendTree::find_input(const TreePart &p_part, const StringName &p_of, int p_index) const {
	for (int64_t i = 0; i + 2 < connections.size(); i += 3) {
		if (StringName(connections[i]) == p_of && int(connections[i + 1]) == p_index) {
			return p_part.inner(connections[i + 2], get_node(connections[i + 2]).ptr());
		}
	}
	return p_part.inner(StringName(), nullptr);
}

void AnimationNodeBlendTree::collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const {
	for (const KeyValue<StringName, Ref<AnimationNode>> &node : nodes) {
		// Every level adds its name, so a Blend2 stored as "Mix" declares "Mix/blend_amount" below
		// p_path.
		node.value->collect_parameters(p_path + node.key + "/", r_parameters);
	}
}

// "nodes/Attack/node". Where it is drawn plays no part.

bool AnimationNodeBlendTree::_set(const StringName &p_name, const Variant &p_value) {
	const PackedStringArray parts = String(p_name).split("/");
	if (parts.size() != 3 || parts[0] != "nodes") {
		return false;
	}
	// Other parts, and values that aren't a valid node, are dropped, yet the name still counts as
	// handled. A saved "nodes/Attack/position" thus isn't taken for an unknown property.
	if (const Ref<AnimationNode> node = p_value; parts[2] == "node" && node.is_valid()) {
		nodes[parts[1]] = node;
	}
	return true;
}

bool AnimationNodeBlendTree::_get(const StringName &p_name, Variant &r_value) const {
	const PackedStringArray parts = String(p_name).split("/");
	// Asking has_node first keeps get_node from reporting an error for a name that is merely
	// absent.
	if (parts.size() != 3 || parts[0] != "nodes" || parts[2] != "node" || !has_node(parts[1])) {
		return false;
	}
	r_value = get_node(parts[1]);
	return true;
}

void AnimationNodeBlendTree::_get_property_list(List<PropertyInfo> *p_list) const {
	for (const KeyValue<StringName, Ref<AnimationNode>> &node : nodes) {
		p_list->push_back(PropertyInfo(Variant::OBJECT, vformat("nodes/%s/node", node.key), PROPERTY_HINT_RESOURCE_TYPE,
				"AnimationNode", PROPERTY_USAGE_NO_EDITOR));
	}
}

void AnimationNodeBlendTree::_bind_methods() {
	Binder<AnimationNodeBlendTree> bind;
	bind.method(D_METHOD("has_node", "name"), &AnimationNodeBlendTree::has_node);
	bind.method(D_METHOD("get_node", "name"), &AnimationNodeBlendTree::get_node);
	bind.field("node_connections", "_set_connections", "_get_connections", &AnimationNodeBlendTree::connections);
}

void AnimationNodeSync::_bind_methods() {
	Binder<AnimationNodeSync>().field("sync", "set_use_sync", "is_using_sync", &AnimationNodeSync::sync);
}

// Two inputs at once.

void AnimationNodeBlend2::collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const {
	r_parameters.push_back({ p_path + "blend_amount", 0.0 });
}

void AnimationNodeBlend2::rewind(const TreePart &p_part) const {
	p_part.input(0).rewind();
	p_part.input(1).rewind();
}

void AnimationNodeBlend2::advance(const TreePart &p_part, double p_delta) const {
	const double amount = p_part.parameter("blend_amount");
	// Unless synced, an input without any share stands still: at amount 1 the first gets a delta
	// of 0, at amount 0 the second does.
	p_part.input(0).advance(sync || amount != 1 ? p_delta : 0);
	p_part.input(1).advance(sync || amount != 0 ? p_delta : 0);
}

void AnimationNodeBlend2::collect(
		const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const {
	const float amount = p_part.parameter("blend_amount");
	// The shares add up to p_weight: 0.5 with an amount of 0.25 gives 0.375 and 0.125. An amount
	// outside 0 to 1 makes one share negative, and AnimationMixer::show leaves out moments whose
	// weight isn't above 0.
	p_part.input(0).collect(p_weight * (1 - amount), r_moments);
	p_part.input(1).collect(p_weight * amount, r_moments);
}

void AnimationNodeBlend2::_bind_methods() {}

// One over the other, once.

void AnimationNodeOneShot::collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const {
	r_parameters.push_back({ p_path + "active", false, true });
	r_parameters.push_back({ p_path + "request", 0 });
	r_parameters.push_back({ p_path + "fade_out_remaining", 0.0, true });
}

void AnimationNodeOneShot::advance(const TreePart &p_part, double p_delta) const {
	const TreePart shot = p_part.input(1);
	// Taking the request resets it to 0, so that it acts on one step only.
	const int request = std::exchange(p_part.parameter("request"), 0);
	bool is_active = p_part.parameter("active");
	double fade_left = p_part.parameter("fade_out_remaining");
	if (request == ONE_SHOT_REQUEST_FIRE) {
		is_active = true;
		// Firing again during a shot starts it over and cancels its fade. The delta isn't spent on
		// the shot in this step, so its beginning is seen.
		fade_left = 0;
		shot.rewind();
		shot.advance(0);
	} else if (is_active) {
		// Asking again while it fades doesn't restart the fade. With a fadeout_time of 0.5 and
		// steps of 0.1, the first fading step leaves 0.4; with a fadeout_time of 0 the shot ends
		// in that same step.
		const bool begins_to_fade = request == ONE_SHOT_REQUEST_FADE_OUT && fade_left <= 0;
		const bool fades = begins_to_fade || fade_left > 0;
		fade_left = fades ? (begins_to_fade ? fadeout_time : fade_left) - p_delta : 0;
		shot.advance(p_delta);
		// An abort, the end of the shot or the end of the fade finishes it, whichever comes first.
		is_active = request != ONE_SHOT_REQUEST_ABORT && shot.get_time_left() > CMP_EPSILON &&
				(!fades || fade_left > CMP_EPSILON);
	}
	p_part.parameter("active") = is_active;
	p_part.parameter("fade_out_remaining") = fade_left;
	// Uses the new state, so the first input moves on again in the very step that ends the shot.
	p_part.input(0).advance(sync || !is_active ? p_delta : 0);
}

void AnimationNodeOneShot::collect(
		const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const {
	const double fade_left = p_part.parameter("fade_out_remaining");
	// The shot has full weight until it fades, then the part of the fade that is left: 0.4 of 0.5
	// gives 0.8, and the first input gets 0.2.
	const float share = !bool(p_part.parameter("active")) ? 0 : fade_left > 0 ? float(fade_left / fadeout_time) : 1;
	p_part.input(0).collect(p_weight * (1 - share), r_moments);
	p_part.input(1).collect(p_weight * share, r_moments);
}

void AnimationNodeOneShot::_bind_methods() {
	Binder<AnimationNodeOneShot>().field("fadeout_time", &AnimationNodeOneShot::fadeout_time);
}

} // namespace godot
