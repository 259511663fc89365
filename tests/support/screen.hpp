#pragma once

namespace test {

// Opens a screen that nobody sees, for this process and what it starts. It is gone as soon as the process is.
void open_screen();

} // namespace test
