// Info: what is known about the workbook, and what protects it and its readers.
import type { App } from '../../app.ts'
import { el, showMenu } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import type { Backstage } from './index.ts'
import { action, card, sizeText, timeText } from './page-elements.ts'

/** Properties that people fill in, by the names under which files keep them. */
const PROPERTIES = [
  ['title', 'Title'],
  ['subject', 'Subject'],
  ['author', 'Author'],
  ['keywords', 'Tags'],
  ['category', 'Category'],
  ['status', 'Status'],
  ['comments', 'Comments'],
] as const

function propertyField(app: App, name: string, label: string): HTMLElement {
  const value = app.wb.props[name]
  const box = el('input', {
    type: 'text',
    value: typeof value === 'string' ? value : '',
    placeholder: `Add ${label === 'Author' ? 'an author' : label === 'Tags' || label === 'Comments' ? label.toLowerCase() : `a ${label.toLowerCase()}`}`,
    // At once: a window may close while the caret is still here.
    onInput() {
      if (app.refusesChange(WORKBOOK)) {
        box.value = typeof value === 'string' ? value : ''
        return
      }
      app.wb.props[name] = box.value.trim()
      app.markDirty()
    },
  })
  return el('label', null, el('span', null, label), box)
}

const fact = (label: string, value: string | HTMLElement): HTMLElement =>
  el('div', { class: 'fact' }, el('span', null, label), value)

/** Fills in what only the disk knows. */
async function addFileFacts(app: App, list: HTMLElement): Promise<void> {
  if (!app.filePath) return
  const times = await app.api.stat(app.filePath).catch(() => null)
  if (times) list.prepend(fact('Size', sizeText(times.size)), fact('Last saved', timeText(times.mtime)))
}

function properties(app: App): HTMLElement {
  const { wb } = app
  const created = Date.parse(wb.props.created)
  const cells = wb.sheets.reduce((sum, sheet) => sum + sheet.cells.size, 0)
  const facts = el(
    'div',
    null,
    Number.isNaN(created) ? null : fact('Created', timeText(created)),
    fact('Sheets', String(wb.sheets.length)),
    fact('Cells in use', cells.toLocaleString('en-US')),
  )
  void addFileFacts(app, facts)
  return el(
    'aside',
    { class: 'properties' },
    el('h2', null, 'Properties'),
    facts,
    PROPERTIES.map(([name, label]) => propertyField(app, name, label)),
  )
}

/** The place of a menu under the button that opens it. */
const below = (event: MouseEvent): [x: number, y: number] => {
  const { left, bottom } = (event.currentTarget as HTMLElement).getBoundingClientRect()
  return [left, bottom + 2]
}

function protection({ app }: Backstage): HTMLElement {
  const text = el('span', null, app.protectInfoText())
  app.refreshProtectInfo = () => {
    text.textContent = app.protectInfoText()
  }
  const button = action('Protect Workbook', event => app.protectWorkbookMenu(...below(event)))
  return card('protectWb', 'Protect Workbook', text, button)
}

/** Who may read it, as its label says. */
function sensitivity(view: Backstage): HTMLElement {
  const { app } = view
  const text = app.sensitivityInfoText()
  const open = (event: MouseEvent): void => {
    const items = app.sensitivityMenuItems().map(item => {
      if (!item?.run) return item
      const { run } = item
      const runAndShow = (): void => {
        run()
        view.open('info')
      }
      return { ...item, run: runAndShow }
    })
    showMenu(items, ...below(event))
  }
  const label = text ? 'Change Label' : 'Choose a Label'
  return card('sensitivity', 'Sensitivity', text || 'This workbook has no sensitivity label.', action(label, open))
}

export function infoPage(view: Backstage): HTMLElement {
  const { app } = view
  return el(
    'div',
    { class: 'infoColumns' },
    el(
      'div',
      null,
      el('h2', null, app.fileName),
      el(
        'p',
        { class: 'muted path' },
        app.filePath ?? 'Not saved yet',
        app.filePath && action('Show in Folder', () => void app.api.showItem(app.filePath!)),
      ),
      protection(view),
      card(
        'inspect',
        'Inspect Workbook',
        'Find content that people with disabilities may have trouble reading.',
        action('Check Accessibility', () => {
          view.close()
          app.checkAccessibility()
        }),
      ),
      sensitivity(view),
      card(
        'versions',
        'Manage Workbook',
        'Quintabel keeps copies of unsaved work, so that nothing is lost when a window closes unexpectedly.',
        action('Recover Unsaved Workbooks', () => view.recoverView()),
      ),
    ),
    properties(app),
  )
}
