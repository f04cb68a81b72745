// Charts made of cells and changed: which cells they show, which kind suits them, and what goes along with a change.
export {
  AXIS_PARTS,
  automaticColor,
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
  switchTotal,
  totalsOf,
} from './changes.ts'
export { cellsAround } from './chosen.ts'
export { showNewRows } from './new-rows.ts'
export { chosenChart, recommendedChart } from './recommended.ts'
export {
  MOST_SERIES,
  runsByRows,
  seriesFromRange,
  seriesFromRanges,
  seriesOfSource,
  sourceBlocks,
  sourceRange,
} from './series.ts'
export { withoutTotals } from './without-totals.ts'
