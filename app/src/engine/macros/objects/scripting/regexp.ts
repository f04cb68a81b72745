// The RegExp object, and the matches that it finds.
import { isTooHard, type Match, macroRegexOf, type Regex } from '../../../functions/regex/index.ts'
import { replaceAll } from '../../../functions/regex/replacing.ts'
import {
  EMPTY,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  VbaError,
  VObject,
} from '../../language/index.ts'
import { XListOf } from '../list.ts'
import { bool, has, noSuch, str } from '../model-object.ts'

/** A list of matches or groups, which counts from 0. */
class Found extends XListOf {
  constructor(kind: 'MatchCollection' | 'SubMatches', list: readonly MacroValue[]) {
    super(kind, list, 0)
  }
  override get udfSafe(): boolean {
    return true
  }
}

class XMatch extends VObject {
  readonly #text: string
  readonly #index: number
  readonly #groups: Found
  constructor({ at, groups: [text = '', ...groups] }: Match) {
    super()
    this.#text = text
    this.#index = at
    this.#groups = new Found(
      'SubMatches',
      // Groups that took no part are there, but undefined.
      groups.map(group => group ?? EMPTY),
    )
  }
  override get typeName(): string {
    return 'Match'
  }
  override get udfSafe(): boolean {
    return true
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    switch (name) {
      case 'value':
        return this.#text
      case 'firstindex':
        return this.#index
      case 'length':
        return this.#text.length
      case 'submatches':
        return has(args, 0) ? this.#groups.defaultGet(args, rt) : this.#groups
      default:
        throw noSuch('Match', name)
    }
  }
  override defaultGet(): MacroValue {
    return this.#text
  }
}

type Flag = 'global' | 'ignorecase' | 'multiline'

export class XRegExp extends VObject {
  #pattern = ''
  readonly #flags: Record<Flag, boolean> = { global: false, ignorecase: false, multiline: false }

  override get typeName(): string {
    return 'IRegExp2'
  }
  override get udfSafe(): boolean {
    return true
  }

  /** What a search with the expression gives. */
  #search<T>(search: (regex: Regex) => T): T {
    const { ignorecase, multiline } = this.#flags
    try {
      const regex = macroRegexOf(this.#pattern, ignorecase, multiline)
      if (regex) return search(regex)
    } catch (error) {
      if (isTooHard(error)) throw new VbaError(5017, 'This regular expression takes too long on this text')
      throw error
    }
    throw new VbaError(5017, 'Syntax error in regular expression')
  }
  /** The first match, or all of them if the expression is global. */
  #matches(text: string): readonly Match[] {
    return this.#search(regex => (this.#flags.global ? regex.all(text) : [regex.first(text) ?? []].flat()))
  }

  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    switch (name) {
      case 'pattern':
        return this.#pattern
      case 'global':
      case 'ignorecase':
      case 'multiline':
        return this.#flags[name]
      case 'test':
        return this.#search(regex => regex.first(str(args[0], rt)) !== null)
      case 'replace': {
        const text = str(args[0], rt)
        return replaceAll(text, this.#matches(text), str(args[1], rt))
      }
      case 'execute':
        return new Found(
          'MatchCollection',
          this.#matches(str(args[0], rt)).map(match => new XMatch(match)),
        )
      default:
        throw noSuch('RegExp', name)
    }
  }
  override set(name: string, _args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    if (name === 'pattern') this.#pattern = str(value, rt)
    else if (name === 'global' || name === 'ignorecase' || name === 'multiline') this.#flags[name] = bool(value, rt)
    else throw noSuch('RegExp', name)
    return undefined
  }
}
