// Print: the settings of printer and paper beside the pages as they will come out.
import type { PrinterEntry } from '../../../../bridge.ts'
import type { PageSetup, PageSetupChange } from '../../../engine/workbook/page-setup.ts'
import type { App } from '../../app.ts'
import { iconButton } from '../../widgets/buttons.ts'
import { chk, num, sel } from '../../widgets/fields.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el, toast } from '../../widgets/index.ts'
import { MARGINS, PAPERS } from '../page/presets.ts'
import { pageElement } from '../printing/preview.ts'
import { type PrintSettings, pagesOf, picturesReady } from '../printing/printing.ts'
import type { Backstage } from './index.ts'
import { action } from './page-elements.ts'

/** What the user chose last for the printer, as long as the window is open. */
const chosen: Required<PrintSettings> = { copies: 1, duplex: 'simplex', collate: true, deviceName: '' }

/** The system's own dialog asks for printer, copies and sides, and says nothing of how it went. */
let systemAsks = false

const SIDES = [
  ['simplex', 'Print One Sided'],
  ['longEdge', 'Print on Both Sides, flip on long edge'],
  ['shortEdge', 'Print on Both Sides, flip on short edge'],
] as const

/** The ways to fit a sheet on pages: pages across and down. */
const FITS: readonly [name: string, label: string, wide: number | null, tall: number | null][] = [
  ['none', 'No Scaling', null, null],
  ['sheet', 'Fit Sheet on One Page', 1, 1],
  ['columns', 'Fit All Columns on One Page', 1, null],
  ['rows', 'Fit All Rows on One Page', null, 1],
]

const labelled = (label: string, control: HTMLElement): HTMLElement => {
  control.setAttribute('aria-label', label)
  return el('div', { class: 'printSetting' }, el('span', null, label), control)
}

/** A list that changes something when another entry is chosen. */
function choice(
  label: string,
  options: readonly (readonly [string, string])[],
  value: string,
  onPick: (value: string) => void,
): HTMLElement {
  const list = sel(options, value)
  list.addEventListener('change', () => {
    // What was set elsewhere can't be chosen again.
    for (const option of [...list.options]) if (option.value === '') option.remove()
    onPick(list.value)
  })
  return labelled(label, list)
}

// ---- settings ----

const NO_PRINTER = 'No printer found'

/** The settings of the printer. They go where the system's own dialog asks for them. */
function printerSettings(app: App, printButton: HTMLElement): HTMLElement[] {
  const copies = num(chosen.copies, { min: 1, max: 999 })
  copies.addEventListener('change', () => {
    chosen.copies = Math.min(999, Math.max(1, Math.round(Number(copies.value)) || 1))
    copies.value = String(chosen.copies)
  })
  const [collated, collate] = chk('Collated', chosen.collate)
  collate.addEventListener('change', () => {
    chosen.collate = collate.checked
  })
  const sides = choice('Sides', SIDES, chosen.duplex, value => {
    chosen.duplex = value as typeof chosen.duplex
  })
  const printer = sel([['', 'Default printer']], '')
  printer.addEventListener('change', () => {
    chosen.deviceName = printer.value
  })
  const copiesSetting = labelled('Copies', copies)
  const printerSetting = labelled('Printer', printer)

  const show = (printers: PrinterEntry[] | null): void => {
    systemAsks = printers === null
    if (!printers) {
      for (const element of [copiesSetting, printerSetting, sides, collated]) element.remove()
      return
    }
    const entries = printers.map(({ name, displayName }) => new Option(displayName || name, name))
    if (printers.length === 0) entries.push(new Option(NO_PRINTER, ''))
    else if (printers.some(({ isDefault }) => isDefault)) entries.unshift(new Option('Default printer', ''))
    printer.replaceChildren(...entries)
    if (printers.some(({ name }) => name === chosen.deviceName)) printer.value = chosen.deviceName
    chosen.deviceName = printer.value
  }
  void app.api.printers().then(show, () => {})
  return [el('div', { class: 'printNow' }, printButton, copiesSetting), printerSetting, sides, collated]
}

