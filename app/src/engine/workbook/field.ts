// One row of the table of what a sheet keeps, and the columns that several rows share: ways to read
// a saved value, to save one, and to have it follow cells that moved.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import type { Rect, Style } from '../types.ts'
import type { Movement } from './movement.ts'
import { copyOf, isIndex, isRecord, isRect, listOf } from './plain-data.ts'
import type { ForeignRecord } from './records.ts'
import { RowSet } from './row-set.ts'
import type { Sheet } from './sheet.ts'
import { Shift } from './shift.ts'

/** The distinct styles of a sheet, in the order of their first use. */
export class StyleTable {
  readonly styles: Style[] = []
  private readonly places = new Map<Style, number>()

  place(style: Style | undefined): number {
    if (!style) return -1
    let place = this.places.get(style)
    if (place === undefined) {
      place = this.styles.push(style) - 1
      this.places.set(style, place)
    }
    return place
  }
}

/** The styles of a saved sheet by their place, read. */
export type SavedStyles = readonly (Style | undefined)[]

/**
 * Which undo steps remember a field: every step that changes the sheet, only those that concern the
 * whole sheet or workbook, or none. What belongs to the view is remembered by the latter, too, but
 * only undoing a change of the view brings it back.
 */
export type UndoneWith = 'cells' | 'sheet' | 'view' | 'nothing'

/** What is said about one field of a sheet. T is its type there, S its saved form. */
export interface Field<T, S> {
  /** The usable part of a saved value; undefined leaves what a new sheet has. */
  read(saved: unknown, styles: SavedStyles): T | undefined
  /** The saved form; undefined leaves the field out of the record. Shares nothing that can change. */
  save(value: T, styles: StyleTable): S | undefined
  undo: UndoneWith
  /** The value on the sheet `own` after cells moved there or on another sheet; it may be changed in place. */
  follow(value: T, movement: Movement, own: Sheet): T
}

/** A row of the table. T is known from the sheet. */
export const field = <T, S>(
  read: (saved: unknown, styles: SavedStyles) => NoInfer<T> | undefined,
  save: (value: NoInfer<T>, styles: StyleTable) => S | undefined,
  undo: UndoneWith,
  follow: (value: NoInfer<T>, movement: Movement, own: Sheet) => NoInfer<T>,
): Field<T, S> => ({ read, save, undo, follow })

/** The members of a type that hold data. */
export type DataOf<T> = { [K in keyof T]-?: T[K] extends (...args: never) => unknown ? never : K }[keyof T]
/** Holds only while all names of the first list are in the second one: others don't compile. */
export type AllIn<Names extends Listed, Listed> = Names

// ---- reading ----

type Test<T> = (data: unknown) => data is T

export const isText = (data: unknown): data is string => typeof data === 'string'
export const isSize = (data: unknown): data is number => typeof data === 'number' && Number.isFinite(data) && data >= 0

export const text = (saved: unknown): string | undefined => (isText(saved) ? saved : undefined)
export const flag = (saved: unknown): boolean | undefined => (typeof saved === 'boolean' ? saved : undefined)
/** The usual size of rows or columns: at least a pixel, or a window would have to paint millions of them. */
export const size = (saved: unknown): number | undefined => (isSize(saved) && saved >= 1 ? saved : undefined)
/** A positive number, brought between two limits. */
export const between =
  (least: number, most: number) =>
  (saved: unknown): number | undefined =>
    isSize(saved) && saved > 0 ? Math.min(Math.max(saved, least), most) : undefined
/** A record that only its own feature knows. */
export const record = (saved: unknown): ForeignRecord | undefined => (isRecord(saved) ? copyOf(saved) : undefined)
export const rect = (saved: unknown): Rect | undefined => (isRect(saved) ? copyOf(saved) : undefined)
/** The usable entries of a list. */
export const list =
  <T>(isUsable: Test<T>) =>
  (saved: unknown): T[] =>
    listOf(saved, isUsable)

const mapBelow =
  (limit: number) =>
  <T>(isUsable: Test<T>) =>
  (saved: unknown): Map<number, T> => {
    const map = new Map<number, T>()
    if (!Array.isArray(saved)) return map
    for (const pair of saved) {
      if (Array.isArray(pair) && isIndex(pair[0], limit) && isUsable(pair[1])) map.set(pair[0], copyOf(pair[1]))
    }
    return map
  }
