// The Workbook object, which is the workbook of the macro's window, and the Workbooks collection that holds only it.
import type { WorkbookProps } from '../../../workbook/records.ts'
import {
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  scalar,
  VbaError,
  VObject,
  waitFor,
} from '../../language/index.ts'
import { OF_WORKBOOK } from '../attached.ts'
import { unreached } from '../list.ts'
import {
  allUnsupported,
  arg,
  bool,
  err1004,
  fail,
  fixed,
  type Member,
  type Members,
  ModelObject,
  members,
  num,
  str,
} from '../model-object.ts'
import { XWindows } from '../window.ts'
import { checkPassword, passwordFields } from './protecting.ts'
import { XSheets } from './sheets.ts'
import { documentModule } from './worksheet.ts'

const path = ({ om }: XWorkbook): string => om.env.workbookPath()
const name = ({ om }: XWorkbook): string => om.env.workbookName()

/** A macro must not go on as if its work were on disk. */
const savedOrError = (saved: Promise<boolean>, member: string): MacroResult =>
  waitFor(
    saved.then(isSaved => {
      if (!isSaved) throw err1004(`${member} method of Workbook class failed: the workbook wasn't saved.`)
      return undefined
    }),
  )

const property = (field: 'title' | 'author'): Member<XWorkbook> => ({
  read: ({ om }) => om.wb.props[field] ?? '',
  write({ om }, v, rt) {
    om.wb.props[field] = str(v, rt)
  },
})
const sheets: Member<XWorkbook> = { read: ({ om }) => new XSheets(om) }

/** Whether the workbook gets data from elsewhere, by queries of its own or by connections that its file keeps. */
const hasConnections = ({ om: { wb } }: XWorkbook): boolean =>
  wb.queries.length > 0 ||
  Boolean(wb.keptModel?.connections) ||
  (wb.kept?.rels.some(({ type }) => type.endsWith('/connections')) ?? false)

const MEMBERS = members<XWorkbook>({
  name: { read: name },
  fullname: { read: book => (path(book) === '' ? name(book) : `${path(book)}\\${name(book)}`) },
  path: { read: path },
  sheets,
  worksheets: sheets,
  activesheet: { read: ({ om }) => om.sheetObj(om.activeSheet) },
  saved: {
    read: ({ om }) => om.env.isSaved(),
    write: ({ om }, v, rt) => om.env.setSaved(bool(v, rt)),
  },
  codename: { read: ({ codeName }) => codeName },
  application: { read: ({ om }) => om.app },
  parent: { read: ({ om }) => om.app },
  readonly: { read: () => false },
  windows: { read: ({ om }) => new XWindows(om) },
  fileformat: { read: book => (/\.xlsm$/i.test(name(book)) ? 52 : 51) },
  save: { call: ({ om }) => savedOrError(om.env.save(), 'Save') },
  saveas: { call: ({ om }) => savedOrError(om.env.saveAs(false), 'SaveAs') },
  savecopyas: { call: ({ om }) => savedOrError(om.env.saveAs(true), 'SaveCopyAs') },
  close: {
    call({ om }, args, rt) {
      const save = arg(args, 0, 'savechanges')
      om.env.close(save === undefined ? undefined : bool(save, rt))
    },
  },
  activate: { call: () => undefined },
  refreshall: { call: ({ om }) => waitFor(om.env.refreshAll().then(() => undefined)) },
  protect: {
    call({ om }, args, rt) {
      om.wb.protection = { ...passwordFields(om.wb.protection, args, rt), structure: true }
      om.env.structureChanged()
    },
  },
  unprotect: {
    call({ om }, args, rt) {
      checkPassword(om.wb.protection, args, rt)
      om.wb.protection = null
      om.env.structureChanged()
    },
  },
  protectstructure: { read: ({ om }) => om.wb.protection !== null },
  vbproject: {
    read() {
      throw err1004("Programmatic access to the VBA project isn't available in Quintabel.")
    },
  },
  builtindocumentproperties: { read: ({ om }) => new XDocProps(om) },
  theme: { read: () => 0 },
  pivotcaches: unreached('Workbook', 'PivotCaches', ({ om: { wb } }) =>
    wb.sheets.some(({ pivots, keptPivots }) => pivots.length + keptPivots.length > 0),
  ),
  connections: unreached('Workbook', 'Connections', hasConnections),
  queries: unreached('Workbook', 'Queries', hasConnections),
  ...allUnsupported(
    'Workbook',
    `Charts Styles LinkSources UpdateLink BreakLink ChangeLink ExportAsFixedFormat
    PrintOut PrintPreview SendMail CustomDocumentProperties`,
  ),
  followhyperlink: { call: ({ om }, args, rt) => om.env.openLink(str(arg(args, 0, 'address'), rt)) },
  title: property('title'),
  author: property('author'),
  date1904: fixed(false),
  updatelinks: fixed(2),
  updateremotereferences: fixed(false),
  savelinkvalues: fixed(true),
  precisionasdisplayed: fixed(false),
  isaddin: fixed(false),
  hasvbproject: fixed(true),
  checkcompatibility: fixed(false),
  haspassword: fixed(false),
  multiuserediting: fixed(false),
  protectwindows: fixed(false),
  forcefullcalculation: fixed(false),
  readonlyrecommended: fixed(false),
})

