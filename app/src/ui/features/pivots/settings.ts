// The name and the data of the pivot table at the active cell.
import { absRange, isSameName, quoteSheet } from '../../../engine/core/index.ts'
import { type PivotSrc, recordsBelow } from '../../../engine/data/pivot/index.ts'
import { isRect } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { complain, field, fields, refPicker, remark, stack } from '../../widgets/dialogs.ts'

/** A source as the user would type it; nothing for the data model. */
function sourceText({ wb }: App, src: PivotSrc): string {
  if (src.table !== undefined) return src.table
  const name = src.s === undefined ? undefined : wb.sheetByUid(src.s)?.name
  return isRect(src) ? (name === undefined ? '' : `${quoteSheet(name)}!`) + absRange(src) : ''
}

const operations = {
  /** Names the pivot table at the active cell; false when the name is refused. */
  renamePivotUI(this: App, typed: string): boolean {
    const pivot = this.pivotHere()
    if (!pivot) return false
    const name = typed.trim()
    if (name === '' || name === pivot.name) return true
    if (this.allPivots().some(({ pv }) => pv !== pivot && isSameName(pv.name, name))) {
      void this.dialogs.alert('A PivotTable with that name already exists.')
      return false
    }
    this.updatePivot(pivot, 'Rename PivotTable', changed => {
      changed.name = name
    })
    return true
  },
  /** Asks for other data for the pivot table at the active cell. */
  async changePivotSource(this: App): Promise<void> {
    const pivot = this.pivotHere()
    if (!pivot) return
    const { src: before } = pivot
    const more = recordsBelow(this.wb, pivot)
    // Users come here after they have added records, and want to see them.
    const proposed = isRect(before) ? { ...before, r2: before.r2 + more } : before
    const [source, box] = refPicker(this, sourceText(this, proposed), { withSheet: true })
    const check = (): boolean => this.parsePivotSource(box.value) !== null || complain(box, "That source isn't valid.")
    const body = stack(
      fields(field('Table or range:', source)),
      more > 0 && remark('The range now goes down to the last row of the list.'),
    )
    if (!(await this.dialogs.form('Change PivotTable Data Source', body, { width: 380, check }))) return
    const src = this.parsePivotSource(box.value)
    if (!src) return
    this.updatePivot(pivot, 'Change Data Source', changed => {
      changed.src = src
    })
  },
}
type PivotSettings = typeof operations
declare module '../../app.ts' {
  interface App extends PivotSettings {}
}

export function installPivotSettings(app: typeof App): void {
  extend(app, operations)
}
