// Keys for drawing objects: while some are selected, the keyboard belongs to them.

import type { Drawn } from '../../../engine/drawing/records.ts'
import type { Drawing } from '../../../engine/drawing/shape/order.ts'
import { placementOf } from '../../../engine/drawing/shape/placement.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { BarText } from '../../sheet/editor/index.ts'
import { ARROWS, pressOf } from '../../sheet/keys/press.ts'
import type { Typing } from '../../sheet/keys/target.ts'
import { showMenu } from '../../widgets/index.ts'
import { say } from '../../widgets/spoken.ts'
import { isLineObject } from './frames.ts'
import { kindOf } from './kinds.ts'
import { labelOf } from './objects.ts'
import { applyPlacement } from './reframing.ts'
import { drawingsOf, placeOf } from './scene.ts'

/** Pixels that an arrow key moves objects, and with Ctrl. */
const STEP = 8
const SMALL_STEP = 1

const KEYS: { readonly [key: string]: (app: App) => void } = {
  Delete: app => app.deleteObjs(),
  Backspace: app => app.deleteObjs(),
  Escape: app => app.selectObjs([]),
  Tab: app => app.selectNextObj(1),
  'Shift+Tab': app => app.selectNextObj(-1),
  'Ctrl+d': app => app.duplicateObjs(),
  'Ctrl+a': app => app.selectObjs(app.objList().flatMap(o => (o.hidden ? [] : [o.id]))),
  'Ctrl+g': app => app.groupObjs(),
  'Ctrl+Shift+g': app => app.ungroupObjs(),
  Enter: app => app.editObjText(),
  F2: app => app.editObjText(),
  'Ctrl+1': app => void app.formatObjDialog(),
  ContextMenu: app => app.openObjMenu(),
  'Shift+F10': app => app.openObjMenu(),
}

const shownDrawings = ({ grid }: App): Drawing[] => drawingsOf(grid).filter(({ o }) => !o.hidden)

/** Selects the one after the last selected of some drawings (1), or the one before (-1), round and round. */
function selectNext(app: App, among: readonly Drawing[], direction: 1 | -1): void {
  if (among.length === 0) return
  const last = app.selectedDrawings().at(-1)?.o
  const at = among.findIndex(({ o }) => o === last)
  const next = at < 0 ? (direction > 0 ? 0 : among.length - 1) : (at + direction + among.length) % among.length
  const drawing = among[next]!
  const { o } = drawing
  app.selectDrawing(drawing)
  app.showDrawing(o)
  say(app, `${o.name ?? labelOf(o)}${'alt' in o && o.alt ? `, ${o.alt}` : ''}, ${next + 1} of ${among.length}`)
}

const operations = {
  /** A key pressed on the grid; true when objects took it. */
  objKey(this: App, event: KeyboardEvent): boolean {
    const press = pressOf(event)
    const { key, ctrl, shift, alt } = press
    if (this.cropKey(press)) return true
    // The way to the objects without a mouse.
    if (ctrl && alt && key === '5') {
      this.selectNextDrawing()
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
    return false
  },
  /** What the formula bar shows of the selected chart or object; null when there is nothing. */
  drawingText(this: App): BarText | null {
    const [only, ...others] = this.selectedDrawings()
    return only && others.length === 0 ? (kindOf(only.o).barText?.(this, only.o) ?? null) : null
  },
  /** Starts to type into the selected chart or object; null when several are selected or it takes no text. */
  typeIntoDrawing(this: App, text: string): Typing | null {
    const [only, ...others] = this.selectedDrawings()
    return only && others.length === 0 ? (kindOf(only.o).type?.(this, only.o, text) ?? null) : null
  },
  /** Selects the object above or below the selected one; after the last comes the first. */
  selectNextObj(this: App, direction: 1 | -1): void {
    selectNext(
      this,
      shownDrawings(this).filter(({ k }) => k === 'obj'),
      direction,
    )
  },
  /** The same among charts and objects. */
  selectNextDrawing(this: App): void {
    selectNext(this, shownDrawings(this), 1)
  },
  /** Opens the menu of the selected objects, for those who use the keyboard. */
  openObjMenu(this: App): void {
    const [first] = this.selectedObjs()
    if (!first) return
    const { x, y } = this.grid.chartRect(first)
    const canvas = this.grid.canvas.getBoundingClientRect()
    showMenu(
      kindOf(first).menu?.(this, first) ?? this.objMenu(),
      canvas.x + Math.max(0, x) + 40,
      canvas.y + Math.max(0, y) + 40,
    )
  },
  /** Scrolls an object into view. */
  showObj(this: App, id: string): void {
    const o = this.findObj(id)
    if (o) this.showDrawing(o)
  },
  /** Scrolls a chart or an object into view. */
  showDrawing(this: App, o: Drawn): void {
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
