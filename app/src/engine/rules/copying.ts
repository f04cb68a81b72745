// Rules that travel with copied cells: drop-down lists and other limits, and conditional formats. They are read
// together with the cells, since pasting may write over what they came from.
import { sharedPart } from '../core/rects.ts'
import type { Rect } from '../types.ts'
import { copyOf } from '../workbook/plain-data.ts'
import type { ConditionalFormat, Validation } from '../workbook/records.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { clearConditions, clearValidations, conditionFor, validate } from './placing.ts'

/** A rule as it was when it was copied, with the copied cells that it applied to. */
interface Copied<R> {
  readonly rule: R
  readonly parts: readonly Rect[]
}
export interface CopiedRules {
  readonly sheet: Sheet
  readonly rect: Rect
  readonly validations: readonly Copied<Validation>[]
  /** With the rule itself: on its own sheet it only gets more cells. */
  readonly conditions: readonly (Copied<ConditionalFormat> & { readonly original: ConditionalFormat })[]
}

/** The rules of the cells in a rectangle. */
export function readRules(sheet: Sheet, rect: Rect): CopiedRules {
  const copied = <R>(rule: R, ranges: readonly Rect[]): Copied<R>[] => {
    const parts = ranges.flatMap(range => sharedPart(range, rect))
    return parts.length > 0 ? [{ rule: copyOf(rule), parts }] : []
  }
  return {
    sheet,
    rect: { ...rect },
    validations: sheet.validations.flatMap(rule => copied(rule, [rule.range])),
    conditions: sheet.condFormats.flatMap(rule =>
      copied(rule, rule.ranges).map(entry => ({ ...entry, original: rule })),
    ),
  }
}

/** First and last index of each copy of a part, in an area that a block fills again and again; one span when it is all. */
function spansIn(
  first: number,
  last: number,
  { from, to }: { from: number; to: number },
  part: { from: number; to: number },
): [number, number][] {
  if (part.from === from && part.to === to) return [[first, last]]
  const size = to - from + 1
  const spans: [number, number][] = []
  for (let start = first; start <= last; start += size) {
    if (start + part.from - from <= last) spans.push([start + part.from - from, Math.min(last, start + part.to - from)])
  }
  return spans
}

/** Where copied cells are pasted. */
export interface PastePlace {
  /** They fill it as often as they fit. */
  readonly area: Rect
  /** Rows become columns. */
  readonly transposed?: boolean
  /** What of the area is written: all of it, or the rows that show. */
  readonly parts?: readonly Rect[]
}

/** Where some cells of a block are in the area that it is pasted into. */
function placesIn(
  { area, transposed = false, parts: written = [area] }: PastePlace,
  block: Rect,
  parts: readonly Rect[],
): Rect[] {
  const rows = { from: block.r1, to: block.r2 }
  const cols = { from: block.c1, to: block.c2 }
  return parts.flatMap(({ r1, c1, r2, c2 }) => {
    const [ownRows, ownCols] = [
      { from: r1, to: r2 },
      { from: c1, to: c2 },
    ]
    const [down, across] = transposed ? [cols, rows] : [rows, cols]
    const [partDown, partAcross] = transposed ? [ownCols, ownRows] : [ownRows, ownCols]
    return spansIn(area.r1, area.r2, down, partDown).flatMap(([top, bottom]) =>
      spansIn(area.c1, area.c2, across, partAcross).flatMap(([left, right]) =>
        written.flatMap(part => sharedPart(part, { r1: top, c1: left, r2: bottom, c2: right })),
      ),
    )
  })
}

/** Rules that judge a cell by all others of theirs: a copy judges only the copied cells. */
const COMPARES = /^(?:top|bottom|aboveAvg|belowAvg|dup|unique|dataBar|colorScale|iconSet)$/

/** Gives an area the conditional formats of copied cells, in the place of those that it has. */
export function pasteConditions(copied: CopiedRules, sheet: Sheet, place: PastePlace): void {
  for (const part of place.parts ?? [place.area]) clearConditions(sheet, part)
  const added: ConditionalFormat[] = []
  for (const { rule, parts, original } of copied.conditions) {
    const places = placesIn(place, copied.rect, parts)
    if (places.length === 0) continue
    const isThere = sheet === copied.sheet && sheet.condFormats.includes(original) && !COMPARES.test(rule.type)
    if (isThere) original.ranges = [...original.ranges, ...places]
    else {
      const [base] = rule.ranges
      added.push(conditionFor(places, rule, { r: base!.r1, c: base!.c1 }))
    }
  }
  sheet.condFormats = [...added, ...sheet.condFormats]
}

/** Gives an area the rules for what may be typed into copied cells, in the place of those that it has. */
export function pasteValidations(copied: CopiedRules, sheet: Sheet, place: PastePlace): void {
  for (const part of place.parts ?? [place.area]) clearValidations(sheet, part)
  // The first of a sheet's rules counts: each is put before the others.
  for (const { rule, parts } of copied.validations.toReversed()) {
    const { range, ...rest } = rule
    validate(sheet, placesIn(place, copied.rect, parts), rest, { r: range.r1, c: range.c1 })
  }
}

/** Gives an area all rules of copied cells. */
export function pasteRules(copied: CopiedRules, sheet: Sheet, place: PastePlace): void {
  pasteConditions(copied, sheet, place)
  pasteValidations(copied, sheet, place)
}
