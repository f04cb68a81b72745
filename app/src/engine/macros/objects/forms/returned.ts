// What an event procedure answers through an argument: whether the event is cancelled, which key counts. The argument
// is an object, so it answers although it is declared ByVal.
import {
  EMPTY,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  scalar,
  VObject,
} from '../../language/index.ts'
import { noSuch, num } from '../model-object.ts'

export class XReturned extends VObject {
  value: MacroValue
  constructor(value: boolean | number) {
    super()
    this.value = value
  }
  override get typeName(): string {
    return typeof this.value === 'boolean' ? 'ReturnBoolean' : 'ReturnInteger'
  }
  override get(name: string): MacroResult {
    if (name !== 'value') throw noSuch(this.typeName, name)
    return this.value
  }
  override set(name: string, _args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    if (name !== 'value') throw noSuch(this.typeName, name)
    this.value = scalar(value, rt)
    return EMPTY
  }
  override defaultGet(): MacroValue {
    return this.value
  }
  override defaultSet(_args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return this.set('value', [], value, rt)
  }
  /** The answer as a number; True is -1. */
  get number(): number {
    return num(this.value, null)
  }
}
