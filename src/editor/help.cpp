/*
 * Finds the help text that belongs to a class or to one of its settings. The search goes one class
 * at a time: doc_of asks help_of about a class, and help_of looks into the record of the kind
 * first and into a fixed table second. A null answer means that this class has nothing to say. For
 * a setting the search then moves to the parent class, so that a property declared high up needs
 * its text only once. For a class itself it stops there. The texts stay plain C strings until the
 * end, where the one that was found becomes a String.
 */
#include "inspector.hpp"

#include "design/kind_record.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>

using namespace godot;

namespace {

// What the classes that aren't kinds are for, told to a game maker. The first row of a class is about the class itself.
// Each kind's own help stands in its file, but for what is no setting.
struct HelpRow {
	// Compared whole, capitals included, with the class that the search has reached. A row for a
	// parent class also serves the classes below it, as long as none of them answers first. So a
	// property's text belongs with the class that declares it.
	const char *class_name;
	// Empty in the row that speaks of the class itself, since doc_of is then called with an empty
	// setting. Otherwise it has to be the property's exact name. When a property is renamed and
	// its row isn't, the row no longer fits, and doc_of gives an empty string unless a class above
	// has a text.
	const char *setting;
	// UTF-8, and a literal, so the pointer that help_of hands out needs no owner. Tags such as
	// member, method and code are passed on as they stand. A null here would count as no answer
	// and send the search for a setting on to the parent, while an empty text would count as an
	// answer and end it.
	const char *text;
};

// Read from top to bottom, and the first row that fits both class and setting is taken, so a
// second row for the same pair would never be reached. The grouping by class is for the reader, as
// the search doesn't depend on it. What many classes share stands once, under the class they
// extend: disabled has one row, under TWMachineAction, and the climb in doc_of brings the classes
// below it there. A class with a record needs a row only for a property that its record doesn't
// list.
const HelpRow rows[] = {
	{ "TWMachine", "",
			"Runs a design for the node it sits under: a door, a lift, an enemy, the whole game. Add it as a child of that node and pick a template. The same template can serve any number of machines." },
	{ "TWMachine", "autostart", "Start as soon as the scene does. Untick it to start the machine yourself, later." },
	{ "TWMachine", "debug_log",
			"Print every change of state and every event in the Output panel, to see what the machine did and when." },
	{ "TWMachine", "handed_values",
			"Values given by code before the machine starts, in place of what its variables start with." },
	{ "TWMachine", "initial_state", "The state it starts in. A template brings its own." },
	{ "TWMachine", "measured_physics_usec", "How much of [member measured_usec] was spent in physics frames." },
	{ "TWMachine", "measured_usec", "Microseconds that all machines spent at work while [member measuring] was on." },
	{ "TWMachine", "measuring", "Measure how long machines take. Measuring itself takes a little time too." },
	{ "TWMachine", "physics_tick",
			"Work in physics frames, for machines that move bodies or watch them closely. Actions that need physics frames get them either way." },
	{ "TWMachine", "starting_values",
			"What the variables start with on this node, where that differs from the template. One enemy can have more health than the others." },
	{ "TWMachine", "states", "The states it runs. A template brings its own." },
	{ "TWMachine", "target", "The node this Machine's actions work on, which they call Self." },
	{ "TWMachine", "target_path",
			"The node this Machine's actions work on, which they call Self. Leave empty for the node the Machine sits under." },
	{ "TWMachine", "template", "The design it runs. Change the template and every machine that uses it changes." },
	{ "TWMachine", "values", "What the variables hold now, by their names." },
	{ "TWMachine", "variables", "The variables it has. A template brings its own." },

	{ "TWMachineAction", "",
			"One thing a state does, such as moving a character or playing a sound. Extend it with a script to make an action of your own: write [method _enter] for what happens at the start, [method _update] for every frame and [method _exit] for the end of the state, and call [code]m.finish(index)[/code] when it is done." },
	{ "TWMachineAction", "disabled",
			"Leave this action out, as if it were not in the list. Handy for finding out what does what." },
	{ "TWMachineAction", "display_name", "What the action is called on the graph. Empty uses its own name." },
	{ "TWMachineAction", "from_variables", "Which settings are read from which of the machine's variables." },
	{ "TWMachineAction", "run_mode",
			"Once does it when the state is entered, and finishes. Every Frame keeps doing it until the state is left." },
	{ "TWMachineAction", "update_interval",
			"Seconds between repeats. On Every Frame, how often the work is done again. On an action that takes time, such as Move To, it is how often it moves on, so a big number makes movement jump in steps. Zero repeats every frame. Raise it only when the work is expensive." },
	{ "TWMachineAction", "wait_for_previous", "Only run once the action above this one in the list has finished." },

	{ "TWMachineCondition", "",
			"A question about the game that is answered with yes or no, such as whether a door is open or health is low. Check and other actions ask it. Extend it with a script that has a [method _check] to ask something of your own." },
	{ "TWMachineCondition", "can_rest",
			"The condition can tell when its answer may change, so that nobody needs to ask it every frame. A script that sets this also writes [method _rest_signals]." },
	{ "TWMachineCondition", "display_name", "What the condition is called. Empty uses its own name." },
	{ "TWMachineCondition", "from_variables", "Which settings are read from which of the machine's variables." },
	{ "TWMachineCondition", "invert",
			"Turn the answer round, so that yes is no. Is Touching becomes is not touching." },
	{ "TWMachineCondition", "wait_for_actions",
			"Only ask once every other action of the state has finished, to decide where to go when the work is done." },

	{ "TWMachineEvent", "",
			"Something that happens, by its name. Actions send events, and transitions wait for them. Declare one here to pick it from a list instead of typing it." },
	{ "TWMachineEvent", "carries",
			"The kind of value that comes with the event. A transition can keep it in a variable." },
	{ "TWMachineEvent", "data_description", "A note on the value that comes with the event." },
	{ "TWMachineEvent", "data_name", "What the value that comes with the event is called." },
	{ "TWMachineEvent", "description", "A note on when the event is sent." },
	{ "TWMachineEvent", "event_name", "The name it is sent and waited for by. Capitals count." },
	{ "TWMachineEvent", "is_global",
			"Every machine in the scene hears it, not only the one that sends it. Suits Game Over, not Door Opened." },

	{ "TWMachineNote", "", "A note on the graph, for whoever reads the design. The game takes no notice of it." },
	{ "TWMachineNote", "color", "The colour behind the note." },
	{ "TWMachineNote", "fits_its_states", "Keep the note's frame round the states that it holds." },
	{ "TWMachineNote", "graph_position", "Where it lies on the graph." },
	{ "TWMachineNote", "graph_size", "How big it is on the graph." },
	{ "TWMachineNote", "holds", "The states inside the note's frame, which move with it." },
	{ "TWMachineNote", "level", "The state whose inside the note lies on. Empty is the outermost graph." },
	{ "TWMachineNote", "text", "What it says." },
	{ "TWMachineNote", "title", "What it says at the top." },

	{ "TWMachineParallelState", "",
			"One of the groups of states that run side by side inside a state: legs that walk while arms aim. Each group is in one of its own states." },
	{ "TWMachineParallelState", "parallel_name", "What the group is called." },
	{ "TWMachineParallelState", "start_state", "The state the group starts in. Empty is its first one." },
	{ "TWMachineParallelState", "states", "The states of the group." },

	{ "TWMachineState", "",
			"What the machine is doing at a time, such as waiting, chasing or being open. It starts its actions from the top of the list, and leaves when one of its transitions hears its event." },
	{ "TWMachineState", "actions",
			"What it does. The actions start from the top of the list and run side by side, but for those that wait for the one above." },
	{ "TWMachineState", "graph_color", "Its colour on the graph." },
	{ "TWMachineState", "graph_position", "Where it lies on the graph." },
	{ "TWMachineState", "is_end_state",
			"The end of the states it stands among: when its actions have finished, so have they, and the state around them can go on with FINISHED." },
	{ "TWMachineState", "parallel_states",
			"Groups of states that run side by side while this state lasts. With any group here, the sub-states are not used." },
	{ "TWMachineState", "pause_here",
			"Pause the machine when it gets here, while you test the game from the editor, to look at its values and go on step by step." },
	{ "TWMachineState", "run_facts", "Where scripts keep what they know of the state while it runs. Never saved." },
	{ "TWMachineState", "start_sub_state", "The sub-state it starts in. Empty is the first one." },
	{ "TWMachineState", "state_name",
			"What it is called. Transitions find it by this name, so give every state one of its own." },
	{ "TWMachineState", "sub_states",
			"States inside this one. The machine is in one of them while it is in this state, and leaves them with it." },
	{ "TWMachineState", "transitions", "Where to go on which event. The first one that fits is taken." },

	{ "TWMachineTemplate", "",
			"A whole design: states, what they do and how one leads to another. It is saved as a file, and any number of machines can run it." },
	{ "TWMachineTemplate", "carries_over",
			"Take the values of its variables along when the game changes to another scene." },
	{ "TWMachineTemplate", "description", "A note on what the design is for." },
	{ "TWMachineTemplate", "display_name", "What the design is called in lists." },
	{ "TWMachineTemplate", "events", "The events it sends or waits for, to pick from lists." },
	{ "TWMachineTemplate", "initial_state", "The state a machine starts in." },
	{ "TWMachineTemplate", "loop_increment_limit",
			"How many states one event may lead through before the machine stops and says so. States that send each other on at once would go round for ever, and freeze the game. Raise it only for a long chain that does end." },
	{ "TWMachineTemplate", "notes", "The notes on its graph." },
	{ "TWMachineTemplate", "states", "The outermost states. Others can lie inside them." },
	{ "TWMachineTemplate", "variables", "What each machine that runs it remembers." },

	{ "TWMachineTransition", "", "A way from one state to another, taken when its event happens." },
	{ "TWMachineTransition", "event",
			"The event it waits for. FINISHED comes by itself when every action of the state has finished." },
	{ "TWMachineTransition", "graph_position", "Where it lies on the graph." },
	{ "TWMachineTransition", "store_data_in",
			"The variable that keeps the value which came with the event. An event that carries nothing leaves it as it is." },
	{ "TWMachineTransition", "to_state", "The state it leads to, by its name." },

	{ "TWMachineVariable", "",
			"Something the machine remembers, such as health, a score or whom it chases. Most settings of actions can be read from one." },
	{ "TWMachineVariable", "default_value",
			"What it starts with. This also decides its kind: an int stays a whole number, and a float keeps fractions." },
	{ "TWMachineVariable", "description", "A note on what it is for." },
	{ "TWMachineVariable", "holds_resource", "It holds a resource, such as an item or a sound, not a node." },
	{ "TWMachineVariable", "is_global",
			"Every machine with a global variable of this name has the same value, and it outlives the scene. Suits coins and scores." },
	{ "TWMachineVariable", "items_are",
			"What the items of a list are. Paths of nodes become the nodes themselves when the machine starts." },
	{ "TWMachineVariable", "name", "What it is called. Actions find it by this name." },
	{ "TWMachineVariable", "never_above",
			"The most it can be: a number, or the name of another variable, such as max_health. Empty is no limit." },
	{ "TWMachineVariable", "never_below",
			"The least it can be: a number, or the name of another variable. Empty is no limit." },
	{ "TWMachineVariable", "share",
			"How full it starts, for At A Share. 50 is half way from the least it can be to the most." },
	{ "TWMachineVariable", "starting_node", "The node it starts with." },
	{ "TWMachineVariable", "starts",
			"At Its Starting Value starts with the default value, Full with the most it can be, and At A Share with part of that." },

	{ "TWRunProgramAction", "start_process",
			"A function that starts programs in place of the system, for tests. It is given the path and the arguments, and answers with a number above 0 when the program has started." },
};

// Looks at this one class and not at its parents, which are left to doc_of. Null says that the
// class has no text for the setting. The caller only borrows the pointer and must not free it.
const char *help_of(const StringName &class_name, const StringName &setting) {
	// The record comes before the table, so where both have a text for the same setting, the
	// record's is shown. Without a record the table is the only source.
	if (const KindRecord *kind = record_of_class(class_name)) {
		// For the class itself the record has the last word, even if its help is null. A table row
		// with an empty setting would therefore have no effect for a class that has a record.
		if (setting.is_empty()) {
			return kind->help;
		}
		// When no setting of the record fits, control falls through to the table instead of
		// returning. That is what lets a row such as start_process of TWRunProgramAction answer
		// for a property that the record leaves out.
		for (const SettingRecord &own : kind->settings) {
			if (own.property.name == setting) {
				// Returned as it is. A null would pass over the table rows of this class, and
				// doc_of would go on with the parent.
				return own.help;
			}
		}
	}
	for (const HelpRow &row : rows) {
		// The class is compared first, so the setting's name is only made for rows of the right
		// class. Asked for color of TWMachineNote, the rows above that class fail the first test,
		// its row with the empty setting fails the second, and the next one returns "The colour
		// behind the note."
		if (class_name == StringName(row.class_name) && setting == StringName(row.setting)) {
			return row.text;
		}
	}
	// Null and not an empty text, because doc_of has to tell a class that is silent from one that
	// has answered.
	return nullptr;
}

} // namespace

// The class name is taken by value since the loop writes over it while it climbs. The setting
// stays the same throughout, and the nearest class with a text wins over those above it. Take
// update_interval, asked of a class below TWMachineAction that has no text for it: each pass gets
// null and moves one class up, until the row of TWMachineAction answers.
String godot::doc_of(StringName class_name, const StringName &setting) {
	// The loop ends when a text is found, after a single pass when the class itself was asked
	// about, or when the climb has gone past Object, whose parent is an empty name. An empty name
	// from the caller skips it altogether.
	while (!class_name.is_empty()) {
		if (const char *text = help_of(class_name, setting)) {
			// Made with utf8() because String's constructor from a plain C string reads the bytes
			// as Latin-1, which would garble any character beyond ASCII.
			return String::utf8(text);
		}
		// A class that says nothing of itself isn't what its parent is.
		class_name =
				setting.is_empty() ? StringName() : ClassDBSingleton::get_singleton()->get_parent_class(class_name);
	}
	// Having no help is an ordinary outcome, told by an empty string and without an error message.
	return String();
}
