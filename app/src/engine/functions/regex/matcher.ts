// Runs a regular expression over a text. The matcher tries the ways to match in the usual order and
// remembers which steps led nowhere at which place of the text, so that no way is tried twice: the
// time grows with the text, where plain backtracking can double with every character.
import { foldCase } from '../../core/index.ts'
import type { Program } from './program.ts'

/** Thrown when an expression takes more steps than it may. */
export class TooMuchWork extends Error {}
const MAX_WORK = 50_000_000
/** Steps that each character of a long text may take. */
const WORK_EACH = 100

/** A way not tried yet, and how much was remembered when it came up. */
interface Way {
  step: number
  at: number
  undo: number
  trail: number
}

/** Where each group of a match begins and ends, the whole match first; -1 for groups that took no part. */
export type Places = readonly number[]

/** Prepares the search through one text; the result finds the first match from a position on. */
export function matcher(program: Program, text: string, unicode: boolean): (from: number) => Places | null {
  const { steps } = program
  const slots: number[] = new Array(program.slots).fill(-1)
  /** Old contents of changed slots, in pairs, to go back when a way fails. */
  const undo: number[] = []
  /** Per way of meeting a split: the places of the text from which it failed, one bit each. */
  const failed: (Uint32Array | undefined)[] = new Array(program.hasBackReferences ? 0 : program.splitIds)
  /** Splits on the way being tried, in pairs of id and place; they count as failed until a match says otherwise. */
  const trail: number[] = []
  const most = Math.max(MAX_WORK, text.length * WORK_EACH)
  let work = 0

  function set(slot: number, value: number): void {
    undo.push(slot, slots[slot]!)
    slots[slot] = value
  }
  function restore(length: number): void {
    while (undo.length > length) {
      const value = undo.pop()!
      slots[undo.pop()!] = value
    }
  }

  /** Notes that a split is met at a place; false when it has failed there before. */
  function isNew(id: number, loops: readonly number[], at: number): boolean {
    if (program.hasBackReferences) return true
    // Inside a round that has not moved yet other ways are open than after it has.
    for (let i = 0; i < loops.length; i++) if (slots[loops[i]!] === at) id += 2 ** i
    const places = (failed[id] ??= new Uint32Array((text.length >>> 5) + 1))
    const bit = 1 << (at & 31)
    if (places[at >>> 5]! & bit) return false
    places[at >>> 5]! |= bit
    trail.push(id, at)
    return true
  }
  function forgetTrail(length: number): void {
    while (trail.length > length) {
      const at = trail.pop()!
      failed[trail.pop()!]![at >>> 5]! &= ~(1 << (at & 31))
    }
  }

  const isPair = (at: number): boolean =>
    unicode && (text.charCodeAt(at) & 0xfc00) === 0xd800 && (text.charCodeAt(at + 1) & 0xfc00) === 0xdc00
  const after = (at: number): number => at + (isPair(at) ? 2 : 1)
  const before = (at: number): number => at - (isPair(at - 2) ? 2 : 1)
  const codeAt = (at: number): number => (unicode ? text.codePointAt(at)! : text.charCodeAt(at))

  const isLineEnd = (at: number): boolean => /[\n\r\u2028\u2029]/.test(text.charAt(at))

  /** Where a repeated group's text ends beside a place; -1 when other text stands there. */
  function repeated(groups: readonly number[], ignoreCase: boolean, back: boolean, at: number): number {
    const group = groups.find(g => slots[g * 2]! >= 0 && slots[g * 2 + 1]! >= 0)
    if (group === undefined) return at
    const wanted = text.slice(slots[group * 2], slots[group * 2 + 1])
    const from = back ? at - wanted.length : at
    if (from < 0) return -1
    const found = text.slice(from, from + wanted.length)
    const same = found === wanted || (ignoreCase && foldCase(found) === foldCase(wanted))
    return same ? (back ? from : at + wanted.length) : -1
  }

  /** Runs from a step to the next end; returns the place in the text reached then, or -1. */
  function run(step: number, at: number): number {
    const ways: Way[] = []
    const trailStart = trail.length
    for (;;) {
      if (++work > most) throw new TooMuchWork()
      const s = steps[step]!
      let ok = true
      step++
      switch (s.op) {
        case 'char':
          if (s.back) {
            ok = at > 0 && s.test(codeAt(before(at)))
            if (ok) at = before(at)
          } else {
            ok = at < text.length && s.test(codeAt(at))
            if (ok) at = after(at)
          }
          break
        case 'split':
          ok = isNew(s.id, s.loops, at)
          if (ok) {
            ways.push({ step: s.second, at, undo: undo.length, trail: trail.length })
            step = s.first
          }
          break
        case 'jump':
          step = s.to
          break
        case 'save':
          set(s.slot, at)
          break
        case 'forget':
          for (let slot = s.from; slot <= s.to; slot++) if (slots[slot] !== -1) set(slot, -1)
          break
        case 'moved':
          ok = slots[s.slot] !== at
          break
        case 'look': {
          const undoStart = undo.length
          const found = run(step, at) >= 0
          if (s.negative) restore(undoStart)
          ok = found !== s.negative
          step = s.next
          break
        }
        case 'edge': {
          const beyond = s.at === 'start' ? at - 1 : at
          ok = beyond === (s.at === 'start' ? -1 : text.length) || (s.everyLine && isLineEnd(beyond))
          break
        }
        case 'word': {
          const inWord = (place: number) => place >= 0 && place < text.length && s.isWord(text.charCodeAt(place))
          ok = (inWord(at - 1) !== inWord(at)) !== s.negative
          break
        }
        case 'same': {
          const end = repeated(s.groups, s.ignoreCase, s.back, at)
          ok = end >= 0
          at = end
          break
        }
        case 'end':
          forgetTrail(trailStart)
          return at
      }
      if (ok) continue
      const way = ways.pop()
      if (!way) {
        trail.length = trailStart
        return -1
      }
      restore(way.undo)
      trail.length = way.trail
      step = way.step
      at = way.at
    }
  }

  return from => {
    for (let start = from; start <= text.length; start = after(start)) {
      slots.fill(-1)
      undo.length = 0
      const end = run(0, start)
      if (end < 0) continue
      slots[0] = start
      slots[1] = end
      return slots.slice(0, slots.length)
    }
    return null
  }
}
