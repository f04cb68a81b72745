// The mouse on slicers and timelines: a click or a drag over buttons and periods selects them, the header's buttons act
// when they are let go, and the wheel scrolls.

import type { Days } from '../../../engine/data/slicers/index.ts'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { Slicer, Timeline } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { itemNear, type SlicerPart, shownSlicer, slicerPart } from './slicer.ts'
import { slicerModelOf, timelineModelOf } from './state.ts'
import { firstFrom, periodNear, shownTimeline, type TimelinePart, timelinePart } from './timeline.ts'

/** Pixels that the mouse moves before a press becomes a drag. */
const START = 3
/** Rows of buttons that a press on the scroll bar moves. */
const ROWS = 3

const hasMoved = (from: Point, to: Point): boolean =>
  Math.abs(to.x - from.x) >= START || Math.abs(to.y - from.y) >= START

/** The slicer or timeline as it is now: undo and other changes put fresh records in the place of old ones. */
function current<K extends 'slicer' | 'timeline'>(app: App, id: string, kind: K) {
  const o = app.findObj(id)
  return o?.kind === kind ? (o as Extract<DrawingObject, { kind: K }>) : null
}

// ---- scrolling ----

function scrollTo(app: App, { id, kind }: Slicer | Timeline, to: number, most: number): void {
  app._slicerScroll.set(id, Math.min(most, Math.max(0, to)))
  if (kind === 'timeline') app._tlScrolled.add(id)
  app.grid.invalidate()
}

const layoutOf = (app: App, o: Slicer | Timeline) => (o.kind === 'slicer' ? shownSlicer(app, o) : shownTimeline(app, o))

/** Scrolls by rows of buttons or periods; false when everything shows. */
export function scrollBy(app: App, o: Slicer | Timeline, steps: number): boolean {
  const { scroll, maxScroll } = layoutOf(app, o)
  scrollTo(app, o, scroll + steps, maxScroll)
  return maxScroll > 0
}

/** Pulls the scroll bar, or moves it by a page when it is only pressed. */
function scrollDrag(app: App, o: Slicer | Timeline, pressed: Point, page: number): ObjectDrag {
  const { scroll, maxScroll, track, thumb } = layoutOf(app, o)
  const isAcross = o.kind === 'timeline'
  const room = track && thumb ? (isAcross ? track.w - thumb.w : track.h - thumb.h) : 0
  let isPulled = false
  return {
    type: 'objSlicerPart',
    move(point) {
      isPulled ||= hasMoved(pressed, point)
      const way = isAcross ? point.x - pressed.x : point.y - pressed.y
      if (isPulled && room > 0) scrollTo(app, o, Math.round(scroll + (way / room) * maxScroll), maxScroll)
    },
    up() {
      if (!isPulled) scrollTo(app, o, scroll + page, maxScroll)
    },
  }
}

// ---- buttons and periods ----

/** The first selected button, from which Shift selects a range unless another was clicked. */
const firstSelected = (app: App, o: Slicer): number =>
  Math.max(
    0,
    slicerModelOf(app, o).items.findIndex(({ selected }) => selected),
  )

function itemDrag(app: App, { id }: Slicer, idx: number, pressed: Point, event: MouseEvent): ObjectDrag {
  const adds = event.ctrlKey || event.metaKey
  const { slicerFocus } = app
  const own = current(app, id, 'slicer')
  const last = slicerFocus?.id === id ? slicerFocus.from : own ? firstSelected(app, own) : idx
  const from = event.shiftKey ? last : idx
  let to = idx
  let isDragged = event.shiftKey
  const preview = (o: Slicer): void => {
    const sel = new Set<number>()
    for (let i = Math.min(from, to); i <= Math.max(from, to); i++) sel.add(i)
    if (adds) for (const [i, { selected }] of slicerModelOf(app, o).items.entries()) if (selected) sel.add(i)
    app._slicerPreview = { id, sel }
    app.grid.invalidate()
  }
  if (isDragged && own) preview(own)
  return {
    type: 'objSlicer',
    move(point) {
      const o = current(app, id, 'slicer')
      isDragged ||= hasMoved(pressed, point)
      const near = o && isDragged ? itemNear(app, o, point) : null
      if (!o || near === null) return
      to = near
      preview(o)
    },
    up() {
      app._slicerPreview = null
      app.slicerFocus = { id, at: to, from, isShown: false }
      app.grid.invalidate()
      const o = current(app, id, 'slicer')
      if (!o) return
      if (isDragged && to !== from) app.slicerRange(o, from, to, adds)
      else app.slicerClick(o, to, adds)
    },
  }
}

