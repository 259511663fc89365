/*
 * Lays an item or some gold in the world and hands it to a player who comes near. One template
 * builds both the 2D and the 3D script, with the types, path and reach taken from a small struct.
 * The static lay makes the pickup, _ready puts it in its place, and _physics_process then looks
 * for a player and passes it to collect_items or collect_gold. What can't be taken stays and is
 * tried again in later frames.
 */
#include "tarnwick_stats.hpp"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

struct In2D {
	using Body = Node2D;
	using Words = Label;
	using Vector = Vector2;
	static constexpr const char *path = "res://addons/tarnwick/runtime/ground_loot.gd";
	// Measured in the units of the world, so the two structs need values of their own.
	static constexpr double reach = 16;
};

struct In3D {
	using Body = Node3D;
	using Words = Label3D;
	using Vector = Vector3;
	static constexpr const char *path = "res://addons/tarnwick/runtime/ground_loot_3d.gd";
	static constexpr double reach = 0.5;
};

void show_words(Node *p_pickup) {
	const Ref<Resource> item = p_pickup->get("item");
	const int64_t how_many = p_pickup->get("how_many");
	// One sword shows its name alone, while gold keeps its number even for 1, as in "1 gold".
	const String name = item.is_valid() ? String(item->call("shown_name")) : String("gold");
	p_pickup->get_node_or_null("Words")->set(
			"text", how_many == 1 && item.is_valid() ? name : vformat("%d %s", how_many, name));
}

// The sound outlasts the pickup.
void play_sound(const Node *p_pickup) {
	const Ref<AudioStream> sound = p_pickup->get("picked_up_sound");
	if (sound.is_valid()) {
		AudioStreamPlayer *player = memnew(AudioStreamPlayer);
		player->set("stream", sound);
		player->connect("finished", Callable(player, "queue_free"));
		// The player goes under the pickup's parent, as it would be freed along with the pickup
		// otherwise. It has to be in the tree before it can play.
		p_pickup->get_parent()->add_child(player);
		player->call("play");
	}
}

void collect_items(Node *p_pickup, Node *p_player) {
	// The 1 asks for a carried inventory, not a worn one.
	Object *bag = Scripts::load("res://addons/tarnwick/runtime/bag.gd")->call("on", p_player, 1).get_validated_object();
	const int64_t how_many = p_pickup->get("how_many");
	const int64_t taken = bag ? int64_t(bag->call("add", p_pickup->get("item"), how_many)) : 0;
	if (taken > 0) {
		play_sound(p_pickup);
		// If 5 lie here and 3 fit, 2 stay on the ground with new words.
		p_pickup->set("how_many", how_many - taken);
		show_words(p_pickup);
	}
	if (taken == how_many) {
		p_pickup->queue_free();
	}
}

void collect_gold(Node *p_pickup, Node *p_player) {
	Object *machine = ClassDBSingleton::get_singleton()
							  ->class_call_static("TWMachine", "machine_of", p_player)
							  .get_validated_object();
	const StringName variable = p_pickup->get("gold_variable");
	// Without a machine that has the variable, the gold stays where it is.
	if (machine && machine->call("has_value", variable)) {
		play_sound(p_pickup);
		// Marked before the number is set, so whatever that change sets off already finds the
		// pickup on its way out.
		p_pickup->queue_free();
		set_number(machine, variable, double(machine->call("get_value", variable)) + double(p_pickup->get("how_many")));
	}
}

// An item or gold that lies where it fell until a node of the group "player" comes near. What the player has no room
// for stays.
template <typename In>
void build(ScriptBuilder &script) {
	using Body = typename In::Body;
	using Vector = typename In::Vector;

	script.extends(Body::get_class_static())
			// Null for gold.
			.variable("item")
			.variable("how_many", 1)
			.variable("gold_variable", StringName("gold"))
			.variable("picked_up_sound")
			.variable("_lands_at", Vector());

	script.static_method(D_METHOD("lay", "home", "place", "item", "count", "spread"),
			[](Node *home, const Vector &place, const Ref<Resource> &item, int64_t count,
					const Vector &spread) -> Node * {
				if (!home) {
					return nullptr;
				}
				Body *pickup = memnew(Body);
				pickup->set_script(Scripts::load(In::path));
				pickup->set("item", item);
				// An item is laid as 1, whatever count says; count is for gold.
				pickup->set("how_many", item.is_valid() ? 1 : count);
				// Kept for _ready, since a global position needs the node to be in the tree.
				pickup->set("_lands_at", place + spread);
				Node *words = memnew(typename In::Words);
				words->set_name("Words");
				pickup->add_child(words);
				show_words(pickup);
				// A home that is still getting ready can't take children yet, so adding waits. The
				// pickup that is returned may then be outside the tree for a while.
				if (home->is_node_ready()) {
					home->add_child(pickup);
				} else {
					home->call_deferred("add_child", pickup);
				}
				return pickup;
			});
	script.method(D_METHOD("_show_words"), [](Node *self) { show_words(self); });
	script.method(D_METHOD("_ready"), [](Body *self) { self->set_global_position(self->get("_lands_at")); });
	script.method(D_METHOD("_physics_process", "delta"), [](Body *self, double) {
		for (const Variant &entry : self->get_tree()->get_nodes_in_group("player")) {
			Body *player = Object::cast_to<Body>(entry.get_validated_object());
			// Nodes of the other dimension fail the cast and are passed over.
			if (player && !self->is_queued_for_deletion() &&
					player->get_global_position().distance_to(self->get_global_position()) <= In::reach) {
				// The first player in reach ends the search for this frame, even if nothing could
				// be taken.
				return self->get("item").get_validated_object() ? collect_items(self, player)
																: collect_gold(self, player);
			}
		}
	});
}

} // namespace

static const ScriptFile file_2d(In2D::path, "", build<In2D>);
static const ScriptFile file_3d(In3D::path, "", build<In3D>);
