// Where the result of a query goes: into which table, which of its columns stay, and what it would cover. Nothing
// changes before all of this is known.
import { addr, MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { without } from '../../core/rects.ts'
import { areaProblem } from '../../edit/area-problem.ts'
import { isStructureProtected } from '../../edit/obstacles.ts'
import { uniqueColumnNames } from '../../tables/index.ts'
import type { Rect, Table } from '../../types.ts'
import {
  type Query,
  type QueryColumn,
  QueryError,
  type QueryTable,
  type TableLoad,
} from '../../workbook/query-records.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { readColumns } from './read-columns.ts'
import { loadedTable } from './references.ts'
import { renamedColumns } from './renamed-columns.ts'

export interface LoadPlan {
  readonly wb: Workbook
  readonly query: Query
  readonly cols: readonly QueryColumn[]
  readonly rows: QueryTable['rows']
  /** null for a new sheet. */
  readonly sheet: Sheet | null
  /** The table that is filled again. */
  readonly old: Table | null
  readonly area: Rect
  /** Names of the table's new columns: those of the query, then those that people added. */
  readonly names: readonly string[]
  /** For each new column, its place in the old table; -1 for a new one. */
  readonly from: readonly number[]
  /** Names of old columns that the query doesn't give any more. */
  readonly dropped: readonly string[]
  /** Those of them that formulas, charts, pivot tables or the data model read. */
  readonly missed: readonly string[]
  /** Earlier names of columns that the steps have given other ones. */
  readonly renamed: readonly string[]
  /** Titles that people gave columns of the table, by the names that the query gives them. */
  readonly titles: { readonly [name: string]: string }
}

const lower = (text: string): string => text.toLowerCase()

/** Finds the places of names in any letter case, whatever blanks stand around them; -1 for one that isn't there. */
function finderOf(names: readonly (string | null)[]): (name: string) => number {
  const [exact, trimmed] = [new Map<string, number>(), new Map<string, number>()]
  for (const [i, name] of names.entries()) {
    if (name === null) continue
    exact.set(lower(name), i)
    trimmed.set(lower(name).trim(), i)
  }
  return name => exact.get(lower(name)) ?? trimmed.get(lower(name).trim()) ?? -1
}

type Columns = Pick<LoadPlan, 'names' | 'from' | 'dropped' | 'renamed' | 'titles'>

/** How the columns of a result fit those of the table that it fills. `before` is the query as it was loaded last. */
function fitColumns(query: Query, given: readonly string[], old: Table | null, before: Query): Columns {
  if (!old) return { names: given, from: given.map(() => -1), dropped: [], renamed: [], titles: {} }
  const load: Partial<TableLoad> = query.load?.to === 'table' ? query.load : {}
  const oldNames = old.columns.map(({ name }) => name)
  // Columns beside those of the query are people's own, whatever the data bring.
  const loaded = load.cols && new Set(load.cols.map(lower))
  const isAdded = (name: string): boolean => loaded !== undefined && !loaded.has(lower(name))
  const added = oldNames.flatMap((name, i) => (isAdded(name) ? [i] : []))

  const titles = new Map(Object.entries(load.titles ?? {}))
  const givenBefore = new Map([...titles].map(([name, title]) => [title, name]))
  const renamed = renamedColumns(
    { steps: before.steps, names: (load.cols ?? []).map(name => givenBefore.get(name) ?? name) },
    { steps: query.steps, names: given },
  )
  const placeOf = finderOf(oldNames.map(name => (isAdded(name) ? null : name)))
  const taken = new Set(added)
  const own = given.map(name => {
    const was = renamed.get(name) ?? name
    const place = placeOf(titles.get(was) ?? was)
    if (taken.has(place)) return -1
    taken.add(place)
    return place
  })
  const wanted = given.map(name => (renamed.has(name) ? name : (titles.get(name) ?? name)))
  const addedNames = added.map(i => oldNames[i]!)
  const names = uniqueColumnNames([...addedNames, ...wanted]).slice(added.length)
  const isOver = new Set([...given, ...renamed.values()])
  return {
    names: [...names, ...addedNames],
    from: [...own, ...added],
    dropped: oldNames.filter((_, i) => !taken.has(i)),
    renamed: [...renamed.values()],
    titles: {
      ...Object.fromEntries([...titles].filter(([name]) => !isOver.has(name))),
      ...Object.fromEntries(given.flatMap((name, i) => (name === names[i] ? [] : [[name, names[i]!]]))),
    },
  }
}

/**
 * Works out where a result goes. Changes nothing; throws a sentence for the user when it can't go there. `before` is
 * the query as it was when its table was filled last, if its steps are others now.
 */
export function planLoad(wb: Workbook, query: Query, result: QueryTable, before = query): LoadPlan {
  const { rows } = result
  const cols: readonly QueryColumn[] = result.cols.length > 0 ? result.cols : [{ name: 'Column1', type: 'any' }]
  const name = `"${query.name}"`
  if (rows.length + 2 > MAX_ROWS) {
    const count = rows.length.toLocaleString('en-US')
    throw new QueryError(
      `${name} has ${count} rows, more than a sheet can hold. Filter it in the Power Query Editor, or load it as a connection only.`,
    )
  }
  const found = loadedTable(wb, query)
  const at = query.load?.to === 'table' ? query.load.at : undefined
  const sheet = found?.sheet ?? (at ? wb.sheetByUid(at.sheet) : null) ?? null
  const old = found?.t ?? null
  // A file that is just being written, or whose export failed: formulas over the table would lose all its columns.
  if (old && result.cols.length === 0) {
    throw new QueryError(`The source of ${name} is empty now, so its table keeps the data that it has.`)
  }
  const corner: CellPos = old ? { r: old.r1, c: old.c1 } : sheet && at ? { r: at.r, c: at.c } : { r: 0, c: 0 }
  if (!sheet && isStructureProtected(wb)) {
    throw new QueryError(
      `The workbook is protected, so no worksheet can be added for ${name}. Unprotect it first (Review > Protect Workbook).`,
    )
  }
  if (sheet?.protection) {
    throw new QueryError(
      `The sheet "${sheet.name}" is protected, so ${name} can't be loaded there. Unprotect it first (Review > Unprotect Sheet).`,
    )
  }

  const given = uniqueColumnNames(cols.map(col => col.name))
  const fitted = fitColumns(query, given, old, before)
  const { names, dropped } = fitted

  const headerRows = old ? Number(old.header) : 1
  const height = headerRows + Math.max(rows.length, 1) + Number(old?.totals ?? false)
  const area = { r1: corner.r, c1: corner.c, r2: corner.r + height - 1, c2: corner.c + names.length - 1 }
  const place = addr(corner.r, corner.c)
  if (area.c2 >= MAX_COLS) throw new QueryError(`${name} has more columns than fit on the sheet from ${place}.`)
  if (area.r2 >= MAX_ROWS) throw new QueryError(`${name} has more rows than fit on the sheet from ${place}.`)
  // What the old table covers is its own.
  const added = old ? without(area, old) : [area]
  const problem = sheet && added.map(part => areaProblem(sheet, part, old)).find(Boolean)
  if (problem) {
    throw new QueryError(
      old
        ? `The new data from ${name} would cover ${problem.what} next to its table. Move them, or load the query to a new worksheet (Load To).`
        : `The data from ${name} would cover ${problem.what} at ${place}. Pick an empty place, or load it to a new worksheet.`,
    )
  }
  const missed = sheet && old ? readColumns(wb, sheet, old, dropped) : []
  return { wb, query, cols, rows, sheet, old, area, missed, ...fitted }
}

/** Where the query's own data stands in the new table. */
export function dataArea({ area, old, cols, rows }: LoadPlan): Rect {
  const r1 = area.r1 + (old ? Number(old.header) : 1)
  return { r1, c1: area.c1, r2: r1 + Math.max(rows.length, 1) - 1, c2: area.c1 + cols.length - 1 }
}

const listed = (names: readonly string[]): string => names.map(name => `"${name}"`).join(', ')

/**
 * Why a table is better left alone when its query is refreshed: the data lack what other things read, or are quite
 * others. Null when nothing speaks against it. Once the right file is back, all works as before.
 */
export function refreshProblem({ query, old, cols, from, dropped, missed }: LoadPlan): string | null {
  const hasData = old !== null && query.rows !== 0
  const isOther = hasData && dropped.length > 0 && from.slice(0, cols.length).every(place => place < 0)
  const keeps = 'so its table keeps the data that it has.'
  if (isOther) return `The data of "${query.name}" have none of their earlier columns (${listed(dropped)}), ${keeps}`
  if (missed.length === 0) return null
  const [are, them] = missed.length === 1 ? ['column', 'it'] : ['columns', 'them']
  return `The data of "${query.name}" lack the ${are} ${listed(missed)} now, and formulas, charts, PivotTables or the data model read ${them}, ${keeps} If that is meant, load the query again from the Power Query Editor.`
}
