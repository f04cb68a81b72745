// Rules that travel with copied cells: drop-down lists and other limits, and conditional formats. They are read
// together with the cells, since pasting may write over what they came from.
import { contains, joined, movedBy, overlaps, sharedPart, WHOLE_SHEET, withoutAll } from '../core/rects.ts'
import { mapRefs, moveNameAst } from '../parser/index.ts'
import type { Node, Rect, RefNode } from '../types.ts'
import { sheetOf } from '../workbook/formula-references.ts'
import { type BlockMove, reachOf, seenFrom } from '../workbook/movement.ts'
import { copyOf } from '../workbook/plain-data.ts'
import type { ConditionalFormat, Validation } from '../workbook/records.ts'
import { mapConditionFormulas, mapValidationFormulas } from '../workbook/rule-formulas.ts'
import type { CellPos } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'
import {
  clearConditions,
  clearValidations,
  conditionFor,
  giveRanges,
  isSameCondition,
  rangesOfSame,
  validate,
} from './placing.ts'

/** A rule as it was when it was copied, with the copied cells that it applied to. */
interface Copied<R> {
  readonly rule: R
  readonly parts: readonly Rect[]
  /** The cell that its formulas are written for. */
  readonly from: CellPos
}
export interface CopiedRules {
  readonly rect: Rect
  readonly validations: readonly Copied<Validation>[]
  /** With the rule itself: on its own sheet it only gets more cells. */
  readonly conditions: readonly (Copied<ConditionalFormat> & { readonly original: ConditionalFormat })[]
}

/** The rules of the cells in a rectangle. */
export function readRules(sheet: Sheet, rect: Rect): CopiedRules {
  const copied = <R>(rule: R, ranges: readonly Rect[]): Copied<R>[] => {
    const parts = ranges.flatMap(range => sharedPart(range, rect))
    return parts.length > 0 ? [{ rule: copyOf(rule), parts, from: { r: ranges[0]!.r1, c: ranges[0]!.c1 } }] : []
  }
  return {
    rect: { ...rect },
    validations: sheet.validations.flatMap(rule => copied(rule, [rule.range])),
    conditions: sheet.condFormats.flatMap(rule =>
      copied(rule, rule.ranges).map(entry => ({ ...entry, original: rule })),
    ),
  }
}

/**
 * First and last index of each copy of a part, in an area that a block fills again and again; one span when it is all.
 */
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
  /** Where a part of the area really is, when it passes over rows that don't show. */
  readonly spread?: (part: Rect) => readonly Rect[]
}

/** Where some cells of a block are in the area that it is pasted into. */
function placesIn(
  { area, transposed = false, parts: written = [area], spread }: PastePlace,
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
      spansIn(area.c1, area.c2, across, partAcross).flatMap(([left, right]) => {
        const place = { r1: top, c1: left, r2: bottom, c2: right }
        return spread ? spread(place) : written.flatMap(part => sharedPart(part, place))
      }),
    )
  })
}

/**
 * Gives an area the conditional formats of copied cells, in the place of those that it has. A rule that the sheet has
 * stays one and gets more cells. `left` is where the cells were when they are moved and not copied; rules that are
 * `staying` keep the cells that they have.
 */
export function pasteConditions(
  copied: CopiedRules,
  sheet: Sheet,
  place: PastePlace,
  left: readonly Rect[] = [],
  staying: ReadonlySet<ConditionalFormat> = new Set(),
): void {
  const cleared = [...(place.parts ?? [place.area]), ...left]
  const more = new Map<ConditionalFormat, Rect[]>()
  /** New rules, before those whose cells they come from. */
  const added = new Map<ConditionalFormat | null, ConditionalFormat[]>()
  for (const { rule, parts, from, original } of copied.conditions) {
    const places = placesIn(place, copied.rect, parts)
    if (places.length === 0) continue
    const isHere = sheet.condFormats.includes(original)
    const own = [...(isHere ? [original] : []), ...sheet.condFormats].find(other => isSameCondition(other, rule, from))
    const before = isHere ? original : null
    if (own) more.set(own, [...(more.get(own) ?? []), ...places])
    else added.set(before, [...(added.get(before) ?? []), conditionFor(joined(places), rule, from)])
  }
  const kept = sheet.condFormats.flatMap(rule => {
    const coming = more.get(rule) ?? []
    const others = added.get(rule) ?? []
    const gone = staying.has(rule) ? [] : cleared
    if (coming.length === 0 && !rule.ranges.some(range => gone.some(area => overlaps(range, area)))) {
      return [...others, rule]
    }
    // Where the rule is and comes to again, nothing changes.
    const stays = withoutAll(rule.ranges, withoutAll(gone, coming))
    return giveRanges(rule, [...stays, ...withoutAll(coming, stays)]) ? [...others, rule] : others
  })
  sheet.condFormats = [...(added.get(null) ?? []), ...kept]
}

