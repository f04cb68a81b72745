// Remove Duplicates and Text to Columns: tools that write a block of cells again.
import { MAX_COLS, MAX_ROWS, numToText, parseAddr, toStr } from '../../../engine/core/index.ts'
import { contains, overlaps } from '../../../engine/core/rects.ts'
import { counted } from '../../../engine/core/texts.ts'
import { asTypedHere } from '../../../engine/edit/entries/signs.ts'
import { columnsOf, storeListed } from '../../../engine/edit/entries/store.ts'
import { removeRepeatedRows, repeatedEntries } from '../../../engine/edit/lists/duplicates.ts'
import { withColumnsBeside } from '../../../engine/edit/lists/entries-beside.ts'
import { showsData } from '../../../engine/edit/room.ts'
import { mergeProblem } from '../../../engine/edit/sort/plan.ts'
import { type SplitOptions, splitText } from '../../../engine/edit/split-text.ts'
import { formatValue, showsDays } from '../../../engine/format/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { OCCUPIED } from '../../window/messages.ts'
import { placesOf } from '../../window/undo/index.ts'
import { watchWriting } from '../notices/index.ts'
import { ENTRIES_STAYED } from './data-area.ts'
import { MERGED } from './sort/index.ts'

interface TextToColumnsOptions extends SplitOptions {
  /** Address of the first field; the first cell that is split when empty. */
  dest?: string
}

const NO_ROOM = 'The columns would reach beyond the end of the sheet. Choose another destination.'
const hasMerges = ({ merges }: Sheet, area: Rect): boolean => merges.some(merge => overlaps(merge, area))

/** The text of a cell that is split. That of a moment is its date and its time, whatever its format leaves out. */
export function textToSplit(sheet: Sheet, r: number, c: number): string {
  const value = sheet.getValue(r, c)
  if (typeof value !== 'number') return String(toStr(value))
  if (!showsDays(sheet.getStyle(r, c).numFmt)) return numToText(value)
  const minutes = value * 1440
  const time = Math.abs(minutes - Math.round(minutes)) < 1e-4 ? 'h:mm' : 'h:mm:ss'
  return formatValue(value, Number.isInteger(value) ? 'm/d/yyyy' : `m/d/yyyy ${time}`).text
}

const onlyFormulasDiffer = (count: number): string =>
  `Rows that repeat what was entered in earlier ones, with other results only in their formulas: ${count}. To remove them, choose only the columns without formulas.`

const STAYED = `${ENTRIES_STAYED} To keep them together, undo this and take them into the table first.`

const operations = {
  /** Takes rows out of a block of the active sheet whose values in some columns repeat an earlier row. */
  removeDuplicates(this: App, g: Rect, cols: readonly number[], header: boolean): void {
    const { sheet, dialogs } = this
    const block = { r1: header ? g.r1 + 1 : g.r1, c1: g.c1, r2: Math.min(g.r2, sheet.usedBounds().r2), c2: g.c2 }
    const problem = mergeProblem(sheet, block)
    if (problem) {
      void dialogs.alert(problem)
      return
    }
    const isTable = sheet.tables.some(table => contains(table, g))
    const leavesEntries = isTable && withColumnsBeside(sheet, g) !== null
    const result = this.act('Remove Duplicates', placesOf(sheet, [g]), () => {
      const found = removeRepeatedRows(sheet, block, cols, unseenRows(sheet))
      // Rows may have moved to where a filter hides them.
      if (found.removed > 0 && sheet.filteredRows.size > 0) this.computeFilteredRows(sheet)
      return found
    })
    if (!result) return
    const { removed, kept } = result
    const told =
      removed === 0
        ? 'No duplicate values found.'
        : `${counted(removed, 'duplicate value')} found and removed; ${counted(kept, 'unique value')} remain.`
    const alike = repeatedEntries(sheet, { ...block, r2: block.r2 - removed }, cols, unseenRows(sheet))
    const notes = [removed > 0 && leavesEntries && STAYED, alike > 0 && onlyFormulasDiffer(alike)]
    void dialogs.alert([told, ...notes.filter(Boolean)].join('\n\n'), 'Quintabel')
  },
  /** Splits the texts of a rectangle's first column into columns; asks before other data is replaced. */
  async textToColumns(this: App, g: Rect, options: TextToColumnsOptions): Promise<void> {
    const { sheet } = this
    const rows: string[][] = []
    for (let r = g.r1; r <= g.r2; r++) rows.push(splitText(textToSplit(sheet, r, g.c1), options))
    const width = rows.reduce((most, fields) => Math.max(most, fields.length), 1)
    const { r, c } = (options.dest && parseAddr(options.dest)) || { r: g.r1, c: g.c1 }
    const target = { r1: r, c1: c, r2: r + rows.length - 1, c2: c + width - 1 }
    const problem = target.r2 >= MAX_ROWS || target.c2 >= MAX_COLS ? NO_ROOM : hasMerges(sheet, target) ? MERGED : null
    if (problem) {
      void this.dialogs.alert(problem)
      return
    }
    if (showsData(sheet, target, { ...g, c2: g.c1 }) && !(await this.dialogs.confirm(OCCUPIED))) return
    // The question took its time.
    if (this.sheet !== sheet) return
    const unseen = unseenRows(sheet)
    // Lines that were pasted below a list are records of it only now.
    const tell = watchWriting(this, sheet, target, { from: { sheet, rect: g } })
    const split = (): true => {
      const { typed, read, haveCommas } = asTypedHere(rows)
      const columns = columnsOf(sheet, { r, c }, read, haveCommas)
      for (const [i, fields] of rows.entries()) {
        // What isn't split stays the number that it is.
        const isSame = fields.length === 1 && c === g.c1 && r === g.r1 && typeof sheet.getValue(r + i, c) === 'number'
        if (isSame || unseen.has(g.r1 + i)) continue
        for (const [j, field] of fields.entries()) {
          const entry = typed[i]![j]!
          storeListed(sheet, r + i, c + j, field, entry === null ? null : columns.typed(j, entry))
        }
      }
      widenForNumbers(this, sheet, target)
      return true
    }
    if (this.act('Text to Columns', { type: 'cells', sheet, rects: [target] }, split)) tell(null)
  },
}
type DataTools = typeof operations
declare module '../../app.ts' {
  interface App extends DataTools {}
}

export function installListTools(app: typeof App): void {
  extend(app, operations)
}
