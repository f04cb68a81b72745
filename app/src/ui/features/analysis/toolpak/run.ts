// Runs a statistical tool on what its dialog says, and puts the results where the user wants them.
import * as engine from '../../../../engine/analysis/toolpak/index.ts'
import { addr, type RangeRef } from '../../../../engine/core/index.ts'
import { overlaps } from '../../../../engine/core/rects.ts'
import { messageOf } from '../../../../engine/core/texts.ts'
import { isFilled, showsData } from '../../../../engine/edit/room.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import { validSheetName } from '../../../../engine/workbook/sheets.ts'
import { Workbook } from '../../../../engine/workbook/workbook.ts'
import type { App } from '../../../app.ts'
import { toast } from '../../../widgets/index.ts'
import { SHEETS } from '../../../window/undo/index.ts'
import { refText } from '../reference-boxes.ts'
import { DISTRIBUTIONS, PARAMETERS } from './forms.ts'
import { FieldError, FieldReader, type ToolFields } from './readers.ts'
import { openInNewWindow } from './stash.ts'

type Tool = engine.Tool
interface Results {
  out: engine.Out
  sources?: engine.Sources
}
type Run = (read: FieldReader) => Results | engine.Out

const BY_COLUMNS = 'row'
const BY_ROWS = 'column'

/** A range with its labels, and how it shows dates. */
function dataOf(range: RangeRef, labels: engine.LabelPlace): { data: engine.InputData; formatAt: FormatAt } {
  return { data: engine.readRange(range, labels), formatAt: engine.formatsOf(range) }
}
type FormatAt = ReturnType<typeof engine.formatsOf>

/** Tools over groups that are columns or rows. */
const grouped =
  <O extends object>(
    tool: (data: engine.InputData, options: O & { byRows: boolean; labels: boolean; formatAt: FormatAt }) => engine.Out,
    options: (read: FieldReader) => O,
  ): Run =>
  read => {
    const range = read.range('input', 'input range')
    const byRows = read.text('by') === 'rows'
    const labels = read.isOn('labels')
    const own = options(read)
    const { data, formatAt } = dataOf(range, labels ? (byRows ? BY_ROWS : BY_COLUMNS) : null)
    return tool(data, { ...own, byRows, labels, formatAt })
  }

/** The label of a single row or column is its first cell. */
const lineLabels = (range: RangeRef, labels: boolean): engine.LabelPlace =>
  labels ? (range.r1 === range.r2 ? BY_ROWS : BY_COLUMNS) : null

/** Tests of two variables. */
const ofTwo =
  <O extends object>(
    tool: (data1: engine.InputData, data2: engine.InputData, options: O & { labels: boolean }) => engine.Out,
    options: (read: FieldReader) => O,
  ): Run =>
  read => {
    const ranges = [read.range('v1', 'Variable 1 range'), read.range('v2', 'Variable 2 range')] as const
    const labels = read.isOn('labels')
    const own = options(read)
    const [first, second] = ranges.map(range => engine.readRange(range, lineLabels(range, labels)))
    return tool(first!, second!, { ...own, labels })
  }

const alpha = (read: FieldReader): { alpha: number } => ({ alpha: read.number('alpha', 'alpha', 0.05) })
const meansOptions = (read: FieldReader): { hyp: number; alpha: number } => ({
  hyp: read.number('hyp', 'the hypothesized mean difference', 0),
  ...alpha(read),
})
const confidence = (read: FieldReader): number | undefined => {
  const percent = read.option('confOn', 'conf', 'the confidence level')
  return percent === undefined ? undefined : percent / 100
}

/** Moving Average and Exponential Smoothing: formulas beside the data. */
const smoothed =
  (title: Tool, tool: (read: FieldReader) => (values: number[], options: SmoothingOptions) => engine.Out): Run =>
  read => {
    const input = read.range('input', 'input range')
    const { sheet, r1, c1, r2, c2 } = input
    if (r1 < r2 && c1 < c2) throw new FieldError('input', engine.NOT_ONE_LINE)
    const target = read.range('outRange', 'output range')
    if (target.sheet !== sheet) {
      throw new FieldError('outRange', 'The output range must be on the same sheet as the input range.')
    }
    const across = r1 === r2 && c1 < c2
    const skip = read.isOn('labels') ? 1 : 0
    const values = engine
      .readRange(input, null)
      .flat()
      .slice(skip)
      .map(value => (typeof value === 'number' ? value : engine.bad(engine.NOT_NUMBERS)))
    const cell = (r: number, c: number, i: number): string => (across ? addr(r, c + i) : addr(r + i, c))
    const ref = {
      a: (i: number) => cell(r1, c1, i + skip),
      f: (i: number) => cell(target.r1, target.c1, i),
    }
    const made = tool(read)(values, { ref, stdErr: read.isOn('stderr') })
    const format = engine.formatsOf(input)(across ? 0 : skip, across ? skip : 0)
    if (format) values.forEach((_, i) => void made.like(i, 0, format))
    const out = across ? engine.transposeOut(made) : made
    // Formulas can't read what they replace.
    if (overlaps(input, engine.areaOfOut(target.r1, target.c1, out))) engine.withoutFormulas(out)
    const series = { input, skip, across, n: values.length, title }
    return { out, ...(read.isOn('chart') && { sources: { series } }) }
  }
