// Symbol: characters that no key has.
import { extend } from '../../compose.ts'
import { Dialogs, rowList, sel, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'

const SETS: { readonly [name: string]: string } = {
  Common: '©®™§¶†‡•…–—«»“”‘’¡¿°±×÷¼½¾⅓⅔¹²³ªº№‰µ¦¬',
  Arrows: '←↑→↓↔↕↖↗↘↙⇐⇑⇒⇓⇔⇕↩↪↶↷↺↻➔➜➤⟵⟶⟷',
  Math: '+−×÷=≠≈≡<>≤≥±∓∞√∛∑∏∫∂∆∇∈∉∋∅∩∪⊂⊃⊆⊇∀∃¬∧∨⊕⊗∠⊥∥∝∴∵',
  Currency: '$€£¥¢₹₽₩₺₴₪₫₱₦₲₡₵₸₿ƒ',
  Greek: 'ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩαβγδεζηθικλμνξοπρςστυφχψω',
  Shapes: '■□▢▪▫▲△▶▷▼▽◀◁◆◇○●◎◐◑★☆♠♣♥♦♡✓✔✗✘☐☑☒☼☽☁☂☎✉✂✎',
  Electrical: 'ΩμℓΔφθπωλ℃℉⏚⏛⏻⏼⏽⎓∿≋⌁⌇⏦⚡☢',
}

const operations = {
  /** Inserts characters into the open edit or the active cell, as many as are wanted. */
  async symbol(this: Dialogs): Promise<void> {
    const { app } = this
    const charactersOf = (name: string): string[] => [...new Set(SETS[name] ?? '')]
    const code = el('span', { class: 'symbolCode' })
    const show = (character: string): void => {
      code.textContent = `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`
    }
    const rows = (name: string): [string, string][] => charactersOf(name).map(character => [character, character])
    const list = rowList(rows('Common'), charactersOf('Common')[0], show, {
      class: 'symbols',
      'aria-label': 'Characters',
    })
    const names = Object.keys(SETS)
    const set = sel(
      names.map(name => [name, name] as const),
      'Common',
      { 'aria-label': 'Set of characters' },
    )
    set.addEventListener('change', () => {
      const [first] = charactersOf(set.value)
      list.value = first
      list.show(rows(set.value))
      if (first) show(first)
    })
    show(list.value ?? '©')
    const insert = (): false => {
      const { editor } = app
      const { r, c } = app.sel.active
      const character = list.value ?? ''
      if (editor.active) editor.replaceSelection(editor.input, character)
      else if (app.hasSelectedDrawing()) app.typeIntoDrawing(character) ?? app.refusesCells()
      else editor.begin({ mode: 'edit', initial: editor.editText(r, c) + character })
      return false
    }
    list.element.addEventListener('dblclick', insert)
    const body = stack(el('div', { class: 'symbolHead' }, set, code), list.element)
    const buttons = [{ label: 'Insert', primary: true, run: insert }, { label: 'Close' }]
    // The cells stay within reach: the next character may belong to another one.
    await this.modal('Symbol', body, buttons, { width: 440, nomask: true }).promise
  },
}
type SymbolDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends SymbolDialog {}
}

export function installSymbolDialog(): void {
  extend(Dialogs, operations)
}
