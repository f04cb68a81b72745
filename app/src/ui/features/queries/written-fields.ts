// The fields in which people say how a text is written, where they don't leave it to be found out.
import { DATE_ORDERS, DECIMALS, DELIMS, type WrittenAs } from '../../../engine/data/query/index.ts'
import { field, sel } from '../../widgets/dialogs.ts'

const AUTO = ['auto', 'Detect automatically'] as const

export interface WrittenFields {
  fields: ReturnType<typeof field>[]
  lists: HTMLSelectElement[]
  /** What is chosen; what is to be found out is left out. */
  readonly chosen: WrittenAs
}

/** Lists for the delimiter, the decimal sign and the order of dates, beginning with what was chosen before. */
export function writtenFields({ delim = 'auto', decimal, dayFirst }: WrittenAs): WrittenFields {
  const delimiters = sel(DELIMS, delim)
  const decimals = sel([AUTO, ...DECIMALS], decimal ?? 'auto')
  const dates = sel([AUTO, ...DATE_ORDERS], dayFirst === undefined ? 'auto' : dayFirst ? 'day' : 'month')
  return {
    fields: [field('Delimiter', delimiters), field('Decimals', decimals), field('Dates', dates)],
    lists: [delimiters, decimals, dates],
    get chosen() {
      const sign = DECIMALS.find(([value]) => value === decimals.value)?.[0]
      return {
        delim: delimiters.value,
        ...(sign && { decimal: sign }),
        ...(dates.value !== 'auto' && { dayFirst: dates.value === 'day' }),
      }
    },
  }
}
