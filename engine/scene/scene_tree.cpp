/*
 * Runs the tree of nodes as the engine's main loop. _physics_process() and _process() give the
 * nodes in `turns`, the timers and the tweens their turn, flush the message queue in between and
 * then free what queue_delete() has put off. A new scene waits in `next_scene` for the end of
 * _process(). What has to outlast script code, such as the current scene or the delete queue, is
 * kept as an ObjectID and looked up again. Groups are node lists made on first use, and calls to a
 * group work on a snapshot of its list.
 */
#include <godot_cpp/classes/scene_tree.hpp>

#include <core/message_queue.hpp>
#include <scene/frame_loop.hpp>

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>

namespace godot {

SceneTree::SceneTree() {
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	quits_on_close = settings->get_setting("application/config/auto_accept_quit", true);
	physics_interpolation = settings->get_setting("physics/common/physics_interpolation", false);
	// The root exists from here on but enters the tree in _initialize(). It has no parent to
	// inherit a process mode from, so it gets one of its own.
	root = memnew(Window);
	root->set_process_mode(Node::PROCESS_MODE_PAUSABLE);
	root->set_name("root");
	root->set_up_as_main_window();
}

SceneTree::~SceneTree() {
	// _finalize() sets `root` to null, so a tree that has been finalized already is not taken down
	// twice.
	if (root) {
		_finalize();
	}
}

SceneTree *SceneTree::get_singleton() {
	// Null when the engine has no main loop or one of another class.
	return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
}

void SceneTree::_initialize() {
	root->connect("close_requested", callable_mp(this, &SceneTree::main_window_closed));
	root->enter(this);
}

void SceneTree::_finalize() {
	// Emptied before `next_scene` is looked up: if the waiting scene was queued for deletion, its
	// id no longer finds anything and it is not freed twice.
	delete_queued();
	if (Object *waiting = ObjectDB::get_instance(next_scene)) {
		// A scene that waits for its turn has no parent yet, so freeing the root would not reach
		// it.
		memdelete(waiting);
	}
	// The whole tree leaves before any of it is freed.
	root->propagate_exit();
	root->propagate_exited();
	memdelete(root);
	root = nullptr;
	// What the last nodes have put off.
	MessageQueue::get_singleton()->flush();
	// The flushed calls may have queued more objects.
	delete_queued();
	timers.clear();
	for (const Ref<Tween> &tween : tweens) {
		// Others may still hold references to a tween, so it is cleared and not just dropped.
		tween->clear();
	}
	tweens.clear();
}

// The frame.

bool SceneTree::_physics_process(double p_delta) {
	// Nodes hear of their moves before the step and again after it, so changes made between steps
	// are known when picking and processing begin. quit() does not cut the step short; its flag is
	// handed back at the end.
	frame = Engine::get_singleton()->get_physics_frames();
	physics_process_time = p_delta;
	tell_moved_nodes();
	emit_signal(SNAME("physics_frame"));
	root->pick();
	process_nodes(true);
	MessageQueue::get_singleton()->flush();
	process_timers(p_delta, true);
	process_tweens(p_delta, true);
	tell_moved_nodes();
	// Last, since whatever was deleted in this frame is expected to be gone after it.
	delete_queued();
	return quitting;
}

bool SceneTree::_process(double p_delta) {
	process_time = p_delta;
	emit_signal(SNAME("process_frame"));
	MessageQueue::get_singleton()->flush();
	tell_moved_nodes();
	process_nodes(false);
	MessageQueue::get_singleton()->flush();
	tell_moved_nodes();
	process_timers(p_delta, false);
	process_tweens(p_delta, false);
	tell_moved_nodes();
	// Objects queued in this frame, among them a scene that has been replaced, are freed before
	// the next scene enters.
	delete_queued();
	change_to_next_scene();
	return quitting;
}

void SceneTree::process_nodes(bool p_physics) {
	const Node::Turn turn = p_physics ? Node::TURN_PHYSICS_PROCESS : Node::TURN_PROCESS;
	const uint16_t internal = p_physics ? Node::WANTS_INTERNAL_PHYSICS_PROCESS : Node::WANTS_INTERNAL_PROCESS;
	const uint16_t own = p_physics ? Node::WANTS_PHYSICS_PROCESS : Node::WANTS_PROCESS;
	const int internal_notice =
			p_physics ? Node::NOTIFICATION_INTERNAL_PHYSICS_PROCESS : Node::NOTIFICATION_INTERNAL_PROCESS;
	const int notice = p_physics ? Node::NOTIFICATION_PHYSICS_PROCESS : Node::NOTIFICATION_PROCESS;
	NodeList &list = turns[turn];
	// A list holds nodes that want the internal notice, their own or both, so the two flags are
	// tested one by one, internal first. `paused` is read anew for each node: if one pauses the
	// tree, those after it are judged by the new state.
	list.walk([=, &list](Node *node, size_t index) {
		if (!node->can_process_when(paused)) {
			return;
		}
		if (node->wants & internal) {
			node->notification(internal_notice);
			// The internal notice may have made the node leave the list or even freed it, so
			// `node` may not be touched before its slot has been checked.
			if (!list.at(index)) {
				return;
			}
		}
		if (node->wants & own) {
			node->notification(notice);
		}
	});
}

void SceneTree::process_timers(double p_delta, bool p_physics) {
	// Those started meanwhile begin with the next frame.
	const size_t count = timers.size();
	for (size_t i = 0; i < count; i++) {
		// A reference of its own, since the slot is emptied below and handlers may make `timers`
		// grow and move.
		const Ref<SceneTreeTimer> timer = timers[i];
		if ((paused && !timer->process_always) || timer->process_in_physics != p_physics) {
			continue;
		}
		// Timers that ignore the time scale count real time; the others use the delta of the step.
		timer->time_left -= timer->ignore_time_scale ? Engine::get_singleton()->get_real_delta() : p_delta;
		if (timer->time_left <= 0.0) {
			// Emptied before the signal, so a handler that sets `time_left` does not bring the
			// timer back.
			timers[i].unref();
			timer->emit_signal(SNAME("timeout"));
		}
	}
	// Takes out the emptied slots. If the first of two timers fires and its handler starts a
	// third, the list is empty slot, second, third; the second and third remain, and the third has
	// not been counted down yet.
	timers.erase(std::remove(timers.begin(), timers.end(), Ref<SceneTreeTimer>()), timers.end());
}

void SceneTree::process_tweens(double p_delta, bool p_physics) {
	// The same scheme as for timers: tweens made during the loop wait for the next pass, and
	// finished ones leave an empty slot until the end.
	const size_t count = tweens.size();
	for (size_t i = 0; i < count; i++) {
		const Ref<Tween> tween = tweens[i];
		if ((tween->process_mode == Tween::TWEEN_PROCESS_PHYSICS) != p_physics || !tween->may_run(paused)) {
			continue;
		}
		// False means that the tween has finished.
		if (!tween->step(tween->ignore_time_scale ? Engine::get_singleton()->get_real_delta() : p_delta)) {
			tween->clear();
			tweens[i].unref();
		}
	}
	tweens.erase(std::remove(tweens.begin(), tweens.end(), Ref<Tween>()), tweens.end());
}

void SceneTree::tell_when_moved(Node *p_node) {
	// The flag keeps a node that moves several times from being listed again before it is told. An
	// id is stored because the node may be freed before then.
	if (!p_node->move_untold) {
		p_node->move_untold = true;
		moved.push_back(ObjectID(p_node->get_instance_id()));
	}
}

void SceneTree::tell_moved_nodes() {
	// Telling one may move others, which are told in the same go.
	for (size_t i = 0; i < moved.size(); i++) {
		// The entries come from tell_when_moved(), which takes nodes, so the cast needs no check.
		// Freed nodes come back as null.
		if (Node *node = static_cast<Node *>(ObjectDB::get_instance(moved[i]))) {
			tell_if_moved(node);
		}
	}
	moved.clear();
}

void SceneTree::tell_if_moved(Node *p_node) {
	// The flag decides, not the entry in `moved`: a node told earlier is not told again when its
	// entry comes up. It is cleared before the notification, so a move made by the handler is
	// noted as a new one.
	if (p_node->move_untold) {
		p_node->move_untold = false;
		// The number is the same for 3D nodes.
		p_node->notification(CanvasItem::NOTIFICATION_TRANSFORM_CHANGED);
	}
}

void SceneTree::queue_delete(Object *p_obj) {
	ERR_FAIL_NULL(p_obj);
	// The mark on the object keeps it from being queued twice.
	if (!p_obj->is_queued_for_deletion()) {
		p_obj->set_queued_for_deletion();
		delete_queue.push_back(ObjectID(p_obj->get_instance_id()));
	}
}

void SceneTree::delete_queued() {
	// The size is read in every round because a destructor may queue more. An object that was
	// freed along with an earlier one is no longer found and is passed over.
	for (size_t i = 0; i < delete_queue.size(); i++) {
		if (Object *object = ObjectDB::get_instance(delete_queue[i])) {
			memdelete(object);
		}
	}
	delete_queue.clear();
}

void SceneTree::quit(int32_t p_exit_code) {
	// Just a request: the running step is finished, and its return value then tells the caller to
	// stop.
	exit_code = p_exit_code;
	quitting = true;
}

void SceneTree::main_window_closed() {
	// Closing the window can ask for the end but never takes back an earlier quit().
	quitting = quitting || quits_on_close;
}

Ref<SceneTreeTimer> SceneTree::create_timer(
		double p_time_sec, bool p_process_always, bool p_process_in_physics, bool p_ignore_time_scale) {
	Ref<SceneTreeTimer> timer;
	timer.instantiate();
	timer->time_left = p_time_sec;
	timer->process_always = p_process_always;
	timer->process_in_physics = p_process_in_physics;
	timer->ignore_time_scale = p_ignore_time_scale;
	// The tree holds a reference until the timer fires, so the caller may ignore the returned one.
	timers.push_back(timer);
	return timer;
}

Ref<Tween> SceneTree::create_tween() {
	Ref<Tween> tween = memnew(Tween(this));
	// Held here until step() reports the end, so a tween runs on even if the caller keeps no
	// reference.
	tweens.push_back(tween);
	return tween;
}

TypedArray<Tween> SceneTree::get_processed_tweens() {
	TypedArray<Tween> found;
	for (const Ref<Tween> &tween : tweens) {
		found.push_back(tween);
	}
	return found;
}

// The members as they are now; one that leaves the tree meanwhile is passed over.
template <typename Do>
static void each_of(NodeList &p_list, bool p_backwards, Do p_do) {
	// Ids and not pointers, because `p_do` may free nodes that are still to come. A node that
	// leaves just the group while this runs is still visited, since it is looked up in the tree
	// and not in the list.
	std::vector<ObjectID> ids;
	for (const Node *node : p_list.snapshot()) {
		ids.push_back(ObjectID(node->get_instance_id()));
	}
	if (p_backwards) {
		std::reverse(ids.begin(), ids.end());
	}
	for (const ObjectID &id : ids) {
		Node *node = static_cast<Node *>(ObjectDB::get_instance(id));
		if (node && node->is_inside_tree()) {
			p_do(node);
		}
	}
}

// The last node in the tree is asked first.
void SceneTree::offer_input(Node::Turn p_turn, const Ref<InputEvent> &p_event, const Viewport *p_viewport) {
	static const struct {
		StringName script_method;
		void (Node::*method)(const Ref<InputEvent> &);
	} hooks[] = {
		{ "_input", &Node::_input },
		{ "_shortcut_input", &Node::_shortcut_input },
		{ "_unhandled_key_input", &Node::_unhandled_key_input },
		{ "_unhandled_input", &Node::_unhandled_input },
	};
	// The table relies on the four input turns following one another in Node::Turn in this same
	// order, with TURN_INPUT first.
	const auto &hook = hooks[p_turn - Node::TURN_INPUT];
	each_of(turns[p_turn], true, [&](Node *node) {
		// Asked again for each node, so that once one of them has marked the event as handled, the
		// rest are passed over. Nodes that belong to another viewport do not see it.
		if (p_viewport->is_input_handled() || node->viewport != p_viewport || !node->can_process_when(paused)) {
			return;
		}
		Variant ignored;
		// The native method is the fallback for a node whose script has not taken the call.
		if (!node->call_script(hook.script_method, ignored, p_event)) {
			(node->*hook.method)(p_event);
		}
	});
}

// The pause.

void SceneTree::set_pause(bool p_enable) {
	if (paused == p_enable) {
		return;
	}
	// Set before the nodes are told, so that whoever asks the tree during the propagation gets the
	// new state.
	paused = p_enable;
	FrameLoop::get_singleton()->physics_active = !p_enable;
	root->propagate_pause(p_enable);
}

void SceneTree::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_TRANSLATION_CHANGED:
		case NOTIFICATION_APPLICATION_RESUMED:
		case NOTIFICATION_APPLICATION_PAUSED:
		case NOTIFICATION_APPLICATION_FOCUS_IN:
		case NOTIFICATION_APPLICATION_FOCUS_OUT:
			// There is no root any more after _finalize().
			if (root) {
				root->propagate_notification(p_what);
			}
			break;
	}
}

