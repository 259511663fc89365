/*
 * Keeps one shared entry per distinct text in a hash table, so that names can be compared by
 * pointer. StringName looks its text up here and gets an entry with one more holder, or a new one.
 * The last holder comes back through forget, which unlinks and deletes the entry. Empty text has
 * no entry and is a null pointer throughout.
 */
#include <godot_cpp/variant/string_name.hpp>

#include <mutex>

namespace godot {

class NameTable {
	// LOCKS must divide BUCKETS: then all hashes of one bucket share a lock, and its chain is
	// never changed under two different ones.
	static constexpr uint32_t BUCKETS = 1 << 14;
	static constexpr uint32_t LOCKS = 64;

	std::mutex locks[LOCKS];
	StringName::Data *buckets[BUCKETS] = {};

public:
	// Never deleted: names in statics go after everything else.
	static NameTable &get() {
		static NameTable *table = new NameTable;
		return *table;
	}

	template <typename Text>
	StringName::Data *find_or_add(const Text &p_text, uint32_t p_hash) {
		const std::lock_guard<std::mutex> lock(locks[p_hash % LOCKS]);
		StringName::Data *&first = buckets[p_hash % BUCKETS];
		for (StringName::Data *name = first; name; name = name->next) {
			if (name->hash == p_hash && name->text == p_text) {
				name->holders.fetch_add(1, std::memory_order_relaxed);
				return name;
			}
		}
		return first = new StringName::Data{ 1, p_hash, first, String(p_text) };
	}

	void forget(StringName::Data *p_name) {
		// The last count is dropped under the lock that find_or_add holds while it searches, so
		// nobody can pick up an entry that is about to be deleted.
		const uint32_t hash = p_name->hash;
		const std::lock_guard<std::mutex> lock(locks[hash % LOCKS]);
		// Somebody may have found it meanwhile.
		if (p_name->holders.fetch_sub(1, std::memory_order_acq_rel) != 1) {
			return;
		}
		StringName::Data **link = &buckets[hash % BUCKETS];
		while (*link != p_name) {
			link = &(*link)->next;
		}
		*link = p_name->next;
		delete p_name;
	}
};

StringName::Data *StringName::find_or_add(const String &p_name) {
	return p_name.is_empty() ? nullptr : NameTable::get().find_or_add(p_name, p_name.hash());
}
StringName::Data *StringName::find_or_add(const char *p_latin1) {
	// This hash must equal that of the same text as a String, or one name would get two entries.
	return !p_latin1 || !*p_latin1 ? nullptr : NameTable::get().find_or_add(p_latin1, String::hash(p_latin1));
}
void StringName::forget(Data *p_data) {
	NameTable::get().forget(p_data);
}

bool StringName::operator==(const String &p_name) const {
	return data ? data->text == p_name : p_name.is_empty();
}
bool StringName::operator==(const char *p_name) const {
	return data ? data->text == p_name : !p_name || !*p_name;
}

String::String(const StringName &p_from) : String(p_from.data ? p_from.data->text : String()) {}

} // namespace godot
