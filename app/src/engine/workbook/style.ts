// Style records: equal formatting is one shared, immutable record, so that a million formatted
// cells hold a handful of styles and styles compare by identity.
import { remembering } from '../core/index.ts'
import type { Style, StylePatch, WordFormats } from '../types.ts'

/** Formatting with no key set. Stored on a cell only to hide the format of its row or column. */
export const EMPTY_STYLE: Style = Object.freeze({})

/** Every style in use, by its canonical text. Shared by all workbooks. */
const styleCache = new Map<string, WeakRef<Style>>()
/** Styles that nothing uses any more are forgotten. One may have been made again meanwhile. */
const unused = new FinalizationRegistry<string>(text => {
  if (!styleCache.get(text)?.deref()) styleCache.delete(text)
})
/** The same records, to know them again without writing their text. */
const shared = new WeakSet<object>()

type Plain = null | string | number | boolean | readonly Plain[] | { readonly [key: string]: Plain }

/** The same data with keys in one order and everything frozen; keys without a value are left out. */
function canonical(value: Plain): Plain {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return Object.freeze(value.map(canonical))
  const record = value as { readonly [key: string]: Plain | undefined }
  const out: { [key: string]: Plain } = {}
  for (const key of Object.keys(record).sort()) {
    const member = record[key]
    if (member !== undefined && member !== null) out[key] = canonical(member)
  }
  return Object.freeze(out)
}

/** The shared record equal to this one; undefined when no formatting is left. */
export function internStyle(style: StylePatch | null | undefined): Style | undefined {
  if (!style) return undefined
  if (shared.has(style)) return style as Style
  const { borders, ...others } = style
  // Only `locked` means something when it is false.
  const kept: { [key: string]: unknown } = Object.fromEntries(
    Object.entries(others).filter(([key, value]) => value !== false || key === 'locked'),
  )
  const edges = Object.entries(borders ?? {}).filter(([, edge]) => edge)
  if (edges.length > 0) kept.borders = Object.fromEntries(edges)
  const record = canonical(kept as Plain) as Style
  const text = JSON.stringify(record)
  if (text === '{}') return undefined
  const known = styleCache.get(text)?.deref()
  if (known) return known
  styleCache.set(text, new WeakRef(record))
  unused.register(record, text)
  shared.add(record)
  return record
}

/** What two cells look like alike, such as their number format where one of them is marked. */
export function commonStyle(a: Style | undefined, b: Style | undefined): Style | undefined {
  if (a === b || !a || !b) return a && b
  const others = new Map(Object.entries(b))
  return internStyle(
    Object.fromEntries(
      Object.entries(a).filter(([key, value]) => JSON.stringify(value) === JSON.stringify(others.get(key))),
    ),
  )
}

/** Formatting of letters, which single words of a cell can have otherwise than the rest. */
const OF_LETTERS = ['font', 'size', 'bold', 'italic', 'strike', 'sup', 'sub', 'underline', 'color'] as const

/**
 * The change that gives a cell the letters of a look. The look stands for all of their format: what it
 * doesn't name is not that of the cell.
 */
export const asLetters = (look: Style): StylePatch => ({
  ...Object.fromEntries(OF_LETTERS.map(key => [key, null])),
  ...lettersOf(look),
  words: null,
})

/** The formatting of letters in a style or a change. */
export const lettersOf = <T extends StylePatch>(style: T): Pick<T, (typeof OF_LETTERS)[number] & keyof T> =>
  Object.fromEntries(OF_LETTERS.flatMap(key => (key in style ? [[key, style[key]]] : []))) as T

const hasKeys = (record: object): boolean => Object.keys(record).length > 0

/** The formats of single words after a change of the letters in their cell: of theirs, only what it names changes. */
export function changeWords(words: WordFormats, change: (look: Style) => StylePatch): WordFormats {
  const runs = words.runs.map(run =>
    run.look ? { ...run, look: mergeStyle(run.look, lettersOf(change(run.look))) ?? {} } : run,
  )
  return { ...words, runs, xml: '' }
}

/** The formatting that decides how high a cell's row must be, except for that of single words. */
const heightOf = remembering(({ size, font, bold, italic, wrap, rotate, indent, hAlign }: Style) =>
  [size, font, bold, italic, wrap, rotate, indent, hAlign === 'justify'].join(),
)

/** Whether a cell may need more or less height in another format. */
export const changesHeight = (before: Style = EMPTY_STYLE, after: Style = EMPTY_STYLE): boolean =>
  before !== after && (before.words !== after.words || heightOf(before) !== heightOf(after))

/** The shared record of a style with some formatting changed; undefined when nothing is left. */
export function mergeStyle(base: Style | undefined, patch: StylePatch): Style | undefined {
  const borders = patch.borders === null ? null : { ...base?.borders, ...patch.borders }
  const isOfWords = base?.words && !('words' in patch) && hasKeys(lettersOf(patch))
  const words = isOfWords ? { words: changeWords(base.words, () => patch) } : {}
  // What a file says of a format that looks like others doesn't go with a new look.
  return internStyle({ ...base, ...patch, ...words, borders, xf: null })
}
