import assert from 'node:assert/strict'
import { test } from 'node:test'
import { printed } from '../testing.ts'

/** Expressions and the text that each gives; a number instead is the error that it raises. */
const check = (cases: readonly (readonly [string, string | number])[]): void => {
  for (const [expression, expected] of cases) {
    const code = `On Error Resume Next\nDim s As String\ns = ${expression}\nIf Err.Number Then ?Err.Number Else ?"|" & s`
    const [line] = printed(code)
    assert.equal(typeof expected === 'number' ? Number(line) : line?.slice(1), expected, expression)
  }
}

test('texts', () =>
  check([
    ['Left("abc", InStr("abc", ",") - 1)', 5],
    ['Left("abc", 0) & Right("abc", 0) & Right("abc", 5)', 'abc'],
    ['Mid("abc", 0)', 5],
    ['Mid("abc", 5)', ''],
    ['Mid("abcdef", 2, 3)', 'bcd'],
    ['Right$("abc", 2)', 'bc'],
    ['InStr("Hello", "")', '1'],
    ['InStr(10, "Hello", "")', '0'],
    ['InStr(1, "Hello", "L", 1)', '3'],
    ['InStr("Hello", "L")', '0'],
    ['InStrRev("a.b.c", ".")', '4'],
    ['InStrRev("a.b.c", ".", 3)', '2'],
    ['InStrRev("a.b.c", ".", -1)', '4'],
    ['Replace("abcabc", "b", "", 3)', 'cac'],
    ['Replace("aAa", "a", "x", , , 1)', 'xxx'],
    ['Replace("a$a", "a", "$&", Count:=1)', '$&$a'],
    ['Join(Split("a,b,,c", ","), "|")', 'a|b||c'],
    ['Join(Split("a b c", , 2), "|")', 'a|b c'],
    ['Join(Filter(Array("ab", "c", "B"), "b", True, 1))', 'ab B'],
    ['Val("  12 34abc")', '1234'],
    ['Val("&H1F")', '31'],
    ['Val("1.5D2")', '150'],
    ['Str(5) & Str(-5)', ' 5-5'],
    ['Hex(-1) & Hex(-32769) & Oct(-8)', 'FFFFFFFF7FFF-10'],
    ['StrConv("the o\'neill HOUSE-boat", vbProperCase)', "The O'neill House-Boat"],
    ['String(3, "ab") & Space(2) & String(2, 65)', 'aaa  AA'],
    ['Chr(150) & ChrW(8364) & Asc("€") & AscW("€")', '–€1288364'],
    ['Asc("")', 5],
    ['StrReverse("abc") & StrComp("a", "B", 1) & StrComp("a", "B")', 'cba-11'],
    ['Trim("  a b ") & "|" & LTrim(" a ") & RTrim(" a ")', 'a b|a  a'],
  ]))

test('numbers, kinds and choices', () =>
  check([
    ['Round(2.5) & Round(3.5) & Round(2.675, 2) & Round(1234, -2)', '242.681200'],
    ['CInt(2.5) & CInt(-2.5) & CLng("1,234.5")', '2-21234'],
    ['CInt(32768)', 6],
    ['CCur(0.12345) & CCur(-0.12345)', '0.1234-0.1234'],
    ['Int(-2.5) & Fix(-2.5) & Sgn(-3) & Abs(-1)', '-3-2-11'],
    ['Sqr(-1)', 5],
    ['CStr(CVErr(2042)) & CStr(CVErr(9))', 'Error 2042Error 2015'],
    [
      'IsNumeric("1e3") & IsNumeric("$5") & IsNumeric(Date) & IsNumeric("3/4/2024") & IsNumeric("x") & IsNumeric("")',
      'TrueTrueFalseFalseFalseFalse',
    ],
    [
      'TypeName(5) & TypeName(40000) & TypeName(2.5) & TypeName("") & TypeName(Nothing) & TypeName(Array())',
      'IntegerLongDoubleStringNothingVariant()',
    ],
    ['VarType(1.5) & " " & VarType(Array()) & " " & VarType(Null)', '5 8204 1'],
    ['IIf(1 > 2, "a", "b") & Choose(2, "x", "y") & Switch(False, 1, True, 2)', 'by2'],
    ['IsNull(Choose(3, 1, 2)) & IsEmpty(Empty) & IsObject(Nothing) & IsError(CVErr(2007))', 'TrueTrueTrueTrue'],
    ['UBound(Array(1, 2), 2)', 9],
    ['UBound(5)', 13],
    ['RGB(255, 0, 1) & " " & RGB(300, 0, 0) & " " & QBColor(4)', '65791 255 128'],
    ['VBA.Strings.Left("abc", 1) & VBA.UCase("x") & VbMsgBoxResult.vbYes', 'aX6'],
  ]))

