/*
 * Makes the GUI classes known to ClassDB, so that they can be found, created and scripted by name.
 * Where a base and a class derived from it both stand in the list, the base comes first: Control
 * before Container, Container before BoxContainer, BaseButton before Button. A new class has to go
 * below its base.
 */
#include "register_types.hpp"

#include "button_group.hpp"

#include <godot_cpp/classes/accept_dialog.hpp>
#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/box_container.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/check_box.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/file_dialog.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/option_button.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/progress_bar.hpp>
#include <godot_cpp/classes/range.hpp>
#include <godot_cpp/classes/reference_rect.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/text_edit.hpp>
#include <godot_cpp/classes/text_server.hpp>
#include <godot_cpp/classes/texture_button.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

namespace godot {

void register_gui_types() {
	GDREGISTER_CLASS(Control);
	GDREGISTER_CLASS(Container);
	GDREGISTER_CLASS(BoxContainer);
	GDREGISTER_CLASS(HBoxContainer);
	GDREGISTER_CLASS(VBoxContainer);
	GDREGISTER_CLASS(PanelContainer);
	GDREGISTER_CLASS(ScrollContainer);
	// Nothing is created from TextServer here. It is registered for its autowrap constants, which
	// Label's autowrap_mode takes its values from.
	GDREGISTER_ABSTRACT_CLASS(TextServer);
	GDREGISTER_CLASS(Label);
	GDREGISTER_CLASS(RichTextLabel);
	GDREGISTER_CLASS(LineEdit);
	GDREGISTER_CLASS(TextEdit);
	GDREGISTER_CLASS(ButtonGroup);
	// Abstract means that ClassDB knows the class as a base but won't create one. Button and
	// TextureButton below are what gets created.
	GDREGISTER_ABSTRACT_CLASS(BaseButton);
	GDREGISTER_CLASS(Button);
	GDREGISTER_CLASS(CheckBox);
	GDREGISTER_CLASS(TextureButton);
	GDREGISTER_CLASS(OptionButton);
	// Abstract as well: HSlider and ProgressBar are the kinds to create.
	GDREGISTER_ABSTRACT_CLASS(Range);
	GDREGISTER_CLASS(HSlider);
	GDREGISTER_CLASS(ProgressBar);
	GDREGISTER_CLASS(ColorRect);
	GDREGISTER_CLASS(ReferenceRect);
	GDREGISTER_CLASS(TextureRect);
	GDREGISTER_CLASS(AcceptDialog);
	GDREGISTER_CLASS(FileDialog);
}

} // namespace godot
