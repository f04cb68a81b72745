// Rows or columns that were inserted or deleted, at one place or at many, and where the others are since. Cells that
// are inserted or deleted are such an edit, too, of some columns or rows only.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'

export type Axis = 'row' | 'col'

/** `count` rows or columns inserted before index `at`, or -count of them deleted from there on. */
export interface EditedPlace {
  at: number
  count: number
}

/** Insertions or deletions along one axis. All places are told as they were before any of them changed. */
export class LineEdit {
  readonly axis: Axis
  /** In ascending order; deleted ones do not touch. */
  readonly places: readonly EditedPlace[]
  /** The first and last column whose rows are edited, or row whose columns are; null for all. */
  readonly across: readonly [first: number, last: number] | null
  private readonly size: number
  /** Nothing before it moves. */
  private readonly first: number
  /** How far what lies behind each place has moved. */
  private readonly moves: number[] = []

  constructor(
    axis: Axis,
    places: readonly EditedPlace[],
    across: readonly [first: number, last: number] | null = null,
  ) {
    this.axis = axis
    this.across = across
    this.places = places
    this.first = places[0]?.at ?? Number.POSITIVE_INFINITY
    this.size = axis === 'row' ? MAX_ROWS : MAX_COLS
    let move = 0
    for (const { count } of places) {
      move += count
      this.moves.push(move)
    }
  }

  /** Whether something between two columns (rows, when columns are edited) moves: it lies within those edited. */
  concerns(a: number, b: number): boolean {
    return !this.across || (Math.min(a, b) >= this.across[0] && Math.max(a, b) <= this.across[1])
  }

  /** The last place at or before an index; -1 when there is none. */
  private placeOf(i: number): number {
    // Asked of every cell and reference: a search of its own is quicker than one that calls a test.
    const { places } = this
    if (places.length === 1) return i < this.first ? -1 : 0
    let low = 0
    let high = places.length
    while (low < high) {
      const middle = (low + high) >>> 1
      if (places[middle]!.at <= i) low = middle + 1
      else high = middle
    }
    return low - 1
  }
  private moved(i: number): number {
    return i + (this.moves[this.placeOf(i)] ?? 0)
  }

  /** The first index from i on that was not deleted. */
  nextKept(i: number): number {
    const place = this.places[this.placeOf(i)]
    return place ? Math.max(i, place.at - place.count) : i
  }
  /** Where an index is now; null when it was deleted or pushed off the sheet. */
  index = (i: number): number | null => {
    if (i < this.first) return i
    const at = this.placeOf(i)
    const place = this.places[at]
    if (place && i < place.at - place.count) return null
    const now = i + (this.moves[at] ?? 0)
    return now < this.size ? now : null
  }
  /** First and last index of a span; null when nothing of it is left. */
  span(first: number, last: number): [number, number] | null {
    const from = this.moved(this.nextKept(first))
    const place = this.places[this.placeOf(last)]
    const to = this.moved(place && last < place.at - place.count ? place.at - 1 : last)
    return from <= to && from < this.size ? [from, Math.min(to, this.size - 1)] : null
  }
}
