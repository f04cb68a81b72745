// The axes of charts: their scales, and what of them shows.
import type { Chart, ChartAxis } from '../../../drawing/records.ts'
import type { Fields } from '../records.ts'

type Changing<T> = { -readonly [K in keyof T]: T[K] }

const NAMES = ['category', 'value'] as const

/** The axes as far as they are read. */
export class AxesReader {
  readonly found: { category?: Changing<ChartAxis>; value?: Changing<ChartAxis>; second?: Changing<ChartAxis> } = {}
  /** Whether the axes that follow are those at the other side; null where the file doesn't say. */
  isSecond: boolean | null = null
  /** Whether the axis that is read now has numbers, not names. */
  hasNumbers = false
  private name: keyof AxesReader['found'] | null = null

  begin(kind: number): void {
    const name = NAMES[kind] ?? null
    this.name = this.isSecond ? (name === 'value' ? 'second' : null) : name
    this.hasNumbers = false
  }

  /** The axis that is read now; null for one that charts here don't have. */
  get own(): Changing<ChartAxis> | null {
    return this.name && (this.found[this.name] ??= {})
  }

  /** Whether lines may cross the plot at it. */
  get mayHaveLines(): boolean {
    return this.hasNumbers && this.name !== 'second'
  }
}

/** What is fixed about the numbers of an axis. */
function readScale(fields: Fields, own: Changing<ChartAxis>): void {
  const [min, max, step] = [fields.f64(), fields.f64(), fields.f64()]
  const flags = fields.skip(16).u16()
  const isLog = (flags & 0x20) !== 0
  // The ends of a logarithmic scale are powers of ten.
  const end = (value: number): number => (isLog ? 10 ** value : value)
  if (!(flags & 1) && Number.isFinite(min)) own.min = end(min)
  if (!(flags & 2) && Number.isFinite(max)) own.max = end(max)
  if (!(flags & 4) && !isLog && step > 0) own.step = step
  if (isLog) own.logBase = 10
  if (flags & 0x40) own.reversed = true
}

const NO_LABELS = 0
const MAIN_LINES = 1

export const AXIS_RECORDS: ReadonlyMap<number, (fields: Fields, axes: AxesReader) => unknown> = new Map([
  [0x1041, (fields: Fields, axes: AxesReader) => (axes.isSecond = fields.u16() === 1)],
  [0x101d, (fields: Fields, axes: AxesReader) => axes.begin(fields.u16())],
  [
    0x101f,
    (fields: Fields, axes: AxesReader) => {
      axes.hasNumbers = true
      if (axes.own) readScale(fields, axes.own)
    },
  ],
  [
    0x1020,
    (fields: Fields, { own }: AxesReader) => {
      if (own && fields.skip(6).u16() & 4) own.reversed = true
    },
  ],
  [
    0x101e,
    (fields: Fields, { own, mayHaveLines }: AxesReader) => {
      if (own && fields.skip(2).u8() === NO_LABELS) own.hidden = true
      // Lines are told of behind this.
      if (own && mayHaveLines) own.lines = false
    },
  ],
  [
    0x1021,
    (fields: Fields, { own }: AxesReader) => {
      if (own && fields.u16() === MAIN_LINES) delete own.lines
    },
  ],
])

/** `isBar` says that the categories stand one above the other. */
export function axesOf({ found }: AxesReader, isBar: boolean): Pick<Chart, 'axes'> {
  // Bars stand from the bottom up in these files, and from the top down here.
  const { reversed = false, ...category } = found.category ?? {}
  const all = { ...found, category: { ...category, ...(reversed !== isBar && { reversed: true }) } }
  const own = Object.entries(all).filter(([, axis]) => Object.keys(axis).length > 0)
  return own.length > 0 ? { axes: Object.fromEntries(own) } : {}
}
