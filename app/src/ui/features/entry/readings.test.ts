import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateToSerial } from '../../../engine/core/index.ts'
import { COMMAS } from '../../../engine/core/text-signs.ts'
import { typeText } from '../../../engine/files/text/read.ts'
import { formatValue } from '../../../engine/format/index.ts'
import { commasRead } from '../../../engine/review/hints/misread.ts'
import { howToCompute, howToType, pointedAmount } from '../../../engine/review/hints/typed.ts'
import type { CellValue } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'

const year = new Date().getFullYear()
const day = (y: number, m: number, d: number, hours = 0): number => dateToSerial(y, m, d) + hours / 24
const time = (hours: number, minutes = 0, seconds = 0): number => (hours * 3600 + minutes * 60 + seconds) / 86_400

/** Stands for the text itself. */
const TEXT = Symbol('text')
type Meaning = CellValue | typeof TEXT

/** What each text is when it is typed, and where that differs, when it comes with a list. */
const MEANINGS: readonly (readonly [text: string, typed: Meaning, listed?: Meaning])[] = [
  // Numbers
  ['42', 42],
  ['-42', -42],
  ['+42', 42],
  ['1.10', 1.1],
  ['.5', 0.5],
  ['5.', 5],
  ['1,234', 1234],
  ['1,234.50', 1234.5],
  ['12,345,678', 12_345_678],
  ['1e5', 100_000, TEXT],
  ['1e+5', 100_000],
  ['1.5E-3', 0.0015],
  ['(1,250.5)', -1250.5],
  ['950.00-', -950],
  ['1,500.00-', -1500],
  ['1,500-', -1500],
  ['−40', -40],
  ['–2.5', -2.5],
  ['1E−3', 0.001],
  ['１２３', 123],
  ['－４．５', -4.5],
  ['１，２３４', 1234],
  ['-0', -0],
  ['1000000000000000', 1e15, TEXT],
  // Texts that only begin or look like numbers
  ['3,5', TEXT],
  ['12,50', TEXT],
  ['1.234,56', TEXT],
  ['1,23', TEXT],
  ['1,2,3', TEXT],
  ['1;2', TEXT],
  ['300 000', TEXT],
  ['300k', TEXT],
  ['1M', TEXT],
  ['5 kg', TEXT],
  ['12.5 units', TEXT],
  ['300,000 EUR', TEXT],
  ['3x40', TEXT],
  ['1.10.2', TEXT],
  ['192.168.0.1', TEXT],
  ['0x1F', TEXT],
  ['1e400', TEXT],
  ['--5', TEXT],
  ['- 5', TEXT],
  ['5-', TEXT],
  ['1998-', TEXT],
  ['(-5)', TEXT],
  ['18+', TEXT],
  ['50+', TEXT],
  ['<5', TEXT],
  ['~5', TEXT],
  ['5!', TEXT],
  ['½', TEXT],
  ['5½', TEXT],
  ['.', TEXT],
  ['-', TEXT],
  ['1–5', TEXT],
  ['５ｋｇ', TEXT],
  ['東京', TEXT],
  // Money and percentages
  ['$5', 5],
  ['$1,234.50', 1234.5],
  ['-$950', -950],
  ['$-950', -950],
  ['-$.50', -0.5],
  ['($950.50)', -950.5],
  ['$950.00-', -950],
  ['€12.50', 12.5],
  ['€ 12.50', 12.5],
  ['12.50 €', 12.5],
  ['12.50€', 12.5],
  ['-12.50 €', -12.5],
  ['£3', 3],
  ['¥1,000', 1000],
  ['￥１，０００', 1000],
  ['CHF 12.50', 12.5],
  ['12.50 CHF', 12.5],
  ['$12,50', TEXT],
  ['12,50 €', TEXT],
  ['USD 5', TEXT],
  ['€', TEXT],
  ['5%', 0.05],
  ['12.5 %', 0.125],
  ['-3%', -0.03],
  ['1,250%', 12.5],
  ['12,5%', TEXT],
  ['５％', 0.05],
  // Fractions
  ['5 3/8', 5.375],
  ['1 1/2', 1.5],
  ['1  1/2', 1.5],
  ['0 3/8', 0.375],
  ['-3 1/4', -3.25],
  ['2 15/16', 2.9375],
  ['5 9/8', TEXT],
  ['5 3/0', TEXT],
  // Dates
  ['3/14/2027', day(2027, 3, 14)],
  ['3-14-2027', day(2027, 3, 14)],
  ['03/14/2027', day(2027, 3, 14)],
  ['2027-03-14', day(2027, 3, 14)],
  ['2027/3/14', day(2027, 3, 14)],
  ['14-Mar-2027', day(2027, 3, 14)],
  ['14 March 2027', day(2027, 3, 14)],
  ['March 14, 2027', day(2027, 3, 14)],
  ['Mar 14 2027', day(2027, 3, 14)],
  ['Sunday, March 14, 2027', day(2027, 3, 14)],
  ['Sun, Mar 14, 2027', day(2027, 3, 14)],
  ['Mar 2027', day(2027, 3, 1)],
  ['3/2027', day(2027, 3, 1), TEXT],
  ['12/31/99', day(1999, 12, 31)],
  ['1/1/1900', 1],
  ['3/14/2027 10:30', day(2027, 3, 14, 10.5)],
  ['3/14/2027 5 PM', day(2027, 3, 14, 17)],
  ['2027-03-14T14:30', day(2027, 3, 14, 14.5)],
  ['2027-03-14T14:30:00Z', day(2027, 3, 14, 14.5)],
  ['２０２７／３／１４', day(2027, 3, 14)],
  ['14-Mar', day(year, 3, 14)],
  ['Mar 14', day(year, 3, 14)],
  ['13/4/2027', TEXT],
  ['13.4.2027', TEXT],
  ['4.3.2027', TEXT],
  ['2/30/2027', TEXT],
  ['2027-13-01', TEXT],
  ['13/2027', TEXT],
  ['5/3/1880', TEXT],
  ['Jul 4, 1776', TEXT],
  ['12/31/1899', TEXT],
  ['Monday, March 14, 2027', TEXT],
  ['Marz 14', TEXT],
  ['May', TEXT],
  // Results, ranges and days without a year
  ['2-1', day(year, 2, 1), TEXT],
  ['10-12', day(year, 10, 12), TEXT],
  ['3/14', day(year, 3, 14), TEXT],
  ['1/2', day(year, 1, 2), TEXT],
  ['0-0', TEXT],
  ['0-4', TEXT],
  ['13-17', TEXT],
  ['3:2', TEXT],
  ['3-2-1', TEXT],
  // Times
  ['9:05', time(9, 5)],
  ['9:05:30', time(9, 5, 30)],
  ['1:30 PM', time(13, 30)],
  ['12:30 AM', time(0, 30)],
  ['9 AM', time(9)],
  ['5pm', time(17)],
  ['38:30', time(38, 30)],
  ['100:00', time(100)],
  ['1234:30', time(1234, 30)],
  ['９：３０', time(9, 30)],
  ['9:75', TEXT],
  ['13 PM', TEXT],
  ['10:30:45.5', time(10, 30, 45.5)],
  // Codes and telephone numbers
  ['007', 7, TEXT],
  ['00123', 123, TEXT],
  ['04109', 4109, TEXT],
  ['0815', 815, TEXT],
  ['0', 0],
  ['0.5', 0.5],
  ['4006381333931', 4_006_381_333_931],
  ['340123450000000018', TEXT],
  ['4111111111111111', TEXT],
  ['4111 1111 1111 1111', TEXT],
  ['+4930123456', 4_930_123_456, TEXT],
  ['+49 30 123456', TEXT],
  ['030/123456', TEXT],
  ['555-1234', TEXT],
  ['(555) 123-4567', TEXT],
  ['978-3-16-148410-0', TEXT],
  ['DE89370400440532013000', TEXT],
  ['12A', TEXT],
  ['1A-2', TEXT],
  // Formulas and other signs
  ['=1+1', 2],
  ['=SUM(2,3)*2', 10],
  ['TRUE', true],
  ['false', false],
  ['yes', TEXT],
  ['@home', TEXT],
  [' 42 ', 42],
  ['two words', TEXT],
]