/** The usable [index, value] pairs of a list, as a map. */
export const byRow: ReturnType<typeof mapBelow> = mapBelow(MAX_ROWS)
export const byCol: ReturnType<typeof mapBelow> = mapBelow(MAX_COLS)
export const byCell: ReturnType<typeof mapBelow> = mapBelow(MAX_ROWS * MAX_COLS)

const isPlace = (data: unknown): data is number => isIndex(data, Number.MAX_SAFE_INTEGER)
const stylesBelow =
  (limit: number) =>
  (saved: unknown, styles: SavedStyles): Map<number, Style> => {
    const byIndex = new Map<number, Style>()
    for (const [i, place] of mapBelow(limit)(isPlace)(saved)) {
      const style = styles[place]
      if (style) byIndex.set(i, style)
    }
    return byIndex
  }
/** Styles of rows or columns, saved as places in the sheet's list of styles. */
export const stylesByRow: ReturnType<typeof stylesBelow> = stylesBelow(MAX_ROWS)
export const stylesByCol: ReturnType<typeof stylesBelow> = stylesBelow(MAX_COLS)

const setBelow =
  (limit: number) =>
  (saved: unknown): Set<number> =>
    new Set(Array.isArray(saved) ? saved.filter(i => isIndex(i, limit)) : [])
export const rows: ReturnType<typeof setBelow> = setBelow(MAX_ROWS)
export const cols: ReturnType<typeof setBelow> = setBelow(MAX_COLS)
/** Rows of which many stand together. */
export const rowRuns = (saved: unknown): RowSet => new RowSet(rows(saved))

/** The same, saved as the first row of each run and the row after its last. */
export function runsOfRows(saved: unknown): RowSet | undefined {
  if (!Array.isArray(saved) || saved.length % 2 === 1) return undefined
  const isAfter = (edge: unknown, i: number): boolean => isIndex(edge, MAX_ROWS + 1) && (i === 0 || edge > saved[i - 1])
  return saved.every(isAfter) ? RowSet.ofRuns(saved) : undefined
}

// ---- saving ----

/** Files don't hold it. */
export const never = (): undefined => undefined

export const asIs = <T>(value: T): T => value
export const copied = <T>(value: T): T => copyOf(value)
/** Nothing when the value is null, empty or false. */
export const ifSet = <T>(value: T): NonNullable<T> | undefined => (value ? copyOf(value) : undefined)
export const ifAny = <T>(value: readonly T[]): T[] | undefined => (value.length > 0 ? copyOf([...value]) : undefined)

export const pairs = <T>(map: ReadonlyMap<number, T>): [number, T][] => copyOf([...map])
export const pairsIfAny = <T>(map: ReadonlyMap<number, T>): [number, T][] | undefined => ifAny([...map])
export const listed = (indexes: Iterable<number>): number[] => [...indexes]
export const listedIfAny = (indexes: Iterable<number>): number[] | undefined => ifAny([...indexes])
export const runs = ({ runs }: RowSet): number[] => [...runs]
export const runsIfAny = ({ runs }: RowSet): number[] | undefined => ifAny([...runs])
export const placesOfStyles = (byIndex: ReadonlyMap<number, Style>, styles: StyleTable): [number, number][] =>
  [...byIndex].map(([i, style]) => [i, styles.place(style)])

// ---- following cells that moved ----
// What refers to cells of any sheet has a function of its own.

/** It has nothing to do with cells. */
export const stays = <T>(value: T): T => value

/** It refers to cells of its own sheet, and can't mean others. */
export const onSheet =
  <T>(follow: (value: T, movement: Movement) => T) =>
  (value: T, movement: Movement, own: Sheet): T =>
    own === movement.sheet && own === movement.to ? follow(value, movement) : value

/** It lies over cells: it makes room where some come, and is closed where some go. Blocks take it along whole. */
export const overCells =
  <T>(shift: (value: T, shift: Shift) => T) =>
  (value: T, movement: Movement, own: Sheet): T =>
    own === movement.sheet && movement instanceof Shift ? shift(value, movement) : value

/** It is kept by whole rows and columns, or stands in cells: it goes along with a block of cells that is moved. */
export const withLines = <T>(shift: (value: T, shift: Shift) => T): ((value: T, movement: Movement, own: Sheet) => T) =>
  overCells((value, move) => (move.isOfLines ? shift(value, move) : value))
