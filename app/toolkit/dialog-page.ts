// The page of the program's own dialogs: a question with two buttons, or a file chooser. It uses the colours
// and the font of the program's own styles where there are some; its elements have no classes that these style.
import type { Link } from './link.ts'
import type { Shown } from './own-dialogs.ts'

/** Address of the page that shows the program's own dialogs. */
export const DIALOG_PATH = '/dialog'

/** Begins the names of the page's requests, among those of the window that shows it. */
export const DIALOG_REQUEST = 'dialog:'

const FOLDER = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16"><path fill="#e8a33d" d="M1 3.5h5l1.5 1.5H15v8.5H1z"/></svg>',
)
const FILE = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16"><path fill="#f5f6f8" stroke="#8a909c" d="M3.5 1.5h6l3 3v10h-9z"/></svg>',
)

export const DIALOG_HTML = `<!doctype html>
<meta charset="utf-8">
<meta name="color-scheme" content="light dark">
<title>Quintabel</title>
<link rel="stylesheet" href="/style.css">
<style>
  body {
    position: fixed; inset: 0; display: flex; flex-direction: column; gap: 10px; box-sizing: border-box;
    margin: 0; padding: 16px; background: var(--raised, Canvas); color: var(--text, CanvasText);
    font: 14px var(--ui-font, system-ui);
  }
  h1 { margin: 0; font-size: 16px; font-weight: 600; }
  p { flex: 1; margin: 0; overflow: auto; line-height: 1.45; white-space: pre-wrap; overflow-wrap: anywhere; }
  nav { display: flex; flex-wrap: wrap; gap: 2px; max-height: 52px; overflow: auto; color: var(--muted, GrayText); }
  footer, section { display: flex; justify-content: end; gap: 8px; }
  input, select, footer button {
    box-sizing: border-box; min-height: 30px; padding: 4px 8px; border: 1px solid var(--line, GrayText);
    border-radius: 6px; background: var(--raised, Field); color: inherit; font: inherit;
  }
  input { flex: 1; min-width: 0; }
  select { max-width: 260px; }
  select[size] { flex: 1; max-width: none; padding: 4px; }
  option { padding: 5px 8px 5px 30px; border-radius: 4px; background: url("data:image/svg+xml,${FILE}") 8px center / 16px no-repeat; }
  option[data-folder] { background-image: url("data:image/svg+xml,${FOLDER}"); }
  section option { padding: 2px 8px; background: none; }
  footer button { min-width: 88px; }
  footer button:hover { background: var(--hover, ButtonFace); }
  nav .aside { margin-left: auto; }
  footer .main { border-color: transparent; background: var(--accent, Highlight); color: var(--on-accent, HighlightText); font-weight: 600; }
  footer .main:hover { background: var(--accent-hover, Highlight); }
  nav button { padding: 2px 5px; border: 0; border-radius: 4px; background: none; color: inherit; font: inherit; }
  nav button:hover { background: var(--hover, ButtonFace); color: var(--text, inherit); }
  :focus-visible { outline: 2px solid var(--accent, Highlight); outline-offset: -1px; }
  [role=alert] { min-height: 1.2em; color: var(--danger, #c42b1c); }
</style>
<body>`

