#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/translation.hpp>

#include <vector>

namespace godot {

// Knows which languages there are and which one is spoken. Nothing is drawn here, so only who asks gets a translation.
class TranslationServer : public Object {
	GDCLASS(TranslationServer, Object)

	static TranslationServer *singleton;

	String locale = "en";
	std::vector<Ref<Translation>> translations;

protected:
	static void _bind_methods();

public:
	static TranslationServer *get_singleton() { return singleton; }

	void set_locale(const String &p_locale);
	String get_locale() const { return locale; }
	int32_t compare_locales(const String &p_locale_a, const String &p_locale_b) const;
	String get_locale_name(const String &p_locale) const;
	StringName translate(const StringName &p_message) const;
	void add_translation(const Ref<Translation> &p_translation);
	PackedStringArray get_loaded_locales() const;

	// For the engine's start.
	void load_project_translations();

	TranslationServer() { singleton = this; }
	~TranslationServer() override { singleton = nullptr; }
};

} // namespace godot
