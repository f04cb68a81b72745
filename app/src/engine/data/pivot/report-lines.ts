// What the rows and columns of a report stand for, read from the headings and labels on its sheet. People who refer to
// its cells go by these, and the data may say something else by now.
import { foldCase } from '../../core/index.ts'
import { numbersFrom } from '../../core/numbers.ts'
import { formatValue } from '../../format/index.ts'
import type { CellValue, Rect } from '../../types.ts'
import { itemNameOf, ofField, type Pivot, type PivotValue, valCaption } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Items by their fields, the outermost first. A grand total has none. */
export type Path = readonly (readonly [field: string, label: string])[]

/** What a cell of a report says, wherever it stands. */
export type Meaning =
  | { value: string; of: Path }
  /** The name of the last item. */
  | { item: Path }
  | { total: Path; on: 'rows' | 'cols' }
  | { heading: string; of: Path }
  | { filter: string; c: number }
  /** Any other heading: rows above the first one of items, and columns from the left. */
  | { up: number; c: number }

/** A value field, whatever its caption: the same field summed up in the same way. */
const valueKey = ({ f, fn = 'sum', show = 'normal', measure = false }: PivotValue): string =>
  JSON.stringify([f, measure, fn, show])
/** Whether two value fields sum up the same field, in different ways. */
export function sumUpOne(a: string, b: string): boolean {
  const fieldOf = (key: string): string => JSON.stringify(JSON.parse(key.replace(/\d+$/, '')).slice(0, 2))
  return fieldOf(a) === fieldOf(b)
}
const keyOf = (path: Path): string => JSON.stringify(path.map(([field, label]) => [field, foldCase(label)]))

/**
 * A row or column as a text that is the same wherever it stands: a heading, labels, or items with their value field.
 */
export type Line = string
/** In the place of a value field, for rows without numbers. */
const NAME = 'name'
const lineOf = (key: string, value?: string): Line => JSON.stringify(value === undefined ? [key] : [key, value])
const itemLine = (path: Path, value?: string): Line => lineOf(keyOf(path), value)
/** The items of a row or column; null for headings and labels. */
export function pathOf(line: Line): Path | null {
  const [key] = JSON.parse(line) as unknown[]
  return typeof key === 'string' && key.startsWith('[') ? (JSON.parse(key) as Path) : null
}
/** The row that only names the items of another one, whose figures stand below it. */
export function nameLine(line: Line): Line | null {
  const path = pathOf(line)
  return path && itemLine(path, NAME)
}
/** Whether a row only names its items. */
const hasNoNumbers = (line: Line): boolean => line.endsWith(`,"${NAME}"]`)
/** The value field of a column; undefined for labels. */
export function valueIn(line: Line | undefined): string | undefined {
  if (line === undefined || !pathOf(line)) return undefined
  const [, value] = JSON.parse(line) as [string, string?]
  return value
}
/** A column of the same items with another value field. */
export function withValue(line: Line, change: (value: string) => string): Line {
  const [key, value] = JSON.parse(line) as unknown[]
  return pathOf(line) && typeof value === 'string' ? JSON.stringify([key, change(value)]) : line
}

/** The fields of which totals give the order, and not labels. */
const rankedOf = ({ sort }: Pivot, fields: readonly string[]): string[] =>
  fields.filter(field => ofField(sort, field)?.v !== undefined)

/** For each line, how many up to there stand right beside the total of their items, or are it. */
function countTotals(keys: readonly (Line | undefined)[]): Uint32Array {
  const counts = new Uint32Array(keys.length)
  const paths = Array.from(keys, key => (key === undefined || hasNoNumbers(key) ? null : pathOf(key)))
  for (let i = 1; i < keys.length; i++) {
    const [a, b] = [paths[i - 1], paths[i]]
    const isTotal = a && b && a.length !== b.length && String(a.slice(0, b.length)) === String(b.slice(0, a.length))
    counts[i] = counts[i - 1]! + (isTotal ? 1 : 0)
  }
  return counts
}