// Scenes.

Node *SceneTree::get_current_scene() const {
	// Null once the scene has been freed, as its id then finds nothing.
	return static_cast<Node *>(ObjectDB::get_instance(current_scene));
}

void SceneTree::set_current_scene(Node *p_child_node) {
	// The current scene has to be a direct child of the root; null is allowed and leaves the tree
	// without one.
	ERR_FAIL_COND(p_child_node && p_child_node->get_parent() != root);
	current_scene = ObjectID(p_child_node ? p_child_node->get_instance_id() : 0);
}

Error SceneTree::change_scene_to_file(const String &p_path) {
	const Ref<PackedScene> scene = ResourceLoader::get_singleton()->load(p_path);
	// A failed load ends here, with the running scene untouched.
	if (scene.is_null()) {
		return ERR_CANT_OPEN;
	}
	return change_scene_to_packed(scene);
}

Error SceneTree::change_scene_to_packed(const Ref<PackedScene> &p_packed_scene) {
	ERR_FAIL_COND_V_MSG(p_packed_scene.is_null(), ERR_INVALID_PARAMETER,
			"Can't change to a null scene. Use unload_current_scene() if you wish to unload it.");
	// Instantiated before anything is removed, so a failure leaves the old scene running.
	Node *scene = p_packed_scene->instantiate();
	ERR_FAIL_NULL_V(scene, ERR_CANT_CREATE);

	// A second change before the first has taken place: the scene that was waiting never entered
	// the tree and would otherwise be lost. Asking for A and then B in one frame queues A for
	// deletion and lets B enter.
	if (Object *replaced = ObjectDB::get_instance(next_scene)) {
		queue_delete(replaced);
	}
	next_scene = ObjectID(scene->get_instance_id());
	// The old scene leaves at once, so that all it still has to say is said before the new one comes.
	if (Node *old = get_current_scene()) {
		old->get_parent()->remove_child(old);
		// Queued and not freed, because the call may come from a node of this very scene.
		queue_delete(old);
	}
	return OK;
}

