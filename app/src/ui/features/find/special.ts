// Go To Special: selects cells by what they are.
import { isErr, KC, KR } from '../../../engine/core/index.ts'
import { areaOf, holdsCell, joined } from '../../../engine/core/rects.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { CellValue, Rect } from '../../../engine/types.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { nextShownRow } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { isOneCell } from '../lists/data-area.ts'

export type SpecialKind =
  | 'notes'
  | 'constants'
  | 'formulas'
  | 'blanks'
  | 'currentRegion'
  | 'lastCell'
  | 'visible'
  | 'condFormats'
  | 'validation'

/** What to select; the flags say which values count among constants and formulas. */
export interface SpecialOptions {
  kind: SpecialKind
  numbers?: boolean
  text?: boolean
  logicals?: boolean
  errors?: boolean
}

/** At most this many ranges are selected: each step of the keyboard looks at all of them. */
const MOST_RANGES = 200_000

interface Found {
  /** How many cells, rows or areas there are. */
  count: number
  /** The same cells, in reading order; those that touch are one range. */
  ranges: Rect[]
}

const all = (ranges: Rect[]): Found => ({ count: ranges.length, ranges })
const inOrder = (ranges: Rect[]): Rect[] => ranges.sort((a, b) => a.r1 - b.r1 || a.c1 - b.c1)

/** Some cells as ranges. */
function cellsFound(cells: readonly CellPos[]): Found {
  const columns = new Map<number, RowSet>()
  for (const { r, c } of cells) {
    const rows = columns.get(c)
    if (rows) rows.add(r)
    else columns.set(c, new RowSet([r]))
  }
  return { count: cells.length, ranges: inOrder(joined([...columns].flatMap(([c, rows]) => runsOf(rows, c, c)))) }
}

/** The runs of some rows as ranges between two columns. */
function runsOf({ runs }: RowSet, c1: number, c2: number): Rect[] {
  const ranges: Rect[] = []
  for (let i = 0; i < runs.length; i += 2) ranges.push({ r1: runs[i]!, c1, r2: runs[i + 1]! - 1, c2 })
  return ranges
}

function isFlagged(value: CellValue, { numbers, text, logicals, errors }: SpecialOptions): boolean {
  if (typeof value === 'number') return numbers === true
  if (typeof value === 'string') return text === true
  if (typeof value === 'boolean') return logicals === true
  return isErr(value) && errors === true
}

const flaggedCells = (sheet: Sheet, scope: readonly Rect[], options: SpecialOptions): Found =>
  cellsFound(
    scope
      .flatMap(area => cellsIn(sheet, area))
      .filter(
        ({ f, hasInput, r, c }) =>
          hasInput && (f !== null) === (options.kind === 'formulas') && isFlagged(sheet.getValue(r, c), options),
      ),
  )

/** Blank positions are what lies between the filled ones: most of a sheet is blank. */
function blanks(sheet: Sheet, scope: readonly Rect[]): Found {
  const ranges = scope.flatMap(({ r1, c1, r2, c2 }) => {
    const rowsBlankIn = new Map<number, RowSet>()
    for (const [r, c] of sheet.iterValues({ r1, c1, r2, c2 })) {
      const blank = rowsBlankIn.get(c) ?? RowSet.ofRuns([r1, r2 + 1])
      blank.delete(r)
      rowsBlankIn.set(c, blank)
    }
    const filled = [...rowsBlankIn.keys()].sort((a, b) => a - b)
    /** Columns without any value lie between the others. */
    const between = [c1 - 1, ...filled].flatMap((c, i) => {
      const next = filled[i] ?? c2 + 1
      return next > c + 1 ? [{ r1, c1: c + 1, r2, c2: next - 1 }] : []
    })
    return [...[...rowsBlankIn].flatMap(([c, blank]) => runsOf(blank, c, c)), ...between]
  })
  return { count: ranges.reduce((sum, range) => sum + areaOf(range), 0), ranges: inOrder(joined(ranges)) }
}

/** The columns between hidden ones, from one to another: first and last of each run. */
function shownColumns({ hiddenCols }: Sheet, c1: number, c2: number): [first: number, last: number][] {
  const hidden = [...hiddenCols].filter(c => c >= c1 && c <= c2).sort((a, b) => a - b)
  return [c1 - 1, ...hidden].flatMap((c, i) => {
    const next = hidden[i] ?? c2 + 1
    return next > c + 1 ? [[c + 1, next - 1]] : []
  })
}

/** The cells of an area outside hidden rows and columns; their rows are counted. */
function shownCells(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Found {
  const rows = new RowSet()
  for (let r = nextShownRow(sheet, r1); r <= r2; r = nextShownRow(sheet, r + 1)) rows.add(r)
  const ranges = shownColumns(sheet, c1, c2).flatMap(([first, last]) => runsOf(rows, first, last))
  return { count: rows.size, ranges: inOrder(ranges) }
}

function find(app: App, options: SpecialOptions): Found {
  const { sheet, sel } = app
  const isBlock = sel.ranges.length > 1 || !isOneCell(app)
  const used = sheet.usedBounds()
  const whole: Rect = { r1: 0, c1: 0, r2: Math.max(0, used.r2), c2: Math.max(0, used.c2) }
  const scope = isBlock ? sel.ranges.map(range => app.clipRange(range)) : [whole]
  switch (options.kind) {
    case 'notes': {
      const places = [...sheet.comments.keys()].map(key => ({ r: KR(key), c: KC(key) }))
      return cellsFound(places.filter(({ r, c }) => scope.some(area => holdsCell(area, r, c))))
    }
    case 'constants':
    case 'formulas':
      return flaggedCells(sheet, scope, options)
    case 'blanks':
      return blanks(sheet, scope)
    case 'visible':
      return shownCells(sheet, app.clipRange(app.range))
    case 'condFormats':
      return all(sheet.condFormats.flatMap(({ ranges }) => ranges))
    case 'validation':
      return all(sheet.validations.map(({ range }) => range))
    default:
      return all([])
  }
}

const operations = {
  /** Selects the cells of a kind and gives their number; without any the user is told. */
  goToSpecial(this: App, options: SpecialOptions): number {
    const { sheet } = this
    if (options.kind === 'currentRegion') {
      const { r, c } = this.sel.active
      const region = this.currentRegion(r, c)
      if (region) this.setSelection(region, { r, c })
      return region ? 1 : 0
    }
    if (options.kind === 'lastCell') {
      const { r2, c2 } = sheet.usedBounds()
      this.goToCell(sheet, Math.max(0, r2), Math.max(0, c2))
      return 1
    }
    const { count, ranges } = find(this, options)
    const [first] = ranges
    if (!first) {
      void this.dialogs.alert('No cells were found.')
      return 0
    }
    if (ranges.length > MOST_RANGES) {
      const [some, every] = [MOST_RANGES, ranges.length].map(n => n.toLocaleString('en-US'))
      toast(`${some} of ${every} ranges are selected.`, 8000)
    }
    const active = { r: first.r1, c: first.c1 }
    this.sel = { ranges: ranges.slice(0, MOST_RANGES).map(range => ({ ...range })), active, anchor: { ...active } }
    this.noteSought()
    this.grid.scrollIntoView(active.r, active.c)
    this.afterSelect()
    return count
  },
}
type GoingToSpecial = typeof operations
declare module '../../app.ts' {
  interface App extends GoingToSpecial {}
}

export function installGoToSpecial(app: typeof App): void {
  extend(app, operations)
}
