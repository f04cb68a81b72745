// The data model in the window: every change of it is one step, after which the pivot tables over it show what holds
// then. Its window and dialogs load when they are first asked for.

import type { PivotOnSheet, PivotSrc } from '../../../engine/data/pivot/index.ts'
import { type DataModel, DaxError, ensureModel, tableForModel } from '../../../engine/workbook/model-record.ts'
import { isRect } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { extend, extendLater } from '../../compose.ts'
import { cellsOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'

/** Loads what calculates the data model. A workbook that has one needs it from its first moment. */
export const loadModel = (): Promise<unknown> => import('../../../engine/data/model/index.ts')

/** What shows the model at the moment, the latest last. */
const views: (() => void)[] = []

/** Has something that shows the model drawn again after every change of it, until the returned operation is called. */
export function followModel(draw: () => void): () => void {
  views.push(draw)
  return () => void views.splice(views.indexOf(draw), 1)
}

const modelPivots = (app: App): PivotOnSheet[] => app.allPivots().filter(({ pv }) => pv.src.model)

function scopeOf(pivots: readonly PivotOnSheet[]): Scope {
  const sheets = [...new Set(pivots.map(({ sheet }) => sheet))]
  return { ...WORKBOOK, changes: sheets.map(sheet => ({ type: 'pivots', sheet })) }
}

const operations = {
  /**
   * Changes the data model as one step and lays out the pivot tables over it. Gives what the change returns; undefined
   * when the model refuses it, and the user has been told why.
   */
  modelChanged<T>(this: App, label: string, change: (model: DataModel) => T): T | undefined {
    let refusal: DaxError | null = null
    let result: T | undefined
    const isMade = this.act(label, scopeOf(modelPivots(this)), () => {
      try {
        result = change(ensureModel(this.wb))
      } catch (failure) {
        if (!(failure instanceof DaxError)) throw failure
        // The model checks everything before it changes anything.
        refusal = failure
        return false
      }
      this.layoutPivots(modelPivots(this))
      return true
    })
    if (refusal !== null) void this.dialogs.alert((refusal as DaxError).message, 'Power Pivot')
    if (isMade !== true) return undefined
    this.renderPivotPane()
    for (const draw of [...views]) draw()
    return result
  },
  /** Puts a range or table into the data model; gives the name that it has there, null when it can't be. */
  tableForModel(this: App, source: PivotSrc): string | null {
    const sheet = source.s === undefined ? null : this.wb.sheetByUid(source.s)
    // A range becomes a table there.
    if (sheet && isRect(source) && this.refusesChange(cellsOf(sheet, [source]))) return null
    return this.modelChanged('Add to Data Model', () => tableForModel(this.wb, source)) ?? null
  },
}
type DataModelChanges = typeof operations
declare module '../../app.ts' {
  interface App extends DataModelChanges {}
}

export function installModel(app: typeof App): void {
  extend(app, operations)
  hearOfWorkbooks('dataModel', {
    async before(_, wb) {
      if (wb.model) await loadModel()
    },
  })
  extendLater(
    app,
    [
      'addToDataModel',
      'calcColumnDialog',
      'deleteMeasure',
      'deleteRelationship',
      'detectRelationshipsNow',
      'manageMeasuresDialog',
      'measureDialog',
      'newRelationshipDialog',
      'powerPivotWindow',
      'relationshipsDialog',
      'setRelActive',
    ],
    async () => (await import('./windows.ts')).installModelWindows(app),
  )
}
