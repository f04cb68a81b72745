// Workbook packages (.xlsx, .xlsm and templates) as the window opens and saves them.

import { pause } from '../../../engine/core/platform.ts'
import { isControlObject } from '../../../engine/drawing/controls.ts'
import { richIn } from '../../../engine/drawing/rich/payload.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { Notice, PackedFile, Reader, Writer } from './formats.ts'
import { notesOf } from './load-notes.ts'
import { Unpacker } from './unpacker.ts'

/** A workbook with a password is a compound file that holds the encrypted package. */
const isCompound = (bytes: Uint8Array): boolean => bytes[0] === 0xd0 && bytes[1] === 0xcf

export const readPackage: Reader<PackedFile> = async (app, file, box) => {
  const { path } = file
  let bytes = file.bytes ?? Uint8Array.fromBase64(file.base64)
  let password: string | undefined
  if (isCompound(bytes)) {
    const opened = await app.openEncryptedXlsx(bytes, path)
    if (opened) ({ bytes, password } = opened)
  }
  const { readXlsx } = await import('../../../engine/files/package/index.ts')
  const unpacker = new Unpacker()
  const options = { progress: box?.progress, unpackBeside: unpacker.unpack }
  const wb = await readXlsx(bytes, options).finally(() => unpacker.close())
  const notes = notesOf(wb)
  notes.warnings = wb.importWarnings
  notes.remarks = wb.importRemarks
  if (wb.isDamaged) notes.untitled = true
  notes.layOutPivots = wb.sheets.some(({ pivots }) => pivots.some(({ stale }) => stale))
  if (password !== undefined) notes.password = password
  return wb
}

const NO_VIEWS =
  'Excel turns off Custom Views in workbooks that have tables, so your custom views were not put in the Excel file. Save as .quinta too to keep them.'

const NO_CHANGES = 'The list of changes is kept in .quinta files only. Save as .quinta too to keep it.'

const OWN_FORMS = 'UserForms made in Quintabel show only in Quintabel: other programs find their code, but no form.'
const OWN_CONTROLS =
  'ActiveX controls made in Quintabel become form controls in other programs, which run none of their code.'

/** What other programs can't do with the macros of a package, though they are all there. */
function onlyHere({ sheets, vba }: Workbook): string[] {
  const modules = vba?.modules ?? []
  const hasForms = modules.some(({ kind, excelDesigner }) => kind === 'form' && !excelDesigner)
  const hasControls = sheets.some(sheet => {
    const code = modules.find(({ name }) => name.toLowerCase() === sheet.codeName?.toLowerCase())?.code ?? ''
    return objectsOf(sheet).some(o => isControlObject(o) && o.control.activeX && !o.ocx && code.includes(`${o.name}_`))
  })
  return [...(hasForms ? [OWN_FORMS] : []), ...(hasControls ? [OWN_CONTROLS] : [])]
}

/** Writes the document as a package; only one with macros keeps the macro project. */
export const packageWriter =
  (macros: boolean): Writer =>
  async app => {
    const { wb, sheet, options, selections } = app
    const { writeXlsx } = await import('../../../engine/files/package/index.ts')
    const losses = new Set<string>()
    // Other programs show the pictures that are in the file.
    if (wb.sheets.some(own => richIn(objectsOf(own)).length > 0)) await app.refreshPictures()
    const bytes = await writeXlsx(wb, {
      activeIndex: wb.sheets.indexOf(sheet),
      selections,
      author: options.userName,
      macros,
      iconPng: object => app.objectPicture(object),
      progress: pause,
      onLoss: sentence => losses.add(sentence),
    })
    const { customViews } = wb.props
    const losesViews = Array.isArray(customViews) && customViews.length > 0 && wb.allTables().length > 0
    const encrypted = await app.encryptXlsxBytes(bytes)
    if (losesViews) losses.add(NO_VIEWS)
    if (wb.props.track?.changes.length) losses.add(NO_CHANGES)
    const notices = [...losses].map((text): Notice => ({ text, ms: 7000 }))
    if (macros) notices.push(...onlyHere(wb).map(text => ({ text, ms: 7000, once: true })))
    return { bytes: encrypted, notices }
  }
