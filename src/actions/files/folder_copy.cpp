#include "folder_copy.hpp"

#include "disk.hpp"

#include "base/lasting.hpp"
#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/file_access.hpp>

#include <atomic>
#include <map>

#include <pthread.h>

using namespace godot;

namespace {

std::atomic<bool> game_is_quitting = false;

class TreeCopy {
public:
	CopyOutcome copy(const String &p_source, const String &p_target);

private:
	Disk disk;
	// From the first source down to the one that is being copied.
	PackedStringArray sources;

	bool would_never_end(const String &p_source, const String &p_target) const;
	bool copy_file(const Ref<DirAccess> &p_folder, const String &p_from, const String &p_to) const;
};

// Asked of every folder: a link may lead to where the copy grows, or back to where it came from.
bool TreeCopy::would_never_end(const String &p_source, const String &p_target) const {
	for (const String &earlier : sources) {
		if (disk.is_same(earlier, p_source)) {
			return true;
		}
	}
	return disk.lies_in(p_target, p_source);
}

// The engine answers OK when it has emptied a file by copying it onto itself, and when a short one found no room.
bool TreeCopy::copy_file(const Ref<DirAccess> &p_folder, const String &p_from, const String &p_to) const {
	if (!FileAccess::file_exists(p_from) || disk.is_same(p_from, p_to)) {
		return false;
	}
	const int64_t size = FileAccess::get_size(p_from);
	return p_folder->copy(p_from, p_to) == OK && FileAccess::get_size(p_to) >= size;
}

CopyOutcome TreeCopy::copy(const String &p_source, const String &p_target) {
	if (would_never_end(p_source, p_target)) {
		return { CopyOutcome::INTO_ITSELF };
	}
	// A file of that name is no error to the engine.
	if (DirAccess::make_dir_recursive_absolute(p_target) != OK || !DirAccess::dir_exists_absolute(p_target)) {
		return { CopyOutcome::CANNOT_MAKE, p_target };
	}
	const Ref<DirAccess> folder = DirAccess::open(p_source);
	if (folder.is_null() || game_is_quitting) {
		return { CopyOutcome::CANNOT_OPEN, p_source };
	}
	folder->set_include_hidden(true);
	for (const String &name : folder->get_files()) {
		if (game_is_quitting || !copy_file(folder, p_source.path_join(name), p_target.path_join(name))) {
			return { CopyOutcome::CANNOT_COPY, name };
		}
	}
	sources.push_back(p_source);
	for (const String &name : folder->get_directories()) {
		const CopyOutcome outcome = copy(p_source.path_join(name), p_target.path_join(name));
		if (outcome.code != CopyOutcome::COPIED) {
			return outcome;
		}
	}
	sources.remove_at(sources.size() - 1);
	return {};
}

// An exported game holds what was made of many of its files in place of them, and beside each a note that says where.
String first_note_in(const String &p_folder) {
	for (const String &name : DirAccess::get_files_at(p_folder)) {
		if (name.ends_with(".import") || name.ends_with(".remap")) {
			return name;
		}
	}
	for (const String &name : DirAccess::get_directories_at(p_folder)) {
		if (const String note = first_note_in(p_folder.path_join(name)); !note.is_empty()) {
			return note;
		}
	}
	return String();
}

// Not a std::thread, which can only throw when the system has none to give.
class Job {
public:
	bool is_abandoned = false;

	explicit Job(const CopyOrder &p_order) : order(p_order) {
		has_thread = pthread_create(&thread, nullptr, run, this) == 0;
		if (!has_thread) {
			end_with({ CopyOutcome::CANNOT_COPY, order.source });
		}
	}
	~Job() {
		if (has_thread) {
			pthread_join(thread, nullptr);
		}
	}

	// Null while it is at work.
	const CopyOutcome *get_outcome() const { return is_done ? &outcome : nullptr; }

private:
	const CopyOrder order;
	// The thread's own until it is done.
	CopyOutcome outcome;
	std::atomic<bool> is_done = false;
	pthread_t thread;
	bool has_thread;

	void end_with(const CopyOutcome &p_outcome) {
		outcome = p_outcome;
		is_done = true;
	}
	static void *run(void *p_job) {
		Job *job = static_cast<Job *>(p_job);
		job->end_with(copy_folder(job->order));
		return nullptr;
	}
};

// No thread may outlive the engine, or the library that its code lies in.
class Jobs : LastingBase {
public:
	std::map<int64_t, Job> by_number;
	int64_t started = 0;

	void forget_unwanted() {
		for (auto job = by_number.begin(); job != by_number.end();) {
			job = job->second.is_abandoned && job->second.get_outcome() ? by_number.erase(job) : std::next(job);
		}
	}

private:
	void release() override {
		game_is_quitting = true;
		by_number.clear();
		game_is_quitting = false;
	}
} jobs;

} // namespace

CopyOutcome godot::copy_folder(const CopyOrder &order) {
	if (order.source.is_empty() || order.target.is_empty()) {
		return { CopyOutcome::NEEDS_BOTH };
	}
	if (!DirAccess::dir_exists_absolute(order.source)) {
		return { CopyOutcome::NO_SOURCE, order.source };
	}
	if (place_on_disk(order.target).is_empty()) {
		return { CopyOutcome::CANNOT_MAKE, order.target };
	}
	if (order.only_if_new && (DirAccess::dir_exists_absolute(order.target) || FileAccess::file_exists(order.target))) {
		return { CopyOutcome::TARGET_TAKEN, order.target };
	}
	if (place_on_disk(order.source).is_empty()) {
		if (const String note = first_note_in(order.source); !note.is_empty()) {
			return { CopyOutcome::CANNOT_COPY, note };
		}
	}
	return TreeCopy().copy(order.source, order.target);
}

int64_t godot::start_copy_job(const CopyOrder &order) {
	jobs.forget_unwanted();
	jobs.by_number.try_emplace(++jobs.started, order);
	return jobs.started;
}

std::optional<CopyOutcome> godot::take_copy_outcome(int64_t job) {
	const auto found = jobs.by_number.find(job);
	if (found == jobs.by_number.end() || !found->second.get_outcome()) {
		return std::nullopt;
	}
	const CopyOutcome outcome = *found->second.get_outcome();
	jobs.by_number.erase(found);
	return outcome;
}

void godot::abandon_copy_job(int64_t job) {
	if (const auto found = jobs.by_number.find(job); found != jobs.by_number.end()) {
		found->second.is_abandoned = true;
	}
	jobs.forget_unwanted();
}
