#pragma once

#include "class_order.hpp"
#include "helper_of.hpp"
#include "wording.hpp"
#include "work.hpp"

#include "base/addon_scripts.hpp"
#include "base/nodes.hpp"
#include "base/places.hpp"
#include "design/kind_record.hpp"
#include "editor/inspector.hpp"
#include "editor/names_used.hpp"
#include "machine/machine.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <functional>
#include <map>
#include <tuple>

// Everything about a kind of action or condition stands in one file: its class with the settings, their declaration,
// the caption, the warnings and what it does. From the declaration follow the properties, the inspector's rules, the
// help, the 2D values and the registries' entries.
//
//     class TWWaitAction : public TWMachineAction {
//         TW_KIND(TWWaitAction, TWMachineAction, "Wait a number of seconds, then finish.")
//
//         double seconds = 1.0;
//
//         String summary_default() const override;
//     };
//
//     static void start(Work<TWWaitAction> &work) {
//         work.finish_after(work->seconds);
//     }
//
//     TW_DESCRIBE(TWWaitAction) {
//         kind.enter<start>();
//         TW_SETTING(seconds, "How long to wait.").seconds();
//     }

// Goes where GDCLASS goes, with what game makers read of the kind. What follows is public.
#define TW_KIND(m_class, m_parent, m_help)                                                                             \
	GDCLASS(m_class, m_parent)                                                                                         \
                                                                                                                       \
	friend class Kind<m_class>;                                                                                        \
	static inline const KindRecord *own_record = nullptr;                                                              \
	/* The engine files a method under the class that its pointer names, so these can't stand in the base. */          \
	template <auto Field>                                                                                              \
	BoundField<Field> read_field() const {                                                                             \
		return BoundField<Field>(this->*Field);                                                                        \
	}                                                                                                                  \
	template <auto Field, auto... Then>                                                                                \
	void write_field(BoundField<Field> p_value) {                                                                      \
		this->*Field = FieldType<Field>(std::move(p_value));                                                           \
		(..., (this->*Then)());                                                                                        \
	}                                                                                                                  \
	template <auto Field, auto... Then>                                                                                \
	void set_field(BoundField<Field> p_value) {                                                                        \
		const InspectorRows rows(this);                                                                                \
		write_field<Field, Then...>(p_value);                                                                          \
	}                                                                                                                  \
	template <auto Method, typename R, typename... Params>                                                             \
	R call_const(Shown<Params>... p_arguments) const {                                                                 \
		/* It answers nothing, so it words a warning. */                                                               \
		if constexpr (std::is_void_v<R>) {                                                                             \
			if (!own_record->may_warn(std::get<0>(std::tie(p_arguments...)))) {                                        \
				return;                                                                                                \
			}                                                                                                          \
		}                                                                                                              \
		return (this->*Method)(p_arguments...);                                                                        \
	}                                                                                                                  \
	template <auto Method, typename R, typename... Params>                                                             \
	R call_plain(Shown<Params>... p_arguments) {                                                                       \
		return (this->*Method)(p_arguments...);                                                                        \
	}                                                                                                                  \
	static void describe(Kind<m_class> &kind);                                                                         \
                                                                                                                       \
protected:                                                                                                             \
	static void _bind_methods() {                                                                                      \
		Kind<m_class>::declare(m_class::own_record, __FILE__, m_help);                                                 \
	}                                                                                                                  \
                                                                                                                       \
public:                                                                                                                \
	const KindRecord *kind_record() const override {                                                                   \
		return own_record;                                                                                             \
	}

// Makes the kind known, and opens the function that declares it. That speaks to `kind`.
#define TW_DESCRIBE(m_class)                                                                                           \
	static const ClassEntry m_class##_entry(#m_class, [] { GDREGISTER_CLASS(m_class); });                              \
	void m_class::describe(Kind<m_class> &kind)

// Declares the setting that a field holds, and tells game makers what it is and when to use it. What its setter should
// call besides goes last:
//     TW_SETTING(feel, "Fills in the numbers below.", &self_type::take_feel)
#define TW_SETTING(m_field, m_help, ...) kind.setting<&self_type::m_field, ##__VA_ARGS__>(#m_field, m_help)

