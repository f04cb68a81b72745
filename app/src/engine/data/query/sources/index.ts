// Reading what a query begins with.
import { inQuotes, messageOf } from '../../../core/texts.ts'
import type { CellValue } from '../../../types.ts'
import {
  QueryError,
  type QuerySource,
  type QueryTable,
  type SourceKind,
  type SourceOf,
} from '../../../workbook/query-records.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { type DatabaseAnswer, type Failure, finish, paced, type QueryEnv, type WebAnswer } from '../environment.ts'
import { jsonTable, parseJson } from './json.ts'
import { decodeText, detectDelimiter, rowsTable, textTable } from './text.ts'
import { encodingOfPage, htmlTables, languageOf, type PageTable } from './web-page.ts'
import { workbookItem } from './workbook.ts'
import { hasDecimalComma, setPoints, withDayFirst } from './written.ts'

export * from './json.ts'
export * from './text.ts'
export * from './web-page.ts'
export * from './workbook.ts'
export { isDayFirst, withDayFirst } from './written.ts'

/** A name as SQL takes it. */
export const quotedName = (name: string): string => inQuotes(name)

const answered = <T extends DatabaseAnswer | WebAnswer>(answer: T | Failure): T => {
  if ('error' in answer) throw new QueryError(answer.error)
  return answer
}

/** The document in a file, or a sentence that says what is wrong with it. */
export function jsonDocument(text: string): unknown {
  try {
    return parseJson(text)
  } catch (failure) {
    throw new QueryError(`This file is not valid JSON: ${messageOf(failure)}`)
  }
}

/** The text of a web answer, in the encoding that the server or the page names. */
export const webText = ({ bytes, contentType }: WebAnswer): string =>
  decodeText(bytes, encodingOfPage(contentType, bytes))

/** A table of a page, without headers yet. Its numbers are read as the language of the page writes them. */
export function pageTable(page: string, { rows }: PageTable): QueryTable {
  const cells: CellValue[][] = rows.map(row => [...row])
  const table = rowsTable(cells)
  if (hasDecimalComma(languageOf(page))) finish(setPoints(cells, ';'))
  return table
}

async function webTable({ url, item }: SourceOf<'web'>, env: QueryEnv): Promise<QueryTable> {
  const answer = answered(await env.fetchUrl(url))
  const text = webText(answer)
  if (item && 'json' in item) return jsonTable(parseJson(text), item.json)
  if (item && 'csv' in item) {
    const table = await paced(textTable(text), env.pause)
    return item.dayFirst ? withDayFirst(table) : table
  }
  const found = htmlTables(text)[item?.table ?? 0]
  if (found) {
    const table = pageTable(text, found)
    return item?.dayFirst ? withDayFirst(table) : table
  }
  throw new QueryError(
    /json/i.test(answer.contentType)
      ? 'This address gives JSON: pick a list from it again.'
      : "The table on this web page wasn't found. The page may have changed.",
  )
}

type Read<K extends SourceKind> = (source: SourceOf<K>, wb: Workbook, env: QueryEnv) => QueryTable | Promise<QueryTable>

const READERS: { readonly [K in Exclude<SourceKind, 'query'>]: Read<K> } = {
  async text({ path, delim = 'auto', encoding, dayFirst }, _, env) {
    const text = decodeText(await env.readBytes(path), encoding)
    const table = await paced(textTable(text, delim === 'auto' ? detectDelimiter(text) : delim), env.pause)
    return dayFirst ? withDayFirst(table) : table
  },
  workbook: async ({ path, item }, _, env) => workbookItem(await env.readWorkbook(path), item),
  json: async ({ path, item }, _, env) => jsonTable(jsonDocument(decodeText(await env.readBytes(path))), item?.json),
  table: ({ item }, wb) => workbookItem(wb, item),
  web: (source, _, env) => webTable(source, env),
  async sqlite({ path, item = '', sql }, _, env) {
    const { columns, rows } = answered(await env.sqlite(path, sql || `SELECT * FROM ${quotedName(item)}`))
    return { cols: columns.map(name => ({ name, type: 'any' })), rows, named: true }
  },
  blank: ({ cols = ['Column1'], rows = [] }) => ({
    cols: cols.map(name => ({ name, type: 'any' })),
    rows: rows.map(row => [...row]),
    named: true,
  }),
}

/**
 * The table that a source holds; fails with a `QueryError`. Queries as sources are read by `sourceTable`. Tables of
 * workbooks and typed data need nothing of the environment.
 */
export async function loadSource(source: QuerySource, wb: Workbook, env: QueryEnv): Promise<QueryTable> {
  const read = <K extends keyof typeof READERS>(kind: K, known: SourceOf<K>): QueryTable | Promise<QueryTable> =>
    READERS[kind](known, wb, env)
  if (source.kind === 'query' || !Object.hasOwn(READERS, source.kind)) {
    throw new QueryError('This kind of source is not known.')
  }
  return read(source.kind, source)
}
