// Filling a rectangle from the cells at one of its edges. None of this knows the window.

import { KEY } from '../../core/index.ts'
import { numbersFrom } from '../../core/numbers.ts'
import { holdsCell, overlaps, without } from '../../core/rects.ts'
import { pasteRules, readRules } from '../../rules/copying.ts'
import type { Rect, Style } from '../../types.ts'
import { writeCalculated } from '../../workbook/formats-of-cells.ts'
import type { SparklineRecord } from '../../workbook/records.ts'
import type { RowSet } from '../../workbook/row-set.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { besideIn, copiedSparklines } from '../blocks/beside.ts'
import { type Contents, copiedFrom, putStyle, showNumber, shownParts, writeInput } from '../blocks/index.ts'
import { totalOfColumn } from '../blocks/tables.ts'
import { keepsForm, keepsFormats } from '../locked.ts'
import { seriesOf } from './continuation.ts'

export interface FillOptions {
  /** A single number counts up. */
  ctrl?: boolean
  /** "copy" repeats the cells whatever they hold. */
  mode?: 'series' | 'copy'
  /** Rows that stay as they are: those that a filter hides, unless given. */
  unseen?: RowSet
}

/** A cell with the format that is its own and not that of its row or column. */
type Source = Contents & { own: Style | undefined }

const readSource = (sheet: Sheet, source: Rect, r: number, c: number): Source => ({
  ...copiedFrom(sheet, source)(KEY(r, c)),
  own: sheet.getCell(r, c)?.style,
})

/** A cell as it is filled into another one: totals of tables add up the column that they come to. */
function asTotalOf(sheet: Sheet, cell: Source, r: number, c: number): Contents {
  const f = cell.f && totalOfColumn(cell.f, sheet, cell, { r, c })
  return f === cell.f ? cell : { ...cell, f }
}

/** Whether a cell is covered by a merged area, so that what is written into it would not show. */
function coverTest(sheet: Sheet, rect: Rect): (r: number, c: number) => boolean {
  const merges = sheet.merges.filter(area => overlaps(area, rect))
  return (r, c) => merges.some(area => holdsCell(area, r, c) && (r !== area.r1 || c !== area.c1))
}

/**
 * Continues the source through the rest of the target, which holds the source at one of its ends: by columns when both
 * have the same columns, else by rows. Rows that a filter hides stay as they are, and what shows goes on as if they
 * weren't there. The caller makes it a step and recalculates.
 */
export function fillRange(sheet: Sheet, source: Rect, target: Rect, options: FillOptions = {}): void {
  const { ctrl = false, mode = 'series', unseen = sheet.filteredRows } = options
  const isCovered = coverTest(sheet, target)
  const down = source.c1 === target.c1 && source.c2 === target.c2
  const [first, last] = down ? [source.r1, source.r2] : [source.c1, source.c2]
  const [from, to] = down ? [target.r1, target.r2] : [target.c1, target.c2]
  const [line1, line2] = down ? [source.c1, source.c2] : [source.r1, source.r2]
  const isShown = (place: number): boolean => !down || !unseen.has(place)
  const places = numbersFrom(from, to).filter(isShown)
  const length = numbersFrom(first, last).filter(isShown).length
  if (length === 0) return
  // Upward and to the left, the run is read from its far end.
  if (to <= last) places.reverse()

  for (let line = line1; line <= line2; line++) {
    if (!down && unseen.has(line)) continue
    const at = (position: number): readonly [r: number, c: number] =>
      down ? [places[position]!, line] : [line, places[position]!]
    const cells = Array.from({ length }, (_, i) => readSource(sheet, source, ...at(i)))
    // Of a merged cell only the first one counts: merged months go on like others.
    let count = 0
    const order = cells.map((_, i) => (isCovered(...at(i)) ? -1 : count++))
    const counted = cells.filter((_, i) => order[i]! >= 0)
    const isRepeated = mode === 'copy' || counted.length === 0 || cells.some(({ isFilled }) => isFilled)
    const next = isRepeated ? null : seriesOf(counted, ctrl)
    for (let i = length; i < places.length; i++) {
      const [r, c] = at(i)
      if (isCovered(r, c)) continue
      const cell = cells[i % length]!
      if (keepsFormats(sheet)) showNumber(sheet, r, c, cell)
      else putStyle(sheet, r, c, cell.own)
      const place = order[i % length]!
      if (next && place < 0) continue
      if (next) writeCalculated(sheet, r, c, next(Math.floor(i / length) * count + place))
      else writeInput(sheet, r, c, asTotalOf(sheet, cell, r, c), r - cell.r, c - cell.c)
    }
  }
  fillAround(sheet, source, target, unseen)
}

/** Gives cells that were filled the rules and sparklines of the source, which lies in them. Each rule stays one. */
export function fillAround(sheet: Sheet, source: Rect, target: Rect, unseen: RowSet = sheet.filteredRows): void {
  const down = source.c1 === target.c1 && source.c2 === target.c2
  const rules = readRules(sheet, source)
  const { sparklines } = besideIn(sheet, source)
  const parts = without(target, source)
  if (keepsForm(sheet)) return
  if (parts.length === 0 || (!hasRules(sheet, target) && sparklines.length === 0)) return
  const length = down ? source.r2 - source.r1 + 1 : source.c2 - source.c1 + 1
  // Upward and to the left, the source is repeated from its far end.
  const before = Math.ceil((down ? source.r1 - target.r1 : source.c1 - target.c1) / length) * length
  const area = down ? { ...target, r1: source.r1 - before } : { ...target, c1: source.c1 - before }
  const written = parts.flatMap(part => shownParts(unseen, part))
  pasteRules(rules, sheet, { area, parts: written })
  if (sparklines.length === 0) return
  const added: SparklineRecord[] = []
  for (let r = area.r1; r <= target.r2; r += down ? length : Infinity) {
    for (let c = area.c1; c <= target.c2; c += down ? Infinity : length) {
      if (r === source.r1 && c === source.c1) continue
      added.push(...copiedSparklines(sparklines, { sheet, rect: source }, sheet, { r, c }, false))
    }
  }
  const isWritten = ({ r, c }: CellPos): boolean => written.some(part => holdsCell(part, r, c))
  sheet.sparklines = [...sheet.sparklines.filter(one => !isWritten(one)), ...added.filter(isWritten)]
}

/** Whether cells of a rectangle have any rules. */
const hasRules = ({ condFormats, validations }: Sheet, area: Rect): boolean =>
  condFormats.some(({ ranges }) => ranges.some(range => overlaps(range, area))) ||
  validations.some(({ range }) => overlaps(range, area))
