// Sums of long stretches of one list, each from its own beginning, without going through every number again.
//
// Every addition rounds to the last digit that the sum has room for, so that a sum depends on where it began.
// But that digit is the same from one power of two to the next: as long as a sum stays between them, a number
// adds the same rounded amount whatever the sum is, and these amounts have no more digits to lose. They are
// added up beforehand, block by block, for sums of each size; only where a sum grows or shrinks to another size
// is it followed number by number.

/** Numbers of the smallest blocks, and how many blocks the next larger kind holds. */
const SMALLEST = 64
const TIMES = 8

/** What the numbers of a block add to a sum: all of them, and the least and most on the way. */
interface Added {
  all: number
  least: number
  most: number
}

/** How far a stretch has been added up. */
interface Progress {
  sum: number
  at: number
}

/** Below this, the last digit of a sum may be too small for a number. */
const TINY = 2 ** -900

/** What the blocks of a list add to sums of one size. */
class BlocksForSize {
  private readonly list: readonly number[]
  /** Sums from this power of two up to its double, or the same below zero. */
  private readonly power: number
  /** By kind, the smallest first. Null where the sum must be followed number by number. */
  private readonly blocks: (Added | null | undefined)[][] = []

  constructor(list: readonly number[], power: number) {
    this.list = list
    this.power = power
  }

  /** Adds the largest block that begins at a place, ends in time and has the sum keep its size; false without any. */
  take(state: Progress, to: number): boolean {
    const { sum, at } = state
    let kind = 0
    let size = SMALLEST
    if (at % size !== 0 || at + size > to) return false
    while (at % (size * TIMES) === 0 && at + size * TIMES <= to) {
      size *= TIMES
      kind++
    }
    for (; kind >= 0; kind--, size /= TIMES) {
      const added = this.at(kind, at / size)
      if (!added || !this.keepsSize(sum, added)) continue
      state.sum = sum + added.all
      state.at = at + size
      return true
    }
    return false
  }
  private keepsSize(sum: number, { least, most }: Added): boolean {
    const { power } = this
    return sum > 0 ? sum + least > power && sum + most < 2 * power : sum + most < -power && sum + least > -2 * power
  }

  private at(kind: number, index: number): Added | null {
    const blocks = (this.blocks[kind] ??= [])
    const known = blocks[index]
    if (known !== undefined) return known
    return (blocks[index] = kind === 0 ? this.ofNumbers(index * SMALLEST) : this.ofBlocks(kind - 1, index * TIMES))
  }

  private ofNumbers(from: number): Added | null {
    const { list, power } = this
    const half = power * 2 ** -53
    const rounding = 1.5 * power
    const added = { all: 0, least: Number.POSITIVE_INFINITY, most: Number.NEGATIVE_INFINITY }
    for (let i = from; i < from + SMALLEST; i++) {
      const n = list[i]!
      const rounded = n + rounding - rounding
      // Half a digit is rounded up or down, as the sum before it has it.
      if (Math.abs(n) >= power / 2 || Math.abs(n - rounded) === half) return null
      if (!include(added, added.all + rounded, added.all + rounded, added.all + rounded, power)) return null
    }
    return added
  }

  private ofBlocks(kind: number, first: number): Added | null {
    const added = { all: 0, least: Number.POSITIVE_INFINITY, most: Number.NEGATIVE_INFINITY }
    for (let i = first; i < first + TIMES; i++) {
      const block = this.at(kind, i)
      if (!block) return null
      const { all } = added
      if (!include(added, all + block.all, all + block.least, all + block.most, this.power)) return null
    }
    return added
  }
}

/** Goes on with what a block adds; false when no sum keeps its size over so much. */
function include(added: Added, all: number, least: number, most: number, power: number): boolean {
  added.all = all
  added.least = Math.min(added.least, least)
  added.most = Math.max(added.most, most)
  return added.least > -power && added.most < power
}

/** The power of two at or below the size of a number. */
function powerOf(n: number): number {
  const size = Math.abs(n)
  const power = 2 ** Math.floor(Math.log2(size))
  return power > size ? power / 2 : 2 * power <= size ? 2 * power : power
}

/** Adds up stretches of a list; results are those of adding one number after the other. */
export class RoundedSums {
  private readonly list: readonly number[]
  private readonly sizes = new Map<number, BlocksForSize>()
  /** How often the last sum had to be followed number by number, for a few of them. */
  detours = 0

  constructor(list: readonly number[]) {
    this.list = list
  }

  /** The sum of list[from] up to list[to], that one left out. */
  sum(from: number, to: number): number {
    const { list } = this
    const state = { sum: 0, at: from }
    this.detours = 0
    while (state.at < to) {
      const next = Math.min(to, state.at - (state.at % SMALLEST) + SMALLEST)
      while (state.at < next) state.sum += list[state.at++]!
      this.detours++
      const blocks = this.blocksFor(powerOf(state.sum))
      while (blocks?.take(state, to));
    }
    return state.sum
  }

  private blocksFor(power: number): BlocksForSize | null {
    if (!(power > TINY && power < Number.POSITIVE_INFINITY)) return null
    let blocks = this.sizes.get(power)
    if (!blocks) this.sizes.set(power, (blocks = new BlocksForSize(this.list, power)))
    return blocks
  }
}
