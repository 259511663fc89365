/*
 * Makes jobs of scene files that say in comments of their own what playing them should give.
 * scenes_in() reads those comments into a Scene, and job_of() turns it into a child that becomes
 * the engine and a verdict that compares status, output and complaints with it. The scenes of
 * tests run once with their own arguments; those of examples run at three frame rates with
 * arguments set here.
 */
#include "played_scene.hpp"

#include "engine_process.hpp"

#include <algorithm>
#include <sstream>

#include <sys/wait.h>

namespace fs = std::filesystem;

namespace {

using test::Job;

struct Scene {
	std::string name;
	std::vector<std::string> lines;
	std::vector<std::string> complaints;
	// 600 frames at 60 a second are ten seconds of game time, after which a scene that doesn't
	// quit by itself is ended.
	std::vector<std::string> arguments = { "--fixed-fps", "60", "--quit-after", "600" };
	int exit_status = 0;
	bool has_window = false;
	// The engine plays sounds at their own pace, and counts one that it cuts off as it quits among what is left behind.
	bool may_cut_off_sounds = false;
};

bool starts_with(const std::string &p_text, const std::string &p_start) {
	// A text shorter than the start just compares unequal, so short lines need no check of their
	// own.
	return p_text.compare(0, p_start.size(), p_start) == 0;
}

std::vector<std::string> lines_of(const std::string &p_text) {
	std::istringstream stream(p_text);
	std::vector<std::string> lines;
	for (std::string line; std::getline(stream, line);) {
		lines.push_back(line);
	}
	return lines;
}

// Warnings and errors, each without the line that tells where in the code it was raised.
std::vector<std::string> complaints_in(const std::string &p_err, bool p_sounds_are_left) {
	std::vector<std::string> complaints;
	for (const std::string &line : lines_of(p_err)) {
		const bool is_complaint =
				starts_with(line, "WARNING:") || starts_with(line, "ERROR:") || starts_with(line, "SCRIPT ERROR:");
		// The reports of things left behind contain " at exit". They are dropped only for scenes
		// that may cut off sounds.
		if (is_complaint && !(p_sounds_are_left && line.find(" at exit") != std::string::npos)) {
			complaints.push_back(line);
		}
	}
	return complaints;
}

// Compares line by line and tells only the first mismatch, as one line missing early would shift
// all that follow. With "a", "c" against "a", "b", "c" it reports that "b" was wanted and "c"
// came. An end reached early on either side is a difference too.
template <typename Fits>
std::string first_difference(
		const std::vector<std::string> &p_is, const std::vector<std::string> &p_wanted, Fits p_fits) {
	for (size_t i = 0; i < std::max(p_is.size(), p_wanted.size()); i++) {
		if (i >= p_is.size()) {
			return "missing:  " + p_wanted[i] + "\n";
		}
		if (i >= p_wanted.size()) {
			return "too much: " + p_is[i] + "\n";
		}
		if (!p_fits(p_is[i], p_wanted[i])) {
			return "wanted:   " + p_wanted[i] + "\ngot:      " + p_is[i] + "\n";
		}
	}
	return "";
}

// Takes one line of a scene file and tells whether it was an expectation or a setting. Other
// lines, ordinary comments among them, leave the scene as it was.
bool read_comment(const std::string &p_line, Scene &r_scene) {
	if (p_line == "; >") {
		r_scene.lines.push_back("");
	} else if (starts_with(p_line, "; > ")) {
		// Just the four characters of the mark go, so any further indentation is part of the
		// expected line.
		r_scene.lines.push_back(p_line.substr(4));
	} else if (starts_with(p_line, "; ! ")) {
		r_scene.complaints.push_back(p_line.substr(4));
	} else if (p_line == "; window") {
		r_scene.has_window = true;
	} else if (starts_with(p_line, "; exit: ")) {
		r_scene.exit_status = std::stoi(p_line.substr(8));
	} else if (starts_with(p_line, "; args: ")) {
		std::istringstream words(p_line.substr(8));
		// These replace the defaults altogether: a scene that names its own has to repeat
		// --fixed-fps and --quit-after if it wants them.
		r_scene.arguments.clear();
		for (std::string word; words >> word;) {
			r_scene.arguments.push_back(word);
		}
	} else {
		return false;
	}
	return true;
}

std::vector<Scene> scenes_in(const fs::path &p_project) {
	std::vector<Scene> scenes;
	for (const fs::directory_entry &entry : fs::recursive_directory_iterator(p_project)) {
		if (entry.path().extension() != ".tscn") {
			continue;
		}
		Scene scene;
		scene.name = fs::relative(entry.path(), p_project).generic_string();
		bool is_test = false;
		for (const std::string &line : lines_of(test::text_of(entry.path()))) {
			// The call stands on the left so that it is made for every line. The other way round,
			// reading would stop at the first comment that counts.
			is_test = read_comment(line, scene) || is_test;
		}
		// A scene without such comments, such as one that others only instantiate, makes no job.
		if (is_test) {
			scenes.push_back(scene);
		}
	}
	return scenes;
}

// What differs from what was wanted; empty when all is well.
std::string compare(const Scene &p_scene, int p_status, const std::string &p_out, const std::string &p_err) {
	std::string wrong;
	// Whether it exited at all is asked first, since an exit status means nothing after a signal.
	if (!WIFEXITED(p_status) || WEXITSTATUS(p_status) != p_scene.exit_status) {
		wrong = test::status_text(p_status) + "\n";
	}
	wrong += first_difference(lines_of(p_out), p_scene.lines,
			[](const std::string &is, const std::string &wanted) { return is == wanted; });
	// Here the wanted text need only occur in the complaint, while a line of output has to match
	// whole. Number and order count in both.
	wrong += first_difference(complaints_in(p_err, p_scene.may_cut_off_sounds), p_scene.complaints,
			[](const std::string &is, const std::string &wanted) { return is.find(wanted) != std::string::npos; });
	return wrong.empty() ? wrong : wrong + "--- standard output\n" + p_out + "--- standard error\n" + p_err;
}

Job job_of(const Scene &p_scene, const fs::path &p_engine, const fs::path &p_project) {
	Job job;
	job.has_screen = p_scene.has_window;
	// Everything is captured by value, because the job outlives the scene and the paths that it
	// was made from.
	job.child = [=]() {
		std::vector<std::string> arguments = { "--headless", "res://" + p_scene.name };
		if (p_scene.has_window) {
			arguments = { "--display-driver", "x11", "--rendering-driver", "opengl3_es", "--audio-driver", "Dummy",
				"res://" + p_scene.name };
		}
		arguments.insert(arguments.end(), p_scene.arguments.begin(), p_scene.arguments.end());
		return test::become_engine(p_engine, p_project, arguments);
	};
	job.verdict = [=](int status, const fs::path &out, const fs::path &err) {
		return compare(p_scene, status, test::text_of(out), test::text_of(err));
	};
	return job;
}

} // namespace

