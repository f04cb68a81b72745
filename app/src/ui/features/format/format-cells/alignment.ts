// The pane for where texts stand in their cells and how they are turned. Merging is not formatting: the dialog
// asks for it apart.
import type { Style } from '../../../../engine/types.ts'
import { chk, field, fields, group, num, sel, side, stack } from '../../../widgets/dialogs.ts'
import { $, el } from '../../../widgets/index.ts'
import { mergedHere } from '../merge.ts'
import type { Pane, Start } from './start.ts'

const HORIZONTAL = [
  ['general', 'General'],
  ['left', 'Left (Indent)'],
  ['center', 'Center'],
  ['right', 'Right (Indent)'],
  ['fill', 'Fill'],
  ['justify', 'Justify'],
  ['centerAcross', 'Center Across Selection'],
] as const
const VERTICAL = [
  ['top', 'Top'],
  ['middle', 'Center'],
  ['bottom', 'Bottom'],
  ['justify', 'Justify'],
] as const

/** Letters one below the other, as a number of degrees. */
const STACKED = 255

/** The dial's centre, and how long its needle is. */
const CENTER = { x: 20, y: 60 }
const NEEDLE = 80

/** The needle at an angle, which counts counterclockwise. */
function needleTo(degrees: number): string {
  const angle = (degrees * Math.PI) / 180
  const x = CENTER.x + Math.cos(angle) * NEEDLE
  const y = CENTER.y - Math.sin(angle) * NEEDLE
  // The word stands between the centre and the needle.
  return `M${CENTER.x + Math.cos(angle) * 34} ${CENTER.y - Math.sin(angle) * 34}L${x.toFixed(1)} ${y.toFixed(1)}`
}

const DIAL = `<svg viewBox="0 0 120 120" width="120" height="120">
  <path class="arc" d="M20 -20A80 80 0 0 1 20 140"/><path class="needle"/><text x="20" y="64">Text</text></svg>`

/** A half circle to click on: the degrees from its centre to the click. */
function dial(onTurn: (degrees: number) => void): { element: HTMLElement; show: (degrees: number) => void } {
  const element = el('div', { class: 'dial', html: DIAL, title: 'Click to turn the text' })
  element.addEventListener('click', event => {
    const { left, top } = element.getBoundingClientRect()
    const x = event.clientX - left - element.clientLeft - CENTER.x
    const y = CENTER.y - (event.clientY - top - element.clientTop)
    const degrees = Math.round((Math.atan2(y, x) * 180) / Math.PI)
    onTurn(Math.min(90, Math.max(-90, degrees)))
  })
  return {
    element,
    show(degrees) {
      $<HTMLElement>('.needle', element)?.setAttribute('d', needleTo(degrees))
      $<HTMLElement>('text', element)?.setAttribute('transform', `rotate(${-degrees} ${CENTER.x} ${CENTER.y})`)
    },
  }
}

export interface AlignmentPane extends Pane {
  /** Whether the current range is to be one merged area. */
  readonly merge: boolean
}

export function alignmentPane({ app, style }: Start): AlignmentPane {
  const horizontal = sel(HORIZONTAL, style.hAlign ?? 'general')
  const vertical = sel(VERTICAL, style.vAlign ?? 'bottom')
  const indent = num(style.indent ?? 0, { min: 0, max: 250, step: 1 })
  const [wrap, isWrapped] = chk('Wrap text', style.wrap)
  const [shrink, isShrunk] = chk('Shrink to fit', style.shrink)
  const [merge, isMerged] = chk('Merge cells', mergedHere(app) !== undefined)
  const direction = sel(['Context', 'Left-to-Right', 'Right-to-Left'])

  const turned = style.rotate === STACKED ? 0 : (style.rotate ?? 0)
  const degrees = num(turned, { min: -90, max: 90, step: 1, 'aria-label': 'Degrees' })
  const [stacked, isStacked] = chk('Vertical text', style.rotate === STACKED)
  const { element: turn, show } = dial(angle => {
    degrees.value = String(angle)
    isStacked.checked = false
    show(angle)
  })
  show(turned)
  degrees.addEventListener('input', () => show(Number(degrees.value) || 0))

  const places = group(
    'Text alignment',
    fields(field('Horizontal:', horizontal), field('Vertical:', vertical), field('Indent:', indent)),
  )
  const control = group('Text control', wrap, shrink, merge)
  const reading = group('Right-to-left', fields(field('Text direction:', direction)))
  const turning = group('Orientation', turn, el('div', { class: 'control' }, degrees, 'Degrees'), stacked)
  return {
    element: side(stack(places, control, reading), turning),
    get merge() {
      return isMerged.checked
    },
    collect() {
      const hAlign = HORIZONTAL.find(([value]) => value === horizontal.value)?.[0]
      const vAlign = VERTICAL.find(([value]) => value === vertical.value)?.[0]
      const rotate = isStacked.checked ? STACKED : Number(degrees.value)
      return {
        hAlign: hAlign === 'general' ? undefined : (hAlign satisfies Style['hAlign']),
        vAlign: vAlign === 'bottom' ? undefined : vAlign,
        indent: Number(indent.value) || undefined,
        wrap: isWrapped.checked || undefined,
        shrink: isShrunk.checked || undefined,
        rotate: rotate || undefined,
      }
    },
  }
}