/** Gives an area the rules for what may be typed into copied cells, in the place of those that it has. */
export function pasteValidations(copied: CopiedRules, sheet: Sheet, place: PastePlace): void {
  for (const part of place.parts ?? [place.area]) clearValidations(sheet, part)
  // The first of a sheet's rules counts: each is put before the others.
  for (const { rule, parts, from } of copied.validations.toReversed()) {
    const { range: _, ...rest } = rule
    validate(sheet, joined(placesIn(place, copied.rect, parts)), rest, from)
  }
}

/** Gives an area all rules of copied cells. */
export function pasteRules(copied: CopiedRules, sheet: Sheet, place: PastePlace): void {
  pasteConditions(copied, sheet, place)
  pasteValidations(copied, sheet, place)
}

/**
 * Whether a rule also holds for cells that stay, above or below ones that go up or down on their sheet, and beside those
 * that go to a side. It says the same of each row or column then, and goes on saying that of the moved cells.
 */
function isOfEach(ranges: readonly Rect[], parts: readonly Rect[], { dr, dc }: BlockMove): boolean {
  const staying = withoutAll(ranges, parts)
  const places = [...parts, ...parts.map(part => movedBy(part, dr, dc))]
  const stays = (isInLine: (a: Rect, b: Rect) => boolean): boolean =>
    staying.some(range => places.some(place => isInLine(range, place)))
  const isInColumn = stays((a, b) => a.c1 <= b.c2 && b.c1 <= a.c2)
  const isInRow = stays((a, b) => a.r1 <= b.r2 && b.r1 <= a.r2)
  return (dr === 0 || isInColumn) && (dc === 0 || isInRow)
}

/** A reference as it reads when its cell goes along with a block, fixed or not. */
function goneAlong(ref: RefNode, { dr, dc }: BlockMove): Node {
  const { ar1, ac1, ar2, ac2 } = ref
  const free = moveNameAst({ ...ref, ar1: false, ac1: false, ar2: false, ac2: false }, dr, dc)
  return mapRefs(free, now => ({ ...now, ar1, ac1, ar2, ac2 }))
}

/**
 * Whether a rule compares moved cells with one another, the first or the last of them with a cell beside the block: it
 * goes on comparing each with the one beside it.
 */
function comparesMoved(ref: RefNode, parts: readonly Rect[], { sheet, block }: BlockMove): boolean {
  if (ref.deleted || ref.kind !== 'cell' || sheetOf(ref, sheet) !== sheet) return false
  const reach = reachOf(ref, parts)
  return overlaps(reach, block) && !contains(block, reach)
}

/** Whether a reference is fixed to a column or a row of a block, and goes by the cell of its rule in the other way. */
const isOfBlock = ({ kind, ar1, ac1, r1, c1 }: RefNode, { block }: BlockMove): boolean =>
  kind === 'cell' && ar1 !== ac1 && (ac1 ? c1 >= block.c1 && c1 <= block.c2 : r1 >= block.r1 && r1 <= block.r2)

/**
 * The rule of moved cells as those beside their new place have it; null when these have another one. Cells that were
 * put aside and come back are compared with the others again.
 */
function sameAsBeside<R extends Copied<ConditionalFormat>>(entry: R, movement: BlockMove): R | null {
  const { sheet, to, dr, dc } = movement
  const parts = entry.parts.map(part => movedBy(part, dr, dc))
  const from = { r: entry.from.r + dr, c: entry.from.c + dc }
  const around = parts.map(({ r1, c1, r2, c2 }) => ({ r1: r1 - 1, c1: c1 - 1, r2: r2 + 1, c2: c2 + 1 }))
  const isBeside = ({ ranges }: ConditionalFormat): boolean =>
    withoutAll(ranges, entry.parts).some(range => around.some(part => overlaps(part, range)))
  const beside = sheet === to ? to.condFormats.filter(isBeside) : []
  if (beside.length === 0) return null
  for (const move of [(ref: RefNode) => moveNameAst(ref, dr, dc), (ref: RefNode) => goneAlong(ref, movement)]) {
    const rule = copyOf(entry.rule)
    mapConditionFormulas(rule, tree => mapRefs(tree, move))
    if (beside.some(other => isSameCondition(other, rule, from))) {
      return { ...entry, rule, parts, from }
    }
  }
  return null
}

