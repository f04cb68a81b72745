// What the cells of a report stand for to those who read them, as it stood before it is laid out again: a figure, a
// label or a total, or rows and columns from one to another. Cells that filters have emptied don't say it themselves:
// the pivot table remembers it.
import { contains } from '../../core/rects.ts'
import type { Rect } from '../../types.ts'
import { type Pivot, shownRects } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type KeptPart, linesOf, type Part } from './lines-now.ts'
import type { Reader } from './readings.ts'
import { type Line, type Lines, type Meaning, ReportLines } from './report-lines.ts'

/**
 * The rows or columns at which a range begins and ends. One that reaches over all items of a field goes on doing so.
 */
export type Ends = readonly [from: Line, to: Line]
const firstOf = ({ field = '' }: Lines): Line => JSON.stringify(['first', field])
const lastOf = ({ field = '' }: Lines): Line => JSON.stringify(['last', field])
/** Whether a range ends with a field, whichever item is its first or last one. */
export const isOfAll = (end: Line): boolean => /^\["(first|last)"/.test(end)
/** Whether that is the outermost field of some rows or columns. */
export const isOfLines = (end: Line, lines: Lines): boolean => end === firstOf(lines) || end === lastOf(lines)

/** The place of an end of a range; undefined when it doesn't show. */
export function placeIn(lines: Lines, end: Line): number | undefined {
  if (lines.last >= 0 && end === firstOf(lines)) return lines.first
  return lines.last >= 0 && end === lastOf(lines) ? lines.last : lines.find(end)
}

/** Whether two ends say all that a range holds: one row or column, or all items. */
export const isPlain = ([from, to]: Ends): boolean => from === to || isOfAll(from) || isOfAll(to)
/** Whether they are the same ends, in whichever order. */
export const haveSameEnds = (a: Ends, b: Ends): boolean =>
  (a[0] === b[0] && a[1] === b[1]) || (a[0] === b[1] && a[1] === b[0])

/** The ends of some rows or columns; null where a blank one is among these. */
export function endsOf(lines: Lines, from: number, to: number): Ends | null {
  const { keys, first, last } = lines
  const [a, b] = [keys[from], keys[to]]
  if (a === undefined || b === undefined) return null
  const isWhole = from < to && from <= first && to >= last && last >= 0
  return [isWhole && from === first ? firstOf(lines) : a, isWhole && to === last ? lastOf(lines) : b]
}

/** Rows and columns from one to another, and which ones they were, where cells don't say it. */
export interface Range {
  rows: Ends
  cols: Ends
  /** The value fields of several columns: other figures that come between them later are not meant. */
  vals?: readonly string[]
  parts?: readonly [rows: readonly KeptPart[], cols: readonly KeptPart[]]
}
/** What a reference means: a single cell, rows and columns, or a place in a list that is sorted by totals. */
export type Means = Meaning | Range | { rank: number; col: Line }
export const isRange = (means: Means): means is Range => 'rows' in means

/** What a range means as the cells of a report say it; null where blank rows or columns are at its ends. */
export function rangeMeaning({ rows, cols }: ReportLines, { r1, c1, r2, c2 }: Readonly<Rect>): Range | null {
  const [down, across] = [endsOf(rows, r1, r2), endsOf(cols, c1, c2)]
  if (!down || !across) return null
  const vals = new Set(c1 < c2 ? cols.values.slice(c1, c2 + 1) : [])
  vals.delete(undefined)
  return { rows: down, cols: across, ...(vals.size > 0 && { vals: [...vals] as string[] }) }
}

export const isSingle = ({ r1, c1, r2, c2 }: Readonly<Rect>): boolean => r1 === r2 && c1 === c2

/** A reference as a text. A range may be a single cell, too. */
export const nameOf = ({ r1, c1, r2, c2 }: Readonly<Rect>, single: boolean): string =>
  `${r1},${c1},${r2},${c2},${single}`

const cellName = (uid: number | null | undefined, r: number, c: number): string => `${uid} ${r} ${c}`

/** The cells of a report, and those that stand for what it doesn't show. */
export function areasOf(record: Pivot): Rect[] {
  const shown = shownRects(record)
  const others = (record.reads ?? []).filter(read => !shown.some(area => contains(area, read)))
  return [...shown, ...others.map(({ r1, c1, r2, c2 }) => ({ r1, c1, r2, c2 }))]
}

/** A report as it stood before it was laid out again. */
export class ReportBefore {
  readonly lines: ReportLines
  /** Everything that others can refer to. */
  readonly areas: readonly Rect[]
  private readonly shown: readonly Rect[]
  /** What cells stand for that don't say it themselves, to a certain reader or to all. */
  private readonly kept = new Map<string, Means>()
  private readonly earlier: readonly Lines[]

  /** `record` is the one that laid it out. */
  constructor(sheet: Sheet, record: Pivot) {
    this.lines = new ReportLines(sheet, record)
    this.shown = shownRects(record)
    this.areas = areasOf(record)
    this.earlier = (record.lines ?? []).map(linesOf)
    for (const { means: text, by, records = [], ...rect } of record.reads ?? []) {
      const means = JSON.parse(text) as Means
      const name = nameOf(rect, !isRange(means))
      const readers = [...(by ?? []).map(({ s, r1, c1 }) => cellName(s, r1, c1)), ...records]
      for (const reader of readers) this.kept.set(`${name} ${reader}`, means)
      if (!by || !this.kept.has(name)) this.kept.set(name, means)
    }
  }

  get hasKept(): boolean {
    return this.kept.size > 0
  }
  takes(rect: Readonly<Rect>): boolean {
    return this.shown.some(area => contains(area, rect)) || this.isKept(rect)
  }
  /** Whether cells stand for something else than they show. */
  isKept(rect: Readonly<Rect>): boolean {
    return this.kept.has(nameOf(rect, true)) || this.isKeptList(rect)
  }
  /** Whether cells, which can be a single one at the moment, stand for others with them. */
  isKeptList(rect: Readonly<Rect>): boolean {
    return this.kept.has(nameOf(rect, false))
  }
  /** A name for some cells as their readers know them: its own where others mean something else by the same cells. */
  nameFor(rect: Readonly<Rect>, single: boolean, reader: Reader | null): string {
    const name = nameOf(rect, single)
    if (reader === null) return name
    const own = `${name} ${typeof reader === 'string' ? reader : cellName(reader.sheet.uid, reader.r, reader.c)}`
    return this.kept.has(own) ? own : name
  }
  /** What some cells stand for to a reader; null for blank ones and those that the report shares with others. */
  meaningOf(rect: Readonly<Rect>, single = isSingle(rect), reader: Reader | null = null): Means | null {
    const kept = this.kept.get(this.nameFor(rect, single, reader))
    if (kept) return kept
    if (!this.shown.some(area => contains(area, rect))) return null
    return single ? this.lines.meaningAt(rect.r1, rect.c1) : rangeMeaning(this.lines, rect)
  }
  /**
   * The rows and columns of a range as they stood in this layout, if they showed, and in earlier ones that had more.
   */
  partsOf({ parts = [[], []] }: Range, { r1, c1, r2, c2 }: Readonly<Rect>): [rows: Part[], cols: Part[]] {
    const [rows, cols] = parts.map(own =>
      own.flatMap(([n, from, to]) => {
        const lines = this.earlier[n]
        return lines ? [{ lines, from, to: Math.min(to, lines.keys.length - 1) }] : []
      }),
    ) as [Part[], Part[]]
    if (this.shown.some(area => contains(area, { r1, c1, r2, c2 }))) {
      rows.push({ lines: this.lines.rows, from: r1, to: r2 })
      cols.push({ lines: this.lines.cols, from: c1, to: c2 })
    }
    return [rows, cols]
  }
}
