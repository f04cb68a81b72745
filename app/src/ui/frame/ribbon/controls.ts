// The controls of the ribbon that are no buttons: names of tables, how a sheet fits its pages, and what of a
// sheet is shown and printed.
import type { App } from '../../app.ts'
import { el } from '../../widgets/index.ts'
import { checkBox } from './checks.ts'
import { type Drawing, followField } from './drawing.ts'
import type { Ribbon } from './index.ts'

type Control = (ribbon: Ribbon, drawing: Drawing) => HTMLElement

const captioned = (caption: string, field: HTMLElement): HTMLElement =>
  el('label', { class: 'ribbonField' }, caption, field)

/** A box with the name of something; a name that is refused gives way to the present one. */
function nameBox(
  app: App,
  caption: string,
  width: number,
  read: () => string,
  rename: (name: string) => boolean,
  drawing: Drawing,
): HTMLElement {
  const box = el('input', { type: 'text', spellcheck: 'false', autocomplete: 'off', style: { width: `${width}px` } })
  box.addEventListener('change', () => {
    if (!rename(box.value)) box.value = read()
  })
  box.addEventListener('keydown', event => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    if (event.key === 'Escape') box.value = read()
    // Leaving the box is what renames.
    app.grid.canvas.focus()
  })
  followField(drawing, box, read)
  return captioned(caption, box)
}

const AUTOMATIC = 'Automatic'
const PAGE_COUNTS = [AUTOMATIC, '1 page', ...Array.from({ length: 8 }, (_, i) => `${i + 2} pages`)]

function pagesBox(app: App, caption: string, side: 'fitWide' | 'fitTall', drawing: Drawing): HTMLElement {
  const options = PAGE_COUNTS.map((text, pages) => el('option', { value: pages }, text))
  const box = el('select', null, options)
  box.addEventListener('change', () => app.setPageSetup({ [side]: Number(box.value) || null }))
  followField(drawing, box, () => String(app.sheet.pageSetup?.[side] ?? 0))
  return captioned(caption, box)
}

function scaleBox(app: App, drawing: Drawing): HTMLElement {
  const box = el('input', { type: 'number', min: 10, max: 400 })
  const read = (): string => String(app.sheet.pageSetup?.['scale'] ?? 100)
  box.addEventListener('change', () => {
    const scale = Math.round(Number(box.value))
    if (scale >= 10 && scale <= 400) app.setPageSetup({ scale, fitWide: null, fitTall: null })
    else box.value = read()
  })
  followField(drawing, box, read)
  return captioned('Scale:', el('span', null, box, ' %'))
}

const pairOf = (ribbon: Ribbon, caption: string, view: string, print: string, drawing: Drawing): HTMLElement =>
  el(
    'div',
    { class: 'ribbonColumn', role: 'group', 'aria-label': caption },
    el('b', null, caption),
    checkBox(ribbon, view, drawing, 'View'),
    checkBox(ribbon, print, drawing, 'Print'),
  )

export const CONTROLS: ReadonlyMap<string, Control> = new Map<string, Control>([
  [
    'pivotName',
    ({ app }, drawing) => {
      const read = (): string => String(app.pivotHere()?.['name'] ?? '')
      return nameBox(app, 'PivotTable Name:', 120, read, name => app.renamePivotUI(name), drawing)
    },
  ],
  [
    'tableName',
    ({ app }, drawing) => {
      const read = (): string => app.tableHere()?.name ?? ''
      return nameBox(app, 'Table Name:', 110, read, name => app.renameTableUI(name), drawing)
    },
  ],
  [
    'fit',
    ({ app }, drawing) =>
      el(
        'div',
        { class: 'ribbonColumn fitBoxes' },
        pagesBox(app, 'Width:', 'fitWide', drawing),
        pagesBox(app, 'Height:', 'fitTall', drawing),
        scaleBox(app, drawing),
      ),
  ],
  [
    'sheetOptions',
    (ribbon, drawing) =>
      el(
        'div',
        { class: 'ribbonRow sheetOptions' },
        pairOf(ribbon, 'Gridlines', 'gridView', 'gridPrint', drawing),
        pairOf(ribbon, 'Headings', 'headView', 'headPrint', drawing),
      ),
  ],
])
