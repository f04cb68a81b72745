// The dialog that asks what to paste of the copied cells.
import type { PasteMode, PasteOptions } from '../../../engine/edit/blocks/index.ts'
import { extend } from '../../compose.ts'
import { chk, Dialogs, group, radios, side, stack } from '../../widgets/dialogs.ts'

const MODES = [
  ['all', 'All'],
  ['formulas', 'Formulas'],
  ['values', 'Values'],
  ['formats', 'Formats'],
  ['notes', 'Comments and Notes'],
  ['noBorders', 'All except borders'],
  ['colWidths', 'Column widths'],
  ['formulasNumFmt', 'Formulas and number formats'],
  ['valuesNumFmt', 'Values and number formats'],
] as const satisfies readonly (readonly [PasteMode, string])[]

const OPERATIONS = [
  ['none', 'None'],
  ['add', 'Add'],
  ['sub', 'Subtract'],
  ['mul', 'Multiply'],
  ['div', 'Divide'],
] as const

const operations = {
  /** Pastes a part of the copied cells, or computes with them. */
  async pasteSpecial(this: Dialogs): Promise<void> {
    const { app } = this
    if (!(await app.hasCopiedCells())) {
      await this.alert('Copy cells first, then use Paste Special.')
      return
    }
    const mode = radios(MODES, 'all')
    const operation = radios(OPERATIONS, 'none')
    const [blanks, skipsBlanks] = chk('Skip blanks')
    const [transpose, isTransposed] = chk('Transpose')
    const body = side(group('Paste', mode.element), stack(group('Operation', operation.element), blanks, transpose))
    const link = { label: 'Paste Link', run: () => void app.paste('link') }
    const paste = (): void => {
      const { value: op } = operation
      const options: PasteOptions = {
        skipBlanks: skipsBlanks.checked,
        transpose: isTransposed.checked,
        ...(op !== 'none' && { op }),
      }
      void app.paste(mode.value, options)
    }
    const buttons = [link, { label: 'OK', primary: true, run: paste }, { label: 'Cancel', value: null }]
    await this.modal('Paste Special', body, buttons).promise
  },
}
type PasteSpecial = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends PasteSpecial {}
}

export function installPasteSpecial(): void {
  extend(Dialogs, operations)
}
