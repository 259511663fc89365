/*
 * Lists what is inside an area at the moment it runs, and can also store how many there are and
 * which is nearest. look_inside resolves the node, and found_in gathers the occupants of an
 * Area2D, an Area3D or a scripted node that answers the same method, leaving out those not in the
 * chosen group. The count and the nearest are taken from that filtered list, so the three answers
 * agree. On entry, start calls notice_group before the first look.
 */
#include "findings.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/physics/collision_masks.hpp"
#include "toolbox/physics/occupants.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>

using namespace godot;

// Indexes into the warnings of _warn_overlapping, in the same order.
enum { NO_NODE, NO_AREA, NOT_MONITORING };

class TWGetOverlappingAction : public PhysicsAction {
	TW_KIND(TWGetOverlappingAction, TWMachineAction,
			"Ask an area what is inside it right now and put the answer in a list, such as every enemy in the blast, everything standing on the pressure plate or every coin within reach. Event On Collision tells you when something arrives, but this one asks whenever it runs. Works with an Area2D and an Area3D.")

	NodePath area_path;
	bool include_areas = false;
	StringName only_group;
	StringName store_in;
	StringName store_count_in;
	StringName store_nearest_in;

	String summary_default() const override {
		return vformat("%s = %s inside the area", store_in, name_or(only_group, "everything"));
	}

	TW_WARNING(_warn_overlapping, TWMachineBase *m, int32_t index, int32_t which, Node *area) {
		static constexpr Warning warnings[] = {
			"Get Overlapping on {machine}: Area points at nothing, so the answer is always nothing. Pick an Area2D or an Area3D under Area.",
			"Get Overlapping on {machine}: {node} is not an Area2D or an Area3D, so it can never say what is inside it and the answer is always nothing.",
			"Get Overlapping on {machine}: {node} has Monitoring off, so it cannot tell what is inside it. Tick Monitoring on it.",
		};
		report_warning(warnings, which, m, index, { { "node", area } });
	}
};

using Asking = Work<TWGetOverlappingAction>;

namespace {

// A script may stand for an area by answering as one does.
struct ScriptedArea {
	Variant node;

	// A node without a monitoring property answers nil, which booleanize turns into false, so it
	// is treated like an area with Monitoring off.
	bool is_monitoring() const { return object_in(node)->get(TW_NAME("monitoring")).booleanize(); }
};

// What a script would answer can't be known beforehand, so a scripted area is always asked.
bool is_known_empty(const ScriptedArea &, bool) {
	return false;
}

Array occupants_of(const ScriptedArea &area, bool wants_areas) {
	// Looked up again for each question, because the script's own code has run in between and may
	// have freed the node. A lost node or a missing method gives an empty list.
	Object *asked = object_in(area.node);
	const StringName &method = wants_areas ? TW_NAME("get_overlapping_areas") : TW_NAME("get_overlapping_bodies");
	return asked && asked->has_method(method) ? Array(asked->call(method)) : Array();
}

} // namespace

// Appends to r_found without clearing it, so bodies and areas can be gathered by two calls. An
// empty group takes the whole list untested.
static void add_members(const Array &listed, const StringName &group, Array &r_found) {
	if (is_empty(group)) {
		return r_found.append_array(listed);
	}
	for (int64_t i = 0; i < listed.size(); i++) {
		if (is_one_of(object_in(listed[i]), group)) {
			r_found.push_back(listed[i]);
		}
	}
}

static Array found_in(const Asking &work, Node *node) {
	Array found;
	// Generic, so that real and scripted areas go through the same steps. Bodies are added before
	// areas, which also puts them first in the stored list.
	const auto list = [&](auto &area) {
		if (!area.is_monitoring()) {
			return TW_WARN(work, _warn_overlapping, NOT_MONITORING, node);
		}
		if (is_known_empty(area, work->include_areas)) {
			return;
		}
		add_members(occupants_of(area, false), work->only_group, found);
		if (work->include_areas) {
			add_members(occupants_of(area, true), work->only_group, found);
		}
	};
	// True for a real area even when list stopped early with a warning, so the scripted route is
	// left to nodes of other types.
	if (with_2d_or_3d<Area2D, Area3D>(node, list)) {
		return found;
	}
	// Only the method for bodies is required. A script without get_overlapping_areas just adds
	// nothing when areas are included.
	if (node && node->has_method(TW_NAME("get_overlapping_bodies"))) {
		const ScriptedArea area = { node };
		list(area);
	} else {
		TW_WARN(work, _warn_overlapping, node ? NO_AREA : NO_NODE, node);
	}
	return found;
}

// The comparison is strict, so of distances 5, 3 and 3 the second entry wins. An entry that is no
// node counts as infinitely far and can't be less than the starting infinity, so it is never
// picked. An empty list gives nil.
static Variant nearest_of(const Array &found, const Object *area) {
	Variant nearest;
	double least = Math::INF;
	for (int64_t i = 0; i < found.size(); i++) {
		const Node *node = as_node(found[i]);
		const double distance = node ? distance_between(area, node) : Math::INF;
		if (distance < least) {
			least = distance;
			nearest = found[i];
		}
	}
	return nearest;
}

static void look_inside(Asking &work) {
	Node *node = work.node(work->area_path);
	if (node) {
		keep_noticing_group(node, work->only_group);
	}
	// A script that stands for an area may free it.
	const Variant area = node;
	const Array found = found_in(work, node);
	const int64_t count = found.size();
	// The search is skipped when nobody wants its result. All three answers are ready before the
	// first store, so they describe the same moment.
	const Variant nearest = is_empty(work->store_nearest_in) ? Variant() : nearest_of(found, object_in(area));
	work.store(work->store_in, found);
	work.store(work->store_count_in, count);
	work.store(work->store_nearest_in, nearest);
}

static void start(Asking &work) {
	if (Node *area = work.node(work->area_path)) {
		notice_group(area, work->only_group);
	}
	look_inside(work);
}

TW_DESCRIBE(TWGetOverlappingAction) {
	kind.script("overlap");
	kind.key("get_overlapping");
	kind.does<look_inside>();
	kind.enter<Kind<self_type>::do_first<start>>();

	TW_SETTING(area_path, "The area to look inside. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(include_areas, "Include other areas as well as physics bodies.");
	TW_SETTING(only_group, "Only count what is picked here. Anything counts everything.");
	TW_SETTING(store_in,
			"The variable the list goes into. Use the Array action to walk it, or For Each to do something to each one.");
	TW_SETTING(store_count_in, "Store how many were found. Zero means the area is empty.");
	TW_SETTING(store_nearest_in, "Store the closest one to the area, so an action can act on just that one.");
}
