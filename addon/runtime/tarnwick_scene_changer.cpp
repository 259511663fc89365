/*
 * Changes the scene behind a curtain, using a temporary layer under the root that carries all
 * settings of the change. Control passes from step to step by callbacks: the curtain fades in, an
 * optional loading screen is shown, the scene is swapped, the player is put at a named spot, and
 * the curtain fades away and takes the layer with it. A static id of the change under way turns
 * away further requests until the swap has been made or has failed.
 */
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

const char *const PATH = "res://addons/tarnwick/runtime/tarnwick_scene_changer.gd";

// The call goes by name through ClassDB, so TWMachine needn't be known at compile time.
template <typename... Args>
Variant ask_machines(const char *p_function, const Args &...p_args) {
	return ClassDBSingleton::get_singleton()->class_call_static("TWMachine", p_function, p_args...);
}

Ref<Script> carry_over() {
	return Scripts::load("res://addons/tarnwick/runtime/tarnwick_carry_over.gd");
}

// In real seconds, also in a paused game.
void fade(Node *p_changer, double p_alpha, const Callable &p_then) {
	const double seconds = p_changer->get("fade_seconds");
	if (!(seconds > 0)) {
		// Deferred even without a fade, so that the next step never runs inside the caller, which
		// may be _ready() while the root is still adding this layer.
		return p_then.call_deferred();
	}
	// The tween is bound to the changer and follows its process mode, which go() sets to always;
	// that carries the fade through a pause.
	const Ref<Tween> tween = p_changer->create_tween()->set_ignore_time_scale();
	tween->tween_property(p_changer->get_node_or_null("Curtain"), "modulate:a", p_alpha, seconds);
	tween->tween_callback(p_then);
}

void fade_in(Node *p_changer) {
	// Clearing the curtain is the last step of a change, whether it worked or not, and frees the
	// whole layer.
	fade(p_changer, 0, Callable(p_changer, "queue_free"));
}

void report_progress(const Node *p_changer, double p_progress) {
	const StringName variable = p_changer->get("progress_variable");
	// Without a loading screen there is nobody to show progress to, and the variable is left as it
	// was.
	if (!variable.is_empty() && p_changer->has_node("Loading")) {
		ask_machines("set_global_value", variable, p_progress);
	}
}

// Whoever was carried over, or else the scene's own.
Node *find_player(SceneTree *p_tree) {
	const StringName record = carry_over()->get_script_constant_map()["ARRIVED_RECORD"];
	for (const Variant &machine : Array(ask_machines("machines_in_the_scene"))) {
		if (Object::cast_to<Node>(machine)->has_meta(record)) {
			return Object::cast_to<Node>(machine.get("target"));
		}
	}
	return p_tree->get_first_node_in_group("player");
}

void begin(Node *self) {
	ColorRect *curtain = memnew(ColorRect);
	curtain->set_name("Curtain");
	curtain->set("color", self->get("fade_colour"));
	// Only the modulation is faded, so the alpha of the chosen colour itself is kept.
	curtain->set_modulate(Color(1, 1, 1, 0));
	self->add_child(curtain);
	fade(self, 1, Callable(self, "_show_loading_screen"));
}

// It is seen for a frame: scenes load at once here.
void show_loading_screen(Node *self) {
	const Ref<PackedScene> screen = self->get("loading_screen");
	Node *shown = screen.is_valid() ? screen->instantiate() : nullptr;
	if (!shown) {
		self->call("_change");
		return;
	}
	shown->set_name("Loading");
	// Added after the curtain, so it is drawn over it.
	self->add_child(shown);
	report_progress(self, 0);
	self->get_tree()->connect("process_frame", Callable(self, "_change"), Object::CONNECT_ONE_SHOT);
}

