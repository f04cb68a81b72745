// What the dialog of each statistical tool asks for, as data, and the sentences of its help.
import type { Distribution, Tool } from '../../../../engine/analysis/toolpak/index.ts'

/** A field of a dialog; its key is the name under which it is read and remembered. */
export type Item =
  | { kind: 'range'; key: string; label: string }
  | { kind: 'number'; key: string; label: string; value?: string }
  | { kind: 'check'; key: string; label: string; on?: boolean }
  /** A number that counts only when it is ticked. */
  | { kind: 'option'; key: string; label: string; number: string; value: string; unit?: string }
  /** Things side by side. */
  | { kind: 'line'; items: readonly Item[] }
  /** Whether the groups are columns or rows, and whether they begin with labels. */
  | { kind: 'groupBy' }
  | { kind: 'distribution' }
  | { kind: 'sampling' }

export interface ToolForm {
  input: readonly Item[]
  /** Sections between the input and the output options. */
  method?: readonly [caption: string, items: readonly Item[]]
  /** What follows the place of the results. */
  output?: readonly Item[]
  sections?: readonly (readonly [caption: string, items: readonly Item[]])[]
  /** The results belong beside the data, so there is no choice of another sheet. */
  isBesideData?: boolean
  help: string
}

/** The box that begins with the selected cells. */
const INPUT: Item = { kind: 'range', key: 'input', label: 'Input Range:' }
const ALPHA: Item = { kind: 'number', key: 'alpha', label: 'Alpha:', value: '0.05' }
const HYPOTHESIS: Item = { kind: 'number', key: 'hyp', label: 'Hypothesized Mean Difference:' }
const labels = (label = 'Labels'): Item => ({ kind: 'check', key: 'labels', label })
const check = (key: string, label: string): Item => ({ kind: 'check', key, label })
const GROUPS: readonly Item[] = [INPUT, { kind: 'groupBy' }]
const TWO_RANGES: readonly Item[] = [
  { kind: 'range', key: 'v1', label: 'Variable 1 Range:' },
  { kind: 'range', key: 'v2', label: 'Variable 2 Range:' },
]
const MEANS: readonly Item[] = [...TWO_RANGES, HYPOTHESIS, labels(), ALPHA]
const FORECASTS: readonly Item[] = [
  { kind: 'line', items: [check('chart', 'Chart Output'), check('stderr', 'Standard Errors')] },
]

