// What a workbook keeps beside its sheets and names, one row a record: what is usable of a saved value, how it
// is saved, whether undo takes it back, and how it follows cells that move and sheets that get another name.
// Loading, saving, undo and movement all read these tables; to add a record, add a row.

import { defaultTheme, type Theme } from '../styles/themes.ts'
import * as follow from './book-moves.ts'
import { type AllIn, ifSet } from './field.ts'
import { keptBook } from './kept.ts'
import { keptModel } from './kept-model.ts'
import { isChartPivot, isKeptCache } from './kept-pivots.ts'
import { clean } from './labels.ts'
import { vbaFromData, vbaToData } from './macro-project.ts'
import { modelRecord } from './model-record.ts'
import type { Movement } from './movement.ts'
import { copyOf, hasEntries, isRecord, listOf } from './plain-data.ts'
import { queryRecord } from './query-records.ts'
import type { ForeignRecord, NamedStyle, WorkbookProps } from './records.ts'
import type { Sheet } from './sheet.ts'
import { Shift } from './shift.ts'
import * as usable from './usable.ts'
import type { Workbook } from './workbook.ts'
import { xmlMapRecord } from './xml-map-records.ts'

// ---- records of the workbook itself ----

/** How a record follows cells that moved, and a sheet that got another name. */
interface Follows<T> {
  cells: (value: T, movement: Movement) => T
  renamed: (value: T, from: string, to: string) => T
}
const same = <T>(value: T): T => value
/** It names no cells and no sheets. */
const stays: { cells: typeof same; renamed: typeof same } = { cells: same, renamed: same }

interface BookField<T, S> {
  /** The usable part of a saved value; undefined leaves what a new workbook has. */
  read(saved: unknown): T | undefined
  /** The saved form; undefined leaves it out. Shares nothing that can change. */
  save(value: T): S | undefined
  /** Steps that concern the whole workbook take it back, or it is set beside the steps. */
  undo: 'steps' | 'nothing'
  follows: Follows<T>
}
const row = <T, S>(
  read: (saved: unknown) => NoInfer<T> | undefined,
  save: (value: NoInfer<T>) => S | undefined,
  undo: 'steps' | 'nothing',
  follows: Follows<NoInfer<T>>,
): BookField<T, S> => ({ read, save, undo, follows })

const recordIf =
  (isUsable: (data: ForeignRecord) => boolean) =>
  (saved: unknown): ForeignRecord | undefined =>
    isRecord(saved) && isUsable(saved) ? copyOf(saved) : undefined
function themeOf(data: unknown): Theme {
  const theme = defaultTheme()
  if (!isRecord(data) || !isRecord(data.colors) || !isRecord(data.fonts)) return theme
  const colors = Object.entries(data.colors).filter(
    ([, color]) => typeof color === 'string' && /^[\dA-F]{6}$/i.test(color),
  )
  const fonts = Object.entries(data.fonts).filter(([, font]) => typeof font === 'string')
  const names = Object.entries(data).filter(([, name]) => typeof name === 'string')
  return {
    ...theme,
    ...Object.fromEntries(names),
    colors: { ...theme.colors, ...Object.fromEntries(colors) },
    fonts: { ...theme.fonts, ...Object.fromEntries(fonts) },
  }
}

function fontOf(data: unknown): Workbook['ownFont'] | undefined {
  if (!isRecord(data)) return undefined
  const { font, size } = data
  return { ...(typeof font === 'string' && { font }), ...(typeof size === 'number' && { size }) }
}