function marginsChoice(setup: PageSetup, change: (change: PageSetupChange) => void): HTMLElement {
  const known = MARGINS.find(([, margins]) => JSON.stringify(margins) === JSON.stringify(setup.margins))?.[0]
  const names = MARGINS.map(([name]) => [name, `${name} Margins`] as const)
  const options = known ? names : [...names, ['', 'Custom Margins'] as const]
  return choice('Margins', options, known ?? '', value => {
    const margins = MARGINS.find(([name]) => name === value)?.[1]
    if (margins) change({ margins })
  })
}

function scalingChoice({ fitWide, fitTall, scale }: PageSetup, change: (change: PageSetupChange) => void): HTMLElement {
  const fit = FITS.find(
    ([name, , wide, tall]) =>
      wide === (fitWide || null) && tall === (fitTall || null) && (name !== 'none' || scale === 100),
  )
  const custom = fitWide || fitTall ? `${fitWide || 'Any'} by ${fitTall || 'any'} pages` : `Scaled to ${scale}%`
  const options = FITS.map(([name, label]) => [name, label] as const)
  return choice('Scaling', fit ? options : [...options, ['', custom] as const], fit?.[0] ?? '', value => {
    const picked = FITS.find(([name]) => name === value)
    if (picked) change({ fitWide: picked[2], fitTall: picked[3], scale: 100 })
  })
}

function settingsPane(view: Backstage, printButton: HTMLElement, showPages: () => void): HTMLElement {
  const { app } = view
  const setup = app.pageSetup()
  // The lists stay: people type names in them, letter by letter.
  const change = (change: PageSetupChange): void => {
    app.setPageSetup(change)
    showPages()
  }
  const papers = PAPERS.map(([name, size]) => [name, `${name} (${size})`] as const)
  const orientations = [
    ['portrait', 'Portrait Orientation'],
    ['landscape', 'Landscape Orientation'],
  ] as const
  return el(
    'div',
    { class: 'printSettings' },
    ...printerSettings(app, printButton),
    el('h2', null, 'Page'),
    choice('Orientation', orientations, setup.landscape ? 'landscape' : 'portrait', value =>
      change({ landscape: value === 'landscape' }),
    ),
    choice('Paper', papers, setup.paper, paper => change({ paper })),
    marginsChoice(setup, change),
    scalingChoice(setup, change),
    el(
      'p',
      null,
      action('Page Setup...', async () => {
        await app.dialogs.pageSetup('page')
        view.refresh()
      }),
    ),
  )
}

// ---- preview ----

