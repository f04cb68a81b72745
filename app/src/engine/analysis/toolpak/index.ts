// The statistical tools of Data Analysis. Each takes the values of its ranges and its options, and returns a table of
// results or throws a ToolError with a sentence for the user.
export { anovaSingle, anovaTwoNoRep, anovaTwoRep } from './anova.ts'
export { addCharts, type Sources } from './charts.ts'
export { correlation, covariance, descriptive, rankPercentile } from './describe.ts'
export { fourier } from './fourier.ts'
export { histogram } from './histogram.ts'
export { blank, type InputData, type InputValue, NOT_NUMBERS, NOT_ONE_LINE } from './inputs.ts'
export {
  bad,
  type ChartRequest,
  COLUMNS,
  type Entry,
  type FormulaCell,
  Out,
  ROWS,
  TOO_LARGE,
  ToolError,
} from './out.ts'
export { areaOfOut, areaToReplace, transposeOut, withoutFormulas, writeOut } from './place.ts'
export { type Distribution, randomNumbers, sampling } from './random.ts'
export { formatsOf, type LabelPlace, readRange } from './ranges.ts'
export { RegressionOut, regression } from './regression.ts'
export { expSmoothing, movingAverage, type SeriesCells } from './smoothing.ts'
export { fTest, tTestEqual, tTestPaired, tTestUnequal, zTest } from './two-samples.ts'

/** The tools by their names, in the order of the list. */
export const TOOLS = [
  'Anova: Single Factor',
  'Anova: Two-Factor With Replication',
  'Anova: Two-Factor Without Replication',
  'Correlation',
  'Covariance',
  'Descriptive Statistics',
  'Exponential Smoothing',
  'F-Test Two-Sample for Variances',
  'Fourier Analysis',
  'Histogram',
  'Moving Average',
  'Random Number Generation',
  'Rank and Percentile',
  'Regression',
  'Sampling',
  't-Test: Paired Two Sample for Means',
  't-Test: Two-Sample Assuming Equal Variances',
  't-Test: Two-Sample Assuming Unequal Variances',
  'z-Test: Two Sample for Means',
] as const
export type Tool = (typeof TOOLS)[number]
