// The workbook's defined names.
import { quoteSheet } from '../../../core/index.ts'
import { fromR1C1, toR1C1 } from '../../../parser/r1c1.ts'
import { type DefinedName, nameFormulaAt, nameFormulaFrom, nameKey, shownNames } from '../../../workbook/names.ts'
import { changeName } from '../../../workbook/rename-name.ts'
import type { CellPos } from '../../../workbook/selection.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { Reference } from '../../../workbook/written-references.ts'
import { type MacroArgs, type MacroResult, type MacroValue, type Runtime, scalar } from '../../language/index.ts'
import { arg, err1004, type Member, type Members, ModelObject, members, num, refusing, str } from '../model-object.ts'
import { a1Text } from '../range/address.ts'
import { XRange } from '../range/range.ts'
import type { ExcelOM } from '../root.ts'

const TAKEN = 'This name is already in use. Enter another one.'

/** Relative references in names count from the active cell. */
const home = (om: ExcelOM): CellPos => om.env.getSel(om.activeSheet).active

/** A formula without "=" of what a macro says a name refers to. */
function formulaOf(om: ExcelOM, value: MacroValue, rt: Runtime): string {
  if (value instanceof XRange) {
    if (value.areas.length > 1) throw err1004("A name can't stand for several blocks of cells.")
    return `${quoteSheet(value.sheet.name)}!${a1Text(value.first)}`
  }
  const { r, c } = home(om)
  return refusing(() => nameFormulaFrom(om.local(str(value, rt)).replace(/^=/, ''), r, c))
}

function told({ om }: XName): void {
  om.noteChange()
  om.changed(om.activeSheet)
}

// ---- one name ----

/** Gives a name other words, or another formula; formulas that use it follow. */
function change(name: XName, words: string, formula: string, comment = name.defined.comment): void {
  const { om, defined } = name
  const { sheet } = defined
  const other = om.wb.names.get(nameKey(words, sheet))
  if (other && other !== defined) throw err1004(TAKEN)
  refusing(() => changeName(om.wb, defined, { name: words, formula, sheet, comment }))
  name.defined = om.wb.names.get(nameKey(words, sheet)) ?? defined
  told(name)
}

/** The cells that a name stands for; null for a formula that is no reference. */
function cellsOf(om: ExcelOM, defined: DefinedName): Reference | null {
  const { r, c } = home(om)
  return om.resolve(nameFormulaAt(defined, r, c), defined.sheet ?? om.activeSheet)
}

const formula: Member<XName> = {
  read({ om, defined }) {
    const { r, c } = home(om)
    return `=${nameFormulaAt(defined, r, c)}`
  },
  write: (name, v, rt) => change(name, name.defined.name, formulaOf(name.om, v, rt)),
}

const NAME = members<XName>({
  name: {
    read: ({ defined }) => defined.name,
    write: (name, v, rt) => change(name, withoutSheet(str(v, rt)), name.defined.formula),
  },
  refersto: formula,
  referstolocal: formula,
  referstor1c1: {
    read(name, rt) {
      const { r, c } = home(name.om)
      return toR1C1(formula.read!(name, rt) as string, r, c)
    },
    write(name, v, rt) {
      const { r, c } = home(name.om)
      change(name, name.defined.name, formulaOf(name.om, fromR1C1(str(v, rt), r, c), rt))
    },
  },
  value: formula,
  referstorange: {
    read({ om, defined }) {
      const found = cellsOf(om, defined)
      if (!found) throw err1004()
      return om.range(found.sheet, found.areas)
    },
  },
  visible: { read: ({ defined }) => !defined.hidden, write: () => undefined },
  comment: {
    read: ({ defined }) => defined.comment,
    write: (name, v, rt) => change(name, name.defined.name, name.defined.formula, str(v, rt)),
  },
  delete: {
    call(name) {
      const { om, defined } = name
      if (om.wb.names.get(nameKey(defined.name, defined.sheet)) !== defined) return
      om.wb.deleteName(defined.name, defined.sheet)
      told(name)
    },
  },
})

