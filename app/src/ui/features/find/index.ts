// Finding and replacing texts in the selection, the sheet or the whole workbook.
import { holdsCell } from '../../../engine/core/rects.ts'
import { type CellSearch, cellsHolding, comparePlaces, type Hit } from '../../../engine/edit/find/cells.ts'
import { finder } from '../../../engine/edit/find/pattern.ts'
import { replaceIn } from '../../../engine/edit/find/replace.ts'
import { isStructureProtected, obstacleTo } from '../../../engine/edit/obstacles.ts'
import type { Rect } from '../../../engine/types.ts'
import type { RowSet } from '../../../engine/workbook/row-set.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { isOneCell } from '../lists/data-area.ts'

export interface FindOptions extends CellSearch {
  /** What takes the place of the text. */
  with?: string
  within: 'sheet' | 'workbook'
}
export type { Hit } from '../../../engine/edit/find/cells.ts'

/** The hits of the last search, good until something changes or is selected. */
const found = new WeakMap<App, { asked: string; hits: readonly Hit[] }>()

/** What a search asks for, and what it is asked of. Typed contents stay what they are when formulas get new results. */
function askedOf(app: App, options: FindOptions): string {
  const { sheet, version, calculations } = app
  const state = options.lookIn === 'formulas' ? version - calculations : version
  return JSON.stringify([options, state, sheet.uid, searchedAreas(app, options)])
}

/** The parts of the active sheet that are searched; null when it is searched as a whole. */
export function searchedAreas(app: App, { within }: Pick<FindOptions, 'within'>): Rect[] | null {
  const { ranges } = app.sel
  const isBlock = ranges.length > 1 || !isOneCell(app)
  return within === 'sheet' && isBlock ? ranges.map(range => app.clipRange(range)) : null
}

/** Replaces the text in those of some cells that may be changed; gives how many have changed. */
function replaceAt(hits: readonly Hit[], options: FindOptions): number {
  const cells = hits.flatMap(({ sheet, r, c }) => {
    const changes = [{ type: 'contents', sheet, rects: [{ r1: r, c1: c, r2: r, c2: c }] }] as const
    const cell = sheet.getCell(r, c)
    return cell && !obstacleTo(sheet.wb, changes) ? [cell] : []
  })
  return replaceIn(cells, text => finder(options).replace(text, options.with ?? ''))
}

/** Tells the hits that no filter or folded group hides. */
function shows(): (hit: Hit) => boolean {
  const unseen = new Map<Sheet, RowSet>()
  return ({ sheet, r }) => {
    const rows = unseen.get(sheet) ?? unseenRows(sheet)
    unseen.set(sheet, rows)
    return !rows.has(r)
  }
}

/** The cells in which Replace All looks for the text: those of grouped sheets, too. */
function holdingToReplace(app: App, options: FindOptions): readonly Hit[] {
  const group = options.within === 'sheet' ? app.groupSheets() : null
  if (!group) return app.findAll(options)
  const areas = searchedAreas(app, options)
  return group.flatMap(sheet => cellsHolding(sheet, options, areas))
}

