// Reading what a query begins with.
import { inQuotes, messageOf } from '../../../core/texts.ts'
import {
  QueryError,
  type QuerySource,
  type QueryTable,
  type SourceKind,
  type SourceOf,
  type Written,
  type WrittenAs,
} from '../../../workbook/query-records.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import { type DatabaseAnswer, type Failure, finish, paced, type QueryEnv, type WebAnswer } from '../environment.ts'
import { jsonTable, parseJson } from './json.ts'
import { decodeText, rowsTable, textTable } from './text.ts'
import { encodingOfPage, htmlTables, languageOf, type PageTable } from './web-page.ts'
import { workbookItem } from './workbook.ts'
import { hasDecimalComma, readWritten } from './written.ts'

export * from './json.ts'
export * from './text.ts'
export * from './web-page.ts'
export * from './workbook.ts'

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

/**
 * A table of a page, without headers yet. Its numbers are read as the language of the page writes them. What people say
 * of its dates is `chosen`, what earlier editions told `known`.
 */
export function pageTable(
  page: string,
  { rows }: PageTable,
  chosen: WrittenAs = {},
  known: readonly Written[] = [],
): QueryTable {
  const decimal = hasDecimalComma(languageOf(page)) ? ',' : '.'
  const [table, found] = finish(
    readWritten(rowsTable(rows.map(row => [...row])), page, ';', { ...chosen, decimal }, known[0] ?? {}),
  )
  return { ...table, found: [found] }
}

async function webTable({ url, item, found: known }: SourceOf<'web'>, env: QueryEnv): Promise<QueryTable> {
  const answer = answered(await env.fetchUrl(url))
  const text = webText(answer)
  if (item && 'json' in item) return jsonTable(parseJson(text), item.json)
  const chosen = item?.dayFirst === undefined ? {} : { dayFirst: item.dayFirst }
  if (item && 'csv' in item) return paced(textTable(text, chosen, known), env.pause)
  const found = htmlTables(text)[item?.table ?? 0]
  if (found) return pageTable(text, found, chosen, known)
  throw new QueryError(
    /json/i.test(answer.contentType)
      ? 'This address gives JSON: pick a list from it again.'
      : "The table on this web page wasn't found. The page may have changed.",
  )
}

type Read<K extends SourceKind> = (source: SourceOf<K>, wb: Workbook, env: QueryEnv) => QueryTable | Promise<QueryTable>

const READERS: { readonly [K in Exclude<SourceKind, 'query'>]: Read<K> } = {
  async text(source, _, env) {
    const text = decodeText(await env.readBytes(source.path), source.encoding)
    return paced(textTable(text, source, source.found), env.pause)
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
