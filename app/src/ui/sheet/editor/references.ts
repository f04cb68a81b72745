// The cells that a formula text refers to, and where in the text each reference stands.

import { KEY } from '../../../engine/core/index.ts'
import { Tokenizer } from '../../../engine/parser/tokenizer.ts'
import { resolveSref } from '../../../engine/tables/index.ts'
import type { RefNode, SheetRect, SrefNode } from '../../../engine/types.ts'
import { cellsMeant } from '../../../engine/workbook/formula-references.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'

/** A reference of the formula being edited. */
export type EditedReference = SheetRect

interface FoundReference {
  start: number
  end: number
  range: EditedReference
}
interface HomeCell extends CellPos {
  sheet: Sheet
}

/** The cells a reference means to a formula in the home cell; null when there are none. */
function rangeOf(wb: Workbook, node: RefNode | SrefNode, { sheet, r, c }: HomeCell): EditedReference | null {
  if (node.deleted) return null
  if (node.t === 'sref') {
    const found = resolveSref(wb, node, sheet, r, c)
    return 'sheet' in found ? found : null
  }
  return cellsMeant(node, sheet)
}

/** The references of a formula text in order; null for other texts and while the formula cannot be read. */
export function findReferences(wb: Workbook, text: string, home: HomeCell): FoundReference[] | null {
  if (!text.startsWith('=')) return null
  const found: FoundReference[] = []
  const tokens = new Tokenizer(text, 1)
  try {
    for (let from = tokens.pos; ; from = tokens.pos) {
      const token = tokens.next()
      if (token.kind === 'eof') return found
      if (token.kind !== 'node' || token.value.t === 'name') continue
      const range = rangeOf(wb, token.value, home)
      const end = tokens.pos
      const start = end - text.slice(from, end).trimStart().length
      const result = range && text[end] === '#' ? range.sheet.spills.get(KEY(range.r1, range.c1)) : undefined
      if (result) found.push({ start, end: end + 1, range: { sheet: range!.sheet, ...result } })
      else if (range) found.push({ start, end, range })
    }
  } catch {
    // Not finished yet: the frames come back once it reads as a formula again.
    return null
  }
}
