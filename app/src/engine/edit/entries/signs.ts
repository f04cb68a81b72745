// Lists whose numbers are written with the signs of another country. In one with decimal commas, as many pages and
// letters have them, 220.500 € is no small amount.
import { listedAmount } from '../../core/index.ts'
import { havePoints, tabsIn, typedField } from '../../core/text-signs.ts'
import { PhoneColumns } from './phones.ts'

/** Rows that tell how the numbers of a list are written. */
const TELLING_ROWS = 1000

interface TypedList {
  /** The fields as they are typed here, null for those that stay as they are. */
  typed: readonly (readonly (string | null)[])[]
  /** The same with the fields that stay. */
  read: readonly (readonly string[])[]
  /** Its numbers have decimal commas. */
  haveCommas: boolean
}

/** How the fields of a list are typed here. */
export function asTypedHere(written: readonly (readonly string[])[]): TypedList {
  const fields = written.map(record => record.map(listedAmount))
  const start = fields.slice(0, TELLING_ROWS).map(record => record.map(field => field.trim()))
  const haveCommas = tabsIn(start.map(record => record.join('\t')).join('\n')).decimal === ','
  const width = start.reduce((most, record) => Math.max(most, record.length), 0)
  const column = (c: number): string[] => start.map(record => record[c] ?? '')
  const isForeign = Array.from({ length: width }, (_, c) => haveCommas || havePoints(column(c)))
  const phones = new PhoneColumns()
  const numbers = written.map((record, i) =>
    record.map((field, c) => {
      const typed = isForeign[c] ? typedField(field.trim(), ',') : fields[i]![c]!
      phones.add(c, field, typed)
      return typed
    }),
  )
  const typed = numbers.map(record => record.map((field, c) => (phones.has(c) ? null : field)))
  return { haveCommas, typed, read: typed.map((record, i) => record.map((field, c) => field ?? fields[i]![c]!)) }
}
