import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { Style } from '../types.ts'
import { setTableTheme, styleSpec, type TableLook, tableOverlay } from './table-look.ts'

const OFFICE = ['#4472C4', '#ED7D31', '#A5A5A5', '#FFC000', '#5B9BD5', '#70AD47']

const table = (style: string, more: Partial<TableLook> = {}): TableLook => ({
  r1: 0,
  c1: 0,
  r2: 4,
  c2: 2,
  header: true,
  totals: true,
  style,
  bandRows: true,
  bandCols: false,
  firstCol: false,
  lastCol: true,
  ...more,
})

/** Fill, font colour, "b" for bold, and the edges with their lines. */
function look(style: Style | null): string {
  const { fill = '-', color = '-', bold, borders = {} } = style ?? {}
  const edges = Object.entries(borders).map(([side, edge]) => `${side}:${edge?.style} ${edge?.color}`)
  return [fill, color, bold ? 'b' : '-', ...edges.sort()].join(' ')
}

test('a style gives header, bands, total and outline of a table their look', () => {
  setTableTheme('#000000', OFFICE)
  const cases: [style: string, r: number, c: number, expected: string][] = [
    ['TableStyleMedium2', 0, 1, '#4472C4 #FFFFFF b t:thin #8faadc'],
    ['TableStyleMedium2', 1, 0, '#dae3f3 - - b:thin #8faadc l:thin #8faadc'],
    ['TableStyleMedium2', 2, 1, '- - - b:thin #8faadc'],
    ['TableStyleMedium2', 3, 2, '#dae3f3 - b r:thin #8faadc'],
    ['TableStyleMedium2', 4, 1, '- - b b:thin #8faadc t:double #4472C4'],
    ['TableStyleMedium9', 1, 0, '#b4c7e7 - - b:thin #FFFFFF r:thin #FFFFFF'],
    ['TableStyleMedium9', 2, 0, '#dae3f3 - - b:thin #FFFFFF r:thin #FFFFFF'],
    ['TableStyleLight8', 0, 1, '#000000 #FFFFFF b t:thin #000000'],
    ['TableStyleMedium15', 0, 1, '#000000 #FFFFFF b b:medium #000000 t:thin #000000'],
    ['TableStyleDark9', 2, 1, '#fbe5d6 - -'],
    ['TableStyleDark1', 1, 1, '#404040 #FFFFFF -'],
    ['TableStyleLight22', 0, 0, look(tableOverlay(table('TableStyleLight15'), 0, 0))],
  ]
  for (const [style, r, c, expected] of cases) {
    assert.equal(look(tableOverlay(table(style), r, c)), expected, `${style} ${r},${c}`)
  }
  const striped = table('TableStyleMedium2', { bandRows: false, bandCols: true })
  assert.deepEqual(
    [0, 1, 2].map(c => tableOverlay(striped, 2, c)?.fill),
    ['#dae3f3', undefined, '#dae3f3'],
  )
  for (const name of [null, '', 'TableStyleLight0', 'TableStylelight1', 'My style', 'constructor']) {
    assert.equal(styleSpec(name), null)
  }
})

test('other theme colours give another look, the same ones keep it', () => {
  setTableTheme('#000000', OFFICE)
  const spec = styleSpec('TableStyleMedium2')
  assert.equal(setTableTheme('#000000', OFFICE), false)
  assert.equal(styleSpec('TableStyleMedium2'), spec)
  assert.equal(setTableTheme('#000000', ['#c0392b', ...OFFICE.slice(1)]), true)
  assert.equal(styleSpec('TableStyleMedium2')?.header.fill, '#C0392B')
})
