// Copying and pasting drawing objects. A copy goes to the system's clipboard as a picture at the same time, for other
// programs; as long as nothing else has been copied since, pasting brings the objects themselves.

import { anchorAt, heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import { renew } from '../../../engine/drawing/ties.ts'
import { carryDrawings } from '../../../engine/edit/blocks/carried.ts'
import { newId } from '../../../engine/edit/objects/adding.ts'
import { NewHome } from '../../../engine/workbook/movement.ts'
import { followInObjects } from '../../../engine/workbook/object-moves.ts'
import { copyOf } from '../../../engine/workbook/plain-data.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { RIM } from './capture.ts'
import { addAll } from './objects.ts'
import { safeObject } from './pictures.ts'
import { placeOf } from './scene.ts'

/** A copied object with its place on its sheet, in pixels at 100% zoom, and the number of that sheet. */
type CopiedObject = DrawingObject & { _abs?: Point; _sheet?: number }

const state: { objClip: readonly CopiedObject[]; objClipFresh: boolean } = { objClip: [], objClipFresh: false }

/** Pixels that copies stand away from what they were made of. */
const APART = 16

/** Fresh records of copied objects, without their old place. */
function revived(copies: readonly CopiedObject[], app: App, placeFor: (o: CopiedObject) => Point): DrawingObject[] {
  const { sheet, wb } = app
  const fresh = copies.map(copied => {
    const { x, y } = placeFor(copied)
    const { _abs, _sheet, ...rest } = copyOf(copied)
    const o = { ...(rest as DrawingObject), anchor: anchorAt(sheet, x, y) }
    const from = _sheet === undefined ? null : wb.sheetByUid(_sheet)
    // A control goes on working with the cells that it is tied to, wherever it comes.
    if (from && from !== sheet) followInObjects([o], new NewHome(from, sheet), from)
    return o
  })
  renew(fresh, newId)
  return fresh
}

function insert(app: App, label: string, added: DrawingObject[], repeat: () => void): void {
  const { sheet } = app
  app.drawingAct(label, () => addAll(sheet, added), repeat)
  app.selectObjs(added.map(({ id }) => id))
  if (added[0]) app.showObj(added[0].id)
}

const absOf = ({ _abs }: CopiedObject): Point => _abs ?? { x: 0, y: 0 }

const operations = {
  /** Objects copied last in this window; `objClipFresh` while nothing else has been copied since. */
  ...state,

  /** Copies the selected chart or objects; false without any. */
  copyDrawings(this: App, cut = false): boolean {
    if (!this.hasSelectedDrawing()) return false
    if (this.selChart === null) this.copyObjs(cut)
    else this.copyChart(cut)
    return true
  },
  /** Whether a chart or objects were copied last in this window. */
  hasCopiedDrawing(this: App): boolean {
    return this.objClipFresh || this.chartClipFresh
  },
  /** Something else has been copied since. */
  forgetCopiedDrawing(this: App): void {
    Object.assign(this, { objClipFresh: false, chartClipFresh: false })
  },
  /** Pastes the chart or the objects that were copied last here; false without any. */
  pasteDrawings(this: App): boolean {
    if (this.objClipFresh) this.pasteObjs()
    else if (this.chartClipFresh) this.pasteChart()
    else return false
    return true
  },
  /** Pastes what lies on a sheet that another window has sent, and leaves what was copied here as it was. */
  async pasteCarriedDrawings(this: App, from: Sheet): Promise<void> {
    const { charts, objects } = from
    const { objClip, chartClip } = this
    const safe = await Promise.all((objects as DrawingObject[]).map(o => safeObject(o)))
    const coming = safe.filter(o => o !== null)
    try {
      if (coming.length > 0) {
        this.objClip = coming.map(o => ({ ...o, _abs: placeOf(from, o) }))
        this.pasteObjs()
      }
      for (const chart of charts) {
        this.chartClip = chart
        this.pasteChart()
      }
    } finally {
      Object.assign(this, { objClip, chartClip })
    }
  },
  copyObjs(this: App, cut = false): void {
    const selected = this.selectedObjs()
    const [first] = selected
    if (!first) return
    const { sheet } = this
    this.objClip = selected.map(o => {
      const { x, y } = placeOf(sheet, o)
      return { ...copyOf(o), _abs: { x, y }, _sheet: sheet.uid }
    })
    this.objClipFresh = true
    this.chartClipFresh = false
    if (this.clip) this.clip.active = false
    const thumb = this.renderObjImage(first, 2)
    // Half of the pixels that the picture has, with those around the object.
    this.lastCopiedSize = { w: first.w + RIM, h: first.h + RIM }
    const [only] = selected.length === 1 ? selected : []
    const label = only ? (only.name ?? only.kind) : `${selected.length} objects`
    this.clipAdd({ kind: 'objects', label, objs: copyOf([...this.objClip]), thumb })
    void this.offerPicture(thumb, carryDrawings(sheet, [], selected))
    if (cut) this.deleteObjs()
    this.grid.invalidate()
  },
  /** Pastes copies of what was copied last: at the active cell, or beside the originals while objects are selected. */
  pasteObjs(this: App): void {
    const { objClip: copies, sheet } = this
    if (copies.length === 0 || this.drawingsLocked()) return
    const beside = this.selObjs.length > 0
    const left = Math.min(...copies.map(o => absOf(o).x))
    const top = Math.min(...copies.map(o => absOf(o).y))
    const { r, c } = this.sel.active
    const dx = beside ? APART : widthBefore(sheet, c) - left
    const dy = beside ? APART : heightBefore(sheet, r) - top
    const added = revived(copies, this, o => ({ x: absOf(o).x + dx, y: absOf(o).y + dy }))
    insert(this, 'Paste', added, () => this.pasteObjs())
    // The next copy stands beside this one.
    this.objClip = copies.map(o => ({ ...o, _abs: { x: absOf(o).x + dx, y: absOf(o).y + dy } }))
  },
  duplicateObjs(this: App): void {
    const selected = this.selectedObjs()
    if (selected.length === 0 || this.drawingsLocked()) return
    const copies = selected.map(o => ({ ...copyOf(o), _abs: placeOf(this.sheet, o) }))
    const added = revived(copies, this, o => ({ x: absOf(o).x + APART, y: absOf(o).y + APART }))
    insert(this, 'Duplicate', added, () => this.duplicateObjs())
  },
}
type ObjectClipboard = typeof operations
declare module '../../app.ts' {
  interface App extends ObjectClipboard {}
}

export function installObjectClipboard(app: typeof App): void {
  extend(app, operations)
}
