// Custom views and sheet backgrounds, which load when they are first needed: `index.ts` has their names.
import { App } from '../../app.ts'
import { installBackgrounds } from './background.ts'
import { installCustomViews } from './custom-views.ts'

export function installViewDialogs(): void {
  installCustomViews(App)
  installBackgrounds(App)
}
