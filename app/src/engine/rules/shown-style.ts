// What a cell looks like with its conditional formats.
import type { BorderEdge, Borders, Style, StylePatch } from '../types.ts'
import type { RuleStyle } from '../workbook/records.ts'
import type { ConditionalResult } from './conditional-formats.ts'

const SIDES = ['l', 'r', 't', 'b'] as const

/** The lines of a rule's format: one thin line around each cell is a frame, which dialogs offer. */
export function ruleBorders(borders: Borders | undefined): Pick<RuleStyle, 'borders' | 'borderColor'> {
  const sides = SIDES.map(side => borders?.[side])
  const [first] = sides
  const isFrame = sides.every(edge => edge?.style === 'thin' && edge.color === first?.color)
  if (isFrame) return { borderColor: first?.color ?? '#000000' }
  const kept = Object.fromEntries(SIDES.flatMap((side, i) => (sides[i] ? [[side, sides[i]]] : [])))
  return Object.keys(kept).length > 0 ? { borders: kept } : {}
}

/** All lines that a rule's format draws; undefined for none. */
export function shownBorders({
  borders,
  borderColor,
}: Pick<StylePatch, 'borders'> & Pick<RuleStyle, 'borderColor'>): Borders | undefined {
  if (!borderColor) return borders ? (borders as Borders) : undefined
  const edge: BorderEdge = { style: 'thin', color: borderColor }
  return { l: edge, r: edge, t: edge, b: edge }
}

/** Styles with what results add: cells share both, and every frame asks for them. */
const known = new WeakMap<Style, WeakMap<ConditionalResult, Style>>()

/**
 * A cell's style with the number format, the lines and the bold, italic, underlined or struck letters that its
 * conditional formats give it. They take none away. Their colours stay apart, since others may lie between.
 */
export function withResult(style: Style, result: ConditionalResult | null): Style {
  if (!result) return style
  const { bold, italic, strike, underline, numFmt } = result
  const borders = shownBorders(result)
  if (!(bold || italic || strike || underline || numFmt || borders)) return style
  let styles = known.get(style)
  if (!styles) known.set(style, (styles = new WeakMap()))
  let whole = styles.get(result)
  if (!whole) {
    whole = {
      ...style,
      ...(bold && { bold }),
      ...(italic && { italic }),
      ...(strike && { strike }),
      ...(underline && { underline }),
      ...(numFmt && { numFmt }),
      ...(borders && { borders: { ...style.borders, ...borders } }),
    }
    styles.set(result, whole)
  }
  return whole
}
