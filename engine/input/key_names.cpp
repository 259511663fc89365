/*
 * Turns key codes into readable names and back. Both directions try the table first, then the
 * numbered function and keypad keys, then single characters. The formats of the numbered names are
 * written only in key_name, which key_named calls to compare against.
 */
#include "key_names.hpp"

#include <godot_cpp/variant/variant.hpp>

#include <utility>

namespace godot {

// Names are compared exactly, so "escape" doesn't find KEY_ESCAPE.
static const struct {
	Key key;
	const char *name;
} names[] = {
	{ KEY_ESCAPE, "Escape" },
	{ KEY_TAB, "Tab" },
	{ KEY_BACKTAB, "Backtab" },
	{ KEY_BACKSPACE, "Backspace" },
	{ KEY_ENTER, "Enter" },
	{ KEY_KP_ENTER, "Kp Enter" },
	{ KEY_INSERT, "Insert" },
	{ KEY_DELETE, "Delete" },
	{ KEY_PAUSE, "Pause" },
	{ KEY_PRINT, "Print" },
	{ KEY_HOME, "Home" },
	{ KEY_END, "End" },
	{ KEY_LEFT, "Left" },
	{ KEY_UP, "Up" },
	{ KEY_RIGHT, "Right" },
	{ KEY_DOWN, "Down" },
	{ KEY_PAGEUP, "PageUp" },
	{ KEY_PAGEDOWN, "PageDown" },
	{ KEY_SHIFT, "Shift" },
	{ KEY_CTRL, "Ctrl" },
	{ KEY_META, "Meta" },
	{ KEY_ALT, "Alt" },
	{ KEY_CAPSLOCK, "CapsLock" },
	{ KEY_NUMLOCK, "NumLock" },
	{ KEY_SCROLLLOCK, "ScrollLock" },
	{ KEY_KP_MULTIPLY, "Kp Multiply" },
	{ KEY_KP_DIVIDE, "Kp Divide" },
	{ KEY_KP_SUBTRACT, "Kp Subtract" },
	{ KEY_KP_PERIOD, "Kp Period" },
	{ KEY_KP_ADD, "Kp Add" },
	{ KEY_MENU, "Menu" },
	{ KEY_SPACE, "Space" },
	{ KEY_APOSTROPHE, "Apostrophe" },
	{ KEY_COMMA, "Comma" },
	{ KEY_MINUS, "Minus" },
	{ KEY_PERIOD, "Period" },
	{ KEY_SLASH, "Slash" },
	{ KEY_SEMICOLON, "Semicolon" },
	{ KEY_EQUAL, "Equal" },
	{ KEY_BRACKETLEFT, "BracketLeft" },
	{ KEY_BACKSLASH, "BackSlash" },
	{ KEY_BRACKETRIGHT, "BracketRight" },
	{ KEY_QUOTELEFT, "QuoteLeft" },
};

String key_name(Key p_key) {
	for (const auto &known : names) {
		if (known.key == p_key) {
			return known.name;
		}
	}
	if (p_key >= KEY_F1 && p_key <= KEY_F35) {
		// The fifth function key is KEY_F1 + 4, and 4 + 1 gives "F5".
		return vformat("F%d", p_key - KEY_F1 + 1);
	}
	if (p_key >= KEY_KP_0 && p_key <= KEY_KP_9) {
		return vformat("Kp %d", p_key - KEY_KP_0);
	}
	// Codes between KEY_SPACE and KEY_SPECIAL are taken as the character itself, so KEY_A gives
	// "A". What is left has no name and gives an empty string.
	return p_key > KEY_SPACE && p_key < KEY_SPECIAL ? String::chr(p_key) : String();
}

Key key_named(const String &p_name) {
	for (const auto &known : names) {
		if (p_name == known.name) {
			return known.key;
		}
	}
	static const std::pair<int, int> numbered[] = { { KEY_F1, KEY_F35 }, { KEY_KP_0, KEY_KP_9 } };
	for (const std::pair<int, int> &keys : numbered) {
		for (int key = keys.first; key <= keys.second; key++) {
			if (p_name == key_name(Key(key))) {
				return Key(key);
			}
		}
	}
	// Letter keys have the code of the capital, so "a" and "A" both give KEY_A. The length test
	// comes first and keeps an empty name from being indexed.
	return p_name.length() == 1 && p_name[0] > KEY_SPACE ? Key(p_name.to_upper()[0]) : KEY_NONE;
}

} // namespace godot
