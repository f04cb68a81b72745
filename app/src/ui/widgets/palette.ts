// The colour palette that fill, font, line and tab colours are picked from. It always stands inside a menu.
import { shadeHex } from '../../engine/styles/themes.ts'
import { colorName } from './color-names.ts'
import { el } from './elements.ts'
import { icon } from './icons/index.ts'
import { closeMenus } from './menus.ts'

/** A lighter (factor above 0) or darker (below 0) colour. */
export const shade = shadeHex

/** The theme's colours, in the order lt1, dk1, lt2, dk2 and the six accents. */
let themeRow: readonly string[] = [
  '#ffffff',
  '#000000',
  '#e7e6e6',
  '#44546a',
  '#4472c4',
  '#ed7d31',
  '#a5a5a5',
  '#ffc000',
  '#5b9bd5',
  '#70ad47',
]
const STANDARD: readonly string[] = [
  '#c00000',
  '#ff0000',
  '#ffc000',
  '#ffff00',
  '#92d050',
  '#00b050',
  '#00b0f0',
  '#0070c0',
  '#002060',
  '#7030a0',
]
const STEPS: readonly number[] = [0.8, 0.6, 0.4, -0.25, -0.5]
/** What the theme's colours are for, in their order. */
const SLOTS: readonly string[] = [
  'Background 1',
  'Text 1',
  'Background 2',
  'Text 2',
  ...[1, 2, 3, 4, 5, 6].map(i => `Accent ${i}`),
]

/** Shows palettes from now on with another theme's ten colours; other lists change nothing. */
export function setPaletteTheme(row: readonly string[]): void {
  if (Array.isArray(row) && row.length === 10) themeRow = [...row]
}

/** A theme colour's lighter or darker variant; white only gets darker and black only lighter. */
function variant(color: string, step: number): string {
  if (color === '#ffffff') return shade(color, -Math.abs(step) / 2)
  return shade(color, color === '#000000' ? Math.abs(step) : step)
}

export interface PaletteOptions {
  /** Name of the first row, which picks no colour; null leaves the row out. */
  noneLabel?: string | null
  /** Name of the first row where it stands for the automatic colour. */
  autoLabel?: string | null
  /** What that is here; black unless told otherwise, as for texts and lines of cells. */
  automatic?: string
  /** Colours used before; ten are shown. */
  recent?: readonly string[]
}

/** A colour palette for a menu; `onPick` gets the colour, or null for the first row. */
export function paletteNode(onPick: (color: string | null) => void, options: PaletteOptions = {}): HTMLElement {
  const { noneLabel = 'No Fill', autoLabel = null, automatic = '#000', recent = [] } = options
  const pick = (color: string | null): void => {
    closeMenus()
    onPick(color)
  }
  const swatch = (color: string, use = ''): HTMLElement =>
    el('button', {
      type: 'button',
      class: 'swatch',
      title: colorName(color) + use,
      'aria-label': colorName(color) + use,
      style: { background: color },
      onClick: () => pick(color),
    })
  const row = (colors: readonly string[], useOf: (i: number) => string = () => ''): HTMLElement =>
    el(
      'div',
      { class: 'swatches' },
      colors.map((color, i) => swatch(color, useOf(i))),
    )
  const caption = (text: string): HTMLElement => el('div', { class: 'menuHeader' }, text)

  const first = autoLabel ?? noneLabel
  const box = { background: autoLabel ? automatic : 'transparent' }
  const chooser = el('input', { type: 'color', tabindex: -1, 'aria-hidden': 'true', value: '#7f7f7f' })
  chooser.addEventListener('change', () => pick(chooser.value))
  return el(
    'div',
    { class: 'palette' },
    first &&
      el(
        'div',
        { class: 'menuRow', role: 'menuitem', onClick: () => pick(null) },
        el('span', { class: 'noColor', style: box }),
        first,
      ),
    caption('Theme Colors'),
    row(themeRow, i => `, ${SLOTS[i]}`),
    el(
      'div',
      { class: 'variants' },
      STEPS.map((step, place) =>
        row(
          themeRow.map(color => variant(color, step)),
          i => `, ${SLOTS[i]}, shade ${place + 1}`,
        ),
      ),
    ),
    caption('Standard Colors'),
    row(STANDARD),
    recent.length > 0 && [caption('Recent Colors'), row(recent.slice(0, 10))],
    el(
      'div',
      { class: 'menuRow', role: 'menuitem', onClick: () => chooser.click() },
      el('span', { class: 'menuMark', html: icon('colors') }),
      'More Colors...',
      chooser,
    ),
  )
}
