// Timing shared by the benchmarks: the middle of three runs, and one line per question with the
// ratio it asks for.

/** Milliseconds that the middle of three runs takes; `prepare` runs before each and is not counted. */
export function time<T>(run: (prepared: T) => void, prepare: () => T = () => undefined as T): number {
  const times: number[] = []
  for (let i = 0; i < 3; i++) {
    const prepared = prepare()
    globalThis.gc?.()
    const start = performance.now()
    run(prepared)
    times.push(performance.now() - start)
  }
  return times.sort((a, b) => a - b)[1]!
}

/** Milliseconds that the quickest of seven runs takes: what else the machine does only ever adds to it. */
export function best(run: () => void): number {
  let least = Number.POSITIVE_INFINITY
  for (let i = 0; i < 7; i++) {
    const start = performance.now()
    run()
    least = Math.min(least, performance.now() - start)
  }
  return least
}

/**
 * Whether work grows evenly with its size. Thirty-two times the work then takes some 32 times as long, also on a busy
 * computer; work that grows with the square of its size takes a thousand times as long.
 */
export const growsEvenly = (run: (size: number) => void, size: number): boolean =>
  best(() => run(size)) / best(() => run(size / 32)) < 250

/** Prints a measured ratio beside the most it may be; a worse one makes the benchmark fail. */
export function expect(what: string, ratio: number, most: number, unit = '×'): void {
  const good = ratio <= most
  console.log(`${good ? 'ok  ' : 'SLOW'} ${what}: ${ratio.toFixed(2)}${unit} (at most ${most}${unit})`)
  if (!good) process.exitCode = 1
}

/** Bytes of memory that building something keeps in use. */
export function memory<T>(build: () => T): { bytes: number; built: T } {
  globalThis.gc?.()
  const before = process.memoryUsage().heapUsed
  const built = build()
  globalThis.gc?.()
  return { bytes: process.memoryUsage().heapUsed - before, built }
}
