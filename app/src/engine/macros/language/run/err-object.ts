// The Err object: the error that On Error took last.
import { given, toInt, toStr } from '../convert.ts'
import { VbaError } from '../errors.ts'
import { errorText } from '../functions/error-texts.ts'
import type { ErrorRecord, Runtime } from '../host.ts'
import { EMPTY, type MacroArgs, type MacroValue, VObject } from '../macro-values.ts'

const noProperty = (): VbaError => new VbaError(438, 'Err has no such property.')

export class VErr extends VObject {
  readonly #record: ErrorRecord
  constructor(record: ErrorRecord) {
    super()
    this.#record = record
  }
  override get typeName(): string {
    return 'ErrObject'
  }
  override get udfSafe(): boolean {
    return true
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroValue {
    if (name === 'number' || name === 'description' || name === 'source') return this.#record[name]
    if (name === 'helpfile') return ''
    if (name === 'helpcontext' || name === 'lastdllerror') return 0
    if (name === 'clear') {
      this.#record.number = 0
      this.#record.description = ''
      this.#record.source = ''
      return EMPTY
    }
    if (name !== 'raise') throw noProperty()
    const number = args[0] ?? args.named?.get('number')
    const source = args.named?.get('source') ?? args[1]
    const description = args.named?.get('description') ?? args[2]
    const n = given(number) ? toInt(number, rt) : 0
    const error = new VbaError(n, given(description) ? toStr(description, rt) : errorText(n))
    if (given(source)) error.source = toStr(source, rt)
    throw error
  }
  override set(name: string, _args: MacroArgs, value: MacroValue, rt: Runtime): void {
    if (name === 'number') this.#record.number = toInt(value, rt)
    else if (name === 'description' || name === 'source') this.#record[name] = toStr(value, rt)
    else throw noProperty()
  }
  override defaultGet(): MacroValue {
    return this.#record.number
  }
}
