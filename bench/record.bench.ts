// Saved records and structural edits: loading and writing a million constants against JSON alone,
// inserting and deleting rows above many values, and loading formulas with their saved results.
import { Workbook, type WorkbookData } from '../app/src/engine/index.ts'
import { expect, memory, time } from './measure.ts'

const COLUMNS = 10
const WORDS = ['North', 'South', 'Q3 forecast', 'Delivered 14 days late', 'n/a', 'Marie Curie']

/** Constants as typed: numbers of several lengths, and every third one a text. */
const typed = (i: number): string => (i % 3 === 2 ? WORDS[i % WORDS.length]! : String(i % 2 ? i : i / 8))

function filled(count: number): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let i = 0; i < count; i++)
      wb.setInput(sheet, Math.floor(i / COLUMNS), i % COLUMNS, typed(i), { recalc: false })
  })
  return wb
}

const million = filled(1_000_000)
const text = JSON.stringify(million.serialize())
const parsing = time(() => JSON.parse(text))
const loading = time(
  data => Workbook.deserialize(data),
  () => JSON.parse(text) as WorkbookData,
)
expect('load 1,000,000 constants, against JSON.parse', loading / parsing, 6)
const data = JSON.parse(text) as WorkbookData
const stringifying = time(() => JSON.stringify(data))
const writing = time(() => million.serialize())
expect('write 1,000,000 constants, against JSON.stringify', writing / stringifying, 6)

const small = filled(250_000)
const large = filled(500_000)
const insert = (wb: Workbook) => () => wb.insertRows(wb.sheets[0]!, 0, 1)
const above = time(insert(small))
expect('insert a row above 500,000 values, against 250,000', time(insert(large)) / above, 3)
const { bytes } = memory(insert(large))
expect('memory it leaves in use, per value', bytes / 500_000, 4, ' bytes')

const deleting = time(() => small.deleteRows(small.sheets[0]!, 0, 1))
const rows = Array.from({ length: 2_000 }, (_, i) => i * 3)
expect('delete 2,000 rows at once, against one', time(() => small.deleteEachRow(small.sheets[0]!, rows)) / deleting, 3)

/** 200,000 formulas that each weigh 300 cells, with their results; a volatile one among them. */
const calculated: WorkbookData = { sheets: [{ name: 'Sheet1', cells: [[0, 3, '=NOW()', -1, 45_000]] }] }
const { cells } = calculated.sheets[0]!
for (let r = 0; r < 300; r++) cells.push([r, 1, String(r), -1])
for (let r = 0; r < 200_000; r++) cells.push([r, 0, `=SUMPRODUCT((B$1:B$300>${r % 300})*B$1:B$300)`, -1, r])
const computed = time(() => Workbook.deserialize(calculated))
const taken = time(() => Workbook.deserialize({ ...calculated, useCached: true }))
expect('load 200,000 formulas with saved results, against computing them', taken / computed, 0.6)
