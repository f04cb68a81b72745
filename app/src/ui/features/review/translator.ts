// Translations of cells by a language model on this computer, and the languages that people choose.
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { button, field, fields, remark, sel, stack } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { cellsOf } from '../../window/undo/index.ts'
import { isShown, openLanguagePane } from './language-pane.ts'

declare module '../../window/options.ts' {
  interface Options {
    /** The language that was translated into last. */
    translateTo?: string
  }
}

const LANGS =
  'English,Spanish,French,German,Italian,Portuguese,Dutch,Polish,Russian,Ukrainian,Chinese (Simplified),Japanese,Korean,Arabic,Hindi,Vietnamese,Tagalog,Turkish,Greek,Swedish'.split(
    ',',
  )
const ANY = 'Detect the language'
const MOST_ROWS = 200
const MOST_COLUMNS = 26
const NO_MODEL =
  'Translate uses a local AI program on this PC, so nothing leaves your computer. Install Ollama (ollama.com) and a model such as llama3.2, then try again.'
const OFFLINE = "Ollama isn't running. Start it and try again."
const UNUSABLE =
  "The AI model didn't give a translation Quintabel could use. Try again, or pick another model in Analyze Data."

const targetOf = ({ options }: App): string =>
  options.translateTo && LANGS.includes(options.translateTo) ? options.translateTo : 'Spanish'
function keepTarget(app: App, language: string): void {
  app.options.translateTo = language
  void app.saveSettings()
}

interface Source {
  r: number
  c: number
  text: string
}

/** The typed texts of the range that was selected last. */
function sourcesOf(app: App): Source[] {
  const { sheet } = app
  const { r1, c1, r2, c2 } = app.clipRange(app.range)
  const area = { r1, c1, r2: Math.min(r2, r1 + MOST_ROWS - 1), c2: Math.min(c2, c1 + MOST_COLUMNS - 1) }
  return sheet
    .iterValues(area)
    .flatMap(([r, c, text]) =>
      typeof text === 'string' && text.trim() !== '' && !sheet.getCell(r, c)?.formula ? [{ r, c, text }] : [],
    )
}

/** The first texts, one a line. */
function preview(texts: readonly string[]): HTMLElement {
  const more = texts.length > 8 ? [`… and ${texts.length - 8} more`] : []
  return el(
    'div',
    { class: 'texts' },
    [...texts.slice(0, 8), ...more].map(text => el('div', null, text)),
  )
}

const promptFor = (texts: readonly string[], from: string, to: string): string =>
  `Translate each item${from === ANY ? '' : ` from ${from}`} into ${to}. Keep numbers, names and formatting. Answer with JSON only: {"items": ["translation 1", ...]} with exactly ${texts.length} items in the same order.\n\nItems:\n${JSON.stringify(texts)}`

/** The translations in an answer; null when they aren't as many as were asked for. */
function itemsIn(text: string, count: number): string[] | null {
  try {
    const answer: unknown = JSON.parse(text)
    const items: unknown = typeof answer === 'object' && answer !== null ? Reflect.get(answer, 'items') : null
    return Array.isArray(items) && items.length === count ? items.map(String) : null
  } catch {
    return null
  }
}

/** Writes translations as texts into the cells that still hold what was translated. */
function insertTranslations(app: App, uid: number, sources: readonly Source[], items: readonly string[]): void {
  const sheet = app.wb.sheetByUid(uid)
  const same = sources.flatMap(({ r, c, text }, i) =>
    sheet?.getValue(r, c) === text && !sheet.getCell(r, c)?.formula ? [{ r, c, text: items[i]! }] : [],
  )
  if (!sheet || same.length === 0) {
    toast('The cells have other texts now, so nothing was replaced.')
    return
  }
  const rects = same.map(({ r, c }) => ({ r1: r, c1: c, r2: r, c2: c }))
  const isDone = app.act('Translate', cellsOf(sheet, rects), () => {
    for (const { r, c, text } of same) app.wb.setValue(sheet, r, c, text)
  })
  if (!isDone) return
  const cells = `${same.length} cell${same.length === 1 ? '' : 's'}`
  toast(`Replaced ${cells} with the translation. Undo puts the originals back.`)
}

/** Shows the selected texts in the open pane. */
let follow: (() => void) | null = null

const operations = {
  /** Translates the selected cells in the pane at the right. */
  translatePane(this: App): void {
    const content = openLanguagePane(this, 'Translator')
    if (!content) return
    const { api } = this
    const from = sel([ANY, ...LANGS])
    const to = sel(LANGS, targetOf(this))
    const answer = el('div', { role: 'status' })
    const chosen = el('div')
    let sources: readonly Source[] = []
    /** What was translated last, and where it stands. */
    let done: { uid: number; sources: readonly Source[]; items: readonly string[] } | null = null

    const translate = async (): Promise<void> => {
      const asked = sources
      const texts = asked.map(({ text }) => text)
      const { uid } = this.sheet
      keepTarget(this, to.value)
      answer.textContent = 'Translating on this PC...'
      const found = await api.aiModels().catch(() => null)
      const models = found && 'models' in found ? found.models : []
      if (models.length === 0) {
        answer.textContent = NO_MODEL
        return
      }
      const chosen = this.settings.analyzeAi?.model ?? ''
      const model = models.includes(chosen) ? chosen : (models[1] ?? models[0]!)
      const reply = await api.aiAsk({ model, prompt: promptFor(texts, from.value, to.value) }).catch(() => null)
      const items = reply && 'text' in reply ? itemsIn(reply.text, texts.length) : null
      if (!items) {
        const isOffline = reply !== null && 'error' in reply && reply.error === 'offline'
        answer.textContent = isOffline ? OFFLINE : UNUSABLE
        return
      }
      done = { uid, sources: asked, items }
      insert.disabled = false
      const credit = `Translated with ${model} on this PC. Check important wording.`
      answer.replaceChildren(preview(items), el('div', { class: 'muted' }, credit))
    }
    const start = button('Translate', () => void translate(), { class: 'primary' })
    const insert = button('Insert', () => done && insertTranslations(this, done.uid, done.sources, done.items), {
      disabled: true,
    })
    follow = () => {
      if (!isShown(content)) {
        follow = null
        return
      }
      sources = sourcesOf(this)
      start.disabled = sources.length === 0
      chosen.replaceChildren(
        sources.length > 0
          ? preview(sources.map(({ text }) => text))
          : el('div', { class: 'muted' }, 'Select cells with text to translate.'),
      )
    }
    content.append(
      fields(field('From', from)),
      chosen,
      fields(field('To', to)),
      el('div', { class: 'lookup' }, start, insert),
      answer,
    )
    follow()
  },

  /** Shows which language is checked, and asks for the one to translate into. */
  async languageDialog(this: App): Promise<void> {
    const english = (): HTMLSelectElement => sel(['English (United States)'])
    const to = sel(LANGS, targetOf(this))
    const body = stack(
      fields(
        field('Office display language', english()),
        field('Editing and proofing language', english()),
        remark('Spelling, the Thesaurus and Smart Lookup use English (United States).'),
        field('Translate into', to),
        remark('Review > Translate starts with this language.'),
      ),
    )
    if (await this.dialogs.form('Language Preferences', body, { width: 480 })) keepTarget(this, to.value)
  },
}
type Translator = typeof operations
declare module '../../app.ts' {
  interface App extends Translator {}
}

export function installTranslator(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'afterSelect',
    'translator',
    previous =>
      function () {
        previous.call(this)
        follow?.()
      },
  )
}
