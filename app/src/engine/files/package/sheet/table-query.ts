// Tables that a query of another program fills. The query goes back with them, and knows which columns were added,
// moved and deleted since: otherwise the next refresh would write over them.

import { kid, kids, parse, tag, tagEnd, unx, type XmlNode } from '../../../core/xml.ts'
import type { Table, TableQuery } from '../../../types.ts'
import type { PackageWriting, SheetReading } from '../features.ts'
import { keepPart } from '../kept/carried-parts.ts'
import { insideOf, TextEdits } from '../kept/text.ts'
import { relationshipOf } from '../reading.ts'

/** The query that fills a table, by the path and text of the table's part. */
export function queryOf(sheet: SheetReading, path: string, xml: string): TableQuery | null {
  const target = relationshipOf(sheet.relsOf(path), 'queryTable')?.target
  const part = target === undefined ? null : keepPart(sheet, target, true)
  const columns = kids(kid(parse(xml), 'tableColumns'), 'tableColumn')
  return (
    part && {
      part,
      fields: columns.map(({ attrs }) => [unx(attrs.get('name') ?? ''), attrs.get('queryTableFieldId') ?? null]),
    }
  )
}

/** An element of the query's part with other values of some attributes. */
function withAttributes(xml: string, values: { [name: string]: number }): string {
  const close = tagEnd(xml, 1)
  const end = xml[close - 1] === '/' ? close - 1 : close
  let start = xml.slice(0, end)
  for (const [name, value] of Object.entries(values)) {
    const old = new RegExp(`(\\s${name}=)(?:"[^"]*"|'[^']*')`)
    if (old.test(start)) start = start.replace(old, `$1"${value}"`)
    else if (value > 0) start += ` ${name}="${value}"`
  }
  return start + xml.slice(end)
}

/** The query of a table as its columns are now; null when it has none that could be refreshed. */
export function queryFor({ columns, query }: Table, { wb }: PackageWriting): TableQuery | null {
  if (!query || !wb.kept?.rels.some(({ type }) => type.endsWith('/connections'))) return null
  const source = query.part.text
  const refresh = source === undefined ? undefined : kid(parse(source), 'queryTableRefresh')
  const list = kid(refresh, 'queryTableFields')
  const isSame = query.fields.length === columns.length && columns.every(({ name }, i) => name === query.fields[i]![0])
  if (source === undefined || !refresh || !list) return isSame ? query : null
  const known = new Map(kids(list, 'queryTableField').map(field => [field.attrs.get('id') ?? '', field]))
  const byName = new Map(query.fields)
  let next = Math.max(Number(refresh.attrs.get('nextId') ?? 1), ...[...known.keys()].map(id => Number(id) + 1))
  const fields = columns.map(({ name }): [string, string] => {
    const id = byName.get(name)
    return [name, id && known.has(id) ? id : String(next++)]
  })
  return { part: { ...query.part, text: textWith(source, refresh, list, known, fields, next) }, fields }
}

function textWith(
  source: string,
  refresh: XmlNode,
  list: XmlNode,
  known: ReadonlyMap<string, XmlNode>,
  fields: TableQuery['fields'],
  nextId: number,
): string {
  const prefix = /^<([\w.-]+:)?/.exec(source.slice(list.from))?.[1] ?? ''
  const isFilled = ([, id]: TableQuery['fields'][number]): boolean => {
    const field = known.get(id ?? '')
    return field !== undefined && !/^(?:0|false)$/.test(field.attrs.get('dataBound') ?? '')
  }
  const elements = fields.map(([, id], i) => {
    const field = known.get(id ?? '')
    const added = tag(`${prefix}queryTableField`, { id: id ?? '', dataBound: '0', tableColumnId: i + 1 })
    return field ? withAttributes(source.slice(field.from, field.to), { tableColumnId: i + 1 }) : added
  })
  const left = new Set(fields.map(([, id]) => id))
  const gone = [...known].flatMap(([id, { attrs }]) => (left.has(id) || !attrs.has('name') ? [] : [attrs.get('name')!]))
  const before = kid(refresh, 'queryTableDeletedFields')
  const deleted = [...kids(before, 'deletedField').map(({ attrs }) => attrs.get('name') ?? ''), ...gone]
  const edits = new TextEdits()
  const start = insideOf(source, refresh)!.from
  const first = fields.findIndex(isFilled)
  const beside = {
    nextId,
    unboundColumnsLeft: Math.max(0, first),
    unboundColumnsRight: first < 0 ? 0 : fields.length - 1 - fields.findLastIndex(isFilled),
  }
  edits.replace(refresh.from, start, withAttributes(source.slice(refresh.from, start), beside))
  const inside = insideOf(source, list)
  if (inside) {
    edits.replace(
      list.from,
      inside.from,
      withAttributes(source.slice(list.from, inside.from), { count: fields.length }),
    )
    edits.replace(inside.from, inside.to, elements.join(''))
  }
  if (gone.length > 0) {
    const names = deleted.map(name => tag(`${prefix}deletedField`, { name })).join('')
    const all = tag(`${prefix}queryTableDeletedFields`, { count: deleted.length }, names)
    edits.replace(before?.from ?? list.to, before?.to ?? list.to, all)
  }
  return edits.apply(source)
}
