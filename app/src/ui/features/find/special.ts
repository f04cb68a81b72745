// Go To Special: selects cells by what they are.
import { isErr, KC, KR } from '../../../engine/core/index.ts'
import { areaOf, holdsCell } from '../../../engine/core/rects.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { CellValue, Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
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

/** At most this many ranges are selected. */
const MOST_RANGES = 5000

interface Found {
  /** How many there are; only the first of them are listed. */
  count: number
  ranges: Rect[]
}

const cellRect = (r: number, c: number): Rect => ({ r1: r, c1: c, r2: r, c2: c })
const all = (ranges: Rect[]): Found => ({ count: ranges.length, ranges })

function isFlagged(value: CellValue, { numbers, text, logicals, errors }: SpecialOptions): boolean {
  if (typeof value === 'number') return numbers === true
  if (typeof value === 'string') return text === true
  if (typeof value === 'boolean') return logicals === true
  return isErr(value) && errors === true
}

const flaggedCells = (sheet: Sheet, scope: readonly Rect[], options: SpecialOptions): Found =>
  all(
    scope
      .flatMap(area => cellsIn(sheet, area))
      .filter(
        ({ f, hasInput, r, c }) =>
          hasInput && (f !== null) === (options.kind === 'formulas') && isFlagged(sheet.getValue(r, c), options),
      )
      .map(({ r, c }) => cellRect(r, c)),
  )

/** Blank positions are counted by what is filled: most of a sheet is blank. */
function blanks(sheet: Sheet, scope: readonly Rect[]): Found {
  const found: Found = { count: 0, ranges: [] }
  for (const area of scope) {
    const filled = sheet.iterValues(area).length
    const count = areaOf(area) - filled
    found.count += count
    const wanted = Math.min(MOST_RANGES, found.count)
    for (let r = area.r1; r <= area.r2 && found.ranges.length < wanted; r++) {
      for (let c = area.c1; c <= area.c2 && found.ranges.length < wanted; c++) {
        if (sheet.getValue(r, c) === null) found.ranges.push(cellRect(r, c))
      }
    }
  }
  return found
}

function shownRows(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Found {
  const found: Found = { count: 0, ranges: [] }
  for (let r = r1; r <= r2; r++) {
    if (sheet.rowHeight(r) === 0) continue
    found.count++
    if (found.ranges.length < MOST_RANGES) found.ranges.push({ r1: r, c1, r2: r, c2 })
  }
  return found
}

function find(app: App, options: SpecialOptions): Found {
  const { sheet, sel } = app
  const isBlock = sel.ranges.length > 1 || !isOneCell(app)
  const used = sheet.usedBounds()
  const whole: Rect = { r1: 0, c1: 0, r2: Math.max(0, used.r2), c2: Math.max(0, used.c2) }
  const scope = isBlock ? sel.ranges.map(range => app.clipRange(range)) : [whole]
  switch (options.kind) {
    case 'notes': {
      const places = [...sheet.comments.keys()].map(key => cellRect(KR(key), KC(key)))
      return all(places.filter(({ r1, c1 }) => scope.some(area => holdsCell(area, r1, c1))))
    }
    case 'constants':
    case 'formulas':
      return flaggedCells(sheet, scope, options)
    case 'blanks':
      return blanks(sheet, scope)
    case 'visible':
      return shownRows(sheet, app.clipRange(app.range))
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
    const active = { r: first.r1, c: first.c1 }
    this.sel = { ranges: ranges.slice(0, MOST_RANGES).map(range => ({ ...range })), active, anchor: { ...active } }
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
