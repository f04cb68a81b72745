// Members of Range, Worksheet, Workbook and Application that lead to the objects of other files: names, comments,
// tables, shapes and so on. Each object's file is imported only here, so the core classes know none of them.
import type { VObject } from '../language/index.ts'
import type { XWorkbook } from './book/workbook.ts'
import type { XWorksheet } from './book/worksheet.ts'
import { type Members, members } from './model-object.ts'
import type { XRange } from './range/range.ts'
import type { ExcelOM } from './root.ts'

export const OF_RANGE: Members<XRange> = members<XRange>({})

export const OF_WORKSHEET: Members<XWorksheet> = members<XWorksheet>({})

export const OF_WORKBOOK: Members<XWorkbook> = members<XWorkbook>({})

/** Objects for New and CreateObject, by their lower-case names, such as "scripting.dictionary". */
export const CREATABLE: ReadonlyMap<string, (om: ExcelOM) => VObject> = new Map()
