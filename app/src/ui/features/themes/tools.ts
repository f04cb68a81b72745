// What changes a workbook's theme. It loads when it is first called: `index.ts` has the names.
import { App } from '../../app.ts'
import { installApplyingThemes } from './apply.ts'
import { installCustomizingThemes } from './customize.ts'

export function installThemeTools(): void {
  installApplyingThemes(App)
  installCustomizingThemes(App)
}
