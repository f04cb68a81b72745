// The tabs under the grid, one for every visible sheet, and the way from one sheet to another. Tabs are
// kept from one refresh to the next, so that a double-click or a drag finds the tab that it began on.
import { messageOf } from '../../../engine/core/texts.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { icon } from '../../widgets/icons/index.ts'
import { $, $$, byId, el } from '../../widgets/index.ts'
import { scrollWithWheel } from '../../widgets/long-bar.ts'
import { marked, setMark } from '../../widgets/marks.ts'
import { giveUpTyped, openText, storeTyped } from '../../window/open-texts.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { installSheetCommands, visibleSheets } from './commands.ts'

/** Kind of data that a dragged tab carries: its sheet's number. */
const DRAG_TYPE = 'text/sheet'

const tabOf = (target: EventTarget | null): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>(marked('sheet')) : null

/** The sheet under the mouse. Undo replaces sheets, so it is looked up at every event. */
function sheetOf(app: App, target: EventTarget | null): Sheet | null {
  const tab = tabOf(target)
  return tab && app.wb.sheetByUid(Number(tab.dataset.uid))
}

// ---- drawing ----

/** What the strip shows, to leave it alone while nothing changes. */
let drawn = ''

function drawTab(tab: HTMLElement, sheet: Sheet, isActive: boolean, isGrouped: boolean): void {
  const { name, tabColor } = sheet
  // A name that is being typed stays in its box.
  if (tab.textContent !== name && tab.childElementCount === 0) tab.textContent = name
  tab.title = name
  tab.draggable = true
  tab.tabIndex = isActive ? 0 : -1
  tab.ariaSelected = String(isActive)
  tab.classList.toggle('grouped', isGrouped && !isActive)
  tab.classList.toggle('withColor', tabColor !== null)
  tab.style.setProperty('--tab-color', tabColor)
  setMark(tab, 'sheet', name)
}

function drawTabs(app: App): void {
  const group = new Set(app.groupSheets()?.map(({ uid }) => uid))
  const sheets = visibleSheets(app)
  const look = JSON.stringify([
    app.sheet.uid,
    sheets.map(({ uid, name, tabColor }) => [uid, name, tabColor, group.has(uid)]),
  ])
  if (look === drawn) return
  drawn = look

  const strip = byId('sheetTabs')
  const kept = new Map($$(marked('sheet'), strip).map(tab => [tab.dataset.uid, tab]))
  const tabs = sheets.map(sheet => {
    const uid = String(sheet.uid)
    const tab = kept.get(uid) ?? el('div', { class: 'sheetTab', role: 'tab', 'data-uid': uid })
    drawTab(tab, sheet, sheet === app.sheet, group.has(sheet.uid))
    return tab
  })
  if (tabs.length !== strip.childElementCount || tabs.some((tab, i) => strip.children[i] !== tab)) {
    strip.replaceChildren(...tabs)
  }
  $('[aria-selected=true]', strip)?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
}

// ---- mouse and keyboard ----

function onPress(app: App, event: MouseEvent): void {
  const sheet = sheetOf(app, event.target)
  if (event.button !== 0 || !sheet || event.target instanceof HTMLInputElement) return
  const { editor } = app
  // The edited text keeps the focus.
  if (editor.active) event.preventDefault()
  else if ((event.ctrlKey || event.shiftKey || event.metaKey) && app.groupClick(sheet, event)) return
  // Who clicks the sheet that shows means it: a recording names it.
  if (editor.active && sheet === app.sheet) return
  if (editor.active && editor.canPoint()) app.activateSheet(sheet, true)
  else if (!editor.active || editor.commit()) app.activateSheet(sheet)
}

const KEYS = new Map<string, (app: App) => void>([
  ['ArrowRight', app => app.cycleSheet(1)],
  ['ArrowLeft', app => app.cycleSheet(-1)],
  ['Enter', app => app.grid.canvas.focus()],
  ['Escape', app => app.grid.canvas.focus()],
])

