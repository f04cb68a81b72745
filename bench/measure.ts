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

/** Milliseconds that this thread works itself: what else a busy computer does meanwhile doesn't count. */
export function worked(run: () => unknown): number {
  const start = process.threadCpuUsage()
  run()
  const { user, system } = process.threadCpuUsage(start)
  return (user + system) / 1000
}

/** Milliseconds of work that tell enough. */
const ENOUGH = 50
/** Work that grows with the square of its size takes this many times as long whole as in this many parts. */
const PARTS = 32

/** Whether work grows evenly with its size: the whole takes about as long then as many small parts of it together. */
export function growsEvenly(run: (size: number) => void, size: number): boolean {
  let [whole, parts] = [0, 0]
  while (whole < ENOUGH || parts < ENOUGH) {
    whole += worked(() => run(size))
    parts += worked(() => {
      for (let i = 0; i < PARTS; i++) run(size / PARTS)
    })
  }
  return whole / parts < PARTS / 4
}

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
