// The ribbon's boxes for the height and width of the selected objects, in inches.
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { num } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { objectTab } from './ribbon.ts'

/** Pixels of an inch. */
const INCH = 96
/** A length in inches, as people type it. */
export const inches = (pixels: number): number => Math.round((pixels / INCH) * 100) / 100
/** The pixels of a length that was typed in inches. */
export const pixels = (text: string): number => Math.round(Number(text) * INCH)

/** Gives an object one side's length; the other follows when its proportions are locked. */
export function resize(o: DrawingObject, side: 'w' | 'h', to: number, inProportion: boolean): void {
  const other = side === 'w' ? 'h' : 'w'
  if (inProportion && o[side] > 0) o[other] = Math.max(1, Math.round((o[other] * to) / o[side]))
  o[side] = to
}

/** The ribbon's boxes as they were drawn last. */
const sizeBoxes: { w?: HTMLInputElement; h?: HTMLInputElement } = {}

const operations = {
  /** Name of the ribbon's tab for the selected objects. */
  objFormatLabel(this: App): string {
    return objectTab(this).label
  },

  /** The ribbon's boxes for the first selected object's height and width; null for items of other kinds. */
  renderRibbonItem(this: App, item: { t: string }): HTMLElement | null {
    if (item.t !== 'objSize') return null
    const row = (label: string, side: 'w' | 'h'): HTMLElement => {
      const box = num('', { min: 0, step: 0.1, 'aria-label': label })
      box.addEventListener('change', () => {
        const to = pixels(box.value)
        if (to > 0) this.objAct(label, o => resize(o, side, to, o.lockAspect === true))
        else this.showObjSize()
      })
      box.addEventListener('keydown', event => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        event.preventDefault()
        event.stopPropagation()
        if (event.key === 'Escape') box.value = ''
        // What was typed counts as soon as the keyboard is back at the objects.
        this.grid.canvas.focus()
        this.showObjSize()
      })
      sizeBoxes[side] = box
      return el('label', null, `${label}:`, box)
    }
    const rows = [row('Height', 'h'), row('Width', 'w')]
    this.showObjSize()
    return el('div', { class: 'ribbonField objectSizes' }, rows)
  },
  /** Shows the size that the first selected object has now, unless another one is being typed. */
  showObjSize(this: App): void {
    const [first] = this.selectedObjs()
    for (const side of ['w', 'h'] as const) {
      const box = sizeBoxes[side]
      if (!box || box.matches(':focus')) continue
      const text = first ? String(inches(first[side])) : ''
      if (box.value !== text) box.value = text
    }
  },
}
type SizeBoxes = typeof operations
declare module '../../app.ts' {
  interface App extends SizeBoxes {}
}

export function installSizeBoxes(app: typeof App): void {
  extend(app, operations)
}
