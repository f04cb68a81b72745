// Texts in the place of what a regular expression has found.
import type { Match } from './find.ts'

/** The replacement of a match: $& is the matched text, $1 and $<name> are groups, $` and $' the text around. */
export function expand(replacement: string, { groups, names }: Match, before: string, after: string): string {
  return replacement.replace(/\$(?:([$&`'])|(\d\d?)|<([^>]*)>)/g, (whole, sign, digits, name) => {
    if (sign !== undefined) return sign === '$' ? '$' : sign === '&' ? groups[0]! : sign === '`' ? before : after
    if (name !== undefined) return names ? (names.get(name) ?? '') : whole
    // $12 is the twelfth group or, where there are fewer, the first group and a 2.
    const two = Number(digits)
    if (two >= 1 && two < groups.length) return groups[two] ?? ''
    const one = Number(digits[0])
    return digits.length === 2 && one >= 1 && one < groups.length ? (groups[one] ?? '') + digits[1] : whole
  })
}

/** A text with other texts in the place of matches. */
export function replaceAll(s: string, matches: readonly Match[], replacement: string): string {
  let out = ''
  let done = 0
  for (const match of matches) {
    const end = match.at + match.groups[0]!.length
    out += s.slice(done, match.at) + expand(replacement, match, s.slice(0, match.at), s.slice(end))
    done = end
  }
  return out + s.slice(done)
}
