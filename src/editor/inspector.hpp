#pragma once

#include "design/action.hpp"

namespace godot {

class Script;

// What the add-on's editor asks of actions and conditions to build the inspector.

constexpr double pixels_per_metre = 32.0;

// Settings are written for 3D. "TWChaseAction:speed" to its value in 2D, where "px" makes pixels of its metres.
Dictionary starts_in_2d();
void suit_settings_2d(Object *object);

// Whether the design that is being edited is for a 2D scene: 1 yes, 0 no, -1 not known.
void set_shown_on_2d(int64_t state);
int64_t get_shown_on_2d();
bool shown_on_2d_known();
// A machine is asked where it stands; an object with a "machine" is asked for that one.
bool shown_on_2d(const Object *object);
// Settings for the other world are hidden, once the editor has said which one the design is for.
bool may_be_for_2d(const Object &holder);
bool may_be_for_3d(const Object &holder);

// These change a property as the engine's lists have it.
void hide_from_panels(Dictionary property);
void show_as_any_type(Dictionary property);

// Settings that take any type. A kind's own file declares them by holding a Variant, a script by exporting one.
bool is_any_type_setting(const KindRecord *kind, const Ref<Script> &script, const StringName &setting);
bool holds_any_type(const Ref<Script> &script, const String &setting);

// The help of a class, or of a setting that it or a class above it has.
String doc_of(StringName class_name, const StringName &setting);

// Made before a setting is written. When that has changed which settings the inspector shows, or how, it is built anew.
class InspectorRows {
public:
	explicit InspectorRows(Object *p_holder);
	~InspectorRows();

private:
	// Null while nobody looks.
	Object *holder;
	TypedArray<Dictionary> rows;
};

} // namespace godot
