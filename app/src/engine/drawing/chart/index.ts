// Charts: what kinds there are, what they show, and where each part of them stands. Painting is the window's.

export {
  AXIS_PARTS,
  changeAxis,
  changeAxisTitle,
  changeColor,
  changeLabels,
  changePalette,
  changeSeries,
  changeType,
  deletePart,
  isAxisPart,
  resizeSource,
  showAxis,
} from './changes.ts'
export { asChart, type CheckedChart, checkedChart, isPie, labelsOf, legendOf } from './checked.ts'
export { type AxisName, type AxisRules, axesOf, FREE_AXIS, hasAxisRules } from './checked-axes.ts'
export { canHaveErrorBars, ERROR_AMOUNTS, errorBarsOf } from './checked-errors.ts'
export { canHaveTrends, TREND_KINDS, TREND_NAMES, trendsOf } from './checked-trends.ts'
export { type ChartData, readChart, type SeriesData } from './data.ts'
export { CHART_TITLE, titleOf } from './frame.ts'
export {
  blockAround,
  type RangeSeries,
  runsByRows,
  type SeriesOptions,
  seriesFromRange,
  seriesFromRanges,
  seriesOfSource,
  sourceRange,
} from './from-range.ts'
export { type LabelRules, labelRules } from './label-text.ts'
export { hasAxes, layOutChart } from './layout.ts'
export { type PointName, pointName } from './naming.ts'
export { combined, newChart, newChartId } from './new-chart.ts'
export { DEFAULT_PALETTE, PALETTES, paletteColors } from './palettes.ts'
export { recommendedType } from './recommended.ts'
export { DARK, LIGHT, type Look, type Measure, type Part, partAt, type Scene } from './scene.ts'
export { fittingTrends } from './trend-lines.ts'
export { CX_TYPES, isChartType, VARIANTS, type Variant, variantLabel, variantOf } from './variants.ts'
