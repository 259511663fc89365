/*
 * Plays a dialogue graph line by line in a box. start finds the first line and the box, makes a
 * dialogue that is already running there let go, and begins a Talk. A Talk lives for one step
 * only, while the box, the line, the offered answers and the held player stay in the action's
 * Memory from step to step. Signals from the box lead to move_on or pick, these to go_to, and that
 * to show or to the end. All ways out pass through let_go, and an empty box in Memory is the sign
 * that the dialogue is over.
 */
#include "controls.hpp"
#include "held_player.hpp"

#include "base/dice.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/nodes/pause.hpp"

#include <godot_cpp/classes/display_server.hpp>

using namespace godot;

// In the order of the texts in _warn_dialogue, which gets one of these as which.
enum { NO_DIALOGUE, NO_BOX_THERE, NO_BOX_IN_SCENE };

class TWStartDialogueAction : public TWMachineAction {
	TW_KIND(TWStartDialogueAction, TWMachineAction,
			"Play a dialogue in a Dialogue Box. Each line comes in turn, a letter at a time, with the player's answers as buttons, following the arrows of the dialogue's graph until it ends. The state waits until then, so a transition on FINISHED, or on Finished Event, goes on afterwards. Write the dialogue as a graph. Make a dialogue file with Create New > Tarnwick Dialogue in the FileSystem dock, and it opens in the Tarnwick panel with a box for each line and an arrow for each answer. An answer's check, event and variable change are asked, sent and made on this machine, using its own variables and the game's global ones.")

	Ref<Resource> conversation;
	NodePath box_path;
	StringName finished_event;
	bool hold_the_player_still = true;

	struct Memory {
		// None once the dialogue was let go.
		std::optional<HeldNode> box;
		// The id and not the line itself, which is looked up in the dialogue again whenever it is
		// needed.
		StringName line;
		// The numbers of the answers that the box shows, in their places there.
		LocalVector<int64_t> offered;
		// Keeps hush() from stopping speech that this dialogue didn't start, as tts_stop is not
		// limited to one speaker.
		bool is_speaking = false;
		HeldPlayer player;
	};

	String summary_default() const override {
		if (conversation.is_null()) {
			return vformat("Have dialogue %s", not_picked());
		}
		// The fallback for a dialogue without a display name: old_man.tres reads Old Man.
		const String file = conversation->get_path().get_file().get_basename();
		return vformat(
				"Have dialogue %s", name_or(text_of(conversation->get(TW_NAME("display_name"))), file.capitalize()));
	}
	PackedStringArray events_sent_default() const override;

	TW_WARNING(_warn_dialogue, TWMachineBase *m, int32_t index, int32_t which, Node *there) {
		static constexpr Warning warnings[] = {
			"Start Dialogue on {machine} has no dialogue to play{because}.",
			"Start Dialogue on {machine}: {trouble}, so there is nowhere to show the dialogue. Pick a Dialogue Box under Box, or leave it empty for the one in the scene.",
			"Start Dialogue on {machine}: there is no Dialogue Box in the scene to show it in. Right-click the level in the Scene dock and pick Tarnwick > Add To Screen > Dialogue Box.",
		};
		// A node that was found but is of the wrong kind is named. Without one, the path is given
		// instead.
		const String trouble = there ? vformat("%s is not a Dialogue Box", there->get_name())
									 : vformat("there is no node at %s", name_in_line(box_path));
		// One text serves both a dialogue that wasn't picked and one without a first line. Only
		// the second gets a reason.
		report_warning(warnings, which, m, index,
				{ { "because", conversation.is_valid() ? ", because it has no lines yet" : "" },
						{ "trouble", trouble } });
	}
};

// A dialogue's lines, a line's answers. Any of them may be missing.
static Array parts_of(const Object *whole, const StringName &property) {
	// Null gives an empty list, so callers can loop over the result without asking first.
	return whole ? Array(whole->get(property)) : Array();
}

PackedStringArray TWStartDialogueAction::events_sent_default() const {
	// Adds to the base's list what the answers of the graph send, each event once: two answers
	// that both send paid give one entry.
	PackedStringArray sent = TWMachineAction::events_sent_default();
	for (const Variant &line : parts_of(conversation.ptr(), TW_NAME("lines"))) {
		for (const Variant &entry : parts_of(object_in(line), TW_NAME("answers"))) {
			const Object *answer = object_in(entry);
			const String event = answer ? text_of(answer->get(TW_NAME("send_event"))) : String();
			if (!event.is_empty() && !sent.has(event)) {
				sent.push_back(event);
			}
		}
	}
	return sent;
}

