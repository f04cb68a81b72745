// Several sheets grouped: what is typed, formatted, filled or cleared goes to the same cells of each, as one step, and
// cells, rows and columns come and go on all of them. A command that changes the contents of one sheet alone ends the
// group: the next entry would write over what stands elsewhere on the others. The order of features (`order.ts`) has a
// whole command repeated on each sheet, with all that others change about it.
import type { Change } from '../../../engine/edit/obstacles.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, wrap, wrapEach } from '../../compose.ts'
import { addTitleMark, muted } from '../../frame/title-bar.ts'
import { endHint, showHint, toast } from '../../widgets/index.ts'
import { changesIn } from '../../window/gate.ts'
import { type Scope, WORKBOOK } from '../../window/undo/index.ts'

const ALL_GROUPED =
  "All sheets are grouped: what you type or format goes on every sheet. Click another sheet's tab to ungroup."

/** Changes after which the cells of one sheet are no longer those of the others. */
const PARTING: ReadonlySet<Change['type']> = new Set([
  'contents',
  'insertRows',
  'insertCols',
  'deleteRows',
  'deleteCols',
])

/**
 * Changes that leave the contents alone, and steps that change how a whole sheet is used: people expect them on all.
 */
const OUTWARD: ReadonlySet<Change['type']> = new Set(['formats', 'formatRows', 'formatCols', 'validations'])
const OF_SHEET: ReadonlySet<string> = new Set(['Page Setup', 'Set Print Area', 'Protect Sheet'])

/** Says that a command has left the other grouped sheets as they were. The group ends when they differ now. */
function tellOnlyHere(app: App, label: string, scope: Scope): void {
  if (app.inGroup || !app.isGrouped()) return
  // A command that changes other sheets says so itself.
  const isHere = (change: Change): boolean => 'sheet' in change && change.sheet === app.sheet && !isEmpty(change)
  const types = changesIn(app, scope).flatMap(change => (isHere(change) ? change.type : []))
  const only = `Only "${app.sheet.name}" was changed`
  if (types.some(type => PARTING.has(type))) {
    app.ungroupSheets()
    toast(`${only}, so the sheets are no longer grouped.`, 8000)
  } else if (OF_SHEET.has(label) || types.some(type => OUTWARD.has(type)))
    showHint(`${only}. Typing, formats and clearing go to all grouped sheets.`)
}
const isEmpty = (change: Change): boolean => 'rects' in change && change.rects.length === 0

const state: {
  /** Numbers of the grouped sheets, the active one among them; null without a group. */
  group: ReadonlySet<number> | null
  /** A change is being repeated on each grouped sheet. */
  inGroup: boolean
} = { group: null, inGroup: false }

const shownSheets = ({ wb }: App): Sheet[] => wb.sheets.filter(({ hidden }) => !hidden)

/** What is done to all grouped sheets or to none can't be done on one of them. */
class Refusal extends Error {
  readonly sheet: Sheet
  constructor(sheet: Sheet) {
    super()
    this.sheet = sheet
  }
}

/** Runs a change with each sheet in turn as the current one, and the active sheet's selection on all of them. */
function onEachSheet<T>(app: App, sheets: readonly Sheet[], change: (sheet: Sheet) => T): T | false {
  const { sheet: active, selections } = app
  const selection = structuredClone(app.sel)
  const kept = new Map(sheets.map(({ uid }) => [uid, selections.get(uid)]))
  let answer: T | false = false
  app.inGroup = true
  try {
    for (const sheet of [active, ...sheets.filter(each => each !== active)]) {
      app.sheet = sheet
      if (sheet !== active) selections.set(sheet.uid, structuredClone(selection))
      const result = change(sheet)
      if (sheet !== active) continue
      answer = result
      // What the active sheet refuses is not asked of the others.
      if (result === false) break
    }
  } finally {
    app.inGroup = false
    app.sheet = active
    for (const [uid, own] of kept) {
      if (uid === active.uid) continue
      if (own) selections.set(uid, own)
      else selections.delete(uid)
    }
  }
  return answer
}

function endGroup(app: App): void {
  app.group = null
  endHint()
}

