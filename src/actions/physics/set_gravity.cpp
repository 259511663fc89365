#include "character_move.hpp"
#include "rigid_bodies.hpp"
#include "toolbox/physics/waking.hpp"
#include "weight.hpp"

namespace godot {

enum { NO_NODE, NO_BODY };

class TWSetGravityAction : public TWMachineAction {
	TW_KIND(TWSetGravityAction, TWMachineAction)

public:
	TW_ENUM(Change, GRAVITY_SCALE, UPSIDE_DOWN, RIGHT_WAY_UP, FLIP)

	NodePath node_path;
	Change change = FLIP;
	double strength = 1.0;
	bool turn_picture = true;
	bool reset_on_exit = false;

	String summary_default() const override;

	void _warn_set_gravity(TWMachineBase *m, int32_t index, int32_t which, Node *body) const {
		static constexpr Warning warnings[] = {
			{ NO_NODE,
					"Set Gravity on {machine}: Node points at nothing, so no gravity is changed. Pick a character or physics body under Node." },
			{ NO_BODY, "Set Gravity: {body} is not a character or physics body.", Told::EVERY_TIME },
		};
		if (which == NO_NODE ? m != nullptr : body != nullptr) {
			report_warning(warnings, which, m, index, { { "body", body } });
		}
	}

	// For scripts: changes any body as the settings say, at once and for good.
	void apply(Node *body) { tw_native_helper(TW_NAME("set_gravity_apply"), Array::make(this, body)); }

	bool turns_over(bool is_upside_down) const {
		return change == FLIP || change == (is_upside_down ? RIGHT_WAY_UP : UPSIDE_DOWN);
	}
};

String TWSetGravityAction::summary_default() const {
	const String who = name_in_line(node_path);
	const char *until = reset_on_exit ? ", until the state ends" : "";
	switch (change) {
		case GRAVITY_SCALE:
			return vformat("Gravity for %s at %s times usual%s", who, number(strength), until);
		case UPSIDE_DOWN:
			return vformat("%s falls up%s", who, until);
		case RIGHT_WAY_UP:
			return vformat("%s falls down%s", who, until);
		default:
			return vformat("Flip gravity for %s%s", who, until);
	}
}

// A rigid body falls by the engine's scale, upward when that is below 0.

template <class Body>
static void set_pull(Body &body, double scale) {
	if (body.get_gravity_scale() != float(scale)) {
		body.set_gravity_scale(float(scale));
		keep_awake(&body);
	}
}

template <class Body>
static void change_rigid(const TWSetGravityAction &settings, Body &body) {
	const double now = body.get_gravity_scale();
	if (settings.change == TWSetGravityAction::GRAVITY_SCALE) {
		const double strength = std::abs(finite_or_zero(settings.strength));
		set_pull(body, now < 0 ? -strength : strength);
	} else if (settings.turns_over(now < 0)) {
		set_pull(body, -now);
	}
}

// A character falls by its weight, against its up direction.

// The scale can't tell: a mirrored body's has other signs after its next move.
static bool is_picture_turned(const Node &body) {
	return body.has_meta(TW_NAME("tarnwick_picture_turned"));
}

static void turn_picture_over(Node2D &body) {
	body.set_scale(body.get_scale() * Vector2(1, -1));
	if (is_picture_turned(body)) {
		body.remove_meta(TW_NAME("tarnwick_picture_turned"));
	} else {
		body.set_meta(TW_NAME("tarnwick_picture_turned"), true);
	}
}

template <class Body>
static void change_character(const TWSetGravityAction &settings, Body &body) {
	if (settings.change == TWSetGravityAction::GRAVITY_SCALE) {
		return set_weight(body, std::abs(finite_or_zero(settings.strength)));
	}
	const VectorOf<Body> up = body.get_up_direction();
	if (!settings.turns_over(is_flat<Body> ? up.y > 0 : up.y < 0)) {
		return;
	}
	body.set_up_direction(-up);
	VectorOf<Body> velocity = body.get_velocity();
	velocity.y = 0;
	body.set_velocity(velocity);
	if constexpr (is_flat<Body>) {
		if (settings.turn_picture) {
			turn_picture_over(body);
		}
	}
}

// False for what is no body.
static bool change_gravity(const TWSetGravityAction &settings, Node *node) {
	return with_rigid_body(node, [&](auto &body) { change_rigid(settings, body); }) ||
			with_character(node, [&](auto &body) { change_character(settings, body); });
}

// [gravity scale] of a rigid body, [weight, up direction, picture turned] of a character.
static Array gravity_of(Node *node) {
	Array record;
	with_rigid_body(node, [&](auto &body) { record = Array::make(body.get_gravity_scale()); });
	with_character(node, [&](auto &body) {
		record = Array::make(weight_of(body), body.get_up_direction(), is_picture_turned(body));
	});
	return record;
}

// Actions are left first to last, so a later one mustn't put back what an earlier one of its state has made.
static Array gravity_before_the_state(const Work<TWSetGravityAction> &work, Node *node) {
	for (int32_t earlier = 0; earlier < work.index; earlier++) {
		const SlotMemory *slot = work.machine->find_memory(earlier);
		const Dictionary *memory = slot ? slot->find<Dictionary>() : nullptr;
		if (memory && remembered_node(*memory, TW_NAME("gravity_of")) == node) {
			return memory->get(TW_NAME("was"), Array());
		}
	}
	return gravity_of(node);
}

template <class Body>
static void restore_character(Body &body, const Array &was) {
	restore_weight(body, was[0]);
	const VectorOf<Body> up = was[1];
	if (body.get_up_direction() == up) {
		return;
	}
	body.set_up_direction(up);
	if constexpr (is_flat<Body>) {
		if (is_picture_turned(body) != bool(was[2])) {
			turn_picture_over(body);
		}
	}
}

static void set_gravity(Work<TWSetGravityAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		return TW_WARN(work, _warn_set_gravity, NO_NODE, node);
	}
	if (work->reset_on_exit) {
		const Array was = gravity_before_the_state(work, node);
		Dictionary &memory = work.memory();
		memory[TW_NAME("gravity_of")] = node;
		memory[TW_NAME("was")] = was;
	}
	if (!change_gravity(*work, node)) {
		TW_WARN(work, _warn_set_gravity, NO_BODY, node);
	}
}

