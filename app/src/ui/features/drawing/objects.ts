// Drawing objects of the active sheet: finding, selecting, adding, changing and deleting them. Events name objects by
// id, since undo puts fresh records in the place of old ones. Each change is one step to undo.

import { anchorAt, heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import type { DrawingObject, Drawn, ShapeObject } from '../../../engine/drawing/records.ts'
import { type Drawing, nextZ, objectsOf } from '../../../engine/drawing/shape/order.ts'
import { addObjects, freeName, newId, newShape, shapeRecord } from '../../../engine/edit/objects/adding.ts'
import type { Anchor } from '../../../engine/types.ts'
import { copyOf } from '../../../engine/workbook/plain-data.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { besideCells } from '../../window/undo/index.ts'
import { kindOf } from './kinds.ts'
import { growsWithText, sizeForText } from './paint/look.ts'

/** What names of new objects begin with. */
export function labelOf(o: Drawn): string {
  const kind = kindOf(o)
  return kind.labelOf?.(o) ?? kind.label
}

/** Puts new objects on a sheet, above all others, each with a name of its own. */
export const addAll = (sheet: Sheet, added: readonly DrawingObject[]): void => addObjects(sheet, added, labelOf)

/** Changes an object. WordArt whose frame grows with its words also does when their font changes. */
function keepingWords(o: DrawingObject, change: (o: DrawingObject) => void): void {
  const grows = o.kind === 'shape' && growsWithText(o)
  const { w, h } = o
  change(o)
  if (grows && o.w === w && o.h === h) Object.assign(o, sizeForText(o))
}

const remembered: { selObjs: readonly string[] } = { selObjs: [] }
const nothing = (): void => {}

const operations = {
  /** Ids of the selected objects, the first selected first. */
  ...remembered,

  /** The drawing objects of a sheet, the active one unless said otherwise. */
  objList(this: App, sheet?: Sheet): DrawingObject[] {
    return objectsOf(sheet ?? this.sheet)
  },
  /** An object by id; members of groups are not found. */
  findObj(this: App, id: string, sheet?: Sheet): DrawingObject | null {
    return objectsOf(sheet ?? this.sheet).find(o => o.id === id) ?? null
  },
  selectedObjs(this: App): DrawingObject[] {
    if (this.selObjs.length === 0) return []
    const ids = new Set(this.selObjs)
    const selected = new Map(objectsOf(this.sheet).flatMap(o => (ids.has(o.id) ? [[o.id, o]] : [])))
    return this.selObjs.flatMap(id => selected.get(id) ?? [])
  },
  /** Whether a chart or an object has the mouse and the keyboard, not the cells. */
  hasSelectedDrawing(this: App): boolean {
    return this.selectedDrawings().length > 0
  },
  /** What the selected drawings are called: "Chart 1", or "3 objects". */
  selectionName(this: App): string {
    const [only, ...others] = this.selectedDrawings()
    if (!only) return ''
    return others.length === 0 ? (only.o.name ?? labelOf(only.o)) : `${others.length + 1} objects`
  },
  /** The selected objects, or the selected chart: both are never selected together. */
  selectedDrawings(this: App): Drawing[] {
    const chart = this.findChart(this.selChart)
    return chart ? [{ k: 'chart', o: chart }] : this.selectedObjs().map(o => ({ k: 'obj', o }))
  },
  isDrawingSelected(this: App, { o }: Drawing): boolean {
    return this.selChart === o.id || this.selObjs.includes(o.id)
  },
  /** Selects a chart or an object and nothing else. */
  selectDrawing(this: App, { k, o }: Drawing): void {
    if (k === 'chart') this.selectChart(o.id)
    else this.selectObjs([o.id])
  },
  /** Makes exactly these drawings the selection, of which a chart can only be one; none leaves it to the cells. */
  selectDrawings(this: App, ids: readonly string[]): void {
    const [id = null] = ids
    const chart = this.findChart(id)?.id ?? null
    const objects = ids.filter(id => this.findObj(id))
    if (chart !== this.selChart) this.selectChart(chart)
    if (objects.length > 0 || this.selObjs.length > 0) this.selectObjs(objects)
  },
  /** Makes exactly these objects the selection. */
  selectObjs(this: App, ids: readonly string[]): void {
    if (this.editor.active && !this.editor.commit()) return
    this.endObjText()
    if (ids.length > 0 && this.selChart !== null) this.selectChart(null)
    const changed = ids.length !== this.selObjs.length || ids.some((id, i) => id !== this.selObjs[i])
    this.selObjs = [...ids]
    if (changed) {
      this.endCropping()
      this.showObjTab()
    }
    this.refreshUI()
  },
  /** Shows the ribbon's tab for objects while some are selected, and goes back to the one before. */
  showObjTab(this: App): void {
    if (this.selObjs.length > 0) this.ribbon.openTab('shapeFormat')
    this.ribbon.update()
  },

  /**
   * Runs a change of charts and objects of the active sheet as one step. Repeat (F4) runs `repeat`, which looks again
   * for what it changes; without one it does nothing.
   */
  drawingAct(this: App, label: string, change: () => void, repeat: () => void = nothing): void {
    this.act(label, besideCells(this.sheet), change, repeat)
    this.grid.invalidate()
  },
  /** Changes every selected object in one step; nothing without a selection. */
  objAct(this: App, label: string, change: (o: DrawingObject) => void): void {
    const selected = this.selectedObjs()
    if (selected.length === 0 || this.drawingsLocked(selected)) return
    const run = (): void => {
      for (const o of this.selectedObjs()) keepingWords(o, change)
    }
    this.drawingAct(label, run, () => this.objAct(label, change))
    this.ribbon.update()
  },
  /** Adds an object above all others, with a new id and name where it has none, and selects it. */
  addObject<T extends DrawingObject>(this: App, o: T, label = 'Insert'): T {
    const { sheet } = this
    if (this.drawingsLocked()) return o
    o.id ||= newId()
    const add = (): void => {
      o.z = nextZ(sheet)
      o.name ||= freeName(sheet, labelOf(o))
      objectsOf(sheet).push(o)
    }
    const { id: _, name: __, ...again } = copyOf(o)
    this.drawingAct(label, add, () => void this.addObject({ ...again, id: '' } as T, label))
    this.selectObjs([o.id])
    this.showObj(o.id)
    return o
  },
  /** Deletes the selected chart or the selected objects. */
  deleteDrawings(this: App): void {
    if (this.selChart === null) this.deleteObjs()
    else this.deleteChart()
  },
  deleteObjs(this: App): void {
    const selected = this.selectedObjs()
    if (selected.length === 0 || this.drawingsLocked(selected)) return
    const remove = (): void => {
      const ids = new Set(this.selObjs)
      this.sheet.objects = this.sheet.objects.filter(({ id }) => !ids.has(id))
    }
    this.drawingAct('Delete', remove, () => this.deleteObjs())
    this.selectObjs([])
  },

  /** The place of a new object of a size: at the active cell. */
  placeAtActive(this: App, w: number, h: number): { anchor: Anchor; w: number; h: number } {
    const { r, c } = this.sel.active
    return { anchor: { r, c, dx: 0, dy: 0 }, w: Math.round(w), h: Math.round(h) }
  },
  /** Adds a shape over cells, a little smaller than they are. */
  addShapeBetween(
    this: App,
    shape: string,
    r1: number,
    c1: number,
    r2: number,
    c2: number,
    extra: Partial<ShapeObject> = {},
  ): DrawingObject {
    const { sheet } = this
    const [left, top] = [widthBefore(sheet, c1) + 6, heightBefore(sheet, r1) + 4]
    const [right, bottom] = [widthBefore(sheet, c2 + 1) - 6, heightBefore(sheet, r2 + 1) - 4]
    const box = { anchor: anchorAt(sheet, left, top), w: Math.round(right - left), h: Math.round(bottom - top) }
    this.leaveObjMode()
    return this.addObject(shapeRecord({ ...newShape(shape, this.wb.theme), ...box, ...extra }), 'Insert Shape')
  },
}
type Objects = typeof operations
declare module '../../app.ts' {
  interface App extends Objects {}
}

export function installObjectList(app: typeof App): void {
  extend(app, operations)
}