/** For each line, how many before it have the figures of more items in one another than `depth`. */
function countDeeper(keys: readonly (Line | undefined)[], depth: number): Uint32Array {
  const counts = new Uint32Array(keys.length + 1)
  for (let i = 0; i < keys.length; i++) {
    const key = keys[i]
    const isDeeper = key !== undefined && !hasNoNumbers(key) && (pathOf(key)?.length ?? 0) > depth
    counts[i + 1] = counts[i]! + (isDeeper ? 1 : 0)
  }
  return counts
}

/** The rows or the columns of a report. */
export class Lines {
  /** From the outermost one on; none where there are only values. */
  readonly fields: readonly string[]
  /** The fields of which totals give the order, and not labels. */
  readonly ranked: readonly string[]
  readonly keys: (Line | undefined)[] = []
  /** The first and the last one that belong to items. */
  first = Infinity
  last = -1
  private readonly places = new Map<Line, number>()
  private totals: Uint32Array | null = null
  private readonly deeper: Uint32Array[] = []
  private valuesRead: readonly (string | undefined)[] | null = null

  constructor(fields: readonly string[] = [], ranked: readonly string[] = []) {
    this.fields = fields
    this.ranked = ranked
  }
  get field(): string | undefined {
    return this.fields[0]
  }
  /** Whether a line would have a place here, if its items showed. */
  hasFieldsOf(key: Line): boolean {
    return pathOf(key)?.every(([field], level) => field === this.fields[level]) ?? true
  }
  add(at: number, key: Line, isItem: boolean): void {
    this.keys[at] = key
    if (!this.places.has(key)) this.places.set(key, at)
    if (!isItem) return
    this.first = Math.min(this.first, at)
    this.last = Math.max(this.last, at)
  }
  find(key: Line): number | undefined {
    return this.places.get(key)
  }
  /** Whether one of some lines next to each other is the total of others among them. */
  holdTotals(from: number, to: number): boolean {
    this.totals ??= countTotals(this.keys)
    return this.totals[to]! > this.totals[from]!
  }
  /** The value field of each column; ranges of many formulas ask for those of the same ones. */
  get values(): readonly (string | undefined)[] {
    this.valuesRead ??= this.keys.map(valueIn)
    return this.valuesRead
  }
  /** How many items stand in one another among some lines next to each other, of which the outer ones may not show. */
  depthOf(from: number, to: number): number {
    const hasDeeper = (depth: number): boolean => {
      const counts = (this.deeper[depth] ??= countDeeper(this.keys, depth))
      return counts[to + 1]! > counts[from]!
    }
    let depth = 0
    while (hasDeeper(depth)) depth++
    return depth
  }
  /** The same ones with other keys. */
  map(change: (key: Line) => Line): Lines {
    const lines = new Lines(this.fields, this.ranked)
    for (const [i, key] of this.keys.entries()) {
      if (key !== undefined) lines.add(i, change(key), i >= this.first && i <= this.last)
    }
    return lines
  }
}

/** A record with the fields that its report shows: its data may have lacked some. */
function asLaidOut(record: Pivot): Pivot {
  const missing = new Set(record.missing)
  const held = (fields: readonly string[]): string[] => fields.filter(field => !missing.has(field))
  const { rows, cols, filters, vals } = record
  return {
    ...record,
    rows: held(rows),
    cols: held(cols),
    filters: held(filters),
    vals: vals.filter(({ f }) => !missing.has(f)),
  }
}
/** How many columns of a report hold labels, and its first rows of headings and of items. */
function layoutOf({ rows, cols, vals, layout, anchor, top = 0 }: Pivot): {
  labelCols: number
  head: number
  body: number
} {
  const head = anchor.r + top
  return {
    labelCols: rows.length > 0 ? (layout === 'tabular' ? rows.length : 1) : cols.length > 0 ? 1 : 0,
    head,
    body: head + (cols.length > 0 ? 1 + cols.length + (vals.length > 1 ? 1 : 0) : 1),
  }
}
/** The row of the grand total, if a report has one. */
const grandRowOf = ({ rows, vals, grandRows, out }: Pivot): number | null =>
  (rows.length === 0 ? vals.length === 0 : grandRows === false) ? null : out!.r2