void SceneTree::start_game(const std::vector<Node *> &p_autoloads, Node *p_scene) {
	// Known before the first autoload enters, so get_current_scene() already answers while the
	// autoloads are being put in.
	current_scene = ObjectID(p_scene->get_instance_id());
	std::vector<Node *> nodes = p_autoloads;
	// The scene goes last, so the autoloads enter in their given order and before it.
	nodes.push_back(p_scene);
	root->ready_notified = false;
	root->request_ready();
	for (Node *node : nodes) {
		// Children are found by name, so two under the root may not share one. This has to be
		// settled before the insert.
		root->make_name_unique(node, false);
		root->close_gaps();
		root->busy++;
		root->insert_child(node, Node::INTERNAL_MODE_DISABLED);
		root->busy--;
	}
	// Called once after the last insert and not per node, so the ready pass covers autoloads and
	// scene together.
	root->propagate_ready();
}

void SceneTree::add_current_scene(Node *p_scene) {
	// Set before the node is added, so its own code finds it as the current scene while it enters.
	current_scene = ObjectID(p_scene->get_instance_id());
	root->add_child(p_scene);
}

void SceneTree::change_to_next_scene() {
	Node *scene = static_cast<Node *>(ObjectDB::get_instance(next_scene));
	// Cleared before the scene is added: if the new scene asks for another change while it enters,
	// that request stays for the next frame. Without a waiting scene, or if it was freed
	// meanwhile, no signal is sent.
	next_scene = ObjectID();
	if (scene) {
		add_current_scene(scene);
		emit_signal(SNAME("scene_changed"));
	}
}

