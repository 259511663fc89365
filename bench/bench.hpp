#pragma once

#include <chrono>
#include <cstddef>

// Measures what a game feels. Each benchmark runs in a process of its own, in an engine that has just been started
// with the extension loaded; build with -DCMAKE_BUILD_TYPE=Release.
namespace bench {

struct Case {
	const char *name;
	void (*body)();
	Case *next;

	Case(const char *p_name, void (*p_body)());
};

void report(const char *p_what, double p_value, const char *p_unit);

// Frames of a sixtieth of a second.
void play(int p_frames = 1);

size_t bytes_in_use();

template <typename F>
double seconds(F p_work) {
	const auto start = std::chrono::steady_clock::now();
	p_work();
	return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Of several rounds, so that a busy computer doesn't count.
template <typename F>
double best_seconds(F p_work, int p_rounds = 7) {
	double best = seconds(p_work);
	for (int i = 1; i < p_rounds; i++) {
		const double round = seconds(p_work);
		best = round < best ? round : best;
	}
	return best;
}

} // namespace bench

#define BENCH_JOIN2(m_a, m_b) m_a##m_b
#define BENCH_JOIN(m_a, m_b) BENCH_JOIN2(m_a, m_b)
#define BENCH(m_name)                                                                                                  \
	static void BENCH_JOIN(bench_body_, __LINE__)();                                                                   \
	static bench::Case BENCH_JOIN(bench_case_, __LINE__)(m_name, &BENCH_JOIN(bench_body_, __LINE__));                  \
	static void BENCH_JOIN(bench_body_, __LINE__)()
