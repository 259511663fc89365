/*
 * Turns a number of seconds held in one variable into clock text in another. Each run, write_time
 * checks that there is a place for the text and a number to read, then lets written do the
 * wording. written uses nothing but its arguments, so scripts and the helper entry can call it
 * without an action set up.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWFormatTimeAction : public TWMachineAction {
	TW_KIND(TWFormatTimeAction, TWMachineAction,
			"Write a number of seconds the way a clock shows it, into a String variable, such as 1:03.4 for a stage time, 0:58.90 for a lap, 12:05 for a round timer or +0.6 for a gap. Set Text then puts that variable on screen. Runs every tick by default, so a clock that is counting stays right.")

	TW_ENUM(Style, MINUTES_SECONDS, MINUTES_TENTHS, MINUTES_HUNDREDTHS, SECONDS_TENTHS, SECONDS_HUNDREDTHS,
			HOURS_MINUTES_SECONDS)

	StringName seconds_variable = "time";
	Style style = MINUTES_TENTHS;
	bool with_sign = false;
	StringName store_in = "clock";

	// The run mode comes from the base class, so its default is changed here.
	TWFormatTimeAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override { return vformat("%s = %s as a clock", store_in, seconds_variable); }

	static String written(double seconds, int64_t how, bool is_signed);

	TW_PLAIN_WARNING(_warn_no_store,
			"Format Time on {machine}: there is nowhere to put the time, so it was lost. Pick a variable under Store In.")
	TW_PLAIN_WARNING(_warn_not_a_number,
			"Format Time: '{variable}' does not hold a number, so there is no time to write.",
			{ "variable", seconds_variable })
};

String TWFormatTimeAction::written(double seconds, int64_t how, bool is_signed) {
	// The sign is taken first and the digits come from the absolute value, so -63.47 becomes
	// -1:03.4 and no part carries a minus of its own. Zero gets a + when signed.
	const char *sign = seconds < 0 ? "-" : is_signed ? "+" : "";
	// A clock cuts off. The little that is added keeps 0.29 from being 28.999 hundredths.
	const int64_t hundredths = to_whole(std::floor(std::abs(seconds) * 100 + 0.001));
	// All styles share these two whole numbers: 63.47 gives 6347 hundredths and 63 seconds.
	const int64_t whole = hundredths / 100;
	switch (how) {
		case MINUTES_SECONDS:
			// Minutes run on past 59, so 3725 seconds is 62:05 here and 1:02:05 with hours.
			return vformat("%s%d:%02d", sign, whole / 60, whole % 60);
		case MINUTES_TENTHS:
			// 6347 / 10 % 10 is 4: the tenth is cut off, not rounded to 5.
			return vformat("%s%d:%02d.%d", sign, whole / 60, whole % 60, hundredths / 10 % 10);
		case MINUTES_HUNDREDTHS:
			return vformat("%s%d:%02d.%02d", sign, whole / 60, whole % 60, hundredths % 100);
		case SECONDS_TENTHS:
			return vformat("%s%d.%d", sign, whole, hundredths / 10 % 10);
		case SECONDS_HUNDREDTHS:
			// The padding matters: 5.07 leaves 7 hundredths, which would read 5.7 without it.
			return vformat("%s%d.%02d", sign, whole, hundredths % 100);
		case HOURS_MINUTES_SECONDS:
			return vformat("%s%d:%02d:%02d", sign, whole / 3600, whole / 60 % 60, whole % 60);
		default:
			// how arrives as a plain number and may match no style. The seconds are then written
			// as they are.
			return UtilityFunctions::str(seconds);
	}
}

static void write_time(Work<TWFormatTimeAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_no_store);
	}
	const Variant seconds = work.variable(work->seconds_variable);
	// Text such as "12" is turned away too. Nothing is stored then, so the last clock text stays.
	if (!is_int_or_float(seconds)) {
		return TW_WARN(work, _warn_not_a_number);
	}
	work.store(work->store_in, TWFormatTimeAction::written(seconds, work->style, work->with_sign));
}

static const NativeHelperEntry written_entry("format_time_written", helper_of<&TWFormatTimeAction::written>);

TW_DESCRIBE(TWFormatTimeAction) {
	kind.does<write_time>();

	TW_SETTING(seconds_variable,
			"The variable holding the seconds. It can be a stopwatch or countdown from Timer, or any number.");
	TW_SETTING(style, "How the time is written.");
	TW_SETTING(with_sign,
			"Put + or - in front, for a gap to a rival's time or a split against the best. Off writes the time plain.");
	TW_SETTING(store_in, "The variable the text goes into.");

	// The names follow the order of the parameters of written.
	TW_METHOD(written, "seconds", "how", "signed");
}
