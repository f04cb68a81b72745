// Another workbook comes into the window: who hears of it, and in which order.
import type { Workbook } from '../../../engine/index.ts'
import type { App } from '../../app.ts'

/** Who hears of other workbooks, the first first. Parts of macros are told once they have loaded. */
const ORDER = [
  // These finish their work in the old workbook.
  'recorder',
  'codeEditor',
  'forms',
  'programs',
  // At once, so that nothing saves the new one without its password.
  'passwords',
  'dataModel',
  'queries',
  'macros',
  'labels',
  'readOnly',
  'documentPanel',
  'analyzePane',
  // Pictures of the old workbook's drawings would keep all of it in memory.
  'chartPictures',
  'objectPictures',
] as const

/** What a feature does when another workbook comes into its window, from a file at a path or without one. */
export interface WorkbookListener {
  /** The old workbook is still there. */
  before?(app: App, wb: Workbook, path: string | null): void | Promise<void>
  /** The new one shows. */
  after?(app: App, wb: Workbook, path: string | null): void | Promise<void>
}

const listeners = new Map<string, WorkbookListener>()

/** Has a feature hear of other workbooks from now on. */
export function hearOfWorkbooks(name: (typeof ORDER)[number], listener: WorkbookListener): void {
  listeners.set(name, listener)
}

/** Tells all listeners that another workbook is about to come, or has come. */
export async function tellOfWorkbook(
  when: keyof WorkbookListener,
  app: App,
  wb: Workbook,
  path: string | null,
): Promise<void> {
  for (const name of ORDER) await listeners.get(name)?.[when]?.(app, wb, path)
}
