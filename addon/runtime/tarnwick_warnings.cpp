/*
 * Pushes warnings to the engine, either each time or once per machine and cause. once and once_for
 * build the text of the cause and ask the shared Told whether it is new.
 */
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/utility_functions.hpp>
#include <script/cpp_script.hpp>

#include <map>
#include <set>

using namespace godot;

namespace {

// What each machine was warned of. Those without a machine share one entry.
class Told {
public:
	bool is_new(const Object *p_machine, const String &p_cause) {
		const uint64_t id = p_machine ? p_machine->get_instance_id() : 0;
		// Only a new machine makes the table grow, so known ones never pay for the sweep.
		if (causes.size() >= check_at && !causes.count(id)) {
			forget_the_gone();
		}
		return causes[id].insert(p_cause).second;
	}

private:
	std::map<uint64_t, std::set<String>> causes;
	size_t check_at = 64;

	void forget_the_gone() {
		for (auto entry = causes.begin(); entry != causes.end();) {
			entry = entry->first && !ObjectDB::get_instance(entry->first) ? causes.erase(entry) : std::next(entry);
		}
		// The limit grows with what is left: after 100 survivors the next sweep waits for 264
		// entries, so sweeps stay rare.
		check_at = causes.size() * 2 + 64;
	}
};

} // namespace

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_warnings.gd", "", [](ScriptBuilder &script) {
	const auto told = std::make_shared<Told>();

	script.static_method(
			D_METHOD("say", "message"), [](const String &message) { UtilityFunctions::push_warning(message); });
	script.static_method(D_METHOD("once", "machine", "index", "message"),
			[told](Object *machine, int64_t index, const String &message) {
				if (told->is_new(machine, itos(index) + ":" + message)) {
					UtilityFunctions::push_warning(message);
				}
			});
	script.static_method(D_METHOD("once_for", "machine", "key", "text"),
			[told](Object *machine, const String &key, const String &text) {
				// The text isn't part of the cause: the same key with other words stays silent.
				if (told->is_new(machine, "key:" + key)) {
					UtilityFunctions::push_warning(text);
				}
			});
});
