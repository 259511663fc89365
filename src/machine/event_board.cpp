/*
 * Keeps the listening machines for each event name. A subscription's place and its entry in the
 * event's list point at each other, so a machine leaves without a search, and closing gaps can
 * correct the places of those that move up.
 */
#include "event_board.hpp"

using namespace godot;

EventBoard godot::machine_events;

const StringName &EventSubscription::event(uint32_t p_index) const {
	return places[p_index].listeners->event;
}

bool EventSubscription::has(const StringName &p_event) const {
	for (uint32_t i = 0; i < place_count; i++) {
		if (is_same(event(i), p_event)) {
			return true;
		}
	}
	return false;
}

bool EventSubscription::listen(
		const LocalVector<StringName> &p_listened, const LocalVector<StringName> &p_declared_global) {
	// Counted up before the old ones are counted down, so an event in both goes from 1 to 2 to 1
	// and never touches 0.
	for (const StringName &name : p_declared_global) {
		board.of(name).global_count++;
	}
	for (const StringName &name : global) {
		board.of(name).global_count--;
	}
	global = p_declared_global;

	bool is_unchanged = p_listened.size() == place_count;
	// Compared by position: the same names in another order count as a change.
	for (uint32_t i = 0; is_unchanged && i < place_count; i++) {
		is_unchanged = is_same(event(i), p_listened[i]);
	}
	if (is_unchanged) {
		return false;
	}

	stop_listening();
	place_count = p_listened.size();
	// Entries keep pointers into this array, so it must not be resized while they exist.
	places = std::make_unique<Place[]>(place_count);
	for (uint32_t i = 0; i < place_count; i++) {
		EventBoard::Listeners &listeners = board.of(p_listened[i]);
		places[i] = { &listeners, listeners.entries.size() };
		listeners.entries.push_back({ machine, &places[i] });
	}
	return true;
}

void EventSubscription::stop_listening() {
	for (uint32_t i = 0; i < place_count; i++) {
		EventBoard::Listeners *listeners = places[i].listeners;
		listeners->entries[places[i].index] = { nullptr, nullptr };
		listeners->gaps++;
		listeners->close_gaps();
	}
	places.reset();
	place_count = 0;
}

void EventSubscription::forget() {
	for (const StringName &name : global) {
		board.of(name).global_count--;
	}
	// Lets forget() run again, as the destructor does, without counting down twice.
	global.clear();
	stop_listening();
}

void EventBoard::set_heard_by_quests(const Array &p_events) {
	for (KeyValue<StringName, Listeners> &known : lists.get()) {
		known.value.is_heard_by_quests = false;
	}
	for (const StringName event : p_events) {
		of(event).is_heard_by_quests = true;
	}
}

// Gaps are closed once they are half of the list, so that ten thousand machines leaving one by one don't move the
// rest ten thousand times.
void EventBoard::Listeners::close_gaps() {
	// Never during a broadcast, which goes by index. Of 10 entries, 4 gaps stay and 5 are closed.
	if (tellings > 0 || gaps == 0 || gaps * 2 < entries.size()) {
		return;
	}
	uint32_t kept = 0;
	for (const Entry &entry : entries) {
		if (entry.machine) {
			entry.place->index = kept;
			entries[kept++] = entry;
		}
	}
	entries.resize(kept);
	gaps = 0;
}

EventBoard::Listeners &EventBoard::of(const StringName &p_event) {
	Listeners &listeners = lists.get()[p_event];
	if (is_empty(listeners.event)) {
		listeners.event = p_event;
	}
	return listeners;
}
