// Workbooks to start from: each is built when it is asked for, with live formulas.
import type { Workbook } from '../../../engine/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { notesOf } from '../files/load-notes.ts'
import { budget } from './budget.ts'
import { calendar } from './calendar.ts'
import { expenses } from './expenses.ts'
import { inventory } from './inventory.ts'
import { invoice } from './invoice.ts'
import { loan } from './loan.ts'
import { timesheet } from './timesheet.ts'
import { toDo } from './to-do.ts'

export interface TemplateEntry {
  id: string
  title: string
  /** What it is for, in a few words. */
  about: string
  build: () => Workbook
}

export const TEMPLATES: readonly TemplateEntry[] = [
  { id: 'budget', title: 'Household budget', about: 'Plan and compare a month', build: budget },
  { id: 'invoice', title: 'Invoice', about: 'Adds itself up, with tax', build: invoice },
  { id: 'todo', title: 'To-do list', about: 'What is due, and who does it', build: toDo },
  { id: 'calendar', title: 'Calendar', about: 'Any month on one page', build: calendar },
  { id: 'expenses', title: 'Expense report', about: 'Receipts by day and kind', build: expenses },
  { id: 'timesheet', title: 'Timesheet', about: 'Hours of a week, with overtime', build: timesheet },
  { id: 'loan', title: 'Loan calculator', about: 'What it costs month by month', build: loan },
  { id: 'inventory', title: 'Inventory', about: 'Stock, its value, what to order', build: inventory },
]

/** A new workbook from a template; null when there is none of that id. */
export function buildTemplate(id: string): Workbook | null {
  const entry = TEMPLATES.find(template => template.id === id)
  if (!entry) return null
  const wb = entry.build()
  notesOf(wb).templateName = `${entry.title}1`
  return wb
}

const operations = { buildTemplate: async (id: string): Promise<Workbook | null> => buildTemplate(id) }
type Templates = typeof operations
declare module '../../app.ts' {
  interface App extends Templates {}
}

export function installTemplates(app: typeof App): void {
  extend(app, operations)
}
