// What a lesson is made of, and the words in which steps say what they look for in the window.
import type { Workbook } from '../../../engine/index.ts'
import type { App } from '../../app.ts'
import { area } from '../templates/draft.ts'
import type { Pointer } from './pointer.ts'
import type { Target } from './targets.ts'

export interface LessonStep {
  /** What to do, in one to three sentences; what stands between two stars is bold. */
  say: string
  /** What is highlighted meanwhile. */
  target?: Target
  /**
   * Whether the step is done, however it was done. It is asked four times a second and changes nothing. A step without
   * it is only read.
   */
  done?: (app: App) => boolean
  /**
   * Number of the earlier step whose result this one builds on, from 1: the lesson goes back there when that is gone.
   */
  needs?: number
  /** Puts the window in order when the step begins. */
  start?: (app: App) => void
  /** Does the step as a person would. */
  show?: (pointer: Pointer) => Promise<void>
}

export interface Lesson {
  /** Names the lesson in the user's progress, which is stored: never change it. */
  id: string
  title: string
  /** Minutes that it takes. */
  mins: number
  intro: string
  /** Makes the workbook to practise on. */
  data: () => Workbook
  /** Prepares it further once the window shows it; none of that can be undone. */
  setup?: (app: App) => void | Promise<void>
  steps: readonly LessonStep[]
}

// ---- what steps look for on the active sheet ----

export const valueAt = (app: App, address: string): unknown => {
  const { r1, c1 } = area(address)
  return app.sheet.getValue(r1, c1)
}
/** What was typed into a cell, in capitals and without blanks. */
export function typedAt(app: App, address: string): string {
  const { r1, c1 } = area(address)
  return (app.sheet.getCell(r1, c1)?.input ?? '').replace(/\s/g, '').toUpperCase()
}
export const hasDollars = (app: App, address: string): boolean => {
  const { r1, c1 } = area(address)
  return (app.sheet.getStyle(r1, c1).numFmt ?? '').includes('$')
}
export const isBold = (app: App, address: string): boolean => {
  const { r1, c1 } = area(address)
  return app.sheet.getStyle(r1, c1).bold === true
}

/** The active cell is one of some cells. */
export const activeIn =
  (address: string) =>
  (app: App): boolean => {
    const { r1, c1, r2, c2 } = area(address)
    const { r, c } = app.sel.active
    return r >= r1 && r <= r2 && c >= c1 && c <= c2
  }
/** Exactly these cells are selected. */
export const selected =
  (address: string) =>
  (app: App): boolean => {
    const { r1, c1, r2, c2 } = area(address)
    const { range } = app
    return range.r1 === r1 && range.c1 === c1 && range.r2 === r2 && range.c2 === c2
  }
