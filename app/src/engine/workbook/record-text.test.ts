import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type Sheet, Workbook } from '../index.ts'
import { OutdatedText, RecordText } from './record-text.ts'

const rows = 3000
function bookOf(): { wb: Workbook; sheet: Sheet } {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (let r = 0; r < rows; r++) wb.setInput(sheet, r, 0, r % 3 ? String(r) : `=B1+${r}`, { recalc: false })
  })
  wb.setStyle(sheet, 5, 0, { bold: true })
  wb.setStyle(sheet, 6, 0, { numFmt: '@' })
  wb.addSheet('Second')
  wb.setInput(wb.sheets[1]!, 0, 0, 'é"\n𝄞')
  return { wb, sheet }
}
/** A record as what it means: cells by position, in any order. */
function meaning(record: string): unknown {
  const data = JSON.parse(record)
  for (const sheet of data.sheets) {
    const cells = sheet.cells.map(([r, c, input, style]: [number, number, string, number]) => [
      `${r} ${c}`,
      [input, sheet.styles[style]],
    ])
    Object.assign(sheet, { cells: Object.fromEntries(cells), styles: undefined })
  }
  return JSON.parse(JSON.stringify(data))
}

test('the text is the record, as the workbook was when it was begun', () => {
  const { wb, sheet } = bookOf()
  const before = JSON.stringify(wb.serialize())
  const text = new RecordText(wb)
  const change = (r: number, c: number, input: string | null): void => {
    text.beforeChange({ sheet, rects: [{ r1: r, c1: c, r2: r, c2: c }] })
    wb.setInput(sheet, r, c, input ?? '')
  }
  let written = ''
  let piece = 0
  for (const part of text.pieces()) {
    written += part
    piece++
    if (piece === 3) {
      // Written already, still to come, cleared, cleared and typed again, new, and new but cleared.
      change(1, 0, 'changed')
      change(2900, 0, 'changed')
      change(2901, 0, null)
      change(2902, 0, null)
      change(2902, 0, 'again')
      change(7, 3, 'new')
      change(8, 3, 'new')
      change(8, 3, null)
      wb.setStyle(sheet, 2900, 0, { italic: true })
    }
  }
  assert.ok(piece > 6)
  assert.deepEqual(meaning(written), meaning(before))
  assert.equal(Workbook.deserialize(JSON.parse(written)).sheets[0]!.getValue(2900, 0), 2900)
})

test('a change of the whole workbook has the text begun again', () => {
  const { wb, sheet } = bookOf()
  const changes: Parameters<RecordText['beforeChange']>[0][] = [
    null,
    { sheet, rects: [{ r1: 0, c1: 0, r2: 1_000_000, c2: 0 }] },
    { sheet: new Workbook().sheets[0]!, rects: [] },
  ]
  for (const change of changes) {
    const text = new RecordText(wb)
    text.beforeChange(change)
    assert.throws(() => [...text.pieces()], OutdatedText)
  }
})

test('results that circles go on from are those of the beginning', () => {
  const { wb, sheet } = bookOf()
  wb.iterative.enabled = true
  wb.setInput(sheet, 0, 1, '7')
  wb.setInput(sheet, 0, 2, '=SEQUENCE(2,1,B1)')
  const text = new RecordText(wb)
  let written = ''
  for (const part of text.pieces()) {
    written += part
    if (sheet.getValue(0, 1) !== 7) continue
    text.beforeChange({ sheet, rects: [{ r1: 0, c1: 1, r2: 0, c2: 1 }] })
    wb.setInput(sheet, 0, 1, '8')
  }
  const [again] = Workbook.deserialize(JSON.parse(written)).sheets
  const values = [0, 1, 2, 3].map(c => [again!.getValue(0, c), again!.getValue(1, c)])
  assert.deepEqual(values, [
    [7, 1],
    [7, null],
    [7, 8],
    [null, null],
  ])
  assert.equal(again!.getValue(2997, 0), 3004)
})

test('the photos of a sheet are never one text together', () => {
  const wb = new Workbook()
  const src = `data:image/jpeg;base64,${'A'.repeat(2 ** 21)}`
  const photo = { kind: 'pic', src, w: 9, h: 9, anchor: { r: 0, c: 0, dx: 0, dy: 0 } } as const
  wb.sheets[0]!.objects = ['a', 'b', 'c'].map(id => ({ ...photo, id }))
  const pieces = [...new RecordText(wb).pieces()]
  assert.ok(pieces.every(({ length }) => length < 1.5 * src.length))
  assert.deepEqual(JSON.parse(pieces.join('')), JSON.parse(JSON.stringify(wb.serialize())))
})
