// The advanced filter as a command: the list is filtered where it is, or what it would show is copied elsewhere.
import { MAX_COLS, MAX_ROWS } from '../../../../engine/core/index.ts'
import { counted, messageOf } from '../../../../engine/core/texts.ts'
import { areaProblem } from '../../../../engine/edit/area-problem.ts'
import { readValues, writeValues } from '../../../../engine/edit/blocks/block-values.ts'
import { advancedRows } from '../../../../engine/edit/filter/advanced.ts'
import { listAt, listIn } from '../../../../engine/edit/lists/list.ts'
import { showsData } from '../../../../engine/edit/room.ts'
import type { CellValue, Rect, SheetRect, Style } from '../../../../engine/types.ts'
import { dataBottom } from '../../../../engine/workbook/region.ts'
import type { CellAt } from '../../../../engine/workbook/selection.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import { widenForNumbers } from '../../../sheet/fitting/columns.ts'
import {
  absoluteText,
  chk,
  choosesOption,
  complain,
  field,
  fields,
  group,
  radios,
  refPicker,
  remark,
  stack,
} from '../../../widgets/dialogs.ts'
import { $$, toast } from '../../../widgets/index.ts'
import { OCCUPIED } from '../../../window/messages.ts'
import { settingOf } from '../../../window/undo/index.ts'
import { isOneCell } from '../data-area.ts'

const NO_LIST = "The list range isn't valid."
const NO_CRITERIA = 'The criteria range needs a heading row and at least one row of conditions.'
const NO_PLACE = 'Type where to copy the results, like $J$1.'
const NO_ROOM = 'The results would reach beyond the end of the sheet. Choose another destination.'
const HINT =
  'Criteria: put column headings in the first row and conditions below them, like >500 or Ilion. Conditions on the same row must all match; each row is another choice.'

const ACTIONS = [
  ['filter', 'Filter the list, in place'],
  ['copy', 'Copy to another location'],
] as const

/** Copies records with their headings as values. */
async function copyRecords(app: App, list: SheetRect, rows: readonly number[], to: CellAt): Promise<void> {
  const from = list.sheet
  const sheet = app.wb.sheetByUid(to.uid) ?? app.sheet
  const width = list.c2 - list.c1 + 1
  const c2 = to.c + width - 1
  if (to.r + rows.length >= MAX_ROWS || c2 >= MAX_COLS) {
    void app.dialogs.alert(NO_ROOM)
    return
  }
  // An earlier, longer result goes: as high as the list, or higher where the list was longer then.
  const head = { r1: to.r, c1: to.c, r2: to.r, c2 }
  const isRepeated = readValues(from, { ...list, r2: list.r1 }).every(
    (text, i) => sheet.getValue(to.r, to.c + i) === text,
  )
  const bottom = Math.max(to.r + list.r2 - list.r1, isRepeated ? dataBottom(sheet, head) : 0)
  const block = { ...head, r2: Math.min(bottom, MAX_ROWS - 1) }
  const problem = areaProblem(sheet, block, null, true)
  if (problem && problem.kind !== 'data') {
    void app.dialogs.alert(`The results would cover ${problem.what}. Choose another destination.`)
    return
  }
  const scope = { type: 'cells', sheet, rects: [block] } as const
  if (app.refusesChange(scope)) return
  if (showsData(sheet, block) && !(await app.dialogs.confirm(OCCUPIED))) return
  const values: CellValue[] = []
  const styles: (Style | undefined)[] = []
  for (const r of [list.r1, ...rows]) {
    for (let c = list.c1; c <= list.c2; c++) {
      const style = from.getStyle(r, c)
      values.push(from.getValue(r, c))
      styles.push(Object.keys(style).length > 0 ? style : undefined)
    }
  }
  const cells = (block.r2 - block.r1 + 1) * width
  while (values.length < cells) values.push(null)
  const styleAt = (i: number): Style | undefined =>
    styles[i] ?? sheet.getCell(to.r + Math.floor(i / width), to.c + (i % width))?.style
  const copy = (): void => {
    writeValues(sheet, to, width, values, styleAt)
    widenForNumbers(app, sheet, block)
  }
  if (!app.act('Advanced Filter', scope, copy)) return
  toast(`${counted(rows.length, 'record')} copied.`)
}

