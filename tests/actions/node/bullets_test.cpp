// Patterns of bullets, and what becomes of them.

#include "actions/audio/sounds.hpp"
#include "stage.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;
using namespace test;

namespace {

// Lets the same test run in 2D and in 3D. Tests speak in metres on a flat plane: 100 pixels each
// in 2D, and x and z in 3D.
struct World {
	bool flat;

	String kind(const char *name) const { return name + String(flat ? "2D" : "3D"); }
	double length(double metres) const { return flat ? metres * 100 : metres; }
	Variant place(double x, double y) const { return flat ? Variant(Vector2(x, y) * 100) : Variant(Vector3(x, 0, y)); }
	// Undoes place(): (2, 3) becomes (200, 300) or (2, 0, 3), and comes back as (2, 3).
	Vector2 place_of(const Node *node) const {
		const Variant at = node->get("global_position");
		return flat ? Vector2(at) / 100 : Vector2(Vector3(at).x, Vector3(at).z);
	}

	// Without a size there is no collision shape, which makes a mere marker. The caller still has
	// to put the node into a tree or pack it.
	Node *thing(const char *class_name, double x, double y, double size = 0) const {
		Node *made = node(kind(class_name).utf8().get_data(), class_name, { { "position", place(x, y) } });
		if (size > 0) {
			const Ref<Resource> shape = flat ? resource("RectangleShape2D", { { "size", Vector2(100, 100) * size } })
											 : resource("BoxShape3D", { { "size", Vector3(1, 1, 1) * size } });
			under(made, kind("CollisionShape").utf8().get_data(), "Shape", { { "shape", shape } });
		}
		return made;
	}
	Ref<PackedScene> bullet() const {
		Node *area = thing("Area", 0, 0, 0.2);
		// The group has to be persistent to be saved in the packed scene; otherwise no bullet made
		// from it would be counted or found.
		area->add_to_group("bullets", true);
		return packed(area);
	}

	Node *fire(Node *gun, const Properties &settings) const {
		const Ref<Resource> action = resource("TWBulletPatternAction",
				{ { "scene", bullet() }, { "hits_group", "foes" }, { "speed", length(6) }, { "aim", 3 } });
		// Applied over the defaults above, so a test can replace the aim or the speed.
		with(action.ptr(), settings);
		return in_tree(machine(design(Array::make(state("Only", {}, { { "actions", Array::make(action) } })))), gun);
	}

	// In degrees, of bullets that started out from the origin. They are gone afterwards.
	Array take_angles() const {
		// Read from where a bullet is and not from how it flies, so it has to have left the
		// origin. Adding 360 before the remainder keeps angles positive: -15 gives 345.
		Array angles;
		for (const Variant &entry : tree()->get_nodes_in_group("bullets")) {
			angles.push_back((std::lround(Math::rad_to_deg(place_of(node_in(entry)).angle())) + 360) % 360);
			memdelete(node_in(entry));
		}
		return angles;
	}
};

int bullets() {
	return tree()->get_node_count_in_group("bullets");
}

} // namespace

TEST("Bullets leave in fans, rings, spirals and walls with a gap") {
	for (const World world : { World{ true }, World{ false } }) {
		Node *scene = stage();
		Node *gun = in_tree(world.thing("Node", 0, 0), scene);
		in_tree(world.thing("Node", -3, 3), scene)->set_name("Foe");
		const auto angles = [&](const Properties &settings, int frames = 2) {
			Node *machine = world.fire(gun, settings);
			play(frames);
			memdelete(machine);
			return world.take_angles();
		};
		// Forward is +x in 2D and -z in 3D, and z is the y of this plane, hence 270.
		const int ahead = world.flat ? 0 : 270;
		// A lone bullet takes no part of the spread, only the angle.
		CHECK_EQ(angles({ { "spread", 90 }, { "angle", 10 } }), Array::make(10));
		CHECK_EQ(angles({ { "count", 3 }, { "spread", -30 } }), Array::make(15, 0, 345));
		// A spread over 360 makes a ring with steps of 360 / 4. These bullets don't move, so only
		// `start_out` gives them an angle to read.
		CHECK_EQ(angles({ { "count", 4 }, { "spread", 400 }, { "start_out", 1 }, { "speed", 0 } }),
				Array::make(0, 90, 180, 270));
		CHECK_EQ(angles({ { "aim", 0 } }), Array::make(ahead));
		CHECK_EQ(angles({ { "aim", 1 }, { "target_path", NodePath("../../Foe") } }), Array::make(135));
		// The target is the gun itself, which gives no direction, so the shot goes ahead.
		CHECK_EQ(angles({ { "aim", 1 }, { "target_path", NodePath("..") } }), Array::make(ahead));
		CHECK_EQ(angles({ { "aim", 2 }, { "direction", Vector2(0, 2) } }), Array::make(90));
		// 30 frames are half a second, with shots at 0, 0.2 and 0.4 seconds.
		CHECK_EQ(angles({ { "turn_each_shot", 10 }, { "every_seconds", 0.2 } }, 30), Array::make(0, 10, 20));

		// Ten bullets over 90 degrees around 45 stand at 0, 10 and so on to 90, and the gap takes
		// three neighbours out.
		const Array wall = angles({ { "count", 10 }, { "spread", 90 }, { "angle", 45 }, { "gap", 3 } });
		REQUIRE(wall.size() == 7);
		int holes = 0;
		for (int i = 0; i <= 7; i++) {
			// The ends are compared with -10 and 100, one step outside the wall, so a gap at
			// either end counts as a hole too.
			holes += (i < 7 ? int(wall[i]) : 100) - (i > 0 ? int(wall[i - 1]) : -10) > 10;
		}
		CHECK_EQ(holes, 1);

		const auto sounds = [] {
			// Looks at the direct children of the root only. The last argument lets in nodes
			// without an owner, as those made in code are.
			return tree()->get_root()->find_children("*", "AudioStreamPlayer", false, false).size();
		};
		const int64_t sounds_before = sounds();
		const Properties loud = { { "count", 3 }, { "sound", sound(5) } };
		angles(loud, 1);
		CHECK_EQ(sounds(), sounds_before + 1);
		for (int volley = 0; volley < 5; volley++) {
			angles(loud, 1);
		}
		// Six volleys have sounded by now, but no more than three players are there at once.
		CHECK_EQ(sounds(), sounds_before + 3);

		if (world.flat) {
			gun->set("scale", Vector2(-1, 1));
			// Mirroring the gun doesn't turn its shots; the meta value below does.
			CHECK_EQ(angles({ { "aim", 0 } }), Array::make(0));
			gun->set_meta("tarnwick_faces_left", true);
			CHECK_EQ(angles({ { "aim", 0 } }), Array::make(180));
		}
		memdelete(scene);
	}
	// The players hang on the root, so freeing the scene doesn't take them away.
	fall_silent();
}

