// What a reader learns about a workbook besides its contents, kept beside it. Nothing of it is ever saved with
// the workbook.
import type { TextEncoding } from '../../../../bridge.ts'
import type { TextSource } from '../../../engine/files/text/source.ts'
import type { Workbook } from '../../../engine/index.ts'

/** A text file as it was opened. */
export interface TextFile extends TextSource {
  path: string
  /** A first line that only names the separator: no cells show it. */
  head: string
  encoding: TextEncoding | undefined
  /** The number of the sheet that shows it. */
  sheet: number
  /** How many formulas stand in it. */
  formulas: number
}

/** The edit of a cell that was open, and its text. */
export interface OpenEdit {
  /** The number of the cell's sheet. */
  sheet: number
  r: number
  c: number
  text: string
}

export interface LoadNotes {
  /** The password that opened the file. */
  password?: string
  /** What was changed on the way in, one sentence each. */
  warnings?: readonly string[]
  /** What shows or works otherwise here, while the file keeps it. */
  remarks?: readonly string[]
  /** What passes by once the workbook shows. */
  hint?: string
  /** Pivot tables must be laid out before the workbook shows. */
  layOutPivots?: boolean
  /** Name of the starter template that the workbook was built from. */
  templateName?: string
  /** The file cannot take the workbook back whole: saving asks for another name. */
  untitled?: boolean
  /** When the file of a recovered workbook was changed last, as far as the window knew that kept the copy. */
  fileTime?: number
  /** Where the file of a recovered workbook is: links to files beside it are named from there. */
  filePath?: string
  /** What was being typed when a recovered workbook was kept. */
  typing?: OpenEdit
  /** The text file that the workbook came from: saving over it keeps all that was not changed. */
  textFile?: TextFile
}

const notes = new WeakMap<Workbook, LoadNotes>()

/** The notes of a workbook, to read and to add to. */
export function notesOf(wb: Workbook): LoadNotes {
  let found = notes.get(wb)
  if (!found) {
    found = {}
    notes.set(wb, found)
  }
  return found
}
