// Sparklines on the sheet: made over a range of numbers, painted in their cells, and cleared.
import { addr, rangeToString } from '../../../engine/core/index.ts'
import { filledPart, type SparkType, sparkPlaces } from '../../../engine/drawing/sparkline/index.ts'
import { tieToArrays } from '../../../engine/workbook/spilled-references.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Grid } from '../../sheet/grid/index.ts'
import { paintOverCells } from '../../sheet/grid/paint.ts'
import { Dialogs, field, fields, group, refPicker, sel, stack } from '../../widgets/dialogs.ts'
import { besideCells, cellsOf } from '../../window/undo/index.ts'
import { paintSparklines } from './paint.ts'

export { paintSparkline, sparklinePicture } from './paint.ts'

const TITLE = 'Create Sparklines'
const NO_RANGES = 'Enter a data range and a location range, for example B2:M5 and N2:N5.'
const NO_FIT = 'The location must be one row or one column, with one cell for each row (or column) of data.'

const operations = {
  drawSparklines(this: App, grid: Grid): void {
    paintSparklines(grid)
  },
  /** Puts sparklines over some data into cells, given as texts. False when these don't fit; the user is told. */
  insertSparkline(this: App, type: SparkType, dataText: string, locationText: string): boolean {
    const data = this.parseRefText(dataText)
    const location = this.parseRefText(locationText)
    if (!data || !location) {
      void this.dialogs.alert(NO_RANGES, TITLE)
      return false
    }
    const { sheet, ...rect } = data
    const home = location.sheet
    const src = { ...rect, s: sheet === home ? null : sheet.uid }
    const places = sparkPlaces(...filledPart(src, location, sheet.usedBounds()))
    if (!places) {
      void this.dialogs.alert(NO_FIT, TITLE)
      return false
    }
    if (this.refusesChange(cellsOf(home, [location], 'formats'))) return false
    tieToArrays(
      home,
      places.map(({ src }) => src),
    )
    const taken = new Set(places.map(({ r, c }) => addr(r, c)))
    const isDone = this.act('Insert Sparklines', besideCells(home), () => {
      home.sparklines = [
        ...home.sparklines.filter(({ r, c }) => !taken.has(addr(r, c))),
        ...places.map(place => ({ ...place, type, markers: false })),
      ]
      return true
    })
    this.grid.invalidate()
    return isDone === true
  },
  /** Removes the sparklines in the selected cells. */
  clearSparklines(this: App): void {
    const { sheet } = this
    const stays = ({ r, c }: { r: number; c: number }): boolean => !this.inSelection(r, c)
    if (sheet.sparklines.every(stays) || this.refusesChange(this.selScope('formats'))) return
    this.act(
      'Clear Sparklines',
      besideCells(sheet),
      () => {
        sheet.sparklines = sheet.sparklines.filter(stays)
      },
      () => this.clearSparklines(),
    )
    this.grid.invalidate()
  },
}
type Sparklines = typeof operations

const dialogs = {
  /** Asks for the numbers that sparklines show and the cells that they go into. */
  async sparklines(this: Dialogs, type: SparkType): Promise<void> {
    const { app } = this
    const { r1, c1, r2, c2 } = app.clipRange(app.range)
    const chosen = rangeToString(r1, c1, r2, c2)
    const beside = rangeToString(r1, c2 + 1, r2, c2 + 1)
    let isFree = true
    app.sheet.eachValue({ r1, c1, r2, c2 }, value => {
      isFree &&= value === null
      return !isFree
    })
    // Free cells are where the sparklines go, not what they show.
    const isPlace = isFree || (r1 === r2 && c1 === c2)
    const [data, dataBox] = refPicker(app, isPlace ? '' : chosen)
    const [location, locationBox] = refPicker(app, isPlace ? chosen : beside)
    const kinds = sel(
      [
        ['line', 'Line'],
        ['column', 'Column'],
        ['winloss', 'Win/Loss'],
      ],
      type,
    )
    const body = stack(
      group('Choose the data you want', fields(field('Data Range:', data), field('Type:', kinds))),
      group('Choose where you want the sparklines to be placed', fields(field('Location Range:', location))),
    )
    const check = (): boolean => app.insertSparkline(kinds.value as SparkType, dataBox.value, locationBox.value)
    await this.form(TITLE, body, { check })
  },
}
type SparklineDialogs = typeof dialogs

declare module '../../app.ts' {
  interface App extends Sparklines {}
}
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends SparklineDialogs {}
}

export function installSparklines(app: typeof App): void {
  extend(app, operations)
  extend(Dialogs, dialogs)
  paintOverCells(grid => grid.app.drawSparklines(grid))
}
