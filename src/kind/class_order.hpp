#pragma once

#include "base/enrolled.hpp"

// For a node that actions add to a running game, and nobody else. Kinds are made known by TW_DESCRIBE.
#define TW_INTERNAL_CLASS(m_class)                                                                                     \
	static const ClassEntry m_class##_entry(#m_class, [] { GDREGISTER_INTERNAL_CLASS(m_class); })

namespace godot {

// How a class is made known from its own file.
class ClassEntry : public Enrolled<ClassEntry> {
public:
	ClassEntry(const char *p_name, void (*p_register)()) : name(p_name), register_class(p_register) {}

	// By name, but for a few. A class stands after the one that it extends.
	static void register_all();

private:
	const char *name;
	void (*register_class)();
};

} // namespace godot