type SmoothingOptions = { ref: engine.SeriesCells; stdErr: boolean }

function readDiscrete(read: FieldReader): engine.InputData {
  const range = read.range('p.range', 'value and probability input range')
  if (range.c2 !== range.c1 + 1) {
    throw new FieldError(
      'p.range',
      'The Value and Probability Input Range needs two columns: the values, then their probabilities.',
    )
  }
  return engine.readRange(range, null).filter(row => !row.every(engine.blank))
}

const RUNS: { readonly [T in Tool]: Run } = {
  'Anova: Single Factor': grouped(engine.anovaSingle, alpha),
  'Anova: Two-Factor With Replication': read => {
    const range = read.range('input', 'input range')
    const perSample = read.number('per', 'the rows per sample')
    const own = alpha(read)
    return engine.anovaTwoRep(engine.readRange(range, 'both'), { perSample, ...own })
  },
  'Anova: Two-Factor Without Replication': read => {
    const range = read.range('input', 'input range')
    const own = alpha(read)
    const labels = read.isOn('labels')
    return engine.anovaTwoNoRep(engine.readRange(range, labels ? 'both' : null), { labels, ...own })
  },
  Correlation: grouped(engine.correlation, () => ({})),
  Covariance: grouped(engine.covariance, () => ({})),
  'Descriptive Statistics': grouped(engine.descriptive, read => {
    const conf = confidence(read)
    const kLargest = read.option('kl', 'klv', 'K')
    const kSmallest = read.option('ks', 'ksv', 'K')
    return {
      summary: read.isOn('summary'),
      ...(conf !== undefined && { conf }),
      ...(kLargest !== undefined && { kLargest }),
      ...(kSmallest !== undefined && { kSmallest }),
    }
  }),
  'Exponential Smoothing': smoothed('Exponential Smoothing', read => {
    const damping = read.number('damp', 'the damping factor', 0.3)
    return (values, options) => engine.expSmoothing(values, { ...options, damping })
  }),
  'F-Test Two-Sample for Variances': ofTwo(engine.fTest, alpha),
  'Fourier Analysis': read => {
    const range = read.range('input', 'input range')
    const labels = read.isOn('labels')
    const data = engine.readRange(range, lineLabels(range, labels))
    return engine.fourier(data, { labels, inverse: read.isOn('inverse') })
  },
  Histogram: read => {
    const range = read.range('input', 'input range')
    const bins = read.rangeIfAny('bins')
    const labels = read.isOn('labels')
    const { data, formatAt } = dataOf(range, lineLabels(range, labels))
    return engine.histogram(data, bins && engine.readRange(bins, lineLabels(bins, labels)), {
      ...{ labels, formatAt, pareto: read.isOn('pareto') },
      ...{ cumulative: read.isOn('cum'), chart: read.isOn('chart') },
    })
  },
  'Moving Average': smoothed('Moving Average', read => {
    const interval = read.number('interval', 'the interval', 3)
    return (values, options) => engine.movingAverage(values, { ...options, interval })
  }),
  'Random Number Generation': read => {
    const [dist] = DISTRIBUTIONS.find(([value]) => value === read.text('dist')) ?? DISTRIBUTIONS[0]!
    const parameters = dist === 'discrete' ? [] : PARAMETERS[dist]
    const p = Object.fromEntries(parameters.map(([key]) => [key, read.number(`p.${key}`, key)]))
    const discrete = dist === 'discrete' ? readDiscrete(read) : []
    const vars = read.number('vars', 'the number of variables', 1)
    const count = read.number('count', 'the number of random numbers')
    const seed = read.text('seed').trim() && { seed: read.number('seed', 'the random seed') }
    return engine.randomNumbers({ dist, p, discrete, vars, count, ...(seed || {}) })
  },
  'Rank and Percentile': grouped(engine.rankPercentile, () => ({})),
  Regression: read => {
    const y = read.range('y', 'Input Y Range')
    const x = read.range('x', 'Input X Range')
    const labels = read.isOn('labels')
    const conf = confidence(read)
    const out = engine.regression(
      engine.readRange(y, lineLabels(y, labels)),
      engine.readRange(x, labels ? BY_COLUMNS : null),
      {
        ...{ labels, constZero: read.isOn('zero'), ...(conf !== undefined && { conf }) },
        ...{ residuals: read.isOn('resid'), stdResiduals: read.isOn('stdres') },
        ...{ residualPlots: read.isOn('rplot'), lineFitPlots: read.isOn('lfplot'), normalPlot: read.isOn('nplot') },
      },
    )
    return { out, sources: { regression: { y, x, skip: labels ? 1 : 0 } } }
  },
  Sampling: read => {
    const range = read.range('input', 'input range')
    const isRandom = read.text('method') === 'random'
    const { data, formatAt } = dataOf(range, null)
    const labels = read.isOn('labels')
    return isRandom
      ? engine.sampling(data, {
          ...{ labels, formatAt, method: 'random' },
          count: read.number('samples', 'the number of samples'),
        })
      : engine.sampling(data, { labels, formatAt, method: 'periodic', period: read.number('period', 'the period') })
  },
  't-Test: Paired Two Sample for Means': ofTwo(engine.tTestPaired, meansOptions),
  't-Test: Two-Sample Assuming Equal Variances': ofTwo(engine.tTestEqual, meansOptions),
  't-Test: Two-Sample Assuming Unequal Variances': ofTwo(engine.tTestUnequal, meansOptions),
  'z-Test: Two Sample for Means': ofTwo(engine.zTest, read => ({
    ...meansOptions(read),
    var1: read.number('var1', 'the known variance of Variable 1'),
    var2: read.number('var2', 'the known variance of Variable 2'),
  })),
}

