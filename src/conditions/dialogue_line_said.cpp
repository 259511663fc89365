/*
 * Asks the conversation add-on whether one line of a dialogue was said. The line is looked up in
 * the dialogue first, and if it isn't there the answer is a warning and a no, without asking the
 * add-on. The caption uses the same lookup, and the editor's list of lines is built from the
 * dialogue's ids.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWDialogueLineSaidCondition : public TWMachineCondition {
	TW_KIND(TWDialogueLineSaidCondition, TWMachineCondition,
			"Has a line of a dialogue been said this game? The question a villager asks to greet the player differently the second time, or a door asks before it opens because the guard has told the player the password. Kept in a saved game.")

	Ref<Resource> dialogue;
	StringName line;

	bool has_line() const { return !holds_nothing(line_itself()); }
	String summary_default() const override {
		// Keeps the line's object alive while the bare pointer below reads its words.
		const Variant held = line_itself();
		const Object *said = object_in(held);
		return vformat("\"%s\" was said", said ? String(said->get("words")).left(30) : String("(pick a line)"));
	}

	TW_WARNING(_warn_dialogue_line_said, TWMachineBase *m) {
		report_warning("Dialogue Line Said on {who} has {lack}, so the answer is always no.", m,
				vformat("dialogue_line_said:%d", get_instance_id()),
				{ { "who", m ? Variant(m) : Variant("a machine") },
						{ "lack",
								dialogue.is_valid() ? "a line the dialogue does not have, so pick one under Line"
													: "no dialogue to ask about, so pick one under Dialogue" } });
	}

	void _validate_property(PropertyInfo &property) const {
		// Godot passes every property through here in turn, so the others have to leave untouched.
		if (property.name != TW_NAME("line")) {
			return;
		}
		PackedStringArray ids;
		// Without a dialogue the loop runs over an empty array, and the list has no suggestions.
		for (const Variant &entry : dialogue.is_valid() ? Array(dialogue->get("lines")) : Array()) {
			if (const Object *one = object_in(entry)) {
				ids.push_back(one->get("id"));
			}
		}
		// A suggestion lets other text be typed in too, so `line` can name something the dialogue
		// lacks. has_line catches that.
		property.hint = PROPERTY_HINT_ENUM_SUGGESTION;
		property.hint_string = String(",").join(ids);
	}

	Variant line_itself() const { return dialogue.is_valid() ? dialogue->call(TW_NAME("line"), line) : Variant(); }
};

static bool was_said(Question<TWDialogueLineSaidCondition> &question) {
	if (!question->has_line()) {
		TW_WARN(question, _warn_dialogue_line_said);
		return false;
	}
	return as_truth(addon::conversation.call(TW_NAME("was_said"), question->dialogue, question->line));
}

TW_DESCRIBE(TWDialogueLineSaidCondition) {
	kind.check<was_said>();

	TW_SETTING(dialogue, "The dialogue to ask about.").resource("TWDialogue");
	TW_SETTING(line, "Which of its lines, picked by what it says.");
}
