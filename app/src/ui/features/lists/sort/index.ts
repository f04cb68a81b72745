// Sorting a block of cells. The block is found from the selection: the table or the data around the active
// cell, or what is selected.

import { contains, holdsCell, overlaps } from '../../../../engine/core/rects.ts'
import { filterBottom } from '../../../../engine/edit/filter/rows.ts'
import { withColumnsBeside } from '../../../../engine/edit/lists/entries-beside.ts'
import { type List, listAt } from '../../../../engine/edit/lists/list.ts'
import { removeSubtotals } from '../../../../engine/edit/lists/subtotals.ts'
import { hasTypedNumber, subtotalRows, summaryRows } from '../../../../engine/edit/lists/totals.ts'
import type { SortKey } from '../../../../engine/edit/sort/order.ts'
import { planSort, sortProblem } from '../../../../engine/edit/sort/plan.ts'
import { recordsOf, type Sorted, sortBlock } from '../../../../engine/edit/sort/sort-block.ts'
import { colorShown } from '../../../../engine/rules/shown-color.ts'
import type { Rect, Table } from '../../../../engine/types.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import type { Scope } from '../../../window/undo/index.ts'
import { noteEnds, noteNearest } from '../../notices/index.ts'
import { dataArea, isOneCell, mayRemove, rowsOf, tellGap } from '../data-area.ts'
import { noteSorting } from './wrong.ts'

/** What a sort moves. */
export interface SortTarget {
  /** With the header row. */
  g: Rect
  header: boolean
  table?: Table | undefined
}

export const NOTHING_THERE = 'Select a cell in the data you want to sort.'
export const MERGED = 'Some of these cells are merged. Unmerge them first.'

const ONLY_SOME =
  'Only a part of the list is selected. If you sort it alone, it no longer matches the data beside it. What do you want to sort?'
/** What people are asked whose list has rows that sum up others. Only those that Subtotal made can be removed. */
const HAS_TOTALS = "Some rows sum up others, and can't change places with them. What do you want to do?"
const IN_GROUPS = 'Sort Within Each Group'
const REMOVE = 'Remove Subtotals and Sort'

/** What people are asked who typed columns beside a table or a filter that took none of them in. */
const HAS_MORE =
  'Right beside this list stand entries that are no part of it. If you sort it alone, they no longer match its records. What do you want to sort?'

const targetOf = ({ hasHeader, ...g }: List): SortTarget => ({ g, header: hasHeader })

const mergedIn = ({ merges }: Sheet, area: Rect): string | null =>
  merges.some(merged => overlaps(merged, area)) ? MERGED : null

/** The whole list when only some of its columns are selected; null when nothing would be left behind. */
function listAround({ sheet, sel }: App, { g, table }: SortTarget): SortTarget | null {
  const { r, c } = holdsCell(g, sel.active.r, sel.active.c) ? sel.active : { r: g.r1, c: g.c1 }
  const list = table ? null : listAt(sheet, r, c)
  if (!list) return null
  const hasOthers = (area: Rect): boolean =>
    sheet
      .filled()
      .columnsIn(area)
      .some(column => column < g.c1 || column > g.c2)
  // Below a title two lists may stand beside each other, with a blank column between.
  const isJoined = hasOthers({ ...list, c1: Math.max(list.c1, g.c1 - 1), c2: Math.min(list.c2, g.c2 + 1) })
  // What sums up the list beside it stays.
  return isJoined && hasOthers({ ...list, r1: g.r1, r2: g.r2 }) ? targetOf(list) : null
}

/** Asks which of some blocks a command is for, by their names; null for none. */
async function askFor(
  { dialogs }: App,
  question: string,
  blocks: { readonly [name: string]: SortTarget },
): Promise<SortTarget | null> {
  const answer = await dialogs.choice(question, [...Object.keys(blocks), 'Cancel'])
  return blocks[answer ?? ''] ?? null
}
type Asked = ReturnType<typeof askFor>

/** Asks what a command is for that would tear the selected columns of a list from the others; null when it wouldn't. */
function askWhole(app: App, target: SortTarget, question: string): Asked | null {
  const list = listAround(app, target)
  return list && askFor(app, question, { 'The Whole List': list, 'Only the Selection': target })
}

/** Asks the same about a table or a filtered list that has entries right beside it; null when it has none. */
function askMore(app: App, target: SortTarget): Asked | null {
  const g = withColumnsBeside(app.sheet, target.g)
  const more = g && { g, header: target.header }
  return more && askFor(app, HAS_MORE, { 'The List and the Entries': more, 'Only the List': target })
}

/**
 * Whether a table or a filter says what the list is. A filter is sorted with all its columns, whatever is selected of
 * it.
 */
const isNamed = ({ sheet }: App, { g, table }: SortTarget): boolean => table !== undefined || sheet.filter?.r1 === g.r1

/** What a command is for, after a question when only some columns of a list are selected; null for nothing. */
export const wholeOrSelected = async (app: App, target: SortTarget, question: string): Asked =>
  (!isOneCell(app) && askWhole(app, target, question)) || target

/** What sorting by several columns is for, after a question when that would take a list apart; null for nothing. */
export const toSort = async (app: App, target: SortTarget): Asked =>
  isNamed(app, target) ? (askMore(app, target) ?? target) : wholeOrSelected(app, target, ONLY_SOME)

