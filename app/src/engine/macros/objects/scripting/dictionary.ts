// The Dictionary object: items found by keys of any kind. The number 1, the text "1", True and a date are four keys.
import {
  EMPTY,
  fail,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  MISSING,
  type Runtime,
  scalar,
  VArray,
  VbaError,
  VDate,
  VObject,
} from '../../language/index.ts'
import { noSuch, num } from '../model-object.ts'
import { XRange } from '../range/range.ts'

interface Entry {
  /** As it was first written. */
  readonly key: MacroValue
  item: MacroValue
}

const TAKEN = 'This key is already associated with an element of this collection'
const GONE = 'Element not found'
const TEXT_COMPARE = 1

/** Arrays are values: what a dictionary holds must not change with the variable that it came from. */
const stored = (value: MacroValue | undefined): MacroValue =>
  value === undefined || value === MISSING ? EMPTY : value instanceof VArray ? value.copy() : value

export class XDictionary extends VObject {
  readonly #entries = new Map<MacroValue, Entry>()
  /** One object for each date that is a key, so that equal dates are found. */
  readonly #dates = new Map<number, VDate>()
  #ignoresCase = false

  override get typeName(): string {
    return 'Dictionary'
  }
  override get udfSafe(): boolean {
    return true
  }

  /** A key as it is kept: the value of a cell, any other object itself. */
  #keyOf(args: MacroArgs, rt: Runtime | null, place = 0): MacroValue {
    const given = args[place] ?? args.named?.get('key')
    if (given === undefined || given === MISSING) throw fail.arguments()
    return given instanceof XRange ? scalar(given, rt) : given
  }
  /** What a key is found by. */
  #id(key: MacroValue): MacroValue {
    if (typeof key === 'string') return this.#ignoresCase ? key.toLowerCase() : key
    if (!(key instanceof VDate)) return key
    const known = this.#dates.get(key.v)
    if (known) return known
    this.#dates.set(key.v, key)
    return key
  }

  #put(key: MacroValue, item: MacroValue): void {
    const id = this.#id(key)
    const entry = this.#entries.get(id)
    if (entry) entry.item = stored(item)
    else this.#entries.set(id, { key, item: stored(item) })
  }
  #add(args: MacroArgs, rt: Runtime): void {
    const key = this.#keyOf(args, rt)
    if (this.#entries.has(this.#id(key))) throw new VbaError(457, TAKEN)
    this.#put(key, args[1] ?? args.named?.get('item') ?? EMPTY)
  }
  /** Gives an entry another key; it moves to the end. */
  #rename(args: MacroArgs, value: MacroValue, rt: Runtime): void {
    const id = this.#id(this.#keyOf(args, rt))
    const entry = this.#entries.get(id)
    if (!entry) throw new VbaError(32811, GONE)
    const key = scalar(value, rt)
    this.#entries.delete(id)
    this.#entries.delete(this.#id(key))
    this.#put(key, entry.item)
  }

  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const key = this.#keyOf(args, rt)
    const id = this.#id(key)
    const entry = this.#entries.get(id)
    if (entry) return entry.item
    // Asking for a key that isn't there adds it.
    this.#entries.set(id, { key, item: EMPTY })
    return EMPTY
  }
  override defaultSet(args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    this.#put(this.#keyOf(args, rt), value)
    return undefined
  }

  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    switch (name) {
      case 'count':
        return this.#entries.size
      case 'item':
        return this.defaultGet(args, rt)
      case 'exists':
        return this.#entries.has(this.#id(this.#keyOf(args, rt)))
      case 'add':
        return this.#add(args, rt)
      case 'remove':
        if (!this.#entries.delete(this.#id(this.#keyOf(args, rt)))) throw new VbaError(32811, GONE)
        return undefined
      case 'removeall':
        return this.#entries.clear()
      case 'keys':
        return VArray.from1D(Array.from(this.#entries.values(), ({ key }) => key))
      case 'items':
        return VArray.from1D(Array.from(this.#entries.values(), ({ item }) => item))
      case 'comparemode':
        return this.#ignoresCase ? TEXT_COMPARE : 0
      default:
        throw noSuch('Dictionary', name)
    }
  }
  override indexes(name: string): boolean {
    return name === 'keys' || name === 'items' || name === 'count'
  }
  override set(name: string, _args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    if (name !== 'comparemode') throw noSuch('Dictionary', name)
    const mode = num(value, rt)
    if (this.#entries.size > 0) throw fail.badCall()
    this.#ignoresCase = mode === TEXT_COMPARE
    return undefined
  }
  override setIndexed(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): boolean {
    if (name === 'item') this.#put(this.#keyOf(args, rt), value)
    else if (name === 'key') this.#rename(args, value, rt)
    else return false
    return true
  }

  override *items(): Iterable<MacroValue> {
    for (const { key } of this.#entries.values()) yield key
  }
}
