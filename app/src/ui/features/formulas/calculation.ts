// Calculating on demand, the calculation mode, and formulas shown in place of their values. None of it is an
// undo step: no input changes.
import { pause } from '../../../engine/core/platform.ts'
import type { Workbook } from '../../../engine/index.ts'
import { mistakenCircle, recalcSheets } from '../../../engine/workbook/recalc.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { endHint, showHint } from '../../widgets/index.ts'

/** "semi" calculates like "auto"; only data tables wait. */
type CalcMode = 'auto' | 'semi' | 'manual'

/** Milliseconds that calculation takes between frames and keystrokes. */
const SLICE = 12
/** In this time the window has painted the entry, and computed what is in view for it. */
const FRAME = 20
/** Calculations that go on, and end when nothing is left. */
const busy = new WeakMap<Workbook, Promise<void>>()
/** How much wider columns are while formulas show. */
const ROOM_OF_FORMULAS = 2

/** The day that the window shows. */
let shownDay = new Date().toDateString()

const operations = {
  /** Brings the window up to date when a new day has begun: formulas and highlights may read it. */
  keepUpWithDay(this: App): void {
    const today = new Date().toDateString()
    if (today === shownDay) return
    shownDay = today
    this.wb.finishResults()
    this.version++
    this.refreshUI()
  },
  /**
   * Computes what an entry has left for later, while the window paints and takes further keys; ends when all is there.
   */
  computeRest(this: App): Promise<void> {
    const { wb } = this
    const { circular } = wb
    const under = busy.get(wb)
    if (!wb.left || under) return under ?? Promise.resolve()
    const goOn = async (): Promise<void> => {
      await new Promise(resolve => setTimeout(resolve, FRAME))
      while (this.wb === wb && !wb.continueResults(SLICE)) await pause()
      busy.delete(wb)
      const mistake = mistakenCircle(wb)
      if (this.wb === wb && mistake && mistake !== circular) this.tellCircular(mistake)
    }
    const rest = goOn()
    busy.set(wb, rest)
    return rest
  },
  /** Computes every formula of the workbook, data tables first. */
  calcNow(this: App): void {
    const { wb } = this
    this.refreshDataTables()
    recalcSheets(wb, wb.sheets)
    this.version++
    this.refreshUI()
  },
  /** Computes every formula of the active sheet. */
  calcSheet(this: App): void {
    recalcSheets(this.wb, [this.sheet])
    this.version++
    this.refreshUI()
  },
  setCalcMode(this: App, mode: CalcMode): void {
    this.wb.calcMode = mode === 'manual' ? 'manual' : 'auto'
    this.wb.calcModeDetail = mode
    if (mode !== 'manual') this.wb.recalc(true)
    this.markDirty()
    this.refreshUI()
  },
  /** Gives columns more room while formulas show. Their own widths stay. */
  widenForFormulas(this: App): void {
    const { wb } = this
    const widening = this.showFormulas ? ROOM_OF_FORMULAS : 1
    if (wb.widening === widening) return
    wb.widening = widening
    for (const sheet of wb.sheets) sheet.noteChange()
  },
  /** Shows each formula's text in its cell, or its value again. */
  toggleShowFormulas(this: App): void {
    this.showFormulas = !this.showFormulas
    this.widenForFormulas()
    this.refreshUI()
    if (this.showFormulas) showHint('Cells show their formulas. Press Ctrl+` to show the results again.')
    else endHint()
  },
}
type Calculation = typeof operations
declare module '../../app.ts' {
  interface App extends Calculation {}
}

export function installCalculation(app: typeof App): void {
  extend(app, operations)
}