/**
 * Rules that go with moved cells. What they refer to are the cells that they referred to before, unless they are rules
 * for each row or column: a shift that two people swap is compared with the day before of who has it now.
 */
function followed<R>(
  { rule, parts, from, ...more }: Copied<R>,
  ranges: readonly Rect[],
  movement: BlockMove,
  mapFormulas: (rule: R, rewrite: (tree: Node) => Node) => void,
): Copied<R> {
  const { sheet, to, dr, dc } = movement
  const { r1: r, c1: c } = parts[0]!
  const moved = copyOf(rule)
  const isSame = isOfEach(ranges, parts, movement)
  /** What moves along is followed in any case. */
  const follow = (ref: RefNode): Node => {
    if (comparesMoved(ref, parts, movement)) return goneAlong(ref, movement)
    const now = movement.formula(ref, sheet, parts)
    if (now !== ref || !isSame) return now
    return isOfBlock(ref, movement) ? goneAlong(ref, movement) : moveNameAst(ref, dr, dc)
  }
  mapFormulas(moved, tree => {
    const seen = moveNameAst(tree, r - from.r, c - from.c)
    return sheet === to ? mapRefs(seen, follow) : seenFrom(movement.formula(seen, sheet, parts), sheet, to)
  })
  return { ...more, rule: moved, parts: parts.map(part => movedBy(part, dr, dc)), from: { r: r + dr, c: c + dc } }
}

/** Whether a rule with some ranges holds for just those cells of the new place whose moved ones have it. */
function isThereToo(ranges: readonly Rect[], parts: readonly Rect[], { target, dr, dc }: BlockMove): boolean {
  const places = parts.map(part => movedBy(part, dr, dc))
  const there = ranges.flatMap(range => sharedPart(range, target))
  return withoutAll(places, there).length === 0 && withoutAll(there, places).length === 0
}

/**
 * Gives the cells of a moved block the rules that they had, as `readRules` read them before. A rule that the cells of
 * the new place have, too, is one of these places, such as the colours of a plan: an entry that changes its place
 * leaves it behind for the next one.
 */
export function moveRules({ conditions, validations }: CopiedRules, movement: BlockMove): void {
  const { sheet, to, block, target } = movement
  const staying = new Set<ConditionalFormat>()
  for (const { rule, parts, from, original } of conditions) {
    const there = to.condFormats.find(
      other => isThereToo(other.ranges, parts, movement) && isSameCondition(other, rule, from),
    )
    if (there) staying.add(original).add(there)
  }
  const typed = validations.map(({ rule }) => rule)
  const copies = new Set(typed.map(({ range }) => range))
  const sameIn = (own: Sheet): ReadonlyMap<Validation, readonly Rect[]> =>
    rangesOfSame(typed.length > 0 ? [...typed, ...own.validations] : [])
  const same = sameIn(sheet)
  const sameThere = sheet === to ? same : sameIn(to)
  const isOfPlaces = ({ rule, parts }: Copied<Validation>): boolean => {
    const ranges = sameThere.get(rule)!.filter(range => !copies.has(range))
    return isThereToo(ranges, parts, movement)
  }
  const kept = validations.filter(isOfPlaces).flatMap(({ parts }) => parts)
  const moved: CopiedRules = {
    rect: target,
    conditions: conditions
      .filter(({ original }) => !staying.has(original))
      .map(
        entry =>
          sameAsBeside(entry, movement) ?? {
            ...followed(entry, entry.rule.ranges, movement, mapConditionFormulas),
            original: entry.original,
          },
      ),
    validations: validations
      .filter(entry => !isOfPlaces(entry))
      .map(entry => followed(entry, same.get(entry.rule) ?? [], movement, mapValidationFormulas)),
  }
  const parts = sharedPart(target, WHOLE_SHEET)
  const left = sheet === to ? [block] : []
  if (sheet !== to) clearConditions(sheet, block, staying)
  pasteConditions(moved, to, { area: target, parts }, left, staying)
  for (const part of withoutAll([block], kept)) clearValidations(sheet, part)
  const others = withoutAll(
    parts,
    kept.map(part => movedBy(part, movement.dr, movement.dc)),
  )
  pasteValidations(moved, to, { area: target, parts: others })
}