function textAt(sheet: Sheet, r: number, c: number): string | null {
  const value: CellValue = sheet.getValue(r, c)
  return value === null || value === '' || typeof value === 'object' ? null : String(value)
}

/** The first and the last row of a report's items; null while it shows none, and without fields in its rows. */
export function itemRows(sheet: Sheet, record: Pivot): Pick<Rect, 'r1' | 'r2'> | null {
  const pivot = asLaidOut(record)
  const { rows, anchor, out } = pivot
  if (rows.length === 0 || !out) return null
  const { labelCols, body } = layoutOf(pivot)
  const isBlank = (r: number): boolean =>
    numbersFrom(anchor.c, anchor.c + labelCols - 1).every(c => textAt(sheet, r, c) === null)
  let [r1, r2] = [body, (grandRowOf(pivot) ?? out.r2 + 1) - 1]
  while (r1 <= r2 && isBlank(r1)) r1++
  while (r1 <= r2 && isBlank(r2)) r2--
  return r1 <= r2 ? { r1, r2 } : null
}

/** A report as its cells tell of it. */
export class ReportLines {
  readonly rows: Lines
  readonly cols: Lines
  /** The value fields, each as a text that says how it is summed up. */
  readonly vals: readonly string[]
  private readonly sheet: Sheet
  private readonly pivot: Pivot
  /** What each row sums up, and each column; undefined for headings and labels. */
  private readonly rowPaths: (Path | undefined)[] = []
  private readonly colPaths: ({ path: Path; v: number } | undefined)[] = []
  private readonly numbers = { rows: new Map<string, number>(), cols: new Map<string, number>() }
  private readonly sayings: { r: number; c: number; meaning: Meaning }[] = []
  /** The same by their cells and by what they say, once someone asks: most readers want only the rows. */
  private meanings: ReadonlyMap<string, Meaning> | null = null
  private said: ReadonlyMap<string, { r: number; c: number }> | null = null
  private readonly labelCols: number
  /** The first rows of headings and of items. */
  private readonly head: number
  private readonly body: number

  /** Reads a report as it stands on its sheet. The record is the one that laid it out. */
  constructor(sheet: Sheet, record: Pivot) {
    this.pivot = asLaidOut(record)
    this.sheet = sheet
    const { rows, cols, filters, vals, anchor } = this.pivot
    this.vals = vals.map((value, i) => {
      const key = valueKey(value)
      const before = vals.slice(0, i).filter(other => valueKey(other) === key).length
      return before > 0 ? `${key}${before}` : key
    })
    this.rows = new Lines(rows, rankedOf(record, rows))
    this.cols = new Lines(cols, rankedOf(record, cols))
    const { labelCols, head, body } = layoutOf(this.pivot)
    this.labelCols = labelCols
    this.head = head
    this.body = body
    if (rows.length + cols.length + vals.length === 0 || !record.out) return
    for (const [i, field] of filters.entries()) this.readFilter(anchor.r + i, field)
    this.readColumns()
    if (this.pivot.layout === 'tabular') this.readTabular()
    else this.readCompact()
  }

  private text(r: number, c: number): string | null {
    return textAt(this.sheet, r, c)
  }
  /** What the total of an item is called that a cell names. */
  private totalName(r: number, c: number): string {
    const { numFmt } = this.sheet.getStyle(r, c)
    const value = this.sheet.getValue(r, c)
    return `${typeof value === 'number' && numFmt ? formatValue(value, numFmt).text : this.text(r, c)} Total`
  }
  /** An item by the text that stands for it. */
  private item(field: string, text: string): readonly [string, string] {
    const own = ofField(this.pivot.labels, field)
    const label = own && Object.keys(own).find(label => itemNameOf(this.pivot, field, label) === text)
    return [field, label ?? text]
  }
  private say(r: number, c: number, meaning: Meaning): void {
    this.sayings.push({ r, c, meaning })
  }

  private readFilter(r: number, field: string): void {
    const { c } = this.pivot.anchor
    this.rows.add(r, JSON.stringify(['filter', field]), false)
    for (const i of [0, 1]) this.say(r, c + i, { filter: field, c: i })
  }

