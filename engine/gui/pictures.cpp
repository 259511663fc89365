// Controls that show a picture or a colour, and dialogs.

#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/file_dialog.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

namespace godot {

void ColorRect::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_color", "color"), &ColorRect::set_color);
	ClassDB::bind_method(D_METHOD("get_color"), &ColorRect::get_color);
	ADD_PROPERTY(PropertyInfo(Variant::COLOR, "color"), "set_color", "get_color");
}

void TextureRect::set_texture(const Ref<Texture2D> &p_texture) {
	texture = p_texture;
	// The smallest size may come from the texture, so a new or cleared one has to reach the layout
	// and a parent container.
	update_minimum_size();
}

void TextureRect::set_expand_mode(ExpandMode p_expand_mode) {
	expand_mode = p_expand_mode;
	// Ignoring the texture's size lets the control shrink. update_layout starts again from anchors
	// and offsets, so outside a container it returns to their extent, or to the custom smallest
	// size if that is larger.
	update_minimum_size();
}

Vector2 TextureRect::get_minimum_size() const {
	// The texture is tested before it is asked for its size, so an empty reference gives zero. A
	// 64 by 32 texture with a custom smallest size of 100 by 10 makes the combined one 100 by 32.
	return texture.is_valid() && expand_mode == EXPAND_KEEP_SIZE ? texture->get_size() : Vector2();
}

void TextureRect::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_texture", "texture"), &TextureRect::set_texture);
	ClassDB::bind_method(D_METHOD("get_texture"), &TextureRect::get_texture);
	ClassDB::bind_method(D_METHOD("set_expand_mode", "expand_mode"), &TextureRect::set_expand_mode);
	ClassDB::bind_method(D_METHOD("get_expand_mode"), &TextureRect::get_expand_mode);
	// Flipping plays no part in get_minimum_size, so it has no bearing on the room the control
	// asks for.
	ClassDB::bind_method(D_METHOD("set_flip_h", "enable"), &TextureRect::set_flip_h);
	ClassDB::bind_method(D_METHOD("is_flipped_h"), &TextureRect::is_flipped_h);
	ClassDB::bind_method(D_METHOD("set_flip_v", "enable"), &TextureRect::set_flip_v);
	ClassDB::bind_method(D_METHOD("is_flipped_v"), &TextureRect::is_flipped_v);
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "texture", PROPERTY_HINT_RESOURCE_TYPE, "Texture2D"), "set_texture",
			"get_texture");
	// Labels stand in the order of the ExpandMode values, since the editor stores their place in
	// the list.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "expand_mode", PROPERTY_HINT_ENUM, "Keep Size,Ignore Size"),
			"set_expand_mode", "get_expand_mode");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "flip_h"), "set_flip_h", "is_flipped_h");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "flip_v"), "set_flip_v", "is_flipped_v");
}

// Closed without an answer.
void AcceptDialog::receive_close_request() {
	Window::receive_close_request();
	set_visible(false);
	// Sent last, so listeners find the dialog already hidden, and one that shows it again isn't
	// undone.
	emit_signal(SNAME("canceled"));
}

void AcceptDialog::_bind_methods() {
	ADD_SIGNAL(MethodInfo("confirmed"));
	ADD_SIGNAL(MethodInfo("canceled"));
}

void FileDialog::pick_dir(const String &p_dir) {
	// Stored before the signal goes out, so a listener that looks at the dialog's directory finds
	// the chosen one.
	current_dir = p_dir;
	// Hides the dialog directly instead of going through receive_close_request, which would also
	// report a cancel.
	set_visible(false);
	emit_signal(SNAME("dir_selected"), p_dir);
}

void FileDialog::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_file_mode", "mode"), &FileDialog::set_file_mode);
	ClassDB::bind_method(D_METHOD("get_file_mode"), &FileDialog::get_file_mode);
	ClassDB::bind_method(D_METHOD("set_access", "access"), &FileDialog::set_access);
	ClassDB::bind_method(D_METHOD("get_access"), &FileDialog::get_access);
	ClassDB::bind_method(D_METHOD("set_current_dir", "dir"), &FileDialog::set_current_dir);
	ClassDB::bind_method(D_METHOD("get_current_dir"), &FileDialog::get_current_dir);
	ClassDB::bind_method(D_METHOD("set_use_native_dialog", "native"), &FileDialog::set_use_native_dialog);
	ClassDB::bind_method(D_METHOD("get_use_native_dialog"), &FileDialog::get_use_native_dialog);
	// The list gives the modes the values 0 to 4 by position, so Open Folder is 2.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "file_mode", PROPERTY_HINT_ENUM,
						 "Open File,Open Files,Open Folder,Open Any,Save"),
			"set_file_mode", "get_file_mode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "access", PROPERTY_HINT_ENUM, "Resources,User Data,File System"),
			"set_access", "get_access");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "current_dir"), "set_current_dir", "get_current_dir");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "use_native_dialog"), "set_use_native_dialog", "get_use_native_dialog");
	ADD_SIGNAL(MethodInfo("dir_selected", PropertyInfo(Variant::STRING, "dir")));
	BIND_ENUM_CONSTANT(FILE_MODE_OPEN_DIR);
	BIND_ENUM_CONSTANT(ACCESS_FILESYSTEM);
}

} // namespace godot
