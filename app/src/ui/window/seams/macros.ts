// What the ribbon calls of macros, controls, forms and the other tools for developers.
import type { MenuItems } from '../../widgets/index.ts'

/** Where the code editor opens. */
export interface CodePlace {
  module?: string
  proc?: string
  /** Counts from 1. */
  line?: number
  /** Why that line is shown: the macro failed there, or it can't be read. */
  mark?: 'error' | 'compile'
  /** The module belongs to the personal project. */
  personal?: boolean
  /** The caret stands in the body of the procedure. */
  caretInside?: boolean
}

const state: {
  /** A click on a control selects it instead of running its macro. */
  designMode: boolean
} = { designMode: false }

export const macros = {
  ...state,

  /** Shows a UserForm of the workbook, and waits until it closes. */
  async showUserForm(_name: string): Promise<void> {},
  controlsMenu(): MenuItems {
    return []
  },
}
