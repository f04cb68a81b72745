// The AutoCorrect dialog: what is mended while one types, and by what.
import { AUTOCORRECT, type CorrectionPair } from '../../../engine/review/autocorrect.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, chk, group, inp, rowList, side, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'

const CORRECTIONS = [
  ['twoCaps', 'Correct TWo INitial CApitals'],
  ['days', 'Capitalize names of days'],
  ['capsLock', 'Correct accidental use of cAPS LOCK key'],
  ['replaceText', 'Replace text as you type'],
] as const
const FORMATS = [
  ['links', 'Internet and network paths with hyperlinks'],
  ['tableGrow', 'Include new rows and columns in table'],
  ['tableFill', 'Fill formulas in tables to create calculated columns'],
] as const

/** The pairs as the dialog changes them. */
class Pairs {
  own: CorrectionPair[]
  removed: string[]

  constructor(own: readonly CorrectionPair[], removed: readonly string[]) {
    this.own = own.map(([from, to]) => [from, to])
    this.removed = [...removed]
  }
  /** All that are in use, sorted by what they replace. */
  get shown(): CorrectionPair[] {
    const hidden = new Set([...this.removed, ...this.own.map(([from]) => from)])
    const builtIn = AUTOCORRECT.filter(([from]) => !hidden.has(from)).map(([from, to]): CorrectionPair => [from, to])
    return [...builtIn, ...this.own].sort(([a], [b]) => a.localeCompare(b))
  }
  add(from: string, to: string): void {
    if (this.shown.some(pair => pair[0] === from && pair[1] === to)) return
    const known = this.own.find(([own]) => own === from)
    if (known) known[1] = to
    else this.own.push([from, to])
    this.removed = this.removed.filter(own => own !== from)
  }
  delete(from: string): void {
    this.own = this.own.filter(([own]) => own !== from)
    if (AUTOCORRECT.some(([own]) => own === from)) this.removed = [...new Set([...this.removed, from])]
  }
}

/** The list of pairs with boxes for another one; `add` takes over what stands in them. */
function pairsEditor(pairs: Pairs): { element: HTMLElement; add: () => void } {
  const from = inp('', { placeholder: 'Replace', 'aria-label': 'Replace' })
  const to = inp('', { placeholder: 'With', 'aria-label': 'With' })
  const rows = (): [string, HTMLElement][] =>
    pairs.shown.map(([own, by]) => [
      own,
      el('span', { class: 'correction' }, el('span', null, own), el('span', null, by)),
    ])
  const pick = (own: string): void => {
    from.value = own
    to.value = pairs.shown.find(([known]) => known === own)?.[1] ?? ''
  }
  const list = rowList<string>(rows(), undefined, pick, { class: 'corrections', 'aria-label': 'Replacements' })
  const add = (): void => {
    const own = from.value.trim()
    if (own === '' || to.value === '') return
    pairs.add(own, to.value)
    list.value = own
    list.show(rows())
    list.element.querySelector(':checked')?.scrollIntoView({ block: 'nearest' })
  }
  const remove = (): void => {
    if (list.value === undefined) return
    pairs.delete(list.value)
    list.value = undefined
    from.value = to.value = ''
    list.show(rows())
  }
  return { element: stack(side(from, to), list.element, side(button('Add', add), button('Delete', remove))), add }
}

const operations = {
  async autoCorrectDialog(this: App): Promise<void> {
    const options = this.autoCorrectOptions()
    const boxesOf = (switches: readonly (readonly [name: keyof typeof options, label: string])[]) =>
      switches.map(([name, label]) => [name, ...chk(label, options[name] !== false)] as const)
    const corrections = boxesOf(CORRECTIONS)
    const formats = boxesOf(FORMATS)
    const pairs = new Pairs(options.list ?? [], options.removed ?? [])
    const editor = pairsEditor(pairs)
    const body = stack(
      group('AutoCorrect', ...corrections.map(([, label]) => label), editor.element),
      group('AutoFormat As You Type', ...formats.map(([, label]) => label)),
    )
    if (!(await this.dialogs.form('AutoCorrect: English (United States)', body, { width: 460 }))) return
    // Also a pair that was typed and not added.
    editor.add()
    const switches = [...corrections, ...formats].map(([name, , box]) => [name, box.checked])
    this.options.autoCorrect = { ...Object.fromEntries(switches), list: pairs.own, removed: pairs.removed }
    await this.saveSettings()
  },
}
type AutoCorrectDialog = typeof operations
declare module '../../app.ts' {
  interface App extends AutoCorrectDialog {}
}

export function installAutoCorrectDialog(app: typeof App): void {
  extend(app, operations)
}
