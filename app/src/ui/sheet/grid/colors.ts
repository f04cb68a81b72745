// The grid's own colours: headers stay dark in both themes, only the cells turn.
import { hex, isColor, mix } from '../../../engine/core/colors.ts'
import { shownPattern } from '../../../engine/styles/fills.ts'
import { contrast } from '../../../engine/styles/readable.ts'
import type { Style } from '../../../engine/types.ts'

/** Colours of the grid, for light or for dark cells. */
export interface GridTheme {
  readonly bg: string
  readonly grid: string
  /** Cell text without a colour of its own. */
  readonly text: string
  readonly hdrBg: string
  readonly hdrText: string
  readonly hdrLine: string
  /** Headers of rows and columns that the selection touches. */
  readonly hdrSelBg: string
  readonly hdrSelText: string
  /** Headers of wholly selected rows and columns; their labels are white. */
  readonly hdrAllSel: string
  readonly selFill: string
  readonly selLine: string
  /** Line along frozen panes. */
  readonly freeze: string
  /** Page Layout view: what surrounds the pages, the pages, and their header and footer texts. */
  readonly desk: string
  readonly paper: string
  readonly paperText: string
}

const HEADERS = {
  hdrBg: '#2b2e35',
  hdrText: '#b6b9c2',
  hdrLine: '#3a3e48',
  hdrSelBg: '#3d3530',
  hdrSelText: '#f39a55',
  hdrAllSel: '#e8772e',
  selLine: '#e8772e',
}

export const THEMES: { readonly light: GridTheme; readonly dark: GridTheme } = {
  light: {
    ...HEADERS,
    bg: '#ffffff',
    grid: '#e1e3e8',
    text: '#000000',
    selFill: 'rgba(232,119,46,0.13)',
    freeze: '#9aa0ab',
    desk: '#a3a7af',
    paper: '#ffffff',
    paperText: '#222222',
  },
  dark: {
    ...HEADERS,
    bg: '#1e2026',
    grid: '#30333b',
    text: '#e6e7ea',
    selFill: 'rgba(232,119,46,0.18)',
    freeze: '#6d7380',
    desk: '#121418',
    paper: '#1e2026',
    paperText: '#d6d8dd',
  },
}

/** Whether a colour is nearer to white than to black. */
function isBright(color: string): boolean {
  const [r, g, b] = hex(color)
  return 0.299 * r + 0.587 * g + 0.114 * b > 140
}

/**
 * Colour of cell text that has none of its own. Workbooks are written for black text: where dark cells
 * make it light, it stays black on a bright fill.
 */
export const textOn = (theme: GridTheme, fill: string | undefined): string =>
  theme !== THEMES.light && fill && isBright(fill) ? THEMES.light.text : theme.text

/** Contrast that coloured text has at least on dark cells. */
const CLEAR = 4
/** After this many colours all are forgotten: those that still show are soon found again. */
const MOST_LIGHTENED = 5000
const lightened = new Map<string, string>()

/** A text colour as dark cells show it: dark ones, which were chosen for white paper, are lighter there. */
function onDark(color: string, { bg, text }: GridTheme): string {
  const known = lightened.get(color)
  if (known) return known
  const isBlack = hex(color).every(channel => channel < 0x50)
  const shades = [0, 0.2, 0.4, 0.6, 0.8].map(part => mix(color, text, part))
  const shown = isBlack ? text : (shades.find(shade => contrast(shade, bg) >= CLEAR) ?? text)
  if (lightened.size >= MOST_LIGHTENED) lightened.clear()
  lightened.set(color, shown)
  return shown
}

/**
 * The colour that the text of a style stands on, if any: the first of a gradient, and white under patterns without one.
 */
export const groundOf = (style: Style): string | undefined =>
  style.fill ?? style.gradient?.stops[0]?.color ?? (shownPattern(style) && '#ffffff')

/** Colour in which cell text shows that has one of its own, or none. */
export function textColor(theme: GridTheme, color: string | undefined, fill: string | undefined): string {
  if (color === undefined) return textOn(theme, fill)
  return theme === THEMES.light || fill || !isColor(color) ? color : onDark(color, theme)
}

/** Colours of a formula's references while it is edited: the i-th takes colour i modulo their number. */
export const REF_COLORS = ['#3d7bd9', '#d9443d', '#8a4fd1', '#1f9a5b', '#c25a9d', '#d18b1f', '#2e9bb5'] as const
