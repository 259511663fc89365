#include "native_helper.hpp"

#include "lasting.hpp"
#include "name.hpp"

#include <godot_cpp/core/error_macros.hpp>

using namespace godot;

const NativeHelperEntry *NativeHelperEntry::first = nullptr;

static Lasting<NameMap<NativeHelper>> helpers_by_name;

NativeHelperEntry::NativeHelperEntry(const char *p_name, NativeHelper p_helper) :
		name(p_name), helper(p_helper), next(first) {
	first = this;
}

Variant NativeHelperEntry::call(const StringName &p_name, const Array &p_arguments) {
	NameMap<NativeHelper> &known = helpers_by_name.get();
	for (const NativeHelperEntry *entry = known.is_empty() ? first : nullptr; entry; entry = entry->next) {
		known[entry->name] = entry->helper;
	}
	const NativeHelper *named = known.getptr(p_name);
	ERR_FAIL_NULL_V_MSG(named, Variant(), vformat("Tarnwick has no compiled helper called %s.", p_name));
	return (*named)(p_arguments);
}
