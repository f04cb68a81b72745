// Properties of a file that people or other programs added, and the mark of a final workbook, which is one of them.
import { isRecord } from './plain-data.ts'
import type { Workbook } from './workbook.ts'

export interface CustomProperty {
  name: string
  /** Kind of the value, such as "lpwstr" for text. */
  type: string
  value: string
}

const isProperty = (data: unknown): data is CustomProperty =>
  isRecord(data) && 'name' in data && 'type' in data && 'value' in data

/** The custom properties of a workbook; entries that say too little are left out. */
export const customPropertiesOf = ({ props }: Workbook): CustomProperty[] =>
  Array.isArray(props['custom']) ? props['custom'].filter(isProperty) : []

const FINAL = '_MarkAsFinal'

/** Whether an author has marked the workbook as final. */
export const isFinal = (wb: Workbook): boolean =>
  customPropertiesOf(wb).some(({ name, value }) => name === FINAL && /^(true|1)$/i.test(String(value)))

/** Marks a workbook as final, or takes the mark off. */
export function setFinal(wb: Workbook, final: boolean): void {
  const others = customPropertiesOf(wb).filter(({ name }) => name !== FINAL)
  wb.props['custom'] = final ? [...others, { name: FINAL, type: 'bool', value: 'true' }] : others
}
