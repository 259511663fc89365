/*
 * Keeps the progress of quests in one log and offers it to scripts as static methods. Events and
 * dialogues come in through heard, which advances the step each active quest waits for and
 * completes a quest that has none left. After a change of status or step, listen tells the
 * machines which events still matter, so code that alters either one must call it. Ending a quest
 * broadcasts the event that the quest names for that outcome.
 */
#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <script/cpp_script.hpp>

#include <map>
#include <vector>

using namespace godot;

namespace {

// The numbers go out to scripts and are repeated by hand in the Status constant below, so change
// both together.
enum class Status : int64_t { NOT_STARTED, ACTIVE, DONE, FAILED, ABANDONED };

template <typename... Args>
Variant ask_machines(const char *p_class, const char *p_function, const Args &...p_args) {
	return ClassDBSingleton::get_singleton()->class_call_static(p_class, p_function, p_args...);
}

// Any machine can broadcast, so the first one found does. Without a machine or an event name
// nothing is sent, but the change of status stands.
void send(const Ref<Resource> &p_quest, const char *p_which) {
	const StringName event = p_quest->get(p_which);
	const Array machines = ask_machines("TWMachine", "machines_in_the_scene");
	if (!event.is_empty() && !machines.is_empty()) {
		Object::cast_to<Object>(machines[0])->call("broadcast_everywhere", event, p_quest);
	}
}

// What became of every quest that was ever begun.
class Log {
public:
	Status status_of(const Ref<Resource> &p_quest) const {
		const Entry *entry = find(p_quest);
		return entry ? entry->status : Status::NOT_STARTED;
	}

	bool is_done(const Ref<Resource> &p_quest, int64_t p_step) const {
		const Entry *entry = find(p_quest);
		// A finished quest counts every step as done, because complete can be called with steps
		// left.
		return entry && (entry->status == Status::DONE || p_step < entry->steps_done);
	}

	bool counts_now(const Ref<Resource> &p_quest, int64_t p_step) const {
		const Entry *entry = find(p_quest);
		return entry && entry->status == Status::ACTIVE && p_step == entry->steps_done;
	}

	bool is_tracked(const Ref<Resource> &p_quest) const {
		const Entry *entry = find(p_quest);
		return entry && entry->is_tracked;
	}

	void start(const Ref<Resource> &p_quest) {
		const Status status = status_of(p_quest);
		// A failed or abandoned quest may be begun again, and its entry is overwritten, with steps
		// and count back at 0 and tracking on. An active or finished one is left alone.
		if (p_quest.is_valid() && status != Status::ACTIVE && status != Status::DONE) {
			entries[p_quest->get_instance_id()] = { p_quest, Status::ACTIVE, 0, 0, true };
			listen();
		}
	}

	void end(const Ref<Resource> &p_quest, Status p_status, const char *p_event) {
		Entry *entry = find(p_quest);
		if (entry && entry->status == Status::ACTIVE) {
			// The status changes before the broadcast, so whoever hears the event sees the new
			// one, and ending the quest again from there does nothing.
			entry->status = p_status;
			listen();
			send(p_quest, p_event);
		}
	}

	void complete(const Ref<Resource> &p_quest) {
		// Lets a quest that was never begun be completed directly. A null quest or one already
		// done isn't active afterwards, so the reward isn't paid twice.
		start(p_quest);
		if (status_of(p_quest) != Status::ACTIVE) {
			return;
		}
		const Dictionary reward = p_quest->get("reward");
		const Array names = reward.keys();
		for (int64_t i = 0; i < names.size(); i++) {
			const Variant had = ask_machines("TWMachine", "global_value", names[i], 0);
			Variant sum;
			bool is_valid = false;
			// Adds by the rules of the Variant types: 10 held and a reward of 5 give 15. A pair
			// that can't be added is skipped, and the other rewards are still paid.
			Variant::evaluate(Variant::OP_ADD, had, reward[names[i]], sum, is_valid);
			if (is_valid) {
				ask_machines("TWMachine", "set_global_value", names[i], sum);
			}
		}
		end(p_quest, Status::DONE, "done_event");
	}

	void track(const Ref<Resource> &p_quest, bool p_is_tracked) {
		if (Entry *entry = find(p_quest)) {
			entry->is_tracked = p_is_tracked;
		}
	}