// A path wins over a scene handed in directly. Loading blocks until it is done, so progress jumps
// from 0 to 1 with nothing in between.
void change(Node *self) {
	const String path = self->get("path");
	const Ref<PackedScene> scene =
			path.is_empty() ? self->get("scene") : Variant(ResourceLoader::get_singleton()->load(path));
	report_progress(self, 1);
	// This has to come before the swap, while the machines of the old scene still exist. A restart
	// passes an empty list, so nobody is carried into the fresh scene.
	carry_over()->call("take_along", self->get("restart") ? Variant(Array()) : ask_machines("machines_in_the_scene"));
	SceneTree *tree = self->get_tree();
	const Error error = tree->change_scene_to_packed(scene);
	// From here on another change may begin, even while this one is still fading in. It is also
	// reset after a failure, where the curtain lifts on the old scene.
	Scripts::load(PATH)->set("_leaving", 0);
	if (error != OK) {
		return fade_in(self);
	}
	// The old scene has had its last word, and no machine of the new one has started.
	if (const Callable restarted = self->get("restarted"); restarted.is_valid()) {
		restarted.call();
	}
	// The new scene isn't in place when change_scene_to_packed() returns, so the search for the
	// arrival spot waits for this signal.
	tree->connect("scene_changed", Callable(self, "_arrive"), Object::CONNECT_ONE_SHOT);
}

void arrive(Node *self) {
	if (Node *screen = self->get_node_or_null("Loading")) {
		screen->queue_free();
	}
	const String spot_name = self->get("arrive_at");
	const Node *scene = self->get_tree()->get_current_scene();
	// The search goes through all depths and, with the last argument false, also finds nodes
	// without an owner, such as those added by code. If no spot is found, the player stays where
	// it is.
	const Node *spot = scene && !spot_name.is_empty() ? scene->find_child(spot_name, true, false) : nullptr;
	if (Node *player = spot ? find_player(self->get_tree()) : nullptr) {
		// Set by name, so the same line serves 2D and 3D nodes. Only the position is taken over,
		// not the rotation.
		player->set("global_position", spot->get("global_position"));
	}
	fade_in(self);
}

} // namespace

// Each change is a layer of its own under the root, which outlives the old scene.
static const ScriptFile file(PATH, "", [](ScriptBuilder &script) {
	script.extends("CanvasLayer");
	for (const char *name : { "path", "scene", "fade_seconds", "fade_colour", "loading_screen", "progress_variable",
				 "arrive_at", "restart", "restarted" }) {
		script.variable(name);
	}
	// The id of the change that is taking the scene away. A door that is touched twice leads on once.
	script.static_variable("_leaving", 0);
	script.method(D_METHOD("_ready"), [](Node *self) { begin(self); });
	script.method(D_METHOD("_show_loading_screen"), [](Node *self) { show_loading_screen(self); });
	script.method(D_METHOD("_change"), [](Node *self) { change(self); });
	script.method(D_METHOD("_arrive"), [](Node *self) { arrive(self); });

	script.static_method(D_METHOD("go", "tree", "path", "scene", "fade_seconds", "fade_colour", "loading_screen",
								 "progress_variable", "arrive_at", "restart", "machine", "restarted"),
			[](SceneTree *tree, const String &path, const Variant &scene, double fade_seconds, const Color &fade_colour,
					const Variant &loading_screen, const StringName &progress_variable, const StringName &arrive_at,
					bool restart, Object *, const Callable &restarted) {
				const Ref<Script> own = Scripts::load(PATH);
				// An id of 0 or of a layer that has since been freed finds no object, so a change
				// that was cut off can't block later ones.
				if (ObjectDB::get_instance(uint64_t(own->get("_leaving")))) {
					return;
				}
				Node *changer = memnew(CanvasLayer);
				// The script comes first because the variables set below belong to it. They must
				// all be in place before the layer joins the tree, as _ready() starts the change
				// at once.
				changer->set_script(own);
				changer->set_process_mode(Node::PROCESS_MODE_ALWAYS);
				changer->set("path", path);
				changer->set("scene", scene);
				changer->set("fade_seconds", fade_seconds);
				changer->set("fade_colour", fade_colour);
				changer->set("loading_screen", loading_screen);
				changer->set("progress_variable", progress_variable);
				changer->set("arrive_at", arrive_at);
				changer->set("restart", restart);
				changer->set("restarted", restarted);
				// Set before the layer has joined the tree, so that a second call in the same
				// frame is already turned away.
				own->set("_leaving", changer->get_instance_id());
				// The root may be setting up its children.
				tree->get_root()->call_deferred("add_child", changer);
			});
});
