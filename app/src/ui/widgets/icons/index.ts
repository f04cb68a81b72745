// The named icons of the interface: line drawings on a grid of 24 × 24 in the text colour of the place
// they stand in. Straight lines lie on multiples of 1.5, which are whole pixels at the usual size.
//
// Classes say what a shape is drawn in: "a" in the accent colour, "f" filled instead of outlined, "sw" in
// the colour that the button around it would apply.
import { analysis } from './analysis.ts'
import { cells } from './cells.ts'
import { data } from './data.ts'
import { formats } from './formats.ts'
import { formulas } from './formulas.ts'
import { macros } from './macros.ts'
import { objects } from './objects.ts'
import { pages } from './pages.ts'
import { review } from './review.ts'
import { window } from './window.ts'

const DRAWINGS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    ...analysis,
    ...cells,
    ...data,
    ...formats,
    ...formulas,
    ...macros,
    ...objects,
    ...pages,
    ...review,
    ...window,
  }),
)

/**
 * Markup of a named icon, with a further class for places that show it in another size; three dots for an
 * unknown name.
 */
export const icon = (name: string, cls = ''): string =>
  `<svg class="ic${cls && ` ${cls}`}" viewBox="0.75 0.75 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${DRAWINGS.get(name) ?? DRAWINGS.get('moreF')}</svg>`
