// The program's own files: the saved record of the workbook with what the window adds to it, as JSON,
// inside an envelope when the document has a password. The host compresses it.

import type { OpenedFile } from '../../../../bridge.ts'
import { refilter } from '../../../engine/edit/filter/refilter.ts'
import { readDamaged, unpackDamaged } from '../../../engine/files/damaged-record.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'
import { deserializing, vbaToData, type WorkbookData } from '../../../engine/workbook/record.ts'
import { copySelection } from '../../../engine/workbook/selection.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { inSlices } from '../../window/lasting.ts'
import { loadModel } from '../data-model/index.ts'
import { notesOf, type OpenEdit } from './load-notes.ts'
import type { OpeningBox } from './opening-box.ts'
import { fileNameOf } from './paths.ts'
import { refuseHuge } from './record-size.ts'

/** One of the program's own files, as the host hands it over. */
export type OwnFile = Extract<OpenedFile, { kind: 'quinta' }>

/** The saved workbook as the program's own files hold it. */
export interface NativeRecord extends WorkbookData {
  /** The calculation mode as chosen: "auto", "semi" (automatic except for data tables) or "manual". */
  calcModeDetail?: string
  /** What the workbook's file holds and the workbook does not, one sentence each: in recovery copies. */
  lost?: readonly string[]
  /** When the workbook's file was changed last, as far as its window knew: in recovery copies. */
  fileTime?: number
  /** The workbook's file: in recovery copies. */
  filePath?: string
  /** What was being typed into a cell: in recovery copies. */
  typing?: OpenEdit
}

const isWorkbookData = (data: unknown): data is NativeRecord => isRecord(data) && Array.isArray(data.sheets)

/** Whether a text is a native file that was not compressed. */
export const looksNative = (text: string): boolean => /^\s*\{\s*"app"\s*:\s*"Quintabel"/.test(text)

const FOREIGN = 'This file is not an Quintabel workbook.'

const DAMAGED = 'The file is damaged or incomplete.'
const READ_IN_PART =
  'This file is damaged: some of it is missing. Quintabel opened what it could read as a new workbook, in which some numbers and texts may be wrong: when you save, your file is not changed.'

/** The record in a text; of a damaged one what can still be read. */
function parse(text: string): unknown {
  const json = text.trim()
  if (json === '') throw new Error('The file is empty.')
  if (!json.startsWith('{')) throw new Error(FOREIGN)
  refuseHuge(json)
  try {
    return JSON.parse(json)
  } catch {
    const data = readDamaged(json)
    if (isRecord(data)) damaged.add(data)
    return data
  }
}
/** Records that are not all there. */
const damaged = new WeakSet<object>()

/** Leaves out the sheets that can't be read; false when all of the record is there. */
function leaveOutDamaged(data: NativeRecord): boolean {
  const sheets = data.sheets.filter(sheet => isRecord(sheet) && Array.isArray(sheet.cells))
  if (sheets.length === data.sheets.length && !damaged.has(data)) return false
  if (!sheets.some(({ cells }) => cells.length > 0)) throw new Error(DAMAGED)
  data.sheets = sheets
  return true
}

/** Reads one of the program's own files; of a damaged one all that is left, as a new workbook. */
export async function readOwnFile(app: App, { text, bytes, path }: OwnFile, box: OpeningBox | null): Promise<Workbook> {
  const isDamaged = bytes !== undefined && bytes.length > 0
  const readable = isDamaged ? await unpackDamaged(bytes) : text
  if (isDamaged && readable.trim() === '') throw new Error(DAMAGED)
  const wb = await readNative(app, readable, fileNameOf(path), box)
  if (isDamaged) noteDamage(wb)
  return wb
}

function noteDamage(wb: Workbook): void {
  wb.isDamaged = true
  Object.assign(notesOf(wb), { untitled: true, warnings: [READ_IN_PART] })
}

/**
 * Builds the workbook of a native file's text, asking for the password when it has one. `name` is the file's; with a
 * box the window shows how far it is.
 */
export async function readNative(app: App, text: string, name: string, box: OpeningBox | null): Promise<Workbook> {
  let data = parse(text)
  let password: string | undefined
  if (!isRecord(data) || data['app'] !== 'Quintabel') throw new Error(FOREIGN)
  const opened = await app.openEncryptedQuinta(data, name)
  if (opened) {
    data = parse(opened.text)
    password = opened.password
  }
  if (!isWorkbookData(data)) throw new Error(DAMAGED)
  const isDamaged = leaveOutDamaged(data)
  if (data.model) await loadModel()
  const wb = await inSlices(deserializing(data), done =>
    box?.progress(done < 1 ? { sheet: 1, sheets: 1, done } : { phase: 'calc' }),
  )
  // Files of earlier versions don't say which rows their filters hide.
  for (const [i, sheet] of wb.sheets.entries()) if (!data.sheets[i]?.filteredRows) refilter(sheet)
  if (typeof data.calcModeDetail === 'string') wb.calcModeDetail = data.calcModeDetail
  if (Array.isArray(data.lost)) wb.importWarnings = data.lost.filter(sentence => typeof sentence === 'string')
  if (typeof data.fileTime === 'number') notesOf(wb).fileTime = data.fileTime
  if (typeof data.filePath === 'string') notesOf(wb).filePath = data.filePath
  if (data.typing) notesOf(wb).typing = data.typing
  if (password !== undefined) notesOf(wb).password = password
  if (isDamaged) noteDamage(wb)
  return wb
}

/** The document as the program's own files hold it: a record of the workbook with what the window adds. */
export function nativeRecord(app: App, data: NativeRecord = app.wb.serialize()): NativeRecord {
  const { wb, sheet, options, selections } = app
  data.active = wb.sheets.indexOf(sheet)
  if (data.props) {
    data.props.modified = new Date().toISOString()
    data.props.lastAuthor = options.userName
  }
  if (wb.calcModeDetail !== undefined) data.calcModeDetail = wb.calcModeDetail
  if (wb.vba) data.vba = vbaToData(wb.vba, true)
  for (const [i, { uid }] of wb.sheets.entries()) {
    const selection = selections.get(uid)
    Object.assign(data.sheets[i]!, { sel: selection ? copySelection(selection) : null })
  }
  return data
}
