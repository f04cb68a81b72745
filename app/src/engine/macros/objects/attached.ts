// Members of Range, Worksheet, Workbook and Application that lead to the objects of other files, such as
//
//   of Range: name, comment, hyperlinks, validation, formatconditions, listobject
//   of Worksheet: autofilter, sort, listobjects, shapes, hyperlinks, comments, names, pagesetup
//   of Workbook: names, iconsets
//   of Application: names, which is found without an object in front, too
//
// Each object's file is imported only here, so the core classes know none of them.
import type { VObject } from '../language/index.ts'
import type { XApplication } from './application.ts'
import { XOutline } from './book/outline.ts'
import type { XWorkbook } from './book/workbook.ts'
import type { XWorksheet } from './book/worksheet.ts'
import { type OldKind, XOldShapes, XShapes } from './drawings/shapes.ts'
import { controlCollections } from './drawings/sheet-control.ts'
import { type Member, type Members, members } from './model-object.ts'
import type { XRange } from './range/range.ts'
import { XAutoFilter } from './records/auto-filter.ts'
import { XFormatConditions } from './records/conditions.ts'
import { nameOfRange, nameRange, XNames } from './records/defined-names.ts'
import { iconSets } from './records/icon-sets.ts'
import { XHyperlinks } from './records/links.ts'
import { noteOf, notesOn } from './records/notes.ts'
import { XPageSetup } from './records/page-setup.ts'
import { XSort } from './records/sorting.ts'
import { XValidation } from './records/validation.ts'
import type { ExcelOM } from './root.ts'
import { XDictionary } from './scripting/dictionary.ts'
import { XFileSystem } from './scripting/file-system.ts'
import { XRegExp } from './scripting/regexp.ts'
import { tableOf, XListObjects } from './tables/list-object.ts'

export const OF_RANGE: Members<XRange> = members<XRange>({
  name: { read: nameOfRange, write: nameRange },
  comment: { read: noteOf },
  hyperlinks: { read: range => new XHyperlinks(range.om, range.sheet, range) },
  validation: { read: range => new XValidation(range) },
  listobject: { read: tableOf },
  formatconditions: { read: range => new XFormatConditions(range) },
})

const oldShapes = (kind: OldKind): Member<XWorksheet> => ({
  read: ({ om, sheet }) => new XOldShapes(om, sheet, kind),
})

export const OF_WORKSHEET: Members<XWorksheet> = members<XWorksheet>({
  names: { read: ({ om, sheet }) => new XNames(om, sheet) },
  sort: { read: ({ om, sheet }) => new XSort(om, sheet) },
  autofilter: { read: ({ om, sheet }) => (sheet.filter ? new XAutoFilter(om, sheet, sheet.filter) : null) },
  comments: { read: ({ om, sheet }) => notesOn(om, sheet) },
  hyperlinks: { read: ({ om, sheet }) => new XHyperlinks(om, sheet, null) },
  listobjects: { read: ({ om, sheet }) => new XListObjects(om, sheet) },
  shapes: { read: ({ om, sheet }) => new XShapes(om, sheet) },
  buttons: oldShapes('Buttons'),
  pictures: oldShapes('Pictures'),
  drawingobjects: oldShapes('DrawingObjects'),
  ...controlCollections,
  outline: { read: ({ om, sheet }) => new XOutline(om, sheet) },
  pagesetup: { read: ({ om, sheet }) => new XPageSetup(om, sheet) },
})

export const OF_WORKBOOK: Members<XWorkbook> = members<XWorkbook>({
  names: { read: ({ om }) => new XNames(om, null) },
  iconsets: { read: ({ om }) => iconSets(om) },
})

export const OF_APPLICATION: Members<XApplication> = members<XApplication>({
  names: { read: ({ om }) => new XNames(om, null) },
})

/** Objects for New and CreateObject, by their lower-case names, such as "scripting.dictionary". */
export const CREATABLE: ReadonlyMap<string, (om: ExcelOM) => VObject> = new Map<string, (om: ExcelOM) => VObject>([
  ['scripting.dictionary', () => new XDictionary()],
  ['dictionary', () => new XDictionary()],
  ['vbscript.regexp', () => new XRegExp()],
  ['regexp', () => new XRegExp()],
  ['scripting.filesystemobject', om => new XFileSystem(om)],
  ['filesystemobject', om => new XFileSystem(om)],
])
