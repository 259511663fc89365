/*
 * Plays a tree of animation nodes. On a step the tree makes a root TreePart, sends the time down
 * through the nodes, collects the weighted moments they give back and shows them. A node is called
 * through a TreePart, whose path is the key to its playhead and parameters in the tree.
 * set_tree_root() builds the parameters and drops the playheads, so it has to come before any
 * parameter can be set or read as a property.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/animation_node_animation.hpp>
#include <godot_cpp/classes/animation_node_blend_tree.hpp>
#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/core/property_info.hpp>

namespace godot {

// The new path keeps the slash at its end: "parameters/" and "Locomotion" give
// "parameters/Locomotion/". The part points back to this one without owning it, so it must not
// outlive it.
TreePart TreePart::inner(const StringName &p_name, const AnimationNode *p_node) const {
	return { tree, p_node, path + p_name + "/", this, p_name };
}

// The connection is looked up under this part's own name in the blend tree one level out. With no
// blend tree there, the result is a part without a node, on which rewind, advance and collect do
// nothing and the time left is 0.
TreePart TreePart::input(int p_index) const {
	const AnimationNodeBlendTree *around = outer ? Object::cast_to<AnimationNodeBlendTree>(outer->node) : nullptr;
	return around ? around->find_input(*outer, name, p_index) : inner(StringName(), nullptr);
}

Variant &TreePart::parameter(const char *p_name) const {
	// The path already ends in a slash, so the name is appended as it is.
	return tree.get_parameter(path + String(p_name));
}

void TreePart::rewind() const {
	if (node) {
		node->rewind(*this);
	}
}

void TreePart::advance(double p_delta) const {
	if (node) {
		node->advance(*this, p_delta);
	}
}

double TreePart::get_time_left() const {
	return node ? node->get_time_left(*this) : 0;
}

void TreePart::collect(float p_weight, std::vector<AnimationMoment> &r_moments) const {
	// A weight of zero or less cuts off the whole branch below, so its nodes are not asked for
	// moments.
	if (node && p_weight > 0) {
		node->collect(*this, p_weight, r_moments);
	}
}

void AnimationNode::_bind_methods() {}

void AnimationRootNode::_bind_methods() {}

void AnimationNodeAnimation::tell(const TreePart &p_part, const StringName &p_signal) const {
	// Deferred, so that handlers run after the step. One that called set_tree_root() at once would
	// clear the playheads in the middle of it.
	p_part.tree.call_deferred(SNAME("emit_signal"), p_signal, animation);
}

void AnimationNodeAnimation::rewind(const TreePart &p_part) const {
	Playhead &head = p_part.tree.get_head(p_part.path);
	// Starts from a fresh playhead, so nothing of the last run is left. The clip is looked up by
	// name here and then kept in the playhead.
	head = Playhead();
	head.clip = p_part.tree.get_animation_or_null(animation);
	if (head.clip.is_valid() && head.clip->get_loop_mode() == Animation::LOOP_NONE) {
		tell(p_part, SNAME("animation_started"));
	}
}

void AnimationNodeAnimation::advance(const TreePart &p_part, double p_delta) const {
	Playhead &head = p_part.tree.get_head(p_part.path);
	// Kept to tell whether the step moved the playhead. A clip that rests at its end no longer
	// moves, so its end is announced once and not on each later step.
	const double before = head.place;
	// There is no clip before the first start, or when the name was not found. Then it is looked
	// up again, and the time of this step is not used.
	if (head.clip.is_null()) {
		rewind(p_part);
	} else if (p_delta > 0 && head.advance(p_delta) && head.place != before) {
		tell(p_part, SNAME("animation_finished"));
	}
}

double AnimationNodeAnimation::get_time_left(const TreePart &p_part) const {
	const Playhead &head = p_part.tree.get_head(p_part.path);
	return head.clip.is_valid() ? head.get_time_left() : 0;
}

void AnimationNodeAnimation::collect(
		const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const {
	// Without a clip the node adds no moment at all, rather than one with nothing to show.
	if (const Playhead &head = p_part.tree.get_head(p_part.path); head.clip.is_valid()) {
		r_moments.push_back({ head, p_weight });
	}
}

void AnimationNodeAnimation::_bind_methods() {
	Binder<AnimationNodeAnimation>().property(
			"animation", &AnimationNodeAnimation::set_animation, &AnimationNodeAnimation::get_animation);
}

void AnimationTree::set_tree_root(const Ref<AnimationRootNode> &p_animation_node) {
	tree_root = p_animation_node;
	heads.clear();
	read_only.clear();
	// Copied before the clearing, so that values outlive a change of root. If
	// "parameters/Blend/amount" was 0.5 and the new root wants the same name, it stays 0.5; a name
	// that is new gets its default.
	const HashMap<StringName, Variant> before(parameters);
	parameters.clear();
	std::vector<AnimationNode::Parameter> wanted;
	if (tree_root.is_valid()) {
		// The same prefix as the root part has in step(), or the nodes would look for their
		// parameters under other names.
		tree_root->collect_parameters("parameters/", wanted);
	}
	for (const AnimationNode::Parameter &parameter : wanted) {
		const Variant *kept = before.getptr(parameter.name);
		parameters[parameter.name] = kept ? *kept : parameter.value;
		if (parameter.is_read_only) {
			read_only.insert(parameter.name);
		}
	}
	// The parameters are listed as properties, and they have just changed.
	notify_property_list_changed();
}

void AnimationTree::set_animation_player(const NodePath &p_path) {
	animation_player = p_path;
	// A path can't be resolved outside the scene tree. One set earlier is followed once the tree
	// is ready.
	if (is_inside_tree()) {
		follow_player();
	}
}

void AnimationTree::follow_player() {
	// If the path leads to no mixer, follow() isn't called.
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
	// The root has no outer part, so it has no inputs to ask for.
	const TreePart root = { *this, tree_root.ptr(), "parameters/" };
	std::vector<AnimationMoment> moments;
	// Advancing comes first because it also looks up the clips: after a change of root, collecting
	// before it would find none.
	root.advance(p_delta);
	root.collect(1, moments);
	show(moments);
}

// A parameter takes a value of any type. Only one number for another is converted.
bool AnimationTree::_set(const StringName &p_name, const Variant &p_value) {
	// Read-only and unknown names both end up as null, and the call then reports that the property
	// wasn't set.
	Variant *parameter = read_only.has(p_name) ? nullptr : parameters.getptr(p_name);
	if (parameter) {
		// Setting 1 on a parameter that holds 0.5 stores 1.0. Stored as it came, it would turn the
		// parameter, and its listed type, into an integer.
		const bool converts = parameter->get_type() == Variant::FLOAT && p_value.get_type() == Variant::INT;
		*parameter = converts ? Variant(double(p_value)) : p_value;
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
		// The editor usage lacks the storage flag, so playbacks and read-only values are shown but
		// not saved with the scene.
		p_list->push_back(PropertyInfo(parameter.value.get_type(), parameter.key, PROPERTY_HINT_NONE, "",
				is_playback || read_only.has(parameter.key) ? PROPERTY_USAGE_EDITOR : PROPERTY_USAGE_DEFAULT));
	}
}

void AnimationTree::_bind_methods() {
	Binder<AnimationTree> bind;
	bind.property("tree_root", &AnimationTree::set_tree_root, &AnimationTree::get_tree_root);
	// The accessors are named in full because the usual names would be made from "anim_player".
	bind.property("anim_player", "set_animation_player", &AnimationTree::set_animation_player, "get_animation_player",
			&AnimationTree::get_animation_player, PROPERTY_HINT_NODE_PATH_VALID_TYPES, "AnimationPlayer");
	bind.field("advance_expression_base_node", &AnimationTree::expression_base);
}

} // namespace godot
