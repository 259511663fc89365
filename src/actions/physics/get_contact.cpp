/*
 * Boils a rigid body's contacts down to the one surface that matters most, stores where and how
 * hard they met, and sends an event if that surface is new. Entering the state checks the settings
 * and switches recording on if the body wasn't doing it, and the update then holds off until the
 * record can be trusted to be filled. Each reading gathers contacts into one meeting per surface,
 * compares them with the surfaces of the reading before, and chooses one. Those earlier surfaces
 * are kept beside the body and outlast the state, while the frame in which recording began belongs
 * to the action's own memory.
 */
#include "findings.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

#include "base/beside.hpp"

#include <algorithm>

using namespace godot;

// In the same order as the texts in _warn_contact, which are picked by these values.
enum { NO_BODY, GOES_NOWHERE };

class TWGetContactAction : public PhysicsAction {
	TW_KIND(TWGetContactAction, TWMachineAction,
			"Find out where a rigid body is touching something and how hard. It gives the node it touches, the point where they meet, the way that surface faces and how fast they came together. A crate that thuds louder the harder it lands, sparks where a falling rock strikes, damage for a fall from too high. Works on a RigidBody2D and a RigidBody3D, in the physics step, using Godot's own record of the body's contacts. A rigid body only keeps that record when asked to, so the first time this runs on one it switches the body's Contact Monitor on, lets it report up to eight contacts and wakes it if it was asleep. What it touches is known a physics step or two later. A character body keeps no such record, so use Get Last Collision there. Touching several things at once, it tells of the one it met fastest, all its points of contact taken together. Something new touching it sends Hit Event, and is the one told of in that step. What was touching at its first reading is not new, and what it was touching when its state was left is remembered when the state starts again, so a crate resting on the floor does not send Hit Event again each time.")

	NodePath node_path;
	StringName only_group;
	StringName store_node_in;
	StringName store_point_in;
	StringName store_normal_in;
	StringName store_speed_in;
	StringName hit_event;

	struct Memory {
		// The physics frame in which the body was told to record its contacts, if it hadn't before.
		std::optional<int64_t> told_in;
	};

	TWGetContactAction() { set_run_mode(EVERY_FRAME); }

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override {
		const String touch = vformat("%s touches %s", name_in_line(node_path), name_or(only_group, "anything"));
		if (goes_nowhere()) {
			return "Pick a variable for where " + touch;
		}
		String outcome = stores_in_line({ { store_node_in, "the node" }, { store_point_in, "the point" },
				{ store_normal_in, "the normal" }, { store_speed_in, "how fast" } });
		if (!hit_event.is_empty()) {
			outcome += outcome.is_empty() ? String(hit_event) : vformat(", then %s", hit_event);
		}
		return vformat("Where %s: %s", touch, outcome);
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make("only_group", "hit_event"); }

	bool goes_nowhere() const {
		return is_empty(store_node_in) && is_empty(store_point_in) && is_empty(store_normal_in) &&
				is_empty(store_speed_in) && is_empty(hit_event);
	}

	TW_WARNING(_warn_contact, TWMachineBase *m, int32_t index, int32_t which, Node *body) {
		static constexpr Warning warnings[] = {
			"Get Contact on {machine}: {reason}. Pick a RigidBody2D or RigidBody3D under Node{advice}.",
			"Get Contact on {machine}: every Store setting and Hit Event are empty, so what it finds goes nowhere. Pick a variable to store into, or an event to send.",
		};
		const String reason = body
				? vformat("%s is not a RigidBody2D or RigidBody3D, so Godot keeps no record of what it touches",
						  body->get_name())
				: String("there is no rigid body here");
		// The empty lambda does nothing. Only the answer counts, which tells whether this is a
		// character body and the extra advice fits.
		const char *advice = with_character(body, [](auto &) {})
				? ". For a character body, Get Last Collision says what it bumped into"
				: "";
		report_warning(warnings, which, m, index, { { "reason", reason }, { "advice", advice } });
	}
};

using Reading = Work<TWGetContactAction>;

namespace {

// A node may have several surfaces, as a tile map has floors and walls.
struct Surface {
	uint64_t node;
	Vector3 normal;

