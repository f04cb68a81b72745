// What this reader knows of a sheet but doesn't bring along. Its user is told.
import type { RecordReaders } from './sheet-reading.ts'

const LISTS = 5

const says =
  (sentence: string): RecordReaders[number][1] =>
  (_, { globals }) =>
    globals.warnings.add(sentence)

const PLAIN_LISTS = 'Tables in this .xls file were opened as plain cells.'

/** Marks of headers that differ on some pages. */
const DIFFERENT = 3

export const LOSS_RECORDS: RecordReaders = [
  [
    0x089c,
    (fields, { globals }) =>
      fields.skip(28).u16() & DIFFERENT &&
      globals.warnings.add('Headers and footers of first or even pages in this .xls file were left out.'),
  ],
  [0x0866, says('Pictures in headers and footers of this .xls file were left out.')],
  [0x00b0, says('PivotTables in this .xls file were opened as cells with their last values.')],
  [0x01ad, says('Connections to data outside this .xls file were left out. Their last values were kept.')],
  ...[0x0872, 0x0878].map((type): RecordReaders[number] => [
    type,
    (fields, { globals }) => fields.skip(12).u16() === LISTS && globals.warnings.add(PLAIN_LISTS),
  ]),
]
