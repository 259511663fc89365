/*
 * Shows a speaker's words letter by letter, and then the answers as buttons. Each call of
 * show_line fills the parts anew and starts at letter 0; _process then raises the count through
 * show_letters, which stops the processing once the line is whole. Whether the node is processing
 * thus tells the input handler if letters are still to come. The box reports choices by signals
 * and does not pick the next line itself.
 */
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

template <typename T>
T *add_part(Node *p_parent, const String &p_name) {
	T *part = memnew(T);
	part->set_name(p_name);
	p_parent->add_child(part);
	return part;
}

void build(Node *p_box) {
	// Called from several places, in whatever order they come, so the parts are made just once.
	if (!p_box->has_node(NodePath("Column"))) {
		Node *column = add_part<VBoxContainer>(p_box, "Column");
		add_part<TextureRect>(column, "Portrait");
		add_part<Label>(column, "Speaker");
		add_part<Label>(column, "Words");
		add_part<VBoxContainer>(column, "Answers");
	}
}

template <typename T>
T *part_of(const Node *p_box, const String &p_name) {
	// Gives null if the part is missing or of another type, so build has to come first.
	return Object::cast_to<T>(p_box->get_node_or_null("Column/" + p_name));
}

void clear_answers(Node *p_box) {
	Control *answers = part_of<Control>(p_box, "Answers");
	answers->hide();
	while (answers->get_child_count() > 0) {
		Node *button = answers->get_child(0);
		// Removed at once, since queue_free alone would leave the count as it is and this loop
		// would not end. Freeing waits because the button may be the one whose press is being
		// handled.
		answers->remove_child(button);
		button->queue_free();
	}
}

// The answers come when the whole line stands.
void show_letters(Node *p_box, double p_letters) {
	Label *words = part_of<Label>(p_box, "Words");
	// A line without words is whole at 0 letters, so its answers come at once.
	const bool is_whole = p_letters >= words->get_total_character_count();
	p_box->set("_letters", p_letters);
	p_box->set_process(!is_whole);
	// The part of a letter is cut off here but kept in _letters. At 40 letters a second, a frame
	// of 0.04 seconds adds 1.6, so the first shows 1 and the second 3.
	words->set_visible_characters(is_whole ? -1 : int32_t(p_letters));

	Control *answers = part_of<Control>(p_box, "Answers");
	if (is_whole && answers->get_child_count() > 0 && answers->is_inside_tree()) {
		// Shown before the focus is taken, as a hidden button can't have it.
		answers->show();
		Object::cast_to<Control>(answers->get_child(0))->grab_focus();
	}
}

} // namespace

// Shows one line of a dialogue, a letter at a time. Accepting shows all of it, and then moves on.
static const ScriptFile file(
		"res://addons/tarnwick/runtime/dialogue_box.gd", "TWDialogueBox", [](ScriptBuilder &script) {
			script.extends("PanelContainer")
					.exported(PropertyInfo(Variant::FLOAT, "letters_a_second"), 40.0)
					.variable("_talking", false)
					.variable("_letters", 0.0)
					.signal(MethodInfo("moved_on"))
					.signal(MethodInfo("answered", PropertyInfo(Variant::INT, "position")))
					.signal(MethodInfo("taken_over"));

			script.method(D_METHOD("is_talking"), [](Control *self) { return self->get("_talking"); });
			script.method(D_METHOD("show_line", "speaker", "words", "portrait", "answers", "actor"),
					[](Control *self, const String &speaker, const String &words, const Variant &portrait,
							const PackedStringArray &answers, const Variant &) {
						build(self);
						clear_answers(self);
						part_of<TextureRect>(self, "Portrait")->set_texture(portrait);
						part_of<Label>(self, "Speaker")->set_text(speaker);
						part_of<Label>(self, "Words")->set_text(words);
						for (int64_t i = 0; i < answers.size(); i++) {
							Button *button =
									add_part<Button>(part_of<Node>(self, "Answers"), vformat("Answer%d", i + 1));
							button->set_text(answers[i]);
							// The names count from 1 but the position from 0, so pressing Answer1
							// reports 0.
							button->connect("pressed", Callable(self, "_answer").bind(i));
						}
						self->set("_talking", true);
						self->show();
						show_letters(self, 0);
					});
			script.method(D_METHOD("close"), [](Control *self) {
				self->set("_talking", false);
				self->set_process(false);
				build(self);
				clear_answers(self);
				self->hide();
			});

			script.method(D_METHOD("_answer", "position"),
					[](Control *self, int64_t position) { self->emit_signal("answered", position); });
			script.method(D_METHOD("_enter_tree"), [](Control *self) { build(self); });
			script.method(D_METHOD("_ready"), [](Control *self) {
				self->set_visible(self->get("_talking"));
				// A line given before the box was in the tree goes on here. This also brings out
				// answers that show_letters held back for want of a tree.
				self->set_process(self->get("_talking"));
			});
			script.method(D_METHOD("_process", "delta"), [](Control *self, double delta) {
				show_letters(self, double(self->get("_letters")) + double(self->get("letters_a_second")) * delta);
			});
			script.method(D_METHOD("_unhandled_input", "event"), [](Control *self, const Ref<InputEvent> &event) {
				if (!self->get("_talking").booleanize() || !event->is_action_pressed("ui_accept")) {
					return;
				}
				// The press is used up even when answers are waiting, so it does not reach the
				// game behind the box.
				self->get_viewport()->set_input_as_handled();
				if (self->is_processing()) {
					// The first press shows the whole line; another one moves on, unless there are
					// answers to choose from.
					show_letters(self, part_of<Label>(self, "Words")->get_total_character_count());
				} else if (part_of<Node>(self, "Answers")->get_child_count() == 0) {
					self->emit_signal("moved_on");
				}
			});
		});
