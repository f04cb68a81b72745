// Keys for drawing objects: while some are selected, the keyboard belongs to them.

import { placementOf } from '../../../engine/drawing/shape/placement.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { ARROWS, pressOf, typedCharacter } from '../../sheet/keys/press.ts'
import { isLineObject } from './frames.ts'
import { kindOf } from './kinds.ts'
import { labelOf } from './objects.ts'
import { applyPlacement } from './reframing.ts'
import { drawingsOf, placeOf } from './scene.ts'
import { say } from './spoken.ts'

/** Pixels that an arrow key moves objects, and with Ctrl. */
const STEP = 8
const SMALL_STEP = 1

const KEYS: { readonly [key: string]: (app: App) => void } = {
  Delete: app => app.deleteObjs(),
  Backspace: app => app.deleteObjs(),
  Escape: app => app.selectObjs([]),
  Tab: app => app.selectNextObj(1),
  'Shift+Tab': app => app.selectNextObj(-1),
  'Ctrl+c': app => app.copyObjs(),
  'Ctrl+x': app => app.copyObjs(true),
  'Ctrl+d': app => app.duplicateObjs(),
  'Ctrl+a': app => app.selectObjs(app.objList().flatMap(o => (o.hidden ? [] : [o.id]))),
  'Ctrl+g': app => app.groupObjs(),
  'Ctrl+Shift+g': app => app.ungroupObjs(),
  Enter: app => app.editObjText(),
  F2: app => app.editObjText(),
  'Ctrl+1': app => void app.formatObjDialog(),
}

const operations = {
  /** A key pressed on the grid; true when objects took it. */
  objKey(this: App, event: KeyboardEvent): boolean {
    const press = pressOf(event)
    const { key, ctrl, shift, alt } = press
    if (this.cropKey(press)) return true
    if (key === 'v' && ctrl && !alt && !shift && this.objClipFresh) {
      void this.pasteFreshObjs()
      return true
    }
    // The way to the objects without a mouse.
    if (ctrl && alt && key === '5') {
      this.selectNextObj(1)
      return true
    }
    if (key === 'Enter' && this.objMode?.type === 'draw') {
      this.placeDrawn()
      return true
    }
    const [only, ...others] = this.selectedDrawings()
    if (only && others.length === 0 && kindOf(only.o).key?.(this, only.o, event)) return true
    if (this.selObjs.length === 0) return false
    const name = `${ctrl ? 'Ctrl+' : ''}${shift ? 'Shift+' : ''}${key}`
    const run = alt ? undefined : KEYS[name]
    if (run) {
      run(this)
      return true
    }
    const arrow = ARROWS.get(key)
    if (arrow && !alt) {
      const step = ctrl ? SMALL_STEP : STEP
      this.nudgeObjs(arrow[1] * step, arrow[0] * step)
      return true
    }
    // Typing goes on in the active cell.
    if (typedCharacter(event) !== null) this.selectObjs([])
    return false
  },
  /** Selects the object above or below the selected one; after the last comes the first. */
  selectNextObj(this: App, direction: 1 | -1): void {
    const ids = drawingsOf(this.grid).flatMap(({ k, o }) => (k === 'obj' && !o.hidden ? [o.id] : []))
    if (ids.length === 0) return
    const at = ids.indexOf(this.selObjs.at(-1) ?? '')
    const next = at < 0 ? (direction > 0 ? 0 : ids.length - 1) : (at + direction + ids.length) % ids.length
    const id = ids[next]!
    this.selectObjs([id])
    this.showObj(id)
    const o = this.findObj(id)
    if (o) say(this, `${o.name ?? labelOf(o)}${o.alt ? `, ${o.alt}` : ''}, ${next + 1} of ${ids.length}`)
  },
  /** Scrolls an object into view. */
  showObj(this: App, id: string): void {
    const o = this.findObj(id)
    if (!o) return
    const { grid } = this
    const { x, y, w, h } = grid.chartRect(o)
    const { hdrW, hdrH, W, H } = grid.layout ?? grid.computeLayout()
    const isVisible = x + w / 2 > hdrW && y + h / 2 > hdrH && x + w / 2 < W && y + h / 2 < H
    if (!isVisible) grid.scrollIntoView(o.anchor.r, o.anchor.c)
  },
  /** Moves the selected objects by pixels at 100% zoom. */
  nudgeObjs(this: App, dx: number, dy: number): void {
    const { sheet } = this
    this.objAct('Move', o => {
      const place = placementOf(o, placeOf(sheet, o))
      applyPlacement(sheet, o, { ...place, x: place.x + dx, y: place.y + dy }, isLineObject(o) ? 0 : 1)
    })
  },
  /** Edits the text of the first selected object, or what its picture was made from. */
  editObjText(this: App): void {
    const [first] = this.selectedObjs()
    if (first?.kind === 'pic' && first.rich) void this.editRich(first)
    else if (first) this.beginObjText(first)
  },
}
type ObjectKeys = typeof operations
declare module '../../app.ts' {
  interface App extends ObjectKeys {}
}

export function installObjectKeys(app: typeof App): void {
  extend(app, operations)
}
