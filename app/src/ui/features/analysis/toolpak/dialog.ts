// The dialogs of Data Analysis: the list of tools, and for each tool one that is built from the table of its fields.
// They leave the sheet in use, so that ranges can be selected there.
import { TOOLS, type Tool, ToolError } from '../../../../engine/analysis/toolpak/index.ts'
import { quoteSheet } from '../../../../engine/core/index.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import {
  chk,
  field,
  fields,
  group,
  inp,
  labelOf,
  listBox,
  radio,
  sel,
  sentence,
  side,
  stack,
} from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { type RefBoxes, refText } from '../reference-boxes.ts'
import { DISTRIBUTIONS, FORMS, HOW_TO_POINT, type Item, PARAMETERS } from './forms.ts'
import { FieldError, type ToolFields } from './readers.ts'
import { runTool } from './run.ts'

/** What a dialog remembers until the window closes: its fields, and the sheet that they are about. */
interface Memo {
  sheet: number
  fields: ToolFields
}

const state: { _lastTool: Tool | null; _toolMemo: Map<Tool, Memo> } = { _lastTool: null, _toolMemo: new Map() }

const ADDRESSES = /^\s*\$?[a-z]{0,3}\$?\d*(:\$?[a-z]{0,3}\$?\d*)?\s*$/i

/** Remembered texts as another sheet has to say them; ranges of a sheet that is gone are forgotten. */
function rangesSeenFrom(base: Sheet, { sheet: uid, fields: old }: Memo, keys: Iterable<string>): ToolFields {
  if (uid === base.uid) return old
  const sheet = base.wb.sheets.find(one => one.uid === uid)
  const seen = { ...old }
  for (const key of keys) {
    const text = old[key]
    if (typeof text !== 'string' || text.trim() === '') continue
    if (!sheet) seen[key] = ''
    else if (ADDRESSES.test(text)) seen[key] = `${quoteSheet(sheet.name)}!${text.trim()}`
  }
  return seen
}

let opened = 0

/** The fields of one open dialog. */
class Form {
  readonly #refs: RefBoxes
  readonly #memo: ToolFields
  readonly #boxes = new Map<string, HTMLInputElement | HTMLSelectElement>()
  /** Radio buttons by the key of their group. */
  readonly #choices = new Map<string, HTMLInputElement[]>()
  readonly #id = ++opened

  constructor(refs: RefBoxes, memo: ToolFields) {
    this.#refs = refs
    this.#memo = memo
  }

