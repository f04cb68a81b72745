// A workbook as people keep it for a year: a table of 100,000 orders with 25 columns, of which five are formulas, a
// sheet of customers that they look up, and a summary. How long each command holds the window, before the rest is
// calculated in slices, against putting as many plain lists in another order.
import { pasteInto, readBlock } from '../app/src/engine/edit/blocks/paste.ts'
import { addSubtotals } from '../app/src/engine/edit/lists/subtotals.ts'
import { dissolveTable } from '../app/src/engine/edit/tables/making.ts'
import { Workbook } from '../app/src/engine/index.ts'
import type { CellValue } from '../app/src/engine/types.ts'
import { writeCell } from '../app/src/engine/workbook/input.ts'
import type { App } from '../app/src/ui/app.ts'
import type { FindOptions } from '../app/src/ui/features/find/index.ts'
import { headlessApp } from '../app/src/ui/testing/headless.ts'
import { cellsOf, WORKBOOK } from '../app/src/ui/window/undo/index.ts'
import { best, expect, worked } from './measure.ts'

const ORDERS = 100_000
const CUSTOMERS = 5000
const LAST = ORDERS + 1
const REGIONS = ['North', 'South', 'East', 'West', 'Centre', 'Islands', 'Abroad']

type Column = readonly [name: string, read: (i: number) => CellValue]
const detail = (_: unknown, n: number): Column => [
  `Detail ${n + 1}`,
  i => (n % 2 === 0 ? (i * 7 + n) % 1000 : `text ${(i * n) % 5000}`),
]
const COLUMNS: readonly Column[] = [
  ['Order', i => i + 1],
  ['Date', i => 45_000 + (i % 365)],
  ['Customer', i => `C${(i * 7919) % CUSTOMERS}`],
  ['Region', i => REGIONS[(i * 31) % 7]!],
  ['Article', i => `Article ${(i * 17) % 400}`],
  ['Quantity', i => 1 + ((i * 13) % 9)],
  ['Price', i => 5 + ((i * 37) % 900) / 10],
  ['Note', i => (i % 10 === 0 ? 'call first' : null)],
  ['Paid on', i => (i % 4 === 0 ? null : 45_010 + (i % 365))],
  ...Array.from({ length: 11 }, detail),
]
const FORMULAS: readonly (readonly [name: string, formula: string])[] = [
  ['Name', `=VLOOKUP(C2,Customers!$A$2:$B$${CUSTOMERS + 1},2,FALSE)`],
  ['Amount', '=F2*G2'],
  ['Size', '=IF(V2>300,"large","small")'],
  ['Of customer', `=SUMIFS(V$2:V$${LAST},C$2:C$${LAST},C2)`],
  ['Label', '=D2&" "&E2'],
]
const TABLE = { r1: 0, c1: 0, r2: ORDERS, c2: COLUMNS.length + FORMULAS.length - 1 }
const PRICE = 6

function made(): App {
  const app = headlessApp()
  const { wb, sheet } = app
  const customers = wb.addSheet('Customers')
  const summary = wb.addSheet('Summary')
  wb.batch(() => {
    for (let i = 0; i < CUSTOMERS; i++) {
      writeCell(customers, i + 1, 0, `C${i}`, null, undefined)
      writeCell(customers, i + 1, 1, `Customer ${i}`, null, undefined)
    }
    for (const [c, [name, read]] of COLUMNS.entries()) {
      wb.setValue(sheet, 0, c, name)
      for (let i = 0; i < ORDERS; i++) {
        // The last hundred orders were entered twice.
        const value = read(i < ORDERS - 100 || c === 0 ? i : i - 50_000)
        if (value !== null) writeCell(sheet, i + 1, c, value, null, undefined)
      }
    }
    for (const [n, [name, text]] of FORMULAS.entries()) {
      const c = COLUMNS.length + n
      wb.setValue(sheet, 0, c, name)
      const { formula } = wb.setInput(sheet, 1, c, text)
      for (let r = 2; r <= ORDERS; r++) writeCell(sheet, r, c, formula, null, undefined)
    }
    for (const [i, region] of REGIONS.entries()) {
      wb.setValue(summary, i, 0, region)
      wb.setInput(summary, i, 1, `=SUMIFS(Sheet1!V$2:V$${LAST},Sheet1!D$2:D$${LAST},A${i + 1})`)
    }
    wb.addTable(sheet, TABLE, { style: 'TableStyleMedium2' })
  })
  return app
}

const app = made()
const { wb, sheet } = app
const select = (r1: number, c1: number, r2 = r1, c2 = c1): void => app.setSelection({ r1, c1, r2, c2 })
const enter = (r: number, c: number, text: string): unknown => app.commitEdit({ uid: sheet.uid, r, c }, text)