std::vector<Job> test::scenes_of_tests(const fs::path &p_engine, const fs::path &p_project) {
	std::vector<Job> jobs;
	for (const Scene &scene : scenes_in(p_project)) {
		jobs.push_back(job_of(scene, p_engine, p_project));
		jobs.back().name = "play/" + scene.name;
	}
	return jobs;
}

std::vector<Job> test::scenes_of_example(const fs::path &p_engine, const fs::path &p_project) {
	constexpr int longest_in_seconds = 60;
	std::vector<Job> jobs;
	// A copy, as its arguments are changed for each rate below.
	for (Scene scene : scenes_in(p_project)) {
		scene.may_cut_off_sounds = true;
		for (const int rate : { 30, 60, 144 }) {
			const std::string fps = std::to_string(rate);
			// The limit is counted in frames, so it grows with the rate: 1800 at 30 and 8640 at
			// 144 are both a minute of game time.
			scene.arguments = { "--fixed-fps", fps, "--quit-after", std::to_string(rate * longest_in_seconds) };
			jobs.push_back(job_of(scene, p_engine, p_project));
			// The rate is part of the name, which keeps the three jobs of a scene apart and lets a
			// filter pick one.
			jobs.back().name = "examples/" + p_project.filename().string() + "/" + scene.name + " at " + fps;
		}
	}
	return jobs;
}
