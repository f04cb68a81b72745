// Looks that the program has no picture of: macros can set them and read them back, and nothing else happens.
import type { MacroArgs, MacroResult, MacroValue, Runtime } from '../../language/index.ts'
import { VObject } from '../../language/index.ts'

export class XLooks extends VObject {
  readonly #values = new Map<string, MacroValue>()

  override get(name: string, _args: MacroArgs, _rt: Runtime): MacroResult {
    let value = this.#values.get(name)
    if (value === undefined) this.#values.set(name, (value = new XLooks()))
    return value
  }
  override set(name: string, _args: MacroArgs, value: MacroValue): MacroResult {
    this.#values.set(name, value)
    return undefined
  }
  override defaultSet(): MacroResult {
    return undefined
  }
  /** What was never set counts as 0. */
  override defaultGet(): MacroValue {
    return 0
  }
}
