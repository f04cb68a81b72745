// Searches that halve what is left at every step.

/** The first whole number from `start` on that passes a test, given that all behind it do, too; `end` without any. */
export function firstPassing(start: number, end: number, test: (n: number) => boolean): number {
  let low = start
  let high = end
  while (low < high) {
    const middle = low + Math.floor((high - low) / 2)
    if (test(middle)) high = middle
    else low = middle + 1
  }
  return low
}

/** How many entries of a list pass a test that none behind them passes. */
export const countPassing = <T>(list: ArrayLike<T>, test: (entry: T) => boolean): number =>
  firstPassing(0, list.length, i => !test(list[i]!))