/** The ways in which a text comes into A1. */
const WAYS: Record<string, (app: App, text: string) => unknown> = {
  typed: (app, text) => app.commitEdit({ uid: app.sheet.uid, r: 0, c: 0 }, text),
  async pasted(app, text) {
    Object.assign(app.api, { clipRead: async () => ({ text }) })
    await app.paste()
  },
  'opened as CSV': ({ wb, sheet }, text) => typeText(wb, sheet, `"${text}"`, COMMAS),
  'split into columns': async (app, text) => {
    app.wb.setValue(app.sheet, 0, 0, `${text}|x`)
    await app.textToColumns({ r1: 0, c1: 0, r2: 0, c2: 0 }, { other: '|' })
  },
  replaced(app, text) {
    app.wb.setInput(app.sheet, 0, 0, `#${text}`)
    app.replaceAll({ what: '#', with: '', within: 'sheet', lookIn: 'formulas' })
  },
}

/** Whether two values are the same, except for what rounding leaves of times. */
const isSame = (a: CellValue, b: CellValue): boolean =>
  a === b || (typeof a === 'number' && typeof b === 'number' && Math.abs(a - b) < 1e-9)

test('a text means the same, whichever way it comes', async () => {
  const wrong: string[] = []
  for (const [text, typed, listed = typed] of MEANINGS) {
    for (const [way, bring] of Object.entries(WAYS)) {
      const app = headlessApp()
      await bring(app, text)
      const meaning = way === 'typed' ? typed : listed
      const value = app.sheet.getValue(0, 0)
      if (!isSame(value, meaning === TEXT ? text : meaning)) wrong.push(`${text} ${way}: ${String(value)}`)
    }
  }
  assert.deepEqual(wrong, [])
})