// Goes where the declaration of a method or a static does that scripts may call too. They find it under its name, with
// those of its parameters:
//     TW_BOUND(static bool, is_on, Node *light) {
#define TW_BOUND(m_type, m_method, ...)                                                                                \
	static void m_method##_binder() {                                                                                  \
		Kind<self_type>::bind_as_written<&self_type::m_method>(#m_method, #__VA_ARGS__);                               \
	}                                                                                                                  \
	static inline BoundWithClass<self_type> m_method##_bound{ m_method##_binder };                                     \
	m_type m_method(__VA_ARGS__)
// The same for what words a warning, and is called by TW_WARN and TW_REFUSE:
//     TW_WARNING(_warn_send, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
#define TW_WARNING(m_method, ...) TW_BOUND(void, m_method, __VA_ARGS__) const
// One that is a single sentence, and what fills its holes, if it has others than the machine's:
//     TW_PLAIN_WARNING(_warn_no_rows, "Find Row on {machine}: {table} has no rows yet.", { "table", file_of_table() })
#define TW_PLAIN_WARNING(m_method, m_sentence, ...)                                                                    \
	TW_WARNING(m_method, TWMachineBase *m, int32_t index) {                                                            \
		report_warning(m_sentence, m, index, { __VA_ARGS__ });                                                         \
	}
// The same for one that is told of something by whoever warns, and may choose its sentence by that:
//     TW_PLAIN_WARNING_OF(_warn_copy, const String &why, "Copy Folder on {machine}: {why}", { "why", why })
#define TW_PLAIN_WARNING_OF(m_method, m_subject, m_sentence, ...)                                                      \
	TW_WARNING(m_method, TWMachineBase *m, int32_t index, m_subject) {                                                 \
		report_warning(m_sentence, m, index, { __VA_ARGS__ });                                                         \
	}

// Binds one whose arguments have other names for scripts, or a DEFVAL():
//     TW_METHOD(_warn_carry, "m", "index", "which", "thing", DEFVAL(Variant()));
#define TW_METHOD(m_method, ...) kind.method<&self_type::m_method>(#m_method, ##__VA_ARGS__)

