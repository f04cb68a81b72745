// Sheets and charts for tests.

import { layOutChart, newChart, readChart, type Scene } from '../../drawing/chart/index.ts'
import type { TextMark } from '../../drawing/chart/scene.ts'
import type { Chart, ChartType } from '../../drawing/records.ts'
import { type Sheet, Workbook } from '../../index.ts'
import { DEFAULT_THEME } from '../../styles/themes.ts'
import type { Rect } from '../../types.ts'
import { seriesFromRange } from './index.ts'

/** A sheet with rows of inputs from A1 on, and the rectangle that they fill. */
export function sheetWith(...rows: string[]): { sheet: Sheet; rect: Rect } {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const cells = rows.map(row => row.split('|'))
  wb.batch(() => {
    for (const [r, line] of cells.entries()) for (const [c, input] of line.entries()) wb.setInput(sheet, r, c, input)
  })
  return { sheet, rect: { r1: 0, c1: 0, r2: rows.length - 1, c2: cells[0]!.length - 1 } }
}

export const measure = (text: string, size: number): number => text.length * size * 0.5

export function chartOf(sheet: Sheet, rect: Rect, type: ChartType, sub: string, fields: Partial<Chart> = {}): Chart {
  const made = newChart(type, sub, seriesFromRange(sheet, rect, { type }), rect, { r: 0, c: 0, dx: 0, dy: 0 })
  return { ...made, ...fields }
}
export function sceneOf(sheet: Sheet, chart: Chart, w = 480, h = 288): Scene {
  return layOutChart(readChart(chart, sheet, DEFAULT_THEME), w, h, measure)
}
export const textsOf = ({ marks }: Scene): string[] =>
  marks.filter((mark): mark is TextMark => mark.t === 'text').map(({ text }) => text)
