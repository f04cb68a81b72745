// What the ribbon calls of macros, controls, forms and the other tools for developers.
import type { MenuItems } from '../../widgets/index.ts'

const state: {
  /** The running macro recorder. */
  recorder: object | null
  /** Recorded references are relative to the active cell. */
  recRelative: boolean
  /** A click on a control selects it instead of running its macro. */
  designMode: boolean
} = { recorder: null, recRelative: false, designMode: false }

export const macros = {
  ...state,

  macrosDialog(): void {},
  toggleRecording(): void {},
  toggleRelRefs(): void {},
  macroSecurityDialog(): void {},
  openVbe(): void {},
  viewCodeForSheet(): void {},
  runDialog(): void {},
  controlsMenu(): MenuItems {
    return []
  },
  insertButtonMode(): void {},
  devPropsDialog(): void {},
  toggleDocPanel(show?: boolean): void {},
}
