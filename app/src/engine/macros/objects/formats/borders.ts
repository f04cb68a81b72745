// The borders of cells: one edge at a time, or all of a range.
import { isWholeCol, isWholeRow, MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import type { Side } from '../../../edit/shared-edges.ts'
import type { BorderEdge, BorderSide, Rect } from '../../../types.ts'
import type { MacroArgs, MacroResult, MacroValue, Runtime } from '../../language/index.ts'
import { bgr, colorIndexHex, hexOf, nearestIndex, themeHex } from '../colors.ts'
import { borderLook, lineStyleOf, weightOf } from '../measures.ts'
import { arg, type Member, type Members, ModelObject, members, num } from '../model-object.ts'
import { AUTOMATIC, NONE } from './interior.ts'
import type { StyleTarget } from './target.ts'

type Look = BorderEdge['style'] | null

const CONTINUOUS = 1

/** The outer edges of a range. */
const OUTER: ReadonlyMap<number, Side> = new Map([
  [7, 'l'],
  [8, 't'],
  [9, 'b'],
  [10, 'r'],
])

/**
 * Of each edge: its side of the cells, and which cells of an area show it there. Whole rows and columns have no ends
 * that is seen: their inner lines go on to them, and they stay formats of rows and columns instead of countless cells.
 */
const EDGES: ReadonlyMap<number, { side: BorderSide; cells(area: Readonly<Rect>): Rect }> = new Map([
  [5, { side: 'dd', cells: area => ({ ...area }) }],
  [6, { side: 'du', cells: area => ({ ...area }) }],
  [7, { side: 'l', cells: area => ({ ...area, c2: isWholeRow(area) ? -1 : area.c1 }) }],
  [8, { side: 't', cells: area => ({ ...area, r2: isWholeCol(area) ? -1 : area.r1 }) }],
  [9, { side: 'b', cells: area => ({ ...area, r1: area.r2 === MAX_ROWS - 1 ? MAX_ROWS : area.r2 }) }],
  [10, { side: 'r', cells: area => ({ ...area, c1: area.c2 === MAX_COLS - 1 ? MAX_COLS : area.c2 }) }],
  [11, { side: 'r', cells: area => ({ ...area, c2: area.c2 === MAX_COLS - 1 ? area.c2 : area.c2 - 1 }) }],
  [12, { side: 'b', cells: area => ({ ...area, r2: area.r2 === MAX_ROWS - 1 ? area.r2 : area.r2 - 1 }) }],
])
/** Inner lines belong to the cells on both of their sides. */
const OTHER_SIDES: typeof EDGES = new Map([
  [11, { side: 'l', cells: area => ({ ...area, c1: isWholeRow(area) ? 0 : area.c1 + 1 }) }],
  [12, { side: 't', cells: area => ({ ...area, r1: isWholeCol(area) ? 0 : area.r1 + 1 }) }],
])
const ALL: readonly number[] = [7, 8, 9, 10, 11, 12]

/**
 * Gives an edge of a target's areas a look. `look` undefined keeps the one that is there, or draws a thin line; so does
 * `color` with colours, and null leaves the edge without one.
 */
export function putBorder(target: StyleTarget, index: number, look?: Look, color?: string | null): void {
  for (const edge of [EDGES.get(index), OTHER_SIDES.get(index)]) {
    if (!edge) continue
    const { side } = edge
    target.formatEdge(edge.cells, ({ borders }) => {
      const before = borders?.[side]
      if (look === null) return { borders: { [side]: null } }
      const shown = color === undefined ? before?.color : color
      return { borders: { [side]: { style: look ?? before?.style ?? 'thin', ...(shown && { color: shown }) } } }
    })
  }
  const outer = OUTER.get(index)
  if (outer) target.settleEdge?.(outer)
}

const MEMBERS = members<XBorder>({
  linestyle: {
    read: border => lineStyleOf(border.edge),
    write: (border, v, rt) => border.put(borderLook(num(v, rt), weightOf(border.edge))),
  },
  weight: {
    read: border => weightOf(border.edge),
    write: (border, v, rt) => border.put(borderLook(border.edge ? lineStyleOf(border.edge) : CONTINUOUS, num(v, rt))),
  },
  color: {
    read: border => bgr(border.edge?.color),
    write: (border, v, rt) => border.put(undefined, hexOf(num(v, rt))),
  },
  colorindex: {
    read: ({ edge }) => (edge?.color ? nearestIndex(edge.color) : AUTOMATIC),
    write(border, v, rt) {
      const index = num(v, rt)
      const isAutomatic = index === AUTOMATIC || index === 0
      if (index === NONE) border.put(null)
      else if (border.edge || !isAutomatic) border.put(undefined, colorIndexHex(index) ?? null)
    },
  },
  themecolor: {
    read: () => 0,
    write(border, v, rt) {
      const color = themeHex(border.om.wb.theme, num(v, rt))
      if (color) border.put(undefined, color)
    },
  },
  tintandshade: { read: () => 0, write: () => undefined },
  parent: { read: ({ target }) => target },
  application: { read: ({ om }) => om.app },
})

export class XBorder extends ModelObject {
  readonly target: StyleTarget
  readonly index: number
  constructor(target: StyleTarget, index: number) {
    super(target.om)
    this.target = target
    this.index = index
  }
  override get typeName(): string {
    return 'Border'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  /** How the edge looks at the first cell that has it. */
  get edge(): BorderEdge | undefined {
    const edge = EDGES.get(this.index)
    return edge && (this.target.styleAt?.(edge.cells) ?? this.target.style).borders?.[edge.side]
  }
  put(look?: Look, color?: string | null): void {
    putBorder(this.target, this.index, look, color)
  }
}

/** Assigns to all edges and inner lines. */
const toAll = (name: string): Member<XBorders> => ({
  read: ({ target }, rt) => new XBorder(target, 0).get(name, [], rt),
  write({ target }, value, rt) {
    for (const index of ALL) new XBorder(target, index).set(name, [], value, rt)
  },
})

const BORDERS = members<XBorders>({
  item: { call: (borders, args, rt) => borders.defaultGet(args, rt) },
  count: { read: () => 6 },
  linestyle: toAll('linestyle'),
  value: toAll('linestyle'),
  weight: toAll('weight'),
  color: toAll('color'),
  colorindex: toAll('colorindex'),
  themecolor: { read: () => 0, write: () => undefined },
  tintandshade: { read: () => 0, write: () => undefined },
  parent: { read: ({ target }) => target },
  application: { read: ({ om }) => om.app },
})

export class XBorders extends ModelObject {
  readonly target: StyleTarget
  constructor(target: StyleTarget) {
    super(target.om)
    this.target = target
  }
  override get typeName(): string {
    return 'Borders'
  }
  override get members(): Members<ModelObject> {
    return BORDERS
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    return new XBorder(this.target, num(arg(args, 0, 'index'), rt))
  }
  override defaultSet(args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return this.set('linestyle', args, value, rt)
  }
  override items(): Iterable<MacroValue> {
    return ALL.map(index => new XBorder(this.target, index))
  }
}