/** Sorts the block that a command means: at once, or after the same question. */
export function sortTogether(app: App, target: SortTarget, sort: (target: SortTarget) => void): void {
  const asked = isNamed(app, target) ? askMore(app, target) : askWhole(app, target, ONLY_SOME)
  if (asked) void asked.then(chosen => chosen && sort(chosen))
  else sort(target)
}

const operations = {
  /** The block that a sort means now; null when there is no data. */
  sortTarget(this: App): SortTarget | null {
    const { sheet, wb, range } = this
    const { r, c } = this.sel.active
    const table = wb.tableAt(sheet, r, c)
    if (table?.header && contains(table, range)) {
      const { r1, c1, c2 } = table
      return { g: { r1, c1, r2: filterBottom(sheet, table), c2 }, header: true, table }
    }
    const list = dataArea(this)
    return list && targetOf({ ...list, hasHeader: list.hasHeader || sheet.filter?.r1 === list.r1 })
  },
  /** Sorts the data by the active cell's column. */
  sortQuick(this: App, direction: 1 | -1): void {
    const { sheet } = this
    const { r, c } = this.sel.active
    const target = this.sortTarget()
    if (!target) {
      void this.dialogs.alert(NOTHING_THERE)
      return
    }
    const { filter } = sheet
    const sort = ({ g, header }: SortTarget): void => {
      this.sortRange(g, [{ col: c, dir: direction }], header)
      this.lastAction = () => this.sortQuick(direction)
    }
    const isFiltered = !target.table && filter && holdsCell(filter, r, c)
    const { r1, c1, c2 } = filter ?? target.g
    const filtered = isFiltered && { g: { r1, c1, r2: filterBottom(sheet, filter), c2 }, header: true }
    sortTogether(this, filtered || target, sort)
  },
  /** Puts the rows on top whose fill or font colour is that of the active cell. */
  sortByColor(this: App, kind: 'fill' | 'color'): void {
    const target = this.sortTarget()
    if (!target) return
    const { r, c } = this.sel.active
    const color = colorShown(this.sheet, r, c, kind)
    sortTogether(this, target, ({ g, header }) => {
      this.sortRange(g, [{ col: c, by: kind, color }], header)
      this.lastAction = () => this.sortByColor(kind)
    })
  },
  /** Sorts the rows of a rectangle of the active sheet, or its columns; a header stays where it is. */
  sortRange(
    this: App,
    range: Rect,
    keys: readonly SortKey[],
    header: boolean,
    byRows = true,
    caseSensitive = false,
    label = 'Sort',
  ): void {
    const { sheet } = this
    const { r1, c1, r2, c2 } = range
    const block = { r1, c1, r2, c2 }
    const records = recordsOf(sheet, block, header && byRows)
    const by = keys.flatMap(({ col }) => col ?? [])
    const problem = byRows ? sortProblem(sheet, records, by) : mergedIn(sheet, block)
    if (problem) {
      void this.dialogs.alert(problem)
      return
    }
    const summaries = byRows ? summaryRows(sheet, records) : []
    const hasSummaries = summaries.length > 0
    const sort = (scope: Scope, withoutSubtotals: boolean): void => {
      let sorted = null as Sorted | null
      const change = (): true => {
        const area = (withoutSubtotals && removeSubtotals(sheet, block)) || block
        const inGroups = hasSummaries && summaryRows(sheet, recordsOf(sheet, area, header)).length > 0
        sorted = sortBlock(sheet, area, keys, { header, caseSensitive, byColumns: !byRows, inGroups })
        return true
      }
      const again = (): void => this.sortRange(range, keys, header, byRows, caseSensitive, label)
      const tellWrong = byRows ? noteSorting(sheet, records) : null
      const tellNearest = byRows ? noteNearest(sheet, records) : null
      const tellLeftOut = byRows ? noteEnds(this, sheet, records) : null
      if (!this.act(label, scope, change, again) || !sorted) return
      tellNearest?.()
      tellLeftOut?.()
      tellWrong?.(block, sorted)
      tellGap(this, block, 'sorted')
    }
    const own: Scope = { type: 'cells', sheet, rects: [block] }
    const hasSubtotals = hasSummaries && subtotalRows(sheet, block).length > 0
    // Only above the totals of the whole list there is anything to sort.
    const isOneGroup = (): boolean =>
      planSort(sheet, records, true).groups.filter(({ length }) => length > 1).length === 1 &&
      !summaries.some(r => hasTypedNumber(sheet, r, records))
    if (!hasSummaries || (!hasSubtotals && isOneGroup())) {
      sort(own, false)
      return
    }
    const choices = hasSubtotals ? ([IN_GROUPS, REMOVE, 'Cancel'] as const) : ([IN_GROUPS, 'Cancel'] as const)
    void this.dialogs.choice<(typeof choices)[number]>(HAS_TOTALS, choices).then(async answer => {
      if (answer === IN_GROUPS) sort(own, false)
      if (answer === REMOVE && (await mayRemove(this, block))) sort(rowsOf(sheet, block), true)
    })
  },
}
type Sorting = typeof operations
declare module '../../../app.ts' {
  interface App extends Sorting {}
}

export function installSorting(app: typeof App): void {
  extend(app, operations)
}
