// Texts of the workbook that are being typed: in a cell, a shape, a page header, the name of a sheet. Whatever saves,
// closes or reads the workbook asks here first, so that no text is left out because Enter was not pressed yet.
//
// A box says with one line that it holds such a text: openText(app, box, keep). Boxes that store their text when it has
// changed, as the browser's own fields do, need no line.
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import type { UndoStep } from './undo/index.ts'

/**
 * Puts what was typed so far into the workbook; the box may stay open. False when the text is refused: then it stays,
 * and the user is told, unless `isAside` says that the user didn't ask just now.
 */
export type KeepText = (isAside: boolean) => boolean

/** Milliseconds without a key after which typing has ended. */
const PAUSE = 5000

/** The boxes that were opened in each window. Those that have left the page are closed. */
const boxes = new WeakMap<App, Map<HTMLElement, KeepText>>()

/** Says that a text of the workbook is typed in a box, for as long as the box is on the page. */
export function openText(app: App, box: HTMLElement, keep: KeepText): void {
  boxes.set(app, new Map([...openIn(app), [box, keep]]))
}

/** The text that was stored last while it was typed, with its step and what could be redone before that. */
const stored = new WeakMap<App, { box: HTMLElement; step: UndoStep; redos: readonly UndoStep[] }>()

/**
 * Stores what is typed in a box. With what recovery copies and AutoSave have stored of it before, that is one step: a
 * text is undone as a whole, however long its user took.
 */
export function storeTyped<T>(app: App, box: HTMLElement, store: () => T): T {
  const { undo } = app
  const last = stored.get(app)
  const first = last?.box === box ? last : undefined
  const redos = first?.redos ?? [...undo.redos]
  const before = undo.undos.at(-1)
  const result = store()
  const step = undo.undos.at(-1)
  if (!step || step === before) return result
  if (first && undo.undos.at(-2) === first.step) undo.merge()
  if (box.isConnected) stored.set(app, { box, step, redos })
  else stored.delete(app)
  return result
}

/**
 * Takes back what was stored of a text that is given up, and whose box is closed. `restore` stores the text from before
 * if there is another one: it is called when something else was done since.
 */
export function giveUpTyped(app: App, box: HTMLElement, restore: () => unknown): void {
  const last = stored.get(app)
  if (last?.box !== box || app.undo.undos.at(-1) !== last.step) {
    restore()
    return
  }
  stored.delete(app)
  app.undo.forget(last.redos)
  app.refreshUI()
}

/** Characters that are hard work to type again. */
const LONG = 20

/**
 * Asks for a longer text of the workbook, and stores the answer if it is another one. When the workbook is saved or
 * closed meanwhile, it holds what was typed so far; a question that is given up leaves the text as it was, after
 * another question if much was typed.
 */
export async function askForText(
  app: App,
  title: string,
  question: string,
  before: string,
  store: (text: string) => void,
): Promise<void> {
  let now = before
  let box: HTMLElement | undefined
  const put = (text: string): void => {
    if (text === now) return
    now = text
    if (box) storeTyped(app, box, () => store(text))
    else store(text)
  }
  let typed = (): string => before
  const onOpen = (field: HTMLElement & { value: string }): void => {
    box = field
    typed = () => field.value
    openText(app, field, () => {
      put(field.value)
      return true
    })
  }
  const answer = await app.dialogs.prompt(title, question, before, { multiline: true, onOpen })
  const givenUp = answer === null ? typed() : before
  const isKept =
    givenUp !== before &&
    givenUp.trim().length >= LONG &&
    (await app.dialogs.choice('Do you want to keep what you typed?', ['Keep', 'Discard'])) === 'Keep'
  const text = isKept ? givenUp : answer
  if (text === null && box) giveUpTyped(app, box, () => put(before))
  else put(text ?? before)
}

const openIn = (app: App): [HTMLElement, KeepText][] => [...(boxes.get(app) ?? [])].filter(([box]) => box.isConnected)

/** The field whose text was changed and not stored yet. */
let changed: HTMLElement | null = null
/** Longer fields of dialogs in which something was typed. */
const written = new Set<HTMLTextAreaElement>()

/** Starts to notice what is typed into fields that store their text when they are left. */
export function watchFields(): void {
  const note = (field: (event: Event) => HTMLElement | null) => (event: Event) => {
    changed = field(event)
    if (changed instanceof HTMLTextAreaElement && changed.closest('.dialog')) written.add(changed)
  }
  addEventListener(
    'input',
    note(({ target }) => (target instanceof HTMLElement ? target : null)),
    true,
  )
  addEventListener(
    'change',
    note(() => null),
    true,
  )
}

/** Has a field that is no box of a text store what is typed into it, as leaving it would. */
function storeField(app: App): void {
  const field = changed
  if (!field?.isConnected || field !== document.activeElement || field.closest('.dialog')) return
  if (openIn(app).some(([box]) => box.contains(field))) return
  field.blur()
  if (field.isConnected) field.focus()
}

const operations = {
  /** Whether a text of the workbook is being typed just now. */
  isTyping(this: App): boolean {
    return this.editor.active || (performance.now() - this.lastKey < PAUSE && openIn(this).length > 0)
  },
  /**
   * Puts every text that is being typed into the workbook; an open edit of a cell ends. False when one is refused. With
   * `isAside` the user is not disturbed: the edit of a cell goes on, and refusals go without a word.
   */
  keepTexts(this: App, isAside = false): boolean {
    if (!isAside && this.editor.active && !this.editor.commit()) return false
    if (!isAside) storeField(this)
    return openIn(this).every(([box, keep]) => storeTyped(this, box, () => keep(isAside)) || isAside)
  },
  /** Whether an open dialog holds a longer text that was typed and that the workbook gets only when it ends. */
  isDialogWritten(this: App): boolean {
    for (const field of written) if (!field.isConnected) written.delete(field)
    const kept = new Set(openIn(this).map(([box]) => box))
    return [...written].some(field => !kept.has(field) && field.value.trim().length >= LONG)
  },
  /** Keeps and closes what is typed in boxes over the sheet, before the workbook changes below them. */
  leaveTexts(this: App): void {
    if (openIn(this).length === 0) return
    this.keepTexts(true)
    this.grid.canvas.focus()
  },
}
type OpenTexts = typeof operations
declare module '../app.ts' {
  interface App extends OpenTexts {}
}

export function installOpenTexts(app: typeof App): void {
  extend(app, operations)
}
