#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/callable.hpp>

#include <functional>
#include <vector>

namespace godot {

class EngineDebugger : public Object {
	GDCLASS(EngineDebugger, Object)

public:
	// The editor's end of the line, played by whoever wants to.
	using Editor = std::function<void(const String &p_message, const Array &p_data)>;

private:
	static EngineDebugger *singleton;

	HashMap<StringName, Callable> captures;
	Editor editor;

protected:
	static void _bind_methods();

public:
	static EngineDebugger *get_singleton() { return singleton; }

	bool is_active() { return bool(editor); }
	void register_message_capture(const StringName &p_name, const Callable &p_callable);
	void unregister_message_capture(const StringName &p_name);
	bool has_capture(const StringName &p_name);
	void send_message(const String &p_message, const Array &p_data);

	// An empty function hangs up.
	void attach_editor(const Editor &p_editor) { editor = p_editor; }
	// A message from the editor, "capture:message". False when nobody took it.
	bool receive(const String &p_message, const Array &p_data);

	EngineDebugger();
	~EngineDebugger() override;
};

} // namespace godot