using DialogueWork = Work<TWStartDialogueAction>;

// A line, or with its number one of the line's answers. The record is looked up each time: loading a game may put
// another in its place.
template <typename... Answer>
static void note_as_heard(const Ref<Resource> &dialogue, const StringName &line, Answer... answer) {
	if (Object *script = addon::conversation.loaded()) {
		// A Dictionary refers to shared contents, so the entry set below lands in the script's own
		// record without being written back.
		Dictionary heard = script->get(TW_NAME("heard"));
		heard[script->call(TW_NAME("heard_key"), dialogue, line, answer...)] = true;
	}
}

namespace {

// One step of a dialogue: from the start, or from what the player did at the box, to the next line or the end.
class Talk {
public:
	// Keeps references into the work it was made from, so it must not outlive the call it was made
	// for.
	explicit Talk(DialogueWork &p_work) : work(p_work), own(p_work.own()), dialogue(p_work->conversation) {}

	void begin(Node *p_box, Object *p_first_line);
	void show_again();
	void move_on();
	void pick(int64_t p_position);
	void let_go();

private:
	DialogueWork &work;
	TWStartDialogueAction::Memory &own;
	const Ref<Resource> dialogue;

	// The state was left, or another dialogue has taken the box.
	bool is_over() const { return !work.machine_exists() || !own.box; }
	Variant line_named(const StringName &p_id) const {
		return dialogue.is_valid() ? dialogue->call(TW_NAME("line"), p_id) : Variant();
	}
	Variant current_line() const { return line_named(own.line); }
	String filled_in(const String &p_words) const {
		const Node *shown_in = own.box ? own.box->get() : nullptr;
		return fill_in(shown_in ? to_fill_in(shown_in, p_words) : p_words,
				work.machine_exists() ? work.machine : nullptr, work.target());
	}

