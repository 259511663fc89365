/*
 * Sets the TranslationServer's locale, either to a picked language or to the next in a list
 * gathered from the project, and then stores the locale's code and name. For the next one,
 * languages() builds the list, closest_to finds where the present locale stands in it, and
 * language_after steps one further and wraps around. The storing comes after every choice, also
 * after a warning, and then tells the locale that stayed.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/classes/translation_server.hpp>

using namespace godot;

enum { NO_LANGUAGE, NO_TRANSLATIONS };

class TWSetLanguageAction : public ActionWithoutUpdates {
	TW_KIND(TWSetLanguageAction, TWMachineAction,
			"Set the language that the game's texts are shown in, or go to the next one that the project has translations for, as a Language button does.")

	TW_ENUM(Change, TO_THE_LANGUAGE, TO_THE_NEXT_ONE, NOTHING)

	Change change = TO_THE_LANGUAGE;
	StringName language = "en";
	StringName store_language_in;
	StringName store_name_in;

	String summary_default() const override {
		switch (change) {
			case NOTHING:
				return "Read the language";
			case TO_THE_NEXT_ONE:
				return "Next language";
			default:
				return vformat("Language: %s",
						language.is_empty() ? not_picked()
											: TranslationServer::get_singleton()->get_locale_name(language));
		}
	}

	TW_PLAIN_WARNING_OF(_warn_language, int32_t which,
			which == NO_LANGUAGE
					? "Set Language on {machine} has no language picked, so the language stays as it is. Pick one under Language."
					: "Set Language on {machine}: the project has no translations, so there is no next language to go to. Add them in Project Settings, under Localization.")

	TW_BOUND(static PackedStringArray, languages);
};

// de_AT stands where de does. -1 for a language that is like none of them.
static int64_t closest_to(const String &locale, const PackedStringArray &languages) {
	// The -1 matters to language_after, which adds 1 to it: a locale that is like none in the list
	// goes on to the first entry.
	int64_t closest = -1;
	int32_t best = 0;
	for (int64_t i = 0; i < languages.size(); i++) {
		const int32_t likeness = TranslationServer::get_singleton()->compare_locales(locale, languages[i]);
		// Strictly greater, so a likeness of 0 is no match, and of two languages that are equally
		// like the locale the earlier one wins.
		if (likeness > best) {
			best = likeness;
			closest = i;
		}
	}
	return closest;
}

// In the order of the project's list, which the game maker decides. The engine's own has none that can be relied on.
// The language that the texts themselves are written in needs no translation, and comes last.
PackedStringArray TWSetLanguageAction::languages() {
	PackedStringArray found;
	const auto add = [&](const String &locale) {
		// Several translation files can share a locale. It keeps the place where it was first
		// found, and a repeat would make the step to the next language land on the same one again.
		if (!found.has(locale)) {
			found.push_back(locale);
		}
	};
	ResourceLoader *loader = ResourceLoader::get_singleton();
	const PackedStringArray paths = ProjectSettings::get_singleton()->get_setting(
			"internationalization/locale/translations", PackedStringArray());
	for (const String &path : paths) {
		// A path whose file is gone is passed over without trying to load it. A resource that is
		// no Translation leaves the reference null and is passed over too.
		const Ref<Translation> translation = loader->exists(path) ? loader->load(path) : Ref<Resource>();
		if (translation.is_valid()) {
			add(translation->get_locale());
		}
	}
	// Adds locales that were loaded without being in the project's list, such as from a script.
	// They come after the listed ones.
	for (const String &locale : TranslationServer::get_singleton()->get_loaded_locales()) {
		add(locale);
	}
	const String written_in =
			ProjectSettings::get_singleton()->get_setting("internationalization/locale/fallback", "en");
	// Skipped while the list is empty, so that a project without translations gives an empty list
	// and set_language can warn of it. Skipped also when a found language is like the fallback:
	// with de in the list, a fallback of de_AT adds nothing.
	if (!found.is_empty() && closest_to(written_in, found) < 0) {
		add(written_in);
	}
	return found;
}

// Empty when there are none.
static String language_after(const String &locale) {
	const PackedStringArray languages = TWSetLanguageAction::languages();
	// With en, de and fr, de_AT is closest to index 1 and goes on to fr. From fr, (2 + 1) % 3 is
	// 0, which is en again. The empty check also keeps the division from being by zero.
	return languages.is_empty() ? String() : languages[(closest_to(locale, languages) + 1) % languages.size()];
}

static void set_language(Work<TWSetLanguageAction> &work) {
	TranslationServer *server = TranslationServer::get_singleton();
	const bool is_picked = work->change == TWSetLanguageAction::TO_THE_LANGUAGE;
	if (is_picked || work->change == TWSetLanguageAction::TO_THE_NEXT_ONE) {
		const String wanted = is_picked ? String(work->language) : language_after(server->get_locale());
		if (wanted.is_empty()) {
			TW_WARN(work, _warn_language, is_picked ? NO_LANGUAGE : NO_TRANSLATIONS);
		} else {
			server->set_locale(wanted);
		}
	}
	// Asked of the server and not taken from `wanted`, because the server can standardize the code
	// it is given.
	const String locale = server->get_locale();
	work.store(work->store_language_in, locale);
	if (!work->store_name_in.is_empty()) {
		work.store(work->store_name_in, server->get_locale_name(locale));
	}
}

static const NativeHelperEntry languages_entry("set_language_languages", helper_of<&TWSetLanguageAction::languages>);

TW_DESCRIBE(TWSetLanguageAction) {
	kind.does_once<set_language>();

	TW_SETTING(change,
			"Go to the language below, or to the project's next one. Nothing only reads the language into the variables.");
	TW_SETTING(language, "The language by its code, such as en or de_AT.")
			.shown_for<&self_type::change, TO_THE_LANGUAGE>();
	TW_SETTING(store_language_in,
			"Store the language's code afterwards in this variable, to save it. Empty stores nothing.");
	TW_SETTING(
			store_name_in, "Store the language's name afterwards in this variable, to show it. Empty stores nothing.");
}
