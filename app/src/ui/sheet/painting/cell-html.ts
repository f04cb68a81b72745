// Cells as HTML, for web pages and for letters that cells are copied into: how a cell looks on its sheet,
// as far as a style sheet can say it. Where the cells stand, and what becomes of texts that are too wide,
// is up to the table around them.
import { hasLettersFromRight } from '../../../engine/core/direction.ts'
import type { ConditionalResult } from '../../../engine/rules/conditional-formats.ts'
import { withResult } from '../../../engine/rules/shown-style.ts'
import type { BorderEdge, Borders, Rect, Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { esc } from '../../widgets/index.ts'
import { LINK, letterColor } from '../grid/cell-texts.ts'
import { groundOf } from '../grid/colors.ts'
import { type CellDisplay, displayOf } from '../grid/display.ts'
import { DEFAULT_FONT, DEFAULT_SIZE, FONT_FALLBACK, standInsFor } from '../grid/index.ts'
import { webAddressOf } from '../hover/links.ts'
import { fillCss } from './fills.ts'
import { cfIconImg } from './iconsets.ts'

/** What a cell shows, and how. */
export interface CellLook {
  /** Its format, with those of the table around it and of its conditional formats. */
  style: Style
  result: ConditionalResult | null
  display: CellDisplay | null
  /** Where its letters stand. */
  align: 'left' | 'center' | 'right' | 'justify'
  /** A web or mail address that it leads to. */
  link: string | null
}

/** Alignments of cells as style sheets name them. A file may have anything in their place. */
const ALIGNMENTS: ReadonlyMap<string | undefined, CellLook['align']> = new Map([
  ['left', 'left'],
  ['center', 'center'],
  ['right', 'right'],
  ['justify', 'justify'],
  ['fill', 'left'],
  ['centerAcross', 'center'],
])
const VERTICAL: ReadonlyMap<string | undefined, string> = new Map([
  ['top', 'top'],
  ['middle', 'middle'],
  ['justify', 'top'],
])

/** Looks at a cell; of a merged area at the first one, with the lines around all of it. */
export function lookAt(app: App, sheet: Sheet, r: number, c: number, merged: Rect | null = null): CellLook {
  const hasTables = sheet.tables.length + sheet.pivots.length + sheet.keptPivots.length > 0
  const own = sheet.getStyle(r, c)
  const shown = hasTables && !merged ? app.tableStyled(sheet, r, c, own) : own
  const result = sheet.condFormats.length > 0 ? app.cf.eval(sheet, r, c) : null
  const whole = withResult(merged ? { ...shown, borders: bordersAround(sheet, merged) } : shown, result)
  const display = displayOf(sheet, r, c, whole)
  // Formats of single words belong to one text.
  const style = whole.words && whole.words.text !== display?.text ? { ...whole, words: undefined } : whole
  const align = ALIGNMENTS.get(style.hAlign) ?? display?.align ?? 'left'
  return { style, result, display, align, link: webAddressOf(sheet, r, c) }
}

/** The lines of a merged area: its far edges have those of the cells that end there. */
function bordersAround(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Borders {
  const first = sheet.getStyle(r1, c1).borders
  const b = sheet.getStyle(r2, c1).borders?.b ?? first?.b
  const r = sheet.getStyle(r1, c2).borders?.r ?? first?.r
  return { ...first, ...(b && { b }), ...(r && { r }) }
}

// ---- declarations ----

const LINES: { readonly [style in BorderEdge['style']]: string } = {
  thin: '1px solid',
  medium: '2px solid',
  thick: '3px solid',
  dashed: '1px dashed',
  dotted: '1px dotted',
  double: '3px double',
  mediumDashed: '2px dashed',
  dashDot: '1px dashed',
  hair: '1px dotted',
  dashDotDot: '1px dashed',
  mediumDashDot: '2px dashed',
  mediumDashDotDot: '2px dashed',
  slantDashDot: '2px dashed',
}
const SIDES = [
  ['t', 'top'],
  ['r', 'right'],
  ['b', 'bottom'],
  ['l', 'left'],
] as const

/** A colour of a file without signs that could end its declaration. */
const colorText = (color: string): string => color.replace(/[^#\w(),.% -]/g, '')
/** A font's name without signs by which it could reach for something else: it may come from any file. */
const fontText = (font: string): string => font.replace(/[^\p{L}\p{M}\p{N} _-]/gu, '')

const edgeCss = ({ style, color }: BorderEdge): string => `${LINES[style]} ${colorText(color ?? '#000')}`

function bordersCss(borders: Borders | undefined): string[] {
  const edges = SIDES.map(([side, name]) => ({ name, css: borders?.[side] ? edgeCss(borders[side]) : '' }))
  const [first] = edges
  if (first?.css && edges.every(({ css }) => css === first.css)) return [`border:${first.css}`]
  return edges.flatMap(({ name, css }) => (css ? [`border-${name}:${css}`] : []))
}

/** The family of a font, and those that stand in for it on computers without it. Each cell may say it: it is short. */
export function familyCss(font: string): string {
  const standIns = standInsFor(font)
  return `font-family:${fontText(font)},${standIns === FONT_FALLBACK ? 'Carlito,Arial,sans-serif' : standIns}`
}

/** The declarations of letters: font, size, colour, and lines under and through them. */
function lettersCss({ font, size, bold, italic, underline, strike }: Style, color: string | undefined): string[] {
  const lines = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ')
  return [
    bold ? 'font-weight:bold' : '',
    italic ? 'font-style:italic' : '',
    lines && `text-decoration:${lines}${underline?.startsWith('double') ? ' double' : ''}`,
    color ? `color:${colorText(color)}` : '',
    font ? familyCss(font) : '',
    size ? `font-size:${size}pt` : '',
  ].filter(Boolean)
}

/** Styles whose declarations are kept. */
const MOST_CSS = 5000
const known = new Map<Style, Map<string, string>>()

/** The declarations of a cell. Fonts that its format doesn't name are those of the table around it. */
export function cellCss({ style, result, display, align, link }: CellLook): string {
  const color = letterColor(style, result, display, link !== null)
  const declarations = declarationsFor(style, result, align, color)
  if (!display || !hasLettersFromRight(display.text)) return declarations
  // Each paragraph is read from the side of its first letter. It would stand there, too.
  return [declarations, align === 'left' && 'text-align:left', 'unicode-bidi:plaintext'].filter(Boolean).join(';')
}

function declarationsFor(
  style: Style,
  result: ConditionalResult | null,
  align: CellLook['align'],
  color: string | undefined,
): string {
  // Only formats of cells come again and again as the same record.
  if (result || !Object.isFrozen(style)) return declarationsOf(style, result, align, color)
  const key = `${align} ${color ?? ''}`
  let texts = known.get(style)
  if (!texts) {
    if (known.size > MOST_CSS) known.clear()
    known.set(style, (texts = new Map()))
  }
  let css = texts.get(key)
  if (css === undefined) texts.set(key, (css = declarationsOf(style, null, align, color)))
  return css
}

function declarationsOf(
  style: Style,
  result: ConditionalResult | null,
  align: CellLook['align'],
  color: string | undefined,
): string {
  const { vAlign, indent, borders, words } = style
  const bar = result?.bar
  // It lies over the fill.
  const end = bar && `${Math.round(bar.pct * 100)}%`
  const barColor = bar && colorText(bar.color)
  const ground = colorText(result?.fill ?? groundOf(style) ?? '#fff')
  return [
    // A line through a cell would go through all of its words.
    ...lettersCss(words ? { ...style, underline: undefined, strike: undefined } : style, color),
    align === 'left' ? '' : `text-align:${align}`,
    VERTICAL.has(vAlign) ? `vertical-align:${VERTICAL.get(vAlign)}` : '',
    indent ? `padding-${align === 'right' ? 'right' : 'left'}:${3 + indent * 9}px` : '',
    ...bordersCss(borders),
    fillCss(style, result?.fill).replace(/;$/, ''),
    bar
      ? `background-image:linear-gradient(90deg,${barColor},${bar.gradient ? ground : barColor} ${end},transparent ${end})`
      : '',
  ]
    .filter(Boolean)
    .join(';')
}

// ---- what is in a cell ----

const inLines = (text: string): string => esc(text).replaceAll('\n', '<br>')

/** Letters that are raised or lowered. */
function scripted({ sup, sub }: Style, markup: string): string {
  if (sup) return `<sup>${markup}</sup>`
  return sub ? `<sub>${markup}</sub>` : markup
}

/** What single words have otherwise than their cell. */
function wordCss(look: Style, { bold, italic, font, size }: Style): string {
  return [
    ...lettersCss({ ...(font && { font: DEFAULT_FONT }), ...(size && { size: DEFAULT_SIZE }), ...look }, look.color),
    bold && !look.bold ? 'font-weight:normal' : '',
    italic && !look.italic ? 'font-style:normal' : '',
  ]
    .filter(Boolean)
    .join(';')
}

/** A text with its single words in their own formats. */
function wordsOf(text: string, style: Style): string {
  const { words } = style
  if (words?.text !== text) return scripted(style, inLines(text))
  let at = 0
  return words.runs
    .map(({ n, look = style }) => {
      const part = inLines(text.slice(at, at + n))
      at += n
      const css =
        look === style
          ? lettersCss({ underline: style.underline, strike: style.strike }, undefined).join(';')
          : wordCss(look, style)
      const marked = scripted(look, part)
      return css && part ? `<span style="${css}">${marked}</span>` : marked
    })
    .join('')
}

/** The markup of the letters in a cell, which can be clicked where it leads somewhere. */
export function lettersHtml({ style, result, display, link }: CellLook, text = display?.text ?? ''): string {
  if (result?.icon?.only || text === '') return ''
  const letters = wordsOf(text, style)
  if (!link) return letters
  const color = result?.color ?? style.color ?? LINK
  return `<a href="${esc(link)}" style="color:${colorText(color)}">${letters}</a>`
}

/** The icon that a rule puts into a cell; empty without one, and where there is nothing to draw on. */
export const iconHtml = ({ result }: CellLook): string =>
  result?.icon && result.icon.idx >= 0 && typeof document !== 'undefined'
    ? cfIconImg(result.icon.set, result.icon.idx)
    : ''