	void go_to(const StringName &p_id);
	void show(Object *p_line);
	PackedStringArray offer_answers(const Object *p_line, const StringName &p_id);
	void speak(const String &p_speaker, const String &p_words);
	void hush();
};

// The player isn't asked: one of the answers is taken when they move on.
bool answers_by_chance(const Object *line) {
	return whole_part(line->get(TW_NAME("answers_are"))) == 1;
}

// The dialogue wasn't had to its end, so no event says that it was.
void lose_the_box(DialogueWork &work) {
	// Finishes the state as go_to() does at the end of a dialogue, but without finished_event and
	// without telling the quests.
	Talk(work).let_go();
	work.finish();
}

void Talk::begin(Node *p_box, Object *p_first_line) {
	const char *text = "Start Dialogue";
	// Set before anything else, as is_over() takes an empty box for the end of the dialogue.
	own.box = HeldNode(p_box);
	// Each listener makes a Talk of its own from the work it is given. This one is gone by the
	// time the signal comes.
	listen(work, p_box, TW_NAME("moved_on"), text,
			[](DialogueWork &late, const LateArguments &) { Talk(late).move_on(); });
	listen(work, p_box, TW_NAME("answered"), text, [](DialogueWork &late, const LateArguments &arguments) {
		// A signal without a number gives -1, which fits no place, and pick() then does nothing.
		Talk(late).pick(arguments.size() > 0 ? whole_part(arguments[0]) : -1);
	});
	listen(work, p_box, TW_NAME("taken_over"), text,
			[](DialogueWork &late, const LateArguments &) { lose_the_box(late); });
	while_asking(
			work, Array::make(p_box), text, [](DialogueWork &late) { Talk(late).show_again(); }, lose_the_box);

	SceneTree *tree = work->hold_the_player_still ? work.tree() : nullptr;
	Node *player = tree ? tree->get_first_node_in_group(TW_NAME("player")) : nullptr;
	// The node this machine works on isn't held, even if it is the player.
	if (player && player != work.target()) {
		own.player.hold(player, p_box);
	}
	let_answer_in_pause(work.machine, p_box);
	// Comes last, because showing a line can already end the dialogue. let_go() then has to find
	// the listeners and the held player in place to undo them.
	show(p_first_line);
}

// In another language it has another length, and is read from its beginning.
void Talk::show_again() {
	// The Variant has to stay as long as the pointer is used, since it may hold the last reference
	// to the line.
	const Variant held = current_line();
	if (Object *line = object_in(held)) {
		show(line);
	}
}

void Talk::move_on() {
	const Variant held = current_line();
	const Object *line = object_in(held);
	if (!line) {
		return;
	}
	// The roll is among the answers that passed their checks, not among all that the line has.
	if (answers_by_chance(line) && !own.offered.is_empty()) {
		pick(roll_place(own.offered.size()));
	} else {
		// Also the way on for a chance line when none of its answers is offered. An empty
		// next_line ends the dialogue.
		go_to(line->get(TW_NAME("next_line")));
	}
}

void Talk::pick(int64_t p_position) {
	const Array answers = parts_of(object_in(current_line()), TW_NAME("answers"));
	// Turns the place of a button into the answer's number in the line. A place outside the
	// offered ones gives -1, and the press is dropped below.
	const int64_t number = p_position >= 0 && p_position < own.offered.size() ? own.offered[p_position] : -1;
	const Variant held = number >= 0 && number < answers.size() ? answers[number] : Variant();
	Object *answer = object_in(held);
	if (!answer) {
		return;
	}
	// Noted before the answer takes effect, as its change or event may move on from this line or
	// end the state.
	note_as_heard(dialogue, own.line, number);
	// Fetched now, because the change made next may end the machine before the quest is started.
	SceneTree *tree = work.tree();
	answer->call(TW_NAME("make_change"), work.machine);
	const Variant quest = answer->get(TW_NAME("start_quest"));
	if (!holds_nothing(quest)) {
		addon::quests.call(TW_NAME("start"), quest, tree);
	}
	work.announce(answer->get(TW_NAME("send_event")));
	// The event may have left the state or started another dialogue in the box, which must not get
	// a line of this one.
	if (!is_over()) {
		go_to(answer->get(TW_NAME("to_line")));
	}
}

void Talk::go_to(const StringName &p_id) {
	// An empty id and an id that finds no line both end the dialogue.
	const Variant line = is_empty(p_id) ? Variant() : line_named(p_id);
	if (!holds_nothing(line)) {
		return show(object_in(line));
	}
	// Taken before let_go(), since closing the box may set off code that ends the machine.
	SceneTree *tree = work.tree();
	let_go();
	addon::quests.call(TW_NAME("talked"), dialogue, tree);
	// The state is finished first and the event follows, while in pick() an answer's event comes
	// before the dialogue goes on.
	work.finish();
	work.announce(work->finished_event);
}

void Talk::show(Object *p_line) {
	const StringName id = p_line->get(TW_NAME("id"));
	own.line = id;
	// Noted before the answers are checked, so their checks can already find this line in the
	// record.
	note_as_heard(dialogue, id);
	const PackedStringArray answers = offer_answers(p_line, id);
	const String words = filled_in(p_line->get(TW_NAME("words")));
	const String speaker = p_line->call(TW_NAME("shown_speaker"));
	const Variant portrait = p_line->call(TW_NAME("shown_portrait"));
	// Looked up only now, as checking the answers may have closed or freed the box.
	if (Node *shown_in = own.box ? own.box->get() : nullptr) {
		// For a chance line the box gets no answers and so shows no buttons. own.offered still
		// holds them for move_on() to roll among.
		shown_in->call(TW_NAME("show_line"), filled_in(speaker), words, portrait,
				answers_by_chance(p_line) ? PackedStringArray() : answers, p_line->get(TW_NAME("actor")));
	}
	if (!is_over()) {
		// The voice is looked up by the speaker's name as it was before filling in, while the
		// words are read out filled in.
		speak(speaker, words);
	}
}

// The box knows an answer by its place among those shown, so their own numbers are remembered.
PackedStringArray Talk::offer_answers(const Object *p_line, const StringName &p_id) {
	const Array answers = parts_of(p_line, TW_NAME("answers"));
	PackedStringArray texts;
	LocalVector<int64_t> numbers;
	// Asking whether an answer is offered may run code that ends the dialogue, so this is checked
	// in every round.
	for (int64_t number = 0; number < answers.size() && !is_over(); number++) {
		Object *answer = object_in(answers[number]);
		if (!answer || !as_truth(answer->call(TW_NAME("offered"), work.machine, Dictionary()))) {
			continue;
		}
		// Whether it was picked before matters only for an answer marked only_once. The number
		// asked for is the one that pick() noted.
		if (!as_truth(answer->get(TW_NAME("only_once"))) ||
				!as_truth(addon::conversation.call(TW_NAME("was_picked"), dialogue, p_id, number))) {
			texts.push_back(filled_in(answer->get(TW_NAME("words"))));
			numbers.push_back(number);
		}
	}
	// With answers 0, 1 and 2, of which 1 is refused, the box shows two texts and this holds 0 and
	// 2. A press on place 1 then means answer 2.
	own.offered = numbers;
	return texts;
}

void Talk::speak(const String &p_speaker, const String &p_words) {
	const Variant held = dialogue->call(TW_NAME("voice_of"), p_speaker);
	Object *voice = object_in(held);
	if (!voice || text_of(voice->get(TW_NAME("voice"))).is_empty()) {
		// A line without a voice still has to silence the one before, which would otherwise read
		// on over it.
		return hush();
	}
	voice->call(TW_NAME("speak"), p_words);
	own.is_speaking = true;
}

void Talk::hush() {
	// Resets the mark as it reads it, so one spoken line is stopped once at most.
	if (std::exchange(own.is_speaking, false)) {
		DisplayServer::get_singleton()->tts_stop();
	}
}

// The press that ended it is none for the game, where it could begin the same dialogue again. The box is closed last:
// whoever hears of that may begin the next one, and has to find the player free.
void Talk::let_go() {
	// Emptied first, so that is_over() holds for whatever the steps below set off, and a second
	// call neither uses up presses nor closes the box again.
	const std::optional<HeldNode> shown_in = std::exchange(own.box, std::nullopt);
	if (shown_in) {
		use_up_presses(work.tree());
	}
	// Done before the box closes, so nothing it sends while closing comes back to this dialogue.
	stop_listening(work);
	hush();
	own.player.let_go();
	if (Node *open = shown_in ? shown_in->get() : nullptr) {
		open->call(TW_NAME("close"));
	}
}

} // namespace

