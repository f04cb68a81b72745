// The pane for borders: the edges around each selected range, the lines between its cells and the diagonals of
// all of them. The preview shows the range as at most four cells, and its lines are set by clicking them.
import { edgeAt } from '../../../../engine/edit/shared-edges.ts'
import {
  BORDER_LINES,
  BORDER_STYLES,
  type BorderLine,
  type BorderStyle,
} from '../../../../engine/styles/border-lines.ts'
import type { BorderEdge, BorderSide, Borders, Rect, StylePatch } from '../../../../engine/types.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import { button, colorField, field, fields, group, remark, rowList, side, stack } from '../../../widgets/dialogs.ts'
import { icon } from '../../../widgets/icons/index.ts'
import { el } from '../../../widgets/index.ts'
import type { StyleChange } from '../formats.ts'
import type { Start } from './start.ts'

/** Edges of the range, its diagonals and the lines between its cells. */
type Line = BorderSide | 'insideH' | 'insideV'
type Lines = Map<Line, BorderEdge>

const EDGES: readonly (readonly [BorderSide, label: string, icon: string])[] = [
  ['t', 'Top', 'bTop'],
  ['b', 'Bottom', 'bBottom'],
  ['l', 'Left', 'bLeft'],
  ['r', 'Right', 'bRight'],
  ['dd', 'Diagonal down', 'bDiagDown'],
  ['du', 'Diagonal up', 'bDiagUp'],
]
const SIDES = EDGES.map(([edge]) => edge)

// ---- drawing ----

/** Where each line runs in the preview. */
const PLACES: { readonly [line in Line]: readonly [x1: number, y1: number, x2: number, y2: number] } = {
  t: [20, 20, 180, 20],
  b: [20, 120, 180, 120],
  l: [20, 20, 20, 120],
  r: [180, 20, 180, 120],
  insideH: [20, 70, 180, 70],
  insideV: [100, 20, 100, 120],
  dd: [20, 20, 180, 120],
  du: [20, 120, 180, 20],
}

/** One line, or two beside each other, as markup of a picture. */
function drawLine([x1, y1, x2, y2]: (typeof PLACES)[Line], { style, color }: BorderEdge): string {
  const { width, dash }: BorderLine = BORDER_LINES[style]
  const look = `stroke-width="${width}" stroke-dasharray="${dash?.join(' ') ?? 'none'}"`
  const stroke = color && /^#[\da-f]{3,8}$/i.test(color) ? `stroke="${color}"` : ''
  const at = (shift: number): string => {
    const [dx, dy] = x1 === x2 ? [shift, 0] : [0, shift]
    return `<line x1="${x1 + dx}" y1="${y1 + dy}" x2="${x2 + dx}" y2="${y2 + dy}" ${look} ${stroke}/>`
  }
  return style === 'double' ? at(-1.5) + at(1.5) : at(0)
}

const sampleOf = (style: BorderStyle): HTMLElement =>
  el('span', {
    title: BORDER_LINES[style].label,
    html: `<svg class="lines" width="86" height="8">${drawLine([0, 4, 86, 4], { style })}</svg>`,
  })

/** The line of the preview that a click means; the diagonals have only their buttons. */
function lineAt(x: number, y: number, severalRows: boolean, severalColumns: boolean): Line | null {
  if (y < 30) return 't'
  if (y > 110) return 'b'
  if (x < 30) return 'l'
  if (x > 170) return 'r'
  if (severalRows && Math.abs(y - 70) < 10) return 'insideH'
  return severalColumns && Math.abs(x - 100) < 10 ? 'insideV' : null
}

// ---- what the lines do to cells ----

/**
 * The borders of each cell by its place in its range. Edges that the dialog does not have are taken away, except
 * between cells, where only lines that were set change anything.
 */
function borderChange(lines: Lines): StyleChange {
  const patches = new Map<number, StylePatch>()
  return (_style, r, c, { r1, c1, r2, c2 }: Rect) => {
    const place = Number(r === r1) + 2 * Number(r === r2) + 4 * Number(c === c1) + 8 * Number(c === c2)
    const known = patches.get(place)
    if (known) return known
    const edge = (line: Line): BorderEdge | null => lines.get(line) ?? null
    const insideH = edge('insideH')
    const insideV = edge('insideV')
    const patch: StylePatch = {
      borders: {
        ...(r === r1 ? { t: edge('t') } : insideH && { t: insideH }),
        ...(c === c1 ? { l: edge('l') } : insideV && { l: insideV }),
        ...(r === r2 ? { b: edge('b') } : insideH && { b: insideH }),
        ...(c === c2 ? { r: edge('r') } : insideV && { r: insideV }),
        dd: edge('dd'),
        du: edge('du'),
      },
    }
    patches.set(place, patch)
    return patch
  }
}

