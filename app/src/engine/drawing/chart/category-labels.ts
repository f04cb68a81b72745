// Names under the places of a category axis. They stay level while they fit, are broken into lines, turned or
// thinned out when they must be, and never overlap.
import type { Sketch } from './frame.ts'
import { LINE_HEIGHT, TEXT } from './scene.ts'
import type { Slots } from './slots.ts'
import { broken, fitted } from './texts.ts'

const LINE = TEXT * LINE_HEIGHT
/** Pixels between two names, and between a name and the axis. */
const APART = 8
const OFF_AXIS = 6
/** Pixels that a name may reach beyond the end of the axis, and before its beginning, under the numbers. */
const BEYOND = 12
const BEFORE = 36
/** More names than this are not measured one by one. */
const MOST_MEASURED = 400
/** Least distance between turned names. */
const SLANTED = 17
const UPRIGHT = 14
const SLOPE = Math.SQRT1_2
/** Lines of a level name. */
const MOST_LINES = 4
/** Least distance between names beside an axis. */
const CLOSE = TEXT + 2

interface Label {
  slot: number
  lines: string[]
}
export interface CategoryLabels {
  readonly labels: readonly Label[]
  /** Degrees that the names are turned. */
  readonly turn: 0 | -45 | -90
  /** Room that they take off the plot. */
  readonly depth: number
}

const every = (count: number, step: number): number[] =>
  Array.from({ length: Math.ceil(count / step) }, (_, i) => i * step)

/** Pixels that the longest of some texts takes. */
export const widest = (texts: readonly string[], { measure }: Sketch): number =>
  texts.reduce((most, text) => Math.max(most, measure(text, TEXT)), 0)

/** Whether names can stand beside each other: a long one may reach over the places of short neighbours. */
function areApart(names: readonly (readonly string[])[], each: number, sketch: Sketch): boolean {
  const widths = names.map(lines => widest(lines, sketch))
  return widths.every((width, i) => width <= each + BEYOND && ((widths[i - 1] ?? 0) + width + APART) / 2 <= each)
}

const shownLetters = (names: readonly Label[]): number =>
  names.reduce((sum, { lines }) => sum + lines.join('').replaceAll('…', '').length, 0)

/** Level names at every n-th place, or where a calendar has them. */
function thinned(sketch: Sketch, slots: Slots, width: number): CategoryLabels {
  const { count } = slots
  const each = width / count
  const sample = every(count, Math.max(1, Math.floor(count / 40))).map(slot => slots.text(slot))
  const most = Math.min(widest(sample, sketch), width / 3)
  const fits = Math.max(1, Math.floor(width / (most + APART)))
  const chosen = slots.named(fits) ?? every(count, Math.max(1, Math.ceil((most + APART) / each)))
  // The last name may be longer than any other, and has little room beyond its place.
  const labels = chosen
    .map(slot => {
      const room = Math.min(most + APART - 2, 2 * ((slot + 0.5) * each + BEFORE))
      return { slot, lines: [fitted(slots.text(slot), TEXT, room, sketch.measure)] }
    })
    .filter(({ slot, lines }) => (slot + 0.5) * each + sketch.measure(lines[0]!, TEXT) / 2 <= width + BEYOND)
  return { labels, turn: 0, depth: LINE + OFF_AXIS }
}