/** In the order of saved records. */
export const BOOK_FIELDS = {
  theme: row(themeOf, copyOf, 'steps', stays),
  queries: row(
    saved => (Array.isArray(saved) ? saved.flatMap(query => queryRecord(query) ?? []) : []),
    queries => (queries.length > 0 ? copyOf(queries) : undefined),
    'steps',
    { cells: follow.queries, renamed: follow.queriesRenamed },
  ),
  model: row(
    modelRecord,
    model => (hasEntries(model?.tables) || hasEntries(model?.measures) ? ifSet(model) : undefined),
    'steps',
    stays,
  ),
  protection: row(
    recordIf(() => true),
    ifSet,
    'nothing',
    stays,
  ),
  ownFont: row(fontOf, ifSet, 'nothing', stays),
  codeName: row(saved => (typeof saved === 'string' ? saved : undefined), ifSet, 'steps', stays),
  vba: row(
    saved => vbaFromData(saved) ?? undefined,
    project => (project ? vbaToData(project) : undefined),
    'nothing',
    stays,
  ),
  kept: row(keptBook, ifSet, 'nothing', stays),
  pivotCaches: row(
    saved => listOf(saved, isKeptCache),
    caches => (caches.length > 0 ? copyOf([...caches]) : undefined),
    'nothing',
    stays,
  ),
  chartPivots: row(
    saved => listOf(saved, isChartPivot),
    pivots => (pivots.length > 0 ? copyOf([...pivots]) : undefined),
    'nothing',
    stays,
  ),
  keptModel: row(keptModel, ifSet, 'nothing', stays),
  sensitivity: row(
    saved => (isRecord(saved) && typeof saved.name === 'string' ? clean(saved) : undefined),
    ifSet,
    'steps',
    stays,
  ),
} satisfies { [K in keyof Workbook]?: BookField<Workbook[K], unknown> }

export type BookFieldName = keyof typeof BOOK_FIELDS
/** The table as code reads it that treats all records alike. */
const TABLE: { readonly [K in BookFieldName]: BookField<Workbook[K], unknown> } = BOOK_FIELDS
export const BOOK_FIELD_NAMES = Object.keys(BOOK_FIELDS) as readonly BookFieldName[]

type SavedForm<F> = F extends { save(value: never): infer S } ? Exclude<S, undefined> : never
/** The saved form of these records. */
export type SavedBookFields = { [K in BookFieldName]?: SavedForm<(typeof BOOK_FIELDS)[K]> }

export function saveBookFields(wb: Workbook): SavedBookFields {
  const data: { [name in BookFieldName]?: unknown } = {}
  const save = <K extends BookFieldName>(name: K): unknown => TABLE[name].save(wb[name])
  for (const name of BOOK_FIELD_NAMES) {
    const saved = save(name)
    if (saved !== undefined) data[name] = saved
  }
  return data as SavedBookFields
}

/** Gives a new workbook what is usable of a saved record. */
export function loadBookFields(wb: Workbook, data: SavedBookFields): void {
  const load = <K extends BookFieldName>(name: K): void => {
    const value = TABLE[name].read(data[name])
    if (value !== undefined) wb[name] = value
  }
  BOOK_FIELD_NAMES.forEach(load)
}

// ---- records among the document properties ----

interface PropsField<T> {
  /** The usable part of a saved value; undefined leaves it out. */
  read(saved: unknown): T | undefined
  follows: Follows<T>
  /** Tells the entries of a list apart: a step that is undone puts back only those that it changed. */
  entry?: ((entry: ForeignRecord) => unknown) | undefined
}
const prop = <T>(
  read: (saved: unknown) => T | undefined,
  follows: Follows<T>,
  entry?: (entry: ForeignRecord) => unknown,
): PropsField<T> => ({ read, follows, entry })

const listIf =
  <T>(isUsable: (data: unknown) => data is T) =>
  (saved: unknown): T[] | undefined =>
    Array.isArray(saved) ? listOf(saved, isUsable) : undefined
const byName = ({ name }: ForeignRecord): unknown => name

/** Members that are not listed here are carried whole and stay as they are. */
const PROPS_FIELDS = {
  watches: prop(
    listIf(usable.isWatch),
    { cells: follow.watches, renamed: same },
    ({ id, s, r, c }) => id ?? `${s}!${r}!${c}`,
  ),
  links: prop(listIf(usable.isLink), { cells: follow.links, renamed: follow.linksRenamed }),
  track: prop(usable.track, { cells: follow.track, renamed: follow.trackRenamed }),
  customViews: prop(
    listIf(usable.isCustomView),
    { cells: follow.views, renamed: follow.viewsRenamed },
    ({ id, name }) => id ?? name,
  ),
  xmlMaps: prop(
    saved => (Array.isArray(saved) ? saved.flatMap(map => xmlMapRecord(map) ?? []) : undefined),
    { cells: follow.xmlMaps, renamed: same },
    byName,
  ),
  customStyles: prop<NamedStyle[]>(listIf(usable.isNamedStyle), stays, byName),
}

