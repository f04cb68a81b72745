// The Consolidate command: values of several ranges in one block at the active cell.
import { CONSOLIDATE_FNS, type ConsolidateOptions, consolidated } from '../../../engine/analysis/consolidate.ts'
import { addr, MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import type { SummedColumn } from '../../../engine/data/pivot/index.ts'
import type { FunctionKey } from '../../../engine/edit/lists/subtotals.ts'
import { isHeading } from '../../../engine/review/hints/uncounted.ts'
import type { SheetRect } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForNumbers, widenForTexts } from '../../sheet/fitting/columns.ts'
import {
  button,
  chk,
  complain,
  field,
  fields,
  group,
  listBox,
  refPicker,
  remark,
  sel,
  side,
  stack,
  withButtons,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { OCCUPIED } from '../../window/messages.ts'
import { noteOlderRows, tellSummedTexts } from '../notices/index.ts'

const INVALID = "That reference isn't valid."
const NONE = 'Add at least one reference.'
const NO_ROOM = 'The summary would reach beyond the end of the sheet. Choose another cell.'

/** The cells that a text names, of whole rows and columns the used ones. */
function sourceIn(app: App, text: string): SheetRect | null {
  const found = app.parseRefText(text.trim().replace(/^=/, ''))
  if (!found) return null
  const used = found.sheet.usedBounds()
  return {
    ...found,
    r2: Math.max(found.r1, Math.min(found.r2, used.r2)),
    c2: Math.max(found.c1, Math.min(found.c2, used.c2)),
  }
}

/** The columns of some ranges whose numbers come to totals: one that has texts everywhere has none. */
function summedIn(ranges: readonly SheetRect[], { fn, topRow, leftColumn }: ConsolidateOptions): SummedColumn[] {
  if (fn === 'count' || fn === 'countNums') return []
  const numeric = new Set<string>()
  const columns = ranges.flatMap(({ sheet, r1, c1, r2, c2 }) => {
    const [top, left] = [r1 + Number(topRow), c1 + Number(leftColumn)]
    return Array.from({ length: Math.max(0, c2 - left + 1) }, (_, i) => {
      const c = left + i
      const name = topRow ? String(sheet.getValue(r1, c) ?? '').toLowerCase() : String(i)
      const values = Array.from({ length: Math.max(0, r2 - top + 1) }, (_, at) => {
        const value = sheet.getValue(top + at, c)
        if (typeof value === 'number') numeric.add(name)
        return typeof value === 'string' && isHeading(sheet, top + at, c) ? null : value
      })
      return { name, sheet, c, values, rowOf: (at: number) => top + at }
    })
  })
  return columns.filter(({ name }) => numeric.has(name))
}

const operations = {
  /** Writes what the values of some ranges come to from the active cell on; asks before it replaces others. */
  async consolidate(
    this: App,
    references: readonly string[],
    fn: FunctionKey,
    topRow: boolean,
    leftColumn: boolean,
  ): Promise<void> {
    const { sheet, wb, dialogs } = this
    const sources = references.map(text => sourceIn(this, text))
    const unread = references.find((_, i) => !sources[i])
    if (unread !== undefined) {
      void dialogs.alert(INVALID)
      return
    }
    const options: ConsolidateOptions = { fn, topRow, leftColumn }
    const ranges = sources.filter(source => source !== null)
    const cells = consolidated(ranges, { sheet, ...this.sel.active }, options)
    if (cells.length === 0) return
    const summed = summedIn(ranges, options)
    const { r, c } = this.sel.active
    const r2 = cells.reduce((most, cell) => Math.max(most, cell.r), r)
    const c2 = cells.reduce((most, cell) => Math.max(most, cell.c), c)
    if (r2 >= MAX_ROWS || c2 >= MAX_COLS) {
      void dialogs.alert(NO_ROOM)
      return
    }
    const scope = { type: 'cells', sheet, rects: [{ r1: r, c1: c, r2, c2 }] } as const
    if (this.refusesChange(scope)) return
    const replaces = cells.some(({ value, ...at }) => {
      const before = sheet.getValue(at.r, at.c)
      return before !== null && before !== value
    })
    if (replaces && !(await dialogs.confirm(OCCUPIED))) return
    const tellOlder = noteOlderRows(sheet, { r1: r, c1: c, r2, c2 })
    const isDone = this.act('Consolidate', scope, () => {
      for (const { value, numFmt, ...at } of cells) {
        wb.setValue(sheet, at.r, at.c, value, { recalc: false })
        if (numFmt) wb.setStyle(sheet, at.r, at.c, { numFmt })
      }
      widenForNumbers(this, sheet, { r1: r, c1: c, r2, c2 })
      if (leftColumn) widenForTexts(this, sheet, { r1: r, c1: c, r2, c2: c })
      if (topRow) widenForTexts(this, sheet, { r1: r, c1: c, r2: r, c2 })
      return true
    })
    // A summary of fewer names than the last one.
    if (isDone) tellOlder()
    tellSummedTexts(this, summed)
  },
  /** Asks which ranges to consolidate, and how. */
  async consolidateDialog(this: App): Promise<void> {
    const references: string[] = []
    const fn = sel(
      CONSOLIDATE_FNS.map(({ key, label }) => [key, label]),
      'sum',
    )
    const [referenceField, box] = refPicker(this, '', { withSheet: true })
    box.placeholder = "For example 'East'!$A$1:$C$10"
    const list = listBox([], null, 5, { 'aria-label': 'All references' })
    const show = (): void => list.replaceChildren(...references.map(text => el('option', { value: text }, text)))
    list.addEventListener('change', () => {
      box.value = list.value
    })
    const add = (): boolean => {
      const text = box.value.trim()
      if (text === '') return true
      if (!sourceIn(this, text)) return complain(box, INVALID)
      if (!references.includes(text)) references.push(text)
      box.value = ''
      show()
      return true
    }
    const remove = (): void => {
      const at = list.selectedIndex
      if (at < 0) return
      references.splice(at, 1)
      box.value = ''
      show()
    }
    const [topLabel, topRow] = chk('Top row')
    const [leftLabel, leftColumn] = chk('Left column')
    const { r, c } = this.sel.active
    const body = stack(
      fields(field('Function:', fn), field('Reference:', referenceField, button('Add', add))),
      group('All references:', withButtons(list, button('Delete', remove))),
      group('Use labels in', side(topLabel, leftLabel)),
      remark(`The result goes at the active cell: ${addr(r, c)}.`),
    )
    const check = (): boolean => add() && (references.length > 0 || complain(box, NONE))
    if (!(await this.dialogs.form('Consolidate', body, { width: 440, check }))) return
    await this.consolidate(references, CONSOLIDATE_FNS[fn.selectedIndex]!.key, topRow.checked, leftColumn.checked)
  },
}
type Consolidating = typeof operations
declare module '../../app.ts' {
  interface App extends Consolidating {}
}

export function installConsolidate(app: typeof App): void {
  extend(app, operations)
}