/** The names under an axis of a given length, which may take a given height off the plot (both in pixels). */
export function namesBelow(sketch: Sketch, slots: Slots, width: number, most: number): CategoryLabels {
  const { count } = slots
  const each = width / count
  if (count > MOST_MEASURED) return thinned(sketch, slots, width)
  const texts = every(count, 1).map(slot => slots.text(slot))
  const room = each - APART / 2
  const longest = widest(texts, sketch)
  const inLines = (lines: string[][]): CategoryLabels => ({
    labels: lines.map((own, slot) => ({ slot, lines: own })),
    turn: 0,
    depth: Math.max(...lines.map(({ length }) => length)) * LINE + OFF_AXIS,
  })
  const whole = texts.map(text => [text])
  if (areApart(whole, each, sketch)) return inLines(whole)
  if (slots.isCounted) return thinned(sketch, slots, width)
  const deepest = Math.min(MOST_LINES, Math.floor(most / LINE))
  const lines = texts.map(text =>
    broken(text, TEXT, Math.max(room, widest(text.split(/\s+/), sketch)), 99, sketch.measure),
  )
  if (lines.every(({ length }) => length <= deepest) && areApart(lines, each, sketch)) return inLines(lines)
  const turn = each >= SLANTED && slots.levels === 1 ? -45 : -90
  const step = Math.max(1, Math.ceil(UPRIGHT / each))
  const length = Math.min(longest, turn === -45 ? (most - LINE) / SLOPE : most - OFF_AXIS)
  const labels = every(count, step).map(slot => ({
    slot,
    lines: [fitted(texts[slot]!, TEXT, Math.max(24, length) + 0.5, sketch.measure)],
  }))
  if (turn === -45 && length < longest && deepest > 1) {
    // Where either way cuts names, the one that shows more of them wins, as long as their first words are whole.
    const cut = inLines(texts.map(text => broken(text, TEXT, room, deepest, sketch.measure)))
    const hasBeginnings = cut.labels.every(({ lines }) => !lines[0]?.endsWith('…'))
    if (hasBeginnings && shownLetters(cut.labels) > shownLetters(labels)) return cut
  }
  const long = widest(
    labels.map(({ lines }) => lines[0]!),
    sketch,
  )
  return { labels, turn, depth: (turn === -45 ? long * SLOPE + LINE * SLOPE : long) + OFF_AXIS }
}

/** Names beside the places of an axis that runs downwards; `depth` is their width. */
export function namesBeside(sketch: Sketch, slots: Slots, height: number, most: number): CategoryLabels {
  const { count } = slots
  const each = height / count
  const step = Math.max(1, Math.ceil(CLOSE / each))
  const fits = Math.max(1, Math.floor(height / CLOSE))
  const chosen = slots.named(fits) ?? every(count, step)
  const lines = Math.max(1, Math.min(2, Math.floor(each / LINE)))
  const labels = chosen.map(slot => ({ slot, lines: broken(slots.text(slot), TEXT, most, lines, sketch.measure) }))
  const width = widest(
    labels.flatMap(label => label.lines),
    sketch,
  )
  return { labels, turn: 0, depth: width + APART }
}

/** Writes the names under an axis at a height. */
export function writeBelow(
  { marks, look, measure }: Sketch,
  { labels, turn }: CategoryLabels,
  y: number,
  at: (slot: number) => number,
): void {
  const text = { t: 'text', size: TEXT, color: look.text } as const
  for (const { slot, lines } of labels) {
    const x = at(slot)
    if (turn === 0) {
      for (const [i, line] of lines.entries()) {
        if (line) marks.push({ ...text, text: line, x, y: y + OFF_AXIS + LINE * (i + 0.5), align: 'center' })
      }
    } else {
      // Slanted names at the left end must not leave the chart.
      const name = turn === -45 ? fitted(lines[0]!, TEXT, x / SLOPE - TEXT, measure) : lines[0]
      if (name) marks.push({ ...text, text: name, x, y: y + OFF_AXIS, align: 'right', turn })
    }
  }
}

/** Writes the names at the left of an axis. */
export function writeBeside(
  { marks, look }: Sketch,
  { labels }: CategoryLabels,
  x: number,
  at: (slot: number) => number,
): void {
  for (const { slot, lines } of labels) {
    const top = at(slot) - (lines.length * LINE) / 2
    for (const [i, line] of lines.entries()) {
      const y = top + LINE * (i + 0.5)
      marks.push({ t: 'text', text: line, x: x - APART, y, size: TEXT, color: look.text, align: 'right' })
    }
  }
}