// ---- where the results go ----

const BAD_NAME = "That sheet name isn't allowed: use up to 31 characters, without \\ / ? * [ ] or :."

/** Puts the results on a new sheet in front of the active one. */
function placeOnNewSheet(app: App, tool: Tool, { out, sources = {} }: Results, read: FieldReader): boolean {
  const name = read.text('plyName').trim()
  if (name && validSheetName(name)) throw new FieldError('plyName', BAD_NAME)
  if (name && app.wb.getSheet(name)) {
    throw new FieldError('plyName', `There is already a sheet named "${name}". Pick another name.`)
  }
  const made = app.act(tool, SHEETS, (): Sheet => {
    const sheet = app.wb.addSheet(name || undefined, app.wb.sheets.indexOf(app.sheet))
    engine.writeOut(sheet, 0, 0, out, true)
    engine.addCharts(sheet, 0, 0, out, sources)
    return sheet
  })
  if (!made) return false
  app.activateSheet(made)
  app.selectCell(0, 0)
  return true
}

/** Puts the results at a cell; asks before it writes over anything. */
async function placeAtCell(app: App, tool: Tool, { out, sources = {} }: Results, read: FieldReader): Promise<boolean> {
  const { sheet, r1, c1 } = read.range('outRange', 'output range', '$E$1')
  const area = engine.areaOfOut(r1, c1, out)
  if (area.r2 >= engine.ROWS || area.c2 >= engine.COLUMNS) throw new FieldError('outRange', engine.TOO_LARGE)
  const replaced = engine.areaToReplace(sheet, r1, c1, out)
  const scope = { type: 'cells', sheet, rects: [replaced] } as const
  if (app.refusesChange(scope)) return false
  if (isFilled(sheet, replaced) || showsData(sheet, replaced)) {
    const place = refText(sheet, replaced, null)
    const question = `Output range will overwrite existing data. Press OK to overwrite data in range:\n${place}`
    if (!(await app.dialogs.confirm(question, tool))) return false
  }
  const isDone = app.act(tool, scope, () => {
    engine.writeOut(sheet, r1, c1, out, false)
    engine.addCharts(sheet, r1, c1, out, sources)
  })
  if (!isDone) return false
  if (sheet !== app.sheet) app.activateSheet(sheet)
  app.setSelection(area)
  return true
}

/** Puts the results into a workbook of their own, in a new window. */
async function placeInNewBook(app: App, tool: Tool, { out, sources = {} }: Results): Promise<boolean> {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  engine.writeOut(sheet, 0, 0, out, true)
  engine.addCharts(sheet, 0, 0, out, sources)
  try {
    await openInNewWindow(app, wb)
  } catch (failure) {
    const reason = messageOf(failure)
    await app.dialogs.alert(`Quintabel couldn't make the new workbook: ${reason}`, tool)
    return false
  }
  if (sheet.charts.length < out.charts.length) {
    toast('Plots that show the input data are left out: the new workbook has no such data.', 5000)
  }
  return true
}

/**
 * Runs a tool and places its results. False when the user declined or they could not be placed; throws a ToolError
 * with a sentence about what the tool can't do.
 */
export async function runTool(app: App, tool: Tool, fields: ToolFields, base: Sheet): Promise<boolean> {
  if (!Object.hasOwn(RUNS, tool)) engine.bad("That tool isn't available.")
  const read = new FieldReader(fields, base)
  const made = RUNS[tool](read)
  const results = made instanceof engine.Out ? { out: made } : made
  const where = read.text('outMode')
  if (where === 'book') return placeInNewBook(app, tool, results)
  return where === 'range' ? placeAtCell(app, tool, results, read) : placeOnNewSheet(app, tool, results, read)
}
