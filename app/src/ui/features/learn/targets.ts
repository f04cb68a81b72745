// What lessons point at: cells, commands and elements of the window, as places on the page. Elements are found by their
// marks, or by the names that people see and hear. A target is asked again and again while its step shows, so the
// highlight follows it.
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import type { App } from '../../app.ts'
import { $, $$, byId, openMenus } from '../../widgets/index.ts'
import { findMarked, marked } from '../../widgets/marks.ts'
import { shownSlicer } from '../slicers/slicer.ts'
import { area } from '../templates/draft.ts'

/** Pixels of the page; round for things as small as the fill handle. */
export interface Place extends Box {
  round?: boolean
}
export interface Target {
  (app: App): Place | null
  /** The element that is meant, where it is one that may have to be scrolled into view. */
  element?: () => Element | null
}

/** Where an element is, as far as what scrolls around it shows it. */
export function boxOf(element: Element | null | undefined): Box | null {
  const whole = element?.getClientRects()[0]
  if (!element || !whole) return null
  let { left, top, right, bottom } = whole
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (around.scrollHeight <= around.clientHeight || getComputedStyle(around).overflowY === 'visible') continue
    const frame = around.getBoundingClientRect()
    left = Math.max(left, frame.left)
    top = Math.max(top, frame.top)
    right = Math.min(right, frame.right)
    bottom = Math.min(bottom, frame.bottom)
  }
  return right > left && bottom > top ? { x: left, y: top, w: right - left, h: bottom - top } : null
}

/** A place on the canvas as one on the page. */
export function onPage({ grid }: App, { x, y, w, h }: Box): Box {
  const { left, top } = grid.canvas.getBoundingClientRect()
  return { x: left + x, y: top + y, w, h }
}

/** The part of a place on the canvas that is not under the headers or beyond the edges. */
export function inView({ grid }: App, box: Box): Box | null {
  const { hdrW = 0, hdrH = 0 } = grid.layout ?? {}
  const { clientWidth, clientHeight } = grid.canvas
  const x = Math.max(hdrW, box.x)
  const y = Math.max(hdrH, box.y)
  const w = Math.min(clientWidth, box.x + box.w) - x
  const h = Math.min(clientHeight, box.y + box.h) - y
  return w > 0 && h > 0 ? { x, y, w, h } : null
}

/** Where cells are on the page, also beyond what shows of the sheet. */
export function cellsOnPage(app: App, address: string): Box {
  const { r1, c1, r2, c2 } = area(address)
  return onPage(app, app.grid.rectOf(r1, c1, r2, c2))
}

/** Cells by their address, such as B3 or C2:D6. */
export const cells =
  (address: string): Target =>
  app => {
    const { r1, c1, r2, c2 } = area(address)
    const seen = inView(app, app.grid.rectOf(r1, c1, r2, c2))
    return seen && onPage(app, seen)
  }

/** The fill handle of a cell. */
export const fillHandle =
  (address: string): Target =>
  app => {
    const cell = cells(address)(app)
    return cell && { x: cell.x + cell.w - 7, y: cell.y + cell.h - 7, w: 14, h: 14, round: true }
  }

/** A command on a tab of the ribbon; the tab itself while the command doesn't show. */
export const command =
  (tab: string, id: string): Target =>
  ({ ribbon }) =>
    boxOf(ribbon.tab === tab ? ribbon.findCmd(id) : null) ?? boxOf(findMarked('tab', tab, byId('ribbonTabs')))

const found = (find: () => Element | null): Target => Object.assign(() => boxOf(find()), { element: find })

/** The first element that a selector matches. */
export const element = (selector: string): Target => found(() => $(selector))

/** What a step is about where it takes several clicks: the last of some targets that shows. */
export const lastOf = (...targets: readonly Target[]): Target =>
  Object.assign((app: App) => targets.reduce<Place | null>((place, target) => target(app) ?? place, null), {
    element: () => targets.reduce<Element | null>((shown, target) => target.element?.() ?? shown, null),
  })

/** The sheet tab of a sheet. */
export const sheetTab = (name: string): Target => element(marked('sheet', name))

// ---- dialogs ----

