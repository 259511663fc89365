/*
 * Carries messages between the game and the editor's debugger. Outgoing ones go through
 * send_message() to the editor callback, while receive() hands incoming ones to the capture
 * registered under their prefix.
 */
#include <godot_cpp/classes/engine_debugger.hpp>

namespace godot {

EngineDebugger *EngineDebugger::singleton = nullptr;

EngineDebugger::EngineDebugger() {
	singleton = this;
}

EngineDebugger::~EngineDebugger() {
	singleton = nullptr;
}

void EngineDebugger::register_message_capture(const StringName &p_name, const Callable &p_callable) {
	// One capture per name; a second one is refused and the first stays.
	ERR_FAIL_COND_MSG(captures.has(p_name), vformat("Capture already registered: '%s'.", p_name));
	captures.insert(p_name, p_callable);
}

void EngineDebugger::unregister_message_capture(const StringName &p_name) {
	ERR_FAIL_COND_MSG(!captures.has(p_name), vformat("Capture not registered: '%s'.", p_name));
	captures.erase(p_name);
}

bool EngineDebugger::has_capture(const StringName &p_name) {
	return captures.has(p_name);
}

void EngineDebugger::send_message(const String &p_message, const Array &p_data) {
	// Checked first because the next line calls the editor callback, which is of use only with an
	// active debugger.
	ERR_FAIL_COND_MSG(!is_active(), "Can't send message. No active debugger");
	editor(p_message, p_data);
}

bool EngineDebugger::receive(const String &p_message, const Array &p_data) {
	// The part before the first colon chooses the capture and the rest is passed on:
	// "physics:pause" calls the capture "physics" with "pause". Without a colon find() gives -1,
	// substr() then takes the whole text, and "ping" calls the capture "ping" with "ping".
	const int64_t colon = p_message.find(":");
	const Callable *capture = captures.getptr(p_message.substr(0, colon));
	if (!capture) {
		return false;
	}
	// A copy, because the capture may unregister itself while it runs, which would leave the
	// pointer into the table dangling.
	const Callable callable = *capture;
	// The result tells whether the capture took the message; one that returns nothing counts as
	// false, the same as having no capture.
	return callable.call(colon < 0 ? p_message : p_message.substr(colon + 1), p_data).booleanize();
}

void EngineDebugger::_bind_methods() {
	ClassDB::bind_method(D_METHOD("is_active"), &EngineDebugger::is_active);
	ClassDB::bind_method(
			D_METHOD("register_message_capture", "name", "callable"), &EngineDebugger::register_message_capture);
	ClassDB::bind_method(D_METHOD("unregister_message_capture", "name"), &EngineDebugger::unregister_message_capture);
	ClassDB::bind_method(D_METHOD("has_capture", "name"), &EngineDebugger::has_capture);
	ClassDB::bind_method(D_METHOD("send_message", "message", "data"), &EngineDebugger::send_message);
}

} // namespace godot