/** Runs in the page, put there as text: it uses nothing of this module but its argument. */
export function dialogPage(link: Link, prefix: string): void {
  type Chooser = Extract<Shown, { path: unknown }>
  type Asked = Extract<Shown, { message: string }>

  const make = <K extends keyof HTMLElementTagNameMap>(
    tag: K,
    attributes: Record<string, string> = {},
    ...parts: (Node | string)[]
  ): HTMLElementTagNameMap[K] => {
    const element = document.createElement(tag)
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
    element.append(...parts)
    return element
  }
  const button = (label: string, press: () => void, attributes: Record<string, string> = {}) => {
    const element = make('button', { type: 'button', ...attributes }, label)
    element.onclick = press
    return element
  }
  const ask = (name: string, ...args: unknown[]) => link.ask(prefix + name, args)
  const answer = (value: unknown) => void ask('answer', value)
  /** What Escape does. */
  let leave = (): void => answer(null)

  function question({ message, yes, no, isHarmless }: Asked, answered: (value: boolean) => void): void {
    leave = () => answered(false)
    const refuse = button(no, leave)
    const agree = button(yes, () => answered(true), { class: 'main' })
    document.body.replaceChildren(make('p', {}, message), make('footer', {}, agree, refuse))
    const suggested = isHarmless ? agree : refuse
    suggested.focus()
  }

  /** Asks for the name of a new folder, and enters it. */
  function newFolder(enter: (name: string) => void, back: () => void): void {
    leave = back
    const name = make('input', { 'aria-label': 'Folder name', placeholder: 'Folder name', spellcheck: 'false' })
    const problem = make('div', { role: 'alert' })
    const create = async () => {
      if (!name.value) return
      const failure = await ask('newFolder', name.value)
      if (failure) problem.replaceChildren(String(failure))
      else enter(name.value)
    }
    name.onkeydown = event => {
      if (event.key === 'Enter') create()
    }
    const buttons = make('footer', {}, button('Create', create, { class: 'main' }), button('Cancel', back))
    document.body.replaceChildren(make('h1', {}, 'New Folder'), make('section', {}, name), problem, make('p'), buttons)
    name.focus()
  }

  function chooser(shown: Chooser, type: number): void {
    leave = () => answer(null)
    const name = make('input', { 'aria-label': 'File name', placeholder: 'File name', spellcheck: 'false' })
    name.value = shown.name
    const types = make('select', { 'aria-label': 'File type' })
    types.append(...shown.types.map((label, i) => new Option(label, String(i), false, i === type)))

    const choose = async (text: string) => {
      if (!text) return
      const chosenType = types.selectedIndex
      const result = await ask('choose', text, chosenType, text === name.value ? shown.name : name.value)
      if (result === 'missing') return problem.replaceChildren(`"${text}" was not found.`)
      if (typeof result === 'string') return answer(result)
      const next = result as Chooser | { replace: string }
      if (!('replace' in next)) return chooser(next, chosenType)
      const replaced = (yes: boolean) => (yes ? answer(next.replace) : chooser({ ...shown, name: text }, chosenType))
      const message = `"${next.replace.split(/[\\/]/).at(-1)}" already exists. Do you want to replace it?`
      question({ message, yes: 'Replace', no: 'Cancel' }, replaced)
    }

    const list = make('select', { size: '12', 'aria-label': 'Folders and files' })
    const entry = (label: string, attributes: Record<string, string> = {}) => {
      const option = make('option', { value: label, ...attributes }, label)
      option.ondblclick = () => choose(label)
      return option
    }
    list.append(
      ...shown.folders.map(folder => entry(folder, { 'data-folder': '' })),
      ...shown.files.map(file => entry(file)),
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

    const steps = shown.path.flatMap((step, i) => [
      ...(i > 0 ? ['›'] : []),
      button(step.name, () => choose(step.folder)),
    ])
    const again = () => chooser({ ...shown, name: name.value }, types.selectedIndex)
    const create = button('New Folder', () => newFolder(choose, again), { class: 'aside' })
    const problem = make('div', { role: 'alert' })
    const accept = button(shown.title, () => choose(name.value || list.value), { class: 'main' })
    document.body.replaceChildren(
      make('h1', {}, shown.title),
      make('nav', { 'aria-label': 'Folder' }, ...steps, ...(shown.saves ? [create] : [])),
      list,
      make('section', {}, name, types),
      problem,
      make('footer', {}, accept, button('Cancel', leave)),
    )
    name.focus()
    // Whoever types a name with its extension would get a second one behind it if only the first part was selected.
    name.select()
    // The page below may have keys that were pressed for this one.
    parent.dispatchEvent(new Event('dialogstands'))
  }

  addEventListener('keydown', event => {
    if (event.key === 'Escape') leave()
  })
  document.addEventListener('DOMContentLoaded', async () => {
    const shown = (await ask('dialog')) as Shown
    document.title = 'title' in shown ? shown.title : 'Quintabel'
    // What screen readers call the box over the window.
    if (frameElement?.parentElement) frameElement.parentElement.ariaLabel = document.title
    if ('message' in shown) question(shown, answer)
    else chooser(shown, 0)
  })
}

/** Runs in the page of a window: lays the dialog's page over it and gives what takes it away. */
export function layOver(path: string, width: number, height: number): () => void {
  const frame = document.createElement('iframe')
  frame.src = path
  frame.style.cssText = 'display: block; width: 100%; height: 100%; border: 0'
  const dialog = document.createElement('dialog')
  dialog.style.cssText = `width: ${width}px; height: ${height}px; max-width: 96vw; max-height: 92vh; padding: 0;
    border: 0; outline: 0; border-radius: 10px; overflow: hidden; user-select: none;
    box-shadow: 0 8px 40px rgb(0 0 0 / 40%)`
  // The second press of a double click would mark the whole question and take the keyboard from it.
  dialog.onmousedown = event => event.preventDefault()
  // A key that the question has just missed is meant for it.
  dialog.onkeydown = ({ key }) => {
    frame.contentWindow?.focus()
    const suggested = frame.contentDocument?.activeElement
    if (key === 'Enter' && suggested?.matches('button')) (suggested as HTMLElement).click()
  }
  // Keys belong to the dialog's own page, also after a click beside it.
  dialog.onclick = () => frame.contentWindow?.focus()
  dialog.oncancel = event => {
    event.preventDefault()
    frame.contentWindow?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  }
  dialog.append(frame)
  document.body.append(dialog)
  dialog.showModal()
  // The dialog's own page takes the keyboard once it stands: before that, it would lose keys.
  dialog.tabIndex = -1
  dialog.focus()
  return () => {
    dialog.close()
    dialog.remove()
  }
}
