// Pivot tables of other programs over the data model. Everything there has a name of bracketed parts, which turn into
// tables, columns and measures of the workbook's own model.
import { foldCase, numToText, serialToDate } from '../../../core/index.ts'
import { kid, kids, parse, unx, type XmlNode } from '../../../core/xml.ts'
import { type DaxNode, type DaxValue, modelFor, parseDax } from '../../../data/model/index.ts'
import { fieldItems, labeler, type PivotHead, type PivotValue, sourceHead } from '../../../data/pivot/index.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import type { FileModel } from '../model/index.ts'
import { type BookReading, isOn, relationshipOf } from '../reading.ts'
import { type CacheField, cacheField } from './cache-fields.ts'

/** Whether a cache reads the workbook's data model. */
export function readsModel({ get, rels }: Pick<BookReading, 'get' | 'rels'>, cache: XmlNode | undefined): boolean {
  const id = kid(cache, 'cacheSource')?.attrs.get('connectionId')
  const text = id === undefined ? null : get(relationshipOf(rels, 'connections')?.target ?? '')
  const own = kids(text === null ? undefined : parse(text), 'connection').find(({ attrs }) => attrs.get('id') === id)
  return kids(kid(own, 'extLst'), 'ext').some(ext => isOn(kid(ext, 'connection')?.attrs.get('model')))
}

/** The parts of a name such as [Sales].[Unit [EUR]]]; what stands behind "&" counts, too. */
export const nameParts = (name: string): string[] =>
  Array.from(name.matchAll(/\[((?:[^\]]|\]\])*)\]/g), ([, part = '']) => part.replaceAll(']]', ']'))

/** How a formula that was made by dragging sums up a column. */
const DRAGGED: ReadonlyMap<string, string> = new Map([
  ['SUM', 'sum'],
  ['COUNTA', 'count'],
  ['AVERAGE', 'average'],
  ['MIN', 'min'],
  ['MAX', 'max'],
  ['DISTINCTCOUNT', 'distinct'],
])

/** A value as the names of items write it. */
function memberText(value: DaxValue): string[] {
  if (typeof value !== 'number') return [foldCase(String(value ?? ''))]
  const { y, m, d } = serialToDate(value)
  const two = (n: number): string => String(n).padStart(2, '0')
  const seconds = Math.round((value - Math.floor(value)) * 86_400)
  const time = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].map(two).join(':')
  return [numToText(value), `${y}-${two(m)}-${two(d)}t${time}`]
}

/** The fields and measures that names in a file mean. */
export class ModelNames {
  readonly head: PivotHead
  private readonly wb: Workbook
  private readonly model: FileModel

  constructor(wb: Workbook, model: FileModel, head: PivotHead) {
    this.wb = wb
    this.model = model
    this.head = head
  }
  static of(wb: Workbook, model: FileModel | undefined): ModelNames | null {
    const head = model ? sourceHead(wb, { src: { model: true } }) : null
    return model && head ? new ModelNames(wb, model, head) : null
  }

  private field(table: string, column: string): string | null {
    const name = foldCase(`${this.model.tableOf(table) ?? table}[${column}]`)
    return this.head.fields.find(field => foldCase(field) === name) ?? null
  }
  /** The field that a hierarchy is, or that a level of a user's own one shows; null when there is none. */
  fieldOf(hierarchy: string, level = 1): string | null {
    const [table = '', name = ''] = nameParts(hierarchy)
    const own = this.model.tables.find(other => foldCase(other.name) === foldCase(table))?.hierarchies.get(name)
    return this.field(table, own?.[level - 1] ?? name)
  }
  /** A value field by the name of its measure; null when the model has nothing like it. */
  value(name: string): PivotValue | null {
    const measure = modelFor(this.wb).measure(name)
    const inFile = this.model.measures.find(other => foldCase(other.name) === foldCase(name))
    if (!inFile?.isImplicit) return measure && { f: measure.name, measure: true }
    let formula: DaxNode
    try {
      formula = parseDax(inFile.expr)
    } catch {
      return null
    }
    const fn = formula.k === 'call' ? DRAGGED.get(formula.fn) : undefined
    const column = formula.k === 'call' && formula.args.length === 1 ? formula.args[0] : undefined
    const f = fn && column?.k === 'col' ? this.field(column.t, column.c) : null
    return f === null ? measure && { f: measure.name, measure: true } : { f, ...(fn && { fn }) }
  }

  /** The fields of a cache, as those of tables have them. */
  fields(cache: XmlNode): CacheField[] {
    const hierarchies = kids(kid(cache, 'cacheHierarchies'), 'cacheHierarchy')
    return kids(kid(cache, 'cacheFields'), 'cacheField').map(element => {
      const name = unx(element.attrs.get('name') ?? '')
      const parts = nameParts(name)
      const hierarchy = `[${parts
        .slice(0, 2)
        .map(part => part.replaceAll(']', ']]'))
        .join('].[')}]`
      const isColumn = isOn(
        hierarchies.find(({ attrs }) => unx(attrs.get('uniqueName') ?? '') === hierarchy)?.attrs.get('attribute'),
      )
      const level = Number(element.attrs.get('level') ?? 1)
      const field = isColumn ? this.field(parts[0] ?? '', parts[1] ?? '') : this.fieldOf(hierarchy, level)
      return { ...cacheField(element), name: field ?? name, fileName: hierarchy, isSecond: field === null }
    })
  }

  /** The labels of a field's items that some names of items don't mean, or do. */
  labels(field: string, members: readonly string[], areListed: boolean): string[] {
    const label = labeler(this.head, field)
    const wanted = new Set(members.map(name => foldCase(/\.&\[/.test(name) ? (nameParts(name).at(-1) ?? '') : '')))
    const table = modelFor(this.wb).table(field.slice(0, field.indexOf('[')))
    const values = table?.column(field.slice(field.indexOf('[') + 1, -1))?.items.values ?? []
    const found = new Set(
      values
        .filter(value => memberText(value).some(text => wanted.has(text)))
        .map(value => foldCase(label(value).label)),
    )
    return fieldItems(this.wb, { src: { model: true }, rows: [], cols: [], vals: [] }, field).filter(
      item => found.has(foldCase(item)) === areListed,
    )
  }
}

/** Whether an item's name means all items. */
export const isAll = (name: string): boolean => !name.includes('&')
