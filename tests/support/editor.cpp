/*
 * Plays the editor at the other end of the engine's remote debugger, over a Unix socket. The first
 * Editor opens the socket and has everything begin anew with the engine pointed at it; one that
 * finds the environment variable set goes straight to accepting. Both directions carry packets of
 * a size and an encoded Array, and a marker message sent behind the others shows when they have
 * arrived.
 */
#include "editor.hpp"

#include "callables.hpp"
#include "test.hpp"

#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <cstdlib>
#include <cstring>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

using namespace godot;

static const char *const listening = "TARNWICK_EDITOR";

// The engine connects as it starts, so somebody has to listen before.
static void listen_for_the_next_engine() {
	const std::string folder = getenv("TMPDIR") ? getenv("TMPDIR") : "/tmp";
	sockaddr_un address = {};
	address.sun_family = AF_UNIX;
	// The process number keeps tests that run side by side from sharing a socket.
	snprintf(address.sun_path, sizeof(address.sun_path), "%s/editor-%d", folder.c_str(), getpid());
	const int socket_here = socket(AF_UNIX, SOCK_STREAM, 0);
	CRASH_COND(bind(socket_here, reinterpret_cast<sockaddr *>(&address), sizeof(address)) != 0);
	// The system queues one connection, so the engine can connect before anybody accepts.
	CRASH_COND(listen(socket_here, 1) != 0);
	setenv(listening, std::to_string(socket_here).c_str(), 1);
	test::begin_anew({ "--remote-debug", std::string("unix://") + address.sun_path });
}

test::Editor::Editor() {
	if (!getenv(listening)) {
		listen_for_the_next_engine();
	}
	connection = accept(atoi(getenv(listening)), nullptr, nullptr);
	// What the engine says while starting is dropped.
	hear_until("test:begin");
	messages.clear();
}

test::Editor::~Editor() {
	close(connection);
}

// A stream may hand over a packet in pieces, so this reads on until it is whole. An end or an
// error crashes the test instead of leaving it waiting.
static void read_all(int p_from, void *r_into, size_t p_size) {
	for (size_t done = 0; done < p_size;) {
		const ssize_t got = read(p_from, static_cast<char *>(r_into) + done, p_size - done);
		CRASH_COND_MSG(got <= 0, "The engine doesn't talk to its editor any more.");
		done += size_t(got);
	}
}

void test::Editor::hear_until(const String &p_name) {
	// Messages keep their order, so once this one comes back, all that was sent before it has been
	// read. The marker itself isn't kept.
	EngineDebugger::get_singleton()->send_message(p_name, Array());
	while (true) {
		uint32_t size = 0;
		read_all(connection, &size, sizeof(size));
		PackedByteArray packet;
		packet.resize(size);
		read_all(connection, packet.ptrw(), size);
		// The name, the thread that says it, and what it says.
		const Array told = UtilityFunctions::bytes_to_var(packet);
		const String name = told[0];
		if (name == p_name) {
			return;
		}
		messages.push_back({ name, told[2] });
	}
}

// The list is the Editor's own: it grows with the next call, and forget() empties it.
const std::vector<test::Editor::Message> &test::Editor::heard() {
	hear_until("test:now");
	return messages;
}

void test::Editor::forget() {
	hear_until("test:now");
	messages.clear();
}

void test::Editor::tell(const String &p_name, const Array &p_data) {
	bool is_heard = false;
	EngineDebugger *debugger = EngineDebugger::get_singleton();
	// Catches names that begin with "test:", so p_name must not be one, or the wait would end too
	// early. The lambda refers to a local variable and has to be unregistered before returning.
	debugger->register_message_capture("test", callable([&](const Array &) { return Variant(is_heard = true); }));
	const Variant thread = OS::get_singleton()->get_main_thread_id();
	for (const Array &message : { Array::make(p_name, thread, p_data), Array::make("test:heard", thread, Array()) }) {
		const PackedByteArray packet = UtilityFunctions::var_to_bytes(message);
		const uint32_t size = uint32_t(packet.size());
		CRASH_COND(write(connection, &size, sizeof(size)) != sizeof(size));
		CRASH_COND(write(connection, packet.ptr(), size) != ssize_t(size));
	}
	// The main thread handles the messages, so frames have to be played while waiting.
	while (!is_heard) {
		// A thread of the engine looks for messages that often.
		usleep(10000);
		test::play();
	}
	debugger->unregister_message_capture("test");
}