  private readColumns(): void {
    const { anchor, out, cols, vals, subtotals, grandCols } = this.pivot
    for (let r = this.head; r < this.body; r++) this.rows.add(r, JSON.stringify(['head', this.body - r]), false)
    for (let i = 0; i < this.labelCols; i++) this.cols.add(anchor.c + i, JSON.stringify(['labels', i]), false)
    const each = Math.max(1, vals.length)
    const first = anchor.c + this.labelCols
    const caption = vals.length > 1 ? valCaption(this.pivot, vals[0]!) : null
    let open: Path = []
    /** What the totals of the open items are called. */
    const totals: string[] = []
    for (let c = first; c <= out!.c2; c += each) {
      const isGrand = cols.length === 0 || (grandCols !== false && c + each > out!.c2)
      const texts = cols.map((_, level) => this.text(this.head + 1 + level, c))
      const from = isGrand ? 0 : texts.findIndex(text => text !== null)
      const own: (readonly [string, string])[] = isGrand || from < 0 ? [] : open.slice(0, from)
      let isTotal = isGrand
      for (let level = from; !isGrand && level >= 0 && level < cols.length; level++) {
        const text = texts[level]!
        if (text === null || (text === caption && level > from)) break
        const outer = open[level]
        const r = this.head + 1 + level
        // An item may be called like the total of another one, but has others inside.
        const isLast = level < cols.length - 1 && (texts[level + 1] === null || texts[level + 1] === caption)
        isTotal = subtotals !== false && isLast && outer !== undefined && text === totals[level]
        own.push(isTotal ? outer! : this.item(cols[level]!, text))
        if (!isTotal) totals[level] = this.totalName(r, c)
        this.say(r, c, isTotal ? { total: own, on: 'cols' } : { item: own.slice() })
      }
      if (isGrand && cols.length > 0) this.say(this.head + 1, c, { total: [], on: 'cols' })
      if (!isTotal) open = own
      for (const [v, key] of this.vals.entries()) {
        this.colPaths[c + v] = { path: own, v }
        this.numbers.cols.set(`${keyOf(own)} ${key}`, c + v)
        this.cols.add(c + v, itemLine(own, key), !isGrand || cols.length === 0)
        if (cols.length === 0 || vals.length > 1) this.say(this.body - 1, c + v, { heading: key, of: own })
      }
    }
  }

  /** Notes what a row sums up; `hasNumbers` is false where only its label shows. */
  private addRow(r: number, path: Path, hasNumbers = true): void {
    const isItem = path.length > 0 || this.pivot.rows.length === 0
    const key = keyOf(path)
    this.rows.add(r, lineOf(key, hasNumbers ? undefined : NAME), isItem)
    if (!hasNumbers) return
    this.rowPaths[r] = path
    this.numbers.rows.set(key, r)
  }
  /** The row of the grand total, if there is one. */
  private get grandRow(): number | null {
    const { rows, cols, anchor } = this.pivot
    const r = grandRowOf(this.pivot)
    if (r === null) return null
    this.addRow(r, [])
    if (rows.length > 0 || cols.length > 0) this.say(r, anchor.c, { total: [], on: 'rows' })
    return r
  }

