#pragma once

#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/string.hpp>

#include <vector>

namespace test {

// Plays the editor that has started the game: the engine tells it what it would tell the real one.
class Editor {
public:
	struct Message {
		godot::String name;
		godot::Array data;
	};

	// The case begins anew, in an engine that is connected. So make it first.
	Editor();
	Editor(const Editor &) = delete;
	void operator=(const Editor &) = delete;
	~Editor();

	// It is heard within a frame.
	void tell(const godot::String &p_name, const godot::Array &p_data);

	// What came since it last forgot.
	const std::vector<Message> &heard();
	void forget();

private:
	int connection;
	std::vector<Message> messages;

	// Until the engine has said that.
	void hear_until(const godot::String &p_name);
};

} // namespace test
