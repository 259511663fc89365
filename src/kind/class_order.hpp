#pragma once

// For a node that actions add to a running game, and nobody else. Kinds are made known by TW_DESCRIBE.
#define TW_INTERNAL_CLASS(m_class)                                                                                     \
	static const ClassEntry m_class##_entry(#m_class, [] { GDREGISTER_INTERNAL_CLASS(m_class); })

namespace godot {

// How a class enrols itself from its own file. Entries are made as the library is loaded, in no order and before the
// engine can be called, so they are only text and addresses.
class ClassEntry {
public:
	ClassEntry(const char *p_name, void (*p_register)());

	// By name, but for a few. A class stands after the one that it extends.
	static void register_all();

private:
	const char *name;
	void (*register_class)();
	const ClassEntry *next;

	static const ClassEntry *first;
};

} // namespace godot
