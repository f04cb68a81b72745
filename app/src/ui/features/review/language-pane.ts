// The pane that looks words up: words with a similar meaning, what a word means, and translations by a program on this
// computer. One of them shows at a time.
import type { WordSense } from '../../../../bridge.ts'
import { literalPattern } from '../../../engine/core/texts.ts'
import { replaceStretch } from '../../../engine/edit/words.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, inp, ownKeys } from '../../widgets/dialogs.ts'
import { type Child, el, showMenu, toast } from '../../widgets/index.ts'
import { paneHeader } from '../../widgets/panes.ts'
import { cellsOf } from '../../window/undo/index.ts'

const PANE = 'review'
const WIDTH = 320
const SEARCH = 'https://duckduckgo.com/'
const ENCYCLOPEDIA = 'https://en.wikipedia.org/wiki/Special:Search'

/** What the pane shows; another kind or word takes its place. */
let shown: HTMLElement | null = null

/** Opens the pane with a title and returns where its content goes; null when an open edit can't be ended. */
export function openLanguagePane(app: App, title: string): HTMLElement | null {
  if (app.editor.active && !app.editor.commit()) return null
  const content = el('div', { class: 'languageContent' })
  const element = el('section', { class: 'languagePane', 'aria-label': title }, [
    paneHeader(title, () => app.reviewPaneClose()),
    content,
  ])
  element.addEventListener('keydown', event => {
    if (event.key === 'Escape') app.reviewPaneClose()
  })
  shown = element
  app.openPane({ id: PANE, element, width: WIDTH, group: 'data', onClose: () => app.grid.invalidate() })
  app.grid.invalidate()
  return content
}
/** Whether an answer that took a while is still asked for. */
export const isShown = (content: HTMLElement): boolean => shown?.contains(content) === true && shown.isConnected

