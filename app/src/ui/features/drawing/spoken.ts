// What screen readers say of drawings: the canvas itself has nothing to read.
import type { App } from '../../app.ts'
import { $$, el } from '../../widgets/index.ts'

/** Has screen readers say a text. */
export function say(app: App, text: string): void {
  const spoken = $$('.spoken', app.grid.wrap)[0] ?? el('div', { class: 'spoken', role: 'status' })
  if (!spoken.isConnected) app.grid.wrap.append(spoken)
  spoken.textContent = text
}
