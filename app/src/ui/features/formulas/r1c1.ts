// Formulas shown and typed in R1C1 notation. Cells go on holding them in A1 notation: only the text changes that
// a person sees and types.
import { MAX_COLS, MAX_ROWS, quoteSheet } from '../../../engine/core/index.ts'
import { fromR1C1, toR1C1 } from '../../../engine/parser/r1c1.ts'
import { isFormulaInput } from '../../../engine/workbook/input.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { Editor } from '../../sheet/editor/index.ts'
import { meantText } from '../entry/typed-text.ts'

const operations = {
  /** Addresses are shown in R1C1 style. */
  r1c1(this: App): boolean {
    return this.options.r1c1
  },
  /** The address of cells as R1C1:R2C3. */
  addrText(this: App, r1: number, c1: number, r2 = r1, c2 = c1): string {
    const first = `R${r1 + 1}C${c1 + 1}`
    return r1 === r2 && c1 === c2 ? first : `${first}:R${r2 + 1}C${c2 + 1}`
  },
  /** A reference such as A1:B2 as people type it into the formula of a cell. */
  typedReference(this: App, reference: string, { r, c }: CellPos): string {
    return this.r1c1() ? toR1C1(`=${reference}`, r, c).slice(1) : reference
  },
}
type Notation = typeof operations
declare module '../../app.ts' {
  interface App extends Notation {}
}

/** A row or column as seen from another one. */
const part = (letter: 'R' | 'C', at: number, from: number): string => (at === from ? letter : `${letter}[${at - from}]`)
const joined = (first: string, last: string): string => (first === last ? first : `${first}:${last}`)

export function installR1C1(app: typeof App): void {
  extend(app, operations)
  wrap(
    Editor,
    'editText',
    previous =>
      function (r, c) {
        const text = previous.call(this, r, c)
        const { app } = this
        return app.r1c1() && app.sheet.getCell(r, c)?.isFormula ? toR1C1(text, r, c) : text
      },
  )
  wrap(
    Editor,
    'refText',
    previous =>
      function (r1, c1, r2, c2, sheet) {
        if (!this.app.r1c1()) return previous.call(this, r1, c1, r2, c2, sheet)
        const { home } = this
        const prefix = sheet.uid === home.uid ? '' : `${quoteSheet(sheet.name)}!`
        if (r1 === r2 && c1 === c2) ({ r2, c2 } = this.app.sheet.mergeAt(r1, c1) ?? { r2, c2 })
        const [row1, row2] = [part('R', r1, home.r), part('R', r2, home.r)]
        const [col1, col2] = [part('C', c1, home.c), part('C', c2, home.c)]
        if (r1 === 0 && r2 === MAX_ROWS - 1) return prefix + joined(col1, col2)
        if (c1 === 0 && c2 === MAX_COLS - 1) return prefix + joined(row1, row2)
        return prefix + joined(row1 + col1, row2 + col2)
      },
  )
  wrap(
    app,
    'commitEdit',
    'r1c1',
    previous =>
      function (home, text, options = {}) {
        const { r, c, uid } = home
        const meant = meantText(text)
        const numFmt = this.wb.sheetByUid(uid)?.getStyle(r, c).numFmt
        const isFormula = this.r1c1() && !options.picked && isFormulaInput(meant, numFmt)
        if (!isFormula) return previous.call(this, home, text, options)
        // In A1 notation it would look like another text than the edit began with.
        return this.editor.isUnchanged(home, text, options) || previous.call(this, home, fromR1C1(meant, r, c), options)
      },
  )
}
