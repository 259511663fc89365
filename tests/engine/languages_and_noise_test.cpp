/*
 * Holds the engine's answers on two points: how TranslationServer scores and normalizes locale
 * names, and how FastNoiseLite spreads its values.
 */
#include "support/test.hpp"

#include <godot_cpp/classes/fast_noise_lite.hpp>
#include <godot_cpp/classes/translation_server.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

TEST("Locales are spelt and compared as the engine does it") {
	TranslationServer *server = TranslationServer::get_singleton();
	for (const auto &[a, b, score] : { std::tuple("de", "de", 10), std::tuple("de_AT", "de", 5),
				 std::tuple("de_AT", "de_DE", 4), std::tuple("zh_TW", "zh_CN", 3), std::tuple("DE", "de", 0) }) {
		CHECK_EQ(server->compare_locales(a, b), score);
	}
	// A lower-case region is not recognised and drops off, so pt_br becomes pt, while an unknown
	// name is kept whole.
	for (const auto &[given, kept] :
			{ std::pair("pt-BR", "pt_BR"), std::pair("pt_br", "pt"), std::pair("German", "German") }) {
		server->set_locale(given);
		CHECK_EQ(server->get_locale(), String(kept));
	}
}

TEST("Noise is spread as the engine's is, so that a threshold covers as much") {
	Ref<FastNoiseLite> noise;
	noise.instantiate();
	noise->set_frequency(0.1);
	std::vector<float> heights;
	// Samples a 200 by 200 grid. The origin is checked before sorting; afterwards index 20000 is
	// the median and 36000 the ninetieth percentile.
	for (int i = 0; i < 40000; i++) {
		heights.push_back(std::abs(noise->get_noise_2d(i % 200, i / 200)));
	}
	CHECK_EQ(heights[0], 0.0f);
	std::sort(heights.begin(), heights.end());
	CHECK_EQ(vformat("%.2f %.1f %.1f", heights[20000], heights[36000], heights.back()), String("0.18 0.4 0.8"));
}
