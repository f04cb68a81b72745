// What cells held before a change, noted wherever contents are written, moved or deleted. Who lists
// changes learns of all of them, whichever command made them. What only follows a movement, such as the
// references of a formula, is no change.
import { isErr, KC, KEY, KR, Matrix } from '../core/index.ts'
import type { CellValue } from '../types.ts'
import type { Cell } from './cell.ts'
import { inputOf } from './input-text.ts'
import type { Sheet } from './sheet.ts'
import type { Shift } from './shift.ts'

/** What a cell holds: its value as text, and the input that gives the same in a cell without a format. */
export interface CellContent {
  readonly text: string | null
  readonly input: string | null
  /** It counts as changed also when the cell holds the same now. */
  readonly isListed?: boolean
}

const EMPTY: CellContent = { text: null, input: null }

function textOf(value: CellValue): string | null {
  if (value === null) return null
  return isErr(value) ? value.code : String(value)
}

/** What a cell holds. The value of a formula is its last result unless a newer one is given: nothing is computed. */
export function contentOfCell(cell: Cell | null | undefined, value?: CellValue): CellContent {
  if (!cell) return EMPTY
  if (!cell.formula) {
    return cell.value === null ? EMPTY : { text: textOf(cell.value), input: inputOf(cell.value, undefined) }
  }
  const { result } = cell
  const last = result instanceof Matrix ? (result.get(0, 0) as CellValue) : result
  return { text: textOf(value === undefined ? last : value), input: cell.input }
}

/** A cell that was written to, and what it held before. */
export interface Overwriting {
  sheet: Sheet
  r: number
  c: number
  before: CellContent
  /** It was deleted with its row or column. */
  isGone: boolean
}

export class Overwritten {
  private readonly cells = new Map<Sheet, Map<number, CellContent>>()
  private readonly gone: Overwriting[] = []

  private on(sheet: Sheet): Map<number, CellContent> {
    const known = this.cells.get(sheet) ?? new Map<number, CellContent>()
    this.cells.set(sheet, known)
    return known
  }

  /** Notes a cell that is about to be written to. What it held first counts. */
  note(cell: Cell): void {
    const known = this.on(cell.sheet)
    const { key } = cell
    if (!known.has(key)) known.set(key, contentOfCell(cell))
  }
  /** Notes a cell that gets the contents of another one; it held nothing. */
  noteEmpty(sheet: Sheet, r: number, c: number): void {
    const known = this.on(sheet)
    if (!known.has(KEY(r, c))) known.set(KEY(r, c), EMPTY)
  }

  /** Has a cell count as changed whatever it holds now. One that wasn't written to holds what it held. */
  alwaysList(sheet: Sheet, r: number, c: number): void {
    const known = this.on(sheet)
    const before = known.get(KEY(r, c)) ?? contentOfCell(sheet.getCell(r, c))
    known.set(KEY(r, c), { ...before, isListed: true })
  }

  /** Call it before whole rows or columns come or go: what was noted goes along, and what is deleted is noted. */
  follow(shift: Shift): void {
    const { sheet } = shift
    const known = this.on(sheet)
    const leave = (r: number, c: number, before: CellContent): void => {
      if (before.input !== null) this.gone.push({ sheet, r, c, before, isGone: true })
    }
    sheet.cells.each(cell => {
      if (cell.hasInput && !known.has(cell.key) && !shift.cell(cell.r, cell.c)) {
        leave(cell.r, cell.c, contentOfCell(cell))
      }
    })
    const before = [...known]
    known.clear()
    for (const [key, content] of before) {
      const [r, c] = [KR(key), KC(key)]
      const now = shift.cell(r, c)
      if (now) known.set(KEY(now.r, now.c), content)
      else leave(r, c, content)
    }
  }

  /** All that was noted, on sheets that are still there. */
  list(): Overwriting[] {
    const list = this.gone.filter(({ sheet }) => sheet.wb.sheets.includes(sheet))
    for (const [sheet, cells] of this.cells) {
      if (!sheet.wb.sheets.includes(sheet)) continue
      for (const [key, before] of cells) list.push({ sheet, r: KR(key), c: KC(key), before, isGone: false })
    }
    return list
  }
}
