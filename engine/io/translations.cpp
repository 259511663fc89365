/*
 * Picks the text to show for a message from the added translations, by how well the locale of each
 * agrees with the current one. Locale strings are parsed into language, script and country, and
 * both locale setters store the normalised spelling, so "pt-BR" and "pt_BR" end up the same.
 * translate() scores the translations with compare_locales() and keeps the best one that has the
 * message. load_project_translations() fills the list from the project settings, which must be set
 * up before it runs.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/translation_server.hpp>

#include <map>

namespace godot {

namespace {

// "zh_Hant_TW". What isn't spelt as a script or a country is dropped: "pt_br" is "pt".
struct Locale {
	String language;
	String script;
	String country;

	explicit Locale(const String &p_text) {
		const PackedStringArray parts = p_text.replace("-", "_").split("_");
		language = parts[0];
		// Parts are told apart by length and case, not by position. A later part of the same kind
		// replaces an earlier one.
		for (int64_t i = 1; i < parts.size(); i++) {
			const String part = parts[i];
			if (part.length() == 4 && part == part.capitalize()) {
				script = part;
			} else if (part.length() == 2 && part == part.to_upper()) {
				country = part;
			}
		}
	}

	// A missing part leaves two spaces in a row, and split() drops the empty piece between them:
	// "pt", "" and "BR" give "pt_BR".
	String text() const { return String("_").join(vformat("%s %s %s", language, script, country).split(" ", false)); }

	// Chinese without a script gets one from its country, so "zh_TW" agrees with "zh_Hant" and not
	// with "zh_CN". For other languages a missing script stays empty and counts neither for nor
	// against.
	String script_in_use() const {
		if (!script.is_empty() || language != "zh") {
			return script;
		}
		return country == "TW" || country == "HK" || country == "MO" ? "Hant" : "Hans";
	}
};

int agreement(const String &p_one, const String &p_other) {
	return p_one.is_empty() || p_other.is_empty() ? 0 : p_one == p_other ? 1 : -1;
}

// Of the languages that games are mostly made in. Others go by their code.
String name_of(const String &p_code) {
	// Case keeps languages and countries apart in one table: "de" is German, "DE" is Germany.
	static const std::map<std::string, const char *> NAMES = { { "ar", "Arabic" }, { "de", "German" },
		{ "en", "English" }, { "es", "Spanish" }, { "fr", "French" }, { "it", "Italian" }, { "ja", "Japanese" },
		{ "ko", "Korean" }, { "nl", "Dutch" }, { "pl", "Polish" }, { "pt", "Portuguese" }, { "ru", "Russian" },
		{ "tr", "Turkish" }, { "zh", "Chinese" }, { "AT", "Austria" }, { "BR", "Brazil" }, { "CA", "Canada" },
		{ "DE", "Germany" }, { "FR", "France" }, { "MX", "Mexico" } };
	const auto found = NAMES.find(p_code.utf8().get_data());
	return found == NAMES.end() ? p_code : String(found->second);
}

} // namespace

void Translation::set_locale(const String &p_locale) {
	locale = Locale(p_locale).text();
}

void Translation::_bind_methods() {
	Binder<Translation> bind;
	bind.field("messages", "_set_messages", "_get_messages", &Translation::messages);
	bind.property("locale", &Translation::set_locale, &Translation::get_locale);
}

TranslationServer *TranslationServer::singleton = nullptr;

void TranslationServer::set_locale(const String &p_locale) {
	ERR_FAIL_COND_MSG(p_locale.is_empty(), "Locale cannot be an empty string.");
	locale = Locale(p_locale).text();
}

// Gives 0 for different languages, 10 for the same normalised text and otherwise 3 to 7. "zh_TW"
// against "zh_Hant" is 5 + 1 + 0 = 6; "pt_BR" against "pt_PT" is 5 + 0 - 1 = 4.
int32_t TranslationServer::compare_locales(const String &p_locale_a, const String &p_locale_b) const {
	const Locale a(p_locale_a);
	const Locale b(p_locale_b);
	if (a.language != b.language) {
		return 0;
	}
	return a.text() == b.text() ? 10
								: 5 + agreement(a.script_in_use(), b.script_in_use()) + agreement(a.country, b.country);
}

// The script is left out: "zh_Hant_TW" gives "Chinese, TW", as TW has no entry in the table.
String TranslationServer::get_locale_name(const String &p_locale) const {
	const Locale named(p_locale);
	return named.country.is_empty() ? name_of(named.language)
									: vformat("%s, %s", name_of(named.language), name_of(named.country));
}

StringName TranslationServer::translate(const StringName &p_message) const {
	StringName found = p_message;
	int32_t best = 0;
	for (const Ref<Translation> &translation : translations) {
		const int32_t likeness = compare_locales(locale, translation->get_locale());
		// Only a translation that would beat the best so far is asked, so another language, at 0,
		// never is, and the first added wins a tie. An empty answer leaves best alone, so a less
		// similar translation can still supply the message.
		const StringName message = likeness > best ? translation->get_message(p_message) : StringName();
		if (!message.is_empty()) {
			found = message;
			best = likeness;
		}
	}
	return found;
}

void TranslationServer::add_translation(const Ref<Translation> &p_translation) {
	// The loops over translations dereference each entry without a check, so null must not get in.
	ERR_FAIL_COND(p_translation.is_null());
	translations.push_back(p_translation);
}

PackedStringArray TranslationServer::get_loaded_locales() const {
	PackedStringArray locales;
	for (const Ref<Translation> &translation : translations) {
		if (!locales.has(translation->get_locale())) {
			locales.push_back(translation->get_locale());
		}
	}
	return locales;
}

void TranslationServer::load_project_translations() {
	const PackedStringArray paths =
			ProjectSettings::get_singleton()->get_setting("internationalization/locale/translations");
	for (const String &path : paths) {
		// A file that can't be loaded gives a null reference; add_translation() reports it and the
		// loop goes on.
		add_translation(ResourceLoader::get_singleton()->load(path));
	}
}

void TranslationServer::_bind_methods() {
	Binder<TranslationServer> bind;
	bind.method(D_METHOD("set_locale", "locale"), &TranslationServer::set_locale);
	bind.method(D_METHOD("get_locale"), &TranslationServer::get_locale);
	bind.method(D_METHOD("compare_locales", "locale_a", "locale_b"), &TranslationServer::compare_locales);
	bind.method(D_METHOD("get_locale_name", "locale"), &TranslationServer::get_locale_name);
	bind.method(D_METHOD("translate", "message"), &TranslationServer::translate);
	bind.method(D_METHOD("add_translation", "translation"), &TranslationServer::add_translation);
	bind.method(D_METHOD("get_loaded_locales"), &TranslationServer::get_loaded_locales);
}

} // namespace godot
