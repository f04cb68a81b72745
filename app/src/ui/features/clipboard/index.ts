// Copy, cut and paste. Copied cells are remembered in the window and put on the system's clipboard at the same time. As
// long as they are still there, pasting brings formulas, formats and notes along, in other windows of the program, too;
// otherwise another program has copied something since, and that is pasted.
import { areaOf, sameRect } from '../../../engine/core/rects.ts'
import {
  type Block,
  closeUp,
  hasDrawingsOverRows,
  isTransposed,
  type PasteMode,
  type PasteOptions,
  type Picked,
  pickedOf,
  reachOf,
  readBlock,
  shownIn,
} from '../../../engine/edit/blocks/index.ts'
import { showsData } from '../../../engine/edit/room.ts'
import type { Rect } from '../../../engine/types.ts'
import { outlineGroups } from '../../../engine/workbook/outline.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { type Cover, coverWindow } from '../../widgets/busy.ts'
import { inputWaitsFor } from '../../widgets/early-keys.ts'
import { toast } from '../../widgets/index.ts'
import { whileCovered } from '../../window/lasting.ts'
import type { SelectionSnapshot } from '../../window/undo/index.ts'
import { tellHow } from '../notices/index.ts'
import { type ClipRecord, followCopies, rememberCopied } from './copied-cells.ts'
import { PASTING, pasteCarried, pasteCopy, pasteCut, pasteOverItself } from './paste-cells.ts'
import { pasteText } from './pasted-text.ts'
import { unpacked } from './system.ts'

const FOLDED = 'The rows of folded groups are not copied. To copy them, too, unfold the groups first.'
const DRAWN = 'Charts and shapes are not copied while rows are hidden. To copy them, too, show all rows first.'

/**
 * Says what was left out because of hidden rows, which people may have wanted: nothing on the screen says that it is
 * missing.
 */
function tellLeftOut(block: Block, { rows, areMarked }: Picked): void {
  const last = rows.at(-1)!
  const { r1 } = block.rect
  const isFolded = outlineGroups(block.sheet, 'row').some(
    ({ a, b, collapsed }) => collapsed && a <= r1 + last && b >= r1,
  )
  const texts = [isFolded ? FOLDED : '', !areMarked && hasDrawingsOverRows(block) ? DRAWN : ''].filter(Boolean)
  if (texts.length > 0) toast(texts.join(' '), 8000)
}

/**
 * Says that a copied list has rows or columns that were hidden by hand: who gets it by mail can read them. Whole columns,
 * single records and what is cut are for another place in the workbook.
 */
function tellHidden(app: App, sheet: Sheet, range: Rect, picked: Picked | null): void {
  const { r1, c1, r2, c2 } = range
  if (r1 === r2 || app.isWholeCol(app.range)) return
  const copied = (hidden: Iterable<number>, first: number, last: number, chosen?: readonly number[]): number[] =>
    [...hidden].filter(line => line >= first && line <= last && (!chosen || chosen.includes(line - first)))
  const cols = copied(sheet.hiddenCols, c1, c2, picked?.cols).filter(c => showsData(sheet, { ...range, c1: c, c2: c }))
  const byHand = c1 < c2 && sheet.hiddenRows.hasAny(r1, r2) ? sheet.hiddenRows.without(unseenRows(sheet)) : []
  const rows = copied(byHand, r1, r2, picked?.rows).filter(r => showsData(sheet, { ...range, r1: r, r2: r }))
  const count = rows.length + cols.length
  if (count === 0) return
  const lines = [rows.length > 0 && 'row', cols.length > 0 && 'column'].filter(Boolean)
  const what = count === 1 ? `A hidden ${lines[0]} is` : `Hidden ${lines.join('s and ')}s are`
  const text = `${what} copied, too. To leave out what is hidden, choose Go To Special > Visible cells only first.`
  tellHow(app, { kind: `hidden ${sheet.uid} ${cols.join()} ${rows.join()}`, text })
}

