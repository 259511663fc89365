// Lines on the screen, and the forms that values take in them.

#include "ui.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;
using namespace test;

// Calls a static function of the class by name through ClassDB. Arguments that don't fit give a
// report and an empty text, so a mistake in a test shows up as a failed comparison and not as a
// crash.
static String helper(const char *p_name, const Array &p_arguments) {
	return ClassDBSingleton::get_singleton()->class_call_static("TWMachineBase", "native_helper", p_name, p_arguments);
}

TEST("A value is shown in the form that its hole asks for") {
	Array deep = Array::make(1);
	// Ends with 501 arrays inside one another. Writing them out has to stop at some depth and give
	// "...", or it would recurse through them all.
	for (int i = 0; i < 500; i++) {
		deep = Array::make(deep);
	}
	const Ref<Resource> sword = resource("Resource");
	sword->set_path("res://items/sword.tres");
	// Elapsed time is cut down and time left is rounded up: 75.9 gives 1:15, but 58.5 left gives
	// 0:59. A tiny excess such as 59.00005 is not carried to 1:00. Halves go away from zero, so
	// -0.125 is -13% and -7.5 is -008. A form that doesn't suit the value, such as digits for a
	// text, leaves it as it is.
	const struct {
		Variant value;
		const char *how;
		const char *shown;
	} cases[] = {
		{ 75.9, "mm:ss", "1:15" },
		{ 3725, "m:ss", "62:05" },
		{ -5, "mm:ss", "0:00" },
		{ Math::NaN, "mm:ss", "0:00" },
		{ 58.5, "mm:ss left", "0:59" },
		{ 59.00005, "m:ss left", "0:59" },
		{ 0, "mm:ss left", "0:00" },
		{ 3725, "hh:mm:ss", "1:02:05" },
		{ 59, "h:mm:ss", "0:00:59" },
		{ 0.456, "%", "46%" },
		{ -0.125, "%", "-13%" },
		{ Math::NaN, "%", "0%" },
		{ 3.14159, "0.00", "3.14" },
		{ 2, "0.00", "2.00" },
		{ 3.14, "00.0", "3.1" },
		{ 3.14, "0.", "3" },
		{ Math::INF, "0.00", "inf" },
		{ 7, "000", "007" },
		{ -7.5, "000", "-008" },
		{ 1234, "000", "1234" },
		{ Math::INF, "0", "inf" },
		{ "2", "0.00", "2" },
		{ true, "000", "true" },
		{ 2.5, "MM:SS", "2.5" },
		{ 3.0, "", "3" },
		{ Variant(), "", "" },
		{ Vector3(1, 2.5, 0), "0.0", "(1.0, 2.5, 0.0)" },
		{ Color(1, 0, 0, 0.5), "", "#ff000080" },
		{ sword, "", "sword.tres" },
		{ dictionary({ { "a", 1 }, { "b", 2.5 } }), "", "a: 1, b: 2.5" },
		{ deep, "", "..." },
	};
	for (const auto &[value, how, shown] : cases) {
		CHECK_EQ(helper("shown_as", Array::make(value, how)), shown);
	}

	const Node *machine = doing("TWWaitAction", {}, { { "score", 42 }, { "odd", "{score}" } });
	// Holes are filled in one pass: "odd" brings in "{score}" and it stays as written. Only the
	// inner braces of "{{score}}" form a hole, and the target 1 is no node, so it reads "?".
	CHECK_EQ(helper("fill_in", Array::make("{{score}} a}b {odd} {target:0}", machine, 1, Dictionary())),
			"{42} a}b {score} ?");
	// A value handed in comes before the machine's own 42 and is put in as it stands, without the
	// form 000.
	CHECK_EQ(helper("fill_in", Array::make("{score:000}", machine, machine, dictionary({ { "score", 2.0 } }))), "2.0");
	Reports reports;
	CHECK_EQ(helper("fill_in", Array::make("{score}", machine, machine)), "");
	CHECK(reports.take().contains("p_arguments.size() != 4"));
}

TEST("A line follows its variables, and is read back without its tags") {
	Node *label = in_tree(node("Label", "Score"));
	const Screen score(label, "TWSetTextAction", {}, { { "score", 1 } });
	CHECK_EQ(text_in(label), "Score: 1");
	score.set("score", 2);
	play();
	CHECK_EQ(text_in(label), "Score: 2");
	CHECK(!score.is_finished());

	Node *rich = in_tree(node("RichTextLabel", "Hero", { { "bbcode_enabled", true } }));
	// Here the line itself comes from a variable and its holes are filled, so a change to "hp" has
	// to reach the label though "line" stays the same.
	const Screen line(rich, "TWSetTextAction", { { "text_variable", "line" } },
			{ { "line", "[b]{target}[/b] HP {hp}" }, { "hp", 3 } });
	const Screen read(
			rich, "TWGetTextAction", { { "store_in", "words" }, { "run_mode", 1 } }, { { "words", StringName() } });
	line.set("hp", 4);
	play();
	CHECK_EQ(read["words"], Variant(StringName("Hero HP 4")));
}

TEST("The player types into a line that shows what is typed") {
	Node *name = in_tree(node("LineEdit", "Name"));
	const Screen shown(name, "TWSetTextAction", { { "text_variable", "name" } }, { { "name", "A" } });
	// Godot emits text_changed for typing but not for a text set from code, so writing the line
	// back doesn't start a loop.
	name->connect("text_changed", callable([&](const Array &typed) {
		shown.set("name", typed[0]);
		return Variant();
	}));
	name->call("grab_focus");
	for (const char32_t letter : { U'D', U'a' }) {
		input("InputEventKey", { { "unicode", int64_t(letter) }, { "pressed", true } });
		play();
	}
	// The caret starts before the "A". If writing the text back moved it to the start, the second
	// letter would give "aDA".
	CHECK_EQ(text_in(name), "DaA");
}

TEST("A line that is typed out is whole when it ends, is skipped or is left") {
	for (const char *kind : { "Label", "RichTextLabel" }) {
		Node *label = in_tree(node(kind, "Words"));
		const Screen typing(label, "TWSetTextAction",
				{ { "text", "0123456789" }, { "reveal_seconds", 1 }, { "skip_input", "ui_accept" } });
		CHECK_EQ(label->get("visible_characters"), Variant(0));
		// At 60 frames a second this is 0.55 s, enough for 5 of 10 letters in one second.
		play(33);
		CHECK_EQ(label->get("visible_characters"), Variant(5));
		typing.send("leave");
		CHECK_EQ(label->get("visible_characters"), Variant(-1));

		typing.send("back");
		play(5);
		CHECK(!typing.is_finished());
		tap("ui_accept");
		CHECK(typing.is_finished());
		CHECK_EQ(label->get("visible_characters"), Variant(-1));

		// From here on the share is the design's own.
		label->set("visible_ratio", 0.5);
		// The tap has ended the typing, so leaving has nothing to complete and must not touch the
		// share.
		typing.send("leave");
		CHECK_EQ(label->get("visible_ratio"), Variant(0.5));
		memdelete(label);
	}
}
