// Names made of the labels that stand beside cells.
import { validName } from '../../../engine/workbook/names.ts'

/**
 * A label with "_" for every character that a name can't hold; names begin with no digit. What reads as a cell gets one
 * at its end: T1_, R_.
 */
export function nameFromLabel(label: string): string {
  const name = label.replace(/[^\p{L}\p{M}\p{N}_.]/gu, '_').replace(/^(?=\p{N})/u, '_')
  return name === '' || validName(name) ? name : `${name}_`
}