	// Both normals must have length 1 for the dot product to be a cosine. A floor and a wall of
	// one tile map give 0 and stay apart, while a floor and a slope of 30 degrees give about 0.87
	// and count as one surface.
	bool is_that_of(const Surface &other) const {
		constexpr real_t cosine_of_45_degrees = 0.7071;
		return node == other.node && normal.dot(other.normal) >= cosine_of_45_degrees;
	}
};

// All of a body's contacts with one surface.
template <typename V>
struct Meeting {
	Node *node = nullptr;
	bool is_new = false;
	double speed = 0;
	V point_sum = V();
	V normal_sum = V();
	int32_t count = 0;

	// The direction of the summed normals stands for the whole meeting, so it can shift a little
	// as contacts are added.
	Surface surface() const { return { node->get_instance_id(), as_vector3(unit_along(normal_sum)) }; }
	// New comes before fast: something new met at 1 beats something old met at 9. Speed decides
	// only between two that are both new or both old.
	bool matters_more_than(const Meeting &other) const { return is_new != other.is_new ? is_new : speed > other.speed; }
};

} // namespace

template <typename State, typename V>
static void gather(const State &state, const StringName &group, LocalVector<Meeting<V>> &r_meetings) {
	const int32_t contacts = state.get_contact_count();
	for (int32_t i = 0; i < contacts; i++) {
		Node *node = Object::cast_to<Node>(state.get_contact_collider_object(i));
		if (!node || !is_one_of(node, group)) {
			continue;
		}
		const V normal = state.get_contact_local_normal(i);
		const Surface surface = { node->get_instance_id(), as_vector3(normal) };
		uint32_t known = 0;
		// Ends at the size of the list if no meeting fits, which is the sign to begin a new one.
		while (known < r_meetings.size() && !r_meetings[known].surface().is_that_of(surface)) {
			known++;
		}
		if (known == r_meetings.size()) {
			r_meetings.push_back({ node });
		}
		// The reference is taken after the push_back, because growing the list may move its
		// elements.
		Meeting<V> &meeting = r_meetings[known];
		const V closing =
				state.get_contact_collider_velocity_at_position(i) - state.get_contact_local_velocity_at_position(i);
		// The normal points toward the body, so coming together is positive. A crate falling at
		// (0, -7, 0) onto a still floor with normal (0, 1, 0) gives 0 - (-7) = 7. Parting gives a
		// negative number, which loses to the starting 0.
		meeting.speed = MAX(meeting.speed, double(closing.dot(normal)));
		meeting.point_sum += state.get_contact_local_position(i);
		meeting.normal_sum += normal;
		meeting.count++;
	}
}

// What was touching is remembered beside the body, so that the floor isn't news each time the state starts again. Each
// action of each machine has its own entry. At its first reading nothing is new.
template <typename V>
static void mark_new(const Reading &work, const Node &body, LocalVector<Meeting<V>> &r_meetings) {
	using Reader = std::pair<uint64_t, uint64_t>;
	static Beside<std::map<Reader, std::vector<Surface>>> surfaces_touched;
	const Reader reader(work.machine->id(), work.holder->get_instance_id());
	// try_emplace leaves an entry that exists alone and says whether it made one, which is how a
	// first reading is told from a later one that had found nothing.
	const auto [entry, is_first] = surfaces_touched.of(&body).try_emplace(reader);
	// The old list is taken out and the entry left empty, to be filled with the present surfaces
	// alone. Something that was let go of is therefore new when it is touched again.
	const std::vector<Surface> before = std::exchange(entry->second, {});
	for (Meeting<V> &meeting : r_meetings) {
		const Surface surface = meeting.surface();
		meeting.is_new = !is_first && std::none_of(before.begin(), before.end(), [&](const Surface &touched) {
			return surface.is_that_of(touched);
		});
		entry->second.push_back(surface);
	}
}