type PropsName = keyof typeof PROPS_FIELDS
/** Members of the document properties by name, without those that features of other programs may add. */
type Named<T> = keyof { [K in keyof T as string extends K ? never : K]: T[K] }
/** A new record needs a row: it can't be added without saying which cells and sheets it names. */
export type EveryRecordHasRow = AllIn<Named<WorkbookProps>, PropsName | 'title' | 'author' | 'created'>
const PROPS: { readonly [K in PropsName]: PropsField<NonNullable<WorkbookProps[K]>> } = PROPS_FIELDS
const PROPS_NAMES = Object.keys(PROPS_FIELDS) as readonly PropsName[]

/** What tells the entries of a member apart; nothing for one that is put back as a whole. */
export const entryOf = (name: string): ((entry: ForeignRecord) => unknown) | undefined =>
  PROPS_NAMES.includes(name as PropsName) ? PROPS[name as PropsName].entry : undefined

/** The usable document properties of a saved record. */
export function propsOf(data: unknown): WorkbookProps {
  const props: WorkbookProps = { title: '', author: '', created: new Date().toISOString() }
  if (!isRecord(data)) return props
  for (const [field, value] of Object.entries(copyOf(data))) {
    if (!Object.hasOwn(props, field) || typeof value === 'string') props[field] = value
  }
  const read = <K extends PropsName>(name: K): void => {
    if (data[name] === undefined) return
    const value = PROPS[name].read(data[name])
    if (value === undefined) delete props[name]
    else props[name] = value
  }
  PROPS_NAMES.forEach(read)
  return props
}

// ---- following cells and sheets ----

/** Passes each record that is there through a function, those of the workbook and those among its properties. */
function change(wb: Workbook, how: <T>(follows: Follows<T>, value: T) => T): void {
  const own = <K extends BookFieldName>(name: K): void => {
    if (wb[name]) wb[name] = how(TABLE[name].follows, wb[name])
  }
  const { props } = wb
  const among = <K extends PropsName>(name: K): void => {
    const value = props[name]
    if (value) props[name] = how(PROPS[name].follows, value)
  }
  BOOK_FIELD_NAMES.forEach(own)
  PROPS_NAMES.forEach(among)
}

/**
 * Has the workbook's records follow cells that moved. What they said before is noted for undo, unless whole rows or
 * columns came or went: such steps remember the whole workbook.
 */
export function followInBook(movement: Movement): void {
  const { wb } = movement
  const isNoted = wb.journal && !(movement instanceof Shift && movement.isOfLines)
  const before = isNoted && recordsWithCells(wb)
  change(wb, ({ cells }, value) => cells(value, movement))
  if (before && hasKeys(before.props)) wb.journal?.push({ props: before.props })
  if (before && hasKeys(before.own)) wb.journal?.push({ own: before.own })
}

const hasKeys = (record: object): boolean => Object.keys(record).length > 0

/** Copies of the records that name cells. */
function recordsWithCells(wb: Workbook): { props: Partial<WorkbookProps>; own: Partial<Workbook> } {
  const own = BOOK_FIELD_NAMES.filter(name => TABLE[name].follows.cells !== same && hasEntries(wb[name]))
  const props = PROPS_NAMES.filter(name => PROPS[name].follows.cells !== same && wb.props[name])
  return {
    own: Object.fromEntries(own.map(name => [name, copyOf(wb[name])])),
    props: Object.fromEntries(props.map(name => [name, copyOf(wb.props[name])])),
  }
}

/** Has them follow a sheet's new name. */
export function renameInBookFields(wb: Workbook, from: string, to: string): void {
  change(wb, ({ renamed }, value) => renamed(value, from, to))
}

/** Has those that go by a sheet's name let go of one that is deleted: another may get its name. */
export function forgetInBookFields(wb: Workbook, sheet: Sheet): void {
  const gone: Movement = {
    wb,
    sheet,
    to: sheet,
    takes: () => true,
    cell: () => null,
    rect: () => null,
    formula: same,
    name: same,
  }
  change(wb, ({ cells, renamed }, value) => (renamed === same ? value : cells(value, gone)))
}
