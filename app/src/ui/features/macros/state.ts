// What a run of a macro did to the window so far: the window catches up when the macro lets it breathe, and at its end.
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'

export class RunState {
  /** The workbook changed: that is a step to undo, and to be saved. */
  changed = false
  /** The grid is out of date. */
  paint = false
  /** Sheet tabs and all else around the grid are out of date. */
  tabs = false
  /**
   * The area around the cells that were written or formatted, by sheet: columns and rows are fitted to it afterwards.
   */
  readonly written = new Map<Sheet, Rect>()
  /** The headings of new tables. */
  readonly headings: [Sheet, Readonly<Rect>][] = []
  /** Puts the cells that were copied last on the system's clipboard. */
  copied: (() => Promise<void>) | null = null
  /** Called when someone asks the macro to stop: what it waits for ends. */
  readonly onStop = new Set<() => void>()
  /** What waits for the end of the run, such as closing the window. */
  readonly afterwards: (() => void)[] = []

  /** Begins a run. */
  reset(): void {
    this.changed = false
    this.paint = false
    this.tabs = false
    this.copied = null
    this.written.clear()
    this.headings.length = 0
  }
  noteWritten(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): void {
    const area = this.written.get(sheet)
    if (!area) {
      this.written.set(sheet, { r1, c1, r2, c2 })
      return
    }
    if (r1 < area.r1) area.r1 = r1
    if (c1 < area.c1) area.c1 = c1
    if (r2 > area.r2) area.r2 = r2
    if (c2 > area.c2) area.c2 = c2
  }
}

const states = new WeakMap<App, RunState>()

export function runStateOf(app: App): RunState {
  let state = states.get(app)
  if (!state) states.set(app, (state = new RunState()))
  return state
}