class XName extends ModelObject {
  defined: DefinedName
  constructor(om: ExcelOM, defined: DefinedName) {
    super(om)
    this.defined = defined
  }
  override get typeName(): string {
    return 'Name'
  }
  override get members(): Members<ModelObject> {
    return NAME
  }
  override defaultGet(_args: MacroArgs, rt: Runtime | null): MacroValue {
    return rt ? (formula.read!(this, rt) as string) : ''
  }
  override same(other: unknown): boolean {
    return other instanceof XName && other.defined === this.defined
  }
}

/** The name that stands for just the cells of a range. */
export function nameOfRange({ om, sheet, areas }: XRange): XName {
  const found = shownNames(om.wb).find(defined => {
    const cells = cellsOf(om, defined)
    return cells?.sheet === sheet && om.range(sheet, cells.areas).same(om.range(sheet, areas))
  })
  if (!found) throw err1004()
  return new XName(om, found)
}

// ---- all of them ----

const withoutSheet = (text: string): string => text.slice(text.lastIndexOf('!') + 1)

/** Gives a formula a name. Sheet2!Total belongs to that sheet, other names to `scope`. */
function define(om: ExcelOM, given: string, text: string, scope: Sheet | null): XName {
  const owner = given.includes('!') ? (om.wb.getSheet(sheetIn(given)) ?? null) : scope
  const words = withoutSheet(given)
  refusing(() => om.wb.defineName(words, text, owner))
  const name = new XName(om, om.wb.names.get(nameKey(words, owner))!)
  told(name)
  return name
}

/** Names the cells of a range. */
export function nameRange(range: XRange, value: MacroValue, rt: Runtime): void {
  define(range.om, str(value, rt), formulaOf(range.om, range, rt), null)
}

function add({ om, scope }: XNames, args: MacroArgs, rt: Runtime): MacroResult {
  const given = str(arg(args, 0, 'name'), rt)
  const inR1C1 = arg(args, 9, 'referstor1c1')
  const { r, c } = home(om)
  const meaning = arg(args, 1, 'refersto') ?? (inR1C1 instanceof XRange ? inR1C1 : fromR1C1(str(inR1C1, rt), r, c))
  return define(om, given, formulaOf(om, meaning, rt), scope)
}
const sheetIn = (text: string): string =>
  text
    .slice(0, text.lastIndexOf('!'))
    .replace(/^'(.*)'$/, '$1')
    .replaceAll("''", "'")

const NAMES = members<XNames>({
  count: { read: names => names.list.length },
  item: { call: (names, args, rt) => names.defaultGet(args, rt) },
  add: { call: add },
})

export class XNames extends ModelObject {
  /** The sheet whose own names these are; null for all of the workbook. */
  readonly scope: Sheet | null
  constructor(om: ExcelOM, scope: Sheet | null) {
    super(om)
    this.scope = scope
  }
  override get typeName(): string {
    return 'Names'
  }
  override get members(): Members<ModelObject> {
    return NAMES
  }
  get list(): DefinedName[] {
    const all = shownNames(this.om.wb)
    return this.scope ? all.filter(({ sheet }) => sheet === this.scope) : all
  }
  #find(text: string): DefinedName | undefined {
    const low = withoutSheet(text).toLowerCase()
    const sheet = text.includes('!') ? sheetIn(text).toLowerCase() : null
    const named = this.list.filter(({ name }) => name.toLowerCase() === low)
    if (sheet !== null) return named.find(defined => defined.sheet?.name.toLowerCase() === sheet)
    return named.find(defined => defined.sheet === this.scope) ?? named[0]
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const index = scalar(arg(args, 0, 'index'), rt)
    const found = typeof index === 'string' ? this.#find(index) : this.list[Math.round(num(index, rt)) - 1]
    if (!found) throw err1004()
    return new XName(this.om, found)
  }
  override items(): Iterable<MacroValue> {
    return this.list.map(defined => new XName(this.om, defined))
  }
}
