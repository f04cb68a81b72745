// Diagrams drawn from a text with one entry a line.
import { accentsOf, type MaybeColored } from '../colors.ts'
import type { Target } from '../target.ts'
import { balance, cycle, matrix, pyramid, radial, venn } from './figures.ts'
import { fitText } from './fit-text.ts'
import { MOST_ENTRIES, SHOWS_ALL_LEVELS } from './layouts.ts'
import { blockList, boxList, bulletList, chevrons, orgChart, type PaintLayout, process, steps } from './lists.ts'
import { smartArtItems } from './outline.ts'
import { DiagramPainter } from './painter.ts'

export interface Diagram {
  /** Its id in the table of layouts; nothing is drawn for others. */
  layout: string
  /** One entry a line; tabs set entries in. */
  text: string
  /** "colorful": shapes take the theme's accent colours in turn; else all have the first. */
  colors?: string | undefined
  /** "outline": white shapes with coloured lines; else filled ones. */
  style?: string | undefined
}

const LAYOUTS: ReadonlyMap<string, (isColorful: boolean) => PaintLayout> = new Map([
  ['basicBlockList', () => blockList],
  ['verticalBulletList', () => bulletList],
  ['verticalBoxList', () => boxList],
  ['basicProcess', () => process],
  ['chevronProcess', () => chevrons],
  ['stepUpProcess', () => steps],
  ['basicCycle', () => cycle],
  ['radialCycle', () => radial],
  ['orgChart', () => orgChart],
  ['basicVenn', venn],
  ['balance', () => balance],
  ['basicMatrix', () => matrix],
  ['basicPyramid', () => pyramid],
])

/** The colour of each shape of a diagram by its number. */
function paletteFor(theme: MaybeColored, colors: string | undefined): (i: number) => string {
  const accents = accentsOf(theme)
  return i => accents[colors === 'colorful' ? i % accents.length : 0]!
}

/** Paints a diagram into an area that begins at 0. */
export function drawSmartArt(target: Target, diagram: Diagram, w: number, h: number, theme?: MaybeColored): void {
  const { layout, text, colors, style } = diagram
  const items = smartArtItems(text)
  target.setLineDash([])
  target.lineCap = 'butt'
  target.lineJoin = 'miter'
  if (items.length === 0) {
    fitText(target, { text: '[Text]', box: { x: 0, y: 0, w, h }, color: '#999999' })
    return
  }
  const painter = new DiagramPainter(target, items, paletteFor(theme, colors), style === 'outline')
  LAYOUTS.get(layout)?.(colors === 'colorful')(painter, w, h)
  painter.writeAll()
}

/** How many entries of a diagram its layout doesn't show. */
export function entriesLeftOut({ layout, text }: Pick<Diagram, 'layout' | 'text'>): number {
  const items = smartArtItems(text)
  if (SHOWS_ALL_LEVELS.has(layout)) return 0
  const top = items.filter(({ level }) => level === 0).length
  return items.length - Math.min(top, MOST_ENTRIES.get(layout) ?? top)
}
