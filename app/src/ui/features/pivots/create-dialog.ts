// The Create PivotTable dialog: which data, and where the pivot table goes.
import { absRange, parseAddr } from '../../../engine/core/index.ts'
import { newPivot, type PivotSrc, planPivot } from '../../../engine/data/pivot/index.ts'
import { withHiddenEnd } from '../../../engine/edit/filter/rows.ts'
import { listAt } from '../../../engine/edit/lists/list.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, choosesOption, complain, group, radio, refPicker, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import type { UndoStep } from '../../window/undo/index.ts'
import { loadModel } from '../data-model/index.ts'
import { mayWrite, type PivotPlace } from './index.ts'

const BAD_SOURCE = "The PivotTable source isn't valid. Type a table name, or a range with a header row (like A1:D20)."
const MODEL = "Use this workbook's Data Model"
const BAD_PLACE = 'Type the cell where the PivotTable should start, like H2.'

/** The text of the data around the active cell, or of the selection. */
function suggestedSource(app: App): string {
  const { wb, sheet, range, sel } = app
  const { r, c } = sel.active
  const table = wb.tableAt(sheet, r, c)
  if (table) return table.name
  const isOneCell = range.r1 === range.r2 && range.c1 === range.c2
  const area = isOneCell ? listAt(sheet, r, c) : withHiddenEnd(sheet, app.clipRange(range))
  return area ? absRange(area) : ''
}

/** The cell that a typed text names; on the active sheet when it names no sheet. Null when there is no such cell. */
export function placeIn(app: App, text: string): Required<PivotPlace> | null {
  const mark = text.lastIndexOf('!')
  const name = text
    .slice(0, Math.max(0, mark))
    .trim()
    .replace(/^=/, '')
    .replace(/^'(.*)'$/, (_, inner: string) => inner.replaceAll("''", "'"))
  const sheet = mark < 0 ? app.sheet : app.wb.getSheet(name)
  const at = parseAddr(
    text
      .slice(mark + 1)
      .replaceAll('$', '')
      .trim()
      .replace(/^=/, ''),
  )
  return sheet && at ? { sheet, r: at.r, c: at.c } : null
}

/** Whether the workbook's data model has a table. */
const hasModel = ({ wb: { model } }: App): boolean =>
  isRecord(model) && Array.isArray(model.tables) && model.tables.length > 0

const operations = {
  /** Asks for the data and the place of a new pivot table, and makes it. */
  async insertPivot(
    this: App,
    { model = false, chart = false }: { model?: boolean; chart?: boolean } = {},
  ): Promise<void> {
    const [ofCells, usesCells] = radio('pivotSource', 'Select a table or range', !model, 'cells')
    const [ofModel, usesModel] = radio('pivotSource', MODEL, model, 'model')
    const [source, sourceBox] = refPicker(this, suggestedSource(this), { withSheet: true })
    const [onNew] = radio('pivotPlace', 'New Worksheet', true, 'new')
    const [onExisting, isExisting] = radio('pivotPlace', 'Existing Worksheet', false, 'existing')
    const [place, placeBox] = refPicker(this, '', { single: true, withSheet: true })
    const [addToModel, addsToModel] = chk('Add this data to the Data Model')
    sourceBox.ariaLabel = 'Table or range'
    sourceBox.autofocus = true
    placeBox.ariaLabel = 'Location'
    placeBox.placeholder = 'For example H2'
    if (!hasModel(this)) {
      usesModel.disabled = true
      ofModel.title = 'Add a table to the Data Model first (Power Pivot → Add to Data Model).'
      ofModel.replaceChildren(
        usesModel,
        el('span', {}, MODEL, el('span', { class: 'muted' }, ' (it has no tables yet)')),
      )
    }
    choosesOption(source, usesCells)
    choosesOption(place, isExisting)

    let chosen: { src: PivotSrc; at: PivotPlace | null } | null = null
    let toModel: UndoStep | undefined
    const check = async (): Promise<boolean> => {
      let src: PivotSrc | null = usesModel.checked ? { model: true } : this.parsePivotSource(sourceBox.value)
      if (!src) return complain(sourceBox, BAD_SOURCE)
      const at = isExisting.checked ? placeIn(this, placeBox.value) : null
      if (isExisting.checked && !at) return complain(placeBox, BAD_PLACE)
      if (at && !(await mayWrite(this, planPivot(at.sheet, newPivot(this.wb, src, { r: at.r, c: at.c }))))) return false
      if (!src.model && addsToModel.checked) {
        await loadModel()
        if (this.tableForModel(src) === null) return false
        // One step takes back both.
        toModel = this.undo.undos.at(-1)
        src = { model: true }
      }
      chosen = { src, at }
      return true
    }
    const body = stack(
      group('Choose the data that you want to analyze', ofCells, source, ofModel),
      group('Choose where you want the PivotTable to be placed', onNew, onExisting, place),
      group('Choose whether you want to analyze multiple tables', addToModel),
    )
    if (!(await this.dialogs.form('Create PivotTable', body, { width: 360, check })) || !chosen) return
    const { src, at } = chosen
    if (this.createPivot(src, at, { chart: chart ? {} : undefined })) this.undo.join(toModel)
  },
}
type PivotDialogs = typeof operations
declare module '../../app.ts' {
  interface App extends PivotDialogs {}
}

export function installPivotDialogs(app: typeof App): void {
  extend(app, operations)
}
