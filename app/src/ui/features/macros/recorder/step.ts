// One undo step of a window that records: what its command was asked to do, and what the sheet was like before.

import { isWholeCol } from '../../../../engine/core/rects.ts'
import { fieldsOf } from '../../../../engine/snapshot/side-data.ts'
import type { Rect } from '../../../../engine/types.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { SheetField } from '../../../../engine/workbook/sheet-fields.ts'
import type { App } from '../../../app.ts'
import { type Scope, sidesOf, type UndoStep } from '../../../window/undo/index.ts'
import type { Asked } from './asked.ts'
import type { Place } from './script.ts'
import { addressesOf, addressOf, relativeRange } from './writing.ts'

export class RecordedStep {
  readonly app: App
  readonly scope: Scope
  readonly step: UndoStep
  /** What was selected when it began. */
  readonly at: Place
  readonly relative: boolean
  readonly asked: Asked
  /** The sheet that was active, as it is now. */
  readonly sheet: Sheet

  constructor(app: App, scope: Scope, step: UndoStep, at: Place, relative: boolean, asked: Asked) {
    this.app = app
    this.scope = scope
    this.step = step
    this.at = at
    this.relative = relative
    this.asked = asked
    this.sheet = app.wb.sheetByUid(at.uid) ?? app.sheet
  }

  get label(): string {
    return this.step.label
  }
  /** The cells that the step names, where it names any. */
  get rects(): readonly Rect[] {
    return this.scope.type === 'cells' ? this.scope.rects : []
  }
  /** Fields of a sheet, the active one unless given, as they were before the step. */
  before<K extends SheetField>(names: readonly K[], uid: number = this.sheet.uid): Pick<Sheet, K> | null {
    const side = sidesOf(this.step.before).find(([own]) => own === uid)?.[1]
    return side ? fieldsOf(side, names) : null
  }
  /** Whether the step changed a field of the active sheet. */
  changes(field: SheetField): boolean {
    return this.changedFields.includes(field)
  }
  /** Names of the fields of the active sheet that the step changed. */
  get changedFields(): string[] {
    const sideOf = (part: UndoStep['before']): object =>
      sidesOf(part).find(([uid]) => uid === this.sheet.uid)?.[1] ?? {}
    const before = new Map(Object.entries(sideOf(this.step.before)))
    return Object.entries(sideOf(this.step.after)).flatMap(([name, value]) =>
      before.get(name) === value ? [] : [name],
    )
  }

  /** Cells of the active sheet, as a macro names them. */
  cells(...areas: readonly Readonly<Rect>[]): string {
    return this.relative ? relativeRange(areas, this.at.active) : `Range("${addressesOf(areas)}")`
  }
  /** The same with dollar signs, for what keeps the address. */
  fixed(area: Readonly<Rect>): string {
    return this.relative ? relativeRange([area], this.at.active) : `Range("${addressOf(area, true)}")`
  }
  /** The range that was selected last: some commands act on no others. */
  get current(): string {
    const { ranges } = this.at
    return ranges.length > 1 ? this.cells(ranges.at(-1)!) : 'Selection'
  }
  /** The same without the rows that a filter hides. */
  get currentShown(): string {
    return hidesRows(this, this.at.ranges.at(-1)!) ? `${this.current}.SpecialCells(xlCellTypeVisible)` : this.current
  }
  /** What is selected, without the rows that a filter hides. */
  get shown(): string {
    const { ranges } = this.at
    return ranges.some(range => hidesRows(this, range)) ? 'Selection.SpecialCells(xlCellTypeVisible)' : 'Selection'
  }
  /** The selected cells that formats go to: hidden rows get none, except for those of whole columns. */
  get formatted(): string {
    return this.at.ranges.some(isWholeCol) ? 'Selection' : this.shown
  }
}

/**
 * Whether a filter hides rows of a range, this time or the next: it hid some before the step, and the records that it
 * leaves, which may stand together now, are others then.
 */
export function hidesRows(step: RecordedStep, { r1, r2 }: Readonly<Rect>): boolean {
  const { filteredRows = step.sheet.filteredRows } = step.before(['filteredRows']) ?? {}
  return r2 > r1 && filteredRows.size > 0
}
