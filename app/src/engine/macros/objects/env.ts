// What the object model asks of the window. The window builds one such record for its whole life; tests build a small
// one (see `testing.ts`). Nothing here takes a moment: what does returns a promise, and the macro waits for it.

import type { TableHabits } from '../../edit/lists/written-records.ts'
import type { Rect } from '../../types.ts'
import type { CellPos, Selection } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { Coroutine, FileReply, MacroValue, VObject } from '../language/index.ts'
import type { XUserForm } from './forms/user-form.ts'

/** What a macro changed, where it isn't the contents of cells. */
export type ChangeKind = 'style' | 'size' | 'objects' | 'table' | 'filter' | 'notes' | 'outline' | 'protect'

/** An event that the object model caused. `range` is a Range object. */
export interface FiredEvent {
  readonly sheet: Sheet
  readonly range?: VObject | undefined
}
export type EventName = 'change' | 'activate' | 'deactivate' | 'selection' | 'newsheet'

export interface Env {
  /** The workbook that the window shows now. */
  readonly wb: Workbook
  activeSheet(): Sheet
  /** Shows a sheet; raises error 1004 for a hidden one. Runs no events. */
  setActiveSheet(sheet: Sheet): void
  getSel(sheet: Sheet): Selection
  setSel(sheet: Sheet, ranges: readonly Readonly<Rect>[], active: Readonly<CellPos>): void

  /** Resolves with the number of the button. */
  msgBox(prompt: string, buttons: number, title: string): Promise<number>
  /** Resolves with the text, or null when the box was cancelled. */
  inputBox(prompt: string, title: string, initial: string): Promise<string | null>
  confirm(message: string): Promise<boolean>
  /** Resolves after this many milliseconds. */
  wait(ms: number): Promise<void>
  /** One line of Debug.Print. */
  print(text: string): void
  /** One step with a file, through the host; null in a window without one. */
  readonly fs: ((step: string, ...args: readonly (string | number | null)[]) => FileReply) | null
  /** The text of the status bar; null gives it back to the window. */
  status(text: string | null): void

  /** Cells, formats or records of a sheet changed; of a new table, `rect` is the row of its headings. */
  changed(sheet: Sheet, rect?: Readonly<Rect> | null, kind?: ChangeKind): void
  /** Sheets came, went, moved, or were hidden or renamed. */
  structureChanged(sheet?: Sheet): void
  viewChanged(sheet: Sheet): void
  /** In pixels. */
  windowSize(): { readonly width: number; readonly height: number }
  /** The event procedures that the workbook has for an event, to run inside the macro; null without any. */
  fire(event: EventName, info: FiredEvent): Coroutine<MacroValue | undefined> | null
  /** Finds again which rows the sheet's filters hide. */
  refilter(sheet: Sheet): void
  /** Fits columns or rows to their contents. */
  autofit(sheet: Sheet, axis: 'col' | 'row', first: number, last: number): void
  /** A macro copied cells: they go to the system's clipboard, too. */
  copied(sheet: Sheet, rect: Readonly<Rect>, cut: boolean): void
  clearClip(): void
  /** What the person copied before the macro ran, while it can be pasted. */
  pasteSource(): { readonly sheet: Sheet; readonly areas: readonly Readonly<Rect>[]; readonly cut: boolean } | null

  /** Name of the file, such as "Budget.quinta", or "Book1" for a new workbook. */
  workbookName(): string
  /** Its folder without the last separator; empty for a new workbook. */
  workbookPath(): string
  /** Resolves with whether it was saved. */
  save(): Promise<boolean>
  /** Asks the person where to save the workbook, or only a copy of it; resolves with whether it was saved. */
  saveAs(asCopy: boolean): Promise<boolean>
  /** Closes the window after the macro. `saveChanges` is undefined where the macro doesn't say. */
  close(saveChanges: boolean | undefined): void
  isSaved(): boolean
  setSaved(saved: boolean): void
  refreshAll(): Promise<void>
  openLink(address: string): void
  quit(): void

  defaultFont(): { readonly name: string; readonly size: number }
  userName(): string
  scrollTo(sheet: Sheet, r: number, c: number): void
  /** Plans a macro for a point in time, or cancels that plan; throws when there is none. */
  onTime(serial: number, procedure: string, schedule: boolean): void
  calcModeChanged(): void

  /** The design of a form module; without this, the module's own. */
  formDesign?(module: string): Readonly<Record<string, unknown>> | null
  /** Opens the window of a form, or brings it up to date; resolves when it closes. */
  showForm?(form: XUserForm, modal: boolean): Promise<unknown>
  closeForm?(form: XUserForm, hide: boolean): void
  /** Something that the window of a form shows has changed. */
  formChanged?(form: XUserForm): void
  /** Gives a control the focus; with `marks`, it marks the text that its state says. */
  focusControl?(form: XUserForm, name: string, marks?: boolean): void

  /** What tables do by themselves with what is written into them, or right below or beside them. */
  tableHabits(): TableHabits

  showFormulas(): boolean
  setShowFormulas(show: boolean): void
}
