#pragma once

#include "base/lasting.hpp"
#include "base/name.hpp"

#include <godot_cpp/templates/local_vector.hpp>

#include <memory>

namespace godot {

class Node;
class EventBoard;

// What one machine waits for and which events it declares global. Ends with the machine.
class EventSubscription {
public:
	EventSubscription(EventBoard &p_board, Node *p_machine) : board(p_board), machine(p_machine) {}
	~EventSubscription() { forget(); }
	EventSubscription(const EventSubscription &) = delete;
	EventSubscription &operator=(const EventSubscription &) = delete;

	// Replaces what was there; no name may come twice. A machine that asks for the same again keeps its place, so
	// one that restarts while an event is being told still hears it, and is answered false.
	bool listen(const LocalVector<StringName> &p_listened, const LocalVector<StringName> &p_declared_global = {});
	void forget();

	uint32_t size() const { return place_count; }
	const StringName &event(uint32_t p_index) const;
	bool has(const StringName &p_event) const;

private:
	friend class EventBoard;
	struct Place;

	EventBoard &board;
	Node *machine;
	std::unique_ptr<Place[]> places;
	uint32_t place_count = 0;
	LocalVector<StringName> global;

	void stop_listening();
};

// Machines by the names of the events that they listen for.
class EventBoard {
	struct Entry {
		// Null once the machine stopped listening.
		Node *machine;
		EventSubscription::Place *place;
	};

public:
	// Who listens for an event, and what else all machines know of it. Stays where it is until the extension ends.
	struct Listeners {
		StringName event;
		// Who was noted as the last to send it.
		uint64_t sender = 0;
		bool is_heard_by_quests = false;
		LocalVector<Entry> entries;
		uint32_t gaps = 0;
		uint32_t tellings = 0;
		uint32_t global_count = 0;

		// Some machine declares the event global.
		bool is_global() const { return global_count > 0; }
		void close_gaps();
	};
	Listeners &of(const StringName &p_event);

	// Those and no others.
	void set_heard_by_quests(const Array &p_events);
	// Other quests may be under way than when that was said. They hear of the next event, whatever it is, and say anew.
	bool quests_hear_next = false;

	// Calls p_tell(T *) for every machine that listens as the call begins, in the order in which they began to.
	// Any of them may be freed, stopped or joined by others meanwhile.
	template <typename T, typename F>
	void broadcast(const StringName &p_event, F p_tell) {
		Listeners &listeners = of(p_event);
		listeners.tellings++;
		const uint32_t count = listeners.entries.size();
		for (uint32_t i = 0; i < count; i++) {
			if (Node *machine = listeners.entries[i].machine) {
				p_tell(static_cast<T *>(machine));
			}
		}
		listeners.tellings--;
		listeners.close_gaps();
	}

private:
	Lasting<NameMap<Listeners>> lists;
};

struct EventSubscription::Place {
	EventBoard::Listeners *listeners;
	uint32_t index;
};

// Where the machines that run a whole design listen.
extern EventBoard machine_events;

} // namespace godot
