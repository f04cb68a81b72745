// All that runs macros in a window; it loads when there are some.
import type { App } from '../../app.ts'
import { installForms } from '../forms/index.ts'
import { installAsking } from './asking.ts'
import { installMacroButtons } from './buttons.ts'
import { installCodeEditor } from './code-editor/index.ts'
import { installMacroDialogs } from './dialogs.ts'
import { installEnvironment } from './env.ts'
import { installMacroEvents } from './events.ts'
import { installMacroFunctions } from './functions.ts'
import { installMacroKeys } from './keys.ts'
import { installOnTime } from './on-time.ts'
import { installPrograms } from './programs.ts'
import { installRunning } from './running.ts'
import { installMacroSecurity } from './security.ts'

export function installMacroHost(app: typeof App): void {
  installPrograms(app)
  installEnvironment(app)
  installAsking(app)
  installRunning(app)
  installMacroFunctions(app)
  installOnTime(app)
  installMacroSecurity(app)
  installMacroEvents(app)
  installMacroKeys(app)
  installMacroDialogs(app)
  installMacroButtons(app)
  installForms(app)
  installCodeEditor(app)
}