test('dates', () =>
  check([
    ['#3/7/2024#', '3/7/2024'],
    ['CDate(45000.25)', '3/15/2023 6:00:00 AM'],
    ['CDate(0.5) & " " & CDate(0)', '12:00:00 PM 12:00:00 AM'],
    ['CDate(45000 - 1E-11)', '3/15/2023'],
    ['CDate("31/12/2023") & IsDate("2024-13-01") & IsDate("12:30")', '12/31/2023FalseTrue'],
    ['DateSerial(2024, 13, 0) & " " & DateSerial(24, 2, 29)', '12/31/2024 2/29/2024'],
    [
      'DateAdd("m", 1, #1/31/2024#) & " " & DateAdd("yyyy", -1, #2/29/2024#) & " " & DateAdd("h", 25, #1/1/2024#)',
      '2/29/2024 2/28/2023 1/2/2024 1:00:00 AM',
    ],
    [
      'DateDiff("m", #1/31/2024#, #2/1/2024#) & DateDiff("yyyy", #12/31/2023#, #1/1/2024#) & DateDiff("d", #1/1/2024#, #12/31/2023#)',
      '11-1',
    ],
    ['DateDiff("ww", #1/6/2024#, #1/8/2024#) & DateDiff("n", #10:00:30 AM#, #10:02:00 AM#)', '12'],
    ['DateDiff("x", 1, 2)', 5],
    [
      'DatePart("ww", #1/1/2021#, vbMonday, vbFirstFourDays) & " " & DatePart("ww", #1/1/2024#) & " " & DatePart("y", #12/31/2024#)',
      '53 1 366',
    ],
    ['Weekday(#1/1/2024#) & Weekday(#1/1/2024#, vbMonday) & WeekdayName(2) & MonthName(2, True)', '21MondayFeb'],
    ['Hour(#3:05:09 PM#) & Minute(#3:05:09 PM#) & Second(#3:05:09 PM#)', '1559'],
    ['DateValue("1/15/2024 3:30 PM") & " " & TimeValue("1/15/2024 3:30 PM")', '1/15/2024 3:30:00 PM'],
  ]))

test('formats', () =>
  check([
    ['Format(1234.5, "Standard") & Format(1234.5, "Currency") & Format(0.256, "percent")', '1,234.50$1,234.5025.60%'],
    ['Format(0, "Yes/No") & Format(-1, "On/Off")', 'NoOn'],
    ['Format("abc", "Yes/No")', 13],
    ['Format(Empty, "0") & Format(Null) & Format(True) & Format(True, "0")', 'True-1'],
    ['Format(#1/15/2024 3:05:09 PM#, "yyyymmddhhnnss")', '20240115150509'],
    ['Format(#1/15/2024 3:05:09 PM#, "h:nn AM/PM \\m""in""")', '3:05 PM min'],
    ['Format(#3:05:00 PM#, "nn") & Format(#3:05:00 PM#, "h_n")', '0515_5'],
    ['Format(#1/15/2024 3:05:09 PM#, "h:mm AMPM") & LenB("ab")', '3:05 PM4'],
    ['Format(7, "@@@@") & Format("ab", "!@@@") & Format("ab", "&&&") & Format("abc", "@@")', '   7ab ababc'],
    ['Format("5551234", "@@@-@@@@") & Format("Ann", ">") & Format("Ann", "<@@@@")', '555-1234ANN ann'],
    ['Format("x", "0;0;0;@@") & Format(3, "0 \\@")', 'xx3 @'],
    ['Format(#5/15/2024#, "q") & Format(#1/15/2024#, "ww") & Format(#2/1/2024#, "y")', '2332'],
    ['Format(#1/15/2024#, "Long Date") & Format("1/15/2024", "yyyy-mm-dd")', 'Monday, January 15, 20242024-01-15'],
    ['Format("12", "0.00") & Format("hello", ">") & Format("a", "@@")', '12.00HELLO a'],
    ['Format(5, "000") & Format(-5, "0;(0)") & Format(1234567, "#,##0")', '005(5)1,234,567'],
    ['FormatNumber(1234.567) & FormatNumber(1234.567, 0) & FormatPercent(0.5)', '1,234.571,23550.00%'],
    ['FormatNumber(-0.5, 1, vbFalse, vbTrue) & FormatNumber(1234, 0, , , vbFalse)', '(.5)1234'],
    ['FormatDateTime(#1/15/2024#, vbLongDate)', 'Monday, January 15, 2024'],
    ['Format(123456789.123, "General Number")', '123456789.123'],
  ]))
