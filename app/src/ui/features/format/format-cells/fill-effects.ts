// The dialog for gradients of two colours: six ways to shade, each in a few variants.
import { gradientFrom } from '../../../../engine/styles/fills.ts'
import type { GradientFill } from '../../../../engine/types.ts'
import { extend } from '../../../compose.ts'
import { colorField, Dialogs, field, fields, group, radio, rowList, side, stack } from '../../../widgets/dialogs.ts'
import { swatch } from './fill.ts'

const SHADINGS = [
  ['horizontal', 'Horizontal'],
  ['vertical', 'Vertical'],
  ['diagonalUp', 'Diagonal up'],
  ['diagonalDown', 'Diagonal down'],
  ['fromCorner', 'From corner'],
  ['fromCenter', 'From center'],
] as const
type Shading = (typeof SHADINGS)[number][0]

const BY_ANGLE = new Map<number | undefined, Shading>([
  [0, 'vertical'],
  [45, 'diagonalDown'],
  [315, 'diagonalUp'],
])

function shadingOf(gradient: GradientFill | undefined): Shading {
  if (!gradient) return 'horizontal'
  if (gradient.type === 'path') return gradient.left === 0.5 ? 'fromCenter' : 'fromCorner'
  return BY_ANGLE.get(gradient.degree ?? 0) ?? 'horizontal'
}

/** The two colours that a gradient was made of; of three stops the middle one is the second. */
function colorsOf(gradient: GradientFill | undefined, fill: string | undefined): [string, string] {
  if (!gradient) return [fill ?? '#ffffff', '#4472c4']
  const { stops } = gradient
  const second = stops.length > 2 ? stops[1] : stops.at(-1)
  return [stops[0]?.color ?? '#ffffff', second?.color ?? '#4472c4']
}

const operations = {
  /** Asks for a gradient, starting from the one that a cell has or else from its colour; null when cancelled. */
  async fillEffects(this: Dialogs, gradient?: GradientFill, fill?: string): Promise<GradientFill | null> {
    const [color1, color2] = colorsOf(gradient, fill).map(color => colorField(color, null, () => draw()))
    let shading = shadingOf(gradient)
    let variant = 0
    const chosen = (which: number): GradientFill =>
      gradientFrom(color1!.value ?? '#ffffff', color2!.value ?? '#ffffff', shading, which)

    const sample = swatch(120, 70)
    const variants = rowList<number>(
      [],
      0,
      which => {
        variant = which
        sample.paint({ gradient: chosen(variant) })
      },
      { class: 'variantTiles', 'aria-label': 'Variants' },
    )
    const draw = (): void => {
      const numbers = shading === 'fromCenter' ? [0, 1] : [0, 1, 2, 3]
      variants.value = variant
      variants.show(
        numbers.map(which => {
          const tile = swatch(64, 40)
          tile.element.title = `Variant ${which + 1}`
          tile.paint({ gradient: chosen(which) })
          return [which, tile.element]
        }),
      )
      sample.paint({ gradient: chosen(variant) })
    }
    const shadings = SHADINGS.map(([value, label]) => {
      const [element, button] = radio('shading', label, value === shading, value)
      button.addEventListener('change', () => {
        shading = value
        variant = 0
        draw()
      })
      return element
    })
    draw()
    const colors = fields(field('Color 1:', color1!.element), field('Color 2:', color2!.element))
    const body = side(
      stack(colors, group('Shading styles', shadings)),
      group('Variants', variants.element),
      group('Sample', sample.element),
    )
    return (await this.form('Fill Effects', body)) ? chosen(variant) : null
  },
}
type FillEffects = typeof operations
declare module '../../../widgets/dialogs.ts' {
  interface Dialogs extends FillEffects {}
}

export function installFillEffects(): void {
  extend(Dialogs, operations)
}
