// Copy, cut and paste. Copied cells are remembered in the window and put on the system's clipboard at the same time. As long
// as they are still there, pasting brings formulas, formats and notes along, in other windows of the program, too; otherwise
// another program has copied something since, and that is pasted.
import { KEY, MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { areaOf, holdsCell, overlaps, sameRect, WHOLE_SHEET } from '../../../engine/core/rects.ts'
import { bringTo, type Carried, takingUpFormulas } from '../../../engine/edit/blocks/carried.ts'
import {
  type Block,
  closeUp,
  hasDrawingsOverRows,
  isTransposed,
  moveBlock,
  movePicked,
  type PasteMode,
  type PasteOptions,
  type Picked,
  pasteInto,
  pickedOf,
  putLines,
  reachOf,
  readBlock,
  readLines,
  shownIn,
  sizeOf,
  tableInWay,
} from '../../../engine/edit/blocks/index.ts'
import type { CopiedLines } from '../../../engine/edit/blocks/lines.ts'
import { settleRecords } from '../../../engine/edit/continuing.ts'
import { showsData } from '../../../engine/edit/room.ts'
import type { WriteRecords } from '../../../engine/edit/tables/growing.ts'
import { eachSaved, type SavedCells } from '../../../engine/snapshot/cells.ts'
import { tableAt } from '../../../engine/tables/index.ts'
import type { Rect } from '../../../engine/types.ts'
import { Formula } from '../../../engine/workbook/formula.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { areaPassing, ShownRows, unseenRows } from '../../../engine/workbook/shown.ts'
import { cellFollowers, followers } from '../../../engine/workbook/structure.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { toast } from '../../widgets/index.ts'
import { replacing } from '../../window/hidden-cells.ts'
import { whileCovered } from '../../window/lasting.ts'
import { HIDDEN_OVERLAP, TABLES_MEET } from '../../window/messages.ts'
import { cellsOf, changeFollowers, type SelectionSnapshot, type UndoStep } from '../../window/undo/index.ts'
import { pasteText } from './pasted-text.ts'
import { unpacked } from './system.ts'

/** What was copied in this window. The sheet is named by number, because undo replaces sheets. */
interface ClipRecord {
  uid: number
  range: Rect
  /** Whole rows, or whole columns, were selected; `range` is their used part. */
  areRows?: boolean
  areCols?: boolean
  /** The cell that was active in them. */
  at?: CellPos
  /** What was copied of it, when that isn't all: what shows, or what was marked. */
  picked: Picked | null
  cut: boolean
  /** The moving border is drawn around the range. */
  active: boolean
  /** The cells went elsewhere since, and it with them: undoing that brings them back. */
  hasMoved?: boolean
  /** The copied cells were taken apart since: they are pasted as they were when they were copied. */
  isApart?: boolean
  /** The change that is being made moves cells: what stands there afterwards wasn't written over. */
  isMoving?: boolean
  /** The step that wrote over the copied cells. */
  overwritten?: UndoStep | undefined
}

const TOO_LARGE = 'The data cannot be pasted because the copy area and the paste area are not the same size.'

/** Whether an area lies on the sheet and may be changed; the user is told otherwise. */
export function canPasteInto(app: App, sheet: Sheet, area: Rect, mode: PasteMode = 'all'): boolean {
  // What filters and folded groups hide is passed over.
  if (app.refusesCells() || app.refusesHidden({ r: area.r1, c: area.c1 })) return false
  if (area.r2 >= MAX_ROWS || area.c2 >= MAX_COLS) {
    void app.dialogs.alert(TOO_LARGE)
    return false
  }
  return !app.refusesChange(cellsOf(sheet, [area], mode === 'formats' ? 'formats' : undefined))
}

/** What was copied, whole rows and columns as far as they go where there is room for them. */
function wholeOf({ range, areRows, areCols }: ClipRecord, { r, c }: CellPos): Rect {
  const [down, across] = [areCols && r === 0, areRows && c === 0]
  return {
    r1: down ? 0 : range.r1,
    c1: across ? 0 : range.c1,
    r2: down ? MAX_ROWS - 1 : range.r2,
    c2: across ? MAX_COLS - 1 : range.c2,
  }
}
const TORN = 'The cut cells would be torn apart by what moves down for them. Paste them somewhere else first.'

const NOTHING = new RowSet()

const countTrials = ({ sheets }: Workbook): number => sheets.reduce((sum, { dataTables }) => sum + dataTables.length, 0)
const TRIALS_END =
  'A data table needs its input cells on its own sheet. It has ended: its results stay as they are. To keep it, undo.'

/** Moves what was cut to the active cell: only what shows, into the rows that show. Whole columns are moved as they are. */
function pasteCut(app: App, clip: ClipRecord, source: Sheet): void {
  const { sheet } = app
  // Who selected upward has the active cell at the other end.
  const { r1: r, c1: c } = app.range
  const range = wholeOf(clip, { r, c })
  const { rows, cols } = sizeOf(range, false)
  const passed = clip.areCols ? NOTHING : unseenRows(sheet)
  const target = areaPassing(passed, { r, c }, clip.picked?.rows.length ?? rows, cols)
  if (!canPasteInto(app, sheet, target) || !canPasteInto(app, source, range)) return
  if (tableInWay(source, range, sheet, { r, c })) {
    void app.dialogs.alert(TABLES_MEET)
    return
  }
  const trials = countTrials(app.wb)
  const isSpread = clip.picked !== null || target.r2 - target.r1 >= rows
  const move: WriteRecords<Rect> = (place, now) => {
    const from = source === sheet ? now(range) : range
    if (!from) throw new Error(TORN)
    if (isSpread) {
      const shown = new ShownRows(clip.areCols ? NOTHING : unseenRows(sheet), place.r1)
      const moving = clip.picked?.rows ?? Array.from({ length: rows }, (_, i) => i)
      if (!movePicked(source, from, moving, sheet, shown, place.c1)) throw new Error(HIDDEN_OVERLAP)
    } else moveBlock(source, from, sheet, { r: place.r1, c: place.c1 })
    settleRecords(sheet, place)
    widenForNumbers(app, sheet, place)
    return place
  }
  const moved = app.writeRecords('Paste', sheet, target, move, { from: { sheet: source, rect: range } })
  if (!moved) return
  if (countTrials(app.wb) < trials) toast(TRIALS_END, 8000)
  clip.active = false
  app.setSelection(moved)
}

/** Larger selections to the end of the sheet are filled as far as the used cells go. */
const MOST_CELLS = 2_000_000

/** Pastes after which cells still hold what they held. */
const KEEP_VALUES: ReadonlySet<PasteMode> = new Set(['formats', 'notes', 'validation', 'colWidths'])

/** Pastes that bring formulas. */
const WITH_FORMULAS: ReadonlySet<PasteMode> = new Set(['all', 'formulas', 'noBorders', 'formulasNumFmt'])

/** How often a block fits into the selected rows or columns, when they are a multiple of it. */
const timesIn = (selected: number, own: number): number =>
  // A filter may have hidden all that is selected.
  selected > 0 && selected % own === 0 ? selected / own : 1

/** The form of the whole rows and columns that were copied; of rows only when all came along. */
function linesFor(clip: ClipRecord, source: Sheet, { r1, c1 }: Rect): CopiedLines | null {
  const whole = wholeOf(clip, { r: r1, c: c1 })
  return readLines(source, clip.picked ? { ...whole, c1: clip.range.c1, c2: clip.range.c2 } : whole)
}

/**
 * Pastes what was copied at the current range into the rows that show, again and again where it is larger. The source may
 * be the sheet of a copy from another window.
 */
function pasteCopy(
  app: App,
  clip: ClipRecord,
  source: Sheet,
  mode: PasteMode,
  options: PasteOptions,
  beginAt?: (place: Rect) => () => void,
): unknown {
  const { sheet, range } = app
  const isForeign = source.wb !== app.wb
  const read = readBlock(source, clip.range)
  const block = clip.picked ? closeUp(read, clip.picked) : read
  const { rows, cols } = sizeOf(block.rect, isTransposed(mode, options))
  const selected = areaOf(range) > MOST_CELLS ? app.clipRange(range) : range
  // A merged area counts as the one cell that it shows.
  const merged = sheet.mergeAt(range.r1, range.c1)
  const isOneCell = merged !== null && merged.r2 === range.r2 && merged.c2 === range.c2
  const passed = unseenRows(sheet)
  const shown = new ShownRows(passed, range.r1).count(selected.r1, selected.r2)
  const down = app.isWholeCol(range) || isOneCell ? 1 : timesIn(shown, rows)
  const across = app.isWholeRow(range) || isOneCell ? 1 : timesIn(sizeOf(selected, false).cols, cols)
  const area = areaPassing(passed, { r: range.r1, c: range.c1 }, rows * down, cols * across)
  if (!canPasteInto(app, sheet, area, mode)) return undefined
  // Protection keeps sizes as they are.
  const comesWhole = mode === 'all' && Object.keys(options).length === 0 && !sheet.protection
  const lines = comesWhole ? linesFor(clip, source, area) : null

  const write = (place: Rect): Rect => {
    if (lines) putLines(lines, sheet, sameRect(lines.area, WHOLE_SHEET) ? WHOLE_SHEET : place)
    if (isForeign) clip.range = bringTo(source, clip.range, { r: place.r1, c: place.c1 })
    const finish = beginAt?.(place)
    const coming = isForeign ? readBlock(source, clip.range) : block
    pasteInto(coming, sheet, place, mode, { ...options, passed: unseenRows(sheet) })
    finish?.()
    if (mode !== 'colWidths') widenForNumbers(app, sheet, place)
    return place
  }
  const again = (): void => void app.paste(mode, options)
  const isInPlace = source === sheet && sameRect(clip.range, area)
  // A whole table that is copied is another table, and no records of the one above; over that one its cells come alone.
  const isTable = block.tables.length > 0 && !tableAt(sheet, area.r1, area.c1)
  const bringsRecords = !isInPlace && !options.op && !KEEP_VALUES.has(mode) && !isTable
  const paste = (): void => {
    const pasted = bringsRecords
      ? app.writeRecords('Paste', sheet, area, write, {
          ...(!isForeign && { from: { sheet: source, rect: clip.range, isCopied: true } }),
          areCols: clip.areCols === true,
          repeat: again,
        })
      : app.act('Paste', cellsOf(sheet, [area]), () => write(area), again)
    if (pasted) app.setSelection(pasted)
  }
  return KEEP_VALUES.has(mode) ? paste() : replacing(app, sheet, area, undefined, paste)
}

const FOLDED = 'The rows of folded groups are not copied. To copy them, too, unfold the groups first.'
const DRAWN = 'Charts and shapes are not copied while rows are hidden. To copy them, too, show all rows first.'

/**
 * Says what was left out because of hidden rows, which people may have wanted: nothing on the screen says that it is
 * missing.
 */
function tellLeftOut(block: Block, picked: Picked | null): void {
  const last = picked?.areMarked === false ? picked.rows.at(-1) : undefined
  if (last === undefined) return
  const { hiddenRows } = block.sheet
  const { r1 } = block.rect
  const isFolded = hiddenRows.hasAny(r1, r1 + last)
  const texts = [isFolded ? FOLDED : '', hasDrawingsOverRows(block) ? DRAWN : ''].filter(Boolean)
  if (texts.length > 0) toast(texts.join(' '), 8000)
}

/** Says that hidden columns are copied: who gets them reads what nobody sees here. */
function tellHiddenColumns(sheet: Sheet, range: Rect, picked: Picked | null): void {
  const isCopied = (c: number): boolean => !picked || picked.cols.includes(c - range.c1)
  const hidden = [...sheet.hiddenCols].filter(c => c >= range.c1 && c <= range.c2 && isCopied(c))
  if (!hidden.some(c => showsData(sheet, { ...range, c1: c, c2: c }))) return
  const what = hidden.length === 1 ? 'A hidden column is' : 'Hidden columns are'
  toast(`${what} copied, too. To leave out what is hidden, choose Go To Special > Visible cells only first.`, 8000)
}

const PASTING = 'Pasting…'

const NO_LINKS = 'Cells can only be linked within one workbook. Paste them instead.'

const CUT_STAYS = 'The cut cells were copied: they also stay in the window that they come from.'

/** Pastes what was copied in another window of the program. */
async function pasteCarried(app: App, carried: Carried, mode: PasteMode, options: PasteOptions): Promise<void> {
  const { sheet, range, areRows, areCols, isCut, leftOut } = carried
  if (!range) {
    if (mode === 'all') app.pasteCarriedDrawings(sheet)
    return
  }
  if (mode === 'link') {
    await app.dialogs.alert(NO_LINKS)
    return
  }
  const clip = { uid: sheet.uid, range, areRows, areCols, picked: null, cut: false, active: true }
  let { valued } = carried
  const bringsFormulas = WITH_FORMULAS.has(mode) && !options.transpose && !options.op
  const takeUp = (place: Rect): (() => void) => {
    const finish = takingUpFormulas(carried, app.sheet, place)
    return () => {
      valued = Math.max(0, carried.valued - finish())
    }
  }
  await whileCovered(app, PASTING, Math.min(areaOf(range), sheet.cells.size), () =>
    pasteCopy(app, clip, sheet, mode, options, bringsFormulas ? takeUp : undefined),
  )
  const values =
    valued === 1
      ? 'A formula reads cells that were not copied: its value was pasted.'
      : valued > 1
        ? `${valued.toLocaleString('en-US')} formulas read cells that were not copied: their values were pasted.`
        : ''
  const others = leftOut > 0 ? 'Rules and sparklines that read such cells were left out.' : ''
  const cut = isCut ? CUT_STAYS : ''
  const text = [cut, values, others].filter(Boolean).join(' ')
  if (text) toast(text, 8000)
}

/** What was copied last from each workbook. */
const copied = new WeakMap<Workbook, ClipRecord>()

/** Finds copied cells again after they moved, and gives them up where they are no longer whole. */
function followCopied(sheet: Sheet, now: (range: Rect) => Rect | null): void {
  const clip = copied.get(sheet.wb)
  if (clip?.uid !== sheet.uid || !clip.active) return
  clip.isMoving = true
  const range = now(clip.range)
  if (range && areaOf(range) === areaOf(clip.range)) {
    clip.hasMoved ||= !sameRect(range, clip.range)
    clip.range = range
  } else Object.assign(clip, { active: false, isApart: !clip.cut })
}

/** What some saved cells hold within a range, by their keys; all formulas count as the same. */
function contentsIn(saved: SavedCells, range: Rect): Map<number, unknown> {
  const contents = new Map<number, unknown>()
  eachSaved(saved, (r, c, content) => {
    if (content !== null && holdsCell(range, r, c)) contents.set(KEY(r, c), content instanceof Formula || content)
  })
  return contents
}

/**
 * Who copies cells and then empties them or types over them means what stood there. Formulas that are corrected, or that
 * became values by pasting them where they are, are pasted as they are now.
 */
function noteOverwritten({ clip }: App, step: UndoStep | null, how: 'made' | 'undone' | 'redone'): void {
  if (!clip) return
  const { isMoving } = clip
  clip.isMoving = false
  if (clip.cut || !step) return
  if (how === 'undone') {
    if (clip.overwritten === step) Object.assign(clip, { active: true, isApart: false, overwritten: undefined })
    return
  }
  const { label, before, after } = step
  if (!clip.active || isMoving || label === 'Paste') return
  if (before.type !== 'cells' || after.type !== 'cells' || before.uid !== clip.uid) return
  if (!before.rects.some(rect => overlaps(rect, clip.range))) return
  const now = contentsIn(after.cells, clip.range)
  const isKept = [...contentsIn(before.cells, clip.range)].every(([key, content]) => now.get(key) === content)
  if (!isKept) Object.assign(clip, { active: false, isApart: true, overwritten: step })
}

const state: {
  /** What was copied last in this window. */
  clip: ClipRecord | null
  /** The last paste brought text of another program, not cells that were copied here. */
  pastedText: boolean
} = { clip: null, pastedText: false }

const NO_CUT = "This action won't work on multiple selections."
const NO_COPY = "This action won't work on multiple selections, unless they have the same rows or columns."

/** The selected cells and what is copied of them: several ranges close up, and what nobody sees stays. */
function chosenCells(app: App, cut: boolean): { range: Rect; picked: Picked | null } | null {
  const { sheet, sel } = app
  if (sel.ranges.length > 1) {
    const marked = cut ? null : pickedOf(sel.ranges.map(range => app.clipRange(range)))
    return marked && { range: marked.rect, picked: marked.picked }
  }
  const range = reachOf(sheet, app.range, app.clipRange(app.range))
  // Half a column would stay behind.
  return { range, picked: cut && app.isWholeCol(app.range) ? null : shownIn(sheet, range) }
}

/** Whether several ranges were copied and are still what is selected: their values are to stand in their own places. */
function isOverItself(app: App, clip: ClipRecord): boolean {
  if (app.sel.ranges.length === 1 || !clip.picked?.areMarked || clip.uid !== app.sheet.uid) return false
  const now = chosenCells(app, false)
  const same = (a: readonly number[], b: readonly number[] = []): boolean =>
    a.length === b.length && a.join() === b.join()
  return (
    now !== null &&
    sameRect(now.range, clip.range) &&
    same(clip.picked.rows, now.picked?.rows) &&
    same(clip.picked.cols, now.picked?.cols)
  )
}

/** Pastes that make values of formulas. */
const AS_VALUES: ReadonlySet<PasteMode> = new Set(['values', 'valuesNumFmt', 'valuesSrcFmt'])

/** Pastes each of the selected ranges over itself. */
function pasteOverItself(app: App, mode: PasteMode, options: PasteOptions): void {
  if (!AS_VALUES.has(mode) && !options.op) return
  const { sheet } = app
  const areas = app.sel.ranges.map(range => app.clipRange(range))
  const scope = cellsOf(sheet, areas)
  if (app.refusesCells() || app.refusesHidden() || app.refusesChange(scope)) return
  const write = (): void => {
    const blocks = areas.map(area => readBlock(sheet, area))
    for (const [i, block] of blocks.entries()) {
      pasteInto(block, sheet, areas[i]!, mode, { ...options, unseen: unseenRows(sheet) })
    }
  }
  app.act('Paste', scope, write, () => void app.paste(mode, options))
}

/**
 * Pastes at the place where it was asked for. The mouse may have gone elsewhere while the clipboard was read: what it selected
 * stays selected then.
 */
async function whereAsked<T>(app: App, place: SelectionSnapshot, paste: () => Promise<T>): Promise<T> {
  const now = app.selSnapshot()
  if (JSON.stringify(now) === JSON.stringify(place)) return paste()
  app.restoreSel(place)
  try {
    return await paste()
  } finally {
    app.restoreSel(now)
  }
}

/**
 * Who copies a whole column and goes on to another one with the arrow keys means all of that: the active cell is the first one
 * that scrolls, such as the one below frozen headings. Rows likewise.
 */
function goToStart(app: App, { uid, at, areRows, areCols }: ClipRecord): void {
  const { r1: r, c1: c, r2, c2 } = app.range
  if (!at || uid !== app.sheet.uid || r !== r2 || c !== c2) return
  const start = { r: areCols && r === at.r ? 0 : r, c: areRows && c === at.c ? 0 : c }
  if (start.r !== r || start.c !== c) app.selectCell(start.r, start.c)
}

/** Pastes the cells or drawings that were copied in this window; false when something else was copied since. */
async function pasteKept(app: App, isOwn: boolean, mode: PasteMode, options: PasteOptions): Promise<boolean> {
  if (isOwn && mode === 'all' && app.pasteDrawings()) return true
  const { clip } = app
  const source = isOwn && clip?.active ? app.wb.sheetByUid(clip.uid) : null
  app.pastedText = source === null
  if (clip && source && isOverItself(app, clip)) {
    if (isTransposed(mode, options) || mode === 'link') await app.dialogs.alert(NO_CUT)
    else pasteOverItself(app, mode, options)
    return true
  }
  app.tellOthersLeft()
  if (!clip || !source) return false
  goToStart(app, clip)
  await whileCovered(app, PASTING, Math.min(areaOf(clip.range), source.cells.size), () => {
    if (!clip.cut) return pasteCopy(app, clip, source, mode, options)
    pasteCut(app, clip, source)
    return undefined
  })
  return true
}

const operations = {
  ...state,

  /** Remembers what was copied, wherever it goes from then on. */
  keepClip(this: App, clip: ClipRecord): void {
    this.clip = clip
    copied.set(this.wb, clip)
  },
  /** Copies the current range, or the drawings that are selected. */
  async copy(this: App, cut = false): Promise<void> {
    if (this.editor.active || this.copyDrawings(cut)) return
    this.chartClipFresh = false
    this.objClipFresh = false
    const { sheet } = this
    const chosen = chosenCells(this, cut)
    if (!chosen) {
      await this.dialogs.alert(cut ? NO_CUT : NO_COPY)
      return
    }
    const { range, picked } = chosen
    const whole = { areRows: this.isWholeRow(this.range), areCols: this.isWholeCol(this.range) }
    const cells = { sheet, range, picked, ...whole, cut }
    const read = readBlock(sheet, range)
    // Other programs get the cells alone.
    const text = picked ? range : this.clipRange(this.range)
    const offer = this.keepCells(picked ? closeUp(read, picked) : read, { ...cells, range: text })
    this.keepClip({ uid: sheet.uid, ...cells, at: { ...this.sel.active }, active: true })
    this.clipFromCells(sheet, range, picked)
    tellLeftOut(read, picked)
    tellHiddenColumns(sheet, range, picked)
    this.grid.invalidate()
    try {
      await offer()
    } catch (failure) {
      console.error(failure)
      this.clip = null
      await this.dialogs.alert("Quintabel couldn't put the cells on the clipboard. Try again.")
    }
  },
  /** Copies the current range, to be moved when it is pasted. */
  async cut(this: App): Promise<void> {
    if (!this.hasSelectedDrawing() && this.isReadOnlyCell()) this.protectedWarning()
    else await this.copy(true)
  },
  /** Pastes what was copied last, here or in another program, at the current range. */
  async paste(this: App, mode: PasteMode = 'all', options: PasteOptions = {}): Promise<void> {
    if (this.editor.active) return
    const { wb } = this
    const place = this.selSnapshot()
    /** The user went on while the clipboard was read. */
    const isTooLate = (): boolean => this.editor.active || this.wb !== wb || !wb.sheetByUid(place.uid)
    const now = await this.clipboardNow(this.hasCopiedDrawing() || this.clip?.active === true)
    if (isTooLate()) return
    if (!now.isOwn) this.forgetCopiedDrawing()
    if (await whereAsked(this, place, () => pasteKept(this, now.isOwn, mode, options))) return
    const content = now.isOwn ? await this.clipboardContent() : now
    const { text = '', html = '', own = '' } = content
    // What was copied in this window and given up since is pasted as others see it.
    const isGivenUp = this.clip !== null && !this.clip.isApart && this.isOwnCopy(own)
    const carried = isGivenUp ? null : await unpacked(own)
    if (isTooLate()) return
    await whereAsked(this, place, async () => {
      if (carried) return pasteCarried(this, carried, mode, options)
      if (mode === 'all' && !now.isOwn && (await this.pasteImageIfAny(now))) return
      if (text === '' && html === '') return
      const page = own === '' ? html : ''
      // A cell of a text has some five characters.
      await whileCovered(this, PASTING, text.length / 5, () => pasteText(this, text, page, mode, options))
    })
  },
}
type Clipboard = typeof operations
declare module '../../app.ts' {
  interface App extends Clipboard {}
}

export function installClipboard(app: typeof App): void {
  extend(app, operations)
  followers.push(shift => followCopied(shift.sheet, range => shift.rect(range)))
  cellFollowers.push(followCopied)
  changeFollowers.push({ begin: () => {}, end: noteOverwritten })
}