template <typename Body>
static void read_contacts(const Reading &work, Body &body) {
	using V = VectorOf<Body>;
	// Returns before mark_new, so a body that is out of the tree keeps its remembered surfaces.
	if (!body.is_inside_tree()) {
		return;
	}
	LocalVector<Meeting<V>> meetings;
	if (const auto *state = body.get_contact_count() > 0 ? direct_state_of(body) : nullptr) {
		gather(*state, work->only_group, meetings);
	}
	// Needed even with no meetings, as this is what forgets the floor while a ball is in the air
	// and makes its next bounce new.
	mark_new(work, body, meetings);
	if (meetings.is_empty()) {
		empty_variable(work, work->store_node_in);
		// Speed is written only if it isn't 0 yet, so its watchers aren't woken every step. Point
		// and normal are left as they were.
		if (!Math::is_zero_approx(as_number(work.variable(work->store_speed_in)))) {
			work.store(work->store_speed_in, 0.0);
		}
		return;
	}
	const Meeting<V> *chosen = &meetings[0];
	for (const Meeting<V> &meeting : meetings) {
		// On a tie the earlier meeting stays chosen.
		chosen = meeting.matters_more_than(*chosen) ? &meeting : chosen;
	}
	work.store(work->store_node_in, chosen->node);
	// The mean of the contact points, so a crate flat on its four corners gives the middle of that
	// face. The count is at least 1, because a meeting is made only for a contact that is added to
	// it at once.
	work.store(work->store_point_in, chosen->point_sum / real_t(chosen->count));
	work.store(work->store_normal_in, unit_along(chosen->normal_sum));
	work.store(work->store_speed_in, chosen->speed);
	if (chosen->is_new) {
		// Sent after the stores, so whoever reacts finds the values of this very contact.
		work.send(work->hit_event);
	}
}

template <typename Body>
static void read(const Reading &work, Body &body) {
	// Asked before the reading, because the event sent in there may set off other changes in the
	// machine.
	const bool goes_on = work.every_frame();
	read_contacts(work, body);
	if (!goes_on) {
		work.finish();
	}
}

static void start(Reading &work) {
	Node *node = work.node(work->node_path);
	if (!is_rigid_body(node)) {
		return TW_GIVE_UP(work, _warn_contact, NO_BODY, node);
	}
	if (work->goes_nowhere()) {
		return TW_GIVE_UP(work, _warn_contact, GOES_NOWHERE, node);
	}
	with_rigid_body(node, [&](auto &body) {
		const bool has_room = body.get_max_contacts_reported() > 0;
		// A body that already records is read at once, and told_in stays empty.
		if (has_room && body.is_contact_monitor_enabled()) {
			return read(work, body);
		}
		// The eight is for a body that reports no contacts at all. A limit above 0 that somebody
		// set is not replaced by it.
		record_contacts(body, has_room ? 0 : 8);
		// A sleeper's contacts aren't looked for.
		body.set_sleeping(false);
		work.own().told_in = physics_frame();
	});
}

static void go_on(Reading &work, double) {
	const bool is_there = with_rigid_body(work.node(work->node_path), [&](auto &body) {
		constexpr int64_t frames_until_known = 2;
		const std::optional<int64_t> &told_in = work.own().told_in;
		// If recording began in frame 100, reading starts once two frames have passed. Reading
		// sooner could find no contacts, and as nothing is new at a first reading, the floor the
		// crate already rests on would then seem new at the second and send Hit Event.
		if (!told_in || frames_lived_since(*told_in) >= frames_until_known) {
			read(work, body);
		}
	});
	// The body is looked up again on each step. If it is gone, or is no rigid body any more, the
	// action finishes without a warning.
	if (!is_there) {
		work.finish();
	}
}

TW_DESCRIBE(TWGetContactAction) {
	kind.enter<start>();
	kind.update<go_on>();

	TW_SETTING(node_path, "The rigid body. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(only_group,
			"Only count what is picked here, so the floor a crate rests on does not hide the thing that struck it. Anything counts everything.");
	TW_SETTING(store_node_in, "The variable the node it touches goes into. Emptied while it touches nothing.");
	TW_SETTING(store_point_in,
			"The variable the point where they meet goes into, in the world. The last one is kept while it touches nothing.");
	TW_SETTING(store_normal_in,
			"The variable the way the surface faces goes into, pointing out of what was touched toward the body. It points up from a floor it rests on.");
	TW_SETTING(store_speed_in,
			"The variable how fast they came together goes into, in metres per second in 3D or pixels per second in 2D. A crate that lands at 7 metres a second gives 7. Resting on something it is close to 0, so it suits a thud's loudness or damage from a fall.");
	TW_SETTING(hit_event,
			"Sent when it starts touching something it was not touching a step before, such as each bounce of a ball, a crate landing or a rock striking a wall.");
}
