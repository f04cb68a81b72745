// Workbooks in binary files: packages, and the .xls format, whose reader is loaded with the first of its files.
import type { Workbook } from '../../../engine/index.ts'
import { FileError } from './file-error.ts'
import type { PackedFile, Reader } from './formats.ts'
import { notesOf } from './load-notes.ts'
import { readPackage } from './packages.ts'
import { fileNameOf } from './paths.ts'

const begins = (bytes: Uint8Array, ...start: number[]): boolean => start.every((byte, i) => bytes[i] === byte)

/** Reads a workbook as what it is: old ones and packages often go by each other's names. */
export const readPacked: Reader<PackedFile> = (app, file, box) => {
  const bytes = file.bytes ?? Uint8Array.fromBase64(file.base64)
  const isLegacy = begins(bytes, 0xd0, 0xcf) || (file.kind === 'xls' && !begins(bytes, 0x50, 0x4b))
  // To copy the record of a file that has its bytes would turn them into a text.
  return (isLegacy ? readLegacy : readPackage)(app, file.bytes ? file : { ...file, bytes }, box)
}

const readLegacy: Reader<PackedFile> = async (app, file, box) => {
  const bytes = file.bytes ?? Uint8Array.fromBase64(file.base64)
  // A package with a password looks like an old workbook.
  const { isPackage, readXls, checkXlsPassword, XlsError, XlsPasswordError } = await import(
    '../../../engine/files/legacy/index.ts'
  )
  if (isPackage(bytes)) return readPackage(app, file, box)

  const open = (password?: string): Promise<Workbook> =>
    readXls(bytes, { password, progress: box?.progress }).catch(failure => {
      throw failure instanceof XlsError ? new FileError(failure.message) : failure
    })
  let password: string | undefined
  const wb = await open().catch(async failure => {
    if (!(failure instanceof XlsPasswordError)) throw failure
    const { pw } = await app.askOpenPassword(fileNameOf(file.path), tried => checkXlsPassword(bytes, tried))
    password = pw
    return open(pw)
  })
  const notes = notesOf(wb)
  notes.warnings = wb.importWarnings
  notes.remarks = wb.importRemarks
  notes.untitled = true
  if (password !== undefined) notes.password = password
  return wb
}
