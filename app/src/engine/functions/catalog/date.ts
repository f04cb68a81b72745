/** Date and time functions: name, arguments and description. */
export const DATE = `
TODAY||Today's date.
NOW||The current date and time.
DATE|year, month, day|Date of a year, month and day.
TIME|hour, minute, second|Time of an hour, minute and second.
YEAR|serial_number|Year of a date.
MONTH|serial_number|Month of a date, 1 to 12.
DAY|serial_number|Day of the month, 1 to 31.
HOUR|serial_number|Hour of a time, 0 to 23.
MINUTE|serial_number|Minute of a time, 0 to 59.
SECOND|serial_number|Second of a time, 0 to 59.
WEEKDAY|serial_number, [return_type]|Day of the week as a number.
WEEKNUM|serial_number, [return_type]|Week of the year.
ISOWEEKNUM|date|Week of the year by the ISO standard.
DATEDIF|start_date, end_date, unit|Days, months or years between two dates.
EDATE|start_date, months|Date a number of months before or after another.
EOMONTH|start_date, months|Last day of the month a number of months away.
NETWORKDAYS|start_date, end_date, [holidays]|Working days between two dates.
NETWORKDAYS.INTL|start_date, end_date, [weekend], [holidays]|Working days between two dates with your own weekend.
WORKDAY|start_date, days, [holidays]|Date a number of working days away.
WORKDAY.INTL|start_date, days, [weekend], [holidays]|Date a number of working days away with your own weekend.
DAYS|end_date, start_date|Days between two dates.
DAYS360|start_date, end_date, [method]|Days between two dates in a year of 360 days.
DATEVALUE|date_text|Turns a date written as text into a date.
TIMEVALUE|time_text|Turns a time written as text into a time.
YEARFRAC|start_date, end_date, [basis]|Part of a year between two dates.
`
