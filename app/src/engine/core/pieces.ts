// A list that grows in pieces. One long array is copied each time it has no more room, which for a
// million entries takes longer than what is done with them.

const SHIFT = 12
const PIECE = 1 << SHIFT

export class Pieces<T> {
  private readonly pieces: T[][] = []
  private last: T[] = []
  length = 0

  push(item: T): void {
    if ((this.length & (PIECE - 1)) === 0) {
      // The last piece of a list that was emptied is there already.
      const next = this.pieces[this.length >> SHIFT]
      this.last = next ?? []
      if (!next) this.pieces.push(this.last)
    }
    this.last[this.length++ & (PIECE - 1)] = item
  }
  at(i: number): T {
    return this.pieces[i >> SHIFT]![i & (PIECE - 1)] as T
  }
  put(i: number, item: T): void {
    this.pieces[i >> SHIFT]![i & (PIECE - 1)] = item
  }
  /** Takes all out; the memory is kept for what comes next. */
  empty(): void {
    this.length = 0
  }
  toArray(): T[] {
    if (this.length <= PIECE) return (this.pieces[0] ?? []).slice(0, this.length)
    const items = new Array<T>(this.length)
    for (let i = 0; i < items.length; i++) items[i] = this.at(i)
    return items
  }
  *[Symbol.iterator](): Generator<T, undefined> {
    for (let i = 0; i < this.length; i++) yield this.at(i)
    return undefined
  }
}
