// Work on lists at random, by hand and by the macro that recorded it: both leave the same cells, rules and print areas.
// JOBS tries more.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { addr, MAX_COLS } from '../../../../engine/core/index.ts'
import type { App } from '../../../app.ts'
import { headlessApp, memoryHost } from '../../../testing/headless.ts'
import { dice } from '../../../testing/random.ts'
import { rect, typeRows } from '../../../testing/sheet-fixture.ts'

type UpTo = ReturnType<typeof dice>

/** A cash book from A1 on, as a plain list or a table; what reads it stands on another sheet. */
function cashBook(seed: number): App {
  const upTo = dice(seed)
  const app = headlessApp(memoryHost())
  app.settings.macroSetting = 'enable'
  const last = 5 + upTo(5)
  const entry = (r: number): string =>
    `2027-05-${10 + upTo(15)}|${['Rome', 'Oslo', 'Ulm'][upTo(3)]}|${10 + upTo(80)}|${r === 2 ? '=C2' : `=D${r - 1}+C${r}`}`
  typeRows(app, 'A1', ['Day|Town|In|Left', ...Array.from({ length: last - 1 }, (_, i) => entry(i + 2))])
  const { sheet, wb } = app
  if (upTo(2) === 0) app.doCreateTable(rect(`A1:D${last}`), true, null)
  sheet.condFormats.push({ type: 'cell', op: 'gt', v1: 50, ranges: [rect(`C2:C${last}`)], style: { bold: true } })
  app.setSelection(rect(`A1:D${last}`))
  app.setPrintArea(true)
  wb.setInput(wb.addSheet('Sums'), 0, 0, `=SUM(Sheet1!C2:C${last})`)
  app.selectCell(0, 0)
  return app
}

const lastRow = ({ sheet }: App): number => sheet.filled().column(0).at(-1)!
const type = (app: App, r: number, entry: string): void => {
  for (const [c, text] of entry.split('|').entries()) {
    app.selectCell(r, c)
    app.commitEdit({ uid: app.sheet.uid, r, c }, text)
  }
}

const STEPS: readonly ((app: App, upTo: UpTo) => unknown)[] = [
  (app, upTo) => type(app, 1 + upTo(lastRow(app)), '2027-06-01|Gent|42'),
  app => type(app, lastRow(app) + 1, `2027-06-02|Cork|7|=D${lastRow(app) + 1}+C${lastRow(app) + 2}`),
  (app, upTo) => {
    const r = 2 + upTo(lastRow(app) - 1)
    app.setSelection({ r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 })
    app.insertRows()
    type(app, r, `2027-06-03|Rome|33|=D${r}+C${r + 1}`)
  },
  (app, upTo) => {
    const r = 2 + upTo(lastRow(app) - 1)
    app.setSelection({ r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 })
    app.deleteRows()
  },
  (app, upTo) => {
    app.selectCell(1 + upTo(lastRow(app)), upTo(3))
    app.sortQuick(upTo(2) === 0 ? 1 : -1)
  },
  async app => {
    await app.api.clipWrite({ text: '2027-06-04\tOslo\t5\n2027-06-05\tUlm\t60', html: '', own: '' })
    app.selectCell(lastRow(app) + 1, 0)
    await app.paste()
  },
  async (app, upTo) => {
    const r = 1 + upTo(lastRow(app))
    app.setSelection({ r1: r, c1: 0, r2: r, c2: 3 })
    await app.copy()
    app.selectCell(lastRow(app) + 1, 0)
    await app.paste()
  },
]

async function work(app: App, seed: number): Promise<void> {
  const upTo = dice(seed + 1000)
  for (let i = 0; i < 3; i++) await STEPS[upTo(STEPS.length)]!(app, upTo)
}

const leftBy = ({ wb }: App): unknown =>
  wb.sheets.map(sheet => [
    ...[...sheet.cells.values()]
      .filter(({ hasInput }) => hasInput)
      .map(({ r, c, formula, input }) => `${addr(r, c)} ${sheet.getValue(r, c)} ${formula ? input : ''}`)
      .sort(),
    sheet.condFormats.map(({ ranges }) => ranges),
    sheet.printArea,
  ])

before(async () => {
  await headlessApp().runOpenMacros()
  await headlessApp().stopRecording()
})

test('random work on cash books: its recorded macro does the same', async () => {
  for (let seed = 1; seed <= Number(process.env['JOBS'] ?? 60); seed++) {
    const [byHand, byMacro] = [cashBook(seed), cashBook(seed)]
    await byHand.startRecording({ name: 'Macro1' })
    await work(byHand, seed)
    await byHand.stopRecording()
    const { code } = byHand.vbaModules().at(-1)!
    byMacro.newCodeModule(false).code = code
    byMacro.vbaChanged()
    await byMacro.runMacro('Macro1')
    assert.deepEqual(leftBy(byMacro), leftBy(byHand), `Job ${seed}\n${code}`)
  }
})