Error SceneTree::reload_current_scene() {
	const Node *scene = get_current_scene();
	ERR_FAIL_NULL_V(scene, ERR_UNCONFIGURED);
	// Makes a new instance from the scene's file and takes the same delayed way as any other
	// change.
	return change_scene_to_file(scene->get_scene_file_path());
}

void SceneTree::unload_current_scene() {
	if (Node *scene = get_current_scene()) {
		// Freed on the spot, unlike in change_scene_to_packed(), so pointers into the scene are
		// dead on return.
		memdelete(scene);
	}
}

void SceneTree::node_entered(Node *p_node) {
	emit_signal(SNAME("node_added"), p_node);
}

void SceneTree::node_left(Node *p_node) {
	// Cleared before the signal, so listeners no longer find the leaving node as the current
	// scene.
	if (current_scene == ObjectID(p_node->get_instance_id())) {
		current_scene = ObjectID();
	}
	emit_signal(SNAME("node_removed"), p_node);
}

void SceneTree::tree_changed() {
	emit_signal(SNAME("tree_changed"));
}

// Groups.

NodeList &SceneTree::group_list(const StringName &p_group) {
	// Makes an empty list for an unknown group. Queries therefore ask has_group() first, or they
	// would leave a list behind for every name asked for.
	return groups.try_emplace(p_group, &Node::before_in_tree).first->second;
}

