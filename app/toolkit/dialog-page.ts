// The page of the program's own dialogs: a question with two buttons, or a file chooser.
import type { Link } from './link.ts'
import type { Shown } from './own-dialogs.ts'

/** Address of the page that shows the program's own dialogs. */
export const DIALOG_PATH = '/dialog'

/** Runs in the page, put there as text: it uses nothing of this module. */
export function dialogPage(link: Link): void {
  type Chooser = Extract<Shown, { folder: string }>

  const make = <K extends keyof HTMLElementTagNameMap>(
    tag: K,
    style: string,
    parts: (Node | string)[] = [],
  ): HTMLElementTagNameMap[K] => {
    const element = document.createElement(tag)
    element.style.cssText = style
    element.append(...parts)
    return element
  }
  const button = (label: string, press: () => void) => {
    const element = make('button', 'min-width: 88px; padding: 5px 14px; font: inherit', [label])
    element.onclick = press
    return element
  }
  const answer = (value: unknown) => void link.ask('answer', [value])
  const buttons = (...list: HTMLElement[]) => make('div', 'display: flex; justify-content: end; gap: 8px', list)

  function question(message: string, yes: string, no: string, answered: (value: boolean) => void): void {
    const refuse = button(no, () => answered(false))
    const text = make('p', 'flex: 1; margin: 0; white-space: pre-wrap; overflow: auto', [message])
    document.body.replaceChildren(
      text,
      buttons(
        button(yes, () => answered(true)),
        refuse,
      ),
    )
    refuse.focus()
  }

  function chooser(shown: Chooser, type: number): void {
    const name = make('input', 'flex: 1; font: inherit; padding: 4px')
    name.value = shown.name
    name.setAttribute('aria-label', 'File name')

    const types = make('select', 'font: inherit; max-width: 260px')
    types.append(...shown.types.map((label, i) => new Option(label, String(i), false, i === type)))
    types.setAttribute('aria-label', 'File type')

    const choose = async (text: string) => {
      if (!text) return
      const chosenType = types.selectedIndex
      const result = await link.ask('choose', [text, chosenType, text === name.value ? '' : name.value])
      if (result === 'missing') return problem.replaceChildren(`"${text}" was not found.`)
      if (typeof result === 'string') return answer(result)
      const next = result as Chooser | { replace: string }
      if (!('replace' in next)) return chooser(next, chosenType)
      const replaced = (yes: boolean) => (yes ? answer(next.replace) : chooser({ ...shown, name: text }, chosenType))
      question(`"${text}" already exists. Do you want to replace it?`, 'Replace', 'Cancel', replaced)
    }

    const list = make('select', 'flex: 1; font: inherit; padding: 4px')
    list.size = 12
    list.setAttribute('aria-label', 'Folders and files')
    const entry = (label: string, value: string) => {
      const option = new Option(label, value)
      option.ondblclick = () => choose(value)
      return option
    }
    list.append(
      ...shown.folders.map(folder => entry(`▸ ${folder}`, folder)),
      ...shown.files.map(file => entry(file, file)),
    )
    list.onchange = () => {
      if (shown.files.includes(list.value)) name.value = list.value
    }
    list.onkeydown = event => {
      if (event.key === 'Enter') choose(list.value)
    }
    name.onkeydown = event => {
      if (event.key === 'Enter') choose(name.value)
    }
    types.onchange = () => choose('.')

    const problem = make('div', 'color: #c42b1c; min-height: 1.2em')
    const path = make('div', 'overflow: hidden; text-overflow: ellipsis; white-space: nowrap', [shown.folder])
    const row = make('div', 'display: flex; gap: 8px', [name, types])
    const accept = button(shown.title, () => choose(name.value || list.value))
    document.body.replaceChildren(
      path,
      list,
      row,
      problem,
      buttons(
        accept,
        button('Cancel', () => answer(null)),
      ),
    )
    name.focus()
    name.setSelectionRange(0, name.value.replace(/\.\w+$/, '').length)
  }

  addEventListener('keydown', event => {
    if (event.key === 'Escape') answer(null)
  })
  document.addEventListener('DOMContentLoaded', async () => {
    document.body.style.cssText =
      'position: fixed; inset: 0; margin: 0; padding: 16px; display: flex; flex-direction: column; gap: 10px; font: 14px system-ui'
    const shown = (await link.ask('dialog', [])) as Shown
    document.title = 'title' in shown ? shown.title : 'Quintabel'
    if ('message' in shown) question(shown.message, shown.yes, shown.no, answer)
    else chooser(shown, 0)
  })
}