static Node *first_box_under(const Node *top) {
	// The last argument also finds nodes without an owner, such as a box that was added by code.
	// The class only narrows the search, and the script decides below.
	const Array panels = top ? Array(top->find_children("*", "PanelContainer", true, false)) : Array();
	for (int64_t i = 0; i < panels.size(); i++) {
		if (addon::dialogue_box.runs_on(object_in(panels[i]))) {
			return as_node(panels[i]);
		}
	}
	return nullptr;
}

// The level's own comes before one that lasts through all of them.
static Node *box_in_scene(const SceneTree *tree) {
	Node *box = tree ? first_box_under(tree->get_current_scene()) : nullptr;
	// Searching from the root reaches what lies outside the current scene, such as autoloads.
	return box || !tree ? box : first_box_under(tree->get_root());
}

static void start(DialogueWork &work) {
	const Ref<Resource> dialogue = work->conversation;
	// A resource of another kind has no such method and is treated like a dialogue without lines.
	const Variant first_line = dialogue.is_valid() && dialogue->has_method(TW_NAME("first_line"))
			? dialogue->call(TW_NAME("first_line"))
			: Variant();
	if (!object_in(first_line)) {
		return TW_GIVE_UP(work, _warn_dialogue, NO_DIALOGUE, nullptr);
	}
	const bool is_picked = !work->box_path.is_empty();
	Node *box = is_picked ? work.node(work->box_path) : box_in_scene(work.tree());
	if (!addon::dialogue_box.runs_on(box)) {
		return TW_GIVE_UP(work, _warn_dialogue, is_picked ? NO_BOX_THERE : NO_BOX_IN_SCENE, box);
	}
	const uint64_t box_id = box->get_instance_id();
	// The dialogue that has the box hears this in lose_the_box, closes the box and finishes its
	// own state. That may end this state or free the box, so both are asked again below.
	if (as_truth(box->call(TW_NAME("is_talking")))) {
		box->emit_signal(TW_NAME("taken_over"));
	}
	if (work.still_here() && ObjectDB::get_instance(box_id)) {
		Talk(work).begin(box, object_in(first_line));
	} else {
		work.finish();
	}
}

// Runs on the exit from the state. After a dialogue that came to its end the box is already empty
// here, and nothing is closed twice.
static void break_off(DialogueWork &work) {
	Talk(work).let_go();
}

TW_DESCRIBE(TWStartDialogueAction) {
	kind.script("have_conversation");
	kind.enter<start>();
	kind.exit<break_off>();

	TW_SETTING(conversation, "The dialogue to play.").resource("TWDialogue");
	TW_SETTING(box_path, "The Dialogue Box to show it in. Leave empty for the one in the scene.");
	TW_SETTING(finished_event, "Sent when the dialogue ends. Empty sends nothing, and the state still completes.");
	TW_SETTING(hold_the_player_still,
			"Keep the player where they are while the dialogue lasts. The node in the player group is paused until it ends. A mouse pointer held by the player's Mouse Look is shown meanwhile, so the answers can be clicked.");
}
