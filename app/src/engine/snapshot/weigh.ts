// About how much memory a snapshot holds beyond the one before it. Undo keeps a hundred steps, but not
// a hundred pictures or a hundred million cells.
import { Formula } from '../workbook/formula.ts'
import { CellGroup } from './cells.ts'

/** Nesting that is worth a look; what lies deeper weighs little. */
const DEEPEST = 12

function weighAt(data: unknown, earlier: unknown, depth: number): number {
  if (data === earlier) return 0
  if (typeof data === 'string') return 2 * data.length
  if (data instanceof CellGroup) return data.weight(earlier)
  // Formulas belong to the sheet as well.
  if (typeof data !== 'object' || data === null || data instanceof Formula || depth === DEEPEST) return 8
  if (ArrayBuffer.isView(data)) return data.byteLength
  let bytes = 32
  if (Array.isArray(data)) {
    const before: readonly unknown[] = Array.isArray(earlier) ? earlier : []
    for (let i = 0; i < data.length; i++) bytes += 8 + weighAt(data[i], before[i], depth + 1)
    return bytes
  }
  const before: object = typeof earlier === 'object' && earlier !== null ? earlier : {}
  for (const field in data) bytes += 8 + weighAt(Reflect.get(data, field), Reflect.get(before, field), depth + 1)
  return bytes
}

/** Bytes of plain data that it does not share with earlier data. */
export const weigh = (data: unknown, earlier: unknown): number => weighAt(data, earlier, 0)