TEST("Bullets hit, pierce, bounce, home and end") {
	for (const World world : { World{ true }, World{ false } }) {
		Node *scene = stage();
		Node *gun = in_tree(world.thing("StaticBody", 0, 0, 1), scene);
		String hits;
		for (const int x : { 2, 4 }) {
			Node *foe = in_tree(world.thing("StaticBody", x, 0, 1), scene);
			foe->add_to_group("foes");
			// Each foe has a machine of its own to send HIT. `x` is captured by value, because the
			// loop variable is gone when a bullet arrives.
			in_tree(machine(design(Array::make(state("Only")))), foe)
					->connect("event_sent", callable([&hits, x](const Array &event) {
						hits += event[0] == Variant(StringName("HIT")) ? itos(x) : String();
						return Variant();
					}));
		}
		// In no group, so it stops or turns bullets without a hit being told. It reaches from y =
		// 3 to 5.
		in_tree(world.thing("StaticBody", 0, 4, 2), scene);
		const auto after = [&](int frames, const Properties &settings) {
			hits = "";
			// The volley leaves as the machine enters the tree, so freeing it right away allows
			// just one, and the bullets fly on alone.
			memdelete(world.fire(gun, settings));
			play(frames);
			return vformat("hit %s, %d left", hits, bullets());
		};
		CHECK_EQ(after(60, {}), "hit 2, 0 left");
		// At 6 metres a second the 60 frames are enough to pass the foe at 2 and end at the one at
		// 4.
		CHECK_EQ(after(60, { { "pierce", 1 } }), "hit 24, 0 left");
		CHECK_EQ(after(60, { { "angle", 90 } }), "hit , 0 left");
		CHECK_EQ(after(60, { { "angle", -60 }, { "homing", 720 } }), "hit 2, 0 left");
		CHECK_EQ(after(60, { { "angle", 180 }, { "lifetime", 0.5 } }), "hit , 0 left");
		// Meets the wall's near side at y = 3, slightly left of the middle, and comes back down.
		// After 90 frames, or 9 metres, it is near (-1.6, -2.9), which the check below looks for.
		CHECK_EQ(after(90, { { "angle", 100 }, { "bounces", 1 } }), "hit , 1 left");
		const Vector2 bounced = world.place_of(tree()->get_first_node_in_group("bullets"));
		CHECK(bounced.x < -1 && bounced.y < 0);
		memdelete(scene);
	}
}

TEST("What has a hurt box is hurt through it") {
	for (const World world : { World{ true }, World{ false } }) {
		Node *scene = stage();
		Node *foe = in_tree(world.thing("StaticBody", 2, 0, 1), scene);
		foe->add_to_group("foes");
		// Health is a variable of this machine on the foe, so the damage has to get from the hurt
		// box to there.
		Node *life = doing("TWWaitAction", {}, { { "health", 10 } }, foe);
		const Variant hurt_box = ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/hurt_box.gd");
		under(foe, "Node", "HurtBox", { { "script", hurt_box } });
		world.fire(in_tree(world.thing("Node", 0, 0), scene), { { "damage", 3 } });
		play(60);
		// 10 - 3 is 7, so the bullet has hurt once and is gone.
		CHECK_EQ(vformat("%s, %d left", value_in(life, "health"), bullets()), "7, 0 left");
		memdelete(scene);
	}
}
