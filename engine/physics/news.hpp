#pragma once

namespace godot::physics {

// True while nodes hear of the last step. The engine's physics refuses some changes for so long.
bool is_telling_news();

constexpr const char *NOT_WHILE_TELLING = "Can't change this state while flushing queries. Use call_deferred() or "
										  "set_deferred() to change monitoring state instead.";

} // namespace godot::physics
