// Names under the places of a category axis. They stay level while they fit, are broken into lines, turned or
// thinned out when they must be, and never overlap.
import type { Sketch } from './frame.ts'
import { LINE_HEIGHT, TEXT } from './scene.ts'
import type { Slots } from './slots.ts'
import { balanced, broken, fitted, longestWord, toldApart } from './texts.ts'

const LINE = TEXT * LINE_HEIGHT
/** Letters get this small before names are turned or cut. */
const SMALL = 10.5
const SMALLEST = 9.5
const SIZES = [TEXT, SMALL] as const
/** Pixels between two names, and between a name and the axis. */
const APART = 8
/** Between the smallest names, before these are turned. */
const LEAST_APART = 4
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
/** Lines of a level name, and of a slanted one. */
const MOST_LINES = 5
const MOST_SLANTED_LINES = 3
/** Pixels between the letters of two names beside an axis. */
const CLOSE = 1.5
/** Names that would lose only a few letters may take this much more room. */
const LENIENT = 1.3

interface Label {
  slot: number
  lines: string[]
}
export interface CategoryLabels {
  readonly labels: readonly Label[]
  /** Of the letters, in pixels. */
  readonly size: number
  /** Degrees that the names are turned. */
  readonly turn: 0 | -45 | -90
  /** Room that they take off the plot. */
  readonly depth: number
  /** Room that slanted names need at the left of the axis. */
  readonly before: number
  /** Room that the last name needs at its right. */
  readonly after?: number
}

const every = (count: number, step: number): number[] =>
  Array.from({ length: Math.ceil(count / step) }, (_, i) => i * step)

/** Pixels that the longest of some texts takes. */
export const widest = (texts: readonly string[], { measure }: Sketch, size = TEXT): number =>
  texts.reduce((most, text) => Math.max(most, measure(text, size)), 0)

/** Whether names can stand beside each other: a long one may reach over the places of short neighbours. */
function areApart(names: readonly (readonly string[])[], each: number, sketch: Sketch, size: number): boolean {
  const widths = names.map(lines => widest(lines, sketch, size))
  const apart = size > SMALLEST ? APART : LEAST_APART
  return widths.every((width, i) => width <= each + BEYOND && ((widths[i - 1] ?? 0) + width + apart) / 2 <= each)
}

/** Level names at every n-th place, or where a calendar has them. The last one is left out when it has no room. */
function thinned(sketch: Sketch, slots: Slots, width: number, free: number): CategoryLabels {
  const { count } = slots
  const each = width / count
  const sample = every(count, Math.max(1, Math.floor(count / 40))).map(slot => slots.text(slot))
  const most = Math.min(widest(sample, sketch), width / 3)
  // Half of the last name may stand behind the axis.
  const fits = Math.max(1, Math.floor((width + Math.min(free, most / 2)) / (most + APART)))
  const chosen = slots.named(fits) ?? every(count, Math.max(1, Math.ceil((most + APART) / each)))
  const labels = chosen.map(slot => {
    const room = Math.min(most + APART - 2, 2 * ((slot + 0.5) * each + BEFORE))
    return { slot, lines: [fitted(slots.text(slot), TEXT, room, sketch.measure)] }
  })
  const last = labels.at(-1)
  const beyond = last ? (last.slot + 0.5) * each + widest(last.lines, sketch) / 2 - width - BEYOND : 0
  // More than the name needs, so that it doesn't touch the edge of the chart.
  const after = beyond > 0 ? beyond + BEYOND / 2 : 0
  const shown = beyond > free ? labels.slice(0, -1) : labels
  return { labels: shown, size: TEXT, turn: 0, depth: LINE + OFF_AXIS, before: 0, after }
}

/** Level names in as many lines as they need; null when there is no room for them. */
function levelNames(sketch: Sketch, texts: readonly string[], each: number, size: number, most: number) {
  const { measure } = sketch
  const whole = texts.map(text => [text])
  const isWhole = areApart(whole, each, sketch, size)
  const deepest = Math.min(MOST_LINES, Math.floor(most / (size * LINE_HEIGHT)))
  const widthOf = (text: string): number => Math.max(each - APART / 2, longestWord(text, size, measure))
  const names = isWhole ? whole : texts.map(text => balanced(text, size, widthOf(text), measure))
  const lines = names.reduce((most, own) => Math.max(most, own.length), 1)
  if (!isWhole && (lines > deepest || !areApart(names, each, sketch, size))) return null
  const labels = names.map((own, slot): Label => ({ slot, lines: own }))
  return { labels, size, turn: 0, depth: lines * size * LINE_HEIGHT + OFF_AXIS, before: 0 } as const
}

/** Slanted names in a number of lines each, however long they are. */
function slantedNames(sketch: Sketch, texts: readonly string[], each: number, size: number, lines: number) {
  const { measure } = sketch
  const labels = texts.map((text, slot): Label => {
    const word = longestWord(text, size, measure)
    let own = [text]
    for (let width = measure(text, size) / lines; own.length === 1 && lines > 1 && width > 0; width *= 1.1) {
      const tried = broken(text, size, Math.max(width, word), 99, measure)
      if (tried.length <= lines) {
        own = tried
        break
      }
    }
    return { slot, lines: own }
  })
  return placedSlanted(sketch, labels, each, size)
}

function placedSlanted(sketch: Sketch, labels: readonly Label[], each: number, size: number): CategoryLabels {
  const lengths = labels.map(({ lines }) => widest(lines, sketch, size))
  const lines = labels.reduce((most, label) => Math.max(most, label.lines.length), 1)
  const depth = (Math.max(0, ...lengths) + lines * size * LINE_HEIGHT) * SLOPE + OFF_AXIS
  const off = ((lines - 1) / 2) * size * LINE_HEIGHT
  const reach = (i: number): number => (lengths[i]! + off) * SLOPE - (labels[i]!.slot + 0.5) * each
  const before = lengths.reduce((most, _, i) => Math.max(most, reach(i)), 0)
  return { labels, size, turn: -45, depth, before }
}

