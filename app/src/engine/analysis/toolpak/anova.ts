// The three analyses of variance. Each ends with the same table: where the variation comes from, and whether that
// can be chance.
import { ERR } from '../../core/index.ts'
import { fInvRT, fRight } from '../../functions/dist/index.ts'
import { type DataShape, groupsOf, type InputData, labelText, numberOf } from './inputs.ts'
import {
  alphaOk,
  distances,
  div,
  ifNumber,
  largest,
  mean,
  num,
  settled,
  squaredDeviations,
  sum,
  varS,
} from './measures.ts'
import { bad, Out } from './out.ts'

interface Variation {
  /** Sum of squares. */
  ss: number
  df: number
}
interface Source extends Variation {
  name: string
}

/** Writes the table from row r on. The last source is the error that the others are compared with. */
function anovaTable(out: Out, r: number, sources: readonly Source[], all: Variation, alpha: number): void {
  const error = sources.at(-1)!
  out.set(r, 0, 'ANOVA')
  out.row(r + 1, 0, ['Source of Variation', 'SS', 'df', 'MS', 'F', 'P-value', 'F crit'])
  sources.forEach((source, i) => {
    const { name, ss, df } = source
    const ms = div(ss, df)
    out.row(r + 2 + i, 0, [name, num(ss), df, ms])
    if (source === error) return
    const canTest = df >= 1 && error.df >= 1
    const f = canTest ? ifNumber(ms, x => div(x, error.ss / error.df)) : ERR.DIV0
    const p = ifNumber(f, x => fRight(x, df, error.df))
    out.row(r + 2 + i, 4, [f, p, canTest ? num(fInvRT(alpha, df, error.df)) : ERR.NUM])
  })
  const last = r + 3 + sources.length
  out.row(last, 0, ['Total', num(all.ss), all.df])
  out.table(r + 1, 0, last, 6)
}

/** Squared distances of the means of groups from that of all, each counted as often as its group has numbers. */
function between(groups: readonly (readonly number[])[]): number {
  const apart = distances(groups)
  const middle = mean(apart.flat())
  return sum(apart.map(group => group.length * (mean(group) - middle) ** 2))
}

/** Squared distances of cells from what their row and column would make of them. */
function interaction(cells: readonly (readonly number[])[]): number {
  const rows = distances(cells)
  const rowMeans = rows.map(mean)
  const columnMeans = rows[0]!.map((_, j) => mean(rows.map(row => row[j]!)))
  const middle = mean(rows.flat())
  return sum(rows.flatMap((row, i) => row.map((x, j) => (x - rowMeans[i]! - columnMeans[j]! + middle) ** 2)))
}

export function anovaSingle(data: InputData, options: DataShape & { alpha?: number }): Out {
  const { alpha = 0.05 } = options
  alphaOk(alpha)
  const groups = groupsOf(data, options)
  const k = groups.length
  if (k < 2) bad('Anova needs at least two groups (columns or rows).')
  if (groups.some(group => group.values.length === 0)) bad('Each group needs at least one number.')
  const lists = groups.map(group => group.values)
  const all = lists.flat()

  const out = new Out()
  out.set(0, 0, 'Anova: Single Factor')
  out.set(2, 0, 'SUMMARY')
  out.row(3, 0, ['Groups', 'Count', 'Sum', 'Average', 'Variance'])
  groups.forEach(({ label, values }, i) => {
    out.row(4 + i, 0, [label, values.length, num(sum(values)), num(mean(values)), varS(values)])
  })
  out.table(3, 0, 3 + k, 4)

  const ssBetween = settled(between(lists), all.length, largest(all))
  const ssWithin = sum(lists.map(squaredDeviations))
  const sources = [
    { name: 'Between Groups', ss: ssBetween, df: k - 1 },
    { name: 'Within Groups', ss: ssWithin, df: all.length - k },
  ]
  anovaTable(out, k + 6, sources, { ss: ssBetween + ssWithin, df: all.length - 1 }, alpha)
  return out
}

