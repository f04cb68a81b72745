// Create Names from Selection: the labels on the edges of the selected cells name the rows and columns beside them.
import { absRange, numbersFrom, quoteSheet, toStr } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import type { Rect } from '../../../engine/types.ts'
import { defineNames, type NameEntry, validName } from '../../../engine/workbook/names.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { extend } from '../../compose.ts'
import { chk, Dialogs, stack } from '../../widgets/dialogs.ts'
import { toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { nameFromLabel } from './labels.ts'

/** Names that a message lists at most. */
const MOST_NAMED = 10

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

/** The edges whose cells are labels: texts, beside something else. With nothing to tell by it is the first row. */
export function labelledEdges(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Edges {
  const areTexts = (area: Rect): boolean => {
    const values = sheet.iterValues(area)
    return values.length > 0 && values.every(([, , value]) => typeof value === 'string')
  }
  const [isHigh, isWide] = [r2 > r1, c2 > c1]
  // The corner belongs to both edges.
  const inner = { r1: r1 + Number(isHigh), c1: c1 + Number(isWide), r2, c2 }
  const areValues = !areTexts(inner)
  const top = isHigh && areTexts({ ...inner, r1, r2: r1 }) && (areValues || areTexts({ r1, c1, r2: r1, c2 }))
  const left = isWide && areTexts({ ...inner, c1, c2: c1 }) && (areValues || areTexts({ r1, c1, r2, c2: c1 }))
  if (top && left) return { top, left: areValues, bottom: false, right: false }
  if (top || left) return { top, left, bottom: false, right: false }
  const bottom = isHigh && areTexts({ r1: r2, c1, r2, c2 })
  const right = !bottom && isWide && areTexts({ r1, c1: c2, r2, c2 })
  return { top: !bottom && !right, left: false, bottom, right }
}

/** Which entries make names, and the labels of the others: no name can be made of them, or another one has it. */
function sortedOut(entries: readonly NameEntry[]): { usable: NameEntry[]; left: string[] } {
  const usable = new Map<string, NameEntry>()
  const left: string[] = []
  for (const entry of entries) {
    const key = entry.name.toLowerCase()
    if (validName(entry.name) && !usable.has(key)) usable.set(key, entry)
    else left.push(entry.name)
  }
  return { usable: [...usable.values()], left }
}

const operations = {
  /** Defines a name for each row or column of the selection. */
  async createNamesFromSelection(this: Dialogs): Promise<void> {
    const { app } = this
    const { wb, sheet } = app
    const range = app.clipRange(app.range)
    const likely = labelledEdges(sheet, range)
    const [topLabel, top] = chk('Top row', likely.top)
    const [leftLabel, left] = chk('Left column', likely.left)
    const [bottomLabel, bottom] = chk('Bottom row', likely.bottom)
    const [rightLabel, right] = chk('Right column', likely.right)
    const body = stack('Create names from values in the:', topLabel, leftLabel, bottomLabel, rightLabel)
    if (!(await this.form('Create Names from Selection', body))) return
    const edges = { top: top.checked, left: left.checked, bottom: bottom.checked, right: right.checked }
    const { usable, left: others } = sortedOut(namesFromLabels(sheet, range, edges))
    const replaced = usable.filter(({ name, formula }) => {
      const known = wb.getName(name, null)
      return known && known.formula !== formula
    })
    const list = (names: readonly string[]): string => names.slice(0, MOST_NAMED).join(', ')
    const question = `These names are in use: ${list(replaced.map(({ name }) => name))}. Have them name the selected cells instead?`
    if (replaced.length > 0 && !(await app.dialogs.confirm(question))) return
    const define = (): number | false => defineNames(wb, usable) || false
    const count = app.act('Create Names', WORKBOOK, define)
    if (count === undefined) return
    const leftOut = others.length > 0 ? ` Left out: ${list(others)}.` : ''
    toast(`${counted(count || 0, 'name')} created.${leftOut}`)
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
