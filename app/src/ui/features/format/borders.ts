// Borders. A preset says which edges each cell gets from its place in the selected range; a cell's other edges
// stay as they are. Inner lines stand at the cells on both of their sides.
import type { BorderEdge, Borders, Rect, Style, StylePatch } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { StyleChange } from './formats.ts'

/** At which ends of the range a cell stands. */
interface Ends {
  top: boolean
  bottom: boolean
  left: boolean
  right: boolean
}
interface Lines {
  /** The line chosen last. */
  chosen: BorderEdge
  /** Heavier lines of the same colour. */
  thick: BorderEdge
  double: BorderEdge
}
type Preset = (ends: Ends, lines: Lines) => Borders

const outline = ({ top, bottom, left, right }: Ends, line: BorderEdge): Borders => ({
  ...(top && { t: line }),
  ...(bottom && { b: line }),
  ...(left && { l: line }),
  ...(right && { r: line }),
})
const above = ({ top }: Ends, line: BorderEdge): Borders => (top ? { t: line } : {})
const below = ({ bottom }: Ends, line: BorderEdge): Borders => (bottom ? { b: line } : {})
const between = ({ top, bottom }: Ends, line: BorderEdge): Borders => ({
  ...(!top && { t: line }),
  ...(!bottom && { b: line }),
})
const beside = ({ left, right }: Ends, line: BorderEdge): Borders => ({
  ...(!left && { l: line }),
  ...(!right && { r: line }),
})

const PRESETS = {
  bottom: (at, { chosen }) => below(at, chosen),
  top: (at, { chosen }) => above(at, chosen),
  left: ({ left }, { chosen }) => (left ? { l: chosen } : {}),
  right: ({ right }, { chosen }) => (right ? { r: chosen } : {}),
  all: (_at, { chosen }) => ({ t: chosen, b: chosen, l: chosen, r: chosen }),
  outside: (at, { chosen }) => outline(at, chosen),
  thickOutside: (at, { thick }) => outline(at, thick),
  bottomDouble: (at, { double }) => below(at, double),
  thickBottom: (at, { thick }) => below(at, thick),
  topBottom: (at, { chosen }) => ({ ...above(at, chosen), ...below(at, chosen) }),
  topThickBottom: (at, { chosen, thick }) => ({ ...above(at, chosen), ...below(at, thick) }),
  topDoubleBottom: (at, { chosen, double }) => ({ ...above(at, chosen), ...below(at, double) }),
  inside: (at, { chosen }) => ({ ...between(at, chosen), ...beside(at, chosen) }),
  insideH: (at, { chosen }) => between(at, chosen),
  insideV: (at, { chosen }) => beside(at, chosen),
  diagDown: (_at, { chosen }) => ({ dd: chosen }),
  diagUp: (_at, { chosen }) => ({ du: chosen }),
} satisfies { readonly [name: string]: Preset }

/** Where a selection gets borders; "none" takes all of them away. */
export type BorderKind = keyof typeof PRESETS | 'none'

const NO_BORDERS: StylePatch = { borders: null }

/** The change that a preset makes; equal edges are one patch, however many cells get them. */
function changeFor(kind: BorderKind, lines: Lines): StyleChange {
  if (kind === 'none') return NO_BORDERS
  const patches = new Map<number, StylePatch>()
  // Whole rows and columns have no ends beyond which anything could be seen.
  return (_style: Style, r: number, c: number, { r1, c1, r2, c2 }: Rect) => {
    const ends = { top: r === r1, bottom: r === r2, left: c === c1, right: c === c2 }
    const place = Number(ends.top) + 2 * Number(ends.bottom) + 4 * Number(ends.left) + 8 * Number(ends.right)
    let patch = patches.get(place)
    if (!patch) {
      patch = { borders: PRESETS[kind](ends, lines) }
      patches.set(place, patch)
    }
    return patch
  }
}

const state: {
  /** The line of the next borders: thin and in the automatic colour until others are chosen. */
  borderStyle: BorderEdge['style'] | undefined
  borderColor: string | undefined
  /** What the Borders button does again. */
  lastBorder: BorderKind | undefined
} = { borderStyle: undefined, borderColor: undefined, lastBorder: undefined }

const operations = {
  ...state,

  /** Draws borders in and around each selected range, in the chosen line unless another is given. */
  applyBorder(this: App, kind: BorderKind, line?: BorderEdge): void {
    const { borderStyle: style = 'thin', borderColor: color } = this
    const chosen: BorderEdge = line ?? { style, ...(color && { color }) }
    const lines = { chosen, thick: { ...chosen, style: 'thick' }, double: { ...chosen, style: 'double' } } as const
    this.applyStyle(changeFor(kind, lines), 'Borders')
    this.lastBorder = kind
  },
}
type BorderCommands = typeof operations
declare module '../../app.ts' {
  interface App extends BorderCommands {}
}

export function installBorders(app: typeof App): void {
  extend(app, operations)
}
