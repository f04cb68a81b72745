// Putting charts and objects in order: over each other, in line, evenly spaced, turned, mirrored and grouped.

import type { DrawingObject, GroupObject } from '../../../engine/drawing/records.ts'
import { around, type Box, inCircle, union } from '../../../engine/drawing/shape/boxes.ts'
import { type OrderStep, reorder } from '../../../engine/drawing/shape/order.ts'
import { placementOf } from '../../../engine/drawing/shape/placement.ts'
import { groupObjects, ungroup } from '../../../engine/edit/objects/grouping.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { isLineObject } from './frames.ts'
import { kindOf } from './kinds.ts'
import { applyPlacement } from './reframing.ts'
import { placeOf } from './scene.ts'

const STEPS: { readonly [step in OrderStep]: string } = {
  front: 'Bring to Front',
  forward: 'Bring Forward',
  back: 'Send to Back',
  backward: 'Send Backward',
}

export type Alignment = 'left' | 'center' | 'right' | 'top' | 'middle' | 'bottom'
const ALIGN_LABELS: { readonly [to in Alignment]: string } = {
  left: 'Align Left',
  center: 'Align Center',
  right: 'Align Right',
  top: 'Align Top',
  middle: 'Align Middle',
  bottom: 'Align Bottom',
}

/** What an object covers of the sheet, turned as it is. */
const coverOf = (sheet: Sheet, o: DrawingObject): Box => around(placeOf(sheet, o), o.rot)

function moveTo(sheet: Sheet, o: DrawingObject, cover: Box, x: number, y: number): void {
  const place = placementOf(o, placeOf(sheet, o))
  const moved = { ...place, x: place.x + x - cover.x, y: place.y + y - cover.y }
  applyPlacement(sheet, o, moved, isLineObject(o) ? 0 : 1)
}

/** Writes a turn or mirror mark; what is not turned or mirrored has none. */
function mark(o: DrawingObject, name: 'rot' | 'flipH' | 'flipV', value: number | boolean): void {
  if (value) Object.assign(o, { [name]: value })
  else Reflect.deleteProperty(o, name)
}

const operations = {
  /** Moves the selected objects or the selected chart over or under others. */
  zOrder(this: App, step: OrderStep): void {
    const ids = (): string[] => (this.selChart === null ? this.selectedObjs().map(({ id }) => id) : [this.selChart])
    if (ids().length === 0) {
      toast('Select a picture, shape or chart first.')
      return
    }
    if (this.drawingsLocked(this.selectedObjs())) return
    this.drawingAct(
      STEPS[step],
      () => reorder(this.sheet, new Set(ids()), step),
      () => this.zOrder(step),
    )
    this.grid.invalidate()
    this.renderSelPane()
  },

  /** Lines the selected objects up with the outermost of them; a single one with its cell. */
  alignObjs(this: App, to: Alignment): void {
    const selected = this.selectedObjs()
    const covers = new Map(selected.map(o => [o.id, coverOf(this.sheet, o)]))
    if (covers.size < 2) {
      toast('Select two or more objects to line them up.')
      return
    }
    const all = union([...covers.values()])
    this.objAct(ALIGN_LABELS[to], o => {
      const own = covers.get(o.id)
      if (!own) return
      const places: { readonly [to in Alignment]: readonly [x: number, y: number] } = {
        left: [all.x, own.y],
        center: [all.x + (all.w - own.w) / 2, own.y],
        right: [all.x + all.w - own.w, own.y],
        top: [own.x, all.y],
        middle: [own.x, all.y + (all.h - own.h) / 2],
        bottom: [own.x, all.y + all.h - own.h],
      }
      moveTo(this.sheet, o, own, ...places[to])
    })
  },
  /** Leaves as much room between each two neighbours of the selected objects. */
  distributeObjs(this: App, axis: 'x' | 'y'): void {
    const size = axis === 'x' ? 'w' : 'h'
    const items = this.selectedObjs()
      .map(o => ({ id: o.id, cover: coverOf(this.sheet, o) }))
      .sort((a, b) => a.cover[axis] - b.cover[axis])
    if (items.length < 3) {
      toast('Select three or more objects to space them evenly.')
      return
    }
    const all = union(items.map(({ cover }) => cover))
    const gap = (all[size] - items.reduce((sum, { cover }) => sum + cover[size], 0)) / (items.length - 1)
    const places = new Map<string, { cover: Box; at: number }>()
    let at = all[axis]
    for (const { id, cover } of items) {
      places.set(id, { cover, at })
      at += cover[size] + gap
    }
    this.objAct(axis === 'x' ? 'Distribute Horizontally' : 'Distribute Vertically', o => {
      const place = places.get(o.id)
      if (!place) return
      const { cover, at: to } = place
      moveTo(this.sheet, o, cover, axis === 'x' ? to : cover.x, axis === 'y' ? to : cover.y)
    })
  },
  toggleSnap(this: App): void {
    this.settings.snapGrid = this.settings.snapGrid === false
    void this.saveSettings()
  },

  /** Turns the selected objects clockwise by degrees. */
  rotateObjs(this: App, degrees: number): void {
    this.objAct('Rotate', o => {
      if (kindOf(o).turns) mark(o, 'rot', inCircle((o.rot ?? 0) + degrees))
    })
  },
  flipObjs(this: App, flip: 'flipH' | 'flipV'): void {
    this.objAct(flip === 'flipH' ? 'Flip Horizontal' : 'Flip Vertical', o => {
      if (!kindOf(o).turns) return
      // Seen from the sheet, a mirrored object leans the other way.
      mark(o, 'rot', inCircle(-(o.rot ?? 0)))
      mark(o, flip, o[flip] !== true)
    })
  },

  groupObjs(this: App): void {
    const selected = this.selectedObjs()
    if (selected.length < 2) {
      toast('Select two or more objects to group them.')
      return
    }
    if (this.drawingsLocked(selected)) return
    const { sheet } = this
    const inside = new Set(selected.map(({ id }) => id))
    let group: GroupObject | undefined
    this.drawingAct('Group', () => {
      group = groupObjects(sheet, inside)
    })
    if (group) this.selectObjs([group.id])
  },
  ungroupObjs(this: App): void {
    const groups = this.selectedObjs().filter(o => o.kind === 'group')
    if (groups.length === 0 || this.drawingsLocked(groups)) return
    const { sheet } = this
    const free: string[] = []
    this.drawingAct('Ungroup', () => {
      for (const group of groups) free.push(...ungroup(sheet, group, o => kindOf(o).turns === true))
    })
    if (free.length > 0) this.selectObjs(free)
  },
}
type Arranging = typeof operations
declare module '../../app.ts' {
  interface App extends Arranging {}
}
declare module '../../window/options.ts' {
  interface Settings {
    /** Dragged objects fall into line with cells; absent means they do. */
    snapGrid?: boolean
  }
}

export function installArranging(app: typeof App): void {
  extend(app, operations)
}