const lists = Array.from({ length: TABLE.c2 + 1 }, (_, c) =>
  Array.from({ length: ORDERS }, (_, r) => sheet.getValue(r + 1, c)),
)
const reorder = (): void => {
  const prices = lists[PRICE] as number[]
  const order = Array.from(prices.keys()).sort((a, b) => prices[b]! - prices[a]!)
  for (const list of lists) order.map(i => list[i])
}
const plain = Math.min(...Array.from({ length: 9 }, () => worked(reorder)))
console.log(`     25 plain lists in another order: ${plain.toFixed(0)} ms`)

const REPLACE: FindOptions = { what: 'Article 1', with: 'Part 1', lookIn: 'formulas', within: 'sheet' }

const AMOUNTS = { r1: 1, c1: COLUMNS.length + 1, r2: ORDERS, c2: COLUMNS.length + 1 }
const pasteValues = (): unknown =>
  app.act('Paste', cellsOf(sheet, [AMOUNTS]), () => pasteInto(readBlock(sheet, AMOUNTS), sheet, AMOUNTS, 'values'))

/** What is done, and how many times the plain work it and its undo may take. */
type Action = readonly [what: string, run: () => unknown, most: number, undo: number]
const ACTIONS: readonly Action[] = [
  ['type a price', () => enter(5, PRICE, '77'), 2, 1.5],
  ['insert a row', () => app.insertRows(), 13, 9],
  ['delete a row', () => app.deleteRows(), 13, 9],
  ['sort by price', () => app.sortQuick(-1), 20, 10],
  ['replace 28,000 texts', () => app.replaceAll(REPLACE), 10, 2],
  ['remove 100 duplicates', () => app.removeDuplicates(TABLE, [1, 2, 3, 4, 5, PRICE], true), 18, 3],
  ['paste the values of 100,000 formulas over them', pasteValues, 6, 3],
  ['name a new column beside the table', () => enter(0, TABLE.c2 + 1, 'Share'), 1, 1],
  ['fill a new column of the table', () => enter(1, TABLE.c2 + 1, '=[@Amount]/[@[Of customer]]'), 5, 3],
  ['convert the table', () => app.act('Convert', WORKBOOK, () => dissolveTable(sheet, sheet.tables[0]!)), 12, 8],
]
const SELECTED: { readonly [what: string]: () => void } = {
  'insert a row': () => select(500, 0, 500, 16_383),
  'delete a row': () => select(500, 0, 500, 16_383),
}

/** Milliseconds that the window is held, without what is calculated in slices afterwards. */
function held(run: () => unknown): number {
  const time = worked(run)
  wb.finishResults()
  return time
}

async function measure([what, run, most, mostUndone]: Action): Promise<void> {
  const done: number[] = []
  const undone: number[] = []
  for (let i = 0; i < 3; i++) {
    select(5, PRICE)
    SELECTED[what]?.()
    // The window has had a moment for the heights of rows since the last command.
    await app.fitAllRows()
    const steps = app.undo.undos.length
    done.push(held(run))
    if (app.undo.undos.length !== steps + 1) throw new Error(`${what}: nothing was done`)
    undone.push(held(() => app.doUndo()))
  }
  expect(what, Math.min(...done) / plain, most)
  expect('  undo it', Math.min(...undone) / plain, mostUndone)
}

for (const action of ACTIONS) await measure(action)

const insert = (): void => {
  select(500, 0, 500, 16_383)
  app.insertRows()
}
insert()
expect('insert another row at once', held(insert) / plain, 13)
insert()
expect('  undo it at once', held(() => app.doUndo()) / plain, 9)
insert()
expect('  format a cell of it at once', held(() => app.toggleStyle('bold')) / plain, 3)
while (app.undo.undos.length > 0) app.doUndo()

select(0, 4)
app.findNext(REPLACE)
expect('replace one text after the other', best(() => app.replaceOne(REPLACE)) / plain, 0.5)
expect('fit a column of 100,000 numbers', best(() => app.autofitCols(PRICE)) / plain, 4)

app.act('Convert', WORKBOOK, () => dissolveTable(sheet, sheet.tables[0]!))
select(5, 3)
app.sortQuick(1)
wb.finishResults()
const options = { by: 3, fn: 'sum', columns: [5, 21], replace: true } as const
const summedUp = (): unknown =>
  app.act('Subtotal', { type: 'sheet', sheet }, () => void addSubtotals(sheet, TABLE, options))
await measure(['add subtotals for seven regions', summedUp, 20, 10])
summedUp()

// However little was calculated at a time, every value is that of a copy which is calculated at once.
const copy = Workbook.deserialize(wb.serialize()).sheets[0]!
const isSame = (a: CellValue, b: CellValue): boolean =>
  typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) <= 1e-9 * Math.abs(b) : String(a) === String(b)
const { r2, c2 } = copy.usedBounds()
for (let r = 0; r <= r2; r++) {
  for (let c = 0; c <= c2; c++) {
    const [now, expected] = [sheet.getValue(r, c), copy.getValue(r, c)]
    if (!isSame(now, expected)) throw new Error(`Row ${r + 1}, column ${c + 1}: ${now} instead of ${expected}`)
  }
}
