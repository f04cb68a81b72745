// The menus and the ribbon's boxes for selected slicers and timelines.

import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { Slicer, Timeline } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { inp, num } from '../../widgets/dialogs.ts'
import { el, type MenuItem, type MenuItems, showMenu } from '../../widgets/index.ts'
import { choice, gallery } from '../drawing/menus.ts'
import { type SlicerStyle, slicerStyles } from './looks.ts'
import { columnsOf } from './slicer.ts'
import { LEVELS, levelOf } from './timeline.ts'

const isControl = (o: DrawingObject): o is Slicer | Timeline => o.kind === 'slicer' || o.kind === 'timeline'

/** A small slicer in a style. */
function sample({ sel, selLine, dark }: SlicerStyle): HTMLElement {
  const bar = (fill: string, line: string): HTMLElement =>
    el('span', { style: { background: fill, border: `1px solid ${line}` } })
  return el(
    'span',
    { class: 'slicerSample' },
    el('span', { class: 'head', style: { background: dark ? sel : '#ffffff' } }),
    bar(sel, selLine),
    bar('#ffffff', '#d9d9d9'),
    bar(sel, selLine),
  )
}

function levelItems(app: App, o: Timeline | undefined): MenuItem[] {
  return LEVELS.map(({ id, label }) => ({
    label,
    checked: o !== undefined && levelOf(o).id === id,
    run: () => {
      if (!o) return
      app.objActOn(o, 'Time Level', stored => {
        stored.level = id
      })
      // The selection is shown again.
      app._slicerScroll.delete(o.id)
      app._tlScrolled.delete(o.id)
      app.grid.invalidate()
    },
  }))
}

const firstTimeline = (app: App): Timeline | undefined =>
  app.selectedObjs().find((o): o is Extract<DrawingObject, { kind: 'timeline' }> => o.kind === 'timeline')

// ---- boxes in the ribbon ----

/** The boxes as they were drawn last. */
const boxes: { caption?: HTMLInputElement; cols?: HTMLInputElement } = {}

/** Takes what was typed when it is done; Enter goes back to the cells. */
function takes(app: App, box: HTMLInputElement, commit: () => void): void {
  box.addEventListener('change', commit)
  box.addEventListener('keydown', event => {
    event.stopPropagation()
    if (event.key !== 'Enter') return
    commit()
    app.grid.canvas.focus()
  })
}

function captionBox(app: App, isTimeline: boolean): HTMLElement {
  const label = isTimeline ? 'Timeline Caption:' : 'Slicer Caption:'
  const box = inp('', { spellcheck: 'false', style: { width: '130px' } })
  takes(app, box, () => {
    const [first] = app.selectedObjs()
    if (!first || !isControl(first) || box.value === (first.caption ?? '')) return
    const caption = box.value
    app.objAct('Caption', o => {
      if (isControl(o)) o.caption = caption
    })
  })
  boxes.caption = box
  return el('label', { class: 'ribbonField' }, label, box)
}

function columnsBox(app: App): HTMLElement {
  const box = num('', { min: 1, max: 20, style: { width: '64px' } })
  takes(app, box, () => {
    const cols = Math.min(20, Math.max(1, Math.round(Number(box.value)) || 1))
    box.value = String(cols)
    const [first] = app.selectedObjs()
    if (first?.kind !== 'slicer' || columnsOf(first) === cols) return
    app.objAct('Columns', o => {
      if (o.kind === 'slicer') o.cols = cols
    })
  })
  boxes.cols = box
  return el('label', { class: 'ribbonField' }, 'Columns:', box)
}

/** Shows what the first selected object has, but where something is being typed. */
function fillBoxes(app: App): void {
  const [first] = app.selectedObjs()
  if (!first || !isControl(first)) return
  const texts = { caption: first.caption ?? '', cols: first.kind === 'slicer' ? String(columnsOf(first)) : '' }
  for (const name of ['caption', 'cols'] as const) {
    const box = boxes[name]
    if (box && !box.matches(':focus') && box.value !== texts[name]) box.value = texts[name]
  }
}

const operations = {
  /** The kind of all selected objects when they are all slicers, or all timelines; else null. */
  slicersSelected(this: App): 'slicer' | 'timeline' | null {
    const [first, ...others] = this.selectedObjs()
    return first && isControl(first) && others.every(({ kind }) => kind === first.kind) ? first.kind : null
  },
  /** The gallery of styles for slicers and timelines. */
  slicerStyleMenuItems(this: App): MenuItem[] {
    const [first] = this.selectedObjs()
    const current = (first && isControl(first) && first.style) || 'light1'
    const cards = slicerStyles(this.wb.theme).map(style => {
      const card = choice(style.name, sample(style), () =>
        this.objAct('Style', o => {
          if (isControl(o)) o.style = style.id
        }),
      )
      card.role = 'menuitemradio'
      card.ariaChecked = String(style.id === current)
      return card
    })
    const header = el('div', { class: 'menuHeader' }, 'Dark')
    return [
      { header: 'Light' },
      { node: el('div', null, gallery(6, cards.slice(0, 6)), header, gallery(6, cards.slice(6))) },
    ]
  },
  /** The entries of a ribbon menu for slicers and timelines; null for other menus. */
  slicerMenuItems(this: App, menu: string): MenuItems | null {
    if (menu === 'slicerStyles' || menu === 'timelineStyles') return this.slicerStyleMenuItems()
    return menu === 'timelineLevels' ? levelItems(this, firstTimeline(this)) : null
  },
  /** Offers the steps of time of a timeline at a point of the page. */
  timelineLevelMenu(this: App, o: Timeline, x: number, y: number): void {
    showMenu(levelItems(this, o), x, y)
  },
  /** Has plain clicks on a slicer select one item besides the others, or that item alone again. */
  toggleMultiSelect(this: App, o: Slicer): void {
    this.objActOn(o, 'Multi-Select', stored => {
      stored.multi = !stored.multi
    })
  },
}
type SlicerMenus = typeof operations
declare module '../../app.ts' {
  interface App extends SlicerMenus {}
}

export function installSlicerMenus(app: typeof App): void {
  extend(app, operations)
  wrap(app, 'renderRibbonItem', previous => {
    return function (item) {
      const own = previous.call(this, item)
      const [first] = this.selectedObjs()
      if (own || !first) return own
      const box =
        item.t === 'slicerCaption'
          ? captionBox(this, first.kind === 'timeline')
          : item.t === 'slicerCols'
            ? columnsBox(this)
            : null
      fillBoxes(this)
      return box
    }
  })
  wrap(app, 'afterRender', 'slicers', previous => {
    return function () {
      previous.call(this)
      fillBoxes(this)
    }
  })
}
