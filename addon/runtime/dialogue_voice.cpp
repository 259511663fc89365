/*
 * Reads a speaker's words aloud with the system's text to speech, and does nothing where there is
 * none.
 */
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file(
		"res://addons/tarnwick/runtime/dialogue_voice.gd", "TWDialogueVoice", [](ScriptBuilder &script) {
			script.extends("Resource")
					.exported(PropertyInfo(Variant::STRING, "speaker"), String())
					.exported(PropertyInfo(Variant::STRING, "voice"), String());

			script.method(D_METHOD("speak", "words"), [](Resource *self, const String &words) {
				DisplayServer *display = DisplayServer::get_singleton();
				if (display->has_feature(DisplayServer::FEATURE_TEXT_TO_SPEECH)) {
					// New words would otherwise wait in line until the earlier ones were spoken to
					// the end.
					display->tts_stop();
					display->tts_speak(words, self->get("voice"));
				}
			});
		});
