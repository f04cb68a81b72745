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
import type { XWorkbook } from './book/workbook.ts'
import type { XWorksheet } from './book/worksheet.ts'
import { type Members, members } from './model-object.ts'
import type { XRange } from './range/range.ts'
import type { ExcelOM } from './root.ts'
import { XDictionary } from './scripting/dictionary.ts'
import { XFileSystem } from './scripting/file-system.ts'
import { XRegExp } from './scripting/regexp.ts'

export const OF_RANGE: Members<XRange> = members<XRange>({})

export const OF_WORKSHEET: Members<XWorksheet> = members<XWorksheet>({})

export const OF_WORKBOOK: Members<XWorkbook> = members<XWorkbook>({})

export const OF_APPLICATION: Members<XApplication> = members<XApplication>({})

/** Objects for New and CreateObject, by their lower-case names, such as "scripting.dictionary". */
export const CREATABLE: ReadonlyMap<string, (om: ExcelOM) => VObject> = new Map<string, (om: ExcelOM) => VObject>([
  ['scripting.dictionary', () => new XDictionary()],
  ['dictionary', () => new XDictionary()],
  ['vbscript.regexp', () => new XRegExp()],
  ['regexp', () => new XRegExp()],
  ['scripting.filesystemobject', om => new XFileSystem(om)],
  ['filesystemobject', om => new XFileSystem(om)],
])
