#include <core/bind.hpp>

#include <godot_cpp/classes/animation_node_animation.hpp>
#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>
#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/core/property_info.hpp>

namespace godot {

void AnimationNode::_bind_methods() {}

void AnimationRootNode::_bind_methods() {}

void AnimationNodeAnimation::_bind_methods() {
	Binder<AnimationNodeAnimation>().property(
			"animation", &AnimationNodeAnimation::set_animation, &AnimationNodeAnimation::get_animation);
}

void AnimationTree::set_tree_root(const Ref<AnimationRootNode> &p_animation_node) {
	tree_root = p_animation_node;
	root_head = Playhead();
	const HashMap<StringName, Variant> before(parameters);
	parameters.clear();
	std::vector<AnimationNode::Parameter> wanted;
	if (tree_root.is_valid()) {
		tree_root->collect_parameters("parameters/", wanted);
	}
	for (const AnimationNode::Parameter &parameter : wanted) {
		const Variant *kept = before.getptr(parameter.name);
		parameters[parameter.name] = kept ? *kept : parameter.value;
	}
	notify_property_list_changed();
}

void AnimationTree::set_animation_player(const NodePath &p_path) {
	animation_player = p_path;
	if (is_inside_tree()) {
		follow_player();
	}
}

void AnimationTree::follow_player() {
	if (const AnimationMixer *player = get_node<AnimationMixer>(animation_player)) {
		follow(*player);
	}
}

void AnimationTree::_notification(int p_what) {
	if (p_what == NOTIFICATION_READY) {
		// The player may come after the tree in the scene.
		if (!animation_player.is_empty()) {
			follow_player();
		}
		set_processing(true);
	}
}

void AnimationTree::step(double p_delta) {
	std::vector<AnimationMoment> moments;
	if (const AnimationNodeStateMachine *machine = Object::cast_to<AnimationNodeStateMachine>(tree_root.ptr())) {
		if (AnimationNodeStateMachinePlayback *playback = find_playback("parameters/")) {
			const AnimationNodeStateMachinePlayback::Place whole = { *this, *machine, "parameters/" };
			playback->advance(whole, p_delta);
			playback->collect(whole, 1, moments);
		}
	} else if (const AnimationNodeAnimation *leaf = Object::cast_to<AnimationNodeAnimation>(tree_root.ptr())) {
		if (root_head.clip.is_null()) {
			root_head.clip = get_animation_or_null(leaf->get_animation());
		} else {
			root_head.advance(p_delta);
		}
		if (root_head.clip.is_valid()) {
			moments.push_back({ root_head, 1 });
		}
	}
	show(moments);
}

AnimationNodeStateMachinePlayback *AnimationTree::find_playback(const String &p_path) const {
	const Variant *playback = parameters.getptr(p_path + "playback");
	return playback ? Object::cast_to<AnimationNodeStateMachinePlayback>(playback->get_validated_object()) : nullptr;
}

bool AnimationTree::_set(const StringName &p_name, const Variant &p_value) {
	Variant *parameter = parameters.getptr(p_name);
	if (parameter) {
		*parameter = p_value;
	}
	return parameter;
}

bool AnimationTree::_get(const StringName &p_name, Variant &r_value) const {
	const Variant *parameter = parameters.getptr(p_name);
	r_value = parameter ? *parameter : Variant();
	return parameter;
}

void AnimationTree::_get_property_list(List<PropertyInfo> *p_list) const {
	for (const KeyValue<StringName, Variant> &parameter : parameters) {
		// Each tree has playbacks of its own, so a copy makes new ones.
		const bool is_playback = parameter.value.get_type() == Variant::OBJECT;
		p_list->push_back(PropertyInfo(parameter.value.get_type(), parameter.key, PROPERTY_HINT_NONE, "",
				is_playback ? PROPERTY_USAGE_EDITOR : PROPERTY_USAGE_DEFAULT));
	}
}

void AnimationTree::_bind_methods() {
	Binder<AnimationTree> bind;
	bind.property("tree_root", &AnimationTree::set_tree_root, &AnimationTree::get_tree_root);
	bind.property("anim_player", "set_animation_player", &AnimationTree::set_animation_player, "get_animation_player",
			&AnimationTree::get_animation_player, PROPERTY_HINT_NODE_PATH_VALID_TYPES, "AnimationPlayer");
	bind.field("advance_expression_base_node", &AnimationTree::expression_base);
}

} // namespace godot
