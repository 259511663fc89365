/*
 * Speaks words through the computer's own voice by way of DisplayServer. speak fills in or reads
 * the words, turns away empty ones, checks that speech is supported and passes the rest on with
 * volume, pitch and rate held to their ranges. When the state is to wait, it starts a count in the
 * action's memory, and wait_for_silence then watches on each update until the voice has fallen
 * quiet or has failed to begin.
 */
#include "base/cache.hpp"
#include "kind/kind.hpp"

#include <godot_cpp/classes/display_server.hpp>

using namespace godot;

enum { NO_WORDS, NO_VOICE };

// Shared by all actions of this kind, because a missing voice concerns the computer and not one
// machine. The two bound methods read and set it, so clearing it lets the warning be given again.
static bool no_voice_was_told = false;

class TWTextToSpeechAction : public ActionThatEnds {
	TW_KIND(TWTextToSpeechAction, TWMachineAction,
			"Say words out loud in the computer's own voice. Think of a co-driver calling the corners, a narrator, a guide telling the player where to go, or a menu read out for somebody who cannot see it well. No recording is needed. The words can hold variables, so it can say a score or a name. The voice is the one the computer speaks with, so it sounds different on a Mac and on Windows, and it does not go through the game's sound buses. Set how loud it is here. A computer with no voice installed stays silent, and a warning explains why.")

	String text = "Hello";
	StringName text_variable;
	String language = "en";
	double volume = 80;
	double rate = 1;
	double pitch = 1;
	bool interrupt = true;
	bool wait_until_said = false;

	struct Memory {
		// None when nothing is said.
		std::optional<double> seconds_waited;
		// Set once the voice is heard, so that the next silence counts as the end and not as a
		// slow start.
		bool has_begun = false;
	};

	String summary_default() const override {
		return text_variable.is_empty() ? vformat("Say \"%s\"", text.strip_edges().replace("\n", " "))
										: vformat("Say [%s]", text_variable);
	}
	bool finishes_as_it_starts_default() const override { return !wait_until_said; }

	TW_BOUND(static bool, said_there_is_no_voice) { return no_voice_was_told; }
	TW_BOUND(static void, set_said_there_is_no_voice, bool said) { no_voice_was_told = said; }

	TW_WARNING(_warn_say, TWMachineBase *m, int32_t index, int32_t which, const String &words) {
		static constexpr Warning warnings[] = {
			"Text To Speech on {machine} has no words to say. Write them under Text.",
			{ "Text To Speech on {machine}: this computer has no voice to speak with, so \"{words}\" is not heard, and nothing it is given will be.",
					Told::EVERY_TIME },
		};
		report_warning(warnings, which, m, index, { { "words", words } });
	}
};

// Empty is the computer's own. Listing them is slow on some.
static String voice_for(const String &language) {
	// Being static, the cache serves all the actions, so a language looked up by one needn't be
	// listed again for the next.
	static Cache<String, String> voices_by_language;
	return voices_by_language.get(language, [](const String &code) {
		const PackedStringArray voices = DisplayServer::get_singleton()->tts_get_voices_for_language(code);
		return voices.is_empty() ? String() : voices[0];
	});
}

// What is no number is the least.
static double within(double value, double least, double most) {
	// NaN fails the test and so becomes the least, where CLAMP would let it through. Between 0.1
	// and 10, a rate of 12 becomes 10, NaN becomes 0.1 and 1.5 is kept.
	return value > least ? MIN(value, most) : least;
}

static void speak(Work<TWTextToSpeechAction> &work) {
	// Only typed text goes through fill_in, so braces in words read from a variable are not taken
	// for names.
	const bool is_typed = is_empty(work->text_variable);
	const String words =
			is_typed ? fill_in(work->text, work.machine, work.target()) : text_of(work.variable(work->text_variable));
	if (words.strip_edges().is_empty()) {
		// Typed text that comes out empty is warned about. A variable may well be empty in the
		// course of play, so that case finishes quietly.
		return is_typed ? TW_GIVE_UP(work, _warn_say, NO_WORDS, words) : work.finish();
	}
	DisplayServer *display = DisplayServer::get_singleton();
	if (!display->has_feature(DisplayServer::FEATURE_TEXT_TO_SPEECH)) {
		// The exchange sets the flag and gives back its old value: false the first time, which
		// brings the warning, and true from then on, which only finishes.
		return std::exchange(no_voice_was_told, true) ? work.finish() : TW_GIVE_UP(work, _warn_say, NO_VOICE, words);
	}
	// tts_speak takes pitch before rate, and both are plain numbers, so a swap would compile
	// unnoticed. The 0 is the utterance id, which isn't needed to tell one speech from another, as
	// the wait only asks whether anything is being said.
	display->tts_speak(words, voice_for(work->language), int32_t(to_whole(within(work->volume, 0, 100))),
			within(work->pitch, 0, 2), within(work->rate, 0.1, 10), 0, work->interrupt);
	if (!work->wait_until_said) {
		return work.finish();
	}
	// Having a value, even 0, is what makes wait_for_silence start counting. Where nothing was
	// said or no wait was asked for, it stays without one and updates pass by.
	work.own().seconds_waited = 0;
}

// A voice takes a moment to begin, and may never do so.
static void wait_for_silence(Work<TWTextToSpeechAction> &work, double delta) {
	constexpr double seconds_to_begin = 1;
	auto &[waited, has_begun] = work.own();
	if (!waited) {
		return;
	}
	*waited += delta;
	// This asks about the voice as a whole, so with interrupt off the wait also covers words
	// queued earlier, by this action or another.
	if (DisplayServer::get_singleton()->tts_is_speaking()) {
		has_begun = true;
	} else if (*waited > seconds_to_begin || has_begun) {
		// Silence before the voice is first heard is borne for one second. Once it has been heard,
		// the first silent update ends the wait, so words that take 0.4 s don't hold the state for
		// the full second.
		waited.reset();
		work.finish();
	}
}

TW_DESCRIBE(TWTextToSpeechAction) {
	kind.script("say");
	kind.enter<speak>();
	kind.update<wait_for_silence>();

	TW_SETTING(text, "The words to say. Write {name} anywhere to drop a variable's value in.")
			.hint(PROPERTY_HINT_MULTILINE_TEXT);
	TW_SETTING(text_variable, "Read the words from this variable instead, ignoring the box above.");
	TW_SETTING(language,
			"The language of the voice, as two letters, such as en for English, fr for French or de for German. The first voice the computer has for it is used, or its own voice when it has none for that language.");
	TW_SETTING(volume, "How loud, from 0 for silent to 100 for as loud as the voice goes.")
			.range("0,100,1,hide_slider");
	TW_SETTING(rate, "How fast the words come. 1 is normal, 1.5 is brisk, and 0.7 is slow and clear.")
			.range("0.1,10,0.01,hide_slider");
	TW_SETTING(pitch, "How high the voice is. 1 is its own, less is deeper, and more is higher.")
			.range("0,2,0.01,hide_slider");
	TW_SETTING(interrupt,
			"Stop whatever is still being said first, so the new words are heard straight away. Off, they wait their turn.");
	TW_SETTING(wait_until_said,
			"Hold the state until the words have all been said, as a narrator does before the story goes on. Off, the state carries on while they are spoken.");
}
