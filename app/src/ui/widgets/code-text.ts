// The text behind a code box: its lines and the changes that undo and redo go through. Positions are characters
// from the start of the text; lines count from 0 and end with a line feed.
import { literalPattern } from '../../engine/core/texts.ts'

export interface TextSelection {
  readonly start: number
  readonly end: number
  /** The end that moves with Shift and the arrow keys is the start. */
  readonly backward?: boolean
}

/** One undo step: at `at`, `removed` gave way to `inserted`. */
interface Step {
  at: number
  removed: string
  inserted: string
  before: TextSelection
  after: TextSelection
  /** When it was typed, in milliseconds; null for a change that stands for itself. */
  typed: number | null
}

/** Milliseconds in which typing belongs to one step. */
const PAUSE = 1000

const caretAt = (at: number): TextSelection => ({ start: at, end: at })

export class CodeText {
  private whole: string
  /** Where each line starts. */
  private starts: number[] = [0]
  private readonly done: Step[] = []
  private undone: Step[] = []

  constructor(text = '') {
    this.whole = text.replace(/\r\n?/g, '\n')
    this.findLines(0)
  }

  get text(): string {
    return this.whole
  }
  get length(): number {
    return this.whole.length
  }
  /** Number of lines, at least 1. */
  get lines(): number {
    return this.starts.length
  }
  /** Where a line starts; the end of the text for lines after the last one. */
  startOf(line: number): number {
    return this.starts[Math.max(0, line)] ?? this.whole.length
  }
  /** Where a line ends, before its line feed. */
  endOf(line: number): number {
    return line + 1 < this.lines ? this.startOf(line + 1) - 1 : this.whole.length
  }
  lineText(line: number): string {
    return this.whole.slice(this.startOf(line), this.endOf(line))
  }
  /** The line that a position stands in. */
  lineAt(position: number): number {
    let low = 0
    let high = this.starts.length
    while (high - low > 1) {
      const middle = (low + high) >> 1
      if (this.starts[middle]! <= position) low = middle
      else high = middle
    }
    return low
  }

  /** Changes a stretch of the text as one undo step; typing in one go is one step, too. */
  replace(
    from: number,
    to: number,
    inserted: string,
    before: TextSelection,
    after: TextSelection = caretAt(from + inserted.length),
    typed: number | null = null,
  ): void {
    const step: Step = { at: from, removed: this.whole.slice(from, to), inserted, before, after, typed }
    this.put(from, to, inserted)
    this.undone = []
    if (!continues(this.done.at(-1), step)) this.done.push(step)
  }
  /** Takes the last step back; returns what was selected before it, or null when there is none. */
  undo(): TextSelection | null {
    const step = this.done.pop()
    if (!step) return null
    this.put(step.at, step.at + step.inserted.length, step.removed)
    this.undone.push(step)
    return step.before
  }
  redo(): TextSelection | null {
    const step = this.undone.pop()
    if (!step) return null
    this.put(step.at, step.at + step.removed.length, step.inserted)
    this.done.push({ ...step, typed: null })
    return step.after
  }

  private put(from: number, to: number, inserted: string): void {
    this.whole = this.whole.slice(0, from) + inserted + this.whole.slice(to)
    this.findLines(this.lineAt(from))
  }
  private findLines(first: number): void {
    this.starts.length = first + 1
    for (let at = this.whole.indexOf('\n', this.starts[first]); at >= 0; at = this.whole.indexOf('\n', at + 1)) {
      this.starts.push(at + 1)
    }
  }
}

/** Adds a step to the one before it when both are one go of typing or deleting; whether it did. */
function continues(last: Step | undefined, step: Step): boolean {
  if (!last || last.typed === null || step.typed === null || step.typed - last.typed > PAUSE) return false
  if (step.inserted.includes('\n')) return false
  if (step.removed === '' && last.removed === '' && step.at === last.at + last.inserted.length) {
    last.inserted += step.inserted
  } else if (step.inserted === '' && last.inserted === '' && step.at + step.removed.length === last.at) {
    last.at = step.at
    last.removed = step.removed + last.removed
  } else if (step.inserted === '' && last.inserted === '' && step.at === last.at) last.removed += step.removed
  else return false
  last.after = step.after
  last.typed = step.typed
  return true
}

/** Where two texts differ: from, up to where in the old and in the new one. Null when they are the same. */
export function difference(old: string, now: string): { from: number; oldTo: number; nowTo: number } | null {
  if (old === now) return null
  const shorter = Math.min(old.length, now.length)
  let from = 0
  while (from < shorter && old.charCodeAt(from) === now.charCodeAt(from)) from++
  let rest = 0
  while (rest < shorter - from && old.charCodeAt(old.length - 1 - rest) === now.charCodeAt(now.length - 1 - rest))
    rest++
  return { from, oldTo: old.length - rest, nowTo: now.length - rest }
}

/**
 * The next place of a text after a selection, or the one before it, whatever the case of its letters; it goes round at
 * the ends. Null when there is none.
 */
export function findText(text: string, sought: string, from: TextSelection, backwards = false): TextSelection | null {
  if (sought === '') return null
  const places = placesOf(text, sought)
  const next = backwards
    ? (places.findLast(at => at < from.start) ?? places.at(-1))
    : (places.find(at => at >= from.end) ?? places[0])
  return next === undefined ? null : { start: next, end: next + sought.length }
}

/** Where a text stands in another one, whatever the case of its letters; places don't overlap. */
export const placesOf = (text: string, sought: string): number[] =>
  sought === '' ? [] : Array.from(text.matchAll(new RegExp(literalPattern(sought), 'gi')), match => match.index)