test('who types a number in the way of another country learns how it is read here', () => {
  const hints: readonly (readonly [text: string, how: string | null])[] = [
    ['12,50', 'type 12.50.'],
    ['1 234,5', 'type 1,234.5.'],
    ['0,912', 'type 0.912.'],
    ['1,912', null],
    ['1,234.5', null],
    ['+49 170 123', null],
    ['601 234 567', null],
    [`1${'.'.repeat(30_000)} 5`, null],
    ['31.12.2025', 'type 12/31/2025.'],
    ['31.12.25', 'type 12/31/25.'],
    ['31/12/2025', 'type 12/31/2025.'],
    ['3/2/2025', null],
    ['2.1.10', null],
    ['01.02.0030', null],
    ['500 DKK', 'type 500.'],
    ['DKK 12,400.50', 'type 12,400.50.'],
    ['EUR 1.234,50', 'type 1,234.50.'],
    ['-20 kr', 'type -20.'],
    ['1 250 kr', 'type 1250.'],
    ['980.-', 'type 980.'],
    ['1.250,-', 'type 1,250.'],
    ["6'300.50", 'type 6,300.50.'],
    ['6’300', 'type 6,300.'],
    ['DKK 1,980.–', 'type 1,980.'],
    ['20 CHF', null],
    ['5 kg', null],
    ['EUR', null],
    ['EUR 5 kr', null],
    ['A4', null],
  ]
  for (const [text, how] of hints) {
    const said = howToType(text)?.text ?? null
    assert.ok(how === null ? said === null : said?.endsWith(how), `${text}: ${said}`)
  }
  assert.match(pointedAmount('1.250 €')?.text ?? '', /was taken as 1\.25\. .* type 1,250 €\.$/)
  for (const text of ['1.250', '1.25 €', '0.125 €']) assert.equal(pointedAmount(text), null)
  assert.match(commasRead('1 250,50', '1,250.50')?.text ?? '', /has decimal commas/)
  for (const [field, read] of [
    ['1 250.50', '1,250.50'],
    ['CHF 89.-', 'CHF 89'],
  ] as const) {
    assert.equal(commasRead(field, read), null)
  }
  for (const formula of ['=SUM(Jan:Dec!D3)', "=SUM('Jan:Dec 26'!D3:D9)"])
    assert.equal(howToCompute(formula)?.kind, 'sheets')
  for (const formula of ['=SUM(Jan!D3:D9)', '=foo', 'Jan:Dec!D3']) assert.equal(howToCompute(formula), null)
})

