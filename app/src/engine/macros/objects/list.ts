// A fixed list of objects: what macros get where the program has a few things, or none, of a kind.
import type { MacroArgs, MacroResult, MacroValue, Runtime } from '../language/index.ts'
import { scalar, VObject } from '../language/index.ts'
import { arg, err1004, fail, type Member, noSuch, num, unsupported } from './model-object.ts'

export class XListOf extends VObject {
  readonly kind: string
  readonly list: readonly MacroValue[]
  /** The number of the first item. */
  readonly first: 0 | 1

  /** `kind` is what TypeName shows, such as "Windows". */
  constructor(kind: string, list: readonly MacroValue[], first: 0 | 1 = 1) {
    super()
    this.kind = kind
    this.list = list
    this.first = first
  }
  override get typeName(): string {
    return this.kind
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    if (name === 'count') return this.list.length
    if (name === 'item') return this.defaultGet(args, rt)
    throw noSuch(this.kind, name)
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const item = this.list[Math.round(num(arg(args, 0, 'index'), rt)) - this.first]
    if (item === undefined) throw this.first === 0 ? fail.badCall() : fail.subscript()
    return item
  }
  override items(): Iterable<MacroValue> {
    return this.list
  }
}

class Unreached extends XListOf {
  constructor(kind: string) {
    super(kind, [])
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    return name === 'count' || name === 'item' ? super.get(name, args, rt) : unsupported(`${this.kind}.${name}`).call()
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const index = scalar(arg(args, 0, 'index'), rt)
    if (typeof index === 'string') throw err1004(`There is no "${index}" in ${this.kind}.`)
    throw fail.subscript()
  }
}

/**
 * Things that a workbook may hold and that macros can't work with yet. Where there are none, macros get an empty list:
 * a loop over it is fine. Otherwise asking for them is refused, so that no macro believes that it did something with
 * them. `names` says which there are; true stands for some without names.
 */
export const unreached = <T>(
  owner: string,
  kind: string,
  names: (self: T) => readonly string[] | boolean,
): Member<T> => ({
  call(self, args, rt) {
    const found = names(self)
    const index = scalar(arg(args, 0, 'index'), rt)
    const isKnown =
      found === true || (found !== false && found.length > 0 && !(typeof index === 'string' && !hasName(found, index)))
    if (isKnown) throw err1004(`${owner}.${kind} isn't supported in Quintabel macros yet.`)
    const list = new Unreached(kind)
    return args.length > 0 ? list.defaultGet(args, rt) : list
  },
})
const hasName = (names: readonly string[], name: string): boolean =>
  names.some(own => own.toLowerCase() === name.toLowerCase())