	// Ticks off the step that each quest has come to, where it waits for this.
	void heard(const char *p_property, const Variant &p_what) {
		// Completing waits until the loop is over, since it broadcasts and whoever listens may
		// call back into this log.
		std::vector<Ref<Resource>> finished;
		for (auto &[id, entry] : entries) {
			Object *step = entry.step_to_do();
			if (!step || step->get(p_property) != p_what) {
				continue;
			}
			// Compares the text, not the pointer. A dialogue needs to be had only once, whatever
			// times says.
			const int64_t wanted = p_property == std::string("event") ? int64_t(step->get("times")) : 1;
			// With times at 3, the first two events leave the count at 1 and 2, and the third
			// ticks off the step. One call moves a quest by one step at most, even if the next
			// step waits for the same event.
			if (++entry.times < wanted) {
				continue;
			}
			entry.times = 0;
			entry.steps_done++;
			if (!entry.step_to_do()) {
				finished.push_back(entry.quest);
			}
		}
		listen();
		for (const Ref<Resource> &quest : finished) {
			complete(quest);
		}
	}

private:
	struct Entry {
		Ref<Resource> quest;
		Status status;
		int64_t steps_done;
		int64_t times;
		bool is_tracked;

		// Null unless the quest is active and has a step left, so heard passes over a quest
		// without steps, which only complete can finish.
		Object *step_to_do() const {
			const Array steps = quest->get("steps");
			return status == Status::ACTIVE && steps_done < steps.size() ? Object::cast_to<Object>(steps[steps_done])
																		 : nullptr;
		}
	};

	// Keyed by instance id. The Ref in each entry keeps the quest alive, so its id stays valid,
	// but a duplicate of the resource counts as another quest.
	std::map<uint64_t, Entry> entries;

	const Entry *find(const Ref<Resource> &p_quest) const {
		const auto found = p_quest.is_valid() ? entries.find(p_quest->get_instance_id()) : entries.end();
		return found == entries.end() ? nullptr : &found->second;
	}
	Entry *find(const Ref<Resource> &p_quest) { return const_cast<Entry *>(std::as_const(*this).find(p_quest)); }

	// Machines tell only of the events that some step waits for.
	void listen() {
		// Built anew from all entries, so events of ended quests drop out. Steps that wait only
		// for a dialogue add nothing.
		Array events;
		for (const auto &[id, entry] : entries) {
			Object *step = entry.step_to_do();
			const StringName event = step ? StringName(step->get("event")) : StringName();
			if (!event.is_empty() && !events.has(event)) {
				events.push_back(event);
			}
		}
		ask_machines("TWMachineBase", "set_quest_events", events);
	}
};

} // namespace

static const ScriptFile file("res://addons/tarnwick/runtime/quests.gd", "TWQuests", [](ScriptBuilder &script) {
	using Quest = Ref<Resource>;
	// Each lambda holds a share of this one log, so all the static methods see the same progress
	// and it lives as long as they do.
	const auto log = std::make_shared<Log>();

	script.constant("Status",
			Dictionary({ { "NOT_STARTED", 0 }, { "ACTIVE", 1 }, { "DONE", 2 }, { "FAILED", 3 }, { "ABANDONED", 4 } }));
	script.static_method(
			D_METHOD("status_of", "quest"), [log](const Quest &quest) { return int64_t(log->status_of(quest)); });
	script.static_method(D_METHOD("is_tracked", "quest"), [log](const Quest &quest) { return log->is_tracked(quest); });
	script.static_method(D_METHOD("step_done", "quest", "step"),
			[log](const Quest &quest, int64_t step) { return log->is_done(quest, step); });
	script.static_method(D_METHOD("step_counts_now", "quest", "step"),
			[log](const Quest &quest, int64_t step) { return log->counts_now(quest, step); });
	script.static_method(
			D_METHOD("start", "quest", "tree"), [log](const Quest &quest, SceneTree *) { log->start(quest); });
	script.static_method(
			D_METHOD("complete", "quest", "tree"), [log](const Quest &quest, SceneTree *) { log->complete(quest); });
	script.static_method(
			D_METHOD("fail", "quest"), [log](const Quest &quest) { log->end(quest, Status::FAILED, "failed_event"); });
	script.static_method(D_METHOD("abandon", "quest"),
			[log](const Quest &quest) { log->end(quest, Status::ABANDONED, "abandoned_event"); });
	script.static_method(D_METHOD("track", "quest", "tracked"),
			[log](const Quest &quest, bool tracked) { log->track(quest, tracked); });
	script.static_method(D_METHOD("heard", "event_name", "tree"),
			[log](const StringName &event, SceneTree *) { log->heard("event", event); });
	script.static_method(D_METHOD("talked", "dialogue", "tree"),
			[log](const Quest &dialogue, SceneTree *) { log->heard("dialogue", dialogue); });
});
