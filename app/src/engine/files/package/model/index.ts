// The data model of other programs in packages: read into the workbook's own, and written back as it came until the
// user changes that.
import type { BookFeature, BookReading, PackageWriting } from '../features.ts'
import { hasOwnModel } from '../own-items.ts'
import { keepModel, madeSheet, modelSaid, otherConnections } from './kept.ts'
import type { DataModelFile } from './read.ts'

const MODEL_PART = 'xl/model/item.data'

/** A data model as its file has it, and the sheet tables that its tables have become. */
export interface FileModel extends DataModelFile {
  /** The name of a table on its sheet, by its name in the file. */
  tableOf(name: string): string | null
}

const LAST_VALUES = "opened the workbook's sheets and the last values of its PivotTables."

async function read(book: BookReading): Promise<void> {
  const { wb, warnings, remarks } = book
  const bytes = book.getBin(MODEL_PART)
  if (!bytes || hasOwnModel(book)) return
  const kept = keepModel(book, MODEL_PART)
  // What goes back into the file as it came isn't lost.
  const tell = (sentence: string): void => void (kept ? remarks : warnings).add(sentence)
  const { importExcelModel, ModelError, readDataModel } = await import('./later.ts')
  let made: ReturnType<typeof importExcelModel>['sheets'] = []
  try {
    const file = readDataModel(bytes)
    const { sheets, tableOf } = importExcelModel(wb, file, tell)
    book.model = { ...file, tableOf }
    made = sheets
  } catch (error) {
    wb.model = null
    tell(
      error instanceof ModelError
        ? `${error.message} Quintabel ${LAST_VALUES}`
        : `Quintabel couldn't read this workbook's Data Model; it ${LAST_VALUES}`,
    )
  }
  if (kept) wb.keptModel = { ...kept, said: modelSaid(wb.model), made: made.map(madeSheet) }
}

const CHANGED =
  'The Data Model was changed here: other programs will show the last values of its PivotTables, but not the model itself.'

const AS_VALUES = 'Other programs will show the last values of PivotTables over the Data Model.'

/** Whether a pivot table over the model is written as nothing but its cells, as other programs see it. */
const isAnyAsValues = ({ wb, pivotJobs: { back } }: PackageWriting): boolean =>
  wb.sheets.some(({ pivots }) => pivots.some(({ src, id }) => src.model && !back.tables.some(table => table.id === id)))

function addParts(out: PackageWriting): void {
  const { keptModel: kept } = out.wb
  if ((!kept || out.modelGoesBack) && isAnyAsValues(out)) out.options.onLoss?.(AS_VALUES)
  if (!kept) return
  const add = (type: string, path: string): string => out.rels.add(type, path.replace(/^xl\//, ''))
  if (out.modelGoesBack) add(kept.type, out.kept.add(kept.data))
  else out.options.onLoss?.(CHANGED)
  const { connections } = kept
  const text = connections && (out.modelGoesBack ? connections.part.text : otherConnections(kept))
  if (connections && text) add(connections.type, out.kept.add(connections.part, text))
}

export const dataModel: BookFeature = {
  read,
  addParts,
  write: { 'x15:dataModel': ({ wb, modelGoesBack }) => (modelGoesBack ? (wb.keptModel?.listed ?? '') : '') },
}
