// Dates in the formats of the services, in the time zone of this computer.
#pragma once
#include <cstdint>
#include <ctime>
#include <string>

namespace DateUtils {

// Milliseconds since 1970.
using Date = std::int64_t;
constexpr Date MILLISECOND = 1, SECOND = 1000 * MILLISECOND, MINUTE = 60 * SECOND, HOUR = 60 * MINUTE, DAY = 24 * HOUR,
               WEEK = 7 * DAY;

Date now();
// Seconds since 1970 that show Beijing's clock when read as local time: the store's servers expect this. Jumps with
// summer time, so measure time spans with stage::now().
std::uint32_t getBJTimestamp();

bool isWeekend(Date date = now());
std::string getToday();               // 2024-3-7
std::string getCurrentTime();         // 2024-3-7 9:5:3
std::string getDayFormat(Date);       // 2024-3-7
std::string getDayShortFormat(Date);  // 20240307
std::string getTimeFormat(Date);      // 9:5:3
std::string getChineseDay(Date);      // 星期日
std::string getEnglishDay(Date);      // Sunday

Date addMilliseconds(Date, double count);
Date addSeconds(Date, double count);
Date addDays(Date, double count);  // of exactly 24 hours
inline Date getNextDay(Date date) { return addDays(date, 1); }
inline Date getLastDay(Date date) { return addDays(date, -1); }
// The same day of another month or year. A day that the month doesn't have (the 31st) runs on into the next month.
Date getNextMonth(Date);
Date getLastMonth(Date);
Date getNextYear(Date);
Date getLastYear(Date);
// These two change their argument.
Date& getFristDayOfMonth(Date&);
Date& getLastDayOfMonth(Date&);

}  // namespace DateUtils
