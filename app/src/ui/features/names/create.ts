// Create Names from Selection: the labels on the edges of the selected cells name the rows and columns beside them.
import { absRange, numbersFrom, quoteSheet, toStr } from '../../../engine/core/index.ts'
import type { Rect } from '../../../engine/types.ts'
import { defineNames, type NameEntry } from '../../../engine/workbook/names.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { extend } from '../../compose.ts'
import { chk, Dialogs, stack } from '../../widgets/dialogs.ts'
import { toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { nameFromLabel } from './labels.ts'

/** Which edges of a rectangle hold labels. */
interface Edges {
  top: boolean
  left: boolean
  bottom: boolean
  right: boolean
}

/** The name that the label in a cell gives to a rectangle; none without a label. */
function entryFor(sheet: Sheet, r: number, c: number, rect: Rect): NameEntry[] {
  const label = String(toStr(sheet.getValue(r, c))).trim()
  if (label === '' || rect.r1 > rect.r2 || rect.c1 > rect.c2) return []
  const formula = `=${quoteSheet(sheet.name)}!${absRange(rect)}`
  return [{ name: nameFromLabel(label), formula }]
}

function namesFromLabels(sheet: Sheet, g: Rect, { top, left, bottom, right }: Edges): NameEntry[] {
  const data = {
    r1: top ? g.r1 + 1 : g.r1,
    c1: left ? g.c1 + 1 : g.c1,
    r2: bottom ? g.r2 - 1 : g.r2,
    c2: right ? g.c2 - 1 : g.c2,
  }
  const byColumns = (r: number) =>
    numbersFrom(data.c1, data.c2).flatMap(c => entryFor(sheet, r, c, { ...data, c1: c, c2: c }))
  const byRows = (c: number) =>
    numbersFrom(data.r1, data.r2).flatMap(r => entryFor(sheet, r, c, { ...data, r1: r, r2: r }))
  return [
    ...(top ? byColumns(g.r1) : []),
    ...(bottom ? byColumns(g.r2) : []),
    ...(left ? byRows(g.c1) : []),
    ...(right ? byRows(g.c2) : []),
  ]
}

const operations = {
  /** Defines a name for each row or column of the selection. */
  async createNamesFromSelection(this: Dialogs): Promise<void> {
    const { app } = this
    const { wb, sheet } = app
    const range = app.clipRange(app.range)
    const [topLabel, top] = chk('Top row', true)
    const [leftLabel, left] = chk('Left column')
    const [bottomLabel, bottom] = chk('Bottom row')
    const [rightLabel, right] = chk('Right column')
    const body = stack('Create names from values in the:', topLabel, leftLabel, bottomLabel, rightLabel)
    if (!(await this.form('Create Names from Selection', body))) return
    const edges = { top: top.checked, left: left.checked, bottom: bottom.checked, right: right.checked }
    const define = (): number | false => defineNames(wb, namesFromLabels(sheet, range, edges)) || false
    const count = app.act('Create Names', WORKBOOK, define)
    if (count === undefined) return
    toast(`${count || 0} ${count === 1 ? 'name' : 'names'} created.`)
    app.tellOthersLeft()
  },
}
type CreateNames = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends CreateNames {}
}

export function installCreateNames(): void {
  extend(Dialogs, operations)
}