/** The pages, one at a time, and how to turn them. */
function preview(view: Backstage): { element: HTMLElement; step: (by: number) => void } {
  const { printer, sheet } = view.app
  const layout = printer.pageBreaks(sheet)
  if (!layout) {
    const nothing = el('p', { class: 'muted' }, printer.whyNoPages(sheet))
    return { element: el('div', { class: 'printPreview nothing' }, nothing), step: () => {} }
  }
  const count = layout.list.length
  const place = el('div', { class: 'previewPlace' })
  const number = num(1, { min: 1, max: count })
  number.setAttribute('aria-label', 'Page')
  let at = 0
  const show = (i: number): void => {
    at = Math.min(count - 1, Math.max(0, i))
    number.value = String(at + 1)
    // A button that can't be pressed any more loses the keyboard, in some browsers at once.
    const focused = document.activeElement
    back.disabled = at === 0
    next.disabled = at === count - 1
    if ([back, next].some(button => button.disabled && button === focused)) number.focus()
    const pages = pagesOf(printer, sheet)
    if (pages) place.replaceChildren(pageElement(pages, at))
    place.scrollTop = 0
  }
  const arrow = (label: string, iconName: string, by: number): HTMLButtonElement =>
    iconButton(iconName, label, () => show(at + by))
  const back = arrow('Previous page', 'chevLeft', -1)
  const next = arrow('Next page', 'chevRight', 1)
  number.addEventListener('change', () => show(Math.round(Number(number.value)) - 1 || 0))
  place.addEventListener('wheel', event => {
    const isAtEnd =
      event.deltaY > 0 ? place.scrollTop + place.clientHeight >= place.scrollHeight - 1 : place.scrollTop <= 0
    if (isAtEnd && event.deltaY !== 0) show(at + Math.sign(event.deltaY))
  })
  const zoom = el('button', {
    type: 'button',
    class: 'tool',
    title: 'Show the page at its full width',
    'aria-label': 'Zoom to page width',
    'aria-pressed': 'false',
    html: icon('search'),
    onClick() {
      zoom.setAttribute('aria-pressed', String(place.classList.toggle('wide')))
    },
  })
  show(0)
  // Fonts and pictures that the sheet has not shown yet come a moment later.
  void Promise.all([picturesReady(sheet), document.fonts.ready]).then(() => place.isConnected && show(at))
  const { w, h } = layout.size
  place.style.setProperty('--page-ratio', String(w / h))
  const bar = el('div', { class: 'previewBar' }, back, number, `of ${count}`, next, zoom)
  return { element: el('div', { class: 'printPreview' }, place, bar), step: by => show(at + by) }
}

/** More pages than this are seldom meant. */
const MANY_PAGES = 200

/** Asks before a sheet takes a stack of paper, often for one entry far away from all others. */
async function mayPrint({ dialogs, printer, sheet }: App): Promise<boolean> {
  const pages = printer.pageBreaks(sheet)?.list.length ?? 0
  if (pages <= MANY_PAGES) return true
  const question = `"${sheet.name}" takes ${pages.toLocaleString('en-US')} pages. Do you want to print all of them?\n\nIf you expected fewer, something may stand far away from the rest: Ctrl+End goes to the last cell.`
  return (await dialogs.choice(question, ['Print', 'Cancel'], undefined, 'Cancel')) === 'Print'
}

async function print(view: Backstage, button: HTMLButtonElement): Promise<void> {
  const { app } = view
  if (!(await mayPrint(app))) return
  button.disabled = true
  const { name } = app.sheet
  const label = button.textContent
  const reason = await app.printer.print(chosen, (done, pages) => {
    button.textContent = done < pages ? `Page ${done} of ${pages}...` : 'Printing...'
  })
  button.disabled = false
  button.textContent = label
  if (reason === null && systemAsks) return
  if (reason === null) {
    toast(`"${name}" was sent to the printer.`)
    // People may have gone on to something else meanwhile.
    if (button.isConnected) view.close()
  } else if (!/cancel/i.test(reason)) await app.dialogs.alert(`Quintabel couldn't print.\n\n${reason}`)
}

export function printPage(view: Backstage): HTMLElement {
  const button = action('Print', () => print(view, button), true)
  // Ctrl+P and Enter print.
  button.autofocus = true
  void view.app.api.info().then(
    ({ platform }) => {
      if (platform !== 'web') return
      button.disabled = true
      button.title = 'Printing needs the desktop program.'
    },
    () => {},
  )
  let pages = preview(view)
  const showPages = (): void => {
    const before = pages.element
    pages = preview(view)
    before.replaceWith(pages.element)
  }
  const turn = (event: KeyboardEvent): void => {
    const by = event.key === 'PageDown' ? 1 : event.key === 'PageUp' ? -1 : 0
    if (by === 0) return
    event.preventDefault()
    pages.step(by)
  }
  const settings = settingsPane(view, button, showPages)
  return el('div', { class: 'printColumns', onKeydown: turn }, settings, pages.element)
}
