// Page Setup: everything about a sheet on paper in one dialog, stored as one step.
import { HEADER_CODES, headerParts, joinParts } from '../../../engine/pages/header-texts.ts'
import { colSpan, rowSpan } from '../../../engine/pages/layout.ts'
import { paperIn } from '../../../engine/pages/paper.ts'
import type { Margins, PageSetup, PageSetupChange } from '../../../engine/workbook/page-setup.ts'
import { extend } from '../../compose.ts'
import {
  button,
  chk,
  complain,
  Dialogs,
  field,
  fields,
  group,
  inp,
  num,
  radio,
  refPicker,
  sel,
  side,
  stack,
  tabs,
  textIn,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { PAPERS } from './presets.ts'

/** A pane of the dialog: what it shows, whether it can be stored, and what it changes. */
interface Pane {
  body: HTMLElement
  /** `page` is the sheet of paper that the dialog says. */
  check?: (page: PageSetupChange) => boolean
  read: () => PageSetupChange
}

const numberIn = (box: HTMLInputElement): number => (box.value.trim() === '' ? Number.NaN : Number(box.value))

/** Complains unless a field holds a number in a range. */
const isBetween = (box: HTMLInputElement, least: number, most: number, text: string): boolean => {
  const value = numberIn(box)
  return (value >= least && value <= most) || complain(box, text)
}

function pagePane(setup: PageSetup): Pane {
  const [portrait, isPortrait] = radio('orientation', 'Portrait', !setup.landscape, 'portrait')
  const [landscape] = radio('orientation', 'Landscape', setup.landscape, 'landscape')
  const isFitting = Boolean(setup.fitWide || setup.fitTall)
  const [adjust, isAdjusted] = radio('scaling', 'Adjust to:', !isFitting, 'scale')
  const [fit, isFit] = radio('scaling', 'Fit to:', isFitting, 'fit')
  const scale = num(setup.scale, { min: 10, max: 400, 'aria-label': 'Percent of normal size' })
  const wide = num(isFitting ? setup.fitWide : 1, { min: 1, max: 999, 'aria-label': 'Pages wide' })
  const tall = num(isFitting ? setup.fitTall : 1, { min: 1, max: 999, 'aria-label': 'Pages tall' })
  scale.addEventListener('input', () => isAdjusted.click())
  for (const box of [wide, tall]) box.addEventListener('input', () => isFit.click())
  const paper = sel(
    PAPERS.map(([name, size]) => [name, `${name} (${size})`] as const),
    setup.paper,
  )
  const first = inp(setup.firstPage, { placeholder: 'Auto', style: { maxWidth: '84px' } })
  const pages = (box: HTMLInputElement): number | null => (box.value.trim() === '' ? null : numberIn(box))
  return {
    body: stack(
      group('Orientation', side(portrait, landscape)),
      group(
        'Scaling',
        stack(
          el('div', { class: 'sentence' }, adjust, scale, '% of normal size'),
          el('div', { class: 'sentence' }, fit, wide, 'pages wide by', tall, 'tall'),
          el('div', { class: 'muted' }, 'Leave one box empty to use as many pages as needed.'),
        ),
      ),
      fields(field('Paper size:', paper), field('First page number:', first)),
    ),
    check() {
      if (isAdjusted.checked && !isBetween(scale, 10, 400, 'Enter a number from 10 to 400.')) return false
      if (isFit.checked) {
        if (pages(wide) === null && pages(tall) === null) return complain(wide, 'Enter a number of pages.')
        for (const box of [wide, tall]) {
          if (pages(box) !== null && !isBetween(box, 1, 999, 'Enter a number of pages from 1 to 999.')) return false
        }
      }
      return /^\s*(\d{1,5}|auto)?\s*$/i.test(first.value) || complain(first, 'Enter a whole number, or nothing.')
    },
    read: () => ({
      landscape: !isPortrait.checked,
      paper: paper.value,
      firstPage: /^\s*\d+\s*$/.test(first.value) ? first.value.trim() : '',
      ...(isFit.checked
        ? { fitWide: pages(wide) && Math.round(pages(wide)!), fitTall: pages(tall) && Math.round(pages(tall)!) }
        : { scale: Math.round(numberIn(scale)), fitWide: null, fitTall: null }),
    }),
  }
}

/** Inches across and down that margins must leave. */
const LEAST_INCHES = 0.5

const EDGES = [
  ['top', 'Top:'],
  ['header', 'Header:'],
  ['left', 'Left:'],
  ['right', 'Right:'],
  ['bottom', 'Bottom:'],
  ['footer', 'Footer:'],
] as const

function marginsPane(setup: PageSetup): Pane {
  const boxes = EDGES.map(([edge, label]) => {
    const box = num(setup.margins[edge], { min: 0, max: 10, step: 0.05 })
    return { edge, label, box }
  })
  const [across, isAcross] = chk('Horizontally', setup.centerH)
  const [down, isDown] = chk('Vertically', setup.centerV)
  return {
    body: stack(
      group(
        'Margins in inches',
        el(
          'div',
          { class: 'marginFields' },
          boxes.map(({ label, box }) => fields(field(label, box))),
        ),
      ),
      group('Center on page', side(across, down)),
    ),
    check(page) {
      if (!boxes.every(({ box }) => isBetween(box, 0, 10, 'Enter inches from 0 to 10.'))) return false
      const inches = (edge: keyof Margins): number => numberIn(boxes.find(own => own.edge === edge)!.box)
      const [width, height] = paperIn({ ...setup, ...page })
      const complainAt = (edge: keyof Margins): false =>
        complain(boxes.find(own => own.edge === edge)!.box, 'These margins leave no room on the page.')
      if (inches('left') + inches('right') > width - LEAST_INCHES) {
        return complainAt(inches('right') > inches('left') ? 'right' : 'left')
      }
      if (inches('top') + inches('bottom') <= height - LEAST_INCHES) return true
      return complainAt(inches('bottom') > inches('top') ? 'bottom' : 'top')
    },
    read() {
      const margins: Partial<Margins> = {}
      for (const { edge, box } of boxes) margins[edge] = numberIn(box)
      return { margins, centerH: isAcross.checked, centerV: isDown.checked }
    },
  }
}

const PARTS = ['Left', 'Center', 'Right']

function headerPane(setup: PageSetup): Pane {
  /** Where the codes go: the box that had the caret last. */
  let current: HTMLTextAreaElement | undefined
  const block = (caption: string, text: string): { element: HTMLElement; read: () => string } => {
    const boxes = headerParts(text).map((part, i) => {
      const label = `${caption}, ${PARTS[i]!.toLowerCase()} section`
      const box = el('textarea', { rows: 2, 'aria-label': label, spellcheck: 'false' }, part)
      box.addEventListener('focus', () => {
        current = box
      })
      return box
    })
    current ??= boxes[1]
    const columns = boxes.map((box, i) =>
      el('div', { class: 'headerPart' }, el('span', { class: 'muted' }, PARTS[i]!), box),
    )
    return {
      element: group(caption, el('div', { class: 'headerParts' }, columns)),
      read: () => joinParts(boxes.map(textIn)),
    }
  }
  const header = block('Header', setup.header)
  const footer = block('Footer', setup.footer)
  const codes = HEADER_CODES.map(([code, label]) =>
    button(label, () => {
      const box = current
      if (!box) return
      box.setRangeText(code, box.selectionStart ?? box.value.length, box.selectionEnd ?? box.value.length, 'end')
      box.focus()
    }),
  )
  return {
    body: stack(
      header.element,
      footer.element,
      group('Insert at the caret', el('div', { class: 'codeButtons' }, codes)),
    ),
    read: () => ({ header: header.read(), footer: footer.read() }),
  }
}

function sheetPane({ app }: Dialogs, setup: PageSetup): Pane {
  const [rows, rowsBox] = refPicker(app, setup.titleRows)
  const [cols, colsBox] = refPicker(app, setup.titleCols)
  const [gridlines, hasGridlines] = chk('Gridlines', setup.gridlines)
  const [headings, hasHeadings] = chk('Row and column headings', setup.headings)
  const [black, isBlack] = chk('Black and white', setup.blackWhite)
  const [down, isDown] = radio('order', 'Down, then over', setup.order !== 'over', 'down')
  const [over] = radio('order', 'Over, then down', setup.order === 'over', 'over')
  // Cells that were pointed at stand for their rows or columns.
  const cells = (text: string): string => text.replace(/^.*!/, '').replaceAll('$', '').trim()
  const titleRows = (): string => {
    const text = cells(rowsBox.value).replace(/[a-z]+(?=\d)/gi, '')
    const span = rowSpan(text)
    return span ? `$${span.first + 1}:$${span.last + 1}` : ''
  }
  const titleCols = (): string => {
    const text = cells(colsBox.value).replace(/(?<=[a-z])\d+/gi, '')
    const [from, to = from] = text.toUpperCase().split(':')
    return colSpan(text) ? `$${from}:$${to}` : ''
  }
  return {
    body: stack(
      group('Print titles', fields(field('Rows to repeat at top:', rows), field('Columns to repeat at left:', cols))),
      group('Print', stack(gridlines, headings, black)),
      group('Page order', side(down, over)),
    ),
    check() {
      if (rowsBox.value.trim() && !titleRows()) return complain(rowsBox, 'Enter rows such as $1:$3.')
      return !colsBox.value.trim() || titleCols() !== '' || complain(colsBox, 'Enter columns such as $A:$B.')
    },
    read: () => ({
      titleRows: titleRows(),
      titleCols: titleCols(),
      gridlines: hasGridlines.checked,
      headings: hasHeadings.checked,
      blackWhite: isBlack.checked,
      order: isDown.checked ? 'down' : 'over',
    }),
  }
}

const NAMES = { page: 'Page', margins: 'Margins', header: 'Header/Footer', sheet: 'Sheet' } as const

const operations = {
  /** Asks how the active sheet goes on paper, beginning with one of the panes. */
  async pageSetup(this: Dialogs, tab: keyof typeof NAMES = 'page'): Promise<void> {
    const { app } = this
    const setup = app.pageSetup()
    const panes = {
      page: pagePane(setup),
      margins: marginsPane(setup),
      header: headerPane(setup),
      sheet: sheetPane(this, setup),
    }
    const all = Object.values(panes)
    const body = tabs(
      Object.entries(panes).map(([id, { body }]) => [NAMES[id as keyof typeof NAMES], body] as const),
      NAMES[tab],
    )
    const check = (): boolean => all.every(pane => pane.check?.(panes.page.read()) ?? true)
    if (!(await this.form('Page Setup', body, { check, width: 540 }))) return
    app.setPageSetup(Object.assign({}, ...all.map(pane => pane.read())))
  },
}
type PageDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends PageDialogs {}
}

export function installPageDialogs(): void {
  extend(Dialogs, operations)
}
