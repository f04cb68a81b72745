// The data model of other programs in packages.
import type { BookFeature, BookReading } from '../features.ts'
import { hasOwnModel } from '../own-items.ts'
import type { DataModelFile } from './read.ts'

export const MODEL_PART = 'xl/model/item.data'

/** A data model as its file has it, and the sheet tables that its tables have become. */
export interface FileModel extends DataModelFile {
  /** The name of a table on its sheet, by its name in the file. */
  tableOf(name: string): string | null
}

const UNREADABLE =
  "Quintabel couldn't read this workbook's Data Model; it opened its sheets and the last values of its PivotTables."

async function read(book: BookReading): Promise<void> {
  const bytes = book.getBin(MODEL_PART)
  if (!bytes || hasOwnModel(book)) return
  const { importExcelModel, ModelError, readDataModel } = await import('./later.ts')
  try {
    const file = readDataModel(bytes)
    const { tableOf } = importExcelModel(book.wb, file, sentence => book.warnings.add(sentence))
    book.model = { ...file, tableOf }
  } catch (error) {
    book.wb.model = null
    const last = " Quintabel opened the workbook's sheets and the last values of its PivotTables."
    book.warnings.add(error instanceof ModelError ? error.message + last : UNREADABLE)
  }
}

export const dataModel: BookFeature = { read }
