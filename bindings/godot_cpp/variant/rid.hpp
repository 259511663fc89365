/*
 * Wraps the engine's resource handle; its order comes from the engine's own less-than operator.
 */
#pragma once

#include <godot_cpp/core/engine_value.hpp>

namespace godot {

class RID : public EngineValue<RID, GDEXTENSION_VARIANT_TYPE_RID, 8> {
public:
	RID() = default;

#include <godot_cpp/variant/rid_members.hpp>

	bool operator<(const RID &p_other) const {
		return is_before<GDEXTENSION_VARIANT_OP_LESS>(p_other);
	}
};

} // namespace godot
