// What a workbook with macros costs: functions of its own in many cells, event procedures, and runs that do little.

import { Workbook } from '../app/src/engine/index.ts'
import { newModule } from '../app/src/engine/workbook/macro-project.ts'
import type { App } from '../app/src/ui/app.ts'
import { headlessApp } from '../app/src/ui/testing/headless.ts'
import { expect, time } from './measure.ts'

const CELLS = 100_000

async function windowWith(modules: { readonly [name: string]: string }): Promise<App> {
  const app = headlessApp()
  app.settings.macroSetting = 'enable'
  const wb = new Workbook()
  wb.codeName = 'ThisWorkbook'
  wb.sheets[0]!.codeName = 'Sheet1'
  const list = Object.entries(modules).map(([name, code]) =>
    newModule(name, name.startsWith('Module') ? 'std' : 'document', code),
  )
  wb.vba = { name: 'VBAProject', id: null, locked: false, dirty: false, raw: null, modules: list }
  await app.loadWorkbook(wb)
  return app
}

function fill({ wb, sheet }: App, formula: string): void {
  wb.batch(() => {
    for (let r = 0; r < CELLS; r++) {
      wb.setValue(sheet, r, 0, r)
      wb.setInput(sheet, r, 1, formula.replaceAll('#', String(r + 1)))
    }
  })
}

const app = await windowWith({
  Module1: `Function Tax(amount)
  Tax = amount * 0.2
End Function
Sub Nothing1()
End Sub`,
})
/** Milliseconds to compute the formulas beside the numbers, and nothing else. */
function recalculated(formula: string): number {
  fill(app, formula)
  const { wb, sheet } = app
  return time(
    () => wb.recalc(),
    () => {
      for (let r = 0; r < CELLS; r++) wb.pendingDirty(sheet.getCell(r, 1)!)
    },
  )
}
const own = recalculated('=TAX(A#)')
const builtIn = recalculated('=ROUND(A#,2)')
expect('a macro function in 100,000 cells : a built-in one', own / builtIn, 30)

const ENTRIES = 3000
/** Milliseconds of many entries, one step each. */
function typed(window: App): number {
  const { wb, sheet } = window
  return time(() => {
    for (let i = 0; i < ENTRIES; i++) {
      const at = { r1: i, c1: 3, r2: i, c2: 3 }
      window.undo.run('Typing', { type: 'cells', sheet, rects: [at] }, () => void wb.setInput(sheet, i, 3, 'x'))
    }
  })
}
const macros = { Module1: 'Sub Go(): End Sub', Sheet1: 'Sub Worksheet_Activate(): End Sub' }
const [withMacros, without] = [await windowWith(macros), headlessApp()]
// Both by turns: what runs first pays for getting warm.
const rounds = Array.from({ length: 5 }, () => typed(withMacros) / typed(without))
const middle = rounds.sort((a, b) => a - b)[2]!
expect('3,000 entries beside macros without a change event : without macros', middle, 1.3)
