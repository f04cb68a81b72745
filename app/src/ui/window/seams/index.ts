// What features provide and others already call. Each row is an operation or a field with its type and a
// default that does no harm, so that grid, menus and keys work before the feature exists. Whoever calls more
// of a feature to come adds a row; a feature that is built defines its operations itself and deletes its
// rows here, and who calls them does not change.
import type { App } from '../../app.ts'
import { extendForNow } from '../../compose.ts'
import { Dialogs } from '../../widgets/dialogs.ts'
import { dialogs } from './dialogs.ts'
import { drawing } from './drawing.ts'
import { macros } from './macros.ts'
import { review } from './review.ts'
import { tools } from './tools.ts'

type Drawing = typeof drawing
type Review = typeof review
type Macros = typeof macros
type Tools = typeof tools
type MoreDialogs = typeof dialogs
declare module '../../app.ts' {
  interface App extends Drawing, Review, Macros, Tools {}
}
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends MoreDialogs {}
}

/** Gives window and dialogs the defaults; features put their own operations in the place of these. */
export function installSeams(app: typeof App): void {
  for (const defaults of [drawing, review, macros, tools]) {
    extendForNow(app, defaults)
  }
  extendForNow(Dialogs, dialogs)
}

export type { Pen } from './drawing.ts'
export type { TraceArrow } from './editing.ts'
