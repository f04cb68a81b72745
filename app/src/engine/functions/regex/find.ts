// Finding matches in one text, by the platform's matcher or by this program's own.
import { matcher } from './matcher.ts'
import type { Program } from './program.ts'
import type { RegexTree } from './syntax.ts'

export interface Match {
  /** Where the match begins in the text. */
  at: number
  /** The matched text, then the text of each group; undefined for a group that took no part. */
  groups: readonly (string | undefined)[]
  /** Text by group name; undefined when the expression names no group. */
  names: ReadonlyMap<string, string | undefined> | undefined
}

/** Finds the first match from a position on, or null. */
export type Find = (from: number) => Match | null

/** Searches with a global expression of the platform. */
export function platformFind(regex: RegExp, text: string): Find {
  return from => {
    regex.lastIndex = from
    const m = regex.exec(text)
    return m && { at: m.index, groups: [...m], names: m.groups && new Map(Object.entries(m.groups)) }
  }
}

/** Searches in time that grows with the text and no faster. */
export function steadyFind(program: Program, { groupCount, names }: RegexTree, text: string, unicode: boolean): Find {
  const search = matcher(program, text, unicode)
  return from => {
    const places = search(from)
    if (!places) return null
    const groups = Array.from({ length: groupCount + 1 }, (_, g) =>
      places[g * 2 + 1]! < 0 ? undefined : text.slice(places[g * 2], places[g * 2 + 1]),
    )
    const textOfName = (numbers: readonly number[]) => numbers.map(g => groups[g]).find(s => s !== undefined)
    const named = new Map(Array.from(names, ([name, numbers]) => [name, textOfName(numbers)]))
    return { at: places[0]!, groups, names: named.size > 0 ? named : undefined }
  }
}