export class XWorkbook extends ModelObject {
  override get typeName(): string {
    return 'Workbook'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override get attached(): Members<ModelObject> {
    return OF_WORKBOOK
  }
  override defaultGet(): MacroValue {
    return name(this)
  }
  override same(other: VObject): boolean {
    return other instanceof XWorkbook
  }
  get codeName(): string {
    return this.om.wb.codeName ?? 'ThisWorkbook'
  }
  /** Procedures, properties and variables of the module behind the workbook are members of it. */
  override unknown(member: string, args: MacroArgs, rt: Runtime): MacroResult {
    const mod = documentModule(rt, this.codeName)
    const found = mod && rt.readMember(mod, member, args)
    return found ? found.result : super.unknown(member, args, rt)
  }
  override unknownWrite(member: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const mod = documentModule(rt, this.codeName)
    const found = mod && rt.writeMember(mod, member, args, value)
    return found ? found.result : super.unknownWrite(member, args, value, rt)
  }
}

// ---- Workbooks ----

const onlyOwn: Member<XWorkbooks> = {
  call() {
    throw err1004("A macro in Quintabel works with its own workbook. It can't open or create other workbooks.")
  },
}

const WORKBOOKS = members<XWorkbooks>({
  item: { call: (books, args, rt) => books.defaultGet(args, rt) },
  count: { read: () => 1 },
  add: onlyOwn,
  open: onlyOwn,
  opentext: onlyOwn,
})

export class XWorkbooks extends ModelObject {
  override get typeName(): string {
    return 'Workbooks'
  }
  override get members(): Members<ModelObject> {
    return WORKBOOKS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const index = scalar(arg(args, 0, 'index'), rt)
    const own = this.om.env.workbookName().toLowerCase()
    const isOwn = typeof index === 'string' ? index.toLowerCase() === own : num(index, rt) === 1
    if (!isOwn) throw fail.subscript()
    return new XWorkbook(this.om)
  }
  override items(): Iterable<MacroValue> {
    return [new XWorkbook(this.om)]
  }
}

// ---- document properties ----

const PROPERTIES: ReadonlyMap<string, 'title' | 'author' | 'created'> = new Map([
  ['title', 'title'],
  ['author', 'author'],
  ['creation date', 'created'],
])

const DOC_PROPS = members<XDocProps>({
  item: { call: (props, args, rt) => props.defaultGet(args, rt) },
})

class XDocProps extends ModelObject {
  override get typeName(): string {
    return 'DocumentProperties'
  }
  override get members(): Members<ModelObject> {
    return DOC_PROPS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    return this.#property(args, rt)
  }
  override defaultSet(args: MacroArgs, value: MacroValue, rt: Runtime): void {
    this.#property(args, rt).defaultSet([], value, rt)
  }
  #property(args: MacroArgs, rt: Runtime | null): XDocProp {
    return new XDocProp(this.om.wb.props, PROPERTIES.get(str(arg(args, 0, 'index'), rt).toLowerCase()))
  }
}

/** One property of the document. Those that workbooks don't keep read as an empty text. */
class XDocProp extends VObject {
  readonly props: WorkbookProps
  readonly field: 'title' | 'author' | 'created' | undefined
  constructor(props: WorkbookProps, field: 'title' | 'author' | 'created' | undefined) {
    super()
    this.props = props
    this.field = field
  }
  override get typeName(): string {
    return 'DocumentProperty'
  }
  override get(member: string): MacroValue {
    if (member === 'value') return this.defaultGet()
    throw new VbaError(438, `DocumentProperty doesn't have "${member}".`)
  }
  override set(member: string, _args: MacroArgs, value: MacroValue, rt: Runtime): void {
    if (member !== 'value') throw new VbaError(438, `DocumentProperty doesn't have "${member}".`)
    this.defaultSet([], value, rt)
  }
  override defaultGet(): MacroValue {
    return this.field ? (this.props[this.field] ?? '') : ''
  }
  override defaultSet(_args: MacroArgs, value: MacroValue, rt: Runtime): void {
    if (this.field) this.props[this.field] = str(value, rt)
  }
}
