// The fields in which people say how a text is written, where they don't leave it to be found out.
import { DATE_ORDERS, DECIMALS, DELIMS, type Written, type WrittenAs } from '../../../engine/data/query/index.ts'
import { field, sel } from '../../widgets/dialogs.ts'

type Options = readonly (readonly [value: string, label: string])[]

const AUTO = 'auto'

/** A list that begins with finding out; it tells what was found so far. */
function autoList(options: Options, chosen: string | undefined, found: string | undefined): HTMLSelectElement {
  const known = options.find(([value]) => value === found)
  const label = `Detect automatically${known ? `: ${known[1]}` : ''}`
  return sel([[AUTO, label], ...options.filter(([value]) => value !== AUTO)], chosen ?? AUTO)
}

const orderOf = (dayFirst: boolean | undefined): string | undefined =>
  dayFirst === undefined ? undefined : dayFirst ? 'day' : 'month'

export interface WrittenFields {
  fields: ReturnType<typeof field>[]
  lists: HTMLSelectElement[]
  /** What is chosen; what is to be found out is left out. */
  readonly chosen: WrittenAs
}

/** Lists for the delimiter, the decimal sign and the order of dates, with what was chosen and found before. */
export function writtenFields(before: WrittenAs = {}, found: Written = {}): WrittenFields {
  const delimiters = autoList(DELIMS, before.delim, found.delim)
  const decimals = autoList(DECIMALS, before.decimal, found.decimal)
  const dates = autoList(DATE_ORDERS, orderOf(before.dayFirst), orderOf(found.dayFirst))
  return {
    fields: [field('Delimiter', delimiters), field('Decimals', decimals), field('Dates', dates)],
    lists: [delimiters, decimals, dates],
    get chosen() {
      const sign = DECIMALS.find(([value]) => value === decimals.value)?.[0]
      return {
        delim: delimiters.value,
        ...(sign && { decimal: sign }),
        ...(dates.value !== AUTO && { dayFirst: dates.value === 'day' }),
      }
    },
  }
}