function onKey(app: App, event: KeyboardEvent): void {
  const act = KEYS.get(event.key)
  if (!act || event.target instanceof HTMLInputElement) return
  event.preventDefault()
  act(app)
  if (event.key.startsWith('Arrow')) $('#sheetTabs [aria-selected=true]')?.focus()
}

function listen(app: App, strip: HTMLElement): void {
  strip.addEventListener('mousedown', event => onPress(app, event))
  strip.addEventListener('click', event => {
    if (!(event.target instanceof HTMLInputElement)) app.grid.canvas.focus()
  })
  strip.addEventListener('dblclick', event => {
    const sheet = sheetOf(app, event.target)
    const tab = tabOf(event.target)
    if (sheet && tab && !(event.target instanceof HTMLInputElement)) app.renameSheetInline(sheet, tab)
  })
  strip.addEventListener('contextmenu', event => {
    const sheet = sheetOf(app, event.target)
    event.preventDefault()
    if (!sheet) return
    const group = app.groupSheets()
    app.activateSheet(sheet)
    // The commands of the menu are meant for all sheets that are grouped with this one.
    if (group?.includes(sheet)) app.setGroup(group.map(({ uid }) => uid))
    app.grid.canvas.focus()
    app.showSheetMenu(app.sheet, event.clientX, event.clientY)
  })
  strip.addEventListener('keydown', event => onKey(app, event))
  scrollWithWheel(strip)
}

/**
 * Dragging a tab onto another one moves its sheet there, or with Ctrl a copy of it. Beside the last tab it comes to the
 * end.
 */
