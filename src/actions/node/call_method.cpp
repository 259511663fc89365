/*
 * Calls a method by name on a node and stores what it gives back. call_method finds the node and
 * gathers the arguments, and may_call decides whether they can be handed over, with a warning when
 * they can't. What it found out about the node and the method is kept in the action's memory, so a
 * repeated call only has its values checked again.
 */
#include "base/lists.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/calls.hpp"

using namespace godot;

// Picks the text in _warn_call by position, so the two orders must match.
enum { NO_NODE, NO_METHOD, NO_SUCH_METHOD, WRONG_COUNT };

class TWCallMethodAction : public TWMachineAction {
	TW_KIND(TWCallMethodAction, TWMachineAction,
			"Call a method on any node, with up to two arguments, picked from the ones the node has. Most things a game needs have their own action, and this one reaches the rest, such as a node from another plugin.")

	NodePath node_path;
	StringName method;
	int64_t argument_count = 0;
	Variant argument_1;
	Variant argument_2;
	StringName store_result_in;

	using Memory = CheckedCall;

	String summary_default() const override {
		return method.is_empty() ? String("Pick something to call") : vformat("Call %s", method);
	}

	void _warn_call(TWMachineBase *m, int32_t index, int32_t which, Object *node, int64_t least, int64_t most,
			int64_t count) const {
		static constexpr Warning warnings[] = {
			"Call Method on {machine}: {path} points at nothing, so nothing is called. Pick the node under Node.",
			"Call Method on {machine} has no method picked, so nothing is called. Pick one from the list beside Method.",
			"Call Method on {machine}: {node} can do nothing called \"{method}\", so nothing happens. The list beside the box shows what it can do.",
			"Call Method on {machine}: {node}'s {method} takes {takes} {values}, and Argument Count hands it {count}, so nothing is called. Set Argument Count to {takes}.",
		};
		// Only WRONG_COUNT brings real numbers here. The other causes leave both at zero, and
		// their texts don't use them.
		const Takes takes = { least, most };
		// Any number that isn't one of the first three becomes WRONG_COUNT. Two counts next to
		// each other read "1 or 2", and a wider range reads "0 to 2".
		report_warning(warnings, is_any_of(which, NO_NODE, NO_METHOD, NO_SUCH_METHOD) ? which : WRONG_COUNT, m, index,
				{ { "path", name_in_line(node_path) }, { "node", node }, { "method", method },
						{ "takes", takes.in_words(most > least && most - 1 == least ? "%d or %d" : "%d to %d") },
						{ "values", takes.values() }, { "count", count } });
	}
	// Place counts from 1. The method's record is read again here, so the warning needs no more
	// than the node and the place, and a node that is gone is passed over.
	TW_WARNING(_warn_value, TWMachineBase *m, int32_t index, Node *node, int64_t place) {
		if (node) {
			report_unfit_argument("Call Method", m, index, vformat("%s's %s", node->get_name(), method), place,
					method_record_of(node, method).get("args", Array()), place == 1 ? argument_1 : argument_2);
		}
	}
};

// True when the call can go ahead. Otherwise the reason has been reported, except for an answer
// below zero from fit, which stops the call silently.
static bool may_call(Work<TWCallMethodAction> &work, Node *node, const StringName &method, Arguments &arguments) {
	CheckedCall &known = work.own();
	// Looking up the method and its record is skipped while the node, the name and the count are
	// the ones already checked. A failed check is not kept, so the next call goes through it
	// again.
	if (!known.is_of(node, method, work->argument_count)) {
		if (!node->has_method(method)) {
			TW_WARN(work, _warn_call, NO_SUCH_METHOD, node);
			return false;
		}
		const Dictionary record = method_record_of(node, method);
		if (Takes takes; !takes_count(record, arguments.count, takes)) {
			TW_WARN(work, _warn_call, WRONG_COUNT, node, takes.least, takes.most, arguments.count);
			return false;
		}
		known = CheckedCall::of(node, method, work->argument_count, record.get("args", Array()));
	}
	// Done at each call, since the values can differ although the method is the same. Zero means
	// that they all fit, and above zero is the place of one that doesn't.
	const int64_t unfit = known.fit(arguments);
	if (unfit > 0) {
		TW_WARN(work, _warn_value, node, unfit);
	}
	return unfit == 0;
}

static void call_method(Work<TWCallMethodAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node || is_empty(work->method)) {
		return TW_WARN(work, _warn_call, node ? NO_METHOD : NO_NODE, nullptr);
	}
	// A count below zero hands over nothing, and one that is too high is cut to most_arguments.
	// The check of the count sees the number after this.
	Arguments arguments(*work, CLAMP(work->argument_count, int64_t(0), most_arguments));
	if (!may_call(work, node, work->method, arguments)) {
		return;
	}
	// The engine may be in the middle of the node's frame, or still be getting its parent ready, and would go on with
	// what was freed.
	const StringName &method = is_same(work->method, TW_NAME("free")) ? TW_NAME("queue_free") : work->method;
	// The checks were made with the name as it was set. Only the call itself swaps free for
	// queue_free, which leaves the node standing until the frame ends.
	const Variant result = arguments.handed_to([&](const auto &...values) { return node->call(method, values...); });
	// The node may go on with its own list.
	work.store(work->store_result_in, lazy_copy(result));
}

TW_DESCRIBE(TWCallMethodAction) {
	kind.does<call_method>();

	TW_SETTING(node_path, "Node to call. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(method, "The method's name, exactly as it is spelled in the script, with no brackets.");
	TW_SETTING(argument_count, "How many values to hand the method. Raise it and that many boxes appear below.")
			.range("0.0,2.0,1.0");
	TW_SETTING(argument_1, "First value handed to the method.").shown_when(hands_over<self_type, 1>);
	TW_SETTING(argument_2, "Second value handed to the method.").shown_when(hands_over<self_type, 2>);
	TW_SETTING(store_result_in, "Store what the method returns in this variable. Empty ignores the result.");

	// With these defaults a warning about the node or the name can leave out the three counts.
	TW_METHOD(_warn_call, "m", "index", "which", "node", "least", "most", "count", DEFVAL(Variant()), DEFVAL(0),
			DEFVAL(0), DEFVAL(0));
}
