// What screen readers say of the sheet: the canvas itself has nothing to read.
import type { App } from '../app.ts'
import { $$, el } from './elements.ts'

/** Has screen readers say a text. */
export function say(app: App, text: string): void {
  const { wrap } = app.grid
  if (!wrap) return
  const spoken = $$('.spoken', wrap)[0] ?? el('div', { class: 'spoken', role: 'status' })
  if (!spoken.isConnected) wrap.append(spoken)
  spoken.textContent = text
}