const operations = {
  /**
   * Shows only the records of a list that meet the criteria, or copies them to a place. Ranges without a sheet are on
   * the active one; a list that is filtered where it is must be there with its criteria.
   */
  async runAdvancedFilter(
    this: App,
    list: Rect & Partial<SheetRect>,
    criteria: (Rect & Partial<SheetRect>) | null,
    dest: { r: number; c: number; uid?: number } | null,
    unique: boolean,
  ): Promise<void> {
    const { sheet } = this
    const source = { sheet, ...list }
    let rows: number[]
    try {
      rows = advancedRows(source, criteria && { sheet, ...criteria }, unique)
    } catch (failure) {
      void this.dialogs.alert(messageOf(failure))
      return
    }
    if (dest) {
      await copyRecords(this, source, rows, { uid: sheet.uid, ...dest })
      return
    }
    const { r1, c1, r2, c2 } = list
    const crit = criteria && { r1: criteria.r1, c1: criteria.c1, r2: criteria.r2, c2: criteria.c2 }
    const change = (): void => {
      sheet.advFilter = { r1, c1, r2, c2, crit, unique }
      this.computeFilteredRows(sheet)
    }
    if (!this.act('Advanced Filter', settingOf(sheet, 'filter'), change)) return
    this.leaveFiltered()
    this.showFound(rows, r2 - r1)
  },
  /** Asks for a list, its criteria and what to do with the records that meet them. */
  async advancedFilterDialog(this: App): Promise<void> {
    const { sheet, sel } = this
    const { r, c } = sel.active
    const list = isOneCell(this) ? listAt(sheet, r, c) : listIn(sheet, this.clipRange(this.range))
    const known = sheet.advFilter?.crit
    const action = radios(ACTIONS, 'filter')
    const [listField, listBox] = refPicker(this, list ? absoluteText(list) : '')
    const [critField, critBox] = refPicker(this, known ? absoluteText(known) : '')
    const [destField, destBox] = refPicker(this, '', { single: true })
    critBox.placeholder = 'For example $G$1:$H$2'
    destBox.placeholder = 'For example $J$1'
    const copies = $$('input', action.element)[1]
    if (copies instanceof HTMLInputElement) choosesOption(destField, copies)
    const [uniqueLabel, unique] = chk('Unique records only')
    const body = stack(
      group('Action', action.element),
      fields(field('List range:', listField), field('Criteria range:', critField), field('Copy to:', destField)),
      uniqueLabel,
      remark(HINT),
    )
    /** The cells that a box names, of whole columns the used ones. */
    const cellsIn = (box: HTMLInputElement, least: number): SheetRect | null => {
      const cells = this.parseRefText(box.value.replace(/^\s*=/, ''))
      if (!cells || (action.value === 'filter' && cells.sheet !== sheet)) return null
      const r2 = Math.min(cells.r2, Math.max(cells.sheet.usedBounds().r2, cells.r1))
      return r2 - cells.r1 + 1 >= least ? { ...cells, r2 } : null
    }
    const check = (): boolean => {
      const source = cellsIn(listBox, 2)
      if (!source) return complain(listBox, NO_LIST)
      const criteria = critBox.value.trim() === '' ? null : cellsIn(critBox, 2)
      if (!criteria && critBox.value.trim() !== '') return complain(critBox, NO_CRITERIA)
      if (action.value === 'copy' && !this.parseRefText(destBox.value)) return complain(destBox, NO_PLACE)
      try {
        advancedRows(source, criteria, false)
      } catch (failure) {
        return complain(critBox, messageOf(failure))
      }
      return true
    }
    if (!(await this.dialogs.form('Advanced Filter', body, { width: 440, check }))) return
    const to = action.value === 'copy' ? this.parseRefText(destBox.value) : null
    const dest = to && { r: to.r1, c: to.c1, uid: to.sheet.uid }
    await this.runAdvancedFilter(cellsIn(listBox, 2)!, cellsIn(critBox, 2), dest, unique.checked)
  },
}
type AdvancedFiltering = typeof operations
declare module '../../../app.ts' {
  interface App extends AdvancedFiltering {}
}

export function installAdvancedFilter(app: typeof App): void {
  extend(app, operations)
}
