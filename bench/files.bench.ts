// Opening and writing text files of 10,000, 100,000 and 1,000,000 rows, and taking over a workbook whose
// rows must be fitted to their text.

import { COMMAS } from '../app/src/engine/core/text-signs.ts'
import { typeText } from '../app/src/engine/files/text/read.ts'
import { writingText } from '../app/src/engine/files/text/write.ts'
import { type Sheet, Workbook } from '../app/src/engine/index.ts'
import { atOnce } from '../app/src/engine/workbook/record.ts'
import { unfitTallRows } from '../app/src/ui/sheet/fitting/rows.ts'
import { headlessApp } from '../app/src/ui/testing/headless.ts'
import { expect, time } from './measure.ts'

const line = (i: number): string => `${i},"Müller, ${i % 97}",${i / 8},Delivered ${i % 50} days late`
const textOf = (rows: number): string => Array.from({ length: rows }, (_, i) => line(i)).join('\r\n')

function open(text: string): Sheet {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  typeText(wb, sheet, text, COMMAS)
  return sheet
}

const sizes = [10_000, 100_000, 1_000_000]
const texts = sizes.map(textOf)
open(texts[0]!)
const opening = texts.map(text => time(() => open(text)))
// A table of millions of cells no longer fits the processor's cache: each one costs more, but no more each.
expect('open 100,000 rows, against ten times 10,000', opening[1]! / opening[0]! / 10, 2)
expect('open 1,000,000 rows, against ten times 100,000', opening[2]! / opening[1]! / 10, 3)

const sheets = texts.map(open)
const writing = sheets.map(sheet => time(() => atOnce(writingText(sheet, COMMAS))))
expect('write 1,000,000 rows, against ten times 100,000', writing[2]! / writing[1]! / 10, 3)

const app = headlessApp()
function wrapped(rows: number): Sheet {
  const { sheets } = new Workbook()
  const sheet = sheets[0]!
  sheet.wb.batch(() => {
    for (let r = 0; r < rows; r++) {
      sheet.wb.setStyle(sheet, r, 0, { wrap: true })
      sheet.wb.setInput(sheet, r, 0, 'Delivered some days late, as every year', { recalc: false })
    }
  })
  return sheet
}
const [some, many] = [5000, 500_000].map(rows =>
  time(
    fit => {
      unfitTallRows(fit)
      app.fitRows(fit, 0, 499)
    },
    () => wrapped(rows),
  ),
)
// The first rows are measured at once; the others are only noted. To measure them all would take some thousand times as
// long.
expect('open 500,000 wrapped cells and fit the first rows, against 5,000', many! / some!, 60)
