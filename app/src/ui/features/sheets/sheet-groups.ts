// Several sheets grouped: what is typed, formatted or cleared goes to the same cells of each, as one step.
// The order of features (`order.ts`) has a whole command repeated on each sheet, with all that others change about it.
import type { Change } from '../../../engine/edit/obstacles.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, wrap, wrapEach } from '../../compose.ts'
import { addTitleMark, muted } from '../../frame/title-bar.ts'
import { toast } from '../../widgets/index.ts'
import { changesIn } from '../../window/gate.ts'
import { type Scope, WORKBOOK } from '../../window/undo/index.ts'

const ALL_GROUPED =
  "All sheets are grouped: what you type or format goes on every sheet. Click another sheet's tab to ungroup."

/** Changes of cells that people expect on every grouped sheet, though only some commands are repeated there. */
const EXPECTED: ReadonlySet<Change['type']> = new Set([
  'contents',
  'formats',
  'insertRows',
  'insertCols',
  'deleteRows',
  'deleteCols',
])

/** Says that a command has left the other grouped sheets as they were. */
function tellOnlyHere(app: App, scope: Scope): void {
  if (app.inGroup || !app.isGrouped()) return
  // A command that changes other sheets says so itself.
  const isHere = (change: Change): boolean => 'sheet' in change && change.sheet === app.sheet && !isEmpty(change)
  if (!changesIn(app, scope).some(change => EXPECTED.has(change.type) && isHere(change))) return
  toast(`Only "${app.sheet.name}" was changed. Typing, formats and clearing go to all grouped sheets.`, 6000)
}
const isEmpty = (change: Change): boolean => 'rects' in change && change.rects.length === 0

const state: {
  /** Numbers of the grouped sheets, the active one among them; null without a group. */
  group: ReadonlySet<number> | null
  /** A change is being repeated on each grouped sheet. */
  inGroup: boolean
} = { group: null, inGroup: false }

const shownSheets = ({ wb }: App): Sheet[] => wb.sheets.filter(({ hidden }) => !hidden)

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
    this.group = group.size > 1 ? group : null
    this.renderSheetTabs()
    this.updateTitle()
    this.refreshUI()
  },
  ungroupSheets(this: App): void {
    if (this.group) this.setGroup([])
  },
  selectAllSheets(this: App): void {
    this.setGroup(shownSheets(this).map(({ uid }) => uid))
    if (this.isGrouped()) toast(ALL_GROUPED)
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
    try {
      answer = this.undo.run(label, WORKBOOK, () => onEachSheet(this, sheets, change))
    } catch (failure) {
      this.dialogs.alertFailure(failure)
    }
    this.wb.recalc()
    this.grid.invalidate()
    this.refreshUI()
    return answer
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

export function installSheetGroup(app: typeof App): void {
  extend(app, operations)
  wrapEach(app, REPEATED, 'sheetGroup', (window, name, run) => window.forGroup(name, run))
  wrap(
    app,
    'act',
    previous =>
      function (label, scope, change, repeat) {
        const result = previous.call(this, label, scope, change, repeat)
        if (result !== undefined && result !== false) tellOnlyHere(this, scope)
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
        if (group && !this.inGroup && (!group.has(sheet.uid) || (isWhole && sheet !== this.sheet))) this.group = null
        previous.call(this, sheet, keepEditing)
        if (group && !this.group) this.updateTitle()
      },
  )
  addTitleMark(window => (window.isGrouped() ? [' ', muted('[Group]')] : []))
}