  #text(key: string, byDefault = ''): string {
    const remembered = this.#memo[key]
    return typeof remembered === 'string' ? remembered : byDefault
  }
  range(key: string): HTMLInputElement {
    const box = this.#refs.make(this.#text(key))
    this.#boxes.set(key, box)
    return box
  }
  /** A box for a number or a name. */
  box(key: string, byDefault = '', width?: number): HTMLInputElement {
    const style = width === undefined ? null : { flex: `0 0 ${width}px`, minWidth: '0' }
    const box = this.#refs.other(inp(this.#text(key, byDefault), { style }))
    this.#boxes.set(key, box)
    return box
  }
  check(key: string, label: string, byDefault = false): HTMLLabelElement {
    const remembered = this.#memo[key]
    const [element, box] = chk(label, typeof remembered === 'boolean' ? remembered : byDefault)
    this.#boxes.set(key, box)
    return element
  }
  /** One button of a group; the first one made is chosen unless another is remembered. */
  choice(key: string, value: string, label: string, byDefault: string): HTMLLabelElement {
    const [element, button] = radio(`${key}${this.#id}`, label, this.#text(key, byDefault) === value, value)
    const buttons = this.#choices.get(key) ?? []
    this.#choices.set(key, [...buttons, button])
    return element
  }
  choose(key: string, value: string): void {
    const button = this.#choices.get(key)?.find(one => one.value === value)
    if (button && !button.checked) button.click()
  }
  list(key: string, options: Parameters<typeof sel>[0], byDefault: string): HTMLSelectElement {
    const list = sel(options, this.#text(key, byDefault))
    this.#boxes.set(key, list)
    return list
  }
  forget(prefix: string): void {
    for (const key of this.#boxes.keys()) if (key.startsWith(prefix)) this.#boxes.delete(key)
  }
  focus(key: string): void {
    const box = this.#boxes.get(key)
    box?.focus()
    if (box instanceof HTMLInputElement) box.select()
  }

  read(): ToolFields {
    const read: { [key: string]: string | boolean } = {}
    const p: { [parameter: string]: string } = {}
    for (const [key, box] of this.#boxes) {
      if (key.startsWith('p.')) p[key.slice(2)] = box.value
      else read[key] = box.type === 'checkbox' && box instanceof HTMLInputElement ? box.checked : box.value
    }
    for (const [key, buttons] of this.#choices) {
      read[key] = (buttons.find(({ checked }) => checked) ?? buttons[0]!).value
    }
    return { ...read, p }
  }
}

const NUMBER_WIDTH = 80

/** Using a box chooses the button that it belongs to; Tab only passes through. */
function chooseWithBox(form: Form, key: string, value: string, box: HTMLElement): void {
  for (const use of ['pointerdown', 'input']) box.addEventListener(use, () => form.choose(key, value))
}

/** A row whose label is a button of a group, with the box that belongs to it. */
function choiceRow(form: Form, key: string, value: string, label: HTMLElement, box?: HTMLElement): HTMLElement {
  if (box) chooseWithBox(form, key, value, box)
  return el('div', { class: 'field' }, label, el('div', { class: 'control' }, box))
}

function groupBy(form: Form): HTMLElement[] {
  const columns = form.choice('by', 'cols', 'Columns', 'cols')
  const rows = form.choice('by', 'rows', 'Rows', 'cols')
  const labels = form.check('labels', '')
  const text = el('span')
  labels.append(text)
  const follow = (): void => {
    text.textContent = form.read().by === 'rows' ? 'Labels in first column' : 'Labels in first row'
  }
  for (const button of [columns, rows]) button.addEventListener('change', follow)
  follow()
  const buttons = el('div', { class: 'sentence', role: 'radiogroup', 'aria-label': 'Grouped By' }, columns, rows)
  return [
    el('div', { class: 'field' }, el('label', null, 'Grouped By:'), el('div', { class: 'control' }, buttons)),
    labels,
  ]
}

function distribution(form: Form): HTMLElement[] {
  const list = form.list('dist', DISTRIBUTIONS, 'uniform')
  const row = field('Distribution:', list)
  const parameters = (): HTMLElement[] => {
    const [dist] = DISTRIBUTIONS[list.selectedIndex] ?? DISTRIBUTIONS[0]!
    if (dist === 'discrete') return [field('Value and Probability Input Range:', form.range('p.range'))]
    return PARAMETERS[dist].map(([key, label, value]) => field(label, form.box(`p.${key}`, value, 70)))
  }
  let shown = parameters()
  list.addEventListener('change', () => {
    for (const old of shown) old.remove()
    form.forget('p.')
    shown = parameters()
    row.after(...shown)
  })
  return [row, ...shown]
}

function samplingMethod(form: Form): HTMLElement[] {
  const row = (value: string, label: string, key: string, what: string): HTMLElement => {
    const box = form.box(key, '', NUMBER_WIDTH)
    const button = form.choice('method', value, label, 'periodic')
    chooseWithBox(form, 'method', value, box)
    return el('div', { class: 'field' }, button, el('div', { class: 'control' }, labelOf(box, what), box))
  }
  return [row('periodic', 'Periodic', 'period', 'Period:'), row('random', 'Random', 'samples', 'Number of Samples:')]
}

/** The elements of a field. `selected` is what the Input Range begins with. */
function elementsOf(form: Form, item: Item, selected: string): HTMLElement[] {
  switch (item.kind) {
    case 'range': {
      const box = form.range(item.key)
      if (item.key === 'input' && !box.value) box.value = selected
      return [field(item.label, box)]
    }
    case 'number':
      return [field(item.label, form.box(item.key, item.value, NUMBER_WIDTH))]
    case 'check':
      return [form.check(item.key, item.label, item.on)]
    case 'option': {
      const box = form.box(item.number, item.value, 50)
      box.ariaLabel = item.label
      const tick = form.check(item.key, item.label)
      box.addEventListener('input', () => {
        const [checkBox] = tick.getElementsByTagName('input')
        if (checkBox && !checkBox.checked) checkBox.checked = true
      })
      return [sentence(tick, box, item.unit ?? '')]
    }
    case 'line':
      return [side(...item.items.flatMap(one => elementsOf(form, one, selected)))]
    case 'groupBy':
      return groupBy(form)
    case 'distribution':
      return distribution(form)
    case 'sampling':
      return samplingMethod(form)
  }
}

function outputRows(form: Form, isBesideData: boolean): HTMLElement[] {
  const range = form.range('outRange')
  if (isBesideData) return [field('Output Range:', range)]
  const button = (value: string, label: string): HTMLElement => form.choice('outMode', value, label, 'sheet')
  const name = form.box('plyName')
  name.value = ''
  range.ariaLabel = 'Output Range'
  name.ariaLabel = 'Name of the new worksheet'
  return [
    choiceRow(form, 'outMode', 'range', button('range', 'Output Range:'), range),
    choiceRow(form, 'outMode', 'sheet', button('sheet', 'New Worksheet Ply:'), name),
    button('book', 'New Workbook'),
  ]
}

/** The selected cells as the Input Range shows them: nothing for a single one. */
function selectedText(app: App): string {
  const last = app.sel.ranges.at(-1)!
  if (last.r1 === last.r2 && last.c1 === last.c2) return ''
  return refText(app.sheet, app.clipRange(last), app.sheet)
}

const operations = {
  ...state,

  /** Offers the statistical tools, and opens the dialog of the chosen one. */
  async dataAnalysisDialog(this: App): Promise<void> {
    if (this.editor.active && !this.editor.commit()) return
    const list = listBox(TOOLS, this._lastTool ?? TOOLS[0], 12, { autofocus: true })
    const body = stack(labelOf(list, 'Analysis Tools'), list)
    const buttons = [{ label: 'OK', primary: true, value: true }, { label: 'Cancel' }]
    const dialog = this.dialogs.modal<boolean>('Data Analysis', body, buttons, { width: 380 })
    list.addEventListener('dblclick', () => dialog.close(true))
    if ((await dialog.promise) !== true) return
    this._lastTool = TOOLS[list.selectedIndex] ?? TOOLS[0]
    await this.toolDialog(this._lastTool)
  },

  /** Opens the dialog of a tool. */
  async toolDialog(this: App, tool: Tool): Promise<void> {
    const base = this.sheet
    const refs = this.refBoxes(base)
    const memo = this._toolMemo.get(tool)
    const { input, method, output = [], sections = [], isBesideData = false } = FORMS[tool]
    const keys = ['outRange', ...input.flatMap(item => (item.kind === 'range' ? [item.key] : []))]
    const form = new Form(refs, memo ? rangesSeenFrom(base, memo, keys) : {})
    const selected = selectedText(this)
    const rows = (items: readonly Item[]): HTMLElement[] => items.flatMap(item => elementsOf(form, item, selected))
    const body = stack(
      group('Input', fields(...rows(input))),
      ...(method ? [group(method[0], fields(...rows(method[1])))] : []),
      group('Output options', fields(...outputRows(form, isBesideData), ...rows(output))),
      ...sections.map(([caption, items]) => group(caption, fields(...rows(items)))),
    )

    /** Closing a message leaves the focus on the sheet; this brings it back to where it was in the dialog. */
    const focusKeeper = (): (() => void) => {
      const focused = document.activeElement
      return () => {
        if (focused instanceof HTMLElement && focused.isConnected) focused.focus()
      }
    }
    const run = async (): Promise<boolean> => {
      const goBack = focusKeeper()
      try {
        const read = form.read()
        const isPlaced = await refs.hold(() =>
          runTool(this, tool, isBesideData ? { ...read, outMode: 'range' } : read, base),
        )
        if (!isPlaced) goBack()
        return isPlaced
      } catch (failure) {
        if (!(failure instanceof ToolError)) {
          this.dialogs.alertFailure(failure)
          return false
        }
        await this.dialogs.alert(failure.message, tool)
        if (failure instanceof FieldError) form.focus(failure.key)
        else goBack()
        return false
      }
    }
    const help = async (): Promise<false> => {
      const goBack = focusKeeper()
      await this.toolHelp(tool)
      goBack()
      return false
    }
    const buttons = [{ label: 'OK', primary: true, run }, { label: 'Cancel' }, { label: 'Help', run: help }]
    const onClose = (): void => {
      refs.release()
      this._toolMemo.set(tool, { sheet: base.uid, fields: form.read() })
    }
    this.dialogs.modal(tool, body, buttons, { width: 520, nomask: true, onClose })
  },

  /** Says what a tool is for. */
  async toolHelp(this: App, tool: Tool): Promise<void> {
    await this.dialogs.alert(`${FORMS[tool].help}\n\n${HOW_TO_POINT}`, tool)
  },
}
type DataAnalysis = typeof operations
declare module '../../../app.ts' {
  interface App extends DataAnalysis {}
}

export function installToolDialogs(app: typeof App): void {
  extend(app, operations)
}
