/*
 * Sets a property on a node, once or on every frame. set_property() looks up the node, resolves
 * the name through named_on() and keeps the result in Memory, fits the value to the kind that the
 * property holds, and has set_on() write it. The first value of a type is checked before the write
 * and read back after it. Once a type has been taken, later runs skip both, which keeps Every
 * Frame cheap. A number that comes from a variable may be spread earlier, in
 * read_variables_default().
 */
#include "base/lists.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/properties.hpp"
#include "toolbox/nodes/property_tween.hpp"
#include "toolbox/physics/changes.hpp"

using namespace godot;

enum { NO_NODE, NO_PROPERTY, IS_A_COLOUR, NOT_TAKEN };

class TWSetPropertyAction : public TWMachineAction {
	TW_KIND(TWSetPropertyAction, TWMachineAction,
			"Set any property on any node, such as visible, modulate, text, speed, or whatever the node has. The property name can reach inside another value with a colon, for example \"position:y\" or \"material:albedo_color\". A material is usually shared by everything made from the same scene, so changing one inside it this way changes all of them. To tint one enemy alone, use Set Material Color. It sets the property once, when the state is entered. Set Run Mode to Every Frame only when the value has to be held against something else changing it, because on Every Frame nothing else can change that property while the state runs.")

	NodePath node_path;
	StringName property;
	Variant value = true;

	// Of the property, for as long as the same is set on the same node.
	struct Memory {
		// An id and not a pointer, so a node that was freed and replaced is noticed. No node has
		// the id 0, so the first run fills the memory.
		uint64_t node = 0;
		StringName property;
		std::shared_ptr<const PropertyName> name;
		// It says where the node is.
		bool is_place = false;
		// The type that the property held when it was looked up. It decides whether a number is
		// refused, written as text or spread over the parts.
		Variant::Type kind = Variant::NIL;
		// What it has taken before.
		Variant::Type took = Variant::VARIANT_MAX;
		// Carried over when the node or property changes, so NOT_TAKEN is told once for the whole
		// memory and not once for each node.
		bool was_told = false;
	};

	String summary_default() const override {
		return vformat("Set %s's %s to %s", name_in_line(node_path), property_in_line(property), said(value));
	}
	void read_variables_default(TWMachine *machine) override;

	TW_WARNING(_warn_set, TWMachineBase *m, int32_t index, int32_t which, Node *node, const Variant &now,
			const Variant &wanted) {
		if (which == NO_NODE) {
			report_warning(
					"Set Property on {machine}: {path} points at nothing, so nothing is set. Pick the node under Node.",
					m, index, { { "path", name_in_line(node_path) } });
		} else if (which == NO_PROPERTY) {
			report_warning(
					"Set Property on {machine} has no property picked, so nothing is set. Pick one from the list beside Property.",
					m, index);
		} else if (which == IS_A_COLOUR && node) {
			report_warning(
					"Set Property on {machine} left {property} as it was. It is a colour, so give it a colour, not a number.",
					m, vformat("colour:%d:%s", int64_t(node->get_instance_id()), property),
					{ { "property", property_in_line(property) } });
		} else if (which == NOT_TAKEN && node) {
			// A property that reads as nil is reported as missing, since the two look alike from
			// here.
			const String reason = holds_nothing(now)
					? String("it has no such property")
					: vformat("it holds %s, not %s", UtilityFunctions::type_string(now.get_type()),
							  UtilityFunctions::type_string(wanted.get_type()));
			report_warning(
					{ "Set Property could not set {property} on {node} to {wanted}: {reason}.", Told::EVERY_TIME }, m,
					index,
					{ { "property", property }, { "node", node }, { "wanted", UtilityFunctions::str(wanted) },
							{ "reason", reason } });
		}
	}
	// The kinds of value that have parts.
	TW_BOUND(static TypedArray<int>, parts) {
		// These are the kinds that spread() fills from one number, so a kind added there belongs
		// here too.
		return Array::make(Variant::VECTOR2, Variant::VECTOR3, Variant::VECTOR2I, Variant::VECTOR3I);
	}
};

