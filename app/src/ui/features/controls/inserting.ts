// Drawing new controls on a sheet.
import {
  ACTIVEX_CONTROLS,
  type ControlKind,
  type ControlObject,
  FORM_CONTROLS,
  isControlObject,
  type SheetControl,
} from '../../../engine/drawing/controls.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import { newId } from '../../../engine/edit/objects/adding.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { el, type MenuItems, toast } from '../../widgets/index.ts'

const DESIGNING =
  'Design Mode is on: a click selects controls and buttons. Turn it off on the Developer tab to use them.'

const WITH_CAPTION: ReadonlySet<string> = new Set(
  'checkbox option group label optionbutton togglebutton commandbutton'.split(' '),
)

/**
 * The record of a new control, named after its kind and how many of it there are; procedures need names of their own.
 */
function newControl(app: App, type: string, activeX: boolean, kind: ControlKind): ControlObject {
  const controls = objectsOf(app.sheet).filter(isControlObject)
  const names = new Set(controls.map(({ name }) => name?.toLowerCase()))
  const named = (n: number): string => (activeX ? `${kind.className}${n}` : `${kind.label} ${n}`)
  let n = 1 + controls.filter(({ control }) => control.type === type && !!control.activeX === activeX).length
  while (activeX && names.has(named(n).toLowerCase())) n++
  const name = named(n)
  const isNumber = kind.behaviour === 'spin' || kind.behaviour === 'scroll'
  const control: SheetControl = {
    type,
    ...(activeX && { activeX }),
    ...(WITH_CAPTION.has(type) && { caption: name }),
    ...(isNumber && { min: 0, max: 100, inc: 1, page: 10, value: 0 }),
  }
  const text = !activeX && control.caption ? { text: control.caption } : {}
  const anchor = { r: 0, c: 0, dx: 0, dy: 0 }
  return { kind: 'control', id: newId(), name, anchor, w: kind.w, h: kind.h, control, ...text }
}

function entry(app: App, type: string, { label, glyph }: ControlKind, activeX: boolean) {
  const picture = el('span', { class: 'controlGlyph', 'aria-hidden': 'true' }, glyph).outerHTML
  return {
    label: activeX ? `${label} (ActiveX)` : label,
    html: `${picture}${label}`,
    run: () => app.insertControlMode(type, activeX),
  }
}

const operations = {
  /** Has the next press on the sheet draw a control. */
  insertControlMode(this: App, type: string, activeX = false): void {
    const kind = (activeX ? ACTIVEX_CONTROLS : FORM_CONTROLS).get(type)
    if (!kind) return
    if (type === 'button' && !activeX) {
      void this.insertButtonMode()
      return
    }
    const { w, h, label } = kind
    const turnsOn = activeX && !this.designMode
    this.startDraw('rect', {
      w,
      h,
      label: `Insert ${label}`,
      tip: `Click on the sheet to place the ${label.toLowerCase()}, or drag to size it.`,
      make: size => {
        if (turnsOn) toast(DESIGNING, 7000)
        return { ...newControl(this, type, activeX, kind), ...size }
      },
    })
    if (turnsOn) {
      this.designMode = true
      this.ribbon.update()
    }
  },
  /** The kinds of controls, each with what inserts it. */
  controlsMenu(this: App): MenuItems {
    const all = (kinds: ReadonlyMap<string, ControlKind>, activeX: boolean) =>
      [...kinds].filter(([, { glyph }]) => glyph).map(([type, kind]) => entry(this, type, kind, activeX))
    return [
      { header: 'Form Controls' },
      ...all(FORM_CONTROLS, false),
      { header: 'ActiveX Controls' },
      ...all(ACTIVEX_CONTROLS, true),
    ]
  },
}
type Inserting = typeof operations
declare module '../../app.ts' {
  interface App extends Inserting {}
}

export function installControlInserting(app: typeof App): void {
  extend(app, operations)
}