void SceneTree::order_changed() {
	// This just marks the lists; sorting waits until one is next used, so many moves in a row do
	// not each cost a sort.
	for (NodeList &list : turns) {
		list.reorder();
	}
	for (auto &group : groups) {
		group.second.reorder();
	}
}

bool SceneTree::has_group(const StringName &p_name) const {
	return get_node_count_in_group(p_name) > 0;
}

int32_t SceneTree::get_node_count_in_group(const StringName &p_group) const {
	const auto found = groups.find(p_group);
	// A list stays after its last member has left, so an empty one and a missing one both count as
	// 0.
	return found == groups.end() ? 0 : int32_t(found->second.size());
}

TypedArray<Node> SceneTree::get_nodes_in_group(const StringName &p_group) {
	TypedArray<Node> found;
	if (!has_group(p_group)) {
		return found;
	}
	const std::vector<Node *> nodes = group_list(p_group).snapshot();
	found.resize(nodes.size());
	for (size_t i = 0; i < nodes.size(); i++) {
		found[i] = nodes[i];
	}
	return found;
}

Node *SceneTree::get_first_node_in_group(const StringName &p_group) {
	return has_group(p_group) ? group_list(p_group).first() : nullptr;
}

template <typename Do>
void SceneTree::each_in_group(const StringName &p_group, bool p_backwards, Do p_do) {
	if (has_group(p_group)) {
		each_of(group_list(p_group), p_backwards, p_do);
	}
}
void SceneTree::call_group_internal(uint32_t p_flags, const StringName &p_group, const StringName &p_method,
		const Variant **p_args, int p_arg_count) {
	each_in_group(p_group, p_flags & GROUP_CALL_REVERSE, [&](Node *node) {
		// The flags are bits and may be combined. A deferred call is queued without a look at the
		// method, while a direct one silently passes over nodes that lack it. A failing call is
		// reported and the others still get theirs.
		if (p_flags & GROUP_CALL_DEFERRED) {
			node->call_deferredp(p_method, p_args, p_arg_count);
		} else if (node->has_method(p_method)) {
			GDExtensionCallError error;
			node->callp(p_method, p_args, p_arg_count, error);
			if (error.error != GDEXTENSION_CALL_OK) {
				ERR_PRINT(vformat("Error calling group method on node \"%s\": '%s'.", node->get_name(), p_method));
			}
		}
	});
}

Variant SceneTree::call_group_bound(const Variant **p_args, GDExtensionInt p_arg_count, GDExtensionCallError &r_error) {
	r_error.error = GDEXTENSION_CALL_OK;
	ERR_FAIL_COND_V(p_arg_count < 2 || !p_args[0]->is_string() || !p_args[1]->is_string(), Variant());
	// The first two arguments are group and method, the rest goes to the nodes:
	// call_group("doors", "open", 5) has three arguments and hands on one, from `p_args + 2`.
	call_group_internal(GROUP_CALL_DEFAULT, *p_args[0], *p_args[1], p_args + 2, int(p_arg_count) - 2);
	return Variant();
}

void SceneTree::notify_group(const StringName &p_group, int32_t p_notification) {
	each_in_group(p_group, false, [=](Node *node) { node->notification(p_notification); });
}

void SceneTree::set_group(const StringName &p_group, const String &p_property, const Variant &p_value) {
	each_in_group(p_group, false, [&](Node *node) { node->set(p_property, p_value); });
}

