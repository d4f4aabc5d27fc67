/*
 * Calendar arithmetic and formatting for dates counted in milliseconds since 1970. Most functions
 * split a date into local calendar fields with parts(); those that change a month or year go
 * through moved(), which edits the fields and lets mktime() put them back together. The results
 * therefore depend on the machine's time zone.
 */
#include "services/dates.h"

#include <cmath>
#include <cstdio>
#include <optional>

#include "stage/clock.h"

namespace DateUtils {
namespace {

// Rounded down, so that dates before 1970 keep their day.
std::tm parts(Date date) { return stage::localTime(std::time_t(std::floor(double(date) / SECOND))); }

// Another year, month or day of the month at the same time of day. Day 0 is the last one of the month before.
Date moved(Date date, int years, int months, std::optional<int> day = {}) {
  std::tm there = parts(date);
  // The milliseconds that calendar fields can't hold. Rounding down keeps them from 0 to 999: for
  // -1 it is 999.
  const Date rest = date - Date(std::floor(double(date) / SECOND)) * SECOND;
  there.tm_year += years;
  there.tm_mon += months;
  // Lets mktime() find out whether summer time applies on the new date; the old flag could shift
  // the hour.
  there.tm_isdst = -1;
  if (day) there.tm_mday = *day;
  // mktime() carries fields that are out of range: month 12 becomes January of the next year, and
  // 31 February becomes 2 or 3 March.
  return Date(std::mktime(&there)) * SECOND + rest;
}

template <class... Numbers>
std::string written(const char* format, Numbers... numbers) {
  char text[64];
  std::snprintf(text, sizeof text, format, numbers...);
  return text;
}

}  // namespace

Date now() { return Date(stage::milliseconds()); }

std::uint32_t getBJTimestamp() {
  const Date date = now();
  return std::uint32_t(date / SECOND - parts(date).tm_gmtoff + 8 * 3600);
}

// tm_wday is 0 on Sunday and 6 on Saturday, the two values that 6 divides.
bool isWeekend(Date date) { return parts(date).tm_wday % 6 == 0; }
std::string getToday() { return getDayFormat(now()); }
std::string getCurrentTime() { return getDayFormat(now()) + " " + getTimeFormat(now()); }

std::string getDayFormat(Date date) {
  const std::tm day = parts(date);
  return written("%d-%d-%d", day.tm_year + 1900, day.tm_mon + 1, day.tm_mday);
}
std::string getDayShortFormat(Date date) {
  const std::tm day = parts(date);
  // The zeros keep dates distinct: without them, 11 January and 1 November 2024 would both be
  // 2024111.
  return written("%d%02d%02d", day.tm_year + 1900, day.tm_mon + 1, day.tm_mday);
}
std::string getTimeFormat(Date date) {
  const std::tm time = parts(date);
  return written("%d:%d:%d", time.tm_hour, time.tm_min, time.tm_sec);
}
std::string getChineseDay(Date date) {
  static constexpr const char* days[] = {"日", "一", "二", "三", "四", "五", "六"};
  return std::string("星期") + days[parts(date).tm_wday];
}
std::string getEnglishDay(Date date) {
  static constexpr const char* days[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
  return days[parts(date).tm_wday];
}

Date addMilliseconds(Date date, double count) { return date + Date(count); }
Date addSeconds(Date date, double count) { return addMilliseconds(date, count * SECOND); }
// Adds a fixed length, so the time of day can shift when summer time begins or ends. Fractions
// work: 0.5 is twelve hours.
Date addDays(Date date, double count) { return addMilliseconds(date, count * DAY); }

Date getNextMonth(Date date) { return moved(date, 0, 1); }
Date getLastMonth(Date date) { return moved(date, 0, -1); }
Date getNextYear(Date date) { return moved(date, 1, 0); }
Date getLastYear(Date date) { return moved(date, -1, 0); }
// Changes the caller's date and returns a reference to it, as does getLastDayOfMonth().
Date& getFristDayOfMonth(Date& date) {
  date = moved(date, 0, 0, 1);
  return date;
}
Date& getLastDayOfMonth(Date& date) {
  // From 31 January this asks for day 0 of February, which is 31 January. The day is replaced
  // before mktime() runs, so the 31 can't spill into March.
  date = moved(date, 0, 1, 0);
  return date;
}

}  // namespace DateUtils
