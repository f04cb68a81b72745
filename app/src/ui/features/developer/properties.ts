// Properties of the selected drawing object, or else of the active sheet, as developers know them.
import { parseArea } from '../../../engine/core/index.ts'
import { placementOf } from '../../../engine/drawing/follow-cells.ts'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import { renameDocument } from '../../../engine/workbook/macro-project.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { isLastVisible, LAST_VISIBLE } from '../../../engine/workbook/sheets.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { PLACEMENTS } from '../../sheet/anchors.ts'
import {
  chk,
  chosenIn,
  colorField,
  complain,
  field,
  fields,
  inp,
  num,
  remark,
  sel,
  textIn,
} from '../../widgets/dialogs.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { kindOf } from '../drawing/kinds.ts'

const LABEL = 'Properties'
const WIDTH = 420

// ---- objects ----

const NO_MACRO = '(none)'
const SMALLEST = 4

/** The typed size, or the present one for what is none. */
function sizeIn(box: HTMLInputElement, now: number): number {
  const size = Number(box.value)
  // What wasn't typed keeps its exact pixels.
  if (!size || size === Math.round(now)) return now
  return Math.max(SMALLEST, size)
}

/** Sets a member, or takes it away where it says nothing. */
function setOrDrop<K extends 'alt' | 'macro' | 'locked' | 'print'>(
  o: DrawingObject,
  name: K,
  value: DrawingObject[K] | undefined,
): void {
  if (value === undefined) Reflect.deleteProperty(o, name)
  else o[name] = value
}

async function objectProperties(app: App, o: DrawingObject): Promise<void> {
  if (app.drawingsLocked([o])) return
  if (app.wb.vba && app.macrosEnabled) await app.connectMacros()
  const names = app.macroNames()
  // A macro of another workbook, or one that may not run now, stays assigned.
  if (o.macro && !names.includes(o.macro)) names.unshift(o.macro)
  const isButton = o.kind === 'shape' && o.button === true
  const alternative = o.alt ?? o.tip ?? ''

  const name = inp(o.name)
  const text = o.kind === 'shape' ? inp(o.text) : null
  const macro = sel([['', NO_MACRO], ...names.map(own => [own, own] as const)], o.macro ?? '')
  const alt = inp(alternative)
  const width = num(Math.round(o.w), { min: 0, 'aria-label': 'Width' })
  const height = num(Math.round(o.h), { min: 0, 'aria-label': 'Height' })
  const placement = sel(PLACEMENTS, placementOf(o))
  const [lockedLine, locked] = chk('Locked (when the sheet is protected)', o.locked !== false)
  const [printLine, print] = chk('Print object', o.print !== false)
  const body = fields(
    field('(Name)', name),
    text && field(isButton ? 'Caption' : 'Text', text),
    field('OnAction (macro)', macro),
    field('Alternative text', alt),
    field('Width, Height (px)', width, height),
    field('Placement', placement),
    lockedLine,
    printLine,
  )
  const title = `Properties: ${o.name || (isButton ? 'Button' : o.kind)}`
  if (!(await app.dialogs.form(title, body, { width: WIDTH }))) return
  app.objAct(LABEL, own => {
    if (own.id !== o.id) return
    own.name = name.value.trim() || own.name || ''
    if (own.kind === 'shape' && text && textIn(text) !== (own.text ?? '')) {
      // What is typed takes the place of a cell's text.
      delete own.textCell
      delete own.textPlace
      own.text = textIn(text)
    }
    setOrDrop(own, 'macro', macro.value || undefined)
    if (textIn(alt) !== alternative) setOrDrop(own, 'alt', textIn(alt) || undefined)
    setOrDrop(own, 'locked', locked.checked ? undefined : false)
    setOrDrop(own, 'print', print.checked ? undefined : false)
    const chosen = chosenIn(placement, PLACEMENTS)
    if (chosen !== placementOf(own)) own.placement = chosen
    own.w = sizeIn(width, own.w)
    own.h = sizeIn(height, own.h)
  })
}

// ---- sheets ----

const STATES = [
  ['visible', '-1 - xlSheetVisible'],
  ['hidden', '0 - xlSheetHidden'],
  ['veryHidden', '2 - xlSheetVeryHidden'],
] as const
type State = (typeof STATES)[number][0]
const stateOf = ({ hidden, veryHidden }: Sheet): State => (veryHidden ? 'veryHidden' : hidden ? 'hidden' : 'visible')

const BAD_CODE_NAME = 'A code name starts with a letter and has only letters, numbers and underscores.'
const CODE_NAME_TAKEN = 'Another sheet or module already has that code name.'
const BAD_AREA = 'ScrollArea is a range like A1:H40, or empty.'
const ABOUT =
  'ScrollArea (like A1:H40) keeps the selection inside that range. Very hidden sheets only come back through these properties or a macro.'
