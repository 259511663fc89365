/*
 * Denies this process the kinds of file change named in one Landlock ruleset, except below a given
 * folder and for writes to /dev/null. The ruleset is created, gets its exceptions through allow(),
 * and binds the process in the last step. A variable in the environment then records the success,
 * which is all that is_fenced_in() looks at.
 */
#include "fence.hpp"

#include <cstdlib>

#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

// It holds for whatever the process starts, and so does this.
static const char *const told = "TARNWICK_FENCED_IN";

static bool allow(int p_rules, const char *p_path, uint64_t p_access) {
	// A path that can't be opened gives -1 here, with which the kernel refuses the rule.
	const landlock_path_beneath_attr rule = { p_access, open(p_path, O_PATH | O_CLOEXEC) };
	const bool added = syscall(SYS_landlock_add_rule, p_rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0) == 0;
	close(rule.parent_fd);
	return added;
}

bool test::fence_in(const std::filesystem::path &p_folder) {
	// The first version lets no file move between folders, not even inside the fence.
	if (syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION) < 2) {
		return false;
	}
	constexpr uint64_t changes = LANDLOCK_ACCESS_FS_WRITE_FILE | LANDLOCK_ACCESS_FS_REMOVE_DIR |
			LANDLOCK_ACCESS_FS_REMOVE_FILE | LANDLOCK_ACCESS_FS_MAKE_DIR | LANDLOCK_ACCESS_FS_MAKE_REG |
			LANDLOCK_ACCESS_FS_MAKE_FIFO | LANDLOCK_ACCESS_FS_MAKE_SYM | LANDLOCK_ACCESS_FS_REFER;
	landlock_ruleset_attr guarded = {};
	guarded.handled_access_fs = changes;
	const int rules = int(syscall(SYS_landlock_create_ruleset, &guarded, sizeof(guarded), 0));
	// The order matters: without no_new_privs an unprivileged process may not restrict itself, and
	// exceptions have to be in before that.
	const bool fenced = rules >= 0 && allow(rules, p_folder.c_str(), changes) &&
			allow(rules, "/dev/null", LANDLOCK_ACCESS_FS_WRITE_FILE) && prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
			syscall(SYS_landlock_restrict_self, rules, 0) == 0;
	close(rules);
	if (fenced) {
		setenv(told, "1", 1);
	}
	return fenced;
}

bool test::is_fenced_in() {
	return getenv(told);
}