void SceneTree::_bind_methods() {
	// The strings are the names scripts use. Default values belong to the last parameters: the
	// three of create_timer() leave `time_sec` to be given by the caller.
	ClassDB::bind_method(D_METHOD("get_root"), &SceneTree::get_root);
	ClassDB::bind_method(D_METHOD("set_current_scene", "child_node"), &SceneTree::set_current_scene);
	ClassDB::bind_method(D_METHOD("get_current_scene"), &SceneTree::get_current_scene);
	ClassDB::bind_method(D_METHOD("change_scene_to_file", "path"), &SceneTree::change_scene_to_file);
	ClassDB::bind_method(D_METHOD("change_scene_to_packed", "packed_scene"), &SceneTree::change_scene_to_packed);
	ClassDB::bind_method(D_METHOD("reload_current_scene"), &SceneTree::reload_current_scene);
	ClassDB::bind_method(D_METHOD("unload_current_scene"), &SceneTree::unload_current_scene);
	ClassDB::bind_method(D_METHOD("get_frame"), &SceneTree::get_frame);
	ClassDB::bind_method(D_METHOD("set_pause", "enable"), &SceneTree::set_pause);
	ClassDB::bind_method(D_METHOD("is_paused"), &SceneTree::is_paused);
	ClassDB::bind_method(
			D_METHOD("set_physics_interpolation_enabled", "enabled"), &SceneTree::set_physics_interpolation_enabled);
	ClassDB::bind_method(D_METHOD("is_physics_interpolation_enabled"), &SceneTree::is_physics_interpolation_enabled);
	ClassDB::bind_method(
			D_METHOD("create_timer", "time_sec", "process_always", "process_in_physics", "ignore_time_scale"),
			&SceneTree::create_timer, DEFVAL(true), DEFVAL(false), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("create_tween"), &SceneTree::create_tween);
	ClassDB::bind_method(D_METHOD("get_processed_tweens"), &SceneTree::get_processed_tweens);
	ClassDB::bind_method(D_METHOD("get_node_count"), &SceneTree::get_node_count);
	ClassDB::bind_method(D_METHOD("quit", "exit_code"), &SceneTree::quit, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("queue_delete", "obj"), &SceneTree::queue_delete);
	ClassDB::bind_method(D_METHOD("has_group", "name"), &SceneTree::has_group);
	ClassDB::bind_method(D_METHOD("get_nodes_in_group", "group"), &SceneTree::get_nodes_in_group);
	ClassDB::bind_method(D_METHOD("get_first_node_in_group", "group"), &SceneTree::get_first_node_in_group);
	ClassDB::bind_method(D_METHOD("get_node_count_in_group", "group"), &SceneTree::get_node_count_in_group);
	MethodInfo call_group(
			"call_group", PropertyInfo(Variant::STRING_NAME, "group"), PropertyInfo(Variant::STRING_NAME, "method"));
	ClassDB::bind_vararg_method(METHOD_FLAGS_DEFAULT, "call_group", &SceneTree::call_group_bound, call_group);
	ClassDB::bind_method(D_METHOD("notify_group", "group", "notification"), &SceneTree::notify_group);
	ClassDB::bind_method(D_METHOD("set_group", "group", "property", "value"), &SceneTree::set_group);

	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "paused"), "set_pause", "is_paused");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "physics_interpolation"), "set_physics_interpolation_enabled",
			"is_physics_interpolation_enabled");
	// PROPERTY_USAGE_NONE keeps the property out of storage and the editor. `root` below also has
	// an empty setter, which makes it read-only.
	ADD_PROPERTY(
			PropertyInfo(Variant::OBJECT, "current_scene", PROPERTY_HINT_RESOURCE_TYPE, "Node", PROPERTY_USAGE_NONE),
			"set_current_scene", "get_current_scene");
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "root", PROPERTY_HINT_RESOURCE_TYPE, "Node", PROPERTY_USAGE_NONE), "",
			"get_root");

	ADD_SIGNAL(MethodInfo("tree_changed"));
	ADD_SIGNAL(MethodInfo("scene_changed"));
	const PropertyInfo node(Variant::OBJECT, "node", PROPERTY_HINT_RESOURCE_TYPE, "Node");
	ADD_SIGNAL(MethodInfo("node_added", node));
	ADD_SIGNAL(MethodInfo("node_removed", node));
	ADD_SIGNAL(MethodInfo("node_renamed", node));
	ADD_SIGNAL(MethodInfo("process_frame"));
	ADD_SIGNAL(MethodInfo("physics_frame"));

	BIND_ENUM_CONSTANT(GROUP_CALL_DEFAULT);
	BIND_ENUM_CONSTANT(GROUP_CALL_REVERSE);
	BIND_ENUM_CONSTANT(GROUP_CALL_DEFERRED);
}

} // namespace godot