/** The lines that are seen around a range, by its first row and column, with the diagonals of the active cell. */
function seenAround(sheet: Sheet, { r1, c1, r2, c2 }: Rect, { dd, du }: Borders = {}): Borders {
  const seen = {
    t: edgeAt(sheet, r1, c1, 't'),
    b: edgeAt(sheet, r2, c1, 'b'),
    l: edgeAt(sheet, r1, c1, 'l'),
    r: edgeAt(sheet, r1, c2, 'r'),
    dd,
    du,
  }
  return Object.fromEntries(Object.entries(seen).filter(([, edge]) => edge))
}

const sameLine = (a: BorderEdge | undefined, b: BorderEdge | undefined): boolean =>
  a?.style === b?.style && (a?.color ?? null) === (b?.color ?? null)

/** Whether the lines say anything that the borders they began with do not. */
const isChanged = (lines: Lines, before: Borders): boolean =>
  lines.has('insideH') || lines.has('insideV') || SIDES.some(edge => !sameLine(lines.get(edge), before[edge]))

// ---- the pane ----

export interface BorderPane {
  element: HTMLElement
  /** The change of the selection's borders; null when there is none. */
  change(): StyleChange | null
}

export function borderPane({ app, style }: Start): BorderPane {
  const { r1, c1, r2, c2 } = app.range
  const severalRows = r2 > r1
  const severalColumns = c2 > c1
  const before = seenAround(app.sheet, app.range, style.borders)
  const lines: Lines = new Map()
  for (const edge of SIDES) {
    const line = before[edge]
    if (line) lines.set(edge, line)
  }
  let lineStyle: BorderStyle = 'thin'
  const color = colorField(null, 'Automatic')
  const current = (): BorderEdge => ({ style: lineStyle, ...(color.value && { color: color.value }) })

  const preview = el('div', { class: 'borderPreview' })
  const toggles = new Map<Line, HTMLElement>()
  const draw = (): void => {
    const xs = severalColumns ? [60, 140] : [100]
    const ys = severalRows ? [45, 95] : [70]
    const words = ys.flatMap(y => xs.map(x => `<text x="${x}" y="${y + 5}">Text</text>`)).join('')
    const drawn = [...lines].map(([line, edge]) => drawLine(PLACES[line], edge)).join('')
    preview.innerHTML = `<svg width="200" height="140"><rect x="20" y="20" width="160" height="100"/>${words}<g class="lines">${drawn}</g></svg>`
    for (const [line, toggle] of toggles) toggle.ariaPressed = String(lines.has(line))
  }
  const toggle = (line: Line | null): void => {
    if (line && !lines.delete(line)) lines.set(line, current())
    draw()
  }
  const set = (line: Line, isOn = true): void => {
    if (isOn) lines.set(line, current())
    else lines.delete(line)
  }
  preview.addEventListener('click', event => {
    const { left, top } = preview.getBoundingClientRect()
    const x = event.clientX - left - preview.clientLeft
    const y = event.clientY - top - preview.clientTop
    toggle(lineAt(x, y, severalRows, severalColumns))
  })

  const preset = (label: string, name: string, apply: () => void): HTMLElement => {
    const run = (): void => {
      apply()
      draw()
    }
    return button([el('span', { html: icon(name) }), label], run, { title: label })
  }
  const presets = side(
    preset('None', 'bNone', () => lines.clear()),
    preset('Outline', 'bOut', () => {
      for (const edge of ['t', 'b', 'l', 'r'] as const) set(edge)
    }),
    preset('Inside', 'bInside', () => {
      set('insideH', severalRows)
      set('insideV', severalColumns)
    }),
  )
  const edges = EDGES.map(([edge, label, name]) => {
    const one = button('', () => toggle(edge), { class: 'tool', title: label, 'aria-label': label, html: icon(name) })
    toggles.set(edge, one)
    return one
  })
  draw()

  const styles = rowList(
    BORDER_STYLES.map(one => [one, sampleOf(one)]),
    lineStyle,
    one => {
      lineStyle = one
    },
    { class: 'lineStyles', 'aria-label': 'Style:' },
  )
  const line = group('Line', fields(field('Style:', styles.element), field('Color:', color.element)))
  const hint = remark('Click the preview edges or the buttons to add borders.')
  const border = group('Border', preview, el('div', { class: 'edgeButtons' }, edges))
  return {
    element: side(line, stack(group('Presets', presets), hint, border)),
    change: () => (isChanged(lines, before) ? borderChange(lines) : null),
  }
}
