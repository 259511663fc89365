/*
 * Calls helpers by name through a table filled from the enrolled entries.
 */
#include "native_helper.hpp"

#include "lasting.hpp"
#include "name.hpp"

#include <godot_cpp/core/error_macros.hpp>

using namespace godot;

static Lasting<NameMap<NativeHelper>> helpers_by_name;

Variant NativeHelperEntry::call(const StringName &p_name, const Array &p_arguments) {
	NameMap<NativeHelper> &known = helpers_by_name.get();
	// Filled on the first call, when names can be made, and again after a release. Of two entries
	// with one name the later wins.
	if (known.is_empty()) {
		each([&](const NativeHelperEntry &entry) { known[entry.name] = entry.helper; });
	}
	const NativeHelper *named = known.getptr(p_name);
	ERR_FAIL_NULL_V_MSG(named, Variant(), vformat("Tarnwick has no compiled helper called %s.", p_name));
	return (*named)(p_arguments);
}
