// Buttons and other drawings that run macros: drawing a button, giving a drawing its macro, and the click.

import { isSameName } from '../../../engine/core/index.ts'
import type { DrawingObject, GroupObject } from '../../../engine/drawing/records.ts'
import { shapeRecord } from '../../../engine/edit/objects/adding.ts'
import { hasProc, isIdent } from '../../../engine/macros/code/index.ts'
import { buttonLook } from '../../../engine/macros/objects/drawings/shapes.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { besideCells } from '../../window/undo/index.ts'

const WIDTH = 96
const HEIGHT = 28
/** Milliseconds from a new button to the question what it runs. */
const ASK_AFTER = 30

/** Workbooks whose buttons may run the user's own macros. */
const mayRunOwn = new WeakSet<Workbook>()

type Pressed = Pick<DrawingObject, 'macro' | 'name'>
const macroOf = ({ macro = '' }: Pressed): string => macro

/** Takes the macro from the members of a group when all run the same one: that was the group's, as files keep it. */
function forgetShared(group: GroupObject): void {
  const members = group.children.flatMap(function inside(own): DrawingObject[] {
    return own.kind === 'group' ? own.children.flatMap(inside) : own.link ? [] : [own]
  })
  if (members.every(({ macro }) => macro === members[0]?.macro)) for (const own of members) delete own.macro
}

const operations = {
  /** Has the next press on the sheet draw a button. */
  async insertButtonMode(this: App): Promise<void> {
    this.startDraw('roundRect', {
      w: WIDTH,
      h: HEIGHT,
      label: 'Insert Button',
      tip: 'Click or drag on the sheet to draw the button.',
      make: ({ w, h }) => shapeRecord({ ...buttonLook(this.sheet), w, h }),
    })
  },
  /** Gives a drawing the macro that a click on it runs; none with an empty name. */
  setObjMacro(this: App, o: DrawingObject, name = ''): void {
    const { sheet } = this
    if (this.drawingsLocked([o])) return
    mayRunOwn.add(this.wb)
    this.act('Assign Macro', besideCells(sheet), () => {
      const living = this.findObj(o.id, sheet) ?? o
      if (living.kind === 'group') forgetShared(living)
      if (name) living.macro = name
      else delete living.macro
    })
  },
  /** Asks which macro a drawing runs; a name that no macro has makes a new one. */
  async assignMacroDialog(this: App, o: DrawingObject, { fresh = false }: { fresh?: boolean } = {}): Promise<void> {
    const current = fresh ? `${(o.name || 'Button1').replace(/\s+/g, '')}_Click` : macroOf(o)
    const name = await this.macrosDialog({ pick: true, title: 'Assign Macro', current })
    if (name === null) return
    const isThere = this.macroList().some(({ label }) => isSameName(label, name))
    const isTaken = !isThere && this.vbaModules().some(({ kind, code }) => kind === 'std' && hasProc(code, name))
    if (isTaken || (!isThere && !isIdent(name))) {
      await this.dialogs.alert(isTaken ? `A macro named "${name}" already exists.` : "That isn't a valid macro name.")
      return
    }
    if (!isThere && this.refusesCode(false)) return
    this.setObjMacro(o, name)
    if (fresh) this.selectObjs([])
    if (!isThere) this.createMacro(name, false)
  },
  /** Runs the macro of a drawing that was clicked. */
  async runObjectMacro(this: App, o: Pressed): Promise<void> {
    const { wb } = this
    const name = macroOf(o)
    // A workbook that someone else made can only guess what the user's own macros do.
    if (/^personal!/i.test(name) && !mayRunOwn.has(wb)) {
      const question = `This button runs "${name}", one of your own macros. Do you want to run it?`
      if (!(await this.dialogs.confirm(question, 'Quintabel', 'Run'))) return
      mayRunOwn.add(wb)
    }
    await this.runMacro(name, { caller: o.name ?? null })
  },
}
type MacroButtons = typeof operations
declare module '../../app.ts' {
  interface App extends MacroButtons {}
}

export function installMacroButtons(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'addObject',
    previous =>
      function (o, label) {
        const added = previous.call(this, o, label)
        if (added.kind === 'shape' && added.button && !added.macro) {
          setTimeout(() => void this.assignMacroDialog(added, { fresh: true }), ASK_AFTER)
        }
        return added
      },
  )
}
