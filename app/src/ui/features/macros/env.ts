// What macros reach of the window. While a macro runs, the window only takes note of what to show: it shows it when the
// macro lets it breathe.
import { MAX_ROWS, runsOf } from '../../../engine/core/index.ts'
import { readBlock } from '../../../engine/edit/blocks/index.ts'
import { type FileReply, VbaError } from '../../../engine/macros/language/index.ts'
import { type Env, ExcelOM } from '../../../engine/macros/objects/index.ts'
import { tableHabits } from '../../../engine/review/autocorrect.ts'
import type { Rect } from '../../../engine/types.ts'
import { firstSelection } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { measureColumns } from '../../sheet/fitting/columns.ts'
import { byId } from '../../widgets/index.ts'
import { fitWritten } from './run-results.ts'
import { runStateOf } from './state.ts'

const MOST_PRINTED = 2000
/** Pixels of the widest column. */
const WIDEST = 1700

const objectModels = new WeakMap<App, ExcelOM>()
const printed = new WeakMap<App, string[]>()
/** The file path that the host was last told the folder of. */
const folders = new WeakMap<App, string | null>()

const folderOf = (path: string | null): string | null => path?.replace(/[\\/][^\\/]*$/, '') ?? null

/** One step with a file. Relative paths begin at the workbook's folder. */
function fileStep(app: App, step: string, args: readonly (string | number | null)[]): FileReply {
  const { api, filePath } = app
  const send = (name: string, list: readonly unknown[]): FileReply => Reflect.apply(api.fsSync!, api, [name, ...list])
  if (step !== 'setdir' && folders.get(app) !== filePath) {
    folders.set(app, filePath)
    send('setdir', [folderOf(filePath)])
  }
  return send(step, args)
}

/** The cells that a person copied, run by run where rows or columns between them were left out. */
function areasOf({ range, picked }: NonNullable<App['clip']>): Rect[] {
  if (!picked) return [range]
  const { r1: r, c1: c } = range
  const columns = runsOf(picked.cols)
  return runsOf(picked.rows).flatMap(([r1, r2]) =>
    columns.map(([c1, c2]) => ({ r1: r + r1, c1: c + c1, r2: r + r2, c2: c + c2 })),
  )
}

/** Remembers copied cells as the window does. The system's clipboard gets only what was copied last, after the run. */
function noteCopied(app: App, sheet: Sheet, range: Readonly<Rect>, cut: boolean): void {
  const state = runStateOf(app)
  const cells = { sheet, range: { ...range }, picked: null, areRows: false, areCols: false }
  app.keepClip({ uid: sheet.uid, ...cells, cut, active: true })
  state.copied = app.keepCells(readBlock(sheet, range), cells)
  state.paint = true
}

/** Fits columns or rows to what stands in them. */
function autofit(app: App, sheet: Sheet, axis: 'col' | 'row', first: number, last: number): void {
  const used = sheet.usedBounds()
  if (axis === 'col') {
    const columns = new Set<number>()
    for (let c = first; c <= Math.min(last, Math.max(first, used.c2)); c++) columns.add(c)
    for (const [c, width] of measureColumns(app, sheet, columns, 0, MAX_ROWS - 1)) {
      sheet.colWidths.set(c, Math.min(width, WIDEST))
      sheet.autoCols.add(c)
    }
    return
  }
  const end = Math.min(last, Math.max(first, used.r2))
  for (let r = first; r <= end; r++) sheet.rowHeights.delete(r)
  sheet.unfit(first, end)
  app.fitRows(sheet, first, end)
}

