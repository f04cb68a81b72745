// Workbook packages of up to 1,000,000 cells: reading and writing against what the platform needs to
// unpack and pack the same bytes, ten times the rows against one, and what saved results are worth.

import { readXlsx, writeXlsx } from '../app/src/engine/files/package/index.ts'
import { deflateRaw, inflateRaw, readZip, writeZip } from '../app/src/engine/files/package/zip.ts'
import { Workbook } from '../app/src/engine/index.ts'
import { expect } from './measure.ts'

/** Milliseconds of the quickest of three runs: whatever else the computer does only makes a run longer. */
async function quickest(run: () => Promise<unknown>): Promise<number> {
  let best = Infinity
  for (let i = 0; i < 3; i++) {
    globalThis.gc?.()
    const start = performance.now()
    await run()
    best = Math.min(best, performance.now() - start)
  }
  return best
}

const COLUMNS = 8
const WORDS = ['North', 'South', 'Q3 forecast', 'Delivered 14 days late', 'n/a', 'Marie Curie']
const SHEET = 'xl/worksheets/sheet1.xml'

/** A package with these rows, beside the other parts of a new workbook. */
async function packageOf(rows: readonly string[], workbook = (xml: string): string => xml): Promise<Uint8Array> {
  const parts = [...(await readZip(await writeXlsx(new Workbook())))].map(([name, data]) => {
    if (name === SHEET) return { name, data: ['<worksheet><sheetData>', ...rows, '</sheetData></worksheet>'] }
    return { name, data: name === 'xl/workbook.xml' ? workbook(new TextDecoder().decode(data)) : data }
  })
  return writeZip(parts)
}

const constant = (i: number): string =>
  i % 3 === 2 ? ` t="inlineStr"><is><t>${WORDS[i % WORDS.length]}</t></is>` : `><v>${i % 2 ? i : i / 8}</v>`
const row = (r: number, cells: (c: number) => string): string => {
  let text = `<row r="${r + 1}">`
  for (let c = 0; c < COLUMNS; c++) text += `<c r="${'ABCDEFGH'[c]}${r + 1}"${cells(c)}</c>`
  return `${text}</row>`
}
const constants = (rows: number): string[] =>
  Array.from({ length: rows }, (_, r) => row(r, c => constant(r * COLUMNS + c)))

// As this program writes them: texts stand in their own table.
const saved = await Promise.all(
  [1250, 12_500, 125_000].map(async n => writeXlsx(await readXlsx(await packageOf(constants(n))))),
)
const [small, middle, large] = saved as [Uint8Array, Uint8Array, Uint8Array]
const bytes = (await readZip(large)).get(SHEET)!
const packed = await deflateRaw(bytes)
const unpacking = await quickest(() => inflateRaw(packed, bytes.length))
const packing = await quickest(() => deflateRaw(bytes))
const reading = await quickest(() => readXlsx(large))
const wb = await readXlsx(large)
const writing = await quickest(() => writeXlsx(wb))
expect('read 1,000,000 cells, against unpacking them', reading / unpacking, 4.5)
expect('write 1,000,000 cells, against packing them', writing / packing, 2)

const readMiddle = await quickest(() => readXlsx(middle))
expect('read 100,000 cells, against ten times 10,000', readMiddle / (await quickest(() => readXlsx(small))) / 10, 1.5)
// A table of a million cells no longer fits the processor's cache.
expect('read 1,000,000 cells, against ten times 100,000', reading / readMiddle / 10, 1.7)

const reports: unknown[] = []
await readXlsx(large, { progress: report => reports.push(report) })
expect('rows between two reports of progress', 125_000 / (reports.length - 1), 4200, ' rows')

// One formula for a whole area is parsed once.
const formula = (r: number, c: number, attributes: string, text: string): string =>
  `><f${attributes}>${text}</f><v>${r + c}</v>`
const single = await packageOf(
  Array.from({ length: 25_000 }, (_, r) =>
    row(r, c => formula(r, c, '', `IF($J${r + 1}&gt;5,$K${r + 1}*2,$L$1+${c})`)),
  ),
)
const shared = await packageOf(
  Array.from({ length: 25_000 }, (_, r) =>
    row(r, c => formula(r, c, ' t="shared" si="0"', r + c === 0 ? 'IF($J1&gt;5,$K1*2,$L$1+8)' : '')),
  ),
)
const readSingle = await quickest(() => readXlsx(single))
expect(
  'read 200,000 shared formulas, against ones that were filled down',
  (await quickest(() => readXlsx(shared))) / readSingle,
  1.6,
)

// Filled down: a number, a text and a number in each row, and two formulas of them. Other programs write each formula.
const filled = await packageOf(
  Array.from({ length: 200_000 }, (_, i) => {
    const [r, n] = [i + 1, (i * 7919) % 100_003]
    const inputs = `<c r="A${r}"><v>${r}</v></c><c r="B${r}" t="inlineStr"><is><t>${WORDS[i % 6]}</t></is></c><c r="C${r}"><v>${n / 8}</v></c>`
    const product = `<c r="D${r}"><f>A${r}*C${r}</f><v>${(r * n) / 8}</v></c>`
    return `<row r="${r}">${inputs}${product}<c r="E${r}" t="str"><f>IF(D${r}&gt;50000,"high","low")</f><v>${r * n > 400_000 ? 'high' : 'low'}</v></c></row>`
  }),
  xml => xml.replace(' fullCalcOnLoad="1"', ''),
)
const filledBytes = (await readZip(filled)).get(SHEET)!
const filledPacked = await deflateRaw(filledBytes)
const filledBook = await readXlsx(filled)
const filledSaved = await writeXlsx(filledBook)
const unpackingFilled = await quickest(() => inflateRaw(filledPacked, filledBytes.length))
expect(
  'read 400,000 filled-down formulas and as many constants, against unpacking them',
  (await quickest(() => readXlsx(filled))) / unpackingFilled,
  5,
)
expect(
  'read them as this program writes them, against the same',
  (await quickest(() => readXlsx(filledSaved))) / unpackingFilled,
  3,
)
expect(
  'write them, against packing the text of each formula',
  (await quickest(() => writeXlsx(filledBook))) / (await quickest(() => deflateRaw(filledBytes))),
  2,
)
expect('size of their file, against one with each formula', filledSaved.length / filled.length, 0.9)

// Each formula of a long chain weighs 300 cells.
const chain = Array.from({ length: 37_500 }, (_, r) =>
  row(r, c => formula(r, c, '', `SUMPRODUCT(($J$1:$J$300&gt;${c})*$J$1:$J$300)${r > 0 ? `+A${r}` : ''}`)),
)
const trusted = await packageOf(chain, xml => xml.replace(' fullCalcOnLoad="1"', ''))
const parts = await readZip(await packageOf(chain))
parts.delete('docProps/app.xml')
const foreign = await writeZip([...parts].map(([name, data]) => ({ name, data })))
const kept = await quickest(() => readXlsx(trusted))
const computed = await quickest(() => readXlsx(foreign))
expect('read 300,000 formulas with saved results, against computing them', kept / computed, 0.34)

// A hundred thousand formats, and five.
const styled = (formats: number): Workbook => {
  const book = new Workbook()
  const [sheet] = book.sheets
  for (let i = 0; i < 100_000; i++) book.setStyle(sheet!, i, 0, { size: 12 + (i % formats) / 10 })
  return book
}
const [some, many] = [5000, 10_000].map(styled)
const few = await quickest(() => writeXlsx(some!))
expect('write 10,000 formats, against 5,000', (await quickest(() => writeXlsx(many!))) / few, 2.1)