function listenToDrags(app: App, strip: HTMLElement, bar: HTMLElement): void {
  let carried: HTMLElement | null = null
  const unmark = (): void => {
    for (const tab of $$('.dropBefore, .dropAfter', strip)) tab.classList.remove('dropBefore', 'dropAfter')
  }
  const isBeside = ({ clientX }: DragEvent): boolean => clientX > strip.getBoundingClientRect().right
  strip.addEventListener('dragstart', event => {
    carried = tabOf(event.target)
    event.dataTransfer?.setData(DRAG_TYPE, carried?.dataset.uid ?? '')
  })
  bar.addEventListener('dragover', event => {
    const atEnd = isBeside(event)
    const tab = atEnd ? $$('.sheetTab', strip).at(-1) : tabOf(event.target)
    if (!tab || !event.dataTransfer?.types.includes(DRAG_TYPE)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = event.ctrlKey ? 'copy' : 'move'
    unmark()
    if (tab === carried && !(atEnd && event.ctrlKey)) return
    // A sheet that moves to the right comes to stand behind the one it is dropped on.
    const tabs = [...strip.children]
    const comesAfter = !event.ctrlKey && carried !== null && tabs.indexOf(carried) < tabs.indexOf(tab)
    tab.classList.add(comesAfter || atEnd ? 'dropAfter' : 'dropBefore')
  })
  bar.addEventListener('dragleave', unmark)
  strip.addEventListener('dragend', () => {
    carried = null
    unmark()
    app.grid.canvas.focus()
  })
  bar.addEventListener('drop', event => {
    const { sheets } = app.wb
    const atEnd = isBeside(event)
    const target = atEnd ? sheets.at(-1) : sheetOf(app, event.target)
    const dragged = app.wb.sheetByUid(Number(event.dataTransfer?.getData(DRAG_TYPE) || Number.NaN))
    event.preventDefault()
    unmark()
    if (!target || !dragged) return
    const index = atEnd && event.ctrlKey ? sheets.length : sheets.indexOf(target)
    if (sheets[index] === dragged) return
    if (event.ctrlKey) app.duplicateSheet(dragged, index)
    else app.moveSheet(dragged, index)
  })
}

// ---- renaming ----

/** Gives a sheet a name that was typed; false when it can't be one, which the user is told if they asked. */
function rename(app: App, uid: number, text: string, isAside = false): boolean {
  // A name that was copied from several cells has tabs.
  const name = text.trim().replace(/\p{Cc}+/gu, ' ')
  const sheet = app.wb.sheetByUid(uid)
  if (!sheet || name === '' || name === sheet.name) return true
  try {
    app.undo.run('Rename Sheet', WORKBOOK, () => app.wb.renameSheet(sheet, name))
    app.sheet = app.wb.sheetByUid(app.sheet.uid) ?? app.sheet
    return true
  } catch (refusal) {
    if (!isAside) void app.dialogs.alert(messageOf(refusal))
    return false
  }
}

const operations = {
  /** Wires the buttons beside the tabs, and the tabs; once per window. */
  buildSheetBar(this: App): void {
    const buttons = [
      ['sheetPrev', 'chevLeft', () => this.cycleSheet(-1)],
      ['sheetNext', 'chevRight', () => this.cycleSheet(1)],
      ['sheetNew', 'plus', () => this.insertSheet()],
    ] as const
    for (const [id, name, run] of buttons) {
      const button = byId(id)
      button.innerHTML = icon(name)
      button.addEventListener('click', run)
    }
    const strip = byId('sheetTabs')
    listen(this, strip)
    listenToDrags(this, strip, byId('sheetBar'))
  },
  /** Brings the tabs in line with the sheets. */
  renderSheetTabs(this: App): void {
    drawTabs(this)
  },
  /** Turns a tab into a text box that renames its sheet. */
  renameSheetInline(this: App, sheet: Sheet, tab: HTMLElement): void {
    if (this.structureLocked()) return
    const { uid, name } = sheet
    const box = el('input', { type: 'text', 'aria-label': 'Sheet name', spellcheck: 'false' })
    box.value = name
    let finished = false
    const finish = (confirmed: boolean): boolean => {
      if (finished) return true
      finished = true
      drawn = ''
      box.remove()
      const isNamed = !confirmed || storeTyped(this, box, () => rename(this, uid, box.value))
      if (!confirmed) giveUpTyped(this, box, () => rename(this, uid, name))
      this.refreshUI()
      if (!this.dialogs.anyOpen) this.grid.canvas.focus()
      return isNamed
    }
    box.addEventListener('blur', () => finish(true))
    box.addEventListener('keydown', event => {
      event.stopPropagation()
      if (event.isComposing) return
      if (event.key === 'Enter') finish(true)
      else if (event.key === 'Escape') finish(false)
    })
    tab.draggable = false
    tab.replaceChildren(box)
    openText(this, box, isAside => (isAside ? rename(this, uid, box.value, isAside) : finish(true)))
    box.focus()
    box.select()
  },
  /** Makes a sheet the active one; an open cell edit is committed first unless it goes on. */
  activateSheet(this: App, sheet: Sheet, keepEditing = false): void {
    if (!keepEditing && this.editor.active && !this.editor.commit()) return
    if (sheet !== this.sheet && !this.capturing && !keepEditing) {
      this.endObjText()
      this.selectDrawings([])
      this.objMode = null
    }
    // A quick click on its cells comes before they are painted.
    if (sheet !== this.sheet) this.grid.layout = null
    this.sheet = sheet
    this.wb.activeIndex = this.wb.sheets.indexOf(sheet)
    this.grid.invalidate()
    this.refreshUI()
  },
  /** Undo can hide the active sheet: the first visible one takes its place. */
  leaveHiddenSheet(this: App): void {
    const next = this.sheet.hidden && visibleSheets(this)[0]
    if (!next) return
    this.sheet = next
    this.wb.activeIndex = this.wb.sheets.indexOf(next)
  },
  /** Goes to the next (1) or previous (-1) visible sheet; after the last comes the first. */
  cycleSheet(this: App, step: 1 | -1, keepEditing = false): void {
    const sheets = visibleSheets(this)
    const next = sheets.at((sheets.indexOf(this.sheet) + step) % sheets.length)
    if (next) this.activateSheet(next, keepEditing)
  },
}
type SheetTabs = typeof operations
declare module '../../app.ts' {
  interface App extends SheetTabs {}
}

export function installSheetTabs(app: typeof App): void {
  extend(app, operations)
  installSheetCommands(app)
}
