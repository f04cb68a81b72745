// Style records: equal formatting is one shared, immutable record, so that a million formatted
// cells hold a handful of styles and styles compare by identity.
import type { BorderSide, Borders, Style, StylePatch } from '../types.ts'

/** Formatting with no key set. Stored on a cell only to hide the format of its row or column. */
export const EMPTY_STYLE: Style = Object.freeze({})

/** Every style in use, by its canonical text. Shared by all workbooks and never emptied. */
const styleCache = new Map<string, Style>()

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

/** Whether a formatting key says anything: only `locked` means something when it is false. */
function carries(key: string, value: unknown): boolean {
  if (value === undefined || value === null) return false
  if (value === false) return key === 'locked'
  return key !== 'borders' || Object.keys(value).length > 0
}

/** The shared record equal to this one; undefined when no formatting is left. */
export function internStyle(style: StylePatch | null | undefined): Style | undefined {
  if (!style) return undefined
  const kept = Object.fromEntries(Object.entries(style).filter(([key, value]) => carries(key, value)))
  if (Object.keys(kept).length === 0) return undefined
  const record = canonical(kept as Plain) as Style
  const text = JSON.stringify(record)
  const known = styleCache.get(text)
  if (known) return known
  styleCache.set(text, record)
  return record
}

function mergeBorders(base: Borders | undefined, patch: StylePatch['borders']): Borders | undefined {
  if (patch === undefined) return base
  if (patch === null) return undefined
  const edges = Object.entries({ ...base, ...patch }).filter(([, edge]) => edge)
  return Object.fromEntries(edges) as { [side in BorderSide]?: Borders[side] }
}

/** The shared record of a style with some formatting changed; undefined when nothing is left. */
export function mergeStyle(base: Style | undefined, patch: StylePatch): Style | undefined {
  const merged: StylePatch = { ...base, ...patch }
  return internStyle({ ...merged, borders: mergeBorders(base?.borders, patch.borders) })
}