static void put_back(Work<TWSetGravityAction> &work) {
	Dictionary &memory = work.memory();
	const Array was = memory.get(TW_NAME("was"), Array());
	if (was.is_empty()) {
		return;
	}
	memory.erase(TW_NAME("was"));
	Node *node = remembered_node(memory, TW_NAME("gravity_of"));
	with_rigid_body(node, [&](auto &body) { set_pull(body, was[0]); });
	with_character(node, [&](auto &body) { restore_character(body, was); });
}

// [action, body]
static Variant apply_for_script(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, Variant());
	Object *action = object_in(p_arguments[0]);
	ERR_FAIL_NULL_V(action, Variant());
	Node *body = as_node(p_arguments[1]);
	ERR_FAIL_NULL_V(body, Variant());
	if (!change_gravity(*as_kind<TWSetGravityAction>(action).ptr(), body) &&
			action->has_method(TW_NAME("_warn_set_gravity"))) {
		action->call(TW_NAME("_warn_set_gravity"), Variant(), 0, int64_t(NO_BODY), body);
	}
	return Variant();
}

static const NativeHelperEntry apply_entry("set_gravity_apply", &apply_for_script);

TW_DESCRIBE(TWSetGravityAction) {
	kind.category("physics");
	kind.help(
			"Change gravity for one character or physics body. Make it lighter on the moon, heavier underwater, or turn the world upside down so it falls to the ceiling and walks on it. Jump and Move Character follow the change by themselves, so a jump is still as high as it says.");
	kind.does_once<set_gravity>();
	kind.exit<put_back>();

	TW_SETTING(node_path).help("The character or physics body. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(change).help("What to change.");
	TW_SETTING(strength)
			.range("0,10,0.01,or_greater,hide_slider")
			.shown_for<&self_type::change, GRAVITY_SCALE>()
			.help("How strong gravity is for it, for Gravity Scale. 1 is usual, and 0 floats. A number below 0 counts as the same above it, because Upside Down is what makes it fall up.");
	TW_SETTING(turn_picture)
			.only_in_2d()
			.hidden_for<&self_type::change, GRAVITY_SCALE>()
			.help("Also turn its picture upside down, so a character on the ceiling stands on its feet. 2D only.");
	TW_SETTING(reset_on_exit)
			.help("When the state ends, put its gravity back the way it was before. This suits a glide, a hover, a magnet's hold or a room with less gravity, which last only while the state does.");

	TW_METHOD(apply, "body");
	TW_WARNING(_warn_set_gravity, "which", "body");
}

} // namespace godot
