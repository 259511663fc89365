/*
 * Checks the five quest actions with a quest titled Rats, made from the add-on's quest script.
 * Captions and warnings are compared as text, and the quest log is then asked directly whether
 * tracking followed the actions. The second test takes the log's script away and expects the
 * actions to finish all the same.
 */
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;
using namespace test;

static Ref<Resource> add_on_script(const char *p_name) {
	return ResourceLoader::get_singleton()->load(vformat("res://addons/tarnwick/runtime/%s.gd", p_name));
}

static Ref<Resource> rats() {
	return resource("Resource", { { "script", add_on_script("quest") }, { "title", "Rats" } });
}

TEST("Quest actions name their quest, and refuse one that is missing or in the wrong state") {
	const Ref<Resource> quest = rats();
	expect_captions({
			{ "TWStartQuestAction", {}, "Start quest (pick one)" },
			{ "TWCompleteQuestAction", { { "quest", quest } }, "Complete quest Rats" },
			{ "TWTrackQuestAction", { { "quest", quest }, { "tracked", false } }, "Stop tracking quest Rats" },
	});
	expect_warnings({
			{ "TWStartQuestAction", {}, "Start Quest on Machine has no quest to begin." },
			{ "TWCompleteQuestAction", {}, "Complete Quest on Machine has no quest to complete." },
			{ "TWFailQuestAction", {}, "Fail Quest on Machine has no quest to fail." },
			{ "TWAbandonQuestAction", {}, "Abandon Quest on Machine has no quest to give up." },
			{ "TWTrackQuestAction", {}, "Track Quest on Machine has no quest to track." },
			{ "TWFailQuestAction", { { "quest", quest } },
					"Fail Quest on Machine: the quest \"Rats\" is not started," },
	});

	// The log must count Rats as tracked after this, without an action having switched tracking
	// on, which gives the next step something to switch off.
	doing("TWCompleteQuestAction", { { "quest", quest } });
	CHECK(bool(add_on_script("quests")->call("is_tracked", quest)));
	doing("TWTrackQuestAction", { { "quest", quest }, { "tracked", false } });
	CHECK(!add_on_script("quests")->call("is_tracked", quest));
}

TEST("Without a quest log, quest actions finish without a word") {
	begin_without({ "res://addons/tarnwick/runtime/quests.gd" });
	Reports reports;
	for (const char *kind : { "TWStartQuestAction", "TWCompleteQuestAction", "TWFailQuestAction",
				 "TWAbandonQuestAction", "TWTrackQuestAction" }) {
		// Each kind gets a newly made quest, so no state carries over from the action before.
		CHECK(bool(doing(kind, { { "quest", rats() } })->call("is_finished", 0)));
	}
	CHECK_EQ(reports.take(), String());
}
