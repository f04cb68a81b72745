// Commands that last on a large sheet. The window says what it does before such a one begins, and takes it back when
// the person gives up meanwhile: a press on Cancel arrives once the command has ended. What is typed meanwhile comes
// afterwards.

import { pause } from '../../engine/core/platform.ts'
import { areaOf } from '../../engine/core/rects.ts'
import type { App } from '../app.ts'
import { coverWindow } from '../widgets/busy.ts'
import { forgetKeptKeys } from '../widgets/early-keys.ts'

/** A command that touches more cells than these can be felt. */
const MANY = 200_000
/** Bytes that undo keeps of a cell at least, when a step changed it. */
const BYTES = 10

/** The cover has no bar, and keys wait for its end. */
const LOOK = { isEndless: true, keepsEntries: true }

/** Milliseconds that work in slices holds the window at most. */
const SLICE = 40

/**
 * Does work that pauses now and then, in slices between which the window paints and hears the person. `report` gets the
 * share that is done, 1 always; it gives up by throwing.
 */
export async function inSlices<T>(
  work: Generator<number, T>,
  report: (done: number) => Promise<void> | undefined,
): Promise<T> {
  let since = performance.now()
  for (;;) {
    const step = work.next()
    if (step.done) return step.value
    const isDue = performance.now() - since >= SLICE
    if (!isDue && step.value < 1) continue
    if (isDue) await pause()
    await report(step.value)
    since = performance.now()
  }
}

/** Runs a change of this many cells. Many cover the window meanwhile; for few it runs at once. */
export function whileCovered<T>(app: App, text: string, cells: number, change: () => T): T | Promise<T> {
  return cells > MANY ? run(app, text, change) : change()
}

async function run<T>(app: App, text: string, change: () => T): Promise<T> {
  const cover = coverWindow(app, text, undefined, 0, LOOK)
  try {
    await cover.painted()
    return change()
  } finally {
    cover.close()
  }
}

/** The same for a change that is one step and tells nothing about itself: Cancel takes it back. */
async function runOrCancel(app: App, text: string, change: () => void): Promise<void> {
  const { undo, dirty } = app
  const last = undo.undos.at(-1)
  let isCancelled = false
  const cancel = (): void => {
    isCancelled = true
  }
  const cover = coverWindow(app, text, cancel, 0, LOOK)
  try {
    await cover.painted()
    if (isCancelled) return
    change()
    await cover.painted()
    if (!isCancelled || undo.undos.at(-1) === last) return
    app.doUndo()
    undo.redos.pop()
    app.dirty = dirty
    app.refreshUI()
  } finally {
    // They were meant for what has been taken back.
    if (isCancelled) forgetKeptKeys()
    cover.close()
  }
}

/** How many filled cells are selected, at most. */
const selected = (app: App): number => {
  const area = app.sel.ranges.reduce((sum, range) => sum + areaOf(app.clipRange(range)), 0)
  return Math.min(area, app.sheet.cells.size)
}
const all = (app: App): number => app.sheet.cells.size

interface Lasting {
  text: string
  /** How many cells it touches. */
  cells(app: App): number
}
const clearing: Lasting = { text: 'Clearing cells…', cells: selected }
const formatting: Lasting = { text: 'Formatting cells…', cells: selected }
const inserting: Lasting = { text: 'Inserting cells…', cells: all }
const deleting: Lasting = { text: 'Deleting cells…', cells: all }
const sorting: Lasting = { text: 'Sorting…', cells: all }

/** Operations of the window that change as many cells as there are. */
const LASTING: { readonly [name in keyof App]?: Lasting } = {
  applyNumFmt: formatting,
  clearAll: clearing,
  clearContents: clearing,
  clearFormats: clearing,
  deleteCols: deleting,
  deleteRows: deleting,
  deleteTableCols: deleting,
  deleteTableRows: deleting,
  fillDir: { text: 'Filling cells…', cells: selected },
  fontSizeStep: formatting,
  insertCols: inserting,
  insertRows: inserting,
  insertTableCols: inserting,
  insertTableRows: inserting,
  setAlign: formatting,
  setUnderline: formatting,
  setVAlign: formatting,
  shiftCells: { text: 'Moving cells…', cells: all },
  sortByColor: sorting,
  sortQuick: sorting,
  stepDecimals: formatting,
  stepIndent: formatting,
  toggleStyle: formatting,
  toggleWrap: formatting,
}

/** Runs an operation of the window by its name, under a cover if it is one that lasts. */
export function runNamed(app: App, name: string, operation: () => void): void {
  const { undos, redos } = app.undo
  const step = name === 'doUndo' ? undos.at(-1) : name === 'doRedo' ? redos.at(-1) : undefined
  if (step) {
    void whileCovered(app, name === 'doUndo' ? 'Undoing…' : 'Redoing…', step.weight / BYTES, operation)
    return
  }
  const lasting = Object.hasOwn(LASTING, name) ? LASTING[name as keyof App] : undefined
  if (lasting && lasting.cells(app) > MANY) void runOrCancel(app, lasting.text, operation)
  else operation()
}
