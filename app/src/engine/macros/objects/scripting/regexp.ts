// The RegExp object, and the matches that it finds.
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
  constructor([text, ...groups]: RegExpExecArray, index: number) {
    super()
    this.#text = text
    this.#index = index
    this.#groups = new Found(
      'SubMatches',
      // Groups that took no part are there, but undefined.
      groups.map((group: string | undefined) => group ?? EMPTY),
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

  #compile(isGlobal: boolean): RegExp {
    const { ignorecase, multiline } = this.#flags
    try {
      return new RegExp(this.#pattern, `${isGlobal ? 'g' : ''}${ignorecase ? 'i' : ''}${multiline ? 'm' : ''}`)
    } catch {
      throw new VbaError(5017, 'Syntax error in regular expression')
    }
  }
  #execute(text: string): Found {
    const pattern = this.#compile(true)
    const matches: XMatch[] = []
    for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
      matches.push(new XMatch(match, match.index))
      if (!this.#flags.global) break
      if (match[0] === '') pattern.lastIndex++
    }
    return new Found('MatchCollection', matches)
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
        return this.#compile(false).test(str(args[0], rt))
      case 'replace':
        return str(args[0], rt).replace(this.#compile(this.#flags.global), str(args[1], rt))
      case 'execute':
        return this.#execute(str(args[0], rt))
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
