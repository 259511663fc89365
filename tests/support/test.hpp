#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <string>
#include <vector>

// A test is a function with a sentence for a name. Each runs in a process of its own, in an engine that
// has just been started with the extension loaded.
namespace test {

struct Case {
	const char *name;
	const char *file;
	void (*body)();
	Case *next;

	Case(const char *p_name, const char *p_file, void (*p_body)());
};

void fail(const char *p_file, int p_line, const godot::String &p_what);

// Lets the game go on for so many frames of a sixtieth of a second.
void play(int p_frames = 1);
// The same in frames of another length, in the game's own time: physics frames, too, are as long.
void play(int p_frames, double p_delta);

// From now on the engine's clock goes on by a sixtieth of a second with each frame, however long that takes.
void follow_frames();

// Ends this engine, and begins the case from its first line in one that is started with these words as well. What was
// set in the environment stays, so that the case knows.
[[noreturn]] void begin_anew(const std::vector<std::string> &p_words = {});

// Begins the case anew in a copy of the game that lacks these files: some of the add-on's scripts, say. The copy lies
// in the case's own folder, and is where the engine works from then on.
void begin_without(const std::vector<std::string> &p_files);

template <typename A, typename B>
void check_equal(const A &p_is, const B &p_wanted, const char *p_text, const char *p_file, int p_line) {
	if (!(p_is == p_wanted)) {
		fail(p_file, p_line,
				godot::vformat("%s is %s, not %s", p_text, godot::Variant(p_is).stringify(),
						godot::Variant(p_wanted).stringify()));
	}
}

} // namespace test

#define TEST_JOIN2(m_a, m_b) m_a##m_b
#define TEST_JOIN(m_a, m_b) TEST_JOIN2(m_a, m_b)

#define TEST(m_name)                                                                                                   \
	static void TEST_JOIN(test_body_, __LINE__)();                                                                     \
	static test::Case TEST_JOIN(test_case_, __LINE__)(m_name, __FILE__, &TEST_JOIN(test_body_, __LINE__));             \
	static void TEST_JOIN(test_body_, __LINE__)()

// A failed check is told and the test goes on; REQUIRE leaves the function.
#define CHECK(m_condition)                                                                                             \
	do {                                                                                                               \
		if (!(m_condition)) {                                                                                          \
			test::fail(__FILE__, __LINE__, "not so: " #m_condition);                                                   \
		}                                                                                                              \
	} while (false)
#define CHECK_EQ(m_is, m_wanted) test::check_equal((m_is), (m_wanted), #m_is, __FILE__, __LINE__)
#define REQUIRE(m_condition)                                                                                           \
	do {                                                                                                               \
		if (!(m_condition)) {                                                                                          \
			test::fail(__FILE__, __LINE__, "not so: " #m_condition);                                                   \
			return;                                                                                                    \
		}                                                                                                              \
	} while (false)
