#pragma once

#include "lasting.hpp"

#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <mutex>

namespace godot {

// Designs are also loaded on worker threads. Making one answer may need another, so all share this lock.
inline std::recursive_mutex per_kind_mutex;

// An answer that is the same for all objects of a kind, worked out when it is first asked for. A kind is a script or
// the name of a class. A script that is edited keeps its first answer.
template <typename T>
class PerKind : LastingBase {
public:
	// The answer stays where it is.
	template <typename F>
	const T &get(const Variant &kind, F make) {
		std::lock_guard<std::recursive_mutex> lock(per_kind_mutex);
		return kind.get_type() == Variant::OBJECT ? find_or_make(of_scripts, uint64_t(ObjectID(kind)), make)
												  : find_or_make(of_classes, StringName(kind), make);
	}

	// For an answer that it was too early for.
	void forget(const Variant &class_name) {
		std::lock_guard<std::recursive_mutex> lock(per_kind_mutex);
		of_classes.erase(class_name);
	}

private:
	HashMap<uint64_t, T> of_scripts;
	HashMap<StringName, T> of_classes;

	template <typename Key, typename F>
	static const T &find_or_make(HashMap<Key, T> &answers, const Key &key, F make) {
		if (const T *known = answers.getptr(key)) {
			return *known;
		}
		const T made = make();
		T &answer = answers[key];
		answer = made;
		return answer;
	}

	void release() override {
		of_scripts.clear();
		of_classes.clear();
	}
};

} // namespace godot
