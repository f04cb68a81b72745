// Themes: the colours, fonts and effects that a workbook's cells, charts and shapes have in common.
import type { App } from '../../app.ts'
import { extendLater } from '../../compose.ts'
import { installThemeGalleries } from './gallery.ts'

export function installThemes(app: typeof App): void {
  installThemeGalleries(app)
  extendLater(
    app,
    ['applyColorSet', 'applyFontSet', 'applyThemePreset', 'customizeColorsDialog', 'customizeFontsDialog', 'setTheme'],
    async () => (await import('./tools.ts')).installThemeTools(),
  )
}