// A number stands for each part of a value that has parts.
static Variant spread(const Variant &value, Variant::Type kind) {
	// Only whole and broken numbers are spread. A bool, a vector or nil comes back as it is, and
	// callers can tell by the unchanged type.
	if (value.get_type() != Variant::INT && value.get_type() != Variant::FLOAT) {
		return value;
	}
	const double number = value;
	// Clamped before it is narrowed, as 3000000000 doesn't fit into 32 bits. It becomes
	// 2147483647.
	const int32_t whole = int32_t(CLAMP(to_whole(number), int64_t(INT32_MIN), int64_t(INT32_MAX)));
	switch (kind) {
		case Variant::VECTOR2:
			return Vector2(number, number);
		case Variant::VECTOR3:
			return Vector3(number, number, number);
		case Variant::VECTOR2I:
			return Vector2i(whole, whole);
		case Variant::VECTOR3I:
			return Vector3i(whole, whole, whole);
		default:
			return value;
	}
}

void TWSetPropertyAction::read_variables_default(TWMachine *machine) {
	const StringName variable = get_from_variables().get(TW_NAME("value"), StringName());
	Dictionary typed = get_typed_in();
	// When nothing is noted as typed in, the field itself stands in for it, so this has to be read
	// before value is overwritten below.
	const Variant typed_value = typed.get(TW_NAME("value"), value);
	const Variant held = variable.is_empty() || !machine ? Variant() : machine->get_value(variable);
	const Variant spread_out = spread(held, typed_value.get_type());
	// The type only changes when a number was spread. In every other case, such as no variable or
	// no machine, the usual reading does all the work.
	if (spread_out.get_type() == held.get_type()) {
		TWMachineAction::read_variables_default(machine);
		return;
	}
	typed[TW_NAME("value")] = typed_value;
	// Other settings may be bound to variables as well. They are read without value, from a
	// duplicate, so that the erase doesn't unbind it in the action.
	if (get_from_variables().size() > 1) {
		VariablesBySetting others = get_from_variables().duplicate();
		others.erase(TW_NAME("value"));
		read_variables_into(this, others, typed, machine);
	}
	value = spread_out;
}

// Slashes may stand for the colons, where they aren't part of the property's own name.
static std::shared_ptr<const PropertyName> named_on(const Node *node, const StringName &property) {
	const String text = property;
	if (!text.contains("/") || text.contains(":")) {
		return property_named(property);
	}
	const PackedStringArray parts = text.split("/");
	// The longest name that the node has wins, and what follows it becomes the path inside. For
	// "theme_override_colors/font_color/r" all three parts name no property, but the first two do,
	// which gives "theme_override_colors/font_color:r". Where nothing matches, the name is used as
	// it was written.
	for (int64_t known = parts.size(); known > 0; known--) {
		const String whole = String("/").join(parts.slice(0, known));
		if (has_property(node, whole)) {
			return property_named(String(":").join(PackedStringArray(Array::make(whole)) + parts.slice(known)));
		}
	}
	return property_named(property);
}

static bool is_place(const StringName &whole) {
	return whole == TW_NAME("position") || whole == TW_NAME("global_position") || whole == TW_NAME("transform") ||
			whole == TW_NAME("global_transform");
}

// A place that is written ends the smoothing of whatever lies under the node, and a list may be long.
static bool is_there_already(Node *node, const TWSetPropertyAction::Memory &known, const Variant &value) {
	// Only worth asking once this type has been taken, and only for places and for what comes from
	// DICTIONARY on in Variant's order, which are dictionaries, arrays and packed arrays. Anything
	// else is simply written again.
	if (known.took != value.get_type() || !(known.is_place || value.get_type() >= Variant::DICTIONARY)) {
		return false;
	}
	const Placing placing(node);
	const NudgesOff bare(node);
	const Variant held = value_underneath(node, known.name->name);
	return known.is_place ? held == value : same_value(held, value);
}

