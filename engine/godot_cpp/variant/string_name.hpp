#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

// A name kept once for the whole process: copies only count, and two names are equal when their pointers are. Names
// outlive the engine's end, so those kept in statics stay good for its next start.
class StringName {
	struct Data {
		std::atomic<uint32_t> holders;
		uint32_t hash;
		Data *next;
		String text;
	};
	friend class NameTable;
	friend class String;
	[[no_unique_address]] MadeByEngine made_by_engine;
	Data *data = nullptr;

	static Data *find_or_add(const String &p_name);
	static Data *find_or_add(const char *p_latin1);
	static void forget(Data *p_data);

	void hold() {
		if (data) {
			data->holders.fetch_add(1, std::memory_order_relaxed);
		}
	}
	void release() {
		if (!data) {
			return;
		}
		// The last holder takes the name out of the table, so it must ask there.
		uint32_t holders = data->holders.load(std::memory_order_relaxed);
		while (holders > 1) {
			if (data->holders.compare_exchange_weak(holders, holders - 1, std::memory_order_release)) {
				return;
			}
		}
		forget(data);
	}

public:
	StringName() = default;
	StringName(const StringName &p_other) : data(p_other.data) { hold(); }
	StringName(StringName &&p_other) noexcept : data(p_other.data) { p_other.data = nullptr; }
	StringName(const String &p_name) : data(find_or_add(p_name)) {}
	StringName(const char *p_name, bool p_static = false) : data(find_or_add(p_name)) {}
	~StringName() { release(); }

	StringName &operator=(const StringName &p_other) {
		StringName copy(p_other);
		std::swap(data, copy.data);
		return *this;
	}
	StringName &operator=(StringName &&p_other) noexcept {
		std::swap(data, p_other.data);
		return *this;
	}

	bool is_empty() const { return data == nullptr; }
	// Of the text: the same as the equal String's.
	uint32_t hash() const { return data ? data->hash : 5381; }
	// As the C interface takes it. What lies there is the same pointer for equal names.
	const void *_native_ptr() const { return &data; }

	bool operator==(const StringName &p_name) const { return data == p_name.data; }
	bool operator!=(const StringName &p_name) const { return data != p_name.data; }
	bool operator==(const String &p_name) const;
	bool operator!=(const String &p_name) const { return !(*this == p_name); }
	// A steady order, but not the alphabet's.
	bool operator<(const StringName &p_name) const { return data < p_name.data; }
	bool operator<=(const StringName &p_name) const { return data <= p_name.data; }
	bool operator>(const StringName &p_name) const { return data > p_name.data; }
	bool operator>=(const StringName &p_name) const { return data >= p_name.data; }
	String operator+(const String &p_str) const { return String(*this) + p_str; }
	String operator%(const Variant &p_values) const;

	int64_t length() const { return data ? data->text.length() : 0; }
	bool begins_with(const String &p_text) const { return String(*this).begins_with(p_text); }
	bool ends_with(const String &p_text) const { return String(*this).ends_with(p_text); }
	bool contains(const String &p_what) const { return String(*this).contains(p_what); }
	int64_t find(const String &p_what, int64_t p_from = 0) const { return String(*this).find(p_what, p_from); }
	String substr(int64_t p_from, int64_t p_len = -1) const { return String(*this).substr(p_from, p_len); }
	String trim_prefix(const String &p_prefix) const { return String(*this).trim_prefix(p_prefix); }
	String trim_suffix(const String &p_suffix) const { return String(*this).trim_suffix(p_suffix); }
	String replace(const String &p_what, const String &p_forwhat) const {
		return String(*this).replace(p_what, p_forwhat);
	}
	String capitalize() const { return String(*this).capitalize(); }
	String to_lower() const { return String(*this).to_lower(); }

	ENGINE_ONLY
	const void *data_unique_pointer() const { return data; }
	CharString utf8() const { return String(*this).utf8(); }
	bool operator==(const char *p_name) const;
	bool operator!=(const char *p_name) const { return !(*this == p_name); }
	String operator+(const char *p_str) const { return String(*this) + p_str; }
};

#ifdef ENGINE_INSIDES
inline bool operator==(const char *p_name, const StringName &p_string_name) {
	return p_string_name == p_name;
}
inline bool operator!=(const char *p_name, const StringName &p_string_name) {
	return p_string_name != p_name;
}
#else
bool operator==(const char *p_name, const StringName &p_string_name) = delete;
bool operator!=(const char *p_name, const StringName &p_string_name) = delete;
#endif

} // namespace godot

// A literal as a name that is looked up once.
#define SNAME(m_arg)                                                                                                   \
	([]() -> const ::godot::StringName & {                                                                             \
		static const ::godot::StringName name(m_arg, true);                                                            \
		return name;                                                                                                   \
	})()