/** The word that is selected in the open edit, or the first one of the active cell. */
function lookupWord({ editor, sheet, sel: { active } }: App): string {
  if (editor.active) {
    const { value, selectionStart, selectionEnd } = editor.input
    const selected = value.slice(selectionStart, selectionEnd).trim()
    if (selected) return selected
  }
  const value = sheet.getValue(active.r, active.c)
  return typeof value === 'string' ? (/[a-z][a-z'’-]*/i.exec(value)?.[0] ?? '') : ''
}

async function lookupSenses({ api }: App, word: string): Promise<{ senses: WordSense[] } | { error: string }> {
  if (!('thesaurus' in api) || !api.thesaurus) return { error: 'The thesaurus works in the Quintabel app.' }
  return (await api.thesaurus(word)) ?? { senses: [] }
}

/** Puts a word in the place of another: in the open edit, else in the active cell. */
function replaceWord(app: App, from: string, to: string): void {
  const { editor, sheet } = app
  const { r, c } = app.sel.active
  if (editor.active) {
    const { selectionStart, selectionEnd } = editor.input
    if (selectionStart !== selectionEnd) {
      editor.input.setRangeText(to, selectionStart, selectionEnd, 'end')
      editor.onInput(editor.input)
      return
    }
    if (!editor.commit()) return
  }
  const text = sheet.getValue(r, c)
  if (typeof text !== 'string' || sheet.getCell(r, c)?.formula) {
    if (editor.begin({ initial: to })) editor.commit()
    return
  }
  const found = new RegExp(`(?<![\\w])${literalPattern(from)}(?![\\w])`, 'i').exec(text)
  const isCapital = found !== null && /^[A-Z]/.test(found[0])
  const word = isCapital ? to.slice(0, 1).toUpperCase() + to.slice(1) : to
  const [start, end] = found ? [found.index, found.index + found[0].length] : [0, text.length]
  app.act('Thesaurus', cellsOf(sheet, [{ r1: r, c1: c, r2: r, c2: c }]), () =>
    replaceStretch(sheet, r, c, start, end, word),
  )
}

/** Buttons for the words of a sense, each with what can be done with it. */
function wordButtons(app: App, from: string, words: readonly string[], kind = 'synonym'): HTMLElement {
  const menu = (event: MouseEvent, word: string): void => {
    const copy = async (): Promise<void> => {
      await app.api.clipWrite({ text: word })
      toast('Copied.')
    }
    showMenu(
      [
        { label: 'Insert', run: () => replaceWord(app, from, word) },
        { label: 'Copy', run: () => void copy() },
        { label: 'Look up', run: () => app.thesaurus(word) },
      ],
      event.clientX,
      event.clientY,
    )
  }
  const title = 'Click for Insert, Copy or Look up'
  return el(
    'div',
    { class: 'words' },
    words.map(word =>
      el('button', { type: 'button', class: kind, title, onClick: (event: MouseEvent) => menu(event, word) }, word),
    ),
  )
}

function senseOf(app: App, word: string, { gloss, pos, syn, ant }: WordSense): Child {
  return el('div', { class: 'sense' }, [
    el('div', null, el('b', null, gloss), ` (${pos})`),
    syn.length > 0 && wordButtons(app, word, syn),
    ant.length > 0 && el('div', { class: 'muted' }, 'Antonyms'),
    ant.length > 0 && wordButtons(app, word, ant, 'antonym'),
  ])
}

const operations = {
  /** Closes the pane for words and translations. */
  reviewPaneClose(this: App): void {
    this.closePane(PANE)
    this.grid.canvas.focus()
  },

  /** Shows words with a similar meaning to a word, or to that of the active cell. */
  async thesaurus(this: App, asked?: string): Promise<void> {
    const word = asked ?? lookupWord(this)
    const content = openLanguagePane(this, 'Thesaurus')
    if (!content) return
    const box = inp(word, { placeholder: 'Type a word', spellcheck: 'true', 'aria-label': 'Word' })
    const look = (): void => void this.thesaurus(box.value.trim())
    ownKeys(box, ({ key }) => {
      if (key === 'Enter') look()
      return key === 'Enter'
    })
    const list = el('div', { role: 'status' })
    content.append(el('div', { class: 'lookup' }, box, button('Look up', look)), list)
    if (!word) {
      list.textContent = 'Type a word, or click a cell with text in it.'
      box.focus()
      return
    }
    list.textContent = 'Looking up...'
    const answer = await lookupSenses(this, word)
    if ('error' in answer) {
      list.textContent = answer.error
      return
    }
    const senses = answer.senses.filter(({ syn, ant }) => syn.length + ant.length > 0)
    if (answer.senses.length === 0) {
      list.textContent = `No results for "${word}". Check the spelling, or try a simpler form of the word.`
    } else if (senses.length === 0) {
      list.textContent = `No synonyms for "${word}". Smart Lookup shows what it means.`
    } else {
      list.replaceChildren(
        el(
          'div',
          null,
          senses.map(sense => senseOf(this, word, sense)),
        ),
        el('div', { class: 'muted credit' }, 'From WordNet, Princeton University.'),
      )
    }
  },

  /** Shows what the word of the active cell means, and offers to search for it. */
  async smartLookup(this: App): Promise<void> {
    const word = lookupWord(this)
    const content = openLanguagePane(this, 'Smart Lookup')
    if (!content) return
    if (!word) {
      content.append('Click a cell with a word or name in it, then click Smart Lookup.')
      return
    }
    const open = (address: string, query: { [key: string]: string }) => (): void =>
      void this.dialogs.openAddress(`${address}?${new URLSearchParams(query)}`)
    const list = el('div', { role: 'status' }, 'Looking up...')
    content.append(
      el('div', { class: 'lookedUp' }, word),
      el('h3', null, 'Define'),
      list,
      el('h3', null, 'Explore'),
      el('div', { class: 'explore' }, [
        button(`Search the web for "${word}"`, open(SEARCH, { q: word })),
        button('Wikipedia', open(ENCYCLOPEDIA, { search: word })),
        button('Pictures', open(SEARCH, { ia: 'images', iax: 'images', q: word })),
      ]),
      el('div', { class: 'muted' }, 'These open in your web browser. Quintabel itself sends nothing.'),
    )
    const answer = await lookupSenses(this, word)
    const senses = 'error' in answer ? [] : answer.senses.slice(0, 5)
    if (senses.length === 0) list.textContent = 'No definition in the built-in dictionary.'
    else {
      list.replaceChildren(
        ...senses.map(({ pos, gloss }) =>
          el('div', { class: 'sense' }, el('span', { class: 'muted' }, pos), `  ${gloss}`),
        ),
      )
    }
  },
}
type LanguagePane = typeof operations
declare module '../../app.ts' {
  interface App extends LanguagePane {}
}

export function installLanguagePane(app: typeof App): void {
  extend(app, operations)
}
