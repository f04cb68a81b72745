import assert from 'node:assert/strict'
import { test } from 'node:test'
import '../../index.ts'
import type { PartReader } from './arriving-part.ts'
import { readXlsx } from './index.ts'
import { relationships } from './package-fixture.ts'
import type { ReadingOptions } from './reading.ts'
import { crc32, inflateDamaged, type PackedData, writeZip } from './zip.ts'

const WORDS = 'Delivered late, and paid later still. '.repeat(8)
/** More than eight megabytes: smaller sheets are unpacked with all other parts. */
const ROWS = Array.from(
  { length: 27_000 },
  (_, r) => `<row r="${r + 1}"><c r="A${r + 1}" t="inlineStr"><is><t>${r} ${WORDS}</t></is></c></row>`,
)
const SIZES = '<sheetFormatPr defaultRowHeight="30"/><cols><col min="1" max="2" width="40" customWidth="1"/></cols>'

const packageOf = (head: string, rows: string, tail: string): Promise<Uint8Array> =>
  writeZip([
    { name: '_rels/.rels', data: relationships(['r1', 'officeDocument', 'xl/workbook.xml']) },
    {
      name: 'xl/workbook.xml',
      data: '<workbook><sheets><sheet name="Orders" sheetId="1" r:id="r1"/></sheets></workbook>',
    },
    { name: 'xl/_rels/workbook.xml.rels', data: relationships(['r1', 'worksheet', 'worksheets/sheet1.xml']) },
    { name: 'xl/worksheets/sheet1.xml', data: `<worksheet>${head}<sheetData>${rows}</sheetData>${tail}</worksheet>` },
  ])

/** Unpacks a part as another thread does, in pieces that end anywhere. Whether they are right shows at their end. */
function unpacked({ data, crc }: PackedData, atEnd: () => void): PartReader {
  const all = inflateDamaged(data)
  let at = 0
  return {
    async read() {
      const bytes = await all
      if (at < bytes.length) return { done: false, value: bytes.slice(at, (at += 777_777)) }
      atEnd()
      if (crc32(bytes) !== crc) throw new Error('The part is damaged.')
      return { done: true }
    },
  }
}

/** What comes of a package, as far as it doesn't depend on the time. */
async function opened(bytes: Uint8Array, options?: ReadingOptions) {
  const wb = await readXlsx(bytes, options)
  const { importWarnings, isDamaged } = wb
  return { sheets: wb.serialize().sheets.map(sheet => ({ ...sheet, uid: 0 })), importWarnings, isDamaged }
}

test('a large sheet is read while it is unpacked, and holds the same', async () => {
  const merged = '<mergeCells count="1"><mergeCell ref="C1:D2"/></mergeCells>'
  const named = ROWS.with(20_000, ROWS[20_000]!.replace('paid', 'paid &lt;/sheetData> <!-- </sheetData> -->'))
  const sound = await packageOf(SIZES, ROWS.join(''), merged)
  const damaged = sound.with(sound.length >> 1, sound[sound.length >> 1]! ^ 255)
  const cases: [what: string, bytes: Uint8Array, isDamaged?: boolean][] = [
    ['as programs write it', sound],
    ['what says how rows look stands behind them', await packageOf('', ROWS.join(''), SIZES + merged)],
    ['a cell has the name of the end in it', await packageOf(SIZES, named.join(''), merged)],
    ['damaged in the middle', damaged, true],
  ]
  for (const [what, bytes, isDamaged = false] of cases) {
    const events: string[] = []
    const beside = await opened(bytes, {
      progress: () => void events.push('rows'),
      unpackBeside: part => unpacked(part, () => events.push('end')),
    })
    assert.ok(events.indexOf('rows') < events.indexOf('end') && events[0] === 'rows', `${what}: ${events.slice(0, 9)}`)
    assert.equal(beside.isDamaged, isDamaged, what)
    assert.deepEqual(beside, await opened(bytes), what)
  }
})