function periodDrag(app: App, o: Timeline, idx: number, event: MouseEvent): ObjectDrag {
  const { id } = o
  const { periods } = timelineModelOf(app, o)
  const from = event.shiftKey && o.sel ? Math.min(periods.length - 1, firstFrom(periods, o.sel.from)) : idx
  let days: Days | null = null
  const preview = (to: number): void => {
    const [first, last] = [periods.at(Math.min(from, to)), periods.at(Math.max(from, to))]
    if (!first || !last) return
    days = { from: first.from, to: last.to }
    app._tlPreview = { id, ...days }
    app.grid.invalidate()
  }
  preview(idx)
  return {
    type: 'objTimeline',
    move(point) {
      const now = current(app, id, 'timeline')
      if (now) preview(periodNear(app, now, point))
    },
    up() {
      app._tlPreview = null
      app.grid.invalidate()
      const now = current(app, id, 'timeline')
      if (now && days) app.timelineSet(now, days)
    },
  }
}

/** A button that acts when it is let go. */
function buttonDrag(app: App, { id }: Slicer | Timeline, act: (o: Slicer | Timeline) => void): ObjectDrag {
  return {
    type: 'objSlicerPart',
    move() {},
    up() {
      const o = current(app, id, 'slicer') ?? current(app, id, 'timeline')
      if (o) act(o)
      app.grid.invalidate()
    },
  }
}

function dragFor(
  app: App,
  o: Slicer | Timeline,
  part: SlicerPart | TimelinePart,
  p: Point,
  event: MouseEvent,
): ObjectDrag | null {
  switch (part.kind) {
    case 'item':
      return o.kind === 'slicer' ? itemDrag(app, o, part.idx, p, event) : null
    case 'period':
      return o.kind === 'timeline' ? periodDrag(app, o, part.idx, event) : null
    case 'track':
      return scrollDrag(app, o, p, part.up ? -ROWS : ROWS)
    case 'scroll':
      return scrollDrag(app, o, p, part.dir * (o.kind === 'timeline' ? Math.max(1, shownTimeline(app, o).vis - 1) : 1))
    case 'clear':
      return buttonDrag(app, o, now => app.slicerClear(now))
    case 'multi':
      return buttonDrag(app, o, now => {
        if (now.kind === 'slicer') app.toggleMultiSelect(now)
      })
    case 'level':
      return buttonDrag(app, o, now => {
        if (now.kind !== 'timeline') return
        const { level } = shownTimeline(app, now)
        const { left, top } = app.grid.canvas.getBoundingClientRect()
        app.timelineLevelMenu(now, left + level.x, top + level.y + level.h)
      })
    case 'body':
      return null
  }
}

const operations = {
  /** The part of a slicer or timeline under a point of the canvas. */
  slicerPartAt(this: App, o: Slicer | Timeline, p: Point): SlicerPart | TimelinePart {
    if (o.kind === 'slicer') return slicerPart(this, o, p)
    return timelinePart(this, o, p, this.grid.chartRect(o), this.grid.z)
  },
  /** Where the button of a slicer with a label shows on the page, or Clear Filter for null; null when it doesn't. */
  slicerScreenRect(
    this: App,
    o: DrawingObject,
    label: string | null,
  ): { x: number; y: number; w: number; h: number } | null {
    if (o.kind !== 'slicer') return null
    const { cells, clear } = shownSlicer(this, o)
    const { items } = slicerModelOf(this, o)
    const box = label === null ? clear : cells.find(({ i }) => items[i]?.label === label)
    const { left, top } = this.grid.canvas.getBoundingClientRect()
    return box ? { x: left + box.x, y: top + box.y, w: box.w, h: box.h } : null
  },
  /** A press on the body of a slicer or timeline; true when it acts, false when it selects and moves the object. */
  slicerMouseDown(this: App, o: Slicer | Timeline, p: Point, event: MouseEvent): boolean {
    const drag = dragFor(this, o, this.slicerPartAt(o, p), p, event)
    if (!drag) {
      this.slicerFocus = null
      return false
    }
    if (!this.selObjs.includes(o.id)) this.selectObjs([o.id])
    this.grid.drag = drag
    return true
  },
}
type SlicerMouse = typeof operations
declare module '../../app.ts' {
  interface App extends SlicerMouse {}
}

export function installSlicerMouse(app: typeof App): void {
  extend(app, operations)
}
