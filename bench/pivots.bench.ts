// Pivot tables over a million records, against a plain loop that groups and adds up the same cells.
import { computePivot, type PivotLayout } from '../app/src/engine/data/pivot/index.ts'
import { writeValues } from '../app/src/engine/edit/blocks/index.ts'
import { Workbook } from '../app/src/engine/index.ts'
import type { CellValue } from '../app/src/engine/types.ts'
import { expect, time } from './measure.ts'

const RECORDS = 1_000_000
const REGIONS = ['East', 'West', 'North', 'South', 'Centre']

/** Numbers that look random and are the same in every run. */
let seed = 1
const below = (n: number): number => {
  seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31
  return Math.floor(seed / 65_536) % n
}

const wb = new Workbook()
const sheet = wb.sheets[0]!
const values: CellValue[] = ['Region', 'Product', 'Year', 'Sales', 'Units']
for (let i = 0; i < RECORDS; i++) {
  values.push(REGIONS[below(5)]!, `Product ${below(40)}`, 2020 + below(5), below(100_000) / 100, below(20))
}
writeValues(sheet, { r: 0, c: 0 }, 5, values)

const plain = time(() => {
  const byRegion = new Map<CellValue, Map<CellValue, number>>()
  for (let r = 1; r <= RECORDS; r++) {
    const region = sheet.getValue(r, 0)
    const product = sheet.getValue(r, 1)
    let byProduct = byRegion.get(region)
    if (!byProduct) byRegion.set(region, (byProduct = new Map()))
    byProduct.set(product, (byProduct.get(product) ?? 0) + Number(sheet.getValue(r, 3)))
  }
})

const src = { s: sheet.uid, r1: 0, c1: 0, r2: RECORDS, c2: 4 }
const layout: PivotLayout = { src, rows: ['Region'], cols: ['Product'], vals: [{ f: 'Sales' }] }
const layOut = (changes: Partial<PivotLayout> = {}): void => void computePivot(wb, { ...layout, ...changes })
/** Another value in the source: everything is read again. */
const edit = (): void => void wb.setInput(sheet, 5, 3, below(100))

expect(
  'lay out a pivot table over 1,000,000 records, against a loop over the same cells',
  time(() => layOut(), edit) / plain,
  4,
)
const anotherField = (): void => {
  edit()
  layOut()
}
expect('the next field, against the same loop', time(() => layOut({ cols: ['Year'] }), anotherField) / plain, 2)
expect('hide an item, as a slicer does', time(() => layOut({ hidden: { Region: ['East'] } })) / plain, 2)
expect(
  'two fields inside each other, two values',
  time(
    () =>
      layOut({ rows: ['Region', 'Product'], cols: ['Year'], vals: [{ f: 'Sales' }, { f: 'Units', fn: 'average' }] }),
    edit,
  ) / plain,
  8,
)