const operations = {
  ...state,

  /** The grouped sheets that show, in tab order; null when there are fewer than two. */
  groupSheets(this: App): Sheet[] | null {
    const { group } = this
    const sheets = group ? shownSheets(this).filter(({ uid }) => group.has(uid)) : []
    return sheets.length > 1 ? sheets : null
  },
  isGrouped(this: App): boolean {
    return this.groupSheets() !== null
  },
  /** Groups sheets with the active one. */
  setGroup(this: App, uids: Iterable<number>): void {
    const group = new Set([...uids, this.sheet.uid])
    if (group.size > 1) this.group = group
    else endGroup(this)
    this.renderSheetTabs()
    this.updateTitle()
    this.refreshUI()
  },
  ungroupSheets(this: App): void {
    if (this.group) this.setGroup([])
  },
  selectAllSheets(this: App): void {
    this.setGroup(shownSheets(this).map(({ uid }) => uid))
    if (this.isGrouped()) showHint(ALL_GROUPED)
  },
  /** Whether a click on a tab changed the group of sheets. */
  groupClick(this: App, sheet: Sheet, event: Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>): boolean {
    if (event.shiftKey) {
      const shown = shownSheets(this)
      const [from = 0, to = 0] = [shown.indexOf(this.sheet), shown.indexOf(sheet)].sort((a, b) => a - b)
      this.setGroup(shown.slice(from, to + 1).map(({ uid }) => uid))
      return true
    }
    if (!event.ctrlKey && !event.metaKey) return false
    const group = new Set(this.group)
    if (!group.delete(sheet.uid)) group.add(sheet.uid)
    this.setGroup(group)
    return true
  },
  /** Groups the active sheet with those up to one further to the right (1) or left (-1), or with one less. */
  stepGroup(this: App, by: 1 | -1): void {
    const shown = shownSheets(this)
    const from = shown.indexOf(this.sheet)
    const grouped = (this.groupSheets() ?? [this.sheet]).map(sheet => shown.indexOf(sheet))
    const end = (grouped[0] === from ? grouped.at(-1)! : grouped[0]!) + by
    if (end < 0 || end >= shown.length) return
    this.setGroup(shown.slice(Math.min(from, end), Math.max(from, end) + 1).map(({ uid }) => uid))
  },
  /** Runs a change once for each grouped sheet, as one step; without a group just once. */
  forGroup<T>(this: App, label: string, change: (sheet?: Sheet) => T): T | false {
    const sheets = this.inGroup ? null : this.groupSheets()
    if (!sheets) return change()
    let answer: T | false = false
    const selected = this.selSnapshot()
    try {
      answer = this.undo.run(label, WORKBOOK, () => onEachSheet(this, sheets, change))
    } catch (failure) {
      this.restoreSel(selected)
      if (failure instanceof Refusal)
        toast(`Nothing was changed, because this can't be done on "${failure.sheet.name}".`, 8000)
      else this.dialogs.alertFailure(failure)
    }
    this.wb.recalc()
    this.grid.invalidate()
    this.refreshUI()
    return answer
  },
  /** Runs a change on a sheet, by its number, and on all that are grouped with it, as one step. */
  withItsGroup(this: App, uid: number, label: string, change: (sheet: Sheet) => void): void {
    const own = this.wb.sheetByUid(uid)
    if (!own) return
    if (this.groupSheets()?.includes(own)) this.forGroup(label, (sheet = own) => change(sheet))
    else change(own)
  },
  /**
   * The same as `forGroup` for a change that no grouped sheet may miss: when it returns false for one, it is taken back
   * on all.
   */
  forWholeGroup<T>(this: App, label: string, change: () => T): T | false {
    const { sheet: active } = this
    return this.forGroup(label, sheet => {
      const done = change()
      if (done === false && sheet && sheet !== active) throw new Refusal(sheet)
      return done
    })
  },
}
type Grouping = typeof operations
declare module '../../app.ts' {
  interface App extends Grouping {}
}

/** Commands that act on every grouped sheet. */
const REPEATED = [
  'applyStyle',
  'clearContents',
  'clearAll',
  'clearFormats',
  'applyBorder',
  'autofitCols',
  'autofitRows',
] as const

/**
 * Commands that act on every grouped sheet or on none, as their steps are called: otherwise the sheets would differ.
 */
const TOGETHER = {
  insertRows: 'Insert Rows',
  insertCols: 'Insert Columns',
  deleteRows: 'Delete Rows',
  deleteCols: 'Delete Columns',
  insertTableRows: 'Insert Table Rows',
  insertTableCols: 'Insert Table Columns',
  deleteTableRows: 'Delete Table Rows',
  deleteTableCols: 'Delete Table Columns',
  fillDir: 'Fill',
  fillDrag: 'Auto Fill',
  fillDownDoubleClick: 'Auto Fill',
} as const satisfies { readonly [name in keyof App]?: string }
const ALL_TOGETHER = Object.keys(TOGETHER) as readonly (keyof typeof TOGETHER)[]

/** What the steps of such commands are called. */
export const STEPS_TOGETHER: ReadonlySet<string> = new Set([
  ...Object.values(TOGETHER),
  'Insert Cells',
  'Delete Cells',
  'AutoSum',
])

export function installSheetGroup(app: typeof App): void {
  extend(app, operations)
  wrapEach(app, REPEATED, 'sheetGroup', (window, name, run) => window.forGroup(name, run))
  wrapEach(app, ALL_TOGETHER, 'sheetGroup', (window, name, run) => window.forWholeGroup(TOGETHER[name], run))
  wrap(
    app,
    'shiftCells',
    'sheetGroup',
    previous =>
      function (area, direction, insert) {
        const shift = (): boolean => previous.call(this, area, direction, insert)
        return this.forWholeGroup(insert ? 'Insert Cells' : 'Delete Cells', shift)
      },
  )
  wrap(
    app,
    'act',
    previous =>
      function (label, scope, change, repeat) {
        const result = previous.call(this, label, scope, change, repeat)
        if (result !== undefined && result !== false) tellOnlyHere(this, label, scope)
        return result
      },
  )
  wrap(
    app,
    'commitEdit',
    'sheetGroup',
    previous =>
      function (home, text, options = {}) {
        const isAlone = this.inGroup || home.uid !== this.sheet.uid || this.editor.isUnchanged(home, text, options)
        if (isAlone) return previous.call(this, home, text, options)
        return this.forGroup('Typing', sheet =>
          previous.call(this, sheet ? { ...home, uid: sheet.uid } : home, text, options),
        )
      },
  )
  wrap(
    app,
    'activateSheet',
    'sheetGroup',
    previous =>
      function (sheet, keepEditing) {
        const { group } = this
        // With every sheet in the group, another one is the way out of it.
        const isWhole = shownSheets(this).every(({ uid }) => group?.has(uid))
        if (group && !this.inGroup && (!group.has(sheet.uid) || (isWhole && sheet !== this.sheet))) endGroup(this)
        previous.call(this, sheet, keepEditing)
        if (group && !this.group) this.updateTitle()
      },
  )
  addTitleMark(window => (window.isGrouped() ? [' ', muted('[Group]')] : []))
}