/** Names that are turned because there is no room for level ones. They are cut when they would take too much. */
function turnedNames(sketch: Sketch, { levels }: Slots, texts: readonly string[], each: number, most: number) {
  const { measure } = sketch
  if (each >= SLANTED && levels === 1) {
    const tried = SIZES.flatMap(size => {
      const fitting = Math.floor((each * SLOPE) / (size * LINE_HEIGHT * 0.95))
      const lines = Math.max(1, Math.min(MOST_SLANTED_LINES, fitting))
      return Array.from({ length: lines }, (_, i) => slantedNames(sketch, texts, each, size, i + 1))
    })
    const whole = tried.find(({ depth }) => depth <= most) ?? tried.find(({ depth }) => depth <= most * LENIENT)
    if (whole) return whole
    const cut = toldApart(texts, SMALL, (most - OFF_AXIS) / SLOPE - SMALL * LINE_HEIGHT, measure)
    const labels = cut.map((name, slot): Label => ({ slot, lines: [name] }))
    return placedSlanted(sketch, labels, each, SMALL)
  }
  const step = Math.max(1, Math.ceil(UPRIGHT / each))
  const shown = every(texts.length, step)
  const names = shown.map(slot => texts[slot]!)
  const size = SIZES.find(size => widest(names, sketch, size) + OFF_AXIS <= most) ?? SMALL
  const longest = widest(names, sketch, size) + OFF_AXIS
  const cut = longest <= most * LENIENT ? names : toldApart(names, size, Math.max(24, most - OFF_AXIS), measure)
  const labels = cut.map((name, i): Label => ({ slot: shown[i]!, lines: [name] }))
  return { labels, size, turn: -90, depth: widest(cut, sketch, size) + OFF_AXIS, before: 0 } as const
}

/**
 * The names under an axis of a given length, which may take a given height off the plot (both in pixels). `each` is the
 * distance of their places, `free` the room after the axis.
 */
export function namesBelow(
  sketch: Sketch,
  slots: Slots,
  width: number,
  most: number,
  each = width / slots.count,
  free = 0,
): CategoryLabels {
  const { count } = slots
  if (count > MOST_MEASURED) return thinned(sketch, slots, width, free)
  const texts = every(count, 1).map(slot => slots.text(slot))
  const level = levelNames(sketch, texts, each, TEXT, slots.isCounted ? LINE : most)
  if (level) return level
  if (slots.isCounted) return thinned(sketch, slots, width, free)
  return (
    levelNames(sketch, texts, each, SMALL, most) ??
    levelNames(sketch, texts, each, SMALLEST, most) ??
    turnedNames(sketch, slots, texts, each, most)
  )
}

/** Names beside the places of an axis that runs downwards; `depth` is their width. */
export function namesBeside(sketch: Sketch, slots: Slots, height: number, most: number): CategoryLabels {
  const { count } = slots
  const each = height / count
  const size = [...SIZES, SMALLEST].find(size => size + CLOSE <= each) ?? (slots.isCounted ? TEXT : SMALLEST)
  const step = Math.max(1, Math.ceil((size + CLOSE) / each))
  const fits = Math.max(1, Math.floor(height / (size + CLOSE)))
  const chosen = slots.named(fits) ?? every(count, step)
  const lines = Math.max(1, Math.min(2, Math.floor(each / LINE)))
  const texts = chosen.map(slot => slots.text(slot))
  const cut = lines === 1 ? toldApart(texts, size, most, sketch.measure) : null
  const labels = chosen.map((slot, i) => ({
    slot,
    lines: cut ? [cut[i]!] : broken(texts[i]!, size, most, lines, sketch.measure),
  }))
  const width = widest(
    labels.flatMap(label => label.lines),
    sketch,
    size,
  )
  return { labels, size, turn: 0, depth: width + APART, before: 0 }
}

/** Writes the names under an axis at a height. */
export function writeBelow(
  { marks, look, measure }: Sketch,
  { labels, turn, size }: CategoryLabels,
  y: number,
  at: (slot: number) => number,
): void {
  const text = { t: 'text', size, color: look.text } as const
  const line = size * LINE_HEIGHT
  for (const { slot, lines } of labels) {
    const x = at(slot)
    for (const [i, own] of lines.entries()) {
      if (turn === 0) {
        if (own) marks.push({ ...text, text: own, x, y: y + OFF_AXIS + line * (i + 0.5), align: 'center' })
        continue
      }
      // The lines of a slanted name lie below each other at a right angle to them.
      const off = turn === -45 ? (i - (lines.length - 1) / 2) * line * SLOPE : 0
      const down = turn === -45 ? i * line * SLOPE : 0
      // Slanted names at the left end must not leave the chart.
      const name = turn === -45 ? fitted(own, size, (x + off) / SLOPE - 2, measure) : own
      if (name) marks.push({ ...text, text: name, x: x + off, y: y + OFF_AXIS + down, align: 'right', turn })
    }
  }
}

/** Writes the names at the left of an axis. */
export function writeBeside(
  { marks, look }: Sketch,
  { labels, size }: CategoryLabels,
  x: number,
  at: (slot: number) => number,
): void {
  const line = size * LINE_HEIGHT
  for (const { slot, lines } of labels) {
    const top = at(slot) - (lines.length * line) / 2
    for (const [i, text] of lines.entries()) {
      const y = top + line * (i + 0.5)
      marks.push({ t: 'text', text, x: x - APART, y, size, color: look.text, align: 'right' })
    }
  }
}
