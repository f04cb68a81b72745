// Charts and drawing objects lie over each other in one order. Records made by macros and other tools may have
// no place in it yet: such charts lie below everything, such objects where their list has them.
import type { Sheet } from '../../workbook/sheet.ts'
import type { Chart, DrawingObject } from '../records.ts'
import { isLine } from './index.ts'

/** A chart or an object of a sheet. */
export type Drawing = { k: 'chart'; o: Chart } | { k: 'obj'; o: DrawingObject }

/** Whether a drawing can be seen: it is neither hidden itself nor sized to nothing by hidden cells. */
export function isShown({ o }: Drawing): boolean {
  if (o.hidden) return false
  const isFlat = o.kind === 'shape' && isLine(String(o.shape)) ? o.w === 0 && o.h === 0 : o.w === 0 || o.h === 0
  return !(o.over && isFlat)
}

const BELOW_ALL = -1_000_000

/** A sheet's drawing objects; the records are those that the sheet keeps. */
export const objectsOf = (sheet: Sheet): DrawingObject[] => sheet.objects as DrawingObject[]

const placeOf = ({ o }: Drawing, i: number, from: number): number =>
  typeof o.z === 'number' && Number.isFinite(o.z) ? o.z : from + i

/** Everything that lies on a sheet, the lowest first. */
export function inOrder(sheet: Sheet): Drawing[] {
  const charts = sheet.charts.map((o, i) => ({ drawing: { k: 'chart', o } as const, i, from: BELOW_ALL }))
  const objects = objectsOf(sheet).map((o, i) => ({ drawing: { k: 'obj', o } as const, i, from: 0 }))
  return [...charts, ...objects]
    .map(({ drawing, i, from }) => ({ drawing, z: placeOf(drawing, i, from) }))
    .sort((a, b) => a.z - b.z)
    .map(({ drawing }) => drawing)
}

/** Gives everything its place by number, in the order in which it lies. */
function number(drawings: readonly Drawing[]): void {
  for (const [i, { o }] of drawings.entries()) o.z = i + 1
}

/** The place above everything. What has no place yet gets one first. */
export function nextZ(sheet: Sheet): number {
  const all = inOrder(sheet)
  if (all.some(({ o }) => typeof o.z !== 'number')) number(all)
  return all.reduce((most, { o }) => Math.max(most, o.z ?? 0), 0) + 1
}

export type OrderStep = 'front' | 'forward' | 'back' | 'backward'

/** Moves the drawings with some ids in the order: to an end of it, or past one neighbour that stays. */
export function reorder(sheet: Sheet, ids: ReadonlySet<string>, step: OrderStep): void {
  const all = inOrder(sheet)
  const moves = ({ o }: Drawing): boolean => ids.has(o.id)
  const moving = all.filter(moves)
  const staying = all.filter(drawing => !moves(drawing))
  if (step === 'front') number([...staying, ...moving])
  else if (step === 'back') number([...moving, ...staying])
  else {
    const up = step === 'forward'
    const list = up ? all.toReversed() : all
    // Seen from the end that they move to, each trades places with the neighbour before it.
    for (let i = 1; i < list.length; i++) {
      const [before, own] = [list[i - 1]!, list[i]!]
      if (moves(own) && !moves(before)) [list[i - 1], list[i]] = [own, before]
    }
    number(up ? list.toReversed() : list)
  }
}

/** Puts a drawing into the order directly above another one, or at the bottom. */
export function placeAbove(sheet: Sheet, id: string, below: string | null): void {
  const all = inOrder(sheet)
  const own = all.find(({ o }) => o.id === id)
  if (!own || id === below) return
  const others = all.filter(drawing => drawing !== own)
  const at = below === null ? 0 : others.findIndex(({ o }) => o.id === below) + 1
  number(others.toSpliced(at, 0, own))
}