// A choice that a setting offers. The constants are bound and named in the inspector from this one list.
//     TW_ENUM(Operation, SET, ADD, MULTIPLY)
#define TW_ENUM(m_name, ...)                                                                                           \
	enum m_name : int64_t { __VA_ARGS__ };                                                                             \
	static EnumText text_of_enum(m_name) {                                                                             \
		return { #m_name, #__VA_ARGS__ };                                                                              \
	}

namespace godot {

// Our own code calls a kind's methods with any machine. To scripts they take the node.
template <typename P>
using Shown = std::conditional_t<std::is_same_v<P, TWMachineBase *>, TWMachine *, P>;

struct EnumText {
	const char *name;
	const char *constants;
};

// As the inspector offers it: label_of(text_of_enum(operation), operation) is "Pick Random". Empty for no choice.
String label_of(const EnumText &p_enum, int64_t p_value);

template <typename V, typename... Choices>
constexpr bool is_any_of(V p_value, Choices... p_choices) {
	return (... || (p_value == p_choices));
}

template <auto Field>
struct FieldOf;
template <typename T, typename V, V T::*Field>
struct FieldOf<Field> {
	using Type = V;
	// Choices are numbers to the engine, so that an enum needs no word of its own outside its class.
	using Bound = std::conditional_t<std::is_enum_v<V>, int64_t, V>;
};
template <auto Field>
using FieldType = typename FieldOf<Field>::Type;
template <auto Field>
using BoundField = typename FieldOf<Field>::Bound;

// What else there is to say of one setting, after TW_SETTING().
template <typename T>
class Setting {
public:
	explicit Setting(SettingRecord &p_record) : record(p_record) {}

	// "0,4,0.01,or_greater,hide_slider"
	Setting &range(const char *p_range) { return hint(PROPERTY_HINT_RANGE, String::utf8(p_range)); }
	// Of anything that has no most.
	Setting &amount() { return range("0,100,0.01,or_greater,hide_slider"); }
	Setting &seconds() { return range("0,10,0.001,or_greater,suffix:s,hide_slider"); }
	Setting &hint(PropertyHint p_hint, const String &p_text = String()) {
		record.property.hint = p_hint;
		record.property.hint_string = p_text;
		return *this;
	}
	// A resource whose class is one of the add-on's scripts.
	Setting &resource(const char *p_class) {
		record.property.class_name = p_class;
		return hint(PROPERTY_HINT_RESOURCE_TYPE, p_class);
	}
	// A number whose constants stand in one of the add-on's scripts: "TWDataReach.From", "A File:0,A Variable:1".
	Setting &choice(const char *p_enum, const char *p_values) {
		record.property.class_name = p_enum;
		record.property.usage |= PROPERTY_USAGE_CLASS_IS_ENUM;
		return hint(PROPERTY_HINT_ENUM, p_values);
	}
	// A setting that takes any type is declared with the type of its first value.
	Setting &declared(Variant::Type p_type) {
		record.property.type = p_type;
		return *this;
	}

	// A length or a speed: in 2D it is as many pixels as there are in its metres.
	Setting &metres() { return amount().in_2d("px"); }
	// A place or a way, for a setting that takes any type: in 2D it has two numbers.
	Setting &vector(const Vector2 &p_in_2d = Vector2()) { return declared(Variant::VECTOR3).in_2d(p_in_2d); }
	Setting &in_2d(const Variant &p_value) {
		record.in_2d = p_value;
		return *this;
	}
	Setting &only_in_2d() {
		record.only_in_2d = true;
		return *this;
	}
	Setting &only_in_3d() {
		record.only_in_3d = true;
		return *this;
	}
	// By a field, a method or a function of the kind. The setting is saved all the same.
	//     .shown_when(&self_type::falls)
	template <typename Rule>
	Setting &shown_when(Rule p_rule) {
		record.is_shown = [p_rule](const Object *p_holder) {
			return std::invoke(p_rule, *static_cast<const T *>(p_holder));
		};
		return *this;
	}
	// By a choice: .shown_for<&self_type::operation, GET, SET>()
	template <auto Choice, auto... Values>
	Setting &shown_for() {
		return shown_when([](const T &p_holder) { return is_any_of(p_holder.*Choice, Values...); });
	}
	template <auto Choice, auto... Values>
	Setting &hidden_for() {
		return shown_when([](const T &p_holder) { return !is_any_of(p_holder.*Choice, Values...); });
	}

private:
	SettingRecord &record;
};

// "TWMachineBase *m, int32_t which" makes a method that takes "m" and "which".
MethodDefinition method_as_written(const char *p_name, const char *p_parameters);

// What a class has bound besides what it describes.
template <typename T>
struct BoundWithClass : Enrolled<BoundWithClass<T>> {
	explicit BoundWithClass(void (*p_bind)()) : bind(p_bind) {}

	void (*const bind)();
};

class KindDeclaration {
public:
	// Where its name isn't the class's own in snake case. The key is the script's name too, unless it is told.
	void script(const char *p_name) { script_name = p_name; }
	void key(const char *p_key) { record->key = p_key; }

protected:
	// The record's place is where the class keeps it. The kind's front script lies in a folder of the same name as its
	// file.
	KindDeclaration(
			const StringName &p_class_name, const StringName &p_parent, const KindRecord **p_place, const char *p_file);

	KindRecord *record;
	String script_name;
	// By enum and by name, which is the order that scripts find them in. Two settings may offer the same choice.
	std::map<std::pair<String, String>, int64_t> constants;

	SettingRecord &add_setting(const char *p_name, Variant::Type p_type);
	void add_choice(SettingRecord &r_setting, const EnumText &p_enum);
	// Binds the constants and the properties, now that everything is said of them.
	void finish();
};

template <typename T>
class Kind : public KindDeclaration {
public:
	static void declare(const KindRecord *&r_record, const char *p_file, const char *p_help) {
		Kind<T> kind(r_record, p_file);
		kind.record->help = p_help;
		T::describe(kind);
		BoundWithClass<T>::each([](const BoundWithClass<T> &bound) { bound.bind(); });
		kind.finish();
	}

	// See TW_SETTING. The functions are called once the field is written. A name that the base's accessors have taken
	// gets its own under another.
	template <auto Field, auto... Then>
	Setting<T> setting(const char *p_name, const char *p_help, const char *p_accessors = nullptr) {
		using V = FieldType<Field>;
		const String accessors = p_accessors ? p_accessors : p_name;
		ClassDB::bind_method(D_METHOD("set_" + accessors, "value"), &T::template set_field<Field, Then...>);
		ClassDB::bind_method(D_METHOD("get_" + accessors), &T::template read_field<Field>);
		SettingRecord &added = add_setting(p_name, Variant::Type(GetTypeInfo<BoundField<Field>>::VARIANT_TYPE));
		added.accessors = accessors;
		added.help = p_help;
		added.write = [](Object *p_holder, const Variant &p_value) {
			static_cast<T *>(p_holder)->template write_field<Field, Then...>(p_value);
		};
		added.is_same = [](const Object *p_one, const Object *p_other) {
			return static_cast<const T *>(p_one)->*Field == static_cast<const T *>(p_other)->*Field;
		};
		if constexpr (std::is_enum_v<V>) {
			add_choice(added, T::text_of_enum(V()));
		} else {
			FieldHint<V>::give(added.property);
		}
		added.takes_any_type = std::is_same_v<V, Variant>;
		return Setting<T>(added);
	}

	// See TW_METHOD.
	template <auto Method, typename... Args>
	void method(const char *p_name, const Args &...p_arguments) {
		constexpr size_t names = (size_t(0) + ... + std::is_array_v<Args>);
		bind_row<Method>(p_name, std::tie(p_arguments...), std::make_index_sequence<names>(),
				std::make_index_sequence<sizeof...(Args) - names>());
	}
	// See TW_BOUND.
	template <auto Method>
	static void bind_as_written(const char *p_name, const char *p_parameters) {
		bind<Method>(method_as_written(p_name, p_parameters));
	}

	// What an action does. One that has no update isn't asked every frame.
	template <void (*F)(Work<T> &)>
	void enter() {
		record->enter = do_in_slot<F>;
	}
	template <void (*F)(Work<T> &, double)>
	void update() {
		record->update = do_in_slot<F, double>;
	}
	template <void (*F)(Work<T> &)>
	void exit() {
		record->exit = do_in_slot<F>;
	}
	// Does it on entering and finishes, or goes on doing it every frame, as the run mode says.
	template <void (*F)(Work<T> &)>
	void does() {
		enter<do_first<F>>();
		update<do_again<at_any_time<F>>>();
		record->ends = KindRecord::BY_RUN_MODE;
	}
	// For what tells apart by itself whether it is done once, as an answer may be a while in coming.
	void ends_by_run_mode() { record->ends = KindRecord::BY_RUN_MODE; }
	// does() for what may go by time: it is given the seconds since it was last done, which are 0 on entering.
	template <void (*F)(Work<T> &, double)>
	void does() {
		does<in_no_time<F>>();
		update<do_again<F>>();
	}
	// Does it on entering and finishes. Such a kind has no run mode.
	template <void (*F)(Work<T> &)>
	void does_once() {
		enter<do_and_finish<F>>();
		record->ends = KindRecord::AS_IT_STARTS;
	}
	// The same, but finished beforehand: for what moves the machine on, so that the state counts it as done by then.
	template <void (*F)(Work<T> &)>
	void finishes_and_does() {
		enter<finish_and_do<F>>();
		record->ends = KindRecord::AS_IT_STARTS;
	}
	// Works in every frame from the first one after entering. No state waits for it.
	template <void (*F)(Work<T> &, double)>
	void goes_on() {
		enter<finish_at_once>();
		update<F>();
		record->ends = KindRecord::AS_IT_STARTS;
	}
	// What scripts ask of the kind by a number that only it gives a meaning to. They may ask at any time, so the
	// settings are read afresh.
	template <void (*F)(Work<T> &, int32_t)>
	void other() {
		record->other = [](TWMachineBase *p_machine, Object *p_action, int32_t p_index, int32_t p_what) {
			if (read_variables_for(p_machine, p_action)) {
				do_in_slot<F>(p_machine, p_action, p_index, p_what);
			}
		};
	}

	// How does() begins, for a kind that sees to something else first.
	template <void (*F)(Work<T> &)>
	static void do_first(Work<T> &work) {
		const bool goes_on = work.every_frame();
		F(work);
		if (!goes_on) {
			work.finish();
		}
	}

	// How a condition finds its plain answer.
	template <bool (*F)(Question<T> &)>
	void check() {
		record->check = [](TWMachineBase *p_machine, Object *p_condition) {
			Question<T> question(p_machine, p_condition);
			return F(question);
		};
	}

private:
	template <auto Method, typename Row, size_t... Name, size_t... Default>
	static void bind_row(
			const char *p_name, const Row &p_row, std::index_sequence<Name...>, std::index_sequence<Default...>) {
		bind<Method>(D_METHOD(p_name, std::get<Name>(p_row)...), std::get<sizeof...(Name) + Default>(p_row)...);
	}
	template <auto Method, typename... Defaults>
	static void bind(const MethodDefinition &p_definition, const Defaults &...p_defaults) {
		if constexpr (std::is_member_function_pointer_v<decltype(Method)>) {
			ClassDB::bind_method(p_definition, shown<Method>(Method), p_defaults...);
		} else {
			ClassDB::bind_static_method(T::get_class_static(), p_definition, shown<Method>(Method), p_defaults...);
		}
	}
	// The class may be a base that several kinds share.
	template <auto Method, typename C, typename R, typename... Params>
	static auto shown(R (C::*)(Params...) const) {
		return &T::template call_const<Method, R, Params...>;
	}
	template <auto Method, typename R, typename... Params>
	static auto shown(R (T::*)(Params...)) {
		return &T::template call_plain<Method, R, Params...>;
	}
	template <auto Function, typename R, typename... Params>
	static auto shown(R (*)(Params...)) {
		return +[](Shown<Params>... p_arguments) -> R { return Function(p_arguments...); };
	}

	template <auto F, typename... With>
	static void do_in_slot(TWMachineBase *p_machine, Object *p_action, int32_t p_index, With... p_with) {
		Work<T> work(p_machine, p_action, p_index);
		F(work, p_with...);
	}

	static void finish_at_once(Work<T> &work) { work.finish(); }
	template <void (*F)(Work<T> &)>
	static void do_and_finish(Work<T> &work) {
		F(work);
		work.finish();
	}
	template <void (*F)(Work<T> &)>
	static void finish_and_do(Work<T> &work) {
		work.finish();
		if (work.machine_exists()) {
			F(work);
		}
	}
	// A script may set the run mode back to Once while the state waits for the action.
	template <void (*F)(Work<T> &, double)>
	static void do_again(Work<T> &work, double p_delta) {
		if (work.every_frame()) {
			F(work, p_delta);
		} else {
			work.finish();
		}
	}
	template <void (*F)(Work<T> &, double)>
	static void in_no_time(Work<T> &work) {
		F(work, 0);
	}
	template <void (*F)(Work<T> &)>
	static void at_any_time(Work<T> &work, double) {
		F(work);
	}

	Kind(const KindRecord *&r_record, const char *p_file) :
			KindDeclaration(T::get_class_static(), T::get_parent_class_static(), &r_record, p_file) {}
};

// How an action is updated, for kinds that always answer the same.

// In physics frames.
class PhysicsAction : public TWMachineAction {
public:
	bool wants_physics_default() const override { return true; }
};

// No more once it has finished.
class ActionThatEnds : public TWMachineAction {
public:
	bool works_after_finishing_default() const override { return false; }
};

// Not at all: it does all there is to do as it is entered, or leaves the rest to somebody else, such as a tween. A
// script that extends one has to say so if it wants updates.
class ActionWithoutUpdates : public ActionThatEnds {
public:
	bool needs_every_tick_default() const override { return false; }
};

} // namespace godot