/** Pixels of a character, as widths of columns are counted here. */
const CHARACTER = 7
const USUAL_WIDTH = 8.43

/** The area in its stored form: upper case, no dollar signs; null for what is no range. */
function areaIn(typed: string): string | null {
  const text = typed.trim().toUpperCase().replaceAll('$', '')
  return text === '' || parseArea(text) ? text.replace(/\s/g, '') : null
}

/** Whether a module of the macros, or another sheet, goes by a name. */
function isCodeNameTaken({ wb }: App, sheet: Sheet, name: string): boolean {
  const low = name.toLowerCase()
  const own = sheet.codeName?.toLowerCase()
  const others = [wb.codeName, ...wb.sheets.filter(other => other !== sheet).map(({ codeName }) => codeName)]
  const modules = (wb.vba?.modules ?? []).map(module => module.name).filter(module => module.toLowerCase() !== own)
  return [...others, ...modules].some(other => other?.toLowerCase() === low)
}

async function sheetProperties(app: App): Promise<void> {
  const { sheet, wb } = app
  const codeName = inp(sheet.codeName)
  const name = inp(sheet.name)
  const visible = sel(STATES, stateOf(sheet))
  const area = inp(sheet.scrollArea)
  const width = num((sheet.defaultColW / CHARACTER).toFixed(2), { step: 0.01, min: 0 })
  const color = colorField(sheet.tabColor, 'No color')
  const newName = (): string => name.value.trim() || sheet.name

  const check = (): boolean => {
    const typed = codeName.value.trim()
    if (typed && !/^\p{L}[\p{L}\p{N}_]*$/u.test(typed)) return complain(codeName, BAD_CODE_NAME)
    if (typed && isCodeNameTaken(app, sheet, typed)) return complain(codeName, CODE_NAME_TAKEN)
    if (areaIn(area.value) === null) return complain(area, BAD_AREA)
    const state = chosenIn(visible, STATES)
    if (state !== 'visible' && isLastVisible(sheet)) return complain(visible, LAST_VISIBLE)
    const isOther =
      newName() !== sheet.name ||
      state !== stateOf(sheet) ||
      color.value?.toLowerCase() !== sheet.tabColor?.toLowerCase()
    return !(isOther && app.structureLocked())
  }
  const body = fields(
    field('(Name)', codeName),
    field('Name', name),
    field('Visible', visible),
    field('ScrollArea', area),
    field('StandardWidth', width),
    field('Tab color', color.element),
    remark(ABOUT),
  )
  const title = `Properties: ${sheet.codeName || sheet.name} (Worksheet)`
  if (!(await app.dialogs.form(title, body, { check, width: WIDTH }))) return
  const isDone = app.act(LABEL, WORKBOOK, () => {
    if (newName() !== sheet.name) wb.renameSheet(sheet, newName())
    const typed = codeName.value.trim()
    if (typed && typed !== sheet.codeName) {
      if (sheet.codeName) renameDocument(wb, sheet.codeName, typed)
      sheet.codeName = typed
    }
    const state = chosenIn(visible, STATES)
    sheet.hidden = state !== 'visible'
    sheet.veryHidden = state === 'veryHidden'
    sheet.scrollArea = areaIn(area.value) || undefined
    sheet.defaultColW = Math.max(1, Math.round((Number(width.value) || USUAL_WIDTH) * CHARACTER))
    sheet.tabColor = color.value
  })
  if (!isDone) return
  const first = wb.sheets.find(other => !other.hidden)
  if (sheet.hidden && first) app.activateSheet(first)
  app.grid.invalidate()
  app.refreshUI()
}

const operations = {
  /** Properties of the selected object, else of the active sheet. */
  async devPropsDialog(this: App): Promise<void> {
    if (this.editor.active && !this.editor.commit()) return
    const [object, other] = this.selectedObjs()
    if (!object || other) await sheetProperties(this)
    else if (object.kind === 'control' && kindOf(object).format) kindOf(object).format?.(this, object)
    else await objectProperties(this, object)
  },

  /** The names of the workbook's macros that an object can run; none while they may not run. */
  macroNames(this: App): string[] {
    if (!this.wb.vba || !this.macrosEnabled) return []
    return (this.vbaProgram()?.modules ?? []).flatMap(({ name: module, kind, code }) =>
      code.ast.procs
        .filter(({ kind, priv, params }) => kind === 'sub' && !priv && params.length === 0)
        .map(({ name }) => (kind === 'std' ? name : `${module}.${name}`)),
    )
  },
}
type Properties = typeof operations
declare module '../../app.ts' {
  interface App extends Properties {}
}

export function installProperties(app: typeof App): void {
  extend(app, operations)
}
