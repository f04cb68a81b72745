// Zoom: one of the usual sizes, the selection, or any percentage.
import { extend } from '../../compose.ts'
import { complain, Dialogs, num, radio, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'

const SIZES = [200, 100, 75, 50, 25]
const FIT = 'fit'

const operations = {
  async zoom(this: Dialogs): Promise<void> {
    const { app } = this
    const now = app.sheet.zoom || 100
    const isUsual = SIZES.includes(now)
    let chosen = isUsual ? String(now) : ''
    const line = (label: string, value: string): [HTMLLabelElement, HTMLInputElement] => {
      const [element, button] = radio('zoom', label, chosen === value, value)
      button.addEventListener('change', () => {
        chosen = value
      })
      return [element, button]
    }
    const [custom, isCustom] = line('Custom:', '')
    const percent = num(now, { min: 10, max: 400, 'aria-label': 'Percent' })
    percent.addEventListener('input', () => isCustom.click())
    const body = stack(
      ...SIZES.map(size => line(`${size}%`, String(size))[0]),
      line('Fit selection', FIT)[0],
      el('div', { class: 'sentence' }, custom, percent, '%'),
    )
    const check = (): boolean => {
      const value = Number(percent.value)
      return chosen !== '' || (value >= 10 && value <= 400) || complain(percent, 'Enter a number from 10 to 400.')
    }
    if (!(await this.form('Zoom', body, { check }))) return
    if (chosen === FIT) app.zoomToSelection()
    else app.setZoom(Number(chosen || percent.value))
  },
}
type ZoomDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends ZoomDialog {}
}

export function installZoomDialog(): void {
  extend(Dialogs, operations)
}
