// The formula bar: the Name Box, which shows and takes addresses and names, and the text of the active cell.
import { addr } from '../../engine/core/index.ts'
import { sameRect } from '../../engine/core/rects.ts'
import { hidesFormula } from '../../engine/edit/locked.ts'
import { moveNameAst } from '../../engine/parser/index.ts'
import { nameSeenFrom, shownNames } from '../../engine/workbook/names.ts'
import type { App } from '../app.ts'
import { setDirection } from '../sheet/editor/cell-box.ts'
import { icon } from '../widgets/icons/index.ts'
import { $, byId, type MenuItem, showMenuBelow } from '../widgets/index.ts'
import { dialog, perform } from '../window/calls.ts'

// ---- Name Box ----

/** The defined name that stands for exactly the current range. */
function nameOfRange(app: App): string | undefined {
  const { wb, sheet, range, sel } = app
  for (const defined of shownNames(wb)) {
    const ast = moveNameAst(defined.ast, sel.active.r, sel.active.c)
    if (ast.t !== 'ref' || ast.deleted || (ast.sheet !== undefined && wb.getSheet(ast.sheet) !== sheet)) continue
    if (sameRect(app.normRange(ast), range)) return defined.name
  }
  return undefined
}

function nameBoxText(app: App): string {
  if (app.hasSelectedDrawing()) return app.selectionName()
  const { r1, c1, r2, c2 } = app.range
  if (app.grid.drag && (r1 !== r2 || c1 !== c2)) return `${r2 - r1 + 1}R x ${c2 - c1 + 1}C`
  const { r, c } = app.sel.active
  return nameOfRange(app) ?? (app.r1c1() ? `R${r + 1}C${c + 1}` : addr(r, c))
}

function namesMenu(app: App): MenuItem[] {
  const names = shownNames(app.wb).filter(({ ast }) => !(ast.t === 'fn' && ast.name.toUpperCase() === 'LAMBDA'))
  if (names.length === 0) return [{ label: '(No names defined)', disabled: true }]
  return names.map(defined => {
    const label = nameSeenFrom(app.sheet, defined)
    return { label, run: () => app.goToReference(label) }
  })
}

function buildNameBox(app: App): void {
  const input = byId<HTMLInputElement>('nameBoxInput')
  const drop = byId('nameBoxDrop')
  input.addEventListener('focus', () => input.select())
  // The first press would put the caret into the selected text.
  input.addEventListener('mousedown', event => {
    if (document.activeElement === input) return
    event.preventDefault()
    input.focus()
  })
  input.addEventListener('keydown', event => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    const { value } = input
    app.grid.canvas.focus()
    const isDrawing = app.hasSelectedDrawing() && value === app.selectionName()
    if (event.key === 'Enter' && !isDrawing) app.goToReference(value)
  })
  // An address that was typed and left is forgotten.
  input.addEventListener('blur', () => showAddress(app))
  drop.innerHTML = icon('chevDown', 'dd')
  drop.addEventListener('click', () => {
    const box = byId('nameBox')
    showMenuBelow(namesMenu(app), box, { minWidth: box.offsetWidth })
  })
}

/** Shows where the selection is, or which chart or object it is, unless an address is being typed. */
export function showAddress(app: App): void {
  const input = byId<HTMLInputElement>('nameBoxInput')
  if (document.activeElement === input) return
  const text = nameBoxText(app)
  if (input.value !== text) input.value = text
}

// ---- text ----

/** What the bar shows of what is selected, and whether it belongs to another cell's formula. */
function shownText(app: App): { text: string; spilled: boolean } {
  if (app.hasSelectedDrawing()) return { text: app.drawingText()?.text ?? '', spilled: false }
  const { sheet, editor } = app
  const { r, c } = app.sel.active
  const cell = sheet.getCell(r, c)
  const owner = cell?.hasInput ? null : sheet.spillOwnerAt(r, c)
  const source = owner ?? cell
  if (source?.isFormula && hidesFormula(sheet, source.r, source.c)) return { text: '', spilled: false }
  return owner ? { text: owner.input ?? '', spilled: true } : { text: editor.editText(r, c), spilled: false }
}

/** Characters that the bar shows before anybody edits them: the browser lays out all that a box holds. */
const MOST_SHOWN = 100_000

/** Shows the text of the active cell, or that of the selected drawing, unless it is being edited. */
export function showSelectedText(app: App): void {
  if (app.editor.active) return
  const { fx } = app.editor
  const { text: whole, spilled } = shownText(app)
  const text = whole.length > MOST_SHOWN ? `${whole.slice(0, MOST_SHOWN)}…` : whole
  if (fx.value !== text) fx.value = text
  setDirection(fx)
  fx.classList.toggle('muted', spilled)
}

export function buildFormulaBar(app: App): void {
  buildNameBox(app)
  const buttons = [
    ['fxCancel', 'close', () => app.editor.cancel()],
    ['fxEnter', 'check', () => void app.editor.commit()],
  ] as const
  for (const [id, name, run] of buttons) {
    const button = byId(id)
    button.innerHTML = icon(name)
    button.addEventListener('click', run)
  }
  const insertFunction = byId<HTMLButtonElement>('fxFunction')
  insertFunction.innerHTML = icon('fx')
  insertFunction.addEventListener('click', () => perform(app, dialog('insertFunction')))

  const expand = byId('fxExpand')
  expand.innerHTML = icon('chevDown', 'dd')
  expand.addEventListener('click', () => app.toggleFormulaBar())
}

/** Changes between one line and the expanded height. */
export function toggleExpanded(app: App): void {
  const expanded = byId('formulaBar').classList.toggle('expanded')
  byId('fxExpand').setAttribute('aria-expanded', String(expanded))
  $('#fxInput')?.scrollTo(0, 0)
  app.grid.invalidate()
}
