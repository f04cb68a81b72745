// Opens workbooks of the .xls format, as programs have written it since 1997: a stream of records in a compound file,
// which may have a password, beside the macros. Files that are something else say what they are.

import { type CfbNode, cfbFind, isCfb, readCfbTree } from '../../core/compound-file.ts'
import { writeCfb } from '../../core/compound-file-write.ts'
import { utf8Text } from '../../core/platform.ts'
import { Warnings } from '../../core/warnings.ts'
import { isEncryptedPackage } from '../../encryption/encrypted-package.ts'
import { PasswordError } from '../../encryption/password-error.ts'
import { waitOnlyForMacros } from '../../macros/calls/kept.ts'
import { reconcileVba } from '../../macros/project/documents.ts'
import { takeMacros } from '../../macros/project/read.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { readXlsx } from '../package/index.ts'
import type { ReadingOptions } from '../package/reading.ts'
import { KEPT_VALUES } from '../package/sheet/cells.ts'
import { checkLock, DEFAULT_XLS_PASSWORD, decryptXlsStream, UnknownCipher, xlsFilePass } from './decryption.ts'
import { EXCEL_95, TOO_OLD, UNKNOWN_FILE, XlsError, XlsPasswordError } from './errors.ts'
import { readProperties } from './properties.ts'
import { readStream } from './workbook.ts'

/** What begins the streams of versions 2 to 4, which stand alone. */
const isOldStream = (bytes: Uint8Array): boolean => bytes[0] === 0x09 && [0, 2, 4, 8].includes(bytes[1] ?? -1)

/** Says what a file is that is no compound file. */
function sayWhatElse(bytes: Uint8Array): never {
  if (isOldStream(bytes)) throw new XlsError(`This is an Excel 2.0-4.0 workbook, ${TOO_OLD}`)
  if (utf8Text(bytes.subarray(0, 512)).trimStart().startsWith('<')) {
    throw new XlsError(
      'This file has an .xls name but is really a web page or XML file. Open it in Excel and save it as an Excel Workbook (.xlsx), then open that in Quintabel.',
    )
  }
  throw new XlsError(UNKNOWN_FILE)
}

/** The parts of a file. */
function partsOf(bytes: Uint8Array): CfbNode {
  if (!isCfb(bytes)) sayWhatElse(bytes)
  try {
    return readCfbTree(bytes)
  } catch {
    throw new XlsError('This file is damaged: the part that lists its contents is missing. It may not be whole.')
  }
}

/** The stream that holds the workbook. */
function workbookStream(root: CfbNode): Uint8Array {
  if (cfbFind(root, 'EncryptedPackage')) {
    throw new XlsError('This is a password-protected Excel workbook (.xlsx inside an .xls name).')
  }
  const stream = cfbFind(root, 'Workbook')?.data
  if (stream) return stream
  if (cfbFind(root, 'Book')) throw new XlsError(EXCEL_95)
  throw new XlsError('This file is not an Excel workbook (it has no workbook inside).')
}

const isZip = (bytes: Uint8Array): boolean => bytes[0] === 0x50 && bytes[1] === 0x4b

/** Whether an .xls file is a workbook package by another name, which may have a password. */
export const isPackage = (bytes: Uint8Array): boolean => isZip(bytes) || isEncryptedPackage(bytes)

export interface XlsOptions extends ReadingOptions {
  password?: string | undefined
}

/** Says that no password would help, in place of the failure that says so to programs. */
function saySealed(failure: unknown): never {
  if (!(failure instanceof UnknownCipher)) throw failure
  throw new XlsError(
    "This workbook is encrypted in a way Quintabel can't open. Open it in Excel, remove the password and save it, then try again.",
  )
}

async function unlocked(stream: Uint8Array, password: string | undefined): Promise<Uint8Array> {
  const lock = xlsFilePass(stream)
  if (!lock) return stream
  try {
    return await decryptXlsStream(stream, lock, password ?? DEFAULT_XLS_PASSWORD)
  } catch (failure) {
    if (password === undefined && failure instanceof PasswordError) throw new XlsPasswordError()
    return saySealed(failure)
  }
}

/** Whether a password opens a workbook: throws a `PasswordError` for a wrong one, and returns it otherwise. */
export async function checkXlsPassword(bytes: Uint8Array, password: string): Promise<string> {
  const lock = xlsFilePass(workbookStream(partsOf(bytes)))
  if (lock) await checkLock(lock, password).catch(saySealed)
  return password
}

/**
 * Reads an .xls file. Throws an `XlsError` when it is none that can be opened, an `XlsPasswordError` when it has a
 * password and none was given, and a `PasswordError` when that is wrong.
 */
export async function readXls(bytes: Uint8Array, { progress, password }: XlsOptions = {}): Promise<Workbook> {
  if (isZip(bytes)) return readXlsx(bytes, { progress })
  const root = partsOf(bytes)
  const stream = await unlocked(workbookStream(root), password)
  const wb = await readStream(stream, cfbFind(root, 'Ctls')?.data ?? null, progress)
  readProperties(root, wb.props)
  readMacros(wb, root)
  return wb
}

/** Takes over the macro project, which is a compound file of its own in packages. */
function readMacros(wb: Workbook, root: CfbNode): void {
  const project = cfbFind(root, '_VBA_PROJECT_CUR')
  if (!project) return
  const warnings = new Warnings(wb.importWarnings)
  takeMacros(wb, writeCfb({ ...project, name: 'Root Entry', type: 'root' }), warnings)
  reconcileVba(wb)
  wb.importWarnings = [...warnings]
  wb.importFailures = [...wb.importFailures, ...warnings.failures]
  if (waitOnlyForMacros(wb)) wb.importRemarks = wb.importRemarks.filter(remark => remark !== KEPT_VALUES)
}
