// What a window must know when it takes a workbook over: whether its user went on.
import type { App } from '../../app.ts'

/** Tells later whether someone began to type or save since: that work must not make room for a file. */
export function watchTyping(app: App): () => boolean {
  const { edits } = app
  return () => app.edits !== edits || app.isTyping() || app.asksForName
}
