#pragma once

#include "base/lasting.hpp"

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/classes/reg_ex_match.hpp>

namespace godot {

// A regular expression that is compiled when it is first needed.
//     static Pattern digits("\\d+");
class Pattern : LastingBase {
public:
	explicit Pattern(const char *p_text) : text(p_text) {}

	const RegEx *operator->() {
		if (compiled.is_null()) {
			compiled = RegEx::create_from_string(text);
		}
		return compiled.ptr();
	}

	// With what the function makes of each match in its place. What is put in isn't searched again.
	template <typename F>
	String replace_each(const String &p_subject, F p_replacement) {
		const TypedArray<RegExMatch> matches = (*this)->search_all(p_subject);
		String result;
		int32_t done = 0;
		for (int64_t i = 0; i < matches.size(); i++) {
			const Ref<RegExMatch> match = matches[i];
			result += p_subject.substr(done, match->get_start() - done);
			result += p_replacement(*match.ptr());
			done = match->get_end();
		}
		result += p_subject.substr(done);
		return result;
	}

private:
	const char *text;
	Ref<RegEx> compiled;

	void release() override { compiled.unref(); }
};

} // namespace godot
