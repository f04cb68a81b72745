// Translations of cells by a language model on this computer, and the languages that people choose.
import { counted } from '../../../engine/core/texts.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { button, field, fields, remark, sel, stack } from '../../widgets/dialogs.ts'
import { el, toast, toastOfChange } from '../../widgets/index.ts'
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

/** The typed texts of the range that was selected last, or the first of them. */
function sourcesOf(app: App, most = Number.POSITIVE_INFINITY): Source[] {
  const { sheet } = app
  const sources: Source[] = []
  sheet.eachValue(app.clipRange(app.range), (text, r, c) => {
    if (typeof text === 'string' && text.trim() !== '' && !sheet.getCell(r, c)?.formula) sources.push({ r, c, text })
    return sources.length >= most
  })
  return sources
}

/** Texts that are looked for when others are selected. */
const MOST_COUNTED = 1000
const MOST_SEEN = 8

/** The first texts, one a line. */
function preview(texts: readonly string[]): HTMLElement {
  const left = texts.length - MOST_SEEN
  const more = texts.length >= MOST_COUNTED ? ['… and more'] : left > 0 ? [`… and ${left} more`] : []
  return el(
    'div',
    { class: 'texts' },
    [...texts.slice(0, MOST_SEEN), ...more].map(text => el('div', null, text)),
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

// ---- in parts ----

/** Texts, and their characters, that are asked for at once: models lose count in long lists. */
const PART = { texts: 40, characters: 4000 }
/** Longer texts are more than a question may hold. */
const LONGEST = 15_000

const lengthOf = (text: string): number => JSON.stringify(text).length

function inParts(texts: readonly string[]): string[][] {
  const parts: string[][] = []
  let room = 0
  for (const text of texts) {
    const part = parts.at(-1)
    room -= lengthOf(text)
    if (part && room >= 0 && part.length < PART.texts) part.push(text)
    else {
      parts.push([text])
      room = PART.characters - lengthOf(text)
    }
  }
  return parts
}

/** Asks a model for the translations of some texts: null for none that can be used. */
type Ask = (texts: readonly string[]) => Promise<string[] | 'offline' | null>

/** Translates each text once, part by part. Parts that the model can't cope with are asked for in halves. */
async function translateAll(
  texts: Iterable<string>,
  ask: Ask,
  goesOn: (done: number) => boolean,
): Promise<{ found: Map<string, string>; isOffline: boolean }> {
  const found = new Map<string, string>()
  const parts = inParts([...new Set(texts)].filter(text => lengthOf(text) <= LONGEST))
  for (let part = parts.shift(); part && goesOn(found.size); part = parts.shift()) {
    const items = await ask(part)
    if (items === 'offline') return { found, isOffline: true }
    if (items) for (const [i, text] of part.entries()) found.set(text, items[i]!)
    else if (part.length > 1) {
      const half = Math.ceil(part.length / 2)
      parts.unshift(part.slice(0, half), part.slice(half))
    }
    // A model that can't translate a single text won't do better with the others.
    else if (found.size === 0) break
  }
  return { found, isOffline: false }
}

/** What is said of texts that have no translation. */
function leftOut(texts: readonly string[], isOffline: boolean): string[] {
  const long = texts.filter(text => lengthOf(text) > LONGEST).length
  const others = texts.length - long
  const count = (n: number): string =>
    `${n.toLocaleString('en-US')} ${n === 1 ? "text wasn't" : "texts weren't"} translated`
  return [
    ...(long > 0 ? [`${count(long)}: the AI model takes ${LONGEST.toLocaleString('en-US')} characters at once.`] : []),
    ...(others > 0
      ? [
          `${count(others)}: ${isOffline ? "Ollama isn't running any more." : 'the AI model gave nothing that Quintabel could use.'}`,
        ]
      : []),
  ]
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
  toastOfChange(`Replaced ${counted(same.length, 'cell')} with the translation. Undo puts the originals back.`, 3200)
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
    /** What was translated last, and where it stands. */
    let done: { uid: number; sources: readonly Source[]; items: readonly string[] } | null = null

    /** Changes with every start: what was begun before ends then. */
    let run = 0
    const translate = async (): Promise<void> => {
      const own = ++run
      const all = sourcesOf(this)
      const { uid } = this.sheet
      keepTarget(this, to.value)
      answer.textContent = 'Translating on this PC...'
      const listed = await api.aiModels().catch(() => null)
      const models = listed && 'models' in listed ? listed.models : []
      if (models.length === 0) {
        answer.textContent = NO_MODEL
        return
      }
      const chosen = this.settings.analyzeAi?.model ?? ''
      const model = models.includes(chosen) ? chosen : (models[1] ?? models[0]!)
      const ask: Ask = async texts => {
        const reply = await api.aiAsk({ model, prompt: promptFor(texts, from.value, to.value) }).catch(() => null)
        if (reply && 'text' in reply) return itemsIn(reply.text, texts.length)
        return reply?.error === 'offline' ? 'offline' : null
      }
      const goesOn = (done: number): boolean => {
        if (done > 0 && own === run)
          answer.textContent = `Translating on this PC... ${done.toLocaleString('en-US')} done.`
        return own === run && isShown(content)
      }
      const { found, isOffline } = await translateAll(
        all.map(({ text }) => text),
        ask,
        goesOn,
      )
      if (own !== run) return
      const asked = all.filter(({ text }) => found.has(text))
      const missing = all.flatMap(({ text }) => (found.has(text) ? [] : [text]))
      const notes = leftOut(missing, isOffline)
      if (asked.length === 0) {
        const isLong = missing.every(text => lengthOf(text) > LONGEST)
        answer.textContent = isOffline ? OFFLINE : isLong ? notes[0]! : UNUSABLE
        return
      }
      const items = asked.map(({ text }) => found.get(text)!)
      done = { uid, sources: asked, items }
      insert.disabled = false
      const credit = `Translated with ${model} on this PC. Check important wording.`
      answer.replaceChildren(preview(items), ...[...notes, credit].map(text => el('div', { class: 'muted' }, text)))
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
      const sources = sourcesOf(this, MOST_COUNTED)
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