/** The dialog on top. */
export const topDialog = (): HTMLElement | null => $$('.dialogMask:not([hidden]) > .dialog').at(-1) ?? null

/** An open dialog by its title. */
export const dialogNamed = (title: string): HTMLElement | null =>
  $$('.dialogMask > .dialog').findLast(({ ariaLabel }) => ariaLabel === title) ?? null

const textOf = (element: Element): string => (element.textContent ?? '').replace(/\s+/g, ' ').trim()

/** The first button or tab inside something whose words or tip begin with a text. */
export const buttonIn = (root: ParentNode | null, text: string): HTMLElement | null =>
  (root &&
    $$('button, [role=tab]', root).find(
      button => textOf(button).startsWith(text) || button.title.startsWith(text) || button.ariaLabel === text,
    )) ??
  null

/** The field with a label. */
export const fieldIn = (root: ParentNode | null, label: string): HTMLElement | null =>
  (root &&
    $$<HTMLInputElement>('input, select, textarea', root).find(
      field =>
        field.ariaLabel?.startsWith(label) || [...(field.labels ?? [])].some(own => textOf(own).startsWith(label)),
    )) ??
  null

export const dialogButton = (title: string, text: string): Target => found(() => buttonIn(dialogNamed(title), text))
export const dialogField = (title: string, label: string): Target => found(() => fieldIn(dialogNamed(title), label))

/** A field or a button of an open pane, by its words. */
export const inPane = (id: string, text: string): Target =>
  found(() => {
    const pane = $(marked('pane', id))
    return fieldIn(pane, text) ?? buttonIn(pane, text)
  })

// ---- menus ----

const nameOf = (choice: HTMLElement): string =>
  ($('.menuLabel', choice)?.textContent || choice.ariaLabel || choice.title || choice.textContent || '').trim()

/** An entry of the open menus and galleries by its name or a part of it: that of a submenu before that of its menu. */
export function choiceNamed(name: string): HTMLElement | null {
  const choices = openMenus.toReversed().flatMap(menu => $$('.menuRow, button', menu))
  return choices.find(own => nameOf(own) === name) ?? choices.find(own => nameOf(own).includes(name)) ?? null
}
export const choice = (name: string): Target => found(() => choiceNamed(name))

// ---- what is drawn on the canvas ----

/** A button of the sheet's first slicer; without a label the one that clears its filter. */
export const slicerButton =
  (label?: string): Target =>
  app => {
    const slicer = app.sheet.objects.find(o => o.kind === 'slicer')
    const own = slicer && app.findObj(slicer.id)
    if (own?.kind !== 'slicer') return null
    const { cells, clear } = shownSlicer(app, own)
    const at = label === undefined ? -1 : app.slicerModel(own).items.findIndex(item => item.label === label)
    const box = label === undefined ? clear : cells.find(({ i }) => i === at)
    const seen = box && inView(app, box)
    return seen ? onPage(app, seen) : null
  }

/** Side of the buttons beside the rows of an outline, and the room that one level takes, at 100% zoom. */
const OUTLINE = { side: 11, level: 14, margin: 2 }

/** The button at the top of an outline's margin that shows rows down to a level. */
export const outlineLevel =
  (level: number): Target =>
  app => {
    const { z, layout } = app.grid
    const side = OUTLINE.side * z
    const x = OUTLINE.margin + OUTLINE.level * z * (level - 1)
    return layout && onPage(app, { x, y: layout.hdrH - 13 * z, w: side, h: side })
  }

/** The button that opens or closes the rows above a summary row, which has a text in column A. */
export const outlineButton =
  (text: string, level: number): Target =>
  app => {
    const r = Array.from({ length: 14 }, (_, i) => i).findLast(i => app.sheet.getValue(i, 0) === text)
    if (r === undefined) return null
    const row = inView(app, app.grid.rectOf(r, 0, r, 0))
    if (!row) return null
    const side = OUTLINE.side * app.grid.z
    const x = OUTLINE.margin + OUTLINE.level * app.grid.z * (level - 1)
    return onPage(app, { x, y: row.y + (row.h - side) / 2, w: side, h: side })
  }