static void set_on(Node *node, const TWSetPropertyAction::Memory &known, const Variant &value) {
	const bool stays = is_there_already(node, known, value);
	{
		const EndedChange earlier(node, known.name->name);
		if (!stays) {
			// The node must not share a list with the design.
			change_or_move_for_good(node, known.name->name, lazy_copy(value));
		}
	}
	// Whoever hears of the change may free it.
	Node *placed = known.is_place && !stays ? node_by_id(known.node) : nullptr;
	if (placed && placed->is_inside_tree() && placed->is_physics_interpolated_and_enabled()) {
		// Or it would glide there.
		placed->reset_physics_interpolation();
	}
}

static void set_property(Work<TWSetPropertyAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node || is_empty(work->property)) {
		return TW_WARN(work, _warn_set, node ? NO_PROPERTY : NO_NODE, node);
	}
	auto &known = work.own();
	// A new node or property starts over: took goes back to VARIANT_MAX, a type that no value has,
	// so the next write is checked in full again.
	if (known.node != node->get_instance_id() || !is_same(known.property, work->property)) {
		const auto name = named_on(node, work->property);
		known = { node->get_instance_id(), work->property, name, is_place(name->whole), name->value_of(node).get_type(),
			Variant::VARIANT_MAX, known.was_told };
		// Asked along with the lookup, so not repeated on every frame.
		if (moves_in_physics(node) && concerns_physics(work->property)) {
			work.machine->update_in_physics(work.index);
		}
	}
	const Variant wanted = work->value;
	if (known.kind == Variant::COLOR && is_int_or_float(wanted)) {
		return TW_WARN(work, _warn_set, IS_A_COLOUR, node);
	}
	if (!work.every_frame()) {
		about_to_set(node, known.name->name);
	}
	const bool is_shown_as_text =
			is_number(wanted) && (known.kind == Variant::STRING || known.kind == Variant::STRING_NAME);
	// A 5 for a text becomes "5", and 1.5 for a Vector2 becomes (1.5, 1.5).
	const Variant given = is_shown_as_text ? Variant(text_of(wanted)) : spread(wanted, known.kind);
	// One object may fit where another doesn't.
	const bool is_tried = known.took == given.get_type() && given.get_type() != Variant::OBJECT;
	// A value that would be spoilt is never written. It falls through to the warning at the end.
	if (is_tried || !would_be_spoilt(node, known.name->path, given)) {
		set_on(node, known, given);
		// Setting a property can run the game's own code, which may free the node or the machine.
		// The machine is asked about first, because known lives in the memory of its action and
		// must not be touched after it.
		if (is_tried || !work.machine_exists() || !node_by_id(known.node)) {
			return;
		}
		// A setter can ignore a value without an error, so a type only counts as taken when the
		// property reads back alike.
		if (is_alike(lasting_value(node, known.name->name), given)) {
			known.took = given.get_type();
			return;
		}
	}
	// The flag is set as it is read, so a value refused on every frame is told once. The warning
	// shows the value as it was asked for, before it was spread or made into text.
	if (!std::exchange(known.was_told, true)) {
		TW_WARN(work, _warn_set, NOT_TAKEN, node, known.name->value_of(node), wanted);
	}
}

TW_DESCRIBE(TWSetPropertyAction) {
	kind.does<set_property>();

	TW_SETTING(node_path, "Node to change. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(property,
			"The property to set, picked from the list of what the node has. A colon reaches inside one, as in \"position:y\" or \"material:albedo_color\".");
	TW_SETTING(value,
			"What to set it to. A single number for a property with parts, such as scale, sets every part to it, so 1.5 makes it 1.5 each way.")
			.declared(Variant::BOOL);
}
