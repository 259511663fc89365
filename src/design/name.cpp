#include "name.hpp"

#include <godot_cpp/core/memory.hpp>

using namespace godot;

KeptName *KeptName::first = nullptr;

void KeptName::look_up() {
	name = memnew(StringName(text));
	next = first;
	first = this;
}

void KeptName::release_all() {
	while (first) {
		KeptName *released = first;
		first = released->next;
		memdelete(released->name);
		released->name = nullptr;
	}
}