const operations = {
  /** The cells that hold a text, in the order of the sheets. */
  findAll(this: App, options: FindOptions): readonly Hit[] {
    const { sheet, wb } = this
    const areas = searchedAreas(this, options)
    const asked = askedOf(this, options)
    const last = found.get(this)
    if (last?.asked === asked) return last.hits
    // What a protected workbook hides isn't for everyone.
    const isOpen = ({ hidden }: Sheet): boolean => !hidden || !isStructureProtected(wb)
    const sheets = options.within === 'workbook' ? wb.sheets.filter(isOpen) : [sheet]
    const hits = sheets.flatMap(each => cellsHolding(each, options, areas))
    found.set(this, { asked, hits })
    return hits
  },
  /** Selects the next cell that holds a text, after the last one the first again. */
  findNext(this: App, options: FindOptions): Hit | null {
    const { wb, sheet } = this
    const { active } = this.sel
    const here = wb.sheets.indexOf(sheet)
    const all = this.findAll(options)
    const shown = all.filter(hit => !hit.sheet.hidden)
    // A hidden sheet can't be gone to; where the text stands only there, its name is told.
    const hits = shown.length > 0 ? shown : all
    const next = hits.find(hit => {
      const there = wb.sheets.indexOf(hit.sheet)
      return there > here || (there === here && comparePlaces(hit, active, options.byCols) > 0)
    })
    const hit = next ?? hits[0] ?? null
    if (hit && searchedAreas(this, options)) {
      // The search goes on in the selected cells.
      this.sel.active = { r: hit.r, c: hit.c }
      this.grid.scrollIntoView(hit.r, hit.c)
      this.afterSelect()
    } else if (hit) this.goToCell(hit.sheet, hit.r, hit.c)
    return hit
  },
  /** A text with the replacements made. */
  replaceText(this: App, text: string, options: FindOptions): string {
    return finder(options).replace(text, options.with ?? '')
  },
  /** Replaces in the active cell when it holds the text, then goes to the next cell that does. */
  replaceOne(this: App, options: FindOptions): Hit | null {
    const inFormulas: FindOptions = { ...options, lookIn: 'formulas' }
    const { sheet } = this
    const { r, c } = this.sel.active
    const hits = this.findAll(inFormulas)
    const at = hits.findIndex(each => each.sheet === sheet && each.r === r && each.c === c)
    if (at >= 0) {
      const cell = { r1: r, c1: c, r2: r, c2: c }
      const replace = (): boolean => replaceAt([hits[at]!], inFormulas) > 0
      const isDone = this.act('Replace', { type: 'cells', sheet, rects: [cell] }, replace)
      // Only this cell is looked at again, unless formulas elsewhere follow a new heading.
      if (isDone && this.undo.undos.at(-1)?.rewritten.length === 0) {
        const now = hits.toSpliced(at, 1, ...cellsHolding(sheet, inFormulas, [cell]))
        found.set(this, { asked: askedOf(this, inFormulas), hits: now })
      }
    }
    return this.findNext(inFormulas)
  },
  /** How many cells hold a text that Replace All leaves alone, because their rows don't show. */
  countUnseen(this: App, options: FindOptions): number {
    const hits = holdingToReplace(this, { ...options, lookIn: 'formulas' })
    return hits.length - hits.filter(shows()).length
  },
  /** Whether a text stands also beside the selected cells, where these alone are searched. */
  isLeftBeside(this: App, options: FindOptions): boolean {
    const areas = searchedAreas(this, options)
    if (!areas) return false
    const hits = cellsHolding(this.sheet, { ...options, lookIn: 'formulas' })
    return hits.some(({ r, c }) => !areas.some(area => holdsCell(area, r, c)))
  },
  /**
   * Replaces in every cell that shows and holds the text, as one step, on all grouped sheets; gives how many changed.
   */
  replaceAll(this: App, options: FindOptions): number {
    const inFormulas: FindOptions = { ...options, lookIn: 'formulas' }
    const hits = holdingToReplace(this, inFormulas).filter(shows())
    if (hits.length === 0) return 0
    const { sheet } = this
    // Cells that may not be changed are passed over one by one, so the step itself is not refused for them.
    const isWide = options.within === 'workbook' || this.isGrouped()
    const scope: Scope = isWide ? WORKBOOK : { type: 'sheet', sheet, changes: [] }
    const replace = (): number | false => replaceAt(hits, inFormulas) || false
    return this.act('Replace All', scope, replace, () => void this.replaceAll(options)) || 0
  },
}
type Finding = typeof operations
declare module '../../app.ts' {
  interface App extends Finding {}
}

export function installFinding(app: typeof App): void {
  extend(app, operations)
}
