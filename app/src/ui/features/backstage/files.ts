// Home, New and Open: blank workbooks, templates, and the files that were open before.
import { icon } from '../../widgets/icons/index.ts'
import { $$, el } from '../../widgets/index.ts'
import type { RecentFile } from '../../window/options.ts'
import { pageElement } from '../printing/preview.ts'
import { pagesOf } from '../printing/printing.ts'
import { buildTemplate, TEMPLATES, type TemplateEntry } from '../templates/index.ts'
import type { Backstage } from './index.ts'
import { action, section, timeText } from './page-elements.ts'

// ---- new workbooks ----

/** Pictures of the templates: what their first page prints. */
const pictures = new Map<string, HTMLElement>()

/** Shows a template's first page once the view itself shows. */
function picture(view: Backstage, id: string): HTMLElement {
  const frame = el('span', { class: 'templatePicture', 'aria-hidden': 'true' })
  const known = pictures.get(id)
  if (known) frame.append(known)
  else {
    setTimeout(() => {
      if (!frame.isConnected) return
      const wb = buildTemplate(id)
      const pages = wb && pagesOf(view.app.printer, wb.sheets[wb.activeIndex] ?? wb.sheets[0]!)
      if (!pages) return
      const page = pageElement(pages, 0)
      pictures.set(id, page)
      frame.append(page)
    }, 0)
  }
  return frame
}

const template = (view: Backstage, { id, title, about }: TemplateEntry): HTMLElement =>
  el(
    'button',
    { type: 'button', class: 'template', title: about, onClick: () => void view.app.newWorkbook(id) },
    picture(view, id),
    el('b', null, title),
    el('small', null, about),
  )

const blank = ({ app }: Backstage): HTMLElement =>
  el(
    'button',
    { type: 'button', class: 'template blank', onClick: () => void app.newWorkbook() },
    el('span', { class: 'templatePicture', html: icon('newDoc') }),
    el('b', null, 'Blank workbook'),
    el('small', null, 'Start from an empty sheet'),
  )

// ---- files ----

const folderOf = (path: string): string => path.slice(0, Math.max(0, path.search(/[\\/][^\\/]*$/)))

function togglePin(view: Backstage, file: RecentFile): void {
  const { settings } = view.app
  const isPinned = settings.pinned.some(({ path }) => path === file.path)
  const others = settings.pinned.filter(({ path }) => path !== file.path)
  settings.pinned = isPinned ? others : [file, ...others]
  void view.app.saveSettings()
  view.refresh()
}

function fileRow(view: Backstage, file: RecentFile, isPinned: boolean): HTMLElement {
  const { path, name, time } = file
  const label = isPinned ? 'Unpin' : 'Pin to the top'
  return el(
    'div',
    { class: 'fileRow', 'data-name': `${name} ${path}`.toLowerCase() },
    el(
      'button',
      { type: 'button', class: 'file', title: path, onClick: () => void view.app.openRecent(path) },
      el('span', { html: icon('logo') }),
      el('span', { class: 'fileName' }, el('b', null, name), el('small', null, folderOf(path))),
      el('span', { class: 'fileTime' }, timeText(time)),
    ),
    el('button', {
      type: 'button',
      class: 'pin tool',
      title: label,
      'aria-label': label,
      'aria-pressed': String(isPinned),
      html: icon('pin'),
      onClick: () => togglePin(view, file),
    }),
  )
}

/** Pinned files first, then the others that were open lately, at most this many until one searches them all. */
function fileList(view: Backstage, most = Infinity): HTMLElement {
  const { pinned, recent } = view.app.settings
  const isPinned = new Set(pinned.map(({ path }) => path))
  const others = recent.filter(({ path }) => !isPinned.has(path))
  if (pinned.length + others.length === 0) {
    return el('p', { class: 'muted' }, 'Workbooks that you open or save appear here.')
  }
  const nothing = el('p', { class: 'muted', hidden: true }, 'No workbook has that in its name.')
  const search = el('input', {
    type: 'search',
    placeholder: 'Search workbooks',
    'aria-label': 'Search workbooks',
    onInput() {
      const wanted = search.value.trim().toLowerCase()
      const rows = $$('.fileRow', list)
      for (const row of rows) row.hidden = !row.dataset['name']!.includes(wanted)
      if (wanted === '') hideOlder()
      for (const part of $$('section', list)) part.hidden = $$('.fileRow:not([hidden])', part).length === 0
      nothing.hidden = rows.some(row => !row.hidden)
    },
  })
  const list = el(
    'div',
    { class: 'fileList' },
    pinned.length > 0 &&
      section(
        'Pinned',
        pinned.map(file => fileRow(view, file, true)),
      ),
    others.length > 0 &&
      section(
        'Recent',
        others.map(file => fileRow(view, file, false)),
      ),
  )
  const hideOlder = (): void => {
    for (const row of $$('.fileRow', list).slice(pinned.length + most)) row.hidden = true
  }
  hideOlder()
  return el('div', null, search, list, nothing)
}

// ---- the pages ----

/** Templates that Home shows beside the blank workbook. */
const AT_HOME = 4
/** Recent files that Home shows. */
const RECENT_AT_HOME = 12

export const homePage = (view: Backstage): HTMLElement =>
  el(
    'div',
    null,
    el(
      'div',
      { class: 'templates' },
      blank(view),
      TEMPLATES.slice(0, AT_HOME).map(entry => template(view, entry)),
    ),
    el(
      'p',
      null,
      action('More templates', () => view.open('new')),
    ),
    fileList(view, RECENT_AT_HOME),
  )

export const newPage = (view: Backstage): HTMLElement =>
  el(
    'div',
    { class: 'templates' },
    blank(view),
    TEMPLATES.map(entry => template(view, entry)),
  )

export const openPage = (view: Backstage): HTMLElement =>
  el(
    'div',
    null,
    el(
      'div',
      { class: 'actions' },
      action('Browse...', () => view.app.open(), true),
      action('Recover Unsaved Workbooks', () => view.recoverView()),
    ),
    fileList(view),
  )
