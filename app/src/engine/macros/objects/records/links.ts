// Hyperlinks of cells. A target is an address outside, a place in the workbook behind "#", or both.
import { KC, KEY, KR } from '../../../core/index.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import {
  type Deferred,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  runHere,
  toStr,
} from '../../language/index.ts'
import { readCell, writeCell } from '../cells.ts'
import { arg, err1004, fail, type Members, type ModelObject, members, num, str } from '../model-object.ts'
import { XRange } from '../range/range.ts'
import type { ExcelOM } from '../root.ts'
import { SheetObject } from '../sheet-object.ts'

/** The two parts of a target. */
function partsOf(target: string): { address: string; place: string } {
  const at = target.indexOf('#')
  return at < 0 ? { address: target, place: '' } : { address: target.slice(0, at), place: target.slice(at + 1) }
}
const targetOf = (address: string, place: string): string =>
  place === '' || address.includes('#') ? address : `${address}#${place}`

const LINK = members<XHyperlink>({
  address: {
    read: ({ target }) => partsOf(target).address,
    write: (link, v, rt) => link.change(targetOf(str(v, rt), partsOf(link.target).place)),
  },
  subaddress: {
    read: ({ target }) => partsOf(target).place,
    write: (link, v, rt) => link.change(targetOf(partsOf(link.target).address, str(v, rt))),
  },
  range: { read: ({ om, sheet, key }) => om.cellRange(sheet, KR(key), KC(key)) },
  parent: { read: ({ om, sheet, key }) => om.cellRange(sheet, KR(key), KC(key)) },
  texttodisplay: {
    read({ om, sheet, key }, rt) {
      om.freshFor(sheet, KR(key), KC(key))
      return toStr(readCell(sheet, KR(key), KC(key), false), rt)
    },
    write({ om, sheet, key }, v, rt) {
      const [r, c] = [KR(key), KC(key)]
      writeCell(sheet, r, c, str(v, rt), rt)
      return om.wrote(sheet, { r1: r, c1: c, r2: r, c2: c })
    },
  },
  delete: {
    call({ om, sheet, key }) {
      sheet.links.delete(key)
      om.changed(sheet)
    },
  },
  follow: { call: ({ om, target }) => om.env.openLink(target) },
})

class XHyperlink extends SheetObject {
  readonly key: number
  constructor(om: ExcelOM, sheet: Sheet, key: number) {
    super(om, sheet)
    this.key = key
  }
  get target(): string {
    return this.sheet.links.get(this.key) ?? ''
  }
  override get typeName(): string {
    return 'Hyperlink'
  }
  override get members(): Members<ModelObject> {
    return LINK
  }
  change(target: string): void {
    this.sheet.links.set(this.key, target)
    this.om.changed(this.sheet)
  }
}

/** Has event procedures run first, and then hands a value on. */
function after(events: Deferred | undefined, value: MacroValue): MacroResult {
  const code = events?.gen
  if (!code) return value
  return runHere(
    (function* () {
      yield* code
      return value
    })(),
  )
}

function add({ om }: XHyperlinks, args: MacroArgs, rt: Runtime): MacroResult {
  const anchor = arg(args, 0, 'anchor')
  if (!(anchor instanceof XRange)) throw err1004()
  const { sheet, first } = anchor
  const address = str(arg(args, 1, 'address'), rt)
  const place = om.local(str(arg(args, 2, 'subaddress'), rt))
  const shown = arg(args, 4, 'texttodisplay')
  const text = shown === undefined ? null : str(shown, rt)
  const { r1: r, c1: c } = first
  sheet.links.set(KEY(r, c), targetOf(address, place))
  if (text !== null) writeCell(sheet, r, c, text, rt)
  else if (sheet.getValue(r, c) === null) writeCell(sheet, r, c, address || place, rt)
  return after(anchor.wrote(), new XHyperlink(om, sheet, KEY(r, c)))
}

const LINKS = members<XHyperlinks>({
  count: { read: ({ keys }) => keys.length },
  item: { call: (links, args, rt) => links.defaultGet(args, rt) },
  add: { call: add },
  delete: {
    call({ om, sheet, keys }) {
      for (const key of keys) sheet.links.delete(key)
      om.changed(sheet)
    },
  },
})

/** The links of a sheet, or of a range. */
export class XHyperlinks extends SheetObject {
  readonly #range: XRange | null
  constructor(om: ExcelOM, sheet: Sheet, range: XRange | null) {
    super(om, sheet)
    this.#range = range
  }
  get keys(): number[] {
    const all = [...this.sheet.links.keys()]
    const range = this.#range
    return range ? all.filter(key => range.holds(key)) : all
  }
  override get typeName(): string {
    return 'Hyperlinks'
  }
  override get members(): Members<ModelObject> {
    return LINKS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const key = this.keys[Math.round(num(arg(args, 0, 'index'), rt)) - 1]
    if (key === undefined) throw fail.subscript()
    return new XHyperlink(this.om, this.sheet, key)
  }
  override items(): Iterable<MacroValue> {
    return this.keys.map(key => new XHyperlink(this.om, this.sheet, key))
  }
}
