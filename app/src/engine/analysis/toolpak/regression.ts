// Linear regression of one variable on up to 16 others, with the tables that tell how well it fits.
import { ERR } from '../../core/index.ts'
import { fRight, tRight } from '../../functions/dist/index.ts'
import { leastSquares } from '../../functions/stats/least-squares/fit.ts'
import { type DataShape, type InputData, labelText, lineOf, numberOf } from './inputs.ts'
import { checkConfidence, div, ifNumber, largest, num, pctLabel, settled, tCrit2 } from './measures.ts'
import { bad, CLOSING, HEADER, HEADER_LINE, Out } from './out.ts'

export interface RegressionOptions extends DataShape {
  constZero?: boolean
  /** Confidence level of the second pair of bounds, 0.95 for 95%. */
  conf?: number
  residuals?: boolean
  stdResiduals?: boolean
  residualPlots?: boolean
  lineFitPlots?: boolean
  normalPlot?: boolean
}

/** The results, and where their charts find their numbers. */
export class RegressionOut extends Out {
  /** Observations. */
  n = 0
  residualAt: { row: number; predCol: number; resCol: number } | null = null
  probabilityAt: { row: number; col: number } | null = null
}

const MOST_COLUMNS = 16

interface Variables {
  y: number[]
  columns: number[][]
  yLabel: string
  xLabels: string[]
}

function readVariables(yData: InputData, xData: InputData, labels: boolean): Variables {
  const from = labels ? 1 : 0
  const line = lineOf(yData, 'Input Y Range must be a single column.')
  const yValues = line.slice(from)
  const rows = xData.slice(from)
  if (rows.length !== yValues.length) bad('Input Y Range and Input X Range must have the same number of rows.')
  const k = xData[0]?.length ?? 0
  if (k > MOST_COLUMNS) bad('Input X Range can have at most 16 columns.')
  const y: number[] = []
  const columns = Array.from({ length: k }, (): number[] => [])
  rows.forEach((row, i) => {
    y.push(numberOf(yValues[i], 'Input Y Range contains non-numeric data.'))
    for (let j = 0; j < k; j++) columns[j]!.push(numberOf(row[j], 'Input X Range contains non-numeric data.'))
  })
  return {
    y,
    columns,
    yLabel: labels ? labelText(line[0], 'Y') : 'Y',
    xLabels: columns.map((_, j) => labelText(labels ? xData[0]![j] : null, `X Variable ${j + 1}`)),
  }
}

export function regression(yData: InputData, xData: InputData, options: RegressionOptions): RegressionOut {
  const { labels = false, constZero = false, conf = 0.95 } = options
  checkConfidence(conf)
  const { y, columns, yLabel, xLabels } = readVariables(yData, xData, labels)
  const n = y.length
  const k = columns.length
  const df = n - k - (constZero ? 0 : 1)
  if (df <= 0) bad('Regression needs more rows of data than X columns (plus one for the intercept).')
  const fit = leastSquares(y, columns, !constZero)
  if (!fit) {
    bad(
      "The regression can't be worked out: some of the X columns depend on each other (or one is constant). Remove one and try again.",
    )
  }

  const out = new RegressionOut()
  out.n = n
  const sse = settled(fit.left, n, largest(y))
  const allDf = constZero ? n : n - 1
  const variance = sse / df
  const ssr = sse === 0 ? fit.total : fit.explained
  const rSquare = div(ssr, ssr + sse)
  const f = div(ssr / k, variance)
  out.set(0, 0, 'SUMMARY OUTPUT')
  out.set(2, 0, 'Regression Statistics')
  out.style(2, 0, HEADER)
  out.style(2, 1, HEADER_LINE)
  out.row(3, 0, ['Multiple R', ifNumber(rSquare, Math.sqrt)])
  out.row(4, 0, ['R Square', rSquare])
  out.row(5, 0, ['Adjusted R Square', ifNumber(rSquare, () => num(1 - (sse / (ssr + sse)) * (allDf / df)))])
  out.row(6, 0, ['Standard Error', num(Math.sqrt(variance))])
  out.row(7, 0, ['Observations', n])
  out.style(7, 0, CLOSING)
  out.style(7, 1, CLOSING)

  out.set(9, 0, 'ANOVA')
  out.row(10, 1, ['df', 'SS', 'MS', 'F', 'Significance F'])
  out.row(11, 0, ['Regression', k, num(ssr), num(ssr / k), f, ifNumber(f, x => fRight(x, k, df))])
  out.row(12, 0, ['Residual', df, num(sse), num(variance)])
  out.row(13, 0, ['Total', allDf, num(ssr + sse)])
  out.table(10, 0, 13, 5)

  const level = pctLabel(conf)
  const bounds = ['Lower 95%', 'Upper 95%', `Lower ${level}`, `Upper ${level}`]
  out.row(15, 1, ['Coefficients', 'Standard Error', 't Stat', 'P-value', ...bounds])
  if (constZero) out.row(16, 0, ['Intercept', 0, ...Array.from({ length: 7 }, () => ERR.NA)])
  const names = constZero ? xLabels : ['Intercept', ...xLabels]
  const usual = tCrit2(0.05, df)
  const wanted = tCrit2(1 - conf, df)
  names.forEach((name, j) => {
    const beta = fit.beta[j]!
    const error = Math.sqrt(fit.variances[j]! * variance)
    const t = div(beta, error)
    const p = ifNumber(t, x => 2 * tRight(Math.abs(x), df))
    const ranges = [usual, wanted].flatMap(width => [num(beta - width * error), num(beta + width * error)])
    out.row((constZero ? 17 : 16) + j, 0, [name, num(beta), num(error), t, p, ...ranges])
  })
  out.table(15, 0, 16 + k, 8)

  const row = 20 + k
  const { stdResiduals = false, residualPlots, lineFitPlots, normalPlot } = options
  const hasResiduals = options.residuals || stdResiduals || residualPlots || lineFitPlots
  if (hasResiduals) {
    const residuals = sse === 0 ? y.map(() => 0) : fit.residuals
    writeResiduals(out, row, { y, yLabel, residuals, spread: stdResiduals ? Math.sqrt(sse / (n - 1)) : null })
  }
  if (normalPlot) writeProbabilities(out, row, hasResiduals ? (stdResiduals ? 5 : 4) : 0, y, yLabel)
  out.charts.push(...plotsFor(options, xLabels, yLabel))
  return out
}

