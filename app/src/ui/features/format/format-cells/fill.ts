// The pane for what is behind the text: a colour, a pattern over it or a gradient instead of both.
import { PATTERN_NAMES, PATTERNS } from '../../../../engine/styles/fills.ts'
import type { GradientFill, PatternFill, Style } from '../../../../engine/types.ts'
import { paintFill } from '../../../sheet/painting/fills.ts'
import { button, colorField, field, fields, group, side, stack } from '../../../widgets/dialogs.ts'
import { closeMenus, el, paletteNode, showMenuBelow } from '../../../widgets/index.ts'
import type { Pane, Start } from './start.ts'

const BLACK = '#000000'

/** A canvas that shows a fill, sharp on every screen. */
export function swatch(width: number, height: number): { element: HTMLCanvasElement; paint: (style: Style) => void } {
  const scale = devicePixelRatio || 1
  const element = el('canvas', {
    class: 'fillSample',
    width: Math.round(width * scale),
    height: Math.round(height * scale),
    style: { width: `${width}px`, height: `${height}px` },
  })
  return {
    element,
    paint(style) {
      const canvas = element.getContext('2d')!
      canvas.setTransform(scale, 0, 0, scale, 0, 0)
      canvas.fillStyle = '#ffffff'
      canvas.fillRect(0, 0, width, height)
      paintFill(canvas, style, 0, 0, width, height)
    },
  }
}

export function fillPane({ app, style }: Start): Pane {
  let fill: string | undefined = style.fill
  let pattern: PatternFill | undefined = style.pattern
  let gradient: GradientFill | undefined = style.gradient

  const sample = swatch(260, 64)
  const patternName = el('span')
  const patternSwatch = swatch(28, 16)
  const patternColor = colorField(pattern?.color, 'Automatic', color => setPattern(pattern?.type ?? 'gray125', color))
  const show = (): void => {
    sample.paint({ ...(fill && { fill }), ...(pattern && { pattern }), ...(gradient && { gradient }) })
    patternSwatch.element.hidden = !pattern
    if (pattern) patternSwatch.paint({ pattern })
    patternName.textContent = pattern ? (PATTERN_NAMES.get(pattern.type) ?? pattern.type) : 'None'
    patternColor.value = pattern?.color ?? null
  }
  const setColor = (color: string | null): void => {
    fill = color ?? undefined
    gradient = undefined
    show()
  }
  const setPattern = (type: string | null, color: string | null | undefined): void => {
    pattern = type === null ? undefined : { type, color: color ?? BLACK }
    gradient = undefined
    show()
  }

  const clear = button('No Color', () => {
    pattern = undefined
    setColor(null)
  })
  const effects = button('Fill Effects...', async () => {
    const chosen = await app.dialogs.fillEffects(gradient, fill)
    if (!chosen) return
    gradient = chosen
    pattern = undefined
    show()
  })
  const choosePattern = (): void => {
    const cell = (type: string | null): HTMLElement => {
      const look = swatch(30, 22)
      look.paint(type ? { pattern: { type, color: pattern?.color ?? BLACK } } : {})
      const pick = (): void => {
        closeMenus()
        setPattern(type, pattern?.color)
        patternButton.focus()
      }
      const label = type ? PATTERN_NAMES.get(type) : 'None'
      return button(type ? look.element : '✕', pick, { class: 'patternCell', title: label, 'aria-label': label })
    }
    const types = [null, ...PATTERNS.filter(type => type !== 'solid')]
    showMenuBelow(el('div', { class: 'patternGrid' }, types.map(cell)), patternButton)
  }
  const patternButton = button([patternSwatch.element, patternName], choosePattern, { class: 'colorField' })
  show()

  const palette = el('div', { class: 'inlinePalette' }, paletteNode(setColor, { noneLabel: 'No Color' }))
  const over = fields(field('Pattern Color:', patternColor.element), field('Pattern Style:', patternButton))
  return {
    element: side(
      group('Background Color:', palette, el('div', { class: 'control' }, clear, effects)),
      stack(over, group('Sample', sample.element)),
    ),
    collect() {
      const isSolid = pattern?.type === 'solid'
      return {
        fill: isSolid ? (pattern?.color ?? BLACK) : fill,
        pattern: isSolid ? undefined : pattern,
        gradient,
      }
    },
  }
}