/** Resolves after some milliseconds, or as soon as the macro is to stop. */
function waitFor(app: App, ms: number): Promise<void> {
  const { onStop } = runStateOf(app)
  return new Promise(resolve => {
    const end = (): void => {
      clearTimeout(timer)
      onStop.delete(end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    onStop.add(end)
  })
}

/** Whether a macro wrote headings of a table. */
const isHeading = ({ tables }: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): boolean =>
  tables.some(table => table.header && r1 === table.r1 && r2 === r1 && c1 >= table.c1 && c2 <= table.c2)

/** Closes the window once the macro has ended; unsaved work is asked about unless the macro decides. */
function closeAfterwards(app: App, saveChanges?: boolean): void {
  app.afterMacro(async () => {
    if (saveChanges === true && app.dirty && !(await app.save())) return
    if (saveChanges === false) app.dirty = false
    await app.requestClose()
  })
}

function envOf(app: App): Env {
  const state = runStateOf(app)
  const catchUp = (): void => {
    if (app.macroRunning) return
    app.version++
    app.refreshUI()
  }
  const noteChange = (): void => {
    state.changed = true
    app.dirty = true
    app.edits++
  }
  return {
    get wb() {
      return app.wb
    },
    activeSheet: () => app.sheet,
    setActiveSheet(sheet) {
      if (sheet === app.sheet) return
      if (sheet.hidden) {
        throw new VbaError(1004, 'Activate method of Worksheet class failed (the sheet is hidden).')
      }
      app.sheet = sheet
      app.wb.activeIndex = app.wb.sheets.indexOf(sheet)
      state.tabs = true
      state.paint = true
      catchUp()
    },
    getSel: sheet => app.selections.get(sheet.uid) ?? firstSelection(sheet),
    setSel(sheet, ranges, { r, c }) {
      app.selections.set(sheet.uid, {
        ranges: ranges.map(({ r1, c1, r2, c2 }) => ({ r1, c1, r2, c2 })),
        active: { r, c },
        anchor: { r, c },
      })
      state.paint = true
      if (!app.macroRunning) app.afterSelect()
      else if (sheet === app.sheet && app.hasSelectedDrawing()) app.selectDrawings([])
    },

    msgBox: (prompt, buttons, title) => app.vbaMsgBox(prompt, buttons, title),
    inputBox: (prompt, title, initial) => app.vbaInputBox(prompt, title, initial),
    confirm: message => app.dialogs.confirm(message),
    wait: ms => waitFor(app, ms),
    print: text => app.vbaPrint(text),
    fs: app.api.fsSync ? (step, ...args) => fileStep(app, step, args) : null,
    status(text) {
      app.macroStatus = text
      app.showMacroStatus()
    },

    changed(sheet, rect, kind) {
      noteChange()
      state.paint = true
      // Larger letters and longer numbers need room, too.
      if (rect && (kind === undefined || kind === 'style')) state.noteWritten(sheet, rect)
      if (rect && (kind === 'table' || (kind === undefined && isHeading(sheet, rect)))) {
        state.headings.push([sheet, rect])
      }
    },
    structureChanged() {
      noteChange()
      state.tabs = true
      state.paint = true
    },
    viewChanged() {
      state.paint = true
    },
    fire: (event, info) => app.vbaEventGen(event, info),
    refilter: sheet => app.computeFilteredRows(sheet),
    autofit: (sheet, axis, first, last) => autofit(app, sheet, axis, first, last),
    copied: (sheet, rect, cut) => noteCopied(app, sheet, rect, cut),
    clearClip() {
      if (app.clip) app.clip.active = false
      state.paint = true
    },
    pasteSource() {
      const { clip } = app
      const sheet = clip?.active ? app.wb.sheetByUid(clip.uid) : null
      return clip && sheet && { sheet, areas: clip.cut ? [clip.range] : areasOf(clip), cut: clip.cut }
    },

    workbookName: () => app.fileName,
    workbookPath: () => folderOf(app.filePath) ?? '',
    save() {
      fitWritten(app)
      return app.save()
    },
    saveAs: asCopy => (asCopy ? app.exportAs() : app.saveAs()),
    close: saveChanges => closeAfterwards(app, saveChanges),
    isSaved: () => !app.dirty,
    setSaved(saved) {
      app.dirty = !saved
      app.updateTitle()
    },
    refreshAll: () => app.refreshAllData(),
    openLink: address => void app.dialogs.openAddress(address),
    quit: () => closeAfterwards(app),

    windowSize: () => ({ width: innerWidth, height: innerHeight }),
    defaultFont: () => ({ name: app.options.fontName || 'Calibri', size: app.options.fontSize || 11 }),
    userName: () => app.options.userName || 'User',
    scrollTo(sheet, r, c) {
      if (sheet === app.sheet) app.grid.scrollIntoView(r, c)
    },
    onTime: (serial, procedure, schedule) => app.vbaOnTime(serial, procedure, schedule),
    calcModeChanged() {
      state.paint = true
    },
    showForm: (form, modal) => app.showForm(form, modal),
    closeForm: form => app.closeForm(form),
    formChanged: form => app.formChanged(form),
    focusControl: (form, name, marks) => app.focusControl(form, name, marks),
    tableHabits: () => tableHabits(app.autoCorrectOptions()),
    showFormulas: () => app.showFormulas,
    setShowFormulas(show) {
      app.showFormulas = show
      app.widenForFormulas()
      state.paint = true
    },
  }
}

const operations = {
  /** The object model of the window: always the same one, whatever workbook it shows. */
  vbaOM(this: App): ExcelOM {
    let om = objectModels.get(this)
    if (!om) objectModels.set(this, (om = new ExcelOM(envOf(this))))
    return om
  },
  /** One line of Debug.Print. */
  vbaPrint(this: App, text: string): void {
    let lines = printed.get(this)
    if (!lines) printed.set(this, (lines = []))
    lines.push(text)
    if (lines.length > MOST_PRINTED) lines.splice(0, lines.length - MOST_PRINTED)
  },
  /** What macros printed since the workbook was opened, the oldest first. */
  vbaPrinted(this: App): readonly string[] {
    return printed.get(this) ?? []
  },
  forgetPrinted(this: App): void {
    printed.delete(this)
  },
  /** Shows the status text of a macro, or else the window's own. */
  showMacroStatus(this: App): void {
    byId('statusMode').textContent = this.macroStatus || this.statusMode
  },
}
type Environment = typeof operations
declare module '../../app.ts' {
  interface App extends Environment {}
}

export function installEnvironment(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'setMode',
    'macroStatus',
    previous =>
      function (text) {
        previous.call(this, text)
        if (this.macroStatus) this.showMacroStatus()
      },
  )
}