test('hours that are typed below times with seconds look like hours', () => {
  const app = headlessApp()
  const { sheet } = app
  typeText(app.wb, sheet, '42:15\n1:02:30\n9:58', COMMAS)
  for (const [r, text] of [
    [3, '43:20'],
    [4, '8:05'],
  ] as const) {
    app.commitEdit({ uid: sheet.uid, r, c: 0 }, text)
  }
  assert.deepEqual(
    [0, 1, 2, 3, 4].map(r => formatValue(sheet.getValue(r, 0), sheet.getStyle(r, 0).numFmt).text),
    ['0:42:15', '1:02:30', '0:09:58', '43:20:00', '8:05:00'],
  )
})

test('minutes that are typed below laps, or in place of one, are no hours, and seconds are times, too', () => {
  const app = headlessApp()
  const { sheet } = app
  const laps = ['4:25.6', '4:31', '75:10', '4:28', '58.7']
  for (const [r, text] of [...laps.entries(), [0, '4:27'] as const]) app.commitEdit({ uid: sheet.uid, r, c: 0 }, text)
  app.commitEdit({ uid: sheet.uid, r: 0, c: 1 }, '4:31')
  app.commitEdit({ uid: sheet.uid, r: 1, c: 1 }, '58.7')
  const seconds = [...sheet.iterValues({ r1: 0, c1: 0, r2: 4, c2: 0 })].map(([, , v]) => Number(v) * 86_400)
  assert.deepEqual(seconds.map(Math.round), [267, 271, 4510, 268, 59])
  assert.deepEqual([sheet.getValue(0, 1), sheet.getValue(1, 1)], [271 / 1440, 58.7])
})

test('3/4 is a fraction below others, and a day elsewhere', () => {
  const app = headlessApp()
  const { sheet } = app
  const entries = ['Cups', '1 1/2', '3/4', '2', '1/2', '5/4']
  for (const [r, text] of entries.entries()) app.commitEdit({ uid: sheet.uid, r, c: 0 }, text)
  app.commitEdit({ uid: sheet.uid, r: 2, c: 1 }, '3/4')
  assert.deepEqual(
    [2, 4, 5].map(r => sheet.getValue(r, 0)),
    [0.75, 0.5, 1.25],
  )
  assert.ok(Number(sheet.getValue(2, 1)) > 40_000)
})

test('a lap is one below runners without a time, too, but not below another list', () => {
  const app = headlessApp()
  const { sheet } = app
  const rows = ['Ann|1:02.40', 'Bob|DNF', 'Cid|', 'Dee|59.98', '|', 'kg|', 'Ann|58.70']
  for (const [r, row] of rows.entries()) {
    for (const [c, text] of row.split('|').entries()) if (text) app.commitEdit({ uid: sheet.uid, r, c }, text)
  }
  assert.deepEqual([sheet.getValue(3, 1), sheet.getValue(6, 1)], [59.98 / 86_400, 58.7])
})
