/*
 * Calls a method on something found by name: an engine singleton, an autoload, a script class or
 * an engine class, tried in that order. make_plan finds whom to call and what the method takes,
 * plan_of keeps that for as long as the settings stay the same, and call_static fits the
 * arguments, makes the call and stores the result. call_problem goes through the same names for
 * the editor, where it can only describe what is wrong. A change to the order or the rules of one
 * has to be made in the other too.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/calls.hpp"
#include "toolbox/nodes/node_classes.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

// The order is that of the texts in _warn_static, with WRONG_COUNT last, since it is also what an
// unknown number turns into.
enum { NOT_PICKED, TOO_MANY, NOT_STATIC, NO_SUCH_METHOD, NO_STATIC_METHOD, NO_SUCH_CLASS, WRONG_COUNT };

class TWCallStaticMethodAction : public TWMachineAction {
	TW_KIND(TWCallStaticMethodAction, TWMachineAction,
			"Call a method that belongs to a class, not to a node in the scene, with up to two arguments, and keep what it gives back. That could be the time of day from Godot's Time, the name of the computer's system from OS, whether a file is there from FileAccess, or a static func of one of your class_name scripts, such as a sum your game does in several places. Call Method calls something on a node in the scene. This one needs no node. An autoload, a node Godot keeps for the whole game, can be named here too.")

	StringName class_or_singleton;
	StringName method_name;
	int64_t argument_count = 0;
	Variant argument_1;
	Variant argument_2;
	StringName store_result_in;

	// Whom to call, and what the method takes.
	struct Plan {
		// The object, or the name of the engine's class. Nil, after a warning, for a call that can't be made.
		Variant callee;
		// The method's "args" list from its record, kept so that the values can be fitted at each
		// call without looking the method up again.
		Array takes;
	};
	// The last one, with the settings that led there.
	struct Memory {
		// The plan holds good only together with the three settings below, which plan_of compares
		// before using it again.
		Plan plan;
		StringName called;
		StringName method;
		int64_t count = 0;
	};

	String summary_default() const override {
		if (class_or_singleton.is_empty() || method_name.is_empty()) {
			return "Pick a class and a method to call";
		}
		const String called = vformat("%s.%s", class_or_singleton, method_name);
		// With somewhere to store the result the line reads like an assignment, such as "now =
		// Time.get_ticks_msec".
		return store_result_in.is_empty() ? vformat("Call %s", called) : vformat("%s = %s", store_result_in, called);
	}

	// For the editor. Empty when nothing is wrong, or only the running game can tell.
	TW_BOUND(String, call_problem) const;

	void _warn_static(TWMachineBase *m, int32_t index, int32_t which, const String &named, int64_t least, int64_t most,
			int64_t count) const {
		static constexpr Warning warnings[] = {
			"Call Static Method on {machine} has {missing}, so nothing is called. Pick the class and the method to call.",
			"Call Static Method on {machine}: Argument Count is {argument_count}, and a method can be handed 0, 1 or 2 values here, so nothing is called. Set it to one of those.",
			"Call Static Method on {machine}: {named}'s {method} is not a static func, so it needs a node with the script to be called on and nothing happens. Use Call Method on that node, or mark the func static.",
			"Call Static Method on {machine}: {named} can do nothing called \"{method}\", so nothing happens. Check the spelling against the list of what it can do.",
			"Call Static Method on {machine}: {named} has no static method called \"{method}\", so nothing happens. Only a method marked static can be called without an object. Call Method calls the others on a node.",
			"Call Static Method on {machine}: there is no class, singleton or autoload called {named}, so nothing is called. Check the spelling. Capitals count, as in FileAccess.",
			"Call Static Method on {machine}: {named}.{method} takes {takes} {values}, and Argument Count hands it {count}, so nothing is called. Set Argument Count to {takes}.",
		};
		const Takes takes = { least, most };
		// An empty name means that no class was picked. NOT_PICKED with a name must then be about
		// the method, so one text serves both.
		report_warning(warnings, which >= 0 && which < WRONG_COUNT ? which : WRONG_COUNT, m, index,
				{ { "missing", named.is_empty() ? "no class picked" : "no method picked" },
						{ "argument_count", argument_count }, { "named", named }, { "method", method_name },
						{ "takes", takes.in_words("%d to %d") }, { "values", takes.values() }, { "count", count } });
	}
	// Gets the argument list from the plan that was just tried, so it needs no second lookup.
	TW_WARNING(_warn_value, TWMachineBase *m, int32_t index, int64_t place, const Array &takes) {
		report_unfit_argument("Call Static Method", m, index,
				vformat("%s.%s", String(class_or_singleton).strip_edges(), method_name), place, takes,
				place == 1 ? argument_1 : argument_2);
	}
};

using CallStatic = TWCallStaticMethodAction;

// Empty when neither the class nor any of its parents has a static method of that name. The name
// is taken by value because the loop moves it up the family.
static Dictionary static_record_of(StringName engine_class, const StringName &method) {
	const ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	// Ends when the parent of the topmost class comes back as a name that is no class.
	for (; classes->class_exists(engine_class); engine_class = classes->get_parent_class(engine_class)) {
		// With true the list holds only what this class adds itself, and the parents get their own
		// turn. A method of that name which isn't static doesn't end the search.
		const Dictionary record = record_named(classes->class_get_method_list(engine_class, true), method);
		if (is_static(record)) {
			return record;
		}
	}
	return Dictionary();
}

// Nil when there is none. It is only handled as a value: an Object * binds it to this library, and the engine ends some
// of its singletons when that is gone.
static Variant singleton_named(const String &name) {
	Engine *engine = Engine::get_singleton();
	// Asked first, because the engine prints an error for a singleton it doesn't have. Going
	// through call keeps the answer a Variant.
	return engine->has_singleton(name) ? engine->call(TW_NAME("get_singleton"), name) : Variant();
}

// Asks the object for its own list through the Variant, so a singleton never has to be turned into
// a pointer here.
static Dictionary record_of_value(Variant object, const StringName &method) {
	return record_named(object.call(TW_NAME("get_method_list")), method);
}

// Read from the project's settings, so it also answers in the editor, where the autoload itself
// may not be running.
static bool is_autoload(const String &name) {
	return ProjectSettings::get_singleton()->has_setting("autoload/" + name);
}

// The first problem found, in words. The values of the arguments are not looked at, only how many
// there are.
String CallStatic::call_problem() const {
	const String named = String(class_or_singleton).strip_edges();
	// Settings that are still being filled in are not reported as a problem.
	if (named.is_empty() || method_name.is_empty()) {
		return String();
	}
	Dictionary record;
	// Singletons come first, as in make_plan, so a name that is also an engine class is taken as
	// the object.
	if (const Variant singleton = singleton_named(named); !holds_nothing(singleton)) {
		if (!singleton.has_method(method_name)) {
			return vformat("%s can do nothing called %s", named, method_name);
		}
		record = unmoved(record_of_value(singleton, method_name));
	} else if (is_autoload(named)) {
		// What an autoload can do is left for the running game to find out.
		return String();
	} else if (const Ref<Script> script = script_of_class(named); script.is_valid()) {
		record = unmoved(method_record_of(script.ptr(), method_name));
		// An empty record isn't static either, so this covers both a missing method and one that
		// needs an object, and the text tells them apart.
		if (!is_static(record)) {
			return vformat(record.is_empty()
							? "%s has nothing called %s"
							: "%s's %s is not a static func, so it needs a node to be called on. Use Call Method on that node",
					named, method_name);
		}
	} else if (!ClassDBSingleton::get_singleton()->class_exists(named)) {
		return vformat("there is no class, singleton or autoload called %s", named);
	} else if (record = unmoved(static_record_of(named, method_name)); record.is_empty()) {
		return vformat("%s has no static method called %s. Call Method calls the others on a node", named, method_name);
	}
	// Reached only with a record in hand, since each branch without one has returned.
	Takes takes;
	return takes_count(record, argument_count, takes)
			? String()
			: vformat("%s.%s takes %s, and Argument Count is %d", named, method_name, takes.in_words("%d to %d"),
					  argument_count);
}

// An autoload or a script. Null for any other name.
static Variant node_or_script_named(const Work<CallStatic> &work, const String &named) {
	// Autoloads sit right under the root, by their name. Without a tree, or when the node isn't
	// there, the name can still be that of a script class.
	if (Node *autoload =
					is_autoload(named) && work.tree() ? work.tree()->get_root()->get_node_or_null(named) : nullptr) {
		return autoload;
	}
	const Ref<Script> script = script_of_class(named);
	return script.is_valid() ? Variant(script) : Variant();
}

using Plan = CallStatic::Plan;

// Returns a plan with a nil callee whenever the call can't be made, after giving exactly one
// warning. The cheap checks of the settings come before the lookups.
static Plan make_plan(Work<CallStatic> &work) {
	const String named = String(work->class_or_singleton).strip_edges();
	const StringName method = work->method_name;
	const int64_t count = work->argument_count;
	Takes takes;
	// Takes is captured by reference, so a wrong count is reported with the numbers takes_count
	// has just filled in. For the earlier causes they are still as they started.
	const auto refuse = [&](int32_t cause) {
		TW_WARN(work, _warn_static, cause, named, takes.least, takes.most, count);
		return Plan();
	};
	// The last step for each kind of callee: whoever was found, the count has to suit the method.
	const auto plan = [&](const Variant &callee, const Dictionary &record) {
		return takes_count(record, count, takes) ? Plan{ callee, record.get("args", Array()) } : refuse(WRONG_COUNT);
	};
	if (named.is_empty() || method.is_empty()) {
		return refuse(NOT_PICKED);
	}
	// Keeps the count within what Arguments can be asked for in call_static, which doesn't check
	// it again.
	if (count < 0 || count > most_arguments) {
		return refuse(TOO_MANY);
	}
	if (const Variant singleton = singleton_named(named); !holds_nothing(singleton)) {
		if (!singleton.has_method(method)) {
			return refuse(NO_SUCH_METHOD);
		}
		return plan(singleton, record_of_value(singleton, method));
	}
	// Stays in a Variant for the rest of the function, so that a script is not let go while the
	// bare pointer below is in use.
	const Variant held = node_or_script_named(work, named);
	if (Object *object = object_in(held)) {
		const Dictionary record = method_record_of(object, method);
		// A script answers to its static funcs only. When its record lists the method and it still
		// can't be called, the method is there but needs an object, and that gets a text of its
		// own.
		if (!object->has_method(method)) {
			return refuse(Object::cast_to<Script>(object) && !record.is_empty() ? NOT_STATIC : NO_SUCH_METHOD);
		}
		return plan(held, record);
	}
	if (!ClassDBSingleton::get_singleton()->class_exists(named)) {
		return refuse(NO_SUCH_CLASS);
	}
	const Dictionary record = static_record_of(named, method);
	if (record.is_empty()) {
		return refuse(NO_STATIC_METHOD);
	}
	// The callee is a name here and not an object, which is how call_static knows to go through
	// ClassDB.
	return plan(StringName(named), record);
}

// The reference points into the action's memory, and the next plan made there overwrites it.
static const Plan &plan_of(Work<CallStatic> &work) {
	auto &last = work.own();
	// A plan that failed has no callee, so it is made again each time, and works as soon as what
	// was missing turns up.
	if (holds_nothing(last.plan.callee) || !is_same(last.called, work->class_or_singleton) ||
			!is_same(last.method, work->method_name) || last.count != work->argument_count) {
		// The plan is stored with the settings it came from. Leaving one of them out would let a
		// change of that setting go unnoticed and call the old method.
		last = { make_plan(work), work->class_or_singleton, work->method_name, work->argument_count };
	}
	return last.plan;
}

static void call_static(Work<CallStatic> &work) {
	// A copy: the call may lead back here, and to another.
	Plan plan = plan_of(work);
	// The warning was already given when the plan was made.
	if (plan.callee.get_type() == Variant::NIL) {
		return;
	}
	Arguments arguments(*work, work->argument_count);
	// The plan settled only the number of values. Whether they suit the method is checked at each
	// call, as they may come out differently.
	if (const int64_t unfit = arguments.fit_to(plan.takes); unfit > 0) {
		return TW_WARN(work, _warn_value, unfit, plan.takes);
	}
	// A copy as well, so the name holds while the called method runs, even if that changes the
	// setting.
	const StringName method = work->method_name;
	// Passes on as many values as the count says. An object is called directly, be it a singleton,
	// an autoload or a script, and a class name goes to class_call_static.
	const Variant result = arguments.handed_to([&](const auto &...values) {
		return plan.callee.get_type() == Variant::OBJECT
				? plan.callee.call(method, values...)
				: ClassDBSingleton::get_singleton()->class_call_static(plan.callee, method, values...);
	});
	work.store(work->store_result_in, result);
}

static const NativeHelperEntry global_script_entry("call_static_global_script", helper_of<&script_of_class>);
static const NativeHelperEntry native_record_entry("call_static_native_record", helper_of<&static_record_of>);
static const NativeHelperEntry method_record_entry("call_static_method_record", helper_of<&method_record_of>);

TW_DESCRIBE(TWCallStaticMethodAction) {
	// The leading :: has the name looked up outside the class, where the function above is.
	kind.does<::call_static>();

	TW_SETTING(class_or_singleton,
			"The class to call, by its name. It can be one of Godot's singletons (such as Time, OS or Input), one of Godot's classes with static methods (such as FileAccess), or a class_name script in your project.");
	TW_SETTING(method_name,
			"The method's name, exactly as it is spelled in the class, with no brackets, for example get_time_string_from_system, get_name or file_exists.");
	TW_SETTING(argument_count,
			"How many values to hand the method (0, 1 or 2). Raise it and that many boxes appear below.")
			.range("0,2,1,hide_slider");
	TW_SETTING(argument_1, "First value handed to the method.").shown_when(hands_over<self_type, 1>);
	TW_SETTING(argument_2, "Second value handed to the method.").shown_when(hands_over<self_type, 2>);
	TW_SETTING(store_result_in, "Store what the method returns in this variable. Empty ignores the result.");

	TW_METHOD(_warn_static, "m", "index", "which", "named", "least", "most", "count", DEFVAL(String()), DEFVAL(0),
			DEFVAL(0), DEFVAL(0));
}