const state: {
  /** What was copied last in this window. */
  clip: ClipRecord | null
  /** The last paste brought text of another program, not cells that were copied here. */
  pastedText: boolean
} = { clip: null, pastedText: false }

const NO_CUT = "This action won't work on multiple selections."
const NO_COPY = "This action won't work on multiple selections, unless they have the same rows or columns."

interface Chosen {
  readonly range: Rect
  readonly picked: Picked | null
  /** Hidden rows are among the selected ones, and stay. */
  readonly leavesOut: boolean
}

/** The selected cells and what is copied of them: several ranges close up, and hidden cells stay. */
function chosenCells(app: App, cut: boolean): Chosen | null {
  const { sheet, sel } = app
  if (sel.ranges.length > 1) {
    const marked = cut ? null : pickedOf(sel.ranges.map(range => app.clipRange(range)))
    if (!marked) return null
    const { rect: range, picked } = marked
    const unseen = unseenRows(sheet)
    const rows = picked.rows.filter(row => !unseen.has(range.r1 + row))
    const leavesOut = rows.length > 0 && rows.length < picked.rows.length
    return { range, picked: leavesOut ? { ...picked, rows } : picked, leavesOut }
  }
  const range = reachOf(sheet, app.range, app.clipRange(app.range))
  // Half a column would stay behind.
  const picked = cut && app.isWholeCol(app.range) ? null : shownIn(sheet, range)
  return { range, picked, leavesOut: picked !== null }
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

/** Milliseconds of reading after which people think that nothing happens. */
const LONG = 150

/**
 * Reads the clipboard, and has the user's next steps wait. Where another window has copied much, this lasts: it is said
 * then.
 */
async function coveredIfLong<T>(app: App, reading: Promise<T>): Promise<T> {
  let cover: Cover | undefined
  const timer = setTimeout(() => {
    cover = coverWindow(app, PASTING, undefined, 0, { isEndless: true, keepsEntries: true })
  }, LONG)
  try {
    return await inputWaitsFor(reading)
  } finally {
    clearTimeout(timer)
    cover?.close()
  }
}

/**
 * Pastes at the place where it was asked for. The mouse may have gone elsewhere while the clipboard was read: what
 * it selected stays selected then.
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
 * Who copies a whole column and goes on to another one with the arrow keys means all of that: the active cell is the
 * first one that scrolls, such as the one below frozen headings. Rows likewise.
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
    rememberCopied(this.wb, clip)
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
    const { range, picked, leavesOut } = chosen
    const whole = { areRows: this.isWholeRow(this.range), areCols: this.isWholeCol(this.range) }
    const cells = { sheet, range, picked, ...whole, cut }
    const read = readBlock(sheet, range)
    // Other programs get the cells alone.
    const text = picked ? range : this.clipRange(this.range)
    const offer = this.keepCells(picked ? closeUp(read, picked) : read, { ...cells, range: text })
    this.keepClip({ uid: sheet.uid, ...cells, at: { ...this.sel.active }, active: true })
    this.clipFromCells(sheet, range, picked)
    if (picked && leavesOut) tellLeftOut(read, picked)
    if (!cut) tellHidden(this, sheet, range, picked)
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
    const isWanted = this.hasCopiedDrawing() || this.clip?.active === true
    const now = await coveredIfLong(this, this.clipboardNow(isWanted))
    if (isTooLate()) return
    if (!now.isOwn) this.forgetCopiedDrawing()
    if (await whereAsked(this, place, () => pasteKept(this, now.isOwn, mode, options))) return
    const content = now.isOwn ? await coveredIfLong(this, this.clipboardContent()) : now
    const { text = '', html = '', own = '' } = content
    // What was copied in this window and given up since is pasted as others see it.
    const isGivenUp = this.clip !== null && !this.clip.isApart && this.isOwnCopy(own)
    const carried = isGivenUp ? null : await coveredIfLong(this, unpacked(own))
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
  followCopies()
}
