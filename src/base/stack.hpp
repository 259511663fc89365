#pragma once

namespace godot {

// How much of the calling thread's stack is in use, from 0 to 1. No count of calls could tell: they lead through the
// engine and through scripts of any size, and every system gives a thread another amount.
double stack_used();

} // namespace godot