export const FORMS: { readonly [T in Tool]: ToolForm } = {
  'Anova: Single Factor': {
    input: [...GROUPS, ALPHA],
    help: 'Tests whether the averages of two or more groups are the same. Put each group in its own column (or row). If the P-value is below Alpha, the averages are not all the same.',
  },
  'Anova: Two-Factor With Replication': {
    input: [INPUT, { kind: 'number', key: 'per', label: 'Rows per sample:' }, ALPHA],
    help: 'Two factors with several measurements for each pair. The range needs labels: the first row names the columns, and the first column names each sample (on the first row of the sample). Rows per sample is how many measurements each sample has.',
  },
  'Anova: Two-Factor Without Replication': {
    input: [INPUT, labels(), ALPHA],
    help: 'Two factors with one measurement for each pair: rows are one factor, columns the other.',
  },
  Correlation: {
    input: GROUPS,
    help: 'How strongly each pair of columns moves together, from -1 to 1.',
  },
  Covariance: {
    input: GROUPS,
    help: 'How each pair of columns varies together (the population covariance, as COVARIANCE.P works it out).',
  },
  'Descriptive Statistics': {
    input: GROUPS,
    output: [
      { kind: 'check', key: 'summary', label: 'Summary statistics', on: true },
      {
        ...{ kind: 'option', key: 'confOn', label: 'Confidence Level for Mean:' },
        ...{ number: 'conf', value: '95', unit: '%' },
      },
      { kind: 'option', key: 'kl', label: 'Kth Largest:', number: 'klv', value: '1' },
      { kind: 'option', key: 'ks', label: 'Kth Smallest:', number: 'ksv', value: '1' },
    ],
    help: 'Average, spread, middle, range and more for each column.',
  },
  'Exponential Smoothing': {
    input: [INPUT, { kind: 'number', key: 'damp', label: 'Damping factor:', value: '0.3' }, labels()],
    output: FORECASTS,
    isBesideData: true,
    help: 'Forecasts each value from the one before it. The damping factor is 1 minus the smoothing constant (0.3 is usual). The results are formulas that use your data.',
  },
  'F-Test Two-Sample for Variances': {
    input: [...TWO_RANGES, labels(), ALPHA],
    help: 'Tests whether two groups have the same variance.',
  },
  'Fourier Analysis': {
    input: [INPUT, labels('Labels in First Row')],
    output: [check('inverse', 'Inverse')],
    help: 'The fast Fourier transform of 2, 4, 8 ... up to 4096 values. The results are complex numbers, like IMSUM uses.',
  },
  Histogram: {
    input: [INPUT, { kind: 'range', key: 'bins', label: 'Bin Range:' }, labels()],
    output: [
      check('pareto', 'Pareto (sorted histogram)'),
      check('cum', 'Cumulative Percentage'),
      check('chart', 'Chart Output'),
    ],
    help: 'Counts how many values fall in each bin. Without a bin range, Quintabel makes evenly spaced bins from the smallest value to the largest.',
  },
  'Moving Average': {
    input: [INPUT, labels('Labels in First Row'), { kind: 'number', key: 'interval', label: 'Interval:', value: '3' }],
    output: FORECASTS,
    isBesideData: true,
    help: 'The average of the last few values (the interval), for each value. The results are formulas.',
  },
  'Random Number Generation': {
    input: [
      { kind: 'number', key: 'vars', label: 'Number of Variables:', value: '1' },
      { kind: 'number', key: 'count', label: 'Number of Random Numbers:', value: '10' },
      { kind: 'distribution' },
      { kind: 'number', key: 'seed', label: 'Random Seed:' },
    ],
    help: 'Fills cells with random numbers from the distribution you pick. Give a seed to get the same numbers again.',
  },
  'Rank and Percentile': {
    input: GROUPS,
    help: "Each value's rank and percentile, highest first.",
  },
  Regression: {
    input: [
      { kind: 'range', key: 'y', label: 'Input Y Range:' },
      { kind: 'range', key: 'x', label: 'Input X Range:' },
      { kind: 'line', items: [labels(), check('zero', 'Constant is Zero')] },
      { kind: 'option', key: 'confOn', label: 'Confidence Level', number: 'conf', value: '95', unit: '%' },
    ],
    sections: [
      [
        'Residuals',
        [
          { kind: 'line', items: [check('resid', 'Residuals'), check('rplot', 'Residual Plots')] },
          { kind: 'line', items: [check('stdres', 'Standardized Residuals'), check('lfplot', 'Line Fit Plots')] },
        ],
      ],
      ['Normal Probability', [check('nplot', 'Normal Probability Plots')]],
    ],
    help: 'Fits a straight line (or a plane) through your data: Y from one or more X columns, with how well it fits and how sure each coefficient is.',
  },
  Sampling: {
    input: [INPUT, labels()],
    method: ['Sampling Method', [{ kind: 'sampling' }]],
    help: 'Picks values from the data: every Nth one (Periodic) or at random (Random).',
  },
  't-Test: Paired Two Sample for Means': {
    input: MEANS,
    help: 'Tests whether two measurements of the same things (before and after) have the same average.',
  },
  't-Test: Two-Sample Assuming Equal Variances': {
    input: MEANS,
    help: 'Tests whether two groups have the same average, when their spreads are about the same.',
  },
  't-Test: Two-Sample Assuming Unequal Variances': {
    input: MEANS,
    help: 'Tests whether two groups have the same average, when their spreads differ.',
  },
  'z-Test: Two Sample for Means': {
    input: [
      ...TWO_RANGES,
      HYPOTHESIS,
      { kind: 'number', key: 'var1', label: 'Variable 1 Variance (known):' },
      { kind: 'number', key: 'var2', label: 'Variable 2 Variance (known):' },
      labels(),
      ALPHA,
    ],
    help: "Tests whether two groups have the same average, when you know each group's variance.",
  },
}

export const HOW_TO_POINT =
  'Type a range or click in a box and then select the cells on the sheet. Output Range puts the results at that cell; New Worksheet Ply puts them on a new sheet.'

export const DISTRIBUTIONS: readonly (readonly [Distribution, string])[] = [
  ['uniform', 'Uniform'],
  ['normal', 'Normal'],
  ['bernoulli', 'Bernoulli'],
  ['binomial', 'Binomial'],
  ['poisson', 'Poisson'],
  ['patterned', 'Patterned'],
  ['discrete', 'Discrete'],
]

/** The parameters of each distribution: key, label and first value. */
export const PARAMETERS: {
  readonly [D in Exclude<Distribution, 'discrete'>]: readonly (readonly [key: string, label: string, value: string])[]
} = {
  uniform: [
    ['from', 'Between', '0'],
    ['to', 'and', '1'],
  ],
  normal: [
    ['mean', 'Mean =', '0'],
    ['sd', 'Standard deviation =', '1'],
  ],
  bernoulli: [['p', 'p Value =', '0.5']],
  binomial: [
    ['p', 'p Value =', '0.5'],
    ['trials', 'Number of trials =', '10'],
  ],
  poisson: [['lambda', 'Lambda =', '1']],
  patterned: [
    ['from', 'From', '1'],
    ['to', 'to', '10'],
    ['step', 'in steps of', '1'],
    ['repeatEach', 'repeating each number', '1'],
    ['repeatSeq', 'repeating the sequence', '1'],
  ],
}
