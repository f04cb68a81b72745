// The pages along one axis of a sheet that is shown as pages: those that are printed, and blank ones before and
// behind them, as far as the user scrolls. Pages far down are counted, not walked to.
import type { Span } from './layout.ts'

/** A page as seen along one axis. */
export interface PageLines extends Span {
  /** Size of its lines together. */
  used: number
  /** Size of the lines that it repeats from the titles. */
  titles: number
}

export interface StripPlan {
  /** Number of lines of the sheet. */
  count: number
  /** The printed lines, and the first one of each printed page. */
  printed: Span | null
  starts: readonly number[]
  /** Size that the lines of a page may have together. */
  room: number
  titles: Span | null
  titleSize: number
  sizeOf(i: number): number
  /** The first line from one on that shows. */
  next(i: number): number
  /** From this line on all have the same size. */
  evenFrom: number
}

export class PageStrip {
  private readonly plan: StripPlan
  private readonly starts: ReadonlySet<number>
  private readonly pages: PageLines[] = []

  constructor(plan: StripPlan) {
    this.plan = plan
    this.starts = new Set(plan.starts)
  }

  /** The page that a line is on. */
  pageOf(i: number): PageLines {
    const { pages, plan } = this
    let last = pages.at(-1) ?? this.add(0)
    while (last.last < i && last.last < plan.count - 1) {
      if (last.last + 1 >= plan.evenFrom && last.last >= (plan.printed?.last ?? 0)) return this.evenPage(last, i)
      last = this.add(last.last + 1)
    }
    let low = 0
    let high = pages.length - 1
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (pages[middle]!.first <= i) low = middle
      else high = middle - 1
    }
    return pages[low]!
  }

  /** A page among those whose lines all have one size. */
  private evenPage(before: PageLines, i: number): PageLines {
    const { count, room, sizeOf, titleSize, titles } = this.plan
    const start = before.last + 1
    const size = sizeOf(start)
    const repeated = titles && start > titles.last ? titleSize : 0
    const lines = Math.max(1, Math.floor((room - repeated) / size))
    const first = start + Math.floor((i - start) / lines) * lines
    const last = Math.min(count, first + lines) - 1
    return { first, last, used: (last - first + 1) * size, titles: repeated }
  }

  private add(from: number): PageLines {
    const { count, printed, room, titles, titleSize, sizeOf, next } = this.plan
    const first = Math.min(next(from), count - 1)
    const before = this.pages.at(-1)
    if (before) before.last = first - 1
    const repeated = titles && first > titles.last ? titleSize : 0
    let used = 0
    let i = first
    for (; i < count; i = next(i + 1)) {
      const isStart = i > first && this.starts.has(i)
      // Inside the printed area only its own breaks count.
      const isPrinted = printed !== null && i > printed.first && i <= printed.last
      const size = sizeOf(i)
      if (isStart || (i > first && !isPrinted && used + size > room - repeated + 0.01)) break
      used += size
    }
    const page = { first, last: Math.min(i, count) - 1, used, titles: repeated }
    this.pages.push(page)
    return page
  }
}
