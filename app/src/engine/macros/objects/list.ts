// A fixed list of objects: what macros get where the program has a few things, or none, of a kind.
import type { MacroArgs, MacroResult, MacroValue, Runtime } from '../language/index.ts'
import { VObject } from '../language/index.ts'
import { arg, fail, noSuch, num } from './model-object.ts'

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