export function anovaTwoRep(data: InputData, options: { perSample: number; alpha?: number }): Out {
  const { alpha = 0.05 } = options
  alphaOk(alpha)
  const per = Math.trunc(options.perSample)
  if (!(per >= 1)) bad('Rows per sample must be a whole number of 1 or more.')
  const width = data[0]?.length ?? 0
  if (data.length < 2 || width < 2) {
    bad('The input range needs labels in its first row and first column, with the data below and to the right.')
  }
  const a = (data.length - 1) / per
  const b = width - 1
  if (!Number.isInteger(a)) bad('Each sample must have the same number of rows (Rows per sample).')
  if (per === 1) {
    bad(
      'Rows per sample must be at least 2 to measure the interaction (use Anova: Two-Factor Without Replication for one row per sample).',
    )
  }
  const samples = Array.from({ length: a }, (_, i) => i)
  const columns = Array.from({ length: b }, (_, j) => j)
  /** The numbers of each sample in each column. */
  const cells = samples.map(i =>
    columns.map(j => Array.from({ length: per }, (_, k) => numberOf(data[1 + i * per + k]![j + 1]))),
  )
  const ofSample = cells.map(row => row.flat())
  const ofColumn = columns.map(j => cells.flatMap(row => row[j]!))
  const all = ofSample.flat()

  const out = new Out()
  const summary = (r: number, lists: readonly (readonly number[])[]): void => {
    out.row(r, 0, ['Count', ...lists.map(list => list.length)])
    out.row(r + 1, 0, ['Sum', ...lists.map(list => num(sum(list)))])
    out.row(r + 2, 0, ['Average', ...lists.map(list => num(mean(list)))])
    out.row(r + 3, 0, ['Variance', ...lists.map(varS)])
  }
  out.set(0, 0, 'Anova: Two-Factor With Replication')
  out.row(2, 0, ['SUMMARY', ...columns.map(j => labelText(data[0]![j + 1], `Column ${j + 1}`)), 'Total'])
  for (const i of samples) {
    out.set(3 + 6 * i, 0, labelText(data[1 + i * per]![0], `Sample ${i + 1}`))
    summary(4 + 6 * i, [...cells[i]!, ofSample[i]!])
  }
  out.set(3 + 6 * a, 0, 'Total')
  summary(4 + 6 * a, ofColumn)
  out.table(2, 0, 7 + 6 * a, b + 1)

  const cellMeans = distances(cells.flat()).map(mean)
  const table = samples.map(i => cellMeans.slice(i * b, (i + 1) * b))
  const settle = (squares: number) => settled(squares, all.length, largest(all))
  const sources = [
    { name: 'Sample', ss: settle(between(ofSample)), df: a - 1 },
    { name: 'Columns', ss: settle(between(ofColumn)), df: b - 1 },
    { name: 'Interaction', ss: settle(per * interaction(table)), df: (a - 1) * (b - 1) },
    { name: 'Within', ss: sum(cells.flat().map(squaredDeviations)), df: a * b * (per - 1) },
  ]
  anovaTable(out, 6 * a + 10, sources, { ss: squaredDeviations(all), df: all.length - 1 }, alpha)
  return out
}

export function anovaTwoNoRep(data: InputData, options: { labels?: boolean; alpha?: number }): Out {
  const { alpha = 0.05, labels } = options
  alphaOk(alpha)
  const from = labels ? 1 : 0
  const a = data.length - from
  const b = (data[0]?.length ?? 0) - from
  if (a < 2 || b < 2) bad('The input range needs at least two rows and two columns of data.')
  const rows = data.slice(from).map(row => Array.from({ length: b }, (_, j) => numberOf(row[j + from])))
  const columns = Array.from({ length: b }, (_, j) => rows.map(row => row[j]!))
  const all = rows.flat()

  const out = new Out()
  const summary = (r: number, label: string, list: readonly number[]): void =>
    out.row(r, 0, [label, list.length, num(sum(list)), num(mean(list)), varS(list)])
  out.set(0, 0, 'Anova: Two-Factor Without Replication')
  out.row(2, 0, ['SUMMARY', 'Count', 'Sum', 'Average', 'Variance'])
  rows.forEach((row, i) => {
    summary(3 + i, labelText(labels ? data[i + 1]![0] : null, `Row ${i + 1}`), row)
  })
  columns.forEach((column, j) => {
    summary(4 + a + j, labelText(labels ? data[0]![j + 1] : null, `Column ${j + 1}`), column)
  })
  out.table(2, 0, 3 + a + b, 4)

  const settle = (squares: number) => settled(squares, all.length, largest(all))
  const sources = [
    { name: 'Rows', ss: settle(between(rows)), df: a - 1 },
    { name: 'Columns', ss: settle(between(columns)), df: b - 1 },
    {
      name: 'Error',
      ss: settle(interaction(rows)),
      df: (a - 1) * (b - 1),
    },
  ]
  anovaTable(out, a + b + 6, sources, { ss: squaredDeviations(all), df: all.length - 1 }, alpha)
  return out
}