interface Residuals {
  y: readonly number[]
  yLabel: string
  residuals: ArrayLike<number>
  /** What standard residuals are measured in; null without them. */
  spread: number | null
}

/** Writes what the regression predicts for each row, and by how much it misses. */
function writeResiduals(out: RegressionOut, row: number, { y, yLabel, residuals, spread }: Residuals): void {
  out.set(row, 0, 'RESIDUAL OUTPUT')
  out.row(row + 2, 0, ['Observation', `Predicted ${yLabel}`, 'Residuals'])
  if (spread !== null) out.set(row + 2, 3, 'Standard Residuals')
  y.forEach((value, i) => {
    const residual = residuals[i]!
    out.row(row + 3 + i, 0, [i + 1, value - residual, residual])
    if (spread !== null) out.set(row + 3 + i, 3, div(residual, spread))
  })
  out.table(row + 2, 0, row + 2 + y.length, spread === null ? 2 : 3)
  out.residualAt = { row: row + 3, predCol: 1, resCol: 2 }
}

/** Writes the values in order, each with its percentile. */
function writeProbabilities(out: RegressionOut, row: number, col: number, y: readonly number[], yLabel: string): void {
  const n = y.length
  out.set(row, col, 'PROBABILITY OUTPUT')
  out.row(row + 2, col, ['Percentile', yLabel])
  Float64Array.from(y)
    .sort()
    .forEach((value, i) => {
      out.row(row + 3 + i, col, [(100 * (i + 0.5)) / n, value])
    })
  out.table(row + 2, col, row + 2 + n, col + 1)
  out.probabilityAt = { row: row + 3, col }
}

/** The charts that are asked for: all of residuals, then all of fits. */
function plotsFor(
  { residualPlots, lineFitPlots, normalPlot }: RegressionOptions,
  xLabels: readonly string[],
  yLabel: string,
): RegressionOut['charts'] {
  const residuals = xLabels.map((xTitle, x) => ({
    kind: 'residualPlot' as const,
    x,
    title: `${xTitle} Residual Plot`,
    xTitle,
  }))
  const fits = xLabels.map((xTitle, x) => ({
    kind: 'lineFit' as const,
    x,
    title: `${xTitle} Line Fit  Plot`,
    xTitle,
    yTitle: yLabel,
  }))
  return [
    ...(residualPlots ? residuals : []),
    ...(lineFitPlots ? fits : []),
    ...(normalPlot ? [{ kind: 'normalPlot' as const, title: 'Normal Probability Plot', yTitle: yLabel }] : []),
  ]
}