  private readCompact(): void {
    const { rows, anchor, out, subtotals, levels } = this.pivot
    const end = this.grandRow ?? out!.r2 + 1
    // Reports of files have only their indents.
    const levelAt = (r: number): number =>
      levels ? parseInt(levels.charAt(r - this.body), 36) || 0 : (this.sheet.getStyle(r, anchor.c).indent ?? 0)
    const depthAt = (r: number): number => (r < end ? levelAt(r) : 0)
    let open: Path = []
    for (let r = this.body; r < end; r++) {
      const text = this.text(r, anchor.c)
      const depth = Math.min(depthAt(r), open.length, rows.length - 1)
      if (text === null || depth < 0) continue
      open = [...open.slice(0, depth), this.item(rows[depth]!, text)]
      this.say(r, anchor.c, { item: open })
      this.addRow(r, open, subtotals !== false || depthAt(r + 1) <= depth)
    }
  }
  private readTabular(): void {
    const { rows, anchor, out, subtotals } = this.pivot
    const end = this.grandRow ?? out!.r2 + 1
    let open: Path = []
    /** What the totals of the open items are called. */
    const totals: string[] = []
    for (let r = this.body; r < end; r++) {
      const texts = rows.map((_, level) => this.text(r, anchor.c + level))
      const from = texts.findIndex(text => text !== null)
      if (from < 0) continue
      const isTotal = subtotals !== false && from < rows.length - 1 && texts[from] === totals[from]
      if (isTotal && texts[from + 1] === null) {
        const path = open.slice(0, from + 1)
        this.say(r, anchor.c + from, { total: path, on: 'rows' })
        this.addRow(r, path)
        continue
      }
      const own = open.slice(0, from)
      for (let level = from; level < rows.length && texts[level] !== null; level++) {
        own.push(this.item(rows[level]!, texts[level]!))
        totals[level] = this.totalName(r, anchor.c + level)
        this.say(r, anchor.c + level, { item: own.slice() })
      }
      open = own
      this.addRow(r, own)
    }
  }

  /** What a cell says; null for blank ones and those outside. */
  meaningAt(r: number, c: number): Meaning | null {
    this.meanings ??= new Map(this.sayings.map(({ r, c, meaning }) => [`${r},${c}`, meaning]))
    const said = this.meanings.get(`${r},${c}`)
    if (said) return said
    const col = this.colPaths[c]
    const row = this.rowPaths[r]
    if (row && col) return { value: this.vals[col.v]!, of: [...row, ...col.path] }
    const isHeading = r >= this.head && r < this.body && this.text(r, c) !== null
    return isHeading ? { up: this.body - r, c: c - this.pivot.anchor.c } : null
  }

  /** Where a cell stands that says this; null when none does. Fields may have gone from rows to columns. */
  placeOf(meaning: Meaning): { r: number; c: number } | null {
    if ('up' in meaning) {
      const r = this.body - meaning.up
      return r >= this.head && this.body > this.head ? { r, c: this.pivot.anchor.c + meaning.c } : null
    }
    if (!('value' in meaning)) {
      // Of several cells that say the same the first one counts.
      this.said ??= new Map(this.sayings.toReversed().map(({ r, c, meaning }) => [textOf(meaning), { r, c }]))
      return this.said.get(textOf(meaning)) ?? null
    }
    const rows = this.pathOn(this.pivot.rows, meaning.of)
    const cols = this.pathOn(this.pivot.cols, meaning.of)
    if (!rows || !cols || rows.length + cols.length < meaning.of.length) return null
    const r = this.numbers.rows.get(keyOf(rows))
    const c = this.numbers.cols.get(`${keyOf(cols)} ${meaning.value}`)
    return r === undefined || c === undefined ? null : { r, c }
  }
  /** Whether there would be a place for it, if its items showed. */
  hasFieldsOf(meaning: Meaning): boolean {
    const items =
      'item' in meaning ? meaning.item : 'total' in meaning ? meaning.total : 'of' in meaning ? meaning.of : []
    const [rows, cols] = [this.pathOn(this.pivot.rows, items), this.pathOn(this.pivot.cols, items)]
    const hasValue = !('value' in meaning) || this.vals.includes(meaning.value)
    return hasValue && !!rows && !!cols && rows.length + cols.length === items.length && items.length > 0
  }
  /** The items of some fields in the order of these; null when one is missing between them. */
  private pathOn(fields: readonly string[], items: Path): Path | null {
    const own = fields.map(field => items.find(([name]) => name === field))
    const count = own.filter(item => item !== undefined).length
    return own.slice(0, count).some(item => item === undefined) ? null : own.slice(0, count).map(item => item!)
  }
}

/** A meaning as a text that only the same one has. */
function textOf(meaning: Meaning): string {
  const folded = (path: Path): string => keyOf(path)
  if ('item' in meaning) return `item ${folded(meaning.item)}`
  if ('total' in meaning) return `total ${meaning.on} ${folded(meaning.total)}`
  if ('heading' in meaning) return `heading ${meaning.heading} ${folded(meaning.of)}`
  return JSON.stringify(meaning)
}
