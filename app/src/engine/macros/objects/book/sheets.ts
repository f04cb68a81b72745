// The Sheets and Worksheets collections: the sheets of the workbook in the order of their tabs, hidden ones included.
import type { Sheet } from '../../../workbook/sheet.ts'
import { type MacroArgs, type MacroValue, type Runtime, scalar, VArray } from '../../language/index.ts'
import { arg, err1004, fail, type Members, ModelObject, members, num, str, unsupported } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { XWorkbook } from './workbook.ts'
import { XWorksheet } from './worksheet.ts'

/** Gives sheets names for their code, unless they have one: the first of Sheet1, Sheet2, … that are free. */
export function assignCodeNames(sheets: readonly Sheet[]): void {
  const unnamed = sheets.filter(({ codeName }) => !codeName)
  const taken = new Set(unnamed[0]?.wb.sheets.map(({ codeName }) => codeName?.toLowerCase()))
  let n = 1
  for (const sheet of unnamed) {
    while (taken.has(`sheet${n}`)) n++
    sheet.codeName = `Sheet${n++}`
  }
}

/** Where Before or After puts sheets among the tabs; undefined without either. */
export function tabAt(om: ExcelOM, args: MacroArgs): number | undefined {
  const before = arg(args, 0, 'before')
  const after = arg(args, 1, 'after')
  const { sheets } = om.wb
  if (before instanceof XWorksheet) return sheets.indexOf(before.sheet)
  return after instanceof XWorksheet ? sheets.indexOf(after.sheet) + 1 : undefined
}

function add({ om }: XSheets, args: MacroArgs, rt: Runtime): MacroValue {
  const { wb } = om
  const count = Math.max(1, Math.round(num(arg(args, 2, 'count') ?? 1, rt)))
  const added = wb.addSheets(count, tabAt(om, args) ?? wb.sheets.indexOf(om.activeSheet))
  assignCodeNames(added)
  const last = added.at(-1)!
  om.env.setActiveSheet(last)
  om.env.structureChanged()
  return om.sheetObj(last)
}

const MEMBERS = members<XSheets>({
  item: { call: (sheets, args, rt) => sheets.defaultGet(args, rt) },
  count: { read: ({ om }) => om.wb.sheets.length },
  add: { call: add },
  add2: { call: add },
  application: { read: ({ om }) => om.app },
  parent: { read: ({ om }) => new XWorkbook(om) },
  select: { call: () => undefined },
  visible: { read: () => true },
  delete: unsupported('Sheets.Delete'),
  printout: unsupported('Sheets.Printout'),
  copy: unsupported('Sheets.Copy'),
  move: unsupported('Sheets.Move'),
})

export class XSheets extends ModelObject {
  override get typeName(): string {
    return 'Sheets'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const { om } = this
    const index = scalar(arg(args, 0, 'index'), rt)
    if (index instanceof VArray) {
      throw err1004("Selecting several sheets at once isn't supported in Quintabel macros.")
    }
    const place =
      typeof index === 'boolean' ? Number(index) : Math.round(num(typeof index === 'string' ? 0 : index, rt))
    const sheet = typeof index === 'string' ? om.wb.getSheet(str(index, rt)) : om.wb.sheets[place - 1]
    if (!sheet) throw fail.subscript()
    return om.sheetObj(sheet)
  }
  override items(): Iterable<MacroValue> {
    return this.om.wb.sheets.map(sheet => this.om.sheetObj(sheet))
  }
}
